/*
 * Synthesizes the sound of struck objects by modal synthesis. MakeBlow gives the force of an
 * impact over time, and RingBody sends it through one resonator for each mode of a body from the
 * table and adds up the results. The body sets frequencies, levels and decay times, while the dice
 * make impacts of untuned bodies differ.
 */
#include "Tools/Sounds/Synthesis/Bodies.h"

float ResonantBody::GetDecayTime(float modeFrequency) const
{
  // The decay rates of the material and of the mounting add up, so the result stays below both
  // limits. For "floor", 108 Hz gives 1 / (1.96 + 6.25) = 0.12 s, and the highest mode at 1566 Hz
  // gives 0.03 s.
  return 1 / (loss * modeFrequency / 2.2f + 1 / longestDecay);
}

const ResonantBody* FindBody(std::string_view name)
{
  // clang-format off
  static const ResonantBody kBodies[] = {
    // name        Hz     loss  decay   tilt  variation, ratios
    // Boards on joists
    {"floor",     108,  0.040f, 0.16f,  1.3f, 1, {1, 1.42f, 1.93f, 2.6f, 3.3f, 4.2f, 5.4f, 6.9f, 8.6f, 11.2f, 14.5f}},
    {"door",       74,  0.030f, 0.30f, -0.8f, 1, {1, 1.63f, 2.3f, 2.95f, 3.7f, 4.7f, 5.9f, 7.7f, 9.4f, 12.5f, 16}},
    {"block",     520,  0.020f, 0.12f, -2.0f, 1, {1, 1.51f, 2.76f, 3.9f, 5.4f, 8.93f}},  // hard wood
    {"stone",     310,  0.100f, 0.06f,  0.8f, 1, {1, 1.7f, 2.6f, 4.1f, 6.3f, 9.5f, 13}},
    {"earth",      70,  0.300f, 0.09f, -3.0f, 1, {1, 1.8f, 2.9f, 4.3f}},
    // Stair tread, grate
    {"iron",      165,  0.005f, 0.38f,  0.8f, 1,
     {1, 1.37f, 1.73f, 2.33f, 2.81f, 3.91f, 4.6f, 5.4f, 6.3f, 7.9f, 9.7f, 12.2f, 15.1f}},
    {"steel",    2100,  0.003f, 0.07f, -1.0f, 1, {1, 1.34f, 1.87f, 2.44f, 3.2f, 4.3f, 5.2f}},  // small parts held in a hand
    {"brass",    1250, 0.0012f,  0.6f, -2.5f, 1, {1, 2.76f, 5.4f, 8.93f}},  // free bar, small wheel
    // Armour
    {"plate",     120,  0.006f, 0.35f, -0.7f, 1, {1, 1.73f, 2.33f, 3.91f, 4.11f, 6.3f, 6.71f, 9.3f, 11.6f, 14}},
    {"pane",      340,  0.005f, 0.20f, -0.4f, 1, {1, 1.61f, 2.5f, 2.9f, 4, 5.1f, 6.2f, 8.1f, 10.3f, 13.7f}},
    {"glass",     820, 0.0016f,  1.1f, -2.0f, 1, {1, 2.32f, 4.25f, 6.63f, 9.38f}},  // a bowl
    {"shard",    3000, 0.0020f,  0.2f, -1.5f, 1, {1, 1.73f, 2.33f, 3.91f}},
    {"china",     640, 0.0080f,  0.2f, -0.8f, 1, {1, 1.58f, 2.24f, 2.87f, 3.9f, 5.3f, 7.1f, 9.2f}},
    {"card",      150,  0.150f, 0.08f,  0.5f, 1, {1, 1.5f, 2.2f, 3.1f, 4.4f, 6.2f}},
    {"skin",       62,  0.090f, 0.45f, -2.0f, 1, {1, 1.59f, 2.14f, 2.3f, 2.65f, 2.92f, 3.5f}},
    {"flesh",      96,  0.160f, 0.20f, -0.5f, 1, {1, 1.7f, 2.6f, 3.9f, 5.5f}},
    {"tine",  587.33f, 0.0009f,  2.2f, -8.0f, 0, {1, 1.0016f, 6.27f, 17.55f}},  // D5, bar clamped at one end
    // D3. The modes are hum, prime, tierce, quint and nominal, with doublets that beat.
    {"bell",  146.83f, 0.0011f, 12.0f,  0.0f, 0,
     {0.5f, 1, 1.003f, 1.2f, 1.2045f, 1.5f, 2, 2.004f, 2.51f, 2.66f, 3.01f, 4.16f, 5.43f, 6.8f},
     {-9, -8, -13, -3, -7, -14, 0, -5, -9, -11, -5, -8, -12, -15}},
  };
  // clang-format on
  const auto found = std::ranges::find(kBodies, name, &ResonantBody::name);
  // The table is static, so the pointer stays valid and callers don't own it.
  return found == std::end(kBodies) ? nullptr : found;
}

