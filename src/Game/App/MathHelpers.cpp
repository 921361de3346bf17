/*
 * Calculates angles, rotations, random points and curves for the game. Turns between vectors or
 * quaternions share GetTurn, which yields an axis and an angle; its callers compare the angle with
 * their limit and build a quaternion from both. The two functions for random points use one
 * sampler with different radii. Angles in parameters and results are in degrees, and z is up.
 */
#include "Game/App/MathHelpers.h"

#include "Engine/Base/Math/Curve.h"
#include "Engine/Base/Math/Random.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>

float RandomBetween(float low, float high)
{
  return low + (high - low) * static_cast<float>(EngineRand()) / kEngineRandMax;
}

bool DrawChance(float chance)
{
  // The fraction of a percent is cut off: 0.015 gives 1, and 0.005 gives 0, which never succeeds.
  // With 1.0, percent is 100, which is above every remainder.
  const int percent = static_cast<int>(std::clamp(chance * 100.0f, 0.0f, 100.0f));
  return EngineRand() % 100 < percent;
}

namespace
{
struct Turn
{
  hkvVec3 axis;
  float degrees;
};

// Returns the shortest rotation from one unit vector to another.
Turn GetTurn(const hkvVec3& from, const hkvVec3& to)
{
  const hkvVec3 cross = from.Cross(to);
  // atan2 gives 0 to 180 degrees and, unlike an arc cosine, stays precise for nearly parallel
  // vectors.
  const float degrees = std::atan2(cross.GetLength(), from.Dot(to)) * kDegreesPerRadian;
  if (!cross.IsZero())
    return {cross.GetNormalized(), degrees};
  // For opposite vectors, every perpendicular axis is possible. Choose the one closest to up, so that characters turn
  // upright.
  hkvMat3 look;
  look.setLookInDirectionMatrix(from);
  return {look.GetColumn(2), degrees};
}

// Returns a random point whose distance from the vertical segment is between the two radii. All such points have the
// same probability.
hkvVec3 RandomPointAroundSegment(float length, float innerRadius, float outerRadius)
{
  const float halfLength = std::max(length, 0.0f) * 0.5f;
  const float inner = std::max(innerRadius, 0.0f);
  const float outer = std::max(outerRadius, 0.0f);
  // This is the area of two rectangles beside the segment; the round ends together form one full
  // ring. Length 2 and radii 0 and 1 give areas 4 and 3.14, so about 56% of the points fall beside
  // the segment.
  const float straightArea = 4.0f * halfLength * (outer - inner);
  const float roundArea = std::numbers::pi_v<float> * (outer * outer - inner * inner);
  if (RandomBetween(0.0f, straightArea + roundArea) <= straightArea)
  {
    const float y = RandomBetween(inner, outer);
    return {0.0f, EngineRand() & 1 ? y : -y, RandomBetween(-halfLength, halfLength)};
  }
  // The area grows with the square of the distance, so the square is drawn evenly. Drawing the
  // distance itself would crowd the points near the inner radius.
  const float distance = std::sqrt(RandomBetween(inner * inner, outer * outer));
  const float angle = RandomBetween(0.0f, 2.0f * std::numbers::pi_v<float>);
  const float z = distance * std::sin(angle);
  return {0.0f, distance * std::cos(angle), z + std::copysign(halfLength, z)};
}
}

float WrapAngle360(float degrees)
{
  const float rest = std::fmod(degrees, 360.0f);
  const float wrapped = rest < 0.0f ? rest + 360.0f : rest;
  // Adding 360 to a tiny negative rest can round to exactly 360, which is outside the range.
  return wrapped >= 360.0f ? 0.0f : wrapped;
}

hkvVec3 RotateAroundUpAxis(const hkvVec3& vector, float degrees)
{
  const float sine = std::sin(degrees / kDegreesPerRadian);
  const float cosine = std::cos(degrees / kDegreesPerRadian);
  return {vector.x * cosine - vector.y * sine, vector.x * sine + vector.y * cosine, vector.z};
}

hkvQuat RotationBetweenVectors(const hkvVec3& from, const hkvVec3& to)
{
  constexpr float kShortest = 0.001f;
  if (from.GetLength() < kShortest || to.GetLength() < kShortest)
    return {};
  const Turn turn = GetTurn(from.GetNormalized(), to.GetNormalized());
  return turn.degrees < 0.001f ? hkvQuat() : hkvQuat::FromAxisAndAngle(turn.axis, turn.degrees);
}

