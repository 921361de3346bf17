/*
 * Tests the helpers for angles, rotations, directions, segments, random points and curves. Forward
 * is x, left is y and up is z, and angles are in degrees. Most tests run a table of cases through
 * one function and compare with a small tolerance, naming the failing row. Exact comparisons are
 * kept for results that must be hit precisely, such as a reached target.
 */
#include "Engine/Base/Math/Curve.h"
#include "Game/App/MathHelpers.h"

#include <algorithm>

#include <gtest/gtest.h>

namespace
{
void ExpectNear(const hkvVec3& actual, const hkvVec3& expected, const char* what, float tolerance = 1e-4f)
{
  for (int axis = 0; axis < 3; ++axis)
    EXPECT_NEAR(actual[axis], expected[axis], tolerance) << what << ", component " << axis;
}

const hkvVec3 kForward(1, 0, 0);
const hkvVec3 kLeft(0, 1, 0);
const hkvVec3 kUp(0, 0, 1);
}

TEST(MathHelpers, WrapsAngles)
{
  const struct
  {
    // The result lies from 0 up to but not including 360. Adding 360 to -1e-10 rounds to 360 in a
    // float, so that case must still give 0.
    float degrees, wrapped;
  } cases[] = {{0, 0}, {360, 0}, {-90, 270}, {725, 5}, {-1e-10f, 0}, {359.5f, 359.5f}, {-720, 0}};
  for (const auto& [degrees, wrapped] : cases)
    EXPECT_EQ(WrapAngle360(degrees), wrapped) << degrees;
}

TEST(MathHelpers, FindsTheRotationBetweenVectors)
{
  // Every pair is tried, including exact opposites and a pair that is almost opposite, where the
  // axis of the turn is hard to determine.
  const hkvVec3 vectors[] = {kForward, -kForward,     kLeft,          kUp,
                             -kUp,     {3, -2, 0.5f}, {-3, 2, -0.5f}, {-3, 2.0001f, -0.5f}};
  for (const hkvVec3& from : vectors)
    for (const hkvVec3& to : vectors)
      ExpectNear(RotationBetweenVectors(from, to) * from.GetNormalized(), to.GetNormalized(), "turned", 1e-3f);
  // A vector shorter than about a thousandth has no usable direction, and nearly equal directions
  // need no turn; both give exactly the identity.
  EXPECT_EQ(RotationBetweenVectors(kForward, kLeft * 0.0009f), hkvQuat());
  EXPECT_EQ(RotationBetweenVectors(kForward, {1, 1e-5f, 0}), hkvQuat());
  // A half turn could use many axes. Up is expected to stay up, so a figure turns round instead of
  // tipping over.
  ExpectNear(RotationBetweenVectors(kForward, -kForward) * kUp, kUp, "turning round on the feet");
}

TEST(MathHelpers, TurnsVectorsStepByStep)
{
  // Halfway between forward and left, both components are the square root of 0.5, about 0.707. The
  // results have length 1 whatever the lengths of the inputs.
  const float half = std::sqrt(0.5f);
  const struct
  {
    const char* what;
    hkvVec3 direction, target;
    float maxDegrees;
    hkvVec3 result;
  } cases[] = {
      {"half of the way", kForward * 7, kLeft * 3, 45, {half, half, 0}},
      {"all of it", kForward, kLeft * 3, 90.01f, kLeft},
      {"opposite", kForward, -kForward, 90, kLeft},
      {"opposite, straight up", kUp, -kUp, 180.01f, -kUp},
      {"from nothing", {0, 0, 0}, kUp * 2, 1, kUp},
      {"to nothing", kUp * 2, {0, 0, 0}, 180, kUp},
  };
  // Opposite vectors turn by way of the left, and straight up needs another axis than up itself.
  // If one vector is zero, the result is the direction of the other. The limits of 90.01 and
  // 180.01 leave room for rounding, so the target is surely reached.
  for (const auto& [what, direction, target, maxDegrees, result] : cases)
    ExpectNear(RotateVectorTowards(direction, target, maxDegrees), result, what);
}

