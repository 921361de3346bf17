#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/RigidBody.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// The part of a saved character that is not simply a member: it is gathered before saving and applied after loading.
struct CharacterRecord
{
  struct Playing
  {
    VString name;  // "" for none
    float clock = 0.0f;
    int32_t requestId = 0;
  };
  struct Machine  // it may not be playing: then this is what it will play
  {
    VString path;
    VString state;
    VString startState;
  };
  struct Clip  // or a blend of loops
  {
    VString path;
    float clock = 0.0f;  // of a blend, its phase
  };
  struct Parameters
  {
    VString path;
    std::vector<float> values;
  };

  bool hasController = false;
  bool isFootIkConfigured = true;
  bool isRagdollEnabled = false;
  MOVETYPE moveType = MOVE_NORMAL;
  Playing oneShot;
  Playing noBlend;
  bool isOneShotLooping = false;
  std::vector<VString> statePaths;
  std::vector<Machine> machines;  // parents first
  std::vector<Clip> clips;        // that play
  std::vector<Parameters> parameters;
  int32_t rigidBodyGroup = 0;
  int32_t controllerGroup = 0;
  uint32_t controllerMask = 0;
  std::array<OneShotSlot, 3> slots;  // the last one is the no-blend one-shot
  bool isRagdollArmed = false;
  std::vector<hkvMat4> ragdollPoses;
  std::vector<hkvVec3> ragdollVelocities;  // linear and angular of each actor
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
  texts.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(texts.size(), 1)));
  std::ranges::for_each(texts, SaveGameExchangeString);
}

void ExchangeMachines(std::vector<CharacterRecord::Machine>& machines)
{
  machines.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(machines.size(), 3)));
  for (CharacterRecord::Machine& machine : machines)
  {
    for (VString* text : {&machine.path, &machine.state, &machine.startState})
      SaveGameExchangeString(*text);
  }
}

void ExchangeClips(std::vector<CharacterRecord::Clip>& clips)
{
  clips.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(clips.size(), 1 + sizeof(float))));
  for (CharacterRecord::Clip& clip : clips)
  {
    SaveGameExchangeString(clip.path);
    SaveGameExchangeFloat(clip.clock);
  }
}

void ExchangeParameters(std::vector<CharacterRecord::Parameters>& nodes)
{
  VaelSaveGame& stream = *GetSaveStream();
  nodes.resize(static_cast<size_t>(stream.ExchangeCount(nodes.size(), 1 + sizeof(int32_t))));
  for (CharacterRecord::Parameters& node : nodes)
  {
    SaveGameExchangeString(node.path);
    node.values.resize(static_cast<size_t>(stream.ExchangeCount(node.values.size(), sizeof(float))));
    std::ranges::for_each(node.values, SaveGameExchangeFloat);
  }
}

void ExchangeTransformList(std::vector<hkvMat4>& transforms)
{
  transforms.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(transforms.size(), sizeof(hkvMat4))));
  for (hkvMat4& transform : transforms)
  {
    std::ranges::for_each(transform.m, SaveGameExchangeFloat);
    transform = hkvMat4(transform.GetRotation(), transform.GetTranslation());
  }
}

// Fields of the format that nothing uses: written as zeros, skipped when read.
template <typename Value>
void ExchangeReserved(int count = 1)
{
  for (Value value{}; count > 0; --count)
    GetSaveStream()->Exchange(value);
}

// An enumeration whose values run from 0 to the last one. Any other number reads as 0.
template <typename Enum>
void ExchangeCheckedEnum(Enum& value, Enum last)
{
  SaveGameExchangeEnum(value);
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
    arm->weight = arm->weight > 0.0f ? std::min(arm->weight, 1.0f) : 0.0f;
  }
  SaveGameExchangeBool(layer.isWeaponDrawn);
}

void ExchangePlaying(CharacterRecord::Playing& playing)
{
  SaveGameExchangeString(playing.name);
  SaveGameExchangeFloat(playing.clock);
  SaveGameExchangeInt(playing.requestId);
}

void ExchangeCover(CoverPlacement& cover)
{
  SaveGameExchangeVec3(cover.position);
  SaveGameExchangeEnum(cover.size);
  SaveGameExchangeVec3(cover.direction);
  SaveGameExchangeEnum(cover.side);
}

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

// Without it a walking character would stop for a moment.
void ExchangeLocomotion(LocomotionState& locomotion)
{
  SaveGameExchangeBool(locomotion.hasMovedThisFrame);
  SaveGameExchangeBool(locomotion.isRunBlendOn);
  SaveGameExchangeBool(locomotion.isQuickTurning);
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
  if (!(slide.remaining <= slide.duration && slide.duration < 10.0f) || !slide.position.IsValid() ||
      !slide.direction.IsValid())
    slide = {};
}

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
}

