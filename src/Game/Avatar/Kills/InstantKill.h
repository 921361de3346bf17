#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <vector>

class Avatar;
class Cutscene;
class Enemy;
class VisObject3D_cl;

enum KillType : int
{
  KillType_Kill = 0,
  KillType_SilentKill = 1,
  KillType_Drain = 2,
  KillType_LastKill = 3,  // of the last guard of a zone
  KillType_ShadowPull = 4,
  KillType_ShadowGrip = 5,
  KillType_M17Heavy01 = 6,  // pulls the first energy pack off an armoured guard
  KillType_M17Heavy02 = 7   // and the second
};

// From which side the avatar must come.
enum class InstantKillDirection : int
{
  None = 0,  // only by a teleport
  Any = 1,
  Front = 2,
  Back = 3,
  Left = 4,
  Right = 5,
  Around = 6  // anywhere, as long as there is room beside the victim
};

// A line of "instant_kills.csv": two clips that fit together, and the cutscene that plays them.
class InstantKill
{
public:
  InstantKill(const VString& name, KillType kind, InstantKillDirection direction);
  virtual ~InstantKill() = default;

  // Whether there is room for it around the manager's victim. Without a teleport, also tells the cutscene the places.
  virtual bool IsPossible(bool teleport);
  std::string_view GetShortName() const;  // without the prefix
  void GetAnimationNames(VString& avatarAnimation, VString& victimAnimation) const;
  void PreCache() const;
  bool IsFailsafe() const;  // only chosen when nothing else is possible
  void DrawFreeAreas() const;

  static constexpr std::string_view kPrefix = "InstantKill_";
  VString m_sName;  // with the prefix "InstantKill_", as the cutscene's key
  VWeakPtr<Cutscene> m_pCutscene;
  KillType m_eKind;
  InstantKillDirection m_eDirection;

private:
  bool IsFromRightSide(const Avatar& avatar, const Enemy& victim) const;
  void Place(const Avatar& avatar, const Enemy& victim);
  std::vector<NxBox> GetFreeAreas(const Enemy& victim) const;
  bool HasGround(const Avatar& avatar, const Enemy& victim) const;

  hkvMat3 m_Frame;  // of the last test: how the level's boxes around the victim are turned
};

// More than a quarter turn away from where the object looks.
bool IsBehindObject(const VisObject3D_cl* object, const VisObject3D_cl* other);
