#pragma once

#include "Engine/Scene/Path.h"

// Which way round a path is walked. It decides where a closed path's first and last node meet.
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
  // Between two nodes of a path. The end node's data says where to face on arrival.
  SteerRequest(float speedFactor, VisPathNode_cl* startNode, VisPathNode_cl* endNode, SteerDirection direction);
  // Along the whole of a path that was made for this move.
  SteerRequest(float speedFactor, VisPath_cl* path, const hkvVec3& facing);
  void SetPath(VisPath_cl* wholePath);  // from its first node to its last; null: no nodes

  float speedFactor = 1.0f;             // times the owner's walk speed
  VisPathNode_cl* startNode = nullptr;  // null: from the point of the path that is closest to the owner
  VisPathNode_cl* endNode = nullptr;    // a request without one can't start
  SteerDirection direction = SteerDirection::ByNodeOrder;
  hkvVec3 forwardFacing = hkvVec3::Unset();  // the direction to face at the end, after walking forwards
  hkvVec3 backwardFacing = hkvVec3::Unset();
  float brakeFactor = 1.5f;     // seconds before the end at which the owner starts to face that way
  float arrivalRadius = 10.0f;  // cm, horizontal; at least 10 count
  bool handOver = false;        // the owner slides the last stretch by itself and ends exactly at the destination
  VSmartPtr<VisPath_cl> path;   // keeps a path that was made for this request alive
};

bool IsInvalidPosition(const hkvVec3& position);  // a component is NaN or infinite
