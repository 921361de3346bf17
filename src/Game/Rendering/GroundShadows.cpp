#include "Game/Rendering/GroundShadows.h"

#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Visibility/Visibility.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"

#include <algorithm>

// False below whoever leaps or falls.
static bool IsOnGround(const hkvVec3& point)
{
  constexpr hkvVec3 kReach(0, 0, 40);
  const NxScene* scene = vPhysXModule::Get()->GetNxScene();
  return scene &&
         scene->raycastClosestShape(point + kReach, point - kReach, {.mask = kCollisionMask_Geometry}).has_value();
}

// Adds a square below the character's feet. The texture coordinates run from -1 to 1.
static void AddSquare(const GrannyEntity& character, std::vector<VSimpleVertex>& triangles)
{
  constexpr float kRadius = 55.0f, kAnkleHeight = 9.0f, kAboveGround = 1.0f;
  constexpr hkvVec2 kCorners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  const hkvVec3 left = character.GetBonePosition(BONE_LEFT_FOOT), right = character.GetBonePosition(BONE_RIGHT_FOOT);
  hkvVec3 middle = (left + right) * 0.5f;
  // On stairs, the capsule is higher than the feet.
  middle.z = std::min(character.GetPosition().z, std::min(left.z, right.z) - kAnkleHeight) + kAboveGround;
  if (!IsOnGround(middle))
    return;
  for (const size_t i : {0, 1, 2, 0, 2, 3})
    triangles.push_back({middle + hkvVec3(kCorners[i].x, kCorners[i].y, 0) * kRadius, kCorners[i]});
}

GroundShadows::GroundShadows()
    : m_Technique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects.ShaderLib", "GroundShadow"))
{}

GroundShadows::~GroundShadows() = default;

void GroundShadows::Draw(const VisionVisibilityCollector_cl& collector) const
{
  const ShadowSettings& settings = ShadowMapManager::Get().GetSettings();
  if (!m_Technique || (settings.isEnabled && settings.dynamicMax > 0))
    return;
  std::vector<VSimpleVertex> triangles;
  for (const VisBaseEntity_cl* entity : collector.GetVisibleEntities())
  {
    const auto* character = VCast<GrannyEntity>(entity);
    if (character && !character->IsRagdollEnabled() && character->GetMoveType() != MOVE_CLIMB)
      AddSquare(*character, triangles);
  }
  if (!triangles.empty())
    DeferrishlyRendererNode::RenderVertices(triangles, *m_Technique->GetPass(0));
}
