/*
 * Draws static geometry and entities for the current render context, one pass type at a time.
 * Object lists are filtered by the pass type of their techniques and sorted, then go to a
 * short-lived drawer that sets shader globals, applies the pass, binds textures and submits chunks
 * of the mesh buffer. Both drawers write to the same VShaderGlobals, so values left by one stay in
 * force until the other overwrites them. Distances and the visibility collector come from the
 * current context, so one must be active before drawing. Entity drawing also has to lie between
 * BeginEntityRendering and EndEntityRendering.
 */
#include "Engine/Render/RenderLoop.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Skinning.h"
#include "Engine/Render/Textures/SurfaceTextures.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <unordered_map>

V_DEFINE_ABSTRACT_CLASS(IVisRenderLoop_cl, VisTypedEngineObject_cl, Vision::EngineModule);
V_DEFINE_CLASS(VisionRenderLoop_cl, IVisRenderLoop_cl, Vision::EngineModule);

// Markers and hooks

VPerformanceMarker::VPerformanceMarker(const char* name)
{
  // The length of -1 tells OpenGL that the name is null-terminated. The destructor repeats this
  // test, so pushes and pops balance as long as its answer stays the same during the scope.
  if (VGraphics::HasDebugGroups())
    glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, -1, name);
}

VPerformanceMarker::~VPerformanceMarker()
{
  if (VGraphics::HasDebugGroups())
    glPopDebugGroup();
}

void VisionRenderLoop_cl::TriggerRenderHook(unsigned int hook)
{
  // The masks of this hook are drawn before the callbacks run, so anything that a callback draws
  // here comes after them.
  if (hook == kHook_Gui)
    VisScreenMask_cl::DrawMasks(hook, hook);
  // The data object lives on the stack, so a callback must not keep its address after returning.
  VRenderHookData data(&Vision::Callbacks.OnRenderHook, VisRenderContext_cl::GetCurrentContext(), hook);
  Vision::Callbacks.OnRenderHook.TriggerCallbacks(&data);
}

// Static geometry

namespace
{
// Needs a current context. The distance stays squared, which gives the same order in a sort as the
// plain distance would.
float GetSquaredDistance(const hkvVec3& point)
{
  return VisRenderContext_cl::GetCurrentContext()->GetSquaredDetailDistance(point);
}

// Evaluates the grid at the submesh's center for the directions +x, -x, +y, -y, +z and -z, in this
// order. For i = 3, the axis is 3 / 2 = 1 and the remainder is 1, which gives -y. Without a grid,
// the colors keep their default-constructed value.
std::array<hkvVec3, 6> GetLightGridColors(const VisStaticSubmeshInstance_cl& submesh)
{
  std::array<hkvVec3, 6> colors;
  if (const VLightGrid_cl* grid = submesh.GetMeshInstance()->GetRelevantLightGrid())
    for (size_t i = 0; i < colors.size(); ++i)
    {
      hkvVec3 normal;
      normal[static_cast<int>(i / 2)] = i % 2 == 0 ? 1.0f : -1.0f;
      colors[i] = grid->EvaluateColorAtPosition(submesh.GetCenter(), normal);
    }
  return colors;
}

// Draws submeshes, but only the chunks that are in view.
class StaticGeometryDrawer
{
public:
  // The collector is read once, as a plain pointer. A drawer must therefore be used up while the
  // same context is current and keeps its collector.
  StaticGeometryDrawer() : m_Collector(VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector())
  {
    VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
    // Entities leave their own opacity in this global, so it has to be reset or static geometry
    // would inherit the fade of the last entity.
    VShaderGlobals::SetFadeAlpha(1.0f);
  }

