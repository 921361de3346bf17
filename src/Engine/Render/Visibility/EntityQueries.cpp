/*
 * Finds out whether entities are hidden, by testing a box around each one against the depth buffer
 * or, when nothing is being drawn, with rays. Request marks an entity for the next Perform, which
 * runs the tests and clears the marks, so an entity must be requested again for each round. GPU
 * results arrive later; HasPassed collects them and until then repeats the previous answer.
 */
#include "Engine/Render/Visibility/EntityQueries.h"

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/ShaderProgram.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"

namespace
{
// Boundary added to the tested box, in near-plane distances. The near plane would cut a smaller box open, and the
// entity itself would hide a tight one.
constexpr float kMargin = 2.0f;

constexpr const char* kVertexText = R"(
layout(location=0) in vec3 Position;
uniform mat4 BoxToClip;
void main()
{
  gl_Position = BoxToClip * vec4(Position, 1);
})";
constexpr const char* kPixelText = "void main(){}";

// Draws boxes without changing colours or depth.
class BoxDrawer
{
public:
  // Sets the state and program that Draw relies on, so nothing may change them between the two.
  // The program and the cube are shared by all drawers and are made again together once the
  // program is no longer alive.
  explicit BoxDrawer(const VisRenderContext_cl& context)
      : m_WorldToClip(context.GetProjectionMatrix() * context.GetCamera()->GetWorldMatrix())
  {
    static std::unique_ptr<VShaderProgram> program;
    static VSmartPtr<VisMeshBuffer_cl> cube;
    if (!program || !program->IsAlive())
    {
      constexpr VShaderText vertexTexts[] = {{kVertexText, "EntityQueries.vertex"}};
      constexpr VShaderText pixelTexts[] = {{kPixelText, "EntityQueries.pixel"}};
      program = VShaderProgram::Create("EntityQueries", vertexTexts, pixelTexts);
      cube = MakeCube();
    }
    m_Program = program.get();
    m_Cube = cube;
    VGraphicsState state;
    state.blend.writtenTargets = 0;
    state.depthStencil.depthTest = true;
    VGraphics::SetState(state);
    m_Program->Use();
  }

  void Draw(const hkvAlignedBBox& box) const
  {
    const hkvVec3 size = box.GetExtent();
    // Scales the unit cube to the box and moves it to the minimum corner. For a box from x = 2 to
    // x = 5, the corner at x = 1 lands at 1 * 3 + 2 = 5.
    const hkvMat4 placement(hkvMat3({size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}), box.m_vMin);
    glUniformMatrix4fv(m_Program->FindUniform("BoxToClip"), 1, GL_FALSE, (m_WorldToClip * placement).m);
    VMeshDrawer::Draw(*m_Cube);
  }

private:
  static VSmartPtr<VisMeshBuffer_cl> MakeCube()
  {
    VSimpleVertex vertices[8];
    // The bits of i are the coordinates: corner 5, binary 101, is (1, 0, 1).
    for (int i = 0; i < 8; ++i)
      vertices[i].position = {static_cast<float>(i & 1), static_cast<float>(i >> 1 & 1), static_cast<float>(i >> 2)};
    // Two triangles for each side. Opposite sides wind the same way, so back-face culling would
    // remove the wrong ones.
    constexpr uint32_t indices[] = {0, 1, 3, 0, 3, 2, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                                    2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 3, 7, 1, 7, 5};
    return VisMeshBuffer_cl::Create(vertices, indices);
  }

  hkvMat4 m_WorldToClip;
  const VShaderProgram* m_Program;
  const VisMeshBuffer_cl* m_Cube;
};

// Answers an occlusion query without the GPU: true if a ray from the camera reaches the box at one of 27 points.
bool IsReachedByRays(const VisRenderContext_cl& context, const hkvAlignedBBox& box)
{
  if (!context.GetViewFrustum().Overlaps(box))
    return false;
  const hkvVec3& eye = context.GetCamera()->GetPosition();
  // Slightly less than half the size keeps the points inside the box: 4.9 from the centre if it is
  // 10 wide.
  const hkvVec3 step = box.GetExtent() * 0.49f;
  constexpr float kOffsets[] = {0.0f, 1.0f, -1.0f};
  for (int i = 0; i < 27; ++i)
  {
    // Reads i as three base-3 digits: 5 gives the offsets -1, 1, 0. The centre comes first, as i =
    // 0.
    const hkvVec3 offset(kOffsets[i % 3] * step.x, kOffsets[i / 3 % 3] * step.y, kOffsets[i / 9] * step.z);
    VisTraceLineInfo_t hit;
    // A ray that is stopped still counts if the hit lies within the box.
    if (VisCollisionToolkit_cl::TraceStaticMeshes(eye, box.GetCenter() + offset, hit) || box.Contains(hit.point))
      return true;
  }
  return false;
}
}

VEntityQueries::Query* VEntityQueries::Find(const VisBaseEntity_cl* entity)
{
  for (const std::unique_ptr<Query>& query : m_Queries)
    if (query->entity.Get() == entity)
      return query.get();
  return nullptr;
}

void VEntityQueries::Request(VisBaseEntity_cl* entity)
{
  // Find would match null with a query whose entity no longer exists.
  if (!entity)
    return;
  if (Query* query = Find(entity))
    query->isRequested = true;
  else
    m_Queries.emplace_back(new Query)->entity = VWeakPtr<VisBaseEntity_cl>(entity);
}

void VEntityQueries::Perform()
{
  // Dropping a query also discards its pending result, and HasPassed then returns true for the
  // entity.
  std::erase_if(m_Queries, [](const std::unique_ptr<Query>& query) { return !query->isRequested || !query->entity; });
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  if (m_Queries.empty() || !context)
    return;
  const VPerformanceMarker marker("Occlusion queries");
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  context->GetClipPlanes(nearPlane, farPlane);
  std::optional<BoxDrawer> drawer;
  if (VVideoDevice::IsDrawing())
    drawer.emplace(*context);
  for (const std::unique_ptr<Query>& query : m_Queries)
  {
    query->isRequested = false;
    hkvAlignedBBox box = query->entity->GetVisibilityBoundingBox();
    // With a near plane at 0.1, the boundary is 0.2.
    box.AddBoundary(nearPlane * kMargin);
    if (box.Contains(context->GetCamera()->GetPosition()))
      query->hasPassed = true;
    else if (!drawer)
      query->hasPassed = IsReachedByRays(*context, box);
    else if (!query->counter.IsInProgress() && query->counter.Begin())
    {
      drawer->Draw(box);
      query->counter.End();
    }
  }
}

bool VEntityQueries::HasPassed(const VisBaseEntity_cl* entity)
{
  Query* query = Find(entity);
  // An entity without a query counts as visible, so nothing disappears for lack of a test.
  if (!query)
    return true;
  int pixels = 0;
  if (query->counter.TakeResult(pixels))
    query->hasPassed = pixels > 0;
  return query->hasPassed;
}
