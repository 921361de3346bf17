#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

class AlternativeRendering;
class ContortionShaderPass;

// Draws everything that distorts the scene behind it: surfaces, ultraviolet shells, refracting particles, and the
// full-screen masks of visions. Their shader passes read a copy of the scene's colours and a blurred mask.
class ContortionEffects : public VPostProcessingBaseComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  explicit ContortionEffects(InferredRenderingSystem* node = nullptr);
  ~ContortionEffects() override;
  static void ContortionEffects_BuildVarList(VARIABLE_LIST& list);
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Binds the copy and the mask to the pass, or null while the effect is not initialised.
  void BindSceneCopy(ContortionShaderPass& pass);

  // While there is a screen mask, all distortions are drawn after the translucent geometry instead of before it.
  void AddScreenMask(VisScreenMask_cl& mask);
  void RemoveScreenMask(VisScreenMask_cl& mask);

private:
  struct VisibleObjects  // objects in this frame
  {
    VStaticGeometryList geometry{0};
    VStaticGeometryList secondPassGeometry{0};  // drawn immediately before the sky
    VEntityList entities{0};
    std::vector<AlternativeRendering*> shells;
    VParticleGroupList particles{0};

    bool HasSurfaces() const { return geometry.GetCount() > 0 || entities.GetCount() > 0 || !shells.empty(); }
  };

  void CreateMask(InferredRenderingSystem& node);
  void RebindAllPasses();
  void OnRenderHook(unsigned int hook);
  void Collect();
  void Draw();
  void UpdateSurfaceBlur();
  void RenderContortionSurfaces() const;
  void UpdateSceneCopy();

  // Set by editors, but not used
  bool m_MotionBlur = false;
  float m_UnitsPerSecond = 100.0f;
  float m_DegreePerSecond = 60.0f;

  VisibleObjects m_Visible;
  std::vector<VSmartPtr<VisScreenMask_cl>> m_ScreenMasks;

  EffectPass m_RefractParticles;
  EffectPass m_CopyGeometry;
  EffectPass m_CopySkinnedGeometry;
  EffectPass m_CopyScene;
  VSmartPtr<VisRenderContext_cl> m_MaskContext;
  VSmartPtr<VisRenderContext_cl> m_SceneCopyContext;
};
