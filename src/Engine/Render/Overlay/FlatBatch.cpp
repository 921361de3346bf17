/*
 * Collects pixel-space quads for shapes, lines, pictures and text in one vertex list and draws
 * them with a single shader program. The Add functions append vertices, and Flush uploads and
 * draws them, so the last quads stay pending until it is called. Depth, clip and texture apply to
 * the whole pending batch, which is why their setters flush before a change. Texture coordinates
 * are kept in texels and scaled at draw time, which lets the glyph atlas grow while quads wait.
 * Create must succeed before Get is used, and Delete needs the GL context to be current.
 */
#include "Engine/Render/Overlay/FlatBatch.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Utf8.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderContext.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace
{
constexpr const char* kFontPath = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
constexpr float kSmallestText = 6.0f;
constexpr float kLargestText = 128.0f;
constexpr int kTabWidth = 4;           // letters
constexpr float kWidestLine = 500.0f;  // pixels

constexpr size_t kStreamSize = 4 << 20;
constexpr int kCornersPerQuad = 4;
constexpr int kIndicesPerQuad = 6;
// 16-bit indices reach 65536 vertices, so one draw holds 16384 quads and the last index is 65535.
constexpr int kQuadsPerDraw = 65536 / kCornersPerQuad;

constexpr const char* kVertexText = R"(
layout(location=0) in vec3 Position;
layout(location=1) in vec2 Texel;
layout(location=2) in vec4 Color;
layout(location=3) in vec2 Edge;
uniform vec4 PixelToClip;
uniform vec2 TexelToUv;
out vec2 uv;
out vec4 color;
out vec2 edge;
void main()
{
  uv = Texel * TexelToUv;
  color = Color;
  edge = Edge / 64.0;
  gl_Position = vec4(Position.xy * PixelToClip.xy + PixelToClip.zw, Position.z, 1);
})";

constexpr const char* kPixelText = R"(
in vec2 uv;
in vec4 color;
in vec2 edge;
uniform sampler2D BaseTexture;
out vec4 result;
void main()
{
  result = texture(BaseTexture, uv) * color;
  result.a *= clamp(edge.y + 0.5 - abs(edge.x), 0.0, 1.0);
  if (result.a < 0.002)
    discard;
})";

std::unique_ptr<VFlatBatch> g_Batch;

std::unique_ptr<IVFontFace> OpenFace()
{
  std::unique_ptr<IVFontFace> face = VOpenFontFace(kFontPath);
  if (face)
    return face;
  VisError_cl::Warning("The font \"%s\" is missing, texts are drawn with coarse letters", kFontPath);
  return VMakeDotFontFace();
}

int GetPixelSize(float size)
{
  // Whole sizes from 6 to 128 limit how many glyph sets the atlas has to hold: 14.4 gives 14, 200
  // gives 128.
  return static_cast<int>(std::lround(std::clamp(size, kSmallestText, kLargestText)));
}

// Returns whether text of this colour gets a dark border. Dark letters need none: they are used on bright ground, where
// it would blur them.
bool WantsBorder(VColorRef color)
{
  constexpr int kDarkest = 90;
  // Green weighs most: pure green gives 1275 / 8 = 159 and gets a border, while pure red gives 63
  // and pure blue 31.
  return (color.r * 2 + color.g * 5 + color.b) / 8 > kDarkest;
}

// Calls draw (letter, column, line) for every visible letter of the text. Returns the column after the last letter.
template <typename Draw>
int LayOut(std::string_view text, Draw draw)
{
  int column = 0;
  int line = 0;
  while (!text.empty())
  {
    // The loop ends only because VTakeCharacter shortens the text. A tab moves to the next
    // multiple of 4, from column 5 to 8 and from column 4 also to 8. Other control characters
    // match no branch and take up no column.
    const char32_t letter = VTakeCharacter(text);
    if (letter == '\n')
    {
      column = 0;
      ++line;
    }
    else if (letter == '\t')
      column += kTabWidth - column % kTabWidth;
    else if (letter >= ' ')
      draw(letter, column++, line);
  }
  return column;
}

