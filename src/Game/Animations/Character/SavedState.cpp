/*
 * Saves a character to the save stream and brings it back. The same exchange functions serve both
 * directions, so the order of their calls is the file format, and a changed order makes existing
 * saves unreadable. SaveState gathers what must be queried from other objects into a
 * CharacterRecord and then exchanges it together with members that are stored directly. LoadState
 * exchanges first, which fills those members at once, and then applies the record in steps:
 * ragdoll, states, physics, playbacks and finally motion. The steps rely on this order, because
 * later ones use the controller, nodes and pose that earlier ones set up.
 */
#include "Engine/Animation/StateMachine/PlaybackRecord.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/RigidBody.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// The part of a saved character that is collected before saving and applied after loading. Other members are saved
// directly.
struct CharacterRecord
{
  // A node that was added to the upper body's state machine at run time. The node itself can't be
  // saved, so this holds what AddCreatedNode needs to build it again, plus its request id and
  // whether its end was notified.
  struct CreatedNode
  {
    VString name;
    int32_t requestId = 0;
    bool isNotified = false;
    bool loops = false;
    bool hasEntry = false;  // the state machine has a transition into this node
  };

  // The state of the feet, with the last ground ray, which is cast again after loading.
  struct FeetRecord
  {
    FootPlacement placement;
    hkvVec3 rayStart;
    hkvVec3 rayEnd;
  };
  // Motion that continues in the next frame
  struct Motion
  {
    hkvVec3 delta;  // the clips' root motion for the next physics step
    vPhysXCharacterController::Motion controller;
    hkvVec3 facing;
    hkvVec3 slope;
    // Read from the rig with GetMissingTurn and handed back through FollowTurn.
    float missingTurn = 0.0f;
  };

  bool hasController = false;
  bool isFootIkConfigured = true;
  bool isRagdollEnabled = false;
  // Holds the same value as m_MoveType, which the format stores a second time. RestorePhysics
  // passes this one to SetMoveType.
  MOVETYPE moveType = MOVE_NORMAL;
  // Replace the playback record if the state machines have changed since the game was saved.
  std::vector<VString> statePaths;
  GStatePlaybackRecord playback;
  std::vector<CreatedNode> createdNodes;
  Motion motion;
  FeetRecord feet;
  std::vector<float> pose;  // only for characters that are out of sight, which keep their last pose
  // Filled only for simple characters that have a rigid body, otherwise 0. RestorePhysics tests
  // the same condition before it uses the number.
  int32_t rigidBodyGroup = 0;
  int32_t controllerGroup = 0;
  uint32_t controllerMask = 0;
  bool isRagdollArmed = false;
  // One pose for each ragdoll actor, in the order of GetActors. They are saved even while the
  // ragdoll is off, because RestoreMotion then places the limbs with them.
  std::vector<hkvMat4> ragdollPoses;
  // Two entries for each actor, so actor i has its linear velocity at 2 * i and its angular
  // velocity at 2 * i + 1.
  std::vector<hkvVec3> ragdollVelocities;  // linear and angular velocity of each actor
  bool isRagdollAsleep = false;
};

// The format

namespace
{
void Exchange16Bytes(hkvQuat& rotation)
{
  for (float* value : {&rotation.x, &rotation.y, &rotation.z, &rotation.w})
    SaveGameExchangeFloat(*value);
}

void ExchangeStringList(std::vector<VString>& texts)
{
  // The count comes first in the stream. When loading, the resize makes room for the elements that
  // follow; when saving, the list keeps its size.
  texts.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(texts.size(), 1)));
  std::ranges::for_each(texts, SaveGameExchangeString);
}

void ExchangeFloats(std::vector<float>& numbers)
{
  VaelSaveGame& stream = *GetSaveStream();
  numbers.resize(static_cast<size_t>(stream.ExchangeCount(numbers.size(), sizeof(float))));
  // Copies the numbers as one block instead of one by one, so 10 numbers take 40 bytes. This works
  // only because the vector stores plain floats next to each other.
  stream.Exchange(numbers.data(), numbers.size() * sizeof(float));
}

