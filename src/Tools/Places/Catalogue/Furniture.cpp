/*
 * Draws pieces of furniture into a Shape, each in local coordinates with z up, and offers them by
 * name through one table. Besides the visible surfaces, a builder may add a soft shadow and coarse
 * Solid shapes; these are given their own measurements, so they have to be changed along with the
 * drawing. Builders of pieces with one fixed form ignore PartOptions, while the others take
 * measurements from its size or choose a pattern from its variant. The lambdas draw within a frame
 * or condition that the surrounding Shape call sets up.
 */
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
void BuildBench(Shape& shape, const PartOptions&)
{
  shape.Box(Finish::Leather, {-75, -22, 38}, {75, 22, 48}, 4);
  shape.UpTo(1500, [&] {
    // The studs sit at x -60, -30, 0, 30 and 60. With the centre at 47.6 and a radius of 1.4, each
    // is partly sunk and shows 1 above the leather, which ends at 48.
    for (int i = 0; i < 5; ++i)
      shape.Ball(Finish::Brass, {-60 + 30 * static_cast<float>(i), 0, 47.6f}, 1.4f, 6);
  });
  // The profile is 7 high and starts at 31, so the frame ends at 38, where the cushion begins and
  // the legs stop. These heights must move together.
  shape.Sweep(Finish::Oak, {{0, 0}, {1, 0}, {1, 6}, {0, 7}}, MakeFloorRectangle({-73, -20}, {73, 20}, 31), true,
              {0, 0, 1});
  for (const float x : {-66.0f, 66.0f})
    for (const float y : {-15.0f, 15.0f})
      shape.At({x, y, 0}, 0, [&] {
        shape.Lathe(Finish::Oak, {{2, 0}, {3, 3}, {2, 6}, {2.4f, 20}, {4, 26}, {2.6f, 29}, {4, 31}, {4, 38}}, 10);
      });
  AddSoftShadow(shape, 70, 18, 22);
  // One block from the floor to the seat also closes the space between the legs.
  shape.SolidBox(Finish::Leather, {-75, -22, 0}, {75, 22, 48});
}

// Draws one pedestal between two x positions, of which left must be the smaller. The fronts are
// inset by 5 on either side.
void BuildDrawers(Shape& shape, float left, float right)
{
  shape.Box(Finish::Oak, {left, -42, 8}, {right, 42, 74}, 1);
  // Fronts 17 high at steps of 20 leave gaps of 3: 12 to 29, 32 to 49 and 52 to 69, all within the
  // body from 8 to 74.
  for (const float z : {12.0f, 32.0f, 52.0f})
  {
    shape.Box(Finish::Oak, {left + 5, -44, z}, {right - 5, -42, z + 17}, 1);
    // The centre is 1.5 in front of the drawer, less than the radius of 1.8, so the knob stays
    // attached.
    shape.Ball(Finish::Brass, {(left + right) / 2, -45.5f, z + 8.5f}, 1.8f, 8);
  }
}

