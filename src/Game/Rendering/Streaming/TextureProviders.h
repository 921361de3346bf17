#pragma once

#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <functional>

class TextureStreamingManager;

inline constexpr const char* kMissingTexture = "0,255,0,255.col";

VString AppendZctExtension(std::string_view name);

// Makes streamed textures from what the index knows of them, without opening their files.
class ZctTextureProvider : public IVTextureProvider
{
public:
  explicit ZctTextureProvider(TextureStreamingManager& manager) : m_Manager(manager) {}

  std::vector<std::string_view> GetExtensions() const override;
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;  // green, after a warning, when it can't be
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity) override;  // at once and in full size

  // Set by the interface, whose atlas comes before the files.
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

// Textures of one pixel, named by its colour: "255,128,0,255.col". Whole numbers are bytes, those below 1 fractions of
// 255; a single one is a grey. With ".lincol" the numbers are linear light.
class ColorTextureProvider : public IVTextureProvider
{
public:
  std::vector<std::string_view> GetExtensions() const override { return {"col", "lincol"}; }
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override;
  bool LoadImage(const char*, Image_cl&, bool) override { return false; }
};

VSmartPtr<VTextureObject> CreateSolidColorTexture(float red, float green, float blue, float alpha);  // 0 to 1
