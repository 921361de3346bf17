#pragma once

#include "Engine/Base/Utf8.h"

#include <algorithm>

// Returns the seconds that a player needs to notice and read a text.
inline float EstimateReadingTime(std::string_view text)
{
  constexpr float kSecondsPerCharacter = 0.045f, kLeastSeconds = 0.8f;
  const auto characters = std::ranges::count_if(text, [](char byte) { return !VIsContinuationByte(byte); });
  return static_cast<float>(characters) * kSecondsPerCharacter + kLeastSeconds;
}
