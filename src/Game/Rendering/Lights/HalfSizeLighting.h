#pragma once

#include "Engine/Base/Ref.h"

#include <array>

class InferredRenderingSystem;
class VCompiledTechnique;
class VTextureObject;
class VisRenderContext_cl;

// Lets the light passes of a node work on a quarter of the pixels: on small copies of the buffers that they read, and
// into a small lighting buffer, which is spread over the whole one without crossing the edges of things.
class HalfSizeLighting
{
public:
  explicit HalfSizeLighting(const InferredRenderingSystem& node);
  ~HalfSizeLighting();

  VTextureObject* GetBuffer(int index) const;  // one of IVRendererNode::GBuffer that light passes use, or null

  void ShrinkBuffers();  // after the initial pass
  void SpreadLight();    // after the last light pass

private:
  struct Buffers
  {
    VSmartPtr<VTextureObject> normals, linearDepth, depthStencil, light;
  };
  Buffers m_Buffers;
  VSmartPtr<VisRenderContext_cl> m_ShrinkContext, m_SpreadContext;
  VSmartPtr<VCompiledTechnique> m_Shrink, m_Spread;
};
