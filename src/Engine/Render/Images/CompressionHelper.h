#pragma once

#include <cstdint>
#include <span>
#include <vector>

// DXT block compression. Pixels are RGBA bytes in tightly packed rows, top row first. Sizes need not be multiples of 4.
class VCompressionHelper
{
public:
  // DXT1 with 1-bit alpha: 8 bytes a block. When decoding, missing blocks give zeros.
  static std::vector<uint8_t> EncodeDXT1A(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT1A(std::span<const uint8_t> blocks, int width, int height);
  // DXT5 with interpolated alpha: 16 bytes a block. When decoding, missing blocks give zeros.
  static std::vector<uint8_t> EncodeDXT5(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT5(std::span<const uint8_t> blocks, int width, int height);
};
