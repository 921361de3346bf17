/*
 * Draws the picture of the scene through a pass that maps luminances to the display and applies
 * the grading textures. Execute measures the histogram if it is needed, adapts the exposure
 * window, sends it to the shader, draws the picture and then the highlights. Fades between grading
 * textures advance separately, in a per-frame callback. SetupTechniques picks the shader from the
 * grading mode and the requested targets and sends the constants again, so a change to one of
 * these has to lead there. It and ApplyGradingTextures call each other until the shader fits the
 * textures.
 */
#include "Game/Effects/PostProcess/VaelToneMapping.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/Components/AlternativeRendering.h"
#include "Game/Effects/PostProcess/ToneMappingProfiling.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>
#include <utility>

V_DEFINE_CLASS(VaelToneMapping, VaelFinalPostProcessor, GameModule);
V_REGISTER_VARIABLES(VaelToneMapping, VaelToneMapping_BuildVarList, "Vael's Tone Mapper");

// The order follows the application's renderer nodes. Nodes without a tone mapper are skipped, and
// without an application the list is empty.
std::vector<VaelToneMapping*> GetToneMappers()
{
  std::vector<VaelToneMapping*> toneMappers;
  if (VaelApp* app = GetVaelApp())
    for (const InferredRenderingSystem* node : app->GetRendererNodes())
      if (auto* toneMapper = node->FindComponent<VaelToneMapping>())
        toneMappers.push_back(toneMapper);
  return toneMappers;
}

// Life

VaelToneMapping::VaelToneMapping() : VaelFinalPostProcessor(nullptr, RenderOrder::kToneMapping)
{
  m_IsFinalStage = true;
}

VaelToneMapping::VaelToneMapping(InferredRenderingSystem* node)
    : VaelFinalPostProcessor(node, RenderOrder::kToneMapping)
{
  m_IsFinalStage = true;
  // The defaults in the variable list differ from the member initialisers, for example 1.75
  // against 5.0 for m_HistogramMax, so this constructor starts with other values than the one
  // without a node.
  ApplyVariableDefaults(*this);
}

VaelToneMapping::~VaelToneMapping() = default;

void VaelToneMapping::VaelToneMapping_BuildVarList(VARIABLE_LIST& list)
{
  VaelFinalPostProcessor_BuildVarList(list);
  list.Add<&VaelToneMapping::m_DebugOutput>("DebugOutput", "FALSE", "Enable/Disable debug visualization");
  list.Add<&VaelToneMapping::m_HistoBucketExponent>("HistoBucketExponent", "3.0",
                                                    "Exponent for distributing bucket samples");
  list.Add<&VaelToneMapping::m_HistogramMax>(
      "HistogramMax", "1.75",
      "Upper luminance bound when creating histogram. All values above this will be mapped to clamped and will be "
      "mapped to 1.0 normally. Lower values increase accuracy.",
      "Slider(1,10)");
  list.Add<&VaelToneMapping::m_MaxMapsToLum>(
      "MaxMapsToLum", "1.0",
      "Luminance value that the maximum luminance is mapped to. Lower it for a darker scene, raise it for a brighter.",
      "Slider(0,1)");
  list.Add<&VaelToneMapping::m_ApertureFactorUp>(
      "ApertureFactorUp", "1.25",
      "Speed of aperture correction as scene brightness increases (higher values result in faster adaptation)",
      "Slider(0,10)");
  list.Add<&VaelToneMapping::m_ApertureFactorDown>(
      "ApertureFactorDown", "0.75",
      "Speed of aperture correction as scene brightness decreases (higher values result in faster adaptation)",
      "Slider(0,10)");
  list.Add<&VaelToneMapping::m_DropLowerPercent>(
      "DropLowerPercent", "0.0", "Percent of least bright samples to drop (black value)", "Slider(0,10)");
  list.Add<&VaelToneMapping::m_DropUpperPercent>("DropUpperPercent", "0.0",
                                                 "Percent of brightest samples to drop (white value)", "Slider(0,10)");
  list.Add<&VaelToneMapping::m_MinPercentToExpose>(
      "MinPercentToExpose", "0.75", "Samples, collected from the average luminance, to expose", "Slider(0,10)");
  list.Add<&VaelToneMapping::m_GammaEncode>("GammaEncode", "0.455", "Gamma encode exponent");
  list.Add<&VaelToneMapping::m_Brightness>("Brightness", "1.0", "Scene brightness modifier");
  list.Add<&VaelToneMapping::m_GradingLerp>(
      "GradingLerp", "1.0",
      "Lerp between no grading and grading1 or grading1 and grading2. Noramlly used only by engine effects.",
      "Slider(0,1)");
  // These two names have no member behind them, so OnVariableValueChanged has to load the textures
  // when their text changes.
  for (const char* name : {"Grading3DTexture", "Grading3DTexture2"})
    list.AddWithoutMember(name, "", "3D texture used for the color grading lookup (GRADING mode only)", "",
                          VULPTYPE_TEXTURE_FILE);
}

