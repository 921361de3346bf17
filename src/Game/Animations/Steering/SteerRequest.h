#pragma once

#include "Engine/Scene/Path.h"

// The direction in which a path is walked. On a closed path, it decides whether the shared first and last node is a
// start or an end.
enum class SteerDirection : int32_t
{
  ByNodeOrder = 0,
  Forwards = 1,
  Backwards = 2
};

// One move of a steerer, along a piece of a path.
struct SteerRequest
{
  SteerRequest() = default;
  // Moves between two nodes of a path. The data of the end node contains the direction to face on arrival.
  SteerRequest(float speedFactor, VisPathNode_cl* startNode, VisPathNode_cl* endNode, SteerDirection direction);
  // Moves along the whole path, which was made for this move.
  SteerRequest(float speedFactor, VisPath_cl* path, const hkvVec3& facing);
  void SetPath(VisPath_cl* wholePath);  // the request leads from the first node to the last; null removes the nodes

  float speedFactor = 1.0f;             // factor on the owner's walk speed
  VisPathNode_cl* startNode = nullptr;  // null to start at the point of the path that is closest to the owner
  VisPathNode_cl* endNode = nullptr;    // required to start the request
  SteerDirection direction = SteerDirection::ByNodeOrder;
  hkvVec3 forwardFacing = hkvVec3::Unset();  // direction to face at the end after walking forwards
  hkvVec3 backwardFacing = hkvVec3::Unset();
  float brakeFactor = 1.5f;     // seconds before the end at which the owner begins to turn to that direction
  float arrivalRadius = 10.0f;  // horizontal distance in cm; smaller values than 10 count as 10
  bool handOver = false;        // the owner slides the last stretch and ends exactly at the destination
  VSmartPtr<VisPath_cl> path;   // keeps a path alive that was made for this request
};

bool IsInvalidPosition(const hkvVec3& position);  // true if a component is NaN or infinite
