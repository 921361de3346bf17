/*
 * Builds the architectural parts of rooms from a few basic forms. A builder adds the detailed
 * visible surfaces to the shape and, where the part should be solid, much simpler surfaces through
 * the Solid calls, so a change of size usually has to be made in both. At and Around run a nested
 * function in a moved or turned frame, which lets columns, arches and railings be written once
 * around their own origin. The table at the end pairs names with builders, and GetArchitecture
 * hands it out.
 */
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
void BuildPillar(Shape& shape, const PartOptions&)  // 80 x 80 x 446
{
  shape.Box(Finish::Stone, {-40, -40, 0}, {40, 40, 14}, 1.5f);
  // Negative profile values lead inwards. The last point, 7 inwards and 12 up, meets the shaft's
  // face at 33 and a height of 26.
  shape.Sweep(Finish::Stone, {{0, 0}, {-1, 3}, {-4, 6}, {-5, 10}, {-7, 12}},
              MakeFloorRectangle({-40, -40}, {40, 40}, 14), true, {0, 0, 1});
  shape.Box(Finish::Stone, {-33, -33, 14}, {33, 33, 404}, 2);
  // The frame is made for the front face and repeated on the other three.
  shape.Around(4, [&] {
    shape.At({0, -33, 0}, 0, [&] {
      shape.Sweep(Finish::Stone, {{0, 0}, {-1, 1.6f}, {-3.2f, 2.4f}, {-5.4f, 1.6f}, {-6.5f, 0}},
                  MakeFrontRectangle(-24, 24, 40, 385), true, {0, -1, 0});
    });
  });
  // The capital starts on the shaft's face, 7 inside the 40 line, and widens to 44. Its last
  // point, 40 inwards, reaches the middle and so closes the top at 446.
  shape.Sweep(
      Finish::Stone,
      {{-7, 0}, {-5, 1}, {-5, 4}, {-7, 5}, {-7, 16}, {-5, 18}, {-1, 24}, {2, 27}, {2, 33}, {4, 35}, {4, 42}, {-40, 42}},
      MakeFloorRectangle({-40, -40}, {40, 40}, 404), true, {0, 0, 1});
  AddSoftShadow(shape, 42, 42, 22);
  // One box stands for the whole pillar. It ignores the slimmer shaft and the capital's overhang
  // of 4.
  shape.SolidBox(Finish::Stone, {-40, -40, 0}, {40, 40, 446});
}

void BuildPilaster(Shape& shape, const PartOptions& options)  // stands against a wall; size z: height
{
  constexpr Finish kStone = Finish::Stone;
  // Foot and capital keep their sizes and the shaft takes up the rest. The strips run from 58 to
  // top - 90, so the height must exceed 148. At 446 the shaft goes from 32 to 384 and the strips
  // from 58 to 356.
  const float top = options.size.z;
  shape.Box(kStone, {-30, -13, 0}, {30, 2, 26}, 1);
  shape.Box(kStone, {-27, -10.5f, 26}, {27, 2, 32}, 2);
  shape.Box(kStone, {-23, -8, 32}, {23, 2, top - 62}, 1.5f);
  // A half-round strip 10.8 wide that stands out 3.6 from the shaft's face. At a spacing of 13.5
  // there is a gap of 2.7 between strips.
  const Profile kFlute = {{5.4f, 0}, {4.6f, 2}, {2.6f, 3.2f}, {0, 3.6f}, {-2.6f, 3.2f}, {-4.6f, 2}, {-5.4f, 0}};
  for (const float x : {-13.5f, 0.0f, 13.5f})
    shape.Sweep(kStone, kFlute, {{x, -8, 58}, {x, -8, top - 90}}, false, {0, -1, 0});
  shape.Box(kStone, {-26, -10.5f, top - 62}, {26, 2, top - 56}, 2);
  shape.Box(kStone, {-24, -9, top - 56}, {24, 2, top - 28}, 1);
  for (const float x : {-19.0f, 19.0f})  // volutes
  {
    shape.Ring(kStone, {x, -10, top - 40}, {1, 0, 0}, {0, 0, 1}, 7, 1.7f, 10);
    shape.Ball(Finish::Gilt, {x, -10, top - 40}, 2.6f, 6);
  }
  shape.Box(kStone, {-31, -15, top - 28}, {31, 2, top - 18}, 2);
  shape.Box(kStone, {-34, -18, top - 18}, {34, 2, top}, 1);
  // Follows the foot, which is 30 wide to each side and 13 deep; the wider capital is left out.
  shape.SolidProjection(kStone, 30, 13, top);
}

