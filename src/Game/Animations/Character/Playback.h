#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <array>
#include <vector>

namespace gstate
{
class anim_source;
class state_machine;
}

// How to play one named animation on top of a character's state machines. Times are in seconds.
struct AnimPlayRequest
{
  explicit AnimPlayRequest(const VString& name) : m_Name(name) {}

  VString m_Name;              // replaced by the name of the same animation in the character's animation set
  bool m_NoBlend = false;      // starts without a transition
  bool m_RootMotion = true;    // if false, the state that is being left adds no root motion during the blend
  bool m_Loop = false;         // loops until another state is requested
  float m_fFinishLead = 0.3f;  // listeners are notified this long before the end
  bool m_FootIkOff = true;     // foot placement fades out while the animation plays
  hkvVec3 m_vTargetPosition = hkvVec3::Unset();   // destination of the clip's origin; needs m_vTargetDirection, too
  hkvVec3 m_vTargetDirection = hkvVec3::Unset();  // facing at the target; z is ignored
  float m_fDuration = 0.0f;                       // stretches the clip to this length; 0 keeps its normal length
  float m_fSpeed = 0.0f;                          // playback speed; 0 means 1
  float m_fBlendOutTime = 0.25f;
  float m_fBlendInTime = 0.25f;
  float m_fAlignTime = 0.3f;      // time within which the target is reached
  float m_fTurnAlignTime = 0.0f;  // time for turning before the position changes; 0 does both at once
  bool m_AlignFromStart = false;  // interpolates from the placement at the first step, not from the current one
};

// The data of g_Callbacks.OnAnimationFinished, which is raised exactly once for every playback.
class AnimationFinishedData : public IVisCallbackDataObject_cl
{
public:
  AnimationFinishedData(VisCallback_cl* sender, const VString& name, int id, const gstate::state_machine* machine)
      : IVisCallbackDataObject_cl(sender),
        m_Name(name),
        m_RequestId(id),
        m_StateMachine(machine)
  {}
  VString m_Name;                               // after adaptation to the animation set
  int m_RequestId;                              // the return value of the play call
  const gstate::state_machine* m_StateMachine;  // compare with GrannyEntity::GetRootStateMachine
};

// Reserves the ID of a playback from a saved game, so that no new playback gets it.
void ReserveRequestId(int requestId);

// Bends the root motion of a one-shot so that the character ends where it would if it had started at the target.
struct OneShotAlignment
{
  hkvVec3 targetPosition;
  hkvVec3 targetDirection;
  hkvVec3 translation;    // root motion since the start of the clip
  hkvVec3 rotation;       // rotation since the start of the clip: yaw, pitch and roll in degrees
  float duration = 0.0f;  // seconds; 0 while no alignment runs
  float turnTime = 0.0f;
  float elapsed = 0.0f;  // -1 once the alignment is over
  bool isFromStart = false;
  hkvVec3 startPosition = hkvVec3::Unset();
  hkvVec3 startDirection = hkvVec3::Unset();

  bool IsRunning() const { return duration > 0.0f && elapsed > 0.0f; }
  void Cancel()
  {
    elapsed = -1.0f;
    duration = 0.0f;
  }
};

// A playback in one of the states "Cutscene1", "Cutscene2" and "OneShotNoBlend".
struct OneShotSlot
{
  bool hasAnimation = false;
  bool isNotified = false;  // listeners have been notified of its end
  int32_t requestId = 0;
  bool wasActive = false;  // the state of this slot has been active
  VString name;
  float finishLead = 0.0f;
  bool loops = false;
  OneShotAlignment alignment;
};

// A state that was added to the upper-body machine for one playback.
struct CreatedCutsceneNode
{
  gstate::anim_source* node = nullptr;  // owned by its state machine
  int requestId = 0;
  bool isNotified = false;
  VString name;
};

struct PlaybackState
{
  std::array<OneShotSlot, 2> slots;  // used alternately, so that one one-shot can blend into the next
  bool isOneShotPlaying = false;     // "Cutscene1" or "Cutscene2" was active at the last check
  bool isFootIkOff = true;           // m_FootIkOff of the latest request

  OneShotSlot noBlend;
  bool isNoBlendActive = false;

  std::vector<CreatedCutsceneNode> createdNodes;  // in the order of their creation
  bool hadCreatedNodes = false;
  bool returnsToRest = true;  // the upper-body layer was at rest or returning to it before the first created node

  bool IsAnyOneShotPlaying() const { return isOneShotPlaying || isNoBlendActive; }
};
