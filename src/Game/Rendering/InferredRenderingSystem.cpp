/*
 * Owns everything that one view needs for rendering: the render targets, the contexts of the
 * passes, the effects and the shader provider. InitializeRenderer builds these in a fixed order
 * and DeInitializeRenderer takes them down; changes to the reference context, HDR or half-size
 * lighting go through both. Changes of the view are cheaper: they are written to the translucency
 * context first, and SpreadView copies them from there to the other passes and effects. Added or
 * removed effects only mark the list as dirty, and the per-frame callback initialises them later.
 * Ambient light, sorting and the current shader provider are global, so they affect other nodes,
 * too.
 */
#include "Game/Rendering/InferredRenderingSystem.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/PostProcess.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Render/TimeOfDay.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Rendering/InferredDepthFog.h"
#include "Game/Rendering/InferredRenderLoops.h"
#include "Game/Rendering/Lights/HalfSizeLighting.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/ShaderProviderFactory.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>
#include <optional>

V_DEFINE_CLASS(InferredRenderingSystem, DeferrishlyRendererNode, GameModule);
V_REGISTER_VARIABLES(InferredRenderingSystem, InferredRenderingSystem_BuildVarList, "InferredRenderingSystem");

namespace
{
constexpr const char* kFinalStageAdvice =
    "This may result in incorrect rendering. A Render Node must have exactly 1 Final Stage Post Processor";

// Assigns new shaders to all surfaces, from the current shader provider.
void ReloadMaterials()
{
  // Without a material manager there is nothing to reload.
  if (MaterialManager* materials = MaterialManager::Get())
    materials->LoadAll();
}
}

// Life

InferredRenderingSystem::InferredRenderingSystem()
{
  // This constructor does not create the renderer. That happens later, for example in Serialize
  // when loading or in SetReferenceContext.
  ListenToEngine();
  const VisRenderContext_cl* screen = GetReferenceContext();
  if (!screen)
    return;
  screen->GetClipPlanes(m_NearPlane, m_FarPlane);
}

InferredRenderingSystem::InferredRenderingSystem(VisRenderContext_cl* referenceContext, bool constructionFlag,
                                                 float aspectRatio)
    : DeferrishlyRendererNode(referenceContext, constructionFlag),
      m_AspectRatio(aspectRatio)
{
  ListenToEngine();
  // The view must be known before the renderer is created, because CreateTranslucencyPass hands
  // the clip planes and angles to its new context.
  CopyViewFromContext();
  InferredRenderingSystem::InitializeRenderer();
}

InferredRenderingSystem::~InferredRenderingSystem()
{
  // Releases the passes while the node is still intact, because their loops and contexts point to
  // it. The textures are purged at the end, when the node no longer uses them.
  InferredRenderingSystem::DeInitializeRenderer();
  SetTimeOfDay(nullptr);
  ScratchTexturePool_cl::PurgeUnusedTextures();
}

void InferredRenderingSystem::ListenToEngine()
{
  VisionCallbacks& callbacks = Vision::Callbacks;
  for (VisCallback_cl* callback : {&callbacks.OnPerFrameUpdate, &callbacks.OnRendererNodeSwitching,
                                   &callbacks.OnRendererNodeChanged, &callbacks.OnReInitializeRenderer})
    callback->RegisterCallback(this);
}

void InferredRenderingSystem::InferredRenderingSystem_BuildVarList(VARIABLE_LIST& list)
{
  using Node = InferredRenderingSystem;
  list.Add<&Node::m_ParticleRenderingMode>(
      "ParticleRenderingMode", "AUTO",
      "Particle rendering mode (PS3/Xbox360 only; auto will choose platform-specific default)",
      "AUTO,FULLSIZE,QUARTERSIZE");
  list.Add<&Node::m_UseHDR>("UseHDR", "FALSE", "Use High Dynamic Range (HDR) rendering");
  list.Add<&Node::m_AmbientColor, VULPTYPE_FLOAT_COLOR4>("AmbientColor", "0/0/0",
                                                         "Global ambient color. HDR value if HDR is active.");
  list.Add<&Node::m_NonLightGridAmbientColor, VULPTYPE_FLOAT_COLOR4>(
      "NonLightGridAmbientColor", "0/0/0", "Ambient color used for stages which do not have a dedicated light grid");
  list.Add<&Node::m_ExposureMode>("ExposureMode", "AUTO", "", "AUTO,FIXED,STAGE");
  list.Add<&Node::m_ExposureLumMin>("ExposureLumMin", "0.0",
                                    "Minimum scene brightness, only usable when AutoExposure is FALSE", "Slider(0,4)");
  list.Add<&Node::m_ExposureLumMax>("ExposureLumMax", "0.5",
                                    "Maximum scene brightness, only usable when AutoExposure is FALSE", "Slider(0,4)");
}

