#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/VaelComponent.h"

#include <array>

// Finds a parabola from an enemy's hand to a target that is free of obstacles. It tests one segment in a sixtieth of a
// second, however long the frames are. When a segment is blocked, it tries a steeper or flatter curve.
class GrenadeCurveCalculator : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void Think() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void StartThrow(const hkvVec3& start, const hkvVec3& target);  // restarts the search if it is running
  bool IsBusy() const { return m_IsBusy; }
  // True when the search has finished and found a free curve.
  bool IsResultReady() const { return m_IsResultReady; }
  // Returns the curve and clears the result. At the horizontal distance x, its height above the start is slope * (x -
  // curvature * x * x).
  void GetThrowResult(float& slope, float& curvature, hkvVec3& target, hkvVec3& start);  // clears the result

protected:
  void OnDetach() override;

private:
  static constexpr int kSegmentCount = 10;

  void SetSlope(float slope);
  void Step();
  void AimAtSegment(int segment);
  void TryNextSlope();
  void Finish(bool found);

  int m_RetryCount = 0;
  float m_Slope = 0.0f;  // height gained for each unit of horizontal distance, at the start
  float m_Curvature = 0.0f;
  hkvVec3 m_Start;
  hkvVec3 m_Target;
  bool m_IsBusy = false;
  bool m_IsResultReady = false;
  RayCastPtr m_Ray = CreateRayCast();
  std::array<hkvVec3, kSegmentCount + 1> m_Points;  // points on the curve
  int m_Segment = 0;                                // the next segment to test
};
