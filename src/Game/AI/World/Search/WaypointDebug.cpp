/*
 * Draws the state of the waypoint search into the level and lets the console inspect it and move
 * it on by hand. Update draws it while aiwpm_debugMostStuff is on. One marked waypoint is shared
 * by the commands that start, distribute and rate a search, so AIWPM_ToggleMarkedWP has to come
 * before them. The commands for two waypoints take indexes instead, which the drawing shows as "#
 * 3", and work on the manager of the current zone.
 */
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static bool aiwpm_debugMostStuff = false;
static bool aiwpm_showVisbilities = false;
// Being weak, it doesn't keep the entity alive. A waypoint can also lose its manager while it is
// marked, so code that needs the manager checks both.
static VWeakPtr<AIWaypoint> g_MarkedWaypoint;  // the waypoint that the console's commands work on

static constexpr VColorRef kWaypointBlue(0, 0, 255), kWaypointGreen(0, 255, 0);

// Returns a colour from blue for 0 to green for 1.
static VColorRef GetProbabilityColor(float probability)
{
  // A probability of 0.25 gives 0.25 green and 0.75 blue. The limits keep both parts within the
  // range of a colour.
  const float green = std::clamp(probability, 0.0f, 1.0f);
  return VColorFromFloats(0.0f, green, 1.0f - green);
}

static void DrawMarker(const hkvVec3& position, float size, VColorRef color, float duration = 0.0f)
{
  GetDebugPrimitives().AddObjectAABB(position, hkvVec3(size, size, size), color, false, duration);
}

static bool IsBlinkingOn()
{
  // On in even frames only, so a marker that is drawn anew in each frame flickers.
  return VaelGame::Get()->GetFrameCounter() % 2 == 0;
}

void AIWaypoint::DebugDraw(VColorRef color) const
{
  DrawMarker(GetPosition(), 8.0f, color);
  GetDebugPrimitives().AddLine(GetPosition(), GetPosition() + GetDirection() * 50.0f, color);
  GetDebugPrimitives().AddTextEx(FormatString("# %i", m_Index), GetPosition(), color);
}

// The state of the search

void AIWaypointMgr::DebugDraw() const
{
  constexpr VColorRef kGrey(127, 127, 127), kYellow(255, 255, 0), kRed(255, 0, 0), kPaleBlue(127, 127, 255);
  ShowPathDistanceRatings(0.0f);
  for (const Entry& entry : m_Entries)
  {
    const hkvVec3& position = entry.waypoint->GetPosition();
    const VColorRef color = GetProbabilityColor(entry.probability);
    // The waypoint's own colour tells whether it has been visited, while the colour of the texts
    // tells its probability.
    entry.waypoint->DebugDraw(entry.isVisited ? kGrey : kWaypointGreen);
    GetDebugPrimitives().AddTextEx(FormatString("prob = %f", entry.probability), position + hkvVec3(0, 0, 100), color);
    GetDebugPrimitives().AddTextEx(FormatString("time = %f", GetClock() - entry.lastSeen), position + hkvVec3(0, 0, 50),
                                   color);
  }
  if (aiwpm_showVisbilities)
    DrawPairs();
  // The markers grow from 8 for a plain waypoint through 12, 16 and 20 to 24 for the best rated
  // destination, so several of them on the same waypoint remain visible.
  if (const AIWaypoint* waypoint = FindWaypointBeforeCamera())
    DrawMarker(waypoint->GetPosition(), 12.0f, kYellow);
  if (g_MarkedWaypoint)
    DrawMarker(g_MarkedWaypoint->GetPosition(), 16.0f, kRed);
  const auto likeliest = std::ranges::max_element(m_Entries, {}, &Entry::probability);
  // Without a probability above 0 there is no likeliest waypoint, and max_element would just
  // return the first entry.
  if (likeliest != m_Entries.end() && likeliest->probability > 0.0f && IsBlinkingOn())
    DrawMarker(likeliest->waypoint->GetPosition(), 20.0f, kPaleBlue);
}

void AIWaypointMgr::DrawPairs() const
{
  for (int from = 0; from < GetWaypointCount(); ++from)
  {
    // Starting behind the first waypoint draws each pair once, which is enough because the tables
    // are symmetric. Four waypoints give 6 lines.
    for (int to = from + 1; to < GetWaypointCount(); ++to)
    {
      const hkvVec3 start = GetWaypoint(from)->GetPosition(), end = GetWaypoint(to)->GetPosition();
      GetDebugPrimitives().AddLine(start, end, CanSee(from, to) ? kWaypointGreen : kWaypointBlue);
      GetDebugPrimitives().AddTextEx(FormatString("%f", GetPathDistance(from, to)), (start + end) * 0.5f);
    }
  }
}

