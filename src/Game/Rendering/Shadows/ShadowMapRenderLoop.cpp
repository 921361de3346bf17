/*
 * Draws the shadow casters of a shadow-map view when the engine runs the loop with that view's
 * render context. OnDoRenderLoop finds the view by comparing contexts, and DrawView does the work
 * between the generator's BeginView and EndView. Entities are tested and drawn one after the
 * other, whereas static geometry is first sorted into one bucket per fill pass and a list of
 * surfaces with their own pass. For dynamic maps, the frustum distances must be computed before
 * the first caster test, because IsShadowSeen compares with them.
 */
#include "Game/Rendering/Shadows/ShadowMapRenderLoop.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Shadows/ShadowMapComponentKinds.h"
#include "Game/Rendering/Shadows/ShadowMapGenerator.h"

V_DEFINE_CLASS(VShadowMapRenderLoop, IVisRenderLoop_cl, GameModule);

// Returns the element "Render Shadow Maps". The first call creates its group.
static int GetProfilingElement()
{
  // The initialization of a static local runs once, so later calls return the same element. The
  // four elements are consecutive, and the last three refer to the first.
  static const int element = [] {
    const int first = VisProfiling_cl::AllocateElements(4);
    VisProfiling_cl::AddGroup("Shadow Maps", {{"Render Shadow Maps", first},
                                              {"Postprocess Shadow Maps", first + 1, first},
                                              {"Sort Scene Elements", first + 2, first},
                                              {"Post-filter Scene Elements", first + 3, first}});
    return first;
  }();
  return element;
}

VShadowMapRenderLoop::VShadowMapRenderLoop(VShadowMapGeneratorBase* generator) : m_Generator(generator)
{
  // Creates the profiling group now, so that it exists before the first view is drawn.
  GetProfilingElement();
}

void VShadowMapRenderLoop::OnDoRenderLoop(void* /*userData*/)
{
  const VPerformanceMarker marker("VShadowMapRenderLoop::OnDoRenderLoop");
  const VProfilingScope profiling(GetProfilingElement());
  // The result is -1 for a context that belongs to no view of this map. The loop then leaves
  // without calling BeginView or EndView.
  const int view = FindCurrentView();
  if (view < 0)
    return;
  VisRenderStates_cl::SetDepthStencilState(nullptr);
  m_Generator->BeginView();
  DrawView(view);
  m_Generator->EndView(view);
}

int VShadowMapRenderLoop::FindCurrentView() const
{
  // The generator is tested in the loop condition, so a loop that was created without one finds no
  // view.
  for (int i = 0; m_Generator && i < m_Generator->GetShadowMap().GetViewCount(); ++i)
    if (m_Generator->GetShadowMap().GetView(i).m_RenderContext == VisRenderContext_cl::GetCurrentContext())
      return i;
  return -1;
}

void VShadowMapRenderLoop::DrawView(int view)
{
  VLightShadowMap& map = m_Generator->GetShadowMap();
  const VCompiledShaderPass* opaque = map.GetFillSet().GetPass(VShadowFillSet::kFill_Opaque);
  // The opaque pass also supplies the default depth state below, so nothing is drawn without it.
  if (!opaque)
    return;
  const VShadowMapView& drawn = map.GetView(view);
  map.GetFillSet().PrepareView(view);
  // A state of the view has priority over the state of the opaque pass. It is reset after the last
  // draw.
  VisRenderStates_cl::SetDepthStencilState(drawn.m_DepthStencilState ? drawn.m_DepthStencilState
                                                                     : &opaque->m_DepthStencil);
  // This must come before the caster tests of entities and static geometry. Static maps don't need
  // it, because IsShadowSeen accepts their casters without a comparison.
  if (!map.IsStatic())
    VisRenderLoopHelper_cl::ComputeLightFrustumDistances(drawn.GetCamera().GetPosition(), GetReceiverFrustum(view));

  const VisionVisibilityCollector_cl& collector = *drawn.m_RenderContext->GetVisibilityCollector();
  DrawEntities(collector.GetVisibleEntities(), view);
  // Fills the lists that DrawBuckets and DrawSurfaceSpecific read, so it has to run before both.
  SortIntoBuckets(collector.GetVisibleStaticGeometry(2));
  DrawBuckets();
  DrawSurfaceSpecific(view);
  VisRenderStates_cl::SetDepthStencilState(nullptr);
}