void BuildDesk(Shape& shape, const PartOptions&)
{
  // Everything on the desk is placed relative to this height. The leather lies 0.1 above it and
  // the sheets a little higher still, because surfaces in the same plane would flicker.
  constexpr float kTop = 79;
  shape.Box(Finish::Walnut, {-110, -42, 0}, {110, 42, 8}, 1);
  BuildDrawers(shape, -110, -40);
  BuildDrawers(shape, 40, 110);
  shape.Box(Finish::Oak, {-40, 30, 20}, {40, 34, 74});
  // The panels face -y when built, so they are turned by 180 degrees for the other long side.
  // Their range is symmetrical about x 0 and therefore stays in place.
  shape.At({0, 42, 0}, 180, [&] { AddRaisedPanels(shape, Finish::Oak, -108, 108, 12, 70, 3); });
  shape.Sweep(Finish::Oak, Moulding::kTableTop, MakeFloorRectangle({-112, -44}, {112, 44}, 73), true, {0, 0, 1});
  shape.Rectangle(Finish::Leather, {-104, -36, kTop + 0.1f}, {208, 0, 0}, {0, 72, 0});

  // A sheet of paper, a mug and a pen show that somebody works here.
  shape.At({-40, -8, kTop + 0.3f}, 8, [&] { shape.Picture(Finish::Paper, {-11, -15, 0.2f}, {22, 0, 0}, {0, 30, 0}); });
  // This sheet overlaps the first one. It lies at kTop + 0.4 and the other at kTop + 0.5, which
  // settles which of them is on top.
  shape.At({-22, 4, kTop + 0.3f}, -14, [&] { shape.Picture(Finish::Paper, {-11, -15, 0.1f}, {22, 0, 0}, {0, 30, 0}); });
  // Each block is 4 high and starts where the last one ended, turned 9 degrees further: 0, 9, 18
  // and 27. Even ones are velvet, odd ones leather.
  for (int i = 0; i < 4; ++i)
    shape.At({-80, 12, kTop + 4 * static_cast<float>(i)}, 9 * static_cast<float>(i), [&] {
      shape.Box(i % 2 ? Finish::Leather : Finish::Velvet, {-12, -9, 0}, {12, 9, 4}, 0.4f);
    });
  shape.At(
      {14, -20, kTop}, 0,
      [&]  // the mug
      {
        // The profile climbs the outside to 9.5, turns over the rim and goes down inside only to
        // 7.6, where it closes at the axis. That disc looks like the drink, so no inner bottom is
        // needed.
        shape.Lathe(Finish::WhitePlaster, {{3.6f, 0}, {4, 1}, {4, 9.5f}, {3.5f, 9.5f}, {3.5f, 7.6f}, {0, 7.6f}}, 12);
        shape.Ring(Finish::WhitePlaster, {5, 0, 5}, {1, 0, 0}, {0, 0, 1}, 2.6f, 0.5f, 12);
      });
  shape.At({-8, -30, kTop}, 70, [&] { shape.Rod(Finish::Brass, {0, 0, 0.5f}, {14, 0, 0.5f}, 0.4f, 5); });  // the pen
  AddSoftShadow(shape, 112, 44, 26);
  // The block includes the space for the knees between the two pedestals.
  shape.SolidBox(Finish::Oak, {-110, -42, 0}, {110, 42, kTop});
}

void BuildChair(Shape& shape, const PartOptions&)
{
  shape.Box(Finish::Leather, {-23, -22, 42}, {23, 22, 49}, 2.5f);
  for (const float x : {-20.0f, 20.0f})
  {
    shape.At({x, -18, 0}, 0, [&] { shape.Lathe(Finish::Oak, {{1.8f, 0}, {2.6f, 4}, {2, 30}, {3, 38}, {3, 43}}, 8); });
    // The back legs are made of two rods that share the point at y 19, z 45: an almost upright one
    // below the seat and one leaning backwards above it.
    shape.Rod(Finish::Oak, {x, 20, 0}, {x, 19, 45}, 2.4f, 6);
    shape.Rod(Finish::Oak, {x, 19, 45}, {x * 0.95f, 27, 96}, 2.2f, 6);
  }
  // The frame's z axis moves 0.15 towards +y for each 0.99 upwards, about the slope of the posts,
  // which go back 8 over a height of 51. Cushion and top rail thus lie parallel to the posts.
  shape.InFrame({0, 23, 74}, {1, 0, 0}, {0, 0.99f, -0.15f}, {0, 0.15f, 0.99f}, [&] {
    shape.Box(Finish::Leather, {-18, -2.5f, -13}, {18, 1, 13}, 1.5f);
    shape.Box(Finish::Oak, {-20, -1.5f, 15}, {20, 1.5f, 22}, 1);
  });
  AddSoftShadow(shape, 18, 18, 16);
  // Only the part up to the seat is solid; the back above 49 is not included.
  shape.SolidBox(Finish::Leather, {-23, -22, 0}, {23, 24, 49});
}

