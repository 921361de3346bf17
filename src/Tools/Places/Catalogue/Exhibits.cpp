/*
 * Builds display pieces, the furniture that holds them and decorations for walls, mostly scaled
 * from the size in the options and varied by the variant. Seven small models share one signature
 * and sit in kExhibits, from which BuildShowcase picks five and BuildExhibit picks one, enlarged.
 * BuildArmillarySphere serves both that table, with a fixed radius, and a part of its own with a
 * free one; BuildPartition likewise reuses BuildPainting. Pieces that stand on the floor, such as
 * the showcase, the globe and the partition, add a plain solid much simpler than their mesh.
 * GetExhibits returns a view of the constant table that gives the parts their names.
 */
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

// Derives each measure from the radius, so the model scales as a whole. The stem ends at 0.8 r,
// just where the outer ring, centred at 1.8 r, has its lowest point. A radius of 13 puts the
// centre at 23.4 and the top of that ring's centre line at 36.4.
void BuildArmillarySphere(Shape& shape, float radius)
{
  constexpr float kTilt = 0.4f;
  const float r = radius;
  shape.Lathe(Finish::Brass,
              {{r * 0.5f, 0},
               {r * 0.5f, r * 0.08f},
               {r * 0.30f, r * 0.16f},
               {r * 0.12f, r * 0.3f},
               {r * 0.09f, r * 0.5f},
               {r * 0.16f, r * 0.58f},
               {r * 0.06f, r * 0.66f},
               {r * 0.06f, r * 0.8f}},
              12);
  const hkvVec3 center(0, 0, r * 1.8f), x(1, 0, 0), z(0, 0, 1);
  // Both vectors have length 1 and are perpendicular to each other and, for the equator, to x as
  // well. The axis leans 0.4 radians, about 23 degrees, towards +y.
  const hkvVec3 axis(0, std::sin(kTilt), std::cos(kTilt)), equator(0, std::cos(kTilt), -std::sin(kTilt));
  shape.GivingWay([&] {
    shape.Ring(Finish::Brass, center, x, z, r, r * 0.035f, 32);
    // The radii shrink from ring to ring, so that they nest without touching. This ring lies
    // across the axis and the next one contains it; the fourth lies halfway between those two,
    // turned about the line they share.
    shape.Ring(Finish::Brass, center, x, equator, r * 0.93f, r * 0.03f, 32);
    shape.Ring(Finish::Brass, center, axis, equator, r * 0.86f, r * 0.025f, 32);
    shape.Ring(Finish::Brass, center, (x + axis).GetNormalized(), equator, r * 0.80f, r * 0.025f, 32);
    shape.Ball(Finish::Walnut, center, r * 0.24f, 12);
    shape.Rod(Finish::Brass, center - axis * r, center + axis * r, r * 0.018f, 5);
  });
}

