#include "Game/AI/AIContext.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"

// Weapons and grenades

static const AIConditionDescriptor s_WeaponConditions[] = {
    // TODO(ai): with a weapon, compare the distance to the threat with its projectile's maxTravelDistance.
    {"$ai_isWithinShootingRangeToThreat", [](const AIContext& ai) { return !ai.enemy->GetWeapon(); }},
    // TODO(ai): a weapon whose clipSizeMax is above 0 needs to reload when no round is left.
    {"$ai_needsToReload", [](const AIContext&) { return false; }},
    // TODO(ai): draw the chance of the guard's grenade set.
    {"$ai_chanceToUseGrenade", [](const AIContext&) { return false; }},
    // TODO(ai): ask the guard's grenade.
    {"$ai_isThrownGrenadeStillAround", [](const AIContext&) { return false; }},
    {"$ai_isThrownGrenadeAboutToExplode", AIParamKind_Float, "$timeUntilExplosion",
     [](const AIContext&, const AIConditionParam&) { return false; }},
};
