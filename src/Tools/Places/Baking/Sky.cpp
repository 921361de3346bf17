/*
 * Makes the night sky as a mesh and as the picture painted on its dome. Both go through
 * GetDirection, so that a pixel's colour belongs to the direction in which the dome shows it.
 * GetClouds is shared too: it shades the picture and leaves out stars that clouds would cover. The
 * picture is stored brighter by kStoredBrightness, and the dome's glow divides by the same factor.
 * In SkyMaker, geometry has to be added between Start and End.
 */
#include "Tools/Places/Baking/Sky.h"

#include "Tools/Common/PictureFiles.h"
#include "Tools/Textures/Recipe.h"
#include "Tools/Textures/TextureMaker.h"

#include <cmath>

namespace
{
constexpr float kRadius = 8000;
constexpr float kLowest = -0.12f;  // radians; lower border of the dome below the horizon
constexpr int kWidth = 1024, kHeight = 256;
// Factor for the stored brightness, which preserves the shades of the dark night.
constexpr float kStoredBrightness = 5;
const hkvVec3 kMoon = hkvVec3(0.86f, 0.47f, 0.36f).GetNormalized();

hkvVec3 GetDirection(float u, float v)  // v is 0 at the top and 1 at the lower border
{
  const float height = Mix(kPi / 2, kLowest, v), turn = u * 2 * kPi;
  return {std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn), std::sin(height)};
}

// Projects the direction onto a flat layer of clouds, which crowd together towards the horizon.
// The added 0.25 keeps the divisor positive down to the dome's border, where z is about -0.12.
float GetClouds(const hkvVec3& direction)
{
  const float x = direction.x / (direction.z + 0.25f) * 0.16f + 0.5f,
              y = direction.y / (direction.z + 0.25f) * 0.16f + 0.5f;
  return Rise(0.45f, 0.78f, Clouds(x, y, 16, 16, 5, 3));
}

hkvVec3 GetColor(const hkvVec3& direction)
{
  // Below the horizon z is negative, for which the power would be undefined. Rounding can take the
  // dot product past 1, where the arc cosine is undefined.
  const float height = std::max(direction.z, 0.0f), toMoon = std::acos(std::clamp(direction.Dot(kMoon), -1.0f, 1.0f));
  hkvVec3 color = Mix({0.024f, 0.040f, 0.078f}, {0.004f, 0.008f, 0.022f}, std::pow(height, 0.45f));
  // A narrow halo lies within a wide one: a third of a radian from the moon the first has fallen
  // to 5% and the second to 37%.
  color += hkvVec3(0.10f, 0.13f, 0.2f) * std::exp(-toMoon * 9) + hkvVec3(0.05f, 0.07f, 0.11f) * std::exp(-toMoon * 3);
  const hkvVec3 cloud = hkvVec3(0.014f, 0.021f, 0.038f) + hkvVec3(0.13f, 0.16f, 0.22f) * std::exp(-toMoon * 4);
  return Mix(color, cloud, 0.8f * GetClouds(direction)) * Mix(0.26f, 0.5f, std::exp(-height * 5));
}

class SkyMaker
{
public:
  void AddDome()
  {
    constexpr int kColumns = 32, kRows = 10;
    Start("skyb_room_night", kNightSkyTexture, hkvVec3(1, 1, 1) / kStoredBrightness, 0);
    // The last column repeats the first one's positions with u = 1, so that the texture ends there
    // instead of running backwards.
    for (int row = 0; row <= kRows; ++row)
      for (int column = 0; column <= kColumns; ++column)
      {
        const float u = static_cast<float>(column) / kColumns, v = static_cast<float>(row) / kRows;
        AddVertex(GetDirection(u, v) * kRadius, {u, v});
      }
    for (uint32_t row = 0; row < kRows; ++row)
      for (uint32_t column = 0; column < kColumns; ++column)
      {
        // A row has 33 vertices: row 1, column 2 gives the quad 35, 68, 69, 36.
        const uint32_t corner = row * (kColumns + 1) + column;
        AddQuad(corner, corner + kColumns + 1, corner + kColumns + 2, corner + 1);
      }
    End();
  }

