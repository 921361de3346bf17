#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

// Bytes and floats stand in memory in the order red, green, blue, alpha.
enum class VTextureFormat
{
  None = 0,
  Color32NoAlpha = 1,  // four bytes, the last one unused
  Color32 = 2,         // four bytes, gamma-encoded; where it matters they are read and written as linear light
  DXT1 = 5,            // blocks of 4 x 4 pixels: of 8 bytes
  DXT1A = 6,           // the same with holes
  DXT3 = 7,            // of 16 bytes
  DXT5 = 8,
  Float4 = 18,         // four 32-bit floats
  Float1 = 20,         // one 32-bit float
  DepthStencil = 68,   // 24 + 8 bits
  Linear32 = 100,      // four bytes, as they are
  CoverageShade,       // two bytes: brightness, which is read as grey, and alpha
  Normalized16x4,
  Float2,
  Half4
};

// A picture in the memory of the graphics card. Row 0 is the top. Main thread only.
class VTextureObject : public VRefTarget
{
public:
  // Without pixels the content is undefined. Null after a warning when the size is impossible.
  static VSmartPtr<VTextureObject> Create(const char* name, int width, int height, VTextureFormat format,
                                          const void* pixels = nullptr);
  ~VTextureObject() override;

  const char* GetName() const { return m_Name.AsChar(); }
  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  VTextureFormat GetFormat() const { return m_Format; }
  static int GetBitsPerPixel(VTextureFormat format);

  void Write(int x, int y, int width, int height, const void* pixels);  // rows without gaps; inside the picture
  unsigned int GetHandle() const { return m_Handle; }                   // for the graphics layer

private:
  VTextureObject(const char* name, int width, int height, VTextureFormat format);

  VString m_Name;
  int m_Width;
  int m_Height;
  VTextureFormat m_Format;
  unsigned int m_Handle = 0;
};