// Selecting the objects

// Returns the frustum in which shadows of this view can be visible: the player's frustum or, for a cascade, its part up
// to the cascade's range.
VisFrustum_cl VShadowMapRenderLoop::GetReceiverFrustum(int view) const
{
  VisFrustum_cl frustum = m_Generator->GetMainFrustum();
  VLightShadowMap& map = m_Generator->GetShadowMap();
  const auto* cascades = VCast<VShadowMapComponentSpotDir>(&map.GetComponent());
  const VisRenderContext_cl* mainView = map.GetView(view).m_RenderContext->GetReferenceContext();
  // Without cascades, or without a main view to measure from, the whole frustum of the player
  // counts.
  if (!cascades || cascades->GetShadowLightType() != VisLightType::Directional || !mainView)
    return frustum;
  float reach = map.GetView(view).m_Cascade.farCornerDistance;
  if (cascades->m_CascadeSelection == VShadowMapComponentSpotDir::CascadeSelection::ByBoundingBox)
    reach *= 2.0f;
  // The last cascade also has to cover the range in which shadows fade out. With a reach of 60 and
  // m_FadeOutEnd at 100, its plane moves to 100.
  if (view + 1 == cascades->m_CascadeCount)
    reach = std::max(reach, cascades->m_FadeOutEnd);
  const hkvVec3 forward = mainView->GetCamera()->GetDirection();
  // Puts the far plane at the distance "reach" in front of the main camera. With the camera at 10
  // along its direction and a reach of 50, the plane's offset is -60, so it lies at 60.
  frustum.SetPlane(VisFrustum_cl::kPlane_Far, {forward, -forward.Dot(mainView->GetCamera()->GetPosition()) - reach});
  return frustum;
}

// True if the object's shadow can be visible. For a static map, this is always true, because the map is also used for
// later views.
bool VShadowMapRenderLoop::IsShadowSeen(const hkvAlignedBBox& caster) const
{
  return m_Generator->GetShadowMap().IsStatic() || VisRenderLoopHelper_cl::CompareLightFrustumDistances(caster);
}

// True for characters, other animated entities, and objects that they carry.
static bool IsAnimated(const VisObject3D_cl& object)
{
  // The search goes up through the parents. A sword without a skeleton counts as animated if the
  // character that holds it has one, and an object without such a parent ends the search with
  // false.
  const auto* entity = VCast<VisBaseEntity_cl>(&object);
  if (entity && entity->GetMesh() && entity->GetMesh()->GetSkeleton())
    return true;
  return object.GetParent() && IsAnimated(*object.GetParent());
}

bool VShadowMapRenderLoop::IsCaster(const VisBaseEntity_cl& entity) const
{
  // The shadow would stay at the same place when the entity moves.
  if (m_Generator->GetShadowMap().IsStatic() && IsAnimated(entity))
    return false;
  return entity.GetCastShadows() && IsShadowSeen(entity.GetBoundingBox());
}

bool VShadowMapRenderLoop::IsCaster(const VisStaticSubmeshInstance_cl& submesh) const
{
  const VisStaticMeshInstance_cl& instance = *submesh.GetMeshInstance();
  const int type = instance.m_GeometryType == VStaticGeometryType::Terrain
                       ? IVShadowMapComponent::kGeometry_Terrain
                       : IVShadowMapComponent::kGeometry_StaticMeshes;
  // All four conditions must hold: the instance casts shadows, the component has selected its
  // geometry type, the surface doesn't opt out, and the shadow can be seen. The type is a bit that
  // is tested against the component's mask.
  return instance.m_CastsShadows && m_Generator->GetShadowMap().GetComponent().m_GeometryTypes & type &&
         !(submesh.GetSurface()->m_Flags & kSurface_NoDynamicShadow) && IsShadowSeen(submesh.GetBoundingBox());
}

