#include "Engine/Base/Assert.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

namespace
{
constexpr CameraBlend kDragBlend{0.9f, 0.9f, 0.9f, 0.5f};
}

// Dragging

void Avatar::StartDragging(GrannyEntity* body)
{
  V_ASSERT(!m_bDragging);
  if (!body)
    return;
  SetZoom(false);
  m_pDragSound = PlaySoundEvent("vael/sfx/dragging_keyoff");
  if (VSoundInstance* sound = GetSoundInstance(m_pDragSound))
    sound->SetParameter("velocity", 0.0f);
  GetCamera().SwitchMode(IsSneaking() ? kCameraMode_SneakDrag : kCameraMode_Drag, this, kDragBlend);
  m_bDragging = true;
  m_pDraggedBody = body;
  vPhysXModule::Get()->OnTick.RegisterCallback(this);
  ChooseGrabBone(*body);
  m_IsAlwaysVisible = true;
}

// Chooses the nearest limb. If it is a leg, the avatar takes both legs.
void Avatar::ChooseGrabBone(const GrannyEntity& body)
{
  m_GrabBone = m_GrabBone2 = "";
  float nearest = FLT_MAX;
  for (const char* bone : {"LeftLeg", "RightLeg", "LeftArm", "RightArm"})
  {
    hkvVec3 position = hkvVec3::Unset();
    body.GetRagdollActorPosition(bone, position);
    const float distance = position.GetDistanceTo(GetPosition());
    if (!(distance < nearest))
      continue;
    nearest = distance;
    m_GrabBone = bone;
  }
  if (m_GrabBone == "LeftLeg")
    m_GrabBone2 = "RightLeg";
  else if (m_GrabBone == "RightLeg")
    m_GrabBone2 = "LeftLeg";
}

static void TakeIntoCurrentZone(Enemy& enemy)
{
  ZoneResource* zone = ZoneSceneManager::Get()->GetCurrentZone();
  if (zone && enemy.GetParentZone() != zone)
    enemy.ChangeZone(zone);
}

// Returns 0 for a body nearby, and 1 for one that is so far away that the avatar must stop.
static float GetDragStrain(const Avatar& avatar, const hkvVec3& body)
{
  const AvatarProperties& properties = avatar.m_Properties;
  return std::clamp((body.GetDistanceTo(avatar.GetPosition()) - properties.DraggingDistanceMin) /
                        (properties.DraggingDistanceMax - properties.DraggingDistanceMin),
                    0.0f, 1.0f);
}

void Avatar::UpdateDragging()
{
  constexpr float kFullSoundSpeed = 150.0f;  // cm/s
  GrannyEntity* body = m_pDraggedBody.Get();
  if (!body)
    return StopDragging();
  GetCamera().SwitchMode(IsSneaking() ? kCameraMode_SneakDrag : kCameraMode_Drag, this, kDragBlend);
  HideBeforeDragCamera();
  if (VSoundInstance* sound = GetSoundInstance(m_pDragSound))
    sound->SetParameter("velocity",
                        std::clamp(body->GetRagdollSpineVelocity().GetLength() / kFullSoundSpeed, 0.0f, 1.0f));
  if (auto* enemy = VCast<Enemy>(body))
    TakeIntoCurrentZone(*enemy);
  m_fDragSpeedFactor = (1.0f - GetDragStrain(*this, body->GetPosition())) * m_Properties.DraggingAvatarSpeedFactor;
}

// Hides the avatar as soon as the camera has reached its head: the player looks through the avatar's eyes.
void Avatar::HideBeforeDragCamera()
{
  constexpr float kArrivedDistance = 10.0f;
  const CameraManager& camera = GetCamera();
  const CameraMode* mode = camera.m_IsPlayerCameraActive ? camera.GetCurrentMode() : nullptr;
  if (!mode || mode->GetDistanceError() <= kArrivedDistance)
    VaelBaseEntity::SetVisible(false);
}

static constexpr float kLift = 0.5f;  // upward part of the pull

