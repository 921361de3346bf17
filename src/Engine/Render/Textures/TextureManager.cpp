/*
 * Finds textures by name or loads them, and turns picture files into device textures. A request
 * goes through the aliases, the resource cache, a provider registered for the extension and last
 * the engine's own picture reader; then the texture's type is checked. Textures created at run
 * time are added to the same cache, so a load by name can find them too. The fixed one-colour
 * textures are made on first use and held by the manager until ReleaseFixedTextures. WarnOnce
 * reports at most one failure for a name.
 */
#include "Engine/Render/Textures/TextureManager.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{
VString GetExtension(std::string_view fileName)
{
  // The last dot counts, so "wall.old.png" gives "png".
  const size_t dot = fileName.rfind('.');
  return dot == std::string_view::npos ? VString() : VString(fileName.substr(dot + 1));
}

// Makes a texture, and generates the mip levels of 2D pictures that have none.
VSmartPtr<VDeviceTexture> MakeDeviceTexture(const VPicture& picture)
{
  VTextureLayout layout = picture.layout;
  const bool needsLevels =
      layout.levels == 1 && layout.type == VTextureType::Flat && layout.format == VTextureFormat::Color32;
  // Counts the halvings down to 1 x 1: a 256 x 64 picture gets bit_width(256) = 9 levels, with
  // widths from 256 to 1.
  if (needsLevels)
    layout.levels = static_cast<int>(std::bit_width(static_cast<unsigned int>(std::max(layout.width, layout.height))));
  VSmartPtr<VDeviceTexture> texture = VDeviceTexture::Create(layout);
  if (!texture)
    return nullptr;
  // The pixels hold all levels of one face before the next face begins, so the face loop must be
  // the outer one. The bounds come from the picture's own layout, because the raised level count
  // in layout includes levels the picture has no data for.
  const uint8_t* pixels = picture.pixels.data();
  for (int face = 0; face < picture.layout.GetFaceCount(); ++face)
    for (int level = 0; level < picture.layout.levels; ++level)
    {
      texture->WriteLevel(level, pixels, face);
      pixels += picture.layout.GetLevelBytes(level);
    }
  // Level 0 must have been written by now, since the other levels are derived from it.
  if (needsLevels)
    texture->GenerateLevels();
  return texture;
}

// Returns null on success, otherwise the reason that ends the warning in WarnOnce.
const char* ReadPicture(const char* fileName, VPicture& picture)
{
  bool isFound = false;
  const std::vector<uint8_t> file = Vision::File.ReadAll(fileName, &isFound);
  return isFound ? VReadPicture(fileName, file, picture) : "it is missing";
}

// A texture backed by a picture file: Unload drops the device texture, and Reload reads the file
// again to make a new one. The outcome of the last attempt stays in m_Error, where LoadNew looks
// for it.
class VFileTexture : public VTextureObject
{
public:
  explicit VFileTexture(const char* fileName) : VTextureObject(fileName) {}
  const char* GetError() const { return m_Error; }  // null if the picture could be loaded

protected:
  bool Reload() override
  {
    VPicture picture;
    m_Error = ReadPicture(GetName(), picture);
    if (m_Error)
      return false;
    const VSmartPtr<VDeviceTexture> device = MakeDeviceTexture(picture);
    // The device layout is taken instead of the picture's, so that GetLevelCount includes
    // generated mip levels.
    if (!device)
      m_Error = "the graphics card can't hold it";
    else
      SetLayout(device->GetLayout());
    SetDeviceTexture(device);
    return device;
  }
  void Unload() override { SetDeviceTexture(nullptr); }

private:
  const char* m_Error = nullptr;
};
}

// The first map fixes the image size, since a width of 0 means that none is set; later maps must
// match it. On failure the image stays unchanged. For 4 x 2 pixels a colour map needs 4 * 2 * 3 =
// 24 bytes and an opacity map 8.
bool Image_cl::AddMap(std::vector<uint8_t>& map, size_t pixelSize, std::span<const uint8_t> data, int width, int height)
{
  const bool isSameSize = m_Width == 0 || (width == m_Width && height == m_Height);
  if (width < 1 || height < 1 || !isSameSize)
    return false;
  const size_t size = static_cast<size_t>(width) * static_cast<size_t>(height) * pixelSize;
  if (data.size() < size)
    return false;
  // Surplus data is dropped. LoadImage relies on this when a picture has more levels or faces
  // after the first.
  map.assign(data.begin(), data.begin() + static_cast<std::ptrdiff_t>(size));
  m_Width = width;
  m_Height = height;
  return true;
}

