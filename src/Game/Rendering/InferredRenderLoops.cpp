/*
 * Draws the opaque scene twice and then blends everything translucent over it. The initial pass
 * fills the G-buffer and derives the linear depth from it. The composition pass draws opaque
 * surfaces again at the same depths, now with their light, and adds the sky. The translucency pass
 * then blends either straight onto the scene or through two off-screen targets. The loops take
 * visible objects, buffers and contexts from their node, so those must exist before a loop runs.
 * The depth bias is state shared between passes: both opaque passes set it to 0 first and leave a
 * small negative one behind.
 */
#include "Game/Rendering/InferredRenderLoops.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/PostProcess/VaelSSAO.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderCallbacks.h"

#include <algorithm>

V_DEFINE_ABSTRACT_CLASS(InferredBaseRenderLoop, VisionRenderLoop_cl, GameModule);
V_DEFINE_ABSTRACT_CLASS(InferredInitialRenderLoop, InferredBaseRenderLoop, GameModule);
V_DEFINE_ABSTRACT_CLASS(InferredCompositionRenderLoop, InferredBaseRenderLoop, GameModule);
V_DEFINE_ABSTRACT_CLASS(InferredTranslucenciesRenderLoop, InferredBaseRenderLoop, GameModule);

namespace
{
using Helper = VisRenderLoopHelper_cl;

constexpr const char* kInitialLibrary = "ShaderLibsInferred/Initial.ShaderLib";
constexpr const char* kMaterialsLibrary = "ShaderLibsInferred/InferredMaterials.ShaderLib";

constexpr int kOpaque = 1;  // types of render passes
constexpr int kTranslucent = 2;

constexpr hkvVec4 kBlack(0, 0, 0, 1);
constexpr hkvVec4 kWhite(1, 1, 1, 1);

// Gives objects on an opaque surface priority over that surface.
constexpr float kDepthBiasOverOpaque = -100.0f / (1 << 24);
}

void LoadDefaultRenderTextures()
{
  // Never destroyed, because the whole process uses these textures.
  static auto& textures = *new std::vector<VSmartPtr<VTextureObject>>;
  // The filled list doubles as the guard, so a second call neither loads the textures nor builds
  // the blend states again.
  if (!textures.empty())
    return;
  for (const char* name : {"0.5,0.5,0.5,0.5.col", "Textures/IdentitySkinning.tga"})
    textures.push_back(Vision::GetTextureManager().Load2DTexture(name));
  QxRenderLoopHelper::BuildDefaultBlendStates();
}

const VaelVisibilityCollector& InferredBaseRenderLoop::GetCollector() const
{
  // The collector is stored in the context of the node's translucency pass, so it can only be used
  // between the creation and the release of that pass.
  return *m_Node->GetVisibilityCollector();
}

void InferredBaseRenderLoop::DrawHook(unsigned int hook) const
{
  // Wall marks have no particle group of their own here, so they are drawn by hand, before the
  // particles of the same hook. The groups in m_Particles must have been collected earlier in the
  // same pass, or those of the previous frame are drawn.
  if (hook == kHook_WallMarks)
    Helper::RenderWallMarks();
  Helper::RenderParticleGroups(m_Particles, hook);
  TriggerRenderHook(hook);
}

// Base of both opaque passes

InferredOpaqueRenderLoop::InferredOpaqueRenderLoop(InferredRenderingSystem* node, int techniqueSlot)
    : InferredBaseRenderLoop(node),
      m_TechniqueSlot(techniqueSlot)
{
  VisionCallbacks& callbacks = Vision::Callbacks;
  for (VisCallback_cl* callback : {&callbacks.OnWorldInit, &callbacks.OnWorldDeInit, &callbacks.OnModelLoaded})
    callback->RegisterCallback(this);
  // A world may already exist at this point, so its start is handled at once instead of waiting
  // for the callback. Virtual calls do not reach derived classes during construction; a derived
  // loop with its own version has to call it in its own constructor.
  InferredOpaqueRenderLoop::OnWorldBegins();
}

InferredOpaqueRenderLoop::~InferredOpaqueRenderLoop() = default;

