/*
 * Creates, updates and deletes flat OpenGL textures with a single level. A table translates each
 * supported format into the values that OpenGL needs, and creation, writing and size queries all
 * go through it. Create refuses formats without a row, which is why Write can use the row without
 * a check. Both leave the texture bound to GL_TEXTURE_2D.
 */
#include "Engine/Render/Texture.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/Graphics.h"

namespace
{
struct FormatRow
{
  VTextureFormat format;
  GLenum storage;
  GLenum components;
  GLenum componentType;
  int bitsPerPixel;
};

// The storage is what the card keeps, while components and their type describe the caller's
// pixels. The DXT formats have no row here, so Create refuses them.
constexpr FormatRow kFormats[] = {
    {VTextureFormat::Color32NoAlpha, GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::Color32, GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::Float4, GL_RGBA32F, GL_RGBA, GL_FLOAT, 128},
    {VTextureFormat::Float1, GL_R32F, GL_RED, GL_FLOAT, 32},
    {VTextureFormat::DepthStencil, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, 32},
    {VTextureFormat::Linear32, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::CoverageShade, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 16},
    {VTextureFormat::Normalized16x4, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, 64},
    {VTextureFormat::Float2, GL_RG32F, GL_RG, GL_FLOAT, 64},
    {VTextureFormat::Half4, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 64},
};

const FormatRow* FindFormat(VTextureFormat format)
{
  for (const FormatRow& row : kFormats)
    if (row.format == format)
      return &row;
  return nullptr;
}

// Changes the texture that is bound at the moment, so the caller has to bind it first.
void SetChannels(VTextureFormat format)
{
  // Red goes to all three colors and green to alpha: the bytes 200, 64 are read as grey 200 with
  // alpha 64.
  constexpr GLint kGreyWithAlpha[] = {GL_RED, GL_RED, GL_RED, GL_GREEN};
  if (format == VTextureFormat::CoverageShade)
    glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, kGreyWithAlpha);
  // The fourth byte may hold anything, so shaders are given an alpha of 1 instead.
  if (format == VTextureFormat::Color32NoAlpha)
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_A, GL_ONE);
}
}

VTextureObject::VTextureObject(const char* name, int width, int height, VTextureFormat format)
    : m_Name(name),
      m_Width(width),
      m_Height(height),
      m_Format(format)
{}

VSmartPtr<VTextureObject> VTextureObject::Create(const char* name, int width, int height, VTextureFormat format,
                                                 const void* pixels)
{
  const FormatRow* row = FindFormat(format);
  const int maxSize = VGraphics::GetMaxTextureSize();
  // Refusing comes before the first OpenGL call, so a failure leaves no handle behind.
  if (!row || width < 1 || height < 1 || width > maxSize || height > maxSize)
  {
    VisError_cl::Warning("VTextureObject::Create: \"%s\" can't have %i x %i pixels of format %i", name, width, height,
                         static_cast<int>(format));
    return nullptr;
  }
  VSmartPtr<VTextureObject> texture = new VTextureObject(name, width, height, format);
  glGenTextures(1, &texture->m_Handle);
  glBindTexture(GL_TEXTURE_2D, texture->m_Handle);
  glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(row->storage), width, height, 0, row->components,
               row->componentType, pixels);
  // OpenGL expects levels up to 1000 by default and filters between them. With level 0 alone such
  // a texture would count as incomplete and couldn't be sampled properly.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  SetChannels(format);
  return texture;
}

VTextureObject::~VTextureObject()
{
  // Deleting needs a working OpenGL context; without one the handle is simply dropped.
  if (VGraphics::IsReady())
    glDeleteTextures(1, &m_Handle);
}

int VTextureObject::GetBitsPerPixel(VTextureFormat format)
{
  const FormatRow* row = FindFormat(format);
  // Formats without a row give 0, for example DXT1.
  return row ? row->bitsPerPixel : 0;
}

void VTextureObject::Write(int x, int y, int width, int height, const void* pixels)
{
  const FormatRow* row = FindFormat(m_Format);
  glBindTexture(GL_TEXTURE_2D, m_Handle);
  // The pixels have to be in the texture's own format, as its row tells OpenGL how to read them.
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, row->components, row->componentType, pixels);
}
