/*
 * Holds the tuning values of the AI's world code and offers each of them to the console under its
 * own name. The initial values are constants, so they are in place before any code runs, even if
 * the variables are never registered.
 */
#include "Game/AI/World/WorldVariables.h"

#include "Game/Console/ConsoleRecord.h"

float ai_travelDistanceMax = 2500.0f;
float ai_elbowRange = 400.0f;
bool ai_perfectAimingHack = true;
float ai_zoneHostileTimerDuration = 90.0f;
// Going by its console description, a factor of 2 lets a timer of 90 seconds run out in 45 for
// another zone.
float ai_zoneHostileTimerDurationSpeedUpForDifferentZone = 2.0f;
float ai_lkpAreaAvoidanceApproachFactor = 15.0f;
float ai_threatAvoidanceRadiusForPathFinding = 400.0f;

void RegisterAIWorldConsoleVariables()
{
  // The pointers are not kept here, and a second call would create a second set of console
  // variables.
  new ConsoleFloatVariable(ai_travelDistanceMax, "ai_travelDistanceMax", "");
  new ConsoleFloatVariable(ai_elbowRange, "ai_elbowRange", "min. required distance to neighbored AIs");
  new ConsoleBoolVariable(ai_perfectAimingHack, "ai_perfectAimingHack",
                          "a hack to no longer rely on GrannyEntity's bone when shooting at the target");
  new ConsoleFloatVariable(ai_zoneHostileTimerDuration, "ai_zoneHostileTimerDuration",
                           "how long (in seconds) the zone stays hostile after the Avatar is no longer being perceived",
                           0.0f);
  new ConsoleFloatVariable(ai_zoneHostileTimerDurationSpeedUpForDifferentZone,
                           "ai_zoneHostileTimerDurationSpeedUpForDifferentZone",
                           "hostile timer decreases this times as fast for zones other than the current one", 0.0f);
  new ConsoleFloatVariable(ai_lkpAreaAvoidanceApproachFactor, "ai_lkpAreaAvoidanceApproachFactor",
                           "cost factor for A* when approaching a spot within the LKP area");
  new ConsoleFloatVariable(ai_threatAvoidanceRadiusForPathFinding, "ai_threatAvoidanceRadiusForPathFinding", "");
}
