#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/Actor.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/Physics/RigidBodyState.h"

namespace
{
constexpr float kGroundClearance = 10.0f;  // distance between the capsule's lower end and the feet
constexpr float kHighestStep = 25.0f;
constexpr float kPushMass = 75.0f;  // kg
constexpr float kCrouchedHeight = 1.0f;
constexpr int kCapsuleSettleFrames = 2;

CapsuleRecord MakeCapsule(float radius, float height)
{
  constexpr float kStepValue = 10.0f;
  return {radius, height, kStepValue, {0.0f, 0.0f, kGroundClearance + radius + height * 0.5f}};
}

NxCapsule MakeUprightCapsule(const hkvVec3& lowestPoint, float radius, float height)
{
  const hkvVec3 start = lowestPoint + hkvVec3(0.0f, 0.0f, radius);
  return {start, start + hkvVec3(0.0f, 0.0f, height), radius};
}

const NxScene* GetPhysicsScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}
}

// The physics object

int GrannyEntity::GetRagdollCollisionGroup() const
{
  return kCollisionGroup_CharacterRagdoll;
}

int GrannyEntity::GetControllerCollisionGroup() const
{
  return kCollisionGroup_Character;
}

uint32_t GrannyEntity::GetControllerCollisionMask() const
{
  return kCollisionMask_Controller;
}

// Creates the controller. The capsule's size comes from the bounding box in the mesh file.
void GrannyEntity::CreateCharacterController()
{
  if (!GetMesh())
    return;
  const hkvVec3 size = GetMesh()->GetBoundingBox().GetExtent();
  const float width = IsAvatar() ? size.x * 1.2f : size.x;
  const float radius = width - kGroundClearance;
  const float height = (IsAvatar() ? size.z : size.z * 0.8f) - 2.0f * width;
  m_Capsules.m_CapsuleNormal = MakeCapsule(radius > 0.0f ? radius : 50.0f, height > 0.0f ? height : 170.0f);
  m_Capsules.m_CapsuleSneak = MakeCapsule(m_Capsules.m_CapsuleNormal.radius, kCrouchedHeight);
  m_Capsules.m_CapsuleCover = m_Capsules.m_CapsuleSneak;

  m_Controller = new vPhysXCharacterController;
  m_Controller->SetMadeByCode(true);
  // Other people turn their shoulders, so their capsules may overlap a little.
  m_Controller->m_Give = IsAvatar() ? 0.0f : m_Capsules.m_CapsuleNormal.radius;
  SetPhysicsObject(m_Controller);
  ReinitCapsuleController(m_Capsules.m_CapsuleNormal);
  AttachCharacterController();
  m_Controller->SetGravityVelocity({});
  m_Controller->SetControllerGravityEnabled(false);
}

// Creates the rigid body, which is kinematic and therefore follows the entity.
void GrannyEntity::CreateRigidBody()
{
  if (FindComponent<vPhysXRigidBody>())
    return;
  auto* body = new vPhysXRigidBody;
  body->SetMadeByCode(true);
  body->m_Geometry = PhysicsGeometry::Mesh;
  body->m_MotionType = PhysicsMode::Kinematic;
  AddComponent(body);
}

bool GrannyEntity::HasControllerAttached() const
{
  return m_Controller && m_Controller->GetOwner() == this;
}

void GrannyEntity::AttachCharacterController()
{
  if (m_Controller && !HasControllerAttached())
    AddComponent(m_Controller);
}

void GrannyEntity::DetachCharacterController()
{
  if (HasControllerAttached())
    RemoveComponent(m_Controller);
}

void GrannyEntity::RestoreControllerGravity()
{
  if (m_Controller && m_bInitialised)
    m_Controller->SetControllerGravityEnabled(true);
}

void GrannyEntity::SetRigidBodyCollision(bool on)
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

