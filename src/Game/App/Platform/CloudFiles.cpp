/*
 * Registers a console command for deleting cloud saves, which only prints that there are none.
 */
#include "Game/App/Platform/CloudFiles.h"

#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"

void RegisterSteamCloudCommands()
{
  new ConsoleCommand("SteamCloud_DeleteSavegames", "delete the cloud copies of all saved games; the local ones stay",
                     [](const ConsoleArgs&) { DebugPrint("There is no cloud, so there are no copies to delete."); });
}