// Lifts the trunk of a body that lies lower than the avatar, at most at this speed: it would fly up.
static void LiftTrunk(GrannyEntity& body, float power)
{
  constexpr float kFastest = 100.0f;
  const float missingSpeed = std::max(kFastest - body.GetRagdollSpineVelocity().z, 0.0f);
  body.AccelerateRagdollActor("Spine2", {0.0f, 0.0f, std::min(power * kLift, missingSpeed)});
}

// Pulls the body in each tick of the simulation, the harder the further away it is. In a long frame, a pull that was
// chosen once would throw the body past the avatar.
void Avatar::PullBody(GrannyEntity& body)
{
  constexpr float kPowersPerSecond = 60.0f;  // the powers are changes of velocity per sixtieth of a second
  hkvVec3 hips = body.GetPosition();
  body.GetRagdollActorPosition("Hips", hips);  // the entity follows them only once a frame
  const float strain = GetDragStrain(*this, hips);
  if (strain <= 0.0f)
    return;

  hkvVec3 direction = Flatten(GetPosition() - hips).GetNormalized();
  direction.z = kLift;
  const float power = std::lerp(m_Properties.DraggingPowerMin, m_Properties.DraggingPowerMax, strain) *
                      kPowersPerSecond * vPhysXModule::Get()->GetTickSeconds();
  const hkvVec3 pull = direction.GetNormalized() * power;
  const float share = m_GrabBone2.IsEmpty() ? 1.0f : 0.5f;
  for (const VString& bone : {m_GrabBone, m_GrabBone2})
    body.AccelerateRagdollActor(bone.AsChar(), pull * share);
  if (GetPosition().z > hips.z)
    LiftTrunk(body, power);
}

void Avatar::StopDragging()
{
  V_ASSERT(m_bDragging);
  if (VSoundInstance* sound = GetSoundInstance(std::exchange(m_pDragSound, nullptr)))
    sound->KeyOff();
  VaelBaseEntity::SetVisible(true);
  GetCamera().SwitchMode(IsSneaking() ? kCameraMode_SneakStand : kCameraMode_Stand, this, kDragBlend);
  if (GrannyEntity* body = m_pDraggedBody.Get())
    for (const VString& bone : {m_GrabBone, m_GrabBone2})
      body->ReleaseRagdollActor(bone.AsChar());
  vPhysXModule::Get()->OnTick.DeregisterCallback(this);
  m_pDraggedBody = {};
  m_IsAlwaysVisible = false;
  m_bDragging = false;
}

// Dash

// Switches gravity and collisions off during a dash or teleport.
void Avatar::LetGoOfGround()
{
  GetController()->SetCollisionEnabled(false);
  GetController()->SetControllerGravityEnabled(false);
}

void Avatar::ReturnToGround()
{
  GetController()->SetCollisionEnabled(true);
  RestoreControllerGravity();
}

void Avatar::StartDash(const hkvVec3& target)
{
  m_bDashing = true;
  AnimPlayRequest pose("pla_dash_pose");
  pose.m_NoBlend = true;
  pose.m_Loop = true;
  PlayAnimation(pose, true);
  m_DashBlock.emplace(BlockKind::Input);
  LetGoOfGround();
  m_Dash.Start(*this, target);
}

void Avatar::UpdateDash()
{
  hkvVec3 point, direction;
  switch (m_Dash.Update(4.0f * m_Properties.CoverDashDistanceMax, point, direction))
  {
    case DashFlight::State::Searching:
      break;
    case DashFlight::State::Flying:
      GetController()->IncMotionDelta(point - GetPosition());
      SetDirection(Flatten(direction));
      break;
    case DashFlight::State::NoWay:
      TeleportInsteadOfDash();
      break;
    case DashFlight::State::Arrived:
      FinishDash(true);
      break;
    case DashFlight::State::Cancelled:
      FinishDash(false);
      break;
  }
}

