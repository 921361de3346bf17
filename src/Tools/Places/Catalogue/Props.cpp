#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

// Things that the player or the guards use.

namespace
{
// A display on the plane y = 0; x = 0 is the middle of its lower edge.
void AddDisplay(Shape& shape, float width, float height)
{
  shape.Picture(Finish::Display, {-width / 2, -0.2f, 0}, {width, 0, 0}, {0, 0, height});
  shape.Sweep(Finish::Brass, {{1.6f, 0}, {1.6f, 1}, {0.8f, 1.4f}, {0, 0.4f}},
              MakeFrontRectangle(-width / 2, width / 2, 0, height), true, {0, -1, 0});
}

void BuildCameraMount(Shape& shape, const PartOptions& options)  // a tube down from the ceiling; size z: length
{
  shape.Rod(Finish::Iron, {0, 0, 16}, {0, 0, options.size.z}, 2, 8);
  shape.Lathe(Finish::Iron, {{0, 12}, {5, 12}, {5, 17}, {2, 19}}, 12);
}

void BuildCameraFork(Shape& shape, const PartOptions&)  // rotates about z
{
  shape.Lathe(Finish::Brass, {{0, 9}, {4.4f, 9}, {4.4f, 12}, {0, 12}}, 12);
  shape.Box(Finish::Brass, {-2, -9, 8}, {2, 9, 10}, 0.4f);
  for (const float y : {-9.0f, 7.4f})
    shape.Box(Finish::Brass, {-2, y, -2.5f}, {2, y + 1.6f, 9}, 0.4f);
}

void BuildCamera(Shape& shape, const PartOptions&)  // looks along x and tilts between the fork's arms
{
  shape.Box(Finish::Walnut, {-15, -6, -6}, {11, 6, 6}, 0.8f);
  for (const float x : {-14.0f, 7.0f})
    shape.Box(Finish::Brass, {x, -6.5f, -6.5f}, {x + 3, 6.5f, 6.5f}, 0.5f);
  shape.Rod(Finish::Brass, {0, -8, 0}, {0, 8, 0}, 1.2f, 8);
  shape.InFrame({11, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, [&] {
    shape.Lathe(Finish::Brass, {{5, 0}, {5, 5}, {5.8f, 6}, {5.8f, 10}, {4.8f, 10}, {4.2f, 6}}, 16);
    shape.Lathe(Finish::Dial, {{4.2f, 6}, {3, 7.4f}, {0, 8}}, 12);  // the lens
  });
  shape.Rod(Finish::Iron, {-15, 0, 2}, {-19, 0, 8}, 0.7f, 5);
}

// Builds a lever that hangs on a wall; the origin is the lower edge of its plate. Variant 1 has been pulled.
void BuildLever(Shape& shape, const PartOptions& options)
{
  const hkvVec3 knob = options.variant == 1 ? hkvVec3(0, -21, 1) : hkvVec3(0, -21, 26);
  shape.Box(Finish::Iron, {-13, -3, 0}, {13, 0, 46}, 0.8f);
  shape.Box(Finish::Brass, {-3, -3.6f, 4}, {3, -2.6f, 28}, 0.3f);
  for (const float x : {-10.5f, 10.5f})
    for (const float z : {2.5f, 43.5f})
      shape.Ball(Finish::Brass, {x, -3, z}, 1.1f, 6);
  shape.Rod(Finish::Iron, {0, -2, 13}, knob, 1.3f, 6);
  shape.Ball(Finish::Leather, knob, 3.2f, 10);
  shape.At({0, -3, 32}, 0, [&] { AddDisplay(shape, 15, 9); });
  shape.SolidProjection(Finish::Iron, 13, 4, 46);
}

// Builds the pipe of a cable. Size: thickness and height. Objects that the player uses have no pipe of their own: it
// would move their middle, where they are used.
void BuildConduit(Shape& shape, const PartOptions& options)
{
  shape.Rod(Finish::Iron, {}, {0, 0, options.size.z}, options.size.x / 2, 6);
}

void BuildFuseBox(Shape& shape, const PartOptions&)  // hangs open on a wall
{
  constexpr float kHalf = 26, kHeight = 74, kDepth = 18;
  shape.Box(Finish::Iron, {-kHalf, -2, 0}, {kHalf, 0, kHeight});
  for (const float x : {-kHalf, kHalf - 1.5f})
    shape.Box(Finish::Iron, {x, -kDepth, 0}, {x + 1.5f, 0, kHeight}, 0.3f);
  for (const float z : {0.0f, kHeight - 1.5f})
    shape.Box(Finish::Iron, {-kHalf, -kDepth, z}, {kHalf, 0, z + 1.5f}, 0.3f);
  shape.At({-kHalf, -kDepth, 0}, -112, [&] {
    shape.Box(Finish::Iron, {0, -0.7f, 0}, {2 * kHalf, 0.7f, kHeight}, 0.3f);
  });
  for (int i = 0; i < 8; ++i)  // porcelain fuses between copper contacts
  {
    const float x = -18 + 12 * static_cast<float>(i % 4), z = i < 4 ? 14.0f : 34.0f;
    shape.At({x, -6, z}, 0, [&] {
      shape.Lathe(Finish::WhitePlaster, {{0, 0}, {3, 0}, {3, 12}, {0, 12}}, 10);
      shape.Lathe(Finish::Brass, {{0, 12}, {2, 12}, {2, 14.5f}, {0, 14.5f}}, 8);
      shape.Lathe(Finish::Brass, {{0, -2.5f}, {2, -2.5f}, {2, 0}}, 8);
    });
  }
  shape.Rod(Finish::Brass, {-20, -3, 11}, {20, -3, 11}, 0.8f, 5);
  shape.Rod(Finish::Brass, {-20, -3, 49}, {20, -3, 49}, 0.8f, 5);
  shape.At({0, -2.4f, 54}, 0, [&] { AddDisplay(shape, 24, 14); });
  shape.SolidBox(Finish::Iron, {-kHalf, -kDepth, 0}, {kHalf, 0, kHeight});
}

void BuildDeskSwitch(Shape& shape, const PartOptions&)
{
  shape.Box(Finish::Walnut, {-9, -7, 0}, {9, 7, 4}, 0.6f);
  shape.Box(Finish::Brass, {-7, -5, 4}, {7, 5, 4.6f}, 0.2f);
  shape.At({-3, 0, 4.6f}, 0, [&] { shape.Lathe(Finish::Leather, {{2.4f, 0}, {2.4f, 1.4f}, {0, 2}}, 12); });
  shape.InFrame({3.6f, 0, 4.7f}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Picture(Finish::Display, {-2.4f, 0, -3}, {4.8f, 0, 0}, {0, 0, 6});
  });
  shape.SolidBox(Finish::Walnut, {-9, -7, 0}, {9, 7, 5});
}

void BuildBell(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Walnut, {{7, 0}, {7, 1.2f}, {6, 2}, {0, 2}}, 16);
  shape.Lathe(Finish::Brass, {{5.6f, 2.6f}, {5.4f, 4}, {4, 6.6f}, {1.4f, 7.6f}, {0, 7.8f}}, 16);
  shape.Rod(Finish::Brass, {0, 0, 7.6f}, {0, 0, 9}, 0.9f, 8);
}