TEST(MathHelpers, TurnsRotationsByTheirForwardAxes)
{
  const hkvQuat target = hkvEulerUtil::ConvertEulerToMat3_Deg(60, 0, 30).GetQuat();
  // The first step covers 20 of the 60 degrees between the forward axes and adds no roll. The
  // remaining 40 fit into the limit of 41 below, so that step returns the target itself, with its
  // roll.
  const hkvQuat step = RotateTowards(hkvQuat(), target, 20);
  ExpectNear(step * kForward, EulerToDirection(20, 0, 0), "one step");
  ExpectNear(step * kUp, kUp, "not rolled yet");
  EXPECT_EQ(RotateTowards(step, target, 41), target);
}

TEST(MathHelpers, ConvertsDirectionsAndAngles)
{
  // Looking up has a negative pitch. Straight up and straight down have no yaw of their own, so 0
  // is expected.
  const struct
  {
    const char* what;
    hkvVec3 direction;
    float yaw, pitch;
  } cases[] = {
      {"forward", {5, 0, 0}, 0, 0},        {"left", {0, 1, 0}, 90, 0}, {"right", {0, -1, 0}, -90, 0},
      {"left and up", {0, 1, 1}, 90, -45}, {"up", {0, 0, 1}, 0, -90},  {"down", {0, 0, -3}, 0, 90},
      {"down a bit", {1, 0, -1}, 0, 45},
  };
  for (const auto& [what, direction, expectedYaw, expectedPitch] : cases)
  {
    float yaw, pitch, roll;
    DirectionToEuler(direction, yaw, pitch, roll);
    ExpectNear({yaw, pitch, roll}, {expectedYaw, expectedPitch, 0}, what);
    // The way back gives the direction with length 1, and the roll of 123 must not influence it.
    ExpectNear(EulerToDirection(yaw, pitch, 123), direction.GetNormalized(), what);
  }
  ExpectNear(RotateAroundUpAxis({2, 0, 3}, 90), {0, 2, 3}, "around up");
}

TEST(MathHelpers, MovesAnglesToTheirTarget)
{
  // From 350 to 20 the short way is 30 degrees forward, over 360. One frame of a sixtieth of a
  // second at speed 10 moves 10 degrees, so the angle becomes 360.
  hkvVec3 angles(350, 0, 0);
  EXPECT_FALSE(EulerDifference(angles, {20, 0, 0}, 10, 1.0f / 60));
  ExpectNear(angles, {360, 0, 0}, "over the end of the circle");
  // Ten seconds would carry the angle far past its target, so the step is cut at 380. That equals
  // 20 on the circle, but the function reports arrival with the next call, which also stores the
  // plain 20.
  EXPECT_FALSE(EulerDifference(angles, {20, 0, 0}, 10, 10.0f));
  ExpectNear(angles, {380, 0, 0}, "a long frame stops at the target");
  EXPECT_TRUE(EulerDifference(angles, {20, 0, 0}, 10, 1.0f / 60));
  EXPECT_EQ(angles, hkvVec3(20, 0, 0));
}

TEST(MathHelpers, TellsLeftFromRight)
{
  EXPECT_EQ(TurnSign(kForward, kLeft), 1);
  EXPECT_EQ(TurnSign(kForward, -kLeft), -1);
  // Small deviations count as straight ahead: 0.01 to the side gives 0, while 0.03 already gives a
  // sign. A zero vector has no side either.
  EXPECT_EQ(TurnSign(kForward, {1, 0.01f, 0}), 0);
  EXPECT_EQ(TurnSign(kForward, {1, -0.03f, 0}), -1);
  EXPECT_EQ(TurnSign({0, 0, 0}, kLeft), 0);
  EXPECT_EQ(TurnSign(kLeft, {0, 0, 0}), 0);

  // The segment starts at the origin. Points before or behind it are moved to the nearer end, so x
  // = 13 becomes 10, but they still get their side. A point on the line and a segment without
  // length both give 1, never 0.
  const struct
  {
    hkvVec3 point, end, nearest;
    float side;
  } cases[] = {
      {{3, 2, 1}, {10, 0, 0}, {3, 0, 0}, 1},  {{3, -2, 1}, {10, 0, 0}, {3, 0, 0}, -1},
      {{-3, 2, 0}, {10, 0, 0}, {0, 0, 0}, 1}, {{13, -2, 0}, {10, 0, 0}, {10, 0, 0}, -1},
      {{3, 0, 0}, {10, 0, 0}, {3, 0, 0}, 1},  {{3, 2, 1}, {0, 0, 0}, {0, 0, 0}, 1},
  };
  for (const auto& [point, end, expected, side] : cases)
  {
    hkvVec3 nearest;
    EXPECT_EQ(ProjectPointOntoSegment(point, {0, 0, 0}, end, nearest), side);
    ExpectNear(nearest, expected, "nearest");
  }
}