void BuildIronColumn(Shape& shape, float height)
{
  const float h = height;
  // The points are radius and height. The ends are fixed and the shaft between them stretches, so
  // the heights stay in order just for columns taller than 85. At 334 the shaft narrows from 7 at
  // height 24 to 5.2 at height 300.
  shape.Lathe(Finish::Iron,
              {{15, 0},
               {15, 6},
               {11, 9},
               {12, 13},
               {8, 17},
               {7, 24},
               {5.6f, h * 0.6f},
               {5.2f, h - 34},
               {7, h - 32},
               {7, h - 29},
               {5.4f, h - 27},
               {6, h - 20},
               {10, h - 11},
               {13, h - 8},
               {13, h}},
              12);
  shape.Ring(Finish::Brass, {0, 0, 40}, {1, 0, 0}, {0, 1, 0}, 6.8f, 1, 12);
  AddSoftShadow(shape, 9, 9, 12);
  shape.SolidPost(Finish::Iron, 10, height);
}

// Builds a flat arch between two columns along x, with rings in its corners.
void BuildArch(Shape& shape, float left, float right, float springing, float rise, float thickness)
{
  constexpr int kSteps = 16;
  // Ends the arch 5 before the columns' axes, where it meets their shafts. Columns at 30 and 400
  // give a middle of 215 and a half width of 180, so the arch spans 35 to 395.
  const float middle = (left + right) / 2, half = (right - left) / 2 - 5;
  Path way;
  for (int i = 0; i <= kSteps; ++i)
  {
    // Angle 0 is the left end and half of the steps reach the top, at springing + rise.
    const float angle = kPi * static_cast<float>(i) / kSteps;
    way.push_back({middle - half * std::cos(angle), 0, springing + rise * std::sin(angle)});
  }
  shape.Sweep(Finish::Iron, {{2.5f, -2}, {2.5f, 2}, {-2.5f, 2}, {-2.5f, -2}, {2.5f, -2}}, way, false, {0, 1, 0});
  for (const float side : {-1.0f, 1.0f})
  {
    // With a radius of 15, an offset of 17 leaves 2 to the arch's end and 2 to the height of its
    // top.
    shape.Ring(Finish::Iron, {middle + side * (half - 17), 0, springing + rise - 17}, {1, 0, 0}, {0, 0, 1}, 15,
               thickness, 18);
    shape.Ring(Finish::Brass, {middle + side * (half - 44), 0, springing + rise - 8}, {1, 0, 0}, {0, 0, 1}, 7.5f,
               thickness, 12);
  }
}

constexpr float kRailingHeight = 95;

