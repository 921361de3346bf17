/*
 * Tests curves through sorted points with optional tangents, and the sampled lookup table made
 * from them. GetValue takes x itself, whereas GetLookupValue takes 0 to 1 over the whole curve.
 */
#include "Engine/Base/Math/Curve.h"

#include <gtest/gtest.h>

TEST(VCurve2D, IsExactAtItsPointsAndStraightWithoutTangents)
{
  VCurve2D curve;
  EXPECT_EQ(curve.GetValue(3), 0.0f);
  curve.AddPoint({{4, 2}, {}, {}});
  curve.AddPoint({{0, 10}, {}, {}});  // sorted before the first point
  curve.AddPoint({{5, 3}, {-0.5f, 1}, {}});
  // From (0, 10) to (4, 2) the slope is -2, so x = 1 gives 8 and x = 3 gives 4. Beyond the ends
  // the curve keeps the value of its nearest point.
  const struct
  {
    float x, y;
  } cases[] = {{-1, 10}, {0, 10}, {1, 8}, {3, 4}, {4, 2}, {5, 3}, {99, 3}};
  for (const auto& [x, y] : cases)
    EXPECT_EQ(curve.GetValue(x), y) << x;
  EXPECT_EQ(curve.GetMaxX(), 5.0f);
}

TEST(VCurve2D, FollowsItsTangents)
{
  // The control points are at thirds of the way, so that x is proportional to t: y = 3t²(1 - t) + t³ with t = x / 3.
  VCurve2D curve;
  curve.AddPoint({{0, 0}, {}, {1, 0}});
  curve.AddPoint({{3, 1}, {-1, 0}, {}});
  for (float x = 0; x <= 3; x += 0.25f)
  {
    const float t = x / 3;
    EXPECT_NEAR(curve.GetValue(x), 3 * t * t * (1 - t) + t * t * t, 1e-6f) << x;
  }
}

TEST(VCurve2D, NeverRunsBackwardWithTangentsThatOvershoot)
{
  // {5, 5} reaches far past the next point at x = 1, and {-2, 0} points backward.
  const hkvVec2 tangents[] = {{5, 5}, {1, 1}, {0.3f, 0}, {-2, 0}};
  for (const hkvVec2 out : tangents)
    for (const hkvVec2 in : tangents)
    {
      VCurve2D curve;
      curve.AddPoint({{0, 0}, {}, out});
      // Incoming tangents point back from their point, hence the negation.
      curve.AddPoint({{1, 1}, in * -1.0f, {}});
      float previous = 0;
      for (float x = 0; x <= 1; x += 1.0f / 1024)
      {
        EXPECT_GE(curve.GetValue(x), previous - 1e-6f) << x;
        previous = curve.GetValue(x);
      }
    }
}

TEST(VCurve2D, LookupMixesItsSamples)
{
  VCurve2D curve;
  curve.AddPoint({{0, 0}, {}, {}});
  curve.AddPoint({{1, 4}, {}, {}});
  curve.AddPoint({{2, 0}, {}, {}});
  curve.CreateLookup(3, 2);  // the values are 0, 4, 0
  // 0.25 lies halfway between the first two samples, 0 and 4.
  EXPECT_EQ(curve.GetLookupValue(0.25f), 2.0f);
  EXPECT_EQ(curve.GetLookupValue(0.5f), 4.0f);
  EXPECT_EQ(curve.GetLookupValue(1), 0.0f);
  EXPECT_EQ(curve.GetLookupValue(7), 0.0f);

  // Changing a point leaves the table as it was until UpdateCurve samples the curve again.
  curve.SetPoint(1, {{1, 8}, {}, {}});
  EXPECT_EQ(curve.GetLookupValue(0.5f), 4.0f);
  curve.UpdateCurve();
  EXPECT_EQ(curve.GetLookupValue(0.5f), 8.0f);
}
