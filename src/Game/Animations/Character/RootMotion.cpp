#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/MovingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>

// Reading the root motion of states

// Converts the motion to a translation in entity space and a rotation as yaw, pitch and roll in degrees. Writes nothing
// when the motion contains a NaN.
static void ConvertRootMotion(const GrannyRootMotion& motion, const GrannyModel* model, hkvVec3& translation,
                              hkvVec3& rotation)
{
  if (!motion.translation.IsValid() || !motion.rotation.IsValid())
    return;
  translation = model ? model->initialPlacement.orientation * motion.translation : motion.translation;
  rotation = hkvVec3(motion.rotation.z, motion.rotation.y, motion.rotation.x) * kDegreesPerRadian;
}

void MovingCharacter::GetNodeRootMotion(const gstate::Node* node, hkvVec3& translation, hkvVec3& rotation) const
{
  if (const auto* source = gstate::NodeCast<gstate::anim_source>(node))
    ConvertRootMotion(source->GetAccumulatedMotion(), m_Rig->GetModel(), translation, rotation);
}

void MovingCharacter::GetNodeRootMotionOverRange(const gstate::Node* node, hkvVec3& translation, hkvVec3& rotation,
                                                 float time, float delta) const
{
  if (node)
    ConvertRootMotion(node->GetRootMotion(time, delta, m_Motion.isBlended), m_Rig->GetModel(), translation, rotation);
}

void MovingCharacter::GetAnimationDisplacement(const char* name, hkvVec3& translation, hkvVec3& direction) const
{
  gstate::anim_source source;
  if (!m_pBodyInstance || !source.BindAnimation(GrannyFileCache::GetFileInfo(name), 0))
    return;
  hkvVec3 rotation;
  GetNodeRootMotion(&source, translation, rotation);
  translation = -translation;
  direction = EulerToDirection(rotation.x, rotation.y, rotation.z);
}

void MovingCharacter::ExtractRootMotion()
{
  m_Motion.translation = m_Motion.rotation = hkvVec3();
  GetNodeRootMotionOverRange(GetRootStateMachine(), m_Motion.translation, m_Motion.rotation, m_fStateMachineTime,
                             m_fTimeStep);
}

// Slopes

// Moves the point onto the navigation mesh below it or, if there is none, near it. Returns false if there is none at
// all.
static bool ProjectToNavMesh(hkvVec3& point)
{
  constexpr float kSearchRadius = 100.0f;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh)
    return false;
  if (hkvVec3 ground = point;
      SnapToNavMeshGround(ground) && std::abs(ground.z - point.z) < mesh->GetVerticalTolerance())
  {
    point = ground;
    return true;
  }
  const NavMeshPoint nearest = mesh->searchNearestPoint(point, kSearchRadius);
  if (nearest.node.IsValid())
    point = mesh->GetFloorBelow(nearest.position);
  return nearest.node.IsValid();
}

// Returns the direction from a position to the ground a little further on, or zero if that lies straight above or
// below.
static hkvVec3 MeasureSlope(const hkvVec3& position, const hkvVec3& direction)
{
  constexpr float kLookAhead = 50.0f;
  if (direction.IsZero())
    return {};
  hkvVec3 start = position;
  hkvVec3 end = position + direction * kLookAhead;
  ProjectToNavMesh(start);
  if (!ProjectToNavMesh(end))
    end = start + direction * kLookAhead;
  const hkvVec3 slope = end - hkvVec3(start.x, start.y, position.z);
  return slope.x == 0.0f && slope.y == 0.0f ? hkvVec3() : slope.GetNormalized();
}

