#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// The settings of bloom. Vision effects replace them temporarily.
struct BloomSettings
{
  int32_t BlurStreaks = 0;
  int32_t EmissiveOnly = 1;
  float BloomThresholdMin = 0.0f;  // luminance at which the glow begins
  float BloomThresholdMax = 2.5f;  // luminance at which the glow is strongest
  float BloomOutputMin = 0.0f;     // stored, but not used
  float BloomOutputMax = 1.0f;
  float BloomApplyScale = 1.5f;  // stored, but not used
  float BloomApplyExponent = 0.75f;
  hkvVec3 direction{0, 0, 1};  // stored like the next value, but not used
  hkvVec2 spare{0, 1};

  bool operator==(const BloomSettings&) const = default;
};

// Makes bright parts of the picture glow. Tone mapping writes these parts into a second target. Bloom blurs them in
// several stages of decreasing size, and adds the sum to the picture.
class Bloom : public VaelFinalPostProcessor
{
  V_DECLARE_CLASS

public:
  // Life
  explicit Bloom(InferredRenderingSystem* node = nullptr);
  static void Bloom_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;

  // Position in the chain of final effects
  int GetRequiredInputs() const override { return BloomSource; }
  int GetProvidedOutputs() const override { return Composite; }
  VTextureObject* GetOutputTexture(int /*bits*/) const override { return m_RenderTarget; }
  void Execute() override;

  // Settings. To override them, apply a changed copy; to restore them, apply the snapshot.
  const BloomSettings& GetSettings() const { return m_Settings; }
  const BloomSettings& GetSnapshot() const { return m_Snapshot; }  // settings without an override
  void ApplySettings(const BloomSettings& settings);
  void SyncToneMapping();  // passes the thresholds to the node's tone mapper

  static float UpdateGamma();  // returns the player's gamma; 1 is neutral
  float m_GammaMod = 1.0f;     // stored, but not used, because tone mapping has encoded the picture already

  int GetStageCount() const { return static_cast<int>(m_Stages.size()); }

private:
  struct Stage
  {
    VSmartPtr<VisRenderContext_cl> blurred;     // contains the result
    VSmartPtr<VisRenderContext_cl> horizontal;  // only blurred horizontally
  };
  struct Passes
  {
    EffectPass downscaleInput, downscale, horizontal, vertical, streak, combine, apply;
  };

  void CreateStages();
  void CreatePasses();
  void BlurStages() const;

  BloomSettings m_Settings;
  BloomSettings m_Snapshot;
  bool m_IsOverridden = false;
  std::vector<Stage> m_Stages;
  Passes m_Passes;
};
