#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

class VaelerLensFlare;

// Draws a flare over every visible light that has a VaelerLensFlare. An occlusion query for each flare tells whether
// its light is hidden. It has no context of its own: callbacks of the node's frame drive it.
class LensFlareEffects : public VPostProcessingBaseComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  explicit LensFlareEffects(InferredRenderingSystem* node = nullptr);
  ~LensFlareEffects() override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  float GetIntensity(const VisLightSource_cl& light) const;  // of its flare at the moment; 0 without one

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
  std::vector<std::unique_ptr<Flare>> m_Flares;  // of the lights that are seen, or still fading out
};
