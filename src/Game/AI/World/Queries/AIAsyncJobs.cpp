/*
 * Runs the guards' costly path searches and line traces as jobs. The constructors copy what they
 * need from the guard's context, Execute works on those copies and fills the result members, and
 * the owner reads them once the job is done. The base class enters a job in its zone's list of
 * pending jobs and takes it out again on cancellation or deletion, whichever comes first.
 */
#include "Game/AI/World/Queries/AIAsyncJobs.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static constexpr float kPathSearchRadius = 500.0f;

// The base

AIAsyncJob::AIAsyncJob(const AIContext& ai) : m_Zone(ai.zone ? &ai.zone->zone : nullptr)
{
  // The list maps the job to the frame in which it was created. A job of a guard without a zone
  // runs unlisted.
  if (m_Zone)
    m_Zone->m_PendingJobs[this] = VaelGame::Get()->GetFrameCounter();
}

AIAsyncJob::~AIAsyncJob()
{
  LeaveZone();
}

// Removes the job from its zone's list. A worker may delete a cancelled job, but that job has left the zone before.
void AIAsyncJob::LeaveZone()
{
  if (m_Zone)
    m_Zone->m_PendingJobs.erase(this);
  // Makes a second call harmless: after a cancellation, the destructor no longer touches the zone
  // or its list, whichever thread it runs on.
  m_Zone = nullptr;
}

// Line of fire

AIAsyncJob_CheckLineOfFireToThreat::AIAsyncJob_CheckLineOfFireToThreat(const AIContext& ai)
    : AIAsyncJob(ai),
      m_EyePosition(ai.sensor->GetEyePosition()),
      m_ThreatPosition(ai.knowledge->believedThreat.position),
      m_ThreatHeight(ai.knowledge->believedThreat.height),
      m_Number(ai.number)
{}

void AIAsyncJob_CheckLineOfFireToThreat::Execute()
{
  // The visible point is meaningful only if the trace succeeds.
  m_HasLineOfFire = TraceLineAtBodyHeights(m_ThreatPosition, m_EyePosition, m_ThreatHeight, &m_VisiblePoint);
}

VString AIAsyncJob_CheckLineOfFireToThreat::GetName() const
{
  return FormatString("AIAsyncJob_CheckLineOfFireToThreat [AI #%i]", m_Number);
}

// Bull-rush

AIAsyncJob_GetBullrushPath::AIAsyncJob_GetBullrushPath(const AIContext& ai, AIBullrushTargetType target)
    : AIAsyncJob(ai),
      m_Start(ai.enemy->GetPosition()),
      m_Target(ai.knowledge->believedThreat.position),
      m_Motion(ai.knowledge->believedThreat.motion),
      m_Number(ai.number)
{
  constexpr float kDistanceBeforeTerminal = 100.0f;
  const VisBaseEntity_cl* terminal = ai.knowledge->pickedTerminal.Get();
  // Without a picked terminal, the charge falls back to the threat's position and motion from the
  // initializer list.
  if (target != kAIBullrushTargetType_Terminal || !terminal)
    return;
  m_Target = terminal->GetPosition() - terminal->GetDirection() * kDistanceBeforeTerminal;
  // A terminal stands still; with no motion, Execute doesn't extend the line beyond the target.
  m_Motion = {};
}

static bool IsOnNavMesh(const hkvVec3& point)
{
  constexpr hkvVec3 kReach(0, 0, 100);
  const NavMeshContainer* mesh = GetSceneNavMesh();
  // Without a mesh no point counts as walkable, so a charge then ends exactly at its target.
  return mesh && mesh->intersect({point + kReach, point - kReach});
}

