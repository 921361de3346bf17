/*
 * Turns drawing calls in context units into batches of textured triangles in pixels. Begin sets
 * the transform and technique; images and quads are then mapped to pixels and collected by
 * AddQuad, and Flush draws what has gathered. A change of texture or technique flushes by itself,
 * so quads appear in the order of the calls. The last batch needs an explicit Flush, before the
 * next Begin replaces the technique.
 */
#include "Engine/Gui/Graphics.h"

#include "Engine/Gui/ImageStates.h"
#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

VColorRef ScaleAlpha(VColorRef color, float factor)
{
  color.a = static_cast<uint8_t>(std::clamp(color.a * factor + 0.5f, 0.0f, 255.0f));
  return color;
}

VGraphicsInfo::VGraphicsInfo() = default;
VGraphicsInfo::~VGraphicsInfo() = default;

// Batch

void VGraphicsInfo::Begin(const VGuiTransform& transform, VCompiledTechnique& technique)
{
  // A new context starts without a clip rectangle. The pixels per unit stay as set here even when
  // ScaleAbout changes the transform.
  m_State = {transform, std::nullopt};
  m_PixelsPerUnit = std::max(transform.scale.x, transform.scale.y);
  m_Technique = &technique;
}

void VGraphicsInfo::Flush()
{
  if (!m_Vertices.empty())
    VDraw2D::Triangles(m_Vertices, m_Texture, *m_Technique->GetPass(0));
  m_Vertices.clear();
  // With no texture set, the next AddQuad sees a change and stores its own.
  m_Texture = nullptr;
}

void VGraphicsInfo::SetTechnique(VCompiledTechnique* technique)
{
  if (technique != m_Technique)
    Flush();
  m_Technique = technique;
}

// The corners are in pixels, clockwise from the one that shows the minimum of the range.
void VGraphicsInfo::AddQuad(VTextureObject* texture, const hkvVec2 (&corners)[4], const VRectanglef& range,
                            VColorRef color)
{
  constexpr size_t kMaxVerticesPerDraw = 6 * 4096;
  if (texture != m_Texture || m_Vertices.size() >= kMaxVerticesPerDraw)
  {
    Flush();
    m_Texture = texture;
  }
  const hkvVec2 texCoords[] = {range.min, {range.max.x, range.min.y}, range.max, {range.min.x, range.max.y}};
  for (const int i : {0, 1, 2, 0, 2, 3})
    m_Vertices.push_back({{corners[i].x, corners[i].y, 0.0f}, texCoords[i], color});
}

// State

void VGraphicsInfo::ScaleAbout(hkvVec2 center, hkvVec2 scale)
{
  VGuiTransform& transform = m_State.transform;
  // The offset is chosen so that the centre keeps its pixel position. With scale 2, offset 10 and
  // centre 50 it lies at 110; a factor of 1.5 makes the scale 3 and the offset 110 - 150 = -40.
  const hkvVec2 fixedPoint = transform.Apply(center);
  transform = {{transform.scale.x * scale.x, transform.scale.y * scale.y}, {}};
  transform.offset = fixedPoint - transform.Apply(center);
}

static VRectanglef IntersectBoxes(const VRectanglef& a, const VRectanglef& b)
{
  return {{std::max(a.min.x, b.min.x), std::max(a.min.y, b.min.y)},
          {std::min(a.max.x, b.max.x), std::min(a.max.y, b.max.y)}};
}

void VGraphicsInfo::Clip(const VRectanglef& box)
{
  // The clip is stored in pixels, so later changes of the transform do not move it. Nested clips
  // can only shrink; boxes that do not meet give a minimum beyond the maximum, which DrawPixels
  // rejects.
  const VRectanglef pixels = m_State.transform.Apply(box);
  m_State.clip = m_State.clip ? IntersectBoxes(*m_State.clip, pixels) : pixels;
}

// Quads

void VGraphicsInfo::DrawPixels(VTextureObject* texture, const VRectanglef& pixels, const VRectanglef& range,
                               VColorRef color)
{
  const VRectanglef box = m_State.clip ? IntersectBoxes(pixels, *m_State.clip) : pixels;
  if (!texture || color.a == 0 || !(box.min.x < box.max.x && box.min.y < box.max.y))
    return;
  // A clipped quad shows the matching part of its range: pixels 0 to 100 cut down to 25 to 100
  // start a quarter of the way in. Neither divisor is zero, because the box inside the quad is not
  // empty.
  const auto toFractions = [&](hkvVec2 point) {
    return hkvVec2((point.x - pixels.min.x) / pixels.GetSize().x, (point.y - pixels.min.y) / pixels.GetSize().y);
  };
  AddQuad(texture, {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}},
          box == pixels ? range : range.GetPart({toFractions(box.min), toFractions(box.max)}), color);
}

// Edges snap to pixels, which keeps thin lines sharp; a line never gets thinner than one pixel.
void VGraphicsInfo::DrawQuad(VTextureObject* texture, const VRectanglef& box, const VRectanglef& range, VColorRef color)
{
  if (!(box.min.x < box.max.x && box.min.y < box.max.y))
    return;
  VRectanglef pixels = m_State.transform.Apply(box);
  if (!(pixels.min.x < pixels.max.x && pixels.min.y < pixels.max.y))
    return;
  pixels.min = {std::round(pixels.min.x), std::round(pixels.min.y)};
  // A line from 10.1 to 10.4 rounds to 10 at both ends and is widened to 10 to 11.
  pixels.max = {std::max(std::round(pixels.max.x), pixels.min.x + 1.0f),
                std::max(std::round(pixels.max.y), pixels.min.y + 1.0f)};
  DrawPixels(texture, pixels, range, color);
}

