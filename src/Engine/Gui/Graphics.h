#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Ref.h"
#include "Engine/Gui/Rectangle.h"

#include <optional>
#include <vector>

class VCompiledTechnique;
class VTextureObject;
struct VImageState;
struct VSimpleVertex;

// Windows paint with this class. It maps context units to pixels, clips, and batches quads that share a texture.
class VGraphicsInfo
{
public:
  VGraphicsInfo();
  ~VGraphicsInfo();

  void Begin(const VGuiTransform& transform, VCompiledTechnique& technique);
  void Flush();  // draws the batch into the current render context

  // Boxes are in context units. A null texture draws nothing.
  void DrawImage(const VImageState& image, const VRectanglef& box, float alpha, double animationSeconds = 0.0);
  void DrawQuad(VTextureObject* texture, const VRectanglef& box, const VRectanglef& range, VColorRef color);

  // Draws a glyph. Fonts rasterise glyphs at the context's own scale; the scales of their windows stretch them.
  void DrawPixels(VTextureObject* texture, const VRectanglef& pixels, const VRectanglef& range, VColorRef color);
  const VGuiTransform& GetTransform() const { return m_State.transform; }
  float GetPixelsPerUnit() const { return m_PixelsPerUnit; }

  // Transform and clip rectangle. Code that changes them restores the state afterwards.
  struct State
  {
    VGuiTransform transform;
    std::optional<VRectanglef> clip;  // pixels; rotated images are not clipped
  };
  State GetState() const { return m_State; }
  void SetState(const State& state) { m_State = state; }
  void ScaleAbout(hkvVec2 center, hkvVec2 scale);
  void Clip(const VRectanglef& box);

private:
  void DrawSliced(const VImageState& image, const VRectanglef& box, const VRectanglef& range, VColorRef color);
  void AddQuad(VTextureObject* texture, const hkvVec2 (&corners)[4], const VRectanglef& range, VColorRef color);
  void SetTechnique(VCompiledTechnique* technique);

  State m_State;
  float m_PixelsPerUnit = 1.0f;
  VCompiledTechnique* m_Technique = nullptr;
  VSmartPtr<VTextureObject> m_Texture;
  std::vector<VSimpleVertex> m_Vertices;
};

VColorRef ScaleAlpha(VColorRef color, float factor);  // the result is capped at 255
