/*
 * Helpers that the guards' AI shares: ray tests, geometry, jump requests, the threat effect and
 * the saving of AI state. The ray tests build on AITraceLine, which can also draw what it found.
 * The AISerialize functions serve both reading and writing, so the order of their exchanges is the
 * layout of the saved game and must be the same in both directions. References to spots and
 * waypoints are saved as IDs and found again through the guard's zone, so without a zone they come
 * back as null.
 */
#include "Game/AI/AIUtil.h"

#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <utility>

static constexpr VColorRef kFreeRay{0, 255, 0};
static constexpr VColorRef kBlockedRay{255, 0, 0};

// Rays

bool AITraceLine(const hkvVec3& start, const hkvVec3& end, hkvVec3* hit, uint32_t filter, float debugDuration)
{
  WeaponLaserRaycast ray;
  ray.Aim(start, end);
  vPhysXModule::Get()->PerformRaycast(&ray, filter);
  // Without a hit this is the end of the line, so the caller gets a usable point in either case.
  const hkvVec3 reached = ray.m_HasHit ? ray.m_Hit.point : end;
  if (hit)
    *hit = reached;
  // A negative duration means no drawing; 0 still draws.
  if (debugDuration >= 0.0f)
  {
    DebugPrimitiveManager& shapes = GetDebugPrimitives();
    shapes.AddLine(start, reached, kFreeRay, debugDuration);
    if (ray.m_HasHit)
    {
      // The line is green as far as the ray came and red from there to the intended end.
      shapes.AddPoint(reached, kBlockedRay, debugDuration);
      shapes.AddLine(reached, end, kBlockedRay, debugDuration);
    }
  }
  // True means that the way is free, not that something was hit.
  return !ray.m_HasHit;
}

// True as soon as one of six points on the body can be reached. For a height of 180 the rays end
// at 108, 72, 144, 36, 180 and 0 above the target, so the middle of the body is tried before head
// and feet. If all are blocked, hit holds the result of the last ray, the one to the feet. The
// target comes before the start here, unlike in AITraceLine.
bool TraceLineAtBodyHeights(const hkvVec3& target, const hkvVec3& from, float height, hkvVec3* hit)
{
  for (const float share : {0.6f, 0.4f, 0.8f, 0.2f, 1.0f, 0.0f})
    if (AITraceLine(from, target + hkvVec3(0.0f, 0.0f, share * height), hit, kCollisionMask_Geometry))
      return true;
  return false;
}

// Returns the ways in which a guard at this spot can reach the target with a free line, as bits: 2
// for leaning out at the side, 1 for the second position of a low cover, 3 for both and 0 for
// none.
int AITraceToTargetBody(const AICoverSpot& spot, const hkvVec3& target, float height)
{
  constexpr float kWidestAngle = 135.0f;  // degrees between the directions to the target and away from the cover
  constexpr float kShoulderHeight = 133.0f;
  constexpr float kLeanLeft = 43.0f;
  constexpr float kLeanRight = 89.0f;
  constexpr float kOverCover = 50.0f;

  // A target straight through the cover is at 180 degrees, so only targets within 45 degrees of
  // that line go on. One at 90 degrees, beside the cover, is given up before any ray is cast.
  if ((target - spot.position).GetAngleBetween(spot.direction) < kWidestAngle)
    return 0;

  const hkvVec3 shoulder = spot.position + hkvVec3(0.0f, 0.0f, kShoulderHeight);
  int usableSides = 0;
  if (spot.side != kAICoverSide_NoStepOut)
  {
    // Each side other than left uses the longer lean; spots without a step out never get here.
    const float lean = spot.side == kAICoverSide_Left ? kLeanLeft : kLeanRight;
    if (TraceLineAtBodyHeights(target, shoulder + spot.stepOut * lean, height))
      usableSides |= 2;
  }
  // Turns the direction by a quarter circle around the vertical axis: (1, 0, 0) becomes (0, 1, 0).
  // The rays then start 50 units to that side, still at shoulder height.
  const hkvVec3 besideShoulder = shoulder + hkvVec3(-spot.direction.y, spot.direction.x, 0.0f) * kOverCover;
  if (spot.IsLow() && TraceLineAtBodyHeights(target, besideShoulder, height))
    usableSides |= 1;
  return usableSides;
}

// Geometry

