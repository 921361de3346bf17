#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>

class GrannyEntity;
enum class AnimationSet : int32_t;

// Returns the animation set to which an animation belongs, judged by the prefixes of its name.
AnimationSet AnimationSetOfName(std::string_view name);

// Returns the name of the same animation in the character's own set: rifle or pistol, male or female. Returns the given
// name if the catalogue lists no such animation. The entity may be null.
VString AdaptAnimationName(const VString& name, const GrannyEntity* entity);
VString AdaptAnimationName(const VString& name, AnimationSet set);
