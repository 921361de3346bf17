#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/MovingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>

namespace
{
constexpr float kStopDelay = 0.15f;  // seconds without input after which a walking character stops

// Angles in degrees
constexpr float kHalfTurnAngle = 120.0f;  // for a larger angle, a character turns on the spot with the 180-degree clip
constexpr float kRoughTurnTolerance = 30.0f;
constexpr float kSmallestTurn = 10.0f;
constexpr float kAngleTolerance = 1.0f;

// Returns the angle from one direction to another, positive to the right, or 0 if it is within the tolerance.
float GetTurnAngle(const hkvVec3& from, const hkvVec3& to)
{
  const float angle = -GetYawBetween(from, to);
  return std::abs(angle) > kAngleTolerance ? angle : 0.0f;
}

// Returns the speed of the next frame. However long that frame takes, a character reaches a speed after the same time.
float ApproachSpeed(float speed, float wanted)
{
  constexpr float kDifferenceLeft = 0.9f;  // fraction of the difference that is left after 1/60 s
  return std::lerp(wanted, speed, std::pow(kDifferenceLeft, 60.0f * Vision::GetTimer()->GetTimeDifference()));
}
}

// Speeds

void MovingCharacter::MeasureMoveSpeeds()
{
  const auto measure = [this](BodyState clip) {
    const auto* source = gstate::NodeCast<gstate::anim_source>(GetState(clip));
    return std::max(source ? source->GetMeanSpeed() : 0.0f, MoveSpeeds::kMinimum);
  };
  m_Speeds.m_WalkSpeed = measure(BodyState::WalkClip);
  m_Speeds.m_RunSpeed = measure(BodyState::RunClip);
  m_Speeds.m_SneakWalkSpeed = measure(BodyState::SneakSlowClip);
  m_Speeds.m_SneakRunSpeed = measure(BodyState::SneakFastClip);
  m_Speeds.m_MoveType3Speed = measure(BodyState::WalkRunCoverRight);
}

void MovingCharacter::SetLocomotionSpeeds(float sneakSlow, float sneakFast, float run)
{
  const auto setSpeed = [this](BodyState clip, float speed) {
    if (auto* source = gstate::NodeCast<gstate::anim_source>(GetState(clip)))
      source->SetSpeed(speed);
  };
  setSpeed(BodyState::SneakSlowClip, sneakSlow);
  setSpeed(BodyState::SneakFastClip, sneakFast);
  setSpeed(BodyState::RunClip, run);
  MeasureMoveSpeeds();
}

float MovingCharacter::GetWalkSpeed() const
{
  if (m_MoveType == MOVE_SNEAK)
    return m_Speeds.m_SneakWalkSpeed;
  return m_MoveType == MOVE_COVER ? m_Speeds.m_MoveType3Speed : m_Speeds.m_WalkSpeed;
}

float MovingCharacter::GetRunSpeed() const
{
  if (m_MoveType == MOVE_SNEAK)
    return m_Speeds.m_SneakRunSpeed;
  return m_MoveType == MOVE_NORMAL || m_MoveType == MOVE_HUMAN ? m_Speeds.m_RunSpeed : GetWalkSpeed();
}

// Returns the relative speed at which the walking clip plays at its normal pace.
float MovingCharacter::GetWalkShare() const
{
  return GetWalkSpeed() / GetRunSpeed();
}

// Slows the walking clip down for lower speeds, and blends it with the running clip for higher speeds.
void MovingCharacter::SetMoveSpeedParameters(float relativeSpeed)
{
  const float walkShare = GetWalkShare();
  const float walk = std::clamp(relativeSpeed / walkShare, 0.0f, 1.0f);
  const float run = walkShare < 1.0f ? std::clamp((relativeSpeed - walkShare) / (1.0f - walkShare), 0.0f, 1.0f) : 0.0f;
  const bool isRunning = run > 0.0f;
  SetRunBlend(isRunning && GetTraits().hasRunBlend);

  gstate::Node* parameters = GetState(BodyState::WalkRunParameters);
  SetNodeParameter(parameters, kParameter_WalkFraction, walk);
  SetNodeParameter(parameters, kParameter_RunFraction, run);
  SetNodeParameter(parameters, kParameter_Running, isRunning ? 1.0f : 0.0f);
}

