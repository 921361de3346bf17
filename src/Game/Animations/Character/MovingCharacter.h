#pragma once

#include "Game/Animations/Character/PhysicalCharacter.h"
#include "Game/Animations/Character/Playback.h"

struct GrannyFileInfo;

// Moves a character by the root motion of its clips: plays single clips on top of the state machines, walks and turns
// by input, slides to a place, and teleports.
class MovingCharacter : public PhysicalCharacter
{
public:
  // Playback (Playback.cpp). The functions that start a clip return a request ID, or 0 if nothing plays. For each ID,
  // g_Callbacks.OnAnimationFinished is triggered exactly once.
  int PlayAnimation(const AnimPlayRequest& request, bool force = false);
  int PlayAnimationByName(const VString& name, bool force = false);  // plays without a transition
  int PlayOverlayAnimation(const AnimPlayRequest& request);          // holds the last pose until the clip ends
  int PlayOverlayAnimationByName(const VString& name);
  int CreateCutsceneNode(const AnimPlayRequest& request);  // plays on the upper body only
  void ReturnToPrevious();                                 // ends the upper-body action
  bool IsPlaying(int requestId) const;                     // remains true for a short time after OnAnimationFinished
  bool UpdateCutsceneAnimation(int requestId);             // skips to the end of the clip
  bool IsPlayingOneShot();
  bool IsPlayingOneShotNamed(const VString& name) const;
  const PlaybackState& GetPlayback() const { return m_Playback; }

  // Movement input (Locomotion.cpp)
  void Move(float x, float y);  // call this every frame; the length of the vector is a fraction of the run speed
  void TurnTowards(const hkvVec3& direction, bool precise);
  void StopTurning();
  void LeaveSpecialMoveState();
  void SetLocomotionSpeeds(float sneakSlow, float sneakFast, float run);  // sets the playback speeds of the three clips
  float GetWalkSpeed() const;                                             // in the current move type
  float GetRunSpeed() const;
  MOVETYPE GetMoveType() const { return m_MoveType; }
  bool IsSneaking() const;
  bool IsStanding() const;
  bool IsInEnemyCover() const;
  const CoverPlacement& GetCover() const { return m_Cover; }

  // The steerer (Locomotion.cpp), a component that walks the character along a path
  bool IsSteererBusy() const;
  void StopSteerer();
  virtual void OnSteeringStopped() {}
  virtual void OnSteeringArrived(const hkvVec3& /*destination*/) {}
  virtual void OnSteeringStarted() {}

  // Slides and root motion (RootMotion.cpp)
  void SetDesiredMovement(const hkvVec3& targetPosition, const hkvVec3& targetDirection, float duration);
  void StopMoving() { SetDesiredMovement(hkvVec3::Unset(), hkvVec3::Unset(), 0.0f); }  // also ends a slide
  void StandStill();  // requests the idle state; a slide continues
  void EndSlide() { m_Slide = {}; }
  float GetSlideTimeLeft() const { return m_Slide.remaining; }
  void TeleportTo(const hkvVec3& position, bool resetToIdle, bool snapToGround);
  // Disabled while something carries the character.
  void SetRootMotionEnabled(bool isEnabled) { m_Motion.isEnabled = isEnabled; }
  // Returns the root motion of a whole clip: the translation from its end back to its start, and the direction at its
  // end.
  void GetAnimationDisplacement(const char* name, hkvVec3& translation, hkvVec3& direction) const;

  TurnState m_Turn;
  AimState m_Aim;              // ActingCharacter aims; an aiming character strafes
  UpperBodyLayer m_UpperBody;  // fades out while a clip plays on the upper body

protected:
  // Playback
  void OnRagdollEnabled() override { FlushAnimationFinished(m_Playback); }
  int GetActiveOneShotSlot() const;  // returns 0 or 1, or -1 if no slot is active
  gstate::anim_source* GetSlotSource(int slot) const;
  gstate::anim_source* GetNoBlendSource() const;
  gstate::anim_source* AddCreatedNode(const VString& name, bool loops, bool hasEntry, float blendInTime = 0.0f,
                                      float blendOutTime = 0.0f);
  void HoldOneShot(int slot);
  void UpdatePlaybacks();
  void FlushAnimationFinished(PlaybackState& playbacks);

  // Locomotion
  bool IsEnemyInCover() const { return IsEnemy() && m_MoveType == MOVE_COVER; }
  bool IsTurnClipActive() const;
  void MeasureMoveSpeeds();
  void SetMoveSpeedParameters(float relativeSpeed);
  float GetMoveSpeedParameter() const;
  void SetRunBlend(bool running);
  void UpdateTurn();

  // Root motion
  void ExtractRootMotion();
  void FollowGroundSlope();
  void ApplyRootMotion();
  float GetHipHeight() const;  // height above the ground; only for ragdolls, whose position is that of their hips

  bool m_NeverChangePosition = false;  // set by designers: clips and physics don't move the character
  MOVETYPE m_MoveType = MOVE_NORMAL;
  CoverPlacement m_Cover;
  LocomotionState m_Locomotion;
  PlaybackState m_Playback;
  RootMotion m_Motion;
  Slide m_Slide;

private:
  // Playback
  void SetPlaybackSpeed(gstate::anim_source& source, const AnimPlayRequest& request);
  int LoadOneShotSlot(int slot, const VString& name, const GrannyFileInfo& file, const AnimPlayRequest& request);
  void EnterOneShotSlot(int slot, const AnimPlayRequest& request, bool isAlternating);
  void UpdateOneShotSlots();
  void EndOneShotSlot(int slot);
  int StartNoBlendOneShot(const AnimPlayRequest& request);
  void UpdateNoBlendOneShot();
  void EndNoBlendOneShot();
  void UpdateCreatedCutsceneNodes();
  gstate::anim_source* CutPlaybackShort(int requestId);
  void AdvanceAtOnce(float seconds);
  template <typename Record>
  void NotifyOnce(Record& playback);
  void NotifyAnimationFinished(const VString& name, int requestId);

  // Locomotion
  float GetWalkShare() const;
  void MoveWhileAiming(float x, float y);
  void MoveForward(float x, float y);
  void RotateFacing();
  void DriveByInput(float x, float y);
  hkvVec3 SteerAvatar(const hkvVec3& input, float speed);
  void DriveTowards(const hkvVec3& lookPoint, float x, float y);
  void ClimbSideMove(const hkvVec3& reference, float x, float y);
  void PlayTurnClip(float angleToRight);
  void CompletePreciseTurn();

  // Root motion. Translations are in entity space, rotations are yaw, pitch and roll in degrees.
  void GetNodeRootMotion(const gstate::Node* source, hkvVec3& translation, hkvVec3& rotation) const;
  void GetNodeRootMotionOverRange(const gstate::Node* state, hkvVec3& translation, hkvVec3& rotation, float time,
                                  float delta) const;
  void ApplyRootMotionTranslation();
  void ApplyRootMotionRotation();
  float LimitToTurn(float yaw) const;  // degrees
  bool SlideStep();
  void SetupAlignment(int slot, const AnimPlayRequest& request);
  void UpdateAlignment();
  void StepAlignment(OneShotAlignment& alignment);

  MoveSpeeds m_Speeds;
};
