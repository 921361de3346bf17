#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Entities/Physics/RaycastRequest.h"

class Enemy;

// Shows what lies in an enemy's view, with two fans of rays: from the knees and from the chest. One ray is cast at a
// time.
class EnemyViewCone
{
public:
  void Update(const Enemy& enemy);  // once a frame

private:
  static constexpr int kFanCount = 2;
  static constexpr int kRaysPerFan = 10;
  static constexpr int kRayCount = kFanCount * kRaysPerFan;

  hkvVec3 GetDirection(int ray) const;
  void CastNextRay(const Enemy& enemy);
  void Draw(const hkvVec3& apex) const;

  hkvVec3 m_Forward;  // horizontal
  float m_Angle = 0.0f;
  float m_Distance = 0.0f;
  float m_Lengths[kRayCount] = {};  // up to what has stopped the ray
  int m_Ray = 0;                    // being cast
  RayCastPtr m_Request = CreateRayCast();
};
