/*
 * Gathers flat quads below visible characters and weapons into one triangle list and draws it with
 * a single technique. Draw chooses the kind of spot for each entity; the helpers find the floor by
 * ray casts and append six vertices per spot. Nothing is kept between frames.
 */
#include "Game/Rendering/GroundShadows.h"

#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Visibility/Visibility.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"

#include <algorithm>

namespace
{
using Triangles = std::vector<VSimpleVertex>;

// Returns nothing below characters who leap or fall.
std::optional<hkvVec3> FindGround(const hkvVec3& from, const hkvVec3& to)
{
  const NxScene* scene = vPhysXModule::Get()->GetNxScene();
  // Without a physics scene, the result is the same as for a miss, so no spot is drawn.
  const auto hit = scene ? scene->raycastClosestShape(from, to, {.mask = kCollisionMask_Geometry}) : std::nullopt;
  return hit ? std::optional(hit->point) : std::nullopt;
}

// Adds a spot between the sides. The texture coordinates run from -1 to 1.
void AddSpot(const hkvVec3& middle, const hkvVec3& along, const hkvVec3& across, Triangles& triangles)
{
  // Lifts the spot slightly, as it would flicker if it had the same depth as the floor.
  constexpr hkvVec3 kAboveGround(0, 0, 0.3f);
  constexpr hkvVec2 kCorners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  // Two triangles that share the diagonal from corner 0 to corner 2.
  for (const size_t i : {0, 1, 2, 0, 2, 3})
    triangles.push_back({middle + kAboveGround + along * kCorners[i].x + across * kCorners[i].y, kCorners[i]});
}

// Takes the lower of the character's position and the lower foot minus the ankle height. With the
// position at 100 and feet at 112 and 106, the spot lies at min(100, 97) = 97. The ray only
// decides whether there is ground within 40 units above or below; its hit point isn't used for the
// height.
void AddSpotBelowFeet(const GrannyEntity& character, Triangles& triangles)
{
  constexpr float kRadius = 55.0f, kAnkleHeight = 9.0f;
  constexpr hkvVec3 kReach(0, 0, 40);
  const hkvVec3 left = character.GetBonePosition(BONE_LEFT_FOOT), right = character.GetBonePosition(BONE_RIGHT_FOOT);
  hkvVec3 middle = (left + right) * 0.5f;
  // On stairs, the capsule is higher than the feet.
  middle.z = std::min(character.GetPosition().z, std::min(left.z, right.z) - kAnkleHeight);
  if (FindGround(middle + kReach, middle - kReach))
    AddSpot(middle, {kRadius, 0, 0}, {0, kRadius, 0}, triangles);
}

// Adds a long spot below something that lies on the ground, or on stairs.
void AddSpotBelow(const hkvVec3& start, const hkvVec3& end, float margin, Triangles& triangles)
{
  constexpr hkvVec3 kUp(0, 0, 5), kDown(0, 0, -40);
  // The ends are tested separately, so that the spot can slope along stairs. It is left out if
  // either end has no ground, for example beyond a ledge.
  const std::optional<hkvVec3> from = FindGround(start + kUp, start + kDown), to = FindGround(end + kUp, end + kDown);
  if (!from || !to)
    return;
  // If both hits coincide, there is no direction to normalise, and an arbitrary one gives a square
  // spot.
  const hkvVec3 along = (*to - *from).IsZero() ? hkvVec3(1, 0, 0) : (*to - *from).GetNormalized();
  const hkvVec3 across = hkvVec3(0, 0, 1).Cross(along).GetNormalized();
  // The margin is added at both ends and both sides. For hits 180 apart and a margin of 45, the
  // spot is 270 long and 90 wide.
  AddSpot((*from + *to) * 0.5f, (*to - *from) * 0.5f + along * margin, across * margin, triangles);
}

void AddSpotBelowBody(const GrannyEntity& body, Triangles& triangles)
{
  constexpr float kMargin = 45.0f;
  const hkvVec3 feet = (body.GetBonePosition(BONE_LEFT_FOOT) + body.GetBonePosition(BONE_RIGHT_FOOT)) * 0.5f;
  AddSpotBelow(body.GetBonePosition(BONE_HEAD), feet, kMargin, triangles);
}

void AddSpotBelowWeapon(const Weapon& weapon, Triangles& triangles)
{
  constexpr float kMargin = 12.0f;
  // A held weapon is off the ground, and without a mesh there is no box to measure.
  if (weapon.GetHolder() || weapon.IsFadingOut() || !weapon.GetMesh())
    return;
  const hkvAlignedBBox& box = weapon.GetMesh()->GetBoundingBox();
  // The box is relative to the weapon, so its centre has to be turned with the weapon before the
  // position is added.
  const hkvVec3 middle = weapon.GetPosition() + weapon.GetRotationMatrix() * box.GetCenter();
  const hkvVec3 halfBarrel = weapon.GetDirection() * (box.GetExtent().x * 0.5f);
  AddSpotBelow(middle - halfBarrel, middle + halfBarrel, kMargin, triangles);
}
}

GroundShadows::GroundShadows()
    : m_Technique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects.ShaderLib", "GroundShadow"))
{}

GroundShadows::~GroundShadows() = default;

void GroundShadows::Draw(const VisionVisibilityCollector_cl& collector) const
{
  const ShadowSettings& settings = ShadowMapManager::Get().GetSettings();
  // Real shadows of moving objects make the spots superfluous. They are drawn if shadows are off
  // altogether, or on with a dynamicMax of 0.
  if (!m_Technique || (settings.isEnabled && settings.dynamicMax > 0))
    return;
  Triangles triangles;
  for (const VisBaseEntity_cl* entity : collector.GetVisibleEntities())
  {
    if (const auto* weapon = VCast<Weapon>(entity))
      AddSpotBelowWeapon(*weapon, triangles);
    const auto* character = VCast<GrannyEntity>(entity);
    // The ragdoll test comes first, so that a body gets the long spot whatever its move type is.
    // Climbing characters get none, as their feet aren't on the floor.
    if (character && character->IsRagdollEnabled())
      AddSpotBelowBody(*character, triangles);
    else if (character && character->GetMoveType() != MOVE_CLIMB)
      AddSpotBelowFeet(*character, triangles);
  }
  if (!triangles.empty())
    DeferrishlyRendererNode::RenderVertices(triangles, *m_Technique->GetPass(0));
}
