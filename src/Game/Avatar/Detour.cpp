#include "Game/Avatar/Detour.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"

#include <algorithm>

namespace
{
constexpr float kLeastSpeed = 0.25f;  // along a wall, as a fraction of the wanted speed
constexpr float kHalfWidth = 75.0f;   // cm; half the width of the widest obstacle that the avatar goes round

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
  constexpr float kLeastSlide = 0.08f;  // like kLeastSpeed; a push straight at a wall leads nowhere
  constexpr float kSameDirection = 0.9f;
  const hkvVec3 direction = move.GetNormalized();
  if (direction.Dot(m_Direction) < kSameDirection)
    Reset();
  if (move.IsZero())
    return move;
  const hkvVec3 free = controller.TryMotion({}, direction * kTouch) / kTouch;
  if (!IsOn())
  {
    if (free.GetLength() >= kLeastSpeed)
    {
      Reset();
      return free * move.GetLength();
    }
    m_Direction = direction;
    m_Start = position;
  }

  m_WayFromStart = Flatten(position - m_Start);
  const Way way = ChooseWay(controller);
  m_Side = way.steps == 0 || way.steps == kNoWay ? 0.0f : way.side;
  if (IsOn())
    return way.firstStep.GetNormalized() * move.GetLength();
  m_SecondsHeld += Vision::GetTimer()->GetTimeDifference();
  if (free.GetLength() >= kLeastSpeed)
    return free * move.GetLength();
  if (way.steps == 0)
    return StepOffEdge(controller, direction) * move.GetLength();
  // He goes along the wall to the side to which the player pushes him.
  return free.GetLength() >= kLeastSlide ? free.GetNormalized() * (kLeastSpeed * move.GetLength()) : hkvVec3();
}

void Detour::Reset()
{
  m_Side = 0.0f;
  m_SecondsHeld = 0.0f;
}

// Chooses the shorter way round the obstacle. In a corner between a wall and a piece of furniture there is only one,
// which may be as long as both together. The avatar goes there if the player keeps pushing, because he may also want to
// hide in that corner.
Detour::Way Detour::ChooseWay(const vPhysXCharacterController& controller)
{
  constexpr float kPatience = 0.25f;             // seconds
  constexpr float kCorner = 0.75f * kHalfWidth;  // less room to one side means a corner
  if (IsOn())
    return FindWay(controller, m_Side, 2.0f * kHalfWidth);
  Way left = FindWay(controller, 1.0f, kHalfWidth), right = FindWay(controller, -1.0f, kHalfWidth);
  const float room = std::min(left.room, right.room);
  if (std::min(left.steps, right.steps) == kNoWay && room < kCorner && m_SecondsHeld >= kPatience)
  {
    m_SecondsHeld = 0.0f;  // this search takes too long for every frame
    left = FindWay(controller, 1.0f, 2.0f * kHalfWidth - room);
    right = FindWay(controller, -1.0f, 2.0f * kHalfWidth - room);
  }
  return left.steps <= right.steps ? left : right;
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

// Steps along the obstacle to that side until the avatar gets past it, at most so far from where it has stopped him.
Detour::Way Detour::FindWay(const vPhysXCharacterController& controller, float side, float farthest) const
{
  constexpr int kMostSteps = 12;
  constexpr float kStep = 15.0f, kLeastWay = 1.0f;  // cm
  const hkvVec3 aside = hkvVec3(-m_Direction.y, m_Direction.x, 0.0f) * (side * kStep);
  Way way{.side = side};
  hkvVec3 offset;
  for (int steps = 0; steps <= kMostSteps; ++steps)
  {
    if (LeadsOn(controller, offset))
    {
      way.steps = steps;
      break;
    }
    const hkvVec3 step = controller.TryMotion(offset, aside);
    offset += step;
    if (steps == 0)
      way.firstStep = step;
    const float length = step.GetLength();
    if (length < kLeastWay || (m_WayFromStart + offset).GetLength() > farthest)
      break;
    if (step.Dot(m_Direction) > -kLeastSpeed * length)
      way.room += length;
  }
  return way;
}
