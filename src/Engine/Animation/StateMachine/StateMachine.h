#pragma once

#include "Engine/Animation/StateMachine/Node.h"

namespace gstate
{
class state_machine;

// A cross-fade from one state of a machine to another. Both states keep playing while it runs.
class Transition : public Node
{
public:
  enum class Trigger
  {
    Request,
    End,          // starts when the state has as much time left as the transition lasts
    AfterEnd,     // starts in the step after the state has ended, from the last pose, which the state holds
    TimeInState,  // starts a fixed time after the state was entered
  };

  explicit Transition(Trigger trigger, float secondsInState = 0.0f)
      : Node(NodeKind::Transition),
        m_Trigger(trigger),
        m_SecondsInState(secondsInState)
  {}
  static bool IsKind(NodeKind kind) { return kind == NodeKind::Transition; }

  Trigger GetTrigger() const { return m_Trigger; }
  bool IsAutomatic() const { return m_Trigger != Trigger::Request; }
  bool IsRunning() const;
  // The state that a running transition leaves; otherwise null for a transition from any state.
  Node* GetSource() const;
  Node* GetTarget() const { return m_Target; }
  // A null source stands for any state. The call restarts a running transition. It changes nothing if the target is
  // null or a node belongs to another machine.
  void SetNodes(Node* source, Node* target);

  float GetDuration() const { return m_Duration; }
  void SetDuration(float seconds);  // 0 switches at once
  bool IsEnabled() const { return m_IsEnabled; }
  void SetEnabled(bool enabled) { m_IsEnabled = enabled; }  // a disabled transition never starts

private:
  friend class state_machine;
  state_machine* GetMachine() const;
  bool LeadsOutOf(const Node* state) const;

  Trigger m_Trigger;
  float m_SecondsInState;
  float m_Duration = 0.0f;
  bool m_IsEnabled = true;
  Node* m_Source = nullptr;
  Node* m_Target = nullptr;
};

// Plays one of its children, or a transition between two of them. In a machine that is not playing, requests switch at
// once, and the choice holds until the machine is entered. A machine that is left goes back to its start state.
class state_machine : public container
{
public:
  // With a blend time above 0, an unnamed transition of that duration leads from any state to any other.
  explicit state_machine(float blendSeconds = 0.0f);
  static bool IsKind(NodeKind kind) { return kind == NodeKind::StateMachine; }

  // Children
  Node* AddChild(std::unique_ptr<Node> child);  // a state, a transition or another node; returns it
  // Frees a transition, or a source with every transition from and to it. Other nodes stay, because blends may refer to
  // them.
  void DeleteChild(Node* child);

  // State
  Node* GetActiveElement() const;  // the running transition, or else the current state; null without states
  Node* GetCurrentState() const { return m_Running ? nullptr : m_Current; }  // null while a transition runs
  Transition* GetRunningTransition() const { return m_Running; }
  Node* GetStartState() const { return m_Start; }
  void SetStartState(Node* state);  // no effect for a node that is not a state of this machine

  // Transitions
  // The state's own transitions, then those from any state.
  std::vector<Transition*> GetOutgoingTransitions(const Node* state) const;
  // Searches the transitions of all states; ignores case.
  Transition* FindTransitionByName(std::string_view name) const;
  bool HasTransitionTo(const Node* state) const;

  // These requests need a transition. They return false while a transition runs, when the target is the current state,
  // and when no transition qualifies.
  bool StartTransitionTo(Node* state);
  bool StartNamedTransition(std::string_view transitionName);  // starts a transition out of the current state

  // These requests always succeed: they cancel a running transition, whose target becomes the current state, and switch
  // directly when no transition leads to the state. They return false only for a node that is not a state of this
  // machine.
  bool ChangeTo(Node* state);
  bool ChangeToNamed(std::string_view stateName) { return ChangeTo(FindChildByName(stateName)); }
  bool Force(Node* state);  // switches without a blend; restarts the current state

  void Enter() override;
  void Leave() override;
  StepMotion Advance(const Step& step) override;
  void Sample(const Sampling& sampling, std::span<GrannyTransform> pose) override;
  float GetRemainingSeconds() const override;
  float GetCyclesPerSecond() const override;
  void ExchangePlayback(GStatePlaybackRecord& record) override;

private:
  friend class Transition;

  bool IsState(const Node* node) const { return node && node->GetParent() == this && node->HasPose(); }
  template <typename Predicate>
  Transition* FindOutgoing(Predicate isWanted) const;
  Transition* FindTransitionTo(Node* state);
  Transition* FindAutomaticTransition() const;
  float GetSecondsUntilStart(const Transition& transition, const Step& step) const;
  float GetTargetWeight(float elapsed) const;

  void Start(Transition& transition);
  void StartAutomatically(Transition& transition);
  void Retarget();
  void FinishTransition();
  void KeepPoseForFade();
  void SwitchTo(Node* state);
  StepMotion Play(const Step& step);
  void ExchangeState(GStatePlaybackRecord& record, Node*& state) const;
  void ExchangeTransition(GStatePlaybackRecord& record, Transition& transition) const;
  void ExchangeRunningTransition(GStatePlaybackRecord& record);
  void ExchangeCancelledPose(GStatePlaybackRecord& record);

  GrannyArray<std::unique_ptr<Transition>> m_Transitions;
  Transition m_Unnamed;  // gets its target whenever it starts
  Node* m_Start = nullptr;
  Node* m_Current = nullptr;  // the target while a transition runs
  float m_SecondsInState = 0.0f;

  Transition* m_Running = nullptr;
  Node* m_Leaving = nullptr;
  float m_Elapsed = 0.0f;  // time since the running transition started

  // The pose at the moment a transition was cancelled. It fades out, so that the body does not jump.
  GrannyArray<GrannyTransform> m_CancelledPose;
  float m_CancelFadeLeft = 0.0f;  // seconds
};
}
