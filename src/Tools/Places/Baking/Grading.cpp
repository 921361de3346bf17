/*
 * Computes a colour lookup table of 32 x 32 x 32 entries for each mood. MakeGradings turns an
 * entry's index into an encoded colour, Grade exposes its channels, tints them, adjusts the
 * saturation and lifts the blacks, and the outcome is stored as RGBA bytes. All looks share this
 * path and differ just in their row of constants.
 */
#include "Tools/Places/Baking/Grading.h"

#include "Tools/Textures/Recipe.h"

namespace
{
struct Mood
{
  const char* name;
  float exposure;
  hkvVec3 shadows;  // tint
  hkvVec3 lights;
  float saturation;
  float contrast;
  hkvVec3 blacks;  // darkest colour, to which black is lifted
};

constexpr Mood kMoods[] = {
    {"cg_yard", 2.3f, {0.80f, 0.96f, 1.28f}, {1.06f, 1, 0.90f}, 0.92f, 1.06f, {0.010f, 0.016f, 0.030f}},
    {"cg_foyer", 2.0f, {0.98f, 0.95f, 1.02f}, {1.08f, 1, 0.84f}, 1.04f, 1.10f, {0.012f, 0.009f, 0.007f}},
    {"cg_garden", 2.2f, {0.82f, 1.08f, 0.96f}, {1.02f, 0.97f, 1.08f}, 1.05f, 1.08f, {0.0084f, 0.0168f, 0.0126f}},
    {"cg_gallery", 2.2f, {0.78f, 1.00f, 1.16f}, {1.05f, 1, 0.91f}, 1.08f, 1.10f, {0.0048f, 0.012f, 0.0156f}},
    {"cg_clock", 2.0f, {0.92f, 0.99f, 1.10f}, {1.06f, 1, 0.88f}, 1.02f, 1.08f, {0.008f, 0.009f, 0.011f}},
    // Special vision modes
    // Dark and cool, so that the red of the living stands out
    {"cg_vampirevision", 1.2f, {0.90f, 0.74f, 1.20f}, {0.96f, 0.88f, 1.04f}, 0.40f, 1.05f, {0.012f, 0.008f, 0.018f}},
};

float Expose(float encoded, const Mood& mood)
{
  constexpr float kGamma = 2.2f, kContrastPower = 2.5f;
  const float light = std::pow(encoded, kGamma) * kGradingWindow * mood.exposure;
  const float film = std::pow(1 - std::exp(-light), 1 / kGamma);
  // Contrast 1 keeps the film value; 1.10 mixes in a quarter of the Rise curve.
  return Mix(film, Rise(0, 1, film), (mood.contrast - 1) * kContrastPower);
}

hkvVec3 Grade(const hkvVec3& encoded, const Mood& mood)
{
  constexpr hkvVec3 kBrightness(0.30f, 0.59f, 0.11f);
  hkvVec3 color(Expose(encoded.x, mood), Expose(encoded.y, mood), Expose(encoded.z, mood));
  color = Scale(color, Mix(mood.shadows, mood.lights, Rise(0.10f, 0.70f, color.Dot(kBrightness))));
  const float grey = color.Dot(kBrightness);
  // Saturation above 1 pushes channels away from grey, even out of 0..1. The lift fades with
  // brightness: grey 0.5 gets a quarter of it.
  return Mix(hkvVec3(grey, grey, grey), color, mood.saturation) + mood.blacks * ((1 - grey) * (1 - grey));
}
}

std::vector<Grading> MakeGradings()
{
  std::vector<Grading> gradings;
  for (const Mood& mood : kMoods)
  {
    Grading grading{mood.name, {}};
    for (int i = 0; i < kGradingSide * kGradingSide * kGradingSide; ++i)
    {
      // The remainder wraps the step: index 33 gives red 1/31, green 1/31 and blue 0.
      const auto getShare = [](int step) { return static_cast<float>(step % kGradingSide) / (kGradingSide - 1); };
      const hkvVec3 color =
          Grade({getShare(i), getShare(i / kGradingSide), getShare(i / kGradingSide / kGradingSide)}, mood);
      // The clamp must come before the cast, which is undefined for values that don't fit a byte.
      for (const float channel : {color.x, color.y, color.z, 1.0f})
        grading.pixels.push_back(static_cast<uint8_t>(Clamp01(channel) * 255 + 0.5f));
    }
    gradings.push_back(std::move(grading));
  }
  return gradings;
}