namespace
{
void BuildSphere(Shape& shape)
{
  BuildArmillarySphere(shape, 13);
}

void BuildCarriageClock(Shape& shape)
{
  shape.Box(Finish::Brass, {-9, -7, 0}, {9, 7, 3}, 0.6f);
  shape.Box(Finish::Walnut, {-7.5f, -5.5f, 3}, {7.5f, 5.5f, 22}, 0.5f);
  shape.Box(Finish::Brass, {-9, -7, 22}, {9, 7, 24.5f}, 0.6f);
  // Lies 0.2 in front of the walnut body, whose face is at -5.5; in the same plane the two would
  // flicker.
  shape.Picture(Finish::Dial, {-6, -5.7f, 8}, {12, 0, 0}, {0, 0, 12});
  shape.Lathe(Finish::Brass, {{3, 24.5f}, {2, 27}, {0, 28}}, 8);
}

void BuildOpenBook(Shape& shape)
{
  shape.InFrame({0, 0, 1}, {1, 0, 0}, {0, 0.86f, 0.5f}, {0, -0.5f, 0.86f}, [&] {
    shape.Box(Finish::Leather, {-15, -10, 0}, {15, 10, 1.6f}, 0.3f);
    // The left page spans -14 to -0.3 and the right one 0.3 to 14, which leaves a gap of 0.6 for
    // the fold. They float 0.6 above the cover, which is 1.6 thick.
    for (const float left : {-14.0f, 0.3f})
      shape.Picture(Finish::Paper, {left, -9, 2.2f}, {13.7f, 0, 0}, {0, 18, 0});
  });
}

void BuildMovement(Shape& shape)  // the wheels of a clock on a plate
{
  shape.Lathe(Finish::Brass, {{14, 0}, {14, 1.2f}, {0, 1.2f}}, 20);
  const struct
  {
    Finish finish;
    hkvVec3 at;
    float radius;
    int teeth;
  } kWheels[] = {
      {Finish::Brass, {-4, 2, 2}, 7, 18}, {Finish::Gilt, {6, -3, 3.4f}, 5, 14}, {Finish::Gilt, {3, 6, 2}, 3.5f, 10}};
  // Turns each wheel by an angle taken from its radius, 49, 35 and 24.5 degrees, so that their
  // teeth don't line up.
  for (const auto& wheel : kWheels)
    shape.At(wheel.at, wheel.radius * 7, [&] { shape.Gear(wheel.finish, wheel.radius, wheel.teeth, 1); });
}

void BuildGoblet(Shape& shape)
{
  // The profile climbs the outside to the rim at 23 and then comes back down inside to 13.5 on the
  // axis. That return gives the bowl its hollow and its thickness.
  shape.Lathe(Finish::Gilt,
              {{6, 0},
               {5.6f, 1},
               {1.4f, 2.5f},
               {1.1f, 7},
               {2, 8},
               {1.2f, 9.5f},
               {5, 13},
               {6.6f, 18},
               {7, 23},
               {6.4f, 23},
               {5.6f, 17},
               {0, 13.5f}},
              14);
}

void BuildHourglass(Shape& shape)
{
  for (const float z : {0.0f, 22.0f})
    shape.Lathe(Finish::Walnut, {{0, z}, {7, z}, {7, z + 2}, {0, z + 2}}, 12);
  shape.Around(3, [&] { shape.Rod(Finish::Brass, {5.6f, 0, 2}, {5.6f, 0, 22}, 0.5f, 5); });
  // The two fillings stand for the bulbs, as there is no glass around them. The lower one ends at
  // 8.6 and the upper one starts at 12, which leaves the waist open.
  shape.Lathe(Finish::Gilt, {{0, 2}, {4.2f, 2.4f}, {4.6f, 5}, {2.4f, 8}, {0, 8.6f}}, 12);
  shape.Lathe(Finish::Paper, {{0.5f, 12}, {3.8f, 17}, {4.2f, 20}, {3, 22}}, 12);
}

void BuildTelescope(Shape& shape)
{
  shape.Around(
      3,
      [&] {
        shape.Rod(Finish::Walnut, {8, 0, 0}, {0.8f, 0, 14}, 0.7f, 5);
      },
      30);
  // Lays the tube along the frame's third axis, which rises about 20 degrees towards -x. The
  // frame's origin, at 15, is just above the point where the legs meet. The far end, 17 along the
  // tube, thus comes to a height of about 21.
  shape.InFrame({0, 0, 15}, {0.35f, 0, 0.94f}, {0, 1, 0}, {-0.94f, 0, 0.35f}, [&] {
    shape.Lathe(Finish::Brass,
                {{0, -16}, {1.8f, -16}, {1.8f, -5}, {2.3f, -5}, {2.3f, 6}, {2.9f, 6}, {3.1f, 17}, {2.4f, 17}, {0, 16}},
                12);
  });
}

// The order matters: both users pick by index, so moving or adding an entry changes what existing
// variants show.
constexpr void (*kExhibits[])(Shape& shape) = {BuildSphere, BuildCarriageClock, BuildOpenBook, BuildMovement,
                                               BuildGoblet, BuildHourglass,     BuildTelescope};

// Builds a case of 220 x 90 x 110 with five exhibits under glass.
void BuildShowcase(Shape& shape, const PartOptions& options)
{
  // The moulding below ends at 60 + 6 = 66; the extra 0.2 keeps the velvet from sharing a plane
  // with it.
  constexpr float kFloor = 66.2f, kTop = 109;
  shape.Box(Finish::Walnut, {-106, -41, 0}, {106, 41, 9}, 0.8f);
  shape.Box(Finish::Oak, {-110, -45, 9}, {110, 45, 62}, 1.2f);
  shape.Mirrored([&] { shape.At({0, -45, 0}, 0, [&] { AddRaisedPanels(shape, Finish::Oak, -107, 107, 14, 57, 3); }); });
  shape.Sweep(Finish::Oak, {{0, 0}, {2, 1}, {3, 3}, {3, 5}, {1, 6}, {-6, 6}},
              MakeFloorRectangle({-110, -45}, {110, 45}, 60), true, {0, 0, 1});
  shape.Rectangle(Finish::Velvet, {-106, -41, kFloor}, {212, 0, 0}, {0, 82, 0});

  // Describes one long and one short side of the glass; the mirrored copy supplies the other two.
  // The lid is drawn once, after this block, because it already spans the whole case.
  shape.Mirrored([&] {
    shape.GivingWay([&] {  // the camera looks over it at Ilan, who crouches behind it
      for (const float x : {-108.0f, 108.0f})
        shape.Rod(Finish::Brass, {x, -43, 66}, {x, -43, kTop}, 1.8f);
      shape.Rod(Finish::Brass, {-109, -43, kTop}, {109, -43, kTop}, 1.8f);
      shape.Rod(Finish::Brass, {108, -43, kTop}, {108, 43, kTop}, 1.8f);
    });
    shape.Rectangle(Finish::Glass, {-108, -43, 66}, {216, 0, 0}, {0, 0, 43});
    shape.Rectangle(Finish::Glass, {108, -43, 66}, {0, 86, 0}, {0, 0, 43});
  });
  shape.Rectangle(Finish::Glass, {-108, -43, kTop}, {216, 0, 0}, {0, 86, 0});

  shape.UpTo(2500, [&] {
    for (int i = 0; i < 5; ++i)
    {
      // Steps of two through seven entries give five different exhibits: variant 0 takes 0, 2, 4,
      // 6, 1 and variant 1 takes 3, 5, 0, 2, 4. With an even number of entries below ten, a case
      // would show duplicates.
      const auto build = kExhibits[static_cast<size_t>(i * 2 + options.variant * 3) % std::size(kExhibits)];
      // The places are 42 apart, from -84 to 84. The turn looks random but is fixed by variant and
      // place, and stays within -25 to 24 degrees: variant 0 gives -25, -5, 15, -15, 5.
      const float x = -84 + 42 * static_cast<float>(i),
                  turn = static_cast<float>((options.variant * 37 + i * 20) % 50 - 25);
      shape.At({x, i % 2 ? 6.0f : -6.0f, kFloor}, turn, [&] { build(shape); });
      shape.Picture(Finish::Paper, {x - 4, -36, kFloor + 0.2f}, {8, 0, 0}, {0, 5, 1.5f}, {0.1f, 0.1f},
                    {0.6f, 0.3f});  // the exhibit's label
    }
  });
  AddSoftShadow(shape, 112, 46, 24);
  shape.SolidBox(Finish::Oak, {-110, -45, 0}, {110, 45, kFloor});
  // Reaches 5 below the velvet, so that the solids of body and glass overlap and leave no gap
  // between them.
  shape.SolidBox(Finish::CaseGlass, {-109, -44, kFloor - 5}, {109, 44, 110});
}

void BuildGlobe(Shape& shape, const PartOptions&)  // 140 wide, in a ring on four legs
{
  constexpr float kTilt = 0.41f, kRadius = 70;
  shape.Around(
      4,
      [&] {
        shape.At({66, 0, 0}, 0, [&] {
          shape.Lathe(Finish::Oak, {{3, 0}, {5, 4}, {3, 9}, {5, 30}, {6, 44}, {4, 52}, {7, 58}, {7, 66}}, 10);
        });
        shape.Box(Finish::Oak, {8, -3, 12}, {66, 3, 18}, 1);
      },
      45);
  shape.Lathe(Finish::Oak, {{0, 10}, {9, 10}, {11, 14}, {11, 18}, {5, 24}, {0, 25}}, 12);
  shape.Sweep(Finish::Oak, {{12, 0}, {12, 5}, {9, 7}, {-2, 7}, {-3, 5}, {-3, 0}, {12, 0}}, MakeRing(76, 40, 66), true,
              {0, 0, 1});
  // The tilt is about 23.5 degrees around y. Map, brass ring and axle share this frame and
  // therefore lean together, while the stand stays upright.
  shape.InFrame({0, 0, 92}, {std::cos(kTilt), 0, -std::sin(kTilt)}, {0, 1, 0}, {std::sin(kTilt), 0, std::cos(kTilt)},
                [&] {
                  constexpr int kSides = 32, kRows = 16;  // the map goes once around the globe
                  std::vector<Shape::Point> points;
                  for (int row = 0; row <= kRows; ++row)
                    for (int side = 0; side <= kSides; ++side)
                    {
                      // Both loops include their last value, so a row has 33 points and the first
                      // and last coincide. They need different u, 0 and 1; with a shared point the
                      // last strip would squeeze the whole map backwards into itself. At the poles
                      // a row shrinks to one place but keeps its 33 points.
                      const float u = static_cast<float>(side) / kSides, v = static_cast<float>(row) / kRows;
                      const hkvVec3 direction(std::sin(v * kPi) * std::cos(u * 2 * kPi),
                                              std::sin(v * kPi) * std::sin(u * 2 * kPi), std::cos(v * kPi));
                      points.push_back({direction * kRadius, direction, {u, v}});
                    }
                  // The second argument is the number of points in a row, so it must match the
                  // inner loop above.
                  shape.Grid(Finish::GlobeMap, kSides + 1, points);
                  // The tube's inner edge is at 73.5 - 1.8 = 71.7, which clears the globe's
                  // surface by 1.7.
                  shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 0, 1}, 73.5f, 1.8f, 48);
                  shape.Rod(Finish::Brass, {0, 0, -78}, {0, 0, 78}, 1.6f);
                  shape.Ball(Finish::Brass, {0, 0, 79}, 3.4f, 8);
                });
  AddSoftShadow(shape, 50, 50, 34);
  // The globe's centre is at 92 and its radius is 70, hence the height of 162; the post's radius
  // is that of the wooden ring.
  shape.SolidPost(Finish::Oak, 76, 162);
}

