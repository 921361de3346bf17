#pragma once

#include "Engine/Navigation/PathSearch.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"

#include <cfloat>

class VisPath_cl;

// Moves the point onto the navigation mesh below it. Returns false and leaves the point unchanged if there is none.
bool SnapToNavMeshGround(hkvVec3& point);

// Searches a path on the calling thread, between the mesh points that lie within the radius of start and goal. Appends
// the points of the path, which lie the mesh's height offset above the ground; with a path detail of 0, only the two
// ends. Points and cost may be null. They stay unchanged when there is no path.
bool SearchNavMeshPath(const hkvVec3& start, const hkvVec3& goal, float searchRadius, int pathDetail,
                       std::vector<hkvVec3>* points, float* cost, const SearchConfig& config);

VSmartPtr<VisPath_cl> CreateVisPath(
    const std::vector<hkvVec3>& points);  // main thread only; the path is not added to the scene

// Searches a path on a worker thread. Read the results once the job is done.
class SearchXaitPathJob : public XaitAsyncTask
{
public:
  // Without a configuration, it searches the shortest path.
  SearchXaitPathJob(const hkvVec3& start, const hkvVec3& goal, float searchRadius,
                    std::unique_ptr<SearchConfig> config = nullptr);

  // Creates a job that has found this path already, or no path if there are no points.
  explicit SearchXaitPathJob(std::vector<hkvVec3> points);
  void Execute() override;
  bool IsHighPriority() const override { return true; }
  VString GetName() const override { return "SearchXaitPathJob"; }

  // Results
  bool IsFound() const { return m_IsFound; }
  const std::vector<hkvVec3>& GetPoints() const { return m_Points; }
  float GetSegmentLength(size_t point) const;  // the distance from the point before it; 0 for the first
  float GetPathCost() const { return m_PathCost; }
  VSmartPtr<VisPath_cl> CreateVisPath() const;

private:
  std::unique_ptr<SearchConfig> m_Config;
  hkvVec3 m_Start;
  hkvVec3 m_Goal;
  float m_SearchRadius = 0.0f;
  bool m_IsSearchNeeded = true;
  int m_PathDetail = 1;
  std::vector<hkvVec3> m_Points;
  bool m_IsFound = false;
  float m_PathCost = FLT_MAX;
};
