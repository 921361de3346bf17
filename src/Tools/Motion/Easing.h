#pragma once

#include "Engine/Animation/Transform.h"

#include <algorithm>
#include <numbers>

namespace Motion
{
inline constexpr float kPi = std::numbers::pi_v<float>;

// Rises from 0 to 1 with a level start and end. The argument is clamped.
inline float Smooth(float u)
{
  u = std::clamp(u, 0.0f, 1.0f);
  return u * u * (3.0f - 2.0f * u);
}

inline float Smoother(float u)
{
  u = std::clamp(u, 0.0f, 1.0f);
  return u * u * u * (u * (6.0f * u - 15.0f) + 10.0f);
}

// Rises from 0 at the start to 1 at the peak, and falls to 0 at the end.
inline float Bell(float time, float start, float peak, float end)
{
  return time < peak ? Smooth((time - start) / (peak - start)) : 1.0f - Smooth((time - peak) / (end - peak));
}

template <typename T>
T Mix(const T& from, const T& to, float weight)
{
  return from + (to - from) * weight;
}

// Returns the smallest value between the two that fulfils the condition, or "high" if none does. The condition must
// stay true above that value.
template <typename Condition>
float FindLowest(float low, float high, Condition holds)
{
  if (high <= low || holds(low))
    return low;
  for (int step = 0; step < 14; ++step)
  {
    const float middle = (low + high) * 0.5f;
    (holds(middle) ? high : low) = middle;
  }
  return high;
}

// Rotations in degrees about the character's axes.
inline hkvQuat LeanRight(float degrees)
{
  return hkvQuat::FromAxisAndAngle({1, 0, 0}, degrees);
}
inline hkvQuat LeanForward(float degrees)
{
  return hkvQuat::FromAxisAndAngle({0, 1, 0}, degrees);
}
inline hkvQuat TurnLeft(float degrees)
{
  return hkvQuat::FromAxisAndAngle({0, 0, 1}, degrees);
}
inline hkvQuat Orient(float lean, float side, float turn)
{
  return TurnLeft(turn) * LeanForward(lean) * LeanRight(side);
}
}
