#pragma once

#include "Engine/Animation/Animation.h"

class VArchive;

// The chunks of an animation in a ".gr2" file, for ReadChunk and MakeChunk. Reading fails on counts that don't fit and
// on numbers that are not finite.

struct GrannyAnimationChunk
{
  static constexpr const char* kId = "ANIM";
  GrannyAnimation& animation;

  void Serialize(VArchive& archive);
};

// The text events of the animation in the chunk before it.
struct GrannyTextChunk
{
  static constexpr const char* kId = "TEXT";
  GrannyTextTrack& track;

  void Serialize(VArchive& archive);
};
