/*
 * Paints carpets, leather, velvet and book spines from distances, soft steps and noise. The larger
 * patterns first turn u and v into lengths on the object, then lay colours over each other with
 * Mix, from the ground up. Both carpets call AddPile last, because it multiplies the finished
 * colour and sets height and gloss. Repeats and noise cells fit a whole number of times into the
 * tile, so that its borders meet.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
constexpr hkvVec3 kRed = Rgb(112, 22, 24), kDarkRed = Rgb(52, 10, 16), kGold = Rgb(178, 132, 66),
                  kNavy = Rgb(24, 30, 52);

// Adds the knots of a carpet. It is dark between them.
void AddPile(Texel& texel, float u, float v, int knotsU, int knotsV)
{
  const float x = Fraction(u * static_cast<float>(knotsU)) - 0.5f, y = Fraction(v * static_cast<float>(knotsV)) - 0.5f;
  // Is 1 in the middle of a knot, 0.5 at the middle of its sides and 0 at its corners.
  const float tuft = 1 - 2 * (x * x + y * y);
  const float disorder = Bumps(u * static_cast<float>(knotsU), v * static_cast<float>(knotsV), knotsU, knotsV, 3);
  texel.color *= (0.70f + 0.28f * tuft + 0.22f * (disorder - 0.5f)) * (0.88f + 0.24f * Clouds(u, v, 3, 6, 3, 5));
  texel.height = 0.25f * tuft + 0.2f * disorder;
  texel.gloss = 0.06f;
}

// Returns the outline of a flower: its radius at the angle.
float GetPetals(float radius, float depth, int count, float angle)
{
  // The count must be whole, or the outline would not close where the angle jumps from pi to -pi.
  // A negative depth puts dents where petals would be: at angle 0 the medallion's outer radius is
  // 31 and its inner one 8.
  return radius + depth * std::cos(static_cast<float>(count) * angle);
}

hkvVec3 GetMedallion(const hkvVec3& ground, float x, float y)
{
  const float radius = std::hypot(x, y), angle = std::atan2(y, x);
  const float outline = GetPetals(24, 7, 8, angle), inner = GetPetals(12, -4, 8, angle);
  // This is 1 within the outer outline and 0 beyond it. Multiplying by it keeps the gold rim from
  // spilling onto the ground.
  const float outside = 1 - Rise(outline - 0.5f, outline + 0.3f, radius);
  hkvVec3 color = Mix(ground, kDarkRed, outside);
  color = Mix(color, kGold, Rise(outline - 2.4f, outline - 1.8f, radius) * outside);
  const float inside = 1 - Rise(inner - 0.4f, inner + 0.4f, radius);
  color = Mix(color, kRed * 1.25f, inside);
  color = Mix(color, kGold, inside * Rise(inner - 2, inner - 1.4f, radius));
  return Mix(color, kNavy, 1 - Rise(3.6f, 4.4f, radius));
}

hkvVec3 GetSmallFlower(const hkvVec3& ground, float x, float y)
{
  const float radius = std::hypot(x, y), outline = GetPetals(9, 4, 4, std::atan2(y, x));
  const hkvVec3 color = Mix(ground, kGold, 1 - Rise(outline - 0.4f, outline + 0.4f, radius));
  return Mix(color, kDarkRed, 1 - Rise(outline - 2.4f, outline - 1.6f, radius));
}

hkvVec3 GetBorderOfDiamonds(float toSide, float along)
{
  constexpr float kStep = 20, kMiddle = 13.5f;
  // The distance along the border is 0 at the middle of each step and 10 at its ends. Adding the
  // distance across gives diamonds instead of circles.
  const float fromDiamond = std::fabs(Fraction(along / kStep) - 0.5f) * kStep, fromMiddle = std::fabs(toSide - kMiddle);
  const float diamond = fromDiamond + fromMiddle;
  hkvVec3 color = Mix(kNavy, kGold, 1 - Rise(6.3f, 6.9f, diamond));
  color = Mix(color, kRed, 1 - Rise(3.6f, 4.2f, diamond));
  // Measures from the ends of the step, which puts a gold dot between neighbouring diamonds.
  return Mix(color, kGold, 1 - Rise(1.8f, 2.3f, std::hypot(kStep / 2 - fromDiamond, fromMiddle)));
}

void PaintRunner(Texel& texel, float u, float v)  // 160 wide; its length runs along v
{
  constexpr float kWidth = 160, kLength = 320, kRepeat = 80, kBorder = 26;
  // Folding x at the middle mirrors the pattern, and toSide grows from 0 at the side to 80 at the
  // middle. The length holds four medallions and sixteen diamonds, so v tiles.
  const float x = std::fabs(u - 0.5f) * kWidth, y = v * kLength, toSide = kWidth / 2 - x;
  const auto line = [&](float from, float to) {
    return Rise(from - 0.5f, from, toSide) * (1 - Rise(to, to + 0.5f, toSide));
  };
  if (toSide < kBorder)
    texel.color = GetBorderOfDiamonds(toSide, y);
  else
  {
    const float fromMedallion = Fraction(y / kRepeat) * kRepeat - kRepeat / 2;
    texel.color = GetMedallion(kRed, x, fromMedallion);
    // Halfway between two medallions the last argument is 0. Each repeat paints half of the flower
    // there, and the next one completes it.
    texel.color = GetSmallFlower(texel.color, x - 34, std::fabs(fromMedallion) - kRepeat / 2);
  }
  // The two gold lines do not overlap, so their sum stays within 1.
  texel.color = Mix(texel.color, kGold, line(1.5f, 3) + line(23, 24.6f));
  texel.color = Mix(texel.color, kDarkRed, line(25.5f, 27.5f));
  // The knots are square: 160 / 128 and 320 / 256 are both 1.25 cm.
  AddPile(texel, u, v, 128, 256);
}

// Returns the strength of one ring of rays in a compass rose. Lengths are shares of the rug's radius.
float GetRays(int count, float turn, float from, float to, float radius, float angle)
{
  const float rays = static_cast<float>(count);
  // Length of the arc to the axis of the nearest ray. With 8 rays, a turn of 0 puts axes at 22.5
  // degrees and so on, and 0.5 puts one at 0, so two calls interleave their rays.
  const float aside = std::fabs(Fraction(angle * rays / (2 * kPi) + turn) - 0.5f) * 2 * kPi / rays * radius;
  // The rays taper to a point at the outer radius.
  const float width = 0.11f * (1 - Clamp01((radius - from) / (to - from)));
  return radius < to && radius > 0 ? 1 - Rise(width - 0.006f, width, aside) : 0.0f;
}

void PaintCompassRug(Texel& texel, float u, float v)
{
  constexpr hkvVec3 kRugNavy = Rgb(22, 32, 58), kRugRed = Rgb(108, 24, 26), kRugGold = Rgb(182, 136, 70);
  const float x = u * 2 - 1, y = v * 2 - 1, radius = std::hypot(x, y), angle = std::atan2(y, x);
  const auto ring = [&](float at, float halfWidth) { return Line(radius - at, halfWidth, 0.005f); };
  hkvVec3 color = kRugNavy;
  if (radius < 0.74f)
  {
    color = Mix(color, kRugRed, GetRays(8, 0, 0.1f, 0.70f, radius, angle));
    // Changes at the axis of each gold ray, so one half is bright and the other darker.
    const bool isLitSide = Fraction(angle * 8 / (2 * kPi)) < 0.5f;  // makes the rays look folded
    color = Mix(color, kRugGold, GetRays(8, 0.5f, 0.1f, 0.72f, radius, angle) * (isLitSide ? 1.0f : 0.65f));
  }
  const struct
  {
    float radius;
    hkvVec3 color;
  } kDiscs[] = {{0.20f, kRugRed}, {0.15f, kRugGold}, {0.09f, kRugNavy}};
  for (const auto& disc : kDiscs)
    if (radius < disc.radius)
      color = disc.color;
  if (radius > 0.78f)
    color = kRugRed;
  color = Mix(color, kRugGold, Line(radius - GetPetals(0.87f, 0.045f, 28, angle), 0.008f, 0.006f));
  // Taking the maximum instead of a sum keeps the share within 1.
  color = Mix(color, kRugGold, std::max({ring(0.77f, 0.008f), ring(0.955f, 0.007f), ring(0.21f, 0.006f)}));
  texel.color = radius > 0.975f ? kRugGold * 0.7f : color;
  AddPile(texel, u, v, 340, 340);
}

void PaintLeather(Texel& texel, float u, float v)
{
  const float noise = Clouds(u, v, 4, 4, 4, 3);
  // The edge distance is 0 between cells, which gives dark creases. The noise shifts u a little,
  // so that the creases bend.
  const float cell = Rise(0, 0.22f, FindStone(u + 0.01f * noise, v, 42, 42, 0.9f, 4).edge);
  texel.color = Mix(Rgb(42, 16, 12), Rgb(104, 44, 28), 0.35f + 0.6f * cell * noise);
  texel.height = 0.05f * cell;
  texel.gloss = 0.25f + 0.25f * cell;
}

void PaintVelvet(Texel& texel, float u, float v)
{
  // The thread noise has one cell per pixel at the texture's width of 256.
  const float brushed = Clouds(u, v, 3, 5, 4, 3), thread = Bumps(u * 256, v * 256, 256, 256, 4);
  texel.color = Mix(Rgb(58, 8, 16), Rgb(104, 20, 30), brushed) * (0.85f + 0.3f * thread);
  texel.height = 0.05f * thread;
  texel.gloss = 0.3f * brushed;
}

// Paints the spines of 16 books side by side, 4 cm wide and 28 cm high.
void PaintBooks(Texel& texel, float u, float v)
{
  constexpr int kBooks = 16;
  constexpr float kHeight = 28;
  constexpr hkvVec3 kCovers[] = {Rgb(74, 22, 20), Rgb(30, 46, 40), Rgb(66, 46, 26),
                                 Rgb(28, 34, 58), Rgb(40, 26, 22), Rgb(94, 70, 42)};
  const float place = u * kBooks, across = Fraction(place);
  const int book = static_cast<int>(place);
  // Height of a half circle over the spine: 1 in the middle, 0 where two books touch. The maximum
  // guards the root against rounding below 0.
  const float roundness = std::sqrt(std::max(0.0f, 1 - (2 * across - 1) * (2 * across - 1)));
  const float wear = Clouds(u, v, 32, 20, 4, 5);
  // The second argument of Random separates the book's properties, so its cover, label and bands
  // vary independently. The index is at most 5.
  hkvVec3 color = kCovers[static_cast<int>(Random(book, 1) * 6)] * (0.75f + 0.5f * wear);

  const float up = (1 - v) * kHeight, labelAt = 17 + 4 * Random(book, 3), fromLabel = std::fabs(up - labelAt);
  if (Random(book, 4) > 0.35f && fromLabel < 2.6f)
  {
    color = kCovers[static_cast<int>(Random(book, 5) * 6)] * 0.8f;
    // The whole part of up * 1.4 numbers the lines of text, so the noise varies only along a line.
    // The fraction below leaves gaps between lines.
    const bool isWord = Bumps(u * 160, static_cast<float>(static_cast<int>(up * 1.4f)), 160, 64, 7) > 0.5f;
    if (isWord && std::fabs(across - 0.5f) < 0.32f && Fraction(up * 1.4f) > 0.45f)
      color = kGold;
  }
  const int bands = 3 + static_cast<int>(Random(book, 6) * 3);
  // Distance to the nearest band in cm. With 4 bands they are 7 cm apart, the first 3.5 cm from
  // the top.
  const float fromBand =
      std::fabs(Fraction(v * static_cast<float>(bands)) - 0.5f) / static_cast<float>(bands) * kHeight;
  const float band = Line(fromBand, 0.25f, 0.1f);
  // The distance has no sign, so this gives a gold line on both sides of each band. The gold is
  // gone where wear is below 0.3.
  color = Mix(color, kGold, 0.7f * Line(fromBand - 0.45f, 0.05f, 0.06f) * Rise(0.3f, 0.55f, wear));
  texel.color = color * Mix(0.25f, 1, Rise(0, 0.55f, roundness));
  texel.height = 0.8f * roundness + 0.2f * band;
  texel.gloss = 0.25f + 0.4f * wear;
}

// The tile sizes must match the lengths written in the painters, such as 160 by 320 for the runner
// and 28 for the height of the books.
constexpr TextureRecipe kClothTextures[] = {
    {"clot_hall_red01", 512, 1024, {160, 320}, PaintRunner},
    {"clot_room_round01", 1024, 1024, {420, 420}, PaintCompassRug},
    {"clot_room_leather01", 512, 512, {40, 40}, PaintLeather},
    {"clot_room_velvet01", 256, 256, {60, 60}, PaintVelvet},
    {"clot_room_books01", 1024, 512, {64, 28}, PaintBooks},
};
}

std::span<const TextureRecipe> GetClothTextures()
{
  return kClothTextures;
}