// Draws a wrought railing from one point to the other, which may be higher.
void BuildRailing(Shape& shape, const hkvVec3& from, const hkvVec3& to)
{
  constexpr float kHeight = kRailingHeight, kBarDistance = 14, kPostDistance = 200;
  const hkvVec3 way = to - from, up(0, 0, 1);
  // This is the length on the ground, so bars on a slope keep their distance seen from above. It
  // is a divisor: the two ends must not lie above each other.
  const float length = std::hypot(way.x, way.y);
  const hkvVec3 along = hkvVec3(way.x, way.y, 0) / length;
  // Stands square to the slope in the vertical plane, so that the handrail's profile tilts with
  // the stairs and doesn't lean sideways.
  const hkvVec3 perpendicular = way.GetNormalized().Cross(up.Cross(way).GetNormalized());
  const Profile kHandrail = {{-3, 0}, {3, 0}, {4, 2}, {3.4f, 4.2f}, {0, 5.2f}, {-3.4f, 4.2f}, {-4, 2}, {-3, 0}};
  shape.Sweep(Finish::Oak, kHandrail, {from + up * (kHeight - 5), to + up * (kHeight - 5)}, false, perpendicular);
  shape.Rod(Finish::Iron, from + up * 9, to + up * 9, 1.2f, 4);
  shape.Rod(Finish::Iron, from + up * (kHeight - 18), to + up * (kHeight - 18), 0.9f, 4);

  // Both are numbers of gaps. A length of 600 gives 42 gaps between bars, 14.3 each, and 3 between
  // posts, hence four posts. There is at least one gap between posts, so both ends get a post.
  const int bars = static_cast<int>(length / kBarDistance),
            posts = std::max(1, static_cast<int>(length / kPostDistance + 0.5f));
  // Takes a share of the whole way, height included, so that bars and posts climb with a slope.
  const auto at = [&](float place, int count) { return from + way * (place / static_cast<float>(count)); };
  // Leaves out both ends, where the posts stand.
  for (int i = 1; i < bars; ++i)
    shape.Rod(Finish::Iron, at(static_cast<float>(i), bars) + up * 9,
              at(static_cast<float>(i), bars) + up * (kHeight - 5), 0.8f, 3);
  for (int i = 0; i <= posts; ++i)
  {
    const hkvVec3 post = at(static_cast<float>(i), posts);
    shape.Rod(Finish::Iron, post, post + up * (kHeight - 4), 2);
    shape.Ball(Finish::Brass, post + up * (kHeight + 4), 4.2f, 8);
  }
  shape.UpTo(2500, [&] {
    // Fills every third gap. The half step centres the ring between two bars, and its height fits
    // it between the upper rod at 77 and the handrail at 90.
    for (int i = 0; i < bars; i += 3)
      shape.Ring(Finish::Brass, at(static_cast<float>(i) + 0.5f, bars) + up * (kHeight - 12.2f), along, up, 5.6f, 1.0f,
                 8);
  });
}

// Makes a railing solid between these two heights.
void AddSolidRail(Shape& shape, const hkvVec3& from, const hkvVec3& to, float low, float high)
{
  constexpr float kHalfWidth = 2;
  const hkvVec3 way = to - from, up(0, 0, 1), side = up.Cross(hkvVec3(way.x, way.y, 0).GetNormalized()) * kHalfWidth;
  // The two rectangles run in opposite directions, 2 to either side of the line, so that the rail
  // is solid from both sides.
  shape.SolidRectangle(Finish::Iron, from + side + up * low, way, up * (high - low));
  shape.SolidRectangle(Finish::Iron, to - side + up * low, -way, up * (high - low));
}

// The player can leap to what he sees between the bars.
void BuildRailingPart(Shape& shape, const PartOptions& options)
{
  BuildRailing(shape, {}, options.size);
  AddSolidRail(shape, {}, options.size, 0, 10);
  AddSolidRail(shape, {}, options.size, kRailingHeight - 18, kRailingHeight);
}

// Builds the gallery's upper floor, which is 2800 x 400 at a height of 360, and the stairs to it. The origin is its
// south-west corner.
void BuildMezzanine(Shape& shape, const PartOptions& options)
{
  constexpr float kHeight = 360, kThickness = 26, kColumnsAt = 22, kStep = 400;
  // The underside is at 334, which is also the height of the columns.
  const float length = options.size.x, depth = options.size.y, under = kHeight - kThickness;
  shape.Rectangle(Finish::OakFloor, {0, 0, kHeight}, {length, 0, 0}, {0, depth, 0});
  // Starts at the far edge and runs back, which turns the face downwards.
  shape.Rectangle(Finish::Walnut, {0, depth, under}, {length, 0, 0}, {0, -depth, 0});
  const Profile kEdge = {{6, 27}, {-4, 27}, {-4, 24}, {-2, 21}, {0, 20}, {0, 4}, {-2, 3}, {-2, 0}, {6, 0}};
  // The trim follows the west end and the front; the other two edges get none.
  shape.Sweep(Finish::Iron, kEdge, {{0, depth, under}, {0, 0, under}, {length, 0, under}}, false, {0, 0, 1});
  shape.UpTo(3000, [&] {
    for (float x = 50; x < length; x += 200)
    {
      shape.Ring(Finish::Brass, {x, -3, under + 14}, {1, 0, 0}, {0, 0, 1}, 5.5f, 0.8f, 12);
      shape.Ball(Finish::Brass, {x, -3, under + 14}, 2.2f, 6);
    }
  });
  // The beams reach 1 into the floor's underside, so that no gap shows.
  for (float x = kStep / 2; x < length; x += kStep)
    shape.Box(Finish::Walnut, {x - 9, 6, under - 16}, {x + 9, depth, under + 1}, 1);

  // 0 means that there is no column yet to start an arch from.
  float last = 0;
  // Columns stand at 30 and then at multiples of 400. The last is pulled in to stay 30 from the
  // end: a length of 2800 gives 30, 400, 800 and so on to 2400 and 2770.
  for (float x = 30; x <= length; x = x < kStep ? kStep : x + kStep)
  {
    const float column = std::min(x, length - 30);
    shape.At({column, kColumnsAt, 0}, 0, [&] { BuildIronColumn(shape, under); });
    if (last > 0)
      shape.At({0, kColumnsAt, 0}, 0, [&] { BuildArch(shape, last, column, 250, 82, 1.5f); });
    last = column;
  }
  shape.SolidRectangle(Finish::OakFloor, {0, 0, kHeight}, {length, 0, 0}, {0, depth, 0});
  shape.SolidRectangle(Finish::Walnut, {0, depth, under}, {length, 0, 0}, {0, -depth, 0});
  // Closes the front and the west end, the edges that carry the trim.
  shape.SolidRectangle(Finish::Iron, {0, 0, under}, {length, 0, 0}, {0, 0, kThickness});
  shape.SolidRectangle(Finish::Iron, {0, depth, under}, {0, -depth, 0}, {0, 0, kThickness});
}