bool Image_cl::AddColorMap(std::span<const uint8_t> colors, int width, int height)
{
  return AddMap(m_Colors, 3, colors, width, height);
}

bool Image_cl::AddOpacityMap(std::span<const uint8_t> opacities, int width, int height)
{
  return AddMap(m_Opacities, 1, opacities, width, height);
}

// Splits off three bytes or one from each RGBA pixel: 10, 20, 30, 40 adds 10, 20, 30 to a colour
// map or 40 to an opacity map. An incomplete last pixel is skipped, and AddMap refuses the map if
// it ends up too short.
bool Image_cl::AddMapFromPixels(std::span<const uint8_t> pixels, int width, int height, bool opacity)
{
  std::vector<uint8_t> map;
  for (size_t i = 0; i + 4 <= pixels.size(); i += 4)
  {
    const uint8_t* pixel = &pixels[i];
    map.insert(map.end(), opacity ? pixel + 3 : pixel, opacity ? pixel + 4 : pixel + 3);
  }
  return opacity ? AddOpacityMap(map, width, height) : AddColorMap(map, width, height);
}

VisTextureManager_cl::VisTextureManager_cl() : IVResourceManager("Textures") {}

VisTextureManager_cl& Vision::GetTextureManager()
{
  // Never deleted, because textures may outlive the end of main.
  static VisTextureManager_cl& manager = *new VisTextureManager_cl;
  return manager;
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Load2DTexture(const char* fileName)
{
  return Load(fileName, VTextureType::Flat);
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Load3DTexture(const char* fileName)
{
  return Load(fileName, VTextureType::Volume);
}

VSmartPtr<VTextureObject> VisTextureManager_cl::LoadCubemapTexture(const char* fileName)
{
  return Load(fileName, VTextureType::Cube);
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Load(const char* fileName, VTextureType type)
{
  V_ASSERT_MAIN_THREAD();
  if (!fileName || !*fileName)
    return nullptr;
  // Aliases come first, because the cache lists such a texture under another name.
  const auto alias = m_Aliases.find(fileName);
  VSmartPtr<VTextureObject> texture =
      alias != m_Aliases.end() ? alias->second.Get() : static_cast<VTextureObject*>(FindResource(fileName));
  if (!texture)
    texture = LoadNew(fileName);
  // One cache serves all types, so a name may lead to a texture of another type than the caller
  // can use.
  if (texture && texture->GetType() != type)
  {
    // Indexed by the requested type, so the order must follow VTextureType.
    constexpr const char* kWrongType[] = {"it is no flat picture", "it is no volume", "it is no cube"};
    WarnOnce(fileName, kWrongType[static_cast<int>(type)]);
    return nullptr;
  }
  return texture;
}

// Adds a texture to the cache only if it could be loaded. A failed name is therefore tried again
// on the next request, though without a second warning.
VSmartPtr<VTextureObject> VisTextureManager_cl::LoadNew(const char* fileName)
{
  if (IVTextureProvider* provider = FindProvider(fileName))
  {
    VSmartPtr<VTextureObject> texture = provider->CreateTexture(fileName);
    // A provider may return a texture that is already in the cache, which must not be added twice.
    if (!texture)
      WarnOnce(fileName, "it can't be read");
    else if (!FindResource(texture->GetFilename()))
      AddResource(texture);
    // The alias spares the provider another call for this name. It also holds a reference, which
    // keeps the texture alive until ReleaseFixedTextures.
    if (texture && FindResource(fileName) != texture)
      m_Aliases[fileName] = texture;
    return texture;
  }
  const VSmartPtr<VFileTexture> texture = new VFileTexture(fileName);
  // GetError means nothing before this call, as it is null until a load has failed.
  texture->EnsureLoaded();
  if (texture->GetError())
  {
    WarnOnce(fileName, texture->GetError());
    return nullptr;
  }
  AddResource(texture);
  return texture;
}

bool VisTextureManager_cl::LoadImage(const char* fileName, Image_cl& image, bool opacity)
{
  if (IVTextureProvider* provider = FindProvider(fileName))
    return provider->LoadImage(fileName, image, opacity);
  VPicture picture;
  const char* error = ReadPicture(fileName, picture);
  // AddMapFromPixels expects four bytes a pixel, so other formats are refused.
  if (!error && picture.layout.format != VTextureFormat::Color32)
    error = "it is packed in blocks";
  if (error)
  {
    WarnOnce(fileName, error);
    return false;
  }
  return image.AddMapFromPixels(picture.pixels, picture.layout.width, picture.layout.height, opacity);
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Create(const char* name, const VTextureLayout& layout)
{
  VSmartPtr<VTextureObject> texture = VTextureObject::Create(name, layout);
  if (!texture)
    return nullptr;
  texture->EnsureLoaded();
  // From here on the Load functions can find the texture by its name.
  AddResource(texture);
  return texture;
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Create2DTextureObject(const char* name, int width, int height,
                                                                      int levels, VTextureFormat format)
{
  return Create(name, {width, height, format, levels});
}

VSmartPtr<VTextureObject> VisTextureManager_cl::Create3DTextureObject(const char* name, int width, int height,
                                                                      int depth, VTextureFormat format)
{
  return Create(name, {width, height, format, 1, VTextureType::Volume, depth});
}

VSmartPtr<VTextureObject> VisTextureManager_cl::CreateRenderableCubeMap(const char* name, int size,
                                                                        VTextureFormat format, bool hasLevels)
{
  // A size of 256 gives 9 levels. The lower bound of 1 keeps a negative size from becoming a huge
  // unsigned number; Create still receives the size as it was passed.
  const int levels = hasLevels ? static_cast<int>(std::bit_width(static_cast<unsigned int>(std::max(size, 1)))) : 1;
  return Create(name, {size, size, format, levels, VTextureType::Cube});
}

VTextureObject* VisTextureManager_cl::GetPlainWhiteTexture()
{
  if (!m_White)
    m_White = VTextureObject::CreateSolid("<white>", {255, 255, 255});
  return m_White;
}

// Returns a pointer that the manager owns, or null if creation failed, in which case the next call
// tries again. Volumes and cubes use the layout's defaults, one level of 1 x 1 pixel, so the four
// bytes of kBlack fill a whole face.
VTextureObject* VisTextureManager_cl::GetPlainBlackTexture(VTextureType type)
{
  constexpr uint8_t kBlack[] = {0, 0, 0, 255};
  VSmartPtr<VTextureObject>& texture = m_Black[static_cast<int>(type)];
  if (!texture && type == VTextureType::Flat)
    texture = VTextureObject::CreateSolid("<black>", {0, 0, 0});
  else if (!texture)
  {
    texture = VTextureObject::Create("<black>", {.type = type});
    for (int face = 0; texture && face < texture->GetLayout().GetFaceCount(); ++face)
      texture->GetDeviceTexture()->WriteLevel(0, kBlack, face);
  }
  return texture;
}

VTextureObject* VisTextureManager_cl::GetNeutralNormalMap()
{
  if (!m_NeutralNormal)
    m_NeutralNormal = VTextureObject::CreateSolid("<normal>", {128, 128, 255});
  return m_NeutralNormal;
}

// Drops the manager's own references. Pointers from the GetPlain functions are valid after this
// only if someone else holds a reference; the next call to a getter makes a new texture.
void VisTextureManager_cl::ReleaseFixedTextures()
{
  m_White = nullptr;
  m_NeutralNormal = nullptr;
  std::ranges::fill(m_Black, nullptr);
  m_Aliases.clear();
}

void VisTextureManager_cl::AddProvider(IVTextureProvider& provider)
{
  // emplace keeps an existing entry, which is how the first provider wins.
  for (const std::string_view extension : provider.GetExtensions())
    m_Providers.emplace(extension, &provider);
}

void VisTextureManager_cl::RemoveProvider(IVTextureProvider& provider)
{
  // Compares addresses, so extensions that belong to another provider stay registered.
  std::erase_if(m_Providers, [&](const auto& entry) { return entry.second == &provider; });
}

IVTextureProvider* VisTextureManager_cl::FindProvider(std::string_view fileName) const
{
  const auto entry = m_Providers.find(GetExtension(fileName));
  return entry == m_Providers.end() ? nullptr : entry->second;
}

void VisTextureManager_cl::WarnOnce(const char* fileName, const char* reason)
{
  // The name alone is the key: after "it is missing", a later failure of the same name for another
  // reason stays silent.
  if (m_Failures.emplace(fileName, reason).second)
    VisError_cl::Warning("Texture \"%s\" can't be loaded: %s", fileName, reason);
}
