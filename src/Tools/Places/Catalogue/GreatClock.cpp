// The Nocturne, the great clock: 380 x 300 at its foot, 1060 high, front towards -y. Its moving parts are separate
// models.

#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
// Shared by the beams at 508 and 808. It projects by 10, is 34 high and finally runs 12 inwards
// behind the path, which closes the top. The upper beam thus ends at 842, where the crown starts.
const Profile kBeam = {{0, 0}, {2, 1}, {2, 7}, {0, 8}, {0, 18}, {3, 20}, {6, 26}, {10, 29}, {10, 34}, {-12, 34}};

void BuildStep(Shape& shape)
{
  shape.Box(Finish::Stone, {-190, -150, 0}, {190, 150, 16}, 2);
  // This second step rises from 16 to 42. Its top runs inwards below the wooden floor, which hides
  // the opening left in the middle.
  shape.Sweep(Finish::Stone, {{0, 0}, {0, 18}, {-3, 20}, {-5, 24}, {-9, 26}, {-40, 26}},
              MakeFloorRectangle({-178, -138}, {178, 138}, 16), true, {0, 0, 1});
  shape.Box(Finish::Walnut, {-150, -110, 40}, {150, 110, 44}, 1);
}

// The column stands on its own origin and is 468 high. The cage places it at 42, so it ends at
// 510, sunk 2 into the beam that starts at 508.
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
  // Each collar starts 1.5 inside its given radius, close to the shaft, which is about 9 thick at
  // 58 and 8.4 at 210. If the shaft changes, these radii have to follow.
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