void ExchangeCreatedNodes(std::vector<CharacterRecord::CreatedNode>& nodes)
{
  nodes.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(nodes.size(), 8)));
  for (CharacterRecord::CreatedNode& node : nodes)
  {
    SaveGameExchangeString(node.name);
    SaveGameExchangeInt(node.requestId);
    // These flags are stored in the order of this list, which is part of the format.
    for (bool* flag : {&node.isNotified, &node.loops, &node.hasEntry})
      SaveGameExchangeBool(*flag);
  }
}

void ExchangeTransformList(std::vector<hkvMat4>& transforms)
{
  transforms.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(transforms.size(), sizeof(hkvMat4))));
  for (hkvMat4& transform : transforms)
  {
    std::ranges::for_each(transform.m, SaveGameExchangeFloat);
    // Builds the matrix anew from its rotation and translation, so whatever else the 16 numbers
    // contained doesn't reach the physics actors.
    transform = hkvMat4(transform.GetRotation(), transform.GetTranslation());
  }
}

// Unused fields of the format. They are written as zeros and skipped when read.
template <typename Value>
void ExchangeReserved(int count = 1)
{
  // The value is never changed while saving, so one variable serves the whole loop. When loading,
  // it only takes up what is read and is then dropped.
  for (Value value{}; count > 0; --count)
    GetSaveStream()->Exchange(value);
}

// Reads or writes an enumeration whose values run from 0 to the last one. Any other number is read as 0.
template <typename Enum>
void ExchangeCheckedEnum(Enum& value, Enum last)
{
  SaveGameExchangeEnum(value);
  // The cast to unsigned covers negative numbers with the same comparison: -1 becomes 4294967295,
  // which is above any last value used here, and is replaced by the enumerator 0.
  if (static_cast<uint32_t>(value) > static_cast<uint32_t>(last))
    value = Enum{};
}

void ExchangeUpperBody(UpperBodyLayer& layer)
{
  ExchangeCheckedEnum(layer.state, LayerState::HeldLow);
  for (ArmMask* arm : {&layer.leftArm, &layer.rightArm})
  {
    ExchangeCheckedEnum(arm->state, ArmMask::State::On);
    SaveGameExchangeFloat(arm->weight);
    // Limits the weight to the range from 0 to 1. The comparison is false for NaN, so NaN becomes
    // 0 just like a negative number, while 1.7 becomes 1.
    arm->weight = arm->weight > 0.0f ? std::min(arm->weight, 1.0f) : 0.0f;
  }
  SaveGameExchangeBool(layer.isWeaponDrawn);
}

void ExchangeMotion(CharacterRecord::Motion& motion)
{
  for (hkvVec3* vector :
       {&motion.delta, &motion.controller.velocity, &motion.controller.gravityVelocity, &motion.facing, &motion.slope})
  {
    SaveGameExchangeVec3(*vector);
    // An invalid vector is replaced by zero, so that it can't spread through the controller's
    // motion or the slope smoothing, which blends each new value with the last one.
    if (!vector->IsValid())
      *vector = {};
  }
  SaveGameExchangeBool(motion.controller.isOnGround);
  SaveGameExchangeFloat(motion.missingTurn);
}

// The overloads of this name let ExchangeFeet pass values of different types in one list. Vectors
// aren't corrected here, because an invalid one is a legal value that means unset.
void ExchangeFootValue(hkvVec3& vector)  // the vector may be unset
{
  SaveGameExchangeVec3(vector);
}

void ExchangeFootValue(float& number)
{
  SaveGameExchangeFloat(number);
  // Infinity and NaN are both read as 0.
  number = std::isfinite(number) ? number : 0.0f;
}

void ExchangeFootValue(bool& flag)
{
  SaveGameExchangeBool(flag);
}

