/*
 * Tests the special values of hkvVec3, its normalization and its angles, mostly at the limits
 * where float arithmetic would give NaN or lose the result.
 */
#include "Engine/Base/Math/Vector.h"

#include <limits>

#include <gtest/gtest.h>

TEST(hkvVec3, UnsetIsOneExactValue)
{
  constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const struct
  {
    // Unset needs the exact NaN pattern in all three components; a NaN with the sign bit set does
    // not count.
    hkvVec3 vector;
    bool isUnset;
    bool isValid;
  } cases[] = {
      {hkvVec3::Unset(), true, false},       {{kNan, kNan, kNan}, true, false}, {{kNan, 0, kNan}, false, false},
      {{-kNan, -kNan, -kNan}, false, false}, {{0, kInfinity, 0}, false, false}, {{0, 0, 0}, false, true},
      {{3.4e38f, 1e-45f, -1}, false, true},
  };
  for (const auto& [vector, isUnset, isValid] : cases)
  {
    EXPECT_EQ(vector.IsUnset(), isUnset) << vector.x << " " << vector.y << " " << vector.z;
    EXPECT_EQ(vector.IsValid(), isValid) << vector.x << " " << vector.y << " " << vector.z;
  }
}

TEST(hkvVec3, NormalizesAllButNothing)
{
  EXPECT_EQ(hkvVec3(0, -4, 3).GetNormalized(), hkvVec3(0, -0.8f, 0.6f));
  const hkvVec3 tiny(1e-6f, -1e-6f, 0);
  // A length of about 1.4e-6 is left alone, while 2e-6 below is still normalized.
  EXPECT_EQ(tiny.GetNormalized(), tiny);
  EXPECT_FLOAT_EQ(hkvVec3(2e-6f, 0, 0).GetNormalized().x, 1.0f);
}

TEST(hkvVec3, AngleStaysDefinedForParallelVectors)
{
  const hkvVec3 vector(0.1f, 0.7f, -0.3f);
  // Rounding can push the cosine just past 1 or -1, where the arc cosine is NaN.
  EXPECT_NEAR(vector.GetAngleBetween(vector * 3.0f), 0.0f, 0.05f);
  EXPECT_NEAR(vector.GetAngleBetween(-vector), 180.0f, 0.05f);
  EXPECT_NEAR(hkvVec3(1, 0, 0).GetAngleBetween({5, 5, 0}), 45.0f, 1e-4f);
}