void BuildCage(Shape& shape)  // columns and arches, with dark panels behind them that set off the brass
{
  for (const float x : {-146.0f, 146.0f})
    for (const float y : {-106.0f, 106.0f})
      shape.At({x, y, 42}, 0, [&] { BuildColumn(shape); });
  // Draws the front once and has it repeated on the opposite side, so the arch and its rings need
  // to be described only for y -106.
  shape.Mirrored([&] {
    Path arch;
    // Seventeen points form half an ellipse from x -136 to 136. It begins and ends at z 430 and
    // reaches 500 in the middle, below the beam at 508.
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
  // The back wall has two faces. This one looks into the cage at y 92; the doors use the same
  // panels, turned by 180 degrees at y 100, to face outwards.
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

// The positions of the wheels and the directions of their axles, which are part of the cage.
struct Wheel
{
  hkvVec3 at;
  float radius;
  int teeth;
  float thickness;
  Finish finish;
};
// The order matters: BuildWheel picks an entry by its variant, so inserting or moving one changes
// which wheel a variant means. BuildAxles reads the same entries, which keeps each axle in line
// with the position stored for its wheel.
constexpr Wheel kWheels[] = {
    {{0, -10, 330}, 82, 64, 7, Finish::Brass},   {{88, -24, 400}, 34, 26, 6, Finish::Gilt},
    {{-84, -26, 388}, 40, 32, 6, Finish::Brass}, {{-58, 6, 262}, 46, 36, 6, Finish::Gilt},
    {{74, 4, 262}, 38, 30, 6, Finish::Brass},    {{14, -34, 420}, 24, 20, 5, Finish::Gilt},
    {{-112, -6, 316}, 22, 18, 5, Finish::Gilt},  {{40, -44, 352}, 17, 14, 5, Finish::Gilt},
};

void BuildAxles(Shape& shape)
{
  // The place where the clock is wound
  shape.At({0, -117, 42}, 0, [&] {
    shape.Lathe(Finish::Brass, {{14, 0}, {14, 4}, {7, 8}, {5, 14}, {4, 40}, {5, 62}, {8, 68}, {8, 76}, {0, 76}}, 14);
  });
  // Sits directly on the brass post, which stands at 42 and is 76 high and so ends at 118.
  shape.Box(Finish::Brass, {-12, -127, 118}, {12, -107, 148}, 2);
  // Every axle runs along y from in front of the wheels to the back wall at 92. Its thickness
  // follows the radius up to a limit: a wheel of 17 gets 1.36, and from 40 upwards it stays at
  // 3.2.
  for (const Wheel& wheel : kWheels)
    shape.Rod(Finish::Iron, {wheel.at.x, -50, wheel.at.z}, {wheel.at.x, 92, wheel.at.z},
              std::min(3.2f, wheel.radius * 0.08f), 8);
  for (const float x : {-100.0f, 100.0f})
    shape.Rod(Finish::Iron, {x, -40, 210}, {x, -40, 500}, 0.6f, 4);
}

void BuildDialStage(Shape& shape)
{
  shape.Box(Finish::Walnut, {-140, -96, 540}, {140, 96, 812}, 2);
  for (const float x : {-136.0f, 136.0f})
    shape.At({x, -96, 540}, 0, [&] {
      shape.Lathe(Finish::Brass, {{13, 0}, {13, 6}, {9, 10}, {8, 20}, {7, 230}, {9, 246}, {13, 254}, {13, 262}}, 12);
    });
  // In this frame x is to the right, y is up and z points out of the front. Heights in the
  // profiles below are therefore distances towards the viewer.
  shape.InFrame({0, -98, 676}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    // The profile goes 15 inwards from radius 125, so the ring covers 110 to 125.
    shape.Sweep(Finish::Brass, {{0, 0}, {0, 7}, {-3, 10}, {-7, 10}, {-9, 7}, {-13, 6}, {-15, 2}, {-15, 0}},
                MakeRing(125, 48), true, {0, 0, 1});
    // Radius 118 is on the crest of the ring, which is 10 high there. The balls are centred at 9
    // and stand out by 2.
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
      // The disc has the same radius as the rug and is shrunk to 70 as a whole, so it shows the
      // same part of the texture. As the frame's x axis changes sign with the side, the picture is
      // not mirrored on either of them.
      shape.At(
          {}, 0, [&] { shape.Disc(Finish::CompassRug, 209); }, 70 / 209.0f);
      shape.Ring(Finish::Gilt, {}, {1, 0, 0}, {0, 1, 0}, 72, 3, 40);
    });
  // Below the discs, the doors of the figures
  for (const float side : {-1.0f, 1.0f})
  {
    // Adding and subtracting the half thickness after applying the side keeps the smaller x in the
    // first corner. The plates lie on the walls at 140 and start at 542, on top of the lower beam.
    shape.Box(Finish::Iron, {side * 140.5f - 0.5f, -13, 542}, {side * 140.5f + 0.5f, 13, 598});
    for (const float y : {-14.0f, 14.0f})
      shape.Rod(Finish::Brass, {side * 141, y, 542}, {side * 141, y, 598}, 1.4f);
    shape.Rod(Finish::Brass, {side * 141, -16, 598}, {side * 141, 16, 598}, 1.6f);
  }
  // The upper beam ends at 842, the height from which the crown and its corner ornaments are
  // built.
  shape.Sweep(Finish::Brass, kBeam, MakeFloorRectangle({-146, -102}, {146, 102}, 808), true, {0, 0, 1});
  shape.Box(Finish::Walnut, {-140, -100, 812}, {140, 100, 842});
}

void BuildCrown(Shape& shape)  // the bell between six posts, with an armillary sphere on top
{
  shape.Around(6, [&] { shape.Rod(Finish::Iron, {78, 0, 842}, {70, 0, 930}, 3); });
  // Unlike the ornaments below, this profile holds heights of the whole clock. The bell ends at
  // 920, just under the dome, whose underside is at 928 in the middle.
  shape.Lathe(Finish::Gilt, {{38, 862}, {40, 864}, {33, 872}, {27, 890}, {24, 906}, {16, 916}, {0, 920}}, 20);
  shape.At({0, 0, 930}, 0, [&] {
    shape.Lathe(Finish::Brass, {{0, -2}, {84, 0}, {86, 4}, {80, 9}, {60, 20}, {30, 34}, {12, 40}, {8, 46}, {0, 46}},
                20);
  });
  // The sphere's origin is 4 below the top of the dome at 976, so that the two are joined.
  shape.At({0, 0, 972}, 20, [&] { BuildArmillarySphere(shape, 32); });
  for (const float x : {-130.0f, 130.0f})
    for (const float y : {-90.0f, 90.0f})
      shape.At({x, y, 842}, 0, [&] {
        shape.Lathe(Finish::Brass, {{11, 0}, {11, 4}, {5, 8}, {4, 14}, {9, 22}, {9, 28}, {4, 36}, {0, 52}}, 12);
      });
}

// The sections share one coordinate system and meet at fixed heights, mainly 42, 508, 540 and 842.
// Changing one of these affects the neighbouring section and the solid boxes below. The moving
// parts are not drawn here.
void BuildGreatClock(Shape& shape, const PartOptions&)
{
  BuildStep(shape);
  BuildCage(shape);
  BuildAxles(shape);
  BuildDialStage(shape);
  BuildCrown(shape);
  AddSoftShadow(shape, 190, 150, 40);
  shape.SolidBox(Finish::Stone, {-190, -150, 0}, {190, 150, 42});
  shape.SolidBox(Finish::CaseGlass, {-150, -110, 42}, {150, 90, 508});  // the open cage; nobody may stand in it
  // The solid back wall takes over at y 90, where the box for the cage ends.
  shape.SolidBox(Finish::Walnut, {-150, 90, 42}, {150, 110, 508});
  shape.SolidBox(Finish::Walnut, {-150, -110, 508}, {150, 110, 842});
}

// Scripts rotate the moving parts by their x axis, and turn them over when it passes the vertical. So all of them look
// the same from both sides.
void BuildWheel(Shape& shape, const PartOptions& options)  // rotates about y
{
  // The variant is used directly as an index, so it must be 0 to 7. The wheel is built around its
  // own centre; its position in the cage is not applied here.
  const Wheel& wheel = kWheels[options.variant];
  // Turns the gear, which is built around z, so that its axle lies along y like the rods in the
  // cage.
  shape.InFrame({}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.GivingWay(
        [&] { shape.Gear(wheel.finish, wheel.radius, wheel.teeth, wheel.thickness, wheel.radius > 50 ? 6 : 5); });
  });
  // The thickness counts to both sides, so the box is twice as deep as that value. The first wheel
  // gets 164 by 14 by 164.
  const hkvVec3 corner(wheel.radius, wheel.thickness, wheel.radius);
  shape.SolidBox(wheel.finish, -corner, corner);
}

// The bob's centre is at 372 and its radius is 30, so it begins at 342 and overlaps the end of the
// rod by 8. Its profile is the same on both sides of the middle, as the turning over requires.
void BuildPendulum(Shape& shape, const PartOptions&)  // hangs along x and swings about y at the origin
{
  shape.Rod(Finish::Brass, {}, {350, 0, 0}, 1.8f);
  shape.InFrame({372, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Lathe(Finish::Gilt, {{0, -6}, {22, -4}, {30, 0}, {22, 4}, {0, 6}}, 28);
    shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 1, 0}, 30, 2, 28);
  });
}

