/*
 * Draws the distorting objects of a frame in steps that follow the renderer's hooks. Collect sorts
 * the visible objects into m_Visible before the opaque geometry, and Draw later renders them with
 * shaders that read a copy of the scene. Draw runs from the hook before translucency, or from
 * Execute while there are screen masks. A render target can't be read while it is drawn to, so
 * UpdateSceneCopy runs before each group of shaders that needs the current picture. The shader
 * passes come from the material manager and must be bound again when the effect starts, stops or
 * the materials are reloaded.
 */
#include "Game/Effects/PostProcess/ContortionEffects.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/Components/AlternativeRendering.h"
#include "Game/Rendering/InferredRenderLoops.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/ContortionShaderPasses.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>

V_DEFINE_CLASS(ContortionEffects, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(ContortionEffects, ContortionEffects_BuildVarList,
                     "Contortion effects (refract particles, motion blur) (deferred only)");

// Life

ContortionEffects::ContortionEffects(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kDistortion;
  m_RequiredBuffers = kBuffer_SceneColor | kBuffer_Depth;
}

ContortionEffects::~ContortionEffects() = default;

void ContortionEffects::ContortionEffects_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&ContortionEffects::m_MotionBlur>("m_MotionBlur", "FALSE", "Motion blur");
  list.Add<&ContortionEffects::m_UnitsPerSecond>(
      "m_UnitsPerSecond", "100.0", "Current movement speed (units/sec). For debugging, normally set by game logic.",
      "Slider(0,1000)");
  list.Add<&ContortionEffects::m_DegreePerSecond>(
      "m_DegreePerSecond", "60.0", "Current rotation speed (degree/sec). For debugging, normally set by game logic.",
      "Slider(0,360)");
}

void ContortionEffects::InitializePostProcessor()
{
  // Null also covers a second call, so the callbacks below aren't registered twice.
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  if (!node)
    return;
  VTextureObject* scene = node->GetSceneColorTarget();
  // Set before CreateMask and RebindAllPasses, which both read the scene texture from this slot.
  m_SourceTextures[0] = scene;
  ScheduleEffect(*this, CreateEffectContext(*node, "ContortionEffects", scene, node->GetDepthStencilTarget()));
  m_TargetContext->SetRenderFilterMask(0x80000000);
  m_TargetContext->SetVisibilityCollector(node->GetVisibilityCollector());

  m_RefractParticles = EffectPass("ShaderLibsInferred/Particles.ShaderLib", "RefractParticles");
  // Not fatal: Draw tests the pass again and leaves out only the particles.
  if (!m_RefractParticles)
    VisError_cl::Warning("Could not create technique Effects/RefractionParticle");
  CreateMask(*node);
  // The copy has the size and format of the scene, so BindSceneCopy can report the scene's size
  // for it.
  m_SceneCopyContext = CreateScratchContext(*node, "ContortionEffects : SceneCopy", scene->GetWidth(),
                                            scene->GetHeight(), scene->GetFormat(), 0);
  m_CopyScene = EffectPass(kEffectsLibrary, "CopyExact");

  Vision::Callbacks.OnRenderHook.RegisterCallback(this);
  OnMaterialsReloaded.RegisterCallback(this);
  // Must be set before RebindAllPasses, because BindSceneCopy binds null textures while the flag
  // is false.
  m_IsInitialized = true;
  RebindAllPasses();
}

// Needs m_SourceTextures[0], which is bound to sampler 0 of both copy passes. The mask shares the
// scene's depth-stencil target.
void ContortionEffects::CreateMask(InferredRenderingSystem& node)
{
  VTextureObject* mask = node.GetRenderTargetPool().GetRenderTarget(RenderTargetPool::kTarget_DistortionMask);
  m_MaskContext = CreateEffectContext(node, "ContortionEffects : blurfinal", mask, node.GetDepthStencilTarget());
  m_CopyGeometry = EffectPass(kEffectsLibrary, "Copy_Geometry");
  // The same technique in a second configuration. UpdateSurfaceBlur selects it for shells whose
  // owner has its bones in world space.
  m_CopySkinnedGeometry =
      EffectPass(kEffectsLibrary, "Copy_Geometry", VTechniqueConfig("VERTEX_SKINNED_TEXTURE;HACK_BLOW_UP"));
  for (const EffectPass* pass : {&m_CopyGeometry, &m_CopySkinnedGeometry})
  {
    // In spite of the constant's name, the size comes first: a mask of 960 x 540 gives 960, 540,
    // 1/960, 1/540.
    pass->Set("InvTexSizeMask", GetSizeAndInverse(*mask));
    pass->SetTexture(0, m_SourceTextures[0]);
  }
}

