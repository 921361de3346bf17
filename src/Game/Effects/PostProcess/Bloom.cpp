/*
 * Blurs the bright parts of the picture in a chain of ever smaller targets and adds the weighted
 * sum to the picture. Initialisation creates the target context, then the stages, then the passes
 * that read the stages' textures; Execute needs all of them. Most settings don't affect the blur
 * itself: SyncToneMapping hands them to the tone mapper of the same node. A snapshot of the
 * settings is kept beside the current ones, so that a temporary override can be recognised and
 * undone.
 */
#include "Game/Effects/PostProcess/Bloom.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>

V_DEFINE_CLASS(Bloom, VaelFinalPostProcessor, GameModule);
V_REGISTER_VARIABLES(Bloom, Bloom_BuildVarList, "Bloom postprocessing");

// Life

Bloom::Bloom(InferredRenderingSystem* node) : VaelFinalPostProcessor(node, RenderOrder::kBloom) {}

void Bloom::Bloom_BuildVarList(VARIABLE_LIST& list)
{
  // The settings lie in a nested struct, and C++ has no member pointer that reaches through
  // m_Settings. Each variable therefore gets an access function that returns the address. int32_t
  // members become flags and the others floats; both have four bytes, so one size fits.
  const auto add = [&]<auto Member>(const char* name, const char* defaultText, const char* helpText)
  {
    constexpr bool kIsFlag = std::is_same_v<decltype(Member), int32_t BloomSettings::*>;
    const VMemberAccess access = [](VTypedObject& object) -> void* {
      return &(static_cast<Bloom&>(object).m_Settings.*Member);
    };
    list.Add(VisVariable_cl::NewVariable(name, helpText, kIsFlag ? VULPTYPE_BOOL : VULPTYPE_FLOAT, access, defaultText,
                                         sizeof(int32_t)));
  };
  using Block = BloomSettings;
  VaelFinalPostProcessor_BuildVarList(list);
  // A lambda's template argument can't be deduced here, so it has to be given through operator().
  add.operator()<&Block::BlurStreaks>("BlurStreaks", "FALSE", "Horizontal streaks");
  add.operator()<&Block::EmissiveOnly>("EmissiveOnly", "TRUE", "Only bloom emissive sources");
  add.operator()<&Block::BloomThresholdMin>("BloomThresholdMin", "0.0", "Min brightness to get bloom");
  add.operator()<&Block::BloomThresholdMax>("BloomThresholdMax", "2.5", "Minimum brightness getting maximal bloom");
  add.operator()<&Block::BloomOutputMin>("BloomOutputMin", "0.0", "Fixed bloom applied to everything");
  add.operator()<&Block::BloomOutputMax>("BloomOutputMax", "1.0", "Scale factor for threshold based bloom");
  add.operator()<&Block::BloomApplyScale>("BloomApplyScale", "1.5", "Scale applied to the blooms intensity");
  add.operator()<&Block::BloomApplyExponent>("BloomApplyExponent", "0.75", "Exponent applied to the blooms intensity");
  list.Add<&Bloom::m_GammaMod>("m_GammaMod", "1.0", "Gamma encoding exponent");
}

void Bloom::Serialize(VArchive& archive)
{
  VaelFinalPostProcessor::Serialize(archive);
  // The base class must have been read first, because m_ArchiveVersion decides whether a version
  // byte follows. Without one, the data counts as version 1.
  const bool hasVersion = archive.IsSaving() || m_ArchiveVersion >= 2;
  uint8_t version = hasVersion ? 4 : 1;
  if (hasVersion)
    archive.Exchange(version);
  archive.Exchange(m_IsActive);
  int32_t dropped = 0;
  // Older data has two more integers here. They are read only to reach the values behind them.
  if (version < 4)
    archive.Exchange(dropped, dropped);
  // Only these five settings are stored; the others keep their current values when loading.
  // Version 2, for example, has the version, the active flag, two dropped integers, these five
  // values and the node, but no gamma.
  archive.Exchange(m_Settings.BlurStreaks, m_Settings.BloomThresholdMin, m_Settings.BloomThresholdMax,
                   m_Settings.BloomApplyScale, m_Settings.BloomApplyExponent);
  if (version >= 3)
    archive.Exchange(m_GammaMod);
  if (version >= 2)
    ExchangeNode(archive);
}

