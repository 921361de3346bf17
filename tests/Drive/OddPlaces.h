#pragma once

#include "Engine/Base/Math/Vector.h"

#include <random>

class GrannyEntity;
class ZoneResource;

// Chooses places in the player's zone at random. Other zones may be unloaded at any time.
class OddPlaces
{
public:
  explicit OddPlaces(unsigned int seed);

  // Returns a place where the player can stand, mostly one that touches a wall, a door, furniture or the edge of the
  // floor.
  hkvVec3 ChooseStart();
  // Returns a place that touches something, and the direction from there to it.
  hkvVec3 ChooseObstacle(hkvVec3& direction);
  // Enters the zone as well, because the player may have run into another one since.
  static void PlacePlayer(const hkvVec3& place);
  float ChooseBetween(float low, float high) { return std::uniform_real_distribution(low, high)(m_Random); }

  bool CanStandAt(const hkvVec3& place) const;
  static bool FindFloor(hkvVec3& place);            // moves the place to the floor below it; false if there is none
  static bool IsPierced(const GrannyEntity& body);  // furniture or a wall stands between two parts of the body

private:
  hkvVec3 ChooseOpenPlace();

  std::mt19937 m_Random;
  ZoneResource* m_Zone;
};
