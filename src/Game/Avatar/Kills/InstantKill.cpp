/*
 * Decides whether one kind of takedown fits at the victim's position, and tells its cutscene where
 * both characters must stand. The cutscene's children serve as a template: boxes that must be free
 * and markers that need ground below them. FindPlaces checks the side, works out a rotation for
 * the pair, and tests the template turned by it around the victim. IsPossibleFor only asks for the
 * result, while IsPossible also stores the rotation and passes the places on. DrawFreeAreas relies
 * on that stored rotation, so it needs a successful IsPossible before it.
 */
#include "Game/Avatar/Kills/InstantKill.h"

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>

namespace
{
constexpr std::string_view kFailsafeEnd = "failsafe";

// Numbers of the cutscene's parameters
enum PlaceParameter
{
  kAvatarPlace = 2,
  kAvatarLooksAt = 3,
  kVictimPlace = 4,
  kVictimLooksAt = 5
};

// The place travels as text: (1, 2, 3) becomes "Marker:1.000000,2.000000,3.000000".
void SetPlace(Cutscene& cutscene, PlaceParameter parameter, const hkvVec3& place)
{
  cutscene.SetParam(parameter, FormatString("Marker:%f,%f,%f", place.x, place.y, place.z));
}

// Children with the right key but another type are skipped, because the cast gives null for them.
template <typename Object, typename Function>
void ForEachChild(const Cutscene& cutscene, std::string_view key, Function function)
{
  for (int i = 0; i < cutscene.GetNumChildren(); ++i)
    if (auto* child = VCast<Object>(cutscene.GetChild(i)); child && child->GetObjectKey() == key)
      function(*child);
}
}

bool IsBehindObject(const VisObject3D_cl* object, const VisObject3D_cl* other)
{
  // The sign of the dot product is enough. If the object looks along (1, 0, 0) and the other is at
  // (-2, 5, 0) from it, the product is -2, so the other is behind. Exactly sideways gives 0 and
  // isn't behind. Only the first object may be null.
  return object && object->GetDirection().Dot(other->GetPosition() - object->GetPosition()) < 0.0f;
}

// The cutscene is looked up by m_sName, so m_sName must stay declared before m_pCutscene: members
// are initialised in the order of their declaration.
InstantKill::InstantKill(const VString& name, KillType kind, InstantKillDirection direction)
    : m_sName(VString(kPrefix) + name),
      m_pCutscene(VCast<Cutscene>(FindObjectsByKey(m_sName))),
      m_eKind(kind),
      m_eDirection(direction)
{}

bool InstantKill::IsFailsafe() const
{
  // The whole name must match, including upper and lower case. A new failsafe kill has to be added
  // here, or ChooseKill treats it like an ordinary one.
  constexpr std::string_view kNames[] = {"InstantKill_FailSafe", "InstantKill_FailSafe_Silent",
                                         "InstantKill_drain_frontfailsafe", "InstantKill_drain_backfailsafe"};
  return std::ranges::find(kNames, m_sName.View()) != std::end(kNames);
}

std::string_view InstantKill::GetShortName() const
{
  return m_sName.View().substr(kPrefix.size());
}

// Clips

void InstantKill::GetAnimationNames(VString& avatarAnimation, VString& victimAnimation) const
{
  std::string_view base = GetShortName();
  // A failsafe drain shares the clips of the ordinary one: "drain_frontfailsafe" becomes
  // "drain_front", and the avatar's clip is "pla_drain_front_in". The test is case-sensitive, so
  // "FailSafe" stays in a name.
  if (base.ends_with(kFailsafeEnd))
    base.remove_suffix(kFailsafeEnd.size());
  const VString clip = VString(base) + (m_eKind == KillType_Drain ? "_in" : "");
  avatarAnimation = "pla_" + clip;
  victimAnimation = "foe_" + clip;
}

void InstantKill::PreCache() const
{
  constexpr int kAllRequesters = -1;
  VString clips[2];
  GetAnimationNames(clips[0], clips[1]);
  for (const VString& clip : clips)
    if (GrannyFileCache::IsListed(clip))
      GrannyFileCache::PreCache(kAllRequesters, clip);
}

