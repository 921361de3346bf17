/*
 * Builds and maintains the renderer nodes that draw the scene, one for each eye, or a single one
 * without stereo. A video change creates a new display mode, and then the old nodes are removed
 * and new ones take over their effect parameters before the settings are applied. In stereo, the
 * eyes draw into their own textures, which an output node combines on the screen. Their cameras
 * hang below a head camera, which hangs below the main camera. The display mode must exist before
 * nodes are created, and UpdateProjection passes later changes of angle and head orientation on to
 * the eyes.
 */
#include "Game/Rendering/RenderSetup.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/PostProcess.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/PostProcess/ContortionEffects.h"
#include "Game/Effects/PostProcess/FXAA.h"
#include "Game/Effects/PostProcess/LensFlareEffects.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Effects/PostProcess/VaelOutline.h"
#include "Game/Effects/PostProcess/VaelSSAO.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Effects/PostProcess/VolumeEffects.h"
#include "Game/Effects/Stereo/HmdDisplayMode.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/Rendering/InferredDepthFog.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/VaelLights.h"
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"
#include "Game/Rendering/Materials/ShaderProviderFactory.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr int kMonoMode = 0;
// For contexts into which a node draws the scene. In stereo the screen gets 0 instead, because it
// only shows the finished pictures.
constexpr int kOutputRenderFlags = VisRenderContext_cl::kRender_ScreenMasks | VisRenderContext_cl::kRender_Profiling;

const Settings& GetSettings()
{
  return GetGameGlobals()->GetSettings();
}

// Only a missing context makes this false and stops the creation of nodes. A missing back buffer
// or depth buffer is just reported.
bool CheckScreen(const VisRenderContext_cl* screen)
{
  if (!screen)
    VisError_cl::SystemMessage("BAD: MainRenderContext is not set in CreateRendererNodesInferred");
  if (screen && !screen->GetRenderTarget(0))
    VisError_cl::SystemMessage("BAD: No backbuffer surface in CreateRendererNodesInferred");
  if (screen && !screen->GetDepthStencilTarget())
    VisError_cl::SystemMessage("LESS_BAD: No backbuffer depth surface in CreateRendererNodesInferred");
  return screen;
}

VSmartPtr<VisContextCamera_cl> CreateCameraBelow(VisContextCamera_cl* parent)
{
  const VSmartPtr<VisContextCamera_cl> camera = new VisContextCamera_cl;
  camera->AttachToParent(parent);
  // Clears the offset from the parent, so the new camera starts exactly at its parent's position
  // and orientation.
  camera->ResetLocalTransformation();
  return camera;
}

// Pairs effects by their exact type. It must run after AddPostProcessors, because otherwise the
// standard effects would have no partner on the new node.
void TakeOverParameters(InferredRenderingSystem& node, const IVRendererNode& previous)
{
  for (VPostProcessingBaseComponent* old : previous.GetPostProcessors())
  {
    IVObjectComponent* effect = node.FindExactComponent(*old->GetTypeId());
    // An effect that the new node lacks is created only if it asks to move along. If the node
    // refuses it, the pointer stays null and nothing is copied.
    if (!effect && old->MovesToNextNode())
    {
      const VSmartPtr<IVObjectComponent> created = VCast<IVObjectComponent>(old->GetTypeId()->CreateInstance());
      effect = created && node.AddComponent(created) ? created.Get() : nullptr;
    }
    if (effect)
      static_cast<VPostProcessingBaseComponent*>(effect)->CopyParametersFrom(old);
  }
}

void ApplyDepthOfFieldSetting(VaelOfField& effect, const VString& quality)
{
  constexpr std::string_view kQualities[] = {"low", "medium", "high"};
  // The position in the list gives the number of passes: "medium" is at index 1 and gives 2. Other
  // texts, including "off", leave PassCount unchanged.
  if (const auto* found = std::ranges::find(kQualities, quality.View()); found != std::end(kQualities))
    effect.PassCount = static_cast<int32_t>(found - kQualities) + 1;
  effect.BuildSampleKernel();
}