void GrannyEntity::SetControllerCollisionFlag(bool on)
{
  if (m_Controller)
    m_Controller->SetCollisionEnabled(on);
}

void GrannyEntity::SetVisible(bool visible)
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

void GrannyEntity::SetLayerActive(bool active)
{
  VaelBaseEntity::SetVisible(active);
  SetRigidBodyEnabled(*this, active);
  if (!active)
    DetachCharacterController();
  else if (!IsRagdollEnabled() && !m_UsePreviewPoseAsStaticPose)
    AttachCharacterController();
}

// Placement

void GrannyEntity::PlaceBody(const hkvVec3& position)
{
  if (HasControllerAttached())
    m_Controller->SetPosition(position);
  SetPosition(position);
}

void GrannyEntity::SetRotation(const hkvMat3& rotation)
{
  if (HasControllerAttached())
    m_Controller->SetRotationMatrix(rotation);
  SetRotationMatrix(rotation);
}

void GrannyEntity::StopPhysicsMotion()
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

// Also finds the ground below a point of the navigation mesh, which lies a little above the ground.
void GrannyEntity::TeleportTo(const hkvVec3& position, bool resetToIdle, bool snapToGround)
{
  constexpr hkvVec3 kSearchHeight(0.0f, 0.0f, 100.0f);
  constexpr float kLongestStep = 30.0f;
  if (!position.IsValid())
    return;
  if (!m_Controller)
    return SetPosition(position);
  StopPhysicsMotion();
  hkvVec3 ground;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  const hkvVec3 lowest = mesh ? mesh->GetFloorBelow(position) : position;
  const hkvVec3 start = position + kSearchHeight;
  const bool hasGround = snapToGround && !FindGroundBelow(start, ground, lowest - start);
  const hkvVec3 place = hasGround ? hkvVec3(position.x, position.y, ground.z + 1.0f) : position;
  if (IsRagdollEnabled())
    return MoveRagdoll(place + hkvVec3(0.0f, 0.0f, hasGround ? GetHipHeight() : 0.0f) - GetPosition());

  // After a long step, the old ground heights would fold the legs or stretch them. A new capsule at the same place
  // keeps the stance.
  const bool isFar = place.GetDistanceTo(GetPosition()) > kLongestStep;
  PlaceBody(place);
  if (isFar)
    ResetAfterTeleport();
  else
    ResetFootStepTargets();
  if (!resetToIdle)
    return;
  if (gstate::Node* idle = FindState("Idle"))
    GetRootStateMachine()->Force(idle);
  SetMoveSpeedParameters(0.0f);
}

// Returns the height of a ragdoll's hips above the ground. The position of a ragdoll is that of its hips.
float GrannyEntity::GetHipHeight() const
{
  constexpr hkvVec3 kAbove(0.0f, 0.0f, 50.0f), kDown(0.0f, 0.0f, -200.0f);
  hkvVec3 ground;
  return FindGroundBelow(GetPosition() + kAbove, ground, kDown) ? 0.0f : std::max(GetPosition().z - ground.z, 0.0f);
}

// Queries

// The sweep goes a little beyond its end, so that it also touches ground that lies exactly there.
bool GrannyEntity::FindGroundBelow(const hkvVec3& start, hkvVec3& ground, const hkvVec3& motion) const
{
  constexpr float kTouchDistance = 0.5f;
  ground = start + motion;
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return true;
  const CapsuleRecord capsule = GetCapsule();
  const std::optional<hkvVec3> hit = scene->FindGround(MakeUprightCapsule(start, capsule.radius * 0.5f, capsule.height),
                                                       motion + motion.GetNormalized() * kTouchDistance);
  if (hit && hit->z > ground.z)
    ground = *hit;
  return !hit;
}

