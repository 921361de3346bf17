/*
 * Computes the indirect light of a scene and packs it into one picture. The constructor does all
 * the work in a fixed order: it places the charts, lights their samples directly, passes light
 * between them, lifts the darkness and fills samples inside of solids. Coloured light and night
 * light are kept apart, the latter as a single brightness. The other methods only read the
 * finished samples, for texture coordinates, pixels, a mean or the view along a ray.
 */
#include "Tools/Places/Baking/BakedLight.h"

#include "Tools/Common/Parallel.h"
#include "Tools/Places/Baking/RayTree.h"
#include "Tools/Textures/TextureMaker.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace
{
constexpr int kPictureWidth = 512;
constexpr int kRays = 72;  // rays for each sample
constexpr int kBounces = 3;
// Without the lift, rays could hit the surface that they start from.
constexpr float kLift = 1.6f;  // cm above the surface

// The weights add up to 1, so white of strength 1 has brightness 1.
float GetBrightness(const hkvVec3& color)
{
  return color.Dot({0.299f, 0.587f, 0.114f});
}

// Returns the directions of the rays, around z and denser near it. All samples use the same directions, so that errors
// are smooth and not noisy.
const std::vector<hkvVec3>& GetDirections()
{
  static const std::vector<hkvVec3> kDirections = [] {
    constexpr float kGoldenTurn = 2.3999632f;
    std::vector<hkvVec3> directions;
    for (int i = 0; i < kRays; ++i)
    {
      // A spiral on the unit disc, raised to the hemisphere. The square root spreads the points
      // evenly over the disc, so the density follows the cosine to the normal and a plain mean of
      // the rays is already weighted correctly. For ray 0, share is 0.0069, reach 0.083 and z
      // 0.997; for ray 71, z is only 0.083.
      const float share = (static_cast<float>(i) + 0.5f) / kRays, reach = std::sqrt(share),
                  turn = static_cast<float>(i) * kGoldenTurn;
      directions.emplace_back(reach * std::cos(turn), reach * std::sin(turn), std::sqrt(1 - share));
    }
    return directions;
  }();
  return kDirections;
}

bool IsLit(Finish finish)  // true if the finish takes part in the exchange of light
{
  // Other finishes are left out of the tree, so rays pass through them and they cast no shadow.
  const auto kind = GetFinishData(finish).kind;
  return (kind == FinishData::Opaque || kind == FinishData::CutOut) && !IsBulb(finish);
}

std::unique_ptr<RayTree> MakeTree(const Shape& shape)
{
  std::vector<RayTree::Triangle> triangles;
  for (uint32_t i = 0; i < shape.triangles.size(); ++i)
  {
    const ShapeTriangle& triangle = shape.triangles[i];
    if (!IsLit(triangle.finish))
      continue;
    const hkvVec3& corner = shape.vertices[triangle.vertices[0]].position;
    // Stores a corner and two edges. The number i is the index in the shape and not in this
    // shorter list, because hits are looked up in the shape's triangles.
    triangles.push_back({corner, shape.vertices[triangle.vertices[1]].position - corner,
                         shape.vertices[triangle.vertices[2]].position - corner, i,
                         GetFinishData(triangle.finish).kind == FinishData::CutOut});
  }
  return std::make_unique<RayTree>(std::move(triangles));
}

// Returns the strength of a light on a surface that faces it. The fall-off is that of the game.
float GetReach(const LightData& light, const hkvVec3& position, const hkvVec3& normal, hkvVec3& toLight,
               float& distance)
{
  if (light.kind == LightData::Sun)
  {
    // The sun has no fall-off. The distance only tells how far to look for something that casts a
    // shadow: 1 km.
    toLight = -light.direction;
    distance = 1e5f;
    return std::max(0.0f, normal.Dot(toLight));
  }
  toLight = light.position - position;
  distance = toLight.GetLength();
  // At the light itself the vector stays zero, so facing is 0 and no light arrives.
  toLight.NormalizeIfNotZero();
  // Falls to 0 at the radius. With a radius of 400, a distance of 100 gives a nearness of 0.75,
  // which is squared to 0.56 below.
  const float nearness = 1 - distance / light.radius, facing = normal.Dot(toLight);
  if (nearness <= 0 || facing <= 0)
    return 0;
  float cone = 1;
  if (light.kind == LightData::Spot)
  {
    // The angle spans the whole cone, hence the half. The strength is 1 on the axis and 0 at the
    // border: for 60 degrees the border is 0.866, and 15 degrees off the axis give (0.966 - 0.866)
    // / 0.134 = 0.75.
    const float border = std::cos(light.angle / 2 / kDegreesPerRadian);
    cone = Clamp01((-toLight.Dot(light.direction) - border) / (1 - border));
  }
  return nearness * nearness * facing * cone;
}

hkvVec3 GetDirectLight(const std::vector<LightData>& lights, const RayTree& tree, const hkvVec3& position,
                       const hkvVec3& normal)
{
  constexpr float kTooFaint = 0.002f;
  hkvVec3 sum;
  for (const LightData& light : lights)
  {
    hkvVec3 toLight;
    float distance;
    const float reach = light.strength * GetReach(light, position, normal, toLight, distance);
    // The cheap test comes first and saves the ray for lights that hardly matter.
    if (reach > kTooFaint && !tree.IsBlocked(position, toLight, distance))
      sum += light.color * reach;
  }
  return sum;
}
}