// Any quality other than "high" gets the low values. The caller leaves out "off", for which the
// effect is inactive.
void ApplyOcclusionSetting(VaelSSAO& effect, const VString& quality)
{
  const bool isHigh = quality == "high";
  effect.Threshold = 0.547f;
  effect.Amount = 5.0f;
  effect.SetQuality(isHigh ? 1 : 0);
  effect.OuterRange = isHigh ? 20.0f : 14.0f;
  effect.OuterMaxDistance = isHigh ? 80.0f : 60.0f;
  if (isHigh)
    effect.InnerRange = 10.0f;
  effect.m_IsHalfResolution = true;
  effect.NumBlurPasses = isHigh ? 2 : 1;
}

// Relies on AddPostProcessors, since it uses the effects without checking that they exist. It runs
// after the old parameters have been copied, so the player's settings win over them. For
// antialiasing and depth of field, the display mode can overrule a setting that is on.
void ApplyEffectSettings(InferredRenderingSystem& node, const DisplayMode& mode)
{
  const Settings& settings = GetSettings();
  node.FindComponent<LensFlareEffects>()->SetActive(settings.GetBool("Graphics.LensFlare"));
  node.FindComponent<FXAA>()->SetActive(settings.GetBool("Graphics.FXAA") && !mode.ForbidsFXAA());
  node.FindComponent<VolumeEffects>()->SetActive(settings.GetBool("Graphics.Volumes"));

  VaelOfField& depthOfField = *node.FindComponent<VaelOfField>();
  depthOfField.SetActive(settings.GetString("Graphics.DOF") != "off" && mode.AllowsDepthOfField());
  ApplyDepthOfFieldSetting(depthOfField, settings.GetString("Graphics.DOF"));

  VaelSSAO& occlusion = *node.FindComponent<VaelSSAO>();
  occlusion.SetActive(settings.GetString("Graphics.SSAO") != "off");
  if (occlusion.IsActive())
    ApplyOcclusionSetting(occlusion, settings.GetString("Graphics.SSAO"));
  node.FindComponent<VaelOutline>()->m_HasLowDetail = settings.GetString("Graphics.MipLevel").EqualsI("low");
}
}

// Life

RenderSetup::RenderSetup() = default;

RenderSetup::~RenderSetup()
{
  Deactivate();
}

// Builds no nodes itself. They follow when a callback arrives or CreateRendererNodesInferred is
// called, and both need a display mode.
void RenderSetup::Activate(VisContextCamera_cl* mainCamera)
{
  m_IsActive = true;
  m_MainCamera = mainCamera;
  m_HeadCamera = nullptr;
  Vision::Callbacks.OnRendererNodeChanged.RegisterCallback(this);
  Vision::Callbacks.OnVideoChanged.RegisterCallback(this);
}

void RenderSetup::Deactivate()
{
  // Makes a second call harmless, such as the destructor's call after an explicit one.
  if (!std::exchange(m_IsActive, false))
    return;
  // Leaving the callbacks comes before the removal of the nodes, so that emptying the slots cannot
  // lead back here and build new ones.
  Vision::Callbacks.OnRendererNodeChanged.DeregisterCallback(this);
  Vision::Callbacks.OnVideoChanged.DeregisterCallback(this);
  RemoveNodes();
  m_MainCamera = nullptr;
  m_HeadCamera = nullptr;
  m_DisplayMode = nullptr;
}

// After a video change the display mode comes first, because the new nodes take their resolution
// and angles from it. Nodes are then rebuilt only if there were some before. After a change of
// nodes, a window is enough.
void RenderSetup::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const bool isNewScreen = data->m_pSender == &Vision::Callbacks.OnVideoChanged;
  if (isNewScreen)
    CreateDisplayMode();
  if (isNewScreen ? !m_Eyes.empty() : VVideoDevice::HasWindow())
    CreateRendererNodesInferred();
}

// Display modes

bool RenderSetup::CreateDisplayMode()
{
  if (m_DisplayModeNumber == kMonoMode)
    return SetDisplayMode(std::make_unique<DisplayMode>());
  if (m_DisplayModeNumber == kHeadMountedMode)
    return SetDisplayMode(std::make_unique<HmdDisplayMode>());
  // The remaining numbers are values of StereoMode and are passed on unchanged.
  return SetDisplayMode(std::make_unique<StereoDisplayMode>(static_cast<StereoMode>(m_DisplayModeNumber)));
}

bool RenderSetup::SetDisplayMode(std::unique_ptr<DisplayMode> mode)
{
  // The mode is stored before it is initialised and stays in place if that fails. The result only
  // informs the caller.
  m_DisplayMode = std::move(mode);
  return m_DisplayMode && m_DisplayMode->Initialize();
}

