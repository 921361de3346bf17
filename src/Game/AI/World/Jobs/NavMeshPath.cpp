/*
 * Searches paths on the scene's navigation mesh, on the calling thread or inside a job for a
 * worker thread. The job hands its stored start, goal and configuration to the same search
 * function and keeps the points and cost for its owner. A job built from known points skips the
 * search.
 */
#include "Game/AI/World/Jobs/NavMeshPath.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Scene/Path.h"

bool SnapToNavMeshGround(hkvVec3& point)
{
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh)
    return false;
  // Starts higher, by 20 units for a height offset of 10, so that a point slightly below the
  // surface can still find the ground.
  hkvVec3 ground = point + hkvVec3(0, 0, 2.0f * mesh->GetHeightOffset());
  if (!mesh->setToGroundHeight(ground))
    return false;
  point = ground;
  return true;
}

static void AppendPathPoints(const std::vector<SearchPathPoint>& path, std::vector<hkvVec3>& points)
{
  // The path must not be empty. Adding its first point up front makes back() valid, and the loop
  // drops repeats in a row: A, A, B, B, A becomes A, B, A.
  points.push_back(path.front().position);
  for (const SearchPathPoint& point : path)
  {
    if (point.position != points.back())
      points.push_back(point.position);
  }
}

bool SearchNavMeshPath(const hkvVec3& start, const hkvVec3& goal, float searchRadius, int pathDetail,
                       std::vector<hkvVec3>* points, float* cost, const SearchConfig& config)
{
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh)
    return false;
  SearchRequest request(mesh->searchNearestPoint(start, searchRadius), mesh->searchNearestPoint(goal, searchRadius),
                        config);
  request.pathDetail = pathDetail;
  const auto search = SubdivisionPathSearch(10.0f * mesh->GetHeightOffset(), *mesh).createInstance();
  if (!search->init(request))
    return false;
  while (search->run())
  {}
  if (request.result == SearchResult::NoPath)
    return false;
  if (points)
    AppendPathPoints(request.path, *points);
  if (cost)
    *cost = request.path.back().cost;
  return true;
}

SearchXaitPathJob::SearchXaitPathJob(const hkvVec3& start, const hkvVec3& goal, float searchRadius,
                                     std::unique_ptr<SearchConfig> config)
    : m_Config(config ? std::move(config) : std::make_unique<SearchConfig>()),
      m_Start(start),
      m_Goal(goal),
      m_SearchRadius(searchRadius)
{}

// m_IsFound reads the member, not the moved-from parameter, and so depends on m_Points being
// declared before it. m_Config stays null, which works only because Execute returns early.
SearchXaitPathJob::SearchXaitPathJob(std::vector<hkvVec3> points)
    : m_IsSearchNeeded(false),
      m_Points(std::move(points)),
      m_IsFound(!m_Points.empty())
{}

void SearchXaitPathJob::Execute()
{
  if (!m_IsSearchNeeded)
    return;
  m_IsFound = SearchNavMeshPath(m_Start, m_Goal, m_SearchRadius, m_PathDetail, &m_Points, &m_PathCost, *m_Config);
  m_Config = nullptr;
}

float SearchXaitPathJob::GetSegmentLength(size_t point) const
{
  return point > 0 ? m_Points[point].GetDistanceTo(m_Points[point - 1]) : 0.0f;
}

VSmartPtr<VisPath_cl> SearchXaitPathJob::CreateVisPath() const
{
  return ::CreateVisPath(m_Points);
}

VSmartPtr<VisPath_cl> CreateVisPath(const std::vector<hkvVec3>& points)
{
  const VSmartPtr<VisPath_cl> path = new VisPath_cl;
  path->DisposeObject();
  for (const hkvVec3& point : points)
    path->AddPathNode(std::make_unique<VisPathNode_cl>(point));
  return path;
}