void InferredRenderingSystem::Serialize(VArchive& archive)
{
  // The same statements save and load, so their order and types are the file format. The version
  // is exchanged but no branch depends on it yet; a change to the fields has to raise it and check
  // it when loading.
  uint8_t version = 0;
  archive.Exchange(version);
  archive.ExchangeBoolAsInt(m_UseHDR);
  archive.Exchange(m_ParticleRenderingMode);
  for (hkvVec4* color : {&m_AmbientColor, &m_NonLightGridAmbientColor})
    archive.Exchange(color->x, color->y, color->z, color->w);
  archive.Exchange(m_ExposureMode, m_ExposureLumMin, m_ExposureLumMax);
  // The renderer is created after the node's own fields have been read, so it starts with the
  // loaded ambient colour, and before the base class reads its part.
  if (archive.IsLoading())
    InitializeRenderer();
  DeferrishlyRendererNode::Serialize(archive);
}

bool InferredRenderingSystem::SetVariable(const char* name, const char* text)
{
  // The base class finds the variable by name and stores the value. On success, the ambient colour
  // and the exposure are both applied again, whichever variable has changed.
  if (!DeferrishlyRendererNode::SetVariable(name, text))
    return false;
  VisRenderer_cl::SetGlobalAmbientColor(m_AmbientColor.GetXyz());
  ApplyExposure();
  return true;
}

void InferredRenderingSystem::ApplyExposure()
{
  auto* toneMapper = FindComponent<VaelToneMapping>();
  // Without a tone mapper, the settings simply stay in their fields.
  if (!toneMapper)
    return;
  // Auto is the only mode with automatic exposure. The brightness limits are passed on in all
  // modes.
  toneMapper->m_HasAutomaticExposure = m_ExposureMode == ExposureMode::Auto;
  toneMapper->SetExposure(m_ExposureLumMin, m_ExposureLumMax);
}

void InferredRenderingSystem::InitializeRenderer()
{
  // Calling this twice is harmless, and without a reference context there is no size to create
  // targets for.
  if (m_IsInitialized || !GetReferenceContext())
    return;
  // Makes the first ClearLightingBufferOnce clear the new buffer, even if the old one was already
  // cleared in the same frame.
  m_LastClearFrame = -1;
  VisRenderer_cl::s_StaticGeometrySorting = VisRenderer_cl::Sorting::ByTechniqueAndMesh;
  VisRenderer_cl::s_EntitySorting = VisRenderer_cl::Sorting::ByTechniqueAndMesh;
  GetReferenceContext()->GetSize(m_Width, m_Height);
  // Requests for a resolved colour buffer do not survive a new initialisation; whoever needs the
  // buffer must ask again.
  m_ResolveRequesters.clear();
  // The pool comes before the passes, because each pass context takes its render targets from it.
  m_Pool = std::make_unique<RenderTargetPool>();
  m_Pool->CreateRenderTargets(m_Width, m_Height);
  m_HalfSizeLighting = m_HasHalfSizeLighting ? std::make_unique<HalfSizeLighting>(*this) : nullptr;
  CreateTranslucencyPass();
  CreateInitialPass();
  CreateCompositionPass();
  GetRendererNodeHelper().InvalidateFrustum();
  // Effects are initialised once the passes exist, so they can use the contexts and buffers of the
  // node.
  InitializePostProcessors();
  // The ambient colour is global. A node that draws a cube face must not change it for the view on
  // the screen.
  if (!DrawsCubeFace())
    VisRenderer_cl::SetGlobalAmbientColor(m_AmbientColor.GetXyz());
  ActivateShaderProvider();
  // Set last, so UpdatePostProcessors does nothing while the renderer is only half built.
  m_IsInitialized = true;
}

