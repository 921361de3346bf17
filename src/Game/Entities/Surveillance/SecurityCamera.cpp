/*
 * Turns a camera along a path or after the avatar, and builds up awareness until the alarm goes
 * off. Each frame first moves the parts, then lets the tracker look along the new lens direction,
 * and finally updates the light and the lasers. The state that the watching step sets therefore
 * steers the motion of the next frame. After losing the avatar, the camera follows his guessed
 * course, then waits, and then returns to its path. Awareness links the two halves: it leads to
 * the alarm, and it also selects the turning speed and the pitch.
 */
#include "Game/Entities/Surveillance/SecurityCamera.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/Surveillance/AvatarTracker.h"
#include "Game/Entities/VaelPath.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <bit>
#include <cmath>

V_DEFINE_CLASS(SecurityCamera, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(SecurityCamera, SecurityCamera_BuildVarList, "A camera that raises the alarm");

static const GameConstants::SecurityCamera& GetTuning()
{
  return GetGameGlobals()->GetConstants().securitycamera;
}

static Avatar* GetWatchedAvatar()
{
  return VaelGame::Get()->m_Avatar;
}

// Returns null if the object's parent zone isn't a ZoneResource or if there is no zone manager, so
// callers have to check the result.
static AIZone* FindAIZone(const VisTypedEngineObject_cl& object)
{
  const auto* zone = VCast<ZoneResource>(object.GetParentZone());
  const AIZoneMgr* zones = AIZoneMgr::Get();
  return zone && zones ? zones->FindActiveZone(zone->GetZoneName().AsChar()) : nullptr;
}

// Life

SecurityCamera::SecurityCamera() = default;

SecurityCamera::~SecurityCamera()
{
  StopTurnSound();
}

void SecurityCamera::SecurityCamera_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  constexpr const char* kObjectHint = "VaelReference(VisObject3D_cl)";
  list.Add<&SecurityCamera::Path>("Path", "", "Follow this path when not zooming on avatar.",
                                  "VaelReference(VisPath_cl)");
  list.Add<&SecurityCamera::YawPart>("YawPart", "", "This object will get the yaw turns.", kObjectHint);
  list.Add<&SecurityCamera::PitchPart>("PitchPart", "", "This object will get the pitch turns.", kObjectHint);
  list.Add<&SecurityCamera::Light>("Light", "",
                                   "If set, this light will be switched to green/yellow/red depending on the state of "
                                   "avatar visibility.",
                                   "VaelReference(VisLightSource_cl)");
  list.Add<&SecurityCamera::Lense>("Lense", "", "Lense position helper object.", kObjectHint);
  list.Add<&SecurityCamera::Enabled>("Enabled", "TRUE", "Enabled/Disabled");
  list.Add<&SecurityCamera::LenseOffset>("LenseOffset", "0", "Lense offset vector");
}

void SecurityCamera::InitFunction()
{
  VaelBaseEntity::InitFunction();
  // The tracker measures angles from the lens direction, so it gets half of the aperture: 60
  // degrees become 30 to each side.
  m_Tracker = std::make_unique<AvatarTracker>(GetTuning().apertureAngle / 2.0f, GetTuning().viewDistance);
  const auto createEffect = [this](const char* fileName) -> VisParticleEffect_cl* {
    const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName);
    // An effect that can't be loaded stays null, and the camera works without it. Code that uses
    // the beams or the plane must check for this.
    VisParticleEffect_cl* effect = file ? file->CreateParticleEffectInstance(GetPosition()) : nullptr;
    if (effect)
      effect->AttachToParent(this);
    return effect;
  };
  for (Laser& laser : m_Lasers)
    laser = {.beam = createEffect("particles/part_camlaser.xml"),
             .direction = GetDirection(),
             .length = GetTuning().visualizationDistance};
  m_LaserPlane = createEffect("particles/part_camplanelaser.xml");
}

void SecurityCamera::DeInitFunction()
{
  m_Tracker = nullptr;
  VaelBaseEntity::DeInitFunction();
}

void SecurityCamera::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  archive.Exchange(Path, YawPart, PitchPart, Light, Lense);
  LenseOffset.SerializeAsVisVector(archive);
  archive.ExchangeBoolAsInt(Enabled);
}

void SecurityCamera::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelBaseEntity::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
}

