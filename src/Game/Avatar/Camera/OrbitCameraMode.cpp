#include "Game/Avatar/Camera/OrbitCameraMode.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

// Angles

// Wraps to -180..180 degrees. Unlike WrapAngle180, it returns angles within that range exactly, because rounding would
// make the view shake.
static float WrapAngle(float degrees)
{
  return std::remainder(degrees, 360.0f);
}

void OrbitCameraMode::WrapYaw()
{
  const float wrapped = WrapAngle(m_Current.yaw);
  m_Wanted.yaw += wrapped - m_Current.yaw;
  m_Current.yaw = wrapped;
}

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
  hkvEulerUtil::ConvertMat3ToEuler_Rad(rotation, angles.z, angles.y, angles.x);
  return angles * kDegreesPerRadian;
}

// Returns the position of the stick that turns the camera.
static hkvVec2 ReadStick()
{
  VaelInputMap* input = GetInputMap();
  return input ? hkvVec2(input->GetTriggerState(kTrigger_LookX), input->GetTriggerState(kTrigger_LookY)) : hkvVec2();
}

static bool UsesPad()
{
  return GetInputMap() && GetInputMap()->m_ActiveDevice == 1;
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
  if (GetTarget() && std::abs(WrapAngle(m_Wanted.yaw - angles.x)) < toleranceDegrees)
    return;
  m_Current = m_Wanted = {WrapAngle(angles.x), 0.0f};
  if (!GetTarget())
    return;
  m_Base = {angles.x, angles.y};
  if (VisContextCamera_cl* camera = GetMainCamera())
    camera->SetRotationMatrix(MakeRotation(m_Wanted.yaw, m_Wanted.pitch));
  if (snap)
    SnapView();
}

void OrbitCameraMode::SnapView()
{
  m_Offset = m_WantedOffset;
  SnapPosition();
  if (VisContextCamera_cl* camera = GetMainCamera())
    camera->MarkTeleported();
}

void OrbitCameraMode::SnapPosition()
{
  constexpr float kForever = std::numeric_limits<float>::max();
  m_Boom = {};
  m_FrameSeconds = kForever;
  UpdateWantedPosition({}, 0.0f);
  SmoothAndCollide(kForever, true);
  ApplyToMainCamera();
}

void OrbitCameraMode::LookAt(const hkvVec3& point, float seconds)
{
  m_PointToSee = point;
  m_SecondsToTurn = seconds;
}

void OrbitCameraMode::FollowFlight(const hkvVec3& end)
{
  CameraMode::FollowFlight(end);
  if (end == m_TargetPosition)
    return;
  m_Boom = {};
  m_Offset = m_WantedOffset;  // on its way to another side, the camera would pass behind his back
  UpdateWantedPosition({}, 0.0f);
  m_Lag = m_CameraPosition - m_WantedPosition;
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
  if (previous.GetType() != GetType())
    return;
  CameraMode::CopyFrom(previous);
  const auto& orbit = static_cast<const OrbitCameraMode&>(previous);
  m_Boom = orbit.m_Boom;
  m_Offset = orbit.m_Offset;
  m_StandsAside = orbit.m_StandsAside;
  m_Lag = orbit.m_Lag;
  m_PointToSee = orbit.m_PointToSee;
  m_SecondsToTurn = orbit.m_SecondsToTurn;
  m_Current = orbit.m_Current;
  m_Wanted = orbit.m_Wanted;
  m_Stick = orbit.m_Stick;
  m_Pushed = orbit.m_Pushed;
  m_TurnInTakedown = orbit.m_TurnInTakedown;
  if (m_Manager.IsCircling())
    m_Wanted.pitch = kCirclingPitch;
  ClampPitch();
  WrapYaw();
}