// Builds twenty steps of 18 x 30 that are 200 wide and rise along x from the origin, with a carpet held by brass rods.
void BuildStairs(Shape& shape, const PartOptions&)
{
  // Twenty rises of 18 make 360, the height of the mezzanine's floor, so a change to one must be
  // matched in the other.
  constexpr int kSteps = 20;
  constexpr float kRise = 18, kTread = 30, kHalf = 100, kCarpet = 58;
  for (int i = 0; i < kSteps; ++i)
  {
    const float x = kTread * static_cast<float>(i), z = kRise * static_cast<float>(i);
    // Each step is a block down to the ground. It stops 3 below the tread, whose board is 3.4
    // thick and so overlaps it.
    shape.Box(Finish::Oak, {x, -kHalf, 0}, {x + kTread, kHalf, z + kRise - 3});
    shape.Box(Finish::Oak, {x - 2.5f, -kHalf - 3, z + kRise - 3.4f}, {x + kTread, kHalf + 3, z + kRise}, 0.8f);
    shape.Box(Finish::Velvet, {x - 3.2f, -kCarpet, z + kRise - 4}, {x + kTread, kCarpet, z + kRise + 0.7f}, 0.4f);
    shape.Box(Finish::Velvet, {x - 0.7f, -kCarpet, z}, {x + 1, kCarpet, z + kRise - 3});
    shape.UpTo(1500, [&] {
      shape.Rod(Finish::Brass, {x - 1.4f, -kCarpet - 4, z + 1.2f}, {x - 1.4f, kCarpet + 4, z + 1.2f}, 0.8f, 5);
    });
    // The solid step is a tread, a riser and two sides down to the ground. It lies at the board's
    // height, 0.7 below the top of the carpet.
    shape.SolidRectangle(Finish::Velvet, {x, -kHalf, z + kRise}, {kTread, 0, 0}, {0, 2 * kHalf, 0});
    shape.SolidRectangle(Finish::Oak, {x, kHalf, z}, {0, -2 * kHalf, 0}, {0, 0, kRise});
    shape.SolidRectangle(Finish::Oak, {x, -kHalf, 0}, {kTread, 0, 0}, {0, 0, z + kRise});
    shape.SolidRectangle(Finish::Oak, {x + kTread, kHalf, 0}, {-kTread, 0, 0}, {0, 0, z + kRise});
  }
  const hkvVec3 top(kTread * kSteps, 0, kRise * kSteps);
  // Closes the back of the flight, from the ground up to the last step.
  shape.SolidRectangle(Finish::Oak, {top.x, -kHalf, 0}, {0, 2 * kHalf, 0}, {0, 0, top.z});
  for (const float side : {-96.0f, 96.0f})
  {
    // From (10, 14) to (600, 368) the railing climbs 354 over 590, which is 0.6, the same slope as
    // 18 over 30. Both ends must move together to keep it parallel to the steps.
    const hkvVec3 foot(10, side, 14), head = top + hkvVec3(0, side, 8);
    BuildRailing(shape, foot, head);
    // Unlike the separate railing, this one is solid over its full height.
    AddSolidRail(shape, foot, head, 0, kRailingHeight);
    shape.At({-4, side, 0}, 0, [&] {
      shape.Box(Finish::Oak, {-9, -9, 0}, {9, 9, 118}, 1.5f);
      shape.Box(Finish::Oak, {-11, -11, 118}, {11, 11, 123}, 1.5f);
      shape.At({0, 0, 123}, 0, [&] {
        shape.Lathe(Finish::Brass, {{7, 0}, {4, 3}, {3, 8}, {8, 14}, {10, 21}, {8, 28}, {0, 32}}, 12);
      });
      // Covers the post and its cap, but not the brass ornament above them.
      shape.SolidBox(Finish::Oak, {-9, -9, 0}, {9, 9, 123});
    });
  }
}