void ContortionEffects::DeInitializePostProcessor()
{
  // Clears the flag at once. A repeated call ends here, and RebindAllPasses below then binds null
  // instead of the released textures. The screen masks are kept for the next initialisation.
  if (!std::exchange(m_IsInitialized, false))
    return;
  Vision::Callbacks.OnRenderHook.DeregisterCallback(this);
  OnMaterialsReloaded.DeregisterCallback(this);
  UnscheduleEffect(*this);
  m_RefractParticles = m_CopyGeometry = m_CopySkinnedGeometry = m_CopyScene = {};
  m_MaskContext = m_SceneCopyContext = nullptr;
  m_SourceTextures[0] = nullptr;
  // The lists refer to objects of the last frame, so they are emptied together with the resources.
  m_Visible = VisibleObjects();
  RebindAllPasses();
}

// Passes that read the copy

void ContortionEffects::BindSceneCopy(ContortionShaderPass& pass)
{
  if (!m_IsInitialized)
    return pass.SetSceneTextures(nullptr, nullptr, nullptr, 1.0f, 1.0f);
  VTextureObject* mask = m_MaskContext->GetRenderTarget(0);
  const hkvVec2 size = GetTextureSize(*m_SourceTextures[0]);
  // The mask is passed for two parameters. The size is that of the scene in pixels, not that of
  // the mask.
  pass.SetSceneTextures(m_SceneCopyContext->GetRenderTarget(0), mask, mask, size.x, size.y);
}

void ContortionEffects::RebindAllPasses()
{
  // The manager may not exist, and its list also contains passes of other types, which the cast
  // filters out.
  if (const MaterialManager* materials = MaterialManager::Get())
    for (VaelCompiledShaderPass* pass : materials->GetShaderPasses())
      if (auto* contortion = VCast<ContortionShaderPass>(pass))
        BindSceneCopy(*contortion);
}

// Adding a mask twice has no effect on the list. The first mask in it moves all drawing from the
// render hook to Execute.
void ContortionEffects::AddScreenMask(VisScreenMask_cl& mask)
{
  mask.SetDrawnByEffect(true);
  if (std::ranges::count(m_ScreenMasks, &mask, &VSmartPtr<VisScreenMask_cl>::Get) == 0)
    m_ScreenMasks.emplace_back(&mask);
}

void ContortionEffects::RemoveScreenMask(VisScreenMask_cl& mask)
{
  // Once the last mask is gone, Draw runs from the render hook again. A mask that isn't in the
  // list is ignored.
  std::erase_if(m_ScreenMasks, [&](const VSmartPtr<VisScreenMask_cl>& each) { return each.Get() == &mask; });
}

// Each frame

void ContortionEffects::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // A reload concerns the materials of all nodes, so it is handled before the test for the current
  // node. The only other registered callback is the render hook, which makes the cast below valid.
  if (data->m_pSender == &OnMaterialsReloaded)
    RebindAllPasses();
  else if (VisRenderer_cl::GetCurrentNode() == GetNode())
    OnRenderHook(static_cast<VRenderHookData*>(data)->m_EntryConst);
}

// Relies on the order of the hooks within a frame: the later ones use the lists that Collect
// filled at the first one.
void ContortionEffects::OnRenderHook(unsigned int hook)
{
  if (hook == kHook_BeforeOpaque)
    Collect();
  else if (hook == kHook_BeforeSky && m_Visible.secondPassGeometry.GetCount() > 0)
  {
    for (const int passType : {1, 2})
      VisionRenderLoop_cl::DrawStaticGeometryShaders(m_Visible.secondPassGeometry, passType);
  }
  else if (hook == kHook_BeforeTranslucency && m_ScreenMasks.empty())
    Draw();
}

void ContortionEffects::Collect()
{
  const VisionVisibilityCollector_cl& collector = *GetNode()->GetViewContext()->GetVisibilityCollector();
  // Start with empty lists, so that no pointer from the last frame survives.
  m_Visible = VisibleObjects();
  VParticleGroupList groups;
  VisRenderLoopHelper_cl::CollectParticleGroups(collector, groups);
  for (VisParticleGroup_cl* group : groups)
    if (group->GetType() == VParticleGroupType::Billboard && group->m_RenderOrder == kRenderOrder_Refracting)
      m_Visible.particles.Append(group);
  for (VisStaticSubmeshInstance_cl* submesh : collector.GetVisibleStaticGeometry(2))
  {
    // The two flags are tested separately. A submesh with both is in both lists and is drawn at
    // both hooks.
    if (submesh->GetSurface()->m_Flags & kSurface_Distortion)
      m_Visible.geometry.Append(submesh);
    if (submesh->GetSurface()->m_Flags & kSurface_BeforeSky)
      m_Visible.secondPassGeometry.Append(submesh);
  }
  for (VisBaseEntity_cl* entity : collector.GetVisibleEntities())
    if (IsDistortionEntity(*entity))
      m_Visible.entities.Append(entity);
  for (const VisVisibilityObjectAABox_cl* box : collector.GetVisibleObjects())
    if (auto* shell = VCast<AlternativeRendering>(box->m_UserData);
        shell && box->m_TypeBits & AlternativeRendering::kBits_UvShell)
      m_Visible.shells.push_back(shell);
}