// Decides between the off-axis and the symmetric projection. "auto" chooses the window for the
// stereo modes except the head-mounted one, "on" chooses it even in mono mode, and other texts
// turn it off.
bool RenderSetup::UseStereoWindow() const
{
  const VString& setting = GetSettings().GetString("Screen.Stereo3D.Window");
  if (setting == "auto")
    return m_DisplayModeNumber != kMonoMode && m_DisplayModeNumber != kHeadMountedMode;
  return setting == "on";
}

// Building nodes

void RenderSetup::CreateRendererNodesInferred()
{
  const VSmartPtr<VisRenderContext_cl> screen = VisRenderContext_cl::GetMainContext();
  // The flag stops recursion: filling and emptying slots changes renderer nodes, and the callback
  // for such changes calls this function. The tests come before RemoveNodes, so a failed one
  // leaves the present nodes alone.
  if (m_IsCreatingNodes || !m_DisplayMode || !CheckScreen(screen))
    return;
  m_IsCreatingNodes = true;
  // Holding the old node keeps it alive until the new nodes have copied its parameters and clip
  // planes.
  const VSmartPtr<IVRendererNode> previous = RemoveNodes();
  CreateViews(*screen, previous);
  screen->SetCamera(m_DisplayMode->UsesHeadCamera() ? m_HeadCamera : m_MainCamera);
  for (const EyeView& eye : m_Eyes)
  {
    // The mono view uses the main camera itself, which must not be moved. In stereo, the offset is
    // given in the head's axes and has to be rotated into the world before it is added.
    if (eye.camera != m_MainCamera)
      eye.camera->SetPosition(m_HeadCamera->GetPosition() + m_HeadCamera->GetRotationMatrix() * eye.offset);
    UpdateEyeProjection(eye);
    eye.node->SetShaderProviderFactory(std::make_unique<ShaderProviderFactory>());
  }
  RecomputeVisibility();
  m_IsCreatingNodes = false;
}

// Empties all slots and returns the first node found from slot 1 on, or null. Slot 0 is emptied
// too, but its node is not offered as a source of parameters.
VSmartPtr<IVRendererNode> RenderSetup::RemoveNodes()
{
  m_Eyes.clear();
  m_StereoOutputNode = nullptr;
  VSmartPtr<IVRendererNode> first;
  for (int slot = 0; slot < VisRenderer_cl::kNodeSlots; ++slot)
  {
    const VSmartPtr<IVRendererNode> node = VisRenderer_cl::GetRendererNode(slot);
    if (!node)
      continue;
    if (!first && slot > 0)
      first = node;
    // The slot is cleared before the node shuts down, so the renderer cannot find a node there
    // that is half released. The local pointer keeps the node alive meanwhile.
    VisRenderer_cl::SetRendererNode(slot, nullptr);
    node->DeInitializeRenderer();
    VisRenderer_cl::GetContextContainer().RemoveContext(node->GetReferenceContext());
  }
  return first;
}

void RenderSetup::CreateViews(VisRenderContext_cl& screen, IVRendererNode* previous)
{
  const VaelApp* application = GetVaelApp();
  // Without an application both angles are 0. Their ratio is then not a number, and SetFieldOfView
  // keeps the angles of the display mode.
  const hkvVec2 request = application ? application->GetRequestedFieldOfView() : hkvVec2();
  SetFieldOfView(request.x, request.y);  // otherwise, the first picture would use the angles of the new display mode
  if (m_DisplayModeNumber == kMonoMode)
    CreateMonoView(screen, previous);
  else
    CreateStereoViews(screen, previous);
}

void RenderSetup::CreateMonoView(VisRenderContext_cl& screen, IVRendererNode* previous)
{
  // Must be set before the node's passes read it, because the screen may still use a head camera.
  screen.SetCamera(m_MainCamera);
  screen.SetFOV(m_DisplayMode->GetHorizontalFov());
  screen.SetRenderFlags(kOutputRenderFlags);
  m_Eyes.push_back({{}, m_MainCamera, CreateInferredNode(screen, previous)});
  VisRenderer_cl::SetRendererNode(1, m_Eyes[0].node);
  // RemoveNodes takes the contexts of the old nodes out of the container, so the screen has to be
  // added again.
  VisRenderer_cl::GetContextContainer().AddContext(&screen);
}