// Builds the beams under a ceiling of the given size: strong ones across, light ones along. The origin is the lower
// south-west corner.
void BuildBeams(Shape& shape, const PartOptions& options)
{
  constexpr float kStrong = 800, kLight = 400, kFirst = 300;
  const hkvVec3& size = options.size;
  // Beams follow at 300, 1100, 1900 and so on. One that would pass the end by less than 400 is
  // pulled back to 30 before it: with a size of 2400, the beam at 2700 moves to 2370.
  for (float x = kFirst; x < size.x + kStrong / 2; x += kStrong)
  {
    const float at = std::min(x, size.x - 30);
    shape.Box(Finish::Walnut, {at - 28, 0, 0}, {at + 28, size.y, 50}, 2);
  }
  // The light beams start 15 higher, and both kinds end at 50, against the ceiling.
  for (float y = kLight; y < size.y; y += kLight)
    shape.Box(Finish::Walnut, {0, y - 16, 15}, {size.x, y + 16, 50}, 2);
}

void BuildCeilingPanel(Shape& shape,
                       const PartOptions& options)  // a moulding below a ceiling; its middle is the origin
{
  const float x = options.size.x / 2, y = options.size.y / 2;
  // The profile hangs up to 3.4 below the ceiling and returns to height 0 at both edges, so that
  // it closes against it.
  shape.Sweep(Finish::WhitePlaster, {{-18, 0}, {-15, -2}, {-9, -3.4f}, {-3, -2}, {0, 0}},
              MakeFloorRectangle({-x, -y}, {x, y}, 0), true, {0, 0, 1});
}

void BuildRosette(Shape& shape, const PartOptions&)  // a chandelier hangs from its middle, the origin on the ceiling
{
  // Starting on the axis closes the bottom; the last point meets the ceiling at a radius of 34.
  shape.Lathe(Finish::WhitePlaster, {{0, -14}, {10, -13}, {14, -8}, {26, -5}, {34, 0}}, 20);
  shape.Around(12, [&] { shape.Ball(Finish::WhitePlaster, {21, 0, -6}, 3, 6); });
}

