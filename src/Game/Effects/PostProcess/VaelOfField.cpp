/*
 * Blurs the parts of the tone-mapped picture that are out of focus. The picture is reduced to half
 * its size, blurred there in several passes whose average is kept, and then drawn over the target
 * with the help of the linear depth. Initialisation creates contexts and passes in an order in
 * which each step uses results of the one before. Later changes of view or focus only send new
 * shader constants, and m_IsInitialized guards these functions as well as Execute. If the effect
 * is the last of the chain, it draws the overlays, too.
 */
#include "Game/Effects/PostProcess/VaelOfField.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

V_DEFINE_CLASS(VaelOfField, VaelFinalPostProcessor, GameModule);
V_REGISTER_VARIABLES(VaelOfField, VaelOfField_BuildVarList, "Depth of Field Effects");

// Life

VaelOfField::VaelOfField(InferredRenderingSystem* node)
    : VaelFinalPostProcessor(node, RenderOrder::kDepthOfField, kBuffer_SceneColor | kBuffer_Depth)
{}

void VaelOfField::VaelOfField_BuildVarList(VARIABLE_LIST& list)
{
  VaelFinalPostProcessor_BuildVarList(list);
  list.Add<&VaelOfField::FullSharpArea>("FullSharpArea", "0.0",
                                        "Area in world units around the focus point not getting any blur.");
  list.Add<&VaelOfField::FocusPoint>("FocusPoint", "0.0", "Focus point (in world units from the camera)");
  list.Add<&VaelOfField::FocusDepth>(
      "FocusDepth", "1000.0",
      "Size of the focus range (in world units) where blur is blended in; starts at FullSharpArea");
  list.Add<&VaelOfField::FocusDepthSecond>(
      "FocusDepthSecond", "6000.0f",
      "Size of the focus range (in world units) where blur is increased to BlurRadius; starts at FullSharpArea");
  list.Add<&VaelOfField::BlurRadius>("BlurRadius", "8.0", "Blur Radius (in pixels)", "Slider(0,64)");
  list.Add<&VaelOfField::PassCount>("PassCount", "3", "Count of blur passes blended together. Higher quality.",
                                    "Slider(1,100)");
  list.Add<&VaelOfField::BlurScale>("BlurScale", "1/1/0", "ScreenSpace Blur Scaling; 2d");
  list.Add<&VaelOfField::BlurOffset>("BlurOffset", "0/0/0", "ScreenSpace Blur Offset; 2d");
}

void VaelOfField::Serialize(VArchive& archive)
{
  VaelFinalPostProcessor::Serialize(archive);
  uint8_t version = 3;
  // The order of these calls is the format of the archive. PassCount exists since version 3 and
  // stands before BlurScale, so a new field needs a new version and a test like the one below.
  archive.Exchange(version, m_IsActive, FullSharpArea, FocusPoint, FocusDepth, FocusDepthSecond, BlurRadius);
  if (version >= 3)
    archive.Exchange(PassCount);
  archive.Exchange(BlurScale, BlurOffset);
  if (version >= 2)
    ExchangeNode(archive);
}

bool VaelOfField::SetVariable(const char* name, const char* text)
{
  if (!VaelFinalPostProcessor::SetVariable(name, text))
    return false;
  // The variable may have been any of them, so both the constants and the kernel are renewed.
  // Before initialisation, SendFocus does nothing.
  SendFocus();
  BuildSampleKernel();
  return true;
}

void VaelOfField::InitializePostProcessor()
{
  VaelFinalPostProcessor::InitializePostProcessor();
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  if (!node)
    return;
  // The picture comes from another member of the chain. Without one, m_IsInitialized stays false
  // and Execute draws nothing.
  m_SourceTextures[0] = FindInputProvider(ColorImage);
  if (!m_SourceTextures[0])
    return;
  m_SourceTextures[1] = node->GetLinearDepth();
  // Sets m_Width, m_Height and m_TargetContext, which the contexts below need.
  CreateTargetContext();
  const auto createContext = [&](const char* name, int index) {
    return CreateScratchContext(*node, name, m_Width / 2, m_Height / 2, VTextureFormat::Color32, index);
  };
  m_AuxContext = createContext("PostProcessDepthOfField:Aux", 0);
  m_BlurredContext = createContext("PostProcessDepthOfField:BlurredTexture", 1);
  // The first pass thus has two targets: the half-size picture and the texture in which the blur
  // is collected afterwards.
  m_AuxContext->SetRenderTarget(1, m_BlurredContext->GetRenderTarget(0));
  // Both half-size contexts share one depth-stencil texture, so the blur passes work with what the
  // first pass has left in it.
  const VSmartPtr<VTextureObject> marks =
      ScratchTexturePool_cl::GetScratchTexture(m_Width / 2, m_Height / 2, VTextureFormat::DepthStencil, 0);
  for (VisRenderContext_cl* context : {m_AuxContext.Get(), m_BlurredContext.Get()})
    context->SetDepthStencilTarget(marks);
  // The overlay is drawn at full size, straight into the texture of the target context, and uses
  // the scene's own depth-stencil buffer.
  m_OverlayContext = CreateEffectContext(*node, "PostProcessDepthOfField:Overlay", m_TargetContext->GetRenderTarget(0),
                                         node->GetDepthStencilTarget());
  CreatePasses();
  BuildSampleKernel();
  // Must be set before UpdateViewInfo, which returns at once otherwise and would leave the passes
  // without view and focus.
  m_IsInitialized = true;
  UpdateViewInfo();
}

