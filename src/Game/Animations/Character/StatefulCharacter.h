#pragma once

#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/Animations/Character/AnimationSets.h"
#include "Game/Animations/Character/CharacterState.h"
#include "Game/Animations/Character/LoadedStateMachine.h"
#include "Game/Animations/Character/StatePaths.h"
#include "Game/Entities/VaelBaseEntity.h"

namespace gstate
{
class Transition;
class state_machine;
}

// Runs the state machines that animate a character's body and face: finds their states, requests and forces them, and
// reads and sets their parameters. Without state machines every request fails and no state is active.
class StatefulCharacter : public VaelBaseEntity
{
public:
  // What the character is
  virtual bool IsAvatar() const { return false; }
  virtual bool IsEnemy() const { return false; }
  bool IsSimple() const { return m_IsSimple; }     // only plays one-shots: its model has no "char_" in its name
  bool IsReady() const { return m_bInitialised; }  // between InitFunction and DeInitFunction
  AnimationSet GetAnimationSet() const { return m_AnimSetId; }
  const VString& GetAnimationSetName() const { return m_AnimSetName; }

  // States (States.cpp). Paths such as "Normal|Move|UpperBody|Reload" ignore letter case. A request never hangs: a
  // state that no transition reaches is switched to directly.
  gstate::state_machine* GetRootStateMachine() const;  // of the body; null without one
  gstate::Node* FindState(std::string_view path) const;
  gstate::Node* GetState(BodyState state) const { return BodyStateTable[state]; }
  gstate::Node* GetState(CoverState state) const { return m_CoverStateTable[state]; }
  gstate::Node* GetState(HeadState state) const { return HeadStateTable[state]; }
  bool GoToState(gstate::Node* state);  // enters its parents too
  bool GoToStateByPath(std::string_view path);
  bool RequestChangeTo(gstate::Node* state);  // in its own machine only; false when it is current already
  bool RequestChangeToByPath(std::string_view path);
  void RequestChangeToByName(gstate::Node* state);
  bool RequestStateByPath(std::string_view path);
  void ReturnToIdle();
  void ForceState(gstate::Node* state);                  // without a transition, in its own machine only
  void ForceStatePathTo(gstate::Node* state);            // forces its parents too
  bool IsStateCurrent(const gstate::Node* state) const;  // false for both ends of a running transition
  bool IsStateActive(const gstate::Node* state) const;   // true for both
  template <typename... States>
  bool IsAnyActive(States... states) const
  {
    return (IsStateActive(GetState(states)) || ...);
  }
  bool IsInStateByPath(std::string_view path) const;
  bool IsInTransition() const { return GetRootTransition() != nullptr; }
  VString GetRootTransitionSourceName() const;
  VString GetRootTransitionTargetName() const;
  VString GetCurrentStatePath() const;                // ends at the first blend or layer
  std::vector<VString> GetCurrentStatePaths() const;  // one for each active leaf

  // Parameters (States.cpp)
  void SetAvatarParameter(float value);
  float GetNodeParameter(const gstate::Node* parameters, int index) const;  // -1 without a body state machine
  bool IsNodeParameterInRange() const;  // whether the character moves sideways or backwards

  // Facts about the clips of states (AnimationQueries.cpp)
  std::vector<TextTrackEntry> GetStateTextTrackEntries(std::string_view path) const;
  float GetNodeBaseMotionSpeed(const gstate::Node* source) const;  // at playback speed 1
  float GetStateBaseMotionSpeed(std::string_view path) const;

  // Face (Face.cpp)
  bool SetMood(Mood mood, bool immediate, bool raised);  // raised: the mood also takes over the lips
  Mood GetMood() const { return m_Face.m_Mood; }
  bool SetFaceVocal(LipShape shape, bool immediate);
  bool AreEyesOpen() const;
  bool m_IsTalking = false;  // a line of dialogue moves the face

protected:
  // States
  bool RequestStateRecursive(gstate::Node* state, bool force);  // enters its parents, but changes no start state
  void RequestRootState(gstate::Node* state);
  void ForceStateByPath(std::string_view path);
  void ForceStatePathByPath(std::string_view path);
  void SetNodeParameter(gstate::Node* parameters, int index, float value);
  void SetNodePlaybackDuration(gstate::Node* source, float seconds);
  void StampRequest();
  float GetTimeSinceRequest() const { return m_fStateMachineTime - m_RequestStamp.instanceTime; }
  std::vector<VString> GetStatePathsToSave() const;
  void RaiseAnimationEvents();  // of the last time step

  // Tables
  void ResolveBodyStates();
  void ResolveHeadStates();
  void ResolveCoverStates(bool isBig);

  // Face
  void ResetFace();
  void UpdateFaceStates();
  void UpdateBlink();

  AnimationSet m_AnimSetId = AnimationSet::Auto;
  VString m_AnimSetName;
  bool m_UseSimpleStateMachine = false;  // the designer's choice: the character only plays one-shots
  bool m_IsSimple = false;
  bool m_bInitialised = false;

  LoadedStateMachine m_pBodyInstance;
  LoadedStateMachine m_pHeadInstance;
  StateTable<BodyState> BodyStateTable;
  StateTable<HeadState> HeadStateTable;
  StateTable<CoverState> m_CoverStateTable;  // of the small or the big cover
  float m_fTimeStep = 0.0f;                  // the frame time, scaled by the character's speed factor
  float m_fStateMachineTime = 0.0f;          // the clock of the body state machine
  RequestStamp m_RequestStamp;
  FaceState m_Face;

private:
  gstate::Transition* GetRootTransition() const;
  bool ChangeState(gstate::state_machine& machine, gstate::Node& state);
  void ApplyStartStateRule(gstate::Node& state);
  void ForceStateRecursive(gstate::Node* machine, std::string_view childName);  // the name is case-sensitive
  void RequestEyesOpen();
  void RequestEyesClosed();
  bool AreEyesClosed() const;
};