// Stands here because deleting the tree needs the full definition of RayTree.
BakedLight::~BakedLight() = default;

BakedLight::BakedLight(const Scene& scene) : m_Shape(scene.shape), m_Tree(MakeTree(scene.shape)), m_Sky(scene.sky)
{
  for (int i = 0; i < static_cast<int>(Finish::Count); ++i)
  {
    // Surfaces are stored in the order of the finishes, so a finish's number is its index. Each
    // finish needs a texture with a recipe. The glow is tinted by the mean colour of that texture.
    const Finish finish = static_cast<Finish>(i);
    const hkvVec3 albedo = GetMeanLight(*FindTextureRecipe(GetFinishData(finish).texture)),
                  &glow = GetFinishData(finish).glow;
    // The glow of these finishes counts as night light, so it stays when the lamps are off.
    const bool isNight = finish == Finish::NightWindow || finish == Finish::MoonGlow;
    m_Surfaces.push_back({albedo, {albedo.x * glow.x, albedo.y * glow.y, albedo.z * glow.z}, isNight});
  }
  LayOutCharts();
  AddDirectLight(scene);
  Gather();
  LiftDarkness();
  FillInside();
}

// Arranges the charts in rows, the tallest first.
void BakedLight::LayOutCharts()
{
  const std::vector<LightChart>& charts = m_Shape.charts;
  std::vector<size_t> order(charts.size());
  std::iota(order.begin(), order.end(), size_t{0});
  // A stable sort keeps charts of equal height in their order, so the same scene gives the same
  // layout.
  std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return charts[i].rows; });
  m_Width = kPictureWidth;
  m_Places.resize(charts.size());
  Place next;
  int rowHeight = 0;
  for (const size_t i : order)
  {
    // Starts a new row if the chart doesn't fit: at 500, a chart of 20 columns would end at 520,
    // beyond 512. A chart must not be wider than the picture.
    if (next.x + charts[i].columns > m_Width)
      next = {0, next.y + rowHeight};
    // The first chart of a row is its tallest, thanks to the sort, so it sets the height of the
    // row.
    if (next.x == 0)
      rowHeight = charts[i].rows;
    m_Places[i] = next;
    next.x += charts[i].columns;
  }
  // Rounds up to a multiple of 4: 130 becomes 132.
  m_Height = (next.y + rowHeight + 3) / 4 * 4;
  m_Samples.resize(static_cast<size_t>(m_Width * m_Height));
  for (size_t i = 0; i < charts.size(); ++i)
    for (int j = 0; j < charts[i].columns * charts[i].rows; ++j)
    {
      // A chart's samples are stored row by row. With 10 columns, sample 23 is in row 2 and column
      // 3.
      const int pixel = (m_Places[i].y + j / charts[i].columns) * m_Width + m_Places[i].x + j % charts[i].columns;
      Sample& sample = m_Samples[static_cast<size_t>(pixel)];
      sample.normal = charts[i].normals[static_cast<size_t>(j)];
      sample.position = charts[i].positions[static_cast<size_t>(j)] + sample.normal * kLift;
      // Charts don't overlap, so a pixel is listed once. The parallel loops rely on this when they
      // write to samples.
      m_Used.push_back(static_cast<uint32_t>(pixel));
    }
}

