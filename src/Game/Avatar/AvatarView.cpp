/*
 * Ties the avatar to the camera: it picks the camera mode by speed, finds what lies in the middle
 * of the picture, runs the zoom with its focus and chooses the screen effect. Both rays work
 * across frames. A call does nothing until the last request is done, then reads its result, aims
 * it anew and queues it again, so the results lag behind the camera. The zoom goes on and off
 * through SetZoom, which changes field of view, focus and visibility together.
 */
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/Visions/SkillVision.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// Camera

CameraManager& Avatar::GetCamera()
{
  return VaelGame::Get()->GetCameraManager();
}

void Avatar::UpdateCameraModeForSpeed(float speed)
{
  constexpr std::array kModes{kCameraMode_Walk, kCameraMode_Run, kCameraMode_Sneak, kCameraMode_Stand,
                              kCameraMode_SneakStand};
  // Has the unit of the speed parameter. 0.51 itself still counts as walking, 0.6 as running;
  // sneaking ignores the limit.
  constexpr float kFastestWalk = 0.51f;
  CameraManager& camera = GetCamera();
  if (std::ranges::find(kModes, camera.GetCurrentModeId()) == kModes.end())  // another mode is active
    return;
  // Standing needs an exact zero. A tiny remainder of speed would select walking or sneaking.
  if (speed == 0.0f)
    camera.SwitchModeWithTarget(this, m_bSneaking ? kCameraMode_SneakStand : kCameraMode_Stand);
  else if (m_bSneaking)
    camera.SwitchModeWithTarget(this, kCameraMode_Sneak);
  else
    camera.SwitchModeWithTarget(this, speed <= kFastestWalk ? kCameraMode_Walk : kCameraMode_Run);
}

void Avatar::AttachCamera()
{
  CameraManager& camera = GetCamera();
  camera.SwitchModeWithTarget(this, kCameraMode_Walk);
  // The reset applies to the current mode, so the switch has to come first.
  if (CameraMode* mode = camera.GetCurrentMode())
    mode->ResetBehindTarget(0.0f, true);
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetStreamingReference(this);
}

// Finds the point in the middle of the picture. The result of the ray is available in a later frame.
void Avatar::UpdateCameraRay()
{
  constexpr uint32_t kAimMask = 0x1EFFFE;
  constexpr float kReach = 10000.0f;
  const VisContextCamera_cl* camera = GetMainCamera();
  // The request is in use until it is done, so it is neither read nor aimed anew before.
  if (!m_pCameraRay->m_IsDone || !camera)
    return;
  // After a miss, the last point that was hit stays valid.
  if (m_pCameraRay->m_HasHit)
    m_CameraLookAtHit = m_pCameraRay->m_Hit.point;
  const hkvVec3 end = camera->GetPosition() + camera->GetDirection() * kReach;
  m_pCameraRay->Aim(camera->GetPosition(), end);
  vPhysXModule::Get()->EnqueueRaycast(m_pCameraRay.get(), kAimMask);
}

// Zoom

void Avatar::SetZoom(bool on)
{
  m_bZoomed = on;
  // CameraManager::IsPlayerAiming takes any value but 0 as aiming, so the end of the zoom has to
  // write 0. An overwrite of 0.5 and a setting of 80 give 40.
  GetCamera().m_ZoomFieldOfView =
      on ? m_Properties.ZoomFovOverwrite * GetGameGlobals()->GetSettings().GetFloat("FOV.Fixed") : 0.0f;
  // ResetParameters brings back the default focus, which UpdateZoomFocus has overridden during the
  // zoom.
  if (on)
    m_pZoomRay->Reset();
  else
    GetCamera().ResetParameters();
  m_IsAlwaysVisible = on;
  VaelBaseEntity::SetVisible(!on);
}

void Avatar::EndZoom()
{
  if (m_bZoomed)
    SetZoom(false);
}

// Sets the camera's focus to what is in the middle of the picture.
void Avatar::UpdateZoomFocus()
{
  constexpr float kRayLength = 10000000.0f;
  if (!m_pZoomRay->m_IsDone)
    return;
  const GameConstants::Camera& constants = GetGameGlobals()->GetConstants().camera;
  if (m_pZoomRay->m_HasHit)
  {
    // Measured from where the ray began, not from where the camera is now. This has to happen
    // before Aim sets a new start.
    const float distance = m_pZoomRay->m_Start.GetDistanceTo(m_pZoomRay->m_Hit.point);
    // The depth grows linearly with the distance: with a factor of 0.5 and an offset of 100, a hit
    // at 400 gets a depth of 300. After a miss, the last focus stays.
    GetCamera().SetModeOverrides(constants.dof_zoom_depth_factor * distance + constants.dof_zoom_depth_offset, distance,
                                 constants.dof_zoom_blurradius);
  }
  const CameraMode* mode = GetCamera().GetCurrentMode();
  // Forward is the camera's x axis. The ray starts one unit ahead of the camera.
  const hkvVec3 direction = mode ? mode->GetCameraRotation() * hkvVec3(1, 0, 0) : hkvVec3(1, 0, 0);
  const hkvVec3 start = (mode ? mode->GetCameraPosition() : hkvVec3()) + direction;
  m_pZoomRay->Aim(start, start + direction * kRayLength, this);
  vPhysXModule::Get()->EnqueueRaycast(m_pZoomRay.get());
}

// Screen effect

static void SetSkillVisionMode(bool on, SkillVision::Mode mode)
{
  if (!on)
    return RemoveVision<SkillVision>();
  AddVision<SkillVision>();
  // Relies on AddVision having given each node its component, since the pointer is used untested.
  for (const InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
    node->FindExactComponent<SkillVision>()->SetMode(mode);
}

void Avatar::UpdateSkillVision()
{
  const SkillManager& skills = GetSkillManager();
  // The order is the priority, because the search stops at the first active entry: a teleport in
  // UV light shows the effect of the light.
  const std::pair<bool, SkillVision::Mode> modes[] = {{IsBurningInUvLight(), SkillVision::kMode_UvLight},
                                                      {m_bTeleporting, SkillVision::kMode_Teleport},
                                                      {m_bDashing, SkillVision::kMode_Dash},
                                                      {skills.IsSkillActive("speedbuff"), SkillVision::kMode_SpeedBuff},
                                                      {skills.IsSkillActive("shadow"), SkillVision::kMode_Shadow}};
  const auto* mode = std::ranges::find(modes, true, &std::pair<bool, SkillVision::Mode>::first);
  const bool isOn = mode != std::end(modes);
  // When no entry is active, the mode is just a filler, as the function returns before reading it.
  SetSkillVisionMode(isOn, isOn ? mode->second : SkillVision::kMode_Skill);
}
