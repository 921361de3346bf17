#pragma once

#include <cstdint>

class VArchive;

// A colour of four bytes, in memory blue, green, red, alpha: as a number 0xAARRGGBB.
struct VColorRef
{
  uint8_t b = 0;
  uint8_t g = 0;
  uint8_t r = 0;
  uint8_t a = 255;

  constexpr VColorRef() = default;
  // Components range from 0 to 255; larger values are truncated to their low 8 bits.
  constexpr VColorRef(int red, int green, int blue, int alpha = 255)
      : b(static_cast<uint8_t>(blue)),
        g(static_cast<uint8_t>(green)),
        r(static_cast<uint8_t>(red)),
        a(static_cast<uint8_t>(alpha))
  {}

  bool operator==(const VColorRef&) const = default;

  void Serialize(VArchive& archive);  // four bytes, as in memory
};

VColorRef VColorFromFloats(float red, float green, float blue, float alpha = 1.0f);  // 0..1, clamped
