/*
 * Moves characters between stances by steering their state machines: the cover of guards first,
 * then the idle poses of story characters. EnterCover stores the side in m_Cover, and the later
 * leans read it from there. Many methods first request the child state in which a movement shall
 * end, and then go to the state that plays the movement. The cover methods that change state leave
 * characters that aren't enemies alone, except for RequestCoverThrow.
 */
#include "Engine/Physics/CharacterController.h"
#include "Game/Animations/Character/ActingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"

// The cover of guards

void ActingCharacter::EnterCover(const hkvVec3& position, const hkvVec3& direction, const hkvVec2& sideReference,
                                 CoverSize size)
{
  constexpr float kSlideTime = 0.25f;  // seconds
  if (!IsEnemy())
    return;
  // Comes before the first use of a CoverState, because the same value stands for a different node
  // in small and big cover.
  ResolveCoverStates(size != CoverSize::Small);
  StopAiming(true);
  StopTurning();
  SetMoveType(MOVE_COVER);

  // The sign of the 2D cross product gives the side. Direction (1, 0) with reference (0, 1) gives
  // 1, so right; reference (0, -1) gives -1, so left. Parallel vectors give 0 and count as left.
  const bool isRight = direction.x * sideReference.y - direction.y * sideReference.x > 0.0f;
  m_Cover = {position, direction, isRight ? CoverSide::Right : CoverSide::Left, size};
  SetDesiredMovement(position, -direction, kSlideTime);  // the think step then keeps this facing
  // Fixes the side of a later throw now, so that RequestCoverThrow only has to enter ThrowGrenade.
  RequestChangeTo(GetState(isRight ? CoverState::ThrowGrenadeRight : CoverState::ThrowGrenadeLeft));
  GoToState(GetState(CoverState::IdleNormal));
}

// Also has an effect while the character is still entering the cover.
void ActingCharacter::LeaveCover(bool stopSteerer)
{
  if (!IsEnemy() || !IsAnyActive(BodyState::EnemyCover))
    return;
  if (stopSteerer)
    StopSteerer();
  GoToState(GetState(BodyState::Move));
  SetMoveType(MOVE_NORMAL);
}

bool ActingCharacter::IsCoverLeanOutActive() const
{
  return IsStateCurrent(GetState(CoverState::IdleLeft)) || IsStateCurrent(GetState(CoverState::IdleRight)) ||
         IsStateCurrent(GetState(CoverState::ShootLeft)) || IsStateCurrent(GetState(CoverState::ShootRight));
}

bool ActingCharacter::IsCoverLeanInActive() const
{
  // Idle is also the parent of IdleLeft and IdleRight, so on its own it wouldn't prove that the
  // guard is behind the cover. The side poses and the lean movements are ruled out first.
  if (IsAnyActive(CoverState::IdleLeft, CoverState::IdleRight, CoverState::ShootLeft, CoverState::ShootRight,
                  CoverState::Out, CoverState::In))
    return false;
  return IsStateCurrent(GetState(CoverState::Idle)) || IsAnyActive(CoverState::Reload);
}

bool ActingCharacter::StartCoverLeanIn()
{
  if (!IsEnemy())
    return false;
  if (IsAnyActive(CoverState::IdleNormal))
    return true;
  // Chosen before the movement starts, so that the lean ends in the normal idle pose.
  RequestChangeTo(GetState(CoverState::IdleNormal));
  return GoToState(GetState(m_Cover.side == CoverSide::Left ? CoverState::InLeft : CoverState::InRight));
}

// Chooses the idle and shoot poses of the side first, because the lean ends in them.
bool ActingCharacter::StartCoverLeanOut()
{
  if (!IsEnemy())
    return false;
  const bool isLeft = m_Cover.side == CoverSide::Left;
  const CoverState idle = isLeft ? CoverState::IdleLeft : CoverState::IdleRight;
  // Leaning out on either side is enough here; the side isn't corrected.
  if (IsCoverLeanOutActive() || IsAnyActive(idle))
    return true;
  RequestChangeTo(GetState(idle));
  RequestChangeTo(GetState(isLeft ? CoverState::ShootLeft : CoverState::ShootRight));
  return GoToState(GetState(isLeft ? CoverState::OutLeft : CoverState::OutRight));
}

void ActingCharacter::RequestCoverThrow()
{
  StopMoving();
  GoToState(IsInEnemyCover() ? GetState(CoverState::ThrowGrenade) : GetState(BodyState::EnemyThrowGrenade));
}

bool ActingCharacter::IsThrowingGrenade() const
{
  return IsAnyActive(BodyState::EnemyThrowGrenade, CoverState::ThrowGrenade);
}

// Idle poses of story characters

void ActingCharacter::RequestDialogTransition(const char* name)
{
  if (auto* dialog = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::Dialog)))
    dialog->StartNamedTransition(name);
}

void ActingCharacter::RequestStoryIdle(const char* transition)
{
  // From outside the dialog poses, the character enters through the default pose, so the named
  // transition has a pose to start from. Inside them, the current pose stays the start.
  if (!IsAnyActive(BodyState::Dialog))
    GoToState(GetState(BodyState::DialogYvraIdleDefault));
  GoToState(GetState(BodyState::Dialog));
  RequestDialogTransition(transition);
}

void ActingCharacter::IdleToDefault()
{
  RequestStoryIdle("ToDefault");
}

void ActingCharacter::IdleToIdle01()
{
  RequestStoryIdle("ToIdle01");
}

void ActingCharacter::IdleToIdle02()
{
  RequestStoryIdle("ToIdle02");
}

void ActingCharacter::IdleToWindow()
{
  RequestStoryIdle("ToWindow");
}

void ActingCharacter::IdleLean()
{
  // Three cases: a character that isn't leaning yet goes to the wall, one with folded arms unfolds
  // them, and one that already leans with free arms is left as it is.
  if (!IsAnyActive(BodyState::DialogLeanWall))
  {
    GoToState(GetState(BodyState::Dialog));
    ForceState(GetState(BodyState::WallIdle));
    RequestDialogTransition("Lean");
  }
  else if (IsActiveElement(GetState(BodyState::WallFoldArmsLoop)))
    RequestChangeTo(GetState(BodyState::WallFoldArmsOut));
}

void ActingCharacter::IdleLeanFoldArms()
{
  // Has to precede IdleLean, which would unfold the arms again.
  if (IsActiveElement(GetState(BodyState::WallFoldArmsLoop)))
    return;
  IdleLean();
  // Looks only at the wall's own machine, so it can succeed while the transition to the wall is
  // still running.
  if (IsActiveElement(GetState(BodyState::WallIdle)))
    RequestChangeTo(GetState(BodyState::WallFoldArmsIn));
}

void ActingCharacter::IdleStand()
{
  if (IsAnyActive(BodyState::DialogStand))
    return;
  GoToState(GetState(BodyState::Dialog));
  RequestDialogTransition("Stand");
}

void ActingCharacter::IdleDefault()
{
  if (!IsAnyActive(BodyState::Dialog))
    return;
  IdleStand();
  // Idle01 lies beside Dialog, not inside it, so this request leads out of the dialog poses after
  // standing up.
  RequestChangeTo(GetState(BodyState::Idle01));
}