void RenderSetup::CreateStereoViews(VisRenderContext_cl& screen, IVRendererNode* previous)
{
  const int swap = GetSettings().GetBool("Screen.Stereo3D.SwapEyes") ? 1 : 0;
  m_HeadCamera = CreateCameraBelow(m_MainCamera);
  for (int i = 0; i < m_DisplayMode->GetEyeCount(); ++i)
  {
    // With swap set to 1, the eyes 0 and 1 take each other's offsets. Their order in m_Eyes stays
    // the same, so each half of the output shows the other viewpoint.
    EyeView eye{m_DisplayMode->GetEyeOffset(i ^ swap), CreateCameraBelow(m_HeadCamera), nullptr};
    eye.node = CreateEyeRendererNode(eye, previous);
    m_Eyes.push_back(eye);
  }
  // Needs the finished list of eyes, because the output node takes their render targets as its
  // input.
  CreateStereoOutputNode(screen);
  int slot = 1;
  for (const EyeView& eye : m_Eyes)
    VisRenderer_cl::SetRendererNode(slot++, eye.node);
  // The output node takes the slot after the eyes. With two eyes in slots 1 and 2, that is slot 3.
  VisRenderer_cl::SetRendererNode(slot, m_StereoOutputNode);
}

VSmartPtr<InferredRenderingSystem> RenderSetup::CreateEyeRendererNode(const EyeView& eye,
                                                                      IVRendererNode* previous) const
{
  // These distances apply only when there is no earlier node to take them from.
  float nearPlane = 1.0f;
  float farPlane = 32000.0f;
  if (previous)
    previous->GetClipPlanes(nearPlane, farPlane);
  int width = 0;
  int height = 0;
  m_DisplayMode->GetEyeResolution(width, height);
  const VSmartPtr<VisRenderContext_cl> output = new VisRenderContext_cl;
  output->SetRenderTarget(0, VTextureObject::Create("StereoTarget", width, height, VTextureFormat::Color32));
  output->SetDepthStencilTarget(VTextureObject::Create("StereoDepth", width, height, VTextureFormat::DepthStencil));
  output->SetFOV(m_DisplayMode->GetHorizontalFov(), m_DisplayMode->GetVerticalFov());
  output->SetClipPlanes(nearPlane, farPlane);
  output->SetCamera(eye.camera);
  output->SetRenderFlags(kOutputRenderFlags);
  VisRenderer_cl::GetContextContainer().AddContext(output);
  return CreateInferredNode(*output, previous);
}

void RenderSetup::CreateStereoOutputNode(VisRenderContext_cl& screen)
{
  const auto getPicture = [](const EyeView& eye) { return eye.node->GetReferenceContext()->GetRenderTarget(0); };
  // The screen no longer draws the scene itself, so it needs neither the render flags nor a
  // visibility collector.
  screen.SetRenderFlags(0);
  screen.SetVisibilityCollector(nullptr);
  // Takes the first and the last eye. With a single eye, both inputs would be the same picture.
  m_StereoOutputNode = m_DisplayMode->CreateOutputNode(screen, getPicture(m_Eyes.front()), getPicture(m_Eyes.back()));
}

VSmartPtr<InferredRenderingSystem> RenderSetup::CreateInferredNode(VisRenderContext_cl& output,
                                                                   IVRendererNode* previous) const
{
  const auto* deferred = VCast<DeferrishlyRendererNode>(previous);
  const bool constructionFlag = deferred && deferred->GetConstructionFlag();
  const VSmartPtr<InferredRenderingSystem> node =
      new InferredRenderingSystem(&output, constructionFlag, m_DisplayMode->GetAspectRatio());
  node->SetHalfSizeLighting(GetSettings().GetString("Graphics.Shadow.PresetQuality") == "low");
  // The order of these steps counts: the effects must exist before old parameters can be copied
  // into them, and the settings come last so that copied values do not override them.
  AddPostProcessors(*node);
  if (previous)
    TakeOverParameters(*node, *previous);
  ApplyEffectSettings(*node, *m_DisplayMode);
  return node;
}

