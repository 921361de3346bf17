/*
 * Blends the depth of field and shakes the main camera. Two sets of focus values approach their
 * targets, one by default or for the zoom and one for fast turns, and m_MotionWeight mixes them
 * before they go to the renderer nodes. UpdateMotionDepthOfField derives this weight and the
 * blur's direction from the camera's turn. ShakeMainCamera notes the view before and after the
 * shake, and TakeBackShake needs both to undo it. Values that aren't finite are kept out of the
 * focus targets.
 */
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>

// Depth of field

static constexpr float DepthOfFieldParams::*kFocusValues[] = {
    &DepthOfFieldParams::nearFocus,        &DepthOfFieldParams::focusPoint,  &DepthOfFieldParams::focusDepth,
    &DepthOfFieldParams::focusDepthSecond, &DepthOfFieldParams::blurRadius,  &DepthOfFieldParams::blurScaleX,
    &DepthOfFieldParams::blurScaleY,       &DepthOfFieldParams::blurOffsetX, &DepthOfFieldParams::blurOffsetY};

// Blends just the members listed in kFocusValues, so a new member has to be added there, too. With
// a share of 0.25, the values 100 and 200 give 125.
static DepthOfFieldParams BlendFocus(const DepthOfFieldParams& from, const DepthOfFieldParams& to, float share)
{
  DepthOfFieldParams result;
  for (const auto value : kFocusValues)
    result.*value = std::lerp(from.*value, to.*value, share);
  return result;
}

// Keeps the old value if the new one is infinite or not a number. The blend starts from its own
// last result, so such a value would spread into later frames.
static void SetIfFinite(float& value, float newValue)
{
  if (std::isfinite(newValue))
    value = newValue;
}

static constexpr float kNearFocusShare = 0.2f;  // fraction of the distance to the focus point

// Changes the targets only. UpdateDepthOfField then moves the visible focus there over several
// frames.
void CameraManager::ResetParameters()
{
  const GameConstants::Camera& constants = GetGameGlobals()->GetConstants().camera;
  SetIfFinite(m_TargetDefaultFocus.nearFocus, kNearFocusShare * constants.dof_default_focuspoint);
  SetIfFinite(m_TargetDefaultFocus.focusPoint, constants.dof_default_focuspoint);
  SetIfFinite(m_TargetDefaultFocus.focusDepth, constants.dof_default_focusdepth);
  SetIfFinite(m_TargetDefaultFocus.focusDepthSecond, constants.dof_default_focusdepthsecond);
  SetIfFinite(m_TargetDefaultFocus.blurRadius, constants.dof_default_blurradius);
}

void CameraManager::SetModeOverrides(float focusDepth, float focusPoint, float blurRadius)
{
  constexpr float kSecondDepthFactor = 4.0f;
  // The three values are taken together or not at all, so the target is never a mixture of two
  // focuses.
  if (!std::isfinite(focusDepth) || !std::isfinite(focusPoint) || !std::isfinite(blurRadius))
    return;
  m_TargetDefaultFocus.nearFocus = kNearFocusShare * focusPoint;
  m_TargetDefaultFocus.focusPoint = focusPoint;
  m_TargetDefaultFocus.focusDepth = focusDepth;
  // A finite depth can still overflow when it is multiplied, so the product needs its own test.
  SetIfFinite(m_TargetDefaultFocus.focusDepthSecond, kSecondDepthFactor * focusDepth);
  m_TargetDefaultFocus.blurRadius = blurRadius;
}

CameraViewParameters CameraManager::GetViewParameters() const
{
  // Returns the targets, not the blended values of the moment. They are matched by position, so
  // their order has to follow the members of CameraViewParameters.
  return {m_TargetMotionFocus.nearFocus,
          m_TargetMotionFocus.focusPoint,
          m_TargetMotionFocus.focusDepth,
          m_TargetMotionFocus.focusDepthSecond,
          m_MotionSpeedMax,
          m_MotionBlurScale,
          m_MotionBlurOffsetScale};
}

