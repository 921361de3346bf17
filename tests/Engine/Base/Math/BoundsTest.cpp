/*
 * Tests that an axis-aligned box grows from empty, that segments hit it only between their ends,
 * and that a sphere built from an array encloses its points.
 */
#include "Engine/Base/Math/Bounds.h"

#include <gtest/gtest.h>

TEST(hkvAlignedBBox, GrowsFromNothing)
{
  hkvAlignedBBox box;
  EXPECT_FALSE(box.IsValid());
  EXPECT_FALSE(box.Contains({0, 0, 0}));
  box.ExpandToInclude(hkvVec3(1, 2, 3));
  // An empty box adds nothing, so one point is still all the box holds and its extent stays zero.
  box.ExpandToInclude(hkvAlignedBBox());
  EXPECT_EQ(box.GetExtent(), hkvVec3());
  box.ExpandToInclude(hkvVec3(-1, 4, 3));
  EXPECT_EQ(box.GetCenter(), hkvVec3(0, 3, 3));
  EXPECT_TRUE(box.Contains({-1, 4, 3}));
  EXPECT_FALSE(box.Contains({-1, 4, 3.01f}));
}

TEST(hkvAlignedBBox, IsHitByTheSegmentOnly)
{
  const hkvAlignedBBox box({0, 0, 0}, {10, 10, 10});
  // Both corner cases run diagonally: "across a corner" follows x + y = 0.5 and cuts through the
  // box between (0, 0.5) and (0.5, 0), while "past a corner" follows x + y = -0.5 and stays
  // outside.
  const struct
  {
    const char* what;
    hkvVec3 start, end;
    bool isHit;
  } cases[] = {
      {"through", {-5, 5, 5}, {15, 5, 5}, true},
      {"ends before it", {-5, 5, 5}, {-1, 5, 5}, false},
      {"starts behind it", {11, 5, 5}, {15, 5, 5}, false},
      {"inside", {4, 4, 4}, {5, 5, 5}, true},
      {"a point inside", {4, 4, 4}, {4, 4, 4}, true},
      {"a point outside", {4, 4, 14}, {4, 4, 14}, false},
      {"along a face", {-5, 10, 5}, {15, 10, 5}, true},
      {"beside a face", {-5, 10.01f, 5}, {15, 10.01f, 5}, false},
      {"across a corner", {-1, 1.5f, 5}, {1.5f, -1, 5}, true},
      {"past a corner", {-1, 0.5f, 5}, {0.5f, -1, 5}, false},
  };
  for (const auto& [what, start, end, isHit] : cases)
  {
    EXPECT_EQ(box.IntersectsRay(start, end), isHit) << what;
    EXPECT_EQ(box.IntersectsRay(end, start), isHit) << what << ", backward";
  }
}

TEST(hkvBoundingSphere, HoldsAllPoints)
{
  const hkvVec3 points[] = {{0, 0, 0}, {10, 0, 0}, {5, 8, 1}, {5, -3, 9}};
  hkvBoundingSphere sphere;
  sphere.set(points, 4);
  for (const hkvVec3& point : points)
    EXPECT_LE(sphere.m_vCenter.GetDistanceTo(point), sphere.m_fRadius);
  // A negative radius marks the empty sphere, since zero would be the sphere of a single point.
  sphere.set(points, 0);
  EXPECT_LT(sphere.m_fRadius, 0.0f);
}