void GrannyEntity::ExchangeSavedState(CharacterRecord& record)
{
  SaveGameExchangeBool(record.hasController);
  SaveGameExchangeBool(record.isFootIkConfigured);
  SaveGameExchangeBool(record.isRagdollEnabled);
  ExchangeCheckedEnum(record.moveType, MOVE_HUMAN);
  ExchangePlaying(record.oneShot);
  ExchangePlaying(record.noBlend);
  ExchangeStringList(record.statePaths);
  ExchangeMachines(record.machines);
  ExchangeClips(record.clips);
  ExchangeParameters(record.parameters);
  SaveGameExchangeInt(record.rigidBodyGroup);
  SaveGameExchangeInt(record.controllerGroup);
  SaveGameExchangeInt(record.controllerMask);
  SaveGameExchangeBool(record.isOneShotLooping);
  ExchangeCheckedEnum(m_MoveType, MOVE_HUMAN);
  ExchangeCover(m_Cover);
  ExchangeAimLookAndTurn(m_Aim, m_Look, m_Turn);
  ExchangeLocomotion(m_Locomotion);
  std::ranges::for_each(record.slots, ExchangeSlot);
  SaveGameExchangeVec3(m_InitialPosition);
  ExchangeSlide(m_Slide);
  ExchangeUpperBody(m_UpperBody);
  SaveGameExchangeBool(record.isRagdollArmed);
  if (!record.isRagdollEnabled)
    return;
  ExchangeTransformList(record.ragdollPoses);
  SaveGameExchangeVec3List(record.ragdollVelocities);
  SaveGameExchangeBool(record.isRagdollAsleep);
}

// Saving

// Of the machines below the top one, whose own states are one-shots and what the character returns to.
static void DescribeNodes(const gstate::container& parent, const VString& prefix, CharacterRecord& record)
{
  for (int i = 0; i < parent.GetChildCount(); ++i)
  {
    const gstate::Node* node = parent.GetChild(i);
    const VString path = prefix + node->GetName();
    const auto* machine = gstate::NodeCast<gstate::state_machine>(node);
    if (machine && GetChosenState(*machine))
      record.machines.push_back({path, GetChosenState(*machine)->GetName(), machine->GetStartState()->GetName()});
    const auto* clip = gstate::NodeCast<gstate::anim_source>(node);
    if (clip && clip->IsPlaying() && !prefix.IsEmpty())
      record.clips.push_back({path, clip->GetClock()});
    if (const auto* parameters = gstate::NodeCast<gstate::parameters>(node))
    {
      CharacterRecord::Parameters& saved = record.parameters.emplace_back(CharacterRecord::Parameters{path, {}});
      for (int k = 0; k < parameters->GetCount(); ++k)
        saved.values.push_back(parameters->GetValue(k));
    }
    const auto* container = gstate::NodeCast<gstate::container>(node);
    if (!container)
      continue;
    if (container->IsPlaying() && container->GetPhase() > 0.0f)
      record.clips.push_back({path, container->GetPhase()});
    DescribeNodes(*container, path + "|", record);
  }
}

void GrannyEntity::SaveState()
{
  CharacterRecord record;
  record.hasController = HasControllerAttached();
  record.isFootIkConfigured = m_Feet.m_FootIkConfigured;
  record.moveType = m_MoveType;
  record.statePaths = GetStatePathsToSave();
  if (const gstate::state_machine* root = GetRootStateMachine())
    DescribeNodes(*root, "", record);
  if (const auto* body = FindComponent<vPhysXRigidBody>(); body && m_IsSimple)
    record.rigidBodyGroup = body->GetGroup();
  if (m_Controller)
  {
    record.controllerGroup = m_Controller->GetControllerGroup();
    record.controllerMask = m_Controller->GetFilterMask();
  }
  DescribePlaybacks(record);
  DescribeRagdoll(record);
  ExchangeSavedState(record);
}

void GrannyEntity::DescribePlaybacks(CharacterRecord& record) const
{
  record.slots = {m_Playback.slots[0], m_Playback.slots[1], m_Playback.noBlend};
  if (const int index = GetActiveOneShotSlot(); index >= 0)
  {
    const OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
    record.oneShot = {slot.name, GetSlotSource(index)->GetClock(), slot.requestId};
    record.isOneShotLooping = slot.loops;
  }
  if (IsStateActive(GetNoBlendSource()))
    record.noBlend = {m_Playback.noBlend.name, GetNoBlendSource()->GetClock(),
                      m_Playback.isNoBlendActive ? m_Playback.noBlend.requestId : 0};
}