void ExchangeFeet(CharacterRecord::FeetRecord& feet)
{
  // Exchanges its arguments strictly from left to right, as the comma fold guarantees, and picks
  // the overload by each argument's type. The stepper and the stride receive it too, so they can
  // list their own values without dealing with the stream.
  const auto exchange = [](auto&... values) { (ExchangeFootValue(values), ...); };
  FootPlacement& placement = feet.placement;
  exchange(placement.m_FootIkAllowed, placement.m_FootIkLastEnable, placement.m_FootIkBlend, placement.m_HipOffset,
           feet.rayStart, feet.rayEnd);
  SaveGameExchangeInt(placement.m_GroundProbeSlot);
  // Keeps the slot between kProbe_None and the last probe. RestoreFeet later compares it with
  // kProbe_None to decide whether a ray must be cast.
  placement.m_GroundProbeSlot = std::clamp<int>(placement.m_GroundProbeSlot, kProbe_None, kProbe_Count - 1);
  ExchangeCheckedEnum(placement.m_GroundProbeCycle, FootPlacement::Cycle::Complete);
  for (GroundProbe& probe : placement.m_GroundProbes)
  {
    exchange(probe.hit, probe.point);
    // Without a valid point the whole probe is reset, so that no hit remains that has no place.
    // While saving, this changes only the copy in the record and not the character's own feet.
    if (!probe.point.IsValid())
      probe = {};
  }
  for (GroundSurface* surface : {&placement.underLeftFoot, &placement.underRightFoot, &placement.underOrigin})
  {
    SaveGameExchangeString(surface->name);
    SaveGameExchangeVec3(surface->point);
  }
  placement.stepper.ExchangeState(exchange);
  placement.stride.ExchangeState(exchange);
}

void ExchangeCover(CoverPlacement& cover)
{
  SaveGameExchangeVec3(cover.position);
  SaveGameExchangeEnum(cover.size);
  SaveGameExchangeVec3(cover.direction);
  SaveGameExchangeEnum(cover.side);
}

// The fields of the three states are interleaved, and the reserved ones lie between them. The
// sequence follows the format, so it must not be regrouped by state.
void ExchangeAimLookAndTurn(AimState& aim, LookAtState& look, TurnState& turn)
{
  Exchange16Bytes(look.rotation);
  ExchangeReserved<float>();
  SaveGameExchangeFloat(look.m_fLookReleaseDelay);
  SaveGameExchangeFloat(aim.m_fAimWeight);
  SaveGameExchangeFloat(look.headTurnRate);
  Exchange16Bytes(aim.rotation);
  SaveGameExchangeFloat(aim.spineTurnRate);
  SaveGameExchangeFloat(aim.blend);
  SaveGameExchangeFloat(look.weight);
  SaveGameExchangeFloat(look.m_fLookTimeLeft);
  SaveGameExchangeVec3(look.m_LookTarget);
  ExchangeReserved<hkvVec3>(2);
  SaveGameExchangeFloat(look.blendTimer);
  ExchangeCheckedEnum(look.m_LookState, LookState::Returning);
  ExchangeCheckedEnum(aim.mode, AimMode::Stopping);
  SaveGameExchangeFloat(aim.speed);
  SaveGameExchangeVec3(aim.target);
  SaveGameExchangeVec3(aim.direction);
  SaveGameExchangeFloat(turn.maxFacingRate);
  SaveGameExchangeFloat(turn.orientationRate);
  SaveGameExchangeFloat(aim.bodyYawRate);
  ExchangeReserved<float>();
  ExchangeReserved<hkvVec3>();
  SaveGameExchangeVec3(aim.bodyYawTarget);
  ExchangeReserved<hkvVec3>();
  SaveGameExchangeBool(aim.isOnTarget);
  SaveGameExchangeBool(aim.isAtLimit);
  SaveGameExchangeFloat(turn.initialAngle);
  SaveGameExchangeBool(turn.isTurning);
  SaveGameExchangeBool(turn.isFinished);
  SaveGameExchangeVec3(turn.direction);
  SaveGameExchangeBool(turn.isPrecise);
  SaveGameExchangeFloat(turn.idleTime);
  ExchangeReserved<bool>();
}

