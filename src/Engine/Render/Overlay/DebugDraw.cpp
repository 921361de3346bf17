/*
 * Queues debug shapes and draws them later through the flat batch. World shapes wait in one of two
 * stages, chosen by their depth test flag, and pixel shapes in g_FlatShapes. When drawn, world
 * shapes are projected to pixels on the CPU and cut at the near plane, so both kinds share one
 * batch between VDraw2D::Begin and End. Shapes drawn by a renderer node stay queued until
 * VDebugDraw::Draw, which discards them and draws what is left. The queues are globals without a
 * lock.
 */
#include "Engine/Render/Overlay/DebugDraw.h"

#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Overlay/FlatBatch.h"
#include "Engine/Render/RendererNode.h"

#include <utility>

namespace
{
constexpr float kTextSize = DebugDraw2D::kTextSize;

struct WorldLine
{
  hkvVec3 start;
  hkvVec3 end;
  VColorRef color;
  float width;
};

struct WorldTriangle
{
  hkvVec3 corners[3];
  VColorRef color;
};

struct WorldText
{
  hkvVec3 position;
  VString text;
  VColorRef color;
};

struct Stage
{
  std::vector<WorldLine> lines;
  std::vector<WorldTriangle> triangles;
  std::vector<WorldText> texts;
  bool isDrawnByNode = false;  // keeps the shapes for the nodes that follow

  bool IsEmpty() const { return lines.empty() && triangles.empty() && texts.empty(); }
  void Clear()
  {
    lines.clear();
    triangles.clear();
    texts.clear();
    // Without this reset, Draw would discard the next frame's shapes without drawing them, even if
    // no node had shown them.
    isDrawnByNode = false;
  }
};

struct FlatShape
{
  enum class Kind
  {
    Line,
    Rectangle,
    Text
  };
  Kind kind;
  hkvVec2 start;
  hkvVec2 end;  // for a rectangle, its size
  VColorRef color;
  float size = 1.0f;  // pixels: width of a line, or font size of a text
  VString text;
};

Stage g_Stages[2];  // 0 shapes over everything, 1 shapes with depth test
std::vector<FlatShape> g_FlatShapes;

// Projects world positions to pixels and depth of the main view.
class Projector
{
public:
  // The product applies the camera matrix first and the projection second. The viewport is read
  // once, so a projector is only valid while the context keeps its view and viewport.
  explicit Projector(const VisRenderContext_cl& context)
      : m_WorldToClip(context.GetProjectionMatrix() * context.GetCamera()->GetWorldMatrix())
  {
    context.GetViewport(m_X, m_Y, m_Width, m_Height);
  }

