/*
 * Estimates from the depth buffer how much of each pixel's surroundings is covered, and darkens a
 * target accordingly. Execute runs the chain: it shrinks the linear depth into m_DepthContext,
 * draws the occlusion into m_OcclusionContext, blurs it through m_RowsContext and back, and copies
 * it to the caller's target. InitializePostProcessor chooses the noise texture and the occlusion
 * passes for the current Technique. Both methods fill the same two passes, m_Occlusion and
 * m_ShearedOcclusion, so they share the drawing code. If either pass can't be created, m_IsUsable
 * becomes false and Execute draws nothing.
 */
#include "Game/Effects/PostProcess/VaelSSAO.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(VaelSSAO, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VaelSSAO, VaelSSAO_BuildVarList, "VaelSSAO");

static constexpr const char* kOcclusionLibrary = "shaders/DeferredShadingEffects.ShaderLib";

// Life

VaelSSAO::VaelSSAO(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kAmbientOcclusion;
  m_RequiredBuffers = kBuffer_Depth;
}

void VaelSSAO::VaelSSAO_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  // The names must stay in the order of the enumerators of Method. The same is true for
  // FilterTechnique below and the enumerators of Filter.
  list.Add<&VaelSSAO::Technique>("Technique", "Volumetric Obscurance", "Technique",
                                 "Ambient Occlusion,Volumetric Obscurance");
  // The field contains the position in this list, not the number itself: 16 is stored as 1, from
  // which SetSamples calculates 8 << 1. The list must therefore begin with 8 and double at each
  // step.
  list.Add<&VaelSSAO::Samples, VULPTYPE_ENUM>(
      "Samples", "16", "Number of SSAO samples (higher settings produce higher quality, but lower performance)",
      "8,16,32,64");
  list.Add<&VaelSSAO::Range>("Range", "25.0",
                             "Size of the sphere around the pixel (in units) within which SSAO samples will be taken.",
                             "Slider(0,512)");
  list.Add<&VaelSSAO::RangeFactor>(
      "RangeFactor", "0.0001",
      "Tweak value for reducing haloing artefacts. Larger values typically result in stronger haloing artefacts.",
      "Slider(0,0.1)");
  list.Add<&VaelSSAO::Offset>(
      "Offset", "3.0", "Depth bias for SSAO. Tweak this value for reducing self-shadowing artefacts.", "Slider(0,16)");
  // Also stored as a position: 0 for 6 samples and 1 for 12. SetQuality and SendConstants add 1 to
  // get the number of spheres.
  list.Add<&VaelSSAO::VOSamples, VULPTYPE_ENUM>(
      "VOSamples", "6", "Number of SSVO samples (higher settings produce higher quality, but lower performance)",
      "6,12");
  list.Add<&VaelSSAO::InnerRange>("InnerRange", "12.0",
                                  "Size of the inner sphere around the pixel (in units) within samples will be taken.");
  list.Add<&VaelSSAO::OuterRange>("OuterRange", "14.0",
                                  "Size of the outer sphere around the pixel (in units) within samples will be taken.");
  list.Add<&VaelSSAO::InnerMaxDistance>(
      "InnerMaxDistance", "40.0",
      "Max depth difference (in units) for inner radius. Lower values will reduce haloing artefacts.");
  list.Add<&VaelSSAO::OuterMaxDistance>(
      "OuterMaxDistance", "60.0",
      "Max depth difference (in units) for outer radius. Lower values will reduce haloing artefacts.");
  list.Add<&VaelSSAO::Threshold>("Threshold", "0.535", "The minimum value which will be mapped to no occlusion.",
                                 "Slider(0.5,0.9999)");
  list.Add<&VaelSSAO::Amount>("Amount", "5.0", "Controls how strong the SSAO Effect should be.");
  list.Add<&VaelSSAO::FilterTechnique>(
      "FilterTechnique", "GAUSSIAN",
      "Filtering technique (ADAPTIVE is usually the best performance/quality compromise)",
      "GAUSSIAN,BILATERAL_5_SAMPLES,BILATERAL_9_SAMPLES,ADAPTIVE");
  list.Add<&VaelSSAO::NumBlurPasses>("NumBlurPasses", "2",
                                     "Number of blur passes for blurring the ambient occlusion result.");
  list.Add<&VaelSSAO::DebugMode, VULPTYPE_BOOL>("DebugMode", "FALSE", "Display SSAO only.");
}

