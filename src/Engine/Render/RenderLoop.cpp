#include "Engine/Render/RenderLoop.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/ScreenMask.h"
#include "Engine/Render/Shader.h"
#include "Engine/Render/ShaderGlobals.h"
#include "Engine/Render/Skinning.h"
#include "Engine/Render/SurfaceTextures.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/StaticMesh.h"

V_DEFINE_ABSTRACT_CLASS(IVisRenderLoop_cl, VisTypedEngineObject_cl, Vision::EngineModule);
V_DEFINE_CLASS(VisionRenderLoop_cl, IVisRenderLoop_cl, Vision::EngineModule);

// Markers and hooks

VPerformanceMarker::VPerformanceMarker(const char* name)
{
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
  if (hook == kHook_Gui)
    VisScreenMask_cl::DrawMasks(hook, hook);
  VRenderHookData data(&Vision::Callbacks.OnRenderHook, VisRenderContext_cl::GetCurrentContext(), hook);
  Vision::Callbacks.OnRenderHook.TriggerCallbacks(&data);
}

// Static geometry

namespace
{
// Submeshes with levels of detail show themselves between two distances from the camera.
bool IsInDetailRange(const VSubmeshData& submesh, const hkvVec3& center)
{
  if (submesh.levelOfDetail < 0)
    return true;
  const hkvVec3& eye = VisRenderContext_cl::GetCurrentContext()->GetLevelOfDetailCamera()->GetPosition();
  const float distance = (center - eye).GetLengthSquared();
  return (submesh.nearDistance <= 0.0f || distance >= submesh.nearDistance * submesh.nearDistance) &&
         (submesh.farDistance <= 0.0f || distance < submesh.farDistance * submesh.farDistance);
}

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

// Draws submeshes, of each only the pieces that the view sees.
class StaticGeometryDrawer
{
public:
  StaticGeometryDrawer() : m_Collector(VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector())
  {
    VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
    VShaderGlobals::SetFadeAlpha(1.0f);
  }

  void Draw(const VisStaticSubmeshInstance_cl& submesh, VCompiledShaderPass& pass)
  {
    VisStaticMeshInstance_cl* instance = submesh.GetMeshInstance();
    const VisSurface_cl* surface = submesh.GetSurface();
    const VisMeshBuffer_cl* buffer = VisMeshBuffer_cl::GetFromMesh(*instance->GetMesh());
    FindPieces(submesh, *buffer);
    if (m_Pieces.counts.empty() || !IsInDetailRange(submesh.GetSubmesh(), submesh.GetCenter()) ||
        pass.AskDrawCallback(VDrawnObject::Other, instance) == VDrawAnswer::Skip)
      return;
    VShaderGlobals::SetWorldMatrix(instance->GetTransform());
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
    const bool isInPlace = transform == hkvMat4();
    const bool isTested = m_Collector && chunks.size() > 1;
    for (const VisMeshBuffer_cl::Chunk& chunk : chunks)
      if (!isTested || m_Collector->CanSee(isInPlace ? chunk.box : chunk.box.GetTransformed(transform)))
        m_Pieces.Add(chunk);
  }

  const VisionVisibilityCollector_cl* m_Collector;
  VMeshDrawer::Ranges m_Pieces;
};

void SortByTechniqueAndMesh(VStaticGeometryList& geometry)
{
  std::ranges::sort(geometry, std::less<>(), [](const VisStaticSubmeshInstance_cl* submesh) {
    return std::pair<const void*, const void*>(submesh->GetSurface()->GetTechnique(),
                                               submesh->GetMeshInstance()->GetMesh());
  });
}
}

void VisionRenderLoop_cl::SetCustomTechniqueActive(VStaticGeometryList& geometry, int techniqueSlot)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::SetCustomTechniqueActive");
  bool hasSwitched = false;
  for (const VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    VisSurface_cl* surface = submesh->GetSurface();
    VCompiledTechnique* technique = surface->GetTechnique(techniqueSlot);
    if (!technique || technique == surface->GetTechnique())
      continue;
    surface->SetTechnique(technique);
    hasSwitched = true;
  }
  if (hasSwitched && VisRenderer_cl::s_StaticGeometrySorting != VisRenderer_cl::Sorting::None)
    SortByTechniqueAndMesh(geometry);
}

void VisionRenderLoop_cl::DrawStaticGeometryShaders(const VStaticGeometryList& geometry, int passType)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::DrawStaticGeometryShaders");
  StaticGeometryDrawer drawer;
  for (const VisStaticSubmeshInstance_cl* submesh : geometry)
  {
    const VCompiledTechnique* technique = submesh->GetSurface()->GetTechnique();
    if (technique && technique->GetPassType() == passType)
      for (const VSmartPtr<VCompiledShaderPass>& pass : technique->GetPasses())
        drawer.Draw(*submesh, *pass);
  }
}

void VisionRenderLoop_cl::DrawStaticGeometry(const VStaticGeometryList& geometry, VCompiledShaderPass& pass)
{
  StaticGeometryDrawer drawer;
  for (const VisStaticSubmeshInstance_cl* submesh : geometry)
    drawer.Draw(*submesh, pass);
}

// Entities