void OrbitCameraMode::ExchangeView(VaelSaveGame& stream)
{
  constexpr float kFarthest = 1e5f;     // larger than every position in a level, and than every angle
  constexpr float kLongEnough = 10.0f;  // seconds after which the boom no longer waits
  hkvVec3 position = m_CameraPosition;
  Angles current = m_Current, wanted = m_Wanted;
  Offset offset = m_Offset;
  Boom boom = m_Boom;
  boom.freeSeconds = std::min(boom.freeSeconds, kLongEnough);
  boom.restSeconds = std::min(boom.restSeconds, kLongEnough);
  hkvVec3 pointToSee = m_PointToSee;
  float secondsToTurn = m_SecondsToTurn;
  // Values without a meaning since version 16
  float oldWalls[12] = {}, oldGlance[3] = {};
  bool standsAside = m_StandsAside;  // had another meaning before version 16

  bool isSound = true;
  const auto exchange = [&](auto&... values) {
    (stream.Exchange(values), ...);
    isSound = isSound && ((std::abs(values) < kFarthest) && ...);
  };
  exchange(position.x, position.y, position.z);
  exchange(current.yaw, current.pitch, wanted.yaw, wanted.pitch);
  exchange(offset.distance, offset.height, offset.side);
  stream.Exchange(oldWalls, sizeof oldWalls);
  exchange(pointToSee.x, pointToSee.y, pointToSee.z, secondsToTurn);
  stream.Exchange(standsAside);
  stream.Exchange(oldGlance, sizeof oldGlance);  // since version 14
  exchange(boom.sideShare, boom.share, boom.clearShare, boom.length, boom.freeSeconds, boom.restSeconds);
  exchange(boom.retreat.x, boom.retreat.y, boom.retreat.z);  // since version 16
  if (stream.IsWriting() || !isSound || !GetTarget())
    return;
  m_Current = current;
  m_Wanted = wanted;
  m_Offset = offset;
  m_StandsAside = standsAside;
  m_PointToSee = pointToSee;
  m_SecondsToTurn = secondsToTurn;
  m_Stick = ReadStick();
  if (boom.share == 0.0f)  // from an older version
    return SnapPosition();
  m_CameraPosition = position;
  m_Boom = boom;
  m_CameraRotation = MakeRotation(m_Current.yaw, m_Current.pitch).GetQuat();
  ApplyToMainCamera();
}

float OrbitCameraMode::GetDistanceError() const
{
  return hkvVec3(m_WantedOffset.distance, m_WantedOffset.height, GetWantedSide())
      .GetDistanceTo({m_Offset.distance, m_Offset.height, m_Offset.side});
}

// Returns the distance to the left. To show an opponent whom the target would hide, the camera stands farther aside.
float OrbitCameraMode::GetWantedSide() const
{
  constexpr float kFactor = 2.0f;
  return m_WantedOffset.side * (m_StandsAside ? kFactor : 1.0f);
}

// Motion. A frame consists of several steps. Mouse input and walls are only handled in the last one.

void OrbitCameraMode::Step(const CameraBlend& blend, float seconds, bool isLast)
{
  constexpr float kLeap = 200.0f;  // distance in a frame
  if (!GetTarget())
    return;
  HandleInput(seconds, isLast);
  if (isLast && m_TargetMotion.GetLength() > kLeap)
    m_Boom = {};
  SmoothAngles(seconds);
  UpdateWantedPosition(blend, seconds);
  CatchUp(seconds);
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
  const float zoom = isZoomed ? m_Manager.m_ZoomFieldOfView / fullView : 1.0f;
  const float factorX = m_Manager.m_SensitivityX * zoom;
  const float factorY = m_Manager.m_SensitivityY * zoom * (IsPitchInverted() ? -1.0f : 1.0f);
  const float yaw = m_Wanted.yaw;
  if (isLast)
    TurnByMouse(factorX, factorY);
  TurnByStick(factorX, factorY, seconds);
  m_TurnInTakedown += std::abs(WrapAngle(m_Wanted.yaw - yaw));
  TurnToPoint(seconds);
  LookAtTakedown(seconds);
}

