#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

class VaelerLensFlare;

// Draws a lens flare over every visible light that has a VaelerLensFlare. For each flare, an occlusion query tells
// whether its light is hidden. The effect has no render context of its own; it is called by callbacks of the node.
class LensFlareEffects : public VPostProcessingBaseComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  explicit LensFlareEffects(InferredRenderingSystem* node = nullptr);
  ~LensFlareEffects() override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Current intensity of the light's flare; 0 without a flare.
  float GetIntensity(const VisLightSource_cl& light) const;

private:
  struct Flare;
  static constexpr size_t kMaxFlares = 16;

  void Update();
  std::vector<VisLightSource_cl*> CollectCandidates() const;
  Flare& FindOrAddFlare(VisLightSource_cl& light);
  void Aim(Flare& flare, const VisLightSource_cl& light) const;
  void IssueQuery(Flare& flare) const;
  void Draw(const Flare& flare) const;

  EffectPass m_OcclusionPass;
  EffectPass m_FlarePass;
  std::vector<std::unique_ptr<Flare>> m_Flares;  // flares that are visible or fading out
};