// Whether there is room

bool InstantKill::IsFromRightSide(const Avatar& avatar, const Enemy& victim) const
{
  const hkvVec3 way = avatar.GetPosition() - victim.GetPosition();
  const hkvVec3& facing = victim.GetDirection();
  // This is the height component of the cross product of facing and way. Facing (1, 0) with the
  // avatar at (0, 2) gives 2, which is left. Exactly in front or behind gives 0 and counts as
  // right.
  const bool isLeft = way.y * facing.x - facing.y * way.x > 0.0f;
  hkvVec3 place;
  switch (m_eDirection)
  {
    case InstantKillDirection::Front:
      return !IsBehindObject(&victim, &avatar);
    case InstantKillDirection::Back:
      return IsBehindObject(&victim, &avatar);
    case InstantKillDirection::Left:
      return isLeft;
    case InstantKillDirection::Right:
      return !isLeft;
    case InstantKillDirection::Around:
      // Only the answer matters here; the place that was found is dropped. The avatar must fit at
      // one place 70 units from the victim.
      return GetInstantKillManager().IsKillAreaFree(victim.GetPosition(), place, 70.0f);
    default:
      return true;
  }
}

// The distance and directions of the two come from their clips. The victim turns, so that the avatar's place is on the
// side from which he comes.
InstantKill::Places InstantKill::GetPlaces(const Avatar& avatar, const Enemy& victim) const
{
  constexpr float kLowerFloor = 50.0f;  // a drain from a floor this much lower pulls the victim down
  constexpr float kLookDistance = 100.0f;
  VString avatarAnimation, victimAnimation;
  GetAnimationNames(avatarAnimation, victimAnimation);
  hkvVec3 avatarStart, victimStart;
  hkvQuat avatarRotation, victimRotation;
  // Without the root motion of both clips, only the rotation is known. The places stay unset, and
  // IsPossible then leaves the cutscene's parameters alone.
  if (!GetAnimationRootMotion(avatarAnimation.AsChar(), avatarStart, avatarRotation) ||
      !GetAnimationRootMotion(victimAnimation.AsChar(), victimStart, victimRotation))
    return {victim.GetRotationMatrix()};

  hkvVec3 origin = victim.GetPosition();
  // With the victim at height 200 and the avatar at 140, 150 is still above 140, so the pair is
  // placed around height 150.
  if (m_eKind == KillType_Drain && origin.z - kLowerFloor > avatar.GetPosition().z)
    origin.z -= kLowerFloor;
  const hkvVec3 offset = avatarStart - victimStart;
  // The angle from where the clips would put the avatar to where he really is. If they put him
  // straight ahead of the victim and he stands at a right angle to that, the whole pair turns by
  // 90 degrees.
  const float turn = GetYawBetween(victim.GetRotationMatrix() * offset, avatar.GetPosition() - victim.GetPosition());
  Places places;
  places.frame = hkvMat3(hkvQuat::FromAxisAndAngle({0, 0, 1}, turn)) * victim.GetRotationMatrix();
  places.avatar = origin + places.frame * offset;
  // The avatar's direction relative to the victim's, as the clips begin, carried over into the
  // turned frame. The x axis is forward, as in GetColumn(0) below.
  const hkvVec3 facing = places.frame * (victimRotation.GetInverse() * avatarRotation * hkvVec3(1, 0, 0));
  places.avatarLooksAt = places.avatar + facing * kLookDistance;
  // The victim's marker takes the avatar's height, which includes the height difference between
  // the clips.
  places.victim = {origin.x, origin.y, places.avatar.z};
  places.victimLooksAt = origin + places.frame.GetColumn(0);
  return places;
}

// Moves the boxes from around the cutscene to around the victim. The trigger has full sizes and
// NxBox takes half of them, so a side of 200 becomes 100. The cutscene must exist.
std::vector<NxBox> InstantKill::GetFreeAreas(const Enemy& victim, const hkvMat3& frame) const
{
  std::vector<NxBox> areas;
  const Cutscene& cutscene = *m_pCutscene.Get();
  ForEachChild<TriggerBoxEntity_cl>(cutscene, "FreeArea", [&](const TriggerBoxEntity_cl& area) {
    areas.push_back({victim.GetPosition() + frame * (area.GetPosition() - cutscene.GetPosition()), area.m_Size * 0.5f,
                     frame * area.GetRotationMatrix()});
  });
  return areas;
}