// Builds the planets on their rings. The sun is a separate lamp.
void BuildOrrery(Shape& shape, const PartOptions& options)
{
  // The place is an angle in degrees along the orbit. The tilt is a slope: the orbit rises by that
  // much for each unit along x, and by 0.6 of it along y.
  const struct
  {
    float orbit, size, place, tilt;
    Finish finish;
  } kPlanets[] = {{48, 5, 40, 0.05f, Finish::Stone},           {78, 8, 200, -0.06f, Finish::Gilt},
                  {110, 8.5f, 310, 0.08f, Finish::Terracotta}, {146, 7, 95, -0.05f, Finish::Leather},
                  {186, 17, 165, 0.04f, Finish::Stone},        {228, 13, 20, -0.07f, Finish::Gilt}};
  shape.Rod(Finish::Brass, {0, 0, 14}, {0, 0, options.size.z}, 1.6f);
  shape.Ring(Finish::Brass, {}, {1, 0, 0}, {0, 1, 0}, 22, 1.4f, 24);
  for (const auto& planet : kPlanets)
  {
    const hkvVec3 x = hkvVec3(1, 0, planet.tilt).GetNormalized(), y = hkvVec3(0, 1, planet.tilt * 0.6f).GetNormalized();
    const float angle = planet.place / kDegreesPerRadian;
    // Uses the same two axes as the ring, so that the planet stays on its tilted orbit. The second
    // planet, with orbit 78 and place 200, comes to about (-73, -27, 5).
    const hkvVec3 at = x * (planet.orbit * std::cos(angle)) + y * (planet.orbit * std::sin(angle));
    shape.Ring(Finish::Brass, {}, x, y, planet.orbit, 1.1f, 56);
    shape.Ball(planet.finish, at, planet.size, 14);
    shape.Ring(Finish::Brass, at, x, y, planet.size + 2.2f, 0.7f, 20);
    // Only the outermost planet, at 228, passes this test and gets a second, steeper ring of
    // radius 13 * 1.8 = 23.4. An orbit raised above 200 would bring its planet one too.
    if (planet.orbit > 200)
      shape.Ring(Finish::Gilt, at, hkvVec3(1, 0, 0.4f).GetNormalized(), hkvVec3(0, 1, 0.2f).GetNormalized(),
                 planet.size * 1.8f, 1.6f);
  }
  shape.Around(
      4,
      [&] {
        // The stays start at 228, the outermost orbit in the table, and gather at the small ring
        // 150 above. Change both values together.
        shape.Rod(Finish::Brass, {228, 0, 0}, {8, 0, 150}, 0.6f, 4);
      },
      23);
  shape.Ring(Finish::Brass, {0, 0, 150}, {1, 0, 0}, {0, 1, 0}, 9, 1.2f, 16);
}