// Extends the charge beyond the target in steps along its horizontal motion, until the motion's
// length is covered or the next step would leave the mesh. A length of 25 allows steps at 0, 10
// and 20, so the line grows by up to 30 units. The part between start and target isn't tested.
void AIAsyncJob_GetBullrushPath::Execute()
{
  constexpr float kStepLength = 10.0f;
  const hkvVec3 motion(m_Motion.x, m_Motion.y, 0);
  const float length = motion.GetLength();
  const hkvVec3 step = motion.GetNormalized() * kStepLength;
  hkvVec3 end = m_Target;
  // The length is checked first because a zero motion has no direction to step in.
  for (float moved = 0.0f; length > 0.0f && moved <= length && IsOnNavMesh(end + step); moved += kStepLength)
    end += step;
  m_Path = {m_Start, end};
  // Set on every run, so a finished job has a path of exactly two points.
  m_IsReady = true;
}

VString AIAsyncJob_GetBullrushPath::GetName() const
{
  return FormatString("AIAsyncJob_GetBullrushPath [AI #%i]", m_Number);
}

// Anticipation

static hkvVec3 ChooseFarPosition(const AIContext& ai)
{
  const hkvVec3& position = ai.enemy->GetPosition();
  const AIWaypoint* waypoint = ai.zone ? ai.zone->waypoints->GetRandomFarWaypoint(position) : nullptr;
  // Without a zone or a far waypoint, a point 200 units ahead of the guard serves instead.
  return waypoint ? waypoint->GetPosition() : position + ai.enemy->GetDirection() * 200.0f;
}

AIAsyncJob_AnticipateThreatAppearancePos::AIAsyncJob_AnticipateThreatAppearancePos(const AIContext& ai,
                                                                                   bool fromRandomSearchWaypoint)
    : AIAsyncJob(ai),
      m_EyePosition(ai.sensor->GetEyePosition()),
      m_Start(ai.knowledge->moving ? ai.knowledge->moveDestination : ai.enemy->GetPosition()),
      m_Target(fromRandomSearchWaypoint ? ChooseFarPosition(ai) : ai.knowledge->believedThreat.position),
      m_ThreatHeight(ai.knowledge->believedThreat.height),
      m_Number(ai.number)
{}

void AIAsyncJob_AnticipateThreatAppearancePos::Execute()
{
  SearchNavMeshPath(m_Start, m_Target, kPathSearchRadius, 1, &m_Points, nullptr, SearchConfig());
  // Remains the result if the path has no points or its first point is already hidden.
  m_AppearancePosition = m_Target;
  hkvVec3 visiblePoint;  // on the body of somebody who stands at the point
  for (const hkvVec3& point : m_Points)
  {
    // Stops at the first hidden point, even if later ones are visible again. If points 0 to 2 are
    // visible, 3 is hidden and 4 is visible, the result lies on a body at point 2.
    if (!TraceLineAtBodyHeights(point, m_EyePosition, m_ThreatHeight, &visiblePoint))
      break;
    m_AppearancePosition = visiblePoint;
  }
  if (g_AIDebug.ai_debugAnticipateThreatAppearancePos)
    DebugDraw();
}

void AIAsyncJob_AnticipateThreatAppearancePos::DebugDraw() const
{
  constexpr VColorRef kGreen(0, 255, 0), kRed(255, 0, 0), kMagenta(255, 0, 255);
  constexpr float kDuration = 5.0f;  // seconds; about as long as a guard aims there
  for (size_t i = 0; i < m_Points.size(); ++i)
  {
    GetDebugPrimitives().AddPoint(m_Points[i], kGreen, kDuration);
    if (i > 0)
      GetDebugPrimitives().AddLine(m_Points[i - 1], m_Points[i], kRed, kDuration);
  }
  GetDebugPrimitives().AddObjectAABB(m_AppearancePosition, hkvVec3(8, 8, 8), kMagenta, false, kDuration);
}

VString AIAsyncJob_AnticipateThreatAppearancePos::GetName() const
{
  return FormatString("AIAsyncJob_AnticipateThreatAppearancePos [AI #%i]", m_Number);
}

// The nearest waypoint