hkvVec3 RotateVectorTowards(const hkvVec3& direction, const hkvVec3& target, float maxDegrees)
{
  const hkvVec3 from = direction.GetNormalized();
  const hkvVec3 to = target.GetNormalized();
  if (from.IsZero())
    return to;
  if (to.IsZero())
    return from;
  const Turn turn = GetTurn(from, to);
  return turn.degrees <= maxDegrees ? to : hkvQuat::FromAxisAndAngle(turn.axis, maxDegrees) * from;
}

hkvQuat RotateTowards(const hkvQuat& rotation, const hkvQuat& target, float maxDegrees)
{
  const hkvVec3 forward(1, 0, 0);
  const Turn turn = GetTurn(rotation * forward, target * forward);
  // Only the x axes are compared. Once they are within maxDegrees, the target is taken whole, so a
  // remaining roll is applied in one step.
  return turn.degrees <= maxDegrees ? target : hkvQuat::FromAxisAndAngle(turn.axis, maxDegrees) * rotation;
}

void DirectionToEuler(const hkvVec3& direction, float& yaw, float& pitch, float& roll)
{
  hkvMat3 look;
  look.setLookInDirectionMatrix(direction);
  hkvEulerUtil::ConvertMat3ToEuler_Rad(look, roll, pitch, yaw);
  yaw *= kDegreesPerRadian;
  pitch *= kDegreesPerRadian;
  roll *= kDegreesPerRadian;
}

hkvVec3 EulerToDirection(float yaw, float pitch, float roll)
{
  return hkvEulerUtil::ConvertEulerToMat3_Deg(yaw, pitch, roll).GetColumn(0);
}

bool EulerDifference(hkvVec3& current, const hkvVec3& target, float rate, float seconds)
{
  hkvVec3 difference = target - current;
  // Yaw takes the short way round: from 350 to 10 the difference is -340, which becomes 20. Pitch
  // and roll are not wrapped.
  difference.x = WrapAngle360(difference.x + 180.0f) - 180.0f;
  const float length = difference.GetLength();
  // The arrival test uses the distance for 1/60 s, whatever the frame time is. A step below that
  // covers the whole rest still returns false; the next call then reports the arrival.
  if (length <= rate)
  {
    current = target;
    return true;
  }
  const float step = std::min(rate * 60.0f * seconds, length);  // a long frame must not go past the target
  current += difference * (step / length);
  return false;
}

int TurnSign(const hkvVec3& a, const hkvVec3& b)
{
  if (a.IsZero() || b.IsZero() || a.GetAngleBetween(b) <= 1.0f)
    return 0;
  // Height is ignored here, though the angle above includes it. Exactly opposite vectors give 0
  // and count as left.
  return a.y * b.x - b.y * a.x > 0.0f ? -1 : 1;
}

float ProjectPointOntoSegment(const hkvVec3& point, const hkvVec3& start, const hkvVec3& end, hkvVec3& nearest)
{
  const hkvVec3 segment = end - start;
  const hkvVec3 offset = point - start;
  const float lengthSquared = segment.GetLengthSquared();
  // Clamping keeps the point between the ends. A segment without length gives its start instead of
  // a division by zero.
  const float share = lengthSquared > 0.0f ? std::clamp(offset.Dot(segment) / lengthSquared, 0.0f, 1.0f) : 0.0f;
  nearest = start + segment * share;
  return segment.y * offset.x - segment.x * offset.y > 0.0f ? -1.0f : 1.0f;
}

hkvVec3 RandomPointInCapsuleArea(float length, float radius)
{
  if (2.0f * radius + length <= 0.0f)
    return {};
  return RandomPointAroundSegment(length, 0.0f, radius);
}

hkvVec3 RandomPointAroundCapsuleArea(float length, float radius)
{
  return RandomPointAroundSegment(length, radius + 50.0f, radius + 100.0f);
}

VSmartPtr<Curve2D> ParseCurve(const char* text)
{
  VSmartPtr<Curve2D> curve = new Curve2D;
  for (const VString& pointText : SplitString(text ? text : "", '#'))
  {
    const std::vector<VString> parts = SplitString(pointText, ',');
    if (parts.size() != 6)
      continue;
    float numbers[6];
    std::transform(parts.begin(), parts.end(), numbers,
                   [](const VString& part) { return static_cast<float>(atof(part.AsChar())); });
    curve->AddPoint({{numbers[0], numbers[1]}, {numbers[2], numbers[3]}, {numbers[4], numbers[5]}});
  }
  if (curve->GetPointCount() < 2)
    curve->Clear();
  return curve;
}