bool GrannyEntity::IsCapsuleFreeAt(const hkvVec3& position, const GrannyEntity* other) const
{
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return true;
  const CapsuleRecord capsule = GetCapsule();
  const NxQueryFilter filter{.mask = kCollisionMask_Controller, .ignoredObjects = {other, other ? this : nullptr}};
  return scene->overlapCapsuleShapes(MakeUprightCapsule(position, capsule.radius, capsule.height), filter) == 0;
}

int GrannyEntity::CheckCapsuleOverlap() const
{
  const NxScene* scene = GetPhysicsScene();
  if (!scene || !m_Controller)
    return 0;
  const CapsuleRecord& standing = m_Capsules.m_CapsuleNormal;
  const hkvVec3 lowestPoint = GetPosition() + hkvVec3(0.0f, 0.0f, kGroundClearance);
  return scene->overlapCapsuleShapes(MakeUprightCapsule(lowestPoint, standing.radius, standing.height),
                                     {.mask = kCollisionMask_StandUp, .ignoredObjects = {this, nullptr}});
}

// Move types

void GrannyEntity::SetMoveType(MOVETYPE type)
{
  const bool isCrouching = m_MoveType == MOVE_SNEAK || m_MoveType == MOVE_COVER;
  m_Capsules.m_HeadroomPending = m_AnimSetId == AnimationSet::Avatar && isCrouching && type != m_MoveType;
  if (m_Capsules.m_HeadroomPending)
    StartHeadroomTest(type);
  else if (std::exchange(m_MoveType, type) != type)
    UpdateControllerForMoveType();
}

// Tests the headroom for a move type. A ray that is still in flight belongs to an earlier request and is kept.
void GrannyEntity::StartHeadroomTest(MOVETYPE type)
{
  RaycastRequest& ray = *m_Capsules.m_HeadroomRay;
  if (!ray.m_IsDone)
    return;
  m_Capsules.m_PendingMoveType = type;
  const CapsuleRecord& standing = m_Capsules.m_CapsuleNormal;
  ray.Aim(GetPosition() + hkvVec3(0.0f, 0.0f, standing.height * 0.5f),
          GetPosition() + hkvVec3(0.0f, 0.0f, standing.height + 2.0f * standing.radius), this);
  if (vPhysXModule* physics = vPhysXModule::Get())
    physics->EnqueueRaycast(&ray, kCollisionMask_Ground);
}

void GrannyEntity::UpdateMoveTypeState()
{
  if (m_Capsules.m_HeadroomPending && m_Capsules.m_HeadroomRay->m_IsDone)
    FinishHeadroomTest();
  if (m_MoveType == MOVE_CLIMB)
    HoldOnWall();
  else if (m_Capsules.m_PrevMoveType == MOVE_CLIMB)
    LetGoOfWall();
  if (std::exchange(m_Capsules.m_PrevMoveType, m_MoveType) != m_MoveType)
    RequestMoveTypeStates();
}

void GrannyEntity::FinishHeadroomTest()
{
  const bool hasHeadroom = !m_Capsules.m_HeadroomRay->m_HasHit;
  m_Capsules.m_HeadroomPending = false;
  m_MoveType = hasHeadroom ? m_Capsules.m_PendingMoveType : MOVE_SNEAK;
  if (hasHeadroom)
    UpdateControllerForMoveType();
}

void GrannyEntity::HoldOnWall()
{
  if (m_Controller)
    m_Controller->SetControllerGravityEnabled(false);
  StopTurning();
  m_Feet.m_FootIkAllowed = false;
}

void GrannyEntity::LetGoOfWall()
{
  RestoreControllerGravity();
  SetRigidBodyCollision(true);
  if (!IsRagdollEnabled())
    MakeRagdollKinematic();
  m_Feet.m_FootIkAllowed = m_Feet.m_FootIkConfigured;
}

