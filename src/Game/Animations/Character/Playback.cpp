/*
 * Plays single clips on top of a character's state machines and reports the end of each playback
 * to listeners. Full-body clips alternate between two slots of the root machine, so that one can
 * blend into the next; overlays use a single state of their own, and upper-body clips get
 * temporary nodes that are deleted afterwards. Starting a clip fills a record with a new request
 * ID. UpdatePlaybacks then compares the records with the active states, notifies through
 * NotifyOnce and releases what has ended. UpdateCutsceneAnimation instead runs a clip to its end
 * in one large step.
 */
#include "Game/Animations/Character/Playback.h"

#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/MovingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/Sounds/AnimationNames.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/ProgramCallbacks.h"

#include <algorithm>
#include <utility>

// When a playback ends, listeners are notified, and a listener may start the next playback at once. So the records must
// be consistent before each notice, and values that were read before it must be read again.

namespace
{
// Names of the transitions to and from the state of one slot.
struct SlotTransitions
{
  const char* fromNormal;  // null for the second slot, which is only entered from the first one
  const char* fromOtherSlot;
  const char* atEnd;
};
// Indexed by slot. The end transition of a slot does not always lead to the normal state, because
// EnterOneShotSlot can point it at the other slot.
constexpr SlotTransitions kSlotTransitions[] = {{"NTOC1", "C2TOC1", "C1TON"}, {nullptr, "C1TOC2", "C2TON"}};

constexpr const char* kRunningCutsceneName = "RunningCutscene";
constexpr float kCreatedNodeFinishLead = 0.3f;  // seconds

// Shared by all characters, so an ID identifies a playback without naming its character, until the
// numbers wrap around.
int g_LastRequestId = 0;

int TakeRequestId()
{
  constexpr int kLargestRequestId = 10000;
  // IDs run from 1 to 10000 and then start again: 10000 % 10000 + 1 is 1. The result is never 0,
  // which callers take to mean that nothing plays.
  g_LastRequestId = g_LastRequestId % kLargestRequestId + 1;
  return g_LastRequestId;
}

void SetTransitionDuration(const gstate::state_machine& machine, const char* name, float seconds)
{
  // A null name or a missing transition is skipped, so callers can pass the table entries
  // unchecked.
  if (gstate::Transition* transition = name ? machine.FindTransitionByName(name) : nullptr)
    transition->SetDuration(seconds);
}

// True if the last step has crossed the moment that lies the given time before the end of the source's clip.
bool HasPassedFinishLead(const gstate::anim_source& source, float lead, float seconds)
{
  const float mark = source.GetDuration() - lead;
  // Including one bound and excluding the other lets consecutive steps cross the mark only once.
  // For a clip of 2 seconds with a lead of 0.3, the mark is 1.7: a step from 1.65 to 1.75 crosses
  // it, the next one from 1.75 to 1.85 does not.
  return source.GetClock() - seconds * source.GetSpeed() <= mark && mark < source.GetClock();
}

void AddTransition(gstate::state_machine& machine, const char* className, const char* name, gstate::Node* from,
                   gstate::Node* to, float seconds)
{
  auto* transition = gstate::NodeCast<gstate::Transition>(machine.AddChild(gstate::CreateNode(className)));
  transition->SetName(name);
  transition->SetNodes(from, to);
  transition->SetDuration(seconds);
}

// Returns the state that a new created node returns to. That is never another created node, because such a node will be
// deleted by then.
gstate::Node* FindReturnState(const gstate::state_machine& machine, gstate::Node* fallback)
{
  gstate::Node* state = machine.GetCurrentState();
  if (!state || state->GetName() != kRunningCutsceneName)
    return state ? state : fallback;
  // The current state is itself a created node, so its own return target is taken over. In a chain
  // of created nodes, each one thus leads back to the state before the first.
  for (const gstate::Transition* transition : machine.GetOutgoingTransitions(state))
  {
    if (transition->GetTarget() && transition->GetTarget()->GetName() != kRunningCutsceneName)
      return transition->GetTarget();
  }
  return fallback;
}
}

