/*
 * Draws debug views of the level and runs a small sound test, all controlled from the console.
 * RegisterAIWorldDisplays ties console variables to the globals below, and DrawAIWorldDisplays
 * reads these globals on each call, so a changed setting shows at the next draw. The sound test
 * takes two commands: one stores a receiver in g_SoundReceiver, the other sends a sound to it from
 * the camera's current place.
 */
#include "Game/AI/AIModuleDisplays.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/AI/World/SoundPropagationGraph.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <numeric>

namespace
{
int ai_drawNavMesh = 0;
float ai_drawNavMeshCameraDistance = 1500.0f;
int ai_drawPhysX = 0;
float ai_drawPhysXCameraDistance = 1500.0f;
bool ai_drawPortals = false;
// A console command line that is run at every draw while it is not empty. With "AI_EchoFrameNum",
// for example, it prints the frame counter each time.
VString ai_frameCmd;

struct
{
  hkvVec3 position;
  // Set by the first placement and never cleared, so the marker stays visible from then on;
  // placing again only moves it.
  bool isPlaced = false;
} g_SoundReceiver;

// Colours for the surface types of the navigation mesh. There are 27, and DrawNode wraps around:
// type 29 gets entry 2, the same green as type 2.
constexpr VColorRef kNodeColors[] = {
    {0, 0, 0},       {0, 0, 255},     {0, 255, 0},   {0, 255, 255},   {255, 0, 0},     {255, 0, 255}, {255, 255, 0},
    {255, 255, 255}, {0, 0, 127},     {0, 127, 0},   {0, 127, 127},   {0, 127, 255},   {0, 255, 127}, {127, 0, 0},
    {127, 0, 127},   {127, 0, 255},   {127, 127, 0}, {127, 127, 127}, {127, 127, 255}, {127, 255, 0}, {127, 255, 127},
    {127, 255, 255}, {255, 255, 127}, {255, 127, 0}, {255, 127, 127}, {255, 127, 255}, {255, 0, 127},
};

const VisContextCamera_cl& GetViewCamera()
{
  // Needs a main render context that has a camera; there is no fallback for either.
  return *VisRenderContext_cl::GetMainContext()->GetCamera();
}

bool IsNearView(const hkvVec3& point, float distance)
{
  return point.GetDistanceTo(GetViewCamera().GetPosition()) <= distance;
}

void DrawNode(const NavMeshNode& node, bool depthTest)
{
  const VColorRef color = kNodeColors[node.surfaceType % std::size(kNodeColors)];
  // The modulo closes the triangle: the edges run 0-1, 1-2 and 2-0.
  for (size_t k = 0; k < 3; ++k)
    VDebugDraw::Line(node.vertices[k], node.vertices[(k + 1) % 3], color, depthTest);
  VDebugDraw::Text(
      node.middle,
      FormatString("[%u:%u (%u)]", node.id.GetSectorIndex(), node.id.GetNodeIndex(), node.userValue).View(), color,
      depthTest);
}

void DrawNavMesh()
{
  // Mode 0 leaves the mesh null, so a display that is off costs only this test.
  const NavMeshContainer* mesh = ai_drawNavMesh ? GetSceneNavMesh() : nullptr;
  if (!mesh)
    return;
  for (const NavMeshNode& node : mesh->GetNodes())
  {
    // Only the middle of a node is measured, so a large node can vanish while one of its corners
    // is still close. Mode 1 hides lines behind walls, mode 2 draws them through everything.
    if (IsNearView(node.middle, ai_drawNavMeshCameraDistance))
      DrawNode(node, ai_drawNavMesh == 1);
  }
}

// Measures from the mean of the points, for shapes of one, two or three points alike. A line from
// x = 0 to x = 200 is judged by its middle at x = 100.
template <size_t Count>
bool IsShapeNearView(const std::array<hkvVec3, Count>& points)
{
  const hkvVec3 sum = std::accumulate(points.begin(), points.end(), hkvVec3());
  return IsNearView(sum * (1.0f / Count), ai_drawPhysXCameraDistance);
}

// The physics module collects its outlines only while this display is on.
void DrawPhysics()
{
  // Keeps the setting of the last call, so that the change from on to off can be noticed.
  static int previous = 0;
  // When the setting goes from 1 to 0, wasOn is still true for one call. That call gets past the
  // test below, sets the scale to 0 and returns; later calls leave at the test. Without it the
  // scene would keep its scale of 1 after the display is turned off.
  const bool wasOn = std::exchange(previous, ai_drawPhysX) != 0;
  NxScene* scene = vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
  if (!scene || (!wasOn && !ai_drawPhysX))
    return;
  scene->SetVisualizationScale(ai_drawPhysX ? 1.0f : 0.0f);
  if (!ai_drawPhysX)
    return;
  const bool depthTest = ai_drawPhysX == 1;
  const NxDebugRenderable shapes = scene->getDebugRenderable();
  for (const auto& [points, color] : shapes.lines)
  {
    if (IsShapeNearView(points))
      VDebugDraw::Line(points[0], points[1], color, depthTest);
  }
  for (const auto& [points, color] : shapes.triangles)
  {
    if (!IsShapeNearView(points))
      continue;
    for (size_t k = 0; k < 3; ++k)
      VDebugDraw::Line(points[k], points[(k + 1) % 3], color, depthTest);
  }
  for (const auto& [points, color] : shapes.points)
  {
    if (IsShapeNearView(points))
      GetDebugPrimitives().AddPoint(points[0], color, depthTest, 0.0f);
  }
}

void DrawPortals()
{
  const IVisSceneManager_cl* scene = ai_drawPortals ? Vision::GetSceneManager() : nullptr;
  if (!scene)
    return;
  for (const std::unique_ptr<VisVisibilityZone_cl>& zone : scene->GetVisibilityZones())
  {
    zone->DebugRender(0.5f);
    for (const VisPortal_cl* portal : zone->m_Portals)
    {
      portal->DebugRender();
      const hkvVec3 sum = std::accumulate(portal->m_Vertices.begin(), portal->m_Vertices.end(), hkvVec3());
      // Joins the middle of the portal to the middle of the zone that lists it, which shows which
      // zone a portal belongs to. A portal listed by two zones gets a line to each.
      GetDebugPrimitives().AddLine(sum * (1.0f / static_cast<float>(portal->m_Vertices.size())),
                                   zone->m_BoundingBox.GetCenter());
    }
  }
}

void DrawSoundReceiver()
{
  constexpr VColorRef kRed(255, 0, 0);
  if (!g_SoundReceiver.isPlaced)
    return;
  GetDebugPrimitives().AddObjectAABB(g_SoundReceiver.position, {8.0f, 8.0f, 8.0f}, kRed);
  GetDebugPrimitives().AddTextEx("test sound receiver", g_SoundReceiver.position, kRed);
}

hkvVec3 GetPointBeforeView()
{
  constexpr float kDistance = 50.0f;
  return GetViewCamera().GetPosition() + GetViewCamera().GetDirection() * kDistance;
}

void PlaceSoundReceiver()
{
  g_SoundReceiver = {GetPointBeforeView(), true};
  DebugPrint("placed test-sound receiver");
}

void SimulateSoundTravel()
{
  constexpr float kDrawDuration = 10.0f;  // seconds
  float distance = 0.0f;
  // The sound starts before the camera as it stands now, while the receiver stays where it was
  // placed. Moving the camera between two runs therefore tests different sources against the same
  // receiver.
  if (AISoundPropagationGraph::Get()->ComputeSoundPath(GetPointBeforeView(), g_SoundReceiver.position, &distance,
                                                       kDrawDuration))
    DebugPrint("sound traveled %f cm\n", distance);
  else
    DebugWarning("sound could not reach its receiver (prolly no path present)\n");
}
}

