#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/PostProcess/LuminanceHistogram.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// Turns light of any strength into the colours of the screen: a window of luminances, then a table of colours for the
// mood of the place, with fades from one table to the next. Highlights are drawn over the result.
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

  // Its place in the chain
  int GetRequiredInputs() const override { return 0; }
  int GetProvidedOutputs() const override { return BloomSource | AntiAliasSource | FullImage | ColorImage; }
  VTextureObject* GetOutputTexture(int bits) const override;
  void Execute() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Grading. A fade that is under way never gets longer by the next one.
  void SetGradingTexture(const char* fileName, float blendSeconds);  // "" fades to no grading

  // For bloom: threshold, 1 / highest, exponent, strength; and whether only what shines by itself counts.
  void SetParameters(const hkvVec4& bloomParameters, bool onlyEmissive);
  const hkvVec4& GetBloomParameters() const { return m_BloomParameters; }
  bool IsOnlyEmissive() const { return m_IsOnlyEmissive; }

  // The window of luminances; at first the one that the game's grading tables are made for. Automatic exposure leaves
  // it to the adaptation of the eye, and where it is for as long as that has measured nothing.
  void SetExposure(float minimum, float maximum);  // the middle lies between them
  int32_t m_HasAutomaticExposure = 1;
  float m_MinimumExposure = 0.0f;
  float m_MaximumExposure = 4.0f;
  float m_MiddleExposure = 2.0f;
  const LuminanceHistogram* GetHistogram() const { return m_Histogram.get(); }  // or null

  // The player's settings
  float m_GammaEncode = 0.455f;  // exponent
  float m_Brightness = 1.0f;     // factor of the light
  void SetupTechniques();        // after a change of one of them; no effect until it is initialised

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
    FirstHalf,  // the old table is the first one
    SecondHalf  // the new one is
  };

  VCompiledShaderPass* GetPass() const;  // or null
  VTechniqueConfig GetTechniqueConfig() const;
  void SendConstants(VCompiledShaderPass& pass);
  void ApplyGradingTextures();
  void AdvanceFade();

  AdaptationSettings GetAdaptationSettings() const;
  void UpdateExposure();
  void SendExposure();
  void DrawPicture();
  void DrawHighlights();
  void CopyToFinalTarget();

  // Drawing
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VCompiledTechnique> m_CopyTechnique;
  VConstantBufferRegister m_LuminanceValues;  // "LuminanceValues"
  bool m_HasFxaaOutput = false;
  bool m_CopiesToFinal = false;  // the output has no room for the bloom's texture, so it draws into its own first

  // Bloom
  VSmartPtr<VTextureObject> m_BloomSource;  // null while nobody reads it
  hkvVec4 m_BloomParameters;
  bool m_IsOnlyEmissive = true;

  // Grading
  VSmartPtr<VTextureObject> m_GradingTextures[2];
  GradingMode m_GradingMode = GradingMode::None;
  float m_GradingLerp = 1.0f;  // 0: the first table .. 1: the second; a missing one doesn't grade
  FadeState m_FadeState = FadeState::Idle;
  float m_FadeSeconds = 0.0f;  // with the weight above this makes the very first table come at once

  // How the eye measures and adapts; the shares run from 0 to 1
  std::unique_ptr<LuminanceHistogram> m_Histogram;  // null while neither the eye nor the overlay needs it
  bool m_DebugOutput = false;
  float m_HistoBucketExponent = 3.0f;
  float m_HistogramMax = 5.0f;
  float m_MaxMapsToLum = 1.0f;  // what the top of the window becomes
  float m_ApertureFactorUp = 0.7f;
  float m_ApertureFactorDown = 0.7f;
  float m_DropLowerPercent = 0.05f;
  float m_DropUpperPercent = 0.05f;
  float m_MinPercentToExpose = 0.75f;
};

std::vector<VaelToneMapping*> GetToneMappers();  // of the application's renderer nodes