void InferredOpaqueRenderLoop::OnWorldBegins()
{
  m_IsWorldGone = false;
  m_ClearScreen = VisShaders_cl::LoadTechnique(kMaterialsLibrary, "ClearScreenDeferred");
}

void InferredOpaqueRenderLoop::OnWorldEnds()
{
  // Models that are loaded from now until the next world starts get no shaders from this loop.
  m_IsWorldGone = true;
  m_ClearScreen = nullptr;
}

// Creates the shaders of a loaded model, unless the loader has already requested them from the shader provider.
static void CompleteShaders(VDynamicMesh& model)
{
  IVisShaderProvider_cl* provider = IVisShaderProvider_cl::GetCurrent();
  // A single surface with a technique is enough to leave the whole model alone, because the
  // provider resets models as a whole.
  if (provider && std::ranges::none_of(model.GetSurfaces(), [](const auto& each) { return each->GetTechnique(); }))
    provider->ResetModel(model);
}

void InferredOpaqueRenderLoop::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The sender tells the events apart. The last branch treats every other sender as OnModelLoaded
  // and casts the data accordingly, so a newly registered callback needs its own branch before it.
  if (data->m_pSender == &Vision::Callbacks.OnWorldInit)
    OnWorldBegins();
  else if (data->m_pSender == &Vision::Callbacks.OnWorldDeInit)
    OnWorldEnds();
  else if (!m_IsWorldGone)
    CompleteShaders(*static_cast<VModelLoadedData*>(data)->m_Mesh);
}

void InferredOpaqueRenderLoop::DrawOpaqueGeometry(const VStaticGeometryList& geometry) const
{
  if (geometry.GetCount() == 0)
    return;
  // Static geometry gets its technique slot through this call, which must come before the draw.
  // Entities receive the slot as an argument of their own draw call instead.
  SetCustomTechniqueActive(geometry, m_TechniqueSlot);
  DrawStaticGeometryShaders(geometry, kOpaque);
}

// Initial pass

InferredInitialRenderLoop::InferredInitialRenderLoop(InferredRenderingSystem* node)
    : InferredOpaqueRenderLoop(node, VisSurface_cl::kTechnique_Initial),
      m_LinearDepth(VisShaders_cl::LoadTechnique(kInitialLibrary, "LightingDepth"))
{
  // If the technique could not be loaded, PrepareForLighting skips the full-screen draw that would
  // use these constants.
  if (m_LinearDepth)
    m_DepthLinearization.Init(*m_LinearDepth->GetPass(0), VShaderStage::Pixel, "DepthLinearization");
}

InferredInitialRenderLoop::~InferredInitialRenderLoop() = default;

// Sorts the geometry from near to far, because surfaces that are hidden by earlier ones are drawn quickly. Sorting by
// the farthest corner puts furniture before the room around it.
static VStaticGeometryList SortNearToFar(const VStaticGeometryList& geometry)
{
  const hkvVec3& eye = VisRenderContext_cl::GetCurrentContext()->GetCamera()->GetPosition();
  std::vector<std::pair<float, VisStaticSubmeshInstance_cl*>> byDistance;
  for (VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    // Takes the larger distance to the two faces of the box on each axis; one of the two may be
    // negative, but not both. With the eye at the origin, a crate from (2,2,2) to (3,3,3) gives
    // (3,3,3) and 27, and a room from -10 to 10 on each axis gives (10,10,10) and 300, so the
    // crate comes first although the eye is inside the room.
    const hkvAlignedBBox& box = submesh->GetBoundingBox();
    hkvVec3 toCorner;
    for (int axis = 0; axis < 3; ++axis)
      toCorner[axis] = std::max(eye[axis] - box.m_vMin[axis], box.m_vMax[axis] - eye[axis]);
    byDistance.emplace_back(toCorner.GetLengthSquared(), submesh);
  }
  // Squared distances give the same order without a square root. The sort is stable, so submeshes
  // at equal distance stay in the collector's order from frame to frame.
  std::ranges::stable_sort(byDistance, {}, [](const auto& entry) { return entry.first; });
  VStaticGeometryList sorted(geometry.GetCount());
  for (const auto& [distance, submesh] : byDistance)
    sorted.Append(submesh);
  return sorted;
}

