#include "Tools/Textures/Recipe.h"

namespace
{
void PaintPlaster(Texel& texel, float u, float v, const hkvVec3& color)
{
  const float noise = Clouds(u, v, 5, 5, 6, 3), cracks = Rise(0.8f, 0.95f, Veins(u + 0.02f * noise, v, 7, 4, 5));
  texel.color = color * ((0.94f + 0.10f * noise) * (1 - 0.04f * cracks));
  texel.height = 0.14f * noise + 0.05f * Clouds(u, v, 40, 40, 2, 8);
  texel.gloss = 0.2f;
}
void PaintWhitePlaster(Texel& texel, float u, float v)
{
  PaintPlaster(texel, u, v, Rgb(172, 164, 148));
}
void PaintGreyPlaster(Texel& texel, float u, float v)
{
  PaintPlaster(texel, u, v, Rgb(128, 128, 120));
}

// A pointed leaf. Its direction is in radians, and it may bend to the left.
struct Leaf
{
  float x, y, direction, length, width, bend;
};

float GetDistance(const Leaf& leaf, float x, float y)  // below 0 inside the leaf
{
  const float toX = x - leaf.x, toY = y - leaf.y, cosine = std::cos(leaf.direction), sine = std::sin(leaf.direction);
  const float along = (toX * cosine + toY * sine) / leaf.length;
  if (along < 0 || along > 1)
    return std::hypot(toX, toY);
  const float aside = toY * cosine - toX * sine - leaf.bend * along * along;
  return std::fabs(aside) - leaf.width * std::sin(kPi * std::pow(along, 0.8f));
}

// Damask: a pomegranate among leaves in a net of curved lines. Every second column is half a motif higher. Within a
// motif, x is 0 on the axis and 1 at the neighbour's axis; y is -1 to 1.
constexpr Leaf kLeaves[] = {
    {0, 0.22f, 1.57f, 0.46f, 0.055f, 0},           {0.03f, 0.20f, 1.10f, 0.42f, 0.050f, 0.06f},
    {0.07f, 0.16f, 0.65f, 0.36f, 0.045f, 0.10f},   {0.02f, -0.24f, 0.10f, 0.62f, 0.075f, 0.26f},
    {0.02f, -0.30f, -0.45f, 0.50f, 0.060f, 0.24f}, {0.01f, -0.34f, -1.05f, 0.40f, 0.045f, 0.12f},
    {0, -0.30f, -1.57f, 0.42f, 0.045f, 0},         {0.56f, 0.16f, 1.9f, 0.26f, 0.035f, -0.05f},
    {0, 0.74f, 1.57f, 0.18f, 0.035f, 0},           {0, 0.74f, 0.8f, 0.14f, 0.028f, 0.02f},
};

float GetDamask(float x, float y)
{
  const float net = 0.5f + 0.45f * std::cos(kPi * y);
  float distance = std::fabs(x - net) * 0.55f - 0.013f - 0.007f * std::cos(14 * kPi * y);
  for (const Leaf& leaf : kLeaves)
    distance = std::min(distance, GetDistance(leaf, x, y));
  // The fruit, with its own pattern
  const float fruit = std::hypot(x / 0.17f, (y + 0.02f) / 0.23f),
              seeds = std::cos((x + y) * 46) * std::cos((x - y) * 46);
  if (fruit < 1)
    distance = fruit > 0.78f || seeds > 0.25f ? -0.05f : 0.05f;
  return distance;
}

void PaintDamask(Texel& texel, float u, float v, const hkvVec3& ground, const hkvVec3& figure)
{
  constexpr int kColumns = 6, kRows = 2;  // motifs of 63 x 100 cm, interwoven
  const float place = u * kColumns, x = std::fabs(Fraction(place) - 0.5f);
  const float y = 1 - 2 * Fraction(v * kRows + static_cast<float>(static_cast<int>(place) & 1) * 0.5f);
  const float distance = std::min(GetDamask(x, y), GetDamask(1 - x, y > 0 ? y - 1 : y + 1));
  const float silk = 1 - Rise(-0.006f, 0.008f, distance);
  const float rib = 0.5f + 0.5f * std::sin(u * 2 * kPi * 200), noise = Clouds(u, v, 4, 4, 4, 3);
  const float worn = Rise(0.5f, 0.8f, Clouds(u, v, 3, 2, 4, 14));
  texel.color = Mix(ground, figure, silk * (1 - 0.4f * worn)) * ((0.82f + 0.34f * noise) * (0.96f + 0.06f * rib));
  texel.height = 0.03f * silk + 0.012f * rib;
  texel.gloss = Mix(0.15f, 0.6f, silk) * (0.7f + 0.4f * noise);
}
void PaintTealDamask(Texel& texel, float u, float v)
{
  PaintDamask(texel, u, v, Rgb(24, 55, 59), Rgb(58, 95, 90));
}
void PaintRedDamask(Texel& texel, float u, float v)
{
  PaintDamask(texel, u, v, Rgb(76, 22, 24), Rgb(111, 44, 35));
}

// Adds stars of one size, with four or eight rays.
void AddGoldStars(Texel& texel, float u, float v, int cells, float size, int rays)
{
  const Stone star = FindStone(u, v, cells, cells, 0.8f, 9 + rays);
  if (Random(star.id, 5) < 0.25f)
    return;
  const float angle = std::atan2(star.toCenter.y, star.toCenter.x);
  const float betweenRays = std::fabs(Fraction(angle * static_cast<float>(rays) / (2 * kPi)) - 0.5f) * 2;
  const float outline = size * (0.7f + 0.6f * Random(star.id, 2)) * Mix(0.32f, 1, betweenRays * betweenRays);
  const float gold = 1 - Rise(outline - 0.012f, outline + 0.012f, star.distance);
  texel.color = Mix(texel.color, Rgb(214, 168, 88), gold);
  texel.gloss = Mix(texel.gloss, 0.8f, gold);
}

void PaintStars(Texel& texel, float u, float v)  // the sky of the vault over the great clock
{
  texel.color = Mix(Rgb(20, 32, 62), Rgb(36, 54, 92), Clouds(u, v, 4, 4, 4, 3));
  texel.gloss = 0.1f;
  AddGoldStars(texel, u, v, 11, 0.07f, 4);
  AddGoldStars(texel, u, v, 5, 0.13f, 8);
}

// Paints old, uneven glass. It is dark, because the light that shines through is glow. The bars in front of it are
// solid.
void PaintWindow(Texel& texel, float u, float v)
{
  const float brightness = 0.85f * (1 - 0.45f * v) + 0.2f * (Clouds(u, v, 8, 16, 4, 3) - 0.5f);
  texel.color = Mix(Rgb(22, 31, 47), Rgb(46, 56, 71), brightness);
  texel.height = 0.1f * Clouds(u, v, 8, 16, 3, 9);
  texel.gloss = 1;
}

void PaintPane(Texel& texel, float u, float v)  // the glass of showcases: almost invisible, and a little dusty
{
  texel.color = Rgb(96, 110, 112);
  texel.alpha = 0.04f + 0.05f * Rise(0.55f, 0.8f, Clouds(u, v, 3, 3, 4, 6));
  texel.gloss = 1 - 0.3f * Clouds(u, v, 5, 5, 3, 2);
}

constexpr TextureRecipe kWallTextures[] = {
    {"simp_wall_plaster01", 512, 512, {200, 200}, PaintWhitePlaster},
    {"simp_wall_plaster02", 512, 512, {200, 200}, PaintGreyPlaster},
    {"simp_wall_damask01", 1024, 1024, {200, 200}, PaintTealDamask},
    {"simp_wall_damask02", 1024, 1024, {200, 200}, PaintRedDamask},
    {"simp_room_stars01", 512, 512, {200, 200}, PaintStars},
    {"glas_hall_window01", 256, 512, {160, 320}, PaintWindow},
    {"glas_room_pane01", 128, 128, {120, 120}, PaintPane, TextureRecipe::CutOut},
};
}

std::span<const TextureRecipe> GetWallTextures()
{
  return kWallTextures;
}
