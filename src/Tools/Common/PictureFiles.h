#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// These functions encode RGBA pixels as uncompressed image files.
std::vector<uint8_t> MakeTga(std::span<const uint8_t> pixels, int width, int height);
std::vector<uint8_t> MakeDds(std::span<const uint8_t> pixels, int width, int height);
// Expects the slices one after the other.
std::vector<uint8_t> MakeVolumeDds(std::span<const uint8_t> pixels, int side);
// Expects the faces in the order +x, -x, +y, -y, +z, -z, each with its mip levels.
std::vector<uint8_t> MakeCubeDds(std::span<const std::vector<uint8_t>> faces, int side);

// Creates missing folders. Warns and returns false on failure.
bool WriteDataFile(const std::string& path, std::span<const uint8_t> content);