// Shows how the marked waypoint rates the others as next destination. Returns false if the threat may be at none of
// them.
bool AIWaypointMgr::ShowPathDistanceRatings(float duration)
{
  // Without a marked waypoint there is nothing to rate. That counts as success, so the console
  // command prints no warning.
  if (!g_MarkedWaypoint || !g_MarkedWaypoint->GetManager())
    return true;
  const AIWaypointMgr& manager = *g_MarkedWaypoint->GetManager();
  const int from = g_MarkedWaypoint->GetIndex();
  std::vector<int> candidates;
  float nearnessSum = 0.0f;
  for (int i = 0; i < manager.GetWaypointCount(); ++i)
  {
    // Candidates are picked by probability alone. Paths, occupied places and the exponent for
    // guards play no part here, so the best one can differ from the choice of
    // ChooseNextSearchWaypoint.
    if (i == from || manager.GetEntry(i).probability == 0.0f)
      continue;
    candidates.push_back(i);
    nearnessSum += manager.GetNearness(from, i);
  }
  // Past this point there is at least one candidate, so the sum is above 0 and the result of
  // max_element below can be dereferenced.
  if (candidates.empty())
    return false;

  const auto getPathProbability = [&](int i) { return manager.GetNearness(from, i) / nearnessSum; };
  // Path lengths of 100 and 400 give path shares of 0.8 and 0.2. With probabilities of 0.1 and 0.5
  // the overall ratings are 0.08 and 0.1, so the farther waypoint wins.
  const auto getOverall = [&](int i) { return manager.GetEntry(i).probability * getPathProbability(i); };
  for (const int i : candidates)
  {
    const hkvVec3& position = manager.GetWaypoint(i)->GetPosition();
    GetDebugPrimitives().AddTextEx(FormatString("path prob: %f", getPathProbability(i)), position + hkvVec3(0, 0, 100),
                                   GetProbabilityColor(getPathProbability(i)), duration);
    GetDebugPrimitives().AddTextEx(FormatString("overall: %f", getOverall(i)), position + hkvVec3(0, 0, 150),
                                   kDebugWhite, duration);
  }
  const int best = *std::ranges::max_element(candidates, {}, getOverall);
  if (getOverall(best) > 0.0f && IsBlinkingOn())
    DrawMarker(manager.GetWaypoint(best)->GetPosition(), 24.0f, kDebugWhite, duration);
  return true;
}

AIWaypoint* AIWaypointMgr::FindWaypointBeforeCamera() const
{
  const VisContextCamera_cl* camera = GetMainCamera();
  const auto getOffset = [&](const AIWaypoint& waypoint) { return waypoint.GetPosition() - camera->GetPosition(); };
  AIWaypoint* nearest = nullptr;
  for (const Entry& entry : m_Entries)
  {
    // A positive dot product means in front of the camera's plane, not within the picture: looking
    // along x, an offset of (5, -20, 0) gives 5 and counts. The nearest of these wins, not the one
    // closest to the centre of the view. The test for the camera must come first, as getOffset
    // dereferences it; without a camera the result is null.
    if (camera && camera->GetDirection().Dot(getOffset(*entry.waypoint)) > 0.0f &&
        (!nearest || getOffset(*entry.waypoint).GetLengthSquared() < getOffset(*nearest).GetLengthSquared()))
      nearest = entry.waypoint;
  }
  return nearest;
}

// Console

struct AIWaypointMgr::Console
{
  static void InitProbabilityDistribution(const ConsoleArgs&)
  {
    if (!g_MarkedWaypoint || !g_MarkedWaypoint->GetManager())
      return;
    // Unlike StartSearchAt, this leaves all the probability on the marked waypoint, so that each
    // step can be watched with AIWPM_DistributeProbability.
    g_MarkedWaypoint->GetManager()->InitProbabilityDistribution();
    g_MarkedWaypoint->GetManager()->SetProbability(*g_MarkedWaypoint.Get(), 1.0f);
  }

  static void DistributeProbability(const ConsoleArgs&)
  {
    if (g_MarkedWaypoint && g_MarkedWaypoint->GetManager())
      g_MarkedWaypoint->GetManager()->DistributeProbability(*g_MarkedWaypoint.Get());
  }

  static void ToggleMarkedWaypoint(const ConsoleArgs& args)
  {
    const AIWaypointMgr* manager = GetCurrent();
    AIWaypoint* waypoint = manager ? manager->FindWaypointBeforeCamera() : nullptr;
    if (!waypoint)
      return;
    // Must be compared before the mark changes, since the message depends on it. Choosing another
    // waypoint replaces the mark.
    const bool wasMarked = waypoint == g_MarkedWaypoint.Get();
    g_MarkedWaypoint = wasMarked ? nullptr : waypoint;
    DebugPrint(wasMarked ? "%s: unmarked the previously marked WP\n" : "%s: successfully marked a WP\n",
               args.GetString(0));
  }

