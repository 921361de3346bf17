#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Pictures packed into blocks of 4 x 4 pixels. Pixels have four bytes, red, green, blue, alpha; rows run from the top
// without gaps. Sizes need not be multiples of 4.
class VCompressionHelper
{
public:
  // 8 bytes a block, alpha on or off.
  static std::vector<uint8_t> EncodeDXT1A(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT1A(std::span<const uint8_t> blocks, int width, int height);
  // 16 bytes a block, alpha as fine as the colours or finer.
  static std::vector<uint8_t> EncodeDXT5(std::span<const uint8_t> pixels, int width, int height);
  static std::vector<uint8_t> DecodeDXT5(std::span<const uint8_t> blocks, int width, int height);
  // Pixels whose blocks are missing decode to zeros.
};
