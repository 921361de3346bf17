/*
 * Conditions on the guard's weapon, its grenade set and the grenade it has thrown. A guard may
 * lack each of these, so the pointers are tested before use, and the result for a missing one
 * differs from test to test.
 */
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/MathHelpers.h"

// Weapons and grenades

static bool IsWithinShootingRange(const AIContext& ai)
{
  const Weapon* weapon = ai.enemy->GetWeapon();
  const float distance = ai.enemy->GetPosition().GetDistanceTo(ai.knowledge->believedThreat.position);
  // A guard without a weapon counts as within range. Otherwise the limit is the travel distance of
  // the weapon's projectile.
  return !weapon || distance <= weapon->GetDef().projectile->maxTravelDistance;
}

static bool WantsToUseGrenade(const AIContext& ai)
{
  const AIGrenadeSet* set = ai.knowledge->grenadeSet;
  // Draws anew at each evaluation, so a tree that tests this repeatedly gets repeated chances. No
  // grenade set means false.
  return set && DrawChance(set->ChanceToUseGrenade);
}

static const AIConditionDescriptor s_WeaponConditions[] = {
    {"$ai_isWithinShootingRangeToThreat", [](const AIContext& ai) { return IsWithinShootingRange(ai); }},
    {"$ai_needsToReload",
     [](const AIContext& ai) {
       const Weapon* weapon = ai.enemy->GetWeapon();
       // Weapons with a maximum clip size of 0 never ask for a reload, although their clip may
       // read 0.
       return weapon && weapon->GetDef().clipSizeMax > 0 && weapon->GetClip() == 0;
     }},
    {"$ai_chanceToUseGrenade", [](const AIContext& ai) { return WantsToUseGrenade(ai); }},
    {"$ai_isThrownGrenadeStillAround", [](const AIContext& ai) { return static_cast<bool>(ai.knowledge->grenade); }},
    {"$ai_isThrownGrenadeAboutToExplode", AIParamKind_Float, "$timeUntilExplosion",
     [](AIConditionEvalContext& context, const AIConditionParam& seconds) -> AIConditionResult {
       const Grenade* grenade = context.ai.knowledge->grenade.Get();
       // With a parameter of 1.5, a fuse of 1.2 gives true and one of 2 gives false.
       return grenade ? ToAIConditionResult(seconds.number >= grenade->GetFuse())
                      : context.Fail(": thrown grande == NULL");
     }},
};