void ReserveRequestId(int requestId)
{
  // The counter only moves up here: after reserving 500, the next ID is 501, while reserving a
  // smaller number than the last one changes nothing.
  g_LastRequestId = std::max(g_LastRequestId, requestId);
}

// Finish notices

template <typename Record>
void MovingCharacter::NotifyOnce(Record& playback)
{
  // The flag is set before the listeners run, so a listener that gets back here for the same
  // record does not cause a second notice.
  if (!std::exchange(playback.isNotified, true))
    NotifyAnimationFinished(playback.name, playback.requestId);
}

void MovingCharacter::NotifyAnimationFinished(const VString& name, int requestId)
{
  if (!m_pBodyInstance)
    return;
  if (g_CharacterSwitches.showAnimEvents)
    ShowTextAbove(*this, 160.0f, FormatString("AnimationFinished: %s", name.AsChar()), CharacterColors::kBlue, 3.0f);
  AnimationFinishedData data(&g_Callbacks.OnAnimationFinished, name, requestId, GetRootStateMachine());
  g_Callbacks.OnAnimationFinished.TriggerCallbacks(&data);
}

// Notifies listeners of all playbacks that are cut off before their end.
void MovingCharacter::FlushAnimationFinished(PlaybackState& playbacks)
{
  for (OneShotSlot& slot : playbacks.slots)
  {
    if (slot.wasActive)
      NotifyOnce(slot);
  }
  if (playbacks.noBlend.wasActive)
    NotifyOnce(playbacks.noBlend);
  // Loops by index because a listener may add a node, and growing the vector would invalidate
  // iterators. The records stay in the list; their flag keeps the later cleanup from notifying
  // again.
  for (size_t i = 0; i < playbacks.createdNodes.size(); ++i)
    NotifyOnce(playbacks.createdNodes[i]);
}

// One-shots in the two slots

gstate::anim_source* MovingCharacter::GetSlotSource(int slot) const
{
  return gstate::NodeCast<gstate::anim_source>(GetState(slot == 0 ? BodyState::Cutscene1 : BodyState::Cutscene2));
}

bool MovingCharacter::IsPlayingOneShot()
{
  // Also refreshes the stored flag, which is why this query is not const.
  m_Playback.isOneShotPlaying = IsAnyActive(BodyState::Cutscene1, BodyState::Cutscene2);
  return m_Playback.isOneShotPlaying;
}

bool MovingCharacter::IsPlayingOneShotNamed(const VString& name) const
{
  // The slots store the name after AdaptAnimationName, so the argument must be the adapted name
  // too.
  return (m_Playback.slots[0].name == name && IsAnyActive(BodyState::Cutscene1)) ||
         (m_Playback.slots[1].name == name && IsAnyActive(BodyState::Cutscene2));
}

int MovingCharacter::GetActiveOneShotSlot() const
{
  const gstate::Node* chosen = m_pBodyInstance ? GetChosenState(*GetRootStateMachine()) : nullptr;
  if (!chosen)
    return -1;
  // During a blend both slots can be active. The second one counts only if the machine is heading
  // for it or the first is no longer active.
  if (chosen == GetSlotSource(1))
    return 1;
  return IsAnyActive(BodyState::Cutscene1) ? 0 : IsAnyActive(BodyState::Cutscene2) ? 1 : -1;
}

void MovingCharacter::SetPlaybackSpeed(gstate::anim_source& source, const AnimPlayRequest& request)
{
  // A speed of 0 stands for no request and plays at normal speed.
  source.SetSpeed(request.m_fSpeed != 0.0f ? request.m_fSpeed : 1.0f);
  SetNodePlaybackDuration(&source, request.m_fDuration);
}

int MovingCharacter::PlayAnimationByName(const VString& name, bool force)
{
  AnimPlayRequest request(name);
  request.m_NoBlend = true;
  return PlayAnimation(request, force);
}