bool IsPointNearSegment(const hkvVec3& point, const hkvVec3& a, const hkvVec3& b, float maxDistance)
{
  const hkvVec3 segment = b - a;
  const float squaredLength = segment.GetLengthSquared();
  // Share is where the point falls along the segment, 0 at a and 1 at b. With a at x = 0, b at x =
  // 10 and the point (4, 3, 0) it is 40 / 100 = 0.4, and the distance is 3. A segment without
  // length gives 0, which leaves the distance to a and avoids a division by zero.
  const float share = squaredLength > 0.0f ? (point - a).Dot(segment) / squaredLength : 0.0f;
  // Points beyond either end fail even when they are close: x = 11 in the example gives 1.1.
  return share >= 0.0f && share <= 1.0f && point.GetDistanceTo(a + segment * share) <= maxDistance;
}

// Treats both capsules as upright cylinders: their height ranges must meet and their circles must
// meet when seen from above. Mere touching counts. False if either entity or its controller is
// missing.
bool DoCapsulesOverlap(const GrannyEntity* a, const GrannyEntity* b)
{
  const vPhysXCharacterController* capsuleA = a ? a->GetController() : nullptr;
  const vPhysXCharacterController* capsuleB = b ? b->GetController() : nullptr;
  if (!capsuleA || !capsuleB)
    return false;
  const auto getTop = [](const GrannyEntity& entity, const vPhysXCharacterController& capsule) {
    // The position is the lowest point, and the capsule height leaves out the two round ends.
    // Height 100 with radius 40 reaches 180 above the position.
    return entity.GetPosition().z + capsule.GetCapsuleHeight() + 2.0f * capsule.GetCapsuleRadius();
  };
  const hkvVec3 offset = a->GetPosition() - b->GetPosition();
  return getTop(*a, *capsuleA) >= b->GetPosition().z && getTop(*b, *capsuleB) >= a->GetPosition().z &&
         Flatten(offset).GetLength() <= capsuleA->GetCapsuleRadius() + capsuleB->GetCapsuleRadius();
}

VisPathNode_cl* FindNearestPathNode(const hkvVec3& point, const VisPath_cl* path)
{
  // Stays null for a missing path or one without nodes, so callers must expect null.
  VisPathNode_cl* nearest = nullptr;
  // The last node of a closed path repeats the first.
  const int count = path ? path->GetPathNodeCount() - (path->IsClosed() ? 1 : 0) : 0;
  for (int i = 0; i < count; ++i)
  {
    VisPathNode_cl* node = path->GetPathNode(i);
    // Strictly less, so the earlier of two equally distant nodes is kept.
    if (!nearest || node->GetPosition().GetDistanceTo(point) < nearest->GetPosition().GetDistanceTo(point))
      nearest = node;
  }
  return nearest;
}

// Fills the request so that the animation's own movement ends at the target. The guard is aligned
// to a start point on the line to the target, and the animation covers the rest.
void BuildJumpAnimRequest(const AIContext& context, const hkvVec3& target, const char* animation, float seconds,
                          AnimPlayRequest& request)
{
  const Enemy& enemy = *context.enemy;
  const hkvVec3 direction = (target - enemy.GetPosition()).GetNormalized();
  const hkvVec3 ahead = Flatten(direction).GetNormalized();
  hkvVec3 displacement = ahead;
  hkvVec3 endDirection = ahead;
  enemy.GetAnimationDisplacement(animation, displacement, endDirection);
  // The flat distance that the animation does not cover by itself. If the target is 500 away and
  // the animation moves 300, the start point lies 200 ahead; if the animation moves farther than
  // the target, the value is negative and the start point lies behind the guard.
  const float surplus = Flatten(target - enemy.GetPosition()).GetLength() - Flatten(displacement).GetLength();

  request = AnimPlayRequest(animation);
  // This is where the jump begins, not where it lands. The target itself goes into the request
  // only through the direction.
  request.m_vTargetPosition = enemy.GetPosition() + ahead * surplus;
  request.m_vTargetDirection = direction;
  // Zero or a negative time spreads the alignment over the whole animation.
  request.m_fAlignTime = seconds > 0.0f ? seconds : GetAnimationDuration(animation);
  request.m_AlignFromStart = true;
  if (!g_AIDebug.ai_debugCutsceneAnimationConfig)
    return;
  constexpr float kSeconds = 10.0f;
  const hkvVec3 halfSize(8.0f, 8.0f, 8.0f);
  GetDebugPrimitives().AddAABB(target - halfSize, target + halfSize, kFreeRay, kSeconds);
  GetDebugPrimitives().AddLine(request.m_vTargetPosition, request.m_vTargetPosition + direction * 100.0f, kFreeRay,
                               kSeconds);
}