// Turns towards m_PointToSee. The camera looks past the target's side, so its position depends on the yaw, too.
void OrbitCameraMode::TurnToPoint(float seconds)
{
  constexpr float kRate = 5.0f;  // per second
  if (m_SecondsToTurn <= 0.0f)
    return;
  m_SecondsToTurn -= seconds;
  const hkvVec3 side = MakeRotation(m_Wanted.yaw, 0.0f) * hkvVec3(0.0f, m_WantedOffset.side, 0.0f);
  const hkvVec3 way = m_PointToSee - GetOrbitCenter(m_WantedOffset) - side;
  const float yaw = std::atan2(way.y, way.x) * kDegreesPerRadian;
  const float pitch = -std::atan2(way.z, std::hypot(way.x, way.y)) * kDegreesPerRadian;
  const float share = std::min(kRate * seconds, 1.0f);
  m_Wanted.yaw += WrapAngle(yaw - m_Wanted.yaw) * share;
  m_Wanted.pitch += (pitch - m_Wanted.pitch) * share;
  ClampPitch();
}

// Returns the largest angle between the view and the way to somebody beside the target at which the camera, which is
// behind the target, still shows him.
float OrbitCameraMode::GetLargestAngleTo(float distance) const
{
  constexpr float kShownShare = 0.7f;  // of the picture's width; the rest is for his arms and legs
  const float halfView = 0.5f * kShownShare * GetFieldOfView();
  const float behind = Flatten(m_TargetPosition - m_CameraPosition).GetLength();
  const float sine = std::sin(halfView / kDegreesPerRadian) * behind / std::max(distance, 1.0f);
  return halfView + std::asin(std::min(sine, 1.0f)) * kDegreesPerRadian;
}

// Turns the camera during a takedown if the avatar's back hides his victim, or if the victim is out of the picture, as
// when he is thrown far. It turns no further than necessary, and no more once the player turns the view, because he may
// watch somebody else.
void OrbitCameraMode::LookAtTakedown(float seconds)
{
  constexpr float kLeastAngle = 40.0f;
  constexpr float kTurnPerSecond = 2.5f;  // fraction of the missing angle
  constexpr float kTremble = 4.0f;        // turn by a player who doesn't mean it
  const InstantKillManager& kills = GetInstantKillManager();
  const Enemy* victim = kills.HoldsAvatar() ? kills.m_pVictim.Get() : nullptr;
  if (!victim)
    m_TurnInTakedown = 0.0f;
  if (!victim || m_TurnInTakedown > kTremble)
    return;
  const hkvVec3 way = Flatten(victim->GetBonePosition(BONE_HIPS) - m_TargetPosition);
  const float angle = WrapAngle(m_Wanted.yaw - std::atan2(way.y, way.x) * kDegreesPerRadian);
  const float largestAngle = GetLargestAngleTo(way.GetLength());
  const float wanted = std::clamp(std::abs(angle), std::min(kLeastAngle, largestAngle), largestAngle);
  const float missing = wanted - std::abs(angle);
  m_Wanted.yaw += std::copysign(1.0f, angle) * missing * std::min(kTurnPerSecond * seconds, 1.0f);
}

void OrbitCameraMode::TurnWithTarget()
{
  const hkvVec3 angles = GetAngles(m_TargetRotation);
  const Angles turn{WrapAngle(angles.x - m_Base.yaw), angles.y - m_Base.pitch};
  m_Base = {angles.x, angles.y};
  if (turn.yaw == 0.0f && turn.pitch == 0.0f)
    return;
  DebugPrint("%f, %f", turn.yaw, turn.pitch);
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
  m_Current.yaw += (1.0f - m_MouseSmoothingFactor) * yaw;
  m_Current.pitch += (1.0f - m_MouseSmoothingFactor) * pitch;
  m_Wanted.yaw += yaw;
  m_Wanted.pitch += pitch;
  ClampPitch();
}

