#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/App/Display.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Fades objects that would hide the target from the camera: characters, small things and the leaves of open doors. The
// target itself fades when the camera is so close that the inside of its body would fill the picture. Walls and most
// furniture don't fade; the camera stays in front of them. Shaders fade thin parts of rooms, such as ladders, along the
// line of sight.

// Transparent surfaces lose some of their pixels. Anti-aliasing smooths a loss of every second one, but others look
// like a grid.
static constexpr float kSmoothOpacity = 0.5f;

// Returns the height of the avatar in this camera mode.
static float GetTargetHeight(int cameraMode)
{
  constexpr float kStanding = 180.0f, kCrouching = 130.0f;
  const bool isCrouching = cameraMode == kCameraMode_Sneak || cameraMode == kCameraMode_SneakStand ||
                           cameraMode == kCameraMode_CoverLeft || cameraMode == kCameraMode_CoverRight;
  return isCrouching ? kCrouching : kStanding;
}

bool CameraManager::IsPlayerAiming() const
{
  VaelInputMap* input = GetInputMap();
  return m_ZoomFieldOfView != 0.0f || (input && input->GetTriggerState(kTrigger_ShadowLeapHeld) != 0.0f);
}

// Returns the object that the player can use, if it is small enough to vanish behind the target.
static const VisBaseEntity_cl* GetSmallThingInUse()
{
  constexpr float kSmall = 100.0f;
  const SelectionManager* selection = GetSelectionManager();
  const auto* thing = selection ? VCast<VisBaseEntity_cl>(selection->GetHighlightedObject()) : nullptr;
  return thing && thing->GetMesh() && thing->GetBoundingBox().GetExtent().GetLength() < kSmall ? thing : nullptr;
}

// The target of the camera, as an upright box
struct Body
{
  hkvVec3 feet;
  float height;
};

static constexpr float kHalfBack = 22.0f;

// Returns whether the body stands in the way from the camera to a point.
static bool StandsBefore(const Body& body, float halfWidth, const hkvVec3& point)
{
  const hkvVec3& eye = GetMainCamera()->GetPosition();
  const hkvVec3 way = body.feet - eye, sight = point - eye;
  const float ahead = Flatten(way).Dot(Flatten(sight)) / std::max(Flatten(sight).GetLengthSquared(), 0.01f);
  const hkvVec3 offset = sight * ahead - way;  // from the target's feet to the line of sight
  return ahead > 0.0f && ahead < 1.0f && Flatten(offset).GetLength() < halfWidth && offset.z > 0.0f &&
         offset.z < body.height;
}

static bool IsChargedBy(const Enemy& enemy, const Body& target)
{
  constexpr float kRun = 250.0f;  // cm per second
  const hkvVec3 way = Flatten(target.feet - enemy.GetPosition()).GetNormalized();
  return enemy.GetController() && enemy.GetController()->GetVelocity().Dot(way) > kRun;
}

// Returns an opponent whom the target hides from the player, or null. One who charges comes first.
static const Enemy* FindHiddenOpponent(const Body& target)
{
  constexpr float kFarthest = 1200.0f;
  constexpr float kInReach = 250.0f;  // the player has to see the target's blows at whoever is nearer
  constexpr hkvVec3 kChest(0.0f, 0.0f, 130.0f);
  const NxScene* physics = vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
  const Enemy* hidden = nullptr;
  if (!physics)
    return hidden;
  for (const Enemy& enemy : EnemyRange())
  {
    const hkvVec3 chest = enemy.GetPosition() + kChest;
    const float distance = enemy.GetPosition().GetDistanceTo(target.feet);
    if (!enemy.IsOpponent() || !enemy.GetAI() || !enemy.GetAI()->IsHostile() || distance > kFarthest ||
        distance < kInReach || !StandsBefore(target, kHalfBack, chest) ||
        physics->raycastClosestShape(GetMainCamera()->GetPosition(), chest, {.mask = kCollisionMask_Selection}))
      continue;
    hidden = &enemy;
    if (IsChargedBy(enemy, target))
      break;
  }
  return hidden;
}

