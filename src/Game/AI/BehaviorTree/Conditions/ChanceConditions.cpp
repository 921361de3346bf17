/*
 * Offers two constant conditions and one that passes $value to DrawChance() at each evaluation, so
 * its answer can differ from one test to the next.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/App/MathHelpers.h"

#include <algorithm>

static const AIConditionDescriptor s_ChanceConditions[] = {
    {"$alwaysTrue", [](const AIContext&) { return true; }},
    {"$alwaysFalse", [](const AIContext&) { return false; }},
    {"$random", AIParamKind_Float, "$value",
     [](const AIContext&, const AIConditionParam& param) { return DrawChance(param.number); }},
};
