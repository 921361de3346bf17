// The Nocturne: 380 x 300 at its foot, 1060 high, front towards -y. What moves stands in parts of its own.

#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
const Profile kBeam = {{0, 0}, {2, 1}, {2, 7}, {0, 8}, {0, 18}, {3, 20}, {6, 26}, {10, 29}, {10, 34}, {-12, 34}};

void BuildStep(Shape& shape)
{
  shape.Box(Finish::Stone, {-190, -150, 0}, {190, 150, 16}, 2);
  shape.Sweep(Finish::Stone, {{0, 0}, {0, 18}, {-3, 20}, {-5, 24}, {-9, 26}, {-40, 26}},
              MakeFloorRectangle({-178, -138}, {178, 138}, 16), true, {0, 0, 1});
  shape.Box(Finish::Walnut, {-150, -110, 40}, {150, 110, 44}, 1);
}

void BuildColumn(Shape& shape)
{
  shape.Lathe(Finish::Iron,
              {{17, 0},
               {17, 8},
               {12, 12},
               {14, 18},
               {10, 24},
               {9, 60},
               {8, 300},
               {9, 420},
               {11, 426},
               {11, 432},
               {9, 436},
               {9, 446},
               {15, 456},
               {18, 460},
               {18, 468}},
              14);
  for (const auto& [radius, height] : {std::pair(11.0f, 58.0f), std::pair(10.0f, 210.0f)})
    shape.Lathe(Finish::Brass,
                {{radius - 1.5f, height},
                 {radius, height},
                 {radius + 1.4f, height + 2},
                 {radius + 1.4f, height + 6},
                 {radius, height + 8},
                 {radius - 1.5f, height + 8}},
                14);
}

void BuildCage(Shape& shape)  // columns, arches, and dark panelling behind, so that the brass reads
{
  for (const float x : {-146.0f, 146.0f})
    for (const float y : {-106.0f, 106.0f})
      shape.At({x, y, 42}, 0, [&] { BuildColumn(shape); });
  shape.Mirrored([&] {
    Path arch;
    for (int i = 0; i <= 16; ++i)
      arch.push_back({-136 * std::cos(kPi * static_cast<float>(i) / 16), -106,
                      430 + 70 * std::sin(kPi * static_cast<float>(i) / 16)});
    shape.Sweep(Finish::Iron, MakeCircle(3, 6), arch, false, {0, -1, 0});
    for (const float side : {-1.0f, 1.0f})
    {
      shape.Ring(Finish::Brass, {side * 112, -106, 486}, {1, 0, 0}, {0, 0, 1}, 15, 1.6f, 18);
      shape.Ring(Finish::Brass, {side * 84, -106, 499}, {1, 0, 0}, {0, 0, 1}, 6, 1.2f, 12);
    }
  });
  shape.Box(Finish::Walnut, {-136, 92, 44}, {136, 100, 508}, 1);
  shape.At({0, 92, 0}, 0, [&] { AddRaisedPanels(shape, Finish::Walnut, -132, 132, 52, 200, 3, 8); });
  shape.At({0, 100, 0}, 180, [&] {  // the doors that the clockmaker opens
    AddRaisedPanels(shape, Finish::Walnut, -132, 132, 52, 200, 3, 8);
    AddRaisedPanels(shape, Finish::Walnut, -132, 132, 230, 420, 3, 8);
    for (const float z : {215.0f, 435.0f})
      shape.Box(Finish::Brass, {-136, -3, z - 5}, {136, 0, z + 5}, 1);
  });
  for (const float z : {226.0f, 452.0f})
    shape.Box(Finish::Iron, {-136, -2, z - 5}, {136, 8, z + 5}, 1);
  shape.Sweep(Finish::Brass, kBeam, MakeFloorRectangle({-160, -120}, {160, 120}, 508), true, {0, 0, 1});
  shape.Box(Finish::Walnut, {-158, -118, 508}, {158, 118, 540});
}

// Where the wheels sit, and how they turn: the axles are part of the cage.
struct Wheel
{
  hkvVec3 at;
  float radius;
  int teeth;
  float thickness;
  Finish finish;
  float start;  // degrees, so that the teeth mesh
};
constexpr Wheel kWheels[] = {
    {{0, -10, 330}, 82, 64, 7, Finish::Brass, 6},   {{88, -24, 400}, 34, 26, 6, Finish::Gilt, 11},
    {{-84, -26, 388}, 40, 32, 6, Finish::Brass, 0}, {{-58, 6, 262}, 46, 36, 6, Finish::Gilt, 17},
    {{74, 4, 262}, 38, 30, 6, Finish::Brass, 9},    {{14, -34, 420}, 24, 20, 5, Finish::Gilt, 0},
    {{-112, -6, 316}, 22, 18, 5, Finish::Gilt, 11}, {{40, -44, 352}, 17, 14, 5, Finish::Gilt, 6},
};

void BuildAxles(Shape& shape)
{
  for (const Wheel& wheel : kWheels)
    shape.Rod(Finish::Iron, {wheel.at.x, -50, wheel.at.z}, {wheel.at.x, 92, wheel.at.z},
              std::min(3.2f, wheel.radius * 0.08f), 8);
  for (const float x : {-100.0f, 100.0f})
    shape.Rod(Finish::Iron, {x, -40, 210}, {x, -40, 500}, 0.6f, 4);
}

