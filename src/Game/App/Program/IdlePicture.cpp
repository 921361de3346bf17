/*
 * Paints a night scene from simple shapes, without any image file. The sky with the moon's glow is
 * computed once into a small texture; moon, houses and name are drawn anew by each call of Draw,
 * in sizes derived from the current window. kMoon ties both parts together, because the glow in
 * the texture and the crescent above it must share their centre.
 */
#include "Game/App/Program/IdlePicture.h"

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/Draw2D.h"

#include <cmath>
#include <numbers>

// Lengths are parts of the picture's height, so that it looks the same at every size.
static constexpr hkvVec2 kMoon(0.72f, 0.22f);  // parts of width and height

// A part of 0 gives the first colour and 1 the second. Halfway from 9 to 38 is 23.5, which is
// rounded to 24.
static VColorRef Mix(VColorRef from, VColorRef to, float part)
{
  const auto mix = [part](int a, int b) { return static_cast<int>(std::lround(a + (b - a) * part)); };
  return VColorRef(mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b));
}

// The moon's glow on the gradient of the sky. Small: it is drawn at the size of the picture, smoothly.
static VSmartPtr<VTextureObject> MakeSky()
{
  constexpr int kWidth = 160;
  constexpr int kHeight = 90;
  constexpr VColorRef kZenith{9, 13, 27};
  constexpr VColorRef kHorizon{38, 54, 92};
  constexpr VColorRef kGlow{96, 124, 176};
  std::vector<uint8_t> pixels;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
    {
      // Both axes are divided by the height, so the glow is round in the texture. Its centre lies
      // at pixel (115.2, 19.8). The glow's share is 0.5 there and falls to about 0.2 at a distance
      // of 0.1 heights.
      const float distance = hkvVec2(x - kMoon.x * kWidth, y - kMoon.y * kHeight).GetLength() / kHeight;
      const VColorRef sky = Mix(kZenith, kHorizon, static_cast<float>(y) / kHeight);
      const VColorRef color = Mix(sky, kGlow, 0.5f * std::exp(-9.0f * distance));
      pixels.insert(pixels.end(), {color.r, color.g, color.b, 255});
    }
  return VTextureObject::Create("NightSky", kWidth, kHeight, VTextureFormat::Color32, pixels.data());
}

// A crescent between two arcs that meet at its horns.
static void DrawMoon(hkvVec2 center, float radius)
{
  constexpr VColorRef kMoonlight{240, 232, 212};
  constexpr float kTilt = -0.5f;
  constexpr int kSegments = 32;
  const auto getArcPoint = [&](int segment, float bulge) {
    // Runs from -90 degrees at segment 0 through 0 at segment 16 to 90 degrees at segment 32. The
    // cosine vanishes at both ends, so the bulge has no effect there and the two arcs meet. In the
    // middle they are 1 - 0.45 = 0.55 radii apart.
    const float angle = std::numbers::pi_v<float> * (static_cast<float>(segment) / kSegments - 0.5f);
    const hkvVec2 point(-std::cos(angle) * bulge, std::sin(angle));
    const hkvVec2 tilted(point.x * std::cos(kTilt) - point.y * std::sin(kTilt),
                         point.x * std::sin(kTilt) + point.y * std::cos(kTilt));
    return center + tilted * radius;
  };
  for (int segment = 0; segment < kSegments; ++segment)
  {
    const hkvVec2 outer = getArcPoint(segment, 1.0f);
    const hkvVec2 nextOuter = getArcPoint(segment + 1, 1.0f);
    const hkvVec2 inner = getArcPoint(segment, 0.45f);
    const hkvVec2 nextInner = getArcPoint(segment + 1, 0.45f);
    VDraw2D::Triangle(outer, nextOuter, inner, kMoonlight);
    VDraw2D::Triangle(nextOuter, nextInner, inner, kMoonlight);
  }
}

static void DrawTown(float width, float height)
{
  struct House
  {
    float width;
    float wall;
    float roof;
    bool isLit;
  };
  constexpr House kHouses[] = {
      {0.16f, 0.17f, 0.05f, false}, {0.11f, 0.22f, 0.07f, true},  {0.20f, 0.14f, 0.04f, false},
      {0.07f, 0.23f, 0.13f, false}, {0.18f, 0.19f, 0.06f, false}, {0.13f, 0.15f, 0.08f, true},
      {0.22f, 0.21f, 0.05f, false}, {0.10f, 0.16f, 0.07f, false}, {0.15f, 0.20f, 0.04f, false},
      {0.12f, 0.13f, 0.06f, true},  {0.19f, 0.18f, 0.07f, false}, {0.14f, 0.22f, 0.05f, false}};
  constexpr VColorRef kWall{7, 10, 21};
  constexpr VColorRef kLamp{205, 163, 92};
  float x = -0.04f * height;
  // Adds houses until the right edge is covered. The twelve houses are 1.77 heights wide together
  // and begin 0.04 heights left of the window, so they reach 1.73. A 16:9 window is about 1.78
  // heights wide and therefore shows the first house again.
  for (int i = 0; x < width; ++i)
  {
    const House& house = kHouses[i % std::size(kHouses)];
    // y grows downwards: in a window 1000 pixels high, a wall of 0.17 begins at 830 and a roof of
    // 0.05 has its tip at 780.
    const float eaves = height * (1.0f - house.wall);
    const float right = x + house.width * height;
    VDraw2D::Rectangle(x, eaves, right - x, height - eaves, kWall);
    VDraw2D::Triangle({x, eaves}, {(x + right) / 2, eaves - house.roof * height}, {right, eaves}, kWall);
    if (house.isLit)
      VDraw2D::Rectangle((x + right) / 2, eaves + 0.03f * height, 0.009f * height, 0.016f * height, kLamp);
    x = right;
  }
}

static void DrawName(float width, float height)
{
  constexpr VColorRef kIvory{240, 232, 212};
  constexpr VColorRef kBrass{205, 163, 92};
  constexpr const char* kName = "V A E L";
  const float size = 0.11f * height;
  // Measured at the size used for drawing, because both the centring and the length of the line
  // below the name depend on it.
  const float textWidth = VDraw2D::GetTextWidth(kName, size);
  const float x = (width - textWidth) / 2;
  const float y = 0.42f * height;
  VDraw2D::Text(x, y, kName, kIvory, size);
  VDraw2D::Line(x, y + 1.35f * size, x + textWidth, y + 1.35f * size, kBrass, 0.002f * height);
}

IdlePicture::IdlePicture() : m_Sky(MakeSky()) {}

void IdlePicture::Draw() const
{
  const float width = static_cast<float>(VVideoDevice::GetWidth());
  const float height = static_cast<float>(VVideoDevice::GetHeight());
  VDraw2D::Begin();
  // Covers the whole window and so has to come first; whatever is drawn later lies on top.
  VDraw2D::Picture(m_Sky, 0, 0, width, height);
  DrawMoon({kMoon.x * width, kMoon.y * height}, 0.06f * height);
  DrawTown(width, height);
  DrawName(width, height);
  VDraw2D::End();
}
