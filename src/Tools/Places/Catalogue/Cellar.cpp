// The cellar under the great clock: a vault around the shaft of its weights, and the machinery of the old lift.

#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
constexpr float kEye = 150;  // radius of the shaft above the middle

void AddRoundWall(Shape& shape, float radius, float height)
{
  constexpr int kSides = 72, kSolidSides = 36;
  shape.Lathe(Finish::Ashlar, {{radius, height}, {radius, 0}}, kSides);
  const Path ring = MakeRing(radius, kSides);
  shape.Sweep(Finish::Stone, Moulding::kPlinth, ring, true, {0, 0, 1});
  shape.Sweep(Finish::Stone, Moulding::kCornice, MakeRing(radius, kSides, height - 50), true, {0, 0, 1});
  const Path corners = MakeRing(radius, kSolidSides);
  for (size_t i = 0; i < corners.size(); ++i)
  {
    const hkvVec3 &right = corners[i], &left = corners[(i + 1) % corners.size()];
    shape.SolidRectangle(Finish::Ashlar, left, right - left, {0, 0, height});
  }
}

// Adds a shallow dome with ribs, and the shaft through which the clock's weights come down.
void AddVault(Shape& shape, float radius, float springing, int ribs)
{
  constexpr int kSides = 72, kRows = 10;
  constexpr float kShaft = 420;
  const float rise = radius * 0.26f, steepness = std::acos(kEye / radius);
  const auto getPoint = [&](int row, float inset) {
    const float angle = steepness * static_cast<float>(row) / kRows;
    return hkvVec2((radius - inset) * std::cos(angle), springing + (rise - inset) * std::sin(angle));
  };
  Profile vault;
  for (int i = kRows; i >= 0; --i)
    vault.push_back(getPoint(i, 0));
  shape.Lathe(Finish::GreyPlaster, vault, kSides);
  shape.Around(ribs, [&] {
    Path rib;
    for (int i = 0; i <= kRows; ++i)
      rib.push_back({getPoint(i, 4).x, 0, getPoint(i, 4).y});
    shape.Sweep(Finish::Stone, {{-9, -14}, {9, -14}, {9, 14}, {-9, 14}, {-9, -14}}, rib, false, {0, 1, 0});
  });
  const float top = getPoint(kRows, 0).y;
  shape.Lathe(Finish::Ashlar, {{kEye, top + kShaft}, {kEye, top}}, 32);
  shape.Lathe(Finish::MoonGlow, {{0, top + kShaft}, {kEye, top + kShaft - 1}}, 32);
  shape.Ring(Finish::Brass, {0, 0, top - 2}, {1, 0, 0}, {0, 1, 0}, kEye + 3, 9, 40);
}

void BuildCellar(Shape& shape, const PartOptions& options)  // size: radius, and height of the wall
{
  constexpr int kBays = 12;
  const float radius = options.size.x, height = options.size.z;
  const hkvVec3 corner(-radius, -radius, 0), x(2 * radius, 0, 0), y(0, 2 * radius, 0);
  shape.Rectangle(Finish::Cobble, corner, x, y);
  shape.SolidRectangle(Finish::Cobble, corner, x, y);
  AddRoundWall(shape, radius, height);
  AddVault(shape, radius, height, kBays);
  shape.Around(
      kBays,
      [&] {
        shape.At({radius, 0, 0}, 0, [&] {
          shape.Box(Finish::Stone, {-44, -42, 0}, {4, 42, 64}, 2);
          shape.Box(Finish::Ashlar, {-34, -32, 64}, {4, 32, height - 74}, 2);
          shape.Box(Finish::Stone, {-44, -40, height - 74}, {4, 40, height - 50}, 2);
          shape.At({}, -90, [&] { shape.SolidProjection(Finish::Stone, 44, 40, height); });
        });
      },
      180.0f / kBays);
  // The pipes in front of the pilasters.
  for (const auto& [z, thickness] : {std::pair(334.0f, 5.0f), std::pair(319.0f, 2.6f)})
    shape.Ring(Finish::Iron, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, radius - 42, thickness, 72);
}

// Builds a low stone bench along the wall. It keeps people so far from the wall that the player's camera has room
// behind them. Size: width, depth and height.
void BuildWallBench(Shape& shape, const PartOptions& options)
{
  constexpr float kSlab = 9, kOverhang = 3;
  const float half = options.size.x / 2, depth = options.size.y, top = options.size.z;
  shape.Box(Finish::Ashlar, {-half, -depth + kOverhang, 0}, {half, 0, top - kSlab});
  shape.Box(Finish::Stone, {-half, -depth, top - kSlab}, {half, 0, top}, 1.5f);
  shape.SolidBox(Finish::Stone, {-half, -depth, 0}, {half, 0, top});
}

