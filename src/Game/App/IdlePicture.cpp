/*
 * Paints a night scene from plain 2D shapes, with no image file. DrawIdlePicture reads the current
 * size of the video device and draws from back to front, sky, moon, houses and name, so that each
 * layer covers the ones before it. The order matters: the moon's glow has to lie on the sky and
 * behind the roofs.
 */
#include "Game/App/IdlePicture.h"

#include "Engine/Render/Draw2D.h"
#include "Engine/Render/VideoDevice.h"

#include <cmath>
#include <numbers>

// Lengths are parts of the picture's height, so that it looks the same at every size.

static VColorRef Mix(VColorRef from, VColorRef to, float part)
{
  // Rounded to the nearest step: halfway from 9 to 38 is 23.5 and gives 24.
  const auto mix = [part](int a, int b) { return static_cast<int>(std::lround(a + (b - a) * part)); };
  return VColorRef(mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b));
}

static void DrawSky(float width, float height)
{
  constexpr VColorRef kZenith{9, 13, 27};
  constexpr VColorRef kHorizon{38, 54, 92};
  constexpr int kBands = 96;
  for (int band = 0; band < kBands; ++band)
  {
    const float part = static_cast<float>(band) / kBands;
    // Rounding the top down and the band's height up leaves no gaps. At a height of 1080 a band is
    // 11.25 high, so the first covers 0 to 12 and the second starts at 11.
    VDraw2D::Rectangle(0, std::floor(part * height), width, std::ceil(height / kBands), Mix(kZenith, kHorizon, part));
  }
}

static void DrawDisc(hkvVec2 center, float radius, VColorRef color)
{
  constexpr int kSegments = 48;
  const auto edge = [&](int segment) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(segment) / kSegments;
    return center + hkvVec2(std::cos(angle), std::sin(angle)) * radius;
  };
  // The last edge point is a full turn, which closes the disc at the first point.
  for (int segment = 0; segment < kSegments; ++segment)
    VDraw2D::Triangle(center, edge(segment), edge(segment + 1), color);
}

// A crescent between two arcs that meet at its horns.
static void DrawMoon(hkvVec2 center, float radius)
{
  // Twelve faint discs with radii from 1.35 to 5.2 times the moon's overlap, so the glow is
  // strongest at the centre and fades outwards.
  for (int ring = 1; ring <= 12; ++ring)
    DrawDisc(center, radius * (1.0f + 0.35f * static_cast<float>(ring)), VColorRef(120, 150, 210, 6));

  constexpr int kSegments = 32;
  constexpr float kTilt = -0.5f;
  const auto arc = [&](int segment, float bulge) {
    // Runs from minus to plus a quarter turn. The cosine is 0 at both ends, so the bulge has no
    // effect there and the two arcs share their end points.
    const float angle = std::numbers::pi_v<float> * (static_cast<float>(segment) / kSegments - 0.5f);
    const hkvVec2 point(-std::cos(angle) * bulge, std::sin(angle));
    return center + hkvVec2(point.x * std::cos(kTilt) - point.y * std::sin(kTilt),
                            point.x * std::sin(kTilt) + point.y * std::cos(kTilt)) *
                        radius;
  };
  constexpr VColorRef kMoonlight{240, 232, 212};
  for (int segment = 0; segment < kSegments; ++segment)
  {
    // Two triangles fill the strip between the outer arc and the flatter inner one.
    VDraw2D::Triangle(arc(segment, 1.0f), arc(segment + 1, 1.0f), arc(segment, 0.45f), kMoonlight);
    VDraw2D::Triangle(arc(segment + 1, 1.0f), arc(segment + 1, 0.45f), arc(segment, 0.45f), kMoonlight);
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
  constexpr House kHouses[] = {{0.16f, 0.17f, 0.05f, false}, {0.11f, 0.22f, 0.07f, true},  {0.20f, 0.14f, 0.04f, false},
                               {0.07f, 0.27f, 0.15f, false}, {0.18f, 0.19f, 0.06f, false}, {0.13f, 0.15f, 0.08f, true},
                               {0.22f, 0.21f, 0.05f, false}, {0.10f, 0.16f, 0.07f, false}};
  constexpr VColorRef kWall{7, 10, 21};
  constexpr VColorRef kLamp{205, 163, 92};
  float x = -0.04f * height;
  // The eight houses repeat until the right edge is passed. Together they span 1.17 picture
  // heights, so at 1920x1080 the loop draws 13.
  for (int i = 0; x < width; ++i)
  {
    const House& house = kHouses[i % std::size(kHouses)];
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
  // The measured width centres the name and also sets the length of the line below it.
  const float textWidth = VDraw2D::GetTextWidth(kName, size);
  const float x = (width - textWidth) / 2;
  const float y = 0.42f * height;
  VDraw2D::Text(x, y, kName, kIvory, size);
  VDraw2D::Line(x, y + 1.35f * size, x + textWidth, y + 1.35f * size, kBrass, 0.002f * height);
}

void DrawIdlePicture()
{
  const float width = static_cast<float>(VVideoDevice::GetWidth());
  const float height = static_cast<float>(VVideoDevice::GetHeight());
  VDraw2D::Begin();
  DrawSky(width, height);
  DrawMoon({0.72f * width, 0.22f * height}, 0.06f * height);
  DrawTown(width, height);
  DrawName(width, height);
  VDraw2D::End();
}
