#pragma once

#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <functional>

class TextureStreamingManager;

inline constexpr const char* kMissingTexture = "0,255,0,255.col";

VString AppendZctExtension(std::string_view name);

// Creates streamed textures from the index of file headers, without opening their files.
class ZctTextureProvider : public IVTextureProvider
{
public:
  explicit ZctTextureProvider(TextureStreamingManager& manager) : m_Manager(manager) {}

  std::vector<std::string_view> GetExtensions() const override;
  // On failure, prints a warning and returns a green texture.
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;
  // Loads the full resolution and waits for it.
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity) override;

  // Set by the GUI. Images in the atlas have priority over files.
  struct AtlasImage
  {
    VTextureObject* atlas;
    float width;  // fraction of the atlas's width
    float height;
  };
  std::function<std::optional<AtlasImage>(const char* fileName)> m_FindAtlasImage;

private:
  VSmartPtr<VTextureObject> CreateFromIndex(const char* fileName);

  TextureStreamingManager& m_Manager;
  ZctBuffers m_Buffers;
};

// Creates textures of one pixel from names such as "255,128,0,255.col". Whole numbers are bytes, numbers below 1 are
// fractions, and a single number is a grey. With ".lincol", the values are linear.
class ColorTextureProvider : public IVTextureProvider
{
public:
  std::vector<std::string_view> GetExtensions() const override { return {"col", "lincol"}; }
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;
  bool LoadImage(const char*, Image_cl&, bool) override { return false; }
};

VSmartPtr<VTextureObject> CreateSolidColorTexture(float red, float green, float blue, float alpha);  // 0 to 1
