#include "Game/Avatar/Detour.h"

#include "Engine/Physics/CharacterController.h"

#include <algorithm>

namespace
{
constexpr int kNoWay = 100;

// Right before an edge, only a long motion slides past it. Returns the direction to that side.
hkvVec3 StepOffEdge(const vPhysXCharacterController& controller, const hkvVec3& direction)
{
  constexpr float kLong = 25.0f;  // cm
  const hkvVec3 left(-direction.y, direction.x, 0.0f);
  return controller.TryMotion({}, direction * kLong).Dot(left) >= 0.0f ? left : -left;
}
}

hkvVec3 Detour::Adapt(const vPhysXCharacterController& controller, const hkvVec3& position, const hkvVec3& move)
{
  constexpr float kTouch = 5.0f;        // cm
  constexpr float kLeastSpeed = 0.25f;  // fraction of the wanted speed
  constexpr float kLeastSlide = 0.08f;  // the same; a push straight at a wall leads nowhere
  constexpr float kSameDirection = 0.9f;
  const hkvVec3 direction = move.GetNormalized();
  if (direction.Dot(m_Direction) < kSameDirection)
    m_Side = 0.0f;
  if (move.IsZero())
    return move;
  const hkvVec3 free = controller.TryMotion({}, direction * kTouch) / kTouch;
  if (!IsOn())
  {
    if (free.GetLength() >= kLeastSpeed)
      return free * move.GetLength();
    m_Direction = direction;
    m_Start = position;
  }

  m_WayFromStart = Flatten(position - m_Start);
  hkvVec3 left, right;
  const int stepsLeft = m_Side < 0.0f ? kNoWay : CountSteps(controller, 1.0f, left);
  const int stepsRight = m_Side > 0.0f ? kNoWay : CountSteps(controller, -1.0f, right);
  const int steps = std::min(stepsLeft, stepsRight);
  m_Side = steps == 0 || steps == kNoWay ? 0.0f : stepsLeft <= stepsRight ? 1.0f : -1.0f;
  if (!IsOn() && free.GetLength() >= kLeastSpeed)
    return free * move.GetLength();
  if (!IsOn() && steps == 0)
    return StepOffEdge(controller, direction) * move.GetLength();
  if (!IsOn())  // he goes along the wall to the side to which the player pushes him
    return free.GetLength() >= kLeastSlide ? free.GetNormalized() * (kLeastSpeed * move.GetLength()) : hkvVec3();
  return (m_Side > 0.0f ? left : right).GetNormalized() * move.GetLength();
}

// Returns whether the avatar gets past the obstacle when he runs on from there. Tries the way in short pieces, because
// a long motion skips a low obstacle on which he can't step, such as a plinth.
bool Detour::LeadsOn(const vPhysXCharacterController& controller, const hkvVec3& offset) const
{
  constexpr int kPieces = 4;
  constexpr float kPiece = 25.0f, kLeastProgress = 15.0f;  // cm
  hkvVec3 way = m_WayFromStart + offset;
  for (int i = 0; i < kPieces && way.Dot(m_Direction) < kLeastProgress; ++i)
    way += controller.TryMotion(way - m_WayFromStart, m_Direction * kPiece);
  return way.Dot(m_Direction) >= kLeastProgress;
}

// Counts the steps along the obstacle until the avatar gets past it.
int Detour::CountSteps(const vPhysXCharacterController& controller, float side, hkvVec3& firstStep) const
{
  constexpr int kMostSteps = 8;
  constexpr float kStep = 15.0f, kFarthest = 75.0f, kLeastWay = 1.0f;  // cm
  const hkvVec3 aside = hkvVec3(-m_Direction.y, m_Direction.x, 0.0f) * (side * kStep);
  hkvVec3 offset;
  for (int steps = 0; steps <= kMostSteps; ++steps)
  {
    if (LeadsOn(controller, offset))
      return steps;
    const hkvVec3 step = controller.TryMotion(offset, aside);
    offset += step;
    if (steps == 0)
      firstStep = step;
    if (step.GetLength() < kLeastWay || (m_WayFromStart + offset).GetLength() > kFarthest)
      break;
  }
  return kNoWay;
}
