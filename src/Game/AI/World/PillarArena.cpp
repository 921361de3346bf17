/*
 * Collects the landing points round the pillars of an arena from the scene objects that share one
 * key. Entities with that key are the pillars, and a path with the same key is the outline that
 * landing points must stay within. SetUp moves nodes of that path onto the pillars and keeps
 * pointers to them in its entries, so the path has to outlive the list.
 */
#include "Engine/Base/Math/Bounds.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>

static constexpr const char* kArenaKey = "morvik_end_fight";

static VisPath_cl* FindArenaPath()
{
  for (VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey(kArenaKey))
  {
    if (auto* path = VCast<VisPath_cl>(object); path && path->GetPathNodeCount() > 1)
      return path;
  }
  return nullptr;
}

static hkvVec3 GetCenterOfNodes(const VisPath_cl& path)
{
  hkvVec3 sum;
  for (int i = 0; i < path.GetPathNodeCount(); ++i)
    sum += path.GetPathNode(i)->GetPosition();
  return sum * (1.0f / static_cast<float>(path.GetPathNodeCount()));
}

// True if the path goes round the point: seen from there, its nodes cover a full circle.
static bool IsInsideOutline(const VisPath_cl& path, const hkvVec3& point)
{
  // The sum doesn't join the last node to the first, so the path itself has to return to its
  // start. From the centre of a square, five nodes give 4 * 90 = 360 degrees and pass, but four
  // nodes give 270 and fail. From outside, an outline seen under 60 degrees gives about 120, there
  // and back.
  constexpr float kMinDegrees = 350.0f;
  const auto getDirection = [&](int node) {
    const hkvVec3 offset = path.GetPathNode(node)->GetPosition() - point;
    return hkvVec3(offset.x, offset.y, 0);
  };
  float degrees = 0.0f;
  for (int i = 1; i < path.GetPathNodeCount(); ++i)
    degrees += getDirection(i - 1).GetAngleBetween(getDirection(i));
  return degrees > kMinDegrees;
}

static float GetJumpDistance()
{
  hkvVec3 motion;
  hkvQuat rotation;
  return GetAnimationRootMotion("mut_jump_on_bloodchamber", motion, rotation) ? -motion.x : 0.0f;
}

void AIPillarArena::SetUp()
{
  constexpr hkvVec3 kReach(0, 0, 50);
  std::vector<VisBaseEntity_cl*> entities;
  FindObjectsByKey(kArenaKey, &entities);
  VisPath_cl* outline = FindArenaPath();
  if (entities.empty() || !outline)
    return;
  path = outline;
  pillars.clear();
  hkvVec3 center = GetCenterOfNodes(*outline);
  const float jumpDistance = GetJumpDistance();
  const NavMeshContainer* mesh = GetSceneNavMesh();
  for (const VisBaseEntity_cl* entity : entities)
  {
    const hkvMat3 axes = entity->GetWorldTransform().GetRotation();
    const hkvVec3& position = entity->GetPosition();
    hkvAlignedBBox box({}, {});
    entity->GetCollisionBoundingBox(box, false);
    const float scale = axes.GetColumn(2).GetLength();
    const float base = position.z + box.m_vMin.z * scale;
    // Nodes may lie far above the floor, which would tilt the outward direction below. With a
    // height difference of 400 over a horizontal distance of 300, the step of 100 would move just
    // 60 sideways.
    center.z = std::min(center.z, base);
    VisPathNode_cl* node = FindNearestPathNode(position, outline);
    // The entries keep this node, so its new position marks the centre of the pillar's top for
    // them.
    node->SetPosition({position.x, position.y, position.z + box.m_vMax.z * scale});
    const hkvVec3 forward = axes.GetColumn(0).GetNormalized(), left = axes.GetColumn(1).GetNormalized();
    for (const hkvVec3& direction : {forward, left, -forward, -left})
    {
      const hkvVec3 landing = hkvVec3(position.x, position.y, base) + direction * jumpDistance;
      // The outline test uses a point 100 units further out, which keeps landing points away from
      // the edge.
      const hkvVec3 beyond = landing + (landing - center).GetNormalized() * 100.0f;
      if (mesh && mesh->intersect({landing + kReach, landing - kReach}) && IsInsideOutline(*outline, beyond))
        pillars.push_back({landing, direction, node});
    }
  }
}

float AIPillarArena::GetStompStrength() const
{
  constexpr float kStrengths[] = {0.5f, 0.65f, 0.8f, 1.0f};
  // The index stops at the last entry: no hacked terminal gives 0.5, two give 0.8, three or more
  // give 1.0.
  return kStrengths[std::min(hackedTerminals.size(), std::size(kStrengths) - 1)];
}

void AIPillarArena::DebugDraw() const
{
  for (const AIPillarInfo& info : pillars)
  {
    GetDebugPrimitives().AddFrustum(info.landingPoint, info.landingPoint + info.jumpDirection * 100.0f);
    GetDebugPrimitives().AddLine(info.landingPoint, info.pillar->GetPosition());
  }
  if (!path)
    return;
  path->DrawPath(2.0f);
  for (int i = 1; i < path->GetPathNodeCount(); ++i)
    GetDebugPrimitives().AddLine(path->GetPathNode(i - 1)->GetPosition(), path->GetPathNode(i)->GetPosition());
}
