#pragma once

#include "Engine/Animation/Animation.h"
#include "Tools/Motion/Performer.h"

namespace Motion
{
// The frames of a clip as the engine's tracks, with the root motion taken out and the footsteps as events.
VSmartPtr<GrannyAnimation> Bake(const Performer& performer);

// The pose that the engine gets from an animation, with its root motion applied, for checks and pictures.
Figure PlayBack(const GrannyAnimation& animation, float seconds);

// A clip with everything that is made from it.
struct BakedClip
{
  BakedClip(const Clip& clip, const std::vector<Clip>& allClips);

  std::optional<Performer> partner;
  Performer performer;
  VSmartPtr<GrannyAnimation> animation;
};
}
