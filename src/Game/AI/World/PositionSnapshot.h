#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

class Enemy;
struct AIContext;

// Where a guard, its threat and the other guards of its zone are at one moment. Copied on the main thread, so that jobs
// may test positions against it.
class AIPositionSnapshot
{
public:
  explicit AIPositionSnapshot(const AIContext& ai);

  bool IsSpaceFreeOfOthers(const hkvVec3& point) const;  // nobody within "ai_elbowRange"
  // Whether another guard would be hit by a shot from the point at the threat. Those that are on their way, and counted
  // at their destination, can be left out.
  bool IsLineOfFireBlockedByOthers(const hkvVec3& point, bool standingOnly) const;
  bool IsSegmentNearOthers(const hkvVec3& a, const hkvVec3& b) const;

  // A capsule; without a character controller it is a point.
  struct Body
  {
    explicit Body(const Enemy& enemy);
    float height = 0.0f;
    float radius = 0.0f;
  };
  struct Other
  {
    hkvVec3 position;  // where it stands or is going to stand
    Body body;
    bool isStanding;  // it stands there already
  };

  hkvVec3 m_Position;
  hkvVec3 m_ThreatPosition;
  hkvVec3 m_ThreatAimPoint;
  hkvVec3 m_EyeOffset;  // in the guard's axes
  bool m_HoldsWeapon;
  Body m_Body;
  AIVector<Other> m_Others;
};
