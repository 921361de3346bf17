/*
 * Switches a character between move types and fits its capsule, gravity, foot placement and states
 * to the new one. SetMoveType changes the type at once or, for an avatar leaving a crouched type,
 * first sends a ray to look for headroom. UpdateMoveTypeState collects the result, applies the
 * climbing rules and requests states once the type has changed. A smaller capsule is applied
 * directly, while a larger one waits in m_PendingCapsule as SettleCapsule counts down.
 */
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/Animations/Character/ActingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Entities/Physics/RaycastRequest.h"

static constexpr int kCapsuleSettleFrames = 2;

void ActingCharacter::SetMoveType(MOVETYPE type)
{
  const bool isCrouching = m_MoveType == MOVE_SNEAK || m_MoveType == MOVE_COVER;
  // The avatar keeps its crouched type until the ray is back. Asking again for the current type
  // makes this false, which drops a change that is still waiting.
  m_Capsules.m_HeadroomPending = GetTraits().isAvatar && isCrouching && type != m_MoveType;
  if (m_Capsules.m_HeadroomPending)
    StartHeadroomTest(type);
  else if (std::exchange(m_MoveType, type) != type)
    UpdateControllerForMoveType();
}

// Tests the headroom for a move type. A ray that is still in flight belongs to an earlier request and is kept.
void ActingCharacter::StartHeadroomTest(MOVETYPE type)
{
  RaycastRequest& ray = *m_Capsules.m_HeadroomRay;
  if (!ray.m_IsDone)
    return;
  m_Capsules.m_PendingMoveType = type;
  const CapsuleRecord& standing = m_Capsules.m_CapsuleNormal;
  // The ray starts halfway up the standing capsule and ends at its top, with both round ends added
  // to the height: for height 100 and radius 30 it runs from 50 to 160 above the position.
  ray.Aim(GetPosition() + hkvVec3(0.0f, 0.0f, standing.height * 0.5f),
          GetPosition() + hkvVec3(0.0f, 0.0f, standing.height + 2.0f * standing.radius), this);
  if (vPhysXModule* physics = vPhysXModule::Get())
    physics->EnqueueRaycast(&ray, kCollisionMask_Ground);
}

void ActingCharacter::UpdateMoveTypeState()
{
  // Comes first, so that a type set by the test is handled in this same update.
  if (m_Capsules.m_HeadroomPending && m_Capsules.m_HeadroomRay->m_IsDone)
    FinishHeadroomTest();
  if (m_MoveType == MOVE_CLIMB)
    HoldOnWall();
  else if (m_Capsules.m_PrevMoveType == MOVE_CLIMB)
    LetGoOfWall();
  // The previous type must be overwritten after the climbing check has read it, or LetGoOfWall
  // would not run when a climb ends.
  if (std::exchange(m_Capsules.m_PrevMoveType, m_MoveType) != m_MoveType)
    RequestMoveTypeStates();
}

void ActingCharacter::CrouchAgain()
{
  if (m_MoveType == MOVE_SNEAK && IsAnyActive(BodyState::Idle01) && !m_Playback.IsAnyOneShotPlaying())
    RequestMoveTypeStates();
}

void ActingCharacter::FinishHeadroomTest()
{
  const bool hasHeadroom = !m_Capsules.m_HeadroomRay->m_HasHit;
  m_Capsules.m_HeadroomPending = false;
  // A hit leaves the avatar sneaking, even if it came from cover.
  m_MoveType = hasHeadroom ? m_Capsules.m_PendingMoveType : MOVE_SNEAK;
  if (hasHeadroom)
    UpdateControllerForMoveType();
}

void ActingCharacter::HoldOnWall()
{
  if (m_Controller)
    m_Controller->SetControllerGravityEnabled(false);
  StopTurning();
  m_Feet.m_FootIkAllowed = false;
}

void ActingCharacter::LetGoOfWall()
{
  RestoreControllerGravity();
  SetRigidBodyCollision(true);
  if (!IsRagdollEnabled())
    MakeRagdollKinematic();
  m_Feet.m_FootIkAllowed = m_Feet.m_FootIkConfigured;
}

