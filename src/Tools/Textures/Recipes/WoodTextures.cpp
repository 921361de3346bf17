/*
 * Paints boards, parquet, trim, crates and bark. Apart from bark, the painters share one sequence:
 * set the gloss, call AddGrain, then add joints or nails. The order is needed because AddGrain
 * replaces the colour but only scales the gloss and lowers the height it finds, and the later
 * steps change what it left. Each piece of wood gets its own seed or offset into the grain, so
 * neighbours look cut from different places.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
struct Timber
{
  hkvVec3 dark;
  hkvVec3 light;
};

constexpr Timber kOakFloor{Rgb(72, 50, 33), Rgb(150, 112, 74)};
constexpr Timber kOakParquet{Rgb(66, 44, 29), Rgb(146, 106, 69)};
constexpr Timber kOakPanel{Rgb(54, 34, 22), Rgb(110, 73, 45)};
constexpr Timber kWalnut{Rgb(22, 14, 11), Rgb(52, 34, 25)};
constexpr Timber kPine{Rgb(74, 61, 47), Rgb(150, 127, 97)};

// Adds the grain of one piece. "along" is 0 to 1 from end to end; "across" is in cm.
void AddGrain(Texel& texel, float along, float across, int seed, const Timber& timber, float brightness = 1)
{
  constexpr float kRingsPerCm = 0.33f;
  // Across the grain the noise is sampled in tiny steps, so it changes slowly and bends
  // neighbouring rings together.
  const float warp = 3.2f * Clouds(along, across * 0.004f + 0.3f, 2, 64, 3, seed) +
                     0.5f * Clouds(along, across * 0.02f, 5, 64, 2, seed + 5);
  const float ring = Fraction(across * kRingsPerCm + warp);
  // The first part darkens slowly over 80% of a ring and ends abruptly, as in a year ring of real
  // wood.
  const float figure = 0.38f * Rise(0, 0.8f, ring) * (1 - Rise(0.82f, 1, ring)) +
                       0.45f * Clouds(along, across * 0.03f, 3, 64, 3, seed + 3) +
                       0.17f * Bumps(along * 12, across * 7, 12, 4096, seed + 7);
  const float pores = 0.6f * Rise(0.66f, 0.9f, Bumps(along * 28, across * 5.5f, 28, 4096, seed + 9)) +
                      0.4f * Rise(0.6f, 0.95f, Bumps(along * 64, across * 11, 64, 4096, seed + 11));

  // Light comes first, so a higher figure means darker wood; the share of dark runs from 0.12 to
  // 0.84.
  texel.color =
      Mix(timber.light, timber.dark, 0.12f + 0.72f * Clamp01(figure * 1.1f)) * (brightness * (1 - 0.26f * pores));
  texel.height -= 0.006f * pores + 0.003f * figure;
  texel.gloss *= 1 - 0.45f * pores;
}

// Adds a joint between two pieces: dark, a little deeper and dull. The distance is in cm.
void AddJoint(Texel& texel, float distance, float width, float depth, float darkness)
{
  // Colour and gloss recover within the width, the height only after one and a half times that. A
  // width of 0.35 cm gives a dip that reaches 0.53 cm.
  const float piece = Rise(0, width, distance);
  texel.color *= Mix(darkness, 1, piece);
  texel.height -= depth * (1 - Rise(0, width * 1.5f, distance));
  texel.gloss *= Mix(darkness, 1, piece);
}

float GetPolish(float u, float v, int cells)  // lower where people walk on the floor
{
  return 0.5f + 0.28f * Clouds(u, v, cells, cells, 3, 3);
}

void PaintBoards(Texel& texel, float u, float v)
{
  constexpr int kBoards = 10;
  constexpr float kLength = 240, kWidth = 16, kSecondPieceAt = 0.55f;
  const float place = v * kBoards, across = Fraction(place);
  const int board = static_cast<int>(place);
  // A random start for each board staggers the ends. Fraction wraps it, so the board still repeats
  // along u.
  const float along = Fraction(u + Random(board, 7));
  // A board has two pieces, of 132 and 108 cm. The factor 2 keeps their numbers apart: board 3 has
  // 46 and 47.
  const int piece = board * 2 + (along > kSecondPieceAt) + 40;
  const float toEnd = std::min({along, 1 - along, std::fabs(along - kSecondPieceAt)}) * kLength;
  const float toSide = std::min(across, 1 - across) * kWidth;

  texel.gloss = GetPolish(u, v, 6);
  // The random offset of up to 90 cm takes each piece from another part of the grain.
  AddGrain(texel, u, v * kBoards * kWidth + Random(piece, 2) * 90, piece, kOakFloor, 0.82f + 0.3f * Random(piece, 1));
  AddJoint(texel, std::min(toEnd, toSide), 0.35f, 0.12f, 0.25f);
  texel.height += 0.02f * Random(piece, 5);
}

void PaintParquet(Texel& texel, float u, float v)  // herringbone of strips of 9 x 36 cm
{
  constexpr int kCells = 16, kRatio = 4;
  constexpr float kStripWidth = 9;
  const float x = u * kCells, y = v * kCells;
  const int column = static_cast<int>(x), row = static_cast<int>(y);
  // Along a row, four cells of a level strip are followed by four cells of upright ones, and each
  // row shifts this by one. kCells must be a multiple of 8 for the pattern to repeat.
  const int step = Wrap(column - row, 2 * kRatio);
  const bool isLevel = step < kRatio;
  const float along =
      (isLevel ? static_cast<float>(step) + Fraction(x) : static_cast<float>(2 * kRatio - 1 - step) + Fraction(y)) /
      kRatio;
  const float across = isLevel ? Fraction(y) : Fraction(x);
  // All four cells of a strip must get the same number, so it is built from the strip's first
  // cell. Columns 2 to 5 in row 2 have steps 0 to 3 and give 2 * 64 + 2 = 130. Upright strips
  // start at 2048, above the highest level one, 975.
  const int strip = isLevel ? Wrap(column - step, kCells) * 64 + row
                            : 2048 + column * 64 + Wrap(row - (2 * kRatio - 1 - step), kCells);

  texel.gloss = GetPolish(u, v, 5) + 0.06f;
  // The grain reflects light differently along and across.
  const float brightness = 0.72f + 0.42f * Random(strip, 1) + (isLevel ? 0.05f : -0.03f);
  // A strip of 36 cm is 0.15 of a 240 cm board, so the grain has the same scale as on the boards.
  AddGrain(texel, along * 0.15f + Random(strip, 3), across * kStripWidth + Random(strip, 2) * 200, strip & 63,
           kOakParquet, brightness);
  const float toEdge =
      std::min(std::min(along, 1 - along) * kStripWidth * kRatio, std::min(across, 1 - across) * kStripWidth);
  AddJoint(texel, toEdge, 0.22f, 0.07f, 0.3f);
  texel.height += 0.015f * Random(strip, 6);
}

// Paints grain along u. It is mirrored across, so that the texture repeats.
void PaintPlain(Texel& texel, float u, float v, const Timber& timber, int seed)
{
  constexpr float kHalfTile = 30;
  texel.gloss = 0.5f;
  // Runs from 0 to 30 cm and back: v = 0.25 and v = 0.75 both give 15, and both borders give 0.
  AddGrain(texel, u, kHalfTile - std::fabs(kHalfTile - v * 2 * kHalfTile), seed, timber);
  texel.color *= 0.9f + 0.2f * Clouds(u, v, 4, 2, 3, 8);
}
void PaintOak(Texel& texel, float u, float v)
{
  PaintPlain(texel, u, v, kOakPanel, 21);
}
void PaintWalnut(Texel& texel, float u, float v)
{
  PaintPlain(texel, u, v, kWalnut, 33);
}

void AddNail(Texel& texel, float distance)
{
  const float nail = 1 - Rise(0.5f, 0.75f, distance);
  const float rust = 1 - Rise(0.6f, 2.2f, distance);
  // The rust reaches 2.2 cm and is laid down first, so that the head covers its middle.
  texel.color = Mix(texel.color, Rgb(96, 62, 38), 0.45f * rust);
  texel.color = Mix(texel.color, Rgb(50, 42, 38), nail);
  texel.gloss += 0.3f * nail;
  texel.height += 0.06f * nail;
}

void PaintCrate(Texel& texel, float u, float v)
{
  constexpr int kPlanks = 5;
  constexpr float kLength = 90, kWidth = 12, kNailFromEnd = 4.5f;
  const float place = v * kPlanks, across = Fraction(place);
  const int plank = static_cast<int>(place);
  texel.gloss = 0.15f;
  AddGrain(texel, u, v * kPlanks * kWidth + static_cast<float>(plank * 37), plank + 90, kPine,
           0.85f + 0.3f * Random(plank, 4));

  const float toSide = std::min(across, 1 - across) * kWidth;
  texel.color = Mix(Rgb(18, 14, 11), texel.color, Rise(0.1f, 0.7f, toSide));
  texel.height -= 0.6f * (1 - Rise(0, 0.9f, toSide));
  texel.color = Mix(texel.color, Rgb(60, 66, 44), 0.4f * Rise(0.55f, 0.75f, Clouds(u, v, 4, 5, 4, 77)));
  // Distance in cm along the plank from the nail row at the nearer end. Its sign doesn't matter to
  // std::hypot.
  const float toNail = std::min(u, 1 - u) * kLength - kNailFromEnd;
  for (const float nail : {0.3f, 0.7f})
    AddNail(texel, std::hypot(toNail, (across - nail) * kWidth));
}

void PaintBark(Texel& texel, float u, float v)  // furrows along u
{
  const float warp = 0.06f * Clouds(u, v, 4, 6, 3, 2);
  // Folds the noise: a value of 0.5 gives a ridge of 1, while 0 and 1 both give 0, the bottom of a
  // furrow.
  const float ridges = 1 - std::fabs(2 * Bumps(u * 5 + 2 * warp, (v + warp) * 16, 5, 16, 6) - 1);
  const float furrow = 1 - Rise(0.25f, 0.7f, ridges), noise = Clouds(u, v, 10, 24, 4, 6),
              flakes = Bumps(u * 22, v * 40, 22, 40, 8);
  texel.color = Mix(Rgb(62, 54, 45), Rgb(104, 92, 76), noise) * (0.8f + 0.3f * flakes);
  texel.color = Mix(texel.color, Rgb(26, 22, 19), 0.7f * furrow);
  // Comes after the furrows are darkened and leaves them out, so the green stays on the ridges.
  texel.color = Mix(texel.color, Rgb(74, 86, 54), 0.35f * Rise(0.55f, 0.7f, Clouds(u, v, 3, 3, 4, 9)) * (1 - furrow));
  texel.height = 1.4f * Rise(0.1f, 0.8f, ridges) + 0.4f * noise + 0.3f * flakes;
  texel.gloss = 0.1f;
}

constexpr TextureRecipe kWoodTextures[] = {
    {"wood_hall_oak01", 1024, 1024, {240, 160}, PaintBoards},
    {"wood_hall_parq01", 1024, 1024, {144, 144}, PaintParquet},
    {"wood_trim_oak01", 512, 512, {120, 60}, PaintOak},
    {"wood_trim_walnut01", 512, 512, {120, 60}, PaintWalnut},
    {"wood_outs_crate01", 512, 512, {90, 60}, PaintCrate},
    {"wood_outs_bark01", 512, 512, {90, 90}, PaintBark},
};
}

std::span<const TextureRecipe> GetWoodTextures()
{
  return kWoodTextures;
}