bool InstantKill::HasGround(const Avatar& avatar, const Enemy& victim, const hkvMat3& frame) const
{
  // Each marker needs a shape at most this far below it. A cutscene without such markers passes.
  constexpr float kReach = 150.0f;
  const NxScene& scene = *vPhysXModule::Get()->GetNxScene();
  const Cutscene& cutscene = *m_pCutscene.Get();
  bool hasGround = true;
  ForEachChild<VisObject3D_cl>(cutscene, "GroundFloor", [&](const VisObject3D_cl& floor) {
    const hkvVec3 start = victim.GetPosition() + frame * (floor.GetPosition() - cutscene.GetPosition());
    hasGround &= scene.raycastClosestShape(start, start - hkvVec3(0, 0, kReach), {.ignoredObjects = {&avatar, nullptr}})
                     .has_value();
  });
  return hasGround;
}

bool InstantKill::HasRoom(const Avatar& avatar, const Enemy& victim, const hkvMat3& frame) const
{
  const NxScene& scene = *vPhysXModule::Get()->GetNxScene();
  const NxQueryFilter obstacles{.mask = kCollisionMask_Controller, .ignoredObjects = {&avatar, &victim}};
  // The boxes are tested first, and the rays for the ground are only cast if all boxes are free.
  // Without boxes, only the ground counts. Both characters are ignored, since they stand inside
  // the area themselves.
  return std::ranges::none_of(GetFreeAreas(victim, frame),
                              [&](const NxBox& area) { return scene.overlapOBBShapes(area, obstacles) > 0; }) &&
         HasGround(avatar, victim, frame);
}

std::optional<InstantKill::Places> InstantKill::FindPlaces(const Avatar& avatar, const Enemy& victim,
                                                           bool teleport) const
{
  // The cutscene has to be tested first, because HasRoom reads its children without a check. The
  // side is tested for a teleport too.
  if (!m_pCutscene || (m_eDirection == InstantKillDirection::None && !teleport) || !IsFromRightSide(avatar, victim))
    return std::nullopt;
  const Places places = teleport ? Places{victim.GetRotationMatrix()} : GetPlaces(avatar, victim);
  return HasRoom(avatar, victim, places.frame) ? std::optional(places) : std::nullopt;
}

bool InstantKill::IsPossibleFor(const Avatar& avatar, const Enemy& victim) const
{
  return FindPlaces(avatar, victim, false).has_value();
}

bool InstantKill::IsPossible(bool teleport)
{
  const Avatar* avatar = GetInstantKillManager().m_pAvatar;
  const Enemy* victim = GetInstantKillManager().m_pVictim.Get();
  const std::optional<Places> places = avatar && victim ? FindPlaces(*avatar, *victim, teleport) : std::nullopt;
  if (!places)
    return false;
  // Stored only on success, for DrawFreeAreas. Each kill has its own frame and cutscene, so
  // ChooseKill can try several kills without one spoiling the places of another.
  m_Frame = places->frame;
  if (!places->avatar.IsValid())
    return true;
  Cutscene& cutscene = *m_pCutscene.Get();
  SetPlace(cutscene, kAvatarPlace, places->avatar);
  SetPlace(cutscene, kAvatarLooksAt, places->avatarLooksAt);
  SetPlace(cutscene, kVictimPlace, places->victim);
  SetPlace(cutscene, kVictimLooksAt, places->victimLooksAt);
  return true;
}

void InstantKill::DrawFreeAreas() const
{
  constexpr float kSeconds = 5.0f;
  // Needs a victim, since there is no test for null. Execute calls this right after it has started
  // the kill.
  const Enemy* victim = GetInstantKillManager().m_pVictim.Get();
  for (const NxBox& area : GetFreeAreas(*victim, m_Frame))
    GetDebugPrimitives().AddBox(area.center, area.rotation, area.halfExtents * 2.0f, kDebugWhite, false, kSeconds);
}
