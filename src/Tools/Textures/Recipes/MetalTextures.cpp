/*
 * Computes metal surfaces from formulas: a painter receives a texel with its position u, v in the
 * tile and sets colour, height, gloss or alpha from noise and from distances to edges. The table
 * at the end ties the painters to names, resolutions and real sizes in centimetres, and
 * GetMetalTextures hands it out. Painters keep no state between calls. Lengths inside a painter
 * have to agree with the size in the table, as the 23 of the slats does.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
void PaintIron(Texel& texel, float u, float v)  // hammered iron, with black paint worn to rust
{
  const float noise = Clouds(u, v, 8, 8, 4, 3), dent = Rise(0, 0.9f, FindStone(u, v, 14, 14, 0.9f, 2).distance);
  const float rust = Rise(0.62f, 0.78f, Clouds(u, v, 6, 6, 5, 17));
  texel.height = 0.05f * dent + 0.02f * noise;
  texel.color = Mix(Mix(Rgb(44, 46, 50), Rgb(66, 66, 68), noise * 0.7f), Rgb(92, 56, 36), 0.5f * rust);
  // Full rust takes away 70 % of the gloss, so that 0.55 falls to 0.165 before the noise is
  // applied.
  texel.gloss = 0.55f * (1 - 0.7f * rust) * (0.7f + 0.5f * noise);
}

void PaintGrate(Texel& texel, float u, float v)  // ten bars and three cross bars in a tile
{
  // Both distances are in centimetres from the middle of a gap. A cell is 6 cm wide, so toGap runs
  // from 0 to 3, and the threshold near 2 leaves a bar 2 cm wide. Bars lie on the cell borders, so
  // one is split evenly by the tile's edge and still fits its neighbour.
  const float toGap = std::fabs(Fraction(u * 10) - 0.5f) * 6, toCross = std::fabs(Fraction(v * 3) - 0.5f) * 20;
  const float bar = std::max(Rise(1.9f, 2.1f, toGap), Rise(8.9f, 9.1f, toCross));
  texel.alpha = bar;
  texel.color = Mix(Rgb(40, 42, 44), Rgb(78, 72, 66), Clouds(u, v, 16, 16, 3, 1));
  texel.height = 0.3f * bar;
}

void PaintMetal(Texel& texel, float u, float v, const hkvVec3& clean, const hkvVec3& aged, float age)
{
  const float noise = Clouds(u, v, 5, 5, 5, 3), brushed = Bumps(u * 12, v * 300, 12, 300, 5);
  // Age is the upper limit of the patina: brass with 0.38 keeps a gloss of at least 0.95 - 0.19 =
  // 0.76.
  const float patina = age * Rise(0.35f, 0.8f, noise);
  texel.color = Mix(clean, aged, patina) * (0.94f + 0.10f * brushed);
  texel.height = 0.004f * brushed + 0.01f * noise;
  texel.gloss = 0.95f - 0.5f * patina;
}
void PaintBrass(Texel& texel, float u, float v)
{
  PaintMetal(texel, u, v, Rgb(200, 150, 78), Rgb(126, 86, 44), 0.38f);
}
void PaintGilt(Texel& texel, float u, float v)  // gold leaf over red ground
{
  PaintMetal(texel, u, v, Rgb(208, 156, 70), Rgb(120, 58, 32), 0.30f);
}

// Paints the galvanised slats of the shutter. They are 23 cm wide and have a groove in the middle.
void PaintSlats(Texel& texel, float u, float v)
{
  constexpr float kSlat = 23;
  const float up = Fraction(v) * kSlat, toGroove = std::fabs(up - kSlat / 2), toEdge = std::min(up, kSlat - up);
  const float dirt = Clouds(u, v, 6, 2, 5, 5);
  texel.color = Mix(Rgb(96, 100, 104), Rgb(128, 130, 130), Clouds(u, v, 24, 6, 3, 2)) * (0.7f + 0.4f * dirt);
  texel.color *= Mix(0.35f, 1, Rise(0, 0.9f, toEdge));
  // The slat reaches its full height 2.5 cm from the edge. The groove then takes 0.4 away, which
  // leaves 0.2 at its bottom.
  texel.height = 0.6f * Rise(0, 2.5f, toEdge) - 0.4f * (1 - Rise(0.5f, 1.8f, toGroove));
  texel.gloss = 0.35f + 0.4f * dirt;
}

constexpr hkvVec3 kIvory = Rgb(226, 214, 184), kIvoryShade = Rgb(198, 182, 146), kInk = Rgb(22, 18, 20),
                  kGiltColor = Rgb(188, 138, 62);

// The Roman numerals consist of thin and thick strokes. They stand on their ring with the feet inwards.
constexpr const char* kHours[12] = {"XII", "I", "II", "III", "IIII", "V", "VI", "VII", "VIII", "IX", "X", "XI"};

float GetLetterWidth(char letter)
{
  return letter == 'I' ? 0.036f : 0.088f;
}

// Returns the distance to the strokes of a letter. "across" is measured from the letter's middle. "up" is -1 at the
// feet and 1 at the top.
float GetLetterDistance(char letter, float across, float up)
{
  constexpr float kThin = 0.006f, kThick = 0.012f;
  // A negative distance means inside the stroke. The serifs cover 92 % of the letter's width, so
  // those of neighbours nearly touch.
  if (std::fabs(up) > 0.92f && std::fabs(across) < GetLetterWidth(letter) * 0.46f)
    return -1;  // serifs
  if (letter == 'I')
    return std::fabs(across) - kThick;
  // The strokes of the V meet at the feet, where up + 1 is 0, and are 0.03 from the middle at the
  // top. The left one is thick.
  if (letter == 'V')
    return std::min(std::fabs(across + 0.015f * (up + 1)) - kThick, std::fabs(across - 0.015f * (up + 1)) - kThin);
  return std::min(std::fabs(across - 0.030f * up) - kThin, std::fabs(across + 0.030f * up) - kThick);
}

float GetNumeral(float radius, float angle)
{
  // The angle runs from -pi to pi, so nearest can be negative. Nine o'clock gives -3, which Wrap
  // has to turn into 9, the index of "IX".
  const float place = angle / (2 * kPi) * 12, nearest = std::floor(place + 0.5f);
  const float across = (place - nearest) * 2 * kPi / 12 * radius, up = (radius - 0.70f) / 0.09f;
  if (std::fabs(up) > 1)
    return 0;
  const char* letters = kHours[Wrap(static_cast<int>(nearest), 12)];
  float width = 0;
  for (const char* letter = letters; *letter; ++letter)
    width += GetLetterWidth(*letter);
  // Letters are laid out from -width / 2, which centres the numeral on its hour. "XII" is 0.16
  // wide and starts at -0.08.
  float ink = 0, left = -width / 2;
  for (const char* letter = letters; *letter; left += GetLetterWidth(*letter++))
    ink =
        std::max(ink, 1 - Rise(0, 0.003f, GetLetterDistance(*letter, across - left - GetLetterWidth(*letter) / 2, up)));
  return ink;
}

hkvVec3 GetDialCenter(float u, float v, float radius, float angle, float noise)
{
  // Two waves with opposite signs cross wherever the cosine is 0, which makes a braid between the
  // radii 0.30 and 0.50.
  const float wave = 0.10f * std::cos(12 * angle);
  const float lines = std::max({Line(radius - 0.40f - wave, 0.004f, 0.005f),
                                Line(radius - 0.40f + wave, 0.004f, 0.005f), Line(radius - 0.53f, 0.006f, 0.004f)});
  hkvVec3 color = Mix(Mix(Rgb(24, 40, 58), Rgb(38, 58, 78), noise), kGiltColor, lines);
  const Stone star = FindStone(u, v, 40, 40, 0.9f, 8);
  if (Random(star.id, 2) > 0.7f && radius > 0.1f && radius < 0.3f)
    color = Mix(color, Rgb(226, 206, 160), 1 - Rise(0.1f, 0.2f, star.distance));
  return color;
}

void PaintDial(Texel& texel, float u, float v)  // the dial of the great clock; its corners are brass
{
  // The swapped arguments of atan2 put angle 0 at the top and let it grow clockwise, as the hours
  // do.
  const float x = u * 2 - 1, y = 1 - v * 2, radius = std::hypot(x, y), angle = std::atan2(x, y);
  const float noise = Clouds(u, v, 5, 5, 5, 3);
  // Length of the arc to the nearest minute mark. Multiplying by the radius gives the marks
  // parallel sides instead of wedges.
  const float toMinute = std::fabs(Fraction(angle / (2 * kPi) * 60 + 0.5f) - 0.5f) * 2 * kPi / 60 * radius;
  float ink = GetNumeral(radius, angle);
  if (radius > 0.845f && radius < 0.905f)
    ink = std::max(ink, 1 - Rise(0.004f, 0.008f, toMinute));
  ink = std::max({ink, Line(radius - 0.84f, 0.003f, 0.004f), Line(radius - 0.91f, 0.003f, 0.004f)});

  texel.color = Mix(Mix(kIvoryShade, kIvory, noise), kInk, ink * 0.93f);
  texel.height = 0.1f * ink;
  // The centre and the corners replace the colour painted so far, so they have to come after the
  // ink. The numerals begin at 0.61 and stay clear of both.
  if (radius < 0.56f)
    texel.color = GetDialCenter(u, v, radius, angle, noise);
  if (radius > 0.93f)
    texel.color = kGiltColor * (0.7f + 0.5f * noise);
}

constexpr TextureRecipe kMetalTextures[] = {
    {"meta_stai_iron01", 512, 512, {60, 60}, PaintIron},
    {"meta_room_grate01", 512, 512, {60, 60}, PaintGrate, TextureRecipe::CutOut},
    {"meta_room_brass01", 512, 512, {50, 50}, PaintBrass},
    {"meta_room_gilt01", 512, 512, {50, 50}, PaintGilt},
    {"meta_hall_slats01", 512, 64, {200, 23}, PaintSlats},
    {"meta_room_dial01", 1024, 1024, {100, 100}, PaintDial},
};
}

// The span refers to a constant array with static lifetime, so it stays valid after the return.
std::span<const TextureRecipe> GetMetalTextures()
{
  return kMetalTextures;
}
