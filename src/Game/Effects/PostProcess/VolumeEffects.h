#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

class VolumetricSpotComponent;

// Light shafts of the spotlights that have a VolumetricSpotComponent. The back faces of each cone are drawn into a
// depth target. Then the front faces add the light of the air between them to the scene.
class VolumeEffects : public VPostProcessingBaseComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  explicit VolumeEffects(InferredRenderingSystem* node = nullptr);
  static void VolumeEffects_BuildVarList(VARIABLE_LIST& list);
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  float m_ResolutionFactor = 1.0f;  // factor on the size of the depth target; has an effect at the next initialisation

private:
  std::vector<const VolumetricSpotComponent*> CollectVolumes() const;  // farthest first
  void SendVolume(const VisLightSource_cl& light, const VolumetricSpotComponent& volume) const;
  void DrawVolume(const VisLightSource_cl& light) const;
  bool IsCameraInside(const VisLightSource_cl& light) const;
  void DrawNearCap() const;

  EffectPass m_DepthFill;
  EffectPass m_Volume;
  EffectPass m_NearCap;  // the same pass for vertices in view space
  VSmartPtr<VisRenderContext_cl> m_VolumeContext;
};
