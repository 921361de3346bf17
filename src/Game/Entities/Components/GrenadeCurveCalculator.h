#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/VaelComponent.h"

#include <array>

// Finds a parabola from an enemy's hand to a target that no obstacle blocks. It tests one segment a frame, and steeper
// and flatter curves when one is blocked.
class GrenadeCurveCalculator : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void Think() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void StartThrow(const hkvVec3& start, const hkvVec3& target);  // restarts a running search
  bool IsBusy() const { return m_IsBusy; }
  // False after the search if every curve is blocked.
  bool IsResultReady() const { return m_IsResultReady; }
  // The height above the start at the horizontal distance x is slope * (x - curvature * x * x).
  void GetThrowResult(float& slope, float& curvature, hkvVec3& target, hkvVec3& start);  // clears the result

protected:
  void OnDetach() override;

private:
  static constexpr int kSegmentCount = 10;

  void SetSlope(float slope);
  void TestSegment(int segment);
  void TryNextSlope();
  void Finish(bool found);

  int m_RetryCount = 0;
  float m_Slope = 0.0f;  // height gained over the horizontal distance at the start
  float m_Curvature = 0.0f;
  hkvVec3 m_Start;
  hkvVec3 m_Target;
  bool m_IsBusy = false;
  bool m_IsResultReady = false;
  RayCastPtr m_Ray = CreateRayCast();
  std::array<hkvVec3, kSegmentCount + 1> m_Points;  // on the curve
  int m_Segment = 0;                                // the next one to test
};
