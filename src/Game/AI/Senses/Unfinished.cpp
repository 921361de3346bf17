// TODO(ai): replace these bodies.

#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"

void AISerializeCutsceneRef(VSmartPtr<Cutscene>&) {}
void RegisterAICommands() {}

// Yields to the real one.
__attribute__((weak)) AICoverSpotLink& AICoverSpotLink::operator=(AICoverSpot*)
{
  return *this;
}
