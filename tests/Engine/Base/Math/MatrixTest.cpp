/*
 * Tests rotations as Euler angles, matrices and quaternions, then the inverses and projections of
 * 4x4 matrices. Many expected values are plain axes or borders that can be worked out by hand, and
 * the rest are round trips or comparisons between two ways to the same rotation. Results go
 * through the ExpectNear helpers, which compare component by component and name the failing case.
 */
#include "Engine/Base/Math/Matrix.h"

#include <cstdlib>

#include <gtest/gtest.h>

namespace
{
// The default tolerance suits values around 1; callers with large coordinates pass a wider one.
void ExpectNear(const hkvVec3& actual, const hkvVec3& expected, const char* what, float tolerance = 1e-5f)
{
  for (int axis = 0; axis < 3; ++axis)
    EXPECT_NEAR(actual[axis], expected[axis], tolerance) << what << ", component " << axis;
}

void ExpectNear(const hkvMat3& actual, const hkvMat3& expected, const char* what)
{
  for (int column = 0; column < 3; ++column)
    ExpectNear(actual.GetColumn(column), expected.GetColumn(column), what);
}

constexpr float kHalf = 0.70710678f;  // sine of 45 degrees
}

TEST(hkvEulerUtil, TurnsObjectsAsTheLevelsExpect)
{
  // Forward, side and up are where the X, Y and Z axes end up. For yaw 90 and pitch -45, the X
  // axis is first pitched to (kHalf, 0, kHalf) and then turned left to (0, kHalf, kHalf). A
  // positive pitch looks down.
  const struct
  {
    const char* what;
    float yaw, pitch, roll;
    hkvVec3 forward, side, up;
  } cases[] = {
      {"straight", 0, 0, 0, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
      {"turned left", 90, 0, 0, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}},
      {"turned right by 45", -45, 0, 0, {kHalf, -kHalf, 0}, {kHalf, kHalf, 0}, {0, 0, 1}},
      {"looking down", 0, 90, 0, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}},
      {"left, then half up", 90, -45, 0, {0, kHalf, kHalf}, {-1, 0, 0}, {0, -kHalf, kHalf}},
      {"rolled", 0, 0, 90, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
      {"rolled after turning", 90, 0, 90, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}},
  };
  for (const auto& [what, yaw, pitch, roll, forward, side, up] : cases)
    ExpectNear(hkvEulerUtil::ConvertEulerToMat3_Deg(yaw, pitch, roll), {forward, side, up}, what);
}

TEST(hkvEulerUtil, MatrixQuaternionAndAnglesAgree)
{
  // The steps of 35 end exactly at 180, and pitch includes both vertical directions.
  for (float yaw = -170; yaw <= 180; yaw += 35)
    for (const float pitch : {-90.0f, -89.0f, -30.0f, 0.0f, 45.0f, 90.0f})
      for (float roll = -180; roll <= 180; roll += 45)
      {
        const hkvMat3 matrix = hkvEulerUtil::ConvertEulerToMat3_Deg(yaw, pitch, roll);
        float rollBack, pitchBack, yawBack;
        // The _Rad functions take roll first, while ConvertEulerToMat3_Deg takes yaw first. The
        // angles are not compared themselves, because at a pitch of 90 or -90 yaw and roll turn
        // around the same axis and many pairs give one rotation. The matrices must agree instead.
        hkvEulerUtil::ConvertMat3ToEuler_Rad(matrix, rollBack, pitchBack, yawBack);
        ExpectNear(hkvEulerUtil::ConvertEulerToMat3_Rad(rollBack, pitchBack, yawBack), matrix, "angles");
        ExpectNear(hkvMat3(matrix.GetQuat()), matrix, "quaternion");

        // The rightmost factor acts first: roll around X, then pitch around Y, then yaw around Z.
        const hkvQuat turns = hkvQuat::FromAxisAndAngle({0, 0, 1}, yaw) * hkvQuat::FromAxisAndAngle({0, 1, 0}, pitch) *
                              hkvQuat::FromAxisAndAngle({1, 0, 0}, roll);
        ExpectNear(hkvMat3(turns), matrix, "three turns");
      }
}

TEST(hkvQuat, SlerpTakesTheShorterArc)
{
  const hkvQuat from = hkvQuat::FromAxisAndAngle({0, 0, 1}, 10);
  const hkvQuat to = hkvQuat::FromAxisAndAngle({0, 0, 1}, 70);
  // Negating all four components gives the same rotation, but interpolating toward it without a
  // sign check would take the long way around.
  const hkvQuat sameAsTo(-to.x, -to.y, -to.z, -to.w);
  // A quarter of the way from 10 to 70 degrees is 10 + 0.25 * 60 = 25.
  const hkvVec3 expected = hkvQuat::FromAxisAndAngle({0, 0, 1}, 25) * hkvVec3(1, 0, 0);
  ExpectNear(hkvQuat::Slerp(from, to, 0.25f) * hkvVec3(1, 0, 0), expected, "direct");
  ExpectNear(hkvQuat::Slerp(from, sameAsTo, 0.25f) * hkvVec3(1, 0, 0), expected, "other sign");
  // Between equal rotations the arc is zero, where the usual formula would divide by the sine of
  // zero.
  ExpectNear(hkvQuat::Slerp(from, from, 0.5f) * hkvVec3(1, 0, 0), from * hkvVec3(1, 0, 0), "no way to go");
  ExpectNear(to.GetInverse() * (to * hkvVec3(1, 2, 3)), {1, 2, 3}, "inverse");
}

