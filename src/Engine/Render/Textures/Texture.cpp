/*
 * Manages OpenGL textures in two layers: device textures own the handle and the levels, and named
 * texture objects hold a device texture that can be exchanged. Creating one checks the layout,
 * chooses the stored format and allocates all levels; the content follows through writes, copies
 * or generated levels. Each of these records which levels are written, and sampling is limited to
 * them. The stored format may differ from the requested one, in which case WriteLevel unpacks the
 * blocks first.
 */
#include "Engine/Render/Textures/Texture.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Error.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Images/CompressionHelper.h"

#include <algorithm>
#include <bit>
#include <span>
#include <vector>

namespace
{
// Components of 0 are the mark by which sizes, allocation, writing and reading tell compressed
// formats from the others.
struct FormatRow
{
  VTextureFormat format;
  GLenum storage;
  GLenum components;  // 0 for block-compressed formats
  GLenum componentType;
  int bitsPerPixel;
};

// For compressed formats the bits are an average over the block: 8 bytes for 4 x 4 pixels make 4
// bits a pixel.
constexpr FormatRow kFormats[] = {
    {VTextureFormat::Color32NoAlpha, GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::Color32, GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::DXT1, GL_COMPRESSED_SRGB_S3TC_DXT1_EXT, 0, 0, 4},
    {VTextureFormat::DXT1A, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT1_EXT, 0, 0, 4},
    {VTextureFormat::DXT3, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT3_EXT, 0, 0, 8},
    {VTextureFormat::DXT5, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT5_EXT, 0, 0, 8},
    {VTextureFormat::Float4, GL_RGBA32F, GL_RGBA, GL_FLOAT, 128},
    {VTextureFormat::Float1, GL_R32F, GL_RED, GL_FLOAT, 32},
    {VTextureFormat::DepthStencil, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, 32},
    {VTextureFormat::Linear32, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 32},
    {VTextureFormat::CoverageShade, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 16},
    {VTextureFormat::Normalized16x4, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, 64},
    {VTextureFormat::Float2, GL_RG32F, GL_RG, GL_FLOAT, 64},
    {VTextureFormat::Half4, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 64},
};

constexpr int kBlockSize = 4;  // pixels on each side
constexpr int kFaceCount = 6;

// Bytes of all living device textures. Create adds what GetMemorySize returns and the destructor
// subtracts it, so the result must not change in between.
size_t g_TotalMemory = 0;

const FormatRow* FindFormat(VTextureFormat format)
{
  for (const FormatRow& row : kFormats)
    if (row.format == format)
      return &row;
  return nullptr;
}

int Halve(int size, int times)
{
  // No side shrinks below one pixel: level 2 of 8 x 2 pixels is 2 x 1.
  return std::max(size >> times, 1);
}

GLenum GetGLTarget(VTextureType type)
{
  // Indexed by the value of VTextureType, so the order here and in kLimits has to follow that
  // enumeration.
  constexpr GLenum kTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP};
  return kTargets[static_cast<int>(type)];
}

int GetLargestSize(VTextureType type)
{
  constexpr GLenum kLimits[] = {GL_MAX_TEXTURE_SIZE, GL_MAX_3D_TEXTURE_SIZE, GL_MAX_CUBE_MAP_TEXTURE_SIZE};
  GLint size = 0;
  glGetIntegerv(kLimits[static_cast<int>(type)], &size);
  return size;
}

bool IsPossible(const VTextureLayout& layout)
{
  const int largest = GetLargestSize(layout.type);
  const int longest = std::max({layout.width, layout.height, layout.depth});
  // Counts the halvings down to one pixel: 256 allows 9 levels, and 5 allows 3 (5, 2, 1). The
  // lower bound of 1 keeps a negative size from turning into a huge unsigned number.
  const int levelLimit = std::bit_width(static_cast<unsigned int>(std::max(longest, 1)));
  // Later code uses the result of FindFormat without a check and relies on this test. Only volumes
  // may have depth, and the faces of a cube must be square.
  return FindFormat(layout.format) && std::min({layout.width, layout.height, layout.depth}) >= 1 &&
         longest <= largest && layout.levels >= 1 && layout.levels <= levelLimit &&
         (layout.type == VTextureType::Volume || layout.depth == 1) &&
         (layout.type != VTextureType::Cube || layout.width == layout.height);
}

