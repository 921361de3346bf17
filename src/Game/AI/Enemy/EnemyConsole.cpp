/*
 * Provides console commands that play a clip on all enemies or kill them, and registers the enemy
 * displays along with these commands.
 */
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/Console/ConsoleRecord.h"

#include <set>

static void PlayAnimationOnEnemies(const ConsoleArgs& args)
{
  for (Enemy& enemy : EnemyRange())
    enemy.PlayAnimation(AnimPlayRequest(args.GetString(1)));
}

static void KillEnemies(const ConsoleArgs& args)
{
  // With "active" as the only argument, just the active enemies are killed. Otherwise each
  // argument refers to an enemy to spare, so without arguments nobody is spared.
  const bool sparesInactive = args.GetCount() == 2 && VString(args.GetString(1)).EqualsI("active");
  std::set<const Enemy*> spared;
  for (int i = 1; i < args.GetCount() && !sparesInactive; ++i)
    spared.insert(FindEnemyByReference(args.GetString(i)));
  for (Enemy& enemy : EnemyRange())
  {
    if (sparesInactive ? enemy.IsActive() : !spared.contains(&enemy))
      enemy.Kill(true, hkvVec3::Unset(), nullptr);
  }
}

void RegisterEnemyConsole()
{
  new ConsoleCommand("Enemy_PlayAnimation", "Play Animation on all Enemies", PlayAnimationOnEnemies);
  new ConsoleCommand("Enemy_KillAll",
                     "Mass suicide. You can give parameter of all enemies to spare. (Usefull if you want to debug and "
                     "kill all noise)",
                     KillEnemies);
  RegisterEnemyDisplays();
}