void RegisterAIWorldDisplays()
{
  // The variables write straight into the globals passed to them, so these must outlive the
  // console; being static, they do.
  new ConsoleIntVariable(ai_drawNavMesh, "ai_drawNavMesh",
                         "0 = don't draw, 1 = draw with z-buffer, 2 = draw withOUT z-buffer", 0, 2);
  new ConsoleFloatVariable(ai_drawNavMeshCameraDistance, "ai_drawNavMeshCameraDistance",
                           "skip nav-mesh nodes from being drawn if further away from the camera than this value",
                           0.0f);
  new ConsoleIntVariable(ai_drawPhysX, "ai_drawPhysX",
                         "0 = don't draw, 1 = draw with z-buffer, 2 = draw withOUT z-buffer", 0, 2);
  new ConsoleFloatVariable(ai_drawPhysXCameraDistance, "ai_drawPhysXCameraDistance",
                           "skip physX stuff from being drawn if further away from the camera than this value", 0.0f);
  new ConsoleBoolVariable(ai_drawPortals, "ai_drawPortals", "");
  new ConsoleStringVariable(ai_frameCmd, "ai_frameCmd", "");
  new ConsoleCommand("AI_PlaceTestSoundReciver", "", [](const ConsoleArgs&) { PlaceSoundReceiver(); });
  new ConsoleCommand("AI_SimulateSoundTravel", "", [](const ConsoleArgs&) { SimulateSoundTravel(); });
  new ConsoleCommand("AI_EchoFrameNum", "",
                     [](const ConsoleArgs&) { DebugPrint("%i", VaelGame::Get()->GetFrameCounter()); });
}

void DrawAIWorldDisplays()
{
  DrawNavMesh();
  DrawPhysics();
  DrawPortals();
  DrawSoundReceiver();
  if (!ai_frameCmd.IsEmpty())
    ExecuteCommandLine(ai_frameCmd.AsChar());
}