bool Bloom::SetVariable(const char* name, const char* text)
{
  if (!VaelFinalPostProcessor::SetVariable(name, text))
    return false;
  // Initialising again passes the new value to the tone mapper and, without an override, takes it
  // into the snapshot.
  ReInitializePostProcessor();
  return true;
}

void Bloom::CopyParametersFrom(VPostProcessingBaseComponent* other)
{
  const auto* source = VCast<Bloom>(other);
  if (!source)
    return;
  // The snapshot comes first, because ApplySettings compares with it. A copy of an overridden
  // bloom is thus overridden too.
  m_Snapshot = source->m_Snapshot;
  ApplySettings(source->m_Settings);
}

void Bloom::InitializePostProcessor()
{
  VaelFinalPostProcessor::InitializePostProcessor();
  if (!GetNodeToInitializeOn(*this))
    return;
  m_GammaMod = 1.0f / UpdateGamma();
  m_SourceTextures[0] = FindInputProvider(BloomSource);
  // The order matters: CreatePasses binds the targets of the stages, and SyncToneMapping sets a
  // parameter of the combine pass.
  CreateTargetContext();
  CreateStages();
  CreatePasses();
  SyncToneMapping();
  if (!m_IsOverridden)  // don't change overridden settings, because the values of a vision would become permanent
    m_Snapshot = m_Settings;
  // Set last, because Execute and ApplySettings use the passes once this is true.
  m_IsInitialized = true;
}

void Bloom::DeInitializePostProcessor()
{
  m_SourceTextures[0] = nullptr;
  // The combine pass refers to the stages' textures, so the passes go first.
  m_Passes = {};
  m_Stages.clear();
  m_IsInitialized = false;
  VaelFinalPostProcessor::DeInitializePostProcessor();
  ReleaseTargetContext();
}

// Creates the blur stages. Their number depends on half the picture's width, and stage j has 1 / (j + 1) of the first
// stage's size. The first stage has a quarter of the picture's size: blurred light has no fine details, and smaller
// stages are much faster.
void Bloom::CreateStages()
{
  // A picture of 1920 x 1080 gives halves of 960 and 540, and 960 / 128 = 7 stages. The divisors
  // run from 2 to 14, so the first stage has 480 x 270 pixels and the last 69 x 39. Sizes are
  // rounded up and therefore never 0. Small pictures still get 4 stages, and large ones at most
  // 15.
  const int halfWidth = std::clamp(m_Width / 2, 1, 4096);
  const int halfHeight = std::clamp(m_Height / 2, 1, 4096);
  const int count = std::clamp(std::max(halfWidth, halfHeight) / 128, 4, 15);
  for (int divisor = 2; divisor <= 2 * count; divisor += 2)
  {
    const auto createContext = [&](int index) {
      return CreateScratchContext(*GetSystem(), "Bloomer!!!", (halfWidth + divisor - 1) / divisor,
                                  (halfHeight + divisor - 1) / divisor, VTextureFormat::Linear32, index);
    };
    // Each stage needs two targets of equal size, because the vertical pass reads one while it
    // writes the other.
    m_Stages.push_back({createContext(0), createContext(1)});
  }
}

void Bloom::CreatePasses()
{
  VTechniqueConfig combineConfig("MANUAL_COMBINE");
  combineConfig.AddInclusionTag("BLUR_STAGES", GetStageCount());
  m_Passes = {.downscaleInput = {kEffectsLibrary, "Bloom_Downscale_Input"},
              .downscale = {kEffectsLibrary, "Bloom_Downscale"},
              .horizontal = {kEffectsLibrary, "Bloom_H"},
              .vertical = {kEffectsLibrary, "Bloom_V"},
              .streak = {kEffectsLibrary, "Bloom_StreakH"},
              .combine = {kEffectsLibrary, "Bloom_Combine", combineConfig},
              .apply = {kEffectsLibrary, "Bloom_Apply"}};

  // Only x carries a weight. The last and widest blur counts double: seven stages add up to 6 *
  // 0.4 + 0.8 = 3.2. There are at least four stages, so back() exists.
  std::vector<hkvVec4> weights(m_Stages.size(), {0.4f, 0, 0, 0});
  weights.back().x = 0.8f;
  m_Passes.combine.Set("BLOOM_STAGE_MODIFIERS", &weights.front().x, GetStageCount());
  for (int i = 0; i < GetStageCount(); ++i)
    m_Passes.combine.SetTexture(i, m_Stages[static_cast<size_t>(i)].blurred->GetRenderTarget(0));
}

