/*
 * Computes the position and rotation of a camera that circles a target. Input and the target's own
 * turning change m_Wanted; m_Current approaches it, and m_Offset approaches m_WantedOffset in the
 * same way. Each step handles input, derives the wanted position, adjusts the extra pitch for
 * takedowns and then smooths the result, with walls checked in the last step. The position follows
 * from the wanted angles, the rotation from the current ones. Activating, resetting, copying and
 * loading a saved view set this shared state directly. The head-mounted variant reuses all of it
 * but leaves the pitch of the view to the player's head.
 */
#include "Game/Avatar/Camera/OrbitCameraMode.h"

#include "Engine/Base/Assert.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Angles

// Wraps to -180..180 degrees. Unlike WrapAngle180, it returns angles within that range exactly, because rounding would
// make the view shake.
static float WrapAngle(float degrees)
{
  return std::remainder(degrees, 360.0f);
}

// Shifts both yaws by the same amount, so that their difference, and with it the remaining turn,
// is unchanged. A current yaw of 190 with a wanted yaw of 200 becomes -170 and -160.
void OrbitCameraMode::WrapYaw()
{
  const float wrapped = WrapAngle(m_Current.yaw);
  m_Wanted.yaw += wrapped - m_Current.yaw;
  m_Current.yaw = wrapped;
}

// Wraps before it limits, so that an angle of 350 counts as -10. The default limits of -181 and
// 181 lie outside the wrapped range and therefore don't restrict anything.
void OrbitCameraMode::ClampPitch()
{
  for (float* pitch : {&m_Current.pitch, &m_Wanted.pitch})
    *pitch = std::min(std::max(WrapAngle(*pitch), m_PitchLowerLimit), m_PitchUpperLimit);
}

static hkvMat3 MakeRotation(float yaw, float pitch)
{
  return hkvEulerUtil::ConvertEulerToMat3_Deg(yaw, pitch, 0.0f);
}

// Returns yaw, pitch and roll in degrees.
static hkvVec3 GetAngles(const hkvMat3& rotation)
{
  hkvVec3 angles;
  // The conversion returns roll, pitch and yaw in this order, so x receives the yaw and z the
  // roll.
  hkvEulerUtil::ConvertMat3ToEuler_Rad(rotation, angles.z, angles.y, angles.x);
  return angles * kDegreesPerRadian;
}

// The file

void OrbitCameraMode::Load(CameraFileElement& element, bool reload)
{
  CameraMode::Load(element, reload);
  Angles start = m_Wanted;
  float ignoresOrientation = m_IgnoresTargetOrientation ? 1.0f : 0.0f;
  element.Read("Yaw", start.yaw);
  element.Read("Pitch", start.pitch);
  element.Read("Pitch", m_PitchLowerLimit, "limitLow");
  element.Read("Pitch", m_PitchUpperLimit, "limitHigh");
  element.Read("Distance", m_WantedOffset.distance);
  element.Read("HeightCorrection", m_WantedOffset.height);
  element.Read("SideCorrection", m_WantedOffset.side);
  element.Read("IgnoreBaseEntitiesOrientation", ignoresOrientation);
  m_IgnoresTargetOrientation = ignoresOrientation != 0.0f;
  // A reload keeps the angles and the present offset, so the player's view doesn't jump. New
  // distances take effect gradually, because m_Offset then approaches m_WantedOffset.
  if (reload)
    return;
  m_Current = m_Wanted = start;
  m_Offset = m_WantedOffset;
}

// Choosing the view

void OrbitCameraMode::OnActivate(const hkvVec3& point, bool snap)
{
  if (!GetTarget())
    return;
  SnapToTarget();
  const hkvVec3 view = m_TargetPosition - point;
  // Turns the orbit so that the camera stands on the line through the point and the target, on the
  // point's side. The first term makes up for the sideways offset: with distance 200 and side -100
  // it is about -26.6 degrees.
  const float yaw = std::atan2(m_WantedOffset.side, m_WantedOffset.distance) * kDegreesPerRadian +
                    std::atan2(view.y, view.x) * kDegreesPerRadian;
  m_Current = m_Wanted = {yaw, 0.0f};
  if (snap)
    SnapView();
}

