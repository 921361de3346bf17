/*
 * Moves the main camera by the player's current camera mode and adds focus, fading, shakes and
 * zoom around it. Update is the path of a frame: it takes back the last shake, lets the mode
 * advance and write the main camera, then fades, shakes again and smooths the field of view. A
 * mode moves the camera only while m_IsPlayerCameraActive is set and SwitchMode has found an entry
 * in m_Modes, which owns the modes; m_CurrentMode merely points there. Init has to precede Update,
 * since it allocates the profiling elements and loads the modes.
 */
#include "Game/Avatar/Camera/CameraManager.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

static bool camera_reloadEveryFrame = false;
// Makes MovesMainCamera return false: the mode neither advances nor writes the main camera, while
// fading and shakes still run.
static bool camera_forceFakeHandheldManipulation = false;

void RegisterCameraConsole()
{
  new ConsoleBoolVariable(camera_reloadEveryFrame, "camera_reloadEveryFrame", "Reload CameraModes.xml every frame");
  new ConsoleBoolVariable(camera_forceFakeHandheldManipulation, "camera_forceFakeHandheldManipulation",
                          "Enable fake handheld manipulation even in normal player controled camera mode.");
}

// Life

static CameraModeType ChooseModeType()
{
  const bool isHeadMounted = GetVaelApp() && GetVaelApp()->GetRenderSetup().IsActive() &&
                             GetVaelApp()->GetRenderSetup().m_DisplayModeNumber == kHeadMountedMode;
  return isHeadMounted ? CameraModeType::HeadMounted : CameraModeType::Orbit;
}

CameraManager::CameraManager() : m_CurrentType(ChooseModeType())
{
  UpdateSensitivity();
}

// Defined here because unique_ptr needs the complete CameraMode to delete it, and the header only
// declares that class.
CameraManager::~CameraManager() = default;

void CameraManager::Init()
{
  // Update relies on the offsets 1 and 3, and GetCollisionProfilingElement on 2, so a new layout
  // has to be changed there too.
  m_FirstProfilingElement = VisProfiling_cl::AllocateElements(4);
  const int update = m_FirstProfilingElement, motion = update + 1;
  VisProfiling_cl::AddGroup("CameraManager", {{"Update", update},
                                              {"Pos/Ori calculation", motion, update},
                                              {"Collision avoidance", GetCollisionProfilingElement(), motion},
                                              {"Camera smoothing", update + 3, update}});
  if (!LoadModesFile("CameraManager/CameraModes.xml", false))
    CreateDefaultModes();
  SyncRenderContext();
  ResetParameters();
  PushDepthOfField(m_DefaultFocus);
  UpdateInvertY();
}

void CameraManager::TakeOver()
{
  if (m_IsPlayerCameraActive)
    return;
  m_IsPlayerCameraActive = true;
  ResetParameters();
}

void CameraManager::StopHandheldManipulation()
{
  if (!m_IsPlayerCameraActive)
    return;
  m_IsPlayerCameraActive = false;
  // With the flag cleared, Update no longer smooths the field of view, so the rest of the change
  // has to happen here.
  FinishFieldOfView();
  ResetParameters();
  SetHandheldManipulation(0.0f, 0.0f);
}

// The initializer reads the flag before the body clears it. Pauses can therefore be nested: an
// inner one records false and leaves the camera off when it ends.
PlayerCameraPause::PlayerCameraPause() : m_WasActive(VaelGame::Get()->GetCameraManager().m_IsPlayerCameraActive)
{
  VaelGame::Get()->GetCameraManager().StopHandheldManipulation();
}

PlayerCameraPause::~PlayerCameraPause()
{
  VaelGame* game = VaelGame::Get();
  if (m_WasActive && game && !game->IsBlocked(BlockKind::CameraManager))
    game->GetCameraManager().TakeOver();
}

// Modes

void CameraManager::SwitchMode(int modeId, VisObject3D_cl* target, const CameraBlend& blend)
{
  V_ASSERT_MAIN_THREAD();
  // A repeated request must not restart the blend. An undefined mode has no target to compare, so
  // its number alone decides.
  if (modeId == m_CurrentModeId && (!m_CurrentMode || m_CurrentMode->GetTarget() == target))
    return;
  m_CurrentType = ChooseModeType();
  CameraMode* previous = m_CurrentMode;
  m_CurrentModeId = modeId;
  m_CurrentMode = FindMode({m_CurrentType, modeId});
  if (m_CurrentMode)
    m_CurrentMode->SetTarget(target);
  // The new target is already set, because TakeOverFromCamera may snap to it. CopyFrom compares
  // the targets of both modes, so the previous one loses its target only afterwards. A mode that
  // merely gets another target skips this block.
  if (m_CurrentMode && m_CurrentMode != previous)
  {
    m_CurrentMode->TakeOverFromCamera();
    if (previous)
      m_CurrentMode->CopyFrom(*previous);
  }
  if (previous && previous != m_CurrentMode)
    previous->SetTarget(nullptr);
  if (!m_CurrentMode)
    StopHandheldManipulation();
  m_Blend = blend;
}

void CameraManager::SwitchModeKeepTarget(int modeId)
{
  SwitchMode(modeId, m_CurrentMode ? m_CurrentMode->GetTarget() : nullptr, m_SwitchSmoothness);
}

