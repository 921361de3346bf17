#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <optional>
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
  KillType_LastKill = 3,  // kill of the last guard in a zone
  KillType_ShadowPull = 4,
  KillType_ShadowGrip = 5,
  KillType_M17Heavy01 = 6,  // pulls the first energy pack off an armoured guard
  KillType_M17Heavy02 = 7   // pulls the second energy pack off
};

// The side of the victim on which the avatar must be.
enum class InstantKillDirection : int
{
  None = 0,  // only possible with a teleport
  Any = 1,
  Front = 2,
  Back = 3,
  Left = 4,
  Right = 5,
  Around = 6  // any side, as long as there is room beside the victim
};

// A line of "instant_kills.csv": two matching clips, and the cutscene that plays them.
class InstantKill
{
public:
  InstantKill(const VString& name, KillType kind, InstantKillDirection direction);
  virtual ~InstantKill() = default;

  // Returns true if there is room for this kill around the victim. Without a teleport, also passes the characters'
  // places to the cutscene.
  virtual bool IsPossible(bool teleport);
  bool IsPossibleFor(const Avatar& avatar, const Enemy& victim) const;  // without a teleport; changes nothing
  std::string_view GetShortName() const;                                // the name without the prefix
  void GetAnimationNames(VString& avatarAnimation, VString& victimAnimation) const;
  void PreCache() const;
  bool IsFailsafe() const;  // true for kills that are only chosen when no other is possible
  void DrawFreeAreas() const;

  static constexpr std::string_view kPrefix = "InstantKill_";
  VString m_sName;  // begins with kPrefix; also the object key of the cutscene
  VWeakPtr<Cutscene> m_pCutscene;
  KillType m_eKind;
  InstantKillDirection m_eDirection;

private:
  // Where the clips of both begin, and what they look at. Unset for a teleport.
  struct Places
  {
    hkvMat3 frame;  // rotation of the pair, and of the area that it needs
    hkvVec3 avatar = hkvVec3::Unset(), avatarLooksAt = hkvVec3::Unset();
    hkvVec3 victim = hkvVec3::Unset(), victimLooksAt = hkvVec3::Unset();
  };

  bool IsFromRightSide(const Avatar& avatar, const Enemy& victim) const;
  Places GetPlaces(const Avatar& avatar, const Enemy& victim) const;
  std::optional<Places> FindPlaces(const Avatar& avatar, const Enemy& victim, bool teleport) const;
  bool HasRoom(const Avatar& avatar, const Enemy& victim, const hkvMat3& frame) const;
  std::vector<NxBox> GetFreeAreas(const Enemy& victim, const hkvMat3& frame) const;
  bool HasGround(const Avatar& avatar, const Enemy& victim, const hkvMat3& frame) const;

  hkvMat3 m_Frame;  // rotation of the area that IsPossible has found free
};

// True if the other object is more than 90 degrees away from the direction in which the object looks.
bool IsBehindObject(const VisObject3D_cl* object, const VisObject3D_cl* other);
