#include "Game/Avatar/Camera/CameraManager.h"

#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Console/Settings/Settings.h"

// TODO(avatar): the modes, the update, the depth of field and the shakes.
CameraManager::CameraManager()
{
  UpdateSensitivity();
}

CameraManager::~CameraManager() = default;
void CameraManager::Init() {}
void CameraManager::Update(float /*seconds*/) {}

void CameraManager::StopHandheldManipulation()
{
  if (!m_IsPlayerCameraActive)
    return;
  m_IsPlayerCameraActive = false;
  ResetParameters();
  SetHandheldManipulation(0.0f, 0.0f);
}

// Modes

void CameraManager::SwitchMode(int modeId, VisObject3D_cl* /*target*/, const CameraBlend& /*blend*/)
{
  m_CurrentModeId = modeId;
}

void CameraManager::SwitchModeKeepTarget(int modeId)
{
  SwitchMode(modeId, m_CurrentMode ? m_CurrentMode->GetTarget() : nullptr, m_SwitchSmoothness);
}

hkvVec3 CameraManager::GetActiveModePosition() const
{
  return m_IsPlayerCameraActive && m_CurrentMode ? m_CurrentMode->GetCameraPosition() : hkvVec3();
}

bool CameraManager::LoadModesFile(const VString& /*path*/, bool /*reload*/)
{
  return false;
}

void CameraManager::ClearModes()
{
  m_CurrentModeId = kCameraMode_None;
  m_CurrentMode = nullptr;
}

// Player settings

void CameraManager::UpdateInvertY()
{
  m_IsInvertY = GetGameGlobals()->GetSettings().GetBool("Gameplay.invertcontrollery");
}

void CameraManager::UpdateSensitivity()
{
  const Settings& settings = GetGameGlobals()->GetSettings();
  m_ScalesSensitivityByZoom = settings.GetBool("Gameplay.ScaleSensitivityByZoom");
  m_SensitivityX = std::pow(4.0f, settings.GetFloat("Gameplay.x_sensitivity") - 1.0f);
  m_SensitivityY = std::pow(4.0f, settings.GetFloat("Gameplay.y_sensitivity") - 1.0f);
}

// Depth of field

void CameraManager::ResetParameters() {}
void CameraManager::SetModeOverrides(float /*focusDepth*/, float /*focusPoint*/, float /*blurRadius*/) {}
CameraManager::ViewParameters CameraManager::GetViewParameters() const
{
  return {};
}
void CameraManager::CopyViewParameters(const ViewParameters& /*parameters*/) {}
void CameraManager::SyncRenderContext() {}
void CameraManager::SetHandheldManipulation(float /*yawRate*/, float /*pitchRate*/) {}

bool GetDepthOfFieldParameters(float& /*focusPoint*/, float& /*focusDepth*/, float& /*blurRadius*/)
{
  return false;
}

// Shakes

void CameraManager::AddCameraShake(const CameraShake& /*shake*/, float /*rumbleFactor*/) {}
void CameraManager::ClearShakes() {}

void RegisterCameraConsole() {}
