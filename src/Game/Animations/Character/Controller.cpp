/*
 * Gives a character its physical body: a capsule controller that collides and moves, or a
 * kinematic rigid body. CreateCharacterController measures the mesh, stores one capsule each for
 * standing, sneaking and cover, and starts with the standing one. The controller object outlives
 * its attachment: detaching only takes it off the entity, so size and collision settings can still
 * be read and changed through m_Controller. Placement therefore has two targets, the entity and,
 * while attached, the controller. The queries at the end test capsules against the physics scene
 * and return a harmless default when there is no scene or controller.
 */
#include "Engine/Physics/Actor.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/PhysicalCharacter.h"
#include "Game/Entities/Physics/RaycastRequest.h"

namespace
{
constexpr float kGroundClearance = 10.0f;  // distance between the capsule's lower end and the feet
constexpr float kHighestStep = 25.0f;
constexpr float kPushMass = 75.0f;  // kg
constexpr float kCrouchedHeight = 1.0f;

// The offset lifts the centre so that the lower end floats kGroundClearance above the entity's
// origin. With radius 30 and height 100, the centre lies at 10 + 30 + 50 = 90.
CapsuleRecord MakeCapsule(float radius, float height)
{
  constexpr float kStepValue = 10.0f;
  return {radius, height, kStepValue, {0.0f, 0.0f, kGroundClearance + radius + height * 0.5f}};
}

// Takes the lowest point of the whole capsule, not the centre of its lower half-sphere, which lies
// one radius higher. The full height is therefore height + 2 * radius.
NxCapsule MakeUprightCapsule(const hkvVec3& lowestPoint, float radius, float height)
{
  const hkvVec3 start = lowestPoint + hkvVec3(0.0f, 0.0f, radius);
  return {start, start + hkvVec3(0.0f, 0.0f, height), radius};
}

// Returns null when the physics module or its scene doesn't exist, so each query checks the result
// first.
const NxScene* GetPhysicsScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}
}

// The physics object

int PhysicalCharacter::GetRagdollCollisionGroup() const
{
  return kCollisionGroup_CharacterRagdoll;
}

int PhysicalCharacter::GetControllerCollisionGroup() const
{
  return kCollisionGroup_Character;
}

uint32_t PhysicalCharacter::GetControllerCollisionMask() const
{
  return kCollisionMask_Controller;
}

// Creates the controller. The capsule's size comes from the bounding box in the mesh file.
void PhysicalCharacter::CreateCharacterController()
{
  if (!GetMesh())
    return;
  const hkvVec3 size = GetMesh()->GetBoundingBox().GetExtent();
  // The avatar gets a wider and taller capsule than others for the same mesh. For a box 50 wide
  // and 180 high, the avatar has width 60, radius 50 and height 180 - 120 = 60; another character
  // has width 50, radius 40 and height 144 - 100 = 44.
  const float width = IsAvatar() ? size.x * 1.2f : size.x;
  const float radius = width - kGroundClearance;
  const float height = (IsAvatar() ? size.z : size.z * 0.8f) - 2.0f * width;
  // A very narrow or flat bounding box can make either value zero or negative. Each is then
  // replaced on its own, so a valid radius survives an invalid height.
  m_Capsules.m_CapsuleNormal = MakeCapsule(radius > 0.0f ? radius : 50.0f, height > 0.0f ? height : 170.0f);
  // Sneaking keeps the radius and shrinks the cylinder to almost nothing: with radius 40, the
  // capsule is 81 high instead of 124 for a cylinder of 44.
  m_Capsules.m_CapsuleSneak = MakeCapsule(m_Capsules.m_CapsuleNormal.radius, kCrouchedHeight);
  m_Capsules.m_CapsuleCover = m_Capsules.m_CapsuleSneak;

  m_Controller = new vPhysXCharacterController;
  m_Controller->SetMadeByCode(true);
  // Other people turn their shoulders, so their capsules may overlap a little.
  m_Controller->m_Give = IsAvatar() ? 0.0f : m_Capsules.m_CapsuleNormal.radius;
  SetPhysicsObject(m_Controller);
  ReinitCapsuleController(m_Capsules.m_CapsuleNormal);
  AttachCharacterController();
  // The controller starts without gravity and without falling speed. RestoreControllerGravity
  // switches gravity on, but only once the character is initialised.
  m_Controller->SetGravityVelocity({});
  m_Controller->SetControllerGravityEnabled(false);
}

CapsuleRecord PhysicalCharacter::GetCapsule() const
{
  if (!m_Controller)
    return {};
  return {m_Controller->GetCapsuleRadius(), m_Controller->GetCapsuleHeight(), m_Controller->m_StepValue,
          m_Controller->GetOffset()};
}

// Gives the controller a new capsule. Its gravity and collision settings stay, whether it is attached or not.
void PhysicalCharacter::ReinitCapsuleController(const CapsuleRecord& capsule)
{
  m_Controller->InitCapsule(capsule.height, capsule.radius, kGroundClearance, kHighestStep, kPushMass, capsule.step);
  m_Controller->SetOffset(capsule.offset);
}