// The order of the calls is the layout of the saved data, so saving and loading must go through
// the same sequence. The sweep isn't saved, because FindPath calculates it again. The tracker must
// exist here, which is the case between InitFunction and DeInitFunction.
void SecurityCamera::ExchangeState()
{
  SaveGameExchangeFloat(m_Yaw);
  SaveGameExchangeFloat(m_Pitch);
  SaveGameExchangeFloat(m_Awareness);
  SaveGameExchangeFloat(m_TrajectoryTimer);
  SaveGameExchangeVec3(m_LastSeenPoint);
  SaveGameExchangeVec3(m_TrackedVelocity);
  SaveGameExchangeInt(m_NodeIndex);
  SaveGameExchangeFloat(m_NodeWaitTimer);
  SaveGameExchangeInt(m_PathDirection);
  SaveGameExchangeEnum(m_State);
  SaveGameExchangeBool(Enabled);
  m_Tracker->ExchangeState();
}

void SecurityCamera::ThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "SecurityCamera");
  const VProfilingScope profiling(element);
  if (!Enabled || !IsVisible() || !FindParts())
  {
    StopTurnSound();
    SwitchOff();
    return;
  }
  // The direction has to be copied before the motion step, because the turn sound depends on how
  // far the lens moves in this frame.
  const hkvVec3 oldDirection = m_Lens->GetDirection();
  StepMotion();
  UpdateTurnSound(oldDirection);
  Watch();
  UpdateVisuals();
}

// Looks up parts that aren't known yet or no longer exist. Only the lens has no substitute.
// Without it, Enabled becomes false, and since ThinkFunction tests Enabled first, the search isn't
// repeated until something enables the camera again.
bool SecurityCamera::FindParts()
{
  const auto find = [](VWeakPtr<VisObject3D_cl>& part, const VString& reference, VisObject3D_cl* substitute) {
    if (!part)
      part = VCast<VisObject3D_cl>(ResolveObjectReference(reference.AsChar()));
    if (!part)
      part = substitute;
  };
  find(m_Lens, Lense, nullptr);
  find(m_YawPart, YawPart, this);
  find(m_PitchPart, PitchPart, this);
  Enabled = static_cast<bool>(m_Lens);
  return Enabled;
}

void SecurityCamera::SwitchOff()
{
  m_State = State::Inactive;
  UpdateVisuals();
}

// Motion

void SecurityCamera::StepMotion()
{
  // Without a usable path the camera doesn't even turn to the avatar, because the limits for the
  // yaw come from the path.
  if (m_IsPathUnusable || (!m_Path && !FindPath()))
    return;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  const Avatar* avatar = GetWatchedAvatar();
  if (m_State == State::Noticing || m_State == State::Alarm)
  {
    // Refilled as long as the avatar is seen, so that the camera pauses for this time before it
    // returns to the path. The pause only begins to run down when the trajectory timer has ended.
    m_NodeWaitTimer = GetTuning().trackingLostTime;
    if (avatar)
      TurnTowards(avatar->GetBoundingBox().GetCenter());
  }
  else if (m_TrajectoryTimer > 0.0f)
  {
    // Moves the guessed position on with half of the avatar's last speed, as stored by SeeAvatar.
    // At 400 cm per second, the point moves 100 cm in half a second. LoseAvatar counts the timer
    // down.
    m_LastSeenPoint += m_TrackedVelocity * seconds;
    TurnTowards(m_LastSeenPoint);
  }
  else if (m_NodeWaitTimer > 0.0f)
    m_NodeWaitTimer -= seconds;
  else
    SweepAlongPath();
}

// Resolves the path and calculates how far the camera may turn.
bool SecurityCamera::FindPath()
{
  constexpr float kAlmostAllRound = 343.0f;
  auto* path = VCast<VisPath_cl>(ResolveObjectReference(Path.AsChar()));
  // A failure is remembered, so the path isn't looked up again in each frame. ChooseNextNode needs
  // at least two nodes, as it steps back to index 1 or count - 2.
  m_IsPathUnusable = !path || path->GetPathNodeCount() < 2 || path->GetParentZone() != GetParentZone();
  if (m_IsPathUnusable)
    return false;
  const float first = GetYawTo(path->GetPathNode(0)->GetPosition());
  float lowest = 0.0f;
  float highest = 0.0f;
  for (int i = 1; i < path->GetPathNodeCount(); ++i)
  {
    // Angles are taken relative to the first node, so a path across the jump from 180 to -180
    // stays in one piece. Nodes at yaw 170 and -170 give the differences 0 and 20, thus a middle
    // of 180 and a reach of 10. A span of 343 degrees or more counts as a full circle.
    const float yaw = WrapAngle180(GetYawTo(path->GetPathNode(i)->GetPosition()) - first);
    lowest = std::min(lowest, yaw);
    highest = std::max(highest, yaw);
  }
  const float span = highest - lowest;
  m_Sweep = {.middle = first + (lowest + highest) / 2.0f, .reach = span < kAlmostAllRound ? span / 2.0f : 180.0f};
  // Zero stands for a camera that hasn't turned yet. Another value, for example from a saved game,
  // is kept.
  if (m_Yaw == 0.0f)
    m_Yaw = first;
  m_Path = path;
  return true;
}

