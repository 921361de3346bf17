/*
 * Registers the console records of the subsystems from one table. RegisterConsoleRecords goes
 * through the rows from top to bottom and calls each function that is set. To add a subsystem's
 * records, put its function into the matching row; the loop needs no change.
 */
#include "Game/Console/ConsoleRegistrations.h"

#include "Game/App/CloudFiles.h"
#include "Game/App/FreeCamera.h"
#include "Game/Entities/VaelStagePortal.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"

namespace
{
// One row of the table. It holds just constants, so the table is ready at compile time.
struct Registration
{
  // A label for readers of the table; the loop goes by the function pointer alone.
  const char* group;
  void (*registerRecords)();  // null: the group's subsystem has no records yet
};

// A subsystem puts its function into its row. Three groups come later, with the objects that their records belong to:
// SelectionManager, PlayGameMode, GUIIngame.
constexpr Registration kRegistrations[] = {
    {"music", nullptr},
    {"collision", nullptr},
    {"avatar", RegisterFreeCameraConsole},
    {"enemies", nullptr},
    {"covers", nullptr},
    {"test entity", nullptr},
    {"animation", nullptr},
    {"stage portals", RegisterStagePortalConsole},
    {"zones and game object", RegisterGameConsole},
    {"camera", nullptr},
    {"application", nullptr},
    {"steering", nullptr},
    {"condition managers", RegisterConditionConsole},
    {"skills", nullptr},
    {"cutscenes", nullptr},
    {"avatar tracker", nullptr},
    {"instant kills", nullptr},
    {"weapons", nullptr},
    {"awareness radar", nullptr},
    {"in-game interface", nullptr},
    {"physic blockers", nullptr},
    {"asynchronous jobs", nullptr},
    {"debug shapes", nullptr},
    {"achievements", nullptr},
    {"AI: action profiling", nullptr},
    {"AI: memory", nullptr},
    {"AI: debug switches", nullptr},
    {"AI: one-time stimulus", nullptr},
    {"AI: sensor", nullptr},
    {"AI: world", nullptr},
    {"AI: tree library", nullptr},
    {"AI: tree instance", nullptr},
    {"AI: covers", nullptr},
    {"AI: execution logger", nullptr},
    {"AI: zones", nullptr},
    {"AI: search waypoints", nullptr},
    {"AI: lines of fire", nullptr},
    {"AI: trace tests", nullptr},
    {"AI: blacklist of the navigation mesh", nullptr},
    {"AI: commands", nullptr},
    {"AI: position evaluators", nullptr},
    {"AI: quips", nullptr},
    {"cloud", RegisterSteamCloudCommands},
    {"AI: module", nullptr},
};
}

// The order of the rows matters if two groups use the same record name: the record created later
// hides the earlier one and the ConsoleRecord constructor prints a warning.
void RegisterConsoleRecords()
{
  for (const Registration& registration : kRegistrations)
    if (registration.registerRecords)
      registration.registerRecords();
}
