/*
 * Works out where the avatar gets to when he moves sideways along his wall. Probes at two
 * distances look for a wall straight ahead and then around an outer corner, and the one that turns
 * least wins. Its direction is then used for a step of the requested length. The probes use the
 * finder's candidate list as scratch space, so a search that is still using it would lose its
 * contents.
 */
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/World/VaelGame.h"

#include <cmath>

// Finds a wall with a ray that starts beside the avatar. It must continue the current wall, at an angle within the
// limits.
std::optional<CoverCandidate> CoverFinder::FindSneakWall(const hkvVec3& start, const hkvVec3& end, const hkvVec3& side,
                                                         float minAngle, float maxAngle)
{
  // CastWallRay appends its result to this list. Emptied first, the list then holds the wall of
  // this ray or nothing.
  m_Candidates.clear();
  CastWallRay(start, end);
  if (m_Candidates.size() != 1 || !FindGround(m_Candidates.front()))
    return std::nullopt;
  CoverCandidate found = m_Candidates.front();
  found.side = GetCoverSide(found.wallNormal);
  if (!HasSolidWall(found))
    return std::nullopt;
  found.target.z += OverlapGroundOffsetNormal;
  // A blocked target gets one more chance a little farther from the wall; the test below decides.
  if (TestCapsule(found.target) != 0)
    found.target += found.wallNormal * SneakTestMoveAwayFromWall;
  const float angle = found.side.GetAngleBetween(Flatten(side));
  if (TestCapsule(found.target) != 0 || !IsInsideAllowedArea(found.target) || angle < minAngle || angle > maxAngle)
    return std::nullopt;
  return found;
}

// Finds the wall beside the avatar. It may continue straight ahead or around an outer corner.
std::optional<CoverCandidate> CoverFinder::FindWallBeside(const CoverCandidate& cover, float distance)
{
  // The side points left, so subtracting it moves the probe to the right for a positive distance.
  hkvVec3 probe = cover.target - cover.side * distance + hkvVec3(0.0f, 0.0f, OverlapWallSolidOffsetMiddle);
  if (!IsCoverSphereFree(probe, OverlapWallSolidRadius))
    probe += cover.wallNormal * SneakTestMoveAwayFromWall;
  if (!IsCoverSphereFree(probe, OverlapWallSolidRadius))
    return std::nullopt;
  // The ray is 31 + 5 = 36 long by default, just enough to reach a wall that continues in line.
  const hkvVec3 ahead = probe - cover.wallNormal * (SneakTestMoveTowardsWall + WallDistance);
  if (const auto found = FindSneakWall(probe, ahead, cover.side, LinearWallMinAngle, LinearWallMaxAngle))
    return found;
  // Aims behind the avatar's wall, so the ray comes back diagonally and can meet the face beyond a
  // corner. If it hits the front of the current wall instead, the angle is 0 and fails the minimum
  // of 10.
  hkvVec3 behind = cover.target - cover.wallNormal * (2.0f * OverlapCapsuleRadius);
  behind.z = probe.z;
  const auto found = FindSneakWall(probe, behind, cover.side, RoundWallMinAngle, RoundWallMaxAngle);
  return found && GoesOn(*found, distance) ? found : std::nullopt;
}

// Returns false for the narrow end of a thin wall, which can't hide the avatar.
bool CoverFinder::GoesOn(const CoverCandidate& corner, float distance) const
{
  // Looks farther along the new wall in the direction of travel, whose sign copysign carries over.
  const hkvVec3 ahead = corner.wallPoint - corner.side * std::copysign(WidthTest, distance);
  return !IsCoverSphereFree({ahead.x, ahead.y, corner.groundPoint.z + OverlapWallSolidOffsetHigh},
                            OverlapWallSolidRadius);
}

bool CoverFinder::FindSneakPosition(CoverCandidate& cover, float distance)
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return false;
  // The caller's target is overwritten even if the search then fails.
  cover.target = avatar->GetPosition();
  std::optional<CoverCandidate> best;
  for (const float probeDistance : {SneakTestMoveDiscance1, SneakTestMoveDiscance2})
  {
    const auto found = FindWallBeside(cover, std::copysign(probeDistance, distance));
    // At equal angles the later, farther probe wins.
    if (found && (!best || found->side.GetAngleBetween(cover.side) <= best->side.GetAngleBetween(cover.side)))
      best = found;
  }
  if (!best)
    return false;

  // Halfway between both directions: a turn of 40 degrees changes the side by 20.
  best->side = Flatten(best->side + cover.side).GetNormalized();
  const hkvVec3 way = best->target - cover.target;
  // The found target only gives the direction. With a distance of -10 and a target 65 away, the
  // avatar moves 10 towards it.
  best->target = cover.target + way.GetNormalized() * std::abs(distance);
  cover = *best;
  return true;
}
