/*
 * Shows the state of a zone as shapes in the world and lines of text, and offers console commands
 * to change it. AIZone::Update calls DebugDraw as its last step, which draws some things for each
 * updated zone and the rest only for the one the player is in. Text is first collected in one list
 * and then drawn row by row. The switches are plain flags that RegisterConsoleCommands ties to
 * console variables, so that function has to run before they can be changed.
 */
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Quips.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Cover/VaelCover.h"

#include <algorithm>

// A new switch also needs an entry in kSwitches in RegisterConsoleCommands, or the console can't
// reach it.
static bool aiZone_showOccupiedPositions = false;
static bool aiZone_showLKPArea = false;
static bool aiZone_showSensorModificationName = false;
static bool aiZone_showJobs = false;
static bool aiZone_showRegulators = false;
static bool aiZone_showGates = false;
static bool aiZone_showGateSyncs = false;
static bool aiZone_showHostileTimer = false;
static bool aiZone_showSearchCountdown = false;
static bool aiZone_debugTactics = false;
static bool aiZone_showDebugTags = false;
static bool aiZone_debugQuips = false;
static bool aiZone_showMorvikPillarInfos = false;
static bool aiZone_showHackedTerminals = false;
// Unlike aiZone_showSensorModificationName, this one is not limited to the current zone.
static bool aiZone_showSensorModification = false;

// Shapes in the world

static void DrawSign(const char* text, const hkvVec3& position, float height)
{
  GetDebugPrimitives().AddTextEx(text, position + hkvVec3(0, 0, height));
}

void AIZone::DebugDraw() const
{
  const bool isCurrent = IsCurrentZone();
  // The setting has three cases: 0 draws nothing, 1 passes true to DrawCover, and any other value
  // passes false. The rejected covers and the camper boxes follow the same pattern.
  if (g_AIDebug.ai_showCovers != 0)
    std::ranges::for_each(m_Context.covers->GetAcceptedCovers(),
                          [](const AICover* cover) { AICoverMgr::DrawCover(*cover, g_AIDebug.ai_showCovers == 1); });
  if (g_AIDebug.ai_showRejectedCovers != 0)
    std::ranges::for_each(m_Context.covers->GetRejectedCovers(), [](const AICover* cover) {
      AICoverMgr::DrawRejectedCover(*cover, g_AIDebug.ai_showRejectedCovers == 1);
    });
  DrawGuards();
  if (aiZone_showLKPArea)
    std::ranges::for_each(m_Context.reportedThreat.lkpArea,
                          [](const hkvVec3& point) { GetDebugPrimitives().AddPoint(point); });
  if (isCurrent)
    DrawCurrentZone();

  // Collected first, so that a line's row follows from its index and hidden sections leave no
  // gaps. The third line, with index 2, is drawn at 100 + 20 * 2 = 140.
  std::vector<AIDebugTextLine> lines;
  if (isCurrent)
    AddCurrentZoneText(lines);
  if (aiZone_showSensorModification)
    lines.emplace_back(kDebugWhite, "sensor modification: '%s'", GetSensorModificationName());
  constexpr int kLeft = 10, kTop = 100, kLineHeight = 20;
  for (size_t i = 0; i < lines.size(); ++i)
    GetDebugPrimitives().AddText2D(lines[i].text, kLeft, kTop + kLineHeight * static_cast<int>(i), lines[i].color);
}

void AIZone::DrawGuards() const
{
  for (const AIContext* ai : m_AIs)
  {
    // Null when the guard has no cover spot.
    const AICoverSpot* cover = ai->knowledge->location.coverSpot.Get();
    if (g_AIDebug.ai_showCoverOccupancies && cover)
    {
      // The line rises 200 units from the spot and the guard's number stands 30 above its end,
      // which shows whose cover it is.
      GetDebugPrimitives().AddLine(cover->position, cover->position + hkvVec3(0, 0, 200));
      DrawSign(FormatString("#%i", ai->number).AsChar(), cover->position, 230.0f);
    }
    if (!aiZone_showOccupiedPositions)
      continue;
    constexpr hkvVec3 kUp(0, 0, 1);
    // For a guard that moves or wants to move this is the destination and not the place where it
    // stands.
    const hkvVec3 position = GetOccupiedPosition(*ai);
    // Active guards get a circle and all others a disc, so the two can be told apart.
    if (ai->enemy->IsActive())
      GetDebugPrimitives().AddCircle(position, 20.0f, kUp, 32);
    else
      GetDebugPrimitives().AddDisc(position, kUp);
  }
}

