/*
 * Copies the places of a guard, its threat and the other guards, then tests points and segments
 * against these copies. The constructor lets the zone fill the list of others, and the tests read
 * nothing but the members and constants. The two tests for free space first compare heights to
 * skip guards on other floors, while the line-of-fire test measures its distances directly.
 */
#include "Game/AI/World/PositionSnapshot.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/WorldVariables.h"

#include <algorithm>

// Larger height differences mean different floors, where guards don't obstruct each other.
static constexpr float kHeightMargin = 50.0f;

AIPositionSnapshot::AIPositionSnapshot(const AIContext& ai)
    : m_Position(ai.enemy->GetPosition()),
      m_ThreatPosition(ai.knowledge->believedThreat.position),
      m_ThreatAimPoint(ai.knowledge->believedThreat.aimPoint),
      m_EyeOffset(ai.enemy->GetRotationMatrix().GetTransposed() * (ai.sensor->GetEyePosition() - m_Position)),
      m_HoldsWeapon(ai.enemy->GetWeapon() != nullptr),
      m_Body(*ai.enemy)
{
  // Without a zone the list stays empty, and the tests then find nobody in the way.
  if (ai.zone)
    ai.zone->zone.CollectOtherAIs(*this, ai);
}

AIPositionSnapshot::Body::Body(const Enemy& enemy)
{
  if (!enemy.GetController())
    return;
  const CapsuleRecord capsule = enemy.GetCapsule();
  radius = capsule.radius;
  // The record's height leaves out the two round caps: 120 with a radius of 30 makes a body of
  // 180.
  height = capsule.height + 2.0f * capsule.radius;
}

bool AIPositionSnapshot::IsSpaceFreeOfOthers(const hkvVec3& point) const
{
  return std::ranges::none_of(m_Others, [&](const Other& other) {
    const bool isOnItsFloor = point.z <= other.position.z + other.body.height + kHeightMargin &&
                              other.position.z <= point.z + m_Body.height + kHeightMargin;
    const hkvVec2 offset(point.x - other.position.x, point.y - other.position.y);
    return isOnItsFloor && offset.GetLength() <= m_Body.radius + other.body.radius + ai_elbowRange;
  });
}

// Only guards who are nearer to the threat can stand in the way. Otherwise, two guards beside a cornered intruder would
// wait for each other for ever.
bool AIPositionSnapshot::IsLineOfFireBlockedByOthers(const hkvVec3& point, bool standingOnly) const
{
  constexpr float kMaxDistance = 100.0f;
  const float range = point.GetDistanceTo(m_ThreatPosition);
  hkvVec3 eye = point;
  if (m_HoldsWeapon)
  {
    hkvMat3 rotation;
    // At the new point the guard would face the threat, so the eye offset is turned to that
    // direction instead of the current one.
    rotation.setLookInDirectionMatrix(m_ThreatPosition - point);
    eye += rotation * m_EyeOffset;
  }
  return std::ranges::any_of(m_Others, [&](const Other& other) {
    const hkvVec3 center = other.position + hkvVec3(0, 0, other.body.height * 0.5f);
    return (other.isStanding || !standingOnly) && other.position.GetDistanceTo(m_ThreatPosition) < range &&
           IsPointNearSegment(center, eye, m_ThreatAimPoint, kMaxDistance);
  });
}

bool AIPositionSnapshot::IsSegmentNearOthers(const hkvVec3& a, const hkvVec3& b) const
{
  return std::ranges::any_of(m_Others, [&](const Other& other) {
    const float bottom = other.position.z - kHeightMargin;
    const float top = other.position.z + other.body.height + kHeightMargin;
    // The height range of the whole segment has to overlap the band round the other guard. For a
    // guard of height 180 at z = 0, the band reaches from -50 to 230.
    const bool isOnItsFloor = std::max(a.z, b.z) >= bottom && std::min(a.z, b.z) <= top;
    return isOnItsFloor && IsPointNearSegment(other.position, a, b, other.body.radius + ai_elbowRange);
  });
}