// Saves the state of the movement. Without it, a walking character would stop for a moment after loading.
void ExchangeLocomotion(LocomotionState& locomotion)
{
  SaveGameExchangeBool(locomotion.hasMovedThisFrame);
  SaveGameExchangeBool(locomotion.isRunBlendOn);
  SaveGameExchangeBool(locomotion.isQuickTurning);
  // ApplyRootMotionTranslation consumes the input and resets it to zero, so what is saved here is
  // input that has not yet moved the character.
  for (hkvVec3* direction : {&locomotion.input, &locomotion.desiredDirection})
  {
    SaveGameExchangeVec3(*direction);
    if (!direction->IsValid())
      *direction = {};
  }
}

void ExchangeSlide(Slide& slide)
{
  SaveGameExchangeFloat(slide.duration);
  SaveGameExchangeFloat(slide.remaining);
  SaveGameExchangeVec3(slide.position);
  SaveGameExchangeVec3(slide.direction);
  // The comparisons are negated as a whole, so that NaN in either time also clears the slide.
  // SlideStep needs remaining <= duration: with 3 seconds remaining of 2, the moved fraction would
  // start near 1 - 3 / 2 = -0.5 and push the character away from its target.
  if (!(slide.remaining <= slide.duration && slide.duration < 10.0f) || !slide.position.IsValid() ||
      !slide.direction.IsValid())
    slide = {};
}

// Stores a one-shot together with its alignment, again interleaved as the format demands. The
// vectors pass unchecked, because StepAlignment itself tests whether the start position is valid
// and otherwise takes the current one.
void ExchangeSlot(OneShotSlot& slot)
{
  OneShotAlignment& alignment = slot.alignment;
  SaveGameExchangeBool(slot.hasAnimation);
  SaveGameExchangeBool(slot.isNotified);
  SaveGameExchangeInt(slot.requestId);
  SaveGameExchangeBool(slot.wasActive);
  SaveGameExchangeString(slot.name);
  SaveGameExchangeFloat(slot.finishLead);
  SaveGameExchangeVec3(alignment.targetPosition);
  SaveGameExchangeVec3(alignment.targetDirection);
  SaveGameExchangeVec3(alignment.translation);
  SaveGameExchangeVec3(alignment.rotation);
  SaveGameExchangeFloat(alignment.duration);
  SaveGameExchangeFloat(alignment.turnTime);
  SaveGameExchangeFloat(alignment.elapsed);
  SaveGameExchangeBool(slot.loops);
  SaveGameExchangeBool(alignment.isFromStart);
  SaveGameExchangeVec3(alignment.startPosition);
  SaveGameExchangeVec3(alignment.startDirection);
}

// The created nodes are missing here because they hold pointers. They travel as names in the
// record instead.
void ExchangePlaybacks(PlaybackState& playback)
{
  ExchangeSlot(playback.slots[0]);
  ExchangeSlot(playback.slots[1]);
  ExchangeSlot(playback.noBlend);
  for (bool* flag : {&playback.isOneShotPlaying, &playback.isFootIkOff, &playback.isNoBlendActive,
                     &playback.hadCreatedNodes, &playback.returnsToRest})
    SaveGameExchangeBool(*flag);
}
}