namespace
{
constexpr size_t kMaxAssignments = 1024;

void AddAssignments(std::vector<VShaderAssignment>& assignments, const VisBaseEntity_cl& entity, int techniqueSlot,
                    int passType)
{
  const int submeshCount = static_cast<int>(entity.GetMesh()->GetData().submeshes.size());
  for (int i = 0; i < submeshCount; ++i)
  {
    VisSurface_cl* surface = entity.GetSurface(i);
    const VCompiledTechnique* own = surface->GetTechnique(techniqueSlot);
    const VCompiledTechnique* technique = own ? own : surface->GetTechnique();
    if (!technique || technique->GetPassType() != passType)
      continue;
    const int passCount = own ? std::min(own->GetPassCount(), 1) : technique->GetPassCount();
    for (int pass = 0; pass < passCount && assignments.size() < kMaxAssignments; ++pass)
      assignments.push_back({i, surface, technique->GetPass(pass)});
  }
}

void BindBones(VisBaseEntity_cl& entity, VCompiledShaderPass& pass, bool isSkinned)
{
  const int sampler = pass.GetSamplerIndexByName(VShaderStage::Vertex, "BoneMatrices");
  if (sampler < 0)
    return;
  if (isSkinned)
    pass.BindTexture(VShaderStage::Vertex, sampler, VSkinningTextures::GetForEntity(entity));
  else if (!pass.GetSamplers(VShaderStage::Vertex)[static_cast<size_t>(sampler)].texture)
    pass.BindTexture(VShaderStage::Vertex, sampler, VSkinningTextures::GetForRest());
}
}

void RenderEntityWithShaders(VisBaseEntity_cl& entity, std::span<const VShaderAssignment> assignments)
{
  constexpr int kEntityElement = 271;  // of the engine
  const VProfilingScope scope(kEntityElement);
  if (!entity.GetMesh() || entity.GetOpacity() <= 0.0f)
    return;
  const VisMeshBuffer_cl* buffer = VisMeshBuffer_cl::GetFromMesh(*entity.GetMesh());
  const std::vector<VSubmeshData>& submeshes = entity.GetMesh()->GetData().submeshes;
  const hkvMat4 transform = entity.GetWorldTransform();
  bool hasLightGrid = false;
  VShaderGlobals::SetFadeAlpha(entity.GetOpacity());
  VMeshDrawer::Ranges pieces;
  for (const VShaderAssignment& assignment : assignments)
  {
    VCompiledShaderPass& pass = *assignment.pass;
    const VSubmeshData& submesh = submeshes[static_cast<size_t>(assignment.submesh)];
    const bool isHidden = assignment.submesh < 32 && !(entity.GetSubmeshVisibleBitmask() >> assignment.submesh & 1);
    if (isHidden || pass.AskDrawCallback(VDrawnObject::Entity, &entity) == VDrawAnswer::Skip ||
        !IsInDetailRange(submesh,
                         transform.TransformPoint(entity.GetMesh()->GetSubmeshBox(assignment.submesh).GetCenter())))
      continue;
    const bool isSkinned = pass.GetStreamMask() & kStream_Skinning && entity.HasBonesInWorld();
    VShaderGlobals::SetWorldMatrix(isSkinned ? hkvMat4() : transform);
    if (!hasLightGrid && pass.UsesLightGrid())
    {
      VShaderGlobals::SetLightGridColors(entity.GetLightGridColors());
      hasLightGrid = true;
    }
    if (!pass.Apply(&assignment.surface->m_State))
      continue;
    VSurfaceTextures{.surface = assignment.surface, .entity = &entity, .submesh = assignment.submesh}.Bind(pass);
    BindBones(entity, pass, isSkinned && entity.GetAnimConfig());
    pieces.Clear();
    for (const VisMeshBuffer_cl::Chunk& chunk : buffer->GetChunks(assignment.submesh))
      pieces.Add(chunk);
    VMeshDrawer::Draw(*buffer, pieces);
  }
}

void DrawEntityShaderPass(VisBaseEntity_cl& entity, VCompiledShaderPass& pass)
{
  if (!entity.GetMesh())
    return;
  std::vector<VShaderAssignment> assignments;
  for (int passType = 1; passType <= 2 && assignments.empty(); ++passType)
    AddAssignments(assignments, entity, -1, passType);
  for (VShaderAssignment& assignment : assignments)
    assignment.pass = &pass;
  RenderEntityWithShaders(entity, assignments);
}

void VisionRenderLoop_cl::DrawEntitiesShaders(const VEntityList& entities, int techniqueSlot, int passType)
{
  const VPerformanceMarker marker("VisionRenderLoop_cl::DrawEntitiesShaders");
  VEntityList sorted = entities;
  if (VisRenderer_cl::s_EntitySorting != VisRenderer_cl::Sorting::None)
    std::ranges::stable_sort(sorted, std::less<>(), &VisBaseEntity_cl::GetMesh);
  VisRenderLoopHelper_cl::BeginEntityRendering();
  std::vector<VShaderAssignment> assignments;
  for (VisBaseEntity_cl* entity : sorted)
  {
    assignments.clear();
    AddAssignments(assignments, *entity, techniqueSlot, passType);
    RenderEntityWithShaders(*entity, assignments);
  }
  VisRenderLoopHelper_cl::EndEntityRendering();
}

// The plain picture: everything visible with the techniques that its surfaces have at the moment.
void VisionRenderLoop_cl::OnDoRenderLoop(void* /*userData*/)
{
  const VisionVisibilityCollector_cl* collector = VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector();
  VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_All);
  if (!collector)
    return;
  for (const int passType : {1, 2})
  {
    DrawStaticGeometryShaders(collector->GetVisibleStaticGeometry(2), passType);
    DrawEntitiesShaders(collector->GetVisibleEntities(), -1, passType);
  }
}
