#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Scene/Resource.h"

#include <cstdint>

// Channels are stored in RGBA order. Colours are gamma-encoded; the sampler decides whether a shader reads them as
// linear.
enum class VTextureFormat
{
  None = 0,
  Color32NoAlpha = 1,  // four bytes, the last one unused
  Color32 = 2,         // four bytes; supports sRGB writes as a render target
  DXT1 = 5,            // 8 bytes for each block of 4 x 4 pixels
  DXT1A = 6,           // like DXT1, with 1-bit alpha
  DXT3 = 7,            // 16 bytes for each block
  DXT5 = 8,
  Float4 = 18,        // four 32-bit floats
  Float1 = 20,        // one 32-bit float
  DepthStencil = 68,  // 24 + 8 bits
  Linear32 = 100,     // four bytes without sRGB conversion
  CoverageShade,      // two bytes: luminance and alpha
  Normalized16x4,
  Float2,
  Half4
};

enum class VTextureType : uint8_t
{
  Flat,
  Volume,
  Cube  // six faces: +x, -x, +y, -y, +z, -z
};

struct VTextureLayout
{
  int width = 1;
  int height = 1;
  VTextureFormat format = VTextureFormat::Color32;
  int levels = 1;  // mip levels
  VTextureType type = VTextureType::Flat;
  int depth = 1;  // used by volume textures

  size_t GetLevelBytes(int level) const;  // bytes of one face
  int GetFaceCount() const { return type == VTextureType::Cube ? 6 : 1; }
};

// A texture in GPU memory. Mip levels can be uploaded in any order and only uploaded ones are sampled, so a texture is
// usable as soon as its smallest levels are there. Main thread only.
class VDeviceTexture : public VRefTarget
{
public:
  // Returns null without a warning if the size is invalid.
  static VSmartPtr<VDeviceTexture> Create(const VTextureLayout& layout);
  ~VDeviceTexture() override;
  // Returns the format on the GPU. If it differs, uploads are decompressed.
  static VTextureFormat GetStoredFormat(const VTextureLayout& layout);

  const VTextureLayout& GetLayout() const { return m_Layout; }
  void GetLevelSize(int level, int& width, int& height) const;
  size_t GetMemorySize() const;  // bytes of all levels
  static size_t GetTotalMemory();

  // Uploads tightly packed rows, top row first; for a volume, all slices at once.
  void WriteLevel(int level, const void* pixels, int face = 0);
  void Write(int x, int y, int width, int height, const void* pixels);       // updates a rectangle of level 0
  void CopyLevel(const VDeviceTexture& source, int sourceLevel, int level);  // the levels must match in size and format
  void ReadLevel(int level, void* pixels, int face = 0) const;               // stalls until the GPU has finished
  void CopyFromFrameBuffer();  // copies level 0 from the frame buffer that is bound for reading
  void GenerateLevels();       // generates the mip chain from level 0
  void SetLOD(int level);      // sets the most detailed mip level that may be sampled

  unsigned int GetHandle() const { return m_Handle; }  // the OpenGL texture name
  unsigned int GetTarget() const;

private:
  explicit VDeviceTexture(const VTextureLayout& layout) : m_Layout(layout), m_Stored(layout) {}
  void WriteStored(int level, const void* pixels, int face);
  void MarkWritten(int level);
  void UpdateVisibleLevels();

  VTextureLayout m_Layout;
  VTextureLayout m_Stored;  // the same layout with the format used on the GPU
  unsigned int m_Handle = 0;
  int m_Generation = 0;          // generation of the OpenGL context that owns the texture
  uint32_t m_WrittenLevels = 0;  // a bit for each mip level
  int m_FinestLevel = 0;
};

// A named texture resource. Its size is the full resolution, however many mip levels are currently loaded.
class VTextureObject : public VManagedResource
{
public:
  // Creates an unmanaged texture with one mip level. Without pixels the content is undefined. Warns and returns null if
  // the size is invalid.
  static VSmartPtr<VTextureObject> Create(const char* name, int width, int height, VTextureFormat format,
                                          const void* pixels = nullptr);
  static VSmartPtr<VTextureObject> Create(const char* name, const VTextureLayout& layout);
  // Creates a single-colour texture. It is stored like an ordinary image, so that software drivers need no extra shader
  // variant for it.
  static VSmartPtr<VTextureObject> CreateSolid(const char* name, VColorRef color);

  const char* GetName() const { return GetFilename().AsChar(); }
  const VTextureLayout& GetLayout() const { return m_Layout; }
  int GetWidth() const { return m_Layout.width; }
  int GetHeight() const { return m_Layout.height; }
  int GetLevelCount() const { return m_Layout.levels; }
  VTextureFormat GetFormat() const { return m_Layout.format; }
  VTextureType GetType() const { return m_Layout.type; }
  static int GetBitsPerPixel(VTextureFormat format);

  // Textures may share a device texture, for example a placeholder while they are loading.
  VDeviceTexture* GetDeviceTexture() const { return m_DeviceTexture; }  // null samples as black
  void SetDeviceTexture(VDeviceTexture* texture) { m_DeviceTexture = texture; }

  // Updates a rectangle inside the texture from tightly packed rows.
  void Write(int x, int y, int width, int height, const void* pixels);
  unsigned int GetHandle() const;  // the OpenGL texture name; 0 without a device texture

  virtual size_t GetMemorySize() const;    // CPU and GPU bytes together
  virtual VString GetDescription() const;  // for resource listings

protected:
  explicit VTextureObject(const char* fileName) : VManagedResource(fileName) {}
  VTextureObject(const char* fileName, const VTextureLayout& layout) : VManagedResource(fileName), m_Layout(layout) {}
  void SetLayout(const VTextureLayout& layout) { m_Layout = layout; }

  bool Reload() override { return true; }
  void Unload() override {}

private:
  VTextureLayout m_Layout;
  VSmartPtr<VDeviceTexture> m_DeviceTexture;
};