int MovingCharacter::PlayAnimation(const AnimPlayRequest& request, bool force)
{
  // A character that is hidden or in ragdoll refuses clips, unless it is the avatar or the caller
  // forces the clip.
  if ((IsRagdollEnabled() || !IsVisible()) && !GetTraits().isAvatar && !force)
    return 0;
  const VString name = AdaptAnimationName(request.m_Name, GetAnimationSet());
  const bool isAlternating = IsPlayingOneShot();
  // A running clip keeps its slot and the new one takes the other: while slot 0 plays, the index
  // is 1 - 0 = 1. With nothing running, slot 0 is used.
  const int index = isAlternating ? 1 - GetActiveOneShotSlot() : 0;
  const GrannyFileInfo* file = GrannyFileCache::GetFileInfo(name);
  // Nothing has been loaded up to here, so a refused request leaves the running clip as it was.
  // Files with several animations are refused as well.
  if (!GetSlotSource(index) || !file || file->animations.size() != 1)
    return 0;

  m_Playback.isFootIkOff = request.m_FootIkOff;
  m_Motion.isBlended = request.m_RootMotion;
  StopTurning();
  // Copied because loading clears the slot. The old playback is reported only after the new one
  // has been entered, when the records are consistent again.
  OneShotSlot replaced = m_Playback.slots[static_cast<size_t>(index)];
  const int requestId = LoadOneShotSlot(index, name, *file, request);
  // Must follow the loading, which resets the whole slot including its alignment.
  SetupAlignment(index, request);
  EnterOneShotSlot(index, request, isAlternating);

  if (replaced.hasAnimation)
    NotifyOnce(replaced);
  UpdateOneShotSlots();
  // Returns the local copy, since a listener may have put another playback into the slot by now.
  return requestId;
}

int MovingCharacter::LoadOneShotSlot(int index, const VString& name, const GrannyFileInfo& file,
                                     const AnimPlayRequest& request)
{
  gstate::anim_source& source = *GetSlotSource(index);
  // The clip is bound first because the playback speed and the finish lead below depend on its
  // duration.
  source.BindAnimation(&file, 0);
  source.SetPlayOnce(!request.m_Loop);
  SetPlaybackSpeed(source, request);

  OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
  slot = {};
  slot.hasAnimation = true;
  slot.requestId = TakeRequestId();
  slot.name = name;
  // A lead longer than the clip would put the mark before time 0, where no step crosses it. For a
  // clip of 2 seconds, a lead of 5 becomes 2 and the notice comes right after the start.
  slot.finishLead = std::clamp(request.m_fFinishLead, 0.0f, source.GetDuration());
  slot.loops = request.m_Loop;
  return slot.requestId;
}

void MovingCharacter::EnterOneShotSlot(int index, const AnimPlayRequest& request, bool isAlternating)
{
  const gstate::state_machine& root = *GetRootStateMachine();
  const SlotTransitions& names = kSlotTransitions[index];
  gstate::anim_source* state = GetSlotSource(index);
  SetTransitionDuration(root, names.fromNormal, request.m_fBlendInTime);
  SetTransitionDuration(root, names.fromOtherSlot, request.m_fBlendInTime);

  gstate::Transition* otherEnd = isAlternating ? root.FindTransitionByName(kSlotTransitions[1 - index].atEnd) : nullptr;
  if (request.m_NoBlend)
    ForceState(state);
  else if (!isAlternating)
    RequestRootState(state);
  else if (!otherEnd || !otherEnd->IsRunning())
    RequestChangeTo(state);
  m_Playback.slots[static_cast<size_t>(index)].wasActive = true;
  m_Playback.isOneShotPlaying = true;

  // If the other clip is already blending into the normal state, it now blends into this one. Otherwise, the character
  // would stand up between the two.
  if (otherEnd)
  {
    otherEnd->SetDuration(request.m_fBlendInTime);
    otherEnd->SetNodes(GetSlotSource(1 - index), state);
  }
  if (gstate::Transition* end = root.FindTransitionByName(names.atEnd))
  {
    gstate::Node* normal = root.FindChildByName("Normal");
    // The target is set on each start, since an earlier clip may have redirected this transition
    // to the other slot.
    end->SetNodes(state, normal ? normal : root.FindChildByName("Idle"));  // simple objects have no "Normal" state
    end->SetDuration(request.m_fBlendOutTime);
    // A looping clip has no end to return from. For other clips this also undoes an earlier
    // HoldOneShot.
    end->SetEnabled(!request.m_Loop);
  }
}

