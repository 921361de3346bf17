#pragma once

#include "Engine/Media/Sound/SoundManager.h"

// Start an event once, at a position or, with null, as a 2D sound. The result may be null and may be ignored.
VSoundObjectPtr PlaySoundEvent(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath);
VSoundObjectPtr PlaySoundEventDirect(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath);

// The same on the global manager.
VSoundObjectPtr PlaySoundEvent(std::string_view eventPath);
VSoundObjectPtr PlaySoundEvent(const hkvVec3& position, std::string_view eventPath);