  void Draw(const VisStaticSubmeshInstance_cl& submesh, VCompiledShaderPass& pass)
  {
    VisStaticMeshInstance_cl* instance = submesh.GetMeshInstance();
    const VisSurface_cl* surface = submesh.GetSurface();
    const VisMeshBuffer_cl* buffer = VisMeshBuffer_cl::GetFromMesh(*instance->GetMesh());
    FindPieces(submesh, *buffer);
    // Pieces are found first, so the draw callback is not asked about a submesh that has no chunk
    // in view.
    if (m_Pieces.counts.empty() || pass.AskDrawCallback(VDrawnObject::Other, instance) == VDrawAnswer::Skip)
      return;
    VShaderGlobals::SetWorldMatrix(instance->GetTransform());
    // Evaluating the grid takes six lookups for each submesh, so it is done only for passes that
    // use the result.
    if (pass.UsesLightGrid())
      VShaderGlobals::SetLightGridColors(GetLightGridColors(submesh));
    if (!pass.Apply(&surface->m_State))
      return;
    const VSurfaceTextures textures{.surface = surface, .lightmap = instance->m_Lightmap.GetTexture()};
    textures.Bind(pass);
    VMeshDrawer::Draw(*buffer, m_Pieces);
  }

private:
  void FindPieces(const VisStaticSubmeshInstance_cl& submesh, const VisMeshBuffer_cl& buffer)
  {
    m_Pieces.Clear();
    const std::span<const VisMeshBuffer_cl::Chunk> chunks = buffer.GetChunks(submesh.GetSubmeshIndex());
    const hkvMat4& transform = submesh.GetMeshInstance()->GetTransform();
    // Chunk boxes are in mesh space. With an identity transform they are already in world space,
    // which saves transforming each box.
    const bool isInPlace = transform == hkvMat4();
    // Testing pays off only if some chunks can be dropped while others stay, so a submesh with a
    // single chunk is drawn as a whole. Backdrops and contexts without a collector also keep all
    // their chunks.
    const bool isTested = m_Collector && chunks.size() > 1 && !submesh.GetMeshInstance()->m_IsBackdrop;
    for (const VisMeshBuffer_cl::Chunk& chunk : chunks)
      if (!isTested || m_Collector->CanSee(isInPlace ? chunk.box : chunk.box.GetTransformed(transform)))
        m_Pieces.Add(chunk);
  }

  const VisionVisibilityCollector_cl* m_Collector;
  VMeshDrawer::Ranges m_Pieces;
};

// Groups items with the same key, in the order in which the keys first occur. Sorting by the keys' addresses would
// group them, too, but surfaces in the same plane would then be drawn in a different order in each run.
template <typename Items, typename GetKey>
void GroupBy(Items& items, GetKey getKey)
{
  // A new key gets the number of keys seen before it as its rank, and a known key keeps its rank.
  // The keys A, B, A, C get the ranks 0, 1, 0, 2, so the items come out as A, A, B, C.
  std::unordered_map<const void*, size_t> ranks;
  std::vector<std::pair<size_t, std::ranges::range_value_t<Items>>> ranked;
  for (const auto& item : items)
    ranked.emplace_back(ranks.try_emplace(getKey(item), ranks.size()).first->second, item);
  // The sort must be stable, or items with the same key would lose their original order.
  std::ranges::stable_sort(ranked, {}, [](const auto& entry) { return entry.first; });
  std::ranges::transform(ranked, items.begin(), [](const auto& entry) { return entry.second; });
}

// Opaque geometry is grouped by technique, because changing that costs more than drawing. Translucent geometry is drawn
// from back to front.
void SortForPassType(VStaticGeometryList& geometry, int passType)
{
  // Translucent geometry is sorted even if sorting is switched off, because blending depends on
  // the order. Squared distances of 4, 25 and 9 are drawn as 25, 9, 4. Only centers are compared,
  // not the extents of the submeshes.
  if (passType == 2)
    std::ranges::stable_sort(geometry, std::greater<>(), [](const VisStaticSubmeshInstance_cl* submesh) {
      return GetSquaredDistance(submesh->GetCenter());
    });
  else if (VisRenderer_cl::s_StaticGeometrySorting != VisRenderer_cl::Sorting::None)
    GroupBy(geometry, [](const VisStaticSubmeshInstance_cl* submesh) { return submesh->GetSurface()->GetTechnique(); });
}
}

void VisionRenderLoop_cl::SetCustomTechniqueActive(const VStaticGeometryList& geometry, int techniqueSlot)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::SetCustomTechniqueActive");
  for (const VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    VisSurface_cl* surface = submesh->GetSurface();
    // The technique is changed on the surface itself, so it applies to everything that uses this
    // surface and remains after this call. Surfaces without a technique in the slot keep their
    // current one.
    if (VCompiledTechnique* technique = surface->GetTechnique(techniqueSlot))
      surface->SetTechnique(technique);
  }
}

void VisionRenderLoop_cl::DrawStaticGeometryShaders(const VStaticGeometryList& geometry, int passType)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::DrawStaticGeometryShaders");
  VStaticGeometryList drawn(geometry.GetCount());
  for (VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    const VCompiledTechnique* technique = submesh->GetSurface()->GetTechnique();
    // This filter also drops surfaces without a technique, which the sorting and the drawing loop
    // below rely on when they use the technique unchecked.
    if (technique && technique->GetPassType() == passType)
      drawn.Append(submesh);
  }
  SortForPassType(drawn, passType);
  StaticGeometryDrawer drawer;
  for (const VisStaticSubmeshInstance_cl* submesh : drawn)
    for (const VSmartPtr<VCompiledShaderPass>& pass : submesh->GetSurface()->GetTechnique()->GetPasses())
      drawer.Draw(*submesh, *pass);
}