  void AddStars(int seed, int count, float size, const hkvVec3& glow)
  {
    Start("skyb_room_star", GetTexturePath("ligh_room_white01") + "_diff.zct", glow, 0);
    for (int i = 0; i < count; ++i)
    {
      // Spreading the sine of the height evenly, rather than the height, keeps stars from crowding
      // overhead.
      const float height = std::asin(Mix(0.05f, 1, Random(seed, i))), turn = Random(seed, i, 1) * 2 * kPi;
      const hkvVec3 direction(std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn), std::sin(height));
      if (GetClouds(direction) < 0.4f)
        AddPicture(direction, size * (0.7f + 0.6f * Random(seed, i, 2)));
    }
    End();
  }

  void AddMoon()
  {
    constexpr uint8_t kAlphaTest = 4;
    constexpr float kSize = 290;
    Start("skyb_room_moon", GetTexturePath("skyb_moon01") + "_diff.zct", {1.7f, 1.75f, 1.8f}, kAlphaTest);
    AddPicture(kMoon, kSize);
    End();
  }

  VMeshData mesh;

private:
  void Start(const char* name, const std::string& texture, const hkvVec3& glow, uint8_t transparency)
  {
    VSubmeshData submesh;
    submesh.surfaceName = name;
    submesh.diffuseTexture = texture.c_str();
    submesh.userData = FormatString("GlowColor=%.3f,%.3f,%.3f", glow.x, glow.y, glow.z);
    submesh.transparency = transparency;
    submesh.firstIndex = static_cast<uint32_t>(mesh.indices.size());
    mesh.submeshes.push_back(submesh);
  }
  // Counts the indices added since Start, so it must come before the next Start.
  void End()
  {
    mesh.submeshes.back().indexCount = static_cast<uint32_t>(mesh.indices.size()) - mesh.submeshes.back().firstIndex;
  }

  void AddVertex(const hkvVec3& position, hkvVec2 texCoord)
  {
    mesh.vertices.push_back({position, -position.GetNormalized(), {1, 0, 0, 1}, texCoord});
    mesh.boundingBox.ExpandToInclude(position);
  }
  void AddQuad(uint32_t a, uint32_t b, uint32_t c, uint32_t d)
  {
    mesh.indices.insert(mesh.indices.end(), {a, b, c, a, c, d});
  }

  // The direction must have length 1 and must not be vertical, or there is no sideways vector.
  void AddPicture(const hkvVec3& direction, float halfSize)  // adds an upright picture that faces the eye
  {
    // The flat quads of the dome sag inwards to about 0.99 of the radius in their middles. At 0.98
    // the pictures stay in front of them.
    constexpr float kBeforeDome = 0.98f;
    const hkvVec3 right = direction.Cross({0, 0, 1}).GetNormalized() * halfSize, up = right.Cross(direction),
                  at = direction * (kRadius * kBeforeDome);
    const uint32_t first = static_cast<uint32_t>(mesh.vertices.size());
    AddVertex(at - right + up, {0, 0});
    AddVertex(at + right + up, {1, 0});
    AddVertex(at + right - up, {1, 1});
    AddVertex(at - right - up, {0, 1});
    AddQuad(first, first + 1, first + 2, first + 3);
  }
};
}

VMeshData MakeNightSky()
{
  SkyMaker maker;
  maker.AddDome();
  maker.AddStars(1, 700, 4.5f, {0.10f, 0.11f, 0.14f});
  maker.AddStars(2, 260, 6, {0.26f, 0.29f, 0.36f});
  maker.AddStars(3, 60, 8.5f, {0.62f, 0.68f, 0.8f});
  maker.AddMoon();
  return std::move(maker.mesh);
}

std::vector<uint8_t> PaintNightSky()
{
  constexpr float kGamma = 2.2f;
  std::vector<uint8_t> pixels;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
    {
      const hkvVec3 color =
          GetColor(GetDirection(static_cast<float>(x) / (kWidth - 1), static_cast<float>(y) / (kHeight - 1))) *
          kStoredBrightness;
      // The cast cuts off fractions, so the grain decides whether 100.3 becomes 100 or 101. All
      // three channels share it, which keeps it from adding coloured specks.
      const float grain = Random(x, y, 7);  // hides the steps between shades
      for (const float channel : {color.x, color.y, color.z})
        pixels.push_back(static_cast<uint8_t>(std::min(255.0f, std::pow(channel, 1 / kGamma) * 255 + grain)));
      pixels.push_back(255);
    }
  return MakeDds(pixels, kWidth, kHeight);
}