void VaelSSAO::Serialize(VArchive& archive)
{
  uint8_t version = 0;
  IVRendererNode* node = GetNode();
  archive.Exchange(version, m_IsActive, Samples, FilterTechnique, Range, RangeFactor, Offset, NumBlurPasses,
                   m_IsHalfResolution);
  archive.ExchangeReference(node);
  // These values come after the node in the archive. Moving them to the first group would change
  // the format.
  archive.Exchange(Technique, VOSamples, InnerRange, OuterRange, InnerMaxDistance, OuterMaxDistance, Threshold, Amount,
                   DebugMode);
  // Only a loaded effect has to be attached to its node and built again from the new values.
  if (archive.IsSaving())
    return;
  if (node && node != GetOwner())
    node->AddComponent(this);
  ReInitializePostProcessor();
}

bool VaelSSAO::SetVariable(const char* name, const char* text)
{
  if (!VPostProcessingBaseComponent::SetVariable(name, text))
    return false;
  // Settings like Technique decide which noise texture and passes are created, so storing the
  // value isn't enough. An unknown name returns earlier and avoids this work.
  ReInitializePostProcessor();
  return true;
}

void VaelSSAO::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const
{
  const auto isOneOf = [&](std::initializer_list<std::string_view> names) {
    // Comparing string views compares the characters; comparing the plain pointers wouldn't.
    return std::ranges::count(names, std::string_view(variable.GetName())) > 0;
  };
  const bool isOfInnerSphere = isOneOf({"InnerRange", "InnerMaxDistance"});
  // Hides the settings that the current method doesn't use. With volumetric obscurance and 6
  // samples, this includes the inner sphere. The |= keeps a variable hidden that already was.
  if (Technique == Method::VolumetricObscurance)
    attributes.isHidden |=
        isOneOf({"Samples", "Range", "RangeFactor", "Offset"}) || (isOfInnerSphere && VOSamples == 0);
  else
    attributes.isHidden |= isOneOf({"VOSamples", "OuterRange", "OuterMaxDistance", "Threshold"}) || isOfInnerSphere;
}

void VaelSSAO::InitializePostProcessor()
{
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  if (!node)
    return;
  // Cleared by CheckOcclusionPasses when an occlusion pass could not be created. The effect then
  // switches itself off instead of trying again.
  if (!m_IsUsable)
    return SetActive(false);
  // Must come before the setters below: without this flag, they only store their value and create
  // no technique.
  m_IsInitialized = true;
  // CreateContexts and CreateCopyPasses take their sizes from this texture, so it is fetched
  // first.
  m_SourceTextures[0] = node->GetLinearDepth();
  m_SourceTextures[1] = node->GetGBuffer(IVRendererNode::kGBuffer_Normals);
  const bool isClassic = Technique == Method::AmbientOcclusion;
  m_Noise = Vision::GetTextureManager().Load2DTexture(isClassic ? "noiseNormalMap4x4.dds" : "noise4x4.dds");
  CreateContexts(*node);
  if (isClassic)
    SetSamples(Samples);
  else
    SetQuality(VOSamples);
  SetFilterTechnique(FilterTechnique);
  CreateCopyPasses();
}

void VaelSSAO::DeInitializePostProcessor()
{
  m_Occlusion = m_ShearedOcclusion = m_Filter = m_Copy = m_DownsampleDepth = {};
  m_TargetContext = m_DepthContext = m_OcclusionContext = m_RowsContext = nullptr;
  m_Noise = nullptr;
  std::ranges::fill(m_SourceTextures, nullptr);
  m_IsInitialized = false;
}

