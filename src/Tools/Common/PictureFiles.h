#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Pictures of four bytes a pixel, red, green, blue, alpha, as files without packing.
std::vector<uint8_t> MakeTga(std::span<const uint8_t> pixels, int width, int height);
std::vector<uint8_t> MakeDds(std::span<const uint8_t> pixels, int width, int height);
std::vector<uint8_t> MakeVolumeDds(std::span<const uint8_t> pixels, int side);  // slices one behind the other
// Faces +x, -x, +y, -y, +z, -z, each with all smaller levels behind it.
std::vector<uint8_t> MakeCubeDds(std::span<const std::vector<uint8_t>> faces, int side);

// Makes missing folders. False after a warning.
bool WriteDataFile(const std::string& path, std::span<const uint8_t> content);
