#include "Game/Avatar/Camera/FreeCamera.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Game.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Entities/VaelStagePortal.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

static VWeakPtr<VisMouseCamera_cl> g_FreeCamera;

VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction)
{
  VisGame_cl::RemoveEntity(g_FreeCamera.Get());
  auto* camera = static_cast<VisMouseCamera_cl*>(VisGame_cl::CreateEntity("VisMouseCamera_cl", position));
  if (camera)
    camera->SetDirection(direction);
  else
    VisError_cl::Warning("Error creating mouse camera! VisMouseCamera_cl force linked?");
  g_FreeCamera = camera;
  return camera;
}

VisMouseCamera_cl* GetFreeCamera()
{
  return g_FreeCamera.Get();
}

VisObject3D_cl* GetViewCamera()
{
  return g_FreeCamera ? static_cast<VisObject3D_cl*>(g_FreeCamera.Get()) : GetMainCamera();
}

void OpenFreeCamera(const hkvVec3& position, const hkvVec3& direction)
{
  VaelGame::Get()->DetachPlayerCamera();
  CreateFreeMouseCamera(position, direction);
}

void CloseFreeCamera()
{
  if (!g_FreeCamera)
    return;
  VisGame_cl::RemoveEntity(g_FreeCamera.Get());
  VaelGame::Get()->AttachPlayerCamera();
}

void ToggleFreeCamera()
{
  const VisObject3D_cl* camera = GetMainCamera();
  if (g_FreeCamera)
    CloseFreeCamera();
  else
    OpenFreeCamera(camera->GetPosition(), camera->GetDirection());
}

// In the player's place

static hkvVec3 GetStartPosition()
{
  constexpr hkvVec3 kEyes(0, 0, 170);
  if (const VisObject3D_cl* start = ZoneSceneManager::GetStartPoint())
    return start->GetPosition() + kEyes;
  const ZoneResource* zone = ZoneSceneManager::Get()->GetCurrentZone();
  return zone ? zone->m_BoundingBox.GetCenter() : kEyes;
}

void OpenFreeCameraAtStart()
{
  const VisObject3D_cl* start = ZoneSceneManager::GetStartPoint();
  OpenFreeCamera(GetStartPosition(), start ? start->GetDirection() : hkvVec3(1, 0, 0));
}

void ApplyFreeCameraFieldOfView()
{
  const float degrees = GetGameGlobals()->GetSettings().GetFloat("FOV.Fixed");
  if (!g_FreeCamera || !(degrees > 0.0f))
    return;
  GetVaelApp()->m_FovX = degrees;
  GetVaelApp()->m_FovY = 0.0f;
}

void TeleportFreeCamera(const hkvVec3& position)
{
  if (!g_FreeCamera)
    return;
  g_FreeCamera->SetPosition(position);
  VisRenderContext_cl::GetMainContext()->GetCamera()->MarkTeleported();
  VaelStagePortal::OnReferenceTeleported();
}

// The free camera has no subject to focus on.
static void KeepEverythingSharp()
{
  if (const VaelApp* application = GetVaelApp())
    for (const InferredRenderingSystem* node : application->GetRendererNodes())
      if (auto* depthOfField = node->FindComponent<VaelOfField>())
        depthOfField->SetBlurParams({.blurRadius = 0.0f});
}

void FollowFreeCamera()
{
  constexpr float kPortalReach = 150.0f;  // so far behind a zone's border its stage portals decide
  if (g_FreeCamera)
    KeepEverythingSharp();
  ZoneSceneManager* manager = ZoneSceneManager::Get();
  if (!g_FreeCamera || !manager || !manager->GetCurrentZone() ||
      manager->GetStreamingReferenceSafe() != GetMainCamera())
    return;
  hkvAlignedBBox surroundings = manager->GetCurrentZone()->m_BoundingBox;
  surroundings.AddBoundary(kPortalReach);
  if (!surroundings.Contains(g_FreeCamera->GetPosition()))
    manager->EnterZone(manager->FindZoneAtPosition(g_FreeCamera->GetPosition()));
}

// Console

// Three NaN for none.
static hkvVec3 FindBeamTarget(const ConsoleArgs& args)
{
  if (args.GetCount() == 1)
    return GetStartPosition();
  if (args.GetCount() > 3)
    return {args.GetFloat(1), args.GetFloat(2), args.GetFloat(3)};
  const VisObject3D_cl* object = args.GetCount() == 2 ? FindObject3DByKey(args.GetString(1)) : nullptr;
  return object ? object->GetPosition() : hkvVec3::Unset();
}

// beam [<object> | <x> <y> <z> [<zone> [<child layer>]]]
static void Beam(const ConsoleArgs& args)
{
  ZoneSceneManager* manager = ZoneSceneManager::Get();
  if (!manager)
    return;
  SetStageChildLayer(args.GetString(4), args.GetString(5));
  if (VaelStageState* stage = args.GetCount() > 5 ? GetStageTable().GetStage(args.GetString(4)) : nullptr)
    stage->ApplyLayer();
  manager->EnterZone(manager->FindZoneByName(args.GetString(4)));
  const hkvVec3 target = FindBeamTarget(args);
  if (target.IsValid())
    TeleportFreeCamera(target);  // TODO(avatar): teleport the avatar instead, and reset the selection.
}

// As the command that leads there.
static void PrintPosition(const ConsoleArgs& args)
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  const VisObject3D_cl* object = args.GetCount() > 1 ? FindObject3DByKey(args.GetString(1)) : GetFreeCamera();
  if (!manager || !object)
    return;
  const hkvVec3& position = object->GetPosition();
  VString line = VFormat("beam %.2f %.2f %.2f", position.x, position.y, position.z);
  const auto* zone = static_cast<const ZoneResource*>(object->GetParentZone());
  if (const VaelStageState* stage = GetStageOfZone(zone ? zone : manager->GetCurrentZone()))
    line += " " + stage->GetName() + (stage->m_ChildLayer.IsEmpty() ? VString() : " " + stage->m_ChildLayer);
  DebugPrint("%s", line.AsChar());
}

// TODO(avatar): move "beam" and "pos" to the avatar's console records and make them act on the avatar.
void RegisterFreeCameraConsole()
{
  new ConsoleCommand("beam",
                     "Beam the avatar to a specific point. Pass the ObjectKey of a (loaded!) entity object or the "
                     "coordinates as three floats (separated by space).",
                     Beam);
  new ConsoleCommand("pos",
                     "Prints the position of the Avatar or any given object. Under Windows, it copies the position "
                     "into your clipboard.",
                     PrintPosition);
}
