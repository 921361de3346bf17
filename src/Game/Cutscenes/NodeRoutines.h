#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <cstdint>
#include <vector>

class GrannyEntity;
class Node;
class VResourceSnapshot;
class VaelSoundComp;
struct AnimPlayRequest;

// What several families of nodes share.

// An animation that a node has started on a character. Register it with OnAnimationFinished while the node waits.
class NodeAnimationPlayback : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  bool IsOver() const;  // also when the character is gone

  VString m_Name;
  int32_t m_AnimationId = 0;  // of the character; 0 if it could not play the animation
  bool m_IsFinished = false;  // also if it could not be played
  VWeakPtr<GrannyEntity> m_Character;
};

enum class NodeAnimationSlot
{
  Main,      // blended with what the character does
  Overlay,   // interrupts that without blending
  UpperBody  // on the upper body only
};
// Lets the animation start at a place, which needs a direction of its own or something to look at. Both are references.
void SetStartPlacement(AnimPlayRequest& request, Node& node, const VString& location, const VString& lookAt,
                       const hkvVec3& otherwise = hkvVec3::Unset());
void PlayNodeAnimation(NodeAnimationPlayback& playback, GrannyEntity& character, const AnimPlayRequest& request,
                       NodeAnimationSlot slot);

// Loads animations for a node in the background. The node waits for two minutes at the most.
class NodeAnimationLoad
{
public:
  bool Start(const Node& node, const std::vector<VString>& names);  // false if there is nothing to wait for
  void Finish() { m_Deadline = 0.0f; }
  bool IsStarted() const { return m_Deadline > 0.0f; }  // until Finish
  bool IsPending() const;

private:
  std::vector<VString> m_Names;
  float m_Deadline = 0.0f;  // on the game's clock
};
void AddAnimationDependency(const Node& node, const VString& name, VResourceSnapshot& snapshot);

// The character that engineObjectID names, perhaps with one of its bones: "guard" or "guard,LeftHand".
struct CharacterBone
{
  GrannyEntity* character;  // null, with an entry in the debug log, if there is none
  VString name;             // the head if the text names no bone; "" for the pivot
  bool isExplicit;
  hkvVec3 position;
};
CharacterBone FindCharacterBone(Node& node);

// Collects the animation events that occur anywhere while it is registered with OnAnimationEvent.
class AnimationEventRecorder : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  std::vector<VString> m_Names;
};

// Sets a parameter of the event that the component plays; an empty name or silence does nothing.
void SetSoundEventParameter(const VString& name, VaelSoundComp& sound, float value);

float GetReadingTime(const VString& text);  // seconds for which a text without a voice stays

int RandomInt(int count);  // 0 to count - 1
