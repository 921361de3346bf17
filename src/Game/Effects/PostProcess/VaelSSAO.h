#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

struct VVariableAttributes;

// Screen-space ambient occlusion: darkens creases and the places where things touch. The translucency pass runs it
// before it draws anything.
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
  void Execute(VisRenderContext_cl& target);  // multiplies the target's colours; the current context stays

  // Each stores its value, and creates the technique anew when the effect is initialised.
  enum class Filter : int32_t
  {
    Gaussian,
    Bilateral5,
    Bilateral9,
    Adaptive
  };
  void SetSamples(int index);  // of classic occlusion: 0 to 3 for 8, 16, 32 and 64 samples
  void SetQuality(int index);  // of volumetric obscurance: 0 for 6 samples, 1 for 12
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
  float Offset = 3.0f;  // cm of depth bias

  // Volumetric obscurance; distances in cm. The inner sphere is used with 12 samples only.
  float InnerRange = 12.0f;
  float OuterRange = 14.0f;
  float InnerMaxDistance = 40.0f;
  float OuterMaxDistance = 60.0f;
  float Threshold = 0.535f;  // occluded share of the sphere at which the shade begins; a plane has 0.5

  float Amount = 5.0f;
  int32_t NumBlurPasses = 2;
  int32_t DebugMode = 0;            // shows the occlusion alone
  bool m_IsHalfResolution = false;  // of the occlusion and its blur; takes effect at initialisation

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
  bool m_IsUsable = true;  // false once an occlusion technique could not be created

  EffectPass m_Occlusion;
  EffectPass m_ShearedOcclusion;  // for projections that look past their middle
  EffectPass m_Filter;
  EffectPass m_Copy;
  EffectPass m_DownsampleDepth;
  VSmartPtr<VisRenderContext_cl> m_DepthContext;      // the linear depth at a fixed, small size
  VSmartPtr<VisRenderContext_cl> m_OcclusionContext;  // holds the result
  VSmartPtr<VisRenderContext_cl> m_RowsContext;       // blurred along the rows only
  VSmartPtr<VTextureObject> m_Noise;
};

// Sample directions with their lengths in w, spread evenly over the unit ball.
std::array<hkvVec4, 64> GenerateSpherePoints();