void BuildBookcase(Shape& shape, const PartOptions& options)  // stands against a wall; 36 deep
{
  const float half = options.size.x / 2, height = options.size.z;
  shape.Box(Finish::Walnut, {-half, -36, 0}, {half, 0, 12}, 1);
  shape.Box(Finish::Walnut, {-half, -4, 12}, {half, 0, height});
  // Both side boards are 5 thick and lie inside the total width. The conditions keep the smaller x
  // in the first corner for either side.
  for (const float side : {-1.0f, 1.0f})
    shape.Box(Finish::Oak, {side < 0 ? -half : half - 5, -35, 12}, {side < 0 ? -half + 5 : half, 0, height}, 1);
  // The last point of the profile runs 14 inwards at the top, so the cornice closes towards the
  // middle instead of ending in an open edge.
  shape.Sweep(Finish::Oak, {{0, 0}, {2, 1}, {4, 4}, {8, 7}, {9, 11}, {9, 14}, {-14, 14}},
              MakeFloorRectangle({-half, -35}, {half, 0}, height), true, {0, 0, 1});

  shape.Box(Finish::Oak, {-half + 5, -34, height - 4}, {half - 5, 0, height});

  // Builds rows of books with gaps between them. Each book has its own spine in the texture.
  constexpr int kBooksOnTexture = 16;
  // Rounding down means that shelves are at least 42 apart. A height of 240 gives 228 / 42 = 5.4,
  // so 5 shelves at steps of 45.6. Below a height of 54 there are none, and the division by this
  // number in the loop is not reached.
  const int shelves = static_cast<int>((height - 12) / 42);
  for (int shelf = 0; shelf < shelves; ++shelf)
  {
    const float z = 12 + static_cast<float>(shelf) * (height - 12) / static_cast<float>(shelves);
    shape.Box(Finish::Oak, {-half + 5, -33, z}, {half - 5, -4, z + 3.5f});
    int book = 0;
    // A book starts before half - 13 and is at most 6.5 wide for draws up to 1, so it ends before
    // the side board at half - 5. The number of the book also advances after a gap, as continue
    // still runs the increment; the next draw then gets new arguments.
    for (float x = -half + 7; x < half - 13; ++book)
    {
      // The offsets 50, 99 and 7 give the separate draws for one book different arguments, so that
      // its height, gap and spine don't simply follow its width.
      const float width = 3.5f + 3 * Random(options.variant, shelf, book),
                  bookHeight = 21 + 9 * Random(options.variant, shelf, book + 50);
      // A draw below 0.08 leaves 9 of the shelf empty instead of placing a book.
      if (Random(options.variant, shelf, book + 99) < 0.08f)
      {
        x += 9;
        continue;
      }
      // The spines stand between y -28 and -25, behind the shelf's edge at -33, which makes the
      // row slightly uneven.
      const float front = -28 + 3 * Random(book, shelf), top = z + 3.5f + bookHeight;
      // Rounds the draw down to the left edge of one of the 16 spines. A draw of 0.53 becomes
      // 8.48, then 8, and u is 0.5; the picture ends at 0.5625.
      const float u = std::floor(Random(options.variant, shelf, book + 7) * kBooksOnTexture) / kBooksOnTexture;
      shape.Picture(Finish::Books, {x, front, z + 3.5f}, {width - 0.3f, 0, 0}, {0, 0, bookHeight}, {u, 0},
                    {u + 1.0f / kBooksOnTexture, 1});
      // Only the spine and this top face are drawn for a book. The tiny texture range takes just a
      // corner of the paper.
      shape.Picture(Finish::Paper, {x, front, top}, {width - 0.3f, 0, 0}, {0, 18, 0}, {0, 0}, {0.05f, 0.05f});
      x += width;
    }
  }
  AddSoftShadow(shape, half, 20, 20);
  // The added 14 is the height of the cornice above the case.
  shape.SolidProjection(Finish::Oak, half, 36, height + 14);
}