float MovingCharacter::GetMoveSpeedParameter() const
{
  const gstate::Node* parameters = GetState(BodyState::WalkRunParameters);
  const float walkShare = GetWalkShare();
  const float speed = GetNodeParameter(parameters, kParameter_Running) >= 0.5f
                          ? std::lerp(walkShare, 1.0f, GetNodeParameter(parameters, kParameter_RunFraction))
                          : walkShare * GetNodeParameter(parameters, kParameter_WalkFraction);
  return std::clamp(speed, 0.0f, 1.0f);
}

void MovingCharacter::SetRunBlend(bool running)
{
  m_Locomotion.isRunBlendOn = running;
  gstate::Node* parameters = GetState(BodyState::LocomotionParameters);
  const float blend = GetNodeParameter(parameters, kParameter_RunBlend) + (running ? m_fTimeStep : -m_fTimeStep);
  SetNodeParameter(parameters, kParameter_RunBlend, std::clamp(blend, 0.0f, 1.0f));
}

// Stance

bool MovingCharacter::IsSneaking() const
{
  if (IsInEnemyCover())
    return m_Cover.size == CoverSize::Small && !IsAnyActive(BodyState::CoverSmallIdleStand);
  return IsActiveElement(GetState(BodyState::StandSneak));
}

// False while the character crouches down or stands up. IsSneaking is false then, too.
bool MovingCharacter::IsStanding() const
{
  if (IsInEnemyCover())
    return m_Cover.size != CoverSize::Small || IsStateCurrent(GetState(BodyState::CoverSmallIdleStand));
  const gstate::Node* sneak = GetState(BodyState::StandSneak);
  const gstate::state_machine* machine = GetOwningMachine(sneak);
  return machine && !machine->GetRunningTransition() && !IsActiveElement(sneak);
}

bool MovingCharacter::IsInEnemyCover() const
{
  return IsStateCurrent(GetState(BodyState::EnemyCover));
}

// Movement input

void MovingCharacter::Move(float x, float y)
{
  m_Locomotion.hasMovedThisFrame = true;
  const hkvVec3 input(x, y, 0.0f);
  if (input.IsZero() || !input.IsValid())
  {
    m_Turn.idleTime += m_fTimeStep;
    if (m_Turn.idleTime > kStopDelay && !m_Turn.isTurning)
      StandStill();
    return;
  }
  m_Turn.idleTime = 0.0f;
  m_Locomotion.desiredDirection = input.GetNormalized();

  if (!m_UseSimpleStateMachine && GetTraits().strafesWhileAiming && m_Aim.target != hkvVec3())
    MoveWhileAiming(x, y);
  else if (GetTraits().isAvatar)
    DriveByInput(x, y);
  else
    MoveForward(x, y);
}

void MovingCharacter::MoveWhileAiming(float x, float y)
{
  m_Turn.isTurning = false;
  if (m_MoveType == MOVE_NORMAL || m_MoveType == MOVE_HUMAN)
  {
    hkvVec3 orientation = m_Aim.bodyYawTarget;
    if (m_Aim.mode == AimMode::None)  // the aim has ended, so turn back to the direction of travel
    {
      orientation = GetOrientation();
      if (EulerDifference(orientation, {GetYaw({x, y, 0}), 0, 0}, m_Turn.orientationRate, m_fTimeStep))
        m_Aim.target = hkvVec3();
    }
    DriveTowards(GetPosition() + EulerToDirection(orientation.x, orientation.y, orientation.z) * 100.0f, x, y);
  }
  else if (m_MoveType == MOVE_CLIMB)
    ClimbSideMove(m_Aim.direction, x, y);
  m_Locomotion.facing = GetDirection();
}