void VaelSSAO::CreateContexts(InferredRenderingSystem& node)
{
  // The size of the reduced depth is fixed, whatever the size of the screen or m_IsHalfResolution.
  constexpr int kDepthWidth = 200, kDepthHeight = 225;
  const VTextureObject& depth = *m_SourceTextures[0];
  const int divisor = m_IsHalfResolution ? 2 : 1;
  const auto createBlurContext = [&](int index) {
    return CreateScratchContext(node, "VaelSSAO : Blur", depth.GetWidth() / divisor, depth.GetHeight() / divisor,
                                VTextureFormat::Color32, index);
  };
  // The blur reads one of these two contexts while it writes to the other, so they need different
  // indices although size and format are equal.
  m_OcclusionContext = createBlurContext(0);
  m_RowsContext = createBlurContext(1);
  m_DepthContext =
      CreateScratchContext(node, "VaelSSAO : DepthDownsample", kDepthWidth, kDepthHeight, depth.GetFormat(), 2);
  // Execute doesn't draw into this context, but into the one it receives from its caller.
  m_TargetContext = CreateEffectContext(node, "VaelSSAO context", node.GetSceneColorTarget());
}

// Techniques

void VaelSSAO::CreateCopyPasses()
{
  const auto create = [](const char* name) {
    const EffectPass pass(kOcclusionLibrary, name);
    if (!pass)
      VisError_cl::Warning("Could not create technique %s", name);
    return pass;
  };
  m_Copy = create("DeferredShadingSSAOCopy");
  m_Copy.Set("ShowsAll", {DebugMode ? 1.0f : 0.0f, 0, 0, 0});
  // Without blending, the copy replaces the picture instead of darkening it, so that only the
  // occlusion is visible. The check is needed because the technique may be missing.
  if (m_Copy)
    m_Copy.Get()->m_Blend.isEnabled = !DebugMode;
  m_DownsampleDepth = create("DeferredShadingSSAODownsampleDepth");
  m_DownsampleDepth.Set("InputSizes", GetInverseAndSize(*m_SourceTextures[0]));
}

// Sets the number of samples. If the library can't compile the technique, uses the next lower number.
void VaelSSAO::SetSamples(int index)
{
  constexpr int kFewest = 8;
  Samples = std::clamp(index, 0, 3);
  // The stored value is used at the next initialisation, or once the method is changed to this
  // one.
  if (!m_IsInitialized || Technique != Method::AmbientOcclusion)
    return;
  // Index 3 tries 64, 32, 16 and finally 8 samples, and stops when both variants exist. Samples
  // keeps the requested index even if a lower number is used. If 8 fails too, the check at the end
  // disables the effect.
  for (int count = kFewest << Samples; count >= kFewest; count /= 2)
  {
    VTechniqueConfig config("NORMAL_BUFFER_AVAILABLE;COMPRESSED_DEPTH");
    config.AddInclusionTag("NUM_PASSES", count);
    m_Occlusion = EffectPass(kOcclusionLibrary, "DeferredShadingSSAO", config);
    // Added only after the first pass was created, so that just the second one supports sheared
    // projections.
    config.AddInclusionTag("SUPPORTS_SHEARED_MATRIX");
    m_ShearedOcclusion = EffectPass(kOcclusionLibrary, "DeferredShadingSSAO", config);
    if (m_Occlusion && m_ShearedOcclusion)
      break;
  }
  // All 64 points are sent, whatever the number of samples in the technique.
  const std::array<hkvVec4, 64> points = GenerateSpherePoints();
  for (const EffectPass* pass : {&m_Occlusion, &m_ShearedOcclusion})
    pass->Set("fSpherePoints", &points.front().x, static_cast<int>(points.size()));
  CheckOcclusionPasses("DeferredShadingSSAO", "SSAO");
}

void VaelSSAO::SetQuality(int index)
{
  VOSamples = std::clamp(index, 0, 1);
  if (!m_IsInitialized || Technique == Method::AmbientOcclusion)
    return;
  VTechniqueConfig config("COMPRESSED_DEPTH");
  // One sphere for index 0, two for index 1.
  config.AddInclusionTag("NUM_RADII", VOSamples + 1);
  // One technique serves for both kinds of projection, because this method only needs the
  // projection's scale.
  m_Occlusion = m_ShearedOcclusion = EffectPass(kOcclusionLibrary, "DeferredShadingSSVO", config);
  CheckOcclusionPasses("DeferredShadingSSVO", "SSVO");
}

