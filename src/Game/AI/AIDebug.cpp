/*
 * Holds the AI's debug switches, the text lines above each guard and the profiling elements for
 * the AI's update steps. The switches live in g_AIDebug and are registered with the console, the
 * on/off ones from a table and the others one by one. Message lists stamp each line with an expiry
 * on the zone's clock, draw all lines once a frame and then drop the expired ones. Profiling
 * elements must be created before their ids are looked up, and the table of action kinds filled at
 * that point also feeds the console command that lists the costs.
 */
#include "Game/AI/AIDebug.h"

#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

// Other AI code reads the fields directly, as AIActionMgr does with ai_showActions, so a switch
// costs no lookup by name.
AIDebugVariables g_AIDebug;

// One row of the table of on/off switches. It ties a field of AIDebugVariables to its console name
// and help text.
struct AIDebugSwitch
{
  // A pointer to a member names the field without an object, so the table can be constexpr;
  // g_AIDebug is supplied at registration.
  bool AIDebugVariables::*value;
  const char* name;
  const char* helpText;
};

// A bool added to AIDebugVariables reaches the console only through a row here. The pointer type
// admits bool fields alone, so numbers, texts and colours are registered separately in
// RegisterAIDebugVariables.
static constexpr AIDebugSwitch kDebugSwitches[] = {
    {&AIDebugVariables::ai_showUniqueDebugID, "ai_showUniqueDebugID",
     "show the unique debugging ID of the AI on top of the entity"},
    {&AIDebugVariables::ai_showSensorModification, "ai_showSensorModification",
     "show the current sensor modification of the AI on top of the entity (if there is a modification)"},
    {&AIDebugVariables::ai_showStimuli, "ai_showStimuli", "show stimulus instances in the world and their radius"},
    {&AIDebugVariables::ai_showSenseRecords, "ai_showSenseRecords",
     "show records in the sensor of each AI as yellow dotted lines"},
    {&AIDebugVariables::ai_showMoveDestinations, "ai_showMoveDestinations",
     "desired and actual destination positions of the computed navigation path"},
    {&AIDebugVariables::ai_showAwareness, "ai_showAwareness",
     "show the amount of awareness of the avatar (0..1) on top of the enemy and in the HUD"},
    {&AIDebugVariables::ai_showBlockedSensorRaycasts, "ai_showBlockedSensorRaycasts",
     "AISensor: draw a red line to the closest hit position in case the raycast was blocked"},
    {&AIDebugVariables::ai_showAxes, "ai_showAxes", "show the AI's current orientation via 3 perpendicular axes"},
    {&AIDebugVariables::ai_showBT, "ai_showBT",
     "show the AI's behavior tree and its current state on top of the entity"},
    {&AIDebugVariables::ai_showZoneName, "ai_showZoneName",
     "show the name of the zone to which the entity is assigned on top of the entity"},
    {&AIDebugVariables::ai_debugAIZoneMgr, "ai_debugAIZoneMgr",
     "have the global AIZoneMgr print messages to the console whenever it receives one of the VaelCallbacks that deal "
     "with loading and unloading of VaelZones"},
    {&AIDebugVariables::ai_showPatrolPath, "ai_showPatrolPath",
     "show the assigned VisPath_cl patrol path if one is assigned to the AI"},
    {&AIDebugVariables::ai_debugPatrolPath, "ai_debugPatrolPath",
     "print source + destination node numbers of each patrolling AI to the console"},
    {&AIDebugVariables::ai_debugPatrolState, "ai_debugPatrolState", "print the current method pointer to the console"},
    {&AIDebugVariables::ai_showAIStatesInCurrentZone, "ai_showAIStatesInCurrentZone",
     "print the current 'states' of all AIs in the current zone to the screen"},
    {&AIDebugVariables::ai_showKnownCorpsesInCurrentZone, "ai_showKnownCorpsesInCurrentZone",
     "print the no. of known corpses to the screen also on top of the dead entities"},
    {&AIDebugVariables::ai_showCoverOccupancies, "ai_showCoverOccupancies",
     "show which cover each AI has reserved for itself"},
    {&AIDebugVariables::ai_showZoneTargetInfo, "ai_showZoneTargetInfo", "AABB at zone's target or LKP"},
    {&AIDebugVariables::ai_showZoneLKPType, "ai_showZoneLKPType",
     "show the type of stimulus that initiated the LKP on the screen"},
    {&AIDebugVariables::ai_debugFailedActions, "ai_debugFailedActions",
     "print failed actions as a warning to the console"},
    {&AIDebugVariables::ai_debugBTEnsureNeverFinish, "ai_debugBTEnsureNeverFinish",
     "warn when the BT has completely finished (though it should never finish)"},
    {&AIDebugVariables::ai_showGuardPos, "ai_showGuardPos", "show the guard pos as AABB with text"},
    {&AIDebugVariables::ai_showHitPoints, "ai_showHitPoints", "show the no. of remaining hitpoints on top of the AI"},
    {&AIDebugVariables::ai_showLKPTacticsInfo, "ai_showLKPTacticsInfo",
     "show candidates and participating AIs of the LKP tactics manager in the current zone"},
    {&AIDebugVariables::ai_showAICharacterDefSubID, "ai_showAICharacterDefSubID",
     "show the subID of the AI's AICharacterDef on top of the entity"},
    {&AIDebugVariables::ai_showAICharacterDef, "ai_showAICharacterDef",
     "show all parts of the AI's AICharacterDef on top of the entity"},
    {&AIDebugVariables::ai_showAICharacterType, "ai_showAICharacterType",
     "show the AICharacterType enum value on top of the entity"},
    {&AIDebugVariables::ai_showRemainingMoveDistance, "ai_showRemainingMoveDistance",
     "show the approx. distance in cm to the movement destination on top of the entity"},
    {&AIDebugVariables::ai_showRemainingGrenades, "ai_showRemainingGrenades",
     "show the remaining grenades of each type on top of the AI"},
    {&AIDebugVariables::ai_showAISniperPoints, "ai_showAISniperPoints", "show AISniperPoints of each AI in the world"},
    {&AIDebugVariables::ai_showSelfPreservationRadius, "ai_showSelfPreservationRadius",
     "show the AI's self-preservation radius around the entity"},
    {&AIDebugVariables::ai_showAIStateType, "ai_showAIStateType",
     "show the AI's current AIStateType on top of the entity"},
    {&AIDebugVariables::ai_showCurrentCamperBoxAndSelectedCamperSpot, "ai_showCurrentCamperBoxAndSelectedCamperSpot",
     "draw a line from the AI to the current AICamperBox (if it is inside one) and to the possibly selected "
     "AICamperSpot"},
    {&AIDebugVariables::ai_showJunctionDetectorStuff, "ai_showJunctionDetectorStuff",
     "draw the last junction point as pink box and the looking direction as a white arrow"},
    {&AIDebugVariables::ai_showElbowRange, "ai_showElbowRange", "the the elbow-range of the AI"},
    {&AIDebugVariables::ai_debugAnticipateThreatAppearancePos, "ai_debugAnticipateThreatAppearancePos",
     "draw path + spots of where the AI thinks the threat will appear again"},
    {&AIDebugVariables::ai_debugCutsceneAnimationConfig, "ai_debugCutsceneAnimationConfig",
     "visualize the virtual motion delta"},
    {&AIDebugVariables::ai_showJumpPath, "ai_showJumpPath", ""},
    {&AIDebugVariables::ai_showBullrushPath, "ai_showBullrushPath", ""},
    {&AIDebugVariables::ai_showRemainingAmmo, "ai_showRemainingAmmo", ""},
    {&AIDebugVariables::ai_showSensorConfig, "ai_showSensorConfig", ""},
    {&AIDebugVariables::ai_debugWeaponState, "ai_debugWeaponState", ""},
    {&AIDebugVariables::ai_showPathToLKPArea, "ai_showPathToLKPArea", ""},
    {&AIDebugVariables::morvik_showStunRadius, "morvik_showStunRadius",
     "show Morvik's stun-radius after having performed the jump"},
    {&AIDebugVariables::ai_showAimTime, "ai_showAimTime", ""},
    {&AIDebugVariables::ai_showOstroStuff, "ai_showOstroStuff", ""},
    {&AIDebugVariables::ai_btDisabled, "ai_btDisabled", ""},
};