void GrannyEntity::RequestMoveTypeStates()
{
  const auto request = [this](auto... states) { (RequestChangeTo(GetState(states)), ...); };
  switch (m_MoveType)
  {
    case MOVE_NORMAL:
      if (IsAvatar())
        GoToState(GetState(BodyState::Move));
      if (IsWeaponBusy())
        return request(BodyState::StandAttack, BodyState::WalkRunAttack);
      return request(BodyState::StandNormal, BodyState::WalkRunNormal);
    case MOVE_SNEAK:
      if (!m_Playback.IsAnyOneShotPlaying())
        GoToState(GetState(BodyState::Move));
      return request(BodyState::Move, BodyState::StandSneak, BodyState::WalkRunSneak);
    case MOVE_CLIMB:
      if (!IsAvatar())
        return;
      request(BodyState::WalkRunClimb);
      return ForceStatePathTo(GetState(BodyState::StandClimb));
    case MOVE_COVER:
      if (IsAvatar())
        request(BodyState::StandCover, BodyState::WalkRunCover);
      return;
    case MOVE_HUMAN:
      return request(BodyState::WalkRunHuman);
  }
}

// The capsule

void GrannyEntity::UpdateControllerForMoveType()
{
  if (m_MoveType == MOVE_SNEAK)
    return SetCapsule(m_Capsules.m_CapsuleSneak);
  if (m_MoveType == MOVE_COVER)
    return SetCapsule(m_Capsules.m_CapsuleCover);
  m_Feet.m_FootIkAllowed |= m_Feet.m_FootIkConfigured;
  SetCapsule(m_Capsules.m_CapsuleNormal);
}

CapsuleRecord GrannyEntity::GetCapsule() const
{
  if (!m_Controller)
    return {};
  return {m_Controller->GetCapsuleRadius(), m_Controller->GetCapsuleHeight(), m_Controller->m_StepValue,
          m_Controller->GetOffset()};
}

// Shrinks the capsule at once. A capsule that grows is applied only after the character has been held still for some
// frames.
void GrannyEntity::SetCapsule(const CapsuleRecord& capsule)
{
  if (!m_Controller)
    return;
  m_Capsules.m_PendingCapsule = capsule;
  if (capsule.height > m_Controller->GetCapsuleHeight())
  {
    m_Capsules.m_CapsuleSettleFrames = kCapsuleSettleFrames;
    return;
  }
  ResetMotionDeltaUser();
  ApplyPendingCapsule();
}

// Counts the frames until the larger capsule is applied. The controller needs no lift, because it is placed by the feet
// and grows upwards.
void GrannyEntity::SettleCapsule()
{
  ControllerState& state = m_Capsules;
  if (state.m_CapsuleSettleFrames < 0)
  {
    state.m_fHeldHeight = ControllerState::kNoHeldHeight;
    return;
  }
  if (state.m_CapsuleSettleFrames-- == kCapsuleSettleFrames)
  {
    state.m_fHeldHeight = GetPosition().z;
    ResetMotionDeltaUser();
  }
  SetPosition({GetPosition().x, GetPosition().y, state.m_fHeldHeight});
}

void GrannyEntity::ApplyPendingCapsule()
{
  if (!m_Controller)
    return;
  const bool isUnchanged = GetCapsule() == m_Capsules.m_PendingCapsule;
  ReinitCapsuleController(m_Capsules.m_PendingCapsule);
  if (isUnchanged && m_Capsules.m_CapsuleSettleFrames == 0)
    return;
  hkvVec3 position = GetPosition();
  if (m_Capsules.m_fHeldHeight > ControllerState::kNoHeldHeight)
    position.z = m_Capsules.m_fHeldHeight;
  TeleportTo(position, false, false);
}

// Gives the controller a new capsule. Its gravity and collision settings stay, whether it is attached or not.
void GrannyEntity::ReinitCapsuleController(const CapsuleRecord& capsule)
{
  m_Controller->InitCapsule(capsule.height, capsule.radius, kGroundClearance, kHighestStep, kPushMass, capsule.step);
  m_Controller->SetOffset(capsule.offset);
}
