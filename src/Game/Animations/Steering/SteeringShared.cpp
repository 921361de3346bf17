/*
 * Keeps the list of enabled steerers and the debug switch, hands out the profiling ids, and turns
 * lists of points into paths. The search for an approach path blocks the calling thread until it
 * ends: it snaps both ends to the navigation mesh, searches, lowers the found points to the floor
 * and builds a path from them. A missing mesh, a refused request or a failed search all end in
 * null, so callers must test the result.
 */
#include "Game/Animations/Steering/SteeringShared.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Navigation/PathSearch.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Console/ConsoleRecord.h"

std::vector<VaelSteerer*> g_EnabledSteerers;
bool g_ShowSteering = false;

void RegisterSteeringConsole()
{
  new ConsoleBoolVariable(g_ShowSteering, "steerer_show",
                          "global switch to show or hide all steering debug informations");
}

static SteeringProfiling RegisterSteeringProfiling()
{
  // Reserves consecutive ids, one for each field of SteeringProfiling, so a new field also needs a
  // larger count here.
  const int first = VisProfiling_cl::AllocateElements(8);
  const SteeringProfiling ids{first, first + 1, first + 2, first + 3, first + 4, first + 5, first + 6, first + 7};
  VisProfiling_cl::AddGroup("Steering", {{"Steering (Think)", ids.think},
                                         {"calculate accelerations", ids.accelerations, ids.think},
                                         {"avoid other steerers", ids.avoidSteerers, ids.accelerations},
                                         {"avoid other steerers", ids.avoidObstacles, ids.accelerations},
                                         {"avoid other steerers", ids.followPath, ids.accelerations},
                                         {"move in direction", ids.move, ids.think},
                                         {"Steering (Setup)", ids.setup},
                                         {"Steering (Calculate Path)", ids.calculatePath}});
  return ids;
}

const SteeringProfiling& GetSteeringProfiling()
{
  static const SteeringProfiling kIds = RegisterSteeringProfiling();
  return kIds;
}

VSmartPtr<VisPath_cl> MakeRuntimePath(std::span<const hkvVec3> points)
{
  const VSmartPtr<VisPath_cl> path = new VisPath_cl;
  // By now the smart pointer holds a reference, which keeps the path alive for the caller.
  path->DisposeObject();
  for (const hkvVec3& point : points)
    path->AddPathNode(std::make_unique<VisPathNode_cl>(point));
  return path;
}

VSmartPtr<VisPath_cl> CalculateApproachPath(const hkvVec3& start, const hkvVec3& goal)
{
  constexpr float kStartRadius = 300.0f, kGoalRadius = 80.0f;  // largest distances in cm to the navigation mesh
  constexpr float kGoalTolerance = 3.0f;
  const VProfilingScope profiling(GetSteeringProfiling().calculatePath);
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh)
    return nullptr;

  SearchRequest request(mesh->searchNearestPoint(start, kStartRadius), mesh->searchNearestPoint(goal, kGoalRadius),
                        SearchConfig());
  const auto search = SubdivisionPathSearch(10.0f * mesh->GetHeightOffset(), *mesh).createInstance();
  if (!search->init(request))
    return nullptr;
  while (search->run())
    ;
  // The check for an empty path also protects front() and back() below.
  if (request.result != SearchResult::Found || request.path.empty())
    return nullptr;

  std::vector<hkvVec3> points;
  for (const SearchPathPoint& point : request.path)
    points.push_back(mesh->GetFloorBelow(point.position));
  points.front() = start;
  // Compares the snapped goal with the wanted one, ignoring height. At 2 cm the floor point stays,
  // at 50 cm the wanted goal replaces it.
  if (Flatten(request.goal.position - goal).GetLength() > kGoalTolerance)
    points.back() = goal;
  return MakeRuntimePath(points);
}