// Moves forwards. If the direction leads backwards, the character first turns on the spot.
void MovingCharacter::MoveForward(float x, float y)
{
  const float angle = std::abs(GetYawBetween(GetDirection(), m_Locomotion.desiredDirection));
  if (angle > kHalfTurnAngle && !m_Turn.isTurning)
  {
    GoToState(GetState(BodyState::Move));
    TurnTowards(m_Locomotion.desiredDirection, false);
  }
  if (angle > kHalfTurnAngle || (m_Turn.isTurning && angle >= kRoughTurnTolerance))
  {
    m_Locomotion.facing = GetDirection();
    return;
  }
  m_Turn.isTurning = false;
  RotateFacing();
  DriveTowards(GetPosition() + m_Locomotion.facing * 100.0f, x, y);
}

void MovingCharacter::RotateFacing()
{
  const float angle = GetYawBetween(m_Locomotion.facing, m_Locomotion.desiredDirection);
  const float size = std::abs(angle);
  const float step = std::min(std::min(size, m_Turn.maxFacingRate) * 60.0f * m_fTimeStep, size);
  m_Locomotion.facing = size < kAngleTolerance ? m_Locomotion.desiredDirection
                                               : RotateAroundUpAxis(m_Locomotion.facing, std::copysign(step, angle));
}

// Moves the avatar, who always walks forwards and turns towards the input.
void MovingCharacter::DriveByInput(float x, float y)
{
  m_Turn.isTurning = false;
  const hkvVec3 input(x, y, 0.0f);
  const float speed = ApproachSpeed(GetMoveSpeedParameter(), input.GetLength());
  SetMoveSpeedParameters(speed);
  const hkvVec3 direction = SteerAvatar(input, speed);
  SetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_MoveAngle, 0.0f);
  GoToState(GetState(IsAnyActive(BodyState::WalkRunWalk) ? BodyState::WalkRunNormal : BodyState::Locomotion));
  m_Rig->FollowTurn(GetYawBetween(GetDirection(), direction));
  SetDirection(direction);
}

// Returns the avatar's next direction. The faster he is, the faster he turns. Once he runs straight ahead, he follows
// the input without delay.
hkvVec3 MovingCharacter::SteerAvatar(const hkvVec3& input, float speed)
{
  constexpr float kFastSpeed = 0.7f;
  constexpr float kQuickTurnSpeed = 0.8f;
  constexpr float kTurnRate = 6.0f;  // fraction of the remaining angle, per second
  constexpr float kQuickTurnRate = 8.0f;
  constexpr float kExtraTurnRate = 1600.0f;  // degrees per second, for each unit of speed above kFastSpeed
  constexpr float kStraightAngle = 2.0f;

  const hkvVec3 current = Flatten(GetDirection());
  if (current.IsZero())
    return input;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  const float angle = input.GetAngleBetween(current);
  if (speed > kQuickTurnSpeed && m_Locomotion.isQuickTurning)
    return IsStanding() ? input : RotateVectorTowards(current, input, angle * kQuickTurnRate * seconds);

  const float rate = angle * kTurnRate + std::max(speed - kFastSpeed, 0.0f) * kExtraTurnRate;
  const hkvVec3 direction = RotateVectorTowards(current, input, rate * seconds);
  m_Locomotion.isQuickTurning = speed > kQuickTurnSpeed && input.GetAngleBetween(direction) < kStraightAngle;
  return direction;
}

// Moves characters other than the avatar: they face a point and strafe along the input.
void MovingCharacter::DriveTowards(const hkvVec3& lookPoint, float x, float y)
{
  const hkvVec3 input(x, y, 0.0f);
  SetMoveSpeedParameters(ApproachSpeed(GetMoveSpeedParameter(), input.GetLength()));
  SetDirection(Flatten(lookPoint - GetPosition()));

  const float moveAngle = GetTraits().onlyWalksAhead ? 0.0f : WrapAngle360(GetTurnAngle(GetDirection(), input));
  if (!IsAnyActive(BodyState::Locomotion))
    GoToState(GetState(BodyState::Locomotion));
  SetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_MoveAngle, moveAngle);
  if (g_CharacterSwitches.showAiming)
    ShowTextAbove(*this, 0.0f, FormatString("%f", moveAngle), CharacterColors::kBlue);
  m_Locomotion.input = input;
}

