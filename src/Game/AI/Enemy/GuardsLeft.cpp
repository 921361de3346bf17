/*
 * Counts the enemies that are both active and of a combatant type.
 */
#include "Game/AI/Enemy/GuardsLeft.h"

#include "Game/AI/Enemy/EnemyRange.h"

int CountGuardsLeft()
{
  int count = 0;
  for (const Enemy& enemy : EnemyRange())
    count += enemy.IsActive() && enemy.IsCombatantType();
  return count;
}