void ShowThreatEffect(const AIContext& context, const VString& fileName, const hkvVec3& position, float scaling)
{
  // Removing the old effect first leaves a guard with one threat effect at most. It also means
  // that an empty file name simply removes the effect.
  RemoveThreatEffect(context);
  VisParticleEffect_cl* effect =
      fileName.IsEmpty() ? nullptr : VStartParticleEffect(fileName.AsChar(), position, {}, scaling);
  if (!effect)
    return;
  context.knowledge->threatParticleEffect = effect;
  // The zone lists the effect as well, so RemoveThreatEffect has to take it out of both places.
  if (context.zone)
    context.zone->particleEffects.emplace_back(effect);
}

void RemoveThreatEffect(const AIContext& context)
{
  // The local pointer keeps the effect alive. Otherwise erasing it from the zone could drop the
  // last reference before it is hidden and finished below.
  const VSmartPtr<VisParticleEffect_cl> effect = std::exchange(context.knowledge->threatParticleEffect, nullptr);
  if (!effect)
    return;
  if (context.zone)
    std::erase(context.zone->particleEffects, effect);
  effect->SetVisible(false);
  effect->SetFinished();
}

// Saved games

// Reads or writes a reference to an object as its unique ID; 0 stands for null.
static int64_t ExchangeUniqueID(const VisTypedEngineObject_cl* object)
{
  int64_t id = object ? object->GetUniqueID() : 0;
  GetSaveStream()->Exchange(id);
  return id;
}

// A stop request always prevents aiming, and without a cover spot nothing else does. In cover, a
// guard cannot aim while he is moving into the lean, nor while leaned in, unless the cover is low
// and he neither sneaks nor is about to.
bool IsAimingPrevented(const AIContext& context)
{
  const AILocationInfo& location = context.knowledge->location;
  const Enemy& enemy = *context.enemy;
  if (context.knowledge->stopAimRequest)
    return true;
  if (!location.coverSpot)
    return false;
  return location.transitioningToLeanedIn ||
         (enemy.IsCoverLeanInActive() &&
          (!location.coverSpot->IsLow() || location.transitioningToSneak || enemy.IsSneaking()));
}

void AISerializePath(VSmartPtr<VisPath_cl>& path)
{
  // Tells a missing path from a path without nodes, which has a count of 0.
  constexpr int32_t kNoPath = -1;
  VaelSaveGame& stream = *GetSaveStream();
  int32_t count = path ? path->GetPathNodeCount() : kNoPath;
  stream.Exchange(count);
  if (stream.IsWriting())
  {
    for (int i = 0; i < count; ++i)
    {
      hkvVec3 position = path->GetPathNode(i)->GetPosition();
      stream.Exchange(position);
    }
    return;
  }
  path = count == kNoPath ? nullptr : CreateVisPath({});
  // The overrun test ends the loop when the data runs out before the saved count is reached.
  for (int i = 0; i < count && !stream.HasOverrun(); ++i)
  {
    hkvVec3 position;
    stream.Exchange(position);
    path->AddPathNode(std::make_unique<VisPathNode_cl>(position));
  }
}

void AISerializeCoverSpotRef(const AIContext& context, AICoverSpotLink& spot)
{
  const AICover* cover = spot ? spot->cover : nullptr;
  const int64_t id = ExchangeUniqueID(cover ? &cover->GetObject() : nullptr);
  // A spot is saved as the ID of its cover and its index there. Both are exchanged before the
  // return below, even for no spot, so that the stream stays in step.
  int32_t index = cover ? cover->GetSpotIndex(spot.Get()) : -1;
  SaveGameExchangeInt(index);
  if (GetSaveStream()->IsWriting())
    return;
  // From here the stream is being read, and the variable is reused for the cover that the ID
  // names. An ID of 0, a missing zone or an unknown cover clears the link.
  cover = id != 0 && context.zone ? context.zone->covers->FindCoverByUniqueID(id) : nullptr;
  spot = cover ? cover->GetSpot(index) : nullptr;
}

