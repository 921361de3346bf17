#pragma once

#include "Engine/Media/Sound/SoundManager.h"

// Plays an event once, at a position or, if that is null, as a 2D sound. The result may be null, and callers may ignore
// it.
VSoundObjectPtr PlaySoundEvent(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath);
// Does the same as PlaySoundEvent, which new code should call instead.
VSoundObjectPtr PlaySoundEventDirect(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath);

// These functions use the global sound manager.
VSoundObjectPtr PlaySoundEvent(std::string_view eventPath);
VSoundObjectPtr PlaySoundEvent(const hkvVec3& position, std::string_view eventPath);
