/*
 * Turns RGBA pixels in memory into the bytes of TGA and DDS files, and writes bytes to disk. The
 * DDS encoders share one basic header, which the volume and cube variants extend before StartFile
 * copies it. Pixels then pass through AppendPixels, which brings them into the channel order that
 * the headers promise.
 */
#include "Tools/Common/PictureFiles.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace
{
// Goes into the file byte for byte, so the order and width of the fields are the file format.
struct Header
{
  char magic[4] = {'D', 'D', 'S', ' '};
  uint32_t size = 124;
  uint32_t flags = 0x100f;  // sizes, pitch and format are given
  uint32_t height = 0;
  uint32_t width = 0;
  uint32_t pitch = 0;
  uint32_t depth = 0;
  uint32_t levels = 1;
  uint32_t unused[11] = {};
  uint32_t formatSize = 32;
  uint32_t formatFlags = 0x41;  // colours with alpha
  uint32_t fourCC = 0;
  uint32_t bitsPerPixel = 32;
  uint32_t masks[4] = {0xff0000, 0xff00, 0xff, 0xff000000u};  // red, green, blue, alpha
  uint32_t caps = 0x1000;
  uint32_t caps2 = 0;
  uint32_t unused2[3] = {};
};
// The magic word's 4 bytes and the 124 bytes stated in size. Padding would shift all that follows.
static_assert(sizeof(Header) == 128);

Header MakeHeader(int width, int height)
{
  Header header;
  header.width = static_cast<uint32_t>(width);
  header.height = static_cast<uint32_t>(height);
  header.pitch = header.width * 4;
  return header;
}

std::vector<uint8_t> StartFile(const Header& header)
{
  std::vector<uint8_t> file(sizeof header);
  std::memcpy(file.data(), &header, sizeof header);
  return file;
}

// Swaps red and blue, to match the masks in Header: 1, 2, 3, 4 becomes 3, 2, 1, 4. An incomplete
// last pixel is dropped.
void AppendPixels(std::vector<uint8_t>& file, std::span<const uint8_t> pixels)
{
  for (size_t i = 0; i + 4 <= pixels.size(); i += 4)
    file.insert(file.end(), {pixels[i + 2], pixels[i + 1], pixels[i], pixels[i + 3]});
}

// Averages blocks of 2 x 2 pixels. The side must be even, or the reads at x + 1 and y + 1 leave
// the row or the face. Adding 2 rounds to the nearest value: 0, 0, 1, 1 gives 4 / 4 = 1.
std::vector<uint8_t> HalveFace(const std::vector<uint8_t>& face, int side)
{
  std::vector<uint8_t> half;
  const auto at = [&](int x, int y, int channel) {
    return int{face[static_cast<size_t>((y * side + x) * 4 + channel)]};
  };
  for (int y = 0; y < side; y += 2)
    for (int x = 0; x < side; x += 2)
      for (int channel = 0; channel < 4; ++channel)
        half.push_back(static_cast<uint8_t>(
            (at(x, y, channel) + at(x + 1, y, channel) + at(x, y + 1, channel) + at(x + 1, y + 1, channel) + 2) / 4));
  return half;
}
}

std::vector<uint8_t> MakeTga(std::span<const uint8_t> pixels, int width, int height)
{
  // In the descriptor, 0x20 says that the top row comes first and 8 is the number of alpha bits.
  constexpr uint8_t kColors = 2, kFromTopWithAlpha = 0x28;
  const auto low = [](int value) { return static_cast<uint8_t>(value); };
  const auto high = [](int value) { return static_cast<uint8_t>(value >> 8); };
  std::vector<uint8_t> file = {0, 0, kColors, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  file.insert(file.end(), {low(width), high(width), low(height), high(height), 32, kFromTopWithAlpha});
  AppendPixels(file, pixels);
  return file;
}

std::vector<uint8_t> MakeDds(std::span<const uint8_t> pixels, int width, int height)
{
  std::vector<uint8_t> file = StartFile(MakeHeader(width, height));
  AppendPixels(file, pixels);
  return file;
}

std::vector<uint8_t> MakeVolumeDds(std::span<const uint8_t> pixels, int side)
{
  Header header = MakeHeader(side, side);
  header.flags |= 0x800000;  // the file has a depth
  header.depth = header.width;
  header.caps |= 8;
  header.caps2 = 0x200000;
  std::vector<uint8_t> file = StartFile(header);
  AppendPixels(file, pixels);
  return file;
}

std::vector<uint8_t> MakeCubeDds(std::span<const std::vector<uint8_t>> faces, int side)
{
  Header header = MakeHeader(side, side);
  header.flags |= 0x20000;  // the file has mip levels
  header.levels = 1;
  // Must count as many levels as the loop below appends: a side of 256 is halved eight times and
  // gives 9.
  for (int size = side; size > 1; size /= 2)
    ++header.levels;
  header.caps |= 0x400008;
  header.caps2 = 0xfe00;  // a cube with all six faces
  std::vector<uint8_t> file = StartFile(header);
  // Copies each face, because level is replaced by its own half while the caller's faces stay
  // unchanged.
  for (std::vector<uint8_t> level : faces)
  {
    AppendPixels(file, level);
    for (int size = side; size > 1; size /= 2)
    {
      level = HalveFace(level, size);
      AppendPixels(file, level);
    }
  }
  return file;
}

bool WriteDataFile(const std::string& path, std::span<const uint8_t> content)
{
  std::error_code error;
  // The error is ignored on purpose: only the result of the write decides.
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
  if (VReplaceFile(path.c_str(), {reinterpret_cast<const char*>(content.data()), content.size()}))
    return true;
  VisError_cl::Warning("%s can't be written", path.c_str());
  return false;
}
