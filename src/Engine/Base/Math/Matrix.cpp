/*
 * Quaternions, rotation matrices, Euler angles and projections, with the conversions between them.
 * Matrices multiply column vectors from the left, so the right-hand factor of a product acts
 * first. The conversions expect rotations without scale, and the products do not normalise their
 * results. Both kinds of projection start from the identity and take their depth row from the
 * helpers for the chosen depth range.
 */
#include "Engine/Base/Math/Matrix.h"

#include "Engine/Base/Types/Archive.h"

#include <algorithm>

namespace
{
// Gauss-Jordan elimination of four columns of four floats. It calculates in double precision, because the matrices of
// views far from the origin mix large and small numbers.
bool InvertColumns(float* columns)
{
  constexpr int N = 4;
  double left[N][N];
  double right[N][N] = {};
  for (int i = 0; i < N; ++i)
  {
    // Each array row holds a matrix column, so the elimination works on the transpose. The inverse
    // of a transpose is the transposed inverse, so the rows can be copied back as columns at the
    // end.
    std::copy_n(columns + i * N, N, left[i]);
    right[i][i] = 1.0;
  }
  for (int step = 0; step < N; ++step)
  {
    // The largest remaining entry becomes the divisor, because a small one would magnify rounding
    // errors.
    int pivot = step;
    for (int i = step + 1; i < N; ++i)
      if (std::abs(left[i][step]) > std::abs(left[pivot][step]))
        pivot = i;
    // The limit follows the size of the input entries, so a uniformly tiny matrix is not taken for
    // a singular one. The input is still intact here, as results are written only after the last
    // step.
    double largest = 0.0;
    for (int i = 0; i < N; ++i)
      largest = std::max<double>(largest, std::abs(columns[i * N + step]));
    // The negated comparison also rejects NaN and a component that is 0 in all columns.
    if (!(std::abs(left[pivot][step]) > 1e-12 * largest))
      return false;
    std::swap(left[pivot], left[step]);
    std::swap(right[pivot], right[step]);
    const double scale = 1.0 / left[step][step];
    for (int row = 0; row < N; ++row)
    {
      left[step][row] *= scale;
      right[step][row] *= scale;
    }
    for (int i = 0; i < N; ++i)
    {
      // The pivot line itself must be left out, or it would subtract itself to 0.
      const double factor = i == step ? 0.0 : left[i][step];
      for (int row = 0; row < N; ++row)
      {
        left[i][row] -= factor * left[step][row];
        right[i][row] -= factor * right[step][row];
      }
    }
  }
  for (int i = 0; i < N; ++i)
    std::copy_n(right[i], N, columns + i * N);
  return true;
}

// The third row of a projection matrix: depth = (z * first + second) / w.
struct DepthTerms
{
  float first;
  float second;
};

DepthTerms GetPerspectiveDepth(float nearPlane, float farPlane, hkvDepthRange range)
{
  // The planes must differ. For near 1, far 3 and a range from 0 to 1, both terms are -1.5: z = -1
  // gives 0 / 1 = 0, and z = -3 gives 3 / 3 = 1.
  const float inverseLength = 1.0f / (nearPlane - farPlane);
  if (range == hkvDepthRange::ZeroToOne)
    return {farPlane * inverseLength, nearPlane * farPlane * inverseLength};
  return {(farPlane + nearPlane) * inverseLength, 2.0f * nearPlane * farPlane * inverseLength};
}

DepthTerms GetOrthographicDepth(float nearPlane, float farPlane, hkvDepthRange range)
{
  // Here w stays 1, so depth is linear in z. For near 1, far 3 and a range from 0 to 1, both terms
  // are -0.5: z = -1 gives 0 and z = -3 gives 1.
  const float inverseLength = 1.0f / (nearPlane - farPlane);
  if (range == hkvDepthRange::ZeroToOne)
    return {inverseLength, nearPlane * inverseLength};
  return {2.0f * inverseLength, (farPlane + nearPlane) * inverseLength};
}
}