void BuildTallClock(Shape& shape)  // 240 high
{
  shape.Box(Finish::Walnut, {-28, -30, 0}, {28, 0, 12}, 1.5f);
  shape.Box(Finish::Oak, {-25, -27, 12}, {25, 0, 62}, 1.5f);
  shape.Box(Finish::Oak, {-18, -22, 62}, {18, 0, 160}, 1.5f);
  shape.Box(Finish::Walnut, {-12, -22.6f, 72}, {12, -21, 150});
  shape.Rod(Finish::Brass, {0, -23.5f, 146}, {3, -23.5f, 96}, 0.7f, 4);
  // The frame's z axis points to -y, so the disc, which is turned around z, faces the room. Its
  // centre is just past the rod's lower end; rod and disc are fixed here and do not swing.
  shape.InFrame({3, -24, 92}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Lathe(Finish::Gilt, {{7, 0}, {6, 1.4f}, {0, 2}}, 14);
  });
  shape.Sweep(Finish::Oak, {{0, 0}, {4, 4}, {7, 6}, {7, 9}, {0, 10}}, MakeFloorRectangle({-19, -23}, {19, 0}, 156),
              true, {0, 0, 1});
  shape.Box(Finish::Oak, {-25, -27, 166}, {25, 0, 214}, 1.5f);
  // The dial lies 0.4 in front of the hood. It reaches from z 171 to 209, so its middle is at 190,
  // the centre of the brass ring.
  shape.Picture(Finish::Dial, {-19, -27.4f, 171}, {38, 0, 0}, {0, 0, 38});
  shape.Ring(Finish::Brass, {0, -27, 190}, {1, 0, 0}, {0, 0, 1}, 20, 1.6f, 24);
  shape.Sweep(Finish::Oak, {{0, 0}, {3, 2}, {5, 6}, {5, 9}, {0, 11}, {-12, 15}},
              MakeFloorRectangle({-25, -27}, {25, 0}, 212), true, {0, 0, 1});
  // The middle ornament starts 4 higher and is 14 tall, which brings it to 240, the height that
  // the scaling in BuildTallClockPart relies on.
  for (const float x : {-22.0f, 0.0f, 22.0f})
    shape.At({x, x == 0 ? -22.0f : -24.0f, x == 0 ? 226.0f : 222.0f}, 0, [&] {
      shape.Lathe(Finish::Brass, {{2, 0}, {3, 2}, {1, 4}, {3, 8}, {0, 14}}, 8);
    });
  AddSoftShadow(shape, 26, 16, 16);
  shape.SolidBox(Finish::Oak, {-26, -28, 0}, {26, 0, 225});
}

// Scales the whole clock evenly, so width and depth grow with the height, as do its shadow and
// solid box. A size z of 300 gives a factor of 1.25; zero or less keeps the clock as built.
void BuildTallClockPart(Shape& shape, const PartOptions& options)  // size z: height, if it differs from the original
{
  constexpr float kHeight = 240;
  shape.At(
      {}, 0, [&] { BuildTallClock(shape); }, options.size.z > 0 ? options.size.z / kHeight : 1);
}

void BuildPost(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Brass,
              {{15, 0}, {15, 3}, {6, 7}, {3.4f, 12}, {3.2f, 80}, {5, 84}, {5, 88}, {7, 92}, {6, 95}, {4, 97}, {0, 98}},
              20);
  AddSoftShadow(shape, 9, 9, 9);
  shape.SolidPost(Finish::Brass, 4, 98);  // hardly thicker than the ropes, so that nobody is held at it
}

void BuildRope(Shape& shape, const PartOptions& options)  // hangs between posts, from the origin to the given point
{
  // The rope's ends are at 84, the height at which the collar of the post begins.
  constexpr float kHeight = 84, kSag = 26;
  constexpr int kSteps = 14;
  Path way;
  for (int i = 0; i <= kSteps; ++i)
  {
    const float share = static_cast<float>(i) / kSteps;
    // The parabola 4 * share * (1 - share) is 0 at both ends and 1 in the middle. The rope
    // therefore hangs from 84 down to 58 and back up, along the straight line to the given point.
    way.push_back(options.size * share + hkvVec3(0, 0, kHeight - 4 * kSag * share * (1 - share)));
  }
  // The rope stays in one vertical plane, and this vector is perpendicular to that plane, so it is
  // never parallel to the path. The given point must differ from the origin horizontally, or the
  // cross product is zero.
  shape.Sweep(Finish::Velvet, MakeCircle(2.3f, 8), way, false, options.size.Cross({0, 0, 1}).GetNormalized());
  // A flat upright strip from 58 to 84 stands in for the curve; the space below it stays open.
  shape.SolidRectangle(Finish::Velvet, {0, 0, kHeight - kSag}, options.size, {0, 0, kSag});
}