// Settings

float Bloom::UpdateGamma()
{
  constexpr float kNeutralGamma = 2.2f;
  // A gamma of 2.2 gives 1 and a gamma of 1.1 gives 0.5. Without an application the result is
  // neutral.
  return GetVaelApp() ? GetVaelApp()->GetGamma() / kNeutralGamma : 1.0f;
}

void Bloom::ApplySettings(const BloomSettings& settings)
{
  m_Settings = settings;
  m_Settings.direction.NormalizeIfNotZero();
  // Applying settings equal to the snapshot ends an override. Before initialisation the values are
  // only stored, and InitializePostProcessor passes them on.
  m_IsOverridden = m_Settings != m_Snapshot;
  if (m_IsInitialized)
    SyncToneMapping();
}

void Bloom::SyncToneMapping()
{
  constexpr float kLowestThreshold = 0.0001f;
  m_Passes.combine.Set("GammaMod", {1, 0, 0, 0});
  // Without an owner or a tone mapper nothing is passed on. The upper threshold is sent as its
  // inverse, so 2.5 becomes 0.4; the lower bound prevents a division by 0 and limits the inverse
  // to 10000.
  if (auto* toneMapper = GetOwner() ? GetOwner()->FindExactComponent<VaelToneMapping>() : nullptr)
    toneMapper->SetParameters(
        {m_Settings.BloomThresholdMin, 1.0f / std::max(m_Settings.BloomThresholdMax, kLowestThreshold),
         m_Settings.BloomApplyExponent, m_Settings.BloomOutputMax},
        m_Settings.EmissiveOnly);
}

// Drawing

void Bloom::Execute()
{
  if (!m_IsActive || !m_IsInitialized || !m_SourceTextures[0])
    return;
  const VPerformanceMarker marker("Bloom");
  VisRenderStates_cl::SetSrgbWrite(true);
  BlurStages();
  // The stages are added at the size of the first one, so that each pixel of the picture only reads a single texture.
  VisRenderContext_cl& sum = *m_Stages.front().horizontal;
  // The first stage's horizontal target is free after BlurStages. The blurred target of that stage
  // can't take the sum, because the combine pass reads it.
  m_Passes.combine.DrawInto(sum);
  m_Passes.apply.DrawInto(*m_TargetContext, sum.GetRenderTarget(0));
  VisRenderStates_cl::SetSrgbWrite(false);
  // The last effect of the chain also has to run these two steps, after sRGB writing has been
  // switched off again.
  if (IsLast())
    ExecuteDrawDebug();
  if (IsLast())
    ExecuteSceneFinished();
}

void Bloom::BlurStages() const
{
  // This target is used twice: it holds the reduced picture until the horizontal pass has read it,
  // and then the vertical pass writes the finished blur into it.
  m_Passes.downscaleInput.DrawInto(*m_Stages.front().blurred, m_SourceTextures[0]);
  const EffectPass* blurRows = &m_Passes.horizontal;
  VTextureObject* input = m_Stages.front().blurred->GetRenderTarget(0);
  for (const Stage& stage : m_Stages)
  {
    VTextureObject* blurred = stage.blurred->GetRenderTarget(0);
    VTextureObject* rows = stage.horizontal->GetRenderTarget(0);
    // The stages share the passes, so the size must be set again for each stage before drawing.
    for (const EffectPass* pass : {blurRows, &m_Passes.vertical, &m_Passes.streak})
      pass->Set("uTextureDims", GetSizeAndInverse(*blurred));
    blurRows->DrawInto(*stage.horizontal, input);
    m_Passes.vertical.DrawInto(*stage.blurred, rows);
    if (m_Settings.BlurStreaks)
      m_Passes.streak.Draw(rows);
    input = blurred;
    // The first stage's input already has the right size. Each later stage reads the larger result
    // of the stage before it, so its first pass has to shrink the picture as well, and the blur
    // grows from stage to stage.
    blurRows = &m_Passes.downscale;
  }
}
