#include "Game/AI/Enemy/GuardsLeft.h"

#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/Avatar/Kills/InstantKillManager.h"

bool IsGuardLeft(const Enemy& enemy)
{
  return enemy.IsActive() && enemy.IsCombatantType() && !GetInstantKillManager().IsSureToFell(enemy);
}

int CountGuardsLeft()
{
  int count = 0;
  for (const Enemy& enemy : EnemyRange())
    count += IsGuardLeft(enemy);
  return count;
}
