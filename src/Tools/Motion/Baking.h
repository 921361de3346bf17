#pragma once

#include "Engine/Animation/Animation.h"
#include "Tools/Motion/Performer.h"

namespace Motion
{
// Bakes the frames of a clip into the engine's tracks. The root motion is separated, and footsteps become events.
VSmartPtr<GrannyAnimation> Bake(const Performer& performer);

// Returns the engine's pose of an animation, with the root motion applied, for checks and pictures.
Figure PlayBack(const GrannyAnimation& animation, float seconds);

// A clip with its baked animation.
struct BakedClip
{
  BakedClip(const Clip& clip, const std::vector<Clip>& allClips);

  std::optional<Performer> partner;
  Performer performer;
  VSmartPtr<GrannyAnimation> animation;
};
}