// Builds a key that winds a clock. It lies along x with its tip ahead. The origin is its middle, or with variant 1 the
// handle. Variant 2 is smaller and upside down, for the bone of a fist that shows it: the handle is above the thumb.
void BuildKey(Shape& shape, const PartOptions& options)
{
  const auto build = [&shape] {
    for (const hkvVec3& loop : {hkvVec3(0, 3, 0), hkvVec3(0, -3, 0), hkvVec3(-3.9f, 0, 0)})
      shape.At(loop, 0, [&] { shape.Sweep(Finish::Brass, MakeCircle(0.45f, 5), MakeRing(2.6f, 20), true, {0, 0, 1}); });
    shape.Rod(Finish::Brass, {-1.5f, 0, 0}, {18, 0, 0}, 0.55f, 12);
    for (const float collar : {2.6f, 3.8f, 15.4f})
      shape.Rod(Finish::Brass, {collar, 0, 0}, {collar + 0.7f, 0, 0}, 1.1f, 12);
    shape.Box(Finish::Brass, {17, -1.1f, -1.1f}, {21, 1.1f, 1.1f}, 0.25f);
  };
  if (options.variant == 2)
    shape.InFrame({8.5f, 0, 0}, {-0.8f, 0, 0}, {0, -0.52f, 0.61f}, {0, 0.61f, 0.52f}, build);
  else
    shape.At(options.variant == 1 ? hkvVec3() : hkvVec3(-8, 0, 0.8f), 0, build);
}

