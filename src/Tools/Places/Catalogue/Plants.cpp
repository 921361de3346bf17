/*
 * Builds the plants of the catalogue, from potted plants and ferns to ivy and a bare tree. The
 * leafy plants other than ivy go through AddFronds, and the bed and the trough scatter whole ferns
 * by calling BuildFern with options of their own. Random values are drawn from seeds made of the
 * variant and an index, so the variant is what tells two plants of the same size apart. GetPlants
 * hands out the table that links the names to the functions.
 */
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
struct Fronds
{
  Finish finish;
  int count;
  float length;
  float width;  // half the width
  float rise;   // radians above the horizon; direction of the young leaves
};

// Adds leaves that bend down under their weight. Each is folded along its stem, so that it is visible from every side.
void AddFronds(Shape& shape, const hkvVec3& from, const Fronds& fronds, int seed)
{
  // Six widths, from the base to the tip, bound five pieces.
  constexpr float kWidths[] = {0.45f, 1, 1, 0.78f, 0.42f, 0.05f};  // a little wider than the leaf in the texture
  constexpr int kPieces = std::size(kWidths) - 1;
  constexpr float kGoldenAngle = 137.5f, kFold = 0.35f;
  for (int i = 0; i < fronds.count; ++i)
  {
    const float length = fronds.length * (0.75f + 0.5f * Random(i, seed));
    // Later leaves start lower, like the older ones of a real plant. With a rise of 1.35 and 13
    // leaves, the last starts at 1.35 - 0.83 = 0.52, plus up to 0.3 at random.
    float angle =
        fronds.rise - 0.9f * static_cast<float>(i) / static_cast<float>(fronds.count) + 0.3f * Random(i, seed, 3);
    // Turning each leaf by the golden angle from the one before keeps leaves from lining up. The
    // seed turns the whole plant.
    shape.At(from, static_cast<float>(i) * kGoldenAngle + static_cast<float>(seed) * 31, [&] {
      std::vector<Shape::Point> points;
      hkvVec3 stem(2, 0, 0);
      for (int piece = 0; piece <= kPieces; ++piece)
      {
        const hkvVec3 along(std::cos(angle), 0, std::sin(angle)), up(-along.z, 0, along.x);
        const float v = static_cast<float>(piece) / kPieces;
        const float rim = kWidths[piece];
        // Each cross-section has three points: the stem and two rims, which are raised to form a
        // V. The normals lean towards the stem to match, and a rim of 1 spans the full width of
        // the texture.
        for (const float side : {-rim, 0.0f, rim})
          points.push_back({stem + hkvVec3(0, side * fronds.width, 0) + up * (std::fabs(side) * fronds.width * kFold),
                            (up - hkvVec3(0, side * kFold, 0)).GetNormalized(),
                            {0.5f + side * 0.5f, v}});
        stem += along * (length / kPieces);
        // The bend grows towards the tip. The first four steps add up to 1.33, so a leaf that
        // starts at 1.35 is almost level in its last piece.
        angle -= 0.2f + 0.088f * static_cast<float>(piece);
      }
      // The grid is three points wide, so the points must stay in rows of left, stem and right.
      shape.Grid(fronds.finish, 3, points);
    });
  }
}

void BuildPottedPlant(Shape& shape, const PartOptions& options)
{
  const float scale = 1 + 0.1f * static_cast<float>(options.variant % 4);
  shape.Lathe(Finish::Terracotta, {{0, 0}, {16, 0}, {19, 4}, {23, 28}, {26, 32}, {26, 38}, {22, 38}, {21, 33}, {0, 33}},
              16);
  // The leaves start at the soil, which is 5 below the rim. The scale runs from 1 to 1.3 and
  // repeats after four variants.
  AddFronds(shape, {0, 0, 33}, {Finish::PalmFrond, 13, 88 * scale, 12 * scale, 1.35f}, options.variant);
  AddSoftShadow(shape, 24, 24, 18);
  shape.SolidPost(Finish::Terracotta, 26, 90);
}