void OrbitCameraMode::ResetBehindTarget(float toleranceDegrees, bool snap)
{
  SnapToTarget();
  const hkvVec3 angles = GetTarget() ? GetAngles(m_TargetRotation) : hkvVec3();
  // Compares the wrapped difference, so that 179 and -179 degrees are only 2 degrees apart. A view
  // that is already close enough behind the target stays as it is.
  if (GetTarget() && std::abs(WrapAngle(m_Wanted.yaw - angles.x)) < toleranceDegrees)
    return;
  m_Current = m_Wanted = {WrapAngle(angles.x), 0.0f};
  if (!GetTarget())
    return;
  // Records the target's present angles, so that TurnWithTarget doesn't add the same turn again in
  // the next step.
  m_Base = {angles.x, angles.y};
  if (VisContextCamera_cl* camera = GetMainCamera())
    camera->SetRotationMatrix(MakeRotation(m_Wanted.yaw, m_Wanted.pitch));
  if (snap)
    SnapView();
}

void OrbitCameraMode::SnapView()
{
  constexpr float kForever = std::numeric_limits<float>::max();
  V_ASSERT(GetTarget());
  m_Offset = m_WantedOffset;
  m_TakedownPitch = 0.0f;
  // Zero seconds leave m_Offset at the value just set, and only the position is computed. The huge
  // time in the next call then raises the smoothing shares to their limit of 1, so the view
  // arrives at once.
  UpdateWantedPosition({}, 0.0f);
  SmoothAndCollide(kForever, true);
  ApplyToMainCamera();
  if (VisContextCamera_cl* camera = GetMainCamera())
    camera->MarkTeleported();
}

void OrbitCameraMode::TakeOverFromCamera()
{
  SnapToTarget();
  const VisContextCamera_cl* camera = GetMainCamera();
  const hkvVec3 angles = camera ? GetAngles(camera->GetRotationMatrix()) : hkvVec3();
  m_Current = m_Wanted = {angles.x, angles.y};
}

void OrbitCameraMode::CopyFrom(const CameraMode& previous)
{
  constexpr float kCirclingPitch = 20.0f;
  // Equal types are what makes the cast below valid.
  if (previous.GetType() != GetType())
    return;
  CameraMode::CopyFrom(previous);
  const auto& orbit = static_cast<const OrbitCameraMode&>(previous);
  // Only the present offset is copied, not the wanted one, so the camera glides from the previous
  // mode's distance to that of this mode.
  m_Offset = orbit.m_Offset;
  m_Current = orbit.m_Current;
  m_Wanted = orbit.m_Wanted;
  m_TakedownPitch = orbit.m_TakedownPitch;
  if (m_Manager.IsCircling())
    m_Wanted.pitch = kCirclingPitch;
  // The copied angles may lie outside this mode's own pitch limits.
  ClampPitch();
  WrapYaw();
}

void OrbitCameraMode::ExchangeView(VaelSaveGame& stream)
{
  constexpr float kFarthest = 1e5f;  // larger than every position in a level, and than every angle
  hkvVec3 position = m_CameraPosition;
  Angles current = m_Current, wanted = m_Wanted;
  Offset offset = m_Offset;
  bool isSound = true;
  const auto exchange = [&](auto&... values) {
    (stream.Exchange(values), ...);
    // Every value is exchanged even after a bad one, so that the stream stays in step. NaN fails
    // the comparison too. The members change only after all values have been checked.
    isSound = isSound && ((std::abs(values) < kFarthest) && ...);
  };
  exchange(position.x, position.y, position.z);
  exchange(current.yaw, current.pitch, wanted.yaw, wanted.pitch);
  exchange(offset.distance, offset.height, offset.side);
  if (stream.IsWriting() || !isSound || !GetTarget())
    return;
  m_CameraPosition = position;
  m_Current = current;
  m_Wanted = wanted;
  m_Offset = offset;
  m_CameraRotation = MakeRotation(m_Current.yaw, m_Current.pitch).GetQuat();
  ApplyToMainCamera();
}

// The length of the difference between both offsets, which shrinks to 0 as a blend completes.
// Differences of 30 in distance and 40 in height give 50.
float OrbitCameraMode::GetDistanceError() const
{
  return hkvVec3(m_WantedOffset.distance, m_WantedOffset.height, m_WantedOffset.side)
      .GetDistanceTo({m_Offset.distance, m_Offset.height, m_Offset.side});
}

