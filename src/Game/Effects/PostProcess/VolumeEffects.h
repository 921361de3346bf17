#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

class VolumetricSpotComponent;

// Light shafts for the spot lights that have a VolumetricSpotComponent. The back of each cone is drawn into a depth
// target; its front then adds the light of the air in between to the scene.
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

  float m_ResolutionFactor = 1.0f;  // of the depth target; takes effect at initialisation

private:
  std::vector<const VolumetricSpotComponent*> CollectVolumes() const;  // farthest first
  void SendVolume(const VisLightSource_cl& light, const VolumetricSpotComponent& volume) const;
  void DrawVolume(const VisLightSource_cl& light) const;
  bool IsCameraInside(const VisLightSource_cl& light) const;
  void DrawNearCap() const;

  EffectPass m_DepthFill;
  EffectPass m_Volume;
  EffectPass m_NearCap;  // the volume pass for vertices in view space
  VSmartPtr<VisRenderContext_cl> m_VolumeContext;
};
