#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

struct VVariableAttributes;

// Screen-space ambient occlusion, which darkens corners and places where objects touch. The translucency pass executes
// it before it draws.
class VaelSSAO : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  // Life
  explicit VaelSSAO(InferredRenderingSystem* node = nullptr);
  static void VaelSSAO_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;
  void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;

  using VPostProcessingBaseComponent::Execute;
  void Execute(VisRenderContext_cl& target);  // multiplies the target's colours; keeps the current context

  // These functions store the value. If the effect is initialised, they also create the technique again.
  enum class Filter : int32_t
  {
    Gaussian,
    Bilateral5,
    Bilateral9,
    Adaptive
  };
  void SetSamples(int index);  // for classic occlusion: 0 to 3 for 8, 16, 32 and 64 samples
  void SetQuality(int index);  // for volumetric obscurance: 0 for 6 samples, 1 for 12
  void SetFilterTechnique(Filter filter);

  enum class Method : int32_t
  {
    AmbientOcclusion,
    VolumetricObscurance
  };
  Method Technique = Method::VolumetricObscurance;

  // Classic occlusion
  float Range = 25.0f;  // cm
  float RangeFactor = 0.0001f;
  float Offset = 3.0f;  // depth bias in cm

  // Volumetric obscurance. Distances are in cm. The inner sphere is only used with 12 samples.
  float InnerRange = 12.0f;
  float OuterRange = 14.0f;
  float InnerMaxDistance = 40.0f;
  float OuterMaxDistance = 60.0f;
  float Threshold = 0.535f;  // occluded part of the sphere at which the darkening begins; at a plane, it is 0.5

  float Amount = 5.0f;
  int32_t NumBlurPasses = 2;
  int32_t DebugMode = 0;  // if not 0, shows only the occlusion
  // Renders the occlusion and its blur at half resolution; has an effect at the next initialisation.
  bool m_IsHalfResolution = false;

private:
  void CreateContexts(InferredRenderingSystem& node);
  void CreateCopyPasses();
  void CheckOcclusionPasses(const char* technique, const char* method);
  void SendConstants(const EffectPass& pass, const hkvMat4& projection, bool isSheared) const;
  void DrawOcclusion();
  void BlurOcclusion();

  int32_t Samples = 1;
  int32_t VOSamples = 0;
  Filter FilterTechnique = Filter::Gaussian;
  bool m_IsUsable = true;  // false if an occlusion technique could not be created

  EffectPass m_Occlusion;
  EffectPass m_ShearedOcclusion;  // for asymmetric projections
  EffectPass m_Filter;
  EffectPass m_Copy;
  EffectPass m_DownsampleDepth;
  VSmartPtr<VisRenderContext_cl> m_DepthContext;      // linear depth at a small, fixed size
  VSmartPtr<VisRenderContext_cl> m_OcclusionContext;  // contains the result
  VSmartPtr<VisRenderContext_cl> m_RowsContext;       // only blurred horizontally
  VSmartPtr<VTextureObject> m_Noise;
};

// Returns sample directions, evenly distributed in the unit ball. The w component contains their length.
std::array<hkvVec4, 64> GenerateSpherePoints();