  static void ShowRatings(const ConsoleArgs& args)
  {
    constexpr float kDefaultDuration = 5.0f;
    // Argument 0 is the name of the command, so a duration was given only if the count is above 1.
    if (!ShowPathDistanceRatings(args.GetCount() > 1 ? args.GetFloat(1) : kDefaultDuration))
      DebugWarning("%s: there are no waypoints with probability from the current waypoint\n", args.GetString(0));
  }

  // Commands that take two waypoints
  using PairHandler = void (*)(const AIWaypointMgr& manager, int from, int to, const char* command);
  static void AddPairCommand(const char* name, PairHandler handler)
  {
    // Does the checks that all pair commands share, so a handler gets a valid manager and two
    // valid indexes. The manager is looked up at each call because the current zone can change
    // after the registration.
    new ConsoleCommand(name, "", [handler](const ConsoleArgs& args) {
      const char* command = args.GetString(0);
      if (args.GetCount() < 3)
        return DebugPrint("usage: %s <waypoint index 1> <waypoint index 2>\n", command);
      const AIWaypointMgr* manager = GetCurrent();
      if (!manager)
        return DebugWarning("%s: no waypoint mgr in current zone\n", command);
      // GetWaypoint doesn't check its index, so both must be tested here. Without waypoints, no
      // index passes.
      const auto isIndex = [&](int index) { return index >= 0 && index < manager->GetWaypointCount(); };
      if (!isIndex(args.GetInt(1)) || !isIndex(args.GetInt(2)))
        return DebugWarning("%s: bad waypoint indexes given (must be within 0 .. %i)\n", command,
                            manager->GetWaypointCount() - 1);
      handler(*manager, args.GetInt(1), args.GetInt(2), command);
    });
  }

  static void DrawPair(const AIWaypointMgr& manager, int from, int to)
  {
    GetDebugPrimitives().AddLine(manager.GetWaypoint(from)->GetPosition(), manager.GetWaypoint(to)->GetPosition(),
                                 kDebugWhite, 1.0f);
  }

  static void ShowViewDistance(const AIWaypointMgr& manager, int from, int to, const char*)
  {
    // The distance is the straight line between the positions, but the line of sight comes from
    // the tables. A waypoint without a row there is reported as not visible.
    DebugPrint("view distance between waypoints #%i and #%i = %f\n", from, to,
               manager.GetWaypoint(from)->GetPosition().GetDistanceTo(manager.GetWaypoint(to)->GetPosition()));
    DebugPrint(manager.CanSee(from, to) ? "there IS a line-of-sight\n" : "there is NO a line-of-sight!\n");
    DrawPair(manager, from, to);
  }

  static void ShowPathDistance(const AIWaypointMgr& manager, int from, int to, const char*)
  {
    DebugPrint("path distance between waypoints #%i and #%i = %f\n", from, to, manager.GetPathDistance(from, to));
    DrawPair(manager, from, to);
  }

  static void DrawPath(const AIWaypointMgr& manager, int from, int to, const char* command)
  {
    constexpr float kSearchRadius = 500.0f, kDuration = 2.0f;
    std::vector<hkvVec3> points;
    float cost = 0.0f;
    // Searches the navigation mesh now instead of reading the tables, so the result can be
    // compared with that of AIWPM_PathDistance.
    if (!SearchNavMeshPath(manager.GetWaypoint(from)->GetPosition(), manager.GetWaypoint(to)->GetPosition(),
                           kSearchRadius, 1, &points, &cost, SearchConfig()))
      return DebugWarning("%s: there is no path between waypoint #%i and #%i", command, from, to);
    // Each point is joined to the one before it, so a path of fewer than two points draws nothing.
    for (size_t i = 1; i < points.size(); ++i)
      GetDebugPrimitives().AddLine(points[i - 1], points[i], kDebugWhite, kDuration);
    DebugPrint("path cost: %f\n", cost);
  }
};

void AIWaypointMgr::RegisterConsoleCommands()
{
  RegisterSearchVariables();
  new ConsoleBoolVariable(aiwpm_debugMostStuff, "aiwpm_debugMostStuff", "");
  new ConsoleBoolVariable(aiwpm_showVisbilities, "aiwpm_showVisbilities", "");
  new ConsoleCommand("AIWPM_InitProbabilityDistribution", "", Console::InitProbabilityDistribution);
  new ConsoleCommand("AIWPM_DistributeProbability", "", Console::DistributeProbability);
  new ConsoleCommand("AIWPM_ToggleMarkedWP", "", Console::ToggleMarkedWaypoint);
  new ConsoleCommand("AIWPM_ShowPathDistanceRatings", "", Console::ShowRatings);
  Console::AddPairCommand("AIWPM_ViewDistance", Console::ShowViewDistance);
  Console::AddPairCommand("AIWPM_PathDistance", Console::ShowPathDistance);
  Console::AddPairCommand("AIWPM_DrawPath", Console::DrawPath);
}

void AIWaypointMgr::Update()
{
  // The search doesn't advance here; it moves on only when DistributeProbability is called.
  if (aiwpm_debugMostStuff)
    DebugDraw();
}