// The pointers from new are not kept here, so this function has no way to find or replace a
// variable later, and a second call would create a second set.
void RegisterAIDebugVariables()
{
  // The expression g_AIDebug.*row.value picks the field that the row points to.
  for (const AIDebugSwitch& row : kDebugSwitches)
    new ConsoleBoolVariable(g_AIDebug.*row.value, row.name, row.helpText);
  new ConsoleIntVariable(g_AIDebug.ai_showActions, "ai_showActions",
                         "0 = don't show, 1 = show current + failed actions, 2 = also show succeeded actions");
  new ConsoleStringVariable(g_AIDebug.ai_showSenseRecordsFilters, "ai_showSenseRecordsFilters",
                            "list of AIStimulusType names to show only these sense records via 'ai_showSenseRecords'");
  new ConsoleIntVariable(g_AIDebug.ai_showCovers, "ai_showCovers",
                         "0 = don't show valid covers at all, 1 = show cover normals and boxes with z-tests, 2 = show "
                         "cover normals and boxes without z-tests",
                         0, 2);
  new ConsoleIntVariable(g_AIDebug.ai_showRejectedCovers, "ai_showRejectedCovers",
                         "0 = don't show rejected covers at all, 1 = show cover boxes with z-tests, 2 = show cover "
                         "boxes without z-tests",
                         0, 2);
  new ConsoleIntVariable(
      g_AIDebug.ai_showViewCone, "ai_showViewCone",
      "show the AI's view cone: 0 = don't show, 1 = show with depth-test, 2 = show without depth-test");
  // The index becomes part of the name: nine colours give ai_viewConeColor_0 to
  // ai_viewConeColor_8.
  for (size_t i = 0; i < g_AIDebug.ai_viewConeColor.size(); ++i)
    new ConsoleColorVariable(g_AIDebug.ai_viewConeColor[i],
                             FormatString("ai_viewConeColor_%i", static_cast<int>(i)).AsChar(), "view cone color");
  new ConsoleFloatVariable(g_AIDebug.ai_showBT_zOffset, "ai_showBT_zOffset",
                           "z-offset for the BT in the world; relative to the owner's z-position");
  new ConsoleFloatVariable(g_AIDebug.ai_showBT_yOffset, "ai_showBT_yOffset",
                           "y-offset for the BT in the world; relative to the owner's y-position");
  new ConsoleIntVariable(
      g_AIDebug.ai_showCamperBoxesAndSpots, "ai_showCamperBoxesAndSpots",
      "show AI camper boxes as OBBs and their contained AICamperSpots (0 = don't show, 1 = show with "
      "z-tests, 2 = show without z-tests)");
  new ConsoleFloatVariable(g_AIDebug.ai_avatarBumpExpireDuration, "ai_avatarBumpExpireDuration", "");
}

