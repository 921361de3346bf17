#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// The colour-grading tables that give each room its mood. They are indexed by gamma-encoded colour for an exposure
// range of 0 to kGradingWindow, and include a filmic curve so that lamps roll off softly to white.
inline constexpr float kGradingWindow = 4;
inline constexpr int kGradingSide = 32;

struct Grading
{
  const char* name;
  std::vector<uint8_t> pixels;  // red varies fastest, then green, then blue
};
std::vector<Grading> MakeGradings();
