#pragma once

#include <cstdint>
#include <span>
#include <vector>

// DXT block compression. Pixels are RGBA bytes in tightly packed rows, top row first. Sizes need not be multiples of 4.
class VCompressionHelper
{
public:
  // 8 bytes a block, with 1-bit alpha.
  static std::vector<uint8_t> EncodeDXT1A(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT1A(std::span<const uint8_t> blocks, int width, int height);
  // 16 bytes a block, with interpolated alpha.
  static std::vector<uint8_t> EncodeDXT5(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT5(std::span<const uint8_t> blocks, int width, int height);
  // Pixels whose blocks are missing decode to zeros.
};