// A null or empty name gives null, which ApplyGradingTextures treats as a neutral texture.
static VSmartPtr<VTextureObject> LoadGradingTexture(const char* fileName)
{
  return fileName && *fileName ? Vision::GetTextureManager().Load3DTexture(fileName) : nullptr;
}

// The order of the exchanges is the format of the archive, so a further value needs a higher
// version and a test like the one at the end. Textures are stored by name; a missing one is stored
// as an empty name, which loads as null again. The exposure window and a running fade are not
// stored.
void VaelToneMapping::Serialize(VArchive& archive)
{
  VaelFinalPostProcessor::Serialize(archive);
  // This is the number that is written. Loading replaces it with the one in the archive, so the
  // test below keeps older archives readable.
  uint8_t version = 2;
  archive.Exchange(version, m_IsActive, m_GradingMode);
  for (VSmartPtr<VTextureObject>& texture : m_GradingTextures)
  {
    if (archive.IsLoading())
      texture = LoadGradingTexture(archive.ReadProxyObject().AsChar());
    else
      archive.WriteProxyObject(texture ? texture->GetName() : "");
  }
  archive.Exchange(m_HistoBucketExponent, m_HistogramMax, m_MaxMapsToLum, m_ApertureFactorUp, m_ApertureFactorDown,
                   m_DropLowerPercent, m_DropUpperPercent, m_MinPercentToExpose);
  if (version >= 2)
    ExchangeNode(archive);
}

// Names that begin with "Grading", including GradingLerp, only need the textures and their weight
// to be bound again. DebugOutput needs nothing, because UpdateExposure and the overlay read it
// while drawing. The others take the longer way through SetupTechniques, which sends the constants
// again.
void VaelToneMapping::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  const std::string_view name = variable->GetName();
  if (name == "Grading3DTexture")
    m_GradingTextures[0] = LoadGradingTexture(text);
  else if (name == "Grading3DTexture2")
    m_GradingTextures[1] = LoadGradingTexture(text);

  if (name.starts_with("Grading"))
    ApplyGradingTextures();
  else if (name != "DebugOutput")
    SetupTechniques();
}

// The state, duration and weight of a fade are copied together with both textures, so a running
// fade continues here from the same point. The grading mode is left out, because
// ApplyGradingTextures derives it from the textures and the weight. A source of another class
// changes nothing.
void VaelToneMapping::CopyParametersFrom(VPostProcessingBaseComponent* other)
{
  const auto* source = VCast<VaelToneMapping>(other);
  if (!source)
    return;
  std::ranges::copy(source->m_GradingTextures, m_GradingTextures);
  m_FadeState = source->m_FadeState;
  m_FadeSeconds = source->m_FadeSeconds;
  m_GradingLerp = source->m_GradingLerp;
  m_IsOnlyEmissive = source->m_IsOnlyEmissive;
  m_HasAutomaticExposure = source->m_HasAutomaticExposure;
  m_MinimumExposure = source->m_MinimumExposure;
  m_MaximumExposure = source->m_MaximumExposure;
  m_MiddleExposure = source->m_MiddleExposure;
  m_GammaEncode = source->m_GammaEncode;
  m_Brightness = source->m_Brightness;
  ReInitializePostProcessor();
}