void CameraManager::CopyViewParameters(const CameraViewParameters& parameters)
{
  SetIfFinite(m_TargetMotionFocus.nearFocus, parameters.nearFocus);
  SetIfFinite(m_TargetMotionFocus.focusPoint, parameters.focusPoint);
  SetIfFinite(m_TargetMotionFocus.focusDepth, parameters.focusDepth);
  SetIfFinite(m_TargetMotionFocus.focusDepthSecond, parameters.focusDepthSecond);
  m_MotionSpeedMax = parameters.speedMax;
  m_MotionBlurScale = parameters.blurScale;
  m_MotionBlurOffsetScale = parameters.blurOffsetScale;
}

void CameraManager::SyncRenderContext()
{
  constexpr float kMotionBlurRadius = 32.0f;
  const GameConstants::Camera& constants = GetGameGlobals()->GetConstants().camera;
  // The radius isn't part of CameraViewParameters, so it is set separately.
  m_TargetMotionFocus.blurRadius = kMotionBlurRadius;
  CopyViewParameters({kNearFocusShare * constants.dof_motion_focuspoint, constants.dof_motion_focuspoint,
                      constants.dof_motion_focusdepth, constants.dof_motion_focusdepthsecond,
                      constants.dof_motion_speedmax_degsec, constants.dof_motion_blurscale,
                      constants.dof_motion_bluroffsetscale});
}

// Expects the rates as shares of m_MotionSpeedMax. The scale depends on the amount of the turn
// alone, while the offset also keeps its direction: before the factors, a yaw rate of -0.5 gives a
// scale of 0.5 and an offset of -0.5.
void CameraManager::SetHandheldManipulation(float yawRate, float pitchRate)
{
  const hkvVec2 scale =
      hkvVec2(std::clamp(std::abs(yawRate), 0.01f, 1.0f), std::clamp(std::abs(pitchRate), 0.01f, 1.0f)) *
      m_MotionBlurScale;
  const hkvVec2 offset =
      hkvVec2(std::clamp(yawRate, -1.0f, 10.0f), std::clamp(-pitchRate, -1.0f, 10.0f)) * m_MotionBlurOffsetScale;
  // Clamping doesn't remove a value that isn't a number, so the products are tested. Both axes are
  // taken together, or the blur would combine an old value with a new one.
  if (std::isfinite(scale.x) && std::isfinite(scale.y))
  {
    m_TargetMotionFocus.blurScaleX = scale.x;
    m_TargetMotionFocus.blurScaleY = scale.y;
  }
  if (std::isfinite(offset.x) && std::isfinite(offset.y))
  {
    m_TargetMotionFocus.blurOffsetX = offset.x;
    m_TargetMotionFocus.blurOffsetY = offset.y;
  }
}

