#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VertexStream.h"
#include "Engine/Render/Overlay/GlyphCache.h"
#include "Engine/Render/Shaders/ShaderProgram.h"

// A 2D vertex. The distance from a line's centre and the line's half width are used for anti-aliasing.
struct VFlatVertex
{
  hkvVec3 position;  // x and y in target pixels, z is the depth
  hkvVec2 texel;     // texture coordinates in texels
  VColorRef color;
  int16_t edgeDistance = 0;  // both distances are in 1/64 pixel
  int16_t edgeHalfWidth = kNoEdge;

  static constexpr int16_t kNoEdge = 32767;
  static constexpr float kEdgeUnits = 64.0f;
};

// The batch behind all pixel-space drawing: shapes, glyphs and images. It keeps their order and starts a new draw call
// only when state or texture changes.
class VFlatBatch
{
public:
  static bool Create();  // call this once the window exists
  static void Delete();
  static VFlatBatch& Get();

  enum class Depth
  {
    Ignore,
    Test,
    TestAndWrite
  };
  void SetDepth(Depth depth);
  void SetClip(const std::optional<VGraphicsState::Rectangle>& clip);

  void AddRectangle(float x, float y, float width, float height, VColorRef color);
  void AddPicture(const VTextureObject* texture, const hkvVec2 (&corners)[2], const hkvVec2 (&uvs)[2], VColorRef color);
  void AddLine(const hkvVec3& start, const hkvVec3& end, VColorRef color, float width);  // ends are pixel centres
  void AddQuad(const hkvVec3 (&corners)[4], VColorRef color);  // corners in order around the quad
  float AddText(const hkvVec3& position, std::string_view text, VColorRef color, float size);
  void Flush();  // draws the batch into the current render context

  float GetTextWidth(std::string_view text, float size);
  float GetLineHeight(float size);

private:
  VFlatBatch(std::unique_ptr<VShaderProgram> program, std::unique_ptr<IVFontFace> face);
  ~VFlatBatch();
  friend std::default_delete<VFlatBatch>;

  void SetTexture(const VTextureObject* texture);
  void AddGlyph(const VGlyph& glyph, const hkvVec3& position, VColorRef color);
  void SendTarget() const;

  std::unique_ptr<VShaderProgram> m_Program;
  int m_PixelToClip;  // uniform locations
  int m_TexelToUv;
  VVertexStream m_Stream;
  unsigned int m_VertexArray = 0;
  unsigned int m_Indices = 0;

  VGlyphCache m_Glyphs;
  std::vector<VFlatVertex> m_Vertices;  // four for each shape
  // Null selects the glyph atlas, which also has a white texel for plain shapes.
  VSmartPtr<const VTextureObject> m_Texture;
  VGraphicsState m_State;
};
