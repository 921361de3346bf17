/*
 * Plain value types for two, three and four floats. The operators return new values, nearly all
 * usable at compile time, and the larger operations rest on the small ones: compound assignments
 * on the binary operators, lengths and distances on Dot. A default-constructed vector is zero,
 * which is a different state from the unset value of hkvVec3.
 */
#pragma once

#include <cmath>
#include <cstdint>

class VArchive;

// Coordinates are right-handed, with x forward, y left and z up, in centimetres. Angles are in degrees unless a name
// says otherwise.

inline constexpr float kDegreesPerRadian = 57.295776f;

struct hkvVec2
{
  float x = 0.0f;
  float y = 0.0f;

  constexpr hkvVec2() = default;
  constexpr hkvVec2(float x, float y) : x(x), y(y) {}

  constexpr hkvVec2 operator+(hkvVec2 other) const { return {x + other.x, y + other.y}; }
  constexpr hkvVec2 operator-(hkvVec2 other) const { return {x - other.x, y - other.y}; }
  constexpr hkvVec2 operator*(float scale) const { return {x * scale, y * scale}; }
  constexpr bool operator==(const hkvVec2&) const = default;
  // Zero for perpendicular vectors. (3, 4) with itself gives 25, the squared length, whose root
  // GetLength returns as 5.
  constexpr float Dot(hkvVec2 other) const { return x * other.x + y * other.y; }
  float GetLength() const { return std::sqrt(Dot(*this)); }
};

struct hkvVec3
{
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;

  constexpr hkvVec3() = default;
  constexpr hkvVec3(float x, float y, float z) : x(x), y(y), z(z) {}

  // Returns the value that stands for "no vector given": three quiet NaNs.
  static hkvVec3 Unset();
  // The operator == below can't do this test, because a NaN is unequal even to itself.
  bool IsUnset() const;  // compares the bit pattern with Unset()
  // An unset vector isn't valid either, since its components are NaNs.
  bool IsValid() const;  // no component is infinite or NaN, tested by bits

  constexpr hkvVec3 operator-() const { return {-x, -y, -z}; }
  constexpr hkvVec3 operator+(const hkvVec3& other) const { return {x + other.x, y + other.y, z + other.z}; }
  constexpr hkvVec3 operator-(const hkvVec3& other) const { return {x - other.x, y - other.y, z - other.z}; }
  constexpr hkvVec3 operator*(float scale) const { return {x * scale, y * scale, z * scale}; }
  // The divisor isn't checked: 0 turns components into infinities or NaNs, which IsValid reports.
  constexpr hkvVec3 operator/(float divisor) const { return {x / divisor, y / divisor, z / divisor}; }
  constexpr hkvVec3& operator+=(const hkvVec3& other) { return *this = *this + other; }
  // The difference is complete before anything is stored, so subtracting a vector from itself
  // gives zero in all components.
  constexpr hkvVec3& operator-=(const hkvVec3& other) { return *this = *this - other; }
  constexpr hkvVec3& operator*=(float scale) { return *this = *this * scale; }
  // Compares exactly, without a tolerance; use IsZero on a difference where rounding matters.
  constexpr bool operator==(const hkvVec3&) const = default;
  // Every index other than 0 and 1 gives z, so the index isn't range-checked.
  float& operator[](int index) { return index == 0 ? x : index == 1 ? y : z; }
  float operator[](int index) const { return index == 0 ? x : index == 1 ? y : z; }

  constexpr float Dot(const hkvVec3& other) const { return x * other.x + y * other.y + z * other.z; }
  // Perpendicular to both vectors. Forward (1, 0, 0) crossed with left (0, 1, 0) gives up (0, 0,
  // 1); swapping the two flips the sign.
  constexpr hkvVec3 Cross(const hkvVec3& other) const
  {
    return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
  }
  // Saves the square root when lengths are only compared; the limit must then be squared too, such
  // as 25 for a length of 5.
  constexpr float GetLengthSquared() const { return Dot(*this); }
  float GetLength() const { return std::sqrt(Dot(*this)); }
  float GetDistanceTo(const hkvVec3& other) const { return (*this - other).GetLength(); }

  bool IsZero(float tolerance = 1e-6f) const;  // every component within the tolerance
  void NormalizeIfNotZero();
  hkvVec3 GetNormalized() const;                      // a zero vector is returned unchanged
  float GetAngleBetween(const hkvVec3& other) const;  // degrees, 0 to 180

  void SerializeAsVisVector(VArchive& archive, float scale = 1.0f);  // three floats: the vector times the scale
  void Serialize(VArchive& archive) { SerializeAsVisVector(archive); }
};

// Lets the scale stand on the left as well.
constexpr hkvVec3 operator*(float scale, const hkvVec3& vector)
{
  return vector * scale;
}

// Returns the vector with z = 0.
constexpr hkvVec3 Flatten(const hkvVec3& vector)
{
  return {vector.x, vector.y, 0.0f};
}

struct hkvVec4
{
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;
  float w = 0.0f;

  constexpr hkvVec4() = default;
  constexpr hkvVec4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
  constexpr hkvVec4(const hkvVec3& xyz, float w) : x(xyz.x), y(xyz.y), z(xyz.z), w(w) {}

  constexpr hkvVec3 GetXyz() const { return {x, y, z}; }
  constexpr hkvVec4 operator+(const hkvVec4& other) const
  {
    return {x + other.x, y + other.y, z + other.z, w + other.w};
  }
  constexpr hkvVec4 operator-(const hkvVec4& other) const
  {
    return {x - other.x, y - other.y, z - other.z, w - other.w};
  }
  constexpr hkvVec4 operator*(float scale) const { return {x * scale, y * scale, z * scale, w * scale}; }
  constexpr bool operator==(const hkvVec4&) const = default;
  // Here w counts like the other components; for a product of the spatial part alone, use GetXyz
  // first.
  constexpr float Dot(const hkvVec4& other) const { return x * other.x + y * other.y + z * other.z + w * other.w; }
};