// Tilts the motion of this frame to follow the ground, because the clips are made for level ground.
void MovingCharacter::FollowGroundSlope()
{
  constexpr float kSmoothing = 40.0f;  // per second
  constexpr float kGravity = 980.0f;
  LocomotionState& state = m_Locomotion;
  const hkvVec3 direction =
      IsAnyActive(BodyState::Locomotion) ? state.desiredDirection : GetRotationMatrix() * m_Motion.translation;
  state.m_SlopeRaw = MeasureSlope(GetPosition(), direction);
  const float rise = std::lerp(state.m_SlopeSmoothed.z, state.m_SlopeRaw.z, std::min(kSmoothing * m_fTimeStep, 1.0f));
  state.m_SlopeSmoothed = {state.m_SlopeRaw.x, state.m_SlopeRaw.y, rise};

  hkvVec3 tilted = m_Motion.translation.GetNormalized();
  tilted.z = state.m_SlopeSmoothed.GetNormalized().z;
  m_Motion.translation = tilted.GetNormalized() * m_Motion.translation.GetLength();
  if (rise > 0.0f && !direction.IsZero() && m_Controller && m_Controller->IsGravityEnabled())
    m_Controller->SetGravityVelocity({0.0f, 0.0f, 0.5f * kGravity * m_fTimeStep});
}

// Applying it to the entity

void MovingCharacter::ApplyRootMotion()
{
  if (m_Controller)
    m_Controller->m_SettlesOnGround = !m_Playback.IsAnyOneShotPlaying() && m_MoveType != MOVE_CLIMB;
  ApplyRootMotionTranslation();
  ApplyRootMotionRotation();
  UpdateAlignment();
}

// Returns the part of the motion that leads along the direction, and keeps the motion's slope.
static hkvVec3 ProjectMotion(const hkvVec3& motion, const hkvVec3& direction)
{
  if (direction.IsZero() || motion.IsZero())
    return motion;
  hkvVec3 projected = direction * Flatten(motion).Dot(direction);
  projected.z = projected.GetLength() * motion.z / motion.GetLength();
  return projected;
}

void MovingCharacter::ApplyRootMotionTranslation()
{
  if (SlideStep() || m_Capsules.m_CapsuleSettleFrames >= 0 || m_NeverChangePosition)
    return;
  hkvVec3 motion = GetRotationMatrix() * m_Motion.translation;
  if (const hkvVec3 input = std::exchange(m_Locomotion.input, {}); !input.IsZero())
    motion = input.GetNormalized() * m_Motion.translation.GetLength() + hkvVec3(0.0f, 0.0f, m_Motion.translation.z);
  if (GetTraits().isAvatar && !m_Playback.IsAnyOneShotPlaying())
    motion = ProjectMotion(motion, m_Locomotion.desiredDirection);

  if (IsRagdollEnabled() || motion == hkvVec3())
    return;
  if (HasControllerAttached())
    IncMotionDeltaUser(motion);
  else
    IncPosition(motion);
}

// The clip of a turn still rotates the character while it fades out, but not past the turn's direction.
float MovingCharacter::LimitToTurn(float yaw) const
{
  const float remaining = GetYawBetween(GetDirection(), m_Turn.direction);
  return std::clamp(yaw, std::min(remaining, 0.0f), std::max(remaining, 0.0f));
}

void MovingCharacter::ApplyRootMotionRotation()
{
  hkvVec3 rotation = m_IsSimple ? m_Motion.rotation : hkvVec3(m_Motion.rotation.x, 0.0f, 0.0f);
  if (m_Turn.isTurning && m_Turn.isPrecise && !m_Playback.IsAnyOneShotPlaying())
    rotation.x = LimitToTurn(rotation.x);
  if (!m_NeverChangePosition && rotation != hkvVec3())
    SetRotationDelta(rotation);
}

// Slides

void MovingCharacter::SetDesiredMovement(const hkvVec3& targetPosition, const hkvVec3& targetDirection, float duration)
{
  if (m_IsSimple)
    return;
  StandStill();
  EndSlide();
  if (!(duration > 0.0f))
    return;
  const bool hasDirection = targetDirection.IsValid() && !Flatten(targetDirection).IsZero();
  m_Slide = {duration, duration, targetPosition, hasDirection ? Flatten(targetDirection) : GetDirection()};
}

void MovingCharacter::StandStill()
{
  if (m_bInitialised && !m_IsSimple)
    RequestChangeTo(GetState(BodyState::StandStill));
}