void InferredInitialRenderLoop::OnDoRenderLoop(void* /*userData*/)
{
  constexpr int kStencil = 1;
  // The previous frame's passes left a bias behind. It must be gone before opaque surfaces write
  // their depths, because the composition pass draws without one and has to match them.
  VisRenderStates_cl::SetDepthBias(0.0f);
  const VPerformanceMarker marker("InferredShading (Initial Pass)");
  Helper::Clear(Helper::kClear_All, 0b11, kWhite, 1.0f, kStencil);  // white contains the material index of lit surfaces
  DrawOpaqueGeometry(SortNearToFar(GetCollector().GetVisibleStaticGeometry(2)));
  DrawEntitiesShaders(GetCollector().GetVisibleEntities(), m_TechniqueSlot, kOpaque);
  DrawOpaqueGeometry(GetCollector().GetVisibleStaticGeometry(1));
  DrawForegroundEntities(kOpaque);
  // Must follow all opaque draws, including the foreground entities, because the linear depth is
  // calculated from the depth that they wrote to the G-buffer.
  PrepareForLighting();
  // The bias is about -0.000006, or 100 steps of a 24-bit depth buffer towards the eye. It stays
  // set after this pass, for the draws up to the next pass that changes it.
  VisRenderStates_cl::SetDepthBias(kDepthBiasOverOpaque);
}

// Nothing is drawn, but the callbacks are still triggered. Listeners that draw must check VVideoDevice::IsDrawing.
void InferredInitialRenderLoop::OnSkipRenderLoop()
{
  // Keeps the order of PrepareForLighting: listeners first, then the occlusion queries.
  PrepareForLightingCallback.TriggerCallbacks();
  m_Node->GetVisibilityCollector()->PerformOcclusionQueries();
}

void InferredInitialRenderLoop::PrepareForLighting()
{
  const VPerformanceMarker marker("PrepareForLighting");
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  VisRenderContext_cl::GetCurrentContext()->GetClipPlanes(nearPlane, farPlane);
  const float range = farPlane - nearPlane;
  // A perspective projection stores depth d = a + b / z, where a and b are the first two
  // constants, so z = b / (d - a). With planes at 1 and 101, a is 1.01 and b is -1.01: d = 0 gives
  // z = 1, and d = 1 gives z = 101. Multiplying by the third constant makes the far plane 1. The
  // two planes must differ, or the range is 0.
  m_DepthLinearization.Set(farPlane / range, -nearPlane * farPlane / range, 1.0f / farPlane);
  // If the context cannot be activated, the callbacks, the occlusion queries and the light buffers
  // are all skipped for this frame.
  if (!m_Node->GetPrepareForLightingContext()->Activate())
    return;
  if (m_LinearDepth)
    m_Node->RenderVertices(m_Node->GetOverlayBufferGBuffer(), *m_LinearDepth->GetPass(0),
                           m_Node->GetGBuffer(IVRendererNode::kGBuffer_DepthAndObject));
  PrepareForLightingCallback.TriggerCallbacks();
  m_Node->GetPrepareForLightingContext()->Activate();  // listeners may have changed the current context
  m_Node->GetVisibilityCollector()->PerformOcclusionQueries();
  // Comes last because half-size lighting shrinks the buffers here, which needs the finished
  // linear depth.
  m_Node->PrepareLightPassBuffers();
}

// Composition pass

InferredCompositionRenderLoop::InferredCompositionRenderLoop(InferredRenderingSystem* node)
    : InferredOpaqueRenderLoop(node, VisSurface_cl::kTechnique_Composition)
{
  // The base constructor has run only its own version of OnWorldBegins, so this class's version is
  // called here if a scene already exists. The base part then runs twice, which merely loads the
  // same technique again. Without a scene, the OnWorldInit callback does the work later.
  if (Vision::GetSceneManager())
    InferredCompositionRenderLoop::OnWorldBegins();
}

InferredCompositionRenderLoop::~InferredCompositionRenderLoop() = default;