void BuildCaseHatch(Shape& shape, const PartOptions&)  // in the lid of a showcase, hinged at the origin
{
  constexpr float kLength = 36, kHalfWidth = 21;
  for (const float side : {-kHalfWidth, kHalfWidth})
    shape.Rod(Finish::Brass, {0, side, 0.6f}, {kLength, side, 0.6f}, 0.9f, 8);
  for (const float end : {0.0f, kLength})
    shape.Rod(Finish::Brass, {end, -kHalfWidth - 0.9f, 0.6f}, {end, kHalfWidth + 0.9f, 0.6f}, 0.9f, 8);
  shape.Rectangle(Finish::Glass, {0, -kHalfWidth, 0.6f}, {kLength, 0, 0}, {0, 2 * kHalfWidth, 0});
  shape.Rectangle(Finish::Glass, {0, kHalfWidth, 0.5f}, {kLength, 0, 0}, {0, -2 * kHalfWidth, 0});
}

void BuildCushion(Shape& shape, const PartOptions&)  // carries a small treasure
{
  shape.Box(Finish::Leather, {-17, -11, 0}, {17, 11, 7}, 3);
}

// Builds a keyhole on a plate, which sits on the lid of a showcase. Variant 1 has no ring to lift the lid.
void BuildCaseLock(Shape& shape, const PartOptions& options)
{
  shape.Box(Finish::Brass, {-9, -4, 0}, {9, 4, 4}, 0.8f);
  shape.Rod(Finish::Iron, {0, 0, 4}, {0, 0, 4.4f}, 1.6f, 8);
  if (options.variant == 0)
    shape.Ring(Finish::Brass, {0, -4, 5}, {1, 0, 0}, {0, 0, 1}, 4, 0.7f);
}

void BuildPier(Shape& shape, const PartOptions& options)  // a piece of stone wall that fills the size
{
  const hkvVec3& size = options.size;
  shape.Box(Finish::Stone, {-size.x / 2, 0, 0}, {size.x / 2, size.y, size.z}, 1.5f);
  shape.Sweep(Finish::Stone, {{0, 0}, {3, 2}, {4, 5}, {4, 8}, {0, 10}, {-8, 12}},
              MakeFloorRectangle({-size.x / 2, 0}, {size.x / 2, size.y}, size.z - 2), true, {0, 0, 1});
  shape.SolidBox(Finish::Stone, {-size.x / 2, 0, 0}, {size.x / 2, size.y, size.z});
}

