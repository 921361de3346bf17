/*
 * Shows the way to the mission markers with a particle trace that runs along the path, and makes
 * the footprints of nearby enemies visible. Activate starts one path search per marker as a job;
 * Update polls the jobs and moves the trace along the paths that were found. m_iTracePoint is the
 * segment on which the trace runs, and -1 asks for a new start beside the avatar at the next
 * RunAlongPath.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static constexpr hkvVec3 kTraceHeight(0.0f, 0.0f, 20.0f);  // height above the path

ShadowPathSkill::ShadowPathSkill(SkillManager& manager)
    : Skill(manager, "shadow_path", &SkillPermissions::SkillShadowPath),
      m_EffectFile(LoadEffectFile("particles/part_traceline.xml"))
{
  m_bCancelable = true;
}

ShadowPathSkill::~ShadowPathSkill()
{
  m_PathJobs.clear();
}

void ShadowPathSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  m_fTimeLeft = kUntilStopped;
  m_bActive = true;
  StartSearches();
  FinishEffect(m_Trace);
  m_iTracePoint = -1;
}

// The searches start from where the avatar is now and are not repeated while the skill is active.
// Old jobs are dropped first, so that no path from an earlier activation is followed.
void ShadowPathSkill::StartSearches()
{
  constexpr float kSearchRadius = 500.0f;
  m_PathJobs.clear();
  if (!GetGUIIngame())
    return;
  for (const auto& [name, marker] : GetGUIIngame()->m_Marks.GetMissionMarkers())
  {
    m_PathJobs.emplace_back(
        name, StartJob(std::make_unique<SearchXaitPathJob>(m_Avatar.GetPosition(), marker.position, kSearchRadius)));
  }
}

void ShadowPathSkill::End()
{
  m_PathJobs.clear();
  for (Enemy& enemy : EnemyRange())
    enemy.SetFootprintsVisible(false);
  FinishEffect(m_Trace);
}

void ShadowPathSkill::Update(float seconds)
{
  Skill::Update(seconds);
  if (!m_bActive)
    return;
  for (const auto& [name, search] : m_PathJobs)
    if (search->IsDone() && search->IsFound())
      RunAlongPath(*search);
  ShowFootprints();
}

// The trace

void ShadowPathSkill::RunAlongPath(const SearchXaitPathJob& path)
{
  // Fraction of the view distance; the trace restarts when it is farther away from the avatar.
  constexpr float kReachShare = 0.02f;
  const std::vector<hkvVec3>& points = path.GetPoints();
  const int segmentCount = static_cast<int>(points.size()) - 1;
  const float longestWay = GetValue("view_distance");
  if (m_iTracePoint < 0)
    StartTrace(points);
  if (!m_Trace)
    return;
  float length = 0.0f;
  for (int i = 0; i < segmentCount && length <= longestWay; ++i)
  {
    length += path.GetSegmentLength(static_cast<size_t>(i) + 1);
    // The trace starts over when it has passed the last segment or is too far from the avatar.
    // With a view distance of 3000, that is beyond 60.
    if (m_iTracePoint >= segmentCount ||
        m_Trace->GetPosition().GetDistanceTo(m_Avatar.GetPosition()) > longestWay * kReachShare)
      m_iTracePoint = -1;
    if (m_iTracePoint == i)
      MoveTraceTowards(points[static_cast<size_t>(i) + 1]);
    // The path is shown only up to the view distance. With 3000 and segments of 2000, the sum
    // passes the limit at segment 1, so a trace on that segment or a later one starts over.
    if (length > longestWay && m_iTracePoint >= i)
      m_iTracePoint = -1;
  }
}

// Starts the trace at the path's point that is closest to the avatar.
void ShadowPathSkill::StartTrace(const std::vector<hkvVec3>& points)
{
  // The path must have at least one point, because the result is dereferenced. If point 4 is
  // nearest, the index becomes 3, since segment 3 leads to point 4; if point 0 is nearest, it
  // stays 0.
  const auto nearest = std::ranges::min_element(
      points, {}, [this](const hkvVec3& point) { return point.GetDistanceTo(m_Avatar.GetPosition()); });
  m_iTracePoint = std::max(static_cast<int>(nearest - points.begin()) - 1, 0);
  FinishEffect(m_Trace);
  m_Trace = StartEffectAt(m_EffectFile, *nearest + kTraceHeight);
}

void ShadowPathSkill::MoveTraceTowards(const hkvVec3& point)
{
  const float step = Vision::GetTimer()->GetTimeDifference() * m_fTraceSpeed;
  const hkvVec3 way = point + kTraceHeight - m_Trace->GetPosition();
  // This step reaches the point, so the trace heads for the next one from now on.
  if (step > way.GetLength())
    ++m_iTracePoint;
  m_Trace->IncPosition(way.GetNormalized() * step);
}

// Only switches footprints on; End switches them off for all enemies.
void ShadowPathSkill::ShowFootprints() const
{
  constexpr float kReach = 2500.0f;
  for (Enemy& enemy : EnemyRange())
  {
    if (enemy.GetPosition().GetDistanceTo(m_Avatar.GetPosition()) > kReach)
      continue;
    enemy.RemoveExpiredFootprints();
    enemy.SetFootprintsVisible(true);
  }
}