// Keeps a one-shot in its last pose instead of returning to the normal state.
void MovingCharacter::HoldOneShot(int index)
{
  if (gstate::Transition* end = GetRootStateMachine()->FindTransitionByName(kSlotTransitions[index].atEnd))
    end->SetEnabled(false);
}

void MovingCharacter::UpdateOneShotSlots()
{
  if (!m_pBodyInstance)
    return;
  for (int index = 0; index < 2; ++index)
  {
    OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
    const gstate::anim_source* source = GetSlotSource(index);
    if (!slot.wasActive)
      continue;
    if (!IsStateActive(source))
      EndOneShotSlot(index);
    else if (GetChosenState(*GetRootStateMachine()) != source ||
             HasPassedFinishLead(*source, slot.finishLead, m_fTimeStep))
      NotifyOnce(slot);
  }
  // Read again because listeners may have started or ended clips in the loop.
  IsPlayingOneShot();
}

void MovingCharacter::EndOneShotSlot(int index)
{
  OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
  slot.wasActive = false;
  if (!std::exchange(slot.hasAnimation, false))
    return;
  // Unbinding must come before the notice: a listener may start a new clip in this slot, and that
  // clip would otherwise be removed.
  GetSlotSource(index)->UnbindAnimation();
  NotifyOnce(slot);
}

// The no-blend one-shot

gstate::anim_source* MovingCharacter::GetNoBlendSource() const
{
  return gstate::NodeCast<gstate::anim_source>(GetState(BodyState::OneShotNoBlend));
}

int MovingCharacter::PlayOverlayAnimationByName(const VString& name)
{
  AnimPlayRequest request(name);
  request.m_NoBlend = true;
  return PlayOverlayAnimation(request);
}

int MovingCharacter::PlayOverlayAnimation(const AnimPlayRequest& request)
{
  return IsRagdollEnabled() || !IsShownOrAvatar() ? 0 : StartNoBlendOneShot(request);
}

int MovingCharacter::StartNoBlendOneShot(const AnimPlayRequest& request)
{
  const VString name = AdaptAnimationName(request.m_Name, GetAnimationSet());
  gstate::anim_source* source = GetNoBlendSource();
  // On failure the function returns before the record is touched, so a running overlay is not
  // reported as ended.
  if (!source || !source->BindAnimation(GrannyFileCache::GetFileInfo(name), 0))
    return 0;
  source->SetSpeed(1.0f);
  SetNodePlaybackDuration(source, request.m_fDuration);
  m_Motion.isBlended = request.m_RootMotion;
  SetTransitionDuration(*GetRootStateMachine(), "NTOO", request.m_fBlendInTime);
  if (request.m_NoBlend || IsStateCurrent(source))  // requesting the current state again would not restart it
    ForceState(source);
  else
    GoToState(source);

  OneShotSlot replaced = std::exchange(m_Playback.noBlend, {});
  const int requestId = TakeRequestId();
  m_Playback.noBlend.hasAnimation = true;
  m_Playback.noBlend.requestId = requestId;
  m_Playback.noBlend.wasActive = true;
  m_Playback.noBlend.name = name;
  // The previous overlay is reported only if it was still running; otherwise EndNoBlendOneShot has
  // already done so.
  if (std::exchange(m_Playback.isNoBlendActive, true))
    NotifyOnce(replaced);
  UpdateNoBlendOneShot();
  return requestId;
}

// An overlay ends in two stages. At the end of its clip it is reported, but the clip stays bound
// and holds the last pose. Only when the state is no longer active is the clip unbound.
void MovingCharacter::UpdateNoBlendOneShot()
{
  gstate::anim_source* source = GetNoBlendSource();
  const bool isPlaying = IsStateActive(source);
  if (m_Playback.isNoBlendActive)
  {
    if (!isPlaying || source->GetClock() == source->GetDuration())
      EndNoBlendOneShot();
  }
  else if (source && !isPlaying && std::exchange(m_Playback.noBlend.hasAnimation, false))
    source->UnbindAnimation();
}

