/*
 * Runs one current state at a time and blends from state to state by transitions. Requests and
 * automatic triggers both end in Start, which keeps the old state playing as m_Leaving until
 * FinishTransition leaves it. Advance cuts a step at each change of state, and Play moves the
 * active states through each piece. If a running blend is interrupted, the pose shown is kept and
 * faded out over whatever plays next. Entering and leaving reach child states only while the
 * machine itself is playing.
 */
#include "Engine/Animation/StateMachine/StateMachine.h"

#include "Engine/Animation/StateMachine/Playback.h"

#include <algorithm>

namespace gstate
{
namespace
{
constexpr float kCancelFadeSeconds = 0.15f;

float EaseWeight(float progress)
{
  // Starts and ends with no slope, so blends set in and settle softly: a progress of 0.25 gives
  // about 0.16, and 0.5 gives 0.5.
  const float u = std::clamp(progress, 0.0f, 1.0f);
  return u * u * (3.0f - 2.0f * u);
}
}

// Transitions

state_machine* Transition::GetMachine() const
{
  return NodeCast<state_machine>(GetParent());
}

bool Transition::IsRunning() const
{
  return GetMachine() && GetMachine()->m_Running == this;
}

Node* Transition::GetSource() const
{
  // During the blend this is the state really being left, even for a transition from any state,
  // whose m_Source is null.
  return IsRunning() ? GetMachine()->m_Leaving : m_Source;
}

void Transition::SetNodes(Node* source, Node* target)
{
  state_machine* machine = GetMachine();
  // Without a machine there is nothing to check the nodes against yet, so LeadsOutOf tests the
  // target again later.
  if (!target || (machine && (!machine->IsState(target) || (source && !machine->IsState(source)))))
    return;
  m_Source = source;
  m_Target = target;
  // The running blend still involves the former nodes and has to be rebuilt.
  if (IsRunning())
    machine->Retarget();
}

void Transition::SetDuration(float seconds)
{
  // Negative, NaN and infinite values become 0, which Start treats as an immediate switch.
  m_Duration = seconds > 0.0f && std::isfinite(seconds) ? seconds : 0.0f;
}

bool Transition::LeadsOutOf(const Node* state) const
{
  // A null source stands for any state. The transition must already belong to a machine.
  return (!m_Source || m_Source == state) && m_Target != state && GetMachine()->IsState(m_Target);
}

// Children

state_machine::state_machine(float blendSeconds)
    : container(NodeKind::StateMachine),
      m_Unnamed(Transition::Trigger::Request)
{
  // This transition is not in m_Transitions, so it needs its parent set here for GetMachine to
  // work. With a blend time of 0 it is disabled, and requests then need a transition that was
  // added.
  m_Unnamed.m_Parent = this;
  m_Unnamed.SetDuration(blendSeconds);
  m_Unnamed.SetEnabled(blendSeconds > 0.0f);
}

Node* state_machine::AddChild(std::unique_ptr<Node> child)
{
  if (!child)
    return nullptr;
  if (Transition::IsKind(child->GetKind()))
  {
    child->m_Parent = this;
    return m_Transitions.emplace_back(static_cast<Transition*>(child.release())).get();
  }
  Node* node = Adopt(std::move(child));
  // The first state added becomes both start and current; if the machine is already playing,
  // SwitchTo enters it at once.
  if (!m_Current && IsState(node))
  {
    m_Start = node;
    SwitchTo(node);
  }
  return node;
}

void state_machine::DeleteChild(Node* child)
{
  if (!child || child->GetParent() != this || !(NodeCast<anim_source>(child) || NodeCast<Transition>(child)))
    return;
  const auto goesWithChild = [&](const Transition* transition) {
    // GetSource gives the leaving state while a transition runs. The running one is therefore
    // finished before the erasing below, or a transition from any state would be removed just for
    // leaving this child.
    return transition == child || transition->GetSource() == child || transition->GetTarget() == child;
  };
  // After the swap the deleted state is the one being left, so FinishTransition leaves it and the
  // former state plays on.
  if (m_Running && child == m_Current)
    std::swap(m_Current, m_Leaving);  // the state that the transition was leaving stays
  if (m_Running && goesWithChild(m_Running))
    FinishTransition();
  std::erase_if(m_Transitions, [&](const auto& transition) { return goesWithChild(transition.get()); });

  if (m_Start == child)
  {
    const auto other =
        std::ranges::find_if(m_Children, [&](const auto& node) { return node.get() != child && node->HasPose(); });
    m_Start = other == m_Children.end() ? nullptr : other->get();
  }
  // Must happen before the child is erased, because SwitchTo still calls Leave on it.
  if (m_Current == child)
    SwitchTo(m_Start);
  std::erase_if(m_Children, [&](const auto& node) { return node.get() == child; });
}

// State

Node* state_machine::GetActiveElement() const
{
  return m_Running ? m_Running : m_Current;
}

void state_machine::SetStartState(Node* state)
{
  if (IsState(state))
    m_Start = state;
}

// Finding transitions

std::vector<Transition*> state_machine::GetOutgoingTransitions(const Node* state) const
{
  std::vector<Transition*> outgoing;
  for (const auto& transition : m_Transitions)
  {
    if (transition->LeadsOutOf(state))
      outgoing.push_back(transition.get());
  }
  // Puts the state's own transitions before those from any state, the same preference as in
  // FindOutgoing. The stable partition keeps the order of adding within each group.
  std::stable_partition(outgoing.begin(), outgoing.end(),
                        [](const Transition* transition) { return transition->m_Source != nullptr; });
  return outgoing;
}

Transition* state_machine::FindTransitionByName(std::string_view name) const
{
  const auto found =
      std::ranges::find_if(m_Transitions, [&](const auto& each) { return each->GetName().EqualsI(name); });
  return name.empty() || found == m_Transitions.end() ? nullptr : found->get();
}

bool state_machine::HasTransitionTo(const Node* state) const
{
  return std::ranges::any_of(m_Transitions, [&](const auto& transition) { return transition->GetTarget() == state; });
}

// The first enabled transition out of the current state: its own come before those from any state.
template <typename Predicate>
Transition* state_machine::FindOutgoing(Predicate isWanted) const
{
  Transition* fromAnyState = nullptr;
  for (const auto& transition : m_Transitions)
  {
    if (!transition->IsEnabled() || !transition->LeadsOutOf(m_Current) || !isWanted(*transition))
      continue;
    // One of the state's own wins at once; the first match from any state is only remembered until
    // the search is over.
    if (transition->m_Source)
      return transition.get();
    fromAnyState = fromAnyState ? fromAnyState : transition.get();
  }
  return fromAnyState;
}

Transition* state_machine::FindTransitionTo(Node* state)
{
  if (Transition* found = FindOutgoing([&](const Transition& transition) { return transition.GetTarget() == state; }))
    return found;
  // The unnamed transition is shared by all requests without a fitting transition, so its target
  // is set anew each time.
  m_Unnamed.m_Target = state;
  return m_Unnamed.IsEnabled() ? &m_Unnamed : nullptr;
}

Transition* state_machine::FindAutomaticTransition() const
{
  return FindOutgoing([](const Transition& transition) { return transition.IsAutomatic(); });
}

// Requests

bool state_machine::StartTransitionTo(Node* state)
{
  if (!IsState(state) || m_Running || state == m_Current)
    return false;
  // While the machine is not playing there is nothing to blend, so the state is just set.
  if (!IsPlaying())
    return Force(state);
  Transition* transition = FindTransitionTo(state);
  if (transition)
    Start(*transition);
  return transition != nullptr;
}

bool state_machine::StartNamedTransition(std::string_view transitionName)
{
  if (m_Running || transitionName.empty())
    return false;
  Transition* transition = FindOutgoing([&](const Transition& each) { return each.GetName().EqualsI(transitionName); });
  if (transition)
    Start(*transition);
  return transition != nullptr;
}

bool state_machine::ChangeTo(Node* state)
{
  if (!IsState(state))
    return false;
  if (m_Running)
  {
    // The pose has to be taken while both states of the blend still exist; finishing first would
    // lose the leaving side.
    KeepPoseForFade();
    FinishTransition();
  }
  // If the finished transition was already leading to this state, it simply plays on. Otherwise a
  // blend is tried first, then a hard switch.
  if (state != m_Current && !StartTransitionTo(state))
    SwitchTo(state);
  return true;
}

bool state_machine::Force(Node* state)
{
  if (!IsState(state))
    return false;
  FinishTransition();
  // Restarts the state even if it is the current one. Clearing the fade afterwards makes the
  // change visible at once.
  SwitchTo(state);
  m_CancelFadeLeft = 0.0f;
  return true;
}

// Changing state

void state_machine::Start(Transition& transition)
{
  if (!IsPlaying() || transition.GetDuration() <= 0.0f)
    return SwitchTo(transition.GetTarget());
  m_Running = &transition;
  m_Elapsed = 0.0f;
  // With m_Current emptied, SwitchTo does not leave the old state, which goes on playing for the
  // length of the blend.
  m_Leaving = std::exchange(m_Current, nullptr);
  SwitchTo(transition.GetTarget());
}

void state_machine::StartAutomatically(Transition& transition)
{
  // A state that has played out must not play again when the machine is next entered.
  if (m_Start == m_Current)
    m_Start = transition.GetTarget();
  Start(transition);
}

void state_machine::Retarget()
{
  KeepPoseForFade();
  // Kept as a reference because FinishTransition clears m_Running.
  Transition& transition = *m_Running;
  // Makes the former source current again, with its clock running on, and lets FinishTransition
  // leave the target that was given up.
  std::swap(m_Current, m_Leaving);
  FinishTransition();
  // If the new nodes do not lead out of that state, the machine stays in it.
  if (transition.LeadsOutOf(m_Current))
    Start(transition);
}

void state_machine::FinishTransition()
{
  // Does nothing without a running transition. m_Leaving is set whenever m_Running is, so it needs
  // no check of its own.
  if (std::exchange(m_Running, nullptr))
    std::exchange(m_Leaving, nullptr)->Leave();
}

void state_machine::KeepPoseForFade()
{
  const GStateInstance* instance = GetInstance();
  if (!instance)
    return;
  GrannyPoseCache cache;
  GrannyLocalPose pose;
  // The previous fade is overwritten only after this, so an interruption during a fade can start
  // from the mixed pose.
  instance->Sample(*this, cache, 0.0f, pose);
  m_CancelledPose = std::move(pose.transforms);
  m_CancelFadeLeft = kCancelFadeSeconds;
}

void state_machine::SwitchTo(Node* state)
{
  // Switching to the current state skips Leave but still calls Enter below, which restarts it. A
  // machine that is not playing only changes its pointer.
  if (IsPlaying() && m_Current && m_Current != state)
    m_Current->Leave();
  m_Current = state;
  m_SecondsInState = 0.0f;
  if (IsPlaying() && m_Current)
    m_Current->Enter();
}

// Playback

void state_machine::Enter()
{
  // Comes first because SwitchTo enters the state only if the machine counts as playing.
  // Node::Enter is used instead of container::Enter, which would start all children.
  Node::Enter();
  FinishTransition();
  SwitchTo(m_Current);
  m_CancelFadeLeft = 0.0f;
}

void state_machine::Leave()
{
  FinishTransition();
  if (m_Current)
    m_Current->Leave();
  Node::Leave();
  // The next Enter begins at the start state, whatever was playing before.
  m_Current = m_Start;
}

float state_machine::GetSecondsUntilStart(const Transition& transition, const Step& step) const
{
  switch (transition.GetTrigger())
  {
    case Transition::Trigger::End:
      // Begins early enough for the blend to finish as the state ends: with 2 s left and a blend
      // of 0.3 s, it starts in 1.7 s. If less is left than the blend takes, the result is negative
      // and Advance starts it at once.
      return m_Current->GetRemainingSeconds() - transition.GetDuration();
    case Transition::Trigger::AfterEnd:
      // The game gets one frame to notice the end and to start another animation itself.
      return step.offset == 0.0f && m_Current->GetRemainingSeconds() == 0.0f ? 0.0f : kNever;
    case Transition::Trigger::TimeInState:
      return transition.m_SecondsInState - m_SecondsInState;
    case Transition::Trigger::Request:
      break;
  }
  return kNever;
}

StepMotion state_machine::Advance(const Step& step)
{
  if (!m_Current)
    return {};
  m_CancelFadeLeft = std::max(m_CancelFadeLeft - step.seconds, 0.0f);

  // Plays from one change of state to the next, so that the result does not depend on the frame rate.
  StepMotion motion;
  for (float done = 0.0f;;)
  {
    // Automatic transitions wait until a running blend is over. Their allowance is shared by all
    // machines in the same advance.
    Transition* next = m_Running || step.context.automaticTransitionsLeft <= 0 ? nullptr : FindAutomaticTransition();
    const float untilChange = m_Running ? m_Running->GetDuration() - m_Elapsed
                              : next    ? GetSecondsUntilStart(*next, step.GetPart(done, step.seconds))
                                        : kNever;
    const bool changes = done + untilChange <= step.seconds + kTimeTolerance;
    // If a blend has 0.04 s left in a step of 0.1 s, the first piece runs from 0 to 0.04 and the
    // next from 0.04 to 0.1. The clamp keeps an overdue change from moving time backwards.
    const float end = changes ? std::clamp(done + untilChange, done, step.seconds) : step.seconds;
    // Skips empty pieces, which also keeps a source from dividing by zero seconds for its rate.
    if (end > done)
      motion = motion.Then(Play(step.GetPart(done, end)));
    done = end;
    if (!changes)
      return RecordMotion(step, motion);
    if (m_Running)
    {
      FinishTransition();
      continue;
    }
    --step.context.automaticTransitionsLeft;
    StartAutomatically(*next);
  }
}

StepMotion state_machine::Play(const Step& step)
{
  m_SecondsInState += step.seconds;
  if (!m_Running)
    return m_Current->Advance(step);
  // The weight at the middle of the piece stands for all of it. With a blend of 0.4 s, 0.1 s
  // elapsed and a piece of 0.1 s, it is taken at 0.15 s and is about 0.32.
  const float weight = GetTargetWeight(m_Elapsed + step.seconds * 0.5f);
  m_Elapsed += step.seconds;
  const StepMotion leaving = {m_Leaving->Advance(step).all * (1.0f - weight), {}};
  const StepMotion entering = m_Current->Advance(step);
  // The motion without the leaving state is not weighted, so that the partners of a paired animation stay together.
  return leaving + StepMotion{entering.all * weight, entering.withoutLeaving};
}

float state_machine::GetTargetWeight(float elapsed) const
{
  // The duration can be set to 0 during the blend, which then counts as complete.
  return m_Running->GetDuration() > 0.0f ? EaseWeight(elapsed / m_Running->GetDuration()) : 1.0f;
}

void state_machine::Sample(const Sampling& sampling, std::span<GrannyTransform> pose)
{
  if (m_Running)
    SampleBlended(*m_Leaving, *m_Current, GetTargetWeight(m_Elapsed), sampling, pose);
  else if (m_Current)
    m_Current->Sample(sampling, pose);
  else
    Node::Sample(sampling, pose);
  // The kept pose starts at full weight, is at half after 0.075 s and is gone after 0.15 s.
  if (m_CancelFadeLeft > 0.0f)
    BlendInto(pose, m_CancelledPose, EaseWeight(m_CancelFadeLeft / kCancelFadeSeconds));
}

float state_machine::GetRemainingSeconds() const
{
  if (!m_Current)
    return 0.0f;
  // A machine that will move on by itself has not ended for its parent, even if its current state
  // is about to.
  return FindAutomaticTransition() ? kNever : m_Current->GetRemainingSeconds();
}

float state_machine::GetCyclesPerSecond() const
{
  if (!m_Running)
    return m_Current ? m_Current->GetCyclesPerSecond() : 0.0f;
  // Follows the blend weight, so the pace passes smoothly from the old state to the new one.
  return std::lerp(m_Leaving->GetCyclesPerSecond(), m_Current->GetCyclesPerSecond(), GetTargetWeight(m_Elapsed));
}
}
