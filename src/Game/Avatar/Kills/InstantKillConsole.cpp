/*
 * Adds the console command that limits takedowns to a single kill, and a variable for drawing the
 * areas they need. RestrictKills looks the argument up among the manager's kills and stores the
 * full name in m_sRestriction, which the manager compares when it chooses.
 */
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/ConsoleRecord.h"

#include <algorithm>

static void ListKills(const std::vector<VString>& names)
{
  for (size_t i = 0; i < names.size(); ++i)
    ConsolePrint("  %i:  %s", static_cast<int>(i) + 1, names[i].AsChar());
}

// Finds a kill by its name, with or without the prefix, or by its number in the list. Returns "" if there is none.
static VString FindKillName(const std::vector<VString>& names, std::string_view text)
{
  if (text.starts_with(InstantKill::kPrefix))
    text.remove_prefix(InstantKill::kPrefix.size());
  // A name takes precedence over a number. With three kills, "3" gives the last one, while "0" and
  // "4" give "".
  if (const auto found = std::ranges::find(names, text, &VString::View); found != names.end())
    return *found;
  const int number = ParseInt(text);
  return number >= 1 && static_cast<size_t>(number) <= names.size() ? names[static_cast<size_t>(number) - 1] : "";
}

static void RestrictKills(const ConsoleArgs& args)
{
  InstantKillManager& manager = GetInstantKillManager();
  const std::vector<VString> names = manager.GetKillNames();
  // The command itself counts as argument 0, so a count of 1 means that nothing was asked for.
  if (args.GetCount() < 2)
  {
    ConsolePrint("Usage: instantkill [all | <name of kill>]\n");
    ConsolePrint("Currently: %s", manager.m_sRestriction.IsEmpty() ? "all" : manager.m_sRestriction.AsChar());
    ConsolePrint("Available:");
    return ListKills(names);
  }
  const VString wanted = args.GetString(1);
  const VString name = FindKillName(names, wanted);
  // Tested before the name that was found, so "all" lifts the restriction in any case. An unknown
  // name leaves the old restriction in place.
  if (wanted == "all")
  {
    manager.m_sRestriction = "";
    ConsolePrint("Now using any available kill at random");
  }
  else if (!name.IsEmpty())
  {
    // The prefix goes back on, because the manager compares with the full m_sName.
    manager.m_sRestriction = VString(InstantKill::kPrefix) + name;
    ConsolePrint("Now using only %s", name.AsChar());
  }
  else
  {
    ConsolePrint("Instant kill '%s' is not available.\nAvailble:", wanted.AsChar());
    ListKills(names);
  }
}

void RegisterInstantKillConsole()
{
  new ConsoleCommand("instantkill", "Only allow execution of the given instant kill.", RestrictKills);
  new ConsoleBoolVariable(GetInstantKillManager().m_ShowFreeAreas, "showInstantKillBoundingBoxes",
                          "shows boundingboxe of the instantkill");
}
