/*
 * Replaces a state machine and its file reference together.
 */
#include "Game/Animations/Character/LoadedStateMachine.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Game/Animations/Files/GrannyFileCache.h"

#include <utility>

LoadedStateMachine::LoadedStateMachine() = default;

LoadedStateMachine::~LoadedStateMachine()
{
  Reset();
}

void LoadedStateMachine::Set(std::unique_ptr<GStateInstance> instance, GStateCharacterInfo* infoKey)
{
  // The old instance must go first, while the cache still holds its file. Without an old key,
  // there is nothing to release.
  m_Instance = std::move(instance);
  if (GStateCharacterInfo* oldKey = std::exchange(m_InfoKey, infoKey))
    GrannyFileCache::ReleaseCharacterInfo(oldKey);
}

void LoadedStateMachine::Reset()
{
  Set(nullptr, nullptr);
}