// Fields of the record and members of the character alternate. After loading, the members already
// have their new values when the restore steps begin, while the record's values still have to be
// applied.
void GrannyEntity::ExchangeSavedState(CharacterRecord& record)
{
  SaveGameExchangeBool(record.hasController);
  SaveGameExchangeBool(record.isFootIkConfigured);
  SaveGameExchangeBool(record.isRagdollEnabled);
  ExchangeCheckedEnum(record.moveType, MOVE_HUMAN);
  ExchangeStringList(record.statePaths);
  GetSaveStream()->Exchange(record.playback.layout);
  ExchangeFloats(record.playback.numbers);
  ExchangeCreatedNodes(record.createdNodes);
  ExchangePlaybacks(m_Playback);
  ExchangeMotion(record.motion);
  ExchangeFeet(record.feet);
  ExchangeFloats(record.pose);
  SaveGameExchangeFloat(m_Face.secondsUntilBlink);
  SaveGameExchangeBool(m_bWasVisible);
  SaveGameExchangeBool(m_Motion.isBlended);
  SaveGameExchangeInt(record.rigidBodyGroup);
  SaveGameExchangeInt(record.controllerGroup);
  SaveGameExchangeInt(record.controllerMask);
  ExchangeCheckedEnum(m_MoveType, MOVE_HUMAN);
  ExchangeCover(m_Cover);
  ExchangeAimLookAndTurn(m_Aim, m_Look, m_Turn);
  ExchangeLocomotion(m_Locomotion);
  SaveGameExchangeVec3(m_InitialPosition);
  ExchangeSlide(m_Slide);
  ExchangeUpperBody(m_UpperBody);
  SaveGameExchangeBool(record.isRagdollArmed);
  ExchangeTransformList(record.ragdollPoses);
  // Both directions take the same branch, because the flag was exchanged at the start. Anything
  // added below this return would be missing for characters without an active ragdoll.
  if (!record.isRagdollEnabled)
    return;
  SaveGameExchangeVec3List(record.ragdollVelocities);
  SaveGameExchangeBool(record.isRagdollAsleep);
}

// Saving

void GrannyEntity::SaveState()
{
  CharacterRecord record;
  record.hasController = HasControllerAttached();
  record.isFootIkConfigured = m_Feet.m_FootIkConfigured;
  record.moveType = m_MoveType;
  record.statePaths = GetStatePathsToSave();
  // Without a body instance the playback record stays empty, and RestorePlaybacks skips it in the
  // same case.
  if (m_pBodyInstance)
    GStateSavePlayback(*m_pBodyInstance, record.playback);
  DescribeCreatedNodes(record);
  record.motion = {GetMotionDeltaUser(), m_Controller ? m_Controller->GetMotion() : vPhysXCharacterController::Motion(),
                   m_Locomotion.facing, m_Locomotion.m_SlopeSmoothed, m_Rig->GetMissingTurn()};
  // A copy, so the corrections made by ExchangeFeet don't touch the live placement.
  record.feet.placement = m_Feet;
  record.feet.rayStart = m_GroundProbeRay->m_Start;
  record.feet.rayEnd = m_GroundProbeRay->m_End;
  // A visible character gets its pose from sampling the clips after loading, so its list stays
  // empty.
  if (!m_bWasVisible)
    record.pose = m_Rig->GetLocalPose();
  if (const auto* body = FindComponent<vPhysXRigidBody>(); body && m_IsSimple)
    record.rigidBodyGroup = body->GetGroup();
  if (m_Controller)
  {
    record.controllerGroup = m_Controller->GetControllerGroup();
    record.controllerMask = m_Controller->GetFilterMask();
  }
  DescribeRagdoll(record);
  ExchangeSavedState(record);
}

void GrannyEntity::DescribeCreatedNodes(CharacterRecord& record) const
{
  const auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody));
  // Looping is derived from the node's play-once flag. The transition is looked up as well, since
  // a node can exist without an entry and must be recreated the same way.
  for (const CreatedCutsceneNode& created : m_Playback.createdNodes)
    record.createdNodes.push_back({created.name, created.requestId, created.isNotified, !created.node->IsPlayOnce(),
                                   machine->HasTransitionTo(created.node)});
}

// Describes the ragdoll. If it has not been enabled yet since the last load, the loaded state is saved again.
void GrannyEntity::DescribeRagdoll(CharacterRecord& record) const
{
  // A count of 0 or more means that a loaded ragdoll still waits to be enabled, and -1 means that
  // none does. While waiting, the actors don't have the loaded poses yet, so reading them would
  // lose the saved state.
  const bool isWaiting = m_Ragdoll->m_RagdollRestoreFrames >= 0;
  record.isRagdollEnabled = IsRagdollEnabled() || isWaiting;
  record.isRagdollAsleep = isWaiting ? m_Ragdoll->m_bRagdollAsleep : IsRagdollAsleep();
  record.isRagdollArmed = m_Ragdoll->m_IsArmed;
  if (isWaiting)
  {
    record.ragdollPoses = m_Ragdoll->m_RagdollActorPoses;
    record.ragdollVelocities = m_Ragdoll->m_RagdollActorVelocities;
    return;
  }
  for (const NxActor* actor : m_Ragdoll->GetActors())
  {
    record.ragdollPoses.push_back(actor->GetGlobalPose());
    record.ragdollVelocities.insert(record.ragdollVelocities.end(),
                                    {actor->GetLinearVelocity(), actor->GetAngularVelocity()});
  }
}