void MovingCharacter::ClimbSideMove(const hkvVec3& reference, float x, float y)
{
  if (m_MoveType != MOVE_CLIMB)
    return;
  SetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_MoveAngle, 0.0f);
  GoToState(GetState(TurnSign(reference, {x, y, 0}) < 0 ? BodyState::WalkRunClimbRight : BodyState::WalkRunClimbLeft));
}

void MovingCharacter::LeaveSpecialMoveState()
{
  GoToState(IsEnemyInCover() ? GetState(CoverState::Idle) : GetState(BodyState::Idle));
}

// Turning on the spot

void MovingCharacter::TurnTowards(const hkvVec3& direction, bool precise)
{
  if (IsEnemyInCover())
    return;
  m_Turn.isPrecise = precise;
  m_Turn.direction = Flatten(direction).GetNormalized();
  const float angle = GetTurnAngle(GetDirection(), m_Turn.direction);
  if (std::abs(angle) > kSmallestTurn)
  {
    m_Turn.isTurning = true;
    m_Turn.isFinished = false;
    m_Turn.initialAngle = angle;
  }
  if (g_CharacterSwitches.showAiming)
    GetDebugPrimitives().AddLine(GetPosition(), GetPosition() + m_Turn.direction * 100.0f, CharacterColors::kBlue,
                                 4.0f);
}

void MovingCharacter::StopTurning()
{
  if (m_Turn.isTurning)
    StopMoving();
  m_Turn.isFinished = true;
}

bool MovingCharacter::IsTurnClipActive() const
{
  return IsAnyActive(BodyState::TurnRight90, BodyState::TurnRight180, BodyState::TurnLeft90, BodyState::TurnLeft180);
}

void MovingCharacter::UpdateTurn()
{
  if (m_Turn.isFinished)
  {
    if (!IsTurnClipActive())
      m_Turn.isTurning = m_Turn.isFinished = false;
    return;
  }
  const float angle = GetTurnAngle(GetDirection(), m_Turn.direction);
  const bool hasOvershot = angle * m_Turn.initialAngle < 0.0f;
  if (!hasOvershot && std::abs(angle) >= (m_Turn.isPrecise ? kSmallestTurn : kRoughTurnTolerance))
    PlayTurnClip(angle);
  else if (m_Turn.isPrecise)
    CompletePreciseTurn();
  else
    m_Turn.isFinished = true;
}

void MovingCharacter::PlayTurnClip(float angleToRight)
{
  const BodyState quarterTurn = angleToRight > 0.0f ? BodyState::TurnRight90 : BodyState::TurnLeft90;
  const BodyState halfTurn = angleToRight > 0.0f ? BodyState::TurnRight180 : BodyState::TurnLeft180;
  if (!IsAnyActive(halfTurn))
    GoToState(GetState(std::abs(angleToRight) > kHalfTurnAngle ? halfTurn : quarterTurn));
}

// Leaves the clip and turns the last degrees without it.
void MovingCharacter::CompletePreciseTurn()
{
  constexpr float kRate = 60.0f;  // degrees per second
  StopMoving();
  SetDirection(RotateVectorTowards(Flatten(GetDirection()), m_Turn.direction, kRate * m_fTimeStep));
  if (std::abs(GetYawBetween(GetDirection(), m_Turn.direction)) >= kAngleTolerance)
    return;
  SetDirection(m_Turn.direction);
  // The clip still turns the character while it fades out.
  m_Turn.isFinished = !IsTurnClipActive() && m_Motion.rotation.x == 0.0f;
}

// The steerer

bool MovingCharacter::IsSteererBusy() const
{
  const VaelSteerer* steerer = GetSteerer(this);
  return steerer && steerer->IsBusy();
}

void MovingCharacter::StopSteerer()
{
  VaelSteerer* steerer = GetSteerer(this);
  if (!steerer)
    return;
  steerer->Stop(false);
  StopMoving();
}