// Allocates all levels, with undefined content.
void Allocate(const VTextureLayout& layout)
{
  const FormatRow& row = *FindFormat(layout.format);
  const GLenum target = GetGLTarget(layout.type);
  // With texture storage one call allocates all levels, and for a cube all six faces as well.
  // Older drivers need the loops below.
  const bool hasStorage = epoxy_gl_version() >= 42 || epoxy_has_gl_extension("GL_ARB_texture_storage");
  if (hasStorage && layout.type == VTextureType::Volume)
    glTexStorage3D(target, layout.levels, row.storage, layout.width, layout.height, layout.depth);
  else if (hasStorage)
    glTexStorage2D(target, layout.levels, row.storage, layout.width, layout.height);
  if (hasStorage)
    return;
  // No pixels are passed, but OpenGL still demands a valid pair of components and type, which the
  // rows of compressed formats lack.
  const GLenum components = row.components ? row.components : GL_RGBA;
  const GLenum componentType = row.components ? row.componentType : GL_UNSIGNED_BYTE;
  const auto storage = static_cast<GLint>(row.storage);
  for (int level = 0; level < layout.levels; ++level)
  {
    const int width = Halve(layout.width, level);
    const int height = Halve(layout.height, level);
    if (layout.type == VTextureType::Volume)
      glTexImage3D(target, level, storage, width, height, Halve(layout.depth, level), 0, components, componentType,
                   nullptr);
    // A cube has no single target for this call; its six faces are consecutive constants that
    // start at positive X.
    for (GLenum face = 0; layout.type == VTextureType::Cube && face < kFaceCount; ++face)
      glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, level, storage, width, height, 0, components, componentType,
                   nullptr);
    if (layout.type == VTextureType::Flat)
      glTexImage2D(target, level, storage, width, height, 0, components, componentType, nullptr);
  }
}

// Works on the bound texture. Shaders then see the first byte of CoverageShade as grey and the
// second as alpha, and an alpha of 1 for Color32NoAlpha.
void SetChannels(GLenum target, VTextureFormat format)
{
  constexpr GLint kGreyWithAlpha[] = {GL_RED, GL_RED, GL_RED, GL_GREEN};
  if (format == VTextureFormat::CoverageShade)
    glTexParameteriv(target, GL_TEXTURE_SWIZZLE_RGBA, kGreyWithAlpha);
  if (format == VTextureFormat::Color32NoAlpha)
    glTexParameteri(target, GL_TEXTURE_SWIZZLE_A, GL_ONE);
}

void BindForChanges(const VDeviceTexture& texture)
{
  // Changes use a unit of their own, so the bindings of the other units stay as they are. The unit
  // remains active, which the OpenGL calls after this one depend on.
  glActiveTexture(GL_TEXTURE0 + VGraphics::kChangingUnit);
  glBindTexture(texture.GetTarget(), texture.GetHandle());
}
}

size_t VTextureLayout::GetLevelBytes(int level) const
{
  const FormatRow& row = *FindFormat(format);
  auto levelWidth = static_cast<size_t>(Halve(width, level));
  auto levelHeight = static_cast<size_t>(Halve(height, level));
  if (row.components == 0)
  {
    // Blocks are stored whole. A DXT1 level of 6 x 6 pixels counts as 8 x 8 and takes 32 bytes;
    // one of 1 x 1 still takes 8.
    levelWidth = (levelWidth + kBlockSize - 1) / kBlockSize * kBlockSize;
    levelHeight = (levelHeight + kBlockSize - 1) / kBlockSize * kBlockSize;
  }
  const auto levelDepth = static_cast<size_t>(Halve(depth, level));
  return levelWidth * levelHeight * levelDepth * static_cast<size_t>(row.bitsPerPixel) / 8;
}

// Returns an uncompressed format for software drivers. They would decompress a block at each access, and compile
// another program for each format.
VTextureFormat VDeviceTexture::GetStoredFormat(const VTextureLayout& layout)
{
  if (!VGraphics::IsSoftware() || layout.type == VTextureType::Volume)
    return layout.format;
  switch (layout.format)
  {
    case VTextureFormat::DXT1:
      // DXT1 has no alpha. This format makes SetChannels return 1 for it, whatever the decoder
      // leaves in the fourth byte.
      return VTextureFormat::Color32NoAlpha;
    case VTextureFormat::DXT1A:
    case VTextureFormat::DXT5:
      return VTextureFormat::Color32;
    // DXT3 stays compressed too, as WriteLevel only unpacks the formats above.
    default:
      return layout.format;
  }
}