// The bound vertex array records this layout together with the current GL_ARRAY_BUFFER, so both
// must be bound before the call.
void DescribeVertices()
{
  constexpr auto stride = static_cast<GLsizei>(sizeof(VFlatVertex));
  const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
  glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, at(offsetof(VFlatVertex, position)));
  glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, stride, at(offsetof(VFlatVertex, texel)));
  glVertexAttribPointer(2, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, stride, at(offsetof(VFlatVertex, color)));
  // Reads two shorts, so edgeHalfWidth must directly follow edgeDistance in the vertex.
  glVertexAttribPointer(3, 2, GL_SHORT, GL_FALSE, stride, at(offsetof(VFlatVertex, edgeDistance)));
  for (GLuint attribute = 0; attribute < 4; ++attribute)
    glEnableVertexAttribArray(attribute);
}

// Fills the index buffer with two triangles for each quad.
void FillIndices()
{
  // Quad 1 gets the indices 4, 5, 6, 4, 6, 7. This relies on each shape adding exactly four
  // vertices in order around its outline.
  std::vector<uint16_t> indices;
  indices.reserve(kQuadsPerDraw * kIndicesPerQuad);
  for (int quad = 0; quad < kQuadsPerDraw; ++quad)
    for (int corner : {0, 1, 2, 0, 2, 3})
      indices.push_back(static_cast<uint16_t>(quad * kCornersPerQuad + corner));
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof(uint16_t)), indices.data(),
               GL_STATIC_DRAW);
}
}

bool VFlatBatch::Create()
{
  constexpr VShaderText vertexTexts[] = {{kVertexText, "FlatBatch.vertex"}};
  constexpr VShaderText pixelTexts[] = {{kPixelText, "FlatBatch.pixel"}};
  std::unique_ptr<VShaderProgram> program = VShaderProgram::Create("FlatBatch", vertexTexts, pixelTexts);
  if (!program)
    return false;
  g_Batch.reset(new VFlatBatch(std::move(program), OpenFace()));
  return true;
}

void VFlatBatch::Delete()
{
  g_Batch.reset();
}

VFlatBatch& VFlatBatch::Get()
{
  return *g_Batch;
}

// The uniforms are looked up through m_Program, not the moved-from parameter, so m_Program must
// stay declared before them.
VFlatBatch::VFlatBatch(std::unique_ptr<VShaderProgram> program, std::unique_ptr<IVFontFace> face)
    : m_Program(std::move(program)),
      m_PixelToClip(m_Program->FindUniform("PixelToClip")),
      m_TexelToUv(m_Program->FindUniform("TexelToUv")),
      m_Stream(kStreamSize),
      m_Glyphs(std::move(face))
{
  glGenVertexArrays(1, &m_VertexArray);
  glGenBuffers(1, &m_Indices);
  // The vertex array also stores the element buffer binding, so it has to be bound before the
  // index buffer.
  glBindVertexArray(m_VertexArray);
  glBindBuffer(GL_ARRAY_BUFFER, m_Stream.GetHandle());
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_Indices);
  DescribeVertices();
  FillIndices();
  m_State.blend = {.isEnabled = true,
                   .source = VBlendFactor::SourceAlpha,
                   .target = VBlendFactor::InverseSourceAlpha,
                   .sourceAlpha = VBlendFactor::One,
                   .targetAlpha = VBlendFactor::InverseSourceAlpha};
}

VFlatBatch::~VFlatBatch()
{
  glDeleteVertexArrays(1, &m_VertexArray);
  glDeleteBuffers(1, &m_Indices);
}

void VFlatBatch::SetDepth(Depth depth)
{
  const VDepthStencilState state{.depthTest = depth != Depth::Ignore, .depthWrite = depth == Depth::TestAndWrite};
  if (state == m_State.depthStencil)
    return;
  // The pending quads were added under the old state, so they are drawn before it changes.
  Flush();
  m_State.depthStencil = state;
}

void VFlatBatch::SetClip(const std::optional<VGraphicsState::Rectangle>& clip)
{
  if (clip == m_State.clip)
    return;
  Flush();
  m_State.clip = clip;
}

void VFlatBatch::SetTexture(const VTextureObject* texture)
{
  if (texture == m_Texture)
    return;
  // Flush resets m_Texture to null, so the new texture may be assigned only afterwards.
  Flush();
  m_Texture = texture;
}