void BuildNotice(Shape& shape,
                 const PartOptions& options)  // one of the six sheets, pinned to a wall; its middle is the origin
{
  const float x = options.size.x / 2, z = options.size.z / 2;
  // The sheets form a grid of 3 by 2, so variant must be 0 to 5. Variant 4, for example, gives
  // column 1 and row 1, with its corner at (0.333, 0.5).
  const hkvVec2 cell(static_cast<float>(options.variant % 3) / 3, static_cast<float>(options.variant / 3) / 2);
  // Both corners stay about 0.003 inside the cell, so that filtering does not pull in the edge of
  // a neighbouring sheet.
  shape.Picture(Finish::Notices, {-x, -0.4f, -z}, {2 * x, 0, 0}, {0, 0, 2 * z}, cell + hkvVec2(0.003f, 0.003f),
                cell + hkvVec2(0.330f, 0.497f));
  shape.Ball(Finish::Brass, {0, -0.6f, z - 1.5f}, 0.7f, 6);
}

void BuildRug(Shape& shape, const PartOptions&)
{
  shape.At({0, 0, 1.2f}, 0, [&] { shape.Disc(Finish::CompassRug, 209); });
  shape.SolidDisc(Finish::CompassRug, 200, 1.2f);
}

void BuildRunner(Shape& shape, const PartOptions& options)  // a carpet along y from the origin, 160 wide
{
  constexpr float kWidth = 160;
  const float length = options.size.y;
  // Splits the carpet into pieces of at most 640. A length of 1500 gives 0 to 640, 640 to 1280 and
  // 1280 to 1500.
  for (float y = 0; y < length; y += 640)
  {
    const float end = std::min(y + 640, length), tile = GetTileSize(Finish::Runner).y;
    // The texture coordinate comes from the position on the whole carpet, not within the piece, so
    // the pattern runs on across the joints.
    shape.Picture(Finish::Runner, {-kWidth / 2, y, 1}, {kWidth, 0, 0}, {0, end - y, 0}, {0, -end / tile},
                  {1, -y / tile});
  }
  shape.SolidRectangle(Finish::Runner, {-kWidth / 2, 0, 1}, {kWidth, 0, 0}, {0, length, 0});
}

// Builds a round sofa for the middle of a hall, with an armillary sphere in the centre.
void BuildRoundSofa(Shape& shape, const PartOptions&)
{
  constexpr int kSeats = 8, kSides = 32;
  constexpr float kBack = 52, kBackTop = 104;
  shape.Lathe(Finish::Walnut, {{84, 0}, {86, 2}, {86, 7}, {82, 9}, {82, 15}}, kSides);
  // Starts where the plinth ends, at radius 82 and height 15, and leads over the seat to the foot
  // of the back at radius kBack and height 42.
  shape.Lathe(Finish::Velvet, {{82, 15}, {89, 19}, {92, 27}, {93, 36}, {89, 43}, {78, 46.5f}, {62, 45}, {kBack, 42}},
              kSides);
  // The cushions swell between the seams of the back.
  std::vector<Shape::Point> points;
  // Six columns for each seat. The last column repeats the angle of the first with a different
  // texture coordinate, which is why a row has kColumns + 1 points.
  constexpr int kRows = 8, kColumns = kSeats * 6;
  for (int row = 0; row <= kRows; ++row)
    for (int column = 0; column <= kColumns; ++column)
    {
      const float up = static_cast<float>(row) / kRows, angle = 2 * kPi * static_cast<float>(column) / kColumns;
      // The sine is zero at eight angles, 45 degrees apart, which become the seams, and its amount
      // is 1 midway between them.
      const float seam = std::fabs(std::sin(angle * kSeats / 2)),
                  slope = std::cos(angle * kSeats / 2) * (seam > 0 ? 1.0f : 0.0f);
      // The back narrows from 52 to 30. The square root makes the cushions rise steeply beside a
      // seam, and the last factor flattens them towards the top, where the swelling ends at up
      // 0.85.
      const float radius = Mix(kBack, 30, up) + 5 * std::sqrt(seam) * std::sin(kPi * std::min(up + 0.15f, 1.0f));
      const hkvVec3 outwards(std::cos(angle), std::sin(angle), 0), along(-outwards.y, outwards.x, 0);
      // Taking the amount of the sine mirrors every second cushion, so the sign of the slope must
      // be turned there as well, or its shading would be reversed.
      const float lean = std::sin(angle * kSeats / 2) < 0 ? slope : -slope;
      points.push_back({outwards * radius + hkvVec3(0, 0, Mix(42, kBackTop, up)),
                        (outwards + along * (0.5f * lean) + hkvVec3(0, 0, 0.35f + 0.5f * up)).GetNormalized(),
                        {angle * 50, -Mix(42, kBackTop, up)}});
    }
  shape.Grid(Finish::Velvet, kColumns + 1, points);
  shape.Lathe(Finish::Walnut,
              {{31, kBackTop - 3}, {34, kBackTop - 1}, {35, kBackTop + 2}, {33, kBackTop + 5}, {0, kBackTop + 5}},
              kSides);
  // An offset of 22.5 degrees, half of the 45 for a seat, puts the buttons in the middle of the
  // cushions rather than on the seams.
  shape.UpTo(2000, [&] {
    shape.Around(
        kSeats,
        [&] {
          for (const hkvVec2& button : {hkvVec2(51.5f, 62), hkvVec2(44, 82)})
            shape.Ball(Finish::Brass, {button.x, 0, button.y}, 1.5f, 6);
        },
        22.5f);
  });
  shape.At({0, 0, kBackTop + 5}, 20, [&] { BuildArmillarySphere(shape, 30); });
  AddSoftShadow(shape, 84, 84, 24);
  // Two cylinders follow the outline roughly: a wide one for the seat and a narrow one for the
  // back.
  shape.SolidPost(Finish::Velvet, 92, 46);
  shape.SolidPost(Finish::Velvet, 46, kBackTop);
}