hkvQuat hkvQuat::FromAxisAndAngle(const hkvVec3& axis, float degrees)
{
  const float halfAngle = degrees / kDegreesPerRadian * 0.5f;
  // A zero axis stays zero, and the resulting quaternion leaves vectors unturned.
  const hkvVec3 part = axis.GetNormalized() * std::sin(halfAngle);
  return {part.x, part.y, part.z, std::cos(halfAngle)};
}

hkvQuat hkvQuat::operator*(const hkvQuat& other) const
{
  return {w * other.x + x * other.w + y * other.z - z * other.y, w * other.y - x * other.z + y * other.w + z * other.x,
          w * other.z + x * other.y - y * other.x + z * other.w, w * other.w - x * other.x - y * other.y - z * other.z};
}

hkvVec3 hkvQuat::operator*(const hkvVec3& vector) const
{
  const hkvVec3 axis(x, y, z);
  // A shorter form of q * v * inverse(q), valid for unit quaternions. For 90 degrees about z, (1,
  // 0, 0) has a side of (0, 1.41, 0); the sum is (1, 0, 0) + (0, 1, 0) + (-1, 0, 0) = (0, 1, 0).
  const hkvVec3 side = axis.Cross(vector) * 2.0f;
  return vector + side * w + axis.Cross(side);
}

void hkvQuat::Normalize()
{
  const float length = std::sqrt(Dot(*this));
  *this = length > 0.0f ? hkvQuat(x / length, y / length, z / length, w / length) : hkvQuat();
}

hkvQuat hkvQuat::GetInverse() const
{
  const float lengthSquared = Dot(*this);
  if (lengthSquared == 0.0f)
    return {};
  // Dividing by the squared length makes this correct for quaternions that are not of unit length
  // too.
  return {-x / lengthSquared, -y / lengthSquared, -z / lengthSquared, w / lengthSquared};
}

hkvQuat hkvQuat::Slerp(const hkvQuat& from, const hkvQuat& to, float t)
{
  const float cosine = from.Dot(to);
  float fromWeight = 1.0f - t;
  float toWeight = t;
  // Rotations that are close together are mixed linearly, because the sine below would be nearly 0.
  if (std::abs(cosine) < 0.9995f)
  {
    const float angle = std::acos(std::abs(cosine));
    fromWeight = std::sin(fromWeight * angle) / std::sin(angle);
    toWeight = std::sin(toWeight * angle) / std::sin(angle);
  }
  // A quaternion and its negative are the same rotation. A cosine of -0.5 was therefore treated as
  // 60 degrees instead of 120, and the flipped sign makes the mix follow that shorter arc.
  if (cosine < 0.0f)
    toWeight = -toWeight;
  hkvQuat result(from.x * fromWeight + to.x * toWeight, from.y * fromWeight + to.y * toWeight,
                 from.z * fromWeight + to.z * toWeight, from.w * fromWeight + to.w * toWeight);
  // The linear mix cuts across the arc and comes out slightly too short.
  result.Normalize();
  return result;
}

void hkvQuat::Serialize(VArchive& archive)
{
  archive.Exchange(x);
  archive.Exchange(y);
  archive.Exchange(z);
  archive.Exchange(w);
}

hkvMat3::hkvMat3(const hkvQuat& rotation)
    : columns{rotation * hkvVec3(1, 0, 0), rotation * hkvVec3(0, 1, 0), rotation * hkvVec3(0, 0, 1)}
{}

hkvQuat hkvMat3::GetQuat() const
{
  const hkvVec3& forward = columns[0];
  const hkvVec3& side = columns[1];
  const hkvVec3& up = columns[2];
  // Four times the square of each component. The largest component is a safe divisor for the others.
  const float squares[4] = {1 + forward.x - side.y - up.z, 1 - forward.x + side.y - up.z, 1 - forward.x - side.y + up.z,
                            1 + forward.x + side.y + up.z};
  hkvQuat result;
  // The four values add up to 4, so the largest is at least 1 for a rotation. Each case holds the
  // quaternion times four times its largest component, a factor that Normalize removes. The
  // identity gives (0, 0, 0, 4) and so (0, 0, 0, 1).
  switch (std::max_element(squares, squares + 4) - squares)
  {
    case 0:
      result = {squares[0], forward.y + side.x, forward.z + up.x, side.z - up.y};
      break;
    case 1:
      result = {forward.y + side.x, squares[1], side.z + up.y, up.x - forward.z};
      break;
    case 2:
      result = {forward.z + up.x, side.z + up.y, squares[2], forward.y - side.x};
      break;
    default:
      result = {side.z - up.y, up.x - forward.z, forward.y - side.x, squares[3]};
      break;
  }
  result.Normalize();
  return result;
}