void BuildSphereOnTop(Shape& shape, const PartOptions& options)
{
  // The size's x is a radius, not a width; the sphere ends up about 2.8 times as high as this
  // value.
  BuildArmillarySphere(shape, options.size.x);
}

void BuildMirror(Shape& shape, const PartOptions& options)  // a framed plate on a wall; its middle is the origin
{
  const float x = options.size.x / 2, z = options.size.z / 2;
  shape.Sweep(Finish::Gilt, Moulding::kPictureFrame, MakeFrontRectangle(-x, x, -z, z), true, {0, -1, 0});
  // Uses a single texel of the brass, because its relief would break the reflection up into blocks.
  constexpr hkvVec2 kPolished(0.5f, 0.5f);
  shape.Picture(Finish::Brass, {-x, -1.2f, -z}, {2 * x, 0, 0}, {0, 0, 2 * z}, kPolished,
                kPolished + hkvVec2(0.001f, 0.001f));
}

void BuildPainting(Shape& shape, const PartOptions& options)  // hangs on a wall; its middle is the origin
{
  constexpr int kColumns = 4;
  constexpr float kCell = 0.25f, kBorder = 0.003f;
  const float x = options.size.x / 2, z = options.size.z / 2;
  shape.Sweep(Finish::Gilt, Moulding::kPictureFrame, MakeFrontRectangle(-x, x, -z, z), true, {0, -1, 0});
  // The texture holds four columns and two rows of pictures. Variant 5 is in column 1 and row 1,
  // so its cell starts at (0.25, 0.5). Variants 0 to 7 fill the texture; 8 would start beyond its
  // lower edge.
  const hkvVec2 cell(static_cast<float>(options.variant % kColumns) * kCell,
                     static_cast<float>(options.variant / kColumns) * 0.5f);
  // Trims a thin border from the cell, so that texture filtering doesn't pull in the neighbouring
  // pictures. For variant 5 this leaves (0.253, 0.503) to (0.497, 0.997).
  shape.Picture(Finish::Paintings, {-x, -1.2f, -z}, {2 * x, 0, 0}, {0, 0, 2 * z}, cell + hkvVec2(kBorder, kBorder),
                cell + hkvVec2(kCell - kBorder, 0.5f - kBorder));
}

