/*
 * Answers the physics questions of the cover finder and thins out its shared list of candidates. A
 * ray that meets a wall adds a candidate with wall data alone; the ground step then fills in
 * groundPoint and target, the range step measures to that ground, and the place step raises the
 * target and tests room, permission and wall around it. The steps depend on each other's fields,
 * so they have to run in this order. Without a physics scene, rays miss and overlap tests find
 * nothing.
 */
#include "Engine/Base/Profiling.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

// Queries

static const NxScene* GetScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}

std::optional<VisPhysicsHit_t> CastCoverRay(const hkvVec3& start, const hkvVec3& end)
{
  return GetScene() ? GetScene()->raycastClosestShape(start, end, {.mask = kCollisionMask_CoverWall}) : std::nullopt;
}

// Without a scene the sphere counts as free. The wall tests want spheres that are blocked, so they
// then reject their candidate.
bool IsCoverSphereFree(const hkvVec3& center, float radius)
{
  return !GetScene() || GetScene()->overlapSphereShapes({center, radius}, {.mask = kCollisionMask_CoverWall}) == 0;
}

// The feet are the lowest point of the capsule, not its centre. With a radius of 30.9 the inner
// segment runs from 30.9 to 61.8 above the feet, and the round top ends at 92.7.
static NxCapsule MakeCapsule(const hkvVec3& feet, float radius)
{
  return {feet + hkvVec3(0.0f, 0.0f, radius), feet + hkvVec3(0.0f, 0.0f, 2.0f * radius), radius};
}

int CoverFinder::TestCapsule(const hkvVec3& point, bool isLowered, bool draws, float radiusScale) const
{
  constexpr float kLoweredStart = 0.667f;  // fraction of the capsule's height
  constexpr int kSegments = 14;
  NxCapsule capsule = MakeCapsule(point, OverlapCapsuleRadius * radiusScale);
  // Only the lower end moves. With the default radius it rises by 0.667 * 30.9 = 20.6, so
  // obstacles lower than that above the feet no longer count.
  if (isLowered)
    capsule.start += (capsule.end - capsule.start) * kLoweredStart;
  const int count = GetScene() ? GetScene()->overlapCapsuleShapes(capsule, {.mask = kCollisionMask_CoverCapsule}) : 0;
  if (draws)
    GetDebugPrimitives().AddCapsule(capsule.start, capsule.end, capsule.radius, kSegments,
                                    count > 0 ? VColorRef(255, 0, 0) : VColorRef(0, 255, 0));
  return count;
}

// Sweeps the upright capsule from the avatar's position and accepts no hit at all. Only static
// shapes count, so moving objects don't block the path. Unlike the overlap tests, this one fails
// without a scene.
bool CoverFinder::IsPathFree(const hkvVec3& target) const
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !GetScene())
    return false;
  const hkvVec3& position = avatar->GetPosition();
  return GetScene()
      ->linearCapsuleSweep(MakeCapsule(position, OverlapCapsuleRadius), target - position, {.staticOnly = true}, 1)
      .empty();
}

// Walls

bool CoverFinder::IsWall(const hkvVec3& normal) const
{
  // The limit applies to slopes and overhangs alike. For a unit normal, 0.01 allows a tilt of
  // about 0.6 degrees from the vertical.
  return std::abs(normal.z) <= MaxWallRayNormalAberration;
}

// Fills only the wall's fields and coverPoint. The ground, target and side are still unset,
// although isValid is already true.
CoverCandidate CoverFinder::MakeCandidate(const VisPhysicsHit_t& wall) const
{
  CoverCandidate candidate;
  candidate.isValid = true;
  candidate.wallPoint = wall.point;
  candidate.wallNormal = wall.normal;
  candidate.coverPoint = wall.point + wall.normal * WallDistance;
  return candidate;
}

hkvVec3 CoverFinder::CastWallRay(const hkvVec3& start, const hkvVec3& end)
{
  const VProfilingScope profiling(m_FirstProfilingElement + kCoverProfiling_WallRay);
  const std::optional<VisPhysicsHit_t> hit = CastCoverRay(start, end);
  if (!hit)
    return end;
  // Blockers without the flag Coverable; those of the next group also block sight.
  constexpr int kFirstUncoverableGroup = kCollisionGroup_FirstBlocker + 2;
  // These two groups stop the ray but yield neither a candidate nor a ground hit.
  if (hit->group == kFirstUncoverableGroup || hit->group == kFirstUncoverableGroup + 1)
    return hit->point;
  // Any surface that faces upwards by more than the wall tolerance counts as ground, steep slopes
  // included. Ceilings have a negative z and drop out at the wall test below.
  if (hit->normal.z > MaxWallRayNormalAberration)
    m_GroundHits.push_back(hit->point);
  if (!IsWall(hit->normal))
    return hit->point;
  const CoverCandidate candidate = MakeCandidate(*hit);
  // Compares without the height, so hits above each other on one wall give a single candidate, and
  // the first one stays.
  const bool isUnique = std::ranges::none_of(m_Candidates, [&](const CoverCandidate& other) {
    return Flatten(other.coverPoint - candidate.coverPoint).GetLengthSquared() <= UniqueRayMinDistanceSquared;
  });
  if (isUnique)
    m_Candidates.push_back(candidate);
  return hit->point;
}

// Filters

bool CoverFinder::FindGround(CoverCandidate& candidate) const
{
  const std::optional<VisPhysicsHit_t> ground =
      CastCoverRay(candidate.coverPoint, candidate.coverPoint - hkvVec3(0.0f, 0.0f, MaxGroundRayDistance));
  // A fraction of 0 means that the ray hit something right at coverPoint, so there is no free
  // space in front of the wall.
  candidate.isValid = ground && ground->fraction > 0.0f;
  if (candidate.isValid)
    candidate.groundPoint = candidate.target = ground->point;
  return candidate.isValid;
}

