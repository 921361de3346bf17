/*
 * Draws 2D shapes in pixels through the shared VFlatBatch and keeps a queue of printed messages.
 * Begin resets the batch state and End flushes it, and the pair must not be nested. Messages are
 * formatted when printed and wait until VisMessage_cl::Draw, which opens its own pair and so must
 * be called outside any other.
 */
#include "Engine/Render/Overlay/Draw2D.h"

#include "Engine/Base/Assert.h"
#include "Engine/Render/Overlay/FlatBatch.h"
#include "Engine/Render/RendererNode.h"

#include <algorithm>
#include <cmath>

static bool g_IsDrawing2D = false;  // true between Begin and End

void VDraw2D::Begin()
{
  V_ASSERT(!g_IsDrawing2D);
  g_IsDrawing2D = true;
  VFlatBatch& batch = VFlatBatch::Get();
  // The batch is shared, so an earlier user may have left another depth mode or clip rectangle.
  batch.SetDepth(VFlatBatch::Depth::Ignore);
  batch.SetClip(std::nullopt);
}

void VDraw2D::End()
{
  V_ASSERT(g_IsDrawing2D);
  g_IsDrawing2D = false;
  VFlatBatch::Get().Flush();
}

void VDraw2D::Rectangle(float x, float y, float width, float height, VColorRef color)
{
  VFlatBatch::Get().AddRectangle(x, y, width, height, color);
}

void VDraw2D::Line(float x1, float y1, float x2, float y2, VColorRef color, float width)
{
  // Straight lines fill whole pixels and stay sharp.
  const float thickness = std::max(1.0f, std::floor(width + 0.5f));
  // Spreads the thickness around the line. At y = 10, width 3 gives shift 1 and fills rows 9 to
  // 11; width 2 gives shift 0 and fills rows 10 and 11.
  const float shift = std::floor((thickness - 1.0f) * 0.5f);
  // The added 1 includes both end pixels: from x = 5 to 8 are 4 pixels. Slanted lines run between
  // pixel centers instead, hence their offset of 0.5.
  if (y1 == y2)
    Rectangle(std::min(x1, x2), y1 - shift, std::abs(x2 - x1) + 1.0f, thickness, color);
  else if (x1 == x2)
    Rectangle(x1 - shift, std::min(y1, y2), thickness, std::abs(y2 - y1) + 1.0f, color);
  else
    VFlatBatch::Get().AddLine({x1 + 0.5f, y1 + 0.5f, 0.0f}, {x2 + 0.5f, y2 + 0.5f, 0.0f}, color, width);
}

void VDraw2D::Picture(const VTextureObject* texture, float x, float y, float width, float height, hkvVec2 uvMin,
                      hkvVec2 uvMax, VColorRef color)
{
  VFlatBatch::Get().AddPicture(texture, {{x, y}, {x + width, y + height}}, {uvMin, uvMax}, color);
}

void VDraw2D::Triangles(std::span<const VSimpleVertex> corners, VTextureObject* texture, VCompiledShaderPass& pass)
{
  // Shapes still waiting in the batch must be drawn first to stay beneath the triangles.
  VFlatBatch::Get().Flush();
  DeferrishlyRendererNode::RenderVertices(corners, pass, texture);
}

float VDraw2D::Text(float x, float y, std::string_view text, VColorRef color, float size)
{
  return VFlatBatch::Get().AddText({x, y, 0.0f}, text, color, size);
}

float VDraw2D::GetTextWidth(std::string_view text, float size)
{
  return VFlatBatch::Get().GetTextWidth(text, size);
}

float VDraw2D::GetLineHeight(float size)
{
  return VFlatBatch::Get().GetLineHeight(size);
}

void VDraw2D::SetClipRectangle(float x, float y, float width, float height)
{
  // Rounds the edges, not the size, so that adjoining rectangles meet without a gap. With x = 10.4
  // and width 5.2, the edges are 10 and 16, and a neighbour at 15.6 also starts at 16. A negative
  // size becomes 0.
  const auto round = [](float value) { return static_cast<int>(std::lround(value)); };
  const int left = round(x);
  const int top = round(y);
  VFlatBatch::Get().SetClip(
      VGraphicsState::Rectangle{left, top, std::max(0, round(x + width) - left), std::max(0, round(y + height) - top)});
}

void VDraw2D::ResetClipRectangle()
{
  VFlatBatch::Get().SetClip(std::nullopt);
}

namespace
{
struct Message
{
  int x;
  int y;
  VColorRef color;
  VString text;
};

std::vector<Message> g_Messages;
int g_MaxMessages = 100;

void AddMessage(int x, int y, VColorRef color, const char* format, va_list arguments)
{
  // Messages beyond the limit are dropped without being formatted.
  if (static_cast<int>(g_Messages.size()) < g_MaxMessages)
    g_Messages.push_back({x, y, color, FormatStringV(format, arguments)});
}
}

void VisMessage_cl::Print(int /*fontIndex*/, int x, int y, const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  AddMessage(x, y, {255, 255, 255}, format, arguments);
  va_end(arguments);
}

void VisMessage_cl::Print(int /*fontIndex*/, int x, int y, VColorRef color, const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  AddMessage(x, y, color, format, arguments);
  va_end(arguments);
}

int VisMessage_cl::GetMaxLines()
{
  return g_MaxMessages;
}

void VisMessage_cl::SetMaxLines(int count)
{
  // Applies to later messages only; those already queued stay. With 0, no more are accepted.
  g_MaxMessages = count;
}

void VisMessage_cl::Draw()
{
  VDraw2D::Begin();
  for (const Message& message : g_Messages)
    VDraw2D::Text(static_cast<float>(message.x), static_cast<float>(message.y), message.text, message.color);
  VDraw2D::End();
  // Each message is shown by one Draw only and must be printed again to stay visible.
  g_Messages.clear();
}