void BuildDialStage(Shape& shape)
{
  constexpr float kDial = 116;
  shape.Box(Finish::Walnut, {-140, -96, 540}, {140, 96, 812}, 2);
  for (const float x : {-136.0f, 136.0f})
    shape.At({x, -96, 540}, 0, [&] {
      shape.Lathe(Finish::Brass, {{13, 0}, {13, 6}, {9, 10}, {8, 20}, {7, 230}, {9, 246}, {13, 254}, {13, 262}}, 12);
    });
  shape.Picture(Finish::Dial, {-kDial, -99, 560}, {2 * kDial, 0, 0}, {0, 0, 2 * kDial});
  shape.InFrame({0, -98, 676}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Sweep(Finish::Brass, {{0, 0}, {0, 7}, {-3, 10}, {-7, 10}, {-9, 7}, {-13, 6}, {-15, 2}, {-15, 0}},
                MakeRing(125, 48), true, {0, 0, 1});
    shape.Around(12, [&] { shape.Ball(Finish::Gilt, {118, 0, 9}, 3, 6); });
    shape.Lathe(Finish::Gilt, {{8, 0}, {8, 6}, {4, 9}, {0, 10}}, 14);
  });
  for (const float x : {-118.0f, 118.0f})
    for (const float z : {572.0f, 778.0f})
      shape.InFrame({x, -99, z}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
        shape.Lathe(Finish::Gilt, {{14, 0}, {14, 2}, {10, 4}, {4, 3}, {0, 6}}, 8);
      });
  // Compass discs on the sides
  for (const float side : {-1.0f, 1.0f})
    shape.InFrame({side * 141, 0, 676}, {0, side, 0}, {0, 0, 1}, {side, 0, 0}, [&] {
      shape.At(
          {}, 0, [&] { shape.Disc(Finish::CompassRug, 209); }, 70 / 209.0f);
      shape.Ring(Finish::Gilt, {}, {1, 0, 0}, {0, 1, 0}, 72, 3, 40);
    });
  shape.Sweep(Finish::Brass, kBeam, MakeFloorRectangle({-146, -102}, {146, 102}, 808), true, {0, 0, 1});
  shape.Box(Finish::Walnut, {-140, -100, 812}, {140, 100, 842});
}

void BuildCrown(Shape& shape)  // the bell between six posts, an armillary sphere on top
{
  shape.Around(6, [&] { shape.Rod(Finish::Iron, {78, 0, 842}, {70, 0, 930}, 3); });
  shape.Lathe(Finish::Gilt, {{38, 862}, {40, 864}, {33, 872}, {27, 890}, {24, 906}, {16, 916}, {0, 920}}, 20);
  shape.At({0, 0, 930}, 0, [&] {
    shape.Lathe(Finish::Brass, {{0, -2}, {84, 0}, {86, 4}, {80, 9}, {60, 20}, {30, 34}, {12, 40}, {8, 46}, {0, 46}},
                20);
  });
  shape.At({0, 0, 972}, 20, [&] { BuildArmillarySphere(shape, 32); });
  for (const float x : {-130.0f, 130.0f})
    for (const float y : {-90.0f, 90.0f})
      shape.At({x, y, 842}, 0, [&] {
        shape.Lathe(Finish::Brass, {{11, 0}, {11, 4}, {5, 8}, {4, 14}, {9, 22}, {9, 28}, {4, 36}, {0, 52}}, 12);
      });
}

void BuildGreatClock(Shape& shape, const PartOptions&)
{
  BuildStep(shape);
  BuildCage(shape);
  BuildAxles(shape);
  BuildDialStage(shape);
  BuildCrown(shape);
  AddSoftShadow(shape, 190, 150, 40);
  shape.SolidBox(Finish::Stone, {-190, -150, 0}, {190, 150, 42});
  shape.SolidBox(Finish::Walnut, {-150, -110, 42}, {150, 110, 842});
}

void BuildWheel(Shape& shape, const PartOptions& options)  // turns about y
{
  const Wheel& wheel = kWheels[options.variant];
  shape.InFrame({}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.At({}, wheel.start,
             [&] { shape.Gear(wheel.finish, wheel.radius, wheel.teeth, wheel.thickness, wheel.radius > 50 ? 6 : 5); });
  });
}

void BuildPendulum(Shape& shape, const PartOptions&)  // swings about y at the origin
{
  shape.Rod(Finish::Brass, {}, {0, 0, -350}, 1.8f);
  shape.InFrame({0, 0, -372}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Lathe(Finish::Gilt, {{0, -6}, {22, -4}, {30, 0}, {22, 4}, {0, 6}}, 28);
    shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 1, 0}, 30, 2, 28);
  });
}

void BuildWeight(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Brass, {{0, -6}, {4, -2}, {13, 0}, {14, 3}, {14, 54}, {13, 57}, {4, 60}, {0, 66}}, 16);
}

void BuildHand(Shape& shape, const PartOptions& options)  // points up, turns about y; size z is its length
{
  const float length = options.size.z, width = length > 80 ? 4.0f : 5.0f;
  shape.Box(Finish::Iron, {-width * 0.35f, -1.4f, -length * 0.2f}, {width * 0.35f, 0, length * 0.72f});
  shape.Ring(Finish::Iron, {0, -0.7f, length * 0.55f}, {1, 0, 0}, {0, 0, 1}, width * 1.6f, width * 0.4f, 16);
  shape.Triangle(Finish::Iron, {-width, -1.5f, length * 0.70f}, {width, -1.5f, length * 0.70f}, {0, -1.5f, length});
}

constexpr Part kGreatClockParts[] = {
    {"great_clock", BuildGreatClock}, {"clock_wheel", BuildWheel}, {"clock_pendulum", BuildPendulum},
    {"clock_weight", BuildWeight},    {"clock_hand", BuildHand},
};
}

std::span<const Part> GetClockParts()
{
  return kGreatClockParts;
}