Wave MakeBlow(float milliseconds)
{
  // With two samples or more the cosine cancels out over the full turn, and the force adds up to
  // 1. A longer blow is thus flatter, not stronger.
  Wave force(std::max<size_t>(2, ToSamples(milliseconds / 1000)));
  const auto length = static_cast<float>(force.size());
  for (size_t i = 0; i < force.size(); ++i)
    force[i] = (1 - std::cos(kFullTurn * (static_cast<float>(i) + 0.5f) / length)) / length;
  return force;
}

// Adds a two-pole resonator. Its input is the change of the force, because that is what moves the air.
static void AddMode(Wave& sound, const Wave& force, float frequency, float decayTime, float gain)
{
  // Multiplied once per sample, the radius reaches -60 dB after exactly the decay time. It must
  // stay below 1, or the mode would never fade, so the decay time has to be positive.
  const float radius = std::pow(kMinus60Db, 1 / (decayTime * kSampleRate));
  const float feedback1 = 2 * radius * std::cos(kFullTurn * frequency / kSampleRate);
  const float feedback2 = -radius * radius;
  // 0 also for i below 0, which wraps around.
  const auto getForce = [&](size_t i) { return i < force.size() ? force[i] : 0; };
  float previous = 0, beforePrevious = 0;
  for (size_t i = 0; i < sound.size(); ++i)
  {
    constexpr float kAgainstDenormals = 1e-20f;
    // The difference over two samples makes a constant force silent. The tiny offset keeps the
    // fading values out of the slow denormal range.
    const float value =
        feedback1 * previous + feedback2 * beforePrevious + getForce(i) - getForce(i - 2) + kAgainstDenormals;
    sound[i] += gain * value;
    beforePrevious = previous;
    previous = value;
  }
}

Wave RingBody(const ResonantBody& body, const Wave& force, float pitch, float decayScale, SoundDice& dice)
{
  // The first ratio has to be the lowest, since the lowest mode rings longest and sets the length
  // for all. The factor 1.1 leaves some room beyond -60 dB.
  const float tail = decayScale * body.GetDecayTime(body.frequency * body.ratios[0] * pitch) * 1.1f;
  Wave sound(force.size() + ToSamples(tail));
  for (size_t mode = 0; mode < body.ratios.size(); ++mode)
  {
    // The dice are rolled even for a variation of 0, which cancels their effect. Changing the
    // number or order of rolls changes all later sounds from the same dice.
    const float frequency =
        body.frequency * pitch * body.ratios[mode] * (1 + 0.012f * body.variation * dice.RollSigned());
    // Stops short of half the sample rate, above which a mode would alias. Leaving the loop relies
    // on ascending ratios.
    if (frequency > kSampleRate * 0.42f)
      break;
    // The tilt counts from the first mode: at -0.8 dB, the fourth one gets -2.4 dB.
    const float level = body.tilt * static_cast<float>(mode) + (mode < body.levels.size() ? body.levels[mode] : 0);
    const float gain = FromDecibels(level) * 0.5f * (1 - 0.55f * body.variation * dice.Roll());
    AddMode(sound, force, frequency, decayScale * body.GetDecayTime(frequency), gain);
  }
  return sound;
}