void MovingCharacter::EndNoBlendOneShot()
{
  // Cleared before the notice, so that an overlay started by a listener is not marked as ended.
  // The record keeps hasAnimation, which lets a later update unbind the clip.
  m_Playback.isNoBlendActive = false;
  NotifyOnce(m_Playback.noBlend);
}

// Created nodes

int MovingCharacter::CreateCutsceneNode(const AnimPlayRequest& request)
{
  auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody));
  if (!machine || IsRagdollEnabled() || !IsVisible())
    return 0;
  // Only the first node of a series records this. StartLowering changes the layer below, so later
  // nodes would no longer see where it was bound before the series.
  if (m_Playback.createdNodes.empty())
    m_Playback.returnsToRest = m_UpperBody.IsBoundForRest();

  const VString name = AdaptAnimationName(request.m_Name, GetAnimationSet());
  gstate::anim_source* node =
      AddCreatedNode(name, request.m_Loop, !request.m_NoBlend, request.m_fBlendInTime, request.m_fBlendOutTime);
  SetPlaybackSpeed(*node, request);
  m_Playback.createdNodes.push_back({node, TakeRequestId(), false, name});
  m_Playback.hadCreatedNodes = true;
  if (RequestStateRecursive(node, request.m_NoBlend))
    StampRequest();
  m_UpperBody.StartLowering();
  return m_Playback.createdNodes.back().requestId;
}

// Adds a state to the upper-body machine, with transitions back to the other states and, if requested, one that enters
// it. Returns null without such a machine.
gstate::anim_source* MovingCharacter::AddCreatedNode(const VString& name, bool loops, bool hasEntry, float blendInTime,
                                                     float blendOutTime)
{
  auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody));
  if (!machine)
    return nullptr;
  auto* node = gstate::NodeCast<gstate::anim_source>(machine->AddChild(gstate::CreateNode("anim_source")));
  node->SetName(kRunningCutsceneName);
  node->BindAnimation(GrannyFileCache::GetFileInfo(name), 0);
  node->SetPlayOnce(!loops);

  // Looked up before the entry request, while the machine is still in the state to return to.
  gstate::Node* returnState = FindReturnState(*machine, GetState(BodyState::UpperBodyIdle));
  // A looping node leaves only on the named request that ReturnToPrevious sends. Other nodes leave
  // by themselves when their clip reaches its end.
  if (loops)
    AddTransition(*machine, "tr_onrequest", "ReturnToPrevious", node, returnState, blendOutTime);
  else
    AddTransition(*machine, "tr_onloop", "", node, returnState, blendOutTime);
  // The entry starts at the state the machine is heading for, which during a blend can differ from
  // the current one.
  if (hasEntry)
    AddTransition(*machine, "tr_onrequest", "", GetChosenState(*machine), node, blendInTime);
  return node;
}

void MovingCharacter::UpdateCreatedCutsceneNodes()
{
  std::vector<CreatedCutsceneNode>& records = m_Playback.createdNodes;
  for (size_t i = 0; i < records.size();)
  {
    gstate::anim_source* node = records[i].node;
    if (IsStateActive(node))
    {
      // A clip shorter than the lead has a negative mark, so its notice comes when the node is
      // removed.
      if (HasPassedFinishLead(*node, kCreatedNodeFinishLead, m_fTimeStep))
        NotifyOnce(records[i]);
      ++i;
      continue;
    }
    // The record is moved out and the node deleted before the notice, so listeners find no trace
    // of it. The index stays the same because erasing moves the next record to this place.
    CreatedCutsceneNode ended = std::move(records[i]);
    records.erase(records.begin() + static_cast<ptrdiff_t>(i));
    GetOwningMachine(node)->DeleteChild(node);
    NotifyOnce(ended);
  }
  // A listener may just have added a node, in which case the series goes on. Clearing the flag
  // makes the return happen once per series.
  if (records.empty() && std::exchange(m_Playback.hadCreatedNodes, false) && m_Playback.returnsToRest)
    ReturnToPrevious();
}

