#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Three bytes a pixel, red, green, blue; rows from the top without gaps.
struct VImage
{
  int width = 0;
  int height = 0;
  std::vector<uint8_t> pixels;
};

std::string VEncodePng(const VImage& image);
std::string VEncodeBmp(const VImage& image);

// ".png" or ".bmp", by the path. False after a warning; a file that was there is then untouched.
bool VSaveImage(const char* path, const VImage& image);
