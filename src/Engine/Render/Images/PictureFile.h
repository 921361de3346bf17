#pragma once

#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <span>
#include <vector>

// A decoded image file, ready for upload to the GPU.
struct VPicture
{
  VTextureLayout layout;
  std::vector<uint8_t> pixels;  // face by face, each with its mip levels, largest first
};

// Image decoders, which validate all sizes and counts. Each returns null on success, or a description of the error.
// VReadDds reads 2D, volume and cube textures with 24 or 32 bits, or DXT1 to DXT5.
const char* VReadDds(std::span<const uint8_t> file, VPicture& picture);
const char* VReadTga(std::span<const uint8_t> file, VPicture& picture);
const char* VReadPng(std::span<const uint8_t> file, VPicture& picture);

// Chooses the decoder by the file's extension.
const char* VReadPicture(std::string_view fileName, std::span<const uint8_t> file, VPicture& picture);

// A larger width or height is treated as a damaged file.
inline constexpr int kLargestPictureSide = 8192;
