#pragma once

#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <map>
#include <span>
#include <string_view>
#include <vector>

// A picture in memory, as the readers of files make it. Rows from the top without gaps.
class Image_cl
{
public:
  int GetWidth() const { return m_Width; }  // 0 while it is empty
  int GetHeight() const { return m_Height; }

  // Both maps of an image have the same size. False, without effect, for another one or too few bytes.
  bool AddColorMap(std::span<const uint8_t> colors, int width, int height);                     // red, green, blue
  bool AddOpacityMap(std::span<const uint8_t> opacities, int width, int height);                // one byte a pixel
  bool AddMapFromPixels(std::span<const uint8_t> pixels, int width, int height, bool opacity);  // of four bytes
  const std::vector<uint8_t>& GetColorMap() const { return m_Colors; }  // empty when it has none
  const std::vector<uint8_t>& GetOpacityMap() const { return m_Opacities; }

private:
  bool AddMap(std::vector<uint8_t>& map, size_t pixelSize, std::span<const uint8_t> data, int width, int height);

  int m_Width = 0;
  int m_Height = 0;
  std::vector<uint8_t> m_Colors;
  std::vector<uint8_t> m_Opacities;
};

// Reads the textures of some file types.
class IVTextureProvider
{
public:
  virtual ~IVTextureProvider() = default;
  virtual std::vector<std::string_view> GetExtensions() const = 0;                  // without the dot
  virtual VSmartPtr<VTextureObject> CreateTexture(const char* fileName) = 0;        // or null
  virtual bool LoadImage(const char* fileName, Image_cl& image, bool opacity) = 0;  // one map of the two
};

// All textures that have names. Main thread only.
class VisTextureManager_cl : public IVResourceManager
{
public:
  VisTextureManager_cl();

  // The same object for the same name while somebody holds it. Null when it can't be loaded, after one warning for each
  // name. ".tga", ".dds" and ".png" are the engine's own; other types belong to providers.
  VSmartPtr<VTextureObject> Load2DTexture(const char* fileName);
  VSmartPtr<VTextureObject> Load3DTexture(const char* fileName);
  VSmartPtr<VTextureObject> LoadCubemapTexture(const char* fileName);  // finds renderable ones by their name, too
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity = false);

  // Pictures that the program makes. Null after a warning when the size is impossible.
  VSmartPtr<VTextureObject> Create2DTextureObject(const char* name, int width, int height, int levels,
                                                  VTextureFormat format);
  VSmartPtr<VTextureObject> Create3DTextureObject(const char* name, int width, int height, int depth,
                                                  VTextureFormat format);
  VSmartPtr<VTextureObject> CreateRenderable2DTexture(const char* name, int width, int height, VTextureFormat format);
  VSmartPtr<VTextureObject> CreateRenderableCubeMap(const char* name, int size, VTextureFormat format,
                                                    bool hasLevels = false);

  VTextureObject* GetPlainWhiteTexture();
  VTextureObject* GetPlainBlackTexture(VTextureType type = VTextureType::Flat);
  VTextureObject* GetNeutralNormalMap();

  // Providers live longer than their registration. The first one for an extension stays.
  void AddProvider(IVTextureProvider& provider);
  void RemoveProvider(IVTextureProvider& provider);

  void ReleaseFixedTextures();  // the video device, when it goes

private:
  VSmartPtr<VTextureObject> Load(const char* fileName, VTextureType type);
  VSmartPtr<VTextureObject> LoadNew(const char* fileName);
  VSmartPtr<VTextureObject> Create(const char* name, const VTextureLayout& layout);
  IVTextureProvider* FindProvider(std::string_view fileName) const;
  void WarnOnce(const char* fileName, const char* reason);

  std::map<VString, IVTextureProvider*, VLessI> m_Providers;       // by extension
  std::map<VString, VSmartPtr<VTextureObject>, VLessI> m_Aliases;  // textures that a provider has named otherwise
  std::map<VString, const char*, VLessI> m_Failures;
  VSmartPtr<VTextureObject> m_White;
  VSmartPtr<VTextureObject> m_Black[3];  // by type
  VSmartPtr<VTextureObject> m_NeutralNormal;
};

namespace Vision
{
VisTextureManager_cl& GetTextureManager();
}

// Targets that effects borrow for a moment. The same size, format and index give the same texture, so users overwrite
// each other.
class ScratchTexturePool_cl
{
public:
  // Index -1: any that nobody holds. Null for a format that can't be drawn into.
  static VSmartPtr<VTextureObject> GetScratchTexture(int width, int height, VTextureFormat format, int index = 0);
  static void PurgeUnusedTextures();       // that nobody holds
  static void UnloadAllScratchTextures();  // gives their memory back, until somebody draws with them again
  static void LoadAllScratchTextures();
};