void BuildPalm(Shape& shape, const PartOptions& options)  // size z: height of the trunk
{
  const float height = options.size.z;
  constexpr int kRings = 12;
  Profile trunk;
  for (int i = 0; i <= kRings; ++i)
  {
    const float share = static_cast<float>(i) / kRings;
    // Each ring starts wide and narrows by 2.5 until 93% of its height, then widens abruptly to
    // the next, like the stubs of old leaves. At a height of 240, ring 1 goes from radius 15 at 20
    // to 12.5 at 38.6, and ring 2 starts with 14.5 at 40. The lowest point is 6 wider as a foot,
    // and the last ring has no second point, which would lie above the trunk.
    trunk.emplace_back(15.5f - 6 * share + (i == 0 ? 6.0f : 0), height * share);
    if (i < kRings)
      trunk.emplace_back(13.0f - 6 * share, height * (share + 0.93f / kRings));
  }
  shape.GivingWay([&] { shape.Lathe(Finish::Bark, trunk, 10); });
  AddFronds(shape, {0, 0, height}, {Finish::PalmFrond, 18, 210, 22, 1.35f}, options.variant);
  AddSoftShadow(shape, 30, 30, 40);
  shape.SolidPost(Finish::Bark, 14, height);
}

void BuildFern(Shape& shape, const PartOptions& options)  // size x: radius
{
  AddFronds(shape, {}, {Finish::FernFrond, 14, options.size.x, options.size.x * 0.13f, 1.3f}, options.variant);
  AddSoftShadow(shape, 16, 16, 15 + options.size.x * 0.15f);
}

// Builds a bed of ferns from the origin to the size, with a clear strip at its border.
void BuildFernBed(Shape& shape, const PartOptions& options)
{
  constexpr float kPerFern = 17000;  // cm²
  // The count is rounded down: 300 by 400 gives 7 ferns, and a bed smaller than 17000 cm² stays
  // empty.
  const int count = static_cast<int>(options.size.x * options.size.y / kPerFern);
  for (int i = 0; i < count; ++i)
  {
    // Beds with neighbouring variants share no ferns as long as neither has more than 100.
    const int seed = options.variant * 100 + i;
    const hkvVec3 at(Mix(35, options.size.x - 35, Random(seed, 1)), Mix(35, options.size.y - 35, Random(seed, 2)), 0);
    shape.At(at, static_cast<float>(seed * 50), [&] { BuildFern(shape, {seed, {65 + 95 * Random(seed, 3), 0, 0}}); });
  }
}

// Builds a stone trough with ferns, which fills the size. The ferns hide characters that crouch behind it.
void BuildTrough(Shape& shape, const PartOptions& options)
{
  constexpr float kWall = 9, kPerFern = 55;
  const float x = options.size.x / 2, y = options.size.y / 2, height = options.size.z;
  shape.Box(Finish::Stone, {-x, -y, 0}, {x, y, height - 6}, 1.5f);
  // The rim starts 12 below the top and ends level with it. It reaches inwards by kWall, exactly
  // to where the moss begins.
  shape.Sweep(Finish::Stone, {{0, 0}, {3, 4}, {4, 9}, {3, 12}, {-kWall, 12}, {-kWall, 8}},
              MakeFloorRectangle({-x, -y}, {x, y}, height - 12), true, {0, 0, 1});
  shape.Rectangle(Finish::Moss, {-x + kWall, -y + kWall, height - 3}, {2 * (x - kWall), 0, 0}, {0, 2 * (y - kWall), 0});
  const int count = std::max(1, static_cast<int>(2 * x / kPerFern));
  for (int i = 0; i < count; ++i)
  {
    const int seed = options.variant * 100 + i;
    // Each fern stands in the middle of an equal share of the length: with 200 and 3 ferns, at
    // about -67, 0 and 67.
    const float along = -x + 2 * x * (static_cast<float>(i) + 0.5f) / static_cast<float>(count);
    shape.At({along, 6 * Random(seed, 2) - 3, height - 5}, static_cast<float>(seed * 50), [&] {
      BuildFern(shape, {seed, {52 + 40 * Random(seed, 3), 0, 0}});
    });
  }
  AddSoftShadow(shape, x, y, 20);
  shape.SolidBox(Finish::Stone, {-x, -y, 0}, {x, y, height});
}

