#pragma once

#include "Engine/Base/Ref.h"

#include <array>

class InferredRenderingSystem;
class VCompiledTechnique;
class VTextureObject;
class VisRenderContext_cl;

// Makes the light passes of a node draw only a quarter of the pixels. They read small copies of the buffers, and write
// into a small lighting buffer. That is enlarged afterwards, without mixing the light of different surfaces at their
// edges.
class HalfSizeLighting
{
public:
  explicit HalfSizeLighting(const InferredRenderingSystem& node);
  ~HalfSizeLighting();

  VTextureObject* GetBuffer(int index) const;  // one of IVRendererNode::GBuffer that light passes use, or null

  void ShrinkBuffers();  // called after the initial pass
  void SpreadLight();    // called after the last light pass

private:
  struct Buffers
  {
    VSmartPtr<VTextureObject> normals, linearDepth, depthStencil, light;
  };
  Buffers m_Buffers;
  VSmartPtr<VisRenderContext_cl> m_ShrinkContext, m_SpreadContext;
  VSmartPtr<VCompiledTechnique> m_Shrink, m_Spread;
};