// Motion. A frame consists of several steps. Mouse input and walls are only handled in the last one.

void OrbitCameraMode::Step(const CameraBlend& blend, float seconds, bool isLast)
{
  if (!GetTarget())
    return;
  HandleInput(seconds, isLast);
  UpdateWantedPosition(blend, seconds);
  FollowTakedown(seconds);
  SmoothAndCollide(seconds, isLast);
}

void OrbitCameraMode::HandleInput(float seconds, bool isLast)
{
  if (!m_IgnoresTargetOrientation)
    TurnWithTarget();
  if (m_Manager.IsCircling())
  {
    CircleSlowly(seconds);
    return;
  }
  const float fullView = GetGameGlobals()->GetSettings().GetFloat("FOV.Fixed");
  const bool isZoomed = m_Manager.m_ScalesSensitivityByZoom && m_Manager.m_ZoomFieldOfView > 0.0f && fullView > 0.0f;
  // Slows the turning in proportion to the zoom: a zoomed view of 30 degrees with a full view of
  // 60 halves it.
  const float zoom = isZoomed ? m_Manager.m_ZoomFieldOfView / fullView : 1.0f;
  const float factorX = m_Manager.m_SensitivityX * zoom;
  const float factorY = m_Manager.m_SensitivityY * zoom * (IsPitchInverted() ? -1.0f : 1.0f);
  // Mouse movement isn't multiplied by the time, so adding it in every step would count it several
  // times in a frame.
  if (isLast)
    TurnByMouse(factorX, factorY);
  TurnByStick(factorX, factorY, seconds);
}

void OrbitCameraMode::TurnWithTarget()
{
  const hkvVec3 angles = GetAngles(m_TargetRotation);
  const Angles turn{WrapAngle(angles.x - m_Base.yaw), angles.y - m_Base.pitch};
  m_Base = {angles.x, angles.y};
  if (turn.yaw == 0.0f && turn.pitch == 0.0f)
    return;
  DebugPrint("%f, %f", turn.yaw, turn.pitch);
  // Half of the turn shows at once and smoothing supplies the rest. If the target turns by 10
  // degrees, the current yaw changes by 5 and the wanted yaw by 10.
  m_Current.yaw += 0.5f * turn.yaw;
  m_Current.pitch += 0.5f * turn.pitch;
  m_Wanted.yaw += turn.yaw;
  m_Wanted.pitch += turn.pitch;
  ClampPitch();
}

static constexpr float kDegreesPerInput = 180.0f;

void OrbitCameraMode::TurnByMouse(float factorX, float factorY)
{
  constexpr float kMouseScale = 100.0f;
  VaelInputMap* input = GetInputMap();
  if (!input)
    return;
  const float yaw = input->GetTriggerState(kTrigger_MouseX) * kMouseScale * -kDegreesPerInput * factorX;
  const float pitch = input->GetTriggerState(kTrigger_MouseY) * kMouseScale * kDegreesPerInput * factorY;
  // Part of the movement skips the smoothing, so that the view reacts immediately. With a
  // smoothing factor of 0.25, three quarters are applied here.
  m_Current.yaw += (1.0f - m_MouseSmoothingFactor) * yaw;
  m_Current.pitch += (1.0f - m_MouseSmoothingFactor) * pitch;
  m_Wanted.yaw += yaw;
  m_Wanted.pitch += pitch;
  ClampPitch();
}

void OrbitCameraMode::TurnByStick(float factorX, float factorY, float seconds)
{
  VaelInputMap* input = GetInputMap();
  if (!input)
    return;
  const float degrees = kDegreesPerInput * seconds;
  // The stick gives a speed: fully deflected, with a factor of 1, it turns the view by 180 degrees
  // per second. Only the wanted angles change, and SmoothAngles lets the current ones follow.
  m_Wanted.yaw += input->GetTriggerState(kTrigger_LookX) * -degrees * factorX;
  m_Wanted.pitch += input->GetTriggerState(kTrigger_LookY) * degrees * factorY;
  ClampPitch();
}

