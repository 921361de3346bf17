/*
 * Computes moss, leaf litter, fronds and ivy from noise and scattered cells. Each painter gets one
 * texel with its place u, v and fills in its colour, gloss and height; the four cut-out painters
 * also write alpha, which decides where the plant is. The leaf painters go through several layers
 * from bottom to top, so a later leaf overwrites an earlier one. The table at the end ties the
 * painters to texture names and sizes, and GetPlantTextures hands it out.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
void PaintMoss(Texel& texel, float u, float v)
{
  const float coarse = Clouds(u, v, 6, 6, 5, 3), fine = Clouds(u, v, 14, 14, 4, 8);
  const float tuft = 1 - Rise(0, 0.75f, FindStone(u + 0.01f * fine, v + 0.01f * coarse, 46, 46, 0.95f, 5).distance);
  float blades = 0;
  // Cell counts for the blades: 60 by 180 gives bumps three times as long in u as in v, 180 by 60
  // the opposite, and 110 by 110 even ones.
  constexpr struct
  {
    int cellsU, cellsV;
  } kDirections[] = {{60, 180}, {180, 60}, {110, 110}};
  for (const auto& [cellsU, cellsV] : kDirections)
    blades = std::max(blades, Rise(0.62f, 0.95f,
                                   Bumps(u * static_cast<float>(cellsU) + fine * 3,
                                         v * static_cast<float>(cellsV) + coarse * 3, cellsU, cellsV, 20 + cellsU)));
  // The weights add up to 1.2, so the sum needs the clamp.
  texel.color = Mix(Rgb(30, 44, 18), Rgb(92, 112, 42), Clamp01(0.25f * coarse + 0.45f * tuft + 0.5f * blades * fine));
  texel.color = Mix(texel.color, Rgb(74, 58, 34), 0.7f * Rise(0.60f, 0.72f, Clouds(u, v, 4, 4, 4, 61)));
  texel.height = 1.6f * tuft + 2.2f * coarse + 0.8f * blades;
  texel.gloss = 0.12f + 0.25f * blades * coarse;
}

void PaintLitter(Texel& texel, float u, float v)  // fallen leaves in three layers
{
  constexpr hkvVec3 kColors[] = {Rgb(146, 86, 37), Rgb(120, 70, 30), Rgb(176, 124, 54), Rgb(112, 54, 32),
                                 Rgb(102, 102, 50)};
  texel.alpha = 0;
  texel.color = Rgb(74, 55, 35);
  texel.gloss = 0.2f;
  for (int layer = 0; layer < 3; ++layer)
  {
    // Offset, cell count (9, 10, 11) and seed differ by layer, so the leaves of two layers don't
    // line up.
    const Stone place = FindStone(u + 0.31f * static_cast<float>(layer), v + 0.17f * static_cast<float>(layer),
                                  9 + layer, 9 + layer, 0.95f, 40 + layer);
    // Turns the offset into the leaf's own frame: x runs along the leaf, y across it.
    const float turn = Random(place.id, layer, 1) * 2 * kPi, cosine = std::cos(turn), sine = std::sin(turn);
    const float x = place.toCenter.x * cosine + place.toCenter.y * sine,
                y = place.toCenter.y * cosine - place.toCenter.x * sine;
    const float along = (x / (0.46f + 0.12f * Random(place.id, layer, 2)) + 1) / 2;
    // The range check must come before std::pow below, which gives NaN for a negative base with a
    // broken exponent.
    if (along < 0 || along > 1 || Random(place.id, layer, 3) < 0.12f)
      continue;
    // Widest where along^0.7 is 0.5, so at about 0.37 of the length; the fast sine makes the edge
    // ragged.
    const float halfWidth = 0.24f * std::sin(kPi * std::pow(along, 0.7f)) * (1 + 0.18f * std::sin(along * 40));
    const float aside = std::fabs(y) / std::max(halfWidth, 1e-3f);
    if (aside >= 1)
      continue;
    // The index needs Random below 1, because 1 would give 5, one past the last colour.
    texel.color = kColors[static_cast<int>(Random(place.id, layer, 4) * 5)] *
                  ((0.7f + 0.4f * Clouds(u, v, 12, 12, 3, layer)) * (1 - 0.35f * Line(y, 0, 0.025f)) *
                   (1 - 0.25f * Rise(0.6f, 1, aside)));
    texel.alpha = 1;
    texel.height = 0.4f * static_cast<float>(layer + 1) + 0.5f * aside;
  }
}

// Paints one frond: a stem at u = 0.5 with leaflets that point to the tip at v = 1.
void PaintFrond(Texel& texel, float u, float v, int leaflets, float fill, const hkvVec3& dark, const hkvVec3& light)
{
  const float aside = std::fabs(u * 2 - 1), outline = std::sin(kPi * std::pow(Clamp01(v), 0.6f)) * 0.95f;
  // Distance from the middle of the nearest leaflet, 0 to 0.5. The share of aside slants the
  // leaflets: with 15 of them, one climbs 2.2 / 15, about 0.15 of the length, from stem to border.
  const float leaflet = std::fabs(Fraction(v * static_cast<float>(leaflets) - aside * 2.2f) - 0.5f);
  // Added to the distance, this makes leaflets taper: with a fill of 0.42, the limit falls to 0.12
  // at the outline.
  const float narrowing = 0.3f * Rise(0.5f, 1, aside / std::max(outline, 0.01f));
  const float blade = aside < outline ? 1 - Rise(fill - 0.06f, fill, leaflet + narrowing) : 0;
  const float stem = v < 0.97f ? Line(aside, 0.03f, 0.02f) : 0;
  texel.alpha = std::max(blade, stem);
  texel.color = Mix(dark, light, Clamp01(0.3f + 0.5f * Clouds(u, v, 6, 12, 3, 2) - 0.3f * leaflet + 0.3f * stem));
  texel.gloss = 0.35f;
  texel.height = 0.3f * (1 - 2 * leaflet);
}
void PaintPalmFrond(Texel& texel, float u, float v)
{
  PaintFrond(texel, u, v, 15, 0.42f, Rgb(28, 50, 24), Rgb(80, 112, 48));
}
void PaintFernFrond(Texel& texel, float u, float v)
{
  PaintFrond(texel, u, v, 26, 0.46f, Rgb(26, 52, 26), Rgb(92, 130, 58));
}

// Paints a branch of ivy with lobed leaves, which thin out towards the border.
void PaintIvy(Texel& texel, float u, float v)
{
  texel.alpha = 0;
  texel.color = Rgb(30, 44, 24);
  texel.gloss = 0.4f;
  for (int layer = 0; layer < 4; ++layer)
  {
    constexpr int kLeaves = 12;
    const float shift = static_cast<float>(layer);
    const Stone place = FindStone(u + 0.27f * shift, v + 0.41f * shift, kLeaves, kLeaves, 0.8f, 70 + layer);
    // toCenter is in cells, so it is divided by their number. The test below uses the leaf's
    // centre instead of the texel, which keeps or drops a leaf as a whole.
    const float centerU = u + place.toCenter.x / kLeaves, centerV = v + place.toCenter.y / kLeaves;
    const float fromMiddle = std::hypot(centerU - 0.5f, centerV - 0.5f),
                turn = std::atan2(centerV - 0.5f, centerU - 0.5f);
    if (fromMiddle > 0.30f + 0.09f * std::sin(3 * turn) + 0.07f * Random(place.id, layer))
      continue;
    const float angle = std::atan2(place.toCenter.y, place.toCenter.x) + 1.2f * (Random(place.id, layer, 2) - 0.5f);
    const float outline = (0.36f + 0.09f * std::cos(5 * (angle - kPi / 2)) + 0.06f * std::sin(angle)) *
                          (0.8f + 0.4f * Random(place.id, layer, 3));
    if (place.distance > outline)
      continue;
    // Ribs follow the five lobes: at an angle of pi / 2 the term is 1.25 + 0.25, its fraction is
    // 0.5, and the distance from the rib is 0.
    const float inside = place.distance / outline,
                rib = Line(Fraction(angle * 5 / (2 * kPi) + 0.25f) - 0.5f, 0.02f, 0.05f);
    const hkvVec3 color = Mix(Rgb(24, 46, 24), Rgb(66, 94, 44), Random(place.id, layer, 4));
    texel.color = Mix(color, Rgb(124, 140, 84), 0.45f * rib * (1 - inside)) * (0.6f + 0.13f * shift);
    texel.alpha = 1;
    texel.height = 0.8f * shift + 0.8f * (1 - inside * inside);
  }
}

constexpr TextureRecipe kPlantTextures[] = {
    {"gras_room_moss01", 1024, 1024, {200, 200}, PaintMoss},
    {"plan_outs_leaves01", 512, 512, {100, 100}, PaintLitter, TextureRecipe::CutOut},
    {"plan_room_palm01", 256, 512, {30, 90}, PaintPalmFrond, TextureRecipe::CutOut},
    {"plan_room_fern01", 256, 512, {30, 90}, PaintFernFrond, TextureRecipe::CutOut},
    {"plan_wall_ivy01", 512, 512, {110, 110}, PaintIvy, TextureRecipe::CutOut},
};
}

std::span<const TextureRecipe> GetPlantTextures()
{
  return kPlantTextures;
}