// Messages above a guard

float AIDebugMessageList::GetTime() const
{
  // Outside every zone the time is 0, so a line added there for 4 seconds gets the expiry 4, to be
  // compared with the clock of the zone that the guard enters next.
  return m_Context.zone ? m_Context.zone->clock : 0.0f;
}

// Puts the frame number, padded to six places, before the prefix and the text: in frame 42 the
// line starts with "[    42] ". Added at clock 12.5 for 4 seconds, it expires at 16.5.
void AIDebugMessageList::Add(const char* text, VColorRef color, float seconds)
{
  const int frame = VaelGame::Get()->GetFrameCounter();
  m_Messages.push_back({FormatString("[%6i] %s%s", frame, m_Prefix.AsChar(), text), color, GetTime() + seconds});
}

void AIDebugMessageList::AddLine(const char* text, VColorRef color)
{
  // The expiry is the present time, so the next Draw shows the line and then drops it. The text is
  // stored without frame number or prefix.
  m_Messages.push_back({text, color, GetTime()});
}

// Stacks the lines upwards in the order in which they were added: the first stands 250 above the
// guard's position, the next ones at 270 and 290. The enemy pointer must be set if there is a line
// to draw.
void AIDebugMessageList::Draw()
{
  constexpr float kFirstLine = 250.0f;  // above the guard's feet
  constexpr float kLineHeight = 20.0f;
  float height = kFirstLine;
  for (const Message& message : m_Messages)
  {
    const hkvVec3 position = m_Context.enemy->GetPosition() + hkvVec3(0.0f, 0.0f, height);
    GetDebugPrimitives().AddText(message.text, message.color, 0.0f, position);
    height += kLineHeight;
  }
  // Removal comes after drawing, so even a line with no display time is seen once. The comparison
  // includes equality, which lets such lines go while the clock stands still; otherwise they would
  // pile up during a pause.
  std::erase_if(m_Messages, [this](const Message& message) { return message.expiry <= GetTime(); });
}