void ActingCharacter::RequestMoveTypeStates()
{
  // The fold makes the requests one by one, in the order of the arguments.
  const auto request = [this](auto... states) { (RequestChangeTo(GetState(states)), ...); };
  switch (m_MoveType)
  {
    case MOVE_NORMAL:
      if (IsAvatar())
        GoToState(GetState(BodyState::Move));
      if (IsWeaponBusy())
        return request(BodyState::StandAttack, BodyState::WalkRunAttack);
      return request(BodyState::StandNormal, BodyState::WalkRunNormal);
    case MOVE_SNEAK:
      // A running one-shot is not interrupted by the jump to Move; the requests below are still
      // made.
      if (!m_Playback.IsAnyOneShotPlaying())
        GoToState(GetState(BodyState::Move));
      return request(BodyState::Move, BodyState::StandSneak, BodyState::WalkRunSneak);
    case MOVE_CLIMB:
      if (!IsAvatar())
        return;
      request(BodyState::WalkRunClimb);
      return ForceStatePathTo(GetState(BodyState::StandClimb));
    case MOVE_COVER:
      if (IsAvatar())
        request(BodyState::StandCover, BodyState::WalkRunCover);
      return;
    case MOVE_HUMAN:
      return request(BodyState::WalkRunHuman);
  }
}

// The capsule

void ActingCharacter::UpdateControllerForMoveType()
{
  if (m_MoveType == MOVE_SNEAK)
    return SetCapsule(m_Capsules.m_CapsuleSneak);
  if (m_MoveType == MOVE_COVER)
    return SetCapsule(m_Capsules.m_CapsuleCover);
  // This can only switch the flag on. For a climbing character, HoldOnWall clears it again on each
  // update.
  m_Feet.m_FootIkAllowed |= m_Feet.m_FootIkConfigured;
  SetCapsule(m_Capsules.m_CapsuleNormal);
}

// Shrinks the capsule at once. A capsule that grows is applied only after the character has been held still for some
// frames.
void ActingCharacter::SetCapsule(const CapsuleRecord& capsule)
{
  if (!m_Controller)
    return;
  m_Capsules.m_PendingCapsule = capsule;
  if (capsule.height > m_Controller->GetCapsuleHeight())
  {
    m_Capsules.m_CapsuleSettleFrames = kCapsuleSettleFrames;
    return;
  }
  ResetMotionDeltaUser();
  ApplyPendingCapsule();
}

// Counts the frames until the larger capsule is applied. The controller needs no lift, because it is placed by the feet
// and grows upwards.
void ActingCharacter::SettleCapsule()
{
  ControllerState& state = m_Capsules;
  if (state.m_CapsuleSettleFrames < 0)
  {
    state.m_fHeldHeight = ControllerState::kNoHeldHeight;
    return;
  }
  // The count runs 2, 1, 0, -1: the first call stores the height, that call and the next two hold
  // it, and the fourth forgets it.
  if (state.m_CapsuleSettleFrames-- == kCapsuleSettleFrames)
  {
    state.m_fHeldHeight = GetPosition().z;
    ResetMotionDeltaUser();
  }
  SetPosition({GetPosition().x, GetPosition().y, state.m_fHeldHeight});
}

void ActingCharacter::ApplyPendingCapsule()
{
  if (!m_Controller)
    return;
  // Must be compared before the controller is rebuilt with the pending capsule. At a count of 0
  // the character is placed even if the capsule is unchanged.
  const bool isUnchanged = GetCapsule() == m_Capsules.m_PendingCapsule;
  ReinitCapsuleController(m_Capsules.m_PendingCapsule);
  if (isUnchanged && m_Capsules.m_CapsuleSettleFrames == 0)
    return;
  hkvVec3 position = GetPosition();
  if (m_Capsules.m_fHeldHeight > ControllerState::kNoHeldHeight)
    position.z = m_Capsules.m_fHeldHeight;
  TeleportTo(position, false, false);
}
