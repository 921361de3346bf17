#pragma once

#include "Engine/Base/Math/Vector.h"

struct hkvMat3;

// A rotation quaternion with identity (0, 0, 0, 1). In a product the right-hand rotation is applied first.
struct hkvQuat
{
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;
  float w = 1.0f;

  constexpr hkvQuat() = default;
  constexpr hkvQuat(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
  static hkvQuat FromAxisAndAngle(const hkvVec3& axis, float degrees);

  hkvQuat operator*(const hkvQuat& other) const;
  hkvVec3 operator*(const hkvVec3& vector) const;
  constexpr bool operator==(const hkvQuat&) const = default;

  void Normalize();  // a zero quaternion becomes the identity
  hkvQuat GetInverse() const;
  float Dot(const hkvQuat& other) const { return x * other.x + y * other.y + z * other.z + w * other.w; }
  static hkvQuat Slerp(const hkvQuat& from, const hkvQuat& to, float t);  // along the shorter arc

  void Serialize(VArchive& archive);  // four floats
};

// A column-major 3x3 matrix. In an object's rotation, column 0 is forward, column 1 left and column 2 up.
struct hkvMat3
{
  hkvVec3 columns[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

  constexpr hkvMat3() = default;
  constexpr hkvMat3(const hkvVec3& column0, const hkvVec3& column1, const hkvVec3& column2)
      : columns{column0, column1, column2}
  {}
  explicit hkvMat3(const hkvQuat& rotation);
  hkvQuat GetQuat() const;

  const hkvVec3& GetColumn(int index) const { return columns[index]; }
  void SetColumn(int index, const hkvVec3& column) { columns[index] = column; }
  constexpr bool operator==(const hkvMat3&) const = default;

  hkvMat3 operator*(const hkvMat3& other) const;
  hkvVec3 operator*(const hkvVec3& vector) const;
  hkvMat3 GetTransposed() const;

  // Column 0 = the direction, column 2 as near to up as that allows. A direction along up takes (0, 1, 0) as side; a
  // zero direction looks along x.
  void setLookInDirectionMatrix(const hkvVec3& direction, const hkvVec3& up = {0, 0, 1});

  void SerializeX(VArchive& archive);  // nine floats, column by column
  void Serialize(VArchive& archive) { SerializeX(archive); }
};

enum class hkvDepthRange
{
  MinusOneToOne = 0,
  ZeroToOne = 1
};

// Four columns of four floats, translation in the last column.
struct hkvMat4
{
  float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  constexpr hkvMat4() = default;
  hkvMat4(const hkvMat3& rotation, const hkvVec3& translation);

  float& At(int row, int column) { return m[column * 4 + row]; }
  float At(int row, int column) const { return m[column * 4 + row]; }
  hkvMat3 GetRotation() const;
  hkvVec3 GetTranslation() const { return {m[12], m[13], m[14]}; }
  bool operator==(const hkvMat4&) const = default;

  hkvMat4 operator*(const hkvMat4& other) const;
  hkvVec4 operator*(const hkvVec4& vector) const;
  hkvVec3 TransformPoint(const hkvVec3& point) const;  // without dividing by w
  hkvVec3 TransformDirection(const hkvVec3& direction) const;
  hkvMat4 GetTransposed() const;
  bool invert();  // returns false and changes nothing if the matrix is singular

  // Projections use a view space with x right, y up and z backward. The four edges are given on the near plane.
  void setPerspectiveProjectionMatrix(float left, float right, float bottom, float top, float nearPlane, float farPlane,
                                      hkvDepthRange range = hkvDepthRange::ZeroToOne);
  void setPerspectiveProjectionMatrixFromFovX(float fovX, float aspect, float nearPlane, float farPlane,
                                              hkvDepthRange range = hkvDepthRange::ZeroToOne);
  void setOrthographicProjectionMatrix(float width, float height, float nearPlane, float farPlane,
                                       hkvDepthRange range = hkvDepthRange::ZeroToOne);
};

// Orientation of objects: R = Rz(yaw) Ry(pitch) Rx(roll). Positive yaw turns left, positive pitch looks down.
namespace hkvEulerUtil
{
hkvMat3 ConvertEulerToMat3_Rad(float roll, float pitch, float yaw, int mode = 0);
void ConvertMat3ToEuler_Rad(const hkvMat3& matrix, float& roll, float& pitch, float& yaw);
hkvMat3 ConvertEulerToMat3_Deg(float yaw, float pitch, float roll);
}
