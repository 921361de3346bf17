#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/GrannyEntity.h"

// Crouching

bool GrannyEntity::IsSneaking() const
{
  if (IsInEnemyCover())
    return m_Cover.size == CoverSize::Small && !IsAnyActive(BodyState::CoverSmallIdleStand);
  return IsActiveElement(GetState(BodyState::StandSneak));
}

// False while the character crouches down or stands up. IsSneaking is false then, too.
bool GrannyEntity::IsStanding() const
{
  if (IsInEnemyCover())
    return m_Cover.size != CoverSize::Small || IsStateCurrent(GetState(BodyState::CoverSmallIdleStand));
  const gstate::Node* sneak = GetState(BodyState::StandSneak);
  const gstate::state_machine* machine = GetOwningMachine(sneak);
  return machine && !machine->GetRunningTransition() && !IsActiveElement(sneak);
}

// The cover of guards

void GrannyEntity::ResolveCoverStates(bool isBig)
{
  m_CoverStateTable.Fill([&](CoverState state) { return FindState(GetStatePath(state, isBig)); });
}

bool GrannyEntity::IsInEnemyCover() const
{
  return IsStateCurrent(GetState(BodyState::EnemyCover));
}

void GrannyEntity::EnterCover(const hkvVec3& position, const hkvVec3& direction, const hkvVec2& sideReference,
                              CoverSize size)
{
  constexpr float kSlideTime = 0.25f;  // seconds
  if (!IsEnemy())
    return;
  ResolveCoverStates(size != CoverSize::Small);
  StopAiming(true);
  StopTurning();
  SetMoveType(MOVE_COVER);

  const bool isRight = direction.x * sideReference.y - direction.y * sideReference.x > 0.0f;
  m_Cover = {position, direction, isRight ? CoverSide::Right : CoverSide::Left, size};
  SetDesiredMovement(position, -direction, kSlideTime);  // the think step then keeps this facing
  RequestChangeTo(GetState(isRight ? CoverState::ThrowGrenadeRight : CoverState::ThrowGrenadeLeft));
  GoToState(GetState(CoverState::IdleNormal));
}

// Also has an effect while the character is still entering the cover.
void GrannyEntity::LeaveCover()
{
  if (!IsEnemy() || !IsAnyActive(BodyState::EnemyCover))
    return;
  GoToState(GetState(BodyState::Move));
  SetMoveType(MOVE_NORMAL);
}

bool GrannyEntity::IsCoverLeanOutActive() const
{
  return IsStateCurrent(GetState(CoverState::IdleLeft)) || IsStateCurrent(GetState(CoverState::IdleRight)) ||
         IsStateCurrent(GetState(CoverState::ShootLeft)) || IsStateCurrent(GetState(CoverState::ShootRight));
}

bool GrannyEntity::IsCoverLeanInActive() const
{
  if (IsAnyActive(CoverState::IdleLeft, CoverState::IdleRight, CoverState::ShootLeft, CoverState::ShootRight,
                  CoverState::Out, CoverState::In))
    return false;
  return IsStateCurrent(GetState(CoverState::Idle)) || IsAnyActive(CoverState::Reload);
}

bool GrannyEntity::StartCoverLeanIn()
{
  if (!IsEnemy())
    return false;
  if (IsAnyActive(CoverState::IdleNormal))
    return true;
  RequestChangeTo(GetState(CoverState::IdleNormal));
  return GoToState(GetState(m_Cover.side == CoverSide::Left ? CoverState::InLeft : CoverState::InRight));
}

// Chooses the idle and shoot poses of the side first, because the lean ends in them.
bool GrannyEntity::StartCoverLeanOut()
{
  if (!IsEnemy())
    return false;
  const bool isLeft = m_Cover.side == CoverSide::Left;
  const CoverState idle = isLeft ? CoverState::IdleLeft : CoverState::IdleRight;
  if (IsCoverLeanOutActive() || IsAnyActive(idle))
    return true;
  RequestChangeTo(GetState(idle));
  RequestChangeTo(GetState(isLeft ? CoverState::ShootLeft : CoverState::ShootRight));
  return GoToState(GetState(isLeft ? CoverState::OutLeft : CoverState::OutRight));
}

void GrannyEntity::RequestCoverThrow()
{
  StopMoving();
  GoToState(IsInEnemyCover() ? GetState(CoverState::ThrowGrenade) : GetState(BodyState::EnemyThrowGrenade));
}

bool GrannyEntity::IsThrowingGrenade() const
{
  return IsAnyActive(BodyState::EnemyThrowGrenade, CoverState::ThrowGrenade);
}

// Idle poses of story characters

void GrannyEntity::RequestDialogTransition(const char* name)
{
  if (auto* dialog = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::Dialog)))
    dialog->StartNamedTransition(name);
}

void GrannyEntity::RequestStoryIdle(const char* transition)
{
  if (!IsAnyActive(BodyState::Dialog))
    GoToState(GetState(BodyState::DialogYvraIdleDefault));
  GoToState(GetState(BodyState::Dialog));
  RequestDialogTransition(transition);
}

void GrannyEntity::IdleToDefault()
{
  RequestStoryIdle("ToDefault");
}

void GrannyEntity::IdleToIdle01()
{
  RequestStoryIdle("ToIdle01");
}

void GrannyEntity::IdleToIdle02()
{
  RequestStoryIdle("ToIdle02");
}

void GrannyEntity::IdleToWindow()
{
  RequestStoryIdle("ToWindow");
}

void GrannyEntity::IdleLean()
{
  if (!IsAnyActive(BodyState::DialogLeanWall))
  {
    GoToState(GetState(BodyState::Dialog));
    ForceState(GetState(BodyState::WallIdle));
    RequestDialogTransition("Lean");
  }
  else if (IsActiveElement(GetState(BodyState::WallFoldArmsLoop)))
    RequestChangeTo(GetState(BodyState::WallFoldArmsOut));
}

void GrannyEntity::IdleLeanFoldArms()
{
  if (IsActiveElement(GetState(BodyState::WallFoldArmsLoop)))
    return;
  IdleLean();
  if (IsActiveElement(GetState(BodyState::WallIdle)))
    RequestChangeTo(GetState(BodyState::WallFoldArmsIn));
}

void GrannyEntity::IdleStand()
{
  if (IsAnyActive(BodyState::DialogStand))
    return;
  GoToState(GetState(BodyState::Dialog));
  RequestDialogTransition("Stand");
}

void GrannyEntity::IdleDefault()
{
  if (!IsAnyActive(BodyState::Dialog))
    return;
  IdleStand();
  RequestChangeTo(GetState(BodyState::Idle01));
}