// Moves by the elapsed fraction of the remaining time, so that the last step arrives exactly.
bool MovingCharacter::SlideStep()
{
  if (m_Slide.remaining <= 0.0f)
    return false;
  m_Slide.remaining = std::max(m_Slide.remaining - Vision::GetTimer()->GetTimeDifference(), 0.0f);
  const float fraction = 1.0f - m_Slide.remaining / m_Slide.duration;
  PlaceBody(Interpolate(m_Slide.position, GetPosition(), 1.0f - fraction));
  SetDirection(RotateAroundUpAxis(GetDirection(), GetYawBetween(GetDirection(), m_Slide.direction) * fraction));
  return true;
}

// Teleporting

// Ignores what only touches the shoulders, such as the wall beside a cover.
static bool HasRoomAbove(const PhysicalCharacter& character, const hkvVec3& ground)
{
  constexpr float kClearance = 15.0f;
  const CapsuleRecord capsule = character.GetCapsule();
  const float radius = 0.5f * capsule.radius;
  const hkvVec3 start = ground + hkvVec3(0.0f, 0.0f, kClearance + radius);
  const hkvVec3 end = start + hkvVec3(0.0f, 0.0f, capsule.height + capsule.radius);
  return vPhysXModule::Get()->GetNxScene()->overlapCapsuleShapes(
             {start, end, radius}, {.mask = kCollisionMask_Controller, .staticOnly = true}) == 0;
}

// Also finds the ground below a point of the navigation mesh, which lies a little above the ground. Ground that is
// higher counts only if the character has no room below it: crouching, the avatar fits under a barrier.
static std::optional<hkvVec3> FindGroundNear(const PhysicalCharacter& character, const hkvVec3& position)
{
  constexpr hkvVec3 kStepHeight(0.0f, 0.0f, 25.0f), kSearchHeight(0.0f, 0.0f, 100.0f);
  const std::optional<hkvVec3> nearest = character.FindGroundBelow(position + kStepHeight, kStepHeight * -2.0f);
  if (nearest && HasRoomAbove(character, *nearest))
    return nearest;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  const hkvVec3 start = position + kSearchHeight;
  return character.FindGroundBelow(start, (mesh ? mesh->GetFloorBelow(position) : position) - start);
}

void MovingCharacter::TeleportTo(const hkvVec3& position, bool resetToIdle, bool snapToGround)
{
  constexpr float kLongestStep = 30.0f;
  if (!position.IsValid())
    return;
  if (!m_Controller)
    return SetPosition(position);
  StopPhysicsMotion();
  const std::optional<hkvVec3> ground = snapToGround ? FindGroundNear(*this, position) : std::nullopt;
  const hkvVec3 place = ground ? hkvVec3(position.x, position.y, ground->z + 1.0f) : position;
  if (IsRagdollEnabled())
    return MoveRagdollTo(place + hkvVec3(0.0f, 0.0f, ground ? GetHipHeight() : 0.0f));

  // After a long step, the old ground heights would fold the legs or stretch them. A new capsule at the same place
  // keeps the stance.
  const bool isFar = place.GetDistanceTo(GetPosition()) > kLongestStep;
  PlaceBody(place);
  if (m_Capsules.m_fHeldHeight > ControllerState::kNoHeldHeight)
    m_Capsules.m_fHeldHeight = place.z;
  if (isFar)
    ResetAfterTeleport();
  else
    ResetFootStepTargets();
  if (!resetToIdle)
    return;
  if (gstate::Node* idle = FindState("Idle"))
    GetRootStateMachine()->Force(idle);
  SetMoveSpeedParameters(0.0f);
  // Unseen characters keep their last pose. The next picture must not show it at the new place.
  if (!m_pBodyInstance || !m_Rig->HasPose())
    return;
  m_Rig->Sample(*m_pBodyInstance, 0.0f);
  ApplyPoseToSkeleton();
}