// Loading. States and clips that don't exist in the current data are skipped.

void GrannyEntity::LoadState()
{
  CharacterRecord record;
  ExchangeSavedState(record);
  // Must follow the exchange and precede the other steps: it switches off a ragdoll that is still
  // active from before loading, so that the character is animated while the rest is restored.
  RestoreRagdoll(record);
  RestoreStates(record);
  RestorePhysics(record);
  RestorePlaybacks(record);
  // Samples with a time step of zero, to get a pose from the restored states and clips without
  // moving them on.
  SampleAnimations(0.0f);
  ApplyPoseToSkeleton();
  if (record.isRagdollArmed)
    ActivateRagdollOnCollision();
  // Comes after the physics step, because the controller must exist to take its motion, and after
  // the sampling, because the saved pose and limbs have to replace the sampled ones.
  RestoreMotion(record);
  ReComputeVisibility();
}

// Restores the speeds, the pose and the limbs. Guards calculate a character's speed from its limbs.
void GrannyEntity::RestoreMotion(const CharacterRecord& record)
{
  SetMotionDeltaUser(record.motion.delta);
  if (m_Controller)
    m_Controller->SetMotion(record.motion.controller);
  m_Locomotion.facing = record.motion.facing;
  m_Locomotion.m_SlopeSmoothed = record.motion.slope;
  m_Rig->FollowTurn(record.motion.missingTurn);
  RestoreFeet(record);
  m_Rig->SetLocalPose(record.pose);
  m_IsVisibilityRestored = true;
  const std::vector<NxActor*>& limbs = m_Ragdoll->GetActors();
  // Stops at the shorter list, in case the current ragdoll has a different number of limbs than
  // the saved one. An enabled ragdoll is left out, since its poses are kept in m_RagdollActorPoses
  // until it is switched on.
  for (size_t i = 0; !record.isRagdollEnabled && i < std::min(limbs.size(), record.ragdollPoses.size()); ++i)
    limbs[i]->SetGlobalPose(record.ragdollPoses[i]);
}

void GrannyEntity::RestoreRagdoll(const CharacterRecord& record)
{
  constexpr int kRestoreFrames = 3;
  if (IsRagdollEnabled())
    SetRagdollEnabled(false);
  m_Ragdoll->m_RagdollRestoreFrames = record.isRagdollEnabled ? kRestoreFrames : -1;
  m_Ragdoll->m_RagdollActorPoses = record.ragdollPoses;
  m_Ragdoll->m_RagdollActorVelocities = record.ragdollVelocities;
  m_Ragdoll->m_bRagdollAsleep = record.isRagdollAsleep;
}

void GrannyEntity::RestoreStates(const CharacterRecord& record)
{
  // The move type and the cover were read directly into the members, so they are already the
  // loaded ones. The cover's states are resolved before the paths below are forced.
  if (m_MoveType == MOVE_COVER)
  {
    RequestChangeToByName(GetState(BodyState::WeaponPulled));
    ResolveCoverStates(m_Cover.size != CoverSize::Small);
  }
  // Runs backwards, so the first saved path is forced last and has the final say where paths
  // affect each other.
  for (auto path = record.statePaths.rbegin(); path != record.statePaths.rend(); ++path)
    ForceStatePathByPath(*path);
  m_RestoredStatePaths = record.statePaths;
}