void VaelToneMapping::InitializePostProcessor()
{
  VaelFinalPostProcessor::InitializePostProcessor();
  InferredRenderingSystem* node = GetSystem();
  if (m_IsInitialized || !m_IsActive || !node)
    return;
  // The shader needs the reciprocal as its exponent: a gamma of 2.2 gives about 0.455. This
  // replaces an earlier value of m_GammaEncode whenever there is an application.
  if (const VaelApp* app = GetVaelApp())
    m_GammaEncode = 1.0f / app->GetGamma();

  CreateTargetContext();
  const int wanted = CollectRequiredInputs();
  // A target that nobody asked for stays null. GetTechniqueConfig then omits the matching shader
  // tag, so the work for it is saved.
  const auto createSource = [&](int bit, RenderTargetPool::Target target) {
    return wanted & bit ? node->GetRenderTargetPool().GetRenderTarget(target) : nullptr;
  };
  m_SmoothingSource = createSource(AntiAliasSource, RenderTargetPool::kTarget_ToneMappedPicture);
  m_BloomSource = createSource(BloomSource, RenderTargetPool::kTarget_BloomSource);
  // Target 0 is replaced only if another effect will smooth the picture. Target 1 is set in either
  // case, so a bloom source that is no longer wanted is detached.
  if (m_SmoothingSource)
    m_OwnContext->SetRenderTarget(0, m_SmoothingSource);
  m_OwnContext->SetRenderTarget(1, m_BloomSource);
  // The indices are the sampler numbers that SendConstants uses: scene colour is 0 and normals are
  // 1.
  m_SourceTextures[0] = node->GetGBuffer(IVRendererNode::kGBuffer_SceneColor);
  m_SourceTextures[1] = node->GetGBuffer(IVRendererNode::kGBuffer_Normals);
  // This must come before SetupTechniques, which returns at once while the flag is false. The
  // sources above must also be set by then, since they decide which shader variant is loaded.
  m_IsInitialized = true;
  SetupTechniques();
  Vision::Callbacks.OnPerFrameUpdate.RegisterCallback(this);
  Vision::Callbacks.OnRenderHook.RegisterCallback(this);
}

// Source textures that effects have requested are kept. An effect that is initialised again requests its texture before
// this one is initialised.
void VaelToneMapping::DeInitializePostProcessor()
{
  Vision::Callbacks.OnPerFrameUpdate.DeregisterCallback(this);
  Vision::Callbacks.OnRenderHook.DeregisterCallback(this);
  // The exposure window itself is kept, so after a new initialisation adaptation continues from
  // the last values once a new histogram is complete. The grading textures and the fade survive as
  // well.
  m_Histogram = nullptr;
  m_LuminanceValues = {};
  m_Technique = nullptr;
  std::ranges::fill(m_SourceTextures, nullptr);
  ReleaseTargetContext();
  VaelFinalPostProcessor::DeInitializePostProcessor();
  m_IsInitialized = false;
}

// The mask is compared as a whole, so only a single bit selects one of the two special textures,
// which may be null if nobody requested them. Anything else yields the finished picture, or null
// if no effect follows.
VTextureObject* VaelToneMapping::GetOutputTexture(int bits) const
{
  if (bits == BloomSource)
    return m_BloomSource;
  if (bits == AntiAliasSource)
    return m_SmoothingSource;
  return IsLast() ? nullptr : m_RenderTarget.Get();
}

// Shaders

static void SetConstant(VCompiledShaderPass& pass, const char* name, const hkvVec4& value)
{
  pass.GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF(name, &value.x);
}

VCompiledShaderPass* VaelToneMapping::GetPass() const
{
  return m_Technique ? m_Technique->GetPass(0) : nullptr;
}

// Reads the two source targets, so it gives the right variant only after InitializePostProcessor
// has set them. The emissive tag is added just for bloom, because without a bloom source the flag
// has no effect.
VTechniqueConfig VaelToneMapping::GetTechniqueConfig() const
{
  VTechniqueConfig config;
  if (m_SmoothingSource)
    config.AddInclusionTag("FXAA");
  if (m_BloomSource)
    config.AddInclusionTag("BLOOM");
  if (m_BloomSource && m_IsOnlyEmissive)
    config.AddInclusionTag("BLOOM_EMISSIVE_ONLY");
  return config;
}

