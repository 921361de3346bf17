/*
 * Builds the things that stand in and around a yard, from crates and barrels to a pond and the
 * outside of a house. Callers reach the builders through the table at the end, which pairs a name
 * with a function. A builder adds its visible surfaces to the Shape it is given and, where
 * something should be solid, adds a much simpler form through the Solid calls. The two are
 * independent, so a change to one usually needs the same change in the other. Lengths are in
 * centimetres with z pointing up, and builders that read the options take their dimensions from
 * the size.
 */
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

// The origin is the middle of the underside. The boards are set back by 2 from the outer faces, so
// that the frame stands out.
void BuildCube(Shape& shape, float size)  // a crate of boards in a frame of battens
{
  constexpr float kBatten = 8, kThin = 2.5f;
  const float half = size / 2;
  shape.Box(Finish::CrateWood, {-half + 2, -half + 2, 2}, {half - 2, half - 2, size - 2});
  // The body describes one corner post and the two battens of one side. Four turns make four posts
  // and eight battens of it.
  shape.Around(4, [&] {
    // Shape::Box treats bevels below 1.2 as none, so the parts of the frame cost 12 triangles each
    // instead of 44.
    shape.Box(Finish::CrateWood, {half - kBatten, half - kBatten, 0}, {half, half, size}, 0.8f);
    // One batten lies at the bottom and one at the top. They are 2.5 thick while the boards start
    // at 2, so they sink in by 0.5 and leave no gap.
    for (const float z : {0.0f, size - kBatten})
      shape.Box(Finish::CrateWood, {-half + kBatten, -half, z}, {half - kBatten, -half + kThin, z + kBatten}, 0.6f);
  });
}

