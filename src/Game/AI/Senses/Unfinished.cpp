// TODO(ai): replace these bodies.

#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"

void RegisterAICommands() {}

// These yield to the real ones.
__attribute__((weak)) AICoverSpotLink& AICoverSpotLink::operator=(AICoverSpot*)
{
  return *this;
}
__attribute__((weak)) void Enemy::SetGuardPosition(const hkvVec3&, const hkvVec3&, bool) {}
