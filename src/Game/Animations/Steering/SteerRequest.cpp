/*
 * Fills a steering request from two nodes or from a whole path. With two nodes, the facings come
 * from the data of the end node; with a whole path, the caller's facing serves for both
 * directions.
 */
#include "Game/Animations/Steering/SteerRequest.h"

#include "Game/Entities/VaelPath.h"

SteerRequest::SteerRequest(float speedFactor, VisPathNode_cl* startNode, VisPathNode_cl* endNode,
                           SteerDirection direction)
    : speedFactor(speedFactor),
      startNode(startNode),
      endNode(endNode),
      direction(direction)
{
  if (const VaelPathNodeData* data = endNode ? VaelPath::GetNodeData(*endNode) : nullptr)
  {
    forwardFacing = data->m_FirstPosition;
    backwardFacing = data->m_SecondPosition;
  }
}

SteerRequest::SteerRequest(float speedFactor, VisPath_cl* path, const hkvVec3& facing)
    : speedFactor(speedFactor),
      direction(SteerDirection::Forwards),
      forwardFacing(facing),
      backwardFacing(facing),
      brakeFactor(0.5f)
{
  // The smart pointer set here keeps the path alive for the raw node pointers.
  SetPath(path);
}

void SteerRequest::SetPath(VisPath_cl* wholePath)
{
  path = wholePath;
  startNode = path ? path->GetPathNode(0) : nullptr;
  endNode = path ? path->GetPathNode(path->GetPathNodeCount() - 1) : nullptr;
}

bool IsInvalidPosition(const hkvVec3& position)
{
  return !position.IsValid();
}