// Builds round marks in the floor that show where the pillars' shadows end. Size x: outer radius.
void BuildFloorRings(Shape& shape, const PartOptions& options)
{
  constexpr float kHeight = 0.6f;
  const auto ring = [&](Finish finish, float outer, float inner) {
    shape.Lathe(finish, {{outer, kHeight}, {inner, kHeight}}, 64);
  };
  const float radius = options.size.x;
  ring(Finish::Brass, radius, radius - 8);
  ring(Finish::Marble, radius - 8, radius - 60);
  ring(Finish::Brass, radius - 60, radius - 64);
}

// Builds a guide of the old lift, cased in bronze. It is flat on top, so that a character can stand there. Size: width
// and height.
void BuildLiftPillar(Shape& shape, const PartOptions& options)
{
  const float half = options.size.x / 2, top = options.size.z;
  constexpr float kPlinth = 2.0f;  // no wider, because nothing stops feet and fallen bodies there
  shape.Box(Finish::Stone, {-half - kPlinth, -half - kPlinth, 0}, {half + kPlinth, half + kPlinth, 16}, 2);
  shape.Box(Finish::Iron, {-half + 5, -half + 5, 16}, {half - 5, half - 5, top - 14}, 2);
  shape.Around(4, [&] {
    shape.Box(Finish::Brass, {half - 12, half - 12, 16}, {half, half, top - 14}, 1.5f);
    for (float z = 50; z < top - 30; z += 62)
      shape.Box(Finish::Brass, {-half + 12, half - 4, z}, {half - 12, half - 0.5f, z + 7}, 1);
    for (float z = 84; z < top - 40; z += 62)
      shape.Ball(Finish::Brass, {0, half - 5, z}, 3.4f, 8);
  });
  shape.Box(Finish::Brass, {-half - 4, -half - 4, top - 14}, {half + 4, half + 4, top}, 2);
  AddSoftShadow(shape, half + 8, half + 8, 24);
  shape.SolidBox(Finish::Iron, {-half, -half, 0}, {half, half, top});
}

// Builds the desk that called the lift: a dial, two levers and a lamp. Its front is -y. Variant 1 is burnt out.
void BuildLiftControl(Shape& shape, const PartOptions& options)
{
  const bool isDead = options.variant == 1;
  constexpr float kTop = 92;
  shape.Box(Finish::Iron, {-38, -20, 0}, {38, 24, 8}, 1);
  shape.Box(Finish::Walnut, {-34, -16, 8}, {34, 22, kTop - 10}, 1);
  AddRaisedPanel(shape, Finish::Walnut, -28, 28, 16, kTop - 20);
  shape.Box(Finish::Brass, {-38, -21, kTop - 10}, {38, 24, kTop - 4}, 1);
  shape.Box(Finish::Iron, {-38, 8, kTop - 4}, {38, 24, kTop + 62}, 1.5f);
  shape.Picture(isDead ? Finish::Iron : Finish::Dial, {-22, 7.4f, kTop + 10}, {44, 0, 0}, {0, 0, 44});
  shape.Ring(Finish::Brass, {0, 7, kTop + 32}, {1, 0, 0}, {0, 0, 1}, 23, 2, 28);
  for (const float x : {-20.0f, 20.0f})
  {
    shape.Rod(Finish::Brass, {x, -6, kTop - 4}, {x + 4, -16, kTop + 22}, 1.4f, 6);
    shape.Ball(Finish::Leather, {x + 4, -16, kTop + 23}, 3.6f, 8);
  }
  for (const float x : {-30.0f, 30.0f})
    shape.Rod(Finish::Iron, {x, 20, kTop + 60}, {x, 20, kTop + 170}, 2.4f, 6);
  shape.At({0, 14, kTop + 62}, 0, [&] {
    shape.Lathe(isDead ? Finish::Iron : Finish::RedBulb, {{6, 0}, {6, 5}, {4, 9}, {0, 11}}, 12);
  });
  AddSoftShadow(shape, 38, 22, 18);
  shape.SolidBox(Finish::Iron, {-38, -21, 0}, {38, 24, kTop + 62});
}