void InferredRenderingSystem::DeInitializeRenderer()
{
  if (!m_IsInitialized)
    return;
  // The resolver refers to the translucency context, so it goes before the passes do. The effects
  // follow for the same reason, and the pool goes last, after everything that uses its targets.
  m_ColorResolver = nullptr;
  for (VPostProcessingBaseComponent* effect : GetPostProcessors())
    effect->DeInitializePostProcessor();
  ReleasePasses();
  ReleaseShaderProvider();
  if (GetReferenceContext() == VisRenderContext_cl::GetMainContext())
    VVideoDevice::ResetMainContext();
  m_HalfSizeLighting = nullptr;
  m_Pool = nullptr;
  m_IsInitialized = false;
  // Triggered after the flag is cleared, so listeners find the node already without buffers and
  // passes.
  RendererDeInitializedCallback.TriggerCallbacks();
}

void InferredRenderingSystem::SetReferenceContext(VisRenderContext_cl* context)
{
  // Must run while the old context is still set, because DeInitializeRenderer compares it with the
  // main context to decide whether to reset that one.
  DeInitializeRenderer();
  ScratchTexturePool_cl::PurgeUnusedTextures();
  DeferrishlyRendererNode::SetReferenceContext(context);
  // Also puts the resolve hook back to its default, so a hook of one's own has to be set again
  // afterwards.
  CopyViewFromContext();
  InitializeRenderer();
}

void InferredRenderingSystem::SetResolution(int width, int height)
{
  if (width == m_Width && height == m_Height)
    return;
  m_Width = width;
  m_Height = height;
  ReInitializeRenderer();
}

void InferredRenderingSystem::SetUseHDR(bool useHDR)
{
  // The exchange returns the old value, so the costly re-initialisation only happens on a real
  // change.
  if (std::exchange(m_UseHDR, useHDR) != useHDR)
    ReInitializeRenderer();
}

// Passes

VSmartPtr<VisRenderContext_cl> InferredRenderingSystem::CreatePassContext(const char* name, float priority)
{
  const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetName(name);
  context->SetPriority(priority);
  context->SetUserData(this);
  context->SetCamera(GetReferenceContext()->GetCamera());
  context->SetDepthStencilTarget(GetDepthStencilTarget());
  // True only for the translucency pass itself, which is created first. Its caller sets the
  // collector and the view by hand, and later contexts copy them from it.
  if (!m_TranslucencyContext)
    return context;
  context->SetVisibilityCollector(m_TranslucencyContext->GetVisibilityCollector());
  SyncContextView(*this, *context);
  return context;
}

// Creates the translucency pass. It must be the first one, because the other passes use its view and its visibility
// collector.
void InferredRenderingSystem::CreateTranslucencyPass()
{
  m_TranslucencyContext = CreatePassContext("InferredRenderingSystem : Translucency", RenderOrder::kTranslucency);
  m_TranslucencyContext->SetRenderTarget(0, GetSceneColorTarget());
  // This one collector serves all passes of the node.
  m_TranslucencyContext->SetVisibilityCollector(new VaelVisibilityCollector);
  m_TranslucencyContext->SetClipPlanes(m_NearPlane, m_FarPlane);
  // Calculates the final angles again, because without the context they were just the requested
  // ones. This must happen before the other passes copy the view.
  UpdateFinalFieldOfView();
  m_TranslucencyContext->SetRenderLoop(new InferredTranslucenciesRenderLoop(this));
  GetContextContainer().AddContext(m_TranslucencyContext);
}

void InferredRenderingSystem::CreateInitialPass()
{
  m_InitialPassContext = CreatePassContext("InferredRenderingSystem : InitialPass", RenderOrder::kInitialPass);
  // The two targets match the clear mask 0b11 of the initial pass; without the second one, there
  // would be no depth to linearise.
  m_InitialPassContext->SetRenderTarget(0, GetGBuffer(kGBuffer_Normals));
  m_InitialPassContext->SetRenderTarget(1, GetGBuffer(kGBuffer_DepthAndObject));
  m_InitialPassContext->SetRenderLoop(new InferredInitialRenderLoop(this));
  GetContextContainer().AddContext(m_InitialPassContext);

  // This context has no render loop and is not added to the container. The initial pass activates
  // it itself, after the opaque surfaces.
  m_PrepareForLightingContext =
      CreatePassContext("InferredInitialRenderLoop : InitPrepareForLighting", RenderOrder::kInitialPass);
  m_PrepareForLightingContext->SetRenderTarget(0, GetLinearDepth());
  // The collector keeps this pointer, so ReleasePasses must clear it.
  GetVisibilityCollector()->m_PrepareForLightingContext = m_PrepareForLightingContext;
}