CameraMode* CameraManager::FindMode(const ModeKey& key) const
{
  const auto entry = m_Modes.find(key);
  return entry != m_Modes.end() ? entry->second.get() : nullptr;
}

hkvVec3 CameraManager::GetActiveModePosition() const
{
  return m_IsPlayerCameraActive && m_CurrentMode ? m_CurrentMode->GetCameraPosition() : hkvVec3();
}

hkvVec3 CameraManager::GetSteeringDirection() const
{
  const VisObject3D_cl* camera = GetMainCamera();
  const hkvVec3 seen = camera ? camera->GetDirection() : hkvVec3(1, 0, 0);
  return Flatten(seen).GetNormalized();
}

// Player settings

void CameraManager::UpdateInvertY()
{
  m_IsInvertY = GetGameGlobals()->GetSettings().GetBool("Gameplay.invertcontrollery");
}

// Players may write any number into the settings file. Huge factors would make the camera's angles infinite.
void CameraManager::UpdateSensitivity()
{
  constexpr float kLimit = 10.0f;
  const Settings& settings = GetGameGlobals()->GetSettings();
  // Turns a setting into a power of four: 1 gives 1, 2 gives 4 and 0.5 gives 0.5. The clamp keeps
  // the exponent between -11 and 9.
  const auto getFactor = [&](const char* key) {
    return std::pow(4.0f, std::clamp(settings.GetFloat(key), -kLimit, kLimit) - 1.0f);
  };
  m_ScalesSensitivityByZoom = settings.GetBool("Gameplay.ScaleSensitivityByZoom");
  m_SensitivityX = getFactor("Gameplay.x_sensitivity");
  m_SensitivityY = getFactor("Gameplay.y_sensitivity");
}

// Frame

bool CameraManager::MovesMainCamera() const
{
  return m_IsPlayerCameraActive && m_CurrentMode && !camera_forceFakeHandheldManipulation;
}

void CameraManager::Update(float seconds)
{
  constexpr float kFollowTolerance = 30.0f;
  V_ASSERT_MAIN_THREAD();
  V_ASSERT(seconds >= 0.0f);
  if (m_StaysBehindTarget && m_CurrentMode)
    m_CurrentMode->ResetBehindTarget(kFollowTolerance, false);
  if (camera_reloadEveryFrame)
    LoadModesFile(m_LoadedFile, true);
  const VProfilingScope profiling(m_FirstProfilingElement);
  UpdateDepthOfField(seconds);
  UpdateShakes(seconds);
  VisContextCamera_cl* camera = GetMainCamera();
  TakeBackShake();
  // Has to be read before the mode turns the camera, or the direction before this frame's turn
  // would be lost.
  const hkvVec3 previousDirection = camera ? camera->GetDirection() : hkvVec3();
  if (MovesMainCamera())
  {
    const VProfilingScope motion(m_FirstProfilingElement + 1);
    UpdateSwitchBlend(seconds);
    // Falls back to the current duration in the first frame and after a frame of zero length.
    m_CurrentMode->Advance(m_Blend, m_LastFrameTime > 0.0f ? m_LastFrameTime : seconds);
    m_CurrentMode->ApplyToMainCamera();
  }
  FadeTarget(seconds);
  FadeObstacles(seconds);
  m_LastFrameTime = seconds;
  ShakeMainCamera();
  if (MovesMainCamera() && seconds > 0.0f)
  {
    const VProfilingScope smoothing(m_FirstProfilingElement + 3);
    UpdateMotionDepthOfField(previousDirection, seconds);
    UpdateFieldOfView(seconds);
  }
}

void CameraManager::UpdateSwitchBlend(float seconds)
{
  // Also covers a time of 0, so the division below always has a positive remaining time. With 1.5
  // s left, a factor of 0.2 and a frame of 0.1 s, 1.4 s remain and the factor grows by 0.8 * 0.5 *
  // 0.1 / 1.4 to about 0.229. The last frame sets it to 1.
  const bool isOver = seconds >= m_Blend.time;
  m_Blend.time = isOver ? 0.0f : m_Blend.time - seconds;
  for (float* value : {&m_Blend.distance, &m_Blend.height, &m_Blend.side})
    *value = isOver ? 1.0f : std::min(*value + (1.0f - *value) * 0.5f * seconds / m_Blend.time, 1.0f);
}

// Requests the normal field of view at once. Otherwise the next camera would start with a part of the last zoom.
void CameraManager::FinishFieldOfView()
{
  if (GetVaelApp() && m_CurrentMode && m_ZoomFieldOfView == 0.0f)
    GetVaelApp()->RequestFieldOfView(m_CurrentMode->GetFieldOfView());
}

void CameraManager::UpdateFieldOfView(float seconds)
{
  VaelApp* application = GetVaelApp();
  if (!application)
    return;
  const float target = m_ZoomFieldOfView != 0.0f ? m_ZoomFieldOfView : m_CurrentMode->GetFieldOfView();
  // The clamp lets a long frame end at the target instead of beyond it. With a smoothness of 0.5
  // and 0.02 s, the share is 0.01, so 60 degrees move to 60.2 on the way to 80.
  const float share = std::clamp(m_CurrentMode->Smoothness * seconds, 0.0f, 1.0f);
  application->RequestFieldOfView(std::lerp(application->GetRequestedFieldOfView().x, target, share));
}
