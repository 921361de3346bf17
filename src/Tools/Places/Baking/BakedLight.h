#pragma once

#include "Tools/Places/Catalogue/Lamps.h"

#include <memory>

// Bakes indirect light for a shape's lightmap charts and packs it into one texture. Lamp light and night light are
// stored separately, so that the lamps can be switched off. Lamp light has a colour; night light is the brightness of a
// fixed colour.
class BakedLight
{
public:
  struct Scene
  {
    const Shape& shape;
    const std::vector<LightData>& lamps;
    const std::vector<LightData>& night;
    hkvVec3 sky;  // the radiance of rays that hit nothing
  };
  explicit BakedLight(const Scene& scene);
  ~BakedLight();

  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  hkvVec2 GetTexCoord(const ShapeVertex& vertex) const;  // 0..1

  // RGBA bytes encoded as 255 * sqrt(light / 2): lamp light in RGB and night brightness in alpha.
  std::vector<uint8_t> GetPixels() const;
  hkvVec3 GetMeanNear(float height) const;  // mean of lamp light and night light over the surfaces below that height
  // Returns the colour seen along a ray, with or without the lamps.
  hkvVec3 GetView(const hkvVec3& from, const hkvVec3& direction, bool areLampsOn) const;

  static constexpr hkvVec3 kNightColor{0.42f, 0.92f, 2.1f};  // the night light at brightness 1

private:
  struct Sample
  {
    hkvVec3 position;
    hkvVec3 normal;
    hkvVec3 direct;  // direct light from the lamps
    hkvVec3 light;   // the result
    float directNight = 0;
    float night = 0;
    float openness = 0;     // ambient occlusion: 0 in a crack, 1 in the open
    bool isInside = false;  // inside solid geometry; it copies its neighbours' light
  };
  struct Surface
  {
    hkvVec3 albedo;
    hkvVec3 glow;
    bool isNight;  // its emission counts as night light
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
  std::vector<Place> m_Places;      // where each chart is in the lightmap
  std::vector<Sample> m_Samples;    // one for each pixel
  std::vector<uint32_t> m_Used;     // pixels that belong to a chart
  std::vector<Surface> m_Surfaces;  // indexed by Finish
};
