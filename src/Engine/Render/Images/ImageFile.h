#pragma once

#include <cstdint>
#include <string>
#include <vector>

// An RGB image with three bytes a pixel, in tightly packed rows, top row first.
struct VImage
{
  int width = 0;
  int height = 0;
  std::vector<uint8_t> pixels;
};

std::string VEncodePng(const VImage& image);
std::string VEncodeBmp(const VImage& image);

// Saves as ".png" or ".bmp", depending on the extension. On failure it warns and leaves an existing file untouched.
bool VSaveImage(const char* path, const VImage& image);