void InferredRenderingSystem::CreateCompositionPass()
{
  m_CompositionContext = CreatePassContext("InferredRenderingSystem : CompositionPass", RenderOrder::kComposition);
  // The same target as that of the translucency pass, which therefore blends over the finished
  // opaque scene.
  m_CompositionContext->SetRenderTarget(0, GetSceneColorTarget());
  m_CompositionContext->SetRenderLoop(new InferredCompositionRenderLoop(this));
  GetContextContainer().AddContext(m_CompositionContext);
}

// Releases the contexts. Other objects may hold them longer, so they must not refer to this node any more.
void InferredRenderingSystem::ReleasePasses()
{
  // Must come first, because the collector is reached through the translucency context, which the
  // loop below releases.
  GetVisibilityCollector()->m_PrepareForLightingContext = nullptr;
  for (VSmartPtr<VisRenderContext_cl>* context :
       {&m_InitialPassContext, &m_PrepareForLightingContext, &m_TranslucencyContext, &m_CompositionContext})
  {
    GetContextContainer().RemoveContext(*context);
    (*context)->SetRenderLoop(nullptr);
    (*context)->SetUserData(nullptr);
    *context = nullptr;
  }
}

VaelVisibilityCollector* InferredRenderingSystem::GetVisibilityCollector() const
{
  // Null before the translucency pass is created and after it is released, and also if the context
  // has a collector of another type.
  return m_TranslucencyContext ? VCast<VaelVisibilityCollector>(m_TranslucencyContext->GetVisibilityCollector())
                               : nullptr;
}

bool InferredRenderingSystem::DrawsCubeFace() const
{
  // Decided by the first render target of the reference context. Without a context or a target,
  // the node counts as an ordinary view.
  const VTextureObject* output = GetReferenceContext() ? GetReferenceContext()->GetRenderTarget(0) : nullptr;
  return output && output->GetType() == VTextureType::Cube;
}

// View

void InferredRenderingSystem::CopyViewFromContext()
{
  const VisRenderContext_cl* reference = GetReferenceContext();
  if (!reference)
    return;
  hkvVec2 angles;
  reference->GetFOV(angles.x, angles.y);
  // Qualified because a constructor calls this method, where a derived version would not be
  // reached anyway.
  InferredRenderingSystem::SetFieldOfView(angles.x, angles.y);
  // Stored without telling the passes. Both callers initialise the renderer right afterwards, and
  // the new contexts receive the planes then.
  reference->GetClipPlanes(m_NearPlane, m_FarPlane);
  m_ResolveRenderHook = kHook_ResolveColor;
}

void InferredRenderingSystem::SetFieldOfView(float horizontal, float vertical)
{
  constexpr float kSmallestChange = 0.005f;
  // An angle of 0 means that it is not specified, so it never counts as new. Changes below 0.005
  // degrees are ignored, too, which saves updating all contexts for rounding noise.
  const auto isNew = [](float angle, float old) { return angle != 0.0f && std::abs(angle - old) >= kSmallestChange; };
  if (!isNew(horizontal, m_RequestedFov.x) && !isNew(vertical, m_RequestedFov.y))
    return;
  m_RequestedFov = {horizontal, vertical};
  // Derives the missing angle from the other one. With an aspect ratio of 16/9, a vertical angle
  // of 45 gives a horizontal one of 80, and the reverse. Without an aspect ratio, the angles stay
  // as they were passed.
  if (m_AspectRatio > 0.0f && horizontal <= 0.0f)
    m_RequestedFov.x = m_AspectRatio * vertical;
  else if (m_AspectRatio > 0.0f && vertical <= 0.0f)
    m_RequestedFov.y = horizontal / m_AspectRatio;
  UpdateFinalFieldOfView();
  SpreadView([this](VisionRenderLoop_cl& loop) { loop.OnFieldOfViewChanged(m_FinalFov.x, m_FinalFov.y); },
             [this](VPostProcessingBaseComponent& effect) { effect.SetFOV(m_FinalFov.x, m_FinalFov.y); });
}