void AISerializeCamperSpotRef(const AIContext& context, VWeakPtr<AICamperSpot>& spot)
{
  const int64_t id = ExchangeUniqueID(spot.Get());
  if (GetSaveStream()->IsWriting())
    return;
  // Only the spot's own ID is saved, so the box that holds it has to be found first.
  const AICamperBox* box = id != 0 && context.zone ? context.zone->camperBoxes->FindBoxOfSpot(id) : nullptr;
  spot = box ? AICamperBoxMgr::FindSpotInBox(*box, id) : nullptr;
}

void AISerializeWaypointRef(const AIContext& context, VWeakPtr<AIWaypoint>& waypoint)
{
  const int64_t id = ExchangeUniqueID(waypoint.Get());
  if (!GetSaveStream()->IsWriting())
    waypoint = id != 0 && context.zone ? context.zone->waypoints->FindWaypointByUniqueID(id) : nullptr;
}

void AISerializePillarClimbSpotIndex(const AIContext& context, int& index)
{
  SaveGameExchangeInt(index);
  const int count = context.zone ? static_cast<int>(context.zone->pillarArena.pillars.size()) : 0;
  // Applies after writing as well as after reading. With 4 pillars the indices 0 to 3 stay and 4
  // becomes -1; without a zone the count is 0, so each index becomes -1.
  if (index < 0 || index >= count)
    index = -1;
}

void AISerializeLocation(const AIContext& context, AILocationInfo& location)
{
  AISerializeCoverSpotRef(context, location.coverSpot);
  SaveGameExchangeInt(location.coverUsageFlags);
  SaveGameExchangeBool(location.transitioningToLeanedIn);
  SaveGameExchangeBool(location.transitioningToSneak);
  AISerializeCamperSpotRef(context, location.camperSpot);
  AISerializeWaypointRef(context, location.searchWaypoint);
  AISerializePillarClimbSpotIndex(context, location.pillarClimbSpot);
}

void AISerializeEntityRefList(std::vector<VWeakPtr<VisBaseEntity_cl>>& entities)
{
  ExchangeEntityWeakRefs(*GetSaveStream(), entities);
}

void AISerializeCutsceneRef(VSmartPtr<Cutscene>& cutscene)
{
  if (GetSaveStream()->IsWriting())
    WriteObjectReferenceString(cutscene);
  else
    cutscene = VCast<Cutscene>(ReadObjectReferenceString());
}

// Saves what makes the effect again, because an effect that the game has made has no reference.
void AISerializeThreatEffect(const AIContext& context)
{
  const VisParticleEffect_cl* effect = context.knowledge->threatParticleEffect;
  // A finished effect is saved like none, with an empty name and default values. All three values
  // are written regardless, so the layout does not depend on the effect; on loading, the empty
  // name makes ShowThreatEffect only remove what is there.
  const bool isShown = effect && !effect->IsFinished();
  VString fileName = isShown ? effect->GetFile()->GetFilename() : VString();
  hkvVec3 position = isShown ? effect->GetPosition() : hkvVec3();
  float scaling = isShown ? effect->GetScaling() : 1.0f;
  SaveGameExchangeString(fileName);
  SaveGameExchangeVec3(position);
  SaveGameExchangeFloat(scaling);
  if (!GetSaveStream()->IsWriting())
    ShowThreatEffect(context, fileName, position, scaling);
}

// Console

static void TraceFromCamera(const ConsoleArgs& args, uint32_t filter)
{
  // The command's own name counts as argument 0, so two values make a count of 3.
  if (args.GetCount() < 3)
  {
    DebugPrint("usage: %s <length of raycast in cm> <duration of debug line in sec>\n", args.GetString(0));
    return;
  }
  const VisContextCamera_cl* camera = VisRenderContext_cl::GetMainContext()->GetCamera();
  // The result is dropped, so the drawn lines are the only answer; a negative duration would show
  // nothing.
  AITraceLine(camera->GetPosition(), camera->GetPosition() + camera->GetDirection() * args.GetFloat(1), nullptr, filter,
              args.GetFloat(2));
}

void RegisterAIUtilCommands()
{
  // The two commands differ only in the collision mask, which makes it easy to compare what stops
  // a body with what stops a view.
  new ConsoleCommand("AIUtil_TraceLineAgainstGeometry", "",
                     [](const ConsoleArgs& args) { TraceFromCamera(args, kCollisionMask_Geometry); });
  new ConsoleCommand("AIUtil_TraceLineAgainstSight", "",
                     [](const ConsoleArgs& args) { TraceFromCamera(args, kCollisionMask_Sight); });
}