void SecurityCamera::SweepAlongPath()
{
  const VisPathNode_cl* node = m_Path->GetPathNode(m_NodeIndex);
  m_IsPathUnusable = !node;
  if (!node || !TurnTowards(node->GetPosition()))
    return;
  // Only a VaelPath has wait times for its nodes. The next node is chosen at once, but the camera
  // turns to it only after the wait is over.
  if (const VaelPathNodeData* data = VCast<VaelPath>(m_Path.Get()) ? VaelPath::GetNodeData(*node) : nullptr)
    m_NodeWaitTimer = data->m_WaitTime;
  ChooseNextNode();
}

void SecurityCamera::ChooseNextNode()
{
  const int count = m_Path->GetPathNodeCount();
  // On an open path with 5 nodes, the index goes from 4 to 5, which is past the end, so the
  // direction is reversed and the index becomes 3. On a closed path it becomes 1 and the direction
  // stays, because node 4 lies where node 0 does.
  m_NodeIndex += m_PathDirection;
  if (m_NodeIndex >= 0 && m_NodeIndex < count)
    return;
  const bool isPastEnd = m_NodeIndex >= count;
  if (m_Path->IsClosed())  // the last node of a closed path repeats the first
    m_NodeIndex = isPastEnd ? 1 : count - 2;
  else
  {
    m_PathDirection = isPastEnd ? -1 : 1;
    m_NodeIndex = isPastEnd ? count - 2 : 1;
  }
}

// Returns the angle between the direction to a point and the direction of the camera's axis, for a lens that is beside
// the axis.
static float GetOffsetAngle(float offset, float distance)
{
  // An offset of 50 at a distance of 100 gives 30 degrees. The clamp keeps the argument of asin
  // valid when the point is nearer than the offset.
  return distance > 0.0f ? std::asin(std::clamp(offset / distance, -1.0f, 1.0f)) * kDegreesPerRadian : 0.0f;
}

// Returns the yaw at which the lens, not the axis, points at the target. The result can lie
// outside -180 to 180, so callers wrap the differences that they form with it.
float SecurityCamera::GetYawTo(const hkvVec3& point) const
{
  const hkvVec3 toPoint = point - GetPosition();
  return std::atan2(toPoint.y, toPoint.x) * kDegreesPerRadian -
         GetOffsetAngle(LenseOffset.y, Flatten(toPoint).GetLength());
}

bool SecurityCamera::TurnTowards(const hkvVec3& point)
{
  // This depends on the awareness, not on the state. The camera therefore keeps its tracking speed
  // and aims its pitch at the point until the awareness has faded to zero, even when it is already
  // back on its path.
  const bool isTracking = m_Awareness > 0.0f;
  const float maxStep =
      Vision::GetTimer()->GetTimeDifference() * (isTracking ? GetTuning().turnSpeedTracking : GetTuning().turnSpeed);
  float pitch = GetTuning().pitch;
  if (isTracking)
  {
    const hkvVec3 toPoint = point - GetPosition();
    // Pitch counts downwards, hence the minus sign. Without a lens offset, a point 100 below and
    // 100 away on the ground gives 45 degrees.
    pitch = GetOffsetAngle(LenseOffset.z, toPoint.GetLength()) -
            std::atan2(toPoint.z, Flatten(toPoint).GetLength()) * kDegreesPerRadian;
  }
  const bool hasYaw = StepYaw(GetYawTo(point), maxStep);
  // Has to be compared before the step. If the rest fits into one step, the next line covers it
  // completely and the pitch has arrived.
  const bool hasPitch = std::abs(pitch - m_Pitch) <= maxStep;
  m_Pitch += std::clamp(pitch - m_Pitch, -maxStep, maxStep);

  // Separate parts need two calls, and the pitch part also gets the yaw. If one object does both,
  // the second call is enough.
  if (m_YawPart.Get() != m_PitchPart.Get())
    m_YawPart->SetOrientation({m_Yaw, 0.0f, 0.0f});
  m_PitchPart->SetOrientation({m_Yaw, m_Pitch, 0.0f});
  return hasYaw && hasPitch;
}