// Adds one drape. It falls in folds, is held together by a band and opens again below it.
void AddDrape(Shape& shape, float side, float inner, float outer, float top)
{
  constexpr int kColumns = 36, kRows = 14;
  constexpr float kFolds = 6, kBand = 118, kFloor = 3;
  // Gives the point of the cloth for across from 0 at the inner edge to 1 at the outer edge. The
  // outer edge stays fixed, and the inner edge is drawn towards it near the band.
  const auto getPoint = [&](float across, float up) {
    // The value is 1 at the band and falls off in a bell curve, faster below than above: it is
    // 0.37 both 60 below and 90 above the band.
    const float z = Mix(kFloor, top, up), held = std::exp(-std::pow((z - kBand) / (z < kBand ? 60.0f : 90.0f), 2.0f));
    const float width = (outer - inner) * (1 - 0.62f * held), depth = 2.6f * (1 - 0.5f * held);
    const float fold = std::sin(across * kFolds * 2 * kPi + 0.8f * std::sin(up * 5));
    const float round = 5 * held * std::sin(across * kPi);  // the band pulls the drape into a bundle
    return hkvVec3(side * (outer - width * (1 - across)), -9 - depth * fold - round, z);
  };
  std::vector<Shape::Point> points;
  for (int row = 0; row <= kRows; ++row)
    for (int column = 0; column <= kColumns; ++column)
    {
      constexpr float kStep = 0.004f;
      const float across = static_cast<float>(column) / kColumns, up = static_cast<float>(row) / kRows;
      // The normal comes from the differences between points on either side of this one. Mirroring
      // a drape by side reverses the cross product, so the check below turns each normal towards
      // -y, into the room.
      hkvVec3 normal = (getPoint(across + kStep, up) - getPoint(across - kStep, up))
                           .Cross(getPoint(across, up + kStep) - getPoint(across, up - kStep));
      if (normal.y > 0)
        normal = -normal;
      const hkvVec3 position = getPoint(across, up);
      points.push_back({position, normal.GetNormalized(), {across * 90, -position.z}});
    }
  shape.Grid(Finish::Velvet, kColumns + 1, points);
  // The factor is what remains of the width at the band, 1 - 0.62 in getPoint. Change both
  // together, or the band no longer fits the cloth.
  const float bundle = (outer - inner) * 0.38f;
  shape.InFrame({side * (outer - bundle / 2), -9, kBand}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, [&] {
    Path band;
    // Stretches a unit circle into an ellipse that is 1.5 wider than the bundle at either end.
    for (const hkvVec3& point : MakeRing(1, 16))
      band.push_back({point.x * (bundle / 2 + 1.5f), point.y * 9, 0});
    shape.Sweep(Finish::Gilt, {{0, -2}, {0.8f, -1.5f}, {0.8f, 1.5f}, {0, 2}}, band, true, {0, 0, 1});
  });
}

