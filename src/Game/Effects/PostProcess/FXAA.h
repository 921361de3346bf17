#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// Fast approximate anti-aliasing of the tone-mapped picture, which contains its luminance in the alpha channel. One
// pass copies the picture and finds its edges; a second one smooths them.
class FXAA : public VaelFinalPostProcessor
{
  V_DECLARE_CLASS

public:
  explicit FXAA(InferredRenderingSystem* node = nullptr);
  void Serialize(VArchive& archive) override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;

  int GetRequiredInputs() const override { return AntiAliasSource; }
  int GetProvidedOutputs() const override { return FullImage | ColorImage; }
  VTextureObject* GetOutputTexture(int /*bits*/) const override { return m_RenderTarget; }
  void Execute() override;

  static EffectPass CreatePass(VTextureObject& source);  // the pass draws the smoothed source into the current context

private:
  EffectPass m_FindEdges;
  EffectPass m_Smooth;
  VSmartPtr<VisRenderContext_cl> m_EdgeContext;  // contains the picture; its depth buffer marks the edges
};
