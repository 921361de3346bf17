#pragma once

#include "Game/Effects/VaelFinalPostProcessor.h"

class VCompiledTechnique;

// Turns light of any strength into the colours of the screen: a window of luminances, then a table of colours for the
// mood of the place, with fades from one table to the next.
class VaelToneMapping : public VaelFinalPostProcessor
{
  V_DECLARE_CLASS

public:
  VaelToneMapping();
  explicit VaelToneMapping(InferredRenderingSystem* node);
  ~VaelToneMapping() override;
  static void VaelToneMapping_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  int GetRequiredInputs() const override { return 0; }
  int GetProvidedOutputs() const override { return BloomSource | AntiAliasSource | FullImage | ColorImage; }
  VTextureObject* GetOutputTexture(int bits) const override;

  void Execute() override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;

  void SetGradingTexture(const char* fileName, float blendSeconds);  // "" fades to no grading
  void SetupTechniques();                                            // after a change of the members below

  // For bloom: threshold, 1 / highest, exponent, strength; and whether only what shines by itself counts.
  void SetParameters(const hkvVec4& bloomParameters, bool onlyEmissive);
  const hkvVec4& GetBloomParameters() const { return m_BloomParameters; }
  bool IsOnlyEmissive() const { return m_IsOnlyEmissive; }

  // The window of luminances. Automatic exposure moves it by what the picture holds.
  void SetExposure(float minimum, float maximum);  // the middle lies between them
  int32_t m_HasAutomaticExposure = 1;
  float m_MinimumExposure = 0.0f;
  float m_MaximumExposure = 1.0f;
  float m_MiddleExposure = 0.5f;

  float m_GammaEncode = 0.455f;  // exponent
  float m_Brightness = 1.0f;

private:
  hkvVec4 m_BloomParameters;
  bool m_IsOnlyEmissive = true;
};
