/*
 * Culls the scene's objects for one view and keeps the survivors in lists. Update first lets the
 * view region work out what the camera can see, then each Collect method clears and refills its
 * own list with the tests that suit its kind of object. Entities and lights are also recorded by
 * address, so that game logic can ask about them later. Occlusion queries are handed on to a
 * separate object and take no part in Update.
 */
#include "Engine/Render/Visibility/Visibility.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Visibility/EntityQueries.h"
#include "Engine/Render/Visibility/ViewRegion.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"

V_DEFINE_CLASS(VisionVisibilityCollector_cl, VTypedObject, Vision::EngineModule);
V_DEFINE_CLASS(VaelVisibilityCollector, VisionVisibilityCollector_cl, Vision::EngineModule);

namespace
{
bool IsWithin(const hkvAlignedBBox& box, float distance, const hkvVec3& eye)
{
  // The distance runs to the box's centre, not to its nearest side. Squares are compared to save
  // the root: a centre at (60, 80, 0) from the eye gives 10000 and is still within a limit of 100.
  return distance <= 0.0f || (box.GetCenter() - eye).GetLengthSquared() <= distance * distance;
}
}

void VisLightSrcCollection_cl::SortByComponents()
{
  // Null entries, which FlagForRemoval leaves behind, sort like lights with the default type. The
  // sort is stable, so lights of one type keep their order.
  std::ranges::stable_sort(*this, {},
                           [](const VisLightSource_cl* light) { return light ? light->GetType() : VisLightType(); });
}

// Objects that were seen

void VisionVisibilityCollector_cl::SeenObjects::Clear()
{
  m_Objects.clear();
  m_IsSorted = true;
}

void VisionVisibilityCollector_cl::SeenObjects::Add(const void* object)
{
  m_Objects.push_back(object);
  m_IsSorted = false;
}

bool VisionVisibilityCollector_cl::SeenObjects::Contains(const void* object) const
{
  // Sorting waits for the first lookup after an Add, so that collecting stays cheap. This const
  // method may therefore reorder the list, and lookups from several threads would need a lock.
  // std::less orders unrelated addresses reliably, which a plain < does not promise.
  if (!m_IsSorted)
    std::ranges::sort(m_Objects, std::less<>());
  m_IsSorted = true;
  return std::ranges::binary_search(m_Objects, object, std::less<>());
}

// Collecting

VisionVisibilityCollector_cl::VisionVisibilityCollector_cl()
    : m_Region(std::make_unique<VViewRegion>()),
      m_EntityQueries(std::make_unique<VEntityQueries>())
{}
// Defined here because the header only declares the types behind the two unique pointers, and
// deleting them needs their full definitions.
VisionVisibilityCollector_cl::~VisionVisibilityCollector_cl() = default;

void VisionVisibilityCollector_cl::Update(const VisRenderContext_cl& context)
{
  const int frame = VisRenderContext_cl::GetGlobalTickCount();
  const int version = context.GetCamera()->GetVisibilityVersion();
  // A context with the same camera gets the lists of the first one in this frame, even if its own
  // filter mask or render flags differ. Another camera, a new camera version or the recompute flag
  // starts a fresh run.
  if (frame == m_UpdateFrame && version == m_CameraVersion && context.GetCamera() == m_Camera && !m_MustRecompute)
    return;
  m_UpdateFrame = frame;
  m_CameraVersion = version;
  m_MustRecompute = false;
  m_Camera = context.GetCamera();
  // The region comes first because the Collect methods test against it. The seen objects are
  // cleared once here, as both entities and lights add to them, and OnUpdated runs last so that
  // subclasses find complete lists.
  m_Region->Update(context);
  m_SeenObjects.Clear();
  CollectStaticGeometry(context);
  CollectEntities(context);
  CollectLights(context);
  CollectParticleEffects(context);
  CollectBoxes(context);
  OnUpdated();
}

void VisionVisibilityCollector_cl::CollectStaticGeometry(const VisRenderContext_cl& context)
{
  m_StaticGeometry.Clear();
  if (context.GetRenderFlags() & VisRenderContext_cl::kRender_NoStaticGeometry)
    return;
  for (VisStaticMeshInstance_cl* instance : VisStaticMeshInstance_cl::GetInstances())
  {
    // Backdrops skip the portal test and only need to overlap the frustum.
    const auto canSee = [&](const hkvAlignedBBox& box) {
      return instance->m_IsBackdrop ? m_Region->OverlapsFrustum(box) : m_Region->Overlaps(box);
    };
    if (!canSee(instance->GetBoundingBox()) || !instance->IsInLoadedZone())
      continue;
    const std::span<VisStaticSubmeshInstance_cl> submeshes = instance->GetSubmeshInstances();
    // The instance's box has already passed, so a lone submesh is not tested a second time.
    for (VisStaticSubmeshInstance_cl& submesh : submeshes)
      if (submesh.m_VisibleBitmask & context.GetRenderFilterMask() &&
          submesh.GetSubmesh().IsDrawnAt(context.GetSquaredDetailDistance(submesh.GetCenter())) &&
          (submeshes.size() == 1 || canSee(submesh.GetBoundingBox())))
        m_StaticGeometry.Append(&submesh);
  }
}

