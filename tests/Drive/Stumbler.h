#pragma once

#include <random>

// Chooses frame times. With stumbles they are as on a busy machine: each one differs from the last, and now and then a
// single frame takes much longer than the others.
class Stumbler
{
public:
  Stumbler(float frameTime, bool stumbles, unsigned int seed)
      : m_FrameTime(frameTime),
        m_Stumbles(stumbles),
        m_Random(seed)
  {}

  float ChooseFrameTime()  // seconds
  {
    constexpr int kFramesBetweenStumbles = 50;  // on average
    if (!m_Stumbles)
      return m_FrameTime;
    const bool isLong = std::uniform_int_distribution(1, kFramesBetweenStumbles)(m_Random) == 1;
    return isLong ? ChooseBetween(0.1f, 0.25f) : m_FrameTime * ChooseBetween(0.5f, 1.5f);
  }

private:
  float ChooseBetween(float low, float high) { return std::uniform_real_distribution(low, high)(m_Random); }

  float m_FrameTime;
  bool m_Stumbles;
  std::mt19937 m_Random;
};
