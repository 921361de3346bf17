#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Scene/Resource.h"

#include <cstdint>

// Bytes and floats stand in memory in the order red, green, blue, alpha. Colours are gamma-encoded; whether a shader
// reads them as linear light is for its sampler to say.
enum class VTextureFormat
{
  None = 0,
  Color32NoAlpha = 1,  // four bytes, the last one unused
  Color32 = 2,         // four bytes; as a target it takes linear light when the draw asks for that
  DXT1 = 5,            // blocks of 4 x 4 pixels: of 8 bytes
  DXT1A = 6,           // the same with holes
  DXT3 = 7,            // of 16 bytes
  DXT5 = 8,
  Float4 = 18,        // four 32-bit floats
  Float1 = 20,        // one 32-bit float
  DepthStencil = 68,  // 24 + 8 bits
  Linear32 = 100,     // four bytes, as they are
  CoverageShade,      // two bytes: brightness, which is read as grey, and alpha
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
  int levels = 1;  // each half the size of the one before, never below 1
  VTextureType type = VTextureType::Flat;
  int depth = 1;  // of volumes

  size_t GetLevelBytes(int level) const;  // of one face
  int GetFaceCount() const { return type == VTextureType::Cube ? 6 : 1; }
};

// A picture in the memory of the graphics card. Levels may come one by one and in any order: only those that have been
// written are ever seen, so a texture with its small levels alone is already a blurred picture. Main thread only.
class VDeviceTexture : public VRefTarget
{
public:
  static VSmartPtr<VDeviceTexture> Create(const VTextureLayout& layout);  // null, silently, for an impossible size
  ~VDeviceTexture() override;
  static VTextureFormat GetStoredFormat(const VTextureLayout& layout);  // what is written gets unpacked to this

  const VTextureLayout& GetLayout() const { return m_Layout; }
  void GetLevelSize(int level, int& width, int& height) const;
  size_t GetMemorySize() const;  // bytes of all levels
  static size_t GetTotalMemory();

  // Rows from the top without gaps; all slices of a volume at once.
  void WriteLevel(int level, const void* pixels, int face = 0);
  void Write(int x, int y, int width, int height, const void* pixels);       // a part of level 0
  void CopyLevel(const VDeviceTexture& source, int sourceLevel, int level);  // of the same size and format
  void ReadLevel(int level, void* pixels, int face = 0) const;               // waits for the graphics card
  void CopyFromFrameBuffer();  // level 0, from the one that is bound for reading
  void GenerateLevels();       // all others from level 0
  void SetLOD(int level);      // the finest level that may be seen

  unsigned int GetHandle() const { return m_Handle; }  // for the graphics layer
  unsigned int GetTarget() const;

private:
  explicit VDeviceTexture(const VTextureLayout& layout) : m_Layout(layout), m_Stored(layout) {}
  void WriteStored(int level, const void* pixels, int face);
  void MarkWritten(int level);
  void UpdateVisibleLevels();

  VTextureLayout m_Layout;
  VTextureLayout m_Stored;  // the same, but for the format that the graphics card has it in
  unsigned int m_Handle = 0;
  int m_Generation = 0;          // of the graphics layer
  uint32_t m_WrittenLevels = 0;  // a bit each
  int m_FinestLevel = 0;
};

// A texture by name. Its size is that of the full picture, whatever the device texture holds of it at the moment.
class VTextureObject : public VManagedResource
{
public:
  // One level, without a manager. Without pixels the content is undefined. Null after a warning when the size is
  // impossible.
  static VSmartPtr<VTextureObject> Create(const char* name, int width, int height, VTextureFormat format,
                                          const void* pixels = nullptr);
  static VSmartPtr<VTextureObject> Create(const char* name, const VTextureLayout& layout);
  // One pixel. The graphics card sees a picture like others in it, which saves software drivers a program of its own.
  static VSmartPtr<VTextureObject> CreateSolid(const char* name, VColorRef color);

  const char* GetName() const { return GetFilename().AsChar(); }
  const VTextureLayout& GetLayout() const { return m_Layout; }
  int GetWidth() const { return m_Layout.width; }
  int GetHeight() const { return m_Layout.height; }
  int GetDepth() const { return m_Layout.depth; }
  int GetLevelCount() const { return m_Layout.levels; }
  VTextureFormat GetFormat() const { return m_Layout.format; }
  VTextureType GetType() const { return m_Layout.type; }
  static int GetBitsPerPixel(VTextureFormat format);
  static unsigned int ToDeviceFormat(VTextureFormat format);  // the name that the graphics card has for it

  // Several textures may show one device texture, as those that wait for their own show a placeholder's.
  VDeviceTexture* GetDeviceTexture() const { return m_DeviceTexture; }  // null shows black
  void SetDeviceTexture(VDeviceTexture* texture) { m_DeviceTexture = texture; }

  void Write(int x, int y, int width, int height, const void* pixels);  // rows without gaps; inside the picture
  unsigned int GetHandle() const;  // for the graphics layer; 0 without device texture

  virtual size_t GetMemorySize() const;    // its own bytes and those of the device texture
  virtual VString GetDescription() const;  // for lists of resources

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