// Returns whether the target covers the crosshair, or the mark of the leap that the player aims.
static bool HidesAim(const Body& target)
{
  constexpr float kFar = 10000.0f, kHalfBody = 26.0f;
  constexpr hkvVec3 kMiddleOfMark(0.0f, 0.0f, 45.0f);
  const SelectionManager* selection = GetSelectionManager();
  const CoverCandidate* mark = selection && selection->IsLeapMarkShown() ? selection->GetTeleportTarget() : nullptr;
  return StandsBefore(target, kHalfBody, GetMainCamera()->GetPosition() + GetMainCamera()->GetDirection() * kFar) ||
         (mark && StandsBefore(target, kHalfBody, mark->target + kMiddleOfMark));
}

// Returns whether the player should look through the target: it hides what he aims at or a charge, or has hidden an
// opponent or what he can use for a while. Usually, the camera looks past it, but there isn't room for that everywhere.
bool CameraManager::IsInTheWay(const VisBaseEntity_cl& target, float seconds)
{
  constexpr float kPatience = 0.5f;   // seconds; whatever passes behind the target shouldn't make it flicker
  constexpr float kVigilance = 0.3f;  // seconds; a charge past a pillar shouldn't make him flicker
  const Body body{target.GetPosition(), GetTargetHeight(m_CurrentModeId)};
  const VisBaseEntity_cl* thing = GetSmallThingInUse();
  const bool hidesThing = thing && StandsBefore(body, kHalfBack, thing->GetBoundingBox().GetCenter());
  const Enemy* opponent = FindHiddenOpponent(body);
  m_SecondsHidden = hidesThing || opponent ? m_SecondsHidden + seconds : 0.0f;
  const bool hidesCharge = opponent && IsChargedBy(*opponent, body);
  m_VigilantSeconds = hidesCharge ? kVigilance : std::max(m_VigilantSeconds - seconds, 0.0f);
  return m_SecondsHidden > kPatience || m_VigilantSeconds > 0.0f || (IsPlayerAiming() && HidesAim(body));
}

// Returns whether the camera is so close above the target that the picture shows hardly more of it than its head, which
// would be as large as an opponent.
static bool IsCropped(const Body& target, bool wasCropped)
{
  constexpr float kClose = 120.0f;
  constexpr float kNeck = 0.81f;  // share of the height
  // Shares of the picture by which the neck must be in it
  constexpr float kBorder = 0.06f, kBorderToReturn = 0.1f;
  const hkvVec3 neck = target.feet + hkvVec3(0.0f, 0.0f, target.height * kNeck);
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  return GetMainCamera()->GetPosition().GetDistanceTo(neck) < kClose &&
         !(ProjectToScreen(neck, x, y, depth) && IsOnScreen(x, y, wasCropped ? kBorderToReturn : kBorder));
}

// Returns the distance from the camera to the target. It counts more towards the edge of the picture, and most below
// it, because a target there may be nearer than one in the middle before he fills the picture.
static float MeasureDistance(const Body& target)
{
  constexpr float kSideFactor = 1.5f, kBelowFactor = 4.0f;
  const VisContextCamera_cl& camera = *GetMainCamera();
  hkvVec3 nearest = target.feet;
  nearest.z += std::clamp(camera.GetPosition().z - nearest.z, 0.0f, target.height);
  const hkvVec3 way = nearest - camera.GetPosition();
  const float ahead = way.Dot(camera.GetDirection());
  const hkvVec3 across = way - camera.GetDirection() * ahead;
  return std::hypot(ahead, Flatten(across).GetLength() * kSideFactor, across.z * kBelowFactor);
}

// Returns the distance from the camera to the head of a crouching character, who bends forwards: it isn't above his
// feet, and fills a corner of the picture from farther away than his body. Others have their heads within their boxes.
static float MeasureDistanceToBentHead(const VisBaseEntity_cl& target)
{
  constexpr hkvVec3 kFromFeet(38.0f, 0.0f, 104.0f);
  constexpr float kFactor = 0.75f;
  const auto* character = VCast<GrannyEntity>(&target);
  if (!character || (character->GetMoveType() != MOVE_SNEAK && character->GetMoveType() != MOVE_COVER))
    return std::numeric_limits<float>::max();
  const hkvVec3 head = target.GetPosition() + target.GetRotationMatrix() * kFromFeet;
  return GetMainCamera()->GetPosition().GetDistanceTo(head) * kFactor;
}

