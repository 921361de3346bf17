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
  // Type and properties of the character
  virtual bool IsAvatar() const { return false; }
  virtual bool IsEnemy() const { return false; }
  // True if the model has no "char_" in its name; the character then only plays one-shots.
  bool IsSimple() const { return m_IsSimple; }
  bool IsReady() const { return m_bInitialised; }  // between InitFunction and DeInitFunction
  AnimationSet GetAnimationSet() const { return m_AnimSetId; }
  const AnimationSetTraits& GetTraits() const { return GetAnimationSetTraits(m_AnimSetId); }
  const VString& GetAnimationSetName() const { return m_AnimSetName; }

  // States (States.cpp). Paths such as "Normal|Move|UpperBody|Reload" are not case-sensitive.
  gstate::state_machine* GetRootStateMachine() const;  // returns the state machine of the body; may be null
  gstate::Node* FindState(std::string_view path) const;
  gstate::Node* GetState(BodyState state) const { return BodyStateTable[state]; }
  gstate::Node* GetState(CoverState state) const { return m_CoverStateTable[state]; }
  gstate::Node* GetState(HeadState state) const { return HeadStateTable[state]; }

  // Changing the state. GoToState is right wherever nothing below says otherwise: it blends to the state from any other
  // one, and also enters the states that contain it. If no transition leads there, the machine switches directly.
  bool GoToState(gstate::Node* state);
  bool GoToStateByPath(std::string_view path);
  // Changes a detail of the state that plays, such as a shot from cover: the states that contain the new one stay as
  // they are. Returns false if it is current already.
  bool RequestChangeTo(gstate::Node* state);
  bool RequestChangeToByPath(std::string_view path);
  void RequestChangeToByName(gstate::Node* state);  // the same, but cuts a running transition short
  bool RequestStateByPath(std::string_view path);   // like GoToState, but cuts a running transition short
  void ReturnToIdle();                              // ends whatever the body does
  // Switch without a blend, for a pose that nobody has seen the beginning of: after loading, or behind a cut.
  void ForceState(gstate::Node* state);        // the states that contain it stay as they are
  void ForceStatePathTo(gstate::Node* state);  // also forces the states that contain it

  bool IsStateCurrent(const gstate::Node* state) const;  // false for both states of a running transition
  bool IsStateActive(const gstate::Node* state) const;   // true for both states of a running transition
  template <typename... States>
  bool IsAnyActive(States... states) const
  {
    return (IsStateActive(GetState(states)) || ...);
  }
  bool IsInStateByPath(std::string_view path) const;
  bool IsInTransition() const { return GetRootTransition() != nullptr; }
  VString GetRootTransitionSourceName() const;
  VString GetRootTransitionTargetName() const;
  VString GetCurrentStatePath() const;                // ends at the first blend or layer node
  std::vector<VString> GetCurrentStatePaths() const;  // one path for each active leaf

  // Parameters (States.cpp)
  void SetAvatarParameter(float value);
  float GetNodeParameter(const gstate::Node* parameters, int index) const;  // returns -1 without a body state machine
  bool IsNodeParameterInRange() const;  // whether the character moves sideways or backwards

  // Information about the clips of states (AnimationQueries.cpp)
  std::vector<TextTrackEntry> GetStateTextTrackEntries(std::string_view path) const;
  float GetNodeBaseMotionSpeed(const gstate::Node* source) const;  // returns the speed at normal playback speed
  float GetStateBaseMotionSpeed(std::string_view path) const;

  // Face (Face.cpp)
  bool SetMood(Mood mood, bool immediate, bool raised);  // with raised, the mood also controls the lips
  Mood GetMood() const { return m_Face.m_Mood; }
  bool SetFaceVocal(LipShape shape, bool immediate);
  bool AreEyesOpen() const;
  bool m_IsTalking = false;  // a line of dialogue moves the face

protected:
  // States
  // RequestStateRecursive also enters the states that contain the state, but changes no start state.
  bool RequestStateRecursive(gstate::Node* state, bool force);
  void RequestRootState(gstate::Node* state);
  void ForceStateByPath(std::string_view path);
  void ForceStatePathByPath(std::string_view path);
  void SetNodeParameter(gstate::Node* parameters, int index, float value);
  void SetNodePlaybackDuration(gstate::Node* source, float seconds);
  void StampRequest();
  float GetTimeSinceRequest() const { return m_fStateMachineTime - m_RequestStamp.instanceTime; }
  std::vector<VString> GetStatePathsToSave() const;
  void RaiseAnimationEvents();  // raises the events of the last time step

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
  bool m_UseSimpleStateMachine = false;  // set by designers: the character only plays one-shots
  bool m_IsSimple = false;
  bool m_bInitialised = false;

  LoadedStateMachine m_pBodyInstance;
  LoadedStateMachine m_pHeadInstance;
  StateTable<BodyState> BodyStateTable;
  StateTable<HeadState> HeadStateTable;
  StateTable<CoverState> m_CoverStateTable;  // states for the small or the big cover
  float m_fTimeStep = 0.0f;                  // the frame time, scaled by the character's speed factor
  float m_fStateMachineTime = 0.0f;          // time of the body state machine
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
