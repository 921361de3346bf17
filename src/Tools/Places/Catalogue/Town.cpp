#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
// Adds a small window with a cross of bars to a wall. The origin is the middle of its lower edge.
void AddCasement(Shape& shape, Finish pane)
{
  constexpr float kHalf = 38, kHeight = 130;
  shape.Picture(pane, {-kHalf, -3, 0}, {2 * kHalf, 0, 0}, {0, 0, kHeight});
  shape.Rectangle(Finish::Walnut, {-4, -6, 0}, {8, 0, 0}, {0, 0, kHeight});
  shape.Rectangle(Finish::Walnut, {-kHalf, -6, 84}, {2 * kHalf, 0, 0}, {0, 0, 8});
  shape.Box(Finish::Stone, {-kHalf - 10, -14, -12}, {kHalf + 10, 0, 0});
  shape.Box(Finish::Stone, {-kHalf - 10, -10, kHeight}, {kHalf + 10, 0, kHeight + 16});
}

// Builds a neighbour's house, as far as it is visible over the yard's wall: a gable, and a few lit windows. Size:
// width, depth and height of the eaves. The variant changes the height and the lit windows.
void BuildTownHouse(Shape& shape, const PartOptions& options)
{
  constexpr float kLowestWindow = 520, kStorey = 250, kAwakeShare = 0.4f, kOverhang = 30;
  const float half = options.size.x / 2, depth = options.size.y;
  const float eaves = options.size.z + 260 * Random(options.variant, 0, 1), ridge = eaves + half * 1.15f;
  shape.Box(Finish::Ashlar, {-half, 0, 0}, {half, depth, eaves});
  shape.Triangle(Finish::Ashlar, {-half, 0, eaves}, {half, 0, eaves}, {0, 0, ridge});
  shape.Triangle(Finish::Ashlar, {half, depth, eaves}, {-half, depth, eaves}, {0, depth, ridge});
  shape.At({0, depth / 2, 0}, 0, [&] {
    shape.Mirrored([&] {
      const hkvVec3 edge(half, 0, eaves), slope = hkvVec3(0, 0, ridge) - edge, up = slope.GetNormalized();
      shape.InFrame(edge, {0, 1, 0}, up, hkvVec3(0, 1, 0).Cross(up), [&] {
        shape.Box(Finish::Slate, {-depth / 2 - kOverhang, -kOverhang, 0},
                  {depth / 2 + kOverhang, slope.GetLength() + 10, 16});
      });
    });
  });
  const float chimney = options.variant % 2 ? half * 0.3f : -half * 0.5f;
  shape.Box(Finish::Ashlar, {chimney, 120, eaves}, {chimney + 60, 210, ridge + 70});
  for (const float y : {145.0f, 185.0f})
    shape.Rod(Finish::Terracotta, {chimney + 30, y, ridge + 70}, {chimney + 30, y, ridge + 120}, 12);

  int window = 0;
  const auto addWindow = [&](float x, float z) {
    const bool isAwake = Random(options.variant, ++window, 2) < kAwakeShare;
    shape.At({x, 0, z}, 0, [&] { AddCasement(shape, isAwake ? Finish::WarmWindow : Finish::Water); });
  };
  for (float z = eaves - 200; z > kLowestWindow; z -= kStorey)
    for (const float x : {-0.55f, 0.0f, 0.55f})
      addWindow(x * half, z);
  addWindow(0, eaves + 50);
}

// Builds a buttress for a free wall, with a ball above the wall's coping. Size z: height of the wall.
void BuildButtress(Shape& shape, const PartOptions& options)
{
  const float top = options.size.z + 24;
  shape.Box(Finish::Stone, {-46, -34, 0}, {46, 0, 66}, 3);
  shape.Box(Finish::Ashlar, {-38, -24, 66}, {38, 44, top}, 2);
  shape.Box(Finish::Stone, {-47, -33, top}, {47, 53, top + 14}, 3);
  shape.At({0, 10, top + 14}, 0, [&] {
    shape.Lathe(Finish::Stone, {{24, 0}, {10, 12}, {19, 20}, {25, 36}, {19, 52}, {9, 59}, {0, 61}}, 10);
  });
  shape.SolidProjection(Finish::Stone, 44, 28, top);
}

// Builds a closed gate with two leaves of planks and iron bands. Size: width and height.
void BuildGate(Shape& shape, const PartOptions& options)
{
  const float half = options.size.x / 2, top = options.size.z;
  for (const float side : {-1.0f, 1.0f})
    shape.At({side * half / 2, 0, 0}, 0, [&] {
      shape.Box(Finish::CrateWood, {-half / 2 + 1, -13, 4}, {half / 2 - 1, 0, top}, 1.5f);
      for (const float share : {0.15f, 0.5f, 0.85f})
        shape.Box(Finish::Iron, {-half / 2 + 6, -15, top * share - 5}, {half / 2 - 6, -13, top * share + 5});
      shape.Ring(Finish::Brass, {-side * (half / 2 - 24), -16, 118}, {1, 0, 0}, {0, 0, 1}, 10, 1.6f, 14);
      shape.Box(Finish::Stone, {side * (half / 2 + 20) - 20, -24, 0}, {side * (half / 2 + 20) + 20, 0, top}, 2);
    });
  shape.Box(Finish::Stone, {-half - 52, -30, top}, {half + 52, 0, top + 42}, 3);
  shape.SolidProjection(Finish::CrateWood, half + 40, 20, top);
}