// Works with angles from the middle of the sweep, so the camera can't leave its range by taking
// the other way round. With a middle of 180 and a reach of 10, a turn from 175 to -175 becomes one
// from -5 to 5 and passes through 180. A target outside the range is moved to its edge, and
// reaching the edge counts as arrival.
bool SecurityCamera::StepYaw(float target, float maxStep)
{
  const float current = WrapAngle180(m_Yaw - m_Sweep.middle);
  float wanted = WrapAngle180(target - m_Sweep.middle);
  if (m_Sweep.reach < 180.0f)
    wanted = std::clamp(wanted, -m_Sweep.reach, m_Sweep.reach);
  else
    wanted = current + WrapAngle180(wanted - current);  // the shorter way round
  m_Yaw = m_Sweep.middle + current + std::clamp(wanted - current, -maxStep, maxStep);
  return std::abs(wanted - current) <= maxStep;
}

void SecurityCamera::StopTurnSound()
{
  if (VSoundInstance* sound = GetSoundInstance(m_TurnSound))
    sound->Stop();
  m_TurnSound = nullptr;
}

void SecurityCamera::UpdateTurnSound(const hkvVec3& oldDirection)
{
  constexpr float kEarshot = 2000.0f;
  // The gap between both speeds keeps the sound from flickering. At 1.5 degrees per second, a
  // running sound goes on but a new one doesn't start.
  constexpr float kStartSpeed = 2.0f;  // degrees per second
  constexpr float kStopSpeed = 1.0f;
  const Avatar* avatar = GetWatchedAvatar();
  const bool isInEarshot = avatar && avatar->GetPosition().GetDistanceTo(GetPosition()) < kEarshot;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  const float speed = seconds > 0.0f ? m_Lens->GetDirection().GetAngleBetween(oldDirection) / seconds : 0.0f;
  if (VSoundInstance* sound = GetSoundInstance(m_TurnSound))
  {
    if (!isInEarshot || speed < kStopSpeed)
      sound->Stop();
  }
  else if (isInEarshot && speed > kStartSpeed)
    m_TurnSound = PlaySoundEvent(GetPosition(), "vael/sfx/office/securitycam_turn");
}

// Watch

void SecurityCamera::Watch()
{
  // A single visible point, such as one forearm, isn't enough to notice the avatar.
  constexpr int kMinBodyPoints = 2;
  m_Tracker->Update(*m_Lens.Get());
  const Avatar* avatar = GetWatchedAvatar();
  if (avatar && std::popcount(m_Tracker->GetVisibleBits()) >= kMinBodyPoints)
    SeeAvatar(*avatar);
  else
    LoseAvatar();
}

void SecurityCamera::SeeAvatar(const GrannyEntity& avatar)
{
  // The awareness reaches 1 after detectionTime seconds in view. With 2 seconds, half a second
  // adds 0.25.
  m_Awareness += Vision::GetTimer()->GetTimeDifference() / GetTuning().detectionTime;
  m_State = State::Noticing;
  if (m_Awareness >= 1.0f)
    RaiseAlarm();
  if (AwarenessRadar* radar = GetAwarenessRadar())
    radar->ReportAwareness(m_Awareness, m_Lens.Get());
  // Refreshed in each frame with the avatar in view, so that StepMotion can continue from the
  // latest position when he disappears.
  m_TrajectoryTimer = GetTuning().trajectoryTrackingTime;
  m_TrackedVelocity = avatar.GetRagdollSpineVelocity() * 0.5f;
  m_LastSeenPoint = avatar.GetBoundingBox().GetCenter();
}

void SecurityCamera::RaiseAlarm()
{
  // Caps the value before it is reported to the radar. It also keeps the alarm on while the avatar
  // stays in view, since the next sum is again at least 1.
  m_Awareness = 1.0f;
  m_State = State::Alarm;
  if (AIZone* zone = FindAIZone(*this))
    zone->SetTarget(GetWatchedAvatar());
}

// The state falls back at once, but the awareness only fades after the trajectory timer has run
// out. It takes trackingLostTime seconds from 1 to 0, so an avatar who reappears early is detected
// sooner.
void SecurityCamera::LoseAvatar()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  m_State = State::Watching;
  if (m_TrajectoryTimer > 0.0f)
    m_TrajectoryTimer -= seconds;
  else
    m_Awareness = std::max(m_Awareness - seconds / GetTuning().trackingLostTime, 0.0f);
}

// Looks