// Loads the shader for the current mode, then lets ApplyGradingTextures check that mode. If a
// first texture has just arrived while the mode is None, the plain shader is loaded, the check
// finds Single and calls back here, and the second round loads the right shader. The textures and
// weight don't change in between, so the second check agrees and the recursion ends.
void VaelToneMapping::SetupTechniques()
{
  if (!m_IsInitialized)
    return;
  const char* name = m_GradingMode == GradingMode::Single   ? "ToneMapping_Target_GradingSingle"
                     : m_GradingMode == GradingMode::Double ? "ToneMapping_Target_GradingDouble"
                                                            : "ToneMapping_Target_NoGrading";
  const VTechniqueConfig config = GetTechniqueConfig();
  // The register belongs to the pass of the old technique and must not outlive it. SendConstants
  // connects it to the new pass.
  m_LuminanceValues = {};
  m_Technique = VisShaders_cl::LoadTechnique("ShaderLibs/ToneMapping.ShaderLib", name, &config);
  if (VCompiledShaderPass* pass = GetPass())
    SendConstants(*pass);
  ApplyGradingTextures();
}

// A newly loaded pass knows none of the values, so they are sent together here. The grading weight
// and textures follow in ApplyGradingTextures.
void VaelToneMapping::SendConstants(VCompiledShaderPass& pass)
{
  m_LuminanceValues.Init(pass, "LuminanceValues");
  // A shader variant may have fewer than two samplers, and the bound keeps the loop from
  // addressing one that doesn't exist.
  for (int i = 0; i < std::min(2, pass.GetSamplerCount(VShaderStage::Pixel)); ++i)
    pass.SetTexture(VShaderStage::Pixel, i, m_SourceTextures[i]);
  SetConstant(pass, "BloomParameters", m_BloomParameters);
  SetConstant(pass, "MiddleGrey", {m_MaxMapsToLum, 0, 0, 0});
  SetConstant(pass, "GammaEncode", {m_GammaEncode, 0, 0, 0});
  // Sent as a reciprocal: a brightness of 2 becomes 0.5. The brightness must therefore not be 0.
  SetConstant(pass, "SceneOutModifier", {1.0f / m_Brightness, 0, 0, 0});
}

// The parameters are stored even without a pass, so that SendConstants can deliver them later.
// They are a plain constant, whereas the emissive flag selects a shader variant and needs a
// reload, which is done only if the flag really changes.
void VaelToneMapping::SetParameters(const hkvVec4& bloomParameters, bool onlyEmissive)
{
  m_BloomParameters = bloomParameters;
  if (VCompiledShaderPass* pass = GetPass())
    SetConstant(*pass, "BloomParameters", m_BloomParameters);
  if (std::exchange(m_IsOnlyEmissive, onlyEmissive) != onlyEmissive)
    SetupTechniques();
}

// A range from 0 to 4 gets the middle 2. The shader receives the values at the next SendExposure;
// with automatic exposure they are just the point from which adaptation goes on.
void VaelToneMapping::SetExposure(float minimum, float maximum)
{
  m_MinimumExposure = minimum;
  m_MaximumExposure = maximum;
  m_MiddleExposure = (minimum + maximum) * 0.5f;
}

// Grading

// Binds the grading textures. Missing ones are replaced by a simpler shader, because each texture takes time at every
// pixel.
void VaelToneMapping::ApplyGradingTextures()
{
  if (!m_IsInitialized)
    return;
  // The textures and the weight are rearranged in local variables only, since AdvanceFade relies
  // on the order in the members.
  VTextureObject* first = m_GradingTextures[0];
  VTextureObject* second = m_GradingTextures[1];
  float weight = m_GradingLerp;
  // The remaining texture becomes the first, so the weight is turned round. With a lerp of 0.3 and
  // only the second texture, the picture has 30% of that texture, which is the same as fading it
  // to no grading with a weight of 0.7.
  if (!first)
  {
    first = std::exchange(second, nullptr);
    weight = 1.0f - weight;
  }
  // Nothing of the first texture is visible any more, so the second takes its place at full
  // strength and the cheaper shader is enough. If there is no second one either, the mode becomes
  // None.
  if (weight >= 1.0f)
  {
    first = std::exchange(second, nullptr);
    weight = 0.0f;
  }

  const GradingMode mode = !first ? GradingMode::None : second ? GradingMode::Double : GradingMode::Single;
  // The new mode is stored before the call, which lets the nested call get past this line.
  if (std::exchange(m_GradingMode, mode) != mode)
    return SetupTechniques();  // calls this function again
  VCompiledShaderPass* pass = GetPass();
  if (!pass || mode == GradingMode::None)
    return;
  SetConstant(*pass, "GradingLerp", {weight, 0, 0, 0});
  pass->SetTexture("Grading1", first);
  pass->SetTexture("Grading2", second);
}

