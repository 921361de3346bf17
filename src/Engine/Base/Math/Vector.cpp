/*
 * Vector checks, normalising, angles and storage. An unset vector carries a fixed bit pattern in
 * all three components; its exponent bits are all set, so IsValid rejects it as well.
 */
#include "Engine/Base/Math/Vector.h"

#include "Engine/Base/Types/Archive.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr uint32_t kUnsetBits = 0x7FC00000;
constexpr uint32_t kExponentBits = 0x7F800000;

bool IsFinite(float value)
{
  return (std::bit_cast<uint32_t>(value) & kExponentBits) != kExponentBits;
}
}

hkvVec3 hkvVec3::Unset()
{
  const float unset = std::bit_cast<float>(kUnsetBits);
  return {unset, unset, unset};
}

bool hkvVec3::IsUnset() const
{
  // Compared as bits, because a NaN is not equal to itself as a float.
  return std::bit_cast<uint32_t>(x) == kUnsetBits && std::bit_cast<uint32_t>(y) == kUnsetBits &&
         std::bit_cast<uint32_t>(z) == kUnsetBits;
}

bool hkvVec3::IsValid() const
{
  return IsFinite(x) && IsFinite(y) && IsFinite(z);
}

bool hkvVec3::IsZero(float tolerance) const
{
  return std::abs(x) <= tolerance && std::abs(y) <= tolerance && std::abs(z) <= tolerance;
}

void hkvVec3::NormalizeIfNotZero()
{
  *this = GetNormalized();
}

hkvVec3 hkvVec3::GetNormalized() const
{
  return IsZero() ? *this : *this / GetLength();
}

float hkvVec3::GetAngleBetween(const hkvVec3& other) const
{
  const float cosine = GetNormalized().Dot(other.GetNormalized());
  // Rounding can push the cosine just past 1, where acos returns NaN.
  return std::acos(std::clamp(cosine, -1.0f, 1.0f)) * kDegreesPerRadian;
}

void hkvVec3::SerializeAsVisVector(VArchive& archive, float scale)
{
  // The archive holds scaled values, and loading divides by the scale, which must not be 0.
  hkvVec3 stored = *this * scale;
  archive.Exchange(stored.x);
  archive.Exchange(stored.y);
  archive.Exchange(stored.z);
  if (archive.IsLoading())
    *this = stored / scale;
}
