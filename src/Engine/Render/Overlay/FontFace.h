#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// A glyph's coverage bitmap, 0 to 255 a pixel, top row first.
struct VLetterPicture
{
  int width = 0;
  int height = 0;
  int left = 0;  // distance from the pen position to the bitmap's left edge
  int top = 0;   // height of the bitmap's top edge above the baseline
  std::vector<uint8_t> coverage;
};

// A monospaced typeface. Sizes are in pixels.
class IVFontFace
{
public:
  struct Metrics
  {
    int advance = 0;   // pen advance for each glyph
    int ascender = 0;  // distance from the top of a line to its baseline
    int lineHeight = 0;
  };

  virtual ~IVFontFace() = default;
  virtual Metrics GetMetrics(int size) = 0;
  virtual VLetterPicture DrawLetter(uint32_t letter, int size) = 0;
};

std::unique_ptr<IVFontFace> VOpenFontFace(const char* path);  // null if the file is not a font
std::unique_ptr<IVFontFace> VMakeDotFontFace();               // a built-in ASCII bitmap font