// Builds a free-standing wall for a travelling exhibition, with a picture on each side. Size: width and height.
void BuildPartition(Shape& shape, const PartOptions& options)
{
  constexpr float kHalfDepth = 8, kFoot = 26, kPost = 5;
  const float half = options.size.x / 2, height = options.size.z;
  shape.GivingWay([&] {  // Ilan often passes close to one
    shape.Box(Finish::TealDamask, {-half + kPost, -kHalfDepth, 9}, {half - kPost, kHalfDepth, height - 8}, 0.8f);
    shape.Mirrored([&] {
      shape.Box(Finish::Walnut, {half - 2 * kPost, -kHalfDepth - 2, 0}, {half, kHalfDepth + 2, height}, 1.2f);
      shape.Box(Finish::Walnut, {half - 12, -kFoot, 0}, {half + 2, kFoot, 9}, 1.5f);
      shape.At({0, -kHalfDepth - 0.5f, height * 0.62f}, 0, [&] {
        // The picture follows the wall's width up to a limit: a wall of 200 gets 110 by 72.6, one
        // of 300 would get 165 but stops at 130 by 85.8. Both sides show the same variant.
        const float width = std::min(half * 1.1f, 130.0f);
        BuildPainting(shape, {options.variant, {width, 0, width * 0.66f}});
      });
    });
    shape.Box(Finish::Walnut, {-half - 2, -kHalfDepth - 4, height - 8}, {half + 2, kHalfDepth + 4, height}, 1.5f);
  });
  AddSoftShadow(shape, half, kHalfDepth + 4, 22);
  // Covers the posts but not the feet, which stick out to 26 on either side while the solid ends
  // at 10.
  shape.SolidBox(Finish::Walnut, {-half, -kHalfDepth - 2, 0}, {half, kHalfDepth + 2, height});
}

