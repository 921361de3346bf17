/*
 * Measures and draws how far an enemy can see. Update reads the angle, distance and head
 * direction, and once the pending raycast is done, CastNextRay stores its length and casts the
 * next of the 20 rays. Draw combines the current direction with the lengths measured so far, so
 * the shape lags behind a moving enemy.
 */
#include "Game/AI/Enemy/EnemyViewCone.h"

#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/MathHelpers.h"
#include "Game/Entities/Physics/RaycastRequest.h"

void EnemyViewCone::Update(const Enemy& enemy)
{
  constexpr hkvVec3 kApexHeight(0.0f, 0.0f, 30.0f);
  float angleY = 0.0f;
  float distanceNear = 0.0f;
  float full360Radius = 0.0f;
  hkvVec3 head;
  hkvMat3 headRotation;
  if (!enemy.IsVisible() || !vPhysXModule::Get() || !enemy.GetAI() ||
      !enemy.GetAI()->GetViewCone(m_Angle, angleY, m_Distance, distanceNear, full360Radius) ||
      !enemy.GetBoneWorldPosition(enemy.GetGrannyBone(BONE_HEAD), head, headRotation))
    return;
  m_Forward = Flatten(headRotation.GetColumn(1)).GetNormalized();
  if (m_Request->m_IsDone)
    CastNextRay(enemy);
  Draw(enemy.GetPosition() + kApexHeight);
}

hkvVec3 EnemyViewCone::GetDirection(int ray) const
{
  // With an angle of 60, ray 0 is turned by -30 and ray 5 points straight ahead; ray 15 has the
  // same direction in the second fan.
  const float share = static_cast<float>(ray % kRaysPerFan) / kRaysPerFan;
  return RotateAroundUpAxis(m_Forward, m_Angle * (share - 0.5f));
}

void EnemyViewCone::CastNextRay(const Enemy& enemy)
{
  constexpr float kFanHeights[kFanCount] = {30.0f, 150.0f};
  // The result must be stored before m_Ray moves on. A miss counts as the full distance.
  m_Lengths[m_Ray] = m_Request->m_Start.GetDistanceTo(m_Request->m_HasHit ? m_Request->m_Hit.point : m_Request->m_End);
  m_Ray = (m_Ray + 1) % kRayCount;
  const hkvVec3 start = enemy.GetPosition() + hkvVec3(0.0f, 0.0f, kFanHeights[m_Ray / kRaysPerFan]);
  m_Request->Aim(start, start + GetDirection(m_Ray) * m_Distance, &enemy);
  vPhysXModule::Get()->EnqueueRaycast(m_Request.get());
}

void EnemyViewCone::Draw(const hkvVec3& apex) const
{
  constexpr VColorRef kFanColors[kFanCount] = {{0, 255, 0, 100}, {255, 242, 0, 100}};
  for (int i = 0; i + 1 < kRayCount; ++i)
  {
    // Rays 9 and 10 belong to different fans, so no triangle joins them.
    if (i % kRaysPerFan != kRaysPerFan - 1)
      VDebugDraw::Triangle(apex, apex + GetDirection(i) * m_Lengths[i], apex + GetDirection(i + 1) * m_Lengths[i + 1],
                           kFanColors[i / kRaysPerFan], true);
  }
}