hkvVec2 BakedLight::GetTexCoord(const ShapeVertex& vertex) const
{
  const LightChart& chart = m_Shape.charts[static_cast<size_t>(vertex.chart)];
  const Place& place = m_Places[static_cast<size_t>(vertex.chart)];
  // The places 0 and 1 map to the centres of the chart's first and last samples, so that filtering
  // doesn't mix in a neighbouring chart. For a chart at 100 with 11 columns, 0.5 gives 100.5 + 5 =
  // 105.5.
  const float x = static_cast<float>(place.x) + 0.5f + vertex.lightPlace.x * static_cast<float>(chart.columns - 1);
  const float y = static_cast<float>(place.y) + 0.5f + vertex.lightPlace.y * static_cast<float>(chart.rows - 1);
  return {x / static_cast<float>(m_Width), y / static_cast<float>(m_Height)};
}

void BakedLight::AddDirectLight(const Scene& scene)
{
  constexpr int kPart = 256;
  // Rounds up, so the rest gets a part of its own: 600 samples make 3 parts, the last with 88.
  const int parts = (static_cast<int>(m_Used.size()) + kPart - 1) / kPart;
  ForEachInParallel(parts, [&](int part) {
    for (size_t i = static_cast<size_t>(part) * kPart;
         i < std::min(m_Used.size(), static_cast<size_t>(part + 1) * kPart); ++i)
    {
      Sample& sample = m_Samples[m_Used[i]];
      sample.direct = GetDirectLight(scene.lamps, *m_Tree, sample.position, sample.normal);
      // Night light keeps only its brightness. Its colour is put back through kNightColor where it
      // is used.
      sample.directNight = GetBrightness(GetDirectLight(scene.night, *m_Tree, sample.position, sample.normal));
    }
  });
}

// Returns the index of the sample nearest to a point of a triangle; u and v are the weights of the
// second and third corner. The three corners must belong to one chart, because only the first
// one's is looked up. Adding 0.5 before the cast rounds: with 11 columns, 0.47 gives 4.7 and so
// column 5.
size_t BakedLight::FindSample(const ShapeTriangle& triangle, float u, float v) const
{
  const ShapeVertex& first = m_Shape.vertices[triangle.vertices[0]];
  const LightChart& chart = m_Shape.charts[static_cast<size_t>(first.chart)];
  const Place& place = m_Places[static_cast<size_t>(first.chart)];
  const hkvVec2 at = first.lightPlace * (1 - u - v) + m_Shape.vertices[triangle.vertices[1]].lightPlace * u +
                     m_Shape.vertices[triangle.vertices[2]].lightPlace * v;
  const int x = place.x + static_cast<int>(at.x * static_cast<float>(chart.columns - 1) + 0.5f),
            y = place.y + static_cast<int>(at.y * static_cast<float>(chart.rows - 1) + 0.5f);
  return static_cast<size_t>(y * m_Width + x);
}

