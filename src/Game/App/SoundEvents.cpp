/*
 * Routes sound requests to a sound manager: the overloads without a manager argument use the
 * global one, and the calls end in the first function, where a null position selects the call
 * without play options.
 */
#include "Game/App/SoundEvents.h"

VSoundObjectPtr PlaySoundEvent(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath)
{
  return position ? manager.PlayEvent(eventPath, {.position = *position}) : manager.PlayEvent(eventPath);
}

VSoundObjectPtr PlaySoundEventDirect(VSoundManager& manager, const hkvVec3* position, std::string_view eventPath)
{
  return PlaySoundEvent(manager, position, eventPath);
}

VSoundObjectPtr PlaySoundEvent(std::string_view eventPath)
{
  return PlaySoundEvent(VSoundManager::GlobalManager(), nullptr, eventPath);
}

VSoundObjectPtr PlaySoundEvent(const hkvVec3& position, std::string_view eventPath)
{
  return PlaySoundEvent(VSoundManager::GlobalManager(), &position, eventPath);
}
