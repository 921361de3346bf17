#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>

// The interactions that an object offers to the player, as bits.
struct UsableActionType
{
  enum Flag : uint32_t
  {
    Kill = 0x1,
    KillTeleport = 0x2,  // offered only through a skill's action types
    Drain = 0x4,
    DrainTeleport = 0x8,  // never offered
    Confuse = 0x10,
    Drag = 0x20,
    LedgeTeleport = 0x40,
    Door = 0x80,
    Trigger = 0x100,
    Overwrite = 0x200,  // the object's InteractionOverwrite supplies the prompt
    CoverSwitch = 0x400,
    ShadowPull = 0x800,
    ShadowBolt = 0x1000,
    DestroyCorpse = 0x2000,
    CoverTeleport = 0x4000,
    Lure = 0x8000,
    GroundTeleport = 0x10000,
    AOE = 0x20000
  };
};

// The groups that one control stands for, and that fill one of the four chosen slots
inline constexpr uint32_t kSkillActions = 0xB812;
inline constexpr uint32_t kInteractionActions = 0x585;  // Kill, Drain, Door, Trigger, CoverSwitch
inline constexpr uint32_t kKillPressActions = 0x580;    // Door, Trigger, CoverSwitch
inline constexpr uint32_t kTeleportActions = 0x14040;   // LedgeTeleport, CoverTeleport, GroundTeleport

VString FormatUsableActionTypes(uint32_t actions);  // "Kill Drain "; "None" for 0