// Takes arguments as printf does. Their types must match the format, because nothing checks them
// at run time.
AIDebugTextLine::AIDebugTextLine(VColorRef lineColor, const char* format, ...) : color(lineColor)
{
  va_list arguments;
  va_start(arguments, format);
  text = FormatStringV(format, arguments);
  // Each va_start must be paired with a va_end before the function returns.
  va_end(arguments);
}

// Profiling

AIProfilingElements g_AIProfiling;

// The two profiling elements of one kind of action: one times its start, the other its execution
// in each frame. Both name no element until CreateAIProfilingElements fills them.
struct ActionProfiling
{
  int start = kNoProfilingElement;
  int execute = kNoProfilingElement;
};
// Keyed by the name of the kind, such as "$moveTo". All actions of a kind share one entry, so
// their times are counted together.
static AIMap<AIString, ActionProfiling> s_ActionProfilings;
// Stands in for kinds whose names are not in the map.
static ActionProfiling s_OtherActions;

// Puts the element into the "AI" group. The parent must be an id that has been obtained already,
// or be left out.
static int AddAIProfilingElement(const char* name, int parent = kNoProfilingElement)
{
  return VisProfiling_cl::FindOrAddElement("AI", name, parent);
}

// The order of the calls matters: an element takes its parent's id by value, so the parent has to
// be created first. Kinds of actions must be registered before this runs, since the map gets only
// the names listed at this moment; a kind registered later is timed under "other actions".
void CreateAIProfilingElements()
{
  AIProfilingElements& elements = g_AIProfiling;
  elements.stimulusMgrUpdate = AddAIProfilingElement("[global] AIStimulusMgr::Update");
  elements.zoneMgrUpdate = AddAIProfilingElement("[global] AIZoneMgr::Update");
  elements.instanceUpdate = AddAIProfilingElement("AIInstance::Update");
  elements.junctionDetectorUpdate = AddAIProfilingElement("AIJunctionDetector::Update", elements.instanceUpdate);
  elements.behaviorTreeUpdate = AddAIProfilingElement("AIBehaviorTree::Update", elements.instanceUpdate);
  elements.navMeshNodeQuery = AddAIProfilingElement("AINavMeshNodeQuery::QueryNode", elements.instanceUpdate);
  // Runs over the whole array, whose size comes from the enum, so a new type of evaluator gets its
  // element without a change here.
  for (size_t type = 0; type < elements.navMeshPositionEvaluators.size(); ++type)
    elements.navMeshPositionEvaluators[type] =
        AddAIProfilingElement(GetAIName(static_cast<AINavMeshPositionEvaluatorType>(type)), elements.navMeshNodeQuery);

  elements.actionMgrUpdate = AddAIProfilingElement("AIActionMgr::Update", elements.instanceUpdate);
  // Creates both elements below actionMgrUpdate, which therefore has to be set before the first
  // call of this lambda.
  const auto addPair = [&](const VString& start, const VString& execute) {
    return ActionProfiling{AddAIProfilingElement(start.AsChar(), elements.actionMgrUpdate),
                           AddAIProfilingElement(execute.AsChar(), elements.actionMgrUpdate)};
  };
  // The kind "$moveTo" gets the elements "$moveTo::StartExecution" and "$moveTo::Execute".
  for (const AIString& name : AIActionDescriptor::ListNames())
    s_ActionProfilings[name] =
        addPair(FormatString("%s::StartExecution", name.c_str()), FormatString("%s::Execute", name.c_str()));
  s_OtherActions = addPair("other actions: StartExecution", "other actions: Execute");
}

