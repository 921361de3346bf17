#pragma once

#include "Engine/Base/Math/Vector.h"

class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

struct VisTraceLineInfo_t
{
  hkvVec3 point;
  hkvVec3 normal;                             // towards the start
  float fraction = 1.0f;                      // of the way from start to end
  VisTypedEngineObject_cl* object = nullptr;  // a static mesh or an entity
};

// Questions to the geometry that is seen, without the physics.
class VisCollisionToolkit_cl
{
public:
  // True when the way is free. Static meshes count unless their collision bitmask shares no bit with the mask, visible
  // entities by their trace accuracy; a box doesn't count when the line starts inside. The second word has no effect.
  static bool TraceLine(const hkvVec3& start, const hkvVec3& end, const VisBaseEntity_cl* ignored = nullptr,
                        int mask = -1, int flags = 0, VisTraceLineInfo_t* firstHit = nullptr);
  static bool TraceStaticMeshes(const hkvVec3& start, const hkvVec3& end, VisTraceLineInfo_t& firstHit, int mask = -1);
};