hkvMat3 hkvMat3::operator*(const hkvMat3& other) const
{
  return {*this * other.columns[0], *this * other.columns[1], *this * other.columns[2]};
}

hkvVec3 hkvMat3::operator*(const hkvVec3& vector) const
{
  return columns[0] * vector.x + columns[1] * vector.y + columns[2] * vector.z;
}

hkvMat3 hkvMat3::GetTransposed() const
{
  return {{columns[0].x, columns[1].x, columns[2].x},
          {columns[0].y, columns[1].y, columns[2].y},
          {columns[0].z, columns[1].z, columns[2].z}};
}

void hkvMat3::setLookInDirectionMatrix(const hkvVec3& direction, const hkvVec3& up)
{
  const hkvVec3 forward = direction.IsZero() ? hkvVec3(1, 0, 0) : direction.GetNormalized();
  // The order of the factors makes this point left: (0, 0, 1) x (1, 0, 0) = (0, 1, 0).
  const hkvVec3 side = up.Cross(forward);
  columns[0] = forward;
  columns[1] = side.IsZero() ? hkvVec3(0, 1, 0) : side.GetNormalized();
  columns[2] = columns[0].Cross(columns[1]);
}

void hkvMat3::SerializeX(VArchive& archive)
{
  for (hkvVec3& column : columns)
    column.Serialize(archive);
}

hkvMat4::hkvMat4(const hkvMat3& rotation, const hkvVec3& translation)
{
  for (int column = 0; column < 4; ++column)
  {
    const hkvVec3& source = column < 3 ? rotation.columns[column] : translation;
    // The bottom row is left at 0, 0, 0, 1 from the member initialiser.
    for (int row = 0; row < 3; ++row)
      At(row, column) = source[row];
  }
}

hkvMat3 hkvMat4::GetRotation() const
{
  // Takes over any scale contained in the matrix.
  return {{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}};
}

hkvMat4 hkvMat4::operator*(const hkvMat4& other) const
{
  hkvMat4 result;
  for (int column = 0; column < 4; ++column)
    for (int row = 0; row < 4; ++row)
      result.At(row, column) = At(row, 0) * other.At(0, column) + At(row, 1) * other.At(1, column) +
                               At(row, 2) * other.At(2, column) + At(row, 3) * other.At(3, column);
  return result;
}

hkvVec4 hkvMat4::operator*(const hkvVec4& vector) const
{
  const auto dotRow = [&](int row) {
    return At(row, 0) * vector.x + At(row, 1) * vector.y + At(row, 2) * vector.z + At(row, 3) * vector.w;
  };
  return {dotRow(0), dotRow(1), dotRow(2), dotRow(3)};
}

hkvVec3 hkvMat4::TransformPoint(const hkvVec3& point) const
{
  // The bottom row is ignored, so a projection matrix needs the hkvVec4 product and a division by
  // w instead.
  return TransformDirection(point) + GetTranslation();
}

hkvVec3 hkvMat4::TransformDirection(const hkvVec3& direction) const
{
  return {m[0] * direction.x + m[4] * direction.y + m[8] * direction.z,
          m[1] * direction.x + m[5] * direction.y + m[9] * direction.z,
          m[2] * direction.x + m[6] * direction.y + m[10] * direction.z};
}

hkvMat4 hkvMat4::GetTransposed() const
{
  hkvMat4 result;
  for (int column = 0; column < 4; ++column)
    for (int row = 0; row < 4; ++row)
      result.At(row, column) = At(column, row);
  return result;
}

bool hkvMat4::invert()
{
  return InvertColumns(m);
}

