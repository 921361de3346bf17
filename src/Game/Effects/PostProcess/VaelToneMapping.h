#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/PostProcess/LuminanceHistogram.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// Tone mapping and colour grading: maps an exposure range of luminances to the display, then applies a 3D lookup table,
// cross-fading between tables. Highlights are drawn over the result.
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

  // Inputs and outputs in the final-stage chain
  int GetRequiredInputs() const override { return 0; }
  int GetProvidedOutputs() const override { return BloomSource | AntiAliasSource | FullImage | ColorImage; }
  VTextureObject* GetOutputTexture(int bits) const override;
  void Execute() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Colour grading. A new fade never extends one that is in progress.
  void SetGradingTexture(const char* fileName, float blendSeconds);  // "" fades to no grading

  // Bloom extraction parameters: threshold, 1 / maximum, exponent and strength; and whether only emissive surfaces
  // bloom.
  void SetParameters(const hkvVec4& bloomParameters, bool onlyEmissive);
  const hkvVec4& GetBloomParameters() const { return m_BloomParameters; }
  bool IsOnlyEmissive() const { return m_IsOnlyEmissive; }

  // The exposure range; initially the one for which the grading tables are made. With automatic exposure, eye
  // adaptation moves it as soon as it has a measurement.
  void SetExposure(float minimum, float maximum);  // the mid-point is set between them
  int32_t m_HasAutomaticExposure = 1;
  float m_MinimumExposure = 0.0f;
  float m_MaximumExposure = 4.0f;
  float m_MiddleExposure = 2.0f;
  ExposureWindow GetShownExposure() const;  // the range of the picture: the eye's own is fitted to the grading tables
  void BeginExposureFade();                 // graded pictures come to the next exposure softly
  const LuminanceHistogram* GetHistogram() const { return m_Histogram.get(); }  // or null

  // The player's settings
  float m_GammaEncode = 0.455f;  // exponent
  float m_Brightness = 1.0f;     // multiplies the scene's light
  void SetupTechniques();        // call it after changing either; ignored until initialised

private:
  enum class GradingMode : int32_t
  {
    None = 1,
    Single = 2,  // from the first table to none
    Double = 3   // from the first table to the second
  };
  enum class FadeState
  {
    Idle,
    FirstHalf,  // the old table is in the first slot
    SecondHalf  // the new table is in the first slot
  };

  VCompiledShaderPass* GetPass() const;  // or null
  VTechniqueConfig GetTechniqueConfig() const;
  void SendConstants(VCompiledShaderPass& pass);
  void ApplyGradingTextures();
  void AdvanceFade();

  AdaptationSettings GetAdaptationSettings() const;
  void AdvanceExposure();
  void UpdateExposure();
  void SendExposure();
  void DrawPicture();
  void DrawHighlights();

  // Drawing
  VSmartPtr<VCompiledTechnique> m_Technique;
  VConstantBufferRegister m_LuminanceValues;    // "LuminanceValues"
  VSmartPtr<VTextureObject> m_SmoothingSource;  // takes the picture while an effect smooths it; otherwise null

  // Bloom
  VSmartPtr<VTextureObject> m_BloomSource;  // null while no effect reads it
  hkvVec4 m_BloomParameters;
  bool m_IsOnlyEmissive = true;

  // Grading
  VSmartPtr<VTextureObject> m_GradingTextures[2];
  GradingMode m_GradingMode = GradingMode::None;
  float m_GradingLerp = 1.0f;  // blend from the first table (0) to the second (1); a missing table is neutral
  FadeState m_FadeState = FadeState::Idle;
  float m_FadeSeconds = 0.0f;  // together with the initial blend, 0 makes the first table apply immediately

  // The exposure that is fading out
  float m_OldMaximum = 0.0f;
  float m_ShareOfOldMaximum = 0.0f;

  // Eye adaptation parameters; fractions run from 0 to 1
  std::unique_ptr<LuminanceHistogram> m_Histogram;  // null while neither the eye nor the overlay needs it
  bool m_DebugOutput = false;
  float m_HistoBucketExponent = 3.0f;
  float m_HistogramMax = 5.0f;
  float m_MaxMapsToLum = 1.0f;  // the output for the top of the exposure range
  float m_ApertureFactorUp = 0.7f;
  float m_ApertureFactorDown = 0.7f;
  float m_DropLowerPercent = 0.05f;
  float m_DropUpperPercent = 0.05f;
  float m_MinPercentToExpose = 0.75f;
};

std::vector<VaelToneMapping*> GetToneMappers();  // of the application's renderer nodes
