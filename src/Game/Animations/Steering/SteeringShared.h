#pragma once

#include "Engine/Scene/Path.h"

#include <span>
#include <vector>

// Shared by the files of the steerer only.

class VaelSteerer;

inline constexpr float kDefaultWalkSpeed = 140.0f;  // cm/s, of owners that are no characters
inline constexpr float kDefaultRunSpeed = 450.0f;
inline constexpr float kArrivalHeight = 100.0f;  // cm that a destination may lie above or below the owner
inline constexpr float kFixedSteeringStep = 1.0f / 60.0f;

extern std::vector<VaelSteerer*> g_EnabledSteerers;  // in the order in which they were enabled
extern bool g_ShowSteering;

struct SteeringProfiling
{
  int think, accelerations, avoidSteerers, avoidObstacles, followPath, move, setup, calculatePath;
};
const SteeringProfiling& GetSteeringProfiling();  // the first call registers the elements

VSmartPtr<VisPath_cl> MakeRuntimePath(std::span<const hkvVec3> points);  // straight segments; no part of the scene

// Searches the navigation mesh at once. Returns null when an end is far from the mesh or no way leads there.
VSmartPtr<VisPath_cl> CalculateApproachPath(const hkvVec3& start, const hkvVec3& goal);