AIAsyncJob_GetNearestWaypoint::AIAsyncJob_GetNearestWaypoint(const AIContext& ai,
                                                             const std::vector<AIWaypoint*>& waypoints)
    : AIAsyncJob(ai),
      m_Position(ai.enemy->GetPosition())
{
  // The positions are copied here because Execute may not dereference the weak pointers.
  for (AIWaypoint* waypoint : waypoints)
    m_Candidates.push_back({waypoint, waypoint->GetPosition()});
}

// No path is shorter than the straight line. So the search ends at the first candidate whose straight line is longer
// than the best path.
void AIAsyncJob_GetNearestWaypoint::Execute()
{
  const auto getDistance = [&](const Candidate& candidate) { return candidate.position.GetDistanceTo(m_Position); };
  // The early return below relies on this order. With straight distances of 300, 500 and 700 and
  // path costs of 900 and 600 for the first two, the third is never searched, since 700 exceeds
  // 600.
  std::ranges::stable_sort(m_Candidates, {}, getDistance);
  float bestCost = FLT_MAX;
  for (const Candidate& candidate : m_Candidates)
  {
    float cost = 0.0f;
    if (getDistance(candidate) > bestCost)
      return;
    if (!SearchNavMeshPath(m_Position, candidate.position, kPathSearchRadius, 0, nullptr, &cost, SearchConfig()) ||
        cost >= bestCost)
      continue;
    bestCost = cost;
    // Points into m_Candidates, so the list must not be sorted or changed after this. On equal
    // costs the earlier candidate stays.
    m_Nearest = &candidate;
  }
}

AIWaypoint* AIAsyncJob_GetNearestWaypoint::GetNearestWaypoint() const
{
  return m_Nearest ? m_Nearest->waypoint.Get() : nullptr;
}

// The way to the LKP area

AIAsyncJob_RequestPathToLKPArea::AIAsyncJob_RequestPathToLKPArea(const AIContext& ai, float areaRadius)
    : AIAsyncJob(ai),
      m_Snapshot(ai),
      m_AreaRadius(areaRadius),
      m_Number(ai.number)
{}

void AIAsyncJob_RequestPathToLKPArea::Execute()
{
  const hkvVec3& threat = m_Snapshot.m_ThreatPosition;
  m_HasPath = SearchNavMeshPath(m_Snapshot.m_Position, threat, kPathSearchRadius, 1, &m_Path, nullptr,
                                AvoidOthersSearchConfig(m_Snapshot));
  if (!m_HasPath)
    return;
  // Find the first point inside the area, or else the last point. From there, go back to a point where nobody else
  // stands.
  size_t end = 0;
  // With a radius of 500 and points at distances of 1200, 800, 450 and 100 from the threat, this
  // stops at index 2. Comparing end + 1 with the size also copes with an empty path.
  while (end + 1 < m_Path.size() && m_Path[end].GetDistanceTo(threat) > m_AreaRadius)
    ++end;
  // Index 0 is accepted without a test, as it is where the guard's own path begins.
  while (end > 0 && !m_Snapshot.IsSpaceFreeOfOthers(m_Path[end]))
    --end;
  // A single remaining point means that there is no way to walk; AIPathToLKPAreaRequest treats
  // that as a failure.
  m_Path.resize(end + 1);
  for (size_t i = 1; i < m_Path.size(); ++i)
    m_PathLength += m_Path[i].GetDistanceTo(m_Path[i - 1]);
}

VString AIAsyncJob_RequestPathToLKPArea::GetName() const
{
  return FormatString("AIAsyncJob_RequestPathToLKPArea [AI #%i]", m_Number);
}

// Lines through the geometry

void AIAsyncJob_TraceLinesAgainstGeometry::Execute()
{
  for (const Line& line : m_Lines)
  {
    Result result{line.start, line.end, line.end, false};
    result.isFree = AITraceLine(line.start, line.end, &result.reached, kCollisionMask_Geometry, m_DebugDuration);
    // Results keep the order of m_Lines, so the same index belongs to the same line.
    m_Results.push_back(result);
  }
}