void VaelToneMapping::SetGradingTexture(const char* fileName, float blendSeconds)
{
  constexpr float kShortestFade = 0.001f;
  // The new texture replaces the lighter one of a running fade. The first texture, which has the
  // greater weight, is where the new fade starts.
  m_GradingTextures[1] = LoadGradingTexture(fileName);
  // A weight above 0 means a running fade or the initial state. Initially m_FadeSeconds is 0, so a
  // requested blend of 2 seconds becomes 0, is raised to 0.001 below and is treated as no fade.
  if (m_GradingLerp > 0.0f)
    blendSeconds = std::min(blendSeconds, m_FadeSeconds);
  // The lower bound also keeps AdvanceFade from dividing by 0. Since std::max returns the constant
  // unchanged, the exact comparison below is reliable.
  m_FadeSeconds = std::max(kShortestFade, blendSeconds);
  m_FadeState = FadeState::FirstHalf;
  m_GradingLerp = 0.0f;
  if (m_FadeSeconds == kShortestFade)  // without a fade, the old texture must not be visible in the next frame
  {
    m_GradingTextures[0] = std::exchange(m_GradingTextures[1], nullptr);
    m_FadeState = FadeState::Idle;
  }
  ApplyGradingTextures();
}

// Advances the fade. The first texture is always the one with the greater weight, so the two are exchanged half-way.
void VaelToneMapping::AdvanceFade()
{
  if (m_FadeState == FadeState::Idle)
    return;
  const float step = Vision::GetTimer()->GetUnslowedTimeDifference() / m_FadeSeconds;
  m_GradingLerp += m_FadeState == FadeState::FirstHalf ? step : -step;
  if (m_FadeState == FadeState::FirstHalf && m_GradingLerp >= 0.5f)
  {
    std::swap(m_GradingTextures[0], m_GradingTextures[1]);
    m_FadeState = FadeState::SecondHalf;
    // Turning the weight round keeps the picture continuous. At 0.65 the new texture has 65%;
    // after the exchange it is the first one and the old texture keeps 0.35.
    m_GradingLerp = 1.0f - m_GradingLerp;
  }
  else if (m_FadeState == FadeState::SecondHalf && m_GradingLerp <= 0.0f)
  {
    m_GradingTextures[1] = nullptr;
    m_FadeState = FadeState::Idle;
  }
  // A long frame can overshoot. A step of 3 gives 1 - 3 = -2 after the exchange, which becomes 0
  // here, and the next frame ends the fade.
  m_GradingLerp = std::clamp(m_GradingLerp, 0.0f, 0.5f);
  ApplyGradingTextures();
}

// Drawing

void VaelToneMapping::Execute()
{
  if (!m_IsActive || !m_IsInitialized)
    return;
  const VPerformanceMarker marker("VaelToneMapping");
  const VProfilingScope profiling(g_ToneMappingProfiling.whole);
  // The window must be adapted before it is sent, or the picture would lag a frame behind the
  // adaptation.
  UpdateExposure();
  SendExposure();
  (m_BloomSource ? m_OwnContext : m_TargetContext)->Activate();
  // If a bloom source is wanted, the own context is active now, so this single pass fills the
  // picture and the bloom source together.
  DrawPicture();
  // Listeners of this hook draw over the graded picture but beneath the highlights.
  VisionRenderLoop_cl::TriggerRenderHook(kHook_AfterGrading);
  DrawHighlights();
  if (IsLast())
    ExecuteDrawDebug();
  if (IsLast())
    ExecuteSceneFinished();
}

// Measuring, adapting and the overlay share these settings, so they agree on the buckets. The
// values are matched by position, and the compiler wouldn't notice two exchanged floats.
AdaptationSettings VaelToneMapping::GetAdaptationSettings() const
{
  return {m_HistoBucketExponent, m_HistogramMax,     m_DropLowerPercent,  m_DropUpperPercent,
          m_MinPercentToExpose,  m_ApertureFactorUp, m_ApertureFactorDown};
}

