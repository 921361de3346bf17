#pragma once

#include "Engine/Animation/StateMachine/Instance.h"

namespace gstate
{
// One element of a state-machine file. Names in it are resolved when a tree is built.
struct NodeDescription
{
  enum class Type
  {
    Machine,
    Blend,
    Layer,
    Anim,
    Mask,
    Params,
    Transition
  };

  Type type = Type::Machine;
  int line = 0;
  VString name;
  GrannyArray<NodeDescription> children;

  // Attributes of the children of a blend or a layer
  float position = 0.0f;
  VString weight;
  VString mask;

  // Attributes of single types
  VString start;             // machine
  float seconds = 0.0f;      // duration of a transition; of a machine's unnamed transition
  VString axis;              // blend
  VString rate;              // blend
  float wrap = 0.0f;         // blend
  int clip = -1;             // anim: index into the file's clip names
  bool isLooping = false;    // anim
  float maskDefault = 0.0f;  // mask
  VString list;              // separated by blanks. Mask: bone names; params: values; transition: source states
  VString target;            // transition
  Transition::Trigger trigger = Transition::Trigger::Request;
  float secondsInState = 0.0f;
};

struct FileError
{
  int line = 0;
  VString text;  // empty while there is no error

  bool Set(int where, VString&& what);  // keeps the first error; returns false
};

// Indexed by clip; may be shorter than the list of clips.
using BoundClips = GrannyArray<VSmartPtr<const GrannyAnimation>>;

// Returns null and sets the error when a name in the description does not resolve.
std::unique_ptr<state_machine> BuildTree(const NodeDescription& top, const BoundClips& clips, FileError& error);

bool ParseFiniteNumber(std::string_view text, float& value);
}

// A parsed state-machine file, and the animations that have been bound to its sets.
class GStateCharacterInfo : public VRefTarget, public GrannyAllocated
{
public:
  // The variants of all clips for one kind of character.
  struct AnimationSet
  {
    VString name;
    VString prefix;  // beginning of the clips' file names
    int base = -1;   // an earlier set, which supplies the clips that this one lacks
    gstate::BoundClips clips;
  };

  static VSmartPtr<GStateCharacterInfo> Parse(std::string_view text, const char* fileName);  // null after one warning

  VString fileName;
  GrannyArray<AnimationSet> sets;
  GrannyArray<VString> clipNames;
  gstate::NodeDescription top;
};
