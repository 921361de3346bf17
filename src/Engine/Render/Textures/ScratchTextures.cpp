/*
 * Lends out textures from a global pool, matched by size, format and index. A request searches the
 * pool and adds a texture if none fits; only purging removes entries. Unloading takes away just
 * the device textures, which come back on the next request or when all are loaded again.
 */
#include "Engine/Render/Textures/TextureManager.h"

#include <algorithm>

namespace
{
struct ScratchTexture
{
  int index;
  VSmartPtr<VTextureObject> texture;

  // The pool itself holds one reference, so a count of 1 means that nobody else does.
  bool IsFree() const { return texture->GetRefCount() == 1; }
};
std::vector<ScratchTexture> g_Pool;

void EnsureDeviceTexture(VTextureObject& texture)
{
  // An existing device texture keeps its content; a new one starts undefined.
  if (!texture.GetDeviceTexture())
    texture.SetDeviceTexture(VDeviceTexture::Create(texture.GetLayout()));
}

// Block-compressed formats can't be render targets.
bool CanBeDrawnInto(VTextureFormat format)
{
  switch (format)
  {
    case VTextureFormat::None:
    case VTextureFormat::DXT1:
    case VTextureFormat::DXT1A:
    case VTextureFormat::DXT3:
    case VTextureFormat::DXT5:
      return false;
    default:
      return true;
  }
}
}

VSmartPtr<VTextureObject> ScratchTexturePool_cl::GetScratchTexture(int width, int height, VTextureFormat format,
                                                                   int index)
{
  if (!CanBeDrawnInto(format))
    return nullptr;
  int freeIndex = 0;
  for (const ScratchTexture& scratch : g_Pool)
  {
    const VTextureLayout& layout = scratch.texture->GetLayout();
    if (layout.width != width || layout.height != height || layout.format != format)
      continue;
    // A fixed index matches even while others hold the texture; only a negative one looks for a
    // free texture.
    if (index < 0 ? scratch.IsFree() : scratch.index == index)
    {
      EnsureDeviceTexture(*scratch.texture);
      return scratch.texture;
    }
    // Only textures of the same size and format get here. If they have the indices 0 and 3 and are
    // all held, a request with -1 adds index 4.
    freeIndex = std::max(freeIndex, scratch.index + 1);
  }
  VSmartPtr<VTextureObject> texture = VTextureObject::Create("<scratch>", width, height, format);
  if (texture)
    g_Pool.push_back({index < 0 ? freeIndex : index, texture});
  return texture;
}

void ScratchTexturePool_cl::PurgeUnusedTextures()
{
  std::erase_if(g_Pool, [](const ScratchTexture& scratch) { return scratch.IsFree(); });
}

void ScratchTexturePool_cl::UnloadAllScratchTextures()
{
  for (const ScratchTexture& scratch : g_Pool)
    scratch.texture->SetDeviceTexture(nullptr);
}

void ScratchTexturePool_cl::LoadAllScratchTextures()
{
  for (const ScratchTexture& scratch : g_Pool)
    EnsureDeviceTexture(*scratch.texture);
}
