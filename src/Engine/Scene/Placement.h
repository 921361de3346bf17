#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

// Where a level's file puts an object, and by which model it is seen.
struct VPlacement
{
  hkvVec3 position;
  hkvMat3 rotation;
  hkvVec3 scaling{1, 1, 1};  // along its own axes
  VString model;             // file name, "" for none
};