namespace
{
void BuildCrate(Shape& shape, const PartOptions& options)
{
  // Only x counts, because a crate is a cube. The other two components are ignored.
  const float size = options.size.x;
  BuildCube(shape, size);
  AddSoftShadow(shape, size / 2, size / 2, 16);
  shape.SolidBox(Finish::CrateWood, {-size / 2, -size / 2, 0}, {size / 2, size / 2, size});
}

void BuildBarrel(Shape& shape, const PartOptions&)
{
  // The pairs are radius and height. The wall bulges to 33 in the middle, and the last points go
  // down inside the rim to a lid that lies 6 below the edge.
  shape.Lathe(Finish::CrateWood, {{26, 0}, {30, 22}, {33, 45}, {30, 68}, {26, 90}, {24, 90}, {24, 84}, {0, 84}}, 16);
  // The radii follow the bulge and must change with the profile. At height 14 the wall has a
  // radius of 26 + 4 * 14 / 22 = 28.5, so a hoop of 29.4 lies just outside it.
  for (const auto& [z, radius] :
       {std::pair(14.0f, 29.4f), std::pair(34.0f, 32.4f), std::pair(58.0f, 32.4f), std::pair(78.0f, 29.4f)})
    shape.Ring(Finish::Iron, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, radius, 1.3f, 20);
  AddSoftShadow(shape, 27, 27, 16);
  // A straight post replaces the bulge. Its radius of 31 lies between the 26 at the ends and the
  // 33 in the middle.
  shape.SolidPost(Finish::CrateWood, 31, 90);
}

void BuildPuddle(Shape& shape, const PartOptions& options)  // size: half the length and width
{
  // The frame stretches a disc of radius 100 into an ellipse. A size of 80 by 50 gives axes of 0.8
  // and 0.5, and so an ellipse that reaches 80 and 50 from its middle. The lift of 0.8 keeps it
  // out of the plane of the ground.
  shape.InFrame({0, 0, 0.8f}, {options.size.x / 100, 0, 0}, {0, options.size.y / 100, 0}, {0, 0, 1}, [&] {
    shape.Disc(Finish::Puddle, 100, 0.28f);
    // The solid disc is smaller than the visible one, so the outer 8 percent still count as the
    // ground below.
    shape.SolidDisc(Finish::Water, 92, 0);
  });
}

// Two low steps in front of a door; size x: width of the door.
void BuildDoorstep(Shape& shape, const PartOptions& options)
{
  // The door lies in the plane y = 0 and the steps extend towards negative y. For a door 100 wide,
  // the upper step is 150 wide and the lower one 190.
  const float half = options.size.x / 2;
  shape.Box(Finish::Stone, {-half - 25, -60, 0}, {half + 25, 0, 9}, 2);
  shape.Box(Finish::Stone, {-half - 45, -90, 0}, {half + 45, 0, 4}, 2);
  // Only the upper step gets a solid box. The lower one is just 4 high and is there for the eye.
  shape.SolidBox(Finish::Stone, {-half - 25, -60, 0}, {half + 25, 0, 9});
}

// Is fixed over a door; the origin is the top of the door's frame.
void BuildCanopy(Shape& shape, const PartOptions& options)
{
  const float half = options.size.x / 2;
  for (const float side : {-1.0f, 1.0f})
  {
    Path bracket;
    for (int i = 0; i <= 8; ++i)
    {
      const float angle = kPi / 2 * static_cast<float>(i) / 8;
      // A quarter of a circle with radius 62. It leaves the wall upright at y = -3, z = -16 and
      // ends level at y = -65, z = 46, which is the underside of the slab. A change of the slab's
      // height must be made here too.
      bracket.push_back({side * (half - 8), -3 - 62 * (1 - std::cos(angle)), -16 + 62 * std::sin(angle)});
    }
    shape.Sweep(Finish::Iron, MakeCircle(1.8f, 5), bracket, false, {1, 0, 0});
  }
  shape.Box(Finish::Slate, {-half, -82, 46}, {half, 0, 53}, 1.5f);
  shape.SolidBox(Finish::Slate, {-half, -82, 46}, {half, 0, 53});  // keeps the camera below the canopy
}

// Lies on a free wall that runs along x; the origin is the top of the wall.
void BuildCoping(Shape& shape, const PartOptions& options)
{
  // The path lies 4 below the top of the wall, so the stone overlaps it and the ridge ends 16
  // above it. The profile reaches 8 to one side of the path and 48 to the other, so the direction
  // of the path matters.
  shape.Sweep(Finish::Stone, {{0, 0}, {8, 0}, {8, 8}, {-20, 20}, {-48, 8}, {-48, 0}, {0, 0}},
              {{options.size.x, 0, -4}, {0, 0, -4}}, false, {0, 0, 1});
}

// Builds a wall for cover, with a sloping stone cap. It fills the size, and its middle is the origin.
void BuildLowWall(Shape& shape, const PartOptions& options)
{
  constexpr float kCap = 9, kOverhang = 4;
  // The cap is part of the height. With a size of 100, the masonry ends at 91 and the cap fills
  // the rest.
  const float x = options.size.x / 2, y = options.size.y / 2, top = options.size.z - kCap;
  shape.Box(Finish::Ashlar, {-x, -y, 0}, {x, y, top}, 1);
  shape.Box(Finish::Stone, {-x - 3, -y - 3, 0}, {x + 3, y + 3, 14}, 1.5f);
  shape.Box(Finish::Stone, {-x - kOverhang, -y - kOverhang, top}, {x + kOverhang, y + kOverhang, top + kCap}, 2.5f);
  AddSoftShadow(shape, x + 3, y + 3, 22);
  // The solid box keeps to the exact size. The foot and the cap, which project by 3 and 4, are
  // left out of it.
  shape.SolidBox(Finish::Ashlar, {-x, -y, 0}, {x, y, top + kCap});
}

// Builds a striped boom on two posts, to be crouched under. Its middle is the origin. Size: length, and height of the
// lower edge.
void BuildBarrier(Shape& shape, const PartOptions& options)
{
  constexpr float kThickness = 11, kStripe = 38;
  const float half = options.size.x / 2, bottom = options.size.z, top = bottom + kThickness;
  for (const float x : {-half, half})
  {
    shape.Box(Finish::Iron, {x - 5, -5, 0}, {x + 5, 5, top + 6}, 0.8f);
    shape.Box(Finish::Iron, {x - 11, -11, 0}, {x + 11, 11, 3}, 0.8f);
  }
  // The number is odd, so that both ends of the boom have the same colour. A length of 200 gives 2
  // * 2 + 1 = 5 stripes, each 40 wide. A boom shorter than 76 gets a single stripe.
  const int stripes = 2 * static_cast<int>(half / kStripe) + 1;
  const float width = 2 * half / static_cast<float>(stripes);
  for (int i = 0; i < stripes; ++i)
  {
    const float x = -half + width * static_cast<float>(i);
    shape.Box(i % 2 == 0 ? Finish::Velvet : Finish::WhitePlaster, {x, -3, bottom}, {x + width, 3, top});
  }
  AddSoftShadow(shape, half, 4, 12);
  // Only the boom is solid. The space below it stays open for crouching, and the posts do not
  // block either.
  shape.SolidBox(Finish::Oak, {-half, -4, bottom}, {half, 4, top});
}

// Builds the house behind its front, as far as it is visible from outside: the gallery with its roof, and the dome over
// the clock.
void BuildHouseBehind(Shape& shape, const PartOptions&)
{
  constexpr float kFront = 1385, kBack = 3015, kEaves = 950;
  shape.Box(Finish::Ashlar, {0, 0, 548}, {2000, 40, 600}, 2);  // parapet of the front
  shape.Box(Finish::Ashlar, {-40, 0, 548}, {0, kFront, 600}, 2);
  // For the three walls, the first edge crossed with the second points away from the house.
  // Swapping the edges would turn a wall round.
  shape.Rectangle(Finish::Ashlar, {-15, kFront, 0}, {0, -kFront, 0}, {0, 0, 548});
  // Starts at 440, and the height is reduced by as much, so that the top still meets the eaves.
  shape.Rectangle(Finish::Ashlar, {-15, kFront, 440}, {3645, 0, 0}, {0, 0, kEaves - 440});
  shape.Rectangle(Finish::Ashlar, {-15, kBack, 0}, {0, kFront - kBack, 0}, {0, 0, kEaves});
  // The windows lie 1 in front of the wall and their bars 2 further out, so that no surfaces share
  // a plane. The loops leave out the window's edges: three upright and five level bars make 24
  // panes.
  for (const float x : {620.0f, 1420.0f})
    shape.At({x, kFront - 1, 620}, 0, [&] {
      constexpr float kWidth = 160, kHeight = 240, kPane = 40;
      shape.Picture(Finish::NightWindow, {}, {kWidth, 0, 0}, {0, 0, kHeight});
      for (float at = kPane; at < kWidth; at += kPane)
        shape.Rod(Finish::Iron, {at, -2, 0}, {at, -2, kHeight}, 2, 4);
      for (float at = kPane; at < kHeight; at += kPane)
        shape.Rod(Finish::Iron, {0, -2, at}, {kWidth, -2, at}, 2, 4);
    });

  // Hipped roof
  const hkvVec3 eaves[] = {{-40, kFront - 25, kEaves + 18},
                           {3640, kFront - 25, kEaves + 18},
                           {3640, kBack + 25, kEaves + 18},
                           {-40, kBack + 25, kEaves + 18}};
  // The ridge is shorter than the eaves, which makes the two ends slope as well.
  const hkvVec3 ridge[] = {{800, 2200, 1390}, {2800, 2200, 1390}};
  // The lowest point of the profile is 18 below the path. As the eaves lie 18 above kEaves, the
  // gutter stone starts exactly at the top of the walls.
  shape.Sweep(Finish::Stone, {{0, -18}, {8, -14}, {14, -6}, {16, 0}, {-20, 2}},
              {eaves[0], eaves[3], eaves[2], eaves[1]}, true, {0, 0, 1});
  // Left and right are meant as seen from outside. Swapping them would turn the normal into the
  // roof. The texture is measured along the eaves and up the slope, so slates keep their size at
  // any pitch.
  const auto addSlope = [&](const hkvVec3& left, const hkvVec3& right, const hkvVec3& topLeft,
                            const hkvVec3& topRight) {
    const hkvVec3 along = (right - left).GetNormalized(), normal = along.Cross(topLeft - left).GetNormalized(),
                  up = normal.Cross(along);
    const hkvVec2 tile = GetTileSize(Finish::Slate);
    std::vector<Shape::Point> points;
    for (const hkvVec3& corner : {left, right, topLeft, topRight})
      points.push_back({corner, normal, {(corner - left).Dot(along) / tile.x, -(corner - left).Dot(up) / tile.y}});
    shape.Grid(Finish::Slate, 2, points);
  };
  addSlope(eaves[0], eaves[1], ridge[0], ridge[1]);
  // At the two ends both upper corners are the same point of the ridge, so the slope narrows to a
  // triangle. The slope at the back, between eaves[2] and eaves[3], is not built.
  addSlope(eaves[3], eaves[0], ridge[0], ridge[0]);
  addSlope(eaves[1], eaves[2], ridge[1], ridge[1]);
  // They start at 1100, well inside the roof, which is about 1240 high at their front. This way
  // the slope leaves no gap below them.
  for (const float x : {520.0f, 2900.0f})  // chimneys
    shape.Box(Finish::Ashlar, {x, 1900, 1100}, {x + 90, 1980, 1480}, 2);

  shape.At({4300, 2200, 0}, 0, [&] {
    shape.Lathe(Finish::Ashlar, {{690, 780}, {690, 1060}, {710, 1070}, {710, 1100}, {670, 1110}}, 32);
    Profile dome;
    for (int i = 0; i <= 10; ++i)
    {
      // The curve stops at 1.4 instead of a right angle, which leaves an opening of radius 660 *
      // cos(1.4) = 112 at a height of 1534. The lantern with its radius of 105 stands there.
      const float angle = 1.4f * static_cast<float>(i) / 10;
      dome.emplace_back(660 * std::cos(angle), 1110 + 430 * std::sin(angle));
    }
    shape.Lathe(Finish::Slate, dome, 32);
    shape.Lathe(Finish::WarmWindow, {{105, 1535}, {105, 1640}}, 12);
    shape.Lathe(Finish::Slate, {{130, 1640}, {120, 1655}, {70, 1720}, {20, 1760}, {8, 1850}, {0, 1900}}, 12);
  });
}

// Builds the winter garden: a low wall, posts and arches of iron, and panes. Its inner side is a box from the origin to
// the size.
void BuildGlassHouse(Shape& shape, const PartOptions& options)
{
  constexpr float kWall = 70, kEaves = 470, kRise = 330, kStep = 200;
  const hkvVec3& size = options.size;
  // Returns a point of the arch for x = 0. Share 0 is the top of a post at the eaves, and share 1
  // is the highest point, 330 above the eaves at y = size.y.
  const auto getArch = [&](float share) {
    return hkvVec3(0, 4 + (size.y - 4) * (1 - std::cos(share * kPi / 2)), kEaves + kRise * std::sin(share * kPi / 2));
  };
  shape.Box(Finish::Ashlar, {0, -16, 0}, {size.x, 10, kWall}, 2);
  shape.Box(Finish::Ashlar, {size.x - 16, 0, 0}, {size.x + 16, size.y, kWall}, 2);
  // Posts and arches with an even number are thicker. If the length is no multiple of 200, the
  // last one stands short of the end wall.
  for (float x = 0; x <= size.x; x += kStep)
  {
    const float thickness = static_cast<int>(x / kStep) % 2 ? 2.4f : 4.5f;
    shape.Rod(Finish::Iron, {x, 4, kWall}, {x, 4, kEaves}, thickness);
    Path arch;
    for (int i = 0; i <= 10; ++i)
      arch.push_back(getArch(static_cast<float>(i) / 10) + hkvVec3(x, 0, 0));
    shape.Sweep(Finish::Iron, MakeCircle(thickness, 5), arch, false, {1, 0, 0});
  }
  // These posts end at the arch. Its formula is solved for the angle that belongs to y: with
  // size.y = 404 and y = 200, the cosine is 1 - 196 / 400 = 0.51, the sine 0.86 and the height
  // 754. The loop's bounds keep the cosine between 0 and 1.
  for (float y = kStep; y < size.y; y += kStep)
    shape.Rod(Finish::Iron, {size.x, y, kWall},
              {size.x, y, kEaves + kRise * std::sin(std::acos(1 - (y - 4) / (size.y - 4)))}, 3, 5);
  for (const float z : {220.0f, 340.0f, kEaves})
  {
    const float thickness = z == kEaves ? 4.0f : 2.0f;
    shape.Rod(Finish::Iron, {0, 4, z}, {size.x, 4, z}, thickness, 5);
    shape.Rod(Finish::Iron, {size.x, 0, z}, {size.x, size.y, z}, thickness, 5);
  }
  // Bars that link the arches lengthwise. Numbers 3, 6 and 9 are the thick ones.
  for (int i = 2; i <= 9; ++i)
  {
    const hkvVec3 at = getArch(static_cast<float>(i) / 10);
    shape.Rod(Finish::Iron, at, at + hkvVec3(size.x, 0, 0), i % 3 ? 1.6f : 3, 4);
  }
  shape.Rectangle(Finish::Glass, {size.x, 2, kWall}, {-size.x, 0, 0}, {0, 0, kEaves - kWall});
  shape.Rectangle(Finish::Glass, {size.x + 2, size.y, kWall}, {0, -size.y, 0}, {0, 0, kEaves - kWall});
  // The solid panes start at the ground and lie on the inner faces of the low walls, at 10 and 16
  // from the edge. So each of them covers both the wall and the glass above it.
  shape.SolidRectangle(Finish::Glass, {size.x, 10, 0}, {-size.x, 0, 0}, {0, 0, kEaves});
  shape.SolidRectangle(Finish::Glass, {size.x - 16, size.y, 0}, {0, -size.y, 0}, {0, 0, kEaves});
}

void BuildPond(Shape& shape, const PartOptions&)  // a round pond, 340 wide, with a bowl on a foot
{
  constexpr float kRim = 40;  // too high for walkers to step over
  // Negative values of the profile point outwards. The rim therefore reaches from 170 to 192,
  // which is the radius of the solid basin below.
  shape.Sweep(Finish::Stone, {{0, 6}, {0, kRim - 3}, {-3, kRim}, {-19, kRim}, {-22, kRim - 4}, {-22, 0}},
              MakeRing(170, 40), true, {0, 0, 1});
  // The water is 1 wider than the basin's inner side, so that no gap shows at the stone.
  shape.At({0, 0, 27}, 0, [&] { shape.Disc(Finish::Water, 171); });
  shape.Lathe(Finish::Stone,
              {{26, 0},
               {26, 18},
               {16, 24},
               {10, 34},
               {9, 70},
               {14, 78},
               {34, 92},
               {48, 104},
               {50, 108},
               {44, 108},
               {20, 96},
               {0, 94}},
              20);
  shape.At({0, 0, 96}, 0, [&] { BuildArmillarySphere(shape, 26); });
  constexpr float kBottom = 16;  // high enough for characters to climb out again
  shape.SolidBasin(Finish::Stone, 192, kRim, 22, Finish::Water, kBottom);
  // The post has the radius of the bowl, not that of its slender foot, so nothing gets below the
  // bowl.
  shape.SolidPost(Finish::Stone, 50, 108);
}

void BuildGrating(Shape& shape, const PartOptions& options)  // a drain in the ground, from the origin to the size
{
  constexpr float kFrame = 4, kHeight = 3;
  const float x = options.size.x, y = options.size.y;
  // The grate is a cut-out texture. This iron plate 1.6 below it is what shows through the holes.
  shape.Rectangle(Finish::Iron, {0, 0, 0.6f}, {x, 0, 0}, {0, y, 0});
  shape.Rectangle(Finish::Grate, {0, 0, 2.2f}, {x, 0, 0}, {0, y, 0});
  // Side 0 puts a strip at the origin, and side 1 puts one that ends exactly at the size.
  for (const float side : {0.0f, 1.0f})
  {
    shape.Box(Finish::Stone, {side * (x - kFrame), 0, 0}, {side * (x - kFrame) + kFrame, y, kHeight});
    shape.Box(Finish::Stone, {0, side * (y - kFrame), 0}, {x, side * (y - kFrame) + kFrame, kHeight});
  }
  shape.SolidBox(Finish::Grate, {}, {x, y, kHeight});
}

void BuildGravelDisc(Shape& shape, const PartOptions& options)  // has a kerb; size x: radius
{
  shape.At({0, 0, 1.5f}, 0, [&] { shape.Disc(Finish::Gravel, options.size.x); });
  // The solid disc ends a little before the kerb, which is not solid itself.
  shape.SolidDisc(Finish::Gravel, 0.96f * options.size.x, 1.5f);
  shape.Sweep(Finish::Stone, {{0, 0}, {0, 5}, {-6, 5}, {-6, 0}}, MakeRing(options.size.x, 36), true, {0, 0, 1});
}

void BuildPath(Shape& shape, const PartOptions& options)  // a cobbled path from the origin to the size
{
  // Paths that overlap need different variants, or they would share a plane and flicker. Variant 0
  // lies at 1 and variant 3 at 1.6.
  const float height = 1 + 0.2f * static_cast<float>(options.variant);
  shape.Rectangle(Finish::Cobble, {0, 0, height}, {options.size.x, 0, 0}, {0, options.size.y, 0});
  shape.SolidRectangle(Finish::Cobble, {0, 0, height}, {options.size.x, 0, 0}, {0, options.size.y, 0});
}

void BuildKerb(Shape& shape, const PartOptions& options)
{
  // A size of zero on one axis gives the usual width of 6, so a kerb of 300 by 0 becomes 300 by 6.
  shape.Box(Finish::Stone, {0, 0, 0}, {std::max(options.size.x, 6.0f), std::max(options.size.y, 6.0f), 7}, 1.5f);
}

// Builds the ribs of the winter garden, which are visible behind the yard's east wall.
void BuildGlassHouseBehind(Shape& shape, const PartOptions&)
{
  for (int i = 0; i < 8; ++i)
  {
    const float x = 2040 + 200 * static_cast<float>(i);
    shape.Rod(Finish::Iron, {x, 10, 0}, {x, 10, 470}, 4, 4);
    for (int piece = 0; piece < 5; ++piece)
    {
      // Uses the same heights as the arches of BuildGlassHouse, but five straight pieces instead
      // of ten, as it is only seen over a wall.
      const auto at = [&](int number) {
        return hkvVec3(x, 10 + 1390 * (1 - std::cos(static_cast<float>(number) * kPi / 10)),
                       470 + 330 * std::sin(static_cast<float>(number) * kPi / 10));
      };
      shape.Rod(Finish::Iron, at(piece), at(piece + 1), 4, 4);
    }
  }
  for (const float z : {470.0f, 340.0f})
    shape.Rod(Finish::Iron, {2000, 10, z}, {3600, 10, z}, 4, 4);
}

// Entries without a third value take the default of Part.
constexpr Part kYardParts[] = {
    {"crate", BuildCrate},
    {"barrel", BuildBarrel},
    {"puddle", BuildPuddle, true},
    {"doorstep", BuildDoorstep, true},
    {"canopy", BuildCanopy, true},
    {"coping", BuildCoping, true},
    {"low_wall", BuildLowWall, true},
    {"barrier", BuildBarrier},
    {"house_behind", BuildHouseBehind, true},
    {"glass_house", BuildGlassHouse, true},
    {"pond", BuildPond, true},
    {"grating", BuildGrating},
    {"gravel", BuildGravelDisc, true},
    {"path", BuildPath, true},
    {"kerb", BuildKerb, true},
    {"glass_house_behind", BuildGlassHouseBehind, true},
};
}

std::span<const Part> GetYardParts()
{
  // The table is static, so the span stays valid for the whole run.
  return kYardParts;
}