  hkvVec4 ToClip(const hkvVec3& point) const { return m_WorldToClip * hkvVec4(point, 1.0f); }
  // Divides by w, so the point must have passed IsVisible or been cut at the near plane. Clip y
  // points up but pixels count down, hence the minus: in a 1920 x 1080 viewport at 0, 0, x/w = 0.5
  // and y/w = 0.5 give 1440 and 270. The third component keeps the depth for the depth test.
  hkvVec3 ToPixels(const hkvVec4& clip) const
  {
    return {static_cast<float>(m_X) + (0.5f + 0.5f * clip.x / clip.w) * static_cast<float>(m_Width),
            static_cast<float>(m_Y) + (0.5f - 0.5f * clip.y / clip.w) * static_cast<float>(m_Height), clip.z / clip.w};
  }

private:
  hkvMat4 m_WorldToClip;
  int m_X = 0;
  int m_Y = 0;
  int m_Width = 0;
  int m_Height = 0;
};

// Returns whether the point lies beyond the near plane, where clip depth is 0.
bool IsVisible(const hkvVec4& clip)
{
  // The test of w keeps out points behind the camera, which would appear mirrored after the
  // division, and avoids dividing by zero.
  return clip.z >= 0.0f && clip.w > 0.0f;
}

// Returns the point between a and b that lies on the near plane.
hkvVec4 CutAtNearPlane(const hkvVec4& a, const hkvVec4& b)
{
  // Depth changes linearly along the edge in clip space: from a.z = -1 to b.z = 3 the cut lies at
  // -1 / -4 = 0.25 of the way. The points must have different z.
  hkvVec4 cut = a + (b - a) * (a.z / (a.z - b.z));
  // Rounding could leave the depth slightly off the plane.
  cut.z = 0.0f;
  return cut;
}

void DrawLine(const Projector& projector, const WorldLine& line)
{
  hkvVec4 start = projector.ToClip(line.start);
  hkvVec4 end = projector.ToClip(line.end);
  if (!IsVisible(start) && !IsVisible(end))
    return;
  // The cut has to happen before the division by w, since a point behind the camera has no usable
  // pixel position.
  if (!IsVisible(start))
    start = CutAtNearPlane(start, end);
  else if (!IsVisible(end))
    end = CutAtNearPlane(start, end);
  VFlatBatch::Get().AddLine(projector.ToPixels(start), projector.ToPixels(end), line.color, line.width);
}

// Draws the visible part of the triangle. The near plane may leave four corners.
void DrawTriangle(const Projector& projector, const WorldTriangle& triangle)
{
  hkvVec3 corners[4];
  int count = 0;
  // Walks the edges in order and writes each visible corner, followed by the cut where the edge
  // crosses the plane. One visible corner gives 1 + 2 = 3 points and two give 2 + 2 = 4, still in
  // order around the outline.
  for (int i = 0; i < 3; ++i)
  {
    const hkvVec4 corner = projector.ToClip(triangle.corners[i]);
    const hkvVec4 next = projector.ToClip(triangle.corners[(i + 1) % 3]);
    if (IsVisible(corner))
      corners[count++] = projector.ToPixels(corner);
    if (IsVisible(corner) != IsVisible(next))
      corners[count++] = projector.ToPixels(CutAtNearPlane(corner, next));
  }
  // AddQuad takes four corners. Repeating the last one makes the second half of the quad an empty
  // triangle.
  if (count == 3)
    corners[3] = corners[2];
  if (count > 0)
    VFlatBatch::Get().AddQuad(corners, triangle.color);
}

void DrawText(const Projector& projector, const WorldText& text)
{
  const hkvVec4 clip = projector.ToClip(text.position);
  if (!IsVisible(clip))
    return;
  VFlatBatch& batch = VFlatBatch::Get();
  const hkvVec3 center = projector.ToPixels(clip);
  // Half the size of the text, so that 80 x 16 pixels start 40 to the left and 8 above the center.
  // The depth part is 0, which leaves the text at the depth of its position.
  const hkvVec3 toCorner(batch.GetTextWidth(text.text, kTextSize) * 0.5f, batch.GetLineHeight(kTextSize) * 0.5f, 0.0f);
  batch.AddText(center - toCorner, text.text, text.color, kTextSize);
}

void DrawStage(const Projector& projector, const Stage& stage, VFlatBatch::Depth depth)
{
  VFlatBatch& batch = VFlatBatch::Get();
  batch.SetDepth(depth);
  // Opaque triangles go first, so that the transparent ones blend over them. Within each group,
  // shapes keep the order in which they were queued; they aren't sorted by distance.
  for (const WorldTriangle& triangle : stage.triangles)
    if (triangle.color.a == 255)
      DrawTriangle(projector, triangle);
  // Lines are drawn with the opaque shapes whatever their alpha, so in the depth-tested stage they
  // write depth too.
  for (const WorldLine& line : stage.lines)
    DrawLine(projector, line);

  // Transparent shapes test the depth, but don't write it.
  if (depth == VFlatBatch::Depth::TestAndWrite)
    batch.SetDepth(VFlatBatch::Depth::Test);
  for (const WorldTriangle& triangle : stage.triangles)
    if (triangle.color.a < 255)
      DrawTriangle(projector, triangle);
  for (const WorldText& text : stage.texts)
    DrawText(projector, text);
}

void DrawFlatShape(const FlatShape& shape)
{
  switch (shape.kind)
  {
    case FlatShape::Kind::Line:
      return VDraw2D::Line(shape.start.x, shape.start.y, shape.end.x, shape.end.y, shape.color, shape.size);
    case FlatShape::Kind::Rectangle:
      return VDraw2D::Rectangle(shape.start.x, shape.start.y, shape.end.x, shape.end.y, shape.color);
    case FlatShape::Kind::Text:
      VDraw2D::Text(shape.start.x, shape.start.y, shape.text, shape.color, shape.size);
  }
}
}

void VDebugDraw::Line(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float width)
{
  // The flag serves as the index: false selects stage 0, true stage 1.
  g_Stages[depthTest].lines.push_back({start, end, color, width});
}

void VDebugDraw::Triangle(const hkvVec3& a, const hkvVec3& b, const hkvVec3& c, VColorRef color, bool depthTest)
{
  g_Stages[depthTest].triangles.push_back({{a, b, c}, color});
}

