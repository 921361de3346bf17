/*
 * Finds random places where the player has room, mostly at the end of a walk that something
 * blocked, and moves him there. Candidates start at nodes of the navigation mesh and must lie in
 * the zone that was current at construction, so an object is of use only for that zone. A separate
 * check tells whether a body's skeleton is cut by geometry.
 */
#include "tests/Drive/OddPlaces.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Game/AI/AIUtil.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Moments.h"

#include <algorithm>

OddPlaces::OddPlaces(unsigned int seed) : m_Random(seed), m_Zone(ZoneSceneManager::Get()->GetCurrentZone()) {}

hkvVec3 OddPlaces::ChooseStart()
{
  constexpr int kOpenFloor = 4;  // one start in so many is anywhere
  hkvVec3 direction;
  return m_Random() % kOpenFloor == 0 ? ChooseOpenPlace() : ChooseObstacle(direction);
}

// Walks from an open place in a random direction, and returns the last place where he could stand.
// The direction is handed back so that the caller can push on. If nothing blocks the 120 steps,
// the result is simply the end of the walk.
hkvVec3 OddPlaces::ChooseObstacle(hkvVec3& direction)
{
  constexpr float kStep = 5.0f, kLongestWay = 600.0f;
  hkvVec3 place = ChooseOpenPlace();
  const float angle = ChooseBetween(0.0f, 6.28f);
  direction = {std::cos(angle), std::sin(angle), 0};
  for (float way = 0.0f; way < kLongestWay; way += kStep)
  {
    hkvVec3 next = place + direction * kStep;
    // FindFloor must come first, because it moves the place to the floor's height, which
    // CanStandAt then tests.
    if (!FindFloor(next) || !CanStandAt(next))
      return place;
    place = next;
  }
  return place;
}

hkvVec3 OddPlaces::ChooseOpenPlace()
{
  constexpr int kTries = 1000;
  const auto nodes = GetSceneNavMesh()->GetNodes();
  for (int i = 0; i < kTries; ++i)
  {
    const hkvVec3& place = nodes[m_Random() % nodes.size()].middle;
    if (CanStandAt(place))
      return place;
  }
  // After 1000 failed tries the player stays where he is, without a check of that place.
  return VaelGame::Get()->m_Avatar->GetPosition();
}

void OddPlaces::PlacePlayer(const hkvVec3& place)
{
  // Nine significant digits restore a float exactly, so a replay of the recorded line puts him at
  // the same position.
  ExecuteRecordedLine(FormatString("beam %.9g %.9g %.9g", place.x, place.y, place.z));
}

bool OddPlaces::CanStandAt(const hkvVec3& place) const
{
  // Raises the capsule so that low steps don't count as obstacles.
  constexpr hkvVec3 kStepHeight(0, 0, 26);
  // The capsule also excludes places with doors.
  return ZoneSceneManager::Get()->FindZoneAtPosition(place) == m_Zone &&
         VaelGame::Get()->m_Avatar->IsCapsuleFreeAt(place + kStepHeight);
}

bool OddPlaces::FindFloor(hkvVec3& place)
{
  // Searches from 30 above to 30 below: for a height of 100, from 130 down to 70. A deeper drop
  // counts as no floor, and the place then keeps its height.
  constexpr hkvVec3 kAbove(0, 0, 30), kDown(0, 0, -60);
  const std::optional<hkvVec3> floor = VaelGame::Get()->m_Avatar->FindGroundBelow(place + kAbove, kDown);
  place.z = floor ? floor->z : place.z;
  return floor.has_value();
}

bool OddPlaces::IsPierced(const GrannyEntity& body)
{
  // Hips to head, and hips down to both toes. Arms are not listed, so a hand in a wall doesn't
  // count.
  constexpr BoneIndices kNeighbours[][2] = {{BONE_HIPS, BONE_SPINE2},        {BONE_SPINE2, BONE_HEAD},
                                            {BONE_HIPS, BONE_LEFT_LEG},      {BONE_HIPS, BONE_RIGHT_LEG},
                                            {BONE_LEFT_LEG, BONE_LEFT_FOOT}, {BONE_RIGHT_LEG, BONE_RIGHT_FOOT},
                                            {BONE_LEFT_FOOT, BONE_LEFT_TOE}, {BONE_RIGHT_FOOT, BONE_RIGHT_TOE}};
  return std::ranges::any_of(kNeighbours, [&](const auto& bones) {
    const hkvVec3 from = body.GetBonePosition(bones[0]), to = body.GetBonePosition(bones[1]);
    // Traced both ways, so that a surface which stops only one of the two lines still counts.
    return !AITraceLine(from, to, nullptr, kCollisionMask_Geometry) ||
           !AITraceLine(to, from, nullptr, kCollisionMask_Geometry);
  });
}
