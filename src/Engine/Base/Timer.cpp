/*
 * Turns the clock time between calls of Update into a limited, optionally slowed frame time, and
 * adds it up as game time.
 */
#include "Engine/Base/Timer.h"

#include <algorithm>
#include <chrono>

constexpr float kLongestDifference = 0.25f;
constexpr float kFirstDifference = 1.0f / 60.0f;

double VGetClock()
{
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

VFrameTimer::VFrameTimer() : m_LastClock(VGetClock()) {}

void VFrameTimer::SetSlowMotionScale(float scale)
{
  if (scale >= 0.0f)  // a negative scale would let time run backwards
    m_Scale = scale;
}

void VFrameTimer::Update()
{
  const double clock = VGetClock();
  const float elapsed = m_Restarted ? kFirstDifference : static_cast<float>(clock - m_LastClock);
  // A hitch of 2 s counts as 0.25 s; a fixed step replaces the clock and isn't capped.
  m_UnslowedDifference = m_FixedStep > 0.0f ? m_FixedStep : std::min(elapsed, kLongestDifference);
  m_LastClock = clock;
  // The flag is initially set, so the first update also uses 1/60 s.
  m_Restarted = false;
  m_Difference = m_SlowMotion ? m_UnslowedDifference * m_Scale : m_UnslowedDifference;
  m_Time += m_Difference;
}

void VFrameTimer::Restart()
{
  m_Restarted = true;
}