void BuildPanel(Shape& shape, const PartOptions&)  // shows information for visitors
{
  shape.Lathe(Finish::Iron, {{27, 0}, {27, 2}, {10, 5}, {4, 9}, {3, 14}, {3, 104}}, 20);
  shape.InFrame({0, -8, 98}, {1, 0, 0}, {0, 0.9f, 0.43f}, {0, -0.43f, 0.9f}, [&] {
    shape.Box(Finish::Walnut, {-41, 0, -3}, {41, 5, 53}, 1.2f);
    AddDisplay(shape, 66, 49.5f);
  });
  AddSoftShadow(shape, 24, 24, 14);
  shape.SolidBox(Finish::Iron, {-27, -12, 0}, {27, 12, 150});
}

void BuildMonitor(Shape& shape, const PartOptions&)  // an old monitor in a cabinet
{
  shape.Box(Finish::Walnut, {-24, -15, 0}, {24, 17, 38}, 2);
  shape.Box(Finish::Walnut, {-14, 17, 5}, {14, 27, 33}, 2);
  shape.At({-3, -15, 6}, 0, [&] { AddDisplay(shape, 35, 26); });
  for (const float z : {10.0f, 18.0f, 26.0f})
    shape.InFrame({19.5f, -15, z}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
      shape.Lathe(Finish::Brass, {{2, 0}, {1.8f, 2}, {0, 2.4f}}, 10);
    });
  shape.SolidBox(Finish::Walnut, {-24, -15, 0}, {24, 27, 38});
}

void BuildVase(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Terracotta,
              {{9, 0},
               {9.5f, 2},
               {8, 4},
               {13, 14},
               {17, 27},
               {17, 36},
               {12, 47},
               {7, 52},
               {6.4f, 57},
               {9.6f, 62},
               {9, 62},
               {5.4f, 57},
               {0, 50}},
              20);
  for (const auto& [radius, z] : {std::pair(17.3f, 29.0f), std::pair(17.2f, 34.0f), std::pair(9.7f, 61.6f)})
    shape.Ring(Finish::Gilt, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, radius, 0.5f, 24);
  shape.SolidPost(Finish::Terracotta, 16, 62);
}

void BuildRadio(Shape& shape, const PartOptions&)
{
  shape.Box(Finish::Walnut, {-22, -11, 0}, {22, 11, 24}, 3);
  shape.Picture(Finish::Velvet, {-19, -11.2f, 4}, {22, 0, 0}, {0, 0, 16}, {0, 0}, {0.3f, 0.2f});
  for (int i = 0; i < 5; ++i)
    shape.Box(Finish::Brass, {-19, -12, 5.5f + 3 * static_cast<float>(i)}, {3, -11, 6.3f + 3 * static_cast<float>(i)});
  shape.Picture(Finish::Dial, {6, -11.2f, 9}, {12, 0, 0}, {0, 0, 12});
  for (const float x : {8.0f, 16.0f})
    shape.InFrame({x, -11, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
      shape.Lathe(Finish::Brass, {{1.8f, 0}, {1.6f, 2}, {0, 2.3f}}, 10);
    });
  shape.Rod(Finish::Brass, {18, 6, 23}, {30, 8, 66}, 0.3f, 4);
  shape.SolidBox(Finish::Walnut, {-22, -11, 0}, {22, 11, 24});
}

void BuildDiary(Shape& shape, const PartOptions&)
{
  shape.Box(Finish::Paper, {-7.5f, -10.5f, 0.4f}, {7.5f, 10.5f, 2.6f});
  for (const float z : {0.0f, 2.6f})
    shape.Box(Finish::Leather, {-8, -11, z}, {8, 11, z + 0.5f}, 0.15f);
  shape.Box(Finish::Leather, {-8.4f, -11, 0}, {-7.6f, 11, 3.1f}, 0.2f);
  shape.Box(Finish::Velvet, {2, -14, 0.2f}, {2.8f, -10, 0.4f});  // the ribbon
  shape.SolidBox(Finish::Leather, {-8, -11, 0}, {8, 11, 3});
}