// Builds a case for transporting exhibits: boards, battens, iron corners and rope handles. It fills the size.
void BuildTravelCase(Shape& shape, const PartOptions& options)
{
  constexpr float kBatten = 10, kThick = 2.5f, kCorner = 9;
  const float x = options.size.x / 2, y = options.size.y / 2, height = options.size.z;
  shape.Box(Finish::CrateWood, {-x, -y, 6}, {x, y, height}, 0.8f);
  shape.Mirrored([&] {
    shape.Box(Finish::CrateWood, {-x, -y, 0}, {-x + 14, y, 6}, 0.6f);  // runners for a trolley
    // Two battens run along the side, and the uprights below fit exactly between them. At a height
    // of 100 the battens cover 8 to 18 and 88 to 98, and the uprights 18 to 88.
    for (const float z : {8.0f, height - kBatten - 2})
      shape.Box(Finish::CrateWood, {-x - kThick, -y - kThick, z}, {x + kThick, -y, z + kBatten}, 0.6f);
    for (const float side : {-0.5f, 0.5f})
      shape.Box(Finish::CrateWood, {x * side - kBatten / 2, -y - kThick, 18}, {x * side + kBatten / 2, -y, height - 12},
                0.6f);
    for (const float z : {6.0f, height - kCorner + 1})
      for (const float side : {-1.0f, 1.0f})
        shape.Box(Finish::Iron, {side * x - 4, -y - kThick - 1, z}, {side * x + 4, -y + 5, z + kCorner}, 0.8f);
    // The rope is fixed at both ends to the face at x and sags by 7 between them, standing off by
    // the thickness of a batten. The mirrored copy makes the handle at the other end.
    shape.Sweep(Finish::Slats, MakeCircle(1.5f, 5),
                {{x, -15, height * 0.6f},
                 {x + kThick, -9, height * 0.6f - 7},
                 {x + kThick, 9, height * 0.6f - 7},
                 {x, 15, height * 0.6f}},
                false, {1, 0, 0});
  });
  AddSoftShadow(shape, x, y, 20);
  shape.SolidBox(Finish::CrateWood, {-x, -y, 0}, {x, y, height});
}

// Builds a dial on a wall that shows the sky: stars in rings of gold, and a sun with rays. Its middle is the origin.
// Size x: radius.
void BuildStarChart(Shape& shape, const PartOptions& options)
{
  const float radius = options.size.x;
  const hkvVec3 x(1, 0, 0), y(0, 1, 0);
  // Lays the dial out flat and stands it up: the frame's y becomes up and its z points away from
  // the wall. The z values inside are therefore layers, with the rays at 3 and the hand at 7 in
  // front of them.
  shape.InFrame({0, -3, 0}, x, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Disc(Finish::GoldStars, radius);
    shape.Ring(Finish::Gilt, {}, x, y, radius, 6, 40);
    shape.Ring(Finish::Gilt, {}, x, y, radius * 0.82f, 2.4f, 36);
    // Sits off centre, but its far side reaches only about 0.184 + 0.56 = 0.74 of the radius and
    // so stays inside the ring at 0.82.
    shape.Ring(Finish::Brass, {radius * 0.14f, radius * 0.12f, 2}, x, y, radius * 0.56f, 3, 32);
    shape.Ball(Finish::Gilt, {}, radius * 0.13f, 12);
    shape.Around(12, [&] {
      shape.Rod(Finish::Gilt, {radius * 0.82f, 0, 0}, {radius, 0, 0}, 2.2f, 4);
      shape.Triangle(Finish::Gilt, {0, -radius * 0.06f, 3}, {radius * 0.34f, 0, 3}, {0, radius * 0.06f, 3});
    });
    // Gives each variant another position of the hand: 50, 147 and 244 degrees for variants 0, 1
    // and 2.
    shape.At({}, 50 + 97 * static_cast<float>(options.variant), [&] {
      shape.Rod(Finish::Brass, {0, 0, 7}, {radius * 0.9f, 0, 7}, 2.2f, 5);
      shape.Ball(Finish::WhitePlaster, {radius * 0.68f, 0, 7}, radius * 0.075f, 10);
    });
  });
}