void VaelOfField::CreatePasses()
{
  const auto create = [](const char* name) {
    const EffectPass pass("ShaderLibs/DOF.ShaderLib", name);
    // A missing technique only causes a warning. Execute tests the two passes of the blur before
    // it uses them.
    if (!pass)
      VisError_cl::Warning("Could not create technique DOF/%s", name);
    return pass;
  };
  m_CopyDownsample = create("CopyDownsample");
  m_CopyDownsample.Set("fInvScreenSize", GetInverseAndSize(*m_SourceTextures[0]));
  // Only the depth is bound here; the picture itself is handed over with the draw call in
  // BlurPicture.
  m_CopyDownsample.SetTexture(1, m_SourceTextures[1]);
  m_BlurAlpha = create("BlurAlpha");
  m_BlurAlpha.Set("fInvScreenSize", GetInverseAndSize(*m_AuxContext->GetRenderTarget(0)));
  m_Overlay = create("Overlay");
  m_NearOverlay = create("NearOverlay");
  for (const EffectPass* pass : {&m_Overlay, &m_NearOverlay})
  {
    pass->SetTexture(0, m_BlurredContext->GetRenderTarget(0));
    pass->SetTexture(1, m_SourceTextures[1]);
  }
}

void VaelOfField::DeInitializePostProcessor()
{
  m_CopyDownsample = m_BlurAlpha = m_Overlay = m_NearOverlay = {};
  m_AuxContext = m_BlurredContext = m_OverlayContext = nullptr;
  std::ranges::fill(m_SourceTextures, nullptr);
  ReleaseTargetContext();
  // Cleared before the base class rebuilds the chain, so that a change of the view no longer
  // reaches the released passes and contexts.
  m_IsInitialized = false;
  VaelFinalPostProcessor::DeInitializePostProcessor();
}

// The view

void VaelOfField::SetFOV(float fovX, float fovY)
{
  VaelFinalPostProcessor::SetFOV(fovX, fovY);
  UpdateViewInfo();
}

void VaelOfField::SetClipPlanes(float nearPlane, float farPlane)
{
  VaelFinalPostProcessor::SetClipPlanes(nearPlane, farPlane);
  UpdateViewInfo();
}

void VaelOfField::SetCustomProjectionMatrix(const hkvMat4& projection)
{
  VaelFinalPostProcessor::SetCustomProjectionMatrix(projection);
  UpdateViewInfo();
}

void VaelOfField::UpdateViewInfo()
{
  if (!m_IsInitialized)
    return;
  hkvVec2 planes, angles;
  // The values are read from the node rather than taken from the arguments of the setters, so one
  // function serves all three of them.
  GetSystem()->GetClipPlanes(planes.x, planes.y);
  GetSystem()->GetFinalFieldOfView(angles.x, angles.y);
  // Turns full angles in degrees into half angles in radians: 90 becomes about 0.785.
  angles = angles * (0.5f / kDegreesPerRadian);
  for (const EffectPass* pass : {&m_CopyDownsample, &m_Overlay, &m_NearOverlay})
    pass->Set("ViewInfo", {planes.x, planes.y, angles.x, angles.y});
  // The focus is sent again because it is expressed in fractions of the far plane, which may have
  // changed.
  SendFocus();
}

// Focus

void VaelOfField::SetBlurParams(const BlurParams& params)
{
  FullSharpArea = params.fullSharpArea;
  FocusPoint = params.focusPoint;
  FocusDepth = params.focusDepth;
  FocusDepthSecond = params.focusDepthSecond;
  BlurRadius = params.blurRadius;
  // Only x and y are used by the blur. PassCount is not among the parameters and keeps its value.
  BlurScale = {params.blurScale.x, params.blurScale.y, 0.0f};
  BlurOffset = {params.blurOffset.x, params.blurOffset.y, 0.0f};
  SendFocus();
  BuildSampleKernel();
}

