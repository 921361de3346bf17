#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <cstdint>
#include <vector>

class AICamperSpot;
class AICoverSpotLink;
class AIWaypoint;
class Cutscene;
class GrannyEntity;
class VisBaseEntity_cl;
class VisParticleEffect_cl;
class VisPathNode_cl;
class VisPath_cl;
struct AIContext;
struct AICoverSpot;
struct AILocationInfo;
struct AnimPlayRequest;

// Rays. These functions may be called from any thread and return true when nothing is in the way.

// The filter is a collision mask. The hit point may be null; it becomes the end point when nothing is hit. A debug
// duration of 0 or more draws the ray for so many seconds.
bool AITraceLine(const hkvVec3& start, const hkvVec3& end, hkvVec3* hit, uint32_t filter, float debugDuration = -1.0f);
// Traces to several heights of a standing body at the target, and returns true if one of them is free. The hit point
// may be null.
bool TraceLineAtBodyHeights(const hkvVec3& target, const hkvVec3& from, float height, hkvVec3* hit = nullptr);
// Tells how the body can be shot at from the cover spot: bit 1 is set for over the cover, bit 2 for leaning out beside
// it.
int AITraceToTargetBody(const AICoverSpot& spot, const hkvVec3& target, float height);

// Geometry
// May be called from any thread.
bool IsPointNearSegment(const hkvVec3& point, const hkvVec3& a, const hkvVec3& b, float maxDistance);
bool DoCapsulesOverlap(const GrannyEntity* a, const GrannyEntity* b);  // false when one is null or has no capsule
VisPathNode_cl* FindNearestPathNode(const hkvVec3& point, const VisPath_cl* path);  // null without nodes

// Prepares an animation whose root motion ends at the target. The guard is placed where that motion has to begin. The
// animation lasts at least the given time.
void BuildJumpAnimRequest(const AIContext& context, const hkvVec3& target, const char* animation, float seconds,
                          AnimPlayRequest& request);

// The ring that shows where a boss is going to strike. It replaces the last one; without a file, there is none.
void ShowThreatEffect(const AIContext& context, const VString& fileName, const hkvVec3& position, float scaling);
void RemoveThreatEffect(const AIContext& context);

bool IsAimingPrevented(const AIContext& context);  // true for a guard that hides behind its cover

// References of the AI in saved games. These functions read or write the current save stream. A referenced object that
// no longer exists is read as null. The places belong to the zone of the context.
void AISerializePath(VSmartPtr<VisPath_cl>& path);  // saves the positions of the path's nodes
void AISerializeLocation(const AIContext& context, AILocationInfo& location);
void AISerializeCoverSpotRef(const AIContext& context, AICoverSpotLink& spot);
void AISerializeCamperSpotRef(const AIContext& context, VWeakPtr<AICamperSpot>& spot);
void AISerializeWaypointRef(const AIContext& context, VWeakPtr<AIWaypoint>& waypoint);
void AISerializePillarClimbSpotIndex(const AIContext& context, int& index);
void AISerializeCutsceneRef(VSmartPtr<Cutscene>& cutscene);
void AISerializeEntityRefList(std::vector<VWeakPtr<VisBaseEntity_cl>>& entities);
void AISerializeThreatEffect(const AIContext& context);

void RegisterAIUtilCommands();
