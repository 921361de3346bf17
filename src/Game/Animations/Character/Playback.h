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

  VString m_Name;                                 // adapted to the character's animation set before use
  bool m_NoBlend = false;                         // starts without a transition
  bool m_RootMotion = true;                       // false: the state being left adds no root motion during the blend
  bool m_Loop = false;                            // loops until another state is requested
  float m_fFinishLead = 0.3f;                     // the finish notice is sent this long before the end
  bool m_FootIkOff = true;                        // foot placement fades out while it plays
  hkvVec3 m_vTargetPosition = hkvVec3::Unset();   // where the clip's origin belongs; aligns only with both targets set
  hkvVec3 m_vTargetDirection = hkvVec3::Unset();  // the facing there; z is ignored
  float m_fDuration = 0.0f;                       // stretches the clip to this length; 0 keeps its own
  float m_fSpeed = 0.0f;                          // playback speed; 0 means 1
  float m_fBlendOutTime = 0.25f;
  float m_fBlendInTime = 0.25f;
  float m_fAlignTime = 0.3f;      // time to reach the target
  float m_fTurnAlignTime = 0.0f;  // time to turn before the position follows; 0 does both at once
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
  VString m_Name;                               // the adapted name
  int m_RequestId;                              // as returned by the play call
  const gstate::state_machine* m_StateMachine;  // compare with GrannyEntity::GetRootStateMachine
};

// Keeps new playbacks from taking the id of one that a saved game has brought back.
void ReserveRequestId(int requestId);

// Bends the root motion of a one-shot so that the character arrives on the track that starts at a target.
struct OneShotAlignment
{
  hkvVec3 targetPosition;
  hkvVec3 targetDirection;
  hkvVec3 translation;    // root motion so far, relative to the clip's start
  hkvVec3 rotation;       // likewise: yaw, pitch and roll in degrees
  float duration = 0.0f;  // seconds; 0 while no alignment runs
  float turnTime = 0.0f;
  float elapsed = 0.0f;  // -1 once it is over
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

// The playback in one of the states "Cutscene1", "Cutscene2" and "OneShotNoBlend".
struct OneShotSlot
{
  bool hasAnimation = false;
  bool isNotified = false;  // the finish notice has been sent
  int32_t requestId = 0;
  bool wasActive = false;  // its state has been reached
  VString name;
  float finishLead = 0.0f;
  bool loops = false;
  OneShotAlignment alignment;
};

// A state that was added to the upper-body machine for one playback.
struct CreatedCutsceneNode
{
  gstate::anim_source* node = nullptr;  // owned by its machine
  int requestId = 0;
  bool isNotified = false;
  VString name;
};

struct PlaybackState
{
  std::array<OneShotSlot, 2> slots;  // alternate, so that one one-shot can blend into the next
  bool isOneShotPlaying = false;     // "Cutscene1" or "Cutscene2" was active at the last check
  bool isFootIkOff = true;           // of the latest request

  OneShotSlot noBlend;
  bool isNoBlendActive = false;

  std::vector<CreatedCutsceneNode> createdNodes;  // in order of creation
  bool hadCreatedNodes = false;
  bool returnsToRest = true;  // the upper-body layer was bound for rest before the first created node

  bool IsAnyOneShotPlaying() const { return isOneShotPlaying || isNoBlendActive; }
};