TEST(hkvMat3, LooksInADirection)
{
  // The length of the direction does not count. A vertical direction has no heading, so the side
  // stays on the Y axis, and a zero direction gives the identity.
  const struct
  {
    const char* what;
    hkvVec3 direction, forward, side, up;
  } cases[] = {
      {"left", {0, 5, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}},
      {"half up", {3, 0, 3}, {kHalf, 0, kHalf}, {0, 1, 0}, {-kHalf, 0, kHalf}},
      {"straight up", {0, 0, 2}, {0, 0, 1}, {0, 1, 0}, {-1, 0, 0}},
      {"straight down", {0, 0, -2}, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}},
      {"nowhere", {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
  };
  for (const auto& [what, direction, forward, side, up] : cases)
  {
    hkvMat3 matrix;
    matrix.setLookInDirectionMatrix(direction);
    ExpectNear(matrix, {forward, side, up}, what);
  }
}

TEST(hkvMat4, InverseUndoesAViewFarFromTheOrigin)
{
  const hkvMat4 world(hkvEulerUtil::ConvertEulerToMat3_Deg(30, 20, 0), {150000, -80000, 300});
  hkvMat4 projection;
  projection.setPerspectiveProjectionMatrixFromFovX(90, 16.0f / 9.0f, 5, 50000);
  hkvMat4 view = world;
  ASSERT_TRUE(view.invert());
  // Neighboring floats near 150000 are 1/64 apart, so the way there and back cannot be more exact
  // than a few hundredths.
  ExpectNear(view.TransformPoint(world.TransformPoint({100, 20, -30})), {100, 20, -30}, "there and back", 0.05f);
  hkvMat4 unprojection = projection;
  ASSERT_TRUE(unprojection.invert());
  const hkvVec4 point = unprojection * (projection * hkvVec4(10, -20, -300, 1));
  ExpectNear(point.GetXyz() * (1 / point.w), {10, -20, -300}, "projection", 0.01f);
}

TEST(hkvMat4, SingularMatricesStayAsTheyAre)
{
  // The second vector is twice the first, so the determinant is zero and no inverse exists.
  const hkvMat3 flat({1, 2, 3}, {2, 4, 6}, {7, 8, 9});
  const hkvMat4 flatTransform(flat, {1, 1, 1});
  hkvMat4 transform = flatTransform;
  EXPECT_FALSE(transform.invert());
  EXPECT_EQ(transform, flatTransform);
  // The determinant is only about 1e-9 in size, yet the matrix can be inverted, so smallness alone
  // must not count as singular.
  hkvMat4 small(hkvMat3({1e-3f, 0, 0}, {0, 0, 1e-3f}, {0, 1e-3f, 0}), {});
  ASSERT_TRUE(small.invert());
  ExpectNear(small.TransformPoint({1, 2, 3}), {1000, 3000, 2000}, "small but whole", 0.01f);
}

TEST(hkvMat4, ProjectsTheBordersOfTheView)
{
  hkvMat4 perspective, widePerspective, orthographic;
  // Left, right, bottom and top are measured on the near plane at 2. The far plane at 10 is five
  // times as distant, so the right top corner (3, 1) becomes (15, 5) there.
  perspective.setPerspectiveProjectionMatrix(-1, 3, -2, 1, 2, 10);
  // Half of 90 degrees has a tangent of 1, so at distance 1 the view is 1 wide to each side and,
  // with an aspect of 2, 0.5 high.
  widePerspective.setPerspectiveProjectionMatrixFromFovX(90, 2, 1, 100, hkvDepthRange::MinusOneToOne);
  orthographic.setOrthographicProjectionMatrix(20, 10, 1, 5);
  const struct
  {
    const char* what;
    const hkvMat4& projection;
    hkvVec3 viewPoint, screenPoint;
  } cases[] = {
      {"left bottom near", perspective, {-1, -2, -2}, {-1, -1, 0}},
      {"right top far", perspective, {15, 5, -10}, {1, 1, 1}},
      {"right top near", widePerspective, {1, 0.5f, -1}, {1, 1, -1}},
      {"left far", widePerspective, {-100, 0, -100}, {-1, 0, 1}},
      {"flat near", orthographic, {10, -5, -1}, {1, -1, 0}},
      {"flat far", orthographic, {-10, 5, -5}, {-1, 1, 1}},
  };
  for (const auto& [what, projection, viewPoint, screenPoint] : cases)
  {
    const hkvVec4 clip = projection * hkvVec4(viewPoint, 1);
    ExpectNear(clip.GetXyz() * (1 / clip.w), screenPoint, what);
  }
}