void VisionRenderLoop_cl::DrawStaticGeometry(const VStaticGeometryList& geometry, VCompiledShaderPass& pass)
{
  // The list is drawn in the given order, without filtering or sorting. The techniques of the
  // surfaces are ignored, but their state and textures still apply.
  StaticGeometryDrawer drawer;
  for (const VisStaticSubmeshInstance_cl* submesh : geometry)
    drawer.Draw(*submesh, pass);
}

// Entities

namespace
{
// Both callers start with an empty list for each entity, so this limits the passes of one entity,
// not of a scene. With 400 submeshes of 3 passes each, the last 176 of the 1200 are left out.
constexpr size_t kMaxAssignments = 1024;

void AddAssignments(std::vector<VShaderAssignment>& assignments, const VisBaseEntity_cl& entity, int techniqueSlot,
                    int passType)
{
  const int submeshCount = static_cast<int>(entity.GetMesh()->GetData().submeshes.size());
  for (int i = 0; i < submeshCount; ++i)
  {
    VisSurface_cl* surface = entity.GetSurface(i);
    // A negative slot selects the surface's current technique, which is also the fallback if the
    // slot is empty.
    const VCompiledTechnique* own = techniqueSlot >= 0 ? surface->GetTechnique(techniqueSlot) : nullptr;
    const VCompiledTechnique* technique = own ? own : surface->GetTechnique();
    if (!technique || technique->GetPassType() != passType)
      continue;
    // A technique from a slot contributes its first pass at most, while the current technique
    // contributes all of its passes.
    const int passCount = own ? std::min(own->GetPassCount(), 1) : technique->GetPassCount();
    for (int pass = 0; pass < passCount && assignments.size() < kMaxAssignments; ++pass)
      assignments.push_back({i, surface, technique->GetPass(pass)});
  }
}

// Draws parts of entities. It expects the parts of one entity to follow each other, which saves work.
class EntityDrawer
{
public:
  void Draw(VisBaseEntity_cl& entity, const VShaderAssignment& assignment)
  {
    // Mixed entities are still drawn correctly, but each change repeats the setup and may load the
    // light grid colors again.
    if (&entity != m_Entity)
      Begin(entity);
    VCompiledShaderPass& pass = *assignment.pass;
    if (!IsShown(assignment.submesh) || pass.AskDrawCallback(VDrawnObject::Entity, &entity) == VDrawAnswer::Skip)
      return;
    const bool isSkinned = pass.GetStreamMask() & kStream_Skinning && entity.HasBonesInWorld();
    VTextureObject* pose = isSkinned ? VSkinningTextures::GetForEntity(entity) : nullptr;
    // With a pose texture, the bones already place the vertices in the world, so applying the
    // entity's transform as well would move them twice. This is set for every part because skinned
    // and unskinned passes can alternate within one entity.
    VShaderGlobals::SetWorldMatrix(pose ? hkvMat4() : m_Transform);
    // The colors are fetched when the first pass needs them and then serve the entity's remaining
    // parts.
    if (pass.UsesLightGrid() && !m_HasLightGrid)
    {
      VShaderGlobals::SetLightGridColors(entity.GetLightGridColors());
      m_HasLightGrid = true;
    }
    if (!pass.Apply(&assignment.surface->m_State))
      return;
    VSurfaceTextures{.surface = assignment.surface, .entity = &entity, .submesh = assignment.submesh}.Bind(pass);
    BindBones(pass, pose);
    m_Pieces.Clear();
    for (const VisMeshBuffer_cl::Chunk& chunk : m_Buffer->GetChunks(assignment.submesh))
      m_Pieces.Add(chunk);
    VMeshDrawer::Draw(*m_Buffer, m_Pieces);
  }

private:
  void Begin(VisBaseEntity_cl& entity)
  {
    m_Entity = &entity;
    m_Buffer = VisMeshBuffer_cl::GetFromMesh(*entity.GetMesh());
    m_Transform = entity.GetWorldTransform();
    m_HasLightGrid = false;
    VShaderGlobals::SetFadeAlpha(entity.GetOpacity());
  }

  bool IsShown(int submesh) const
  {
    const VDynamicMesh& mesh = *m_Entity->GetMesh();
    // The center is in mesh space and must be transformed before its distance is measured. Fully
    // transparent entities are rejected first, without any distance calculation.
    return m_Entity->GetOpacity() > 0.0f &&
           mesh.GetData().submeshes[static_cast<size_t>(submesh)].IsDrawnAt(
               GetSquaredDistance(m_Transform.TransformPoint(GetDetailCenter(mesh, submesh))));
  }