void VDebugDraw::Text(const hkvVec3& position, std::string_view text, VColorRef color, bool depthTest)
{
  g_Stages[depthTest].texts.push_back({position, text, color});
}

namespace
{
// Draws with the depth buffer of the scene. The current target may have another one if the scene was drawn into a
// separate picture.
class SceneDepthScope
{
public:
  SceneDepthScope() : m_Previous(VisRenderContext_cl::GetCurrentContext())
  {
    const IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
    VTextureObject* depth = node ? node->GetDepthStencilTarget() : nullptr;
    VTextureObject* picture = m_Previous->GetRenderTarget(0);
    // Keeps the current context if there is no other depth to use, or if its size differs from
    // that of the picture and the two wouldn't match pixel for pixel.
    if (!depth || !picture || depth == m_Previous->GetDepthStencilTarget() ||
        depth->GetWidth() != picture->GetWidth() || depth->GetHeight() != picture->GetHeight())
      return;
    const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
    context->SetName("DebugDraw");
    context->SetRenderTarget(0, picture);
    context->SetDepthStencilTarget(depth);
    context->Activate();
  }
  // Runs even if the constructor changed nothing; then it activates the context that was current
  // anyway.
  ~SceneDepthScope() { m_Previous->Activate(); }
  SceneDepthScope(const SceneDepthScope&) = delete;
  SceneDepthScope& operator=(const SceneDepthScope&) = delete;

private:
  VSmartPtr<VisRenderContext_cl> m_Previous;
};
}

// Returns the projector of the current node, which draws the shapes with its own view in the pixels of its own picture.
static Projector GetCurrentProjector()
{
  const IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  return Projector(node ? *node->GetViewContext() : *VisRenderContext_cl::GetMainContext());
}

void VDebugDraw::DrawInScene()
{
  Stage& stage = g_Stages[1];
  if (stage.IsEmpty())
    return;
  // Must surround Begin and End, because End flushes the batch and the shapes have to reach the
  // target with the scene's depth.
  const SceneDepthScope scope;
  VDraw2D::Begin();
  DrawStage(GetCurrentProjector(), stage, VFlatBatch::Depth::TestAndWrite);
  VDraw2D::End();
  // The pointer converts to bool: true inside a node. Outside one, nobody else will need the
  // shapes and they are dropped at once.
  stage.isDrawnByNode = VisRenderer_cl::GetCurrentNode();
  if (!stage.isDrawnByNode)
    stage.Clear();
}

void VDebugDraw::DrawOverScene()
{
  VDraw2D::Begin();
  DrawStage(GetCurrentProjector(), g_Stages[0], VFlatBatch::Depth::Ignore);
  // Pixel shapes follow the world shapes and therefore cover them, as this pass ignores depth.
  for (const FlatShape& shape : g_FlatShapes)
    DrawFlatShape(shape);
  VDraw2D::End();
  // This flag stands for g_FlatShapes as well, since both are drawn together here.
  g_Stages[0].isDrawnByNode = VisRenderer_cl::GetCurrentNode();
  if (g_Stages[0].isDrawnByNode)
    return;
  g_Stages[0].Clear();
  g_FlatShapes.clear();
}

void VDebugDraw::Draw()
{
  // Has to be checked before the loop below, because Clear resets the flag. Otherwise, pixel
  // shapes that a node has drawn would be drawn again.
  if (g_Stages[0].isDrawnByNode)
    g_FlatShapes.clear();
  for (Stage& stage : g_Stages)
    if (stage.isDrawnByNode)
      stage.Clear();
  // Stages cleared above are empty by now, so only shapes that no node has drawn appear here.
  DrawInScene();
  DrawOverScene();
}

void DebugDraw2D::Line(float x1, float y1, float x2, float y2, VColorRef color, float width)
{
  g_FlatShapes.push_back({FlatShape::Kind::Line, {x1, y1}, {x2, y2}, color, width, {}});
}

void DebugDraw2D::Rectangle(float x, float y, float width, float height, VColorRef color)
{
  g_FlatShapes.push_back({FlatShape::Kind::Rectangle, {x, y}, {width, height}, color, 1.0f, {}});
}

void DebugDraw2D::Text(float x, float y, std::string_view text, VColorRef color, float size)
{
  g_FlatShapes.push_back({FlatShape::Kind::Text, {x, y}, {}, color, size, text});
}
