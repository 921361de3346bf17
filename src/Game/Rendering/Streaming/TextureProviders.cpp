/*
 * Turns names into textures in two ways. A zct name is looked up in the GUI atlas first and then
 * in the index of headers; the result is a StreamedTexture, or the green texture if the index has
 * no usable entry. LoadImage bypasses streaming and reads and decodes the largest level before it
 * returns. A colour name is parsed into channels, which CreateSolidColorTexture packs into bytes.
 */
#include "Game/Rendering/Streaming/TextureProviders.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/PictureFile.h"
#include "Game/App/TextHelpers.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

// The result points into the argument, which must outlive it. Without a point, rfind returns npos
// and the whole name remains.
static std::string_view RemoveExtension(std::string_view fileName)
{
  return fileName.substr(0, fileName.rfind('.'));
}

// Streamed textures

VString AppendZctExtension(std::string_view name)
{
  return VString(name) + ".zct";
}

std::vector<std::string_view> ZctTextureProvider::GetExtensions() const
{
  return {"zct", "zct_full", "zct_half", "zct_quarter", "GUIATLAS"};
}

VSmartPtr<VTextureObject> ZctTextureProvider::CreateTexture(const char* fileName)
{
  if (const std::optional<AtlasImage> image = m_FindAtlasImage ? m_FindAtlasImage(fileName) : std::nullopt)
  {
    // Rounds, because a fraction stored as float may give slightly less than a whole pixel: 0.25
    // of 1024 is 256.
    const auto scale = [](float part, int side) {
      return static_cast<int>(std::lround(part * static_cast<float>(side)));
    };
    return new StreamedTexture(m_Manager, fileName, scale(image->width, image->atlas->GetWidth()),
                               scale(image->height, image->atlas->GetHeight()), image->atlas->GetDeviceTexture());
  }
  const VSmartPtr<VTextureObject> texture = CreateFromIndex(fileName);
  return texture ? texture : Vision::GetTextureManager().Load2DTexture(kMissingTexture);
}

// A full mip chain has bit_width(longest) levels, for example 9 for a side of 256 (256 down to 1),
// so a header that claims more is rejected.
static bool IsPossible(const VTextureLayout& layout)
{
  const auto longest = static_cast<unsigned int>(std::max(layout.width, layout.height));
  return layout.format != VTextureFormat::None && longest <= kLargestPictureSide &&
         layout.levels <= static_cast<int>(std::bit_width(longest));
}

VSmartPtr<VTextureObject> ZctTextureProvider::CreateFromIndex(const char* fileName)
{
  ZctHeader header;
  if (!m_Manager.FindGlobalHeader(fileName, header))
  {
    VisError_cl::Warning("ZctTextureProvider::CreateTexture: the index of textures lacks %s; it shows green", fileName);
    return nullptr;
  }
  // Some files don't contain the smallest levels.
  const VTextureLayout layout{header.width, header.height, GetZctFormat(header.format),
                              std::min(header.mipCount, header.entryCount)};
  if (IsPossible(layout))
    return new StreamedTexture(m_Manager, fileName, layout);
  VisError_cl::Warning("%s", DescribeDamagedTexture(fileName).AsChar());
  return nullptr;
}

// Returns the texture with four bytes for each pixel. On failure, prints a warning and returns an empty result.
static DecodedMip ReadFullSize(IVFileInStream& stream, ZctBuffers& buffers)
{
  // Set in advance because DecodeZctMips returns no reason when it fails.
  VString error = DescribeDamagedTexture(stream.GetFileName());
  const LoadRequest request{.fileName = stream.GetFileName(), .levelCount = 1, .wantsPixels = true};
  if (std::optional<ReadResult> read = ReadZctLevels(stream, request, error))
  {
    // The format is known only after the header was read, so it is added to the request before
    // decoding.
    read->request.format = GetZctFormat(read->header.format);
    std::vector<DecodedMip> mips = DecodeZctMips(*read, buffers);
    if (!mips.empty() && !mips[0].data.empty())
      return std::move(mips[0]);
  }
  VisError_cl::Warning("%s", error.AsChar());
  return {};
}

bool ZctTextureProvider::LoadImage(const char* fileName, Image_cl& image, bool opacity)
{
  const VInStreamPtr stream = Vision::File.Open(AppendZctExtension(RemoveExtension(fileName)).AsChar());
  if (!stream)
    return false;
  const DecodedMip picture = ReadFullSize(*stream, m_Buffers);
  return image.AddMapFromPixels(picture.data, picture.width, picture.height, opacity);
}

// Colours

static float ParseChannel(const VString& text)
{
  // "128" is taken as a byte. For "0.5", strtol stops at the point and gives 0, so the text is
  // parsed again as a fraction: 0.5 * 255 + 0.5 = 128. Both return 128 / 255. Text without a
  // number gives 0, and values above 255 are limited to 1.
  auto value = static_cast<double>(std::strtol(text.AsChar(), nullptr, 10));
  if (value == 0.0)
    value = std::trunc(std::atof(text.AsChar()) * 255.0 + 0.5);
  return value > 0.0 ? static_cast<float>(std::min(value, 255.0) / 255.0) : 0.0f;
}

VSmartPtr<VTextureObject> ColorTextureProvider::CreateTexture(const char* fileName)
{
  const std::string_view base = RemoveExtension(fileName);
  if (base.empty())
    return nullptr;
  const std::vector<VString> components = SplitString(base, ',');
  float color[4] = {1.0f, 1.0f, 1.0f, 1.0f};
  // Missing channels stay at 1 and those after the fourth are ignored, so "255,0" has full blue
  // and alpha.
  for (size_t i = 0; i < std::min(components.size(), std::size(color)); ++i)
    color[i] = ParseChannel(components[i]);
  if (components.size() == 1)
    color[1] = color[2] = color[0];
  // Linear values are raised to 1 / 2.2 to encode them for display. Alpha is not a colour and
  // stays as it is.
  constexpr float kInverseGamma = 0.45454544f;
  const float exponent = std::string_view(fileName).ends_with(".lincol") ? kInverseGamma : 1.0f;
  return CreateSolidColorTexture(std::pow(color[0], exponent), std::pow(color[1], exponent),
                                 std::pow(color[2], exponent), color[3]);
}

VSmartPtr<VTextureObject> CreateSolidColorTexture(float red, float green, float blue, float alpha)
{
  constexpr int kResourceFlag = 0x800;
  // The cast truncates. With 255.9, 1.0 becomes 255 without overflowing, and a byte that
  // ParseChannel divided by 255 returns unchanged: 128 / 255 gives 128.45, hence 128.
  const auto toByte = [](float channel) { return static_cast<uint8_t>(channel * 255.9f); };
  const VColorRef color(toByte(red), toByte(green), toByte(blue), toByte(alpha));
  const VString name = FormatString("%d_%d_%d_%d.col", color.g, color.r, color.a, color.b);
  const VSmartPtr<VTextureObject> texture = VTextureObject::CreateSolid(name.AsChar(), color);
  if (texture)
    texture->SetResourceFlags(texture->GetResourceFlags() | kResourceFlag);
  return texture;
}