// Images

static VRectanglef GetAnimationFrame(const VImageState& image, double seconds)
{
  if (image.frameCount <= 1)
    return kUnitRectangle;
  // A looping animation wraps round, any other holds its last frame, and negative time shows frame
  // 0. Ten frames in four columns need three rows; frame 6 is then in column 2 of row 1, both
  // counted from 0.
  const double elapsed = std::max(seconds * image.framesPerSecond, 0.0);
  const int frame =
      static_cast<int>(image.loops ? std::fmod(elapsed, image.frameCount) : std::min(elapsed, image.frameCount - 1.0));
  const int rows = (image.frameCount + image.frameColumns - 1) / image.frameColumns;
  const hkvVec2 size(1.0f / static_cast<float>(image.frameColumns), 1.0f / static_cast<float>(rows));
  return VRectanglef::FromSize({static_cast<float>(frame % image.frameColumns) * size.x,
                                static_cast<float>(frame / image.frameColumns) * size.y},
                               size);
}

// Returns the centred part of a picture that has the proportions of the box.
static VRectanglef GetCoveringPart(hkvVec2 imageSize, hkvVec2 boxSize)
{
  // An image of 200 by 100 needs scale 1 to cover a box of 100 by 100. The part is then 0.5 by 1
  // and starts at 0.25, so a quarter is cut off at either side.
  const float scale = std::max(boxSize.x / imageSize.x, boxSize.y / imageSize.y);
  if (!(scale > 0.0f))
    return kUnitRectangle;
  const hkvVec2 part(boxSize.x / (imageSize.x * scale), boxSize.y / (imageSize.y * scale));
  return VRectanglef::FromSize((hkvVec2(1.0f, 1.0f) - part) * 0.5f, part);
}

void VGraphicsInfo::DrawImage(const VImageState& image, const VRectanglef& box, float alpha, double animationSeconds)
{
  const VColorRef color = ScaleAlpha(image.color, alpha * image.opacity);
  if (!image.texture || color.a == 0)
    return;
  // Each GetPart takes its rectangle as fractions of the range before it, so the order matters.
  VRectanglef range = image.baseRange.GetPart(GetAnimationFrame(image, animationSeconds)).GetPart(image.range);
  if (image.covers)
    range = range.GetPart(GetCoveringPart(image.GetImageSize(), box.GetSize()));

  VCompiledTechnique* contextTechnique = m_Technique;
  if (image.technique)
    SetTechnique(image.technique);
  if (image.transform || image.spin != 0.0f)
  {
    // The remainder is taken in double precision before the conversion to float, so the angle
    // stays exact when the time grows large.
    const auto degrees = static_cast<float>(std::fmod(image.spin * animationSeconds, 360.0));
    const VTransform2D spin = VTransform2D::RotationAbout(box.GetCenter(), degrees / kDegreesPerRadian);
    const VTransform2D custom = image.transform.value_or(VTransform2D());
    const auto place = [&](float x, float y) { return m_State.transform.Apply(custom.Apply(spin.Apply({x, y}))); };
    AddQuad(image.texture,
            {place(box.min.x, box.min.y), place(box.max.x, box.min.y), place(box.max.x, box.max.y),
             place(box.min.x, box.max.y)},
            range, color);
  }
  else if (image.slice != VRectanglef())
    DrawSliced(image, box, range, color);
  else
    DrawQuad(image.texture, box, range, color);
  SetTechnique(contextTechnique);
}

// Draws nine quads. The corners keep their size, at one unit per pixel, unless the box is too small for them.
void VGraphicsInfo::DrawSliced(const VImageState& image, const VRectanglef& box, const VRectanglef& range,
                               VColorRef color)
{
  hkvVec2 edges[4];
  hkvVec2 fractions[4];
  for (float hkvVec2::*axis : {&hkvVec2::x, &hkvVec2::y})
  {
    // The slice's minimum holds the left or top border, its maximum the right or bottom one.
    // Borders of 20 and 20 in a box 30 wide are scaled by 30 / 40 = 0.75 to 15 each, so they meet
    // without overlapping.
    const float first = image.slice.min.*axis;
    const float last = image.slice.max.*axis;
    const float fit = first + last > 0.0f ? std::min(box.GetSize().*axis / (first + last), 1.0f) : 1.0f;
    const float units[] = {box.min.*axis, box.min.*axis + first * fit, box.max.*axis - last * fit, box.max.*axis};
    const float imageSize = std::max(image.GetImageSize().*axis, 1.0f);
    const float parts[] = {0.0f, first / imageSize, 1.0f - last / imageSize, 1.0f};
    for (int i = 0; i < 4; ++i)
    {
      // Neighbouring cells share these rounded edges, which leaves no gaps; DrawPixels drops a
      // middle cell that is empty.
      edges[i].*axis = std::round(units[i] * m_State.transform.scale.*axis + m_State.transform.offset.*axis);
      fractions[i].*axis = parts[i];
    }
  }
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
    {
      const auto cell = [&](const hkvVec2(&lines)[4]) {
        return VRectanglef{{lines[column].x, lines[row].y}, {lines[column + 1].x, lines[row + 1].y}};
      };
      DrawPixels(image.texture, cell(edges), range.GetPart(cell(fractions)), color);
    }
}