void BuildWeight(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Brass, {{0, -6}, {4, -2}, {13, 0}, {14, 3}, {14, 54}, {13, 57}, {4, 60}, {0, 66}}, 16);
}

void BuildHand(Shape& shape, const PartOptions& options)  // points along x and rotates about y; size z: length
{
  // Longer hands are slimmer: a length of 100 gives a width of 4, a length of 60 gives 5. The
  // length has no default, so size z must be set.
  const float length = options.size.z, width = length > 80 ? 4.0f : 5.0f;
  shape.Box(Finish::Iron, {-length * 0.2f, -0.7f, -width * 0.35f}, {length * 0.72f, 0.7f, width * 0.35f});
  shape.Ring(Finish::Iron, {length * 0.55f, 0, 0}, {1, 0, 0}, {0, 0, 1}, width * 1.6f, width * 0.4f, 16);
  // The tip is drawn once for each side. Swapping the sign of z along with that of y reverses the
  // order of the corners, so both triangles face outwards. They start at 0.70, slightly inside the
  // shaft, which ends at 0.72.
  for (const float side : {-1.0f, 1.0f})
    shape.Triangle(Finish::Iron, {length * 0.70f, side * 0.7f, side * width}, {length, side * 0.7f, 0},
                   {length * 0.70f, side * 0.7f, -side * width});
}