void AIZone::DrawCurrentZone() const
{
  const AIZoneTargetInfo& info = m_Context.reportedThreat;
  if (g_AIDebug.ai_showKnownCorpsesInCurrentZone)
  {
    for (const VWeakPtr<VisBaseEntity_cl>& corpse : m_KnownCorpses.GetCorpses())
    {
      // The list holds weak pointers, so a corpse may have been removed from the world since it
      // was found.
      if (corpse)
        DrawSign("known corpse", corpse->GetPosition(), 50.0f);
    }
  }
  // The position stays stored after the threat is forgotten. Only valid or a source type tells
  // whether it still means something.
  if (g_AIDebug.ai_showZoneTargetInfo && (info.valid || info.lkpSourceType != kAILKPSourceType_Invalid))
  {
    GetDebugPrimitives().AddObjectAABB(info.threatPosition, hkvVec3(10, 10, 10));
    // The string made by FormatString is a temporary that lives until DrawSign returns, so the
    // pointer from AsChar may be passed on but not kept.
    DrawSign(info.valid ? "TARGET" : FormatString("LKP (%s)", GetAIName(info.lkpSourceType)).AsChar(),
             info.threatPosition, 25.0f);
  }
  if (g_AIDebug.ai_showCamperBoxesAndSpots != 0)
    m_Context.camperBoxes->DebugDraw(g_AIDebug.ai_showCamperBoxesAndSpots == 1);
  if (aiZone_showMorvikPillarInfos)
    m_Context.pillarArena.DebugDraw();
  // Leaves the function, so drawing code for other switches has to go above this line.
  if (!aiZone_showHackedTerminals)
    return;
  for (const VWeakPtr<VisBaseEntity_cl>& terminal : m_Context.pillarArena.hackedTerminals)
  {
    // The pointer needs no check here, because Update removes terminals without an entity before
    // it calls DebugDraw.
    DrawSign("hacked terminal", terminal->GetPosition(), 0.0f);
    GetDebugPrimitives().AddAxes(terminal->GetRotationMatrix(), terminal->GetPosition());
  }
}

// Lines of text on the screen

const char* AIZone::GetSensorModificationName() const
{
  // Gives a text even if there is no modification, so that callers can pass the result straight to
  // %s.
  return m_SensorModification ? m_SensorModification->name.AsChar() : "";
}

void AIZone::AddCurrentZoneText(std::vector<AIDebugTextLine>& lines) const
{
  // Passes a format and its values on to the constructor of a white line. The values must fit the
  // format exactly, which is why sizes are cast to unsigned int for %u below.
  const auto add = [&](const auto&... parts) { lines.emplace_back(kDebugWhite, parts...); };
  if (g_AIDebug.ai_showZoneLKPType)
    add("LKP type: %s", GetAIName(m_Context.reportedThreat.lkpSourceType));
  if (g_AIDebug.ai_showAIStatesInCurrentZone)
    AddStateText(lines);
  if (g_AIDebug.ai_showKnownCorpsesInCurrentZone)
    add("known corpses: %u", static_cast<unsigned int>(m_KnownCorpses.GetCount()));
  if (aiZone_showHostileTimer)
  {
    add("hostile timer: %f", m_HostileTimer);
    // A point on the zone's clock, not a remaining time like the line above.
    add("idle start time: %f", m_Context.idleStartTime);
  }
  // The state appears as a number: 0 for pending, 1 for running, 2 for expired. The enumeration is
  // based on int, as %i requires.
  if (aiZone_showSearchCountdown)
    add("search countdown: %f (state = %i)", m_SearchCountdown, m_SearchCountdownState);
  if (aiZone_showSensorModificationName)
    add("Zone sensor modification: '%s'", GetSensorModificationName());
  if (aiZone_showJobs)
    AddJobText(lines);
  if (aiZone_showRegulators)
    AIRegulator::DumpAll(m_Context.regulators, lines);
  if (aiZone_showGates)
    AIGate::DumpAll(m_Context.gates, lines);
  if (aiZone_showGateSyncs)
    AIGateSync::DumpAll(m_Context.gateSyncs, lines);
  if (aiZone_debugTactics)
    AddTacticDebugText(lines, m_Context.tactics);
  // The zone can hold several tactics of different types. Only the LKP inspectors are listed, each
  // with its number of guards and its own lines.
  if (g_AIDebug.ai_showLKPTacticsInfo)
    for (const std::unique_ptr<AITacticInstance>& tactic : m_Context.tactics)
      if (tactic->GetType() == kAITacticType_LKPInspector)
      {
        add("LKP inspectors: %i entities", tactic->GetNumAIs());
        tactic->AddDebugText(lines);
      }
  if (aiZone_showDebugTags)
  {
    // The heading gives the number of tags, and one indented line with the number of guards
    // follows for each.
    add("--- %u debug tags ---", static_cast<unsigned int>(m_Context.debugTags.size()));
    for (const auto& [tag, guards] : m_Context.debugTags)
      add("  %s = %u entities", tag.c_str(), static_cast<unsigned int>(guards.GetCount()));
  }
  if (aiZone_debugQuips)
    m_Context.quips->DebugDump(lines);
  if (aiZone_showHackedTerminals)
    add("hacked terminals: %u", static_cast<unsigned int>(m_Context.pillarArena.hackedTerminals.size()));
}