void VaelSSAO::CheckOcclusionPasses(const char* technique, const char* method)
{
  if (!m_Occlusion)
    VisError_cl::Warning("Could not create technique %s. %s disabled", technique, method);
  if (!m_ShearedOcclusion)
    VisError_cl::Warning("Could not create technique %s_ShearedMatrix. %s disabled", technique, method);
  // Both are required, since the projection at drawing time decides which one is used.
  m_IsUsable = m_Occlusion && m_ShearedOcclusion;
}

void VaelSSAO::SetFilterTechnique(Filter filter)
{
  // In the order of the enumerators of Filter, which are used as indices.
  constexpr const char* kNames[] = {"DeferredShadingSSAOBlur", "DeferredShadingSSAOBilateralFilter5",
                                    "DeferredShadingSSAOBilateralFilter9", "DeferredShadingSSAOGapfiller"};
  FilterTechnique = filter;
  if (!m_IsInitialized)
    return;
  const auto index = static_cast<size_t>(filter);
  // A value outside of the enumeration, for example from an archive, leads to an empty pass and
  // the warning below. A negative one becomes a huge index and is caught as well.
  m_Filter = index < std::size(kNames) ? EffectPass(kOcclusionLibrary, kNames[index]) : EffectPass();
  if (!m_Filter)
    VisError_cl::Warning("Could not create SSAO filtering technique!");
  m_Filter.Set("bilateralFilterParams", {8.0f, 0.005f, 10.0f, 4.0f});
  m_Filter.Set("bilateralFilterWeights", {0.015625f, 0.096388f, 0.353553f, 0.771105f});
}

// Mirrors the digits of the number at the point, which gives a value from 0 to below 1. In base 2,
// 6 is 110 and becomes 0.011, which is 0 / 2 + 1 / 4 + 1 / 8 = 0.375. For 0, the loop doesn't run
// and the result is 0.
static float GetRadicalInverse(int number, int base)
{
  float inverse = 0.0f;
  for (float digitValue = 1.0f; number > 0; number /= base)
  {
    digitValue /= static_cast<float>(base);
    inverse += digitValue * static_cast<float>(number % base);
  }
  return inverse;
}

// Returns points of a Halton sequence, except for those outside of the ball or too close to its centre.
std::array<hkvVec4, 64> GenerateSpherePoints()
{
  std::array<hkvVec4, 64> points;
  size_t count = 0;
  // Runs until the array is full, not for a fixed number of candidates. The sequence is
  // deterministic, so the points are the same at each call.
  for (int i = 20; count < points.size(); ++i)
  {
    // The bases have no common factor, so the axes don't repeat in step. The values are stretched
    // from 0..1 to -1..1. Number 20 gives about (-0.69, 0.48, -0.68) with length 1.08 and is
    // rejected; 21 gives (0.31, -0.63, -0.28) with length 0.76 and becomes the first point.
    const hkvVec3 point =
        hkvVec3(GetRadicalInverse(i, 2), GetRadicalInverse(i, 3), GetRadicalInverse(i, 5)) * 2.0f - hkvVec3(1, 1, 1);
    // The lower limit also keeps the division by the length away from 0.
    if (const float length = point.GetLength(); length >= 0.1f && length <= 1.0f)
      points[count++] = hkvVec4(point / length, length);
  }
  return points;
}

// Drawing

void VaelSSAO::Execute(VisRenderContext_cl& target)
{
  if (!m_IsUsable || !m_IsInitialized)
    return;
  const VPerformanceMarker marker("VaelSSAO");
  // The passes below activate their own contexts. The smart pointer keeps the caller's context
  // alive until it is activated again; there may be none.
  const VSmartPtr<VisRenderContext_cl> previous = VisRenderContext_cl::GetCurrentContext();
  m_DownsampleDepth.DrawInto(*m_DepthContext, m_SourceTextures[0]);
  DrawOcclusion();
  BlurOcclusion();
  m_Copy.DrawInto(target, m_OcclusionContext->GetRenderTarget(0));
  if (previous)
    previous->Activate();
}