// Passes the focus to the shaders. They measure distances as fractions of the far plane, like the linear depth.
void VaelOfField::SendFocus()
{
  constexpr float kThinnest = 0.0001f;
  constexpr hkvVec2 kReferenceSize(1280.0f, 720.0f);
  if (!m_IsInitialized)
    return;
  float nearPlane = 0.0f, farPlane = 0.0f;
  GetSystem()->GetClipPlanes(nearPlane, farPlane);
  // With a far plane of 5000, a focus point of 500 becomes 0.1, and a FocusDepth of 1000 becomes
  // the factor 5: a distance of 1000 units is 0.2 of the far plane, and 0.2 * 5 = 1. The lower
  // limit prevents a division by zero if a depth is 0.
  const hkvVec4 focus(FocusPoint / farPlane, FullSharpArea / farPlane, farPlane / std::max(FocusDepth, kThinnest),
                      farPlane / std::max(FocusDepthSecond, kThinnest));
  const hkvVec2 size = GetTextureSize(*m_AuxContext->GetRenderTarget(0));
  // The radius refers to a target of 1280 x 720 pixels, so the blur looks equally wide at each
  // resolution. For an output of 1920 x 1080, the half-size target is 960 x 540, and a radius of 8
  // becomes 6 in both directions.
  const hkvVec4 blur(size.x / kReferenceSize.x * BlurRadius * BlurScale.x,
                     size.y / kReferenceSize.y * BlurRadius * BlurScale.y, BlurOffset.x, BlurOffset.y);
  for (const EffectPass* pass : {&m_CopyDownsample, &m_BlurAlpha, &m_Overlay, &m_NearOverlay})
  {
    pass->Set("vFocalBlurParams", focus);
    pass->Set("BlurParams", blur);
  }
}

// Creates the sample positions. All passes use the same disc, but each time it is rotated and a little smaller.
void VaelOfField::BuildSampleKernel()
{
  constexpr int kMostPasses = 100;
  constexpr Taps kDisc = {{{-0.405805f, 0.326212f},
                           {-0.07358f, 0.840144f},
                           {0.457137f, 0.695914f},
                           {0.620716f, 0.203345f},
                           {-0.194983f, -0.96234f},
                           {-0.480026f, -0.473434f},
                           {0.767022f, -0.519456f},
                           {-0.893124f, -0.185461f},
                           {0.064425f, -0.507431f},
                           {0.412458f, -0.89642f}}};
  // At least one pass remains even if PassCount is 0 or negative.
  m_Kernel.resize(static_cast<size_t>(std::clamp(PassCount, 1, kMostPasses)));
  for (size_t i = 0; i < m_Kernel.size(); ++i)
  {
    // Three passes get the angles 0, 120 and 240 degrees and the scales 1, 0.83 and 0.67. The
    // scale always stays above 0.5.
    const float share = static_cast<float>(i) / static_cast<float>(m_Kernel.size());
    const float angle = share * 2.0f * std::numbers::pi_v<float>, scale = 1.0f - share * 0.5f;
    const float sine = std::sin(angle) * scale, cosine = std::cos(angle) * scale;
    std::ranges::transform(kDisc, m_Kernel[i].begin(), [&](const hkvVec2& tap) {
      return hkvVec2(tap.x * sine - tap.y * cosine, tap.x * cosine + tap.y * sine);
    });
  }
}

// Drawing

void VaelOfField::Execute()
{
  if (!m_IsInitialized)
    return;
  const VPerformanceMarker marker("VaelOfField");
  // With a radius of 0 or a missing pass, the picture stays sharp, but the rest of the function
  // must still run for the overlays.
  if (BlurRadius > 0.0f && m_CopyDownsample && m_BlurAlpha)
  {
    BlurPicture();
    DrawBlurredParts();
  }
  // The blur has activated other contexts. ExecuteSceneFinished reads the flags of the current
  // one, so the target has to be active again.
  m_TargetContext->Activate();
  if (IsLast())
    ExecuteDrawDebug();
  if (IsLast())
    ExecuteSceneFinished();
}

void VaelOfField::BlurPicture()
{
  VTextureObject* halfSize = m_AuxContext->GetRenderTarget(0);
  {
    const VPerformanceMarker marker("VaelOfField: PrePass");
    m_CopyDownsample.DrawInto(*m_AuxContext, m_SourceTextures[0]);
  }
  const VPerformanceMarker marker("VaelOfField: MainPass");
  if (!m_BlurredContext->Activate())
    return;
  // This state outlasts the function, so it is reset after the loop. The early return above comes
  // before it is set.
  VisRenderStates_cl::SetSrgbWrite(true);
  // The weights are 1, 1/2, 1/3 and so on. The first pass replaces the old content; the third
  // keeps 2/3 of (a + b) / 2 and adds c / 3, which gives (a + b + c) / 3.
  for (size_t i = 0; i < m_Kernel.size(); ++i)
  {
    // Makes the result the average of all passes so far.
    m_BlurAlpha.Set("TargetBlend", {1.0f / static_cast<float>(i + 1), 0, 0, 0});
    // Two taps share one vector of four components, so ten taps are passed as 5 vectors.
    m_BlurAlpha.Set("fTaps", &m_Kernel[i].front().x, sizeof(Taps) / sizeof(hkvVec4));
    m_BlurAlpha.Draw(halfSize);
  }
  VisRenderStates_cl::SetSrgbWrite(false);
}

void VaelOfField::DrawBlurredParts()
{
  SyncContextView(*GetSystem(), *m_OverlayContext);
  m_Overlay.DrawInto(*m_OverlayContext);
  // If the sharp area reaches the camera, nothing in front of it can be blurred. With a focus
  // point of 500 and a sharp area of 100, the near part ends at 400 and is drawn. Draw uses the
  // context that DrawInto has activated.
  if (FocusPoint > FullSharpArea)
    m_NearOverlay.Draw();
}
