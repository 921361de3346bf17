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

// Rays, from any thread. True when nothing is in the way.

// The filter is a collision mask. The hit point may be null; without a hit it becomes the end. A debug duration of 0 or
// more draws the ray for so many seconds.
bool AITraceLine(const hkvVec3& start, const hkvVec3& end, hkvVec3* hit, uint32_t filter, float debugDuration = -1.0f);
// Tries several heights of a body of the given height that stands at the target. The hit point may be null.
bool TraceLineAtBodyHeights(const hkvVec3& target, const hkvVec3& from, float height, hkvVec3* hit = nullptr);
// From where at the cover spot the body can be shot at: bit 1 over the cover, bit 2 leaning out beside it.
int AITraceToTargetBody(const AICoverSpot& spot, const hkvVec3& target, float height);

// Geometry
bool IsPointNearSegment(const hkvVec3& point, const hkvVec3& a, const hkvVec3& b, float maxDistance);  // any thread
bool DoCapsulesOverlap(const GrannyEntity* a, const GrannyEntity* b);  // false when one is null or has no capsule
VisPathNode_cl* FindNearestPathNode(const hkvVec3& point, const VisPath_cl* path);  // null without nodes

// Prepares an animation whose own motion ends at the target. It starts where that motion would have to begin, and lasts
// at least the given time.
void BuildJumpAnimRequest(const AIContext& context, const hkvVec3& target, const char* animation, float seconds,
                          AnimPlayRequest& request);

bool IsAimingPrevented(const AIContext& context);  // a guard behind its cover does not aim

// References of the AI in saved games, which read or write the current save stream. One that is gone reads as none. The
// context's zone is the one that owns the places.
void AISerializePath(VSmartPtr<VisPath_cl>& path);  // the positions of its nodes
void AISerializeLocation(const AIContext& context, AILocationInfo& location);
void AISerializeCoverSpotRef(const AIContext& context, AICoverSpotLink& spot);
void AISerializeCamperSpotRef(const AIContext& context, VWeakPtr<AICamperSpot>& spot);
void AISerializeWaypointRef(const AIContext& context, VWeakPtr<AIWaypoint>& waypoint);
void AISerializePillarClimbSpotIndex(const AIContext& context, int& index);
void AISerializeCutsceneRef(VSmartPtr<Cutscene>& cutscene);
void AISerializeEntityRefList(std::vector<VWeakPtr<VisBaseEntity_cl>>& entities);
void AISerializeParticleEffectRef(VSmartPtr<VisParticleEffect_cl>& effect);

void RegisterAIUtilCommands();
