#pragma once

#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <functional>

class TextureStreamingManager;

inline constexpr const char* kMissingTexture = "0,255,0,255.col";

VString AppendZctExtension(std::string_view name);

// Creates streamed textures from the header index, without opening their files.
class ZctTextureProvider : public IVTextureProvider
{
public:
  explicit ZctTextureProvider(TextureStreamingManager& manager) : m_Manager(manager) {}

  std::vector<std::string_view> GetExtensions() const override;
  // Warns and returns a green texture on failure.
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;
  // Loads the full resolution synchronously.
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity) override;

  // Set by the GUI, whose atlas takes precedence over files.
  struct AtlasImage
  {
    VTextureObject* atlas;
    float width;  // as fractions of the atlas
    float height;
  };
  std::function<std::optional<AtlasImage>(const char* fileName)> m_FindAtlasImage;

private:
  VSmartPtr<VTextureObject> CreateFromIndex(const char* fileName);

  TextureStreamingManager& m_Manager;
  ZctBuffers m_Buffers;
};

// Creates one-pixel textures from names such as "255,128,0,255.col". Whole numbers are bytes, numbers below 1 are
// fractions, and a single number is a grey. With ".lincol" the values are linear.
class ColorTextureProvider : public IVTextureProvider
{
public:
  std::vector<std::string_view> GetExtensions() const override { return {"col", "lincol"}; }
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;
  bool LoadImage(const char*, Image_cl&, bool) override { return false; }
};

VSmartPtr<VTextureObject> CreateSolidColorTexture(float red, float green, float blue, float alpha);  // 0 to 1