// Size: width of the window, and height of the rod above the floor.
void BuildCurtains(Shape& shape, const PartOptions& options)
{
  // For a window 120 wide, half is 60 and outer 98. Each drape runs from 38 to 98, so it covers 22
  // of the window and 38 of the wall.
  const float half = options.size.x / 2, top = options.size.z, outer = half + 38;
  shape.Rod(Finish::Brass, {-outer - 8, -10, top + 4}, {outer + 8, -10, top + 4}, 1.8f, 8);
  for (const float side : {-1.0f, 1.0f})
  {
    shape.Ball(Finish::Brass, {side * (outer + 10), -10, top + 4}, 4, 10);
    shape.Rod(Finish::Brass, {side * (outer + 4), 0, top + 4}, {side * (outer + 4), -10, top + 4}, 1.2f);
    shape.GivingWay([&] { AddDrape(shape, side, half - 22, outer, top); });  // Ilan may stand with his back to them
    shape.UpTo(2500, [&] {
      // The positions are half - 18, half + 2 and half + 22, so there are three rings for a drape
      // whatever the width of the window.
      for (float x = half - 18; x < outer; x += 20)
        shape.Ring(Finish::Brass, {side * x, -10, top + 3}, {0, 1, 0}, {0, 0, 1}, 3, 0.5f, 8);
    });
  }
}

// Traces of people at work: a bucket with a mop, a ladder, tools
void BuildBucket(Shape& shape, const PartOptions&)
{
  shape.Lathe(Finish::Iron, {{12, 0}, {15, 26}, {16, 28}, {15, 28}, {11.5f, 3}, {0, 3}}, 14);
  // The handle leans far beyond the bucket, whose solid post does not include it.
  shape.GivingWay([&] { shape.Rod(Finish::CrateWood, {4, 2, 4}, {30, 26, 132}, 1.2f); });
  shape.At({3, 1, 3}, 0, [&] { shape.Lathe(Finish::Paper, {{0, 0}, {8, 1}, {5, 12}, {1, 16}}, 8); });
  AddSoftShadow(shape, 11, 11, 9);
  shape.SolidPost(Finish::Iron, 15, 28);
}

void BuildLadder(Shape& shape, const PartOptions&)  // open, and 230 high
{
  constexpr float kHeight = 230;
  shape.GivingWay([&] {
    shape.Mirrored([&] {
      for (const float side : {-1.0f, 1.0f})
        shape.Rod(Finish::CrateWood, {side * 26, -48, 0}, {side * 19, 0, kHeight}, 2.2f, 4);
      // Gives seven rungs, as the eighth share would be 0.995. Mix uses the end points of the side
      // rails, so the rungs narrow and lean with them: the first is at z 27.6 and reaches to x
      // 25.2.
      for (float share = 0.12f; share < 0.95f; share += 0.125f)
      {
        const float x = Mix(26, 19, share), y = Mix(-48, 0, share), z = kHeight * share;
        shape.Box(Finish::CrateWood, {-x, y - 4, z - 1}, {x, y + 4, z + 1.2f});
      }
    });
    shape.Box(Finish::CrateWood, {-22, -9, kHeight}, {22, 9, kHeight + 3}, 0.6f);
  });
  // The solid block covers the full footprint but only the lower 120 of the height.
  shape.SolidBox(Finish::CrateWood, {-26, -48, 0}, {26, 48, 120});
}

constexpr Part kFurnitureParts[] = {
    {"bench", BuildBench},
    {"desk", BuildDesk},
    {"chair", BuildChair},
    {"bookcase", BuildBookcase},
    {"tall_clock", BuildTallClockPart},
    {"post", BuildPost},
    {"rope", BuildRope},
    {"notice", BuildNotice},
    {"rug", BuildRug},
    {"runner", BuildRunner},
    {"bucket", BuildBucket},
    {"ladder", BuildLadder},
    {"round_sofa", BuildRoundSofa},
    {"curtains", BuildCurtains},
};
}

// The span refers to the constant table above, which lasts as long as the program, so callers may
// keep it.
std::span<const Part> GetFurniture()
{
  return kFurnitureParts;
}