// Each sample looks around once and remembers the surfaces that it saw. Then the light is passed on a few times.
void BakedLight::Gather()
{
  constexpr uint32_t kNothing = ~0u;
  constexpr float kInsideShare = 0.3f;
  constexpr float kNear = 150;  // cm
  // What one ray met. A sample of kNothing means that it left the scene and saw the sky.
  struct Seen
  {
    uint32_t sample;
    uint8_t finish;
  };
  // Holds 72 entries for each sample, so memory grows with both numbers. In return, the bounces
  // need no rays of their own.
  std::vector<Seen> seen(m_Used.size() * kRays);
  const std::vector<hkvVec3>& directions = GetDirections();
  constexpr int kPart = 64;
  const int parts = (static_cast<int>(m_Used.size()) + kPart - 1) / kPart;
  // Passes the index in m_Used, not the pixel. The function runs on several threads and may write
  // only to its own sample and to its own entries.
  const auto forEachSample = [&](const std::function<void(size_t, Sample&)>& function) {
    ForEachInParallel(parts, [&](int part) {
      for (size_t i = static_cast<size_t>(part) * kPart;
           i < std::min(m_Used.size(), static_cast<size_t>(part + 1) * kPart); ++i)
        function(i, m_Samples[m_Used[i]]);
    });
  };

  forEachSample([&](size_t i, Sample& sample) {
    // Builds two axes at right angles to the normal. The helper axis changes when the normal is
    // nearly vertical, because the cross product of almost parallel vectors is close to zero and
    // has no reliable direction.
    const hkvVec3 side =
        (std::fabs(sample.normal.z) < 0.9f ? hkvVec3(0, 0, 1) : hkvVec3(1, 0, 0)).Cross(sample.normal).GetNormalized();
    const hkvVec3 other = sample.normal.Cross(side);
    int behind = 0;
    for (size_t ray = 0; ray < kRays; ++ray)
    {
      const hkvVec3& d = directions[ray];
      const RayTree::Hit hit = m_Tree->FindFirst(sample.position, side * d.x + other * d.y + sample.normal * d.z);
      Seen& view = seen[i * kRays + ray];
      view = {kNothing, 0};
      // The mean over the rays of the free distance, cut off at 150 cm. A wall at 75 cm adds half
      // of a ray's share.
      sample.openness += Clamp01(hit.distance / kNear) / kRays;
      if (!hit.HasMet())
        continue;
      const ShapeTriangle& triangle = m_Shape.triangles[hit.number];
      const bool isThin = GetFinishData(triangle.finish).kind == FinishData::CutOut;
      // Seeing the back of a solid surface hints that the sample is inside of it. Cut-out surfaces
      // are thin and may be seen from behind, so they don't count.
      behind += hit.isBehind && !isThin;
      view = {static_cast<uint32_t>(FindSample(triangle, hit.u, hit.v)), static_cast<uint8_t>(triangle.finish)};
    }
    // 0.3 * 72 = 21.6, so 22 such rays are enough.
    sample.isInside = static_cast<float>(behind) > kInsideShare * kRays;
  });

  const float skyNight = GetBrightness(m_Sky);
  for (int bounce = 0; bounce < kBounces; ++bounce)
  {
    // The results go into a separate list, so that all samples read the light of the previous
    // bounce, whatever the order of the threads.
    std::vector<std::pair<hkvVec3, float>> next(m_Used.size());
    forEachSample([&](size_t i, Sample&) {
      hkvVec3 light;
      float night = 0;
      for (size_t ray = 0; ray < kRays; ++ray)
      {
        const Seen& view = seen[i * kRays + ray];
        if (view.sample == kNothing)
        {
          // The sky adds to the night light only.
          night += skyNight;
          continue;
        }
        const Sample& other = m_Samples[view.sample];
        const Surface& surface = m_Surfaces[view.finish];
        // Light that the other sample got directly plus what the last bounce brought it. The new
        // sum replaces the old one, so direct light and glow are not counted twice.
        const hkvVec3 arriving = other.direct + other.light;
        light += hkvVec3(arriving.x * surface.albedo.x, arriving.y * surface.albedo.y, arriving.z * surface.albedo.z);
        night += (other.directNight + other.night) * GetBrightness(surface.albedo);
        if (surface.isNight)
          night += GetBrightness(surface.glow);
        else
          light += surface.glow;
      }
      // A plain mean, as the directions are already denser near the normal.
      next[i] = {light / kRays, night / kRays};
    });
    for (size_t i = 0; i < m_Used.size(); ++i)
      std::tie(m_Samples[m_Used[i]].light, m_Samples[m_Used[i]].night) = next[i];
  }
}

// Adds some night light to dark places, because the player stays in the dark and must see the way.
void BakedLight::LiftDarkness()
{
  constexpr float kLeastLight = 0.024f;
  for (const uint32_t pixel : m_Used)
  {
    Sample& sample = m_Samples[pixel];
    const float light = GetBrightness(sample.light) + sample.night;
    // The addition fades as light grows: in an open place it is 0.024 in full darkness, 0.009 at a
    // light of 0.024 and almost nothing at 0.12. Corners get less through their openness. This
    // runs after the bounces, so the added light is not passed on.
    sample.night += kLeastLight * sample.openness * std::exp(-light / kLeastLight);
  }
}

