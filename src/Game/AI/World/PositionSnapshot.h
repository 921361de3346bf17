#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

class Enemy;
struct AIContext;

// The positions of a guard, the threat that it believes in and the other guards of its zone at one moment. It is made
// on the main thread; jobs can then test positions against it.
class AIPositionSnapshot
{
public:
  explicit AIPositionSnapshot(const AIContext& ai);

  bool IsSpaceFreeOfOthers(const hkvVec3& point) const;  // true if nobody is within "ai_elbowRange"
  // Returns true if a shot from the point at the threat would hit another guard. Walking guards count at their
  // destination; standingOnly leaves them out.
  bool IsLineOfFireBlockedByOthers(const hkvVec3& point, bool standingOnly) const;
  bool IsSegmentNearOthers(const hkvVec3& a, const hkvVec3& b) const;

  // The size of a guard's capsule; 0 without a character controller.
  struct Body
  {
    explicit Body(const Enemy& enemy);
    float height = 0.0f;
    float radius = 0.0f;
  };
  struct Other
  {
    hkvVec3 position;  // the guard's destination if it is walking, otherwise its position
    Body body;
    bool isStanding;  // the guard is at that position already
  };

  hkvVec3 m_Position;
  hkvVec3 m_ThreatPosition;
  hkvVec3 m_ThreatAimPoint;
  hkvVec3 m_EyeOffset;  // in the guard's local axes
  bool m_HoldsWeapon;
  Body m_Body;
  AIVector<Other> m_Others;
};
