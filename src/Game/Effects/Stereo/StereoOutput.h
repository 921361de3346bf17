#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

class StereoDisplayMode;

// The last node of a frame in stereo. It draws the pictures of both eyes to the screen.
class StereoOutputRendererNode : public IVRendererNode
{
  V_DECLARE_CLASS

public:
  // The display mode is only read in this call, and whenever the effect is initialised again.
  StereoOutputRendererNode(VisRenderContext_cl& screen, const StereoDisplayMode& mode, VTextureObject* left,
                           VTextureObject* right);
  void InitializeRenderer() override;
  void DeInitializeRenderer() override;
};

// The only effect of that node. If the eyes' own anti-aliasing would be lost by the lens distortion, it smooths the
// screen instead.
class StereoOutputPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  StereoOutputPostProcessor(StereoOutputRendererNode& node, const StereoDisplayMode& mode, VTextureObject* left,
                            VTextureObject* right);
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;

private:
  struct Eye
  {
    VSmartPtr<VTextureObject> picture;
    EffectPass pass;
    VSmartPtr<VisMeshBuffer_cl> mesh;
  };
  void InitializeFxaa();
  void ReleaseFxaa();

  const StereoDisplayMode& m_DisplayMode;
  const bool m_UsesFxaa;
  bool m_ClearsBeforeComposite = false;
  Eye m_Eyes[2];
  EffectPass m_Fxaa;
  VSmartPtr<VisRenderContext_cl> m_ScratchContext;  // contains the combined picture if FXAA is used
};
