#include "Game/Entities/Components/GrenadeCurveCalculator.h"

#include "Game/App/GameModule.h"
#include "Game/Entities/Physics/RaycastRequest.h"

V_DEFINE_CLASS(GrenadeCurveCalculator, VaelComponent, GameModule);

GrenadeCurveCalculator::GrenadeCurveCalculator()
{
  CreateRayCast(m_Ray);
}

GrenadeCurveCalculator::~GrenadeCurveCalculator()
{
  ReleaseRayCast(m_Ray);
}

// TODO(ai): search for a free curve.
void GrenadeCurveCalculator::Think() {}
void GrenadeCurveCalculator::StartThrow(const hkvVec3&, const hkvVec3&) {}

void GrenadeCurveCalculator::GetThrowResult(float& slope, float& curvature, hkvVec3& target, hkvVec3& start)
{
  slope = m_Slope;
  curvature = m_Curvature;
  target = m_Target;
  start = m_Start;
  m_IsResultReady = false;
}

void GrenadeCurveCalculator::OnAttach() {}
void GrenadeCurveCalculator::OnDetach() {}
