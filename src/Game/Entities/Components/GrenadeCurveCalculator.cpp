/*
 * Searches for a parabola along which a grenade can fly from a start to a target. StartThrow sets
 * up the first one, and Think then tests its straight segments one by one with raycasts. A hit
 * away from the target makes TryNextSlope build another parabola, until one is free or the retries
 * are used up. The caller waits until the search is no longer busy and fetches the result, if
 * there is one, with GetThrowResult.
 */
#include "Game/Entities/Components/GrenadeCurveCalculator.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(GrenadeCurveCalculator, VaelComponent, GameModule);

void GrenadeCurveCalculator::OnDetach()
{
  LeaveTick();
}

void GrenadeCurveCalculator::StartThrow(const hkvVec3& start, const hkvVec3& target)
{
  m_Start = start;
  m_Target = target;
  m_RetryCount = 0;
  m_IsBusy = true;
  m_IsResultReady = false;
  SetSlope(1.0f);
  RegisterForTick();
}

void GrenadeCurveCalculator::GetThrowResult(float& slope, float& curvature, hkvVec3& target, hkvVec3& start)
{
  slope = m_Slope;
  curvature = m_Curvature;
  target = m_Target;
  start = m_Start;
  m_IsResultReady = false;
}

// Saves and loads the state: a running search continues with its current ray, and a finished one keeps its result for
// the throw.
void GrenadeCurveCalculator::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (id != VAEL_MSG_SAVE_STATE && id != VAEL_MSG_LOAD_STATE)
    return;
  SaveGameExchangeBool(m_IsBusy);
  SaveGameExchangeBool(m_IsResultReady);
  SaveGameExchangeVec3(m_Start);
  SaveGameExchangeVec3(m_Target);
  SaveGameExchangeFloat(m_Slope);
  SaveGameExchangeFloat(m_Curvature);
  SaveGameExchangeInt(m_RetryCount);
  int segment = m_Segment;
  SaveGameExchangeInt(segment);
  if (id == VAEL_MSG_SAVE_STATE || !m_IsBusy)
    return;
  // SetSlope rebuilds the points, which are not saved, but also resets m_Segment, so the saved
  // value is put back afterwards. Step counts up right after aiming, so a saved 3 means that the
  // ray of segment 2 was the current one and must be cast again.
  SetSlope(m_Slope);
  m_Segment = std::clamp(segment, 0, kSegmentCount);
  if (m_Segment > 0)
  {
    AimAtSegment(m_Segment - 1);
    vPhysXModule::Get()->EnqueueRaycast(m_Ray.get(), kCollisionMask_Sight);
  }
  RegisterForTick();
}

// The search

void GrenadeCurveCalculator::Think()
{
  constexpr float kStepsPerSecond = 60.0f;
  // At 30 frames per second this gives 2 steps; at 144 it rounds to 0, and std::max raises it to
  // 1. The loop ends early if a ray is not done yet.
  const auto steps = static_cast<int>(std::lround(kStepsPerSecond * Vision::GetTimer()->GetTimeDifference()));
  for (int i = 0; i < std::max(steps, 1) && m_IsBusy && m_Ray->m_IsDone; ++i)
    Step();
}

void GrenadeCurveCalculator::Step()
{
  if (m_Ray->m_HasHit)
    return TryNextSlope();
  if (m_Segment == kSegmentCount)
    return Finish(true);
  AimAtSegment(m_Segment++);
  vPhysXModule::Get()->PerformRaycast(m_Ray.get(), kCollisionMask_Sight);
}

void GrenadeCurveCalculator::Finish(bool found)
{
  m_IsBusy = false;
  m_IsResultReady = found;
}

// Calculates the parabola that begins with this slope and ends at the target.
void GrenadeCurveCalculator::SetSlope(float slope)
{
  const hkvVec3 way = m_Target - m_Start;
  // A vertical throw would have no parabola.
  const float distance = std::max(hkvVec3(way.x, way.y, 0.0f).GetLength(), 1.0f);
  m_Slope = slope;
  // The height at distance x is (x - curvature * x * x) * slope, and this curvature makes it equal
  // way.z at the target. For a level throw over 10 units it is 0.1, so slope 1 peaks at 2.5
  // halfway. The slope must not be 0.
  m_Curvature = (distance - way.z / slope) / (distance * distance);
  for (int i = 0; i <= kSegmentCount; ++i)
  {
    const float share = static_cast<float>(i) / kSegmentCount;
    const float x = share * distance;
    m_Points[static_cast<size_t>(i)] =
        m_Start + hkvVec3(way.x * share, way.y * share, (x - m_Curvature * x * x) * slope);
  }
  m_Segment = 0;
  m_Ray->Reset();
  m_Ray->m_HasHit = false;
}

void GrenadeCurveCalculator::AimAtSegment(int segment)
{
  const size_t point = static_cast<size_t>(segment);
  m_Ray->Aim(m_Points[point], m_Points[point + 1], GetOwner(), VaelGame::Get()->m_Avatar);
}

// Tries several slopes, from a steep throw to one that is aimed slightly downwards.
void GrenadeCurveCalculator::TryNextSlope()
{
  // The first attempt uses slope 1 from StartThrow. The retries go from 2.23716 down to about
  // -0.155 and step over 0, by which SetSlope would divide.
  constexpr int kMaxRetries = 10;
  constexpr float kSteepest = 2.23716f;
  constexpr float kStep = 0.265786f;
  constexpr float kTargetRadius = 5.0f;  // obstacles this close to the target may be hit

  if (m_RetryCount == kMaxRetries)
    Finish(false);
  else if ((m_Ray->m_Hit.point - m_Target).GetLength() < kTargetRadius)
    Finish(true);
  else
    SetSlope(kSteepest - kStep * static_cast<float>(m_RetryCount++));
}