void VShadowMapRenderLoop::SortIntoBuckets(const VStaticGeometryList& geometry)
{
  for (VStaticGeometryList& bucket : m_Buckets)
    bucket.Clear();
  m_SurfaceSpecific.Clear();
  for (VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    if (!IsCaster(*submesh))
      continue;
    const VisSurface_cl& surface = *submesh->GetSurface();
    // The order of these tests matters. Terrain goes to its bucket even if its surface has a
    // shadow technique, and for other geometry the surface's own technique has priority over the
    // shared fills. A surface without either isn't drawn.
    if (submesh->GetMeshInstance()->m_GeometryType == VStaticGeometryType::Terrain)
      m_Buckets[VShadowFillSet::kFill_Terrain].Append(submesh);
    else if (surface.GetTechnique(VisSurface_cl::kTechnique_ShadowFill))
      m_SurfaceSpecific.Append(submesh);
    else if (const std::optional<VShadowFillSet::Fill> fill = VShadowFillSet::GetFill(surface))
      m_Buckets[*fill].Append(submesh);
  }
}

// Drawing

VCompiledShaderPass* VShadowMapRenderLoop::PrepareOwnPass(const VisSurface_cl& surface, int view) const
{
  const VCompiledTechnique* technique = surface.GetTechnique(VisSurface_cl::kTechnique_ShadowFill);
  if (!technique)
    return nullptr;
  // Sets the pass up for this view and for the sidedness of this surface, so callers prepare it
  // anew for each view.
  m_Generator->GetShadowMap().GetFillSet().PreparePass(*technique->GetPass(0), view, surface.m_State.isDoubleSided);
  return technique->GetPass(0);
}

void VShadowMapRenderLoop::DrawEntities(const VEntityList& entities, int view)
{
  VisRenderLoopHelper_cl::BeginEntityRendering();
  for (VisBaseEntity_cl* entity : entities)
    if (IsCaster(*entity))
      DrawEntity(*entity, view);
  VisRenderLoopHelper_cl::EndEntityRendering();
}

void VShadowMapRenderLoop::DrawEntity(VisBaseEntity_cl& entity, int view)
{
  // Reports the entity to the generator. Entities that failed IsCaster never get here.
  m_Generator->AddCaster(&entity);
  m_Assignments.clear();
  const int submeshCount = static_cast<int>(entity.GetMesh()->GetData().submeshes.size());
  for (int i = 0; i < submeshCount; ++i)
  {
    VisSurface_cl* surface = entity.GetSurface(i);
    VCompiledShaderPass* pass = PrepareOwnPass(*surface, view);
    // The shared pass is used if the surface has none of its own. It can be null too, and then
    // this submesh is left out while the others are still drawn.
    if (const std::optional<VShadowFillSet::Fill> fill = VShadowFillSet::GetFill(*surface); !pass && fill)
      pass = m_Generator->GetShadowMap().GetFillSet().GetPass(*fill);
    if (pass)
      m_Assignments.push_back({i, surface, pass});
  }
  RenderEntityWithShaders(entity, m_Assignments);
}

void VShadowMapRenderLoop::DrawBuckets() const
{
  const VShadowFillSet& fillSet = m_Generator->GetShadowMap().GetFillSet();
  // The index of a bucket is the value of its fill. If the set has no pass for a fill, that bucket
  // is skipped.
  for (size_t fill = 0; fill < m_Buckets.size(); ++fill)
    if (VCompiledShaderPass* pass = fillSet.GetPass(static_cast<VShadowFillSet::Fill>(fill)))
      VisionRenderLoop_cl::DrawStaticGeometry(m_Buckets[fill], *pass);
}

// Draws surfaces with their own shadow pass. Consecutive surfaces with the same pass are drawn together.
void VShadowMapRenderLoop::DrawSurfaceSpecific(int view) const
{
  // The technique needs no null test, because SortIntoBuckets puts only surfaces that have it into
  // this list.
  const auto getPass = [](const VisStaticSubmeshInstance_cl* submesh) {
    return submesh->GetSurface()->GetTechnique(VisSurface_cl::kTechnique_ShadowFill)->GetPass(0);
  };
  VStaticGeometryList run;
  for (int i = 0; i < m_SurfaceSpecific.GetCount(); ++i)
  {
    VisStaticSubmeshInstance_cl* submesh = m_SurfaceSpecific.Get(i);
    run.Append(submesh);
    // Keeps collecting while the next submesh has the same pass. The passes A, A, B, A give three
    // draws, because the list isn't sorted by pass.
    if (i + 1 < m_SurfaceSpecific.GetCount() && getPass(m_SurfaceSpecific.Get(i + 1)) == getPass(submesh))
      continue;
    VisionRenderLoop_cl::DrawStaticGeometry(run, *PrepareOwnPass(*submesh->GetSurface(), view));
    run.Clear();
  }
}