void SecurityCamera::OnVisibilityChanged(bool visible)
{
  for (const Laser& laser : m_Lasers)
    if (laser.beam)
      laser.beam->SetVisible(visible);
  // The plane is hidden in both cases. UpdateVisuals shows it again while the camera is on.
  if (m_LaserPlane)
    m_LaserPlane->SetVisible(false);
}

VColorRef SecurityCamera::GetStateColor() const
{
  if (m_State == State::Inactive)
    return VColorRef(0, 0, 0);
  const AIZone* zone = FindAIZone(*this);
  // A hostile zone turns the light of its active cameras red, including those that don't see the
  // avatar.
  const bool isZoneAlarmed = zone && zone->GetAlertLevel() == kAIAlertLevel_Hostile;
  if (m_State == State::Alarm || isZoneAlarmed)
    return GetTuning().colorRed;
  return m_State == State::Noticing ? GetTuning().colorYellow : GetTuning().colorGreen;
}

void SecurityCamera::UpdateVisuals()
{
  if (m_IsLightMissing)
    return;
  if (!m_Light)
    m_Light = VCast<VisLightSource_cl>(ResolveObjectReference(Light.AsChar()));
  // A light that can't be found is looked up only once. From then on, this method returns at its
  // start.
  m_IsLightMissing = !m_Light;
  if (!m_Light)
    return;
  const bool isOn = m_State != State::Inactive;
  // Trigger switches the light over, so it may only be called when the light differs from the
  // wanted state.
  if (m_Light->IsOn() != isOn)
    m_Light->Trigger();
  const VColorRef color = GetStateColor();
  m_Light->SetColor(color);
  for (VisParticleEffect_cl* effect : {m_Lasers[0].beam.Get(), m_Lasers[1].beam.Get(), m_LaserPlane.Get()})
    if (effect)
    {
      effect->SetVisible(isOn);
      effect->SetColor(color);
    }
  if (!isOn)
    return;
  // Aiming comes first, because the next ray is sent along the direction calculated here.
  AimLasers();
  MeasureLasers();
}

// Aims the beams along the edges of the camera's view, spread across the player's view.
void SecurityCamera::AimLasers()
{
  const hkvVec3& direction = m_Lens->GetDirection();
  const hkvVec3& view = VisRenderContext_cl::GetMainContext()->GetCamera()->GetDirection();
  // The double cross product gives the part of the player's view direction that is at right angles
  // to the lens direction, with the sign reversed. Turning the beams around it spreads them
  // sideways on the screen. For a lens along x and a view along y, the axis is -y and the beams
  // open in the xz plane.
  const hkvVec3 axis = direction.Cross(direction.Cross(view)).GetNormalized();
  const float halfAngle = GetTuning().apertureAngle / 2.0f;
  m_Lasers[0].direction = hkvQuat::FromAxisAndAngle(axis, halfAngle) * direction;
  m_Lasers[1].direction = hkvQuat::FromAxisAndAngle(axis, -halfAngle) * direction;
  for (const Laser& laser : m_Lasers)
    if (laser.beam)
    {
      laser.beam->SetPosition(m_Lens->GetPosition());
      laser.beam->SetDirection(laser.direction);
      laser.beam->SetRayLength(laser.length);
    }
  if (!m_LaserPlane)
    return;
  hkvMat3 rotation;
  rotation.setLookInDirectionMatrix(direction, m_Lasers[0].direction.Cross(m_Lasers[1].direction));
  m_LaserPlane->SetPosition(m_Lens->GetPosition());
  m_LaserPlane->SetRotationMatrix(rotation);
}

// Measures the length of the beams with a single ray, which is used for one beam after the other.
void SecurityCamera::MeasureLasers()
{
  const float maxLength = GetTuning().visualizationDistance;
  if (!m_LaserRay->m_IsDone)
    return;
  // The finished ray belongs to the beam that was chosen last time, so its length is stored before
  // the index changes between 0 and 1. With a maximum of 800 and a hit at fraction 0.25, the beam
  // is 200 long.
  m_Lasers[m_MeasuredLaser].length = m_LaserRay->m_HasHit ? maxLength * m_LaserRay->m_Hit.fraction : maxLength;
  m_MeasuredLaser = 1 - m_MeasuredLaser;
  const hkvVec3& start = m_Lens->GetPosition();
  m_LaserRay->Aim(start, start + m_Lasers[m_MeasuredLaser].direction * maxLength, m_Lens.Get(), GetWatchedAvatar());
  vPhysXModule::Get()->EnqueueRaycast(m_LaserRay.get());
}
