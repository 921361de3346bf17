#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Encode RGBA pixels as uncompressed image files.
std::vector<uint8_t> MakeTga(std::span<const uint8_t> pixels, int width, int height);
std::vector<uint8_t> MakeDds(std::span<const uint8_t> pixels, int width, int height);
std::vector<uint8_t> MakeVolumeDds(std::span<const uint8_t> pixels, int side);  // the slices follow each other
// Faces +x, -x, +y, -y, +z and -z, each followed by its mip levels.
std::vector<uint8_t> MakeCubeDds(std::span<const std::vector<uint8_t>> faces, int side);

// Creates missing folders. Warns and returns false on failure.
bool WriteDataFile(const std::string& path, std::span<const uint8_t> content);
