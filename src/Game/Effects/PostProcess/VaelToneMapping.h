#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/PostProcess/LuminanceHistogram.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// Tone mapping and colour grading. Maps a range of luminances to the display and then applies a 3D lookup texture.
// Changes of that texture are cross-faded. Highlights are drawn over the result.
class VaelToneMapping : public VaelFinalPostProcessor, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  VaelToneMapping();
  explicit VaelToneMapping(InferredRenderingSystem* node);
  ~VaelToneMapping() override;
  static void VaelToneMapping_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;

  // Inputs and outputs in the chain of final effects
  int GetRequiredInputs() const override { return 0; }
  int GetProvidedOutputs() const override { return BloomSource | AntiAliasSource | FullImage | ColorImage; }
  VTextureObject* GetOutputTexture(int bits) const override;
  void Execute() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Colour grading. If a fade is in progress, a new one doesn't last longer than that.
  void SetGradingTexture(const char* fileName, float blendSeconds);  // "" fades to a picture without grading

  // Parameters for the extraction of bright parts: threshold, 1 / maximum, exponent and strength. If onlyEmissive is
  // set, only emissive surfaces glow.
  void SetParameters(const hkvVec4& bloomParameters, bool onlyEmissive);
  const hkvVec4& GetBloomParameters() const { return m_BloomParameters; }
  bool IsOnlyEmissive() const { return m_IsOnlyEmissive; }

  // The exposure range. It begins with the range for which the grading textures are made. With automatic exposure, the
  // eye's adaptation changes it once the histogram has been measured.
  void SetExposure(float minimum, float maximum);  // the middle value is set between them
  int32_t m_HasAutomaticExposure = 1;
  float m_MinimumExposure = 0.0f;
  float m_MaximumExposure = 4.0f;
  float m_MiddleExposure = 2.0f;
  const LuminanceHistogram* GetHistogram() const { return m_Histogram.get(); }  // null if there is none

  // The player's settings
  float m_GammaEncode = 0.455f;  // exponent
  float m_Brightness = 1.0f;     // factor on the light of the scene
  // Call this after changing one of these settings; does nothing until the effect is initialised.
  void SetupTechniques();

private:
  enum class GradingMode : int32_t
  {
    None = 1,
    Single = 2,  // fades from the first texture to no grading
    Double = 3   // fades from the first texture to the second
  };
  enum class FadeState
  {
    Idle,
    FirstHalf,  // the first texture is the old one
    SecondHalf  // the first texture is the new one
  };

  VCompiledShaderPass* GetPass() const;  // null if there is none
  VTechniqueConfig GetTechniqueConfig() const;
  void SendConstants(VCompiledShaderPass& pass);
  void ApplyGradingTextures();
  void AdvanceFade();

  AdaptationSettings GetAdaptationSettings() const;
  void UpdateExposure();
  void SendExposure();
  void DrawPicture();
  void DrawHighlights();

  // Drawing
  VSmartPtr<VCompiledTechnique> m_Technique;
  VConstantBufferRegister m_LuminanceValues;    // "LuminanceValues"
  VSmartPtr<VTextureObject> m_SmoothingSource;  // contains the picture while another effect smooths it; otherwise null

  // Bloom
  VSmartPtr<VTextureObject> m_BloomSource;  // null if no effect reads it
  hkvVec4 m_BloomParameters;
  bool m_IsOnlyEmissive = true;

  // Grading
  VSmartPtr<VTextureObject> m_GradingTextures[2];
  GradingMode m_GradingMode = GradingMode::None;
  float m_GradingLerp = 1.0f;  // weight of the second texture, 0 to 1; a missing texture is neutral
  FadeState m_FadeState = FadeState::Idle;
  float m_FadeSeconds = 0.0f;  // 0 makes the first texture appear immediately

  // Parameters of the eye's adaptation; fractions are from 0 to 1
  std::unique_ptr<LuminanceHistogram> m_Histogram;  // null if neither the adaptation nor the overlay needs it
  bool m_DebugOutput = false;
  float m_HistoBucketExponent = 3.0f;
  float m_HistogramMax = 5.0f;
  float m_MaxMapsToLum = 1.0f;  // output value for the end of the exposure range
  float m_ApertureFactorUp = 0.7f;
  float m_ApertureFactorDown = 0.7f;
  float m_DropLowerPercent = 0.05f;
  float m_DropUpperPercent = 0.05f;
  float m_MinPercentToExpose = 0.75f;
};

std::vector<VaelToneMapping*> GetToneMappers();  // tone mappers of all renderer nodes of the application