void MovingCharacter::ReturnToPrevious()
{
  if (auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody)))
    machine->StartNamedTransition("ReturnToPrevious");
  // Raises the layer even if no looping node was there to take the transition.
  m_UpperBody.StartRaising();
}

bool MovingCharacter::IsPlaying(int requestId) const
{
  // Checks the bound clip and not the notice, so a one-shot still counts while it blends out. An
  // overlay also needs its active flag, because its clip stays bound to hold the last pose.
  const auto isMeant = [&](const OneShotSlot& slot) { return slot.hasAnimation && slot.requestId == requestId; };
  return std::ranges::any_of(m_Playback.slots, isMeant) ||
         (m_Playback.isNoBlendActive && isMeant(m_Playback.noBlend)) ||
         std::ranges::count(m_Playback.createdNodes, requestId, &CreatedCutsceneNode::requestId) > 0;
}

void MovingCharacter::UpdatePlaybacks()
{
  UpdateOneShotSlots();
  UpdateNoBlendOneShot();
  UpdateCreatedCutsceneNodes();
  if (!m_Playback.IsAnyOneShotPlaying())
    m_Motion.isBlended = true;
}

// Skipping

// Returns the source that plays the request, or null when that playback has ended.
gstate::anim_source* MovingCharacter::CutPlaybackShort(int requestId)
{
  for (int index = 0; index < 2 && IsPlayingOneShot(); ++index)
  {
    OneShotSlot& slot = m_Playback.slots[static_cast<size_t>(index)];
    if (!slot.hasAnimation || slot.requestId != requestId)
      continue;
    // The alignment is dropped so that it does not act on the large step that follows.
    slot.alignment.Cancel();
    return GetSlotSource(index);
  }
  if (m_Playback.isNoBlendActive && m_Playback.noBlend.requestId == requestId)
  {
    EndNoBlendOneShot();
    return m_Playback.isNoBlendActive ? nullptr : GetNoBlendSource();  // a listener may have started another playback
  }
  const auto created = std::ranges::find(m_Playback.createdNodes, requestId, &CreatedCutsceneNode::requestId);
  return created != m_Playback.createdNodes.end() ? created->node : nullptr;
}

bool MovingCharacter::UpdateCutsceneAnimation(int requestId)
{
  const gstate::anim_source* source = CutPlaybackShort(requestId);
  // Without a source the remaining time is 0, so the speed below is not read. A speed of 0 or less
  // is refused because the clip would never reach its end.
  const float remaining = source ? source->GetDuration() - source->GetClock() : 0.0f;
  if (remaining <= 0.0f || source->GetSpeed() <= 0.0f)
    return false;
  // Clip time is converted to real time: 2 seconds left at speed 2 take a step of 1 second.
  AdvanceAtOnce(remaining / source->GetSpeed());
  return true;
}

// Advances the character by a whole frame of the given length, outside the regular passes.
void MovingCharacter::AdvanceAtOnce(float seconds)
{
  // Must be set before UpdatePlaybacks, which uses it to find the finish marks crossed by the
  // step. For a jump from 1 to 3 seconds and a mark at 2.7, the notice is sent within this call.
  m_fTimeStep = seconds;
  SampleAnimations(seconds);
  m_fStateMachineTime = GStateInstanceTime(*m_pBodyInstance);
  // Root motion is read before UpdatePlaybacks, which may unbind the clip that it comes from.
  ExtractRootMotion();
  RaiseAnimationEvents();
  UpdatePlaybacks();
  ApplyRootMotion();
  ApplyPoseToSkeleton();
  // The motion has been applied already; clearing it and the time step keeps it from being used a
  // second time.
  m_Motion.translation = m_Motion.rotation = hkvVec3();
  m_fTimeStep = 0.0f;
}
