/*
 * Runs a single free-flying camera that temporarily takes the place of the player's view. Opening
 * it detaches the player camera and switches off the avatar's gravity; closing it attaches the
 * camera again, returns to the avatar's zone and restores gravity. The functions share
 * g_FreeCamera, which is null while there is no such camera. FollowFreeCamera does the work of
 * each frame: it keeps the picture sharp and changes zones as the camera flies.
 */
#include "Game/Avatar/Camera/FreeCamera.h"

#include "Engine/Base/Error.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Game.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Entities/VaelStagePortal.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

// A weak pointer, so it also becomes null if something else removes the entity.
static VWeakPtr<VisMouseCamera_cl> g_FreeCamera;

VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction)
{
  VisGame_cl::RemoveEntity(g_FreeCamera.Get());
  auto* camera = static_cast<VisMouseCamera_cl*>(VisGame_cl::CreateEntity("VisMouseCamera_cl", position));
  if (camera)
    camera->SetDirection(direction);
  else
    VisError_cl::Warning("Error creating mouse camera! VisMouseCamera_cl force linked?");
  // Also stored after a failure, so that the other functions then find no free camera.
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
  VaelGame& game = *VaelGame::Get();
  game.DetachPlayerCamera();
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetStreamingReference(nullptr);  // null stands for the main camera
  if (game.m_Avatar && game.m_Avatar->GetController())
    game.m_Avatar->GetController()->SetControllerGravityEnabled(false);  // the floor under him may be unloaded
  CreateFreeMouseCamera(position, direction);
}

void CloseFreeCamera()
{
  if (!g_FreeCamera)
    return;
  VisGame_cl::RemoveEntity(g_FreeCamera.Get());
  // Forgotten before the player camera is attached, so that GetViewCamera returns the main camera
  // from here on.
  g_FreeCamera = {};
  VaelGame& game = *VaelGame::Get();
  game.AttachPlayerCamera();
  if (!game.m_Avatar)
    return;
  // The zone comes before gravity, because the floor under the avatar may have been unloaded
  // during the flight.
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->EnterZone(zones->FindZoneAtPosition(game.m_Avatar->GetPosition()));
  game.m_Avatar->RestoreControllerGravity();
}

void ToggleFreeCamera()
{
  const VisObject3D_cl* camera = GetMainCamera();
  if (g_FreeCamera)
    CloseFreeCamera();
  else
    OpenFreeCamera(camera->GetPosition(), camera->GetDirection());
}

// In the world

void ApplyFreeCameraFieldOfView()
{
  const float degrees = GetGameGlobals()->GetSettings().GetFloat("FOV.Fixed");
  if (g_FreeCamera && degrees > 0.0f)
    GetVaelApp()->RequestFieldOfView(degrees);
}

void PlaceFreeCamera(const hkvVec3& position, const hkvVec3& orientation)
{
  // The direction is only a placeholder, because the orientation set below replaces it.
  if (!g_FreeCamera)
    OpenFreeCamera(position, {1, 0, 0});
  g_FreeCamera->SetPosition(position);
  g_FreeCamera->SetOrientation(orientation);
  VisRenderContext_cl::GetMainContext()->GetCamera()->MarkTeleported();
  VaelStagePortal::OnReferenceTeleported();
}

// Switches the depth of field off, because the free camera has no target to focus on.
static void KeepEverythingSharp()
{
  if (const VaelApp* application = GetVaelApp())
    for (const InferredRenderingSystem* node : application->GetRendererNodes())
      if (auto* depthOfField = node->FindComponent<VaelOfField>())
        depthOfField->SetBlurParams({.blurRadius = 0.0f});
}

void FollowFreeCamera()
{
  // Within this distance behind a zone's border, stage portals control the zone changes.
  constexpr float kPortalReach = 150.0f;
  // Done before the zone checks, so that it also works where there is no current zone, and
  // repeated in each frame, so that blur set elsewhere in the meantime doesn't last.
  if (g_FreeCamera)
    KeepEverythingSharp();
  ZoneSceneManager* manager = ZoneSceneManager::Get();
  if (!g_FreeCamera || !manager || !manager->GetCurrentZone())
    return;
  // A copy, so that widening it leaves the zone's own box unchanged. If the box ends at x = 1000,
  // a camera at x = 1100 stays in the zone, and one at x = 1200 causes a change.
  hkvAlignedBBox surroundings = manager->GetCurrentZone()->m_BoundingBox;
  surroundings.AddBoundary(kPortalReach);
  if (!surroundings.Contains(g_FreeCamera->GetPosition()))
    manager->EnterZone(manager->FindZoneAtPosition(g_FreeCamera->GetPosition()));
}