void GrannyEntity::RestorePhysics(const CharacterRecord& record)
{
  SetFootIkEnabled(record.isFootIkConfigured);
  // Must run before RestoreFeet, which puts the saved foot placement in afterwards.
  ResetAfterTeleport();
  if (record.hasController)
    AttachCharacterController();
  else
    DetachCharacterController();
  if (IsVisible())
    SetControllerCollisionFlag(true);  // the scene's file may have hidden the character
  UpdateControllerForMoveType();       // SetMoveType would ignore the move type, because it has been read already
  SetMoveType(record.moveType);

  // Rejects group numbers outside the known collision groups, so a bad number leaves the present
  // group in place. For the controller, the filter mask is then skipped too.
  const auto isGroup = [](int32_t group) { return group >= 0 && group < kCollisionGroupCount; };
  if (auto* body = FindComponent<vPhysXRigidBody>(); body && m_IsSimple && isGroup(record.rigidBodyGroup))
    body->SetGroup(record.rigidBodyGroup);
  if (!m_Controller || !isGroup(record.controllerGroup))
    return;
  m_Controller->SetControllerGroup(record.controllerGroup);
  m_Controller->SetFilterMask(record.controllerMask);
}

// Restores the one-shots. If the state machines have changed since the game was saved, their clips can't play and are
// reported as finished in the next frame.
void GrannyEntity::RestorePlaybacks(CharacterRecord& record)
{
  const auto bind = [](const OneShotSlot& slot, gstate::anim_source* source) {
    // Stands before the early return, so that the id of a slot without a clip is reserved as well.
    ReserveRequestId(slot.requestId);
    if (!slot.hasAnimation || !source)
      return;
    source->BindAnimation(GrannyFileCache::GetFileInfo(slot.name), 0);
    source->SetPlayOnce(!slot.loops);
  };
  bind(m_Playback.slots[0], GetSlotSource(0));
  bind(m_Playback.slots[1], GetSlotSource(1));
  bind(m_Playback.noBlend, GetNoBlendSource());
  // The nodes are added before the playback is restored below, so that the state machine has them
  // again by then. If a node can't be created, its entry is dropped but its id stays reserved.
  for (const CharacterRecord::CreatedNode& created : record.createdNodes)
  {
    ReserveRequestId(created.requestId);
    if (gstate::anim_source* node = AddCreatedNode(created.name, created.loops, created.hasEntry))
      m_Playback.createdNodes.push_back({node, created.requestId, created.isNotified, created.name});
  }
  // Takes over the instance's time only if the playback could be restored. ExtractRootMotion reads
  // the motion of a frame at this time, so it has to match the restored clips.
  if (m_pBodyInstance && GStateRestorePlayback(*m_pBodyInstance, record.playback))
    m_fStateMachineTime = GStateInstanceTime(*m_pBodyInstance);
  // The weights were read straight into m_UpperBody and still have to be passed on from there.
  SetArmMaskWeights(m_UpperBody.leftArm.weight, m_UpperBody.rightArm.weight);
}

void GrannyEntity::RestoreFeet(const CharacterRecord& record)
{
  // These two values are not part of the format, so the loaded placement has only their defaults.
  // They are set aside here and put back after the whole placement has been replaced.
  const bool isHeld = m_Feet.m_FootIkHold;
  const auto reference = m_Feet.m_FootRefOffset;
  m_Feet = record.feet.placement;
  m_Feet.m_FootIkHold = isHeld;
  m_Feet.m_FootRefOffset = reference;
  m_Feet.m_FootIkConfigured = record.isFootIkConfigured;
  // No ray is cast if no probe was under way or if the saved ray is unset. The placement itself
  // has been restored by then in either case.
  if (m_Feet.m_GroundProbeSlot == kProbe_None || !vPhysXModule::Get() || !record.feet.rayStart.IsValid() ||
      !record.feet.rayEnd.IsValid())
    return;
  m_GroundProbeRay->Aim(record.feet.rayStart, record.feet.rayEnd, this);
  vPhysXModule::Get()->PerformRaycast(m_GroundProbeRay.get(), kCollisionMask_Ground);
}