// Calculates the effective angles. A requested vertical angle is the horizontal one divided by the aspect ratio.
// Projections divide the tangents instead, so they show a little more.
void InferredRenderingSystem::UpdateFinalFieldOfView()
{
  constexpr float kDegreesPerHalfAngle = 2.0f * kDegreesPerRadian;
  m_FinalFov = m_RequestedFov;
  // Without a context, the requested angles serve as the result for now; CreateTranslucencyPass
  // calls this method again.
  if (!m_TranslucencyContext)
    return;
  // Dividing by the constant turns a full angle in degrees into half of it in radians, and
  // multiplying turns it back. With 90 degrees and 16/9, tan(45°) is 1, atan(0.5625) is about 29.4
  // degrees, and the result is about 58.7 instead of the 50.6 of a plain division.
  if (m_AspectRatio > 0.0f)
    m_FinalFov.y = std::atan(std::tan(m_FinalFov.x / kDegreesPerHalfAngle) / m_AspectRatio) * kDegreesPerHalfAngle;
  m_TranslucencyContext->SetFOV(m_FinalFov.x, m_FinalFov.y);
  // Reads the angles back, so that loops, effects and callers get what the context really uses.
  m_TranslucencyContext->GetFOV(m_FinalFov.x, m_FinalFov.y);
}

void InferredRenderingSystem::GetFinalFieldOfView(float& horizontal, float& vertical) const
{
  horizontal = m_FinalFov.x;
  vertical = m_FinalFov.y;
}

void InferredRenderingSystem::SetClipPlanes(float nearPlane, float farPlane)
{
  if (nearPlane == m_NearPlane && farPlane == m_FarPlane)
    return;
  m_NearPlane = nearPlane;
  m_FarPlane = farPlane;
  // The translucency context must be updated before SpreadView, which copies the planes from it.
  // Without a context, the stored values are used when the pass is created.
  if (m_TranslucencyContext)
    m_TranslucencyContext->SetClipPlanes(nearPlane, farPlane);
  SpreadView([=](VisionRenderLoop_cl& loop) { loop.OnClipPlanesChanged(nearPlane, farPlane); },
             [=](VPostProcessingBaseComponent& effect) { effect.SetClipPlanes(nearPlane, farPlane); });
}

void InferredRenderingSystem::GetClipPlanes(float& nearPlane, float& farPlane) const
{
  nearPlane = m_NearPlane;
  farPlane = m_FarPlane;
}

void InferredRenderingSystem::SetCustomProjection(const hkvMat4& projection)
{
  // The matrix is kept in the contexts, not in the node, so it must be set again after the
  // renderer has been created anew.
  if (m_TranslucencyContext)
    m_TranslucencyContext->SetCustomProjection(projection);
  SpreadView([&](VisionRenderLoop_cl& loop) { loop.OnProjectionChanged(projection); },
             [&](VPostProcessingBaseComponent& effect) { effect.SetCustomProjectionMatrix(projection); });
}

// Passes a change of the translucency context on to all other passes and effects.
void InferredRenderingSystem::SpreadView(const std::function<void(VisionRenderLoop_cl&)>& tellLoop,
                                         const std::function<void(VPostProcessingBaseComponent&)>& tellEffect)
{
  GetRendererNodeHelper().InvalidateFrustum();
  if (!m_TranslucencyContext)
    return;
  // The contexts are updated before their loops are told, so a loop may already copy the new view
  // in its handler. The prepare-for-lighting context has no loop and is only updated.
  for (VisRenderContext_cl* context : {m_InitialPassContext.Get(), m_PrepareForLightingContext.Get(),
                                       m_CompositionContext.Get(), m_TranslucencyContext.Get()})
  {
    SyncContextView(*this, *context);
    if (auto* loop = VCast<VisionRenderLoop_cl>(context->GetRenderLoop()))
      tellLoop(*loop);
  }
  for (VPostProcessingBaseComponent* effect : GetPostProcessors())
  {
    // Effects without a target context of their own are only told about the change.
    if (VisRenderContext_cl* context = effect->GetTargetContext())
      SyncContextView(*this, *context);
    tellEffect(*effect);
  }
}