TEST(MathHelpers, ScattersPointsEvenlyOverACapsule)
{
  constexpr float kLength = 100;
  constexpr float kRadius = 40;
  // The segment runs along z around the origin. Clamping z to -50 and 50 finds its nearest point,
  // which covers the round ends as well.
  const auto distanceFromSegment = [](const hkvVec3& point) {
    return point.GetDistanceTo({0, 0, std::clamp(point.z, -kLength / 2, kLength / 2)});
  };
  constexpr int kDraws = 20000;
  int besideSegment = 0;
  int nearSegment = 0;
  for (int i = 0; i < kDraws; ++i)
  {
    const hkvVec3 inside = RandomPointInCapsuleArea(kLength, kRadius);
    ASSERT_EQ(inside.x, 0.0f);
    ASSERT_LE(distanceFromSegment(inside), kRadius + 0.01f);
    besideSegment += std::abs(inside.z) < kLength / 2;
    nearSegment += distanceFromSegment(inside) < kRadius / 2;
    const float around = distanceFromSegment(RandomPointAroundCapsuleArea(kLength, kRadius));
    // Points around the capsule lie 50 to 100 outside its radius, here 90 to 140 from the segment.
    // The hundredth allows for rounding.
    ASSERT_GE(around, kRadius + 49.99f);
    ASSERT_LE(around, kRadius + 100.01f);
  }
  // The rectangle beside the segment is 2 * 40 * 100, and both ends have pi * 40² together. Half the radius gives a
  // similar share.
  EXPECT_NEAR(besideSegment, kDraws * 0.614f, 500);
  // In numbers, 8000 of 13027 is 0.614 and 5257 of 13027 is 0.4035. The standard deviation is
  // about 70 draws, so a margin of 500 practically never fails by chance.
  EXPECT_NEAR(nearSegment, kDraws * 0.4035f, 500);
  // A negative length gives the origin.
  EXPECT_EQ(RandomPointInCapsuleArea(-10, 5), hkvVec3());
}

TEST(MathHelpers, ParsesCurves)
{
  // A curve is returned even for null, just without points. One point alone doesn't make a curve.
  // In the last row the entries with two and with seven numbers are skipped, and the two complete
  // ones remain.
  const struct
  {
    const char* text;
    int pointCount;
  } cases[] = {{nullptr, 0},
               {"", 0},
               {"1,2,0,0,0,0", 0},
               {"0,0,0,0,0,0#1,1,0,0,0,0", 2},
               {"0,0,0,0,0,0#5,5#1,1,0,0,0,0#2,2,0,0,0,0,0", 2}};
  for (const auto& [text, pointCount] : cases)
    EXPECT_EQ(ParseCurve(text)->GetPointCount(), pointCount) << (text ? text : "null");

  // The six numbers of a point are its position, the incoming tangent and the outgoing tangent,
  // each as x and y.
  const VSmartPtr<Curve2D> curve = ParseCurve("0,1,2,3,4,5#6,-7.5,8,9,10,1.5e-3");
  EXPECT_EQ(curve->GetPoint(0).tangentIn, hkvVec2(2, 3));
  EXPECT_EQ(curve->GetPoint(1).position, hkvVec2(6, -7.5f));
  EXPECT_EQ(curve->GetPoint(1).tangentOut, hkvVec2(10, 1.5e-3f));
}