VSmartPtr<VDeviceTexture> VDeviceTexture::Create(const VTextureLayout& layout)
{
  if (!VGraphics::IsReady() || !IsPossible(layout))
    return nullptr;
  VSmartPtr<VDeviceTexture> texture = new VDeviceTexture(layout);
  // Only the stored format changes. The layout keeps the requested one, in which callers of
  // WriteLevel still supply their pixels.
  VTextureLayout& stored = texture->m_Stored;
  stored.format = GetStoredFormat(layout);
  // Lets the destructor see whether the handle belongs to the present context.
  texture->m_Generation = VGraphics::GetGeneration();
  glGenTextures(1, &texture->m_Handle);
  BindForChanges(*texture);
  Allocate(stored);
  glTexParameteri(texture->GetTarget(), GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  SetChannels(texture->GetTarget(), stored.format);
  texture->UpdateVisibleLevels();
  g_TotalMemory += texture->GetMemorySize();
  return texture;
}

VDeviceTexture::~VDeviceTexture()
{
  // Comes before the early return, as the total has to shrink even if the handle is gone with its
  // context.
  g_TotalMemory -= GetMemorySize();
  // After a change of context the same number may belong to another texture, which must not be
  // deleted.
  if (!VGraphics::IsReady() || m_Generation != VGraphics::GetGeneration())
    return;
  glDeleteTextures(1, &m_Handle);
  // OpenGL may give the number to a new texture, so the graphics layer must not take it for this
  // one.
  VGraphics::ForgetTexture(m_Handle);
}

unsigned int VDeviceTexture::GetTarget() const
{
  return GetGLTarget(m_Layout.type);
}

void VDeviceTexture::GetLevelSize(int level, int& width, int& height) const
{
  width = Halve(m_Layout.width, level);
  height = Halve(m_Layout.height, level);
}

size_t VDeviceTexture::GetMemorySize() const
{
  // Counts the stored format: a DXT5 texture of 8 x 8 pixels that is kept as Color32 counts 256
  // bytes for its first level, not 64.
  size_t size = 0;
  for (int level = 0; level < m_Layout.levels; ++level)
    size += m_Stored.GetLevelBytes(level);
  return size * static_cast<size_t>(m_Layout.GetFaceCount());
}

size_t VDeviceTexture::GetTotalMemory()
{
  return g_TotalMemory;
}

void VDeviceTexture::WriteLevel(int level, const void* pixels, int face)
{
  if (m_Stored.format == m_Layout.format)
    return WriteStored(level, pixels, face);
  int width = 0;
  int height = 0;
  GetLevelSize(level, width, height);
  const std::span blocks(static_cast<const uint8_t*>(pixels), m_Layout.GetLevelBytes(level));
  // DXT1 is unpacked by the DXT1A decoder as well. The input must hold all blocks of the level in
  // the requested format.
  const std::vector<uint8_t> unpacked = m_Layout.format == VTextureFormat::DXT5
                                            ? VCompressionHelper::DecodeDXT5(blocks, width, height)
                                            : VCompressionHelper::DecodeDXT1A(blocks, width, height);
  WriteStored(level, unpacked.data(), face);
}

void VDeviceTexture::WriteStored(int level, const void* pixels, int face)
{
  const FormatRow& row = *FindFormat(m_Stored.format);
  const int width = Halve(m_Layout.width, level);
  const int height = Halve(m_Layout.height, level);
  const int depth = Halve(m_Layout.depth, level);
  const auto size = static_cast<GLsizei>(m_Stored.GetLevelBytes(level));
  // A cube is bound as a whole but written one face at a time, so the upload needs the target of
  // the face.
  const GLenum target =
      m_Layout.type == VTextureType::Cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face) : GetTarget();
  BindForChanges(*this);
  if (m_Layout.type == VTextureType::Volume && row.components == 0)
    glCompressedTexSubImage3D(target, level, 0, 0, 0, width, height, depth, row.storage, size, pixels);
  else if (m_Layout.type == VTextureType::Volume)
    glTexSubImage3D(target, level, 0, 0, 0, width, height, depth, row.components, row.componentType, pixels);
  else if (row.components == 0)
    glCompressedTexSubImage2D(target, level, 0, 0, width, height, row.storage, size, pixels);
  else
    glTexSubImage2D(target, level, 0, 0, width, height, row.components, row.componentType, pixels);
  MarkWritten(level);
}

