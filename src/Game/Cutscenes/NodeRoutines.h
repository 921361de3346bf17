#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <vector>

class GrannyEntity;
class VaelSoundComp;
struct AnimPlayRequest;

// What several families of nodes share.

// An animation that a node has started on a character. Register it with OnAnimationFinished while the node waits.
class NodeAnimationPlayback : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  VString m_Name;
  int32_t m_AnimationId = 0;  // of the character; 0 if it could not play the animation
  bool m_IsFinished = false;  // also if it could not be played
};

enum class NodeAnimationSlot
{
  Main,      // blended with what the character does
  Overlay,   // interrupts that without blending
  UpperBody  // on the upper body only
};
void PlayNodeAnimation(NodeAnimationPlayback& playback, GrannyEntity& character, const AnimPlayRequest& request,
                       NodeAnimationSlot slot);

// Collects the animation events that occur anywhere while it is registered with OnAnimationEvent.
class AnimationEventRecorder : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  std::vector<VString> m_Names;
};

// Sets a parameter of the event that the component plays; an empty name or silence does nothing.
void SetSoundEventParameter(const VString& name, VaelSoundComp& sound, float value);
