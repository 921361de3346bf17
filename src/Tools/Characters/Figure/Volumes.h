#pragma once

#include "Tools/Textures/Noise.h"

#include <array>
#include <initializer_list>

// Signed distances in cm, negative inside, and the operations that combine them. The distances are only approximate.

inline constexpr float kFarAway = 1e3f;

template <typename... Rest>
constexpr float Min(float first, Rest... rest)
{
  ((first = std::min(first, static_cast<float>(rest))), ...);
  return first;
}
template <typename... Rest>
constexpr float Max(float first, Rest... rest)
{
  ((first = std::max(first, static_cast<float>(rest))), ...);
  return first;
}
constexpr float Square(float value)
{
  return value * value;
}
inline float Length(float x, float y)
{
  return std::sqrt(x * x + y * y);
}
inline hkvVec3 MirrorToLeft(const hkvVec3& p)
{
  return {p.x, std::abs(p.y), p.z};
}

// Returns the union of two volumes, rounded over the given width.
inline float Join(float a, float b, float width)
{
  const float overlap = Max(width - std::abs(a - b), 0) / width;
  return Min(a, b) - overlap * overlap * width / 4;
}
// Returns the intersection of two volumes, rounded over the given width.
inline float Trim(float a, float b, float width)
{
  return -Join(-a, -b, width);
}
// Returns the distance to the layer between two values of a coordinate.
inline float Between(float value, float low, float high)
{
  return Max(low - value, value - high);
}

inline float Capsule(const hkvVec3& p, const hkvVec3& start, const hkvVec3& end, float startRadius, float endRadius)
{
  const hkvVec3 axis = end - start, offset = p - start;
  const float share = Clamp01(offset.Dot(axis) / axis.Dot(axis));
  return (offset - axis * share).GetLength() - Mix(startRadius, endRadius, share);
}

inline float Ellipsoid(const hkvVec3& p, const hkvVec3& center, const hkvVec3& radii)
{
  const hkvVec3 inverse{1 / radii.x, 1 / radii.y, 1 / radii.z}, offset = p - center;
  const hkvVec3 unit{offset.x * inverse.x, offset.y * inverse.y, offset.z * inverse.z};
  const float length = unit.GetLength();
  if (length < 0.03f)
    return -Min(radii.x, radii.y, radii.z);
  return (length - 1) * length / hkvVec3(unit.x * inverse.x, unit.y * inverse.y, unit.z * inverse.z).GetLength();
}

// Returns the distance to an endless upright cylinder with an elliptic section.
inline float Column(const hkvVec3& p, float centerX, float centerY, float radiusX, float radiusY)
{
  return Ellipsoid({p.x, p.y, 0}, {centerX, centerY, 0}, {radiusX, radiusY, 60});
}

inline float RoundedBox(const hkvVec3& p, const hkvVec3& center, const hkvVec3& halfSize, float rounding)
{
  const hkvVec3 out = hkvVec3(std::abs(p.x - center.x), std::abs(p.y - center.y), std::abs(p.z - center.z)) - halfSize +
                      hkvVec3(rounding, rounding, rounding);
  return hkvVec3(Max(out.x, 0), Max(out.y, 0), Max(out.z, 0)).GetLength() + Min(Max(out.x, out.y, out.z), 0) - rounding;
}

// Returns a wave from -1 to 1 with a period of 2 pi and one sharp crest, for folds of cloth and strands of hair.
inline float Ridge(float x)
{
  return 0.55f * std::sin(x + 0.45f * std::sin(x)) + 0.45f * (1 - 2 * std::abs(std::sin(x * 0.5f + 0.4f)));
}

float SolidNoise(const hkvVec3& p);  // 0 to 1, with one bump for each unit
float Mottle(const hkvVec3& p);      // three octaves of SolidNoise

// A tube through a list of elliptic cross sections, interpolated by cubic curves.
class Loft
{
public:
  struct Section
  {
    float place;  // along the axis, rising from section to section
    float centerU;
    float centerV;
    float radiusU;
    float radiusV;
  };
  Loft(std::initializer_list<Section> sections);

  // The squareness, 0 to 1, turns the ellipses into rounded rectangles.
  float GetDistance(float place, float u, float v, float inflation = 0, float squareness = 0) const;
  Section GetSection(float place) const;  // outside the tube, the section of the nearer end

private:
  static constexpr int kSteps = 128;
  std::array<Section, kSteps + 1> m_Steps;
};

enum class Material : uint8_t
{
  Skin,
  Eye,
  Teeth,
  Claw,
  Hair,
  Shirt,
  Vest,
  Trousers,
  Shoe,
  Sole,
  Jacket,
  Coat,
  Lining,
  Cape,
  Apron,
  Neckcloth,
  Belt,
  Leather,
  Glove,
  Hat,
  HatBand,
  Helmet,
  Plume,
  Plate,
  Brass,
  Glass
};

// The nearest of all layers that a figure consists of.
struct NearestLayer
{
  float distance = kFarAway;
  Material material = Material::Skin;

  void Add(float layerDistance, Material layerMaterial)
  {
    if (layerDistance < distance)
      *this = {layerDistance, layerMaterial};
  }
};