// Circles the target. The pitch moves towards its final value, first fast and then slowly.
void OrbitCameraMode::CircleSlowly(float seconds)
{
  constexpr float kYawPerSecond = -10.8f;
  constexpr float kPitch = 22.0f;
  constexpr float kNearPitch = 4.0f;  // degrees
  // The cube keeps the sign and flattens out near the goal. At a pitch of 10 the share is 1 and
  // the wanted pitch 11; at 20 the share is 0.5 and the wanted pitch 20.125.
  const float share = std::clamp((kPitch - m_Current.pitch) / kNearPitch, -1.0f, 1.0f);
  m_Wanted.pitch = m_Current.pitch + share * share * share;
  m_Wanted.yaw += kYawPerSecond * m_Manager.m_SensitivityX * seconds;
  ClampPitch();
}

bool OrbitCameraMode::IsPitchInverted() const
{
  return m_Manager.IsInvertY();
}

// Returns the height by which a camera that looks down from near a ledge rises, to show what is below. A camera that
// looks up sinks.
float OrbitCameraMode::GetLedgeLift() const
{
  constexpr float kMaxLift = 200.0f;
  constexpr float kFullLiftDistance = 100.0f, kNoLiftDistance = 200.0f;
  const SelectionManager* selection = GetSelectionManager();
  const float distance = selection ? selection->GetNearestLedgeDistance() : kNoLiftDistance;
  // Goes from 0 at a distance of 200 to 1 at 100. At a distance of 150 and a pitch of 45 degrees,
  // the lift is 45 / 90 * 200 * 0.5 = 50.
  const float nearness = (kNoLiftDistance - distance) / (kNoLiftDistance - kFullLiftDistance);
  return m_Wanted.pitch / 90.0f * kMaxLift * std::clamp(nearness, 0.0f, 1.0f);
}

// Returns the angle by which the camera has to look down from m_Current to show a takedown that ends on the ground
// close to it. The avatar stays in the picture, and the player can still look up.
float OrbitCameraMode::GetPitchToTakedown() const
{
  constexpr float kFromMiddle = 0.22f;  // share of the field of view; farther out, a body is cut off
  const InstantKillManager& kills = GetInstantKillManager();
  const Enemy* victim = kills.IsRunning() && kills.m_pAvatar == GetTarget() ? kills.m_pVictim.Get() : nullptr;
  if (!victim)
    return 0.0f;
  const hkvVec3 ahead = MakeRotation(m_Current.yaw, 0.0f).GetColumn(0);
  const auto getPitchTo = [&](const hkvVec3& point) {
    const hkvVec3 way = point - GetMainCamera()->GetPosition();  // m_CameraPosition may still be in a wall here
    return std::atan2(-way.z, way.Dot(ahead)) * kDegreesPerRadian;
  };
  const float space = GetFieldOfView() * kFromMiddle;
  // The first angle puts the victim below the middle of the picture, the second is the steepest
  // that keeps the avatar's head in its upper part. With a space of 11, a victim at 40 and a head
  // at 10 degrees, they are 29 and 21, so 21 is used.
  const float pitch = std::min(getPitchTo(victim->GetBonePosition(BONE_SPINE2)) - space,
                               getPitchTo(kills.m_pAvatar->GetBonePosition(BONE_HEAD)) + space);
  // Only a downward pitch is subtracted. If the player looks up by 20 degrees, the result doesn't
  // grow to cancel that.
  return std::max(pitch - std::max(m_Current.pitch, 0.0f), 0.0f);
}

void OrbitCameraMode::FollowTakedown(float seconds)
{
  constexpr float kRate = 4.0f;      // per second
  constexpr float kFastest = 60.0f;  // degrees per second
  // The fastest speed is reached at a difference of 15 degrees. Without a takedown the goal is 0,
  // so the extra pitch fades out again.
  const float speed = (GetPitchToTakedown() - m_TakedownPitch) * kRate;
  m_TakedownPitch += std::clamp(speed, -kFastest, kFastest) * seconds;
}

void OrbitCameraMode::UpdateWantedPosition(const CameraBlend& blend, float seconds)
{
  const auto approach = [&](float& value, float wanted, float factor) {
    // The limit of 1 prevents a long step from overshooting the goal.
    value += (wanted - value) * std::clamp(Smoothness * seconds * factor, 0.0f, 1.0f);
  };
  approach(m_Offset.distance, m_WantedOffset.distance, blend.distance);
  approach(m_Offset.height, m_WantedOffset.height, blend.height);
  approach(m_Offset.side, m_WantedOffset.side, blend.side);
  SnapToTarget();
  m_WantedPosition = GetOrbitCenter(m_Offset) + GetMotion(m_Offset, m_Wanted, GetLedgeLift());
}