// Ends a turn when the stick is released or pushed the other way. The view lags behind the stick, so it would otherwise
// turn on for half a second. After a short push, it has hardly begun to turn: it goes on until the push has had the
// same share of its effect as a longer one. "pushed" is the turn that the whole push has asked for.
static void StopWithStick(float stick, float stickBefore, float current, float& wanted, float& pushed)
{
  constexpr float kGlide = 0.15f;       // fraction of the missing turn that softens the stop
  constexpr float kLeastEffect = 0.7f;  // fraction of the push
  if (stickBefore == 0.0f || stick * stickBefore > 0.0f)
    return;
  const float missing = WrapAngle(wanted - current);
  const float effect = missing - (1.0f - kLeastEffect) * std::exchange(pushed, 0.0f);
  wanted = current + missing * std::clamp(missing != 0.0f ? effect / missing : 0.0f, kGlide, 1.0f);
}

void OrbitCameraMode::TurnByStick(float factorX, float factorY, float seconds)
{
  constexpr float kLongestFrame = 0.1f;  // seconds; the player can't know that a longer one turns the view further
  const hkvVec2 stick = ReadStick();
  StopWithStick(stick.x, m_Stick.x, m_Current.yaw, m_Wanted.yaw, m_Pushed.yaw);
  StopWithStick(stick.y, m_Stick.y, m_Current.pitch, m_Wanted.pitch, m_Pushed.pitch);
  m_Stick = stick;
  const float degrees = kDegreesPerInput * seconds * std::min(kLongestFrame / m_FrameSeconds, 1.0f);
  const Angles turn{stick.x * -degrees * factorX, stick.y * degrees * factorY};
  m_Pushed.yaw += turn.yaw;
  m_Pushed.pitch += turn.pitch;
  m_Wanted.yaw += turn.yaw;
  m_Wanted.pitch += turn.pitch;
  ClampPitch();
}

