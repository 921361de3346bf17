#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <cfloat>
#include <cstdint>

// The interactions that an object offers to the player, as bits.
struct UsableActionType
{
  static constexpr uint32_t Kill = 0x1;
  static constexpr uint32_t KillTeleport = 0x2;  // only offered by skills, through Skill::m_ActionTypes
  static constexpr uint32_t Drain = 0x4;
  static constexpr uint32_t DrainTeleport = 0x8;  // never offered to the player
  static constexpr uint32_t Confuse = 0x10;
  static constexpr uint32_t Drag = 0x20;
  static constexpr uint32_t LedgeTeleport = 0x40;
  static constexpr uint32_t Door = 0x80;
  static constexpr uint32_t Trigger = 0x100;
  static constexpr uint32_t Overwrite = 0x200;  // the object's InteractionOverwrite defines the prompt
  static constexpr uint32_t CoverSwitch = 0x400;
  static constexpr uint32_t ShadowPull = 0x800;
  static constexpr uint32_t ShadowBolt = 0x1000;
  static constexpr uint32_t DestroyCorpse = 0x2000;
  static constexpr uint32_t CoverTeleport = 0x4000;
  static constexpr uint32_t Lure = 0x8000;
  static constexpr uint32_t GroundTeleport = 0x10000;
  static constexpr uint32_t AOE = 0x20000;
};

// Groups of actions. Each group has a control and one of the four slots of SelectionManager.
inline constexpr uint32_t kEnemySkillActions = UsableActionType::KillTeleport | UsableActionType::Confuse |
                                               UsableActionType::ShadowPull | UsableActionType::ShadowBolt |
                                               UsableActionType::DestroyCorpse;
inline constexpr uint32_t kSkillActions = kEnemySkillActions | UsableActionType::Lure;
inline constexpr uint32_t kKillPressActions =
    UsableActionType::Door | UsableActionType::Trigger | UsableActionType::CoverSwitch;
inline constexpr uint32_t kInteractionActions = UsableActionType::Kill | UsableActionType::Drain | kKillPressActions;
inline constexpr uint32_t kTeleportActions =
    UsableActionType::LedgeTeleport | UsableActionType::CoverTeleport | UsableActionType::GroundTeleport;

const char* GetUsableActionName(uint32_t action);   // takes a single action
VString FormatUsableActionTypes(uint32_t actions);  // returns a text such as "Kill Drain "; "None" for 0

// An object or place that the player can use at the moment. The best one comes first.
struct SelectionCandidate
{
  uint32_t actions = 0;                      // UsableActionType bits; 0 if there is none
  VWeakPtr<VisTypedEngineObject_cl> object;  // null if the candidate is a place
  hkvVec3 position;
  float screenX = 0.0f;  // pixels
  float screenY = 0.0f;
  float depth = 0.0f;
  float score = FLT_MAX;  // lower is better

  bool operator<(const SelectionCandidate& other) const { return score < other.score; }
};