void CameraManager::PushDepthOfField(const DepthOfFieldParams& focus)
{
  if (!GetVaelApp())
    return;
  // Nodes without this component are skipped.
  for (const InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
    if (auto* depthOfField = node->FindComponent<VaelOfField>())
      depthOfField->SetBlurParams({focus.nearFocus,
                                   focus.focusPoint,
                                   focus.focusDepth,
                                   focus.focusDepthSecond,
                                   focus.blurRadius,
                                   {focus.blurScaleX, focus.blurScaleY},
                                   {focus.blurOffsetX, focus.blurOffsetY}});
}

// Reads the values from the main renderer node. If it returns false, the arguments are unchanged.
bool GetDepthOfFieldParameters(float& focusPoint, float& focusDepth, float& blurRadius)
{
  const InferredRenderingSystem* node = GetVaelApp() ? GetVaelApp()->GetRenderSetup().GetMainRendererNode() : nullptr;
  const auto* depthOfField = node ? node->FindComponent<VaelOfField>() : nullptr;
  if (!depthOfField)
    return false;
  focusPoint = depthOfField->FocusPoint;
  focusDepth = depthOfField->FocusDepth;
  blurRadius = depthOfField->BlurRadius;
  return true;
}

void CameraManager::UpdateDepthOfField(float seconds)
{
  constexpr float kDefaultRate = 10.0f, kMotionRate = 20.0f;  // per second
  // Each frame covers a share of the remaining way. In a frame of 0.05 seconds, the default focus
  // goes half of it and the motion focus all of it; the clamp keeps longer frames from
  // overshooting.
  m_DefaultFocus = BlendFocus(m_DefaultFocus, m_TargetDefaultFocus, std::clamp(seconds * kDefaultRate, 0.0f, 1.0f));
  m_MotionFocus = BlendFocus(m_MotionFocus, m_TargetMotionFocus, std::clamp(seconds * kMotionRate, 0.0f, 1.0f));
  PushDepthOfField(BlendFocus(m_DefaultFocus, m_MotionFocus, m_MotionWeight));
}

// Reduces the depth of field and blurs the picture along the turn while the camera turns fast.
void CameraManager::UpdateMotionDepthOfField(const hkvVec3& previousDirection, float seconds)
{
  constexpr float kRiseRate = 3.3333333f;  // per second; the weight falls at once
  const VisContextCamera_cl* camera = GetMainCamera();
  if (!m_HasMotionDepthOfField || !camera)
    return;
  const hkvVec3 direction = camera->GetDirection();
  const float angle = previousDirection.GetAngleBetween(direction);
  m_AngularSpeed = std::abs(angle / seconds);
  // Half of the maximum speed asks for a weight of 0.5, and anything above the maximum for 1.
  const float wantedWeight = std::clamp(m_AngularSpeed / m_MotionSpeedMax, 0.0f, 1.0f);
  const float rise = std::max(wantedWeight - m_MotionWeight, 0.0f);
  // A rise takes several frames: from 0 towards 0.5, a frame of 0.03 seconds covers a tenth of the
  // way and gives 0.05.
  m_MotionWeight = rise > 0.0f ? m_MotionWeight + rise * std::clamp(seconds * kRiseRate, 0.0f, 1.0f) : wantedWeight;

  // The cross product is the axis that turns the old direction into the new one. As nothing but
  // the directions counts, a camera that merely rolls causes no blur.
  const hkvVec3 axis = previousDirection.Cross(direction).GetNormalized();
  hkvVec3 turn;  // yaw, pitch, roll in radians
  // The function writes roll, pitch and yaw in this order, hence the reversed members.
  hkvEulerUtil::ConvertMat3ToEuler_Rad(hkvMat3(hkvQuat::FromAxisAndAngle(axis, angle)), turn.z, turn.y, turn.x);
  // Turns radians per frame into a share of the maximum speed: 0.01 radians in 0.02 seconds are
  // about 29 degrees per second, or 0.29 of a maximum of 100.
  const float scale = kDegreesPerRadian / seconds / m_MotionSpeedMax;
  SetHandheldManipulation(turn.x * scale, turn.y * scale);
}

// Shakes

void CameraManager::AddCameraShake(const CameraShake& shake, float rumbleFactor)
{
  // While a shake is running, a new one is dropped together with its rumble, so shakes don't pile
  // up.
  if (!m_Shakes.empty())
    return;
  // A shake meant for the player's camera alone doesn't rumble while another camera is active.
  if (rumbleFactor > 0.0f && (!shake.isPlayerCameraOnly || m_IsPlayerCameraActive))
    RumblePad(shake, rumbleFactor);
  m_Shakes.push_back({shake, shake.duration});
}

void CameraManager::RumblePad(const CameraShake& shake, float factor)
{
  constexpr float kStrengthPerDegree = 25000.0f, kMaxStrength = 65000.0f, kFrequency = 0.1f;
  // The duration is in milliseconds.
  const float seconds = shake.duration * factor * 0.001f;
  // A roll limit of 2 degrees over 500 milliseconds with a factor of 1 gives a strength of 25000
  // for about 0.17 seconds. 4 degrees over a whole second would give 100000, which is cut to
  // 65000.
  if (VaelInputMap* input = GetInputMap(); input && !g_homoSuperior && !g_AvatarSwitches.noForceFeedback)
    input->PlayForceFeedback(
        static_cast<int>(std::clamp(shake.rollLimit * kStrengthPerDegree * seconds, 0.0f, kMaxStrength)), kFrequency,
        seconds / 3.0f);
}

void CameraManager::UpdateShakes(float seconds)
{
  for (RunningShake& shake : m_Shakes)
    shake.timeLeft -= seconds * 1000.0f;
  // Shakes that have run out must go before the next evaluation. EvaluateShake squares the
  // remaining share, so a negative time would make them grow again.
  std::erase_if(m_Shakes, [](const RunningShake& shake) { return shake.timeLeft <= 0.0f; });
}

// Removes the last frame's shake from the camera. If nobody else has moved the camera, it would otherwise drift away.
void CameraManager::TakeBackShake()
{
  VisContextCamera_cl* camera = GetMainCamera();
  // Only an exact match shows that the view is still the one that ShakeMainCamera set. A camera
  // that has been moved since then keeps its new view.
  if (camera && m_ShakenView == View{camera->GetPosition(), camera->GetRotationMatrix()})
    camera->Set(m_StillView.rotation, m_StillView.position);
}

// Ends a shaken motion at the nearest wall, because the player's camera often stands close to walls or the floor.
static hkvVec3 MoveUpToWalls(const hkvVec3& start, const hkvVec3& end)
{
  constexpr float kNearPlaneRadius = 2.5f;
  const NxScene* scene = vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
  if (!scene || start == end)
    return end;
  const hkvVec3 motion = end - start;
  // The sweep's result is used as the free share of the motion: at 0.25, a motion of 8 units ends
  // after 2. A sphere keeps some distance to the wall on all sides, which a ray wouldn't.
  return start + motion * scene->linearSphereSweep({start, kNearPlaneRadius}, motion, {.mask = kCollisionMask_Camera});
}

void CameraManager::ShakeMainCamera()
{
  VisContextCamera_cl* camera = GetMainCamera();
  if (!camera)
    return;
  // Both views are noted even without a shake. They are equal then, so TakeBackShake changes
  // nothing; otherwise, it could bring back an outdated view.
  m_ShakenView = m_StillView = {camera->GetPosition(), camera->GetRotationMatrix()};
  if (m_Shakes.empty())
    return;
  hkvVec3 angles;  // yaw, pitch and roll
  hkvEulerUtil::ConvertMat3ToEuler_Rad(m_StillView.rotation, angles.z, angles.y, angles.x);
  // The limits of the shakes are in degrees, so the angles are converted before anything is added.
  angles *= kDegreesPerRadian;
  // The shakes add up. Each gets the unshaken rotation, so their order doesn't affect the
  // directions in which they push the camera.
  for (const RunningShake& shake : m_Shakes)
    EvaluateShake(shake, m_StillView.rotation, m_ShakenView.position, angles);
  if (MovesMainCamera())
    m_ShakenView.position = MoveUpToWalls(m_StillView.position, m_ShakenView.position);
  m_ShakenView.rotation = hkvEulerUtil::ConvertEulerToMat3_Deg(angles.x, angles.y, angles.z);
  camera->Set(m_ShakenView.rotation, m_ShakenView.position);
}

// Adds one shake to the position and the angles, which already contain the camera's own view and
// any earlier shakes.
void CameraManager::EvaluateShake(const RunningShake& shake, const hkvMat3& rotation, hkvVec3& position,
                                  hkvVec3& angles) const
{
  if (shake.isPlayerCameraOnly && !m_IsPlayerCameraActive)
    return;
  // A speed of 1 makes one full swing per second, because the phase reaches two pi after 1000
  // milliseconds.
  const float phase = (shake.duration - shake.timeLeft) * 0.001f * 2.0f * std::numbers::pi_v<float>;
  const float rest = shake.timeLeft / shake.duration;
  // The swing fades with the square of the remaining time: halfway through, a limit of 4 has
  // shrunk to 1. It begins at 0 as well, since the sine does, so the camera doesn't jump at either
  // end.
  const auto swing = [&](float speed, float limit) { return std::sin(phase * speed) * limit * rest * rest; };
  angles += {swing(shake.yawSpeed, shake.yawLimit), swing(shake.pitchSpeed, shake.pitchLimit),
             swing(shake.rollSpeed, shake.rollLimit)};
  // The offset is along the camera's own axes, and the rotation turns it into world space.
  position +=
      rotation * hkvVec3(swing(shake.axisSpeeds.x, shake.axisLimits.x), swing(shake.axisSpeeds.y, shake.axisLimits.y),
                         swing(shake.axisSpeeds.z, shake.axisLimits.z));
}
