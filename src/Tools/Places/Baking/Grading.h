#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// Colour tables that give each room its mood. They are looked up by the gamma-encoded brightness of a picture whose
// window reaches from 0 to kGradingWindow, and hold the curve of film, so that lamps fade softly into white.
inline constexpr float kGradingWindow = 4;
inline constexpr int kGradingSide = 32;

struct Grading
{
  const char* name;
  std::vector<uint8_t> pixels;  // red fastest, then green, then blue
};
std::vector<Grading> MakeGradings();
