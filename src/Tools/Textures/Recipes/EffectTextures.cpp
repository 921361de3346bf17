#include "Tools/Textures/Recipe.h"

// Water, glow, and what lies on other surfaces.

namespace
{
void PaintWater(Texel& texel, float u, float v)
{
  texel.color = Rgb(22, 28, 29);
  texel.height = 0.6f * Clouds(u, v, 9, 6, 4, 3);
  texel.gloss = 1;
}

void PaintRipples(Texel& texel, float u, float v)  // the distorted image behind moving water
{
  const float warpedU = u + 0.03f * Clouds(u, v, 4, 4, 2, 7), warpedV = v + 0.03f * Clouds(u, v, 4, 4, 2, 8);
  const float rings = std::sin(2 * kPi * (3 * warpedU + 2 * warpedV)) + std::sin(2 * kPi * (5 * warpedV - 2 * warpedU));
  texel.color = Rgb(92, 110, 120);
  texel.height = 1.1f * Clouds(u, v, 6, 6, 4, 3) + 0.25f * rings;
  texel.gloss = 1;
}

void PaintDark(Texel& texel, float, float)  // for surfaces that shine without being bright themselves
{
  texel.color = hkvVec3(0.25f, 0.25f, 0.25f);
}

void PaintPlainWhite(Texel& texel, float, float)  // for lamps, whose colour comes from their glow
{
  texel.color = {1, 1, 1};
}

void PaintPlainGrey(Texel& texel, float, float)  // for displays that are off
{
  texel.color = hkvVec3(0.1f, 0.1f, 0.1f);
}

// Paints the shadow under furniture, dark in the middle and white at the border. The floor is multiplied with it.
void PaintSoftShadow(Texel& texel, float u, float v)
{
  const float x = std::fabs(u * 2 - 1), y = std::fabs(v * 2 - 1);
  const float shade = 0.8f * (1 - Rise(0.0f, 1.0f, std::hypot(x, y)));
  texel.color = hkvVec3(1, 1, 1) * std::pow(1 - shade, 1 / 2.2f);
}

void PaintCrescent(Texel& texel, float u, float v)
{
  const float x = (u * 2 - 1) * 1.05f, y = (1 - v * 2) * 1.05f;
  const float disc = 1 - Rise(0.97f, 1, std::hypot(x, y)), shade = Rise(0.96f, 1.01f, std::hypot(x + 0.42f, y - 0.22f));
  texel.alpha = disc * shade;
  texel.color = Rgb(236, 238, 240) * (0.88f + 0.2f * Clouds(u, v, 5, 5, 4, 3));
}

void PaintHalo(Texel& texel, float u, float v)  // the glow that is added around lamps
{
  const float near = std::max(0.0f, 1 - std::hypot(u * 2 - 1, v * 2 - 1));
  const float light = 0.57f * near * near + 0.43f * std::pow(near, 6.0f);
  texel.color = hkvVec3(1, 1, 1) * std::pow(light, 1 / 2.2f);
}

// The field of view of a lens at the left end, fading with the distance.
void PaintLightFan(Texel& texel, float u, float v)
{
  const float fromAxis = std::fabs(v * 2 - 1) / std::max(u, 0.001f);  // 1 at the edge
  const float light = 0.5f * Rise(1, 0.9f, fromAxis) * (0.35f + 0.65f * fromAxis * fromAxis) * std::pow(1 - u, 1.4f);
  texel.color = hkvVec3(1, 1, 1) * std::pow(light, 1 / 2.2f);
}

// The light of a lamp at the left end, in dusty air. It fades towards the edge, because the camera may look along it.
void PaintLightCone(Texel& texel, float u, float v)
{
  const float fromAxis = std::fabs(v * 2 - 1) / std::max(u, 0.001f);  // 1 at the edge
  const float light = Rise(1, 0, fromAxis) * std::pow(1 - u, 1.4f);
  texel.color = hkvVec3(1, 1, 1) * std::pow(light, 1 / 2.2f);
}

void PaintSmoke(Texel& texel, float u, float v)  // one puff of smoke; particles give it a colour
{
  const float billows = Clouds(u, v, 4, 4, 4, 11), near = 1 - std::hypot(u * 2 - 1, v * 2 - 1);
  texel.alpha = Rise(0, 0.25f, near) * Rise(0.25f, 1.25f, near + 0.9f * (billows - 0.25f));
  texel.color = hkvVec3(1, 1, 1) * (0.7f + 0.3f * billows);
}

void PaintHeat(Texel& texel, float u, float v)  // distortion by hot air; only the normal map is used
{
  texel.height = 4 * Clouds(u, v, 4, 4, 1, 17);
}

void PaintFlare(Texel& texel, float u, float v)  // the core and the long horizontal streak of a film lens
{
  const float x = u * 2 - 1, y = v * 2 - 1, radius = std::hypot(x, y), near = std::max(0.0f, 1 - radius);
  const float border = Rise(1, 0.7f, std::fabs(x)) * Rise(1, 0.7f, std::fabs(y));
  const float streak = std::exp(-std::fabs(y) * 90) * (1 - std::fabs(x)) * (1 - std::fabs(x)),
              core = std::pow(near, 24.0f);
  const hkvVec3 light = hkvVec3(1, 0.96f, 0.88f) * core + hkvVec3(0.42f, 0.62f, 1) * streak +
                        hkvVec3(1, 0.9f, 0.8f) * (0.006f * near * near);
  for (int i = 0; i < 3; ++i)
    texel.color[i] = std::pow(Clamp01(light[i] * border), 1 / 2.2f);
}

// Paints a mark above the head of a guard, white with a dark rim. It fills only the upper half of the tile, so that its
// foot is in the middle of the particle.
template <float (*getDistance)(float u, float v)>  // returns the distance to the strokes of the mark, in its own size
void PaintMark(Texel& texel, float u, float v)
{
  const float distance = getDistance(u * 2 - 0.5f, v * 2);
  texel.color = hkvVec3(1, 1, 1) * Rise(0.02f, -0.01f, distance);
  texel.alpha = std::max(Rise(0.02f, -0.01f, distance), 0.7f * Rise(0.07f, 0.02f, distance));
}

float GetDistanceToDot(float u, float v)
{
  return std::hypot(u - 0.5f, v - 0.85f) - 0.075f;
}

// The marks stand beside each other, because a guard may show both for a moment.
constexpr float kExclamationMarkShift = 0.22f, kQuestionMarkShift = -0.13f;  // to the right

float GetDistanceToExclamationMark(float u, float v)
{
  u -= kExclamationMarkShift;
  const float along = std::clamp((v - 0.14f) / 0.50f, 0.0f, 1.0f);  // the stroke becomes thinner downwards
  const float stroke = std::hypot(u - 0.5f, v - 0.14f - 0.50f * along) - (0.085f - 0.04f * along);
  return std::min(stroke, GetDistanceToDot(u, v));
}

float GetDistanceToQuestionMark(float u, float v)
{
  u -= kQuestionMarkShift;
  constexpr float kRadius = 0.19f, kHalfWidth = 0.055f;
  const float x = u - 0.5f, y = v - 0.3f;  // distance from the middle of the bow, which is open at the lower left
  const bool isOnBow = y <= 0 || x >= 0;
  const float bow = isOnBow ? std::fabs(std::hypot(x, y) - kRadius) : std::hypot(x + kRadius, y);
  const float stem = std::hypot(x, v - std::clamp(v, 0.3f + kRadius, 0.66f));
  return std::min(std::min(bow, stem) - kHalfWidth, GetDistanceToDot(u, v));
}

// Paints the blood that the tread of a left boot leaves on a floor, with the toes at the top.
void PaintBootPrint(Texel& texel, float u, float v)
{
  const float noise = Clouds(u, v, 5, 10, 4, 3), rough = 0.06f * (noise - 0.5f);
  const float ball = std::hypot((u - 0.53f - 0.12f * (0.3f - v)) / 0.37f, (v - 0.33f) / 0.30f),
              heel = std::hypot((u - 0.46f) / 0.27f, (v - 0.82f) / 0.15f), border = std::min(ball, heel) + rough;
  const float tread = Line(Fraction(v * 13 + 0.8f * std::fabs(u - 0.5f)) - 0.5f, 0.26f, 0.08f);
  const float rim = Rise(0.84f, 0.9f, border), wet = std::max(tread, rim) * Rise(1, 0.95f, border);
  texel.alpha = 0.9f * wet * Rise(0.28f, 0.5f, noise + 0.1f * rim);
  texel.color = Mix(Rgb(170, 12, 14), Rgb(90, 4, 8), noise);
  texel.height = 0.05f * texel.alpha;
  texel.gloss = 0.9f;
}

// Paints a boot that lies diagonally, with its toes towards the upper right corner. Characters rotate their footprints
// accordingly.
template <bool IsLeft>
void PaintBloodyBoot(Texel& texel, float u, float v)
{
  const float toRight = (u + v - 1) * 1.4f, toHeel = (v - u) * 0.6f;  // in widths and lengths of the boot
  PaintBootPrint(texel, 0.5f + (IsLeft ? toRight : -toRight), 0.5f + toHeel);
}

void PaintOldBlood(Texel& texel, float u, float v)  // a dried pool that has been wiped, with drops around it
{
  const float noise = Clouds(u, v, 6, 6, 4, 11), radius = std::hypot(u * 2 - 1, (v * 2 - 1) * 1.3f);
  const float pool = Rise(0.62f, 0.56f, radius + 0.9f * (noise - 0.5f));
  const float drops = Rise(0.7f, 0.73f, Clouds(u, v, 20, 20, 2, 12)) * Rise(0.95f, 0.7f, radius);
  texel.alpha = std::max(pool * (0.45f + 0.6f * Clouds(u, v, 2, 24, 2, 13)), 0.8f * drops) * Rise(1, 0.9f, radius);
  texel.color = Mix(Rgb(58, 12, 10), Rgb(30, 8, 8), noise);
}

void PaintBulletHole(Texel& texel, float u, float v)  // dark, with chipped plaster and cracks around it
{
  const float x = u * 2 - 1, y = v * 2 - 1, noise = Clouds(u, v, 7, 7, 3, 21), radius = std::hypot(x, y);
  const float border = radius + 0.35f * (noise - 0.5f), hole = Rise(0.24f, 0.17f, border);
  const float cracks = Rise(0.9f, 0.99f, std::fabs(std::cos(3.5f * std::atan2(y, x) + 3 * noise)));
  texel.color = Mix(Rgb(74, 66, 57) * (0.5f + noise), Rgb(6, 5, 4), hole);
  texel.alpha = std::max(Rise(0.6f, 0.5f, border), 0.7f * cracks * Rise(0.95f, 0.6f, radius));
  texel.height = -0.4f * hole;
}

constexpr TextureRecipe kEffectTextures[] = {
    {"wate_room_pond01", 256, 256, {160, 160}, PaintWater},
    {"effe_watersurface", 256, 256, {100, 100}, PaintRipples},
    {"ligh_room_white01", 16, 16, {100, 100}, PaintPlainWhite},
    {"ligh_room_dark01", 16, 16, {100, 100}, PaintDark},
    {"colo_grey90", 16, 16, {100, 100}, PaintPlainGrey},
    {"test_blank", 16, 16, {100, 100}, PaintPlainWhite},
    {"skyb_moon01", 256, 256, {100, 100}, PaintCrescent, TextureRecipe::CutOut},
    {"effe_softshadow01", 64, 64, {100, 100}, PaintSoftShadow},
    {"effe_halo01", 128, 128, {100, 100}, PaintHalo},
    {"effe_lightfan01", 256, 256, {100, 100}, PaintLightFan},
    {"effe_lightcone01", 256, 256, {100, 100}, PaintLightCone},
    {"effe_smoke01", 128, 128, {100, 100}, PaintSmoke, TextureRecipe::CutOut},
    {"effe_heat01", 128, 128, {100, 100}, PaintHeat},
    {"effe_markaware", 128, 128, {100, 100}, PaintMark<GetDistanceToExclamationMark>, TextureRecipe::CutOut},
    {"effe_marksuspicious", 128, 128, {100, 100}, PaintMark<GetDistanceToQuestionMark>, TextureRecipe::CutOut},
    {"effe_lensflare1", 256, 256, {100, 100}, PaintFlare},
    {"deca_bullethole", 64, 64, {8, 8}, PaintBulletHole, TextureRecipe::CutOut},
    {"deca_bloodold", 256, 256, {90, 90}, PaintOldBlood, TextureRecipe::CutOut},
    {"deca_bloodybootleft", 256, 256, {24, 24}, PaintBloodyBoot<true>, TextureRecipe::CutOut},
    {"deca_bloodybootright", 256, 256, {24, 24}, PaintBloodyBoot<false>, TextureRecipe::CutOut},
};
}

std::span<const TextureRecipe> GetEffectTextures()
{
  return kEffectTextures;
}