// Sets both results in every case: an unknown name yields the shared elements of the other
// actions. The name must not be null, because std::string_view measures its length.
void GetAIActionProfilingIDs(const char* actionName, int& startElement, int& executeElement)
{
  const auto found = s_ActionProfilings.find(std::string_view(actionName));
  const ActionProfiling& elements = found == s_ActionProfilings.end() ? s_OtherActions : found->second;
  startElement = elements.start;
  executeElement = elements.execute;
}

// Prints a table of the action kinds, the costliest first. An optional number limits the rows.
// Actions timed under "other actions" do not appear, because those elements are outside the map.
static void ListActionProfilings(const ConsoleArgs& args)
{
  struct Row
  {
    // Points into a key of s_ActionProfilings, which stays valid because the map is not changed
    // while the command runs.
    const char* name;
    VisProfiling_cl::Reading start;
    VisProfiling_cl::Reading execute;
    // The sort key: a kind with 0.40 ms for starting and 1.10 ms for executing counts as 1.50 ms.
    float GetMilliseconds() const { return start.milliseconds + execute.milliseconds; }
  };
  std::vector<Row> rows;
  size_t width = 0;
  for (const auto& [name, elements] : s_ActionProfilings)
  {
    rows.push_back(
        {name.c_str(), VisProfiling_cl::GetReading(elements.start), VisProfiling_cl::GetReading(elements.execute)});
    // The longest name sets the width of the first column. It is taken over all kinds, so the
    // width stays the same however many rows are cut off below.
    width = std::max(width, name.size());
  }
  // The projection compares the summed times, and greater puts the largest first. Being stable,
  // the sort leaves kinds with equal times, such as idle ones at 0, in the map's order.
  std::ranges::stable_sort(rows, std::greater(), &Row::GetMilliseconds);
  // With 20 kinds, an argument of 3 keeps three rows and 50 keeps all 20. A negative one is raised
  // to 0 before the cast, which leaves only the heading; cast directly, it would become a huge
  // unsigned number and keep every row.
  if (args.GetCount() > 1)
    rows.resize(std::min(rows.size(), static_cast<size_t>(std::max(args.GetInt(1), 0))));

  // The star in "%-*s" reads the width as an int, so a size_t must not be passed there. The minus
  // sign aligns the names to the left.
  const int column = static_cast<int>(width);
  DebugPrint("%-*s | StartExecution    | Execute\n", column, "Action");
  for (const Row& row : rows)
    DebugPrint("%-*s | %6.2fms (%5.2f%%) | %6.2fms (%5.2f%%)\n", column, row.name, row.start.milliseconds,
               row.start.percent, row.execute.milliseconds, row.execute.percent);
}

// Makes the table available as AI_ListActionProfilings; "AI_ListActionProfilings 10" shows the ten
// costliest kinds.
void RegisterActionProfilingCommand()
{
  new ConsoleCommand("AI_ListActionProfilings", "", ListActionProfilings);
}