float CameraManager::ChooseTargetOpacity(const VisBaseEntity_cl& target, float before, float seconds)
{
  constexpr float kInside = 28.0f, kNear = 40.0f, kNearToReturn = 50.0f;
  constexpr float kRate = 3.0f;      // per second; he would flicker if he returned at once
  constexpr float kGoneRate = 6.0f;  // per second
  const Body body{target.GetPosition(), GetTargetHeight(m_CurrentModeId)};
  const float distance = std::min(MeasureDistance(body), MeasureDistanceToBentHead(target));
  m_IsTargetGone = !GetInstantKillManager().IsRunning() &&
                   (distance < (m_IsTargetGone ? kNearToReturn : kNear) || IsCropped(body, m_IsTargetGone));
  if (distance < kInside)
    return 0.0f;
  if (m_IsTargetGone)
    return std::max(before - kGoneRate * seconds, 0.0f);
  const float wanted = IsInTheWay(target, seconds) ? kSmoothOpacity : 1.0f;
  return before > wanted ? std::max(before - kRate * seconds, wanted) : std::min(before + kRate * seconds, wanted);
}

// A leap also fades the target out and in. The lower opacity counts.
void CameraManager::FadeTarget(float seconds)
{
  auto* target = VCast<VisBaseEntity_cl>(MovesMainCamera() && GetMainCamera() ? m_CurrentMode->GetTarget() : nullptr);
  if (m_FadedTarget.entity.Get() != target)
  {
    if (m_FadedTarget.entity && m_FadedTarget.opacity < 1.0f)
      m_FadedTarget.entity->SetOpacity(1.0f);
    m_FadedTarget = {target};
  }
  if (!target)
    return;
  const float others = target->GetOpacity() == m_FadedTarget.opacity ? 1.0f : target->GetOpacity();
  m_FadedTarget.opacity = ChooseTargetOpacity(*target, m_FadedTarget.opacity, seconds);
  target->SetOpacity(std::min(m_FadedTarget.opacity, others));
}

// Returns the guard who holds the weapon, because both fade together, or else the object itself.
static const VisBaseEntity_cl& GetOwner(const VisBaseEntity_cl& object)
{
  const auto* weapon = VCast<Weapon>(&object);
  return weapon && weapon->GetHolder() ? *weapon->GetHolder() : object;
}

// Returns 0, 1 or kSmoothOpacity, because the camera may rest there.
static float GetObstacleOpacity(const hkvVec3& eye, const hkvVec3& seen, const VisObject3D_cl& target,
                                const VisBaseEntity_cl& obstacle, bool isGone)
{
  constexpr float kNear = 60.0f, kNearToReturn = 75.0f;
  constexpr float kNearEnemy = 65.0f, kTouchingEnemy = 50.0f, kInEnemy = 25.0f;
  constexpr float kHalfBody = 15.0f;  // what stands so close to the line of sight hides half of him
  const VisBaseEntity_cl& owner = GetOwner(obstacle);
  const auto* guard = VCast<Enemy>(&owner);
  if (guard && guard->m_IsBeingKilled)
    return 1.0f;
  const hkvAlignedBBox& box = owner.GetVisibilityBoundingBox();  // that of a corpse is low
  const hkvVec3 nearest(std::clamp(eye.x, box.m_vMin.x, box.m_vMax.x), std::clamp(eye.y, box.m_vMin.y, box.m_vMax.y),
                        std::clamp(eye.z, box.m_vMin.z, box.m_vMax.z));
  const float distance = eye.GetDistanceTo(nearest);
  hkvAlignedBBox shade = box;
  shade.AddBoundary(kHalfBody);
  const bool isBetween = shade.IntersectsRay(eye, seen);
  // Enemies must stay visible wherever they stand, because the player has to see who strikes. But from right behind
  // one, the picture would show nothing but a part of his back.
  if (guard && guard->IsCombatantType() && guard->IsActive())
  {
    if (Flatten(guard->GetPosition() - eye).GetLength() < kTouchingEnemy && distance < kInEnemy)
      return 0.0f;
    const bool isBeyondTarget =
        Flatten(guard->GetPosition() - eye).GetLength() > Flatten(target.GetPosition() - eye).GetLength();
    return !isBeyondTarget && (isBetween || distance < kNearEnemy) ? kSmoothOpacity : 1.0f;
  }
  if (distance < (isGone ? kNearToReturn : kNear))
    return 0.0f;
  return isBetween ? kSmoothOpacity : 1.0f;
}

