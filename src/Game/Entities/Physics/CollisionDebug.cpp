/*
 * Draws outlines of the physics shapes and of the navigation mesh around the camera. The console
 * variables registered here sit on the static values that the drawing code reads.
 * DrawCollisionDebug is the entry point for each frame and leaves each kind of outline to its own
 * helper; both helpers use IsNearCamera to skip what is too far away.
 */
#include "Game/Entities/Physics/CollisionDebug.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/Console/ConsoleRecord.h"

static bool collision_showShapes = false;
static bool collision_showNavMesh = false;
static float collision_showDistance = 3000.0f;

void RegisterCollisionConsole()
{
  new ConsoleBoolVariable(collision_showShapes, "collision_showShapes", "draw the outlines of all collision shapes");
  new ConsoleBoolVariable(collision_showNavMesh, "collision_showNavMesh", "draw the navigation mesh");
  new ConsoleFloatVariable(collision_showDistance, "collision_showDistance",
                           "distance from the camera up to which outlines are drawn", 0.0f);
}

static bool IsNearCamera(const hkvVec3& point)
{
  return point.GetDistanceTo(VisRenderContext_cl::GetMainContext()->GetCamera()->GetPosition()) <=
         collision_showDistance;
}

static void DrawCollisionShapes(NxScene& scene)
{
  const float scale = scene.GetVisualizationScale();
  scene.SetVisualizationScale(1.0f);
  for (const auto& [points, color] : scene.getDebugRenderable().GetWireframe())
  {
    // A line is judged by its midpoint and dropped whole: with a limit of 3000, one from 2900 to
    // 3300 straight ahead has its middle at 3100 and is not drawn.
    if (IsNearCamera((points[0] + points[1]) * 0.5f))
      VDebugDraw::Line(points[0], points[1], color, true);
  }
  scene.SetVisualizationScale(scale);
}

static void DrawNavMeshEdges(const NavMeshContainer& mesh)
{
  constexpr VColorRef kBorderColor(255, 255, 255), kEdgeColor(255, 255, 255, 60);
  const hkvVec3 raise(0, 0, mesh.GetHeightOffset());
  for (const NavMeshNode& node : mesh.GetNodes())
  {
    if (!IsNearCamera(node.middle))
      continue;
    const auto& corners = node.vertices;
    // Edge k joins corner k to the next one, so edge 2 closes the triangle at corner 0. An edge
    // without a valid neighbour is a border of the mesh.
    for (size_t k = 0; k < 3; ++k)
      VDebugDraw::Line(corners[k] + raise, corners[(k + 1) % 3] + raise,
                       node.neighbours[k].IsValid() ? kEdgeColor : kBorderColor, true);
  }
}

void DrawCollisionDebug()
{
  if (collision_showShapes && vPhysXModule::Get())
    DrawCollisionShapes(*vPhysXModule::Get()->GetNxScene());
  VXaitMapNavmesh* navMesh = VXaitMapNavmeshResourceManager::GlobalManager().GetResourceByIndex(0);
  if (!navMesh)
    return;
  // Also called with false, so that the visibility is taken back once the variable is cleared.
  navMesh->SetNavmeshVisiblility(collision_showNavMesh);
  if (collision_showNavMesh)
    DrawNavMeshEdges(*navMesh->GetNavmeshContainer());
}