void hkvMat4::setPerspectiveProjectionMatrix(float left, float right, float bottom, float top, float nearPlane,
                                             float farPlane, hkvDepthRange range)
{
  const DepthTerms depth = GetPerspectiveDepth(nearPlane, farPlane, range);
  *this = hkvMat4();
  At(0, 0) = 2.0f * nearPlane / (right - left);
  At(1, 1) = 2.0f * nearPlane / (top - bottom);
  // This term shifts an off-centre view. It is multiplied by z and later divided by w = -z, so the
  // shift is the same at all depths. With edges 0 and 2 on a near plane at 1, x = 0 maps to -1 and
  // x = 2 to 1.
  At(0, 2) = (right + left) / (right - left);
  At(1, 2) = (top + bottom) / (top - bottom);
  At(2, 2) = depth.first;
  At(2, 3) = depth.second;
  At(3, 2) = -1.0f;
  // The 1 from the identity has to go, or w would be 1 - z instead of the distance in front of the
  // viewer.
  At(3, 3) = 0.0f;
}

void hkvMat4::setPerspectiveProjectionMatrixFromFovX(float fovX, float aspect, float nearPlane, float farPlane,
                                                     hkvDepthRange range)
{
  // The angle is the full horizontal one in degrees. With 90 degrees, a near plane at 1 and an
  // aspect of 2, right is 1 and top is 0.5.
  const float right = nearPlane * std::tan(fovX * 0.5f / kDegreesPerRadian);
  const float top = right / aspect;
  setPerspectiveProjectionMatrix(-right, right, -top, top, nearPlane, farPlane, range);
}

void hkvMat4::setOrthographicProjectionMatrix(float width, float height, float nearPlane, float farPlane,
                                              hkvDepthRange range)
{
  const DepthTerms depth = GetOrthographicDepth(nearPlane, farPlane, range);
  *this = hkvMat4();
  At(0, 0) = 2.0f / width;
  At(1, 1) = 2.0f / height;
  At(2, 2) = depth.first;
  At(2, 3) = depth.second;
}

hkvMat3 hkvEulerUtil::ConvertEulerToMat3_Rad(float roll, float pitch, float yaw, int /*mode*/)
{
  const float sinRoll = std::sin(roll), cosRoll = std::cos(roll);
  const float sinPitch = std::sin(pitch), cosPitch = std::cos(pitch);
  const float sinYaw = std::sin(yaw), cosYaw = std::cos(yaw);
  // The first column is the forward direction: a yaw of 90 degrees turns it to (0, 1, 0), and a
  // positive pitch makes its z negative.
  return {{cosYaw * cosPitch, sinYaw * cosPitch, -sinPitch},
          {cosYaw * sinPitch * sinRoll - sinYaw * cosRoll, sinYaw * sinPitch * sinRoll + cosYaw * cosRoll,
           cosPitch * sinRoll},
          {cosYaw * sinPitch * cosRoll + sinYaw * sinRoll, sinYaw * sinPitch * cosRoll - cosYaw * sinRoll,
           cosPitch * cosRoll}};
}

void hkvEulerUtil::ConvertMat3ToEuler_Rad(const hkvMat3& matrix, float& roll, float& pitch, float& yaw)
{
  const hkvVec3& forward = matrix.GetColumn(0);
  const hkvVec3& side = matrix.GetColumn(1);
  // The cosine of the pitch. It is not negative, so the pitch lies between -90 and 90 degrees.
  const float level = std::hypot(forward.x, forward.y);
  pitch = std::atan2(-forward.z, level);
  // When the object looks straight up or down, yaw and roll turn it about the same axis. The whole angle is then
  // returned as yaw.
  const bool isVertical = level < 1e-5f;
  // At a pitch of 90 degrees the side column depends only on yaw - roll: a yaw of 50 and a roll of
  // 20 come back as 30 and 0.
  yaw = isVertical ? std::atan2(-side.x, side.y) : std::atan2(forward.y, forward.x);
  roll = isVertical ? 0.0f : std::atan2(side.z, matrix.GetColumn(2).z);
}

hkvMat3 hkvEulerUtil::ConvertEulerToMat3_Deg(float yaw, float pitch, float roll)
{
  // The parameters are in the opposite order to those of the radian version.
  return ConvertEulerToMat3_Rad(roll / kDegreesPerRadian, pitch / kDegreesPerRadian, yaw / kDegreesPerRadian);
}
