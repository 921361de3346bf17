#pragma once

#include "Tools/Places/Catalogue/Lamps.h"

#include <memory>

// Light that has met at least one surface, for every sample of a shape's charts, laid out as one picture. It is kept in
// two parts, so that the lamps can go out: theirs in colour, and the night's, whose colour is always the same.
class BakedLight
{
public:
  struct Scene
  {
    const Shape& shape;
    const std::vector<LightData>& lamps;
    const std::vector<LightData>& night;
    hkvVec3 sky;  // what comes from where there is nothing
  };
  explicit BakedLight(const Scene& scene);
  ~BakedLight();

  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  hkvVec2 GetTexCoord(const ShapeVertex& vertex) const;  // 0..1

  // Four bytes a pixel: 255 * sqrt(light / 2), lamps in red, green, blue, the night's brightness in alpha.
  std::vector<uint8_t> GetPixels() const;
  hkvVec3 GetMeanNear(float height) const;                               // of both, on what lies below the height
  hkvVec3 GetView(const hkvVec3& from, const hkvVec3& direction) const;  // the colour that one sees there

  static constexpr hkvVec3 kNightColor{0.42f, 0.92f, 2.1f};  // of a brightness of 1

private:
  struct Sample
  {
    hkvVec3 position;
    hkvVec3 normal;
    hkvVec3 direct;  // lamps
    hkvVec3 light;   // the result
    float directNight = 0;
    float night = 0;
    float openness = 0;     // 0 in a crack, 1 with nothing near
    bool isInside = false;  // of something solid: takes the light beside it
  };
  struct Surface
  {
    hkvVec3 albedo;
    hkvVec3 glow;
    bool isNight;  // its glow counts as the night's
  };
  struct Place
  {
    int x = 0, y = 0;
  };

  void LayOutCharts();
  void AddDirectLight(const Scene& scene);
  void Gather();
  void LiftDarkness();
  void FillInside();
  size_t FindSample(const ShapeTriangle& triangle, float u, float v) const;

  const Shape& m_Shape;
  std::unique_ptr<class RayTree> m_Tree;
  hkvVec3 m_Sky;
  int m_Width = 0;
  int m_Height = 0;
  std::vector<Place> m_Places;      // of the charts
  std::vector<Sample> m_Samples;    // by pixel
  std::vector<uint32_t> m_Used;     // pixels that belong to a chart
  std::vector<Surface> m_Surfaces;  // by finish
};
