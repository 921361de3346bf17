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

// Helpers that several families of nodes share.

// An animation that a node has started on a character. While the node waits for its end, register this object with
// OnAnimationFinished.
class NodeAnimationPlayback : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  bool IsOver() const;  // also true if the character no longer exists

  VString m_Name;
  int32_t m_AnimationId = 0;  // ID in the character's playback; 0 if the character could not play the animation
  bool m_IsFinished = false;  // also true if the animation could not be played
  VWeakPtr<GrannyEntity> m_Character;
};

enum class NodeAnimationSlot
{
  Main,      // blends with the character's current animation
  Overlay,   // replaces the character's current animation without blending
  UpperBody  // only moves the upper body
};
// Sets the place where the animation starts. The place needs its own direction or an object to look at. Both parameters
// are references.
void SetStartPlacement(AnimPlayRequest& request, Node& node, const VString& location, const VString& lookAt,
                       const hkvVec3& otherwise = hkvVec3::Unset());
void PlayNodeAnimation(NodeAnimationPlayback& playback, GrannyEntity& character, const AnimPlayRequest& request,
                       NodeAnimationSlot slot);

// Loads animations for a node in the background. The node waits for at most two minutes.
class NodeAnimationLoad
{
public:
  bool Start(const Node& node, const std::vector<VString>& names);  // returns false if there is nothing to wait for
  void Finish() { m_Deadline = 0.0f; }
  bool IsStarted() const { return m_Deadline > 0.0f; }  // true until Finish is called
  bool IsPending() const;

private:
  std::vector<VString> m_Names;
  float m_Deadline = 0.0f;  // time on the game's clock
};
void AddAnimationDependency(const Node& node, const VString& name, VResourceSnapshot& snapshot);

// The character that engineObjectID refers to, optionally with one of its bones: "guard" or "guard,LeftHand".
struct CharacterBone
{
  GrannyEntity* character;  // null if there is none, which is reported in the debug log
  VString name;             // the head if the text contains no bone; "" for the pivot
  bool isExplicit;
  hkvVec3 position;
};
CharacterBone FindCharacterBone(Node& node);

// Collects all animation events that occur while it is registered with OnAnimationEvent.
class AnimationEventRecorder : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  std::vector<VString> m_Names;
};

// Sets a parameter of the sound event that the component is playing. Does nothing if the name is empty or no event is
// playing.
void SetSoundEventParameter(const VString& name, VaelSoundComp& sound, float value);

int RandomInt(int count);  // returns 0 to count - 1
