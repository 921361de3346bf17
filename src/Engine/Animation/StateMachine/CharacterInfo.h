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

  // As the child of a blend or a layer
  float position = 0.0f;
  VString weight;
  VString mask;

  // By type
  VString start;             // machine
  float seconds = 0.0f;      // machine: of the unnamed transition; transition: its duration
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

using BoundClips = GrannyArray<VSmartPtr<const GrannyAnimation>>;  // by clip index; may be shorter

// Null with an error when a name in the description does not resolve.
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
    VString prefix;  // of the file names
    int base = -1;   // an earlier set, which supplies the clips that this one lacks
    gstate::BoundClips clips;
  };

  static VSmartPtr<GStateCharacterInfo> Parse(std::string_view text, const char* fileName);  // null after one warning

  VString fileName;
  GrannyArray<AnimationSet> sets;
  GrannyArray<VString> clipNames;
  gstate::NodeDescription top;
};