// Builds the ceiling of the clock room. It is flat with a round opening, over which there is a vault of stars with
// gilded ribs.
void BuildDome(Shape& shape, const PartOptions& options)  // size: of the ceiling; its middle is the origin
{
  constexpr int kSides = 64, kRibs = 16, kRows = 12;
  constexpr float kRadius = 620, kHeight = 330, kEye = 140, kSteepness = 1.35f;
  const hkvVec2 tile = GetTileSize(Finish::WhitePlaster);
  std::vector<Shape::Point> flat;
  // Makes two rows of 65 points, the round opening and then the walls, which the grid joins. The
  // first point is repeated at the end to close the ring.
  for (const bool isOuter : {false, true})
    for (int i = 0; i <= kSides; ++i)
    {
      const float angle = 2 * kPi * static_cast<float>(i) / kSides, x = std::cos(angle), y = std::sin(angle);
      // Follows the angle to the nearer wall; the small limit avoids dividing by zero along the
      // axes. In a square of 1600, 45 degrees gives 1131, exactly the corner, because 64 sides
      // include that angle. Half of each size must exceed the opening's 620.
      const float toWall = std::min(options.size.x / 2 / std::max(1e-4f, std::fabs(x)),
                                    options.size.y / 2 / std::max(1e-4f, std::fabs(y)));
      const float reach = isOuter ? toWall : kRadius;
      flat.push_back({{x * reach, y * reach, 0}, {0, 0, -1}, {x * reach / tile.x, y * reach / tile.y}});
    }
  shape.Grid(Finish::WhitePlaster, kSides + 1, flat);

  Profile vault;
  // The profile runs from the top down, the reverse of the column's, so that the vault faces the
  // room. It stops at 1.35 radians, short of the pole, and leaves a hole with a radius of 136 at
  // height 322.
  for (int i = kRows; i >= 0; --i)
  {
    const float angle = kSteepness * static_cast<float>(i) / kRows;
    vault.emplace_back(kRadius * std::cos(angle), kHeight * std::sin(angle));
  }
  shape.Lathe(Finish::GoldStars, vault, 48);
  shape.Sweep(Finish::Gilt, {{0, -4}, {-6, -4}, {-10, 0}, {-10, 5}, {-6, 9}, {0, 10}}, MakeRing(kRadius, kSides), true,
              {0, 0, 1});
  shape.Sweep(Finish::Gilt, {{0, 0}, {5, 0}, {9, -3}, {9, -9}, {5, -12}, {0, -12}}, MakeRing(kRadius, kSides), true,
              {0, 0, 1});
  shape.Around(kRibs, [&] {
    Path rib;
    for (int i = 0; i <= kRows; ++i)
    {
      // The ribs lie 5 inside the vault, to stand out from it, and end slightly earlier, at a
      // radius of 147, where the window's frame begins.
      const float angle = (kSteepness - 0.02f) * static_cast<float>(i) / kRows;
      rib.push_back({(kRadius - 5) * std::cos(angle), 0, (kHeight - 5) * std::sin(angle)});
    }
    shape.Sweep(Finish::Gilt, {{-3, -6}, {3, -6}, {3, 6}, {-3, 6}, {-3, -6}}, rib, false, {0, 1, 0});
  });
  // Height 322 is where the vault ends, and the window's radius of 140 covers the hole of 136.
  shape.At({0, 0, kHeight - 8}, 0,
           [&]  // the round window that shows the night sky
           {
             shape.Lathe(Finish::MoonGlow, {{0, 3}, {kEye, 0}}, 24);
             shape.Ring(Finish::Gilt, {0, 0, -2}, {1, 0, 0}, {0, 1, 0}, kEye, 7, 32);
           });
}

void BuildCord(Shape& shape, const PartOptions& options)  // goes from a lamp at the origin up to the ceiling
{
  shape.Rod(Finish::Iron, {}, options.size, 0.7f, 4);
}

// Builds pipes and cables that run along a wall in the direction of x. Size x: length.
void BuildPipes(Shape& shape, const PartOptions& options)
{
  const float length = options.size.x;
  // Pairs the height and radius of a pipe and of a thinner cable above it. The clamps are slightly
  // wider than what they hold; at a length of 500 they sit at 60, 220 and 380.
  for (const auto& [z, radius] : {std::pair(0.0f, 2.6f), std::pair(9.0f, 1.6f)})
  {
    shape.Rod(Finish::Iron, {0, -5, z}, {length, -5, z}, radius, 8);
    for (float x = 60; x < length; x += 160)
      shape.Ring(Finish::Iron, {x, -5, z}, {0, 1, 0}, {0, 0, 1}, radius + 0.6f, 0.9f, 8);
  }
}

// The builders of the pillar, stairs and rosette ignore their options, so a size given for those
// has no effect.
constexpr Part kArchitectureParts[] = {
    {"pillar", BuildPillar, true},
    {"pilaster", BuildPilaster, true},
    {"railing", BuildRailingPart, true},
    {"mezzanine", BuildMezzanine, true},
    {"stairs", BuildStairs, true},
    {"beams", BuildBeams, true},
    {"ceiling_panel", BuildCeilingPanel, true},
    {"rosette", BuildRosette, true},
    {"dome", BuildDome, true},
    {"cord", BuildCord},
    {"pipes", BuildPipes, true},
};
}

// The span refers to a constant table that lasts as long as the program, so callers may keep it.
std::span<const Part> GetArchitecture()
{
  return kArchitectureParts;
}