void SyncContextView(const InferredRenderingSystem& node, VisRenderContext_cl& context)
{
  using enum VisRenderContext_cl::ProjectionMode;
  const VisRenderContext_cl* view = node.GetViewContext();
  if (!view)
    return;
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  view->GetClipPlanes(nearPlane, farPlane);
  context.SetClipPlanes(nearPlane, farPlane);
  hkvVec2 angles;
  view->GetFOV(angles.x, angles.y);
  context.SetFOV(angles.x, angles.y);
  // A standard view must remove the matrix explicitly; otherwise, a context would keep an earlier
  // custom projection. The angles and planes are copied in both cases.
  if (view->GetProjectionMode() == Standard)
    context.RemoveCustomProjection();
  else
    context.SetCustomProjection(view->GetProjectionMatrix(), view->GetProjectionMode() == CustomWithFlag);
}

// Buffers

VTextureObject* InferredRenderingSystem::GetGBuffer(int index) const
{
  using enum RenderTargetPool::Target;
  // The position in the table is the buffer index, so the order must match the kGBuffer constants.
  // Some indices share a target: 4 and 6 give the depth-stencil target, 7 and 8 the lighting
  // buffer. Index 1 has no target.
  constexpr std::optional<RenderTargetPool::Target> kTargets[] = {
      kTarget_SceneColor,     std::nullopt,         kTarget_Normals,  kTarget_LinearDepth, kTarget_DepthStencil,
      kTarget_DepthAndObject, kTarget_DepthStencil, kTarget_Lighting, kTarget_Lighting};
  // Null is returned for an index outside 0 to 8, for index 1, and while there is no pool. The
  // order of the tests keeps the table from being read out of bounds.
  const bool isThere = m_Pool && index >= 0 && index < std::ssize(kTargets) && kTargets[index];
  return isThere ? m_Pool->GetRenderTarget(*kTargets[index]) : nullptr;
}

VTextureObject* InferredRenderingSystem::GetLinearDepth() const
{
  return GetGBuffer(kGBuffer_LinearDepth);
}

VTextureObject* InferredRenderingSystem::GetSceneColorTarget() const
{
  return GetGBuffer(kGBuffer_SceneColor);
}

VTextureObject* InferredRenderingSystem::GetDepthStencilTarget() const
{
  return GetGBuffer(kGBuffer_DepthStencil);
}

void InferredRenderingSystem::GetLightingBufferSize(int& width, int& height) const
{
  // The full size, even with half-size lighting, because the composition pass works at full
  // resolution.
  width = m_Width;
  height = m_Height;
}

void InferredRenderingSystem::ClearLightingBufferOnce()
{
  constexpr hkvVec4 kNoLight(0, 0, 0, 0);  // the alpha value must be 0, too, because it contains reflected light
  const int frame = VisRenderContext_cl::GetGlobalTickCount();
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  // The frame is recorded in any case, so call this only while the context that draws the lights
  // is active. Later calls in the same frame keep the light that has been added so far.
  if (std::exchange(m_LastClearFrame, frame) == frame || !context)
    return;
  const VPerformanceMarker marker("InferredRenderingSystem::ClearLightingBufferOnce");
  // Clears only the slot that holds the lighting buffer. In slot 2, for example, the mask is 4,
  // and the other targets keep their contents.
  for (int i = 0; i < VisRenderContext_cl::kMaxColorTargets; ++i)
    if (context->GetRenderTarget(i) == GetLightPassBuffer(kGBuffer_Lighting))
      VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 1 << i, kNoLight);
}

void InferredRenderingSystem::SetHalfSizeLighting(bool isHalfSize)
{
  // The half-size buffers are only created or dropped while the renderer is initialised, so a
  // change needs a new initialisation.
  if (std::exchange(m_HasHalfSizeLighting, isHalfSize) != isHalfSize)
    ReInitializeRenderer();
}

VTextureObject* InferredRenderingSystem::GetLightPassBuffer(int index) const
{
  // Light passes must get their buffers here and not from GetGBuffer; otherwise, they would mix
  // half-size and full-size targets.
  return m_HalfSizeLighting ? m_HalfSizeLighting->GetBuffer(index) : GetGBuffer(index);
}

void InferredRenderingSystem::PrepareLightPassBuffers()
{
  if (m_HalfSizeLighting)
    m_HalfSizeLighting->ShrinkBuffers();
}

// A target of full size needs no resolving, because it is copied automatically if it is read while it is bound.
void InferredRenderingSystem::ResolveLightingBuffer()
{
  if (m_HalfSizeLighting)
    m_HalfSizeLighting->SpreadLight();
}

