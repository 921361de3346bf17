#pragma once

#include "Engine/Scene/Path.h"

#include <span>
#include <vector>

// Declarations that only the files of the steerer share.

class VaelSteerer;

inline constexpr float kDefaultWalkSpeed = 140.0f;  // cm/s; used for owners that are no characters
inline constexpr float kDefaultRunSpeed = 450.0f;
// Largest height difference in cm between the owner and its destination.
inline constexpr float kArrivalHeight = 100.0f;
inline constexpr float kFixedSteeringStep = 1.0f / 60.0f;

extern std::vector<VaelSteerer*> g_EnabledSteerers;  // in the order in which they were enabled
extern bool g_ShowSteering;

struct SteeringProfiling
{
  int think, accelerations, avoidSteerers, avoidObstacles, followPath, move, setup, calculatePath;
};
const SteeringProfiling& GetSteeringProfiling();  // the first call registers the elements

// Consists of straight segments and is not added to the scene.
VSmartPtr<VisPath_cl> MakeRuntimePath(std::span<const hkvVec3> points);

// Searches a path on the navigation mesh, on the calling thread. Returns null if start or goal is far from the mesh, or
// if there is no path.
VSmartPtr<VisPath_cl> CalculateApproachPath(const hkvVec3& start, const hkvVec3& goal);