  // Returns the point whose distance selects the level of detail. All parts of a character use the same point, because
  // a mixture of two levels could lack a part, such as the head.
  static hkvVec3 GetDetailCenter(const VDynamicMesh& mesh, int submesh)
  {
    return (mesh.GetSkeleton() ? mesh.GetBoundingBox() : mesh.GetSubmeshBox(submesh)).GetCenter();
  }

  static void BindBones(VCompiledShaderPass& pass, VTextureObject* pose)
  {
    const std::vector<VShaderSampler>& samplers = pass.GetSamplers(VShaderStage::Vertex);
    if (samplers.empty())
      return;
    const int sampler = pass.GetSamplerIndexByName(VShaderStage::Vertex, "BoneMatrices");
    // Without a pose, a shader that declares this sampler gets the rest pose, unless the pass
    // already has a texture there.
    if (pose)
      pass.BindTexture(VShaderStage::Vertex, sampler, pose);
    else if (sampler >= 0 && !samplers[static_cast<size_t>(sampler)].texture)
      pass.BindTexture(VShaderStage::Vertex, sampler, VSkinningTextures::GetForRest());
  }

  VisBaseEntity_cl* m_Entity = nullptr;
  const VisMeshBuffer_cl* m_Buffer = nullptr;
  hkvMat4 m_Transform;
  bool m_HasLightGrid = false;
  VMeshDrawer::Ranges m_Pieces;
};
}

void RenderEntityWithShaders(VisBaseEntity_cl& entity, std::span<const VShaderAssignment> assignments)
{
  V_ASSERT(VisRenderLoopHelper_cl::IsOpen());  // or the shaders would get the view of an earlier context
  constexpr int kEntityElement = 271;          // number of the entities in the profiler
  const VProfilingScope scope(kEntityElement);
  EntityDrawer drawer;
  for (const VShaderAssignment& assignment : assignments)
    drawer.Draw(entity, assignment);
}

void DrawEntityShaderPass(VisBaseEntity_cl& entity, VCompiledShaderPass& pass)
{
  if (!entity.GetMesh())
    return;
  std::vector<VShaderAssignment> assignments;
  // Type 2 is tried only if type 1 yields nothing. For an entity with both, just the parts of type
  // 1 are drawn with the given pass.
  for (int passType = 1; passType <= 2 && assignments.empty(); ++passType)
    AddAssignments(assignments, entity, -1, passType);
  for (VShaderAssignment& assignment : assignments)
    assignment.pass = &pass;
  RenderEntityWithShaders(entity, assignments);
}

void VisionRenderLoop_cl::DrawEntitiesShaders(const VEntityList& entities, int techniqueSlot, int passType)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::DrawEntitiesShaders");
  struct Part
  {
    VisBaseEntity_cl* entity;
    VShaderAssignment assignment;
    float distance;
  };
  std::vector<Part> parts;
  std::vector<VShaderAssignment> assignments;
  for (VisBaseEntity_cl* entity : entities)
  {
    assignments.clear();
    AddAssignments(assignments, *entity, techniqueSlot, passType);
    // All parts of an entity share one distance, so the stable sort keeps them together and in
    // their submesh and pass order.
    const float distance = passType == 2 ? GetSquaredDistance(entity->GetPosition()) : 0.0f;
    for (const VShaderAssignment& assignment : assignments)
      parts.push_back({entity, assignment, distance});
  }
  if (passType == 2)
    std::ranges::stable_sort(parts, std::greater<>(), &Part::distance);
  else if (VisRenderer_cl::s_EntitySorting != VisRenderer_cl::Sorting::None)
    GroupBy(parts, [](const Part& part) { return part.assignment.pass; });

  // The pairs must not be nested, so this method cannot be called while entity or mesh rendering
  // is already open.
  VisRenderLoopHelper_cl::BeginEntityRendering();
  EntityDrawer drawer;
  for (const Part& part : parts)
    drawer.Draw(*part.entity, part.assignment);
  VisRenderLoopHelper_cl::EndEntityRendering();
}

// Draws everything visible with the current techniques of its surfaces.
void VisionRenderLoop_cl::OnDoRenderLoop(void* /*userData*/)
{
  const VisionVisibilityCollector_cl* collector = VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector();
  // Clearing comes before the collector test, so a context without a collector still ends up with
  // clean targets instead of an old picture.
  VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_All);
  if (!collector)
    return;
  // Static geometry and entities of type 1 are all drawn before anything translucent, which then
  // blends over them. Within type 2, static geometry precedes entities, and the two are not sorted
  // against each other.
  for (const int passType : {1, 2})
  {
    DrawStaticGeometryShaders(collector->GetVisibleStaticGeometry(2), passType);
    DrawEntitiesShaders(collector->GetVisibleEntities(), -1, passType);
  }
}
