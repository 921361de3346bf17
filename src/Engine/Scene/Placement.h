#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

// The transform and model that a level file gives an object.
struct VPlacement
{
  hkvVec3 position;
  hkvMat3 rotation;
  hkvVec3 scaling{1, 1, 1};  // along the object's own axes
  VString model;             // file name, "" for none
};
