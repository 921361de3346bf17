#pragma once

#include "Engine/Base/Math/Vector.h"

#include <cstdint>
#include <span>
#include <vector>

// A picture of premultiplied red, green, blue and alpha from 0 to 1. Colours are blended as they are stored,
// gamma-encoded, because the game blends its interface like this.
class Canvas
{
public:
  Canvas() = default;
  Canvas(int width, int height);  // a transparent canvas

  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  hkvVec4& At(int x, int y) { return m_Pixels[static_cast<size_t>(y * m_Width + x)]; }
  const hkvVec4& At(int x, int y) const { return m_Pixels[static_cast<size_t>(y * m_Width + x)]; }
  const hkvVec4& AtClamped(int x, int y) const;  // nearest pixel inside the canvas

  void Blend(int x, int y, const hkvVec4& color) { At(x, y) = At(x, y) * (1.0f - color.w) + color; }
  void Blend(const Canvas& layer);  // blends a layer of the same size on top
  void Erase(const Canvas& layer);  // removes the layer's alpha from the canvas
  void Blur(float sigma);           // pixels

  Canvas MakeHalfSize() const;  // the next mip level
  // Returns four bytes a pixel, not premultiplied. Transparent pixels get the colour of their neighbours, so that
  // filtering and block compression cause no dark fringes.
  std::vector<uint8_t> ToBytes() const;
  static Canvas FromBytes(std::span<const uint8_t> bytes, int width, int height);

private:
  void BoxBlur(int radius, int stepX, int stepY);

  int m_Width = 0;
  int m_Height = 0;
  std::vector<hkvVec4> m_Pixels;
};
