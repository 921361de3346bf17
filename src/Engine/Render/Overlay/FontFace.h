#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// One letter as coverage, 0 to 255 a pixel, rows from the top.
struct VLetterPicture
{
  int width = 0;
  int height = 0;
  int left = 0;  // from the pen to the picture's left border
  int top = 0;   // from the baseline up to its upper border
  std::vector<uint8_t> coverage;
};

// A typeface whose letters all have the same width. Sizes are in pixels.
class IVFontFace
{
public:
  struct Metrics
  {
    int advance = 0;   // from letter to letter
    int ascender = 0;  // from the top of a line to its baseline
    int lineHeight = 0;
  };

  virtual ~IVFontFace() = default;
  virtual Metrics GetMetrics(int size) = 0;
  virtual VLetterPicture DrawLetter(uint32_t letter, int size) = 0;
};

std::unique_ptr<IVFontFace> VOpenFontFace(const char* path);  // null when the file is no font
std::unique_ptr<IVFontFace> VMakeDotFontFace();               // coarse ASCII letters that need no file