// Creates the rigid body, which is kinematic and therefore follows the entity.
void PhysicalCharacter::CreateRigidBody()
{
  if (FindComponent<vPhysXRigidBody>())
    return;
  auto* body = new vPhysXRigidBody;
  body->SetMadeByCode(true);
  body->m_Geometry = PhysicsGeometry::Mesh;
  body->m_MotionType = PhysicsMode::Kinematic;
  AddComponent(body);
}

bool PhysicalCharacter::HasControllerAttached() const
{
  // A detached controller still exists, so the pointer alone doesn't tell; its owner does.
  return m_Controller && m_Controller->GetOwner() == this;
}

void PhysicalCharacter::AttachCharacterController()
{
  if (m_Controller && !HasControllerAttached())
    AddComponent(m_Controller);
}

void PhysicalCharacter::DetachCharacterController()
{
  if (!HasControllerAttached())
    return;
  m_Controller->DropMotionDeltas();  // without a controller, the entity would take the step through walls
  RemoveComponent(m_Controller);
}

void PhysicalCharacter::RestoreControllerGravity()
{
  if (m_Controller && m_bInitialised)
    m_Controller->SetControllerGravityEnabled(true);
}

// The controller takes precedence. The rigid body's group changes only for a simple character that
// has no controller.
void PhysicalCharacter::SetRigidBodyCollision(bool on)
{
  const int group = on ? GetControllerCollisionGroup() : kCollisionGroup_None;
  if (m_Controller)
  {
    m_Controller->SetControllerGroup(group);
    m_Controller->SetFilterMask(on ? GetControllerCollisionMask() : 0);
  }
  else if (auto* body = FindComponent<vPhysXRigidBody>(); body && m_IsSimple)
    body->SetGroup(group);
}

void PhysicalCharacter::SetControllerCollisionFlag(bool on)
{
  if (m_Controller)
    m_Controller->SetCollisionEnabled(on);
}

// Hiding detaches the controller before its collision is switched off. That still works, because
// the last two calls reach it through m_Controller and don't need it to be attached.
void PhysicalCharacter::SetVisible(bool visible)
{
  VaelBaseEntity::SetVisible(visible);
  if (visible)
    AttachCharacterController();
  else
    DetachCharacterController();
  SetFootIkEnabled(visible);
  SetRigidBodyCollision(visible);
  SetControllerCollisionFlag(visible);
}

// Placement

void PhysicalCharacter::PlaceBody(const hkvVec3& position)
{
  if (HasControllerAttached())
  {
    m_Controller->DropMotionDeltas();  // the last frame's step would lead away from the new place
    m_Controller->SetPosition(position);
  }
  SetPosition(position);
}

void PhysicalCharacter::SetRotation(const hkvMat3& rotation)
{
  if (HasControllerAttached())
    m_Controller->SetRotationMatrix(rotation);
  SetRotationMatrix(rotation);
}

// Clears the falling speed as well as the actor's own velocities, since the controller keeps the
// former separately. Gravity itself stays on if it was on.
void PhysicalCharacter::StopPhysicsMotion()
{
  if (!m_Controller)
    return;
  m_Controller->SetGravityVelocity({});
  if (NxActor* actor = m_Controller->GetActor())
  {
    actor->SetLinearVelocity({});
    actor->SetAngularVelocity({});
  }
}

// Queries

// The sweep goes a little beyond its end, so that it also touches ground that lies exactly there.
std::optional<hkvVec3> PhysicalCharacter::FindGroundBelow(const hkvVec3& start, const hkvVec3& motion) const
{
  constexpr float kTouchDistance = 0.5f;
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return std::nullopt;
  const CapsuleRecord capsule = GetCapsule();
  const std::optional<hkvVec3> hit = scene->FindGround(MakeUprightCapsule(start, capsule.radius * 0.5f, capsule.height),
                                                       motion + motion.GetNormalized() * kTouchDistance);
  const hkvVec3 end = start + motion;
  // A hit in the extra stretch is moved back to the requested end. From height 100 with a motion
  // of 50 straight down, a hit at 49.7 yields 50, while a hit at 70 is returned as it is.
  return hit && hit->z <= end.z ? end : hit;
}

bool PhysicalCharacter::IsCapsuleFreeAt(const hkvVec3& position, const PhysicalCharacter* other) const
{
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return true;
  const CapsuleRecord capsule = GetCapsule();
  // If another character is given, the query ignores both, so that two characters who are meant to
  // come close don't block each other.
  const NxQueryFilter filter{.mask = kCollisionMask_Controller, .ignoredObjects = {other, other ? this : nullptr}};
  return scene->overlapCapsuleShapes(MakeUprightCapsule(position, capsule.radius, capsule.height), filter) == 0;
}

// Tests the standing capsule at the character's present place, whatever capsule the controller has
// now. The result is 0 if there is room to stand up, or if there is nothing to test with.
int PhysicalCharacter::CheckCapsuleOverlap() const
{
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return 0;
  const CapsuleRecord& standing = m_Capsules.m_CapsuleNormal;
  const hkvVec3 lowestPoint = GetPosition() + hkvVec3(0.0f, 0.0f, kGroundClearance);
  return scene->overlapCapsuleShapes(MakeUprightCapsule(lowestPoint, standing.radius, standing.height),
                                     {.mask = kCollisionMask_StandUp, .ignoredObjects = {this, nullptr}});
}
