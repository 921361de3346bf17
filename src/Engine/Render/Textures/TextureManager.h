#pragma once

#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <map>
#include <span>
#include <string_view>
#include <vector>

// An image in memory with separate colour and opacity maps, in tightly packed rows, top row first.
class Image_cl
{
public:
  // Both maps must have the same size. These functions return false if the size differs or the data is too short.
  bool AddColorMap(std::span<const uint8_t> colors, int width, int height);                     // red, green, blue
  bool AddOpacityMap(std::span<const uint8_t> opacities, int width, int height);                // one byte a pixel
  bool AddMapFromPixels(std::span<const uint8_t> pixels, int width, int height, bool opacity);  // from RGBA pixels
  const std::vector<uint8_t>& GetColorMap() const { return m_Colors; }  // empty if there is none
  const std::vector<uint8_t>& GetOpacityMap() const { return m_Opacities; }

private:
  bool AddMap(std::vector<uint8_t>& map, size_t pixelSize, std::span<const uint8_t> data, int width, int height);

  int m_Width = 0;
  int m_Height = 0;
  std::vector<uint8_t> m_Colors;
  std::vector<uint8_t> m_Opacities;
};

// Loads textures of certain file types.
class IVTextureProvider
{
public:
  virtual ~IVTextureProvider() = default;
  virtual std::vector<std::string_view> GetExtensions() const = 0;            // extensions without the dot
  virtual VSmartPtr<VTextureObject> CreateTexture(const char* fileName) = 0;  // null if the texture can't be loaded
  // Loads either the colour map or the opacity map.
  virtual bool LoadImage(const char* fileName, Image_cl& image, bool opacity) = 0;
};

// The cache of all named textures. Main thread only.
class VisTextureManager_cl : public IVResourceManager
{
public:
  VisTextureManager_cl();

  // Returns the cached texture while anything references it. Returns null if it can't be loaded, warning once for each
  // name. The engine reads ".tga", ".dds" and ".png"; providers read other types.
  VSmartPtr<VTextureObject> Load2DTexture(const char* fileName);
  VSmartPtr<VTextureObject> Load3DTexture(const char* fileName);
  VSmartPtr<VTextureObject> LoadCubemapTexture(const char* fileName);  // also finds render-target cube maps by name
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity = false);

  // Create textures at run time. They warn and return null if the size is invalid.
  VSmartPtr<VTextureObject> Create2DTextureObject(const char* name, int width, int height, int levels,
                                                  VTextureFormat format);
  VSmartPtr<VTextureObject> Create3DTextureObject(const char* name, int width, int height, int depth,
                                                  VTextureFormat format);
  VSmartPtr<VTextureObject> CreateRenderableCubeMap(const char* name, int size, VTextureFormat format,
                                                    bool hasLevels = false);

  VTextureObject* GetPlainWhiteTexture();
  VTextureObject* GetPlainBlackTexture(VTextureType type = VTextureType::Flat);
  VTextureObject* GetNeutralNormalMap();

  // A provider must outlive its registration. The first provider registered for an extension wins.
  void AddProvider(IVTextureProvider& provider);
  void RemoveProvider(IVTextureProvider& provider);

  void ReleaseFixedTextures();  // called when the video device shuts down

private:
  VSmartPtr<VTextureObject> Load(const char* fileName, VTextureType type);
  VSmartPtr<VTextureObject> LoadNew(const char* fileName);
  VSmartPtr<VTextureObject> Create(const char* name, const VTextureLayout& layout);
  IVTextureProvider* FindProvider(std::string_view fileName) const;
  void WarnOnce(const char* fileName, const char* reason);

  std::map<VString, IVTextureProvider*, VLessI> m_Providers;  // indexed by extension
  // Textures that a provider returned under another name.
  std::map<VString, VSmartPtr<VTextureObject>, VLessI> m_Aliases;
  std::map<VString, const char*, VLessI> m_Failures;
  VSmartPtr<VTextureObject> m_White;
  VSmartPtr<VTextureObject> m_Black[3];  // indexed by texture type
  VSmartPtr<VTextureObject> m_NeutralNormal;
};

namespace Vision
{
VisTextureManager_cl& GetTextureManager();
}

// Temporary render targets shared among effects. The same size, format and index return the same texture, so its
// content does not persist.
class ScratchTexturePool_cl
{
public:
  // Index -1 returns any unreferenced texture. Returns null if the format is not renderable.
  static VSmartPtr<VTextureObject> GetScratchTexture(int width, int height, VTextureFormat format, int index = 0);
  static void PurgeUnusedTextures();       // frees the unreferenced textures
  static void UnloadAllScratchTextures();  // frees the textures' GPU memory until they are used again
  static void LoadAllScratchTextures();
};