void InferredRenderingSystem::SetRequiresResolvedColorBuffer(const void* key, bool isRequired)
{
  // The key only identifies the requester and is not dereferenced. Requests are not counted: two
  // requests with one key end with a single release, and releasing an unknown key does nothing.
  if (isRequired)
    m_ResolveRequesters.insert(key);
  else
    m_ResolveRequesters.erase(key);
  UpdateColorResolver();
}

void InferredRenderingSystem::UpdateColorResolver()
{
  // The resolver exists as long as at least one requester is left. If its initialisation fails, it
  // is dropped, and the next call tries again.
  if (m_ResolveRequesters.empty())
    m_ColorResolver = nullptr;
  else if (!m_ColorResolver)
  {
    auto resolver = std::make_unique<VBufferResolver>(m_TranslucencyContext, m_ResolveRenderHook);
    if (resolver->Initialize())
      m_ColorResolver = std::move(resolver);
  }
}

VTextureObject* InferredRenderingSystem::GetResolvedColorBuffer() const
{
  if (m_ColorResolver)
    return m_ColorResolver->GetTexture();
  VisError_cl::Warning(
      "InferredRenderingSystem: Trying to request color buffer without calling SetRequiresResolvedColorBuffer first!");
  return nullptr;
}

void InferredRenderingSystem::SetResolveRenderHook(unsigned int hook)
{
  // Stored as well, so a resolver that is created later uses the same hook.
  m_ResolveRenderHook = hook;
  if (m_ColorResolver)
    m_ColorResolver->SetRenderHook(hook);
}

// Effects

bool InferredRenderingSystem::AddComponent(IVObjectComponent* component)
{
  if (!DeferrishlyRendererNode::AddComponent(component))
    return false;
  // The component is not initialised here, because its constructor may still be running.
  // UpdatePostProcessors does it in the next frame, or when the renderer node is switched.
  MarkPostProcessorsDirty();
  return true;
}

bool InferredRenderingSystem::RemoveComponent(IVObjectComponent* component)
{
  // Must be recorded before the removal. The buffers that the effect needed then stay required,
  // because GetRequiredBuffers starts from this mask.
  m_RequiredBuffers = GetRequiredBuffers();
  if (!DeferrishlyRendererNode::RemoveComponent(component))
    return false;
  MarkPostProcessorsDirty();
  return true;
}

// Asks all effects each time, because an effect joins the node before its constructor has set its requirements.
int InferredRenderingSystem::GetRequiredBuffers() const
{
  // Combines the remembered mask with those of the present effects. With 4 remembered and effects
  // that need 1 and 2, the result is 7. Effects that provide buffers are left out.
  int buffers = m_RequiredBuffers;
  for (const VPostProcessingBaseComponent* effect : GetPostProcessors())
    if (!VCast<BufferProviderPostProcessor>(effect))
      buffers |= effect->GetRequiredBuffers();
  return buffers;
}

bool InferredRenderingSystem::IsInternalComponent(const IVObjectComponent* component) const
{
  return VCast<InferredFinalResolve>(component);
}

int InferredRenderingSystem::CountFinalStages() const
{
  return static_cast<int>(
      std::ranges::count_if(GetPostProcessors(), &VPostProcessingBaseComponent::TestForFinalStagePostprocessor));
}

void InferredRenderingSystem::UpdatePostProcessors()
{
  // The dirty mark stays set while the renderer is not initialised, so the work is done later
  // instead of being lost.
  if (!m_ArePostProcessorsDirty || !m_IsInitialized)
    return;
  // A wrong number of final stages only causes a warning; the effects are still initialised.
  if (const int count = CountFinalStages(); count != 1)
    VisError_cl::Warning("Renderer Node has %s Final Stage Post Processor! %s", count == 0 ? "no" : "more than one",
                         kFinalStageAdvice);
  // Remembers which effects were running before the new ones are initialised. Only these are told
  // about the change, since the new ones start with the current set.
  std::vector<VPostProcessingBaseComponent*> running = GetPostProcessors();
  std::erase_if(running, [](const VPostProcessingBaseComponent* effect) { return !effect->IsInitialized(); });
  InitializePostProcessors();
  for (VPostProcessingBaseComponent* effect : running)
    effect->OnComponentsChanged();
  m_ArePostProcessorsDirty = false;
}