// Takes pixels in the stored format and unpacks nothing, so this is for flat textures that aren't
// stored compressed.
void VDeviceTexture::Write(int x, int y, int width, int height, const void* pixels)
{
  const FormatRow& row = *FindFormat(m_Stored.format);
  BindForChanges(*this);
  glTexSubImage2D(GetTarget(), 0, x, y, width, height, row.components, row.componentType, pixels);
  // The level counts as written even if the rectangle covered only a part of it.
  MarkWritten(0);
}

void VDeviceTexture::CopyLevel(const VDeviceTexture& source, int sourceLevel, int level)
{
  const int width = Halve(m_Layout.width, level);
  const int height = Halve(m_Layout.height, level);
  // OpenGL copies cube faces like the slices of a volume: 6 for a cube, and 4 for level 1 of a
  // volume with a depth of 8.
  const int slices = std::max(m_Layout.GetFaceCount(), Halve(m_Layout.depth, level));
  // The copy moves bytes without converting or scaling, so sizes and stored formats must agree.
  V_ASSERT(Halve(source.m_Layout.width, sourceLevel) == width && Halve(source.m_Layout.height, sourceLevel) == height &&
           source.m_Stored.format == m_Stored.format);
  if (VGraphics::HasCopyImage())
  {
    glCopyImageSubData(source.GetHandle(), source.GetTarget(), sourceLevel, 0, 0, 0, GetHandle(), GetTarget(), level, 0,
                       0, 0, width, height, slices);
    MarkWritten(level);
    return;
  }
  // Without direct copying the pixels pass through main memory. They are already in the stored
  // format, so they go to WriteStored, which also marks the level.
  std::vector<uint8_t> pixels(m_Stored.GetLevelBytes(level));
  for (int face = 0; face < m_Layout.GetFaceCount(); ++face)
  {
    source.ReadLevel(sourceLevel, pixels.data(), face);
    WriteStored(level, pixels.data(), face);
  }
}

// Delivers the stored format, which may not be the requested one. The buffer needs room for the
// stored size of the level, and cubes are read one face at a time.
void VDeviceTexture::ReadLevel(int level, void* pixels, int face) const
{
  const FormatRow& row = *FindFormat(m_Stored.format);
  const GLenum target =
      m_Layout.type == VTextureType::Cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face) : GetTarget();
  BindForChanges(*this);
  if (row.components == 0)
    glGetCompressedTexImage(target, level, pixels);
  else
    glGetTexImage(target, level, row.components, row.componentType, pixels);
}

void VDeviceTexture::CopyFromFrameBuffer()
{
  BindForChanges(*this);
  // Takes the area from the lower left corner of the frame buffer being read, as large as level 0.
  glCopyTexSubImage2D(GetTarget(), 0, 0, 0, 0, 0, m_Layout.width, m_Layout.height);
  MarkWritten(0);
}

void VDeviceTexture::GenerateLevels()
{
  BindForChanges(*this);
  // Sets a bit for each level; 3 levels give 7. This has to precede the generation, since OpenGL
  // only fills levels within the visible range, starting from its first one.
  m_WrittenLevels = (1u << m_Layout.levels) - 1;
  UpdateVisibleLevels();
  glGenerateMipmap(GetTarget());
}

void VDeviceTexture::SetLOD(int level)
{
  // The level needn't be written yet; UpdateVisibleLevels finds a substitute until it is.
  m_FinestLevel = std::clamp(level, 0, m_Layout.levels - 1);
  BindForChanges(*this);
  UpdateVisibleLevels();
}

void VDeviceTexture::MarkWritten(int level)
{
  const uint32_t bit = 1u << level;
  // Only the first write to a level can change the visible range, so later ones save the calls.
  if (m_WrittenLevels & bit)
    return;
  m_WrittenLevels |= bit;
  // Needed after a direct copy in CopyLevel, which doesn't bind the texture.
  BindForChanges(*this);
  UpdateVisibleLevels();
}