// Copies light into samples inside of furniture. These are black, and would cause dark edges around it.
void BakedLight::FillInside()
{
  for (size_t i = 0; i < m_Shape.charts.size(); ++i)
  {
    const LightChart& chart = m_Shape.charts[i];
    const auto at = [&](int x, int y) -> Sample& {
      return m_Samples[static_cast<size_t>((m_Places[i].y + y) * m_Width + m_Places[i].x + x)];
    };
    // A round moves the light one sample further in. No two samples of a chart are more than
    // columns + rows - 2 steps apart, so the limit is enough.
    for (int round = 0; round < chart.columns + chart.rows; ++round)
    {
      // Changes wait until the whole chart is scanned. Otherwise light would spread further
      // towards the right and the bottom within one round.
      std::vector<std::pair<Sample*, Sample>> filled;
      bool remains = false;
      for (int y = 0; y < chart.rows; ++y)
        for (int x = 0; x < chart.columns; ++x)
        {
          if (!at(x, y).isInside)
            continue;
          // Keeps position, normal and direct light; only the gathered light is replaced by the
          // mean of up to four neighbours.
          Sample mean = at(x, y);
          mean.light = {};
          mean.night = 0;
          float count = 0;
          for (const auto& [dx, dy] : {std::pair(-1, 0), std::pair(1, 0), std::pair(0, -1), std::pair(0, 1)})
            if (x + dx >= 0 && x + dx < chart.columns && y + dy >= 0 && y + dy < chart.rows &&
                !at(x + dx, y + dy).isInside)
            {
              mean.light += at(x + dx, y + dy).light;
              mean.night += at(x + dx, y + dy).night;
              ++count;
            }
          remains = true;
          if (count == 0)
            continue;
          mean.light = mean.light / count;
          mean.night /= count;
          // Makes the sample a source for the next round, and lets GetMeanNear count it.
          mean.isInside = false;
          filled.emplace_back(&at(x, y), mean);
        }
      for (const auto& [sample, mean] : filled)
        *sample = mean;
      // Ends when nothing is left to fill, or when no sample could be filled, as in a chart that
      // lies wholly inside.
      if (!remains || filled.empty())
        break;
    }
  }
}

std::vector<uint8_t> BakedLight::GetPixels() const
{
  const auto encode = [](float light) {
    // Maps light from 0 to 2 to a byte, with finer steps in the dark through the square root: 0.5
    // gives 128, and 2 or more gives 255. A reader must square the value and double it.
    return static_cast<uint8_t>(std::clamp(255 * std::sqrt(std::max(light, 0.0f) / 2) + 0.5f, 0.0f, 255.0f));
  };
  std::vector<uint8_t> pixels;
  // Four bytes for each pixel, row by row, including pixels that no chart uses. Direct light is
  // not part of them.
  for (const Sample& sample : m_Samples)
    for (const float value : {sample.light.x, sample.light.y, sample.light.z, sample.night})
      pixels.push_back(encode(value));
  return pixels;
}

// Averages the indirect and night light of samples below the given height. Samples still marked as
// inside are skipped, and without a match the result is black.
hkvVec3 BakedLight::GetMeanNear(float height) const
{
  hkvVec3 sum;
  float count = 0;
  for (const uint32_t pixel : m_Used)
    if (const Sample& sample = m_Samples[pixel]; sample.position.z < height && !sample.isInside)
    {
      sum += sample.light + kNightColor * sample.night;
      ++count;
    }
  return count > 0 ? sum / count : hkvVec3();
}

hkvVec3 BakedLight::GetView(const hkvVec3& from, const hkvVec3& direction, bool areLampsOn) const
{
  const RayTree::Hit hit = m_Tree->FindFirst(from, direction);
  if (!hit.HasMet())
    return m_Sky;
  const ShapeTriangle& triangle = m_Shape.triangles[hit.number];
  const Sample& sample = m_Samples[FindSample(triangle, hit.u, hit.v)];
  const Surface& surface = m_Surfaces[static_cast<size_t>(triangle.finish)];
  // Unlike the pixels, this includes direct light, because the view shows the surface as it is
  // finally lit. Night light is there whether the lamps are on or not.
  hkvVec3 arriving = kNightColor * (sample.directNight + sample.night);
  if (areLampsOn)
    arriving += sample.direct + sample.light;
  const hkvVec3 reflected(arriving.x * surface.albedo.x, arriving.y * surface.albedo.y, arriving.z * surface.albedo.z);
  // With the lamps off, only the night finishes still glow.
  return areLampsOn || surface.isNight ? reflected + surface.glow : reflected;
}