void BuildDial(Shape& shape, const PartOptions&)  // faces -y
{
  constexpr float kRadius = 116;
  // At its widest points the dial reaches 116 from the centre, which is under the brass ring that
  // covers 110 to 125.
  shape.Picture(Finish::Dial, {-kRadius, 0, -kRadius}, {2 * kRadius, 0, 0}, {0, 0, 2 * kRadius});
}

void BuildMoon(Shape& shape, const PartOptions&)  // moves along x on the rim of the dome, which is on its right
{
  shape.Ball(Finish::Gilt, {0, 20, -6}, 24, 24);
  // The axes are unchanged; the frame only moves the origin to the centre of the ball. The two
  // rings cross at right angles and, even less their own thickness, stay clear of its radius of
  // 24.
  shape.InFrame({0, 20, -6}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, [&] {
    shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 1, 0}, 31, 1.6f, 32);
    shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 0, 1}, 27, 1.2f, 32);
  });
  shape.Rod(Finish::Iron, {-14, 0, 6}, {-14, -16, 10}, 1.6f, 8);
  shape.Rod(Finish::Iron, {14, 0, 6}, {14, -16, 10}, 1.6f, 8);
}

void BuildFigure(Shape& shape, const PartOptions& options)  // a lady with a bell, or a watchman with a lantern
{
  // Variant 0 is the lady, and any other value gives the watchman. Both share the base, the head
  // and the way the arms are built, and the taller one, at 50.5, is lower than the doors, which
  // are 56 high.
  const bool isLady = options.variant == 0;
  shape.Lathe(Finish::Brass, {{9, 0}, {9, 2}, {7, 3}}, 16);
  if (isLady)
    shape.Lathe(Finish::Gilt, {{8.5f, 3}, {7.5f, 10}, {5, 20}, {3, 25}, {4.5f, 31}, {4.6f, 34}, {2, 37}, {1.6f, 39}},
                16);
  else
    shape.Lathe(Finish::Gilt, {{4.4f, 3}, {4.2f, 14}, {6.5f, 15}, {5.5f, 24}, {5.8f, 33}, {5, 36}, {2, 38}, {1.8f, 39}},
                16);
  shape.Ball(Finish::Gilt, {0, 0, 42}, 3.6f, 12);
  if (isLady)
    shape.Lathe(Finish::Brass, {{3.8f, 43}, {3, 46}, {1.2f, 49}, {0, 49.5f}}, 12);
  else
    shape.Lathe(Finish::Brass, {{6, 43.5f}, {6, 44}, {3.4f, 44.4f}, {3, 50}, {0, 50.5f}}, 12);
  for (const float side : {-1.0f, 1.0f})
  {
    // The hand's height depends on the figure, and the object below is modelled to match it: the
    // bell ends at 31 for a hand at 32, the lantern at 27 for a hand at 27.
    const hkvVec3 shoulder(0, side * 5, 34), hand(9, side * 6, isLady ? 32.0f : 27.0f);
    shape.Rod(Finish::Gilt, shoulder, hand, 1.3f, 8);
  }
  // This is the position of the hand on the side of -1, so only that one holds something.
  shape.At({9, -6, 0}, 0, [&] {
    if (isLady)
      shape.Lathe(Finish::Brass, {{3, 24}, {2.2f, 26}, {1.6f, 30}, {0, 31}}, 12);
    else
      shape.Lathe(Finish::Brass, {{2, 18}, {2.4f, 19}, {2.4f, 25}, {1, 27}, {0, 27}}, 6);
  });
}

constexpr Part kGreatClockParts[] = {
    {"great_clock", BuildGreatClock}, {"clock_wheel", BuildWheel},   {"clock_pendulum", BuildPendulum},
    {"clock_weight", BuildWeight},    {"clock_hand", BuildHand},     {"clock_dial", BuildDial},
    {"clock_moon", BuildMoon},        {"clock_figure", BuildFigure},
};
}

// Like GetFurniture, this returns a view of a constant table and copies nothing.
std::span<const Part> GetClockParts()
{
  return kGreatClockParts;
}
