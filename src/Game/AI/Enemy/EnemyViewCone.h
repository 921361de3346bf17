#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Entities/Physics/RaycastRequest.h"

class Enemy;

// A debug display of an enemy's view. It consists of two fans of rays, from the height of the knees and of the chest.
// One ray is cast at a time.
class EnemyViewCone
{
public:
  void Update(const Enemy& enemy);  // call this once a frame

private:
  static constexpr int kFanCount = 2;
  static constexpr int kRaysPerFan = 10;
  static constexpr int kRayCount = kFanCount * kRaysPerFan;

  hkvVec3 GetDirection(int ray) const;
  void CastNextRay(const Enemy& enemy);
  void Draw(const hkvVec3& apex) const;

  hkvVec3 m_Forward;  // horizontal viewing direction
  float m_Angle = 0.0f;
  float m_Distance = 0.0f;
  float m_Lengths[kRayCount] = {};  // distance to the obstacle that stopped each ray
  int m_Ray = 0;                    // the ray that is being cast
  RayCastPtr m_Request = CreateRayCast();
};