void BuildDownpipe(Shape& shape, const PartOptions& options)  // begins at a gutter; size z: height of the gutter
{
  const float top = options.size.z;
  shape.GivingWay([&] {
    shape.Rod(Finish::Iron, {0, -16, 30}, {0, -16, top}, 5.5f, 8);
    shape.Rod(Finish::Iron, {0, -16, 33}, {0, -34, 12}, 5.5f, 8);
    shape.At({0, -16, top}, 0, [&] { shape.Lathe(Finish::Iron, {{5.5f, -24}, {15, -6}, {16, 6}, {0, 6}}, 8); });
    for (float z = 110; z < top - 40; z += 170)
      shape.Box(Finish::Iron, {-9, -23, z}, {9, 0, z + 6});
  });
}

// Builds a loaded handcart. Its handles point towards -x.
void BuildHandcart(Shape& shape, const PartOptions&)
{
  constexpr float kWheel = 46, kBed = 62;
  shape.Box(Finish::CrateWood, {-85, -48, kBed}, {85, 48, kBed + 6}, 1);
  shape.Rod(Finish::Iron, {15, -62, kWheel}, {15, 62, kWheel}, 3);
  for (const float side : {-1.0f, 1.0f})
  {
    shape.Box(Finish::CrateWood, {-85, side * 47 - 2, kBed + 12}, {85, side * 47 + 2, kBed + 30}, 1);
    shape.Box(Finish::CrateWood, {-175, side * 36 - 3, kBed - 7}, {80, side * 36 + 3, kBed}, 1.5f);
    shape.Rod(Finish::CrateWood, {-75, side * 36, 0}, {-70, side * 36, kBed}, 3, 4);
    for (const float x : {-78.0f, 0.0f, 78.0f})
      shape.Rod(Finish::Iron, {x, side * 50, kBed}, {x, side * 50, kBed + 34}, 2, 4);
    shape.InFrame({15, side * 58, kWheel}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
      shape.Ring(Finish::CrateWood, {}, {1, 0, 0}, {0, 1, 0}, kWheel - 3.5f, 3.5f, 20);
      shape.Ball(Finish::Iron, {}, 7, 8);
      shape.Around(10, [&] { shape.Rod(Finish::CrateWood, {}, {kWheel - 4, 0, 0}, 1.8f, 4); });
    });
  }
  shape.GivingWay([&] { shape.At({35, 0, kBed + 6}, 6, [&] { BuildCube(shape, 70); }); });
  shape.At({-40, 8, kBed + 6}, -14, [&] { BuildCube(shape, 46); });
  AddSoftShadow(shape, 85, 52, 30);
  shape.SolidBox(Finish::CrateWood, {-90, -60, 0}, {88, 60, 115});
}

// Builds a lamp's broken cable on the ground. It leads from the origin to the size, where its bare ends stick up.
void BuildTornCable(Shape& shape, const PartOptions& options)
{
  constexpr int kPieces = 24;
  constexpr float kThickness = 1.7f;
  const hkvVec3 across = hkvVec3(0, 0, 1).Cross(options.size).GetNormalized();
  Path way;
  for (int i = 0; i <= kPieces; ++i)
  {
    const float share = static_cast<float>(i) / kPieces, swing = std::sin(share * kPi);
    way.push_back(options.size * share + across * (swing * (34 * std::sin(share * 7) + 16 * std::sin(share * 17))) +
                  hkvVec3(0, 0, kThickness));
  }
  shape.Sweep(Finish::Leather, MakeCircle(kThickness, 6), way, false, {0, 0, 1});
  const hkvVec3 end = way.back(), onwards = (end - way[kPieces - 1]).GetNormalized();
  for (const float side : {-1.0f, 0.1f, 1.0f})
    shape.Rod(Finish::Brass, end, end + onwards * (9 - 2 * side) + across * (4 * side) + hkvVec3(0, 0, 5 + side), 0.5f,
              4);
}

// Builds a round pedestal for a great armillary sphere, in a ring of grass.
void BuildSundial(Shape& shape, const PartOptions&)
{
  constexpr float kBed = 150, kTop = 118;
  shape.At({0, 0, 12}, 0, [&] { shape.Disc(Finish::Moss, kBed); });
  shape.Sweep(Finish::Stone, {{2, 10}, {2, 17}, {-1, 20}, {-15, 20}, {-18, 17}, {-18, 0}}, MakeRing(kBed, 32), true,
              {0, 0, 1});
  shape.Lathe(Finish::Stone,
              {{62, 10}, {62, 30}, {50, 34}, {46, 44}, {38, 50}, {34, 96}, {42, 102}, {50, 106}, {50, kTop}, {0, kTop}},
              16);
  shape.SolidBasin(Finish::Stone, kBed + 18, 20, 18, Finish::Moss, 12);
  shape.SolidPost(Finish::Stone, 48, kTop);
}

constexpr Part kTownParts[] = {
    {"town_house", BuildTownHouse, true}, {"buttress", BuildButtress, true}, {"gate", BuildGate, true},
    {"downpipe", BuildDownpipe, true},    {"handcart", BuildHandcart},       {"sundial", BuildSundial},
    {"torn_cable", BuildTornCable},
};
}

std::span<const Part> GetTownParts()
{
  return kTownParts;
}