void InferredCompositionRenderLoop::OnWorldBegins()
{
  InferredOpaqueRenderLoop::OnWorldBegins();
  m_ForegroundFill = VisShaders_cl::LoadTechnique(kMaterialsLibrary, "BS_ForeGroundFillMRT4");
  // Resetting affects the shaders of all models and static meshes, not just those this node sees.
  // A node that draws a cube face therefore leaves them as they are.
  if (IVisShaderProvider_cl* provider = m_Node->DrawsCubeFace() ? nullptr : IVisShaderProvider_cl::GetCurrent())
  {
    provider->ResetAllModels(0);
    provider->ResetStaticMeshes(0);
  }
}

void InferredCompositionRenderLoop::OnWorldEnds()
{
  InferredOpaqueRenderLoop::OnWorldEnds();
  m_ForegroundFill = nullptr;
}

void InferredCompositionRenderLoop::SplitVisibleGeometry()
{
  // The lists are members that keep their contents between frames, so they are emptied before
  // being filled. Each submesh goes into exactly one of them and keeps the collector's order
  // there.
  m_Geometry.Clear();
  m_GeometryAfterEntities.Clear();
  for (VisStaticSubmeshInstance_cl* submesh : GetCollector().GetVisibleStaticGeometry(2))
    (submesh->GetSurface()->m_Flags & kSurface_AfterEntities ? m_GeometryAfterEntities : m_Geometry).Append(submesh);
}

// Draws without a depth bias. Both opaque passes calculate exactly the same depths, and with a bias, walls would be
// visible through the pictures that hang on them.
void InferredCompositionRenderLoop::OnDoRenderLoop(void* /*userData*/)
{
  const VPerformanceMarker marker("InferredLighting (Composition Pass)");
  int width = 0;
  int height = 0;
  // This is the full size of the node even if the lights are drawn at half size. The shaders need
  // it before the first draw.
  m_Node->GetLightingBufferSize(width, height);
  VShaderGlobals::SetLightingBufferSize(width, height);
  SplitVisibleGeometry();
  // Must come before the first DrawHook, which draws from these groups.
  Helper::CollectParticleGroups(GetCollector(), m_Particles);
  VisRenderStates_cl::SetDepthBias(0.0f);
  // Clears only the colour. The depth buffer is shared with the initial pass, and its contents are
  // what the surfaces are compared with here.
  Helper::Clear(Helper::kClear_Color, 1, kBlack);  // seen where a scene has no sky
  DrawHook(kHook_BeforeOpaque);
  DrawOpaqueGeometry(m_Geometry);
  DrawEntitiesShaders(GetCollector().GetVisibleEntities(), m_TechniqueSlot, kOpaque);
  DrawHook(kHook_AfterOpaque);
  // Surfaces with kSurface_AfterEntities come after the entities and the AfterOpaque hook, so they
  // cover or blend with what those have drawn.
  DrawOpaqueGeometry(m_GeometryAfterEntities);
  DrawHook(kHook_BeforeSky);
  Helper::RenderSky();
  VisRenderStates_cl::SetDepthBias(kDepthBiasOverOpaque);
}

// Translucency pass

InferredTranslucenciesRenderLoop::InferredTranslucenciesRenderLoop(InferredRenderingSystem* node)
    : InferredBaseRenderLoop(node),
      m_CopyTranslucencies(VisShaders_cl::LoadTechnique(kMaterialsLibrary, "CopyTranslucencies"))
{}

InferredTranslucenciesRenderLoop::~InferredTranslucenciesRenderLoop() = default;

void InferredTranslucenciesRenderLoop::OnDoRenderLoop(void* /*userData*/)
{
  const VPerformanceMarker marker("InferredTranslucenciesRenderLoop");
  // Only the listeners are called, not DrawHook, because the particle groups are still those of
  // the previous frame until DrawTranslucencies collects them.
  TriggerRenderHook(kHook_BeforeTranslucency);
  m_Node->GetViewContext()->Activate();  // listeners may have changed the current context
  // Multiplying the scene directly has the same result as using off-screen targets.
  if (auto* occlusion = m_Node->FindComponent<VaelSSAO>(); occlusion && occlusion->IsActive())
    occlusion->Execute(*m_Node->GetViewContext());
  // Drawn before the choice of path, so the shadows are part of the scene that translucent
  // surfaces blend with or read.
  m_GroundShadows.Draw(GetCollector());
  // Without the copy technique, off-screen targets could not be combined with the scene, so the
  // pass falls back to direct drawing.
  if (m_CopyTranslucencies && IsSceneSeenThroughSurfaces())
    DrawOffscreen();
  else
    DrawTranslucencies();
}