void AIZone::AddStateText(std::vector<AIDebugTextLine>& lines) const
{
  // Relies on the states being numbered from 0 without gaps, because the index is cast to the
  // enumeration.
  for (int i = 0; i < kAICount<AIStateType>; ++i)
  {
    const auto state = static_cast<AIStateType>(i);
    // Counts over all guards of the zone, including inactive ones, to match the total on the
    // right. With 2 of 5 guards in a state, its line ends in "2 / 5".
    const auto count =
        std::ranges::count_if(m_AIs, [&](const AIContext* ai) { return ai->knowledge->state.type == state; });
    lines.emplace_back(kDebugWhite, "%s: %i / %i", GetAIName(state), static_cast<int>(count),
                       static_cast<int>(m_AIs.size()));
  }
}

void AIZone::AddJobText(std::vector<AIDebugTextLine>& lines) const
{
  lines.emplace_back(kDebugWhite, "--- %2u running or queued jobs ---",
                     static_cast<unsigned int>(m_PendingJobs.size()));
  // The frame is the one in which the job was created, so an old number points to a job that has
  // been waiting for long. The address tells jobs with the same name apart.
  for (const auto& [job, frame] : m_PendingJobs)
    lines.emplace_back(kDebugWhite, "%s [%5i] [%p]", job->GetName().AsChar(), frame, static_cast<const void*>(job));
  lines.emplace_back(kDebugWhite, "---------------------------------");
}

// Console

// Adds a command that works on the zone in which the player is.
template <typename Handler>
static void AddZoneCommand(const char* name, const char* helpText, Handler handler)
{
  // The handler is captured by value, because the command outlives this call.
  new ConsoleCommand(name, helpText, [handler](const ConsoleArgs& args) {
    // Looked up each time the command is run and not at registration, since the player moves
    // between zones.
    if (AIZone* zone = AIZone::GetCurrent())
      handler(*zone, args);
    else
      DebugWarning("%s: there is no 'current' zone (dunno how that could happen)\n", args.GetString(0));
  });
}

// Only changes the shared report. The hostile timer and what the guards know themselves remain, so
// a guard with a newer sighting can report the threat again.
static void ClearTargetInfo(AIZone& zone, const ConsoleArgs&)
{
  zone.GetContext().reportedThreat.valid = false;
  zone.GetContext().reportedThreat.lkpSourceType = kAILKPSourceType_Invalid;
  DebugPrint("successfully cleared the target info in the current zone\n");
}

static void SetHostileTimerByConsole(AIZone& zone, const ConsoleArgs& args)
{
  // The command's own name counts as argument 0, so a call with a value has at least two.
  if (args.GetCount() < 2)
    return DebugPrint("usage: %s <seconds>\n", args.GetString(0));
  // The value lasts only if an active guard is hostile. Otherwise UpdateThreat calms the zone down
  // in its next update and sets the timer back to 0.
  zone.SetHostileTimer(args.GetFloat(1));
  DebugPrint("successfully set the hostile timer to %f\n", zone.GetHostileTimer());
}

// Resets the trees of guards from other zones too, which AIZone::ResetBehaviorTrees leaves alone.
static void ResetAllBehaviorTrees(AIZone& zone, const ConsoleArgs&)
{
  for (AIContext* ai : zone.GetAIs())
    ai->behaviorTree->Reset();
}

// Each call creates all variables and commands anew, so a single call is intended.
void AIZone::RegisterConsoleCommands()
{
  // The table can be constexpr although it holds references, because the flags have static
  // storage.
  constexpr struct
  {
    // A reference, so that a change in the console reaches the flag that the drawing code reads.
    bool& value;
    const char* name;
  } kSwitches[] = {{aiZone_showOccupiedPositions, "aiZone_showOccupiedPositions"},
                   {aiZone_showLKPArea, "aiZone_showLKPArea"},
                   {aiZone_showSensorModificationName, "aiZone_showSensorModificationName"},
                   {aiZone_showJobs, "aiZone_showJobs"},
                   {aiZone_showRegulators, "aiZone_showRegulators"},
                   {aiZone_showGates, "aiZone_showGates"},
                   {aiZone_showGateSyncs, "aiZone_showGateSyncs"},
                   {aiZone_showHostileTimer, "aiZone_showHostileTimer"},
                   {aiZone_showSearchCountdown, "aiZone_showSearchCountdown"},
                   {aiZone_debugTactics, "aiZone_debugTactics"},
                   {aiZone_showDebugTags, "aiZone_showDebugTags"},
                   {aiZone_debugQuips, "aiZone_debugQuips"},
                   {aiZone_showMorvikPillarInfos, "aiZone_showMorvikPillarInfos"},
                   {aiZone_showHackedTerminals, "aiZone_showHackedTerminals"},
                   {aiZone_showSensorModification, "aiZone_showSensorModification"}};
  // The entry is const, but value still refers to the flag itself and can be written to.
  for (const auto& [value, name] : kSwitches)
    new ConsoleBoolVariable(value, name, "");
  AddZoneCommand("AIZone_ClearTargetInfo",
                 "clears the target info (player or LKP) in the current zone to relax the AIs", ClearTargetInfo);
  AddZoneCommand("AIZone_SetHostileTimer", "sets the remaining hostile time in the current zone",
                 SetHostileTimerByConsole);
  AddZoneCommand("AIZone_ResetAIBTs", "reset the BTs of all AIs in the current zone", ResetAllBehaviorTrees);
}
