#include "Engine/Base/Math/Random.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"

#include <algorithm>

static bool DrawChance(float chance)  // 0 to 1, in steps of one percent
{
  const int percent = static_cast<int>(std::clamp(chance * 100.0f, 0.0f, 100.0f));
  return EngineRand() % 100 < percent;
}

static const AIConditionDescriptor s_ChanceConditions[] = {
    {"$alwaysTrue", [](const AIContext&) { return true; }},
    {"$alwaysFalse", [](const AIContext&) { return false; }},
    {"$random", AIParamKind_Float, "$value",
     [](const AIContext&, const AIConditionParam& param) { return DrawChance(param.number); }},
};
