/*
 * Creates and removes a free-flying camera and answers which camera the world is seen through. The
 * camera entity is held through a weak pointer, so the getters and the toggle ask that pointer
 * whether one exists. A separate flag records whether the mouse capture is held, which keeps hold
 * and release in pairs.
 */
#include "Game/App/FreeCamera.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Game.h"
#include "Game/World/VaelGame.h"

#include <utility>

static VWeakPtr<VisMouseCamera_cl> g_FreeCamera;
static bool g_HoldsMouse = false;

VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction)
{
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

static VisObject3D_cl* GetMainCamera()
{
  return VisRenderContext_cl::GetMainContext()->GetCamera();
}

VisObject3D_cl* GetViewCamera()
{
  return g_FreeCamera ? g_FreeCamera.Get() : GetMainCamera();
}

void OpenFreeCamera(const hkvVec3& position, const hkvVec3& direction)
{
  // The player's camera lets go.
  CreateFreeMouseCamera(position, direction);
  // A second open finds the flag already set, so one close is enough to release the mouse.
  if (!std::exchange(g_HoldsMouse, true))
    VaelGame::Get()->HoldMouseCapture();
}

void CloseFreeCamera()
{
  VisGame_cl::RemoveEntity(g_FreeCamera.Get());
  // A camera made by CreateFreeMouseCamera alone leaves the flag unset, so nothing is released for
  // it.
  if (std::exchange(g_HoldsMouse, false))
    VaelGame::Get()->ReleaseMouseCapture();
  // The player's camera takes over again.
}

void ToggleFreeCamera()
{
  const VisObject3D_cl* camera = GetMainCamera();
  if (g_FreeCamera)
    CloseFreeCamera();
  else
    OpenFreeCamera(camera->GetPosition(), camera->GetDirection());
}