// Builds a boiler on a brick bed, with its fire door towards -y. Size: length, and distance to the wall behind it,
// which its flue enters.
void BuildBoiler(Shape& shape, const PartOptions& options)
{
  constexpr float kRadius = 52, kAxis = 66, kFlue = 9;
  const float half = options.size.x / 2;
  const hkvVec3 bend(half - 40, 0, 288), flueEnd(half - 40, options.size.y, 288);
  shape.Box(Finish::Ashlar, {-half + 14, -kRadius, 0}, {half - 14, kRadius, 30}, 2);
  shape.InFrame({-half, 0, kAxis}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, [&] {
    shape.Lathe(Finish::Iron,
                {{0, 0},
                 {30, 1},
                 {kRadius - 6, 6},
                 {kRadius, 14},
                 {kRadius, options.size.x - 14},
                 {kRadius - 6, options.size.x - 6},
                 {30, options.size.x - 1},
                 {0, options.size.x}},
                24);
    for (const float share : {0.14f, 0.5f, 0.86f})
      shape.Ring(Finish::Brass, {0, 0, options.size.x * share}, {1, 0, 0}, {0, 1, 0}, kRadius + 1, 2, 28);
  });
  shape.Box(Finish::Iron, {-24, -kRadius - 10, 40}, {24, -kRadius + 14, 84}, 2);
  for (const float z : {48.0f, 58.0f, 68.0f})
    shape.Picture(Finish::WarmWindow, {-16, -kRadius - 10.4f, z}, {32, 0, 0}, {0, 0, 5});
  shape.GivingWay([&] {
    shape.Rod(Finish::Iron, {half - 40, 0, kAxis + kRadius - 4}, bend, kFlue, 10);
    shape.Ball(Finish::Iron, bend, kFlue + 1.5f, 12);
    shape.Rod(Finish::Iron, bend, flueEnd, kFlue, 10);
  });
  shape.Ring(Finish::Brass, flueEnd - hkvVec3(0, 4, 0), {1, 0, 0}, {0, 0, 1}, kFlue + 2, 2.5f, 16);
  shape.Rod(Finish::Brass, {-half + 44, 0, kAxis + kRadius - 2}, {-half + 44, 0, kAxis + kRadius + 12}, 3, 8);
  shape.Ring(Finish::Brass, {-half + 44, 0, kAxis + kRadius + 12}, {1, 0, 0}, {0, 1, 0}, 11, 1.6f, 16);
  AddSoftShadow(shape, half, kRadius + 4, 26);
  shape.SolidBox(Finish::Iron, {-half, -kRadius - 6, 0}, {half, kRadius, kAxis + kRadius});
}

// Builds one of the clock's weights at the end of its rope. The origin is the point where the weight hangs. Size z:
// length of the rope.
void BuildHangingWeight(Shape& shape, const PartOptions& options)
{
  shape.GivingWay([&] {
    shape.Lathe(Finish::Brass, {{0, -96}, {16, -96}, {22, -90}, {22, -14}, {17, -8}, {6, -4}, {4, 4}, {0, 6}}, 20);
    for (const float z : {-82.0f, -52.0f, -22.0f})
      shape.Ring(Finish::Gilt, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, 22.4f, 1.2f, 24);
    shape.Rod(Finish::Iron, {}, {0, 0, options.size.z}, 1.6f, 5);
  });
}

// Builds a lift's cage of iron with a folding gate. Its front is -y. Size: width and height.
void BuildLiftCage(Shape& shape, const PartOptions& options)
{
  const float half = options.size.x / 2, top = options.size.z, depth = 150;
  shape.Box(Finish::Iron, {-half, -depth, top - 12}, {half, 0, top}, 1.5f);
  shape.Rectangle(Finish::Oak, {-half, -depth, 2}, {2 * half, 0, 0}, {0, depth, 0});
  for (const float x : {-half, half})
  {
    for (const float y : {-depth, -4.0f})
      shape.Rod(Finish::Iron, {x, y, 0}, {x, y, top}, 4, 6);
    for (float y = -depth + 18; y < -8; y += 18)
      shape.Rod(Finish::Iron, {x, y, 0}, {x, y, top - 10}, 1.2f, 4);
    shape.Rod(Finish::Brass, {x, -depth, 100}, {x, -4, 100}, 1.8f, 5);
    shape.SolidBox(Finish::Iron, {x - 4, -depth, 0}, {x + 4, 0, top});
  }
  // The slats stand in front of the wall's plinth.
  shape.GivingWay([&] { shape.Rectangle(Finish::Slats, {-half, -14, 0}, {2 * half, 0, 0}, {0, 0, top - 12}); });
}

constexpr Part kCellarParts[] = {
    {"cellar", BuildCellar, true},          {"floor_rings", BuildFloorRings, true},
    {"wall_bench", BuildWallBench, true},   {"lift_pillar", BuildLiftPillar, true},
    {"lift_control", BuildLiftControl},     {"boiler", BuildBoiler},
    {"hanging_weight", BuildHangingWeight}, {"lift_cage", BuildLiftCage, true},
};
}

std::span<const Part> GetCellarParts()
{
  return kCellarParts;
}