// Replaces the dash by a teleport. The cover move continues and ends with the teleport.
void Avatar::TeleportInsteadOfDash()
{
  g_Callbacks.OnDashFinished.DeregisterCallback(this);
  g_Callbacks.OnTeleportFinished.RegisterCallback(this);
  FinishDash(false);
  m_eMoveState = AvatarMoveState::TeleportingToCover;
  StartTeleport(m_Dash.GetTarget());
}

void Avatar::FinishDash(bool arrived)
{
  V_ASSERT(m_bDashing);
  m_bDashing = false;
  GoToState(GetState(BodyState::Move));  // the pose of the flight has no end
  m_DashBlock.reset();
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Walk);
  ReturnToGround();
  if (arrived)
    TeleportTo(m_Dash.GetTarget(), false, true);
  m_Dash.Finish();
  g_Callbacks.OnDashFinished.TriggerCallbacks();
}

// Teleport. The avatar vanishes, flies as an invisible ragdoll and appears again.

void Avatar::StartTeleport(const hkvVec3& target)
{
  V_ASSERT(target.IsValid() && !m_bDashing && !m_bTeleporting);
  m_TeleportBlock.emplace(BlockKind::Input);
  SetDirection(Flatten(target - GetPosition()));
  PlayAnimation(AnimPlayRequest("pla_teleport_in"));
  m_vTeleportStart = GetPosition();
  m_vTeleportTarget = target;
  m_pTeleportEffect->StartVanish();
  m_bTeleporting = m_bTeleportFirstFrame = true;
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Teleport);
  PositionEventData data(&g_Callbacks.OnAvatarTeleportStarted, GetPosition());
  g_Callbacks.OnAvatarTeleportStarted.TriggerCallbacks(&data);
}

void Avatar::UpdateTeleport()
{
  constexpr float kArrivalDistance = 50.0f;
  if (std::exchange(m_bTeleportFirstFrame, false))
    return;
  LetGoOfGround();
  SetDirection(Flatten(m_vTeleportTarget - GetPosition()));
  if (m_pTeleportEffect->GetPhase() != TeleportPhase::Vanishing)
    FlyTowards(m_vTeleportTarget, kTeleportSpeed);
  if (m_vTeleportTarget.GetDistanceTo(GetPosition()) <= kArrivalDistance)
    FinishTeleport(true);
}

// Returns the place where an interrupted flight ends: the nearest one on the way back where the avatar has room. The
// flight leads through walls and furniture.
hkvVec3 Avatar::FindPlaceOnWayBack() const
{
  constexpr float kStep = 25.0f;
  constexpr hkvVec3 kClearance(0, 0, 25);
  const hkvVec3 wayBack = m_vTeleportStart - GetPosition();
  for (float distance = 0.0f; distance < wayBack.GetLength(); distance += kStep)
  {
    const hkvVec3 place = GetPosition() + wayBack.GetNormalized() * distance + kClearance;
    if (IsCapsuleFreeAt(place))
      return place;
  }
  return m_vTeleportStart;
}

void Avatar::FinishTeleport(bool atTarget)
{
  V_ASSERT(m_bTeleporting);
  const bool wasDash = m_eMoveState == AvatarMoveState::TeleportingToCover;
  const hkvVec3 place = atTarget ? m_vTeleportTarget : FindPlaceOnWayBack();
  m_TeleportBlock.reset();
  m_pTeleportEffect->StartAppear();  // ends the ragdoll, so that the avatar can be placed by his feet
  ReturnToGround();
  TeleportTo(place, false, true);
  m_bTeleporting = false;
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Walk);
  g_Callbacks.OnTeleportFinished.TriggerCallbacks();
  if (m_eMoveState == AvatarMoveState::Normal)
    PlayAnimationByName("pla_teleport_out");
  const auto* leap = static_cast<const ShadowLeapSkill*>(GetSkillManager().GetSkill("shadow_leap"));
  if (leap && !wasDash && m_eMoveState != AvatarMoveState::OnLedge)
    leap->EmitLandingNoise();
}