// Builds ivy on a wall: branches a little in front of it, which thin out towards the top. Size: width and height of the
// covered part.
void BuildIvy(Shape& shape, const PartOptions& options)
{
  constexpr float kStep = 42, kSheet = 135;
  const float width = options.size.x, height = options.size.z;
  // At least one row and column remain on a small wall, which also avoids a division by zero
  // below.
  const int columns = std::max(1, static_cast<int>(width / kStep)),
            rows = std::max(1, static_cast<int>(height / kStep));
  for (int i = 0; i < columns * rows; ++i)
  {
    const int seed = options.variant * 1000 + i;
    // Each sheet gets a random place within its own cell, so the wall is covered evenly but
    // without a visible grid. The integer division in the next line yields the row.
    const float across = (static_cast<float>(i % columns) + Random(seed, 2)) / static_cast<float>(columns);
    const float up = (static_cast<float>(i / columns) + Random(seed, 3)) / static_cast<float>(rows);
    const float reach =
        0.35f + 0.65f * Clouds(across, 0.5f, 3, 3, 3, options.variant);  // the ivy climbs higher in some places
    // Nothing grows above the reach. Below it, the chance of a gap rises with the height, to 20%
    // halfway up and 40% at the reach itself.
    if (up > reach || Random(seed, 1) < 0.4f * up / reach)
      continue;
    const float size = kSheet * (0.75f + 0.5f * Random(seed, 4)), turn = 2 * kPi * Random(seed, 6);
    const auto addSheet = [&] {
      shape.Picture(Finish::Ivy, {-size / 2, 0, -size / 2}, {size, 0, 0}, {0, -size * 0.12f, size});
    };
    // Turns the sheet within the plane of the wall, 4 to 11 in front of it.
    shape.InFrame({width * across, -4 - 7 * Random(seed, 7), height * up}, {std::cos(turn), 0, std::sin(turn)},
                  {0, 1, 0}, {-std::sin(turn), 0, std::cos(turn)},
                  [&] { shape.GivingWay(addSheet); });  // Ilan may stand among the leaves
  }
}

void BuildLitter(Shape& shape, const PartOptions& options)  // a flat heap of fallen leaves on the ground
{
  // The variant sets the height in six steps of 0.2, so that overlapping heaps with different
  // steps do not flicker.
  shape.At({0, 0, 1.2f + 0.2f * static_cast<float>(options.variant % 6)}, static_cast<float>(options.variant * 47),
           [&] { shape.Disc(Finish::Litter, options.size.x, 1); });
}

// Adds one branch and, from its end, thinner and shorter ones until the depth is 0. The direction
// must have length 1. From depth 5 this makes 1 + 4 + 16 + 48 + 144 + 432 = 645 rods, so one more
// level is costly; thin rods get fewer sides for that reason.
void BuildTree(Shape& shape, const hkvVec3& from, const hkvVec3& direction, float length, float thickness, int depth,
               int seed)
{
  const hkvVec3 to = from + direction * length;
  shape.Rod(Finish::Bark, from, to, thickness, depth > 3 ? 9 : depth > 1 ? 5 : 3);
  if (depth == 0)
    return;
  const int branches = depth > 3 ? 4 : 3;
  // These two span the plane across the branch. The fixed vector must not be parallel to the
  // direction, or the side would have no length.
  const hkvVec3 side = direction.Cross({0.3f, 0.2f, 0.9f}).GetNormalized(), other = direction.Cross(side);
  for (int i = 0; i < branches; ++i)
  {
    // Each branch turns at random within its own slice of the circle, so that two cannot start in
    // the same direction.
    const float turn = 2 * kPi * (Random(seed, i) + static_cast<float>(i)) / static_cast<float>(branches),
                spread = 0.45f + 0.45f * Random(seed, i, 3);
    const hkvVec3 next =
        (direction + (side * std::cos(turn) + other * std::sin(turn)) * spread + hkvVec3(0, 0, 0.10f)).GetNormalized();
    // Multiplying by 7 keeps the seeds of all branches at one level distinct, since i + 1 is at
    // most 4: seed 3 leads to 22 to 25.
    BuildTree(shape, to, next, length * (0.62f + 0.22f * Random(seed, i, 2)), thickness * 0.6f, depth - 1,
              seed * 7 + i + 1);
  }
}

void BuildBareTree(Shape& shape, const PartOptions& options)
{
  shape.GivingWay([&] { BuildTree(shape, {}, hkvVec3(0.08f, 0, 1).GetNormalized(), 190, 17, 5, 3 + options.variant); });
  AddSoftShadow(shape, 28, 28, 30);
  // Only the trunk is solid, not the crown.
  shape.SolidPost(Finish::Bark, 18, 250);
}

constexpr Part kPlantsParts[] = {
    {"plant", BuildPottedPlant}, {"palm", BuildPalm},     {"fern", BuildFern},     {"fern_bed", BuildFernBed},
    {"ivy", BuildIvy},           {"litter", BuildLitter}, {"tree", BuildBareTree}, {"trough", BuildTrough},
};
}

std::span<const Part> GetPlants()
{
  // The span refers to a static array, so it stays valid for the whole run.
  return kPlantsParts;
}
