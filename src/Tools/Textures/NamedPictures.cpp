/*
 * Computes small lookup and mask images and writes them below the data folder. A table pairs each
 * path with a size and a function that returns one pixel. The writer calls this function row by
 * row, turns the four floats into bytes and picks the file format by the extension. The pictures
 * are made in parallel, so the paint functions must stay free of shared changing state; the only
 * result they have in common is an atomic success flag.
 */
#include "Tools/Textures/NamedPictures.h"

#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Textures/Noise.h"

#include <array>
#include <atomic>

namespace
{
using Pixel = std::array<float, 4>;  // 0..1

struct NamedPicture
{
  const char* path;
  int width;
  int height;
  Pixel (*paint)(int x, int y);
};

Pixel MakeGrey(float value)
{
  return {value, value, value, value};
}

// Paints the three rows of a bone's matrix next to each other, for meshes without bone animation.
Pixel PaintIdentity(int x, int)
{
  Pixel row = {};
  // Three pixels form one matrix: x = 3, 4 and 5 give (1,0,0,0), (0,1,0,0) and (0,0,1,0), and the
  // zero in the fourth channel means no shift. The width of 96 holds 32 whole matrices.
  row[static_cast<size_t>(x % 3)] = 1;
  return row;
}

constexpr int kFallOffWidth = 256;
Pixel PaintFallOff(int x, int)  // fall-off over the distance, as a share of the light's radius
{
  // Dividing by the width minus one makes the last pixel exactly 0, so light ends at its radius
  // without a visible edge.
  const float nearness = 1 - static_cast<float>(x) / (kFallOffWidth - 1);
  return MakeGrey(nearness * nearness);
}

// Returns an order in which neighbours have very different values, so that a blur over 4 x 4 pixels uses all sixteen.
int GetOrder(int x, int y)
{
  // Holds each number from 0 to 15 once. Both x and y must be below 4.
  constexpr int kOrder[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
  return kOrder[y][x];
}

Pixel PaintDirection(int x, int y)  // directions that are evenly distributed in a ball
{
  constexpr float kGoldenAngle = 2.39996f;
  const int order = GetOrder(x, y);
  // The heights are evenly spaced from -0.9375 to 0.9375, so the root stays above zero and each
  // direction has length 1.
  const float z = (static_cast<float>(order) + 0.5f) / 8 - 1, radius = std::sqrt(1 - z * z),
              angle = kGoldenAngle * static_cast<float>(order);
  return {0.5f + 0.5f * radius * std::cos(angle), 0.5f + 0.5f * radius * std::sin(angle), 0.5f + 0.5f * z, 1};
}

Pixel PaintRotation(int x, int y)
{
  // Sixteen steps of 22.5 degrees. Pixel (1, 0) has order 8, thus 180 degrees, stored as (0, 0.5).
  const float angle = 2 * kPi * static_cast<float>(GetOrder(x, y)) / 16;
  return {0.5f + 0.5f * std::cos(angle), 0.5f + 0.5f * std::sin(angle), 0.5f, 1};
}

constexpr int kMaskWidth = 960, kMaskHeight = 540;

float GetBorderDistance(float u, float v)  // 1 at the middle of each side
{
  return std::cbrt(std::fabs(u * u * u) + std::fabs(v * v * v));
}

Pixel PaintDamage(int column, int row)  // veins that grow from the corners
{
  constexpr int kCells = 256;
  const auto noise = [](float x, float y) { return Bumps(x, y, kCells, kCells, 3); };
  // Is 1 where the noise crosses 0.5. The high powers below narrow this to thin lines.
  const auto vein = [&](float x, float y) { return 1 - std::fabs(2 * noise(x, y) - 1); };
  const float left = (static_cast<float>(column) + 0.5f) / kMaskWidth,
              top = (static_cast<float>(row) + 0.5f) / kMaskHeight;
  // Factors of 16 and 9 match the picture's proportions and keep the noise cells square.
  const float x = 16 * left, y = 9 * top, fromMiddle = GetBorderDistance(2 * left - 1, 2 * top - 1);
  const float bend = 2 * noise(0.9f * x + 3, 0.9f * y) - 1;
  const float thick = vein(1.3f * x + 1.2f * bend, 1.3f * y + bend), thin = vein(3.1f * x + 2 * bend, 3.1f * y);
  // The sum is negative around the middle, about -0.7, and becomes 0 when it is clamped on
  // writing, which keeps the view clear there.
  return MakeGrey((fromMiddle - 0.62f) / 0.8f + 0.30f * std::pow(thick, 7.0f) * std::max(0.0f, fromMiddle - 0.35f) +
                  0.14f * std::pow(thin, 8.0f) * std::max(0.0f, fromMiddle - 0.4f) +
                  0.10f * (noise(0.6f * x, 0.6f * y + 7) - 0.5f));
}

Pixel PaintLightFrame(int column, int row)
{
  const float u = (static_cast<float>(column) + 0.5f) / kMaskWidth * 2 - 1,
              v = (static_cast<float>(row) + 0.5f) / kMaskHeight * 2 - 1;
  return MakeGrey(Rise(0.5f, 1.2f, GetBorderDistance(u, v)));
}

constexpr NamedPicture kPictures[] = {
    {"Textures/IdentitySkinning.tga", 96, 32, PaintIdentity},
    {"Textures/playerdamage_screenmask.tga", kMaskWidth, kMaskHeight, PaintDamage},
    {"Textures/angelvision_screenmask.tga", kMaskWidth, kMaskHeight, PaintLightFrame},
    {"atten/smooth.dds", kFallOffWidth, 1, PaintFallOff},
    {"noiseNormalMap4x4.dds", 4, 4, PaintDirection},
    {"noise4x4.dds", 4, 4, PaintRotation},
};

bool WriteNamedPicture(const NamedPicture& picture, const std::string& dataFolder)
{
  std::vector<uint8_t> pixels;
  // Values are clamped before the cast, because converting a float outside the byte's range is
  // undefined. Adding 0.5 rounds to the nearest byte.
  for (int i = 0; i < picture.width * picture.height; ++i)
    for (const float channel : picture.paint(i % picture.width, i / picture.width))
      pixels.push_back(static_cast<uint8_t>(Clamp01(channel) * 255 + 0.5f));
  const auto make = std::string_view(picture.path).ends_with(".tga") ? MakeTga : MakeDds;
  return WriteDataFile(dataFolder + '/' + picture.path, make(pixels, picture.width, picture.height));
}
}

bool WriteNamedPictures(const std::string& dataFolder)
{
  std::atomic<bool> succeeded = true;
  // A failure does not stop the other pictures. The lambda refers to local variables, so all calls
  // must have ended before the flag is returned.
  ForEachInParallel(static_cast<int>(std::size(kPictures)), [&](int i) {
    if (!WriteNamedPicture(kPictures[i], dataFolder))
      succeeded = false;
  });
  return succeeded;
}