void VFlatBatch::AddQuad(const hkvVec3 (&corners)[4], VColorRef color)
{
  SetTexture(nullptr);
  for (const hkvVec3& corner : corners)
    m_Vertices.push_back({corner, {VGlyphCache::kWhiteTexel, VGlyphCache::kWhiteTexel}, color});
}

void VFlatBatch::AddRectangle(float x, float y, float width, float height, VColorRef color)
{
  AddQuad({{x, y, 0}, {x + width, y, 0}, {x + width, y + height, 0}, {x, y + height, 0}}, color);
}

void VFlatBatch::AddPicture(const VTextureObject* texture, const hkvVec2 (&corners)[2], const hkvVec2 (&uvs)[2],
                            VColorRef color)
{
  // The texture must not be null, since its size is read below. Flush's scale divides by that size
  // again: a uv of 0.5 on a width of 256 is stored as 128.
  SetTexture(texture);
  const auto width = static_cast<float>(texture->GetWidth());
  const auto height = static_cast<float>(texture->GetHeight());
  for (const auto& [column, row] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
    m_Vertices.push_back({{corners[column].x, corners[row].y, 0}, {uvs[column].x * width, uvs[row].y * height}, color});
}

void VFlatBatch::AddLine(const hkvVec3& start, const hkvVec3& end, VColorRef color, float width)
{
  SetTexture(nullptr);
  constexpr float kSoftBorder = 1.0f;  // pixels in which the edge fades out
  // The upper limit keeps the distances within int16_t: at 500 pixels the edge lies 250 + 1 pixels
  // from the centre, stored as 251 * 64 = 16064.
  const float halfWidth = std::clamp(width, 1.0f, kWidestLine) * 0.5f;
  const hkvVec2 way(end.x - start.x, end.y - start.y);
  const float length = way.GetLength();
  // A line of zero length has no direction. It is laid along x, and the caps make it one pixel
  // long.
  const hkvVec2 direction = length > 0.0f ? way * (1.0f / length) : hkvVec2(1.0f, 0.0f);
  const hkvVec2 side = hkvVec2(-direction.y, direction.x) * (halfWidth + kSoftBorder);
  const hkvVec2 cap = direction * 0.5f;
  const auto edge = static_cast<int16_t>((halfWidth + kSoftBorder) * VFlatVertex::kEdgeUnits);
  const auto half = static_cast<int16_t>(halfWidth * VFlatVertex::kEdgeUnits);
  const auto add = [&](const hkvVec3& point, hkvVec2 offset, int16_t distance) {
    m_Vertices.push_back({{point.x + offset.x, point.y + offset.y, point.z},
                          {VGlyphCache::kWhiteTexel, VGlyphCache::kWhiteTexel},
                          color,
                          distance,
                          half});
  };
  // Opposite signs on the two long sides make the interpolated distance pass through zero on the
  // centre line.
  const auto otherEdge = static_cast<int16_t>(-edge);
  add(start, side - cap, edge);
  add(end, side + cap, edge);
  add(end, cap - side, otherEdge);
  add(start, hkvVec2() - side - cap, otherEdge);
}

float VFlatBatch::AddText(const hkvVec3& position, std::string_view text, VColorRef color, float size)
{
  SetTexture(nullptr);
  const int pixelSize = GetPixelSize(size);
  const IVFontFace::Metrics metrics = m_Glyphs.GetMetrics(pixelSize);
  // On whole pixels the texels of a glyph coincide with target pixels, so linear filtering does
  // not blur it.
  const hkvVec3 start(std::floor(position.x + 0.5f), std::floor(position.y + 0.5f), position.z);
  const bool hasBorder = WantsBorder(color);
  const int columns = LayOut(text, [&](char32_t letter, int column, int line) {
    // Spaces and letters refused by a full atlas add no quad, but their column still counts, so
    // the rest of the text keeps its place.
    const VGlyph* glyph = letter == ' ' ? nullptr : m_Glyphs.Find(letter, pixelSize, hasBorder);
    if (glyph)
      AddGlyph(*glyph,
               start + hkvVec3(static_cast<float>(column * metrics.advance),
                               static_cast<float>(line * metrics.lineHeight), 0.0f),
               color);
  });
  return start.x + static_cast<float>(columns * metrics.advance);
}

void VFlatBatch::AddGlyph(const VGlyph& glyph, const hkvVec3& position, VColorRef color)
{
  const float left = position.x + static_cast<float>(glyph.left);
  const float top = position.y + static_cast<float>(glyph.top);
  const auto width = static_cast<float>(glyph.width);
  const auto height = static_cast<float>(glyph.height);
  const auto u = static_cast<float>(glyph.texelX);
  const auto v = static_cast<float>(glyph.texelY);
  m_Vertices.push_back({{left, top, position.z}, {u, v}, color});
  m_Vertices.push_back({{left + width, top, position.z}, {u + width, v}, color});
  m_Vertices.push_back({{left + width, top + height, position.z}, {u + width, v + height}, color});
  m_Vertices.push_back({{left, top + height, position.z}, {u, v + height}, color});
}

float VFlatBatch::GetTextWidth(std::string_view text, float size)
{
  int columns = 0;
  // LayOut returns only the last line's column, so the widest line is tracked here. Trailing
  // spaces count, but a tab counts only if a letter follows it.
  LayOut(text, [&](char32_t, int column, int) { columns = std::max(columns, column + 1); });
  return static_cast<float>(columns * m_Glyphs.GetMetrics(GetPixelSize(size)).advance);
}

float VFlatBatch::GetLineHeight(float size)
{
  return static_cast<float>(m_Glyphs.GetMetrics(GetPixelSize(size)).lineHeight);
}

// Maps the viewport's top left to (-1, 1) and its bottom right to (1, -1). With x = 0 and a width
// of 800 the scale is 0.0025, so pixel 400 lands on 0. The program must already be in use, because
// glUniform4f writes to the current one.
void VFlatBatch::SendTarget() const
{
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;
  VisRenderContext_cl::GetCurrentContext()->GetViewport(x, y, width, height);
  const float scaleX = 2.0f / static_cast<float>(width);
  const float scaleY = -2.0f / static_cast<float>(height);
  glUniform4f(m_PixelToClip, scaleX, scaleY, -1.0f - static_cast<float>(x) * scaleX,
              1.0f - static_cast<float>(y) * scaleY);
}

void VFlatBatch::Flush()
{
  if (!VVideoDevice::IsDrawing())
    m_Vertices.clear();
  if (!m_Vertices.empty())
  {
    VGraphics::SetState(m_State);
    m_Program->Use();
    SendTarget();
    // The atlas is fetched only now, because adding text may have replaced it with a larger
    // texture.
    const VTextureObject& texture = *(m_Texture ? m_Texture.Get() : m_Glyphs.GetTexture());
    glUniform2f(m_TexelToUv, 1.0f / static_cast<float>(texture.GetWidth()),
                1.0f / static_cast<float>(texture.GetHeight()));
    VGraphics::BindTexture(0, GL_TEXTURE_2D, texture.GetHandle());
    // Reads the colours as they are stored, without conversion to linear light.
    VGraphics::BindSampler(0, VGraphics::GetSampler(kLinearClamped));
    glBindVertexArray(m_VertexArray);
    const int vertexCount = static_cast<int>(m_Vertices.size());
    const int firstVertex = m_Stream.Append(m_Vertices.data(), vertexCount, sizeof(VFlatVertex));
    // The base vertex lets the same 16-bit indices serve every part of the batch. 70000 vertices
    // are 17500 quads, drawn as 16384 and then 1116.
    for (int first = 0; first < vertexCount; first += kQuadsPerDraw * kCornersPerQuad)
    {
      const int quads = std::min((vertexCount - first) / kCornersPerQuad, kQuadsPerDraw);
      glDrawElementsBaseVertex(GL_TRIANGLES, quads * kIndicesPerQuad, GL_UNSIGNED_SHORT, nullptr, firstVertex + first);
    }
    m_Vertices.clear();
  }
  // The atlas may be cleared only at this point, when the quads that refer to it have been drawn
  // or dropped.
  m_Texture = nullptr;
  m_Glyphs.RenewIfFull();
}
