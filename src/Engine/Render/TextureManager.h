#pragma once

#include "Engine/Render/Texture.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// A picture in memory, as the readers of files make it. Rows from the top without gaps.
class Image_cl
{
public:
  int GetWidth() const { return m_Width; }  // 0 while it is empty
  int GetHeight() const { return m_Height; }

  // Maps of one image have the same size; false, without effect, for another one or too few bytes.
  bool AddColorMap(std::span<const uint8_t> colors, int width, int height);  // three bytes a pixel: red, green, blue
  bool AddOpacityMap(std::span<const uint8_t> opacities, int width, int height);  // one byte a pixel
  const std::vector<uint8_t>& GetColorMap() const { return m_Colors; }            // empty when it has none
  const std::vector<uint8_t>& GetOpacityMap() const { return m_Opacities; }

private:
  bool TakeSize(int width, int height, size_t bytes, size_t bytesPerPixel);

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

// All textures that have names.
class VisTextureManager_cl : public IVResourceManager
{
public:
  VisTextureManager_cl();

  // The same object for the same name while somebody holds it. Null after one warning when it can't be loaded.
  // ".tga", ".dds" and ".png" are the engine's own; other types belong to providers.
  VSmartPtr<VTextureObject> Load2DTexture(const char* fileName);
  VSmartPtr<VTextureObject> Load3DTexture(const char* fileName);
  VSmartPtr<VTextureObject> LoadCubemapTexture(const char* fileName);
  bool LoadImage(const char* fileName, Image_cl& image, bool opacity = false);

  // Pictures that the program makes. All levels are still to be written.
  VSmartPtr<VTextureObject> Create2DTextureObject(const char* name, int width, int height, int levels,
                                                  VTextureFormat format, int flags = 0);
  VSmartPtr<VTextureObject> Create3DTextureObject(const char* name, int width, int height, int depth,
                                                  VTextureFormat format);

  // Targets of render contexts.
  VSmartPtr<VTextureObject> CreateRenderable2DTexture(const char* name, int width, int height, VTextureFormat format);
  VSmartPtr<VTextureObject> CreateRenderableCubeMap(const char* name, int size, VTextureFormat format,
                                                    bool hasLevels = false);  // LoadCubemapTexture finds it by name

  VTextureObject* GetPlainWhiteTexture();
  VTextureObject* GetPlainBlackTexture();
  VTextureObject* GetNeutralNormalMap();

  void AddProvider(
      IVTextureProvider& provider);  // answers for its extensions from now on; the manager keeps no ownership
  void RemoveProvider(IVTextureProvider& provider);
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
  static VTextureObject* GetScratchTexture(int width, int height, VTextureFormat format, int index = 0);
  static void PurgeUnusedTextures();       // that nobody holds
  static void UnloadAllScratchTextures();  // gives their memory back until they are asked for again
  static void LoadAllScratchTextures();
};
