#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

// The settings of bloom, which vision effects replace as a whole for a while.
struct BloomSettings
{
  int32_t BlurStreaks = 0;
  int32_t EmissiveOnly = 1;
  float BloomThresholdMin = 0.0f;  // luminance at which the glow begins
  float BloomThresholdMax = 2.5f;  // and at which it is strongest
  float BloomOutputMin = 0.0f;     // only carried
  float BloomOutputMax = 1.0f;
  float BloomApplyScale = 1.5f;  // only carried
  float BloomApplyExponent = 0.75f;
  hkvVec3 direction{0, 0, 1};  // this and the next are only carried
  hkvVec2 spare{0, 1};

  bool operator==(const BloomSettings&) const = default;
};

// Makes bright parts of the picture glow. Tone mapping writes them into a second target; bloom blurs that in stages of
// falling size and adds their sum to the picture.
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

  // Its place in the chain
  int GetRequiredInputs() const override { return BloomSource; }
  int GetProvidedOutputs() const override { return Composite; }
  VTextureObject* GetOutputTexture(int /*bits*/) const override { return m_RenderTarget; }
  void Execute() override;

  // Settings. To override them, apply an edited copy; to end that, apply the snapshot.
  const BloomSettings& GetSettings() const { return m_Settings; }
  const BloomSettings& GetSnapshot() const { return m_Snapshot; }  // without an override
  void ApplySettings(const BloomSettings& settings);
  void SyncToneMapping();  // hands the thresholds to the node's tone mapper

  static float UpdateGamma();  // the player's gamma; 1 is neutral
  float m_GammaMod = 1.0f;     // stored only: tone mapping has encoded the picture already

  int GetStageCount() const { return static_cast<int>(m_Stages.size()); }

private:
  struct Stage
  {
    VSmartPtr<VisRenderContext_cl> blurred;     // holds the result
    VSmartPtr<VisRenderContext_cl> horizontal;  // blurred along the rows only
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