float MovingCharacter::GetHipHeight() const
{
  constexpr hkvVec3 kAbove(0.0f, 0.0f, 50.0f), kDown(0.0f, 0.0f, -200.0f);
  const std::optional<hkvVec3> ground = FindGroundBelow(GetPosition() + kAbove, kDown);
  return ground ? std::max(GetPosition().z - ground->z, 0.0f) : 0.0f;
}

// Alignment of one-shots

void MovingCharacter::SetupAlignment(int slot, const AnimPlayRequest& request)
{
  if (OneShotAlignment& other = m_Playback.slots[static_cast<size_t>(1 - slot)].alignment; other.duration > 0.0f)
  {
    other.elapsed = other.duration;
    StepAlignment(other);
  }
  OneShotAlignment& alignment = m_Playback.slots[static_cast<size_t>(slot)].alignment;
  alignment = {};
  alignment.targetPosition = request.m_vTargetPosition;
  alignment.targetDirection = Flatten(request.m_vTargetDirection);
  alignment.turnTime = request.m_fTurnAlignTime;
  alignment.isFromStart = request.m_AlignFromStart;
  if (request.m_vTargetPosition.IsValid() && request.m_vTargetDirection.IsValid())
    alignment.duration =
        std::min(GetSlotSource(slot)->GetDuration(), std::max(request.m_fAlignTime, request.m_fTurnAlignTime));
}

void MovingCharacter::UpdateAlignment()
{
  const int slot = GetActiveOneShotSlot();
  if (slot < 0)
    return;
  OneShotAlignment& alignment = m_Playback.slots[static_cast<size_t>(slot)].alignment;
  if (alignment.duration <= 0.0f || alignment.elapsed < 0.0f)
    return;
  alignment.elapsed += m_fTimeStep;
  const float overshoot = std::max(alignment.elapsed - alignment.duration, 0.0f);

  hkvVec3 translation;
  hkvVec3 rotation;
  if (overshoot < m_fTimeStep)
    GetNodeRootMotionOverRange(GetSlotSource(slot), translation, rotation, m_fStateMachineTime - m_fTimeStep,
                               m_fTimeStep - overshoot);
  alignment.translation += RotateAroundUpAxis(translation, alignment.rotation.x);
  alignment.rotation.x += rotation.x;
  StepAlignment(alignment);
}

// Moves the character towards the place where it would be if it had started the clip at the target.
void MovingCharacter::StepAlignment(OneShotAlignment& alignment)
{
  if (!alignment.IsRunning())
    return;
  if (!alignment.isFromStart || !alignment.startPosition.IsValid())
  {
    alignment.startPosition = GetPosition();
    alignment.startDirection = GetDirection();
  }
  const float moveShare = std::clamp((alignment.elapsed - alignment.turnTime) / alignment.duration, 0.0f, 1.0f);
  const float turnShare =
      alignment.turnTime > 0.0f ? std::min(alignment.elapsed / alignment.turnTime, 1.0f) : moveShare;
  const float targetYaw = GetYaw(alignment.targetDirection);

  if (alignment.elapsed >= alignment.turnTime)
  {
    const hkvVec3 goal = alignment.targetPosition + RotateAroundUpAxis(alignment.translation, targetYaw);
    const hkvVec3 position = Interpolate(alignment.startPosition, goal, moveShare);
    if (m_Feet.m_FootIkHold)
      m_Feet.m_HipOffset = alignment.startPosition.z - position.z;
    if (HasControllerAttached())
      SetMotionDeltaUser(position - GetPosition());
    else
      SetPosition(position);
  }
  const float startYaw = GetYaw(alignment.startDirection);
  const float yaw = startYaw + WrapAngle180(targetYaw + alignment.rotation.x - startYaw) * turnShare;
  SetRotationDelta({WrapAngle180(yaw - GetYaw(GetDirection())), 0.0f, 0.0f});

  if (g_CharacterSwitches.showVirtualMotionDelta)
    GetDebugPrimitives().AddLine(alignment.targetPosition,
                                 alignment.targetPosition + alignment.targetDirection.GetNormalized() * 100.0f,
                                 CharacterColors::kWhite, 10.0f);
  if (alignment.elapsed >= alignment.duration)
    alignment.Cancel();
}