// A body that still waits for its ragdoll after a load is saved as it was loaded.
void GrannyEntity::DescribeRagdoll(CharacterRecord& record) const
{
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

// Loading. States and clips that no longer exist are skipped.

void GrannyEntity::LoadState()
{
  CharacterRecord record;
  ExchangeSavedState(record);
  RestoreRagdoll(record);
  RestoreStates(record);
  RestorePhysics(record);
  m_Playback.slots = {};
  m_Playback.isNoBlendActive = false;
  RestoreOneShot(record);
  RestoreNoBlendOneShot(record);
  SampleAnimations(0.0f);
  ApplyPoseToSkeleton();
  if (record.isRagdollArmed)
    ActivateRagdollOnCollision();
  ReComputeVisibility();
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
  if (m_MoveType == MOVE_COVER)
  {
    RequestChangeToByName(GetState(BodyState::WeaponPulled));
    ResolveCoverStates(m_Cover.size != CoverSize::Small);
  }
  for (auto path = record.statePaths.rbegin(); path != record.statePaths.rend(); ++path)
    ForceStatePathByPath(*path);
  m_RestoredStatePaths = record.statePaths;
  RestoreMachines(record);
  m_Locomotion.facing = GetDirection();
}

// A guard who leans out of his cover will end in the pose of that side, and a clip goes on where it was.
void GrannyEntity::RestoreMachines(const CharacterRecord& record)
{
  for (const CharacterRecord::Machine& saved : record.machines)
  {
    auto* machine = gstate::NodeCast<gstate::state_machine>(FindState(saved.path));
    if (!machine)
      continue;
    gstate::Node* state = machine->FindChildByName(saved.state);
    if (state && GetChosenState(*machine) != state)
      machine->Force(state);
    machine->SetStartState(machine->FindChildByName(saved.startState));
  }
  for (const CharacterRecord::Clip& saved : record.clips)
  {
    gstate::Node* node = FindState(saved.path);
    if (!node || !node->IsPlaying())
      continue;
    if (auto* clip = gstate::NodeCast<gstate::anim_source>(node))
      clip->SetClock(saved.clock);
    else if (auto* blend = gstate::NodeCast<gstate::container>(node))
      blend->SetPhase(saved.clock);
  }
  for (const CharacterRecord::Parameters& saved : record.parameters)
  {
    for (size_t i = 0; i < saved.values.size(); ++i)
      SetNodeParameter(FindState(saved.path), static_cast<int>(i), saved.values[i]);
  }
  SetArmMaskWeights(m_UpperBody.leftArm.weight, m_UpperBody.rightArm.weight);
}

void GrannyEntity::RestorePhysics(const CharacterRecord& record)
{
  SetFootIkEnabled(record.isFootIkConfigured);
  ResetAfterTeleport();
  if (record.hasController)
    AttachCharacterController();
  else
    DetachCharacterController();
  UpdateControllerForMoveType();  // the move type has been read, so SetMoveType sees no change
  SetMoveType(record.moveType);

  const auto isGroup = [](int32_t group) { return group >= 0 && group < kCollisionGroupCount; };
  if (auto* body = FindComponent<vPhysXRigidBody>(); body && m_IsSimple && isGroup(record.rigidBodyGroup))
    body->SetGroup(record.rigidBodyGroup);
  if (!m_Controller || !isGroup(record.controllerGroup))
    return;
  m_Controller->SetControllerGroup(record.controllerGroup);
  m_Controller->SetFilterMask(record.controllerMask);
}

// The playback may resume in the other slot. It takes its whole record along, so that it is not reported twice.
void GrannyEntity::RestoreOneShot(const CharacterRecord& record)
{
  AnimPlayRequest request(record.oneShot.name);
  request.m_NoBlend = true;
  request.m_Loop = record.isOneShotLooping;
  const TurnState turn = m_Turn;
  if (record.oneShot.name.IsEmpty() || !PlayAnimation(request, true))
    return;
  m_Turn = turn;
  const int index = GetActiveOneShotSlot();
  GetSlotSource(index)->SetClock(record.oneShot.clock);

  OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
  const OneShotSlot& saved = record.slots[record.slots[1].requestId == record.oneShot.requestId ? 1 : 0];
  slot.requestId = record.oneShot.requestId;
  ReserveRequestId(slot.requestId);
  slot.isNotified = saved.isNotified;
  slot.finishLead = saved.finishLead;
  slot.alignment = saved.alignment;
}

void GrannyEntity::RestoreNoBlendOneShot(const CharacterRecord& record)
{
  AnimPlayRequest request(record.noBlend.name);
  request.m_NoBlend = true;
  if (record.noBlend.name.IsEmpty() || !StartNoBlendOneShot(request))
    return;
  GetNoBlendSource()->SetClock(record.noBlend.clock);
  m_Playback.noBlend.requestId = record.noBlend.requestId;
  ReserveRequestId(record.noBlend.requestId);
  m_Playback.isNoBlendActive = record.noBlend.requestId != 0;
  m_Playback.noBlend.isNotified = record.slots[2].isNotified;
}