// Returns the length of the bounding box's diagonal, which doesn't depend on the object's rotation.
static float GetDiagonal(const VisBaseEntity_cl& object)
{
  const hkvVec3 size = object.GetMesh()->GetBoundingBox().GetExtent();
  const hkvVec3& scale = object.GetScaling();
  return hkvVec3(size.x * scale.x, size.y * scale.y, size.z * scale.z).GetLength();
}

static bool GivesWay(const VisBaseEntity_cl& object)
{
  constexpr float kLargestSize = 280.0f;
  if (!object.GetMesh() || object.GetVisibleBitmask() == 0)
    return false;
  if (const auto* door = VCast<VaelDoor>(&object))
    return door->m_DoorType == DOOR_ROTATING && door->GetState() != DoorState::Closed;
  // The camera stays in front of bodies, but a lever or a lid at which the target stands may be beside his head.
  const bool isThing = !object.FindComponent<vPhysXRigidBody>() && GetDiagonal(object) < kLargestSize;
  return isThing || VCast<VaelTrigger>(&object) || VCast<GrannyEntity>(&object);
}

// Finds objects to fade. Those that are already transparent are faded by other code, so they are skipped.
void CameraManager::FindObstacles(const hkvVec3& eye, const hkvVec3& seen)
{
  constexpr float kReach = 400.0f;
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    VisBaseEntity_cl* object = VisElementManager_cl::GetElement(i);
    if (object && object != m_CurrentMode->GetTarget() && object->GetOpacity() == 1.0f &&
        (object->GetPosition() - eye).GetLengthSquared() < kReach * kReach && GivesWay(*object) &&
        GetObstacleOpacity(eye, seen, *m_CurrentMode->GetTarget(), *object, false) < 1.0f)
      m_Obstacles.push_back({object});
  }
}

static constexpr float kSpaceAroundTarget = 50.0f;

void CameraManager::FadeObstacles(float seconds)
{
  constexpr float kSearchInterval = 0.1f;  // seconds
  constexpr float kRate = 10.0f, kLeastStep = 0.01f;
  constexpr float kChest = 0.72f;  // share of his height
  const VisObject3D_cl* target = GetMainCamera() && MovesMainCamera() ? m_CurrentMode->GetTarget() : nullptr;
  const hkvVec3 eye = target ? GetMainCamera()->GetPosition() : hkvVec3();
  hkvVec3 seen = target ? target->GetPosition() + hkvVec3(0, 0, GetTargetHeight(m_CurrentModeId) * kChest) : hkvVec3();
  seen += (eye - seen).GetNormalized() * kSpaceAroundTarget;
  VShaderGlobals::SetSeenPoint(target ? &seen : nullptr);
  m_SecondsUntilObstacleSearch -= seconds;
  if (target && m_SecondsUntilObstacleSearch <= 0.0f)
  {
    FindObstacles(eye, seen);
    m_SecondsUntilObstacleSearch = kSearchInterval;
  }
  std::erase_if(m_Obstacles, [&](Obstacle& obstacle) {
    VisBaseEntity_cl* entity = obstacle.entity.Get();
    if (!entity || entity->GetOpacity() != obstacle.opacity)
      return true;
    const bool isGone = obstacle.opacity < kSmoothOpacity;
    const float wanted = target && GivesWay(*entity) ? GetObstacleOpacity(eye, seen, *target, *entity, isGone) : 1.0f;
    const float missing = wanted - obstacle.opacity;
    const bool isAtOnce = !target || std::abs(missing) < kLeastStep;
    obstacle.opacity += isAtOnce ? missing : missing * std::min(kRate * seconds, 1.0f);
    entity->SetOpacity(obstacle.opacity);
    return obstacle.opacity == 1.0f;
  });
}