// Survivors leave with groundPoint and target set, which the later filters read.
void CoverFinder::FilterByGround()
{
  const VProfilingScope profiling(m_FirstProfilingElement + kCoverProfiling_GroundRay);
  std::erase_if(m_Candidates, [this](CoverCandidate& candidate) { return !FindGround(candidate); });
}

// Removes places that are out of reach and, for another cover, those at the avatar's own wall. The last choice may be
// slightly farther away, so that it doesn't flicker at the edge of the range.
void CoverFinder::FilterByRange(const Avatar& avatar)
{
  constexpr float kSlack = 5.0f;  // square centimetres
  constexpr float kSameWallAngle = 45.0f;
  // Ranges are measured from 100 above the avatar's position, not from his feet. On level ground a
  // range of 500 therefore reaches about 490 far, the root of 500 * 500 - 100 * 100.
  const hkvVec3 origin = avatar.GetPosition() + hkvVec3(0.0f, 0.0f, 100.0f);
  const hkvVec3 wall = Flatten(avatar.GetCoverTarget().wallNormal);
  const auto isInRange = [&](const hkvVec3& point, float range, bool isLastChoice) {
    return (point - origin).GetLengthSquared() <= range * range + (isLastChoice ? kSlack : 0.0f);
  };
  std::erase_if(m_GroundHits,
                [&](const hkvVec3& hit) { return !isInRange(hit, m_Range, hit == m_PositionTarget.target); });
  // Outside cover and without aiming, the candidates have no range limit here. The ground hits
  // above are limited in any case.
  if (!m_IsAiming && !avatar.IsInCover())
    return;
  const float range = m_IsAiming ? m_Range : avatar.m_Properties.CoverDashDistanceMax;
  std::erase_if(m_Candidates, [&](const CoverCandidate& candidate) {
    // While the avatar changes cover, a wall whose normal is within 45 degrees of his own wall's
    // counts as the same wall. The opposite face of that wall differs by 180 degrees and stays.
    return !isInRange(candidate.groundPoint, range, candidate.target == m_CoverTarget.target) ||
           (!m_IsAiming && Flatten(candidate.wallNormal).GetAngleBetween(wall) <= kSameWallAngle);
  });
}

void CoverFinder::FilterPlaces()
{
  const auto keep = [&](CoverProfilingElement element, const auto& test) {
    const VProfilingScope profiling(m_FirstProfilingElement + element);
    std::erase_if(m_Candidates, [&](CoverCandidate& candidate) { return !test(candidate); });
  };
  // This test has to come first, because it sets the final height of the target from which the two
  // wall tests measure.
  keep(kCoverProfiling_Overlap,
       [this](CoverCandidate& candidate) { return PlaceOnGround(candidate) && IsInsideAllowedArea(candidate.target); });
  keep(kCoverProfiling_WallSolid, [this](const CoverCandidate& candidate) { return HasSolidWall(candidate); });
  keep(kCoverProfiling_Width, [this](const CoverCandidate& candidate) { return IsWallWide(candidate); });
  for (CoverCandidate& candidate : m_Candidates)
    candidate.side = GetCoverSide(candidate.wallNormal);
}

// Raises the target until the avatar has enough room, but at most by the height of a stair.
bool CoverFinder::PlaceOnGround(CoverCandidate& candidate) const
{
  constexpr float kExtraOffset = 10.0f;
  // The defaults give 1, 11 and 27 above the ground. The lowest free height wins; if none is free,
  // the target keeps the last one and the caller must drop the candidate.
  for (const float offset : {OverlapGroundOffsetNormal, OverlapGroundOffsetNormal + kExtraOffset,
                             OverlapGroundOffsetNormal + OverlapGroundOffsetStair})
  {
    candidate.target = candidate.groundPoint + hkvVec3(0.0f, 0.0f, offset);
    if (TestCapsule(candidate.target) == 0)
      return true;
  }
  return false;
}

bool CoverFinder::HasSolidWall(const CoverCandidate& candidate) const
{
  // Steps back from the target onto the wall's surface. The heights thus count from the target and
  // not from the point where the ray hit.
  const hkvVec3 base = candidate.target - candidate.wallNormal * WallDistance;
  const float offsets[] = {OverlapWallSolidOffsetHigh, OverlapWallSolidOffsetMiddle, OverlapWallSolidOffsetLow};
  // Each sphere must touch something. With the defaults they sit 50, 30 and 10 above the target,
  // so a low wall or one with a gap at any of these heights fails.
  return std::ranges::none_of(offsets, [&](float offset) {
    return IsCoverSphereFree(base + hkvVec3(0.0f, 0.0f, offset), OverlapWallSolidRadius);
  });
}

bool CoverFinder::IsWallWide(const CoverCandidate& candidate) const
{
  constexpr float kRadius = 10.0f;
  const hkvVec3 middle =
      candidate.target - candidate.wallNormal * WallDistance + hkvVec3(0.0f, 0.0f, OverlapWallSolidOffsetHigh);
  // Computed here because the candidate's own side is set only after this filter. With a reach of
  // 40 and spheres of radius 10, a straight wall has to extend at least 30 to both sides.
  const hkvVec3 reach = GetCoverSide(candidate.wallNormal) * WidthTest;
  return !IsCoverSphereFree(middle + reach, kRadius) && !IsCoverSphereFree(middle - reach, kRadius);
}
