/*
 * Computes the colour of a single point in one of eight pictures, without any image data or stored
 * state. GetPaintingColor converts x to picture heights from the middle, leaves y between 0 and 1
 * from the bottom up, and passes both to the function of the picture. These functions work like a
 * painter, from back to front: a later assignment covers an earlier one, so the order of the steps
 * decides what stands in front. Landscapes share the sky, water and ridge functions, and both
 * portraits share one head model with its own units.
 */
#include "Tools/Textures/Recipes/Paintings.h"

#include "Tools/Textures/Recipe.h"

namespace
{
// Landscapes. x is the distance from the middle in picture heights.

struct SkyPalette
{
  hkvVec3 horizon;
  hkvVec3 zenith;
  hkvVec3 body;  // sun or moon
  hkvVec3 glow;
  hkvVec2 bodyAt;
};

constexpr SkyPalette kMoonlight{Rgb(40, 62, 96), Rgb(12, 18, 36), Rgb(236, 236, 214), Rgb(56, 74, 92), {0.28f, 0.76f}};
constexpr SkyPalette kSunset{Rgb(214, 128, 66), Rgb(66, 58, 88), Rgb(255, 204, 124), Rgb(130, 62, 22), {-0.24f, 0.52f}};
constexpr SkyPalette kStorm{Rgb(104, 112, 104), Rgb(36, 42, 50), Rgb(210, 208, 180), Rgb(62, 60, 46), {0.34f, 0.70f}};

// The gradient starts at the horizon and ends at the top of the picture. Clouds shift it by up to
// an eighth of the height, so that it shows no straight bands.
hkvVec3 GetSky(const SkyPalette& palette, float x, float y, float horizon)
{
  const float clouds = Clouds(x * 0.35f + 0.5f, y, 4, 9, 5, 11);
  const float toBody = std::hypot(x - palette.bodyAt.x, y - palette.bodyAt.y);
  hkvVec3 color = Mix(palette.horizon, palette.zenith, Rise(horizon, 1, y + 0.25f * (clouds - 0.5f)));
  // Glow and disk are added to the sky, so their sum can exceed 1 near the sun. The glow falls to
  // about 55 % at a distance of 0.1 and to 5 % at 0.5. The disk has a soft edge from 0.050 to
  // 0.056.
  color += palette.glow * std::exp(-toBody * 6) + palette.body * (1 - Rise(0.050f, 0.056f, toBody));
  const float lit = std::exp(-toBody * 3);
  // Clouds cover at most 55 % of the sky, so the sun or moon shines through them. Their own colour
  // takes 65 % from it close by, but 15 % far away.
  return Mix(color, Mix(palette.zenith * 1.4f, palette.body, 0.15f + 0.5f * lit), 0.55f * Rise(0.52f, 0.72f, clouds));
}

hkvVec3 GetWater(const SkyPalette& palette, float x, float y, float horizon)
{
  // Depth is 0 at the horizon and 1 at the bottom edge. Callers must not pass a y above the
  // horizon, because the square root would get a negative number. Perspective comes from the
  // divisor: the factor on x falls from 60 at the horizon to about 8 in front.
  const float depth = (horizon - y) / horizon,
              waves = Bumps(x * 9 / (0.15f + depth) + 40, std::sqrt(depth) * 46, 256, 128, 4);
  // The reflection lies below the sun or moon and widens towards the viewer, as its falloff drops
  // from 16 to 7. The waves break it into glints.
  const float path = std::exp(-std::fabs(x - palette.bodyAt.x) * (16 - 9 * depth)) * Rise(0.40f, 0.70f, waves);
  const hkvVec3 color = Mix(palette.horizon * 0.55f, palette.zenith * 0.8f, Rise(0, 1, depth)) * (0.8f + 0.4f * waves);
  return color + palette.body * (0.75f * path);
}

// Noise along a fixed row gives one height for an x, so the result can serve as a skyline. It
// starts at base and rises by a share of height.
float GetRidge(float x, float base, float height, int cells, int seed)
{
  return base + height * Clouds(x * 0.4f + 0.5f, 0.2f, cells, 3, 5, seed);
}

bool IsInsideSail(float x, float y, float foot, float width, float height)
{
  // The right edge bulges and meets the mast at the top: at half the height the sail still has 75
  // % of its width.
  const float up = (y - foot) / height;
  return up > 0 && up < 1 && x > -width * 0.1f * up && x < width * (1 - up * up);
}

hkvVec3 GetSea(float x, float y)
{
  constexpr float kHorizon = 0.38f;
  hkvVec3 color = y > kHorizon ? GetSky(kMoonlight, x, y, kHorizon) : GetWater(kMoonlight, x, y, kHorizon);
  if (y > kHorizon && y < GetRidge(x, kHorizon - 0.05f, 0.20f, 4, 3))
    color = Mix(Rgb(20, 30, 50), color, 0.18f);
  // The ship's middle is at x = -0.30, and the hull spans y from 0.33 to 0.36. It begins below the
  // horizon at 0.38, so the ship stands in the water and not on its far edge.
  const float shipX = x + 0.30f, shipY = y - 0.33f;
  const float hull = 0.075f - 0.4f * std::fabs(shipX) * std::fabs(shipX) * 10;
  if (std::fabs(shipX) < 0.11f && shipY > 0.0f && shipY < 0.03f && hull > 0)
    color = Rgb(14, 15, 18);
  // The sails grow lighter to the right because the moon is at x = 0.28.
  if (IsInsideSail(shipX + 0.02f, y, 0.37f, 0.08f, 0.20f) || IsInsideSail(shipX + 0.09f, y, 0.37f, 0.05f, 0.14f))
    color = Mix(Rgb(60, 70, 84), Rgb(132, 142, 146), Clamp01(6 * shipX + 0.5f));
  return color;
}

hkvVec3 GetEvening(float x, float y)
{
  constexpr float kHorizon = 0.34f;
  hkvVec3 color = y > kHorizon ? GetSky(kSunset, x, y, kHorizon) : GetWater(kSunset, x, y, kHorizon);
  const struct
  {
    float base, height;
    int cells;
    hkvVec3 color;
  } kHills[] = {
      {0.30f, 0.42f, 3, Rgb(120, 82, 92)}, {0.28f, 0.28f, 5, Rgb(78, 52, 62)}, {0.27f, 0.15f, 9, Rgb(44, 32, 38)}};
  // The hills go from the farthest to the nearest, and the nearer ones are lower and darker.
  // Reordering them would hide the low ones. Haze mixes in half of the horizon's colour at their
  // foot and is gone 0.12 higher.
  for (const auto& hill : kHills)
    if (const float top = GetRidge(x, hill.base, hill.height, hill.cells, hill.cells); y > kHorizon && y < top)
      color = Mix(hill.color, kSunset.horizon, 0.5f * (1 - Rise(0, 0.12f, y - kHorizon)));
  // The second term lifts the bank steeply at the right side of the picture. It is tested last, so
  // it covers water and hills.
  const float shore =
      GetRidge(x, 0.02f, 0.14f, 12, 21) + 0.5f * Rise(0.52f, 0.85f, x + 0.05f * Clouds(x, y, 14, 14, 3, 2));
  return y < shore ? Rgb(24, 18, 16) * (0.7f + 0.9f * Clouds(x, y, 20, 20, 4, 6)) : color;
}

hkvVec3 GetStorm(float x, float y)
{
  const float swell = 0.33f + 0.045f * std::sin(x * 5 + 0.6f) + 0.02f * std::sin(x * 13);
  // The sky gets a fixed horizon instead of the swell, otherwise its gradient would go up and down
  // with the waves.
  if (y > swell)
    return GetSky(kStorm, x, y, 0.3f);
  const float foam = Rise(0.60f, 0.85f, Veins(x * 0.5f + 0.5f + 0.1f * y, y + 0.16f * std::sin(x * 5), 6, 5, 8));
  const float crest = 1 - Rise(0, 0.05f, swell - y);
  const hkvVec3 water =
      Mix(Rgb(30, 48, 50), Rgb(78, 100, 90), Clouds(x * 0.5f + 0.5f, y + 0.1f * std::sin(x * 5), 6, 12, 4, 3));
  // Crest is multiplied by foam, so the top of a wave turns white just where there is foam
  // already. Both at 1 give 1.3, hence the clamp.
  return Mix(water, Rgb(196, 200, 186), Clamp01(0.7f * foam + 0.6f * crest * foam));
}

hkvVec3 GetTown(float x, float y)  // roofs in the moonlight, lit windows and a clock tower
{
  hkvVec3 color = GetSky(kMoonlight, x, y, 0.2f);
  for (int row = 0; row < 3; ++row)
  {
    // Houses grow from back to front: there are 9, 7 and 5 of them per picture height. Adding 1
    // keeps place positive, since x is at least -0.75, so the cast below rounds down.
    const float place = (x + 1) * (9 - 2 * static_cast<float>(row)) + 0.37f * static_cast<float>(row),
                across = Fraction(place);
    // A row has fewer than 50 houses, so this offset gives houses in different rows different
    // random numbers.
    const int house = static_cast<int>(place) + row * 50;
    const float eaves = 0.34f - 0.11f * static_cast<float>(row) + 0.12f * Random(house, 1);
    // The gable is highest in the middle of the house and meets the eaves at both walls.
    const float roof = eaves + 0.16f * (0.5f - std::fabs(across - 0.5f)) * (0.6f + 0.8f * Random(house, 2));
    if (y > roof)
      continue;
    color = y > eaves ? Mix(Rgb(26, 34, 50), Rgb(64, 78, 100), across)
                      : Rgb(20, 22, 30) * (0.9f + 0.2f * static_cast<float>(row));
    const float paneX = Fraction(across * 4), paneY = Fraction(y * 24);
    // The random number depends on house, column and floor, so a pane is lit or dark as a whole.
    const bool isLit = Random(house, static_cast<int>(across * 4), static_cast<int>(y * 24)) > 0.72f;
    if (y < eaves - 0.03f && isLit && paneX > 0.3f && paneX < 0.7f && paneY > 0.25f && paneY < 0.75f)
      color = Rgb(232, 164, 78);
  }
  // The spire starts at 0.80 and reaches 0.96 in the middle. Below 0.80 the limit of 1 lets the
  // whole shaft through.
  const float towerX = x + 0.22f, spire = 0.80f + 0.16f * (1 - std::fabs(towerX) / 0.06f);
  if (std::fabs(towerX) < 0.055f && y > 0.2f && y < (y > 0.80f ? spire : 1.0f))
    color = Mix(Rgb(18, 20, 28), Rgb(58, 70, 92), Rise(0, 0.05f, towerX));
  if (std::hypot(towerX, y - 0.70f) < 0.036f)
    color = Rgb(240, 206, 130);
  return color;
}

hkvVec3 GetChart(float x, float y)  // the planets' orbits in gold on blue
{
  const float radius = std::hypot(x, y - 0.5f), angle = std::atan2(y - 0.5f, x),
              noise = Clouds(x + 0.5f, y, 8, 8, 4, 5);
  float gold = Line(radius, 0.035f, 0.005f);
  for (int orbit = 1; orbit < 6; ++orbit)
  {
    // A turn of 2.4 radians is close to the golden angle and spreads the planets around the sun.
    // The outermost orbit has a radius of 0.425, inside the scale that begins at 0.44.
    const float distance = 0.085f * static_cast<float>(orbit), turn = static_cast<float>(orbit) * 2.4f + 0.5f;
    gold = std::max(gold, Line(radius - distance, 0.0015f, 0.0025f));
    const float toPlanet = std::hypot(x - distance * std::cos(turn), y - 0.5f - distance * std::sin(turn));
    gold = std::max(gold, Line(toPlanet, 0.010f + 0.003f * static_cast<float>(orbit % 3), 0.005f));
  }
  // A ring of 72 ticks. The factor 0.087 is about 2 pi / 72 and, with the radius, turns the
  // fraction of a step into a length.
  if (radius > 0.44f && radius < 0.475f)
    gold = std::max(gold, Line((Fraction(angle * 72 / (2 * kPi)) - 0.5f) * radius * 0.087f, 0.0015f, 0.002f));
  const Stone star = FindStone(x + 0.5f, y, 26, 26, 0.9f, 4);
  if (Random(star.id, 5) > 0.6f)
    gold = std::max(gold, 0.8f * Line(star.distance, 0.05f, 0.06f));
  return Mix(Rgb(24, 36, 58) * (0.8f + 0.5f * noise), Rgb(214, 170, 92), gold * (0.75f + 0.4f * noise));
}

// Flowers

hkvVec3 GetFlowers(float x, float y)
{
  const float noise = Clouds(x * 0.5f + 0.5f, y, 12, 8, 5, 27);
  hkvVec3 color = Mix(Rgb(18, 16, 14), Rgb(66, 50, 34), y * 0.6f + 0.4f * noise - 0.3f * x);
  if (y < 0.15f)
    color = Rgb(92, 58, 34) * (0.5f + 0.6f * noise + 0.4f * (1 - std::fabs(x)));
  // The vase is 0.085 in radius at its foot, 0.135 at the belly near y = 0.2 and about 0.07 at the
  // rim.
  const float vase = 0.085f + 0.05f * std::sin((y - 0.07f) * 12);
  if (y > 0.07f && y < 0.36f && std::fabs(x) < vase)
  {
    const float round = x / vase, highlight = std::exp(-40 * (round + 0.45f) * (round + 0.45f));
    color =
        Mix(Rgb(24, 46, 60), Rgb(96, 134, 140), Clamp01(0.6f - 0.7f * round)) * std::sqrt(1 - 0.8f * round * round) +
        Rgb(120, 130, 120) * highlight;
  }
  constexpr hkvVec3 kColors[] = {Rgb(214, 190, 160), Rgb(180, 62, 48), Rgb(206, 134, 60), Rgb(132, 58, 92),
                                 Rgb(190, 96, 88)};
  for (int flower = 0; flower < 26; ++flower)
  {
    // Flower 0 lies outermost with a reach of 0.25, flower 25 near the middle with 0.025. The
    // inner ones are painted later and overlap the outer ones, which makes the bouquet look domed.
    const float number = static_cast<float>(flower), turn = number * 2.4f, reach = 0.25f - 0.045f * std::sqrt(number);
    const float toX = x - reach * std::cos(turn) * 1.05f, toY = y - 0.60f - reach * std::sin(turn) * 0.95f;
    const float radius = std::hypot(toX, toY), angle = std::atan2(toY, toX);
    const float size = 0.050f + 0.022f * Random(flower, 1);
    const float outline = size * (1 + 0.16f * std::cos(angle * (flower % 2 ? 5.0f : 7.0f) + number));
    if (radius > outline)
    {
      // Flowers with odd numbers have three leaves, which show between the outline and 1.6 times
      // the size. They can cover flowers painted before.
      if (radius < size * 1.6f && flower % 2 && std::cos(angle * 3 + number) > 0.5f)
        color = Mix(Rgb(22, 36, 20), Rgb(66, 84, 44), noise);
      continue;
    }
    // The petals surround a dark centre and are lit from the upper left.
    const float petals = 0.75f + 0.25f * std::cos(angle * (flower % 2 ? 10.0f : 14.0f) + radius * 60);
    // The last term is positive at the upper left of a flower and negative at the lower right.
    const float light = 0.45f + 0.65f * Rise(0, outline, radius) + 3.0f * (toY - toX);
    color = kColors[flower % 5] * (petals * light * (0.85f + 0.3f * noise));
    if (radius < outline * 0.2f)
      color = Rgb(58, 38, 20);
  }
  return color;
}

// Portraits. A face is a small landscape of heights, lit from the upper left.

struct Sitter
{
  hkvVec3 hair;
  hkvVec3 coat;
  hkvVec3 cloth;  // collar
  float hairline;
  float jaw;  // width below the cheeks
  bool hasBeard;
};

constexpr Sitter kAstronomer{Rgb(126, 116, 104), Rgb(26, 34, 48), Rgb(214, 204, 182), 0.62f, 0.58f, true};
constexpr Sitter kCollector{Rgb(54, 32, 20), Rgb(70, 20, 22), Rgb(224, 212, 188), 0.50f, 0.50f, false};

constexpr float kHeadTurn = 0.13f;  // distance by which the nose points to the side

// Returns 1 in the middle and about 0.37 at a distance of one size along an axis. The sizes must
// not be 0.
float GetHill(float x, float y, float atX, float atY, float sizeX, float sizeY)
{
  const float dx = (x - atX) / sizeX, dy = (y - atY) / sizeY;
  return std::exp(-dx * dx - dy * dy);
}

// Returns the height of the face over the canvas. The head reaches from -1 to 1 vertically, and about 0.72 to each
// side.
float GetFaceHeight(const Sitter& sitter, float x, float y)
{
  const float width = Mix(0.74f, sitter.jaw, Rise(-0.1f, -0.9f, y));
  // The head is an ellipsoid, and this is its squared height before scaling. Outside it the
  // function returns 0, which GetPortrait uses as the outline of the face.
  const float inside = 1 - (x / width) * (x / width) - y * y;
  if (inside <= 0)
    return 0;
  // Moves the middle of the face to the side, most at y = 0 and not at all at the crown and chin,
  // so the head seems turned. GetSkin repeats this formula and has to match, or the colours would
  // slip off the relief.
  const float middle = x - kHeadTurn * (1 - y * y);
  // The ridge of the nose grows from 0.30 down to the tip at -0.16 and then ends abruptly, which
  // gives the shadow below it.
  const float noseLength = Rise(0.30f, -0.16f, y) * (1 - Rise(-0.17f, -0.27f, y));
  float height = 0.85f * std::sqrt(inside) + 0.26f * noseLength * std::exp(-middle * middle / 0.011f);
  height += 0.05f * GetHill(middle, y, 0, -0.21f, 0.14f, 0.06f);                 // nostrils
  height += 0.05f * GetHill(std::fabs(middle), y, 0.24f, 0.27f, 0.20f, 0.07f);   // brows
  height -= 0.13f * GetHill(std::fabs(middle), y, 0.27f, 0.10f, 0.17f, 0.11f);   // eye sockets
  height += 0.07f * GetHill(std::fabs(middle), y, 0.27f, 0.10f, 0.10f, 0.06f);   // eyeballs
  height += 0.05f * GetHill(std::fabs(middle), y, 0.40f, -0.14f, 0.18f, 0.16f);  // cheeks
  height += 0.06f * GetHill(middle, y, 0, -0.42f, 0.17f, 0.045f) +
            0.06f * GetHill(middle, y, 0, -0.52f, 0.14f, 0.05f);        // lips
  return height + 0.08f * GetHill(middle, y, 0, -0.80f, 0.20f, 0.14f);  // chin
}

float GetFaceLight(const Sitter& sitter, float x, float y)
{
  constexpr float kStep = 0.012f;
  constexpr hkvVec3 kToLight(-0.56f, 0.50f, 0.66f);
  // Slopes come from height differences on both sides of the point, so lighting one point takes
  // four calls of GetFaceHeight.
  const float slopeX = (GetFaceHeight(sitter, x + kStep, y) - GetFaceHeight(sitter, x - kStep, y)) / (2 * kStep);
  const float slopeY = (GetFaceHeight(sitter, x, y + kStep) - GetFaceHeight(sitter, x, y - kStep)) / (2 * kStep);
  // The surface normal is (-slopeX, -slopeY, 1) with its length set to 1. The 0.12 keeps some
  // light in the shadows, and surfaces turned far away are clamped to 0.
  return Clamp01(hkvVec3(-slopeX, -slopeY, 1).GetNormalized().Dot(kToLight) * 0.9f + 0.12f);
}

void AddEyes(hkvVec3& color, float middle, float y, float light)
{
  // Half the opening of the eye, a parabola: 0.045 in the middle and 0.01 at a distance of 0.1.
  const float toEye = std::fabs(middle) - 0.27f, lid = 0.045f - 3.5f * toEye * toEye;
  if (std::fabs(toEye) < 0.11f && std::fabs(y - 0.095f) < lid)
  {
    const float iris = std::hypot(middle - (middle > 0 ? 0.265f : -0.245f), (y - 0.10f) * 1.1f);
    color = Mix(Rgb(176, 160, 142), Rgb(52, 40, 30), 1 - Rise(0.034f, 0.042f, iris)) * (0.35f + 0.75f * light);
    // The glint sits 0.015 to the left of the iris and 0.018 above it in both eyes, to suit the
    // light from the upper left.
    if (std::hypot(middle - (middle > 0 ? 0.25f : -0.26f), y - 0.118f) < 0.012f)
      color = Rgb(226, 218, 204);
  }
  // Shadow of the upper lid. Without the limit of 0.12 the parabola would run on down over the
  // cheeks.
  color *= 1 - 0.65f * Line(y - 0.095f - lid, 0.006f, 0.014f) * (std::fabs(toEye) < 0.12f ? 1.0f : 0.0f);
}

hkvVec3 GetSkin(const Sitter& sitter, float x, float y)
{
  const float light = GetFaceLight(sitter, x, y), middle = x - kHeadTurn * (1 - y * y);
  // Two ramps meet at the middle tone: a light of 0.5 gives the same colour from either side, so
  // there is no visible edge.
  hkvVec3 color = light < 0.5f ? Mix(Rgb(56, 30, 22), Rgb(166, 110, 78), light * 2)
                               : Mix(Rgb(166, 110, 78), Rgb(236, 196, 156), light * 2 - 1);
  const float blush =
      GetHill(std::fabs(middle), y, 0.36f, -0.14f, 0.16f, 0.13f) + 0.7f * GetHill(middle, y, 0, -0.18f, 0.10f, 0.08f);
  color = Mix(color, Scale(color, {1.12f, 0.78f, 0.74f}), 0.6f * blush);
  const float lips = GetHill(middle, y, 0, -0.47f, 0.19f, 0.075f);
  color = Mix(color, Scale(color, {0.95f, 0.58f, 0.56f}), Rise(0.35f, 0.7f, lips));
  // The line of the mouth lies between the two lips of the relief and drops slightly towards its
  // corners.
  color *=
      1 - 0.6f * Line(y + 0.47f + 0.2f * middle * middle, 0.006f, 0.016f) * (std::fabs(middle) < 0.19f ? 1.0f : 0.0f);
  const float brow = Line(y - 0.27f + 0.5f * (std::fabs(middle) - 0.26f) * (std::fabs(middle) - 0.26f), 0.018f, 0.02f);
  if (std::fabs(std::fabs(middle) - 0.27f) < 0.17f)
    color = Mix(color, sitter.hair * 0.6f, 0.75f * brow);
  AddEyes(color, middle, y, light);
  return color;
}

hkvVec3 GetHair(const Sitter& sitter, float x, float y, float noise)
{
  // The angle is sampled much more finely than the radius, so strands run outwards from the
  // origin. Adding 60 keeps the first coordinate positive, from about 16 to 104.
  const float strands = Bumps(std::atan2(y, x) * 14 + 60, std::hypot(x, y) * 3 + 2 * noise, 256, 64, 5);
  return sitter.hair * ((0.45f + 0.8f * strands) * (0.55f + 0.7f * Clamp01(0.5f - 0.6f * x + 0.4f * y)));
}

hkvVec3 GetBust(const Sitter& sitter, float x, float y, float noise)
{
  const float side = std::fabs(x), folds = Clouds(x * 0.3f + 0.5f, y * 0.2f + 0.5f, 9, 5, 4, 8);
  hkvVec3 color = sitter.coat * ((0.5f + 0.9f * folds) * (0.35f + 0.9f * Clamp01(0.6f - 0.45f * x)));
  // Signed distance to the edge of the coat, negative on the shirt. The opening widens downwards,
  // from 0.18 on each side at y = -1.6 to 0.53 at -2.6.
  const float lapel = side - 0.18f + 0.35f * (y + 1.6f);
  if (std::fabs(lapel) < 0.025f)
    color *= 0.35f;
  if (lapel < 0 && y > -2.6f)
    color = sitter.cloth * ((0.40f + 0.6f * folds) * (0.7f - 0.35f * x));  // shirt front
  const bool isCollar = y > -1.42f - 0.25f * side && y < -1.06f - 0.5f * side * side;
  if (isCollar && side < 0.52f)
    color = sitter.cloth * ((0.55f + 0.35f * noise + 0.2f * std::cos(x * 40)) * (0.85f - 0.4f * x));
  return color;
}

hkvVec3 GetPortrait(const Sitter& sitter, float pictureX, float pictureY)
{
  constexpr float kHeadSize = 0.185f, kHeadAt = 0.63f;
  // From here on the unit is half the height of the head. The bottom edge of the picture is then
  // at about y = -3.4.
  const float x = pictureX / kHeadSize, y = (pictureY - kHeadAt) / kHeadSize;
  const float noise = Clouds(pictureX + 0.5f, pictureY, 14, 14, 4, 6);
  hkvVec3 color = Mix(Rgb(22, 17, 13), Rgb(92, 68, 42),
                      std::exp(-5 * std::hypot(pictureX + 0.16f, pictureY - 0.62f)) * (0.5f + 0.8f * noise));

  const float shoulder = -1.25f - 0.22f * x * x - 0.10f * std::fabs(x);
  if (y < shoulder && std::fabs(x) < 2.5f)
    color = GetBust(sitter, x, y, noise);
  else if (std::fabs(x) < 0.34f && y < -0.6f && y > -1.5f)
    color = Mix(Rgb(60, 34, 24), Rgb(158, 104, 74), Clamp01(0.35f - 1.2f * x));
  // The hair is an ellipse wider and higher than the face. It is painted first, and the face then
  // leaves a rim of it at the sides and above the hairline.
  const float skull = (x / 0.90f) * (x / 0.90f) + (y - 0.12f) * (y - 0.12f) / 1.14f;
  if (skull < 1 + 0.05f * noise && y > -0.75f)
    color = GetHair(sitter, x, y, noise);
  const bool isFace = GetFaceHeight(sitter, x, y) > 0 && y < sitter.hairline + 0.10f * noise - 0.25f * x * x;
  if (isFace)
    color = GetSkin(sitter, x, y);
  // The upper edge of the beard is at -0.62 below the mouth and climbs to -0.07 on the cheeks, so
  // the lips at -0.47 stay free.
  const float beard = -0.62f + 0.55f * Rise(0.15f, 0.6f, std::fabs(x - kHeadTurn)) + 0.08f * noise;
  // The beard tapers to a point at -1.45. The clamp keeps the root valid below that, where the
  // width becomes 0 and nothing is painted.
  const float beardWidth = 0.62f * std::sqrt(Clamp01((y + 1.45f) / 0.9f));
  if (sitter.hasBeard && y < beard && std::fabs(x - 0.05f) < beardWidth)
    color = GetHair(sitter, x, y + 1.0f, noise);
  return color;
}
}

float GetAspect(Painting painting)
{
  const bool isUpright =
      painting == Painting::Astronomer || painting == Painting::Collector || painting == Painting::Flowers;
  return isUpright ? 0.8f : 1.5f;
}

hkvVec3 GetPaintingColor(Painting painting, float x, float y)
{
  // Upright pictures get an x from -0.4 to 0.4, the others from -0.75 to 0.75. One unit is then
  // equally long in both directions, and circles stay round.
  x = (x - 0.5f) * GetAspect(painting);
  switch (painting)
  {
    case Painting::MoonlitSea:
      return GetSea(x, y);
    case Painting::Astronomer:
      return GetPortrait(kAstronomer, x, y);
    case Painting::Evening:
      return GetEvening(x, y);
    case Painting::Collector:
      // The negative x mirrors the whole portrait, so this sitter faces the other way and is lit
      // from the upper right.
      return GetPortrait(kCollector, -x, y);
    case Painting::NightTown:
      return GetTown(x, y);
    case Painting::Flowers:
      return GetFlowers(x, y);
    case Painting::Storm:
      return GetStorm(x, y);
    default:
      return GetChart(x, y);
  }
}
