#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>

class GrannyEntity;
enum class AnimationSet : int32_t;

// The animation set that an animation's name belongs to, judged by its prefixes.
AnimationSet AnimationSetOfName(std::string_view name);

// The name of the same animation for the character's own set: rifle or pistol, male or female. Returns the given name
// when the catalogue lists no such animation. The entity may be null.
VString AdaptAnimationName(const VString& name, const GrannyEntity* entity);
VString AdaptAnimationName(const VString& name, AnimationSet set);