// Builds a banner of velvet that hangs from a rod at the origin and ends in a point, with the sun on it. Size: width
// and length.
void BuildBanner(Shape& shape, const PartOptions& options)
{
  // The number must be odd, so that a column falls on the middle, where the point is. Thirteen
  // columns also make four steps for each of the three folds, which hits their crests and hollows
  // exactly.
  constexpr int kColumns = 13;
  constexpr float kOffWall = 12, kFold = 3, kPoint = 45;
  const float half = options.size.x / 2, length = options.size.z;
  const hkvVec2 tile = GetTileSize(Finish::Velvet);
  std::vector<Shape::Point> points;
  for (const bool isHem : {true, false})
    for (int column = 0; column < kColumns; ++column)
    {
      const float side = 2 * static_cast<float>(column) / (kColumns - 1) - 1, wave = side * 3 * kPi;
      // The hem is lowest in the middle, at -length, and 45 higher at the sides. The folds are a
      // third as deep at the rod as at the hem.
      const float z = isHem ? kPoint * std::fabs(side) - length : 0, fold = isHem ? kFold : kFold / 3;
      // The normal leans with the slope of the fold, by a fixed factor that doesn't depend on the
      // width. Dividing by the tile size keeps the weave equally large on banners of different
      // sizes.
      points.push_back({{side * half, -kOffWall + fold * std::cos(wave), z},
                        hkvVec3(-0.2f * fold * std::sin(wave), -1, 0).GetNormalized(),
                        {side * half / tile.x, -z / tile.y}});
    }
  shape.Grid(Finish::Velvet, kColumns, points);
  shape.Rod(Finish::Brass, {-half - 10, -kOffWall, 1}, {half + 10, -kOffWall, 1}, 2.4f);
  for (const float side : {-1.0f, 1.0f})
  {
    // Holds the rod on the wall.
    shape.Rod(Finish::Brass, {side * (half + 5), -kOffWall, 1}, {side * (half + 5), 0, 1}, 1.6f);
    // Follows the slanted hem from the side to the point. It lies at the depth of the foremost
    // crest, so that the folds don't swallow it.
    shape.Rod(Finish::Gilt, {side * half, -kOffWall - kFold, kPoint - length}, {0, -kOffWall - kFold, -length}, 2.4f,
              4);
  }
  shape.InFrame({0, -kOffWall - kFold - 1, -length * 0.42f}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Ring(Finish::Gilt, {}, {1, 0, 0}, {0, 1, 0}, half * 0.7f, 2, 20);
    shape.Around(8, [&] {
      shape.Triangle(Finish::Gilt, {0, -half * 0.14f, 0}, {half * 0.6f, 0, 0}, {0, half * 0.14f, 0});
    });
  });
}

// Builds a column with the height of a raised hand.
void BuildPedestal(Shape& shape, const PartOptions&)
{
  constexpr float kTop = 104;
  shape.Box(Finish::Walnut, {-27, -27, 0}, {27, 27, 10}, 1.5f);
  shape.Lathe(Finish::Stone, {{24, 10}, {24, 15}, {19, 20}, {17, 88}, {20, 91}, {24, 97}}, 14);
  shape.Box(Finish::Walnut, {-28, -28, 97}, {28, 28, kTop}, 1.5f);
  AddSoftShadow(shape, 26, 26, 18);
  shape.SolidBox(Finish::Stone, {-27, -27, 0}, {27, 27, kTop});
}

// Builds an exhibit for a pedestal. It is larger than those in the cases. It is not part of the pedestal, so that it
// can disappear in front of the camera.
void BuildExhibit(Shape& shape, const PartOptions& options)
{
  constexpr float kScale = 2.2f;
  // The sphere opens such a block itself, so for variant 0 the two are nested.
  shape.GivingWay([&] {
    // Variants beyond the table start again from its beginning: 7 shows the same as 0.
    shape.At(
        {}, 0, [&] { kExhibits[static_cast<size_t>(options.variant) % std::size(kExhibits)](shape); }, kScale);
  });
}

constexpr Part kExhibitsParts[] = {
    {"star_chart", BuildStarChart}, {"banner", BuildBanner},       {"pedestal", BuildPedestal},
    {"exhibit", BuildExhibit},      {"showcase", BuildShowcase},   {"globe", BuildGlobe},
    {"orrery", BuildOrrery},        {"sphere", BuildSphereOnTop},  {"painting", BuildPainting},
    {"mirror", BuildMirror},        {"partition", BuildPartition}, {"travel_case", BuildTravelCase},
};
}

std::span<const Part> GetExhibits()
{
  return kExhibitsParts;
}