// Shaders of surfaces

void InferredRenderingSystem::SetShaderProviderFactory(std::unique_ptr<ShaderProviderFactory> factory)
{
  m_ShaderProviderFactory = std::move(factory);
  // The old provider is dropped only if it is the current one, which makes ActivateShaderProvider
  // create another from the new factory.
  if (m_ShaderProvider && m_ShaderProvider == IVisShaderProvider_cl::GetCurrent())
  {
    IVisShaderProvider_cl::ResetCurrent();
    m_ShaderProvider = nullptr;
  }
  ActivateShaderProvider();
}

void InferredRenderingSystem::ActivateShaderProvider()
{
  if (!m_ShaderProvider && m_ShaderProviderFactory)
    m_ShaderProvider = m_ShaderProviderFactory->CreateShaderProvider(*this);
  if (!m_ShaderProvider)
    return;
  // Stored only once. Otherwise, a second activation could store this node's own provider as the
  // previous one, and releasing it would not bring back the original.
  if (!m_PreviousShaderProvider)
    m_PreviousShaderProvider = IVisShaderProvider_cl::GetCurrent();
  IVisShaderProvider_cl::SetCurrent(m_ShaderProvider);
  ReloadMaterials();
}

void InferredRenderingSystem::ReleaseShaderProvider()
{
  // Another node may have set its own provider in the meantime, which must stay in place. The
  // previous provider is set before the reload, because materials take their shaders from the
  // current one.
  if (m_ShaderProvider && m_ShaderProvider == IVisShaderProvider_cl::GetCurrent())
  {
    IVisShaderProvider_cl::SetCurrent(m_PreviousShaderProvider);
    ReloadMaterials();
  }
  m_PreviousShaderProvider = nullptr;
  m_ShaderProvider = nullptr;
}

// Ambient light

void InferredRenderingSystem::SetTimeOfDay(VTimeOfDay* timeOfDay)
{
  // The old object is detached first, so it no longer refers to this node. Passing null only
  // detaches.
  if (m_TimeOfDay)
    m_TimeOfDay->AttachToNode(nullptr);
  m_TimeOfDay = timeOfDay;
  if (m_TimeOfDay)
    m_TimeOfDay->AttachToNode(this);
}

void InferredRenderingSystem::UpdateAmbient()
{
  // The node's own object has priority over that of the world. Without either, the ambient colour
  // that was set before stays in effect.
  VTimeOfDay* timeOfDay = m_TimeOfDay ? m_TimeOfDay.Get() : VTimeOfDay::s_OfWorld.Get();
  if (!timeOfDay)
    return;
  timeOfDay->Update(0.0f);
  const VColorRef color = timeOfDay->GetAmbientColor();
  // Converts channels from 0 to 255 into 0 to 1, so 51 becomes 0.2. This runs every frame and
  // replaces the colour from the AmbientColor variable.
  VisRenderer_cl::SetGlobalAmbientColor(hkvVec3(color.r, color.g, color.b) / 255.0f);
}

// Callbacks of the engine

void InferredRenderingSystem::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  VisionCallbacks& callbacks = Vision::Callbacks;
  // Casts the data to that of a node event, so it may only be called after the sender has been
  // checked. The conditions below rely on && for this order.
  const auto isAboutThis = [&] { return static_cast<VRendererNodeData*>(data)->m_Node == this; };
  if (data->m_pSender == &callbacks.OnPerFrameUpdate)
  {
    UpdatePostProcessors();
    UpdateAmbient();
  }
  else if (data->m_pSender == &callbacks.OnReInitializeRenderer)
  {
    // Detached before the renderer is rebuilt; from then on, UpdateAmbient uses the world's object
    // until another one is set.
    SetTimeOfDay(nullptr);
    ReInitializeRenderer();
  }
  else if (data->m_pSender == &callbacks.OnRendererNodeSwitching && isAboutThis())
    // Effects that were added in this frame must be initialised now; otherwise, this picture would be black.
    UpdatePostProcessors();
  else if (data->m_pSender == &callbacks.OnRendererNodeChanged && isAboutThis() && CountFinalStages() == 0)
    VisError_cl::Warning("Renderer Node is being set, but there is no Final Stage Post Processor! %s",
                         kFinalStageAdvice);
}