bool IsDistortionEntity(const VisBaseEntity_cl& entity)
{
  // An entity may have no mesh or a mesh without surfaces; then its own flag decides alone.
  // Otherwise only the first surface is asked, so a distorting second surface does not count.
  const bool hasSurface = entity.GetMesh() && !entity.GetMesh()->GetSurfaces().empty();
  return entity.m_RenderFlags & VisBaseEntity_cl::kFlag_Distortion ||
         (hasSurface && entity.GetSurface(0)->m_Flags & kSurface_Distortion);
}

// Draws translucent surfaces, except for those that the distortion effect and the light passes draw.
void InferredTranslucenciesRenderLoop::DrawTranslucentSurfaces() const
{
  // One of these bits is enough to leave a static submesh out. Entities are tested by
  // IsDistortionEntity only.
  constexpr unsigned int kOwnPass = kSurface_Distortion | kSurface_BeforeSky | kSurface_LightGeometry;
  VEntityList entities;
  for (VisBaseEntity_cl* entity : GetCollector().GetVisibleEntities())
    if (!IsDistortionEntity(*entity))
      entities.Append(entity);
  DrawEntitiesShaders(entities, -1, kTranslucent);

  VStaticGeometryList geometry;
  for (const int list : {2, 1})
    for (VisStaticSubmeshInstance_cl* submesh : GetCollector().GetVisibleStaticGeometry(list))
      if (!(submesh->GetSurface()->m_Flags & kOwnPass))
        geometry.Append(submesh);
  DrawStaticGeometryShaders(geometry, kTranslucent);
}

void InferredTranslucenciesRenderLoop::DrawTranslucencies()
{
  // Applies to everything drawn up to the end of this method, where it is switched off again. An
  // early return in between would leave it on for later passes.
  VisRenderStates_cl::SetSrgbWrite(true);
  Helper::CollectParticleGroups(GetCollector(), m_Particles);
  for (const unsigned int hook : kHooksBeforeTransparent)
    DrawHook(hook);
  DrawTranslucentSurfaces();
  Helper::RenderFogObjects();
  m_DoorwayVeils.Draw();
  for (const unsigned int hook : kHooksAfterTransparent)
    DrawHook(hook);
  VisRenderStates_cl::SetSrgbWrite(false);
}

// True if the surface reads the scene's colours. Drawing it directly onto the scene would require a copy for each draw.
static bool ReadsScene(const VisSurface_cl& surface, const VTextureObject* sceneColor)
{
  // An auxiliary sampler without a texture in the surface counts as reading the scene. For
  // example, with two auxiliary textures, index 1 uses the second one, while index 2 falls back.
  const auto isScene = [&](const VShaderSampler& sampler) {
    const bool fallsBack =
        sampler.kind == VSamplerTextureKind::Auxiliary && sampler.index >= surface.m_AuxiliaryTextures.size();
    return fallsBack || sampler.texture == sceneColor;
  };
  const VCompiledTechnique* technique = surface.GetTechnique();
  return technique && technique->GetPassType() == kTranslucent &&
         std::ranges::any_of(technique->GetPasses(), [&](const VSmartPtr<VCompiledShaderPass>& pass) {
           return std::ranges::any_of(pass->GetSamplers(VShaderStage::Pixel), isScene);
         });
}