void ContortionEffects::Execute()
{
  // Without masks, the hook before translucency has already drawn everything. The opposite test
  // there keeps the distortions from being drawn twice.
  if (m_ScreenMasks.empty())
    return;
  const VPerformanceMarker marker("ContortionEffects");
  Draw();
  // Copied again after Draw, so that the masks also distort the translucent geometry and the
  // distortions just drawn. With surfaces, particles and masks in view, this is the third copy of
  // the frame.
  UpdateSceneCopy();
  const VPerformanceMarker masksMarker("ContortionEffects::RenderContortionScreenMasks");
  VScreenMaskList masks;
  for (VisScreenMask_cl* mask : m_ScreenMasks)
    masks.Append(mask);
  VisRenderLoopHelper_cl::RenderScreenMasks(masks);
}

// Draws the distortion. Copying the whole picture takes time, so a copy is only made if the next shaders read it.
void ContortionEffects::Draw()
{
  if (GetVaelApp() && GetVaelApp()->GetRendererNodes().size() > 1)
    RebindAllPasses();  // the passes are shared by both eyes, but each eye has its own mask
  // The order matters: the surface shaders read both the blurred mask and the copy, so both are
  // updated first.
  if (m_Visible.HasSurfaces())
  {
    UpdateSurfaceBlur();
    UpdateSceneCopy();  // otherwise the surfaces would show the last frame, or the other eye's picture
    RenderContortionSurfaces();
  }
  if (m_Visible.particles.GetCount() == 0 || !m_RefractParticles)
    return;
  // A new copy, because the surfaces have changed the picture since the last one. Without it, they
  // would be missing behind the refracting particles.
  UpdateSceneCopy();
  const VPerformanceMarker marker("ContortionEffects::RenderParticles");
  VisRenderLoopHelper_cl::RenderParticleGroups(m_Visible.particles, *m_RefractParticles.Get());
}

// Draws the surfaces into the mask, blurs it, and makes the previous context current again so that
// the following draws go to the scene.
void ContortionEffects::UpdateSurfaceBlur()
{
  const VPerformanceMarker marker("ContortionEffects::UpdateSurfaceBlur");
  const VSmartPtr<VisRenderContext_cl> previous = VisRenderContext_cl::GetCurrentContext();
  SyncContextView(*static_cast<InferredRenderingSystem*>(GetNode()), *m_MaskContext);
  // The passes are tested before Activate, so a missing technique leaves the current context
  // unchanged.
  if (!m_CopyGeometry || !m_CopySkinnedGeometry || !m_MaskContext->Activate())
    return;
  // The mask is cleared each time, or surfaces from the last frame would remain in it.
  VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 1, {0, 0, 0, 0});
  VisionRenderLoop_cl::DrawStaticGeometry(m_Visible.geometry, *m_CopyGeometry.Get());
  VisRenderLoopHelper_cl::BeginEntityRendering();
  for (VisBaseEntity_cl* entity : m_Visible.entities)
    DrawEntityShaderPass(*entity, *m_CopyGeometry.Get());
  for (AlternativeRendering* shell : m_Visible.shells)
  {
    const bool isSkinned = static_cast<VisBaseEntity_cl*>(shell->GetOwner())->HasBonesInWorld();
    shell->DrawOwnerWithPass(*(isSkinned ? m_CopySkinnedGeometry : m_CopyGeometry).Get());
  }
  VisRenderLoopHelper_cl::EndEntityRendering();
  // Called while the mask context is still the current one.
  BlurResolvableContext(0, 2);
  previous->Activate();
}

// Draws into the current context, which UpdateSurfaceBlur and UpdateSceneCopy have restored. It
// repeats the objects of the mask, this time with their own shaders.
void ContortionEffects::RenderContortionSurfaces() const
{
  const VPerformanceMarker marker("ContortionEffects::RenderContortionSurfaces");
  // Use the composition technique of opaque surfaces, because the initial technique would write normals into the scene.
  for (const int passType : {1, 2})
    VisionRenderLoop_cl::DrawStaticGeometryShaders(m_Visible.geometry, passType);
  VisionRenderLoop_cl::DrawEntitiesShaders(m_Visible.entities, VisSurface_cl::kTechnique_Composition, 1);
  VisionRenderLoop_cl::DrawEntitiesShaders(m_Visible.entities, -1, 2);
  VisRenderLoopHelper_cl::BeginEntityRendering();
  for (AlternativeRendering* shell : m_Visible.shells)
    shell->Render();
  VisRenderLoopHelper_cl::EndEntityRendering();
}

// DrawInto makes the copy's context current, so the previous one is remembered and activated
// again. Otherwise the caller would go on drawing into the copy.
void ContortionEffects::UpdateSceneCopy()
{
  const VPerformanceMarker marker("ContortionEffects::UpdateSceneCopy");
  const VSmartPtr<VisRenderContext_cl> previous = VisRenderContext_cl::GetCurrentContext();
  m_CopyScene.DrawInto(*m_SceneCopyContext, m_SourceTextures[0]);
  previous->Activate();
}