// Adapts the exposure once the histogram is complete. The dark buckets are measured first, and would make the picture
// far too bright.
void VaelToneMapping::UpdateExposure()
{
  // Debug output alone keeps the histogram alive for the overlay, but leaves the exposure window
  // untouched.
  if (!m_HasAutomaticExposure && !m_DebugOutput)
  {
    m_Histogram = nullptr;
    return;
  }
  if (!m_Histogram)
    m_Histogram = std::make_unique<LuminanceHistogram>(*GetSystem());
  m_Histogram->Measure(GetAdaptationSettings());
  if (!m_HasAutomaticExposure || !m_Histogram->IsComplete())
    return;
  // The window of the last frame is the input and its successor overwrites the members, so the
  // adaptation approaches its goal over several frames according to the elapsed time.
  const ExposureWindow window =
      AdaptExposure({m_MinimumExposure, m_MaximumExposure, m_MiddleExposure}, m_Histogram->GetCounts(),
                    GetAdaptationSettings(), Vision::GetTimer()->GetUnslowedTimeDifference());
  m_MinimumExposure = window.minimum;
  m_MaximumExposure = window.maximum;
  m_MiddleExposure = window.middle;
}

void VaelToneMapping::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnPerFrameUpdate)  // also called in frames that are not drawn
    return AdvanceFade();
  // The cast relies on this object being registered for just two callbacks, the other of which has
  // returned above. The hook is also triggered for other renderer nodes, hence the comparison of
  // nodes.
  const bool isOwnInterface =
      static_cast<VRenderHookData*>(data)->m_EntryConst == kHook_Gui && VisRenderer_cl::GetCurrentNode() == GetNode();
  // The histogram can still be null if debug output was switched on after the last Execute.
  if (isOwnInterface && m_DebugOutput && m_Histogram)
    m_Histogram->DrawOverlay(GetAdaptationSettings(), {m_MinimumExposure, m_MaximumExposure, m_MiddleExposure});
}

// Passes the exposure window to the shader. Its width must not be 0, because the shader divides by it.
void VaelToneMapping::SendExposure()
{
  const float minimum = std::max(m_MinimumExposure, 0.0f);
  const float least = minimum + 0.0001f;
  m_LuminanceValues.Set(minimum, std::max(m_MaximumExposure, least), std::max(m_MiddleExposure, least), 0.0f);
}

void VaelToneMapping::DrawPicture()
{
  const VPerformanceMarker marker("ToneMapping/Grading");
  const VProfilingScope profiling(g_ToneMappingProfiling.toneMap);
  if (VCompiledShaderPass* pass = GetPass())
    DeferrishlyRendererNode::RenderVertices(DeferrishlyRendererNode::GetOverlayBufferFinal(), *pass,
                                            m_SourceTextures[0]);
}

void VaelToneMapping::DrawHighlights()
{
  const VPerformanceMarker marker("RenderHighlights");
  auto* collector = VCast<VaelVisibilityCollector>(GetSystem()->GetViewContext()->GetVisibilityCollector());
  if (!collector || collector->m_Highlights.GetCount() == 0)
    return;
  const VPerformanceMarker drawingMarker("RenderHighlights - RenderHighlights");
  constexpr unsigned int kDrawnHere = AlternativeRendering::kBits_OriginalDepth | AlternativeRendering::kBits_NoDepth;
  VVisibilityBoxList& boxes = collector->m_Highlights;
  VisRenderLoopHelper_cl::BeginEntityRendering();
  for (int i = 0; i < boxes.GetCount(); ++i)
  {
    // Highlights of other kinds stay in the list for whoever draws them.
    if (!(boxes.Get(i)->m_TypeBits & kDrawnHere))
      continue;
    if (auto* highlight = static_cast<AlternativeRendering*>(boxes.Get(i)->m_UserData))
      highlight->Render();
    // Boxes are only flagged here, so the indices stay valid during the loop. A box without user
    // data is removed too.
    boxes.FlagForRemoval(i);
  }
  VisRenderLoopHelper_cl::EndEntityRendering();
  boxes.RemoveFlagged();
}