bool InferredTranslucenciesRenderLoop::IsSceneSeenThroughSurfaces() const
{
  // A single surface that reads the scene switches the whole pass to off-screen drawing, so the
  // search stops at the first one.
  const VTextureObject* sceneColor = m_Node->GetSceneColorTarget();
  for (const VisStaticSubmeshInstance_cl* submesh : GetCollector().GetVisibleStaticGeometry(2))
    if (ReadsScene(*submesh->GetSurface(), sceneColor))
      return true;
  for (const VisBaseEntity_cl* entity : GetCollector().GetVisibleEntities())
    for (int i = 0; i < std::ssize(entity->GetMesh()->GetSurfaces()); ++i)
      if (ReadsScene(*entity->GetSurface(i), sceneColor))
        return true;
  return false;
}

// Draws with two targets, like particles do. Surfaces that multiply the scene write into the second one.
void InferredTranslucenciesRenderLoop::DrawOffscreen()
{
  if (!m_OffscreenContext)
    CreateOffscreenContext();
  // If activation fails, this frame gets no translucent surfaces at all.
  if (!m_OffscreenContext->Activate())
    return;
  // A pixel that nothing touches keeps black in target 0 and white in target 1: no added light and
  // full transmittance, which leaves the scene as it is.
  Helper::Clear(Helper::kClear_Color, 0b01, kBlack);
  Helper::Clear(Helper::kClear_Color, 0b10, kWhite);
  QxRenderLoopHelper::SetDefaultBlendStateOffscreen();
  DrawTranslucencies();
  // Must be restored before the copy and the later passes, because the off-screen blending is
  // meant for two targets.
  QxRenderLoopHelper::SetDefaultBlendStateOriginal();
  m_Node->GetViewContext()->Activate();
  m_Node->RenderVertices(m_Node->GetOverlayBufferFinal(), *m_CopyTranslucencies->GetPass(0));
}

void InferredTranslucenciesRenderLoop::CreateOffscreenContext()
{
  // The order matters: entry i becomes render target i, which the clear masks in DrawOffscreen
  // rely on, and texture i + 1 of the copy pass, whose texture 0 is the scene.
  constexpr RenderTargetPool::Target kPoolTargets[] = {RenderTargetPool::kTarget_AddedLight,
                                                       RenderTargetPool::kTarget_Transmittance};
  const VisRenderContext_cl& view = *m_Node->GetViewContext();
  VCompiledShaderPass& copy = *m_CopyTranslucencies->GetPass(0);
  m_OffscreenContext = new VisRenderContext_cl;
  m_OffscreenContext->SetName("Translucency : Offscreen+Sub");
  m_OffscreenContext->SetCamera(view.GetCamera());
  m_OffscreenContext->SetVisibilityCollector(view.GetVisibilityCollector());
  // Shares the depth buffer of the opaque passes, so opaque surfaces still hide translucent ones
  // in the off-screen targets.
  m_OffscreenContext->SetDepthStencilTarget(m_Node->GetDepthStencilTarget());
  copy.SetTexture(VShaderStage::Pixel, 0, m_Node->GetSceneColorTarget());
  for (int i = 0; i < std::ssize(kPoolTargets); ++i)
  {
    VTextureObject* target = m_Node->GetRenderTargetPool().GetRenderTarget(kPoolTargets[i]);
    m_OffscreenContext->SetRenderTarget(i, target);
    copy.SetTexture(VShaderStage::Pixel, i + 1, target);
  }
  SyncOffscreenContext();
}

void InferredTranslucenciesRenderLoop::SyncOffscreenContext()
{
  // Before the first off-screen draw there is nothing to update; CreateOffscreenContext copies the
  // current view itself.
  if (m_OffscreenContext)
    SyncContextView(*m_Node, *m_OffscreenContext);
}

// The new values are not needed here or in the two methods below. The node updates its view
// context before it tells the loops, and the off-screen context copies everything from there.
void InferredTranslucenciesRenderLoop::OnFieldOfViewChanged(float /*fovX*/, float /*fovY*/)
{
  SyncOffscreenContext();
}

void InferredTranslucenciesRenderLoop::OnClipPlanesChanged(float /*nearPlane*/, float /*farPlane*/)
{
  SyncOffscreenContext();
}

void InferredTranslucenciesRenderLoop::OnProjectionChanged(const hkvMat4& /*projection*/)
{
  SyncOffscreenContext();
}