void BuildHandLantern(Shape& shape, const PartOptions&)  // hangs from the origin
{
  shape.Rod(Finish::Iron, {0, -6, -9}, {0, 0, 0}, 0.4f, 4);
  shape.Rod(Finish::Iron, {0, 6, -9}, {0, 0, 0}, 0.4f, 4);
  shape.At({0, 0, -30}, 0, [&] {
    shape.Lathe(Finish::Iron, {{0, 0}, {6.4f, 0}, {6.4f, 2.5f}, {4.6f, 4}, {0, 4}}, 10);
    shape.Lathe(Finish::Bulb, {{3.4f, 4}, {4.6f, 8}, {4.4f, 13}, {3.2f, 17}, {0, 17}}, 10);
    shape.Lathe(Finish::Iron, {{5.6f, 17}, {5.8f, 18}, {3, 22}, {2.4f, 24}, {0, 24}}, 10);
    for (const float y : {-5.6f, 5.6f})
      shape.Rod(Finish::Iron, {0, y, 2}, {0, y, 21}, 0.5f, 4);
  });
  shape.Halo({0, 0, -20}, 26);
}

void AddCup(Shape& shape)
{
  shape.Lathe(Finish::WhitePlaster, {{0, 0}, {2, 0}, {3.6f, 3}, {4, 6}, {3.6f, 6}, {2.6f, 2}, {0, 1.4f}}, 12);
}

// The origin is the handle, which a right hand holds with the thumb above.
void BuildCup(Shape& shape, const PartOptions&)
{
  shape.At({0, 8, -4}, 0, [&] { AddCup(shape); });
  shape.Ring(Finish::WhitePlaster, {0, 2.9f, -0.6f}, {0, 1, 0}, {0, 0, 1}, 2.2f, 0.5f, 12);
}

// A pipe for smoking, relative to the wrist of a left hand: fingers along x, thumb along z.
void BuildPipe(Shape& shape, const PartOptions&)
{
  shape.Rod(Finish::Oak, {9, -2.5f, 0.5f}, {15, -2.5f, 0.5f}, 2.1f, 10);
  shape.Rod(Finish::Iron, {15, -2.5f, 0.5f}, {15.2f, -2.5f, 0.5f}, 1.5f, 10);
  shape.Rod(Finish::Oak, {10, -2.5f, 1}, {15, -2.5f, 10}, 0.7f, 6);
}

void BuildCoffeeTable(Shape& shape, const PartOptions&)  // has a samovar, and a saucer for the cup of a guard
{
  constexpr float kTop = 74;
  shape.Lathe(Finish::Oak, {{24, 0}, {24, 3}, {8, 8}, {5, 14}, {4, 40}, {7, 46}, {4, 52}, {6, 68}, {34, 70}}, 20);
  shape.Lathe(Finish::Oak, {{34, 70}, {37, 71}, {37, 73}, {35, kTop}, {0, kTop}}, 24);
  shape.GivingWay([&] {
    shape.At({0, 8, kTop}, 0, [&] {
      shape.Lathe(Finish::Brass,
                  {{8, 0},
                   {8, 3},
                   {4, 5},
                   {5, 8},
                   {10, 12},
                   {12, 22},
                   {11, 32},
                   {12, 33},
                   {7, 37},
                   {3, 39},
                   {3, 44},
                   {4, 45},
                   {0, 47}},
                  20);
      for (const float side : {-1.0f, 1.0f})
        shape.Ring(Finish::Brass, {side * 13, 0, 24}, {1, 0, 0}, {0, 0, 1}, 3.4f, 0.7f, 12);
      shape.Rod(Finish::Brass, {0, -11, 12}, {0, -17, 11}, 1, 6);
      shape.Rod(Finish::Brass, {0, -16, 11}, {0, -16, 15}, 0.6f, 5);
    });
  });
  for (const hkvVec2& at : {hkvVec2(-19, -12), hkvVec2(20, -9), hkvVec2(4, -29)})
    shape.At({at.x, at.y, kTop}, 0, [&] {
      shape.Lathe(Finish::WhitePlaster, {{2, 0}, {6, 0.8f}, {6, 1.2f}, {2, 1}, {0, 1}}, 12);
    });
  for (const hkvVec2& at : {hkvVec2(-19, -12), hkvVec2(20, -9)})
    shape.At({at.x, at.y, kTop + 1}, 0, [&] { AddCup(shape); });
  AddSoftShadow(shape, 26, 26, 18);
  shape.SolidPost(Finish::Oak, 36, kTop);
}

