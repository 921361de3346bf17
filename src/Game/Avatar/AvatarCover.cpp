/*
 * Moves the avatar into and out of cover and over railings. m_eMoveState says which step is under
 * way: starting a move registers for a callback, and the end of the dash, teleport or clip comes
 * back through OnHandleCallback, which goes on to the next step. UpdateCoverAndLedge picks up
 * cover moves that ended without arriving, and makes an avatar on a ledge climb. A ledge move also
 * takes the avatar out of gravity and collisions, so the way out of it has to lead through
 * FinishLedgeMove, which undoes this.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMesh.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/Entities/Cover/VaelLedge.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static bool IsCoverControlDown()
{
  VaelInputMap* input = GetInputMap();
  return input &&
         (input->GetTriggerState(kTrigger_Cover) != 0.0f || input->GetTriggerState(kTrigger_CoverHeld) != 0.0f);
}

static int GetCoverCameraMode(float sideSign)
{
  return sideSign > 0.0f ? kCameraMode_CoverRight : kCameraMode_CoverLeft;
}

// Entering and leaving cover

bool Avatar::StartCoverMove(const CoverCandidate& target, bool dash)
{
  if (m_bTeleporting || !target.isValid)
    return false;
  m_CoverTarget = target;
  m_iCoverSide = GetSelectionManager()->GetCoverSide() ? 0 : 1;
  m_fCoverSideSign = m_iCoverSide == 0 ? 1.0f : -1.0f;
  // Must be read before LeaveCover and SetMoveType below change the move type. Normal and human
  // movement give 0, others 1.
  m_iCoverApproachKind = GetMoveType() == MOVE_NORMAL || GetMoveType() == MOVE_HUMAN ? 0 : 1;
  ForceState(GetState(m_iCoverSide == 0 ? BodyState::StandCoverRight : BodyState::StandCoverLeft));
  SetZoom(false);

  // Remembered first, because LeaveCover sets the state to Normal. The new state is in place
  // before the dash or teleport starts, as OnMoveFinished ignores the end of a move in other
  // states.
  const bool wasInCover = m_eMoveState == AvatarMoveState::InCover;
  if (wasInCover)
    LeaveCover(true);
  m_eMoveState = wasInCover ? AvatarMoveState::ChangingCover : AvatarMoveState::EnteringCover;
  SetMoveType(MOVE_COVER);
  if (dash)
  {
    g_Callbacks.OnDashFinished.RegisterCallback(this);
    StartDash(target.target);
  }
  else
  {
    g_Callbacks.OnTeleportFinished.RegisterCallback(this);
    StartTeleport(target.target);
  }
  return true;
}

void Avatar::LeaveCover(bool stopSteerer)
{
  if (stopSteerer)
    StopSteerer();
  // Cover counts as sneaking: an avatar that went into it upright had its move type changed to
  // MOVE_COVER, and so comes out sneaking.
  m_bSneaking = GetMoveType() == MOVE_SNEAK || GetMoveType() == MOVE_COVER;
  SetMoveType(m_bSneaking ? MOVE_SNEAK : MOVE_NORMAL);
  m_eMoveState = AvatarMoveState::Normal;
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Walk);
}

// Called after loading a game that was saved in cover. The avatar leaves cover unless the player holds the control.
void Avatar::LeaveLoadedCover()
{
  if (!std::exchange(m_bLeaveCoverAfterLoad, false))
    return;
  if (IsCoverControlDown())
    GetCamera().SwitchModeWithTarget(this, GetCoverCameraMode(m_fCoverSideSign));
  else
    LeaveCover(true);
}

bool Avatar::FindCoverSwitch(float direction)
{
  constexpr float kCornerAngle = 50.0f, kCornerSeconds = 1.5f;
  // A copy from before the search, since FindSneakPosition writes the new place into
  // m_CoverTarget. A turn of the wall by 90 degrees starts a corner walk of up to 1.5 s; one of 30
  // degrees doesn't.
  const hkvVec3 lastNormal = Flatten(m_CoverTarget.wallNormal);
  if (m_eMoveState != AvatarMoveState::InCover ||
      !VaelGame::Get()->GetCoverFinder().FindSneakPosition(m_CoverTarget, direction))
    return false;
  if (lastNormal.GetAngleBetween(Flatten(m_CoverTarget.wallNormal)) > kCornerAngle)
  {
    m_fCornerTimeLeft = kCornerSeconds;
    m_CornerInput = m_vDesiredMove;
  }
  return true;
}

// Returns whether the avatar is walking around a corner. It then ignores the player's input, because there is no cover
// on the way.
bool Avatar::TurnCorner()
{
  constexpr float kPace = 0.2f, kReach = 8.0f;
  if (m_fCornerTimeLeft <= 0.0f)
    return false;
  const hkvVec3 way = Flatten(m_CoverTarget.groundPoint - GetPosition());
  // The time runs down only while the avatar is more than 8 units away; nearer, it drops to 0.0
  // and this is the last step. The limit of 1.5 s ends the walk if something holds the avatar up.
  m_fCornerTimeLeft = way.GetLength() > kReach ? m_fCornerTimeLeft - Vision::GetTimer()->GetTimeDifference() : 0.0f;
  m_CoverTarget.side = GetCoverSide(m_CoverTarget.wallNormal);
  const hkvVec3 input = way.GetNormalized() * kPace;
  Move(input.x, input.y);
  return true;
}

// Callbacks at the end of moves

void Avatar::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  GrannyEntity::OnHandleCallback(data);
  VisCallback_cl* sender = data->m_pSender;
  // The sender tells the type of the data, so the cast is valid only after this comparison.
  if (sender == &g_Callbacks.OnAnimationFinished)
    OnClipFinished(*static_cast<AnimationFinishedData*>(data));
  else if (sender == &g_Callbacks.OnDashFinished || sender == &g_Callbacks.OnTeleportFinished)
    OnMoveFinished();
  else if (GrannyEntity* body = m_pDraggedBody.Get(); body && sender == &vPhysXModule::Get()->OnTick)
    PullBody(*body);
}

void Avatar::OnClipFinished(const AnimationFinishedData& playback)
{
  if (playback.m_StateMachine != GetRootStateMachine())
    return;
  if (playback.m_Name.EqualsI("pla_jump_over_railing"))
    EnterLedge();
  else if (playback.m_Name.EqualsI("pla_climb_over_railing"))
    FinishLedgeMove();
}

bool Avatar::IsTakingCover() const
{
  return m_eMoveState == AvatarMoveState::InCover || m_eMoveState == AvatarMoveState::EnteringCover ||
         m_eMoveState == AvatarMoveState::ChangingCover;
}

// TeleportingToCover counts here but not in IsTakingCover; InCover is the other way round.
bool Avatar::IsMovingToCover() const
{
  return m_eMoveState == AvatarMoveState::EnteringCover || m_eMoveState == AvatarMoveState::ChangingCover ||
         m_eMoveState == AvatarMoveState::TeleportingToCover;
}

void Avatar::OnMoveFinished()
{
  constexpr float kReach = 50.0f;
  if (m_eMoveState == AvatarMoveState::TeleportingToLedge)
    return EnterLedge();
  // A dash may turn into a teleport, and both may end early in UV light.
  if (!IsMovingToCover() || GetPosition().GetDistanceTo(m_CoverTarget.target) > kReach)
    return;
  // Drops both, whichever one StartCoverMove registered. Moves that ended more than 50 units off
  // don't get here; UpdateCoverAndLedge calls LeaveCover for them once neither a dash nor a
  // teleport runs.
  g_Callbacks.OnDashFinished.DeregisterCallback(this);
  g_Callbacks.OnTeleportFinished.DeregisterCallback(this);
  PlaySoundEvent(GetPosition(), "vael/sfx/character/cover_dash");
  m_pLedgeToken = nullptr;
  if (IsCoverControlDown())
    EnterCover();
  else
    LeaveCover(true);
}

void Avatar::EnterCover()
{
  m_eMoveState = AvatarMoveState::InCover;
  // Clears what is left of an earlier corner, or TurnCorner would take over the movement at once.
  m_fCornerTimeLeft = 0.0f;
  m_CornerInput = {};
  ForceStatePathTo(GetState(BodyState::WalkRunCover));
  SetMoveType(MOVE_COVER);
  GetCamera().SwitchModeWithTarget(this, GetCoverCameraMode(m_fCoverSideSign));
}

// StartCoverMove sets 0 or 1; this value means that the hands have been let go, so that
// ReleaseCoverHands runs once per move.
constexpr int kNoCoverApproach = 3;

void Avatar::UpdateCoverAndLedge()
{
  if (IsMovingToCover() && !m_bDashing && !m_bTeleporting)
    LeaveCover(true);
  if (m_iCoverApproachKind != kNoCoverApproach)
    ReleaseCoverHands();
  if (m_eMoveState == AvatarMoveState::OnLedge)
    TryClimbOverRailing();
}

void Avatar::ReleaseCoverHands()
{
  constexpr float kReleaseTime = 0.2f;
  const ArmReach& reach = GetArmReach();
  if (reach.m_ArmIkMode != ArmIkMode::Off)
    RequestArmIk(hkvVec3::Unset(), hkvVec3::Unset(), kReleaseTime, reach.m_ArmIkSide, ArmIkMode::FadeOut);
  m_iCoverApproachKind = kNoCoverApproach;
}

// Ledges. The avatar leaps to a railing, holds on to it and climbs over it.

static constexpr VaelLedge::Search kLedgeSearch{.farDistance = 100.0f};

VaelLedge* Avatar::GetLedge() const
{
  return m_pLedgeToken ? static_cast<VaelLedge*>(m_pLedgeToken->GetObject()) : nullptr;
}

void Avatar::StartRailingJump(VaelLedge* ledge, const hkvVec3& target)
{
  VaelLedge::ClimbPositions positions;
  if (!ledge || m_Permissions.SkillTeleportCover == 0 ||
      !ledge->ComputeClimbPositions(GetPosition(), positions, false, kLedgeSearch))
    return;
  // At first, this is the place where the avatar holds on; EnterLedge puts it there after the
  // teleport to target. TryClimbOverRailing later stores the landing place behind the railing in
  // the same field.
  m_vClimbPosition = positions.teleport;
  m_pLedgeToken = VaelLedge::GetOccupantToken(*ledge);
  UpdateAimDirection(-positions.normal);
  SetDirection(-positions.normal);
  SetFreeOfWorld(true);
  m_eMoveState = AvatarMoveState::TeleportingToLedge;
  g_Callbacks.OnTeleportFinished.RegisterCallback(this);
  StartTeleport(target);
}

// Switches gravity and collisions off while the avatar is on a ledge, so that nothing pushes or drops it.
void Avatar::SetFreeOfWorld(bool isFree)
{
  if (vPhysXCharacterController* controller = GetController(); controller && isFree)
    controller->SetControllerGravityEnabled(false);
  if (!isFree)
    RestoreControllerGravity();
  SetControllerCollisionFlag(!isFree);
  SetRagdollActorsGroup(isFree ? kCollisionGroup_None : GetRagdollCollisionGroup());
  SetRigidBodyCollision(!isFree);
  SetFootIkEnabled(!isFree);
}

void Avatar::EnterLedge()
{
  g_Callbacks.OnTeleportFinished.DeregisterCallback(this);
  g_Callbacks.OnAnimationFinished.DeregisterCallback(this);
  SetFreeOfWorld(true);
  SetMoveType(MOVE_CLIMB);
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Ledge);
  m_eMoveState = AvatarMoveState::OnLedge;
  TeleportTo(m_vClimbPosition, true, true);
}

void Avatar::TryClimbOverRailing()
{
  constexpr float kRadiusScale = 0.9f;
  VaelLedge::ClimbPositions positions;
  const VaelLedge* ledge = GetLedge();
  if (!ledge || !ledge->ComputeClimbPositions(GetPosition(), positions, false, kLedgeSearch))
    return LeaveLedge();  // the ledge may have been unloaded with its zone
  m_vClimbPosition = positions.jumpOver;
  // The capsule is tested with 0.9 of its radius, so that a slight touch at the landing place
  // doesn't block the climb. A single overlap is enough to choose the leap instead.
  if (VaelGame::Get()->GetCoverFinder().TestCapsule(m_vClimbPosition, false, g_AvatarSwitches.ledgeShowDebugCapsule,
                                                    kRadiusScale) > 0)
    return LeapBehindBlockedLedge();
  StopAiming(true);
  SetFreeOfWorld(true);
  // Leaving OnLedge keeps UpdateCoverAndLedge from starting the climb again, and the new state
  // tells FinishLedgeMove to put the avatar at the climb position.
  m_eMoveState = AvatarMoveState::ClimbingRailing;
  g_Callbacks.OnAnimationFinished.RegisterCallback(this);
  PlayAnimation(MakeClimbRequest());
}

// Returns the request for the climbing clip, which is made for a thin railing. Aligned to this target, the avatar
// reaches the climb position over a broader one, too.
AnimPlayRequest Avatar::MakeClimbRequest() const
{
  AnimPlayRequest request("pla_climb_over_railing");
  request.m_NoBlend = true;
  hkvVec3 wayBack, direction;
  GetAnimationDisplacement(request.m_Name.AsChar(), wayBack, direction);
  // The clip has to start where its displacement ends at the climb position. With no rotation, a
  // climb position of (500, 0, 0) and a way back of (-120, 0, 0) give a start at (380, 0, 0). The
  // matrix turns the way back from the avatar's axes into the world's.
  request.m_vTargetPosition = m_vClimbPosition + GetRotationMatrix() * wayBack;
  request.m_vTargetDirection = GetDirection();
  request.m_fAlignTime = 1.2f;
  return request;
}

// The nearest free place may be in the next room.
static bool IsWallBetween(const hkvVec3& a, const hkvVec3& b)
{
  constexpr hkvVec3 kAboveFurniture(0.0f, 0.0f, 250.0f);
  // The ray runs 250 units above both points, so that lower objects don't count as walls.
  return CastCoverRay(a + kAboveFurniture, b + kAboveFurniture).has_value();
}

void Avatar::LeapBehindBlockedLedge()
{
  constexpr float kSearchRadius = 250.0f;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  const NavMeshPoint place = mesh ? mesh->searchNearestPoint(m_vClimbPosition, kSearchRadius) : NavMeshPoint();
  // Has to come before StartTeleport, as it stops the steerer and sets the state to Normal.
  // m_vClimbPosition keeps its value for the wall test. If there is no mesh or no place within 250
  // units, the avatar just leaves the ledge.
  LeaveLedge();
  if (place.node.IsValid() && !IsWallBetween(m_vClimbPosition, place.position))
    StartTeleport(place.position);
}

void Avatar::LeaveLedge()
{
  StopAiming(true);
  StopSteerer();
  // Any state but ClimbingRailing makes FinishLedgeMove skip the teleport and the noise.
  m_eMoveState = AvatarMoveState::LeavingLedge;
  FinishLedgeMove();
}

void Avatar::FinishLedgeMove()
{
  g_Callbacks.OnTeleportFinished.DeregisterCallback(this);
  g_Callbacks.OnAnimationFinished.DeregisterCallback(this);
  m_pLedgeToken = nullptr;
  // Tested before the state is reset below. The avatar is put behind the railing before
  // SetFreeOfWorld(false) brings collisions back, or the railing could push it.
  if (m_eMoveState == AvatarMoveState::ClimbingRailing)
  {
    TeleportTo(m_vClimbPosition, true, true);
    EmitAIStimulusWithRadius(kAIStimulus_SuspiciousNoise, this, m_vClimbPosition,
                             GetSkillManager().GetValue("shadow_leap_noise", 0.0f));
  }
  m_eMoveState = AvatarMoveState::Normal;
  SetFreeOfWorld(false);
  SetMoveType(m_bSneaking ? MOVE_SNEAK : MOVE_NORMAL);
  GetCamera().SwitchModeWithTarget(this, kCameraMode_Walk);
}
