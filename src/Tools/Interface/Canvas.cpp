/*
 * Does the pixel arithmetic on premultiplied colours: it lays one canvas over another or takes it
 * out, blurs, halves for mip levels, and converts to and from bytes. Bytes carry straight alpha,
 * so FromBytes multiplies it in and ToBytes divides it out again. The blur and the halving read
 * neighbours through AtClamped, which repeats the edge pixels.
 */
#include "Tools/Interface/Canvas.h"

#include <algorithm>

Canvas::Canvas(int width, int height) : m_Width(width), m_Height(height), m_Pixels(static_cast<size_t>(width * height))
{}

const hkvVec4& Canvas::AtClamped(int x, int y) const
{
  return At(std::clamp(x, 0, m_Width - 1), std::clamp(y, 0, m_Height - 1));
}

void Canvas::Blend(const Canvas& layer)
{
  // The index runs over this canvas and reads the same index in the layer, so both need the same
  // width and height.
  for (size_t i = 0; i < m_Pixels.size(); ++i)
    m_Pixels[i] = m_Pixels[i] * (1.0f - layer.m_Pixels[i].w) + layer.m_Pixels[i];
}

void Canvas::Erase(const Canvas& layer)
{
  for (size_t i = 0; i < m_Pixels.size(); ++i)
    m_Pixels[i] = m_Pixels[i] * (1.0f - layer.m_Pixels[i].w);
}

// Blurs with three box filters in each direction, which come close to a Gaussian.
void Canvas::Blur(float sigma)
{
  // A sigma of 4 gives 8 / 2 = 4, so a box 9 pixels wide. The lower limit of 1 means that even a
  // tiny sigma blurs a little.
  const int radius = std::max(1, static_cast<int>(sigma * 1.88f + 0.5f) / 2);
  for (int pass = 0; pass < 3; ++pass)
  {
    BoxBlur(radius, 1, 0);
    BoxBlur(radius, 0, 1);
  }
}

void Canvas::BoxBlur(int radius, int stepX, int stepY)
{
  // The sums must read unblurred pixels, while the loop overwrites this canvas.
  const Canvas source = *this;
  for (int y = 0; y < m_Height; ++y)
    for (int x = 0; x < m_Width; ++x)
    {
      hkvVec4 sum;
      for (int i = -radius; i <= radius; ++i)
        sum = sum + source.AtClamped(x + i * stepX, y + i * stepY);
      At(x, y) = sum * (1.0f / static_cast<float>(2 * radius + 1));
    }
}

Canvas Canvas::MakeHalfSize() const
{
  // An odd size rounds down, so 5 pixels become 2 and the last column is dropped. A side of 1
  // stays 1, where AtClamped reads the same pixel twice.
  Canvas half(std::max(m_Width / 2, 1), std::max(m_Height / 2, 1));
  for (int y = 0; y < half.m_Height; ++y)
    for (int x = 0; x < half.m_Width; ++x)
      half.At(x, y) = (AtClamped(2 * x, 2 * y) + AtClamped(2 * x + 1, 2 * y) + AtClamped(2 * x, 2 * y + 1) +
                       AtClamped(2 * x + 1, 2 * y + 1)) *
                      0.25f;
  return half;
}

std::vector<uint8_t> Canvas::ToBytes() const
{
  // Alpha below this rounds to the byte 0.
  constexpr float kLeastAlpha = 0.5f / 255.0f;
  constexpr int kBleedRadius = 3;  // enough for a compression block
  const auto toByte = [](float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255.0f + 0.5f); };
  std::vector<uint8_t> bytes;
  bytes.reserve(m_Pixels.size() * 4);
  for (int y = 0; y < m_Height; ++y)
    for (int x = 0; x < m_Width; ++x)
    {
      hkvVec4 sum = At(x, y);
      // Searches square rings of growing radius until enough alpha is found. The four terms walk
      // the four sides, and i stops before radius so that no corner counts twice: radius 1 adds 8
      // pixels.
      for (int radius = 1; radius <= kBleedRadius && sum.w < kLeastAlpha; ++radius)
        for (int i = -radius; i < radius; ++i)
          sum = sum + AtClamped(x + i, y - radius) + AtClamped(x + radius, y + i) + AtClamped(x - i, y + radius) +
                AtClamped(x - radius, y - i);
      // The sum is premultiplied, so dividing by its alpha gives an average in which opaque
      // neighbours weigh more. Without any alpha nearby the colour is black.
      const hkvVec4 color = sum * (sum.w > 0.0f ? 1.0f / sum.w : 0.0f);
      // Alpha comes from the pixel itself, so the borrowed colour doesn't change the shape.
      bytes.insert(bytes.end(), {toByte(color.x), toByte(color.y), toByte(color.z), toByte(At(x, y).w)});
    }
  return bytes;
}

Canvas Canvas::FromBytes(std::span<const uint8_t> bytes, int width, int height)
{
  Canvas canvas(width, height);
  for (size_t i = 0; i < canvas.m_Pixels.size(); ++i)
  {
    const uint8_t* pixel = &bytes[i * 4];
    // Scales to 0 to 1 and premultiplies in one step: the bytes 255, 0, 0, 51 become red 0.2 and
    // alpha 0.2.
    canvas.m_Pixels[i] = hkvVec4(pixel[0], pixel[1], pixel[2], 255.0f) * (pixel[3] / (255.0f * 255.0f));
  }
  return canvas;
}