// Creates the effects. Each one joins the node, which owns it. The order is important, because effects take their input
// from the first one that provides it.
void RenderSetup::AddPostProcessors(InferredRenderingSystem& node) const
{
  auto* singleLights = new VaelLightsNonTiled(&node);
  // The choice is fixed when the node is built, whereas UpdateEyeProjection asks again each time.
  // A change of the window setting therefore needs new nodes to keep lights and projection in
  // agreement.
  if (UseStereoWindow())
    singleLights->ShadowOnly = 0;  // the tiled pass doesn't support asymmetric projections
  else
    new VaelLights(&node);

  new VaelToneMapping(&node);
  new VaelOutline(&node);
  new FXAA(&node);
  new VaelOfField(&node);
  new VaelSSAO(&node);
  new Bloom(&node);
  new ContortionEffects(&node);
  new LensFlareEffects(&node);
  new VolumeEffects(&node);
  new InferredDepthFog(&node);  // only draws in scenes with fog
}

// Contains only the nodes that draw the scene, not the stereo output node. It is empty until nodes
// have been created.
std::vector<InferredRenderingSystem*> RenderSetup::GetRendererNodes() const
{
  std::vector<InferredRenderingSystem*> nodes;
  for (const EyeView& eye : m_Eyes)
    nodes.push_back(eye.node);
  return nodes;
}

InferredRenderingSystem* RenderSetup::GetMainRendererNode() const
{
  // In stereo this is the last eye, and in mono mode the only view. The result is null while there
  // are no nodes.
  return m_Eyes.empty() ? nullptr : m_Eyes.back().node.Get();
}

// Each frame

void RenderSetup::UpdateProjection()
{
  if (!m_DisplayMode)
    return;
  m_DisplayMode->Update();
  // The head moves all the time, so its orientation is refreshed at each call. The projections are
  // recalculated only after SetFieldOfView has marked them as stale.
  RefreshHeadOrientation();
  if (!std::exchange(m_IsProjectionStale, false))
    return;
  for (const EyeView& eye : m_Eyes)
    UpdateEyeProjection(eye);
}

void RenderSetup::UpdateEyeProjection(const EyeView& eye) const
{
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  // The clip planes come from the node, so the custom projection keeps the depth range that the
  // node uses.
  eye.node->GetClipPlanes(nearPlane, farPlane);
  hkvMat4 projection;
  if (UseStereoWindow())
    projection = ComputeWindowProjection(eye, nearPlane, farPlane);
  else
    projection.setPerspectiveProjectionMatrixFromFovX(m_DisplayMode->GetHorizontalFov(),
                                                      m_DisplayMode->GetAspectRatio(), nearPlane, farPlane);
  eye.node->SetCustomProjection(projection);
}

// Calculates an off-axis projection. Both eyes look through the same window, which is the screen.
hkvMat4 RenderSetup::ComputeWindowProjection(const EyeView& eye, float nearPlane, float farPlane) const
{
  constexpr float kCentimetresPerInch = 2.54f;
  const float screenDistance = GetSettings().GetFloat("Screen.Distance");
  const float diagonal = GetSettings().GetFloat("Screen.DiagonalInch") * kCentimetresPerInch;
  const float aspect = m_DisplayMode->GetAspectRatio();
  // Gets the width from the diagonal and the aspect ratio. A screen of 24 inches has a diagonal of
  // 60.96 cm, which at 16:9 gives a width of about 53.1 cm. Seen from 60 cm, it covers an angle of
  // about 47.8 degrees.
  const float screenWidth = std::sqrt(diagonal * diagonal * aspect * aspect / (aspect * aspect + 1.0f));
  const float screenAngle = 2.0f * std::atan(screenWidth * 0.5f / screenDistance) * kDegreesPerRadian;
  // Scales the eye's offset by a third of the horizontal angle relative to the screen's angle.
  // With 90 and 47.8 degrees the factor is about 0.63, so 3 cm become 1.9 cm. If the diagonal is
  // 0, the angle is 0 and the division has no usable result, which the test of screenAngle below
  // catches.
  const hkvVec3 place = eye.offset * (m_DisplayMode->GetHorizontalFov() * 0.33333334f / screenAngle);
  const float distance = screenDistance - place.x;
  // If the settings describe no screen in front of the eye, the window is straight ahead.
  const hkvVec2 middle =
      distance > 0.0f && screenAngle > 0.0f ? hkvVec2(place.y / distance, place.z / distance) : hkvVec2();
  const float halfWidth = std::sin(m_DisplayMode->GetHorizontalFov() * 0.5f / kDegreesPerRadian);
  const float halfHeight = std::sin(m_DisplayMode->GetVerticalFov() * 0.5f / kDegreesPerRadian);
  hkvMat4 projection;
  // The middle moves opposite edges by the same amount, so the window keeps its size but lies to
  // one side. With a near plane of 1, a middle of 0.03 and a half width of 0.7, the edges are at
  // -0.67 and 0.73.
  projection.setPerspectiveProjectionMatrix(nearPlane * (middle.x - halfWidth), nearPlane * (middle.x + halfWidth),
                                            nearPlane * (middle.y - halfHeight), nearPlane * (middle.y + halfHeight),
                                            nearPlane, farPlane);
  return projection;
}

