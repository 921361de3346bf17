/*
 * Reads and writes PNG through libpng's simplified interface, working in memory on both sides.
 */
#include "Engine/Render/Images/ImageFile.h"
#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>

#include <png.h>

namespace
{
// The state of libpng's simplified interface, which reports errors by return value.
struct PngImage : png_image
{
  // libpng expects a zeroed struct with the version set. The destructor frees its state on early
  // returns too, and copying is deleted because two copies would free the same state.
  PngImage() : png_image{} { version = PNG_IMAGE_VERSION; }
  ~PngImage() { png_image_free(this); }
  PngImage(const PngImage&) = delete;
  PngImage& operator=(const PngImage&) = delete;
};
}

const char* VReadPng(std::span<const uint8_t> file, VPicture& picture)
{
  constexpr size_t kSignatureSize = 8;
  if (file.size() < kSignatureSize || png_sig_cmp(file.data(), 0, kSignatureSize) != 0)
    return "it is no PNG file";
  PngImage image;
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size()))
    return "its header is damaged";
  if (std::max(image.width, image.height) > uint32_t(kLargestPictureSide))
    return "its size is impossible";
  constexpr size_t kMostPixelsPerByte = 1040 * 8;  // limit of deflate, with one bit a pixel
  // Rejects tiny files that claim huge sizes before memory is allocated: 8192 x 8192 pixels need
  // at least 8065 bytes.
  if (size_t(image.width) * image.height / kMostPixelsPerByte > file.size())
    return "it is cut short";

  image.format = PNG_FORMAT_RGBA;
  // Makes libpng take 16-bit files without colour space information as sRGB instead of linear.
  image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
  picture.layout = {static_cast<int>(image.width), static_cast<int>(image.height), VTextureFormat::Color32};
  picture.pixels.assign(PNG_IMAGE_SIZE(image), 0);
  return png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr) ? nullptr : "its pixels are damaged";
}

std::string VEncodePng(const VImage& source)
{
  PngImage image;
  image.width = static_cast<uint32_t>(source.width);
  image.height = static_cast<uint32_t>(source.height);
  image.format = PNG_FORMAT_RGB;
  // An upper bound that depends on the sides and format set above. The write call replaces it with
  // the true length.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::string file(size, '\0');
  const bool isWritten = png_image_write_to_memory(&image, file.data(), &size, 0, source.pixels.data(), 0, nullptr);
  file.resize(isWritten ? size : 0);
  return file;
}
