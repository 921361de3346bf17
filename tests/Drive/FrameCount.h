#pragma once

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"

#include <algorithm>

// Counts down frames of 1/60 s, which scripts use as their unit of time. The game's own frames may take longer or
// shorter; at least two of them must pass, because some reactions come a frame later.
class FrameCount
{
public:
  explicit FrameCount(int count) : m_Left(static_cast<float>(count)), m_LeastFrames(std::min(count, 2)) {}

  bool IsOver() const { return m_Left < 0.5f && m_LeastFrames <= 0; }
  void CountFrame()  // call this after each frame
  {
    constexpr float kFramesPerSecond = 60.0f;
    m_Left -= kFramesPerSecond * Vision::GetTimer()->GetUnslowedTimeDifference();
    --m_LeastFrames;
  }

private:
  float m_Left;
  int m_LeastFrames;
};