// An angle of at most 0.01 counts as not given and is derived from the other one. With an aspect
// ratio of 1.6, the angles 90 and 0 become 90 and 56.25.
void RenderSetup::SetFieldOfView(float horizontal, float vertical)
{
  constexpr float kNarrowest = 0.01f;
  constexpr float kWidest = 135.0f;
  if (!m_DisplayMode)
    return;
  if (horizontal <= kNarrowest)
    horizontal = m_DisplayMode->GetAspectRatio() * vertical;
  if (vertical <= kNarrowest)
    vertical = horizontal / m_DisplayMode->GetAspectRatio();
  const float ratio = horizontal / vertical;
  if (!std::isfinite(ratio) || horizontal <= 0.0f)
    return;  // no valid angle, so keep the last projection
  // Limits both angles but keeps their ratio. For 160 by 200 the ratio is 0.8: 160 is cut to 135,
  // which would need 168.75 vertically, so the vertical angle is cut to 135 and the horizontal one
  // becomes 108.
  vertical = std::clamp(std::clamp(horizontal, kNarrowest, kWidest) / ratio, kNarrowest, kWidest);
  m_DisplayMode->SetFieldOfView(vertical * ratio, vertical);
  // The nodes learn the new angles at once, but their custom projections wait for the next
  // UpdateProjection.
  m_IsProjectionStale = true;
  for (const EyeView& eye : m_Eyes)
    eye.node->SetFieldOfView(m_DisplayMode->GetHorizontalFov(), m_DisplayMode->GetVerticalFov());
}

void RenderSetup::RefreshHeadOrientation()
{
  if (!m_HeadCamera || !m_DisplayMode)
    return;
  const hkvVec3 angles = m_DisplayMode->GetHeadOrientation();
  // The head's angles are relative to the main camera, so its rotation comes first in the product.
  // The eye cameras are attached to the head camera and turn with it.
  m_HeadCamera->SetRotationMatrix(m_MainCamera->GetRotationMatrix() *
                                  hkvEulerUtil::ConvertEulerToMat3_Deg(angles.x, angles.y, angles.z));
}

void RenderSetup::RecomputeVisibility()
{
  // In stereo the main camera is not among the eyes and has to be asked separately.
  if (m_MainCamera)
    m_MainCamera->ReComputeVisibility();
  for (const EyeView& eye : m_Eyes)
  {
    eye.camera->ReComputeVisibility();
    if (VaelVisibilityCollector* collector = eye.node->GetVisibilityCollector())
      collector->RaiseRecomputeFlag();
  }
}

// Shows a picture without rendering the scene. In mono mode it calls draw once and leaves the
// target to the caller. In stereo it calls draw for each eye whose context can be activated, so
// draw must give the same picture when repeated and should not advance any state.
void RenderSetup::DrawWithoutScene(const std::function<void()>& draw)
{
  if (!m_StereoOutputNode)
    return draw();
  for (const EyeView& eye : m_Eyes)
  {
    VisRenderContext_cl& picture = *eye.node->GetReferenceContext();
    // The context must have the node's current view before it is activated for drawing.
    SyncContextView(*eye.node, picture);
    if (!picture.Activate())
      continue;
    VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_All);
    draw();
  }
  RenderStereoOutput();
}

// Combines the eyes' pictures on the screen, so they must have been drawn before. Without stereo
// there is no output node and nothing happens.
void RenderSetup::RenderStereoOutput()
{
  if (m_StereoOutputNode)
    m_StereoOutputNode->GetReferenceContext()->Render();
}