// An asymmetric projection has entries off the diagonal in the upper left 3 x 3 part. The fourth
// row and column aren't checked, because an ordinary perspective projection has such entries there
// too. The tolerance ignores rounding errors.
static bool IsShearedProjection(const hkvMat4& projection)
{
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      if (row != column && std::abs(projection.At(row, column)) > 0.0001f)
        return true;
  return false;
}

void VaelSSAO::DrawOcclusion()
{
  const VPerformanceMarker marker("VaelSSAO : PerformSSAO");
  const auto& node = *static_cast<InferredRenderingSystem*>(GetNode());
  // Has to come first, because the projection is read from this context next and must belong to
  // the current view.
  SyncContextView(node, *m_OcclusionContext);
  const hkvMat4 projection = m_OcclusionContext->GetProjectionMatrix();
  const bool isSheared = IsShearedProjection(projection);
  const EffectPass& pass = isSheared ? m_ShearedOcclusion : m_Occlusion;
  // Without the technique for the reduced depth, the occlusion is calculated from the linear depth
  // at its original size.
  VTextureObject* depth = m_DownsampleDepth ? m_DepthContext->GetRenderTarget(0) : m_SourceTextures[0].Get();
  SendConstants(pass, projection, isSheared);
  pass.Set("TexSizeDepth", GetInverseAndSize(*depth));
  pass.SetTexture(1, m_SourceTextures[1]);
  pass.SetTexture(2, m_Noise);
  pass.DrawInto(*m_OcclusionContext, depth);
}

void VaelSSAO::SendConstants(const EffectPass& pass, const hkvMat4& projection, bool isSheared) const
{
  const bool isClassic = Technique == Method::AmbientOcclusion;
  const hkvVec2 size = GetTextureSize(*m_SourceTextures[0]);
  if (m_Noise)
    pass.Set("InvTexSizeNoiseNormalMap", GetInverseAndSize(*m_Noise));
  // The third component is the aspect ratio, about 1.78 for 1920 x 1080 pixels. The size is that
  // of the original depth; the size of the depth actually read is sent as TexSizeDepth.
  pass.Set("InvTexSize", {1.0f / size.x, 1.0f / size.y, size.x / size.y, 0});
  // Both methods use the same constant, with a different meaning of its components.
  pass.Set("fOcclusionParams", isClassic ? hkvVec4(RangeFactor, Offset, Range, 0)
                                         : hkvVec4(InnerRange, OuterRange, InnerMaxDistance, OuterMaxDistance));
  // The second value is the factor that stretches the range from the threshold to 1 to a length of
  // 1: for 0.535, it is 1 / 0.465 = 2.15. The lower limit prevents a division by zero at a
  // threshold of 1.
  pass.Set("fThreshold", {Threshold, 1.0f / std::max(1.0f - Threshold, 0.0001f), 0, 0});
  // Volumetric obscurance divides the amount by the number of spheres: 5 stays 5 with 6 samples
  // and becomes 2.5 with 12.
  pass.Set("fAmount", {isClassic ? Amount : Amount / static_cast<float>(VOSamples + 1), 0, 0, 0});
  // Volumetric obscurance only needs the scale of the projection, even if that is sheared.
  pass.Set("fProjectionParams", {projection.At(0, 0), projection.At(1, 1), 1, 0});
  if (isSheared)
    pass.Set("mProjectionMatrix", projection.GetTransposed().m, 4);
}

void VaelSSAO::BlurOcclusion()
{
  const VPerformanceMarker marker("VaelSSAO : Blur Passes");
  VTextureObject* occlusion = m_OcclusionContext->GetRenderTarget(0);
  const hkvVec4 step = GetInverseAndSize(*occlusion);
  // Each pass blurs along the rows and then along the columns, which needs far fewer samples than
  // a square filter. The second step writes back to m_OcclusionContext, so the result is there
  // after any number of passes, even none.
  for (int i = 0; i < NumBlurPasses; ++i)
  {
    m_Filter.Set("BlurSteps", {step.x, 0, 0, 0});
    m_Filter.DrawInto(*m_RowsContext, occlusion);
    // The direction must be set again before each draw, since both steps share one pass.
    m_Filter.Set("BlurSteps", {0, step.y, 0, 0});
    m_Filter.DrawInto(*m_OcclusionContext, m_RowsContext->GetRenderTarget(0));
  }
}
