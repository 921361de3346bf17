/*
 * Paints flat things with pictures or writing on them: the sheet of paintings, a handwritten page,
 * six notices and a globe. The paintings get their colours from GetPaintingColor, and this code
 * adds strokes, cracks and relief. The other painters build their marks from lines and noise, and
 * paper and notices share GetWriting. Sheets with several pictures first find the cell of the
 * texel and then work in coordinates from 0 to 1 inside it. That needs u and v below 1, since the
 * cell number is used as an index.
 */
#include "Tools/Textures/Recipe.h"
#include "Tools/Textures/Recipes/Paintings.h"

namespace
{
// Needed because the pictures add up light and can return more than 1, as around the sun.
hkvVec3 ClampColor(const hkvVec3& color)
{
  return {Clamp01(color.x), Clamp01(color.y), Clamp01(color.z)};
}

void PaintPaintings(Texel& texel, float u, float v)
{
  const int column = static_cast<int>(u * kPaintingColumns), row = static_cast<int>(v * kPaintingRows);
  // The order of the enumeration is the order on the sheet, row by row. For u = 0.6 and v = 0.7,
  // column 2 and row 1 give number 6, the storm.
  const Painting painting = static_cast<Painting>(row * kPaintingColumns + column);
  // Column and row stay those of the texel, even if a stroke's middle lies in the next picture.
  // The clamp then takes the colour at the picture's edge, so neighbours don't bleed into each
  // other. The second coordinate is flipped because v runs down and y up.
  const auto getColor = [&](float atU, float atV) {
    return GetPaintingColor(painting, Clamp01(atU * kPaintingColumns - static_cast<float>(column)),
                            1 - Clamp01(atV * kPaintingRows - static_cast<float>(row)));
  };
  // Each brush stroke has the colour at its middle.
  constexpr int kStrokesU = 260, kStrokesV = 150;
  const Stone stroke = FindStone(u, v, kStrokesU, kStrokesV, 0.9f, 3);
  const hkvVec3 ofStroke = getColor(u + stroke.toCenter.x / kStrokesU, v + stroke.toCenter.y / kStrokesV);
  const float bristles = Bumps(u * 1800, v * 420, 1800, 420, 9), relief = Rise(0, 0.25f, stroke.edge);

  // The stroke's single colour has a share of 55 %, and the exact colour keeps small details such
  // as eyes readable.
  texel.color =
      ClampColor(Mix(ofStroke, getColor(u, v), 0.45f)) * (0.88f + 0.14f * bristles + 0.06f * Random(stroke.id, 2));
  texel.color *= 1 - 0.15f * Rise(0.90f, 0.99f, Veins(u, v, 40, 3, 9));  // cracks in the varnish
  texel.height = 0.03f * relief + 0.02f * bristles;
  texel.gloss = 0.45f + 0.2f * relief;
}

// Returns the ink of handwritten lines. They stop at the end of a paragraph.
float GetWriting(float u, float v, int lines, int seed)
{
  const float place = v * static_cast<float>(lines), up = Fraction(place) - 0.5f;
  const int line = static_cast<int>(place);
  // Every sixth line ends a paragraph and stops at half the width. The others end at slightly
  // different places.
  const float end = line % 6 == 5 ? 0.5f : 0.9f + 0.1f * Random(line, seed);
  // Low noise leaves a gap between words. It is sampled at one height per line, so a gap goes
  // straight through the line.
  if (u > end || Bumps(u * 34, static_cast<float>(line) + 0.5f, 34, 64, seed + 5) < 0.3f)
    return 0;
  const float stroke = 0.22f * std::sin(u * 300 + 3 * Random(line, seed + 2)) *
                       Bumps(u * 78, static_cast<float>(line) + 0.5f, 78, 64, seed + 9);
  // The pen follows a wave whose height varies along the line. Ink is full within 0.05 of it and
  // gone at 0.14.
  return 1 - Rise(0.05f, 0.14f, std::fabs(up - stroke));
}

void PaintPaper(Texel& texel, float u, float v)
{
  constexpr float kMargin = 0.12f;
  // Stretches the area inside the margins to 0 to 1, the range in which GetWriting can fill its
  // lines.
  const float noise = Clouds(u, v, 5, 5, 5, 3), x = (u - kMargin) / (1 - 2 * kMargin),
              y = (v - kMargin) / (1 - 2 * kMargin);
  texel.color = Mix(Rgb(146, 132, 104), Rgb(164, 154, 132), noise);
  if (x > 0 && x < 1 && y > 0 && y < 1)
    texel.color = Mix(texel.color, Rgb(34, 26, 34), 0.8f * GetWriting(x, y, 20, 1));
  const float toEdge = std::min({u, 1 - u, v, 1 - v});
  texel.color *= Mix(0.7f, 1, Rise(0, 0.08f, toEdge + 0.03f * noise));
  texel.gloss = 0.08f;
}

// Paints six notices, in three columns and two rows: opening hours, fire plan, exhibit label, duty roster, poster and
// warning.
void PaintNotices(Texel& texel, float u, float v)
{
  const int column = static_cast<int>(u * 3), row = static_cast<int>(v * 2), sheet = row * 3 + column;
  const float x = Fraction(u * 3), y = Fraction(v * 2), noise = Clouds(u, v, 9, 6, 4, 3);
  constexpr hkvVec3 kPapers[] = {Rgb(196, 186, 160), Rgb(206, 206, 198), Rgb(188, 174, 140),
                                 Rgb(206, 202, 190), Rgb(24, 34, 60),    Rgb(206, 168, 56)};
  constexpr hkvVec3 kInks[] = {Rgb(30, 28, 30), Rgb(30, 90, 60),   Rgb(40, 26, 22),
                               Rgb(40, 44, 70), Rgb(206, 162, 86), Rgb(24, 22, 20)};
  texel.color = kPapers[sheet];
  const hkvVec3 ink = kInks[sheet];
  // The text area lies below the title, as y runs down here: from 0.12 to 0.88 across and from
  // 0.32 to 0.90 down.
  const float inX = (x - 0.12f) / 0.76f, inY = (y - 0.32f) / 0.58f;
  const bool isInside = inX > 0 && inX < 1 && inY > 0 && inY < 1;

  const bool isTitle = std::fabs(y - 0.17f) < 0.05f && std::fabs(x - 0.5f) < 0.36f && Fraction(x * 11) < 0.72f;
  if (isTitle && sheet != 4)
    texel.color = ink;
  float marks = 0;
  if (isInside && (sheet == 0 || sheet == 2))
    marks = GetWriting(inX, inY, sheet == 0 ? 9 : 16, sheet);
  if (isInside && sheet == 1)  // rooms and an escape route
    marks = std::max(Line(Fraction(inX * 3) - 0.5f, 0.02f, 0.02f) * (inY < 0.6f ? 1.0f : 0.0f),
                     Line(inY - 0.6f, 0.012f, 0.01f) + Line(inX - inY, 0.01f, 0.01f));
  // The lines of the table lie where the fraction is 0.5. Adding 0.5 for the ticks makes their
  // cells begin at a line, so a tick stands between lines and its random number holds for the
  // whole field.
  if (isInside && sheet == 3)  // a table with ticks
    marks = std::max(
        {Line(Fraction(inX * 7) - 0.5f, 0.02f, 0.02f), Line(Fraction(inY * 8) - 0.5f, 0.03f, 0.03f),
         0.9f * Line(Fraction(inX * 7 + 0.5f) - Fraction(inY * 8 + 0.5f), 0.05f, 0.05f) *
             (Random(static_cast<int>(inX * 7 + 0.5f), static_cast<int>(inY * 8 + 0.5f)) > 0.6f ? 1.0f : 0.0f)});
  if (sheet == 4)  // an exhibition poster: the clock's dial as a moon over the roof
  {
    // A notice is 30 cm wide and 40 cm high, so x is scaled by 0.75 to keep the dial round.
    const float radius = std::hypot((x - 0.5f) * 0.75f, y - 0.42f), angle = std::atan2(y - 0.42f, x - 0.5f);
    marks =
        std::max({Line(radius - 0.25f, 0.006f, 0.004f),
                  radius < 0.25f && radius > 0.2f ? Line(Fraction(angle * 12 / (2 * kPi)) - 0.5f, 0.05f, 0.03f) : 0,
                  std::fabs(y - 0.82f) < 0.045f && std::fabs(x - 0.5f) < 0.4f && Fraction(x * 9) < 0.7f ? 1.0f : 0.0f,
                  Line(std::hypot((x - 0.5f) * 0.75f, y - 0.42f) - 0.03f, 0.01f, 0.005f)});
  }
  // The fraction jumps back at half the height, which puts the kink into the bolt. Its half width
  // shrinks from 0.11 to 0.01 towards the tip.
  if (sheet == 5 && isInside)  // a lightning symbol
    marks = std::fabs(inX - 0.5f - 0.18f * (Fraction(inY * 2) - 0.5f)) < 0.10f * (1 - inY) + 0.01f ? 1.0f : 0.0f;
  texel.color = Mix(texel.color, ink, 0.85f * Clamp01(marks)) * (0.86f + 0.2f * noise);
  texel.gloss = 0.2f;
}

float GetLandNoise(float u, float latitude)  // computed on the ball, so that the poles have no seam
{
  hkvVec3 place = hkvVec3(std::cos(u * 2 * kPi) * std::cos(latitude), std::sin(u * 2 * kPi) * std::cos(latitude),
                          std::sin(latitude)) *
                      1.7f +
                  hkvVec3(20, 20, 20);
  float sum = 0, weight = 0.5f;
  for (int octave = 0; octave < 6; ++octave, weight /= 2, place *= 2.03f)
  {
    // Makes noise in space from flat noise: two neighbouring layers along z are shifted by 17 per
    // layer, so that they differ, and then blended.
    const float layer = std::floor(place.z), share = Rise(0, 1, place.z - layer);
    sum += weight * Mix(Bumps(place.x + layer * 17, place.y, 4096, 4096, 5),
                        Bumps(place.x + (layer + 1) * 17, place.y, 4096, 4096, 5), share);
  }
  return sum;
}

void PaintGlobe(Texel& texel, float u, float v)  // an old map of an invented world
{
  constexpr float kGirth = 440;
  const float latitude = (0.5f - v) * kPi, land = GetLandNoise(u, latitude);
  // The coast is a lighter strip of shallow water. The factor 1 - isLand ends it where the land
  // begins.
  const float isLand = Rise(0.505f, 0.515f, land), coast = Rise(0.47f, 0.51f, land) * (1 - isLand);
  texel.color = Mix(Rgb(52, 84, 88), Rgb(112, 132, 116), coast);
  texel.color = Mix(texel.color, Mix(Rgb(176, 142, 86), Rgb(120, 104, 62), Rise(0.53f, 0.66f, land)), isLand);
  texel.color *= 1 - 0.5f * Line(land - 0.51f, 0.001f, 0.003f);
  // Distance to the nearest meridian in centimetres on the ball. The cosine accounts for the
  // meridians converging, so lines get wider in the texture towards the poles but keep their width
  // on the globe.
  const float meridian = std::fabs(Fraction(u * 24 + 0.5f) - 0.5f) / 24 * kGirth * std::cos(latitude);
  const float parallel = std::fabs(Fraction(v * 12 + 0.5f) - 0.5f) / 12 * kGirth / 2;
  texel.color *=
      (1 - 0.35f * (1 - Rise(0.2f, 0.5f, std::min(meridian, parallel)))) * (0.85f + 0.25f * Clouds(u, v, 8, 4, 4, 2));
  texel.gloss = 0.6f;
}

constexpr TextureRecipe kPictureTextures[] = {
    {"simp_wall_paint01", 2048, 1024, {400, 200}, PaintPaintings},
    {"simp_room_paper01", 512, 512, {20, 28}, PaintPaper},
    {"simp_wall_notice01", 1024, 512, {90, 80}, PaintNotices},
    {"simp_room_globe01", 1024, 512, {440, 220}, PaintGlobe},
};
}

std::span<const TextureRecipe> GetPictureTextures()
{
  return kPictureTextures;
}