hkvVec3 OrbitCameraMode::GetOrbitCenter(const Offset& offset) const
{
  return m_TargetPosition + hkvVec3(0.0f, 0.0f, offset.height);
}

hkvVec3 OrbitCameraMode::GetMotion(const Offset& offset, const Angles& angles, float lift)
{
  // The camera stands behind the centre along the view direction, so a positive pitch raises it.
  // With the default offset and both angles 0, the result is (-200, -100, 0) plus the lift in z.
  return MakeRotation(angles.yaw, angles.pitch) * hkvVec3(-offset.distance, 0.0f, lift) +
         MakeRotation(angles.yaw, 0.0f) * hkvVec3(0.0f, offset.side, 0.0f);
}

void OrbitCameraMode::SmoothAngles(float share)
{
  // Takes the shorter way round: from 170 to -170 it turns by 20 degrees through 180, not by 340
  // back.
  m_Current.yaw += WrapAngle(m_Wanted.yaw - m_Current.yaw) * share;
  m_Current.pitch += (m_Wanted.pitch - m_Current.pitch) * share;
  WrapYaw();
}

void OrbitCameraMode::SmoothAndCollide(float seconds, bool collides)
{
  const bool usesPad = GetInputMap() && GetInputMap()->m_ActiveDevice == 1;
  const float padShare = std::clamp(Smoothness * seconds, 0.0f, 1.0f);
  // With the mouse, the position reaches its goal at once and only the angles are smoothed. With
  // the pad, both use the same share.
  m_CameraPosition += (m_WantedPosition - m_CameraPosition) * (usesPad ? padShare : 1.0f);
  if (collides)
    StayOutOfWalls();
  SmoothAngles(usesPad ? padShare : std::clamp(seconds / m_MouseSmoothingTime, 0.0f, 1.0f));
  // The takedown pitch is added only for the rotation and never stored in m_Current, so the
  // player's own angle returns when it fades.
  const float pitch = std::min(m_Current.pitch + m_TakedownPitch, m_PitchUpperLimit);
  m_CameraRotation = MakeRotation(m_Current.yaw, pitch).GetQuat();
}

// Head-mounted displays

void HeadMountedCameraMode::Load(CameraFileElement& element, bool reload)
{
  constexpr float kLeastPitch = -30.0f, kMaxPitch = 40.0f;
  OrbitCameraMode::Load(element, reload);
  // Applied after the file has been read, so that its limits can only narrow this range: an upper
  // limit of 80 becomes 40.
  m_PitchLowerLimit = std::max(m_PitchLowerLimit, kLeastPitch);
  m_PitchUpperLimit = std::min(m_PitchUpperLimit, kMaxPitch);
}

void HeadMountedCameraMode::Step(const CameraBlend& blend, float seconds, bool isLast)
{
  OrbitCameraMode::Step(blend, seconds, isLast);
  // Keeps only the yaw, so that the picture stays level. The pitch has already had its effect on
  // the camera's position.
  m_CameraRotation = MakeRotation(GetAngles(hkvMat3(m_CameraRotation)).x, 0.0f).GetQuat();
}

void HeadMountedCameraMode::HandleInput(float seconds, bool isLast)
{
  constexpr float kThreshold = 0.6f;
  constexpr float kLevel = 0.0f, kFromBelow = -10.0f, kFromAbove = 40.0f;
  OrbitCameraMode::HandleInput(seconds, isLast);
  const float stick = GetInputMap() ? -GetInputMap()->GetTriggerState(kTrigger_LookY) : 0.0f;
  // Replaces the pitch that the base class has just accumulated, while its yaw remains. A released
  // stick therefore brings the camera back to the level height.
  m_Wanted.pitch = stick > kThreshold ? kFromAbove : stick < -kThreshold ? kFromBelow : kLevel;
}

bool HeadMountedCameraMode::IsPitchInverted() const
{
  return m_Manager.IsNotInvertY();
}
