/*
 * Computes the echoes of a room with a feedback delay network. A sample passes the diffuser of its
 * side and enters eight of the sixteen delay lines, whose outputs are mixed and written back, so
 * that the sound circulates and fades. The room's size sets the delays, its decay and brightness
 * the loss in a pass. Reverberate builds its filters anew, so calls share no state.
 */
#include "Tools/Sounds/Synthesis/Reverb.h"

#include <array>

namespace
{
constexpr ReverbRoom kRooms[] = {{"outs", 24, 0.9f, 2200, 0.9f}, {"room", 6, 0.45f, 4500, 0.6f},
                                 {"hall", 16, 1.9f, 3200, 0.4f}, {"corr", 5, 0.9f, 3800, 0.7f},
                                 {"stai", 8, 1.5f, 4200, 0.5f},  {"bath", 4, 1.1f, 7000, 0.5f},
                                 {"dome", 24, 3.4f, 2800, 0.3f}, {"music", 21, 2.4f, 3600, 0.25f}};

constexpr int kDelayCount = 16;
constexpr size_t kModulationStep = 32;  // samples
constexpr float kSpeedOfSound = 343;    // metres a second

// Four all-pass filters in a row. They spread a click over a short time.
class Diffuser
{
public:
  // The side, 0 or 1, lengthens the delays a little, so that left and right get different echoes.
  // In a 4 m room the first line has 46 samples for side 0 and 53 for side 1.
  Diffuser(float crossingTime, float side)
  {
    for (size_t i = 0; i < m_Lines.size(); ++i)
      m_Lines[i].resize(
          std::max<size_t>(3, ToSamples(crossingTime * (0.09f + 0.1f * static_cast<float>(i) + 0.013f * side))));
  }

  float Step(float sample)
  {
    for (size_t i = 0; i < m_Lines.size(); ++i)
    {
      // The slot holds the oldest sample until the new one replaces it, so the length of the line
      // is the delay. Both factors must stay equal, or the filter would colour the sound.
      float& stored = m_Lines[i][m_Positions[i]];
      const float output = stored - 0.6f * sample;
      stored = sample + 0.6f * output;
      sample = output;
      m_Positions[i] = m_Positions[i] + 1 == m_Lines[i].size() ? 0 : m_Positions[i] + 1;
    }
    return sample;
  }

private:
  std::array<Wave, 4> m_Lines;
  std::array<size_t, 4> m_Positions = {};
};

// One delay line of the feedback network. Its length varies by a few samples. Otherwise held notes would ring like a
// pipe.
class DelayLine
{
public:
  DelayLine(const ReverbRoom& room, int index, float loopSeconds)
  {
    const auto rank = static_cast<float>(index);
    const float spread = (rank + 0.37f * static_cast<float>(index % 3)) / kDelayCount;
    // The delays grow with the index, in a 4 m room from 11.7 to 33.7 ms.
    const float seconds = room.size / kSpeedOfSound * std::pow(3.1f, spread);
    // The 16 spare samples make up for the 2 to 14 samples that Modulate takes away.
    m_Samples.resize((ToSamples(seconds) | 1) + 16);
    // The gains of the passes multiply to 0.001 after the decay time. A delay of 0.1 s and a decay
    // of 1 s give 0.001 to the power of 0.1, or 0.5.
    m_Gain = std::pow(kMinus60Db, seconds / room.decay);
    // Short lines use their damper more often, so each pass damps less.
    m_Damping = 1 - std::pow(1 - std::exp(-kFullTurn * room.brightness / kSampleRate), std::min(1.0f, seconds * 12));
    m_Phase = rank * 1.7f;
    m_Rate = 0.31f + 0.05f * rank;
    // Makes a whole number of turns fit into the loop: with 10 s, 0.31 Hz becomes 0.3 Hz.
    if (loopSeconds > 0)
      m_Rate = std::round(m_Rate * loopSeconds) / loopSeconds;
  }

  void Modulate()
  {
    m_Phase = std::fmod(m_Phase + kFullTurn * m_Rate * kModulationStep / kSampleRate, kFullTurn);
    const float shortening = 8 + 6 * std::sin(m_Phase);
    m_ReadOffset = static_cast<size_t>(shortening);
    m_ReadFraction = shortening - static_cast<float>(m_ReadOffset);
  }

  float Read()
  {
    const size_t at = Wrap(m_Position + m_ReadOffset);
    const float sample = m_Samples[at] * (1 - m_ReadFraction) + m_Samples[Wrap(at + 1)] * m_ReadFraction;
    m_Damped = sample * (1 - m_Damping) + m_Damped * m_Damping;
    return m_Damped * m_Gain;
  }

  void Write(float sample)
  {
    m_Samples[m_Position] = sample;
    m_Position = Wrap(m_Position + 1);
  }

private:
  size_t Wrap(size_t index) const { return index < m_Samples.size() ? index : index - m_Samples.size(); }

  Wave m_Samples;
  size_t m_Position = 0;
  float m_Gain;
  float m_Damping;
  float m_Damped = 0;
  float m_Phase;
  float m_Rate;  // Hz; rate of the modulation
  size_t m_ReadOffset = 0;
  float m_ReadFraction = 0;
};
}

const ReverbRoom* FindRoom(std::string_view name)
{
  const auto found = std::ranges::find(kRooms, name, &ReverbRoom::name);
  return found == std::end(kRooms) ? nullptr : found;
}

StereoWave Reverberate(const Wave& left, const Wave& right, const ReverbRoom& room, float tailSeconds,
                       float loopSeconds)
{
  StereoWave echoes(std::max(left.size(), right.size()) + ToSamples(tailSeconds));
  Diffuser diffusers[] = {{room.size / kSpeedOfSound, 0}, {room.size / kSpeedOfSound, 1}};
  std::vector<DelayLine> lines;
  for (int i = 0; i < kDelayCount; ++i)
    lines.emplace_back(room, i, loopSeconds);

  for (size_t at = 0; at < echoes.GetLength(); ++at)
  {
    // Keeps the fading feedback away from denormal numbers, which are slow to compute with.
    constexpr float kAgainstDenormals = 1e-20f;
    const float input[] = {diffusers[0].Step(at < left.size() ? left[at] + kAgainstDenormals : kAgainstDenormals),
                           diffusers[1].Step(at < right.size() ? right[at] + kAgainstDenormals : kAgainstDenormals)};
    if (at % kModulationStep == 0)
      std::ranges::for_each(lines, &DelayLine::Modulate);
    float outputs[kDelayCount], sum = 0, wet[2] = {};
    // All lines are read before one is written, because the reflection needs the sum of all
    // outputs.
    for (size_t i = 0; i < kDelayCount; ++i)
      sum += outputs[i] = lines[i].Read();
    for (size_t i = 0; i < kDelayCount; ++i)
    {
      // A Householder reflection, which preserves the energy.
      lines[i].Write(input[i & 1] + outputs[i] - sum * 2 / kDelayCount);
      wet[i & 1] += i & 2 ? -outputs[i] : outputs[i];
    }
    echoes.left[at] = 0.3f * (wet[0] + room.earlyShare * input[0]);
    echoes.right[at] = 0.3f * (wet[1] + room.earlyShare * input[1]);
  }
  return echoes;
}