// Circles the target. The pitch moves towards its final value, first fast and then slowly.
void OrbitCameraMode::CircleSlowly(float seconds)
{
  constexpr float kYawPerSecond = -10.8f;
  constexpr float kPitch = 22.0f;
  constexpr float kNearPitch = 4.0f;  // degrees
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
// looks up doesn't rise.
float OrbitCameraMode::GetLedgeLift() const
{
  constexpr float kMaxLift = 200.0f;
  constexpr float kFullLiftDistance = 100.0f, kNoLiftDistance = 200.0f;
  const SelectionManager* selection = GetSelectionManager();
  const float distance = selection ? selection->GetNearestLedgeDistance() : kNoLiftDistance;
  const float nearness = (kNoLiftDistance - distance) / (kNoLiftDistance - kFullLiftDistance);
  return std::max(m_Wanted.pitch, 0.0f) / 90.0f * kMaxLift * std::clamp(nearness, 0.0f, 1.0f);
}

void OrbitCameraMode::UpdateWantedPosition(const CameraBlend& blend, float seconds)
{
  constexpr float kSteepest = -30.0f;  // a camera that looks up further would sink into the floor
  const auto approach = [&](float& value, float wanted, float factor) {
    value += (wanted - value) * std::clamp(Smoothness * seconds * factor, 0.0f, 1.0f);
  };
  approach(m_Offset.distance, m_WantedOffset.distance, blend.distance);
  approach(m_Offset.height, m_WantedOffset.height, blend.height);
  m_StandsAside = m_Manager.HidesOpponent() || (m_StandsAside && m_Manager.NearlyHidesOpponent());
  approach(m_Offset.side, GetWantedSide(), blend.side);
  SnapToTarget();
  m_WantedPosition = GetOrbitCenter(m_Offset) +
                     GetMotion(m_Offset, {m_Current.yaw, std::max(m_Current.pitch, kSteepest)}, GetLedgeLift());
}

// Glides to the place to which the target flies, as fast as he does, and stops softly.
void OrbitCameraMode::CatchUp(float seconds)
{
  constexpr float kRate = 10.0f;  // per second
  const float length = m_Lag.GetLength();
  if (length > 0.0f)
    m_Lag *= 1.0f - std::min(std::min(kTeleportSpeed / length, kRate) * seconds, 1.0f);
  m_WantedPosition += m_Lag;
}

hkvVec3 OrbitCameraMode::GetOrbitCenter(const Offset& offset) const
{
  return m_TargetPosition + hkvVec3(0.0f, 0.0f, offset.height);
}

hkvVec3 OrbitCameraMode::GetLeft() const
{
  return MakeRotation(m_Current.yaw, 0.0f) * hkvVec3(0.0f, 1.0f, 0.0f);
}

hkvVec3 OrbitCameraMode::GetMotion(const Offset& offset, const Angles& angles, float lift)
{
  return MakeRotation(angles.yaw, angles.pitch) * hkvVec3(-offset.distance, 0.0f, lift) +
         MakeRotation(angles.yaw, 0.0f) * hkvVec3(0.0f, offset.side, 0.0f);
}

void OrbitCameraMode::SmoothAngles(float seconds)
{
  const float share = std::clamp(UsesPad() ? Smoothness * seconds : seconds / m_MouseSmoothingTime, 0.0f, 1.0f);
  m_Current.yaw += WrapAngle(m_Wanted.yaw - m_Current.yaw) * share;
  m_Current.pitch += (m_Wanted.pitch - m_Current.pitch) * share;
  WrapYaw();
}

// With a pad, the camera lags behind a target who runs away or towards it. If it lagged behind one who runs sideways,
// too, he would hide what the player aims at.
void OrbitCameraMode::SmoothAndCollide(float seconds, bool collides)
{
  m_CameraPosition -= std::exchange(m_Boom.retreat, {});
  const hkvVec3 missing = m_WantedPosition - m_CameraPosition;
  const hkvVec3 aside = GetLeft() * GetLeft().Dot(missing);
  const float share = UsesPad() ? std::clamp(Smoothness * seconds, 0.0f, 1.0f) : 1.0f;
  m_CameraPosition += aside + (missing - aside) * share;
  if (collides)
    StayOutOfWalls();
  m_CameraRotation = MakeRotation(m_Current.yaw, m_Current.pitch).GetQuat();
}

// Head-mounted displays

void HeadMountedCameraMode::Load(CameraFileElement& element, bool reload)
{
  constexpr float kLeastPitch = -30.0f, kMaxPitch = 40.0f;
  OrbitCameraMode::Load(element, reload);
  m_PitchLowerLimit = std::max(m_PitchLowerLimit, kLeastPitch);
  m_PitchUpperLimit = std::min(m_PitchUpperLimit, kMaxPitch);
}

void HeadMountedCameraMode::Step(const CameraBlend& blend, float seconds, bool isLast)
{
  OrbitCameraMode::Step(blend, seconds, isLast);
  m_CameraRotation = MakeRotation(GetAngles(hkvMat3(m_CameraRotation)).x, 0.0f).GetQuat();
}

void HeadMountedCameraMode::HandleInput(float seconds, bool isLast)
{
  constexpr float kThreshold = 0.6f;
  constexpr float kLevel = 0.0f, kFromBelow = -10.0f, kFromAbove = 40.0f;
  OrbitCameraMode::HandleInput(seconds, isLast);
  const float stick = GetInputMap() ? -GetInputMap()->GetTriggerState(kTrigger_LookY) : 0.0f;
  m_Wanted.pitch = stick > kThreshold ? kFromAbove : stick < -kThreshold ? kFromBelow : kLevel;
}

bool HeadMountedCameraMode::IsPitchInverted() const
{
  return m_Manager.IsNotInvertY();
}
