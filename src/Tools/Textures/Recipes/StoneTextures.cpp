/*
 * Paints floors, walls, gravel, clay and a roof from noise and either a regular grid or scattered
 * stones. The grid painters split scaled coordinates into a whole part, which picks the stone and
 * its random tint, and a fraction, which gives the distance from the joint in cm. The others use
 * FindStone or noise alone. Colour is built up in steps, from the base tone to joints, moss or
 * stains, so the order of these steps matters. PaintPuddle builds on the result of PaintCobble.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
void PaintMarble(Texel& texel, float u,
                 float v)  // slabs of 50 cm in ivory and dark green, with small red stones at the corners
{
  constexpr int kSlabs = 4;
  constexpr float kSlabSize = 50, kCornerStone = 8.5f;
  const float x = u * kSlabs, y = v * kSlabs;
  // Steps of 13 leave room for the offsets up to 9 added below, so neighbouring slabs don't share
  // a seed.
  const int column = static_cast<int>(x), row = static_cast<int>(y), slab = (column * kSlabs + row) * 13;
  const bool isDark = (column + row) & 1;
  const float fromCenterX = std::fabs(Fraction(x) - 0.5f), fromCenterY = std::fabs(Fraction(y) - 0.5f);
  // In cm: a fraction of 0.1 is 0.4 from the centre, which leaves 0.1 * 50 = 5 cm to the joint.
  const float toJoint = (0.5f - std::max(fromCenterX, fromCenterY)) * kSlabSize;
  // Sum of the distances from the nearest corner along both axes. A limit on it gives a square
  // standing on its tip, shared by the four slabs that meet there.
  const float toCorner = (1 - fromCenterX - fromCenterY) * kSlabSize;

  // Shifts the veins by up to 0.05, and differently for each slab, so they break off at the
  // joints.
  const float warpedU = u + 0.10f * (Clouds(u, v, 4, 4, 5, slab) - 0.5f);
  const float warpedV = v + 0.10f * (Clouds(u, v, 4, 4, 5, slab + 3) - 0.5f);
  const float veins = Rise(0.80f, 0.97f, Veins(warpedU, warpedV, 4, 5, slab + 6));
  const float fineVeins = Rise(0.82f, 0.97f, Veins(warpedU + 0.3f, warpedV, 9, 3, slab + 8));
  const float clouds = Clouds(warpedU, warpedV, 3, 3, 4, slab + 9);
  if (isDark)
    texel.color =
        Mix(Mix(Rgb(26, 38, 36), Rgb(48, 64, 58), clouds), Rgb(150, 165, 150), 0.55f * veins + 0.25f * fineVeins);
  else
    texel.color =
        Mix(Mix(Rgb(190, 180, 162), Rgb(216, 208, 192), clouds), Rgb(120, 112, 106), 0.6f * veins + 0.25f * fineVeins);
  texel.gloss = 0.85f - 0.1f * veins - 0.2f * Clouds(u, v, 3, 3, 3, 77);

  float slabShare = Rise(0, 0.25f, toJoint);
  if (toCorner < kCornerStone)
  {
    texel.color =
        Mix(Rgb(40, 34, 28), Rgb(120, 50, 34), Rise(0, 0.3f, kCornerStone - toCorner)) * (0.85f + 0.3f * clouds);
    // Cancels the joint between the slabs, which would otherwise run on across the corner stone.
    slabShare = 1;
  }
  texel.color *= Mix(0.45f, 1, slabShare);
  texel.gloss *= Mix(0.4f, 1, slabShare);
  texel.height -= 0.05f * (1 - slabShare);
}

void PaintCobble(Texel& texel, float u, float v)
{
  const Stone stone = FindStone(u + 0.012f * (Clouds(u, v, 8, 8, 2, 5) - 0.5f),
                                v + 0.012f * (Clouds(u, v, 8, 8, 2, 6) - 0.5f), 13, 16, 0.42f, 11, 0.5f);
  const float noise = Clouds(u, v, 24, 24, 4, 9), gap = 1 - Rise(0.02f, 0.11f, stone.edge);
  const float moss = Rise(0.45f, 0.62f, Clouds(u, v, 5, 5, 4, 31));

  // The root makes a stone rise steeply at its edge and flatten towards the middle.
  texel.height = 2.8f * std::sqrt(Rise(-0.04f, 0.42f, stone.edge)) + 0.35f * noise + 0.7f * Random(stone.id, 3);
  texel.color = Mix(Rgb(74, 74, 78), Rgb(112, 106, 98), Random(stone.id, 2)) *
                ((0.75f + 0.5f * Random(stone.id, 1)) * (0.75f + 0.5f * noise));
  texel.color = Mix(texel.color, Mix(Rgb(34, 31, 28), Rgb(46, 58, 28), moss), gap);
  // Moss creeps from the joints onto the rims; the reversed bounds let it fade towards the middle.
  texel.color = Mix(texel.color, Rgb(50, 62, 32), 0.7f * moss * Rise(0.35f, 0.1f, stone.edge) * noise);
  const float wetness = Clouds(u, v, 3, 3, 3, 44);
  texel.gloss = (0.35f + 0.45f * wetness) * (1 - 0.8f * gap);
}

void PaintPuddle(Texel& texel, float u, float v)  // cobbles below shallow water that mirrors the night sky
{
  // Must come first: the lines below keep 20 to 40% of the cobbles' darkened colour and replace
  // their height and gloss.
  PaintCobble(texel, u, v);
  texel.color = Mix(texel.color * 0.5f, Rgb(24, 36, 52), 0.6f + 0.2f * Clouds(u, v, 3, 3, 3, 21));
  texel.height = 0.5f * Clouds(u, v, 11, 8, 4, 3);
  texel.gloss = 1;
}

void PaintAshlar(Texel& texel, float u, float v)  // courses of 30 cm with stones of 60 cm
{
  constexpr int kCourses = 8, kStones = 4;
  constexpr float kStoneLength = 60, kCourseHeight = 30;
  const float y = v * kCourses;
  const int course = static_cast<int>(y);
  // Every second course is shifted by half a stone. The number of courses must stay even, or the
  // pattern breaks where the texture repeats.
  const float x = u * kStones + static_cast<float>(course & 1) * 0.5f + 0.12f * (Random(course, 5) - 0.5f);
  // The shift can push x past either end. In course 1, u = 0.9 gives about 4.1, which wraps to
  // stone 0, the one cut by the left border.
  const int stone = Wrap(static_cast<int>(std::floor(x)), kStones);
  const float along = Fraction(x), up = Fraction(y), noise = Clouds(u, v, 20, 20, 5, 9);
  const float chipped = 1.1f * (Clouds(u, v, 16, 16, 2, 2) - 0.5f);
  // Both distances are in cm before they are compared, so upright and level joints get the same
  // width although a stone is longer than it is high.
  const float toEdge =
      std::min(std::min(along, 1 - along) * kStoneLength, std::min(up, 1 - up) * kCourseHeight) + chipped;
  const float face = Rise(0.2f, 1.5f, toEdge), tooling = Bumps(u * 190 + v * 70, v * 60, 190, 60, 8);

  texel.height = 0.9f * Rise(0.2f, 2.2f, toEdge) + 0.30f * noise + 0.3f * Random(stone, course, 2) + 0.05f * tooling;
  texel.color = Mix(Rgb(112, 106, 99), Rgb(136, 125, 110), Random(stone, course, 3)) *
                ((0.90f + 0.18f * Random(stone, course, 1)) * (0.72f + 0.5f * noise));
  texel.color = Mix(Rgb(62, 58, 54), texel.color, face);
  texel.color *= 1 - 0.35f * Rise(0.5f, 0.8f, Clouds(u, v, 9, 2, 4, 41));  // traces of rain
  texel.gloss = 0.18f;
}

// Paints the smooth stone of pillars and frames, with fine specks, faint layers and a few fossils.
void PaintLimestone(Texel& texel, float u, float v)
{
  const float noise = Clouds(u, v, 6, 6, 5, 3), layers = Clouds(u, v, 2, 14, 3, 7);
  const float specks = Rise(0.72f, 0.9f, Bumps(u * 250, v * 250, 250, 250, 12));
  texel.color = Mix(Rgb(134, 126, 112), Rgb(158, 149, 133), 0.5f * noise + 0.5f * layers) * (1 - 0.06f * specks);
  texel.height = 0.05f * noise - 0.03f * specks;
  texel.gloss = 0.5f + 0.25f * noise - 0.3f * specks;
}

void PaintGravel(Texel& texel, float u, float v)  // pale gravel
{
  const Stone stone = FindStone(u, v, 42, 42, 0.9f, 8);
  const float dome = Rise(0, 0.3f, stone.edge);
  texel.height = 0.9f * std::sqrt(dome) + 0.8f * Random(stone.id, 2);
  texel.color = Mix(Rgb(150, 146, 138), Rgb(212, 206, 194), Random(stone.id, 1)) * Mix(0.4f, 1, dome);
  texel.gloss = 0.3f;
}

void PaintTerracotta(Texel& texel, float u, float v)
{
  // A constant first coordinate makes the grooves run evenly across the whole width.
  const float noise = Clouds(u, v, 5, 5, 5, 3), turned = Bumps(0.5f, v * 90, 4, 90, 6);
  const float lime = Rise(0.55f, 0.75f, Clouds(u, v, 3, 6, 4, 21));
  texel.color = Mix(Mix(Rgb(112, 58, 38), Rgb(150, 84, 56), noise), Rgb(168, 150, 132), 0.4f * lime);
  texel.height = 0.04f * turned + 0.05f * noise;
  texel.gloss = 0.25f;
}

void PaintSlate(Texel& texel, float u, float v)  // a roof with rows of 15 cm
{
  constexpr int kRows = 12, kSlates = 8;
  const float y = v * kRows;
  const int row = static_cast<int>(y);
  const float x = u * kSlates + static_cast<float>(row & 1) * 0.5f, down = Fraction(y), across = Fraction(x);
  const int slate = Wrap(static_cast<int>(std::floor(x)), kSlates);
  const float toSide = std::min(across, 1 - across) * 25, noise = Clouds(u, v, 12, 12, 4, 4);
  // A slate rises towards its lower edge and drops back to the start of the next row, so the rows
  // seem to overlap.
  texel.height = 1.2f * down + 0.3f * Random(slate, row) + 0.15f * noise - 0.5f * (1 - Rise(0, 0.5f, toSide));
  texel.color = Mix(Rgb(62, 68, 76), Rgb(94, 98, 104), Random(slate, row, 1)) *
                ((0.75f + 0.4f * noise) * Mix(0.5f, 1, Rise(0, 0.6f, toSide) * Rise(1, 0.95f, down)));
  texel.gloss = 0.4f + 0.3f * noise;
}

// The sizes are in cm and must agree with the constants in the painters: 4 slabs of 50 make 200, 8
// courses of 30 make 240, and 12 rows of 15 make 180.
constexpr TextureRecipe kStoneTextures[] = {
    {"conc_hall_marble01", 1024, 1024, {200, 200}, PaintMarble},
    {"conc_outs_cobble01", 1024, 1024, {200, 200}, PaintCobble},
    {"wate_outs_puddle01", 512, 512, {200, 200}, PaintPuddle},
    {"conc_outs_wall01", 1024, 1024, {240, 240}, PaintAshlar},
    {"conc_hall_stone01", 512, 512, {160, 160}, PaintLimestone},
    {"conc_room_gravel01", 512, 512, {120, 120}, PaintGravel},
    {"conc_room_terra01", 512, 512, {100, 100}, PaintTerracotta},
    {"conc_outs_slate01", 512, 512, {200, 180}, PaintSlate},
};
}

std::span<const TextureRecipe> GetStoneTextures()
{
  return kStoneTextures;
}
