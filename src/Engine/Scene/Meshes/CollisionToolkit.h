#pragma once

#include "Engine/Base/Math/Vector.h"

class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

struct VisTraceLineInfo_t
{
  hkvVec3 point;
  hkvVec3 normal;                             // points towards the start
  float fraction = 1.0f;                      // fraction of the way from start to end
  VisTypedEngineObject_cl* object = nullptr;  // a static mesh or an entity
};

// Ray tests against the rendered geometry, independent of the physics.
class VisCollisionToolkit_cl
{
public:
  // Returns true if nothing is hit. Static meshes are tested if their collision bitmask shares a bit with the mask, and
  // visible entities according to their trace accuracy; a box that contains the start is ignored. The flags parameter
  // is ignored.
  static bool TraceLine(const hkvVec3& start, const hkvVec3& end, const VisBaseEntity_cl* ignored = nullptr,
                        int mask = -1, int flags = 0, VisTraceLineInfo_t* firstHit = nullptr);
  static bool TraceStaticMeshes(const hkvVec3& start, const hkvVec3& end, VisTraceLineInfo_t& firstHit, int mask = -1);
};
