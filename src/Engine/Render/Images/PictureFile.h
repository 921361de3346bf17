#pragma once

#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <span>
#include <vector>

// A picture from a file, ready for the graphics card.
struct VPicture
{
  VTextureLayout layout;
  std::vector<uint8_t> pixels;  // face by face; of each face its levels, the finest first
};

// Readers of whole files; they believe no size and no count. Each gives what is wrong with the file, or null.
const char* VReadDds(std::span<const uint8_t> file, VPicture& picture);  // flat, volume or cube; 24, 32 bit, DXT1 to 5
const char* VReadTga(std::span<const uint8_t> file, VPicture& picture);
const char* VReadPng(std::span<const uint8_t> file, VPicture& picture);

// By the ending of the name.
const char* VReadPicture(std::string_view fileName, std::span<const uint8_t> file, VPicture& picture);
bool VIsPictureFile(std::string_view fileName);

// Longer sides are taken for damage.
inline constexpr int kLargestPictureSide = 8192;