// The next parts are invisible. Particles rise from their surface.
void BuildLandingRing(Shape& shape, const PartOptions&)
{
  shape.Ring(Finish::MoonGlow, {0, 0, 2}, {1, 0, 0}, {0, 1, 0}, 38, 2, 24);
}

void BuildCoverArch(Shape& shape, const PartOptions&)  // the cover is behind the arch
{
  Path arch;
  for (int i = 0; i <= 16; ++i)
  {
    const float angle = kPi * static_cast<float>(i) / 16;
    arch.push_back({38 * std::cos(angle), 0, 92 * std::sin(angle)});
  }
  shape.Sweep(Finish::MoonGlow, MakeCircle(2, 6), arch, false, {0, -1, 0});
}

void BuildLedgeBar(Shape& shape, const PartOptions&)  // lies on the edge, above and before the place where Ilan hangs
{
  shape.Rod(Finish::MoonGlow, {-45, -36, 70}, {45, -36, 70}, 2, 8);
}

// The splinters of a broken pane on the floor; size: width and depth.
void BuildSplinters(Shape& shape, const PartOptions& options)
{
  constexpr float kPerSplinter = 270;  // cm²
  const int count = static_cast<int>(options.size.x * options.size.y / kPerSplinter);
  for (int i = 0; i < count; ++i)
  {
    const int seed = options.variant * 100 + i;
    const float x = options.size.x * (Random(seed, 1) - 0.5f), y = options.size.y * (Random(seed, 2) - 0.5f);
    const float length = 8 + 26 * Random(seed, 3) * Random(seed, 4), tilt = 3 * Random(seed, 5);
    shape.At({x, y, 0.4f}, 360 * Random(seed, 6), [&] {
      shape.Triangle(Finish::NightWindow, {0, 0, 0}, {length, length * 0.1f, tilt},
                     {length * 0.35f, length * 0.45f, 0});
    });
  }
}

void BuildBlock(Shape& shape, const PartOptions&)  // a cube of 1 m; invisible blockers scale it to their size
{
  shape.Box(Finish::Stone, {-50, -50, 0}, {50, 50, 100});
}

constexpr Part kPropsParts[] = {
    {"block", BuildBlock},
    {"splinters", BuildSplinters},
    {"camera_mount", BuildCameraMount},
    {"camera_fork", BuildCameraFork},
    {"camera", BuildCamera},
    {"lever", BuildLever},
    {"conduit", BuildConduit, true},
    {"fuse_box", BuildFuseBox},
    {"desk_switch", BuildDeskSwitch},
    {"panel", BuildPanel},
    {"bell", BuildBell},
    {"clock_key", BuildKey},
    {"case_hatch", BuildCaseHatch},
    {"cushion", BuildCushion},
    {"case_lock", BuildCaseLock},
    {"pier", BuildPier, true},
    {"monitor", BuildMonitor},
    {"vase", BuildVase},
    {"radio", BuildRadio},
    {"diary", BuildDiary},
    {"hand_lantern", BuildHandLantern},
    {"coffee_table", BuildCoffeeTable},
    {"cup", BuildCup},
    {"pipe", BuildPipe},
    {"landing_ring", BuildLandingRing},
    {"cover_arch", BuildCoverArch},
    {"ledge_bar", BuildLedgeBar},
};
}

std::span<const Part> GetProps()
{
  return kPropsParts;
}