// Limits sampling to the finest written level that is allowed, and the written levels right below it. The texture must
// be bound.
void VDeviceTexture::UpdateVisibleLevels()
{
  // Shifting there and back clears the levels finer than allowed: written levels 1 to 3 (binary
  // 1110) with a finest level of 2 leave 1100.
  const uint32_t allowed = m_WrittenLevels >> m_FinestLevel << m_FinestLevel;
  const uint32_t candidates = allowed ? allowed : m_WrittenLevels;
  // If only finer levels than allowed are written, the coarsest of them is used: levels 0 and 1
  // with a limit of 3 give 1. With nothing written this is level 0.
  const int first =
      allowed ? std::countr_zero(candidates) : std::max(static_cast<int>(std::bit_width(candidates)) - 1, 0);
  // Counts up to the first gap: with levels 0, 1, 3 and 4 written only 0 and 1 are visible, as
  // sampling must not reach the missing level 2.
  const int count = std::countr_one(candidates >> first);
  glTexParameteri(GetTarget(), GL_TEXTURE_BASE_LEVEL, first);
  glTexParameteri(GetTarget(), GL_TEXTURE_MAX_LEVEL, first + std::max(count, 1) - 1);
}

VSmartPtr<VTextureObject> VTextureObject::Create(const char* name, const VTextureLayout& layout)
{
  // Also null while the graphics aren't ready, so the warning below doesn't always mean a bad size
  // or format.
  const VSmartPtr<VDeviceTexture> device = VDeviceTexture::Create(layout);
  if (!device)
  {
    VisError_cl::Warning("VTextureObject::Create: \"%s\" can't have %i x %i pixels of format %i", name, layout.width,
                         layout.height, static_cast<int>(layout.format));
    return nullptr;
  }
  VSmartPtr<VTextureObject> texture = new VTextureObject(name, layout);
  texture->SetDeviceTexture(device);
  return texture;
}

VSmartPtr<VTextureObject> VTextureObject::Create(const char* name, int width, int height, VTextureFormat format,
                                                 const void* pixels)
{
  VSmartPtr<VTextureObject> texture = Create(name, {width, height, format});
  // Fills level 0 only. Without pixels no level is marked as written.
  if (texture && pixels)
    texture->GetDeviceTexture()->WriteLevel(0, pixels);
  return texture;
}

VSmartPtr<VTextureObject> VTextureObject::CreateSolid(const char* name, VColorRef color)
{
  constexpr int kSide = 4;
  // Three levels are the full chain for this size: 4, 2 and 1 pixels a side.
  const VTextureLayout layout{.width = kSide, .height = kSide, .levels = 3};
  const VSmartPtr<VDeviceTexture> device = VDeviceTexture::Create(layout);
  if (!device)
    return nullptr;
  uint8_t pixels[kSide * kSide][4];
  for (auto& pixel : pixels)
  {
    pixel[0] = color.r;
    pixel[1] = color.g;
    pixel[2] = color.b;
    pixel[3] = color.a;
  }
  // One buffer serves all levels, since its pixels are all alike: the smaller levels just read the
  // first 4 pixels or the first one.
  for (int level = 0; level < layout.levels; ++level)
    device->WriteLevel(level, pixels);
  // The object gets a default layout, not the one of its device texture.
  VSmartPtr<VTextureObject> texture = new VTextureObject(name, VTextureLayout());
  texture->SetDeviceTexture(device);
  return texture;
}

int VTextureObject::GetBitsPerPixel(VTextureFormat format)
{
  const FormatRow* row = FindFormat(format);
  // Formats without a row, such as None, give 0.
  return row ? row->bitsPerPixel : 0;
}

void VTextureObject::Write(int x, int y, int width, int height, const void* pixels)
{
  // Needs a device texture, so this must not be called while it is taken away, as the scratch pool
  // does when it unloads.
  m_DeviceTexture->Write(x, y, width, height, pixels);
}

unsigned int VTextureObject::GetHandle() const
{
  // 0 is OpenGL's number for no texture.
  return m_DeviceTexture ? m_DeviceTexture->GetHandle() : 0;
}

size_t VTextureObject::GetMemorySize() const
{
  // Without a device texture only the object itself counts.
  return sizeof(*this) + (m_DeviceTexture ? m_DeviceTexture->GetMemorySize() : 0);
}

VString VTextureObject::GetDescription() const
{
  return FormatString("Texture, %i x %i, %i levels", GetWidth(), GetHeight(), GetLevelCount());
}
