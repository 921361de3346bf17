#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"

// Weapons and grenades

static bool IsWithinShootingRange(const AIContext& ai)
{
  const Weapon* weapon = ai.enemy->GetWeapon();
  const float distance = ai.enemy->GetPosition().GetDistanceTo(ai.knowledge->threat.position);
  return !weapon || distance <= weapon->GetDef().projectile->maxTravelDistance;
}

static const AIConditionDescriptor s_WeaponConditions[] = {
    {"$ai_isWithinShootingRangeToThreat", [](const AIContext& ai) { return IsWithinShootingRange(ai); }},
    {"$ai_needsToReload",
     [](const AIContext& ai) {
       const Weapon* weapon = ai.enemy->GetWeapon();
       return weapon && weapon->GetDef().clipSizeMax > 0 && weapon->GetClip() == 0;
     }},
    // TODO(ai): draw the chance of the guard's grenade set.
    {"$ai_chanceToUseGrenade", [](const AIContext&) { return false; }},
    // TODO(ai): ask the guard's grenade.
    {"$ai_isThrownGrenadeStillAround", [](const AIContext&) { return false; }},
    {"$ai_isThrownGrenadeAboutToExplode", AIParamKind_Float, "$timeUntilExplosion",
     [](const AIContext&, const AIConditionParam&) { return false; }},
};