void VisionVisibilityCollector_cl::CollectEntities(const VisRenderContext_cl& context)
{
  m_Entities.Clear();
  if (context.GetRenderFlags() & VisRenderContext_cl::kRender_NoEntities)
    return;
  // Far-clip distances count from the level-of-detail camera, which need not be the camera that
  // the region was built for.
  const hkvVec3& eye = context.GetLevelOfDetailCamera()->GetPosition();
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
    if (!entity || !entity->GetMesh() || !(entity->GetVisibleBitmask() & context.GetRenderFilterMask()))
      continue;
    const hkvAlignedBBox& box = entity->GetVisibilityBoundingBox();
    if (!m_Region->Overlaps(box) || !IsWithin(box, entity->GetFarClipDistance(), eye) || !entity->IsInitialized() ||
        !entity->IsInLoadedZone())
      continue;
    m_Entities.Append(entity);
    m_SeenObjects.Add(entity);
  }
}

void VisionVisibilityCollector_cl::CollectLights(const VisRenderContext_cl& context)
{
  m_Lights.Clear();
  for (VisLightSource_cl* light : VisLightSource_cl::GetLights())
  {
    if (!light->IsOn() || !(light->m_VisibleBitmask & context.GetRenderFilterMask()) ||
        !m_Region->Overlaps(light->GetBoundingBox()) || !light->IsInLoadedZone())
      continue;
    m_Lights.Append(light);
    m_SeenObjects.Add(light);
  }
}

void VisionVisibilityCollector_cl::CollectParticleEffects(const VisRenderContext_cl& context)
{
  // Effects are not added to the seen objects, so WasVisible does not find them.
  m_ParticleEffects.Clear();
  for (VisParticleEffect_cl* effect : VisParticleEffect_cl::GetEffects())
    if (effect->m_VisibleBitmask & context.GetRenderFilterMask() &&
        m_Region->Overlaps(effect->GetVisibilityBoundingBox()) && effect->IsInLoadedZone())
      m_ParticleEffects.Append(effect);
}

void VisionVisibilityCollector_cl::CollectBoxes(const VisRenderContext_cl& context)
{
  m_Boxes.Clear();
  const hkvVec3& eye = context.GetLevelOfDetailCamera()->GetPosition();
  for (VisVisibilityObjectAABox_cl* object : VisVisibilityObjectAABox_cl::GetBoxes())
    if (object->IsActive() && IsBoxVisible(*object, eye))
      m_Boxes.Append(object);
}

bool VisionVisibilityCollector_cl::IsBoxVisible(VisVisibilityObjectAABox_cl& object, const hkvVec3& eye) const
{
  const int flags = object.GetTestFlags();
  const hkvAlignedBBox& box = object.GetBoundingBox();
  if (flags & VisVisibilityObjectAABox_cl::kTest_FarClip && !IsWithin(box, object.m_FarClipDistance, eye))
    return false;
  // Without the frustum flag, an active box is listed wherever the camera looks, limited at most
  // by its far-clip distance.
  if (!(flags & VisVisibilityObjectAABox_cl::kTest_Frustum))
    return true;
  const std::vector<VisVisibilityZone_cl*>& zones = object.GetObjectVisibilityData().GetZones();
  // A box with assigned zones needs to overlap the frustum and have one of these zones visible;
  // the narrower views through portals are not tested. Without zones, its position decides which
  // rooms it is in.
  return zones.empty() ? m_Region->Overlaps(box) : m_Region->OverlapsInZones(box, zones);
}

// Results

const VStaticGeometryList& VisionVisibilityCollector_cl::GetVisibleStaticGeometry(int passType) const
{
  return passType == 2 ? m_StaticGeometry : m_NoGeometry;
}

const std::vector<VisVisibilityZone_cl*>& VisionVisibilityCollector_cl::GetVisibleZones() const
{
  return m_Region->GetZones();
}

bool VisionVisibilityCollector_cl::CanSee(const hkvAlignedBBox& box) const
{
  return m_Region->Overlaps(box);
}

bool VisionVisibilityCollector_cl::WasVisible(const VisTypedEngineObject_cl* object) const
{
  // After an update in frame 10, the answer still holds in frame 11 but not in frame 12. The
  // initial value of -2 makes the difference 2 in frame 0, so nothing counts as seen before the
  // first update.
  const bool isRecent = VisRenderContext_cl::GetGlobalTickCount() - m_UpdateFrame <= 1;
  return isRecent && m_SeenObjects.Contains(object);
}

void VisionVisibilityCollector_cl::RequestOcclusionQuery(VisBaseEntity_cl* entity)
{
  m_EntityQueries->Request(entity);
}

void VisionVisibilityCollector_cl::PerformOcclusionQueries()
{
  m_EntityQueries->Perform();
}

bool VisionVisibilityCollector_cl::PassedOcclusionQuery(const VisBaseEntity_cl* entity)
{
  return m_EntityQueries->HasPassed(entity);
}

VaelVisibilityCollector::VaelVisibilityCollector() = default;
VaelVisibilityCollector::~VaelVisibilityCollector() = default;

void VaelVisibilityCollector::SetEntityWasVisible(const VisBaseEntity_cl* entity)
{
  // The next Update that is not skipped clears this mark, so it has to be set again after each
  // one.
  m_SeenObjects.Add(entity);
}

void VaelVisibilityCollector::OnUpdated()
{
  m_Highlights.Clear();
  for (VisVisibilityObjectAABox_cl* box : GetVisibleObjects())
    if (box->m_TypeBits != 0)
      m_Highlights.Append(box);
}
