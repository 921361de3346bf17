#pragma once

#include "Engine/Physics/PhysicsObject.h"

#include <vector>

class CapsuleMove;
struct ShapeContact;

// An upright capsule that is moved rather than simulated: it slides along walls, climbs steps and hovers over the
// ground. Each step moves it by the entity's user motion delta, its own motion delta and gravity.
class vPhysXCharacterController : public vPhysXObject
{
  V_DECLARE_CLASS

public:
  vPhysXCharacterController();

  // Size. The capsule is height + 2 * radius tall.
  void InitCapsule(float height, float radius, float groundClearance, float stepHeight, float pushMass,
                   float stepValue);
  float GetCapsuleHeight() const { return m_Height; }
  void SetCapsuleHeight(float height);
  float GetCapsuleRadius() const { return m_Radius; }
  const hkvVec3& GetOffset() const { return m_Offset; }  // position of the capsule's centre relative to the entity
  void SetOffset(const hkvVec3& offset);
  float m_StepValue = 10.0f;  // stored, but not used

  // Collision
  void SetControllerGroup(int group, NxCCTInteractionFlag interaction = NXIF_INTERACTION_USE_FILTER) override;
  int GetControllerGroup() const { return m_Group; }
  void SetFilterMask(uint32_t mask);  // the groups that stop the controller; with 0 it moves freely
  uint32_t GetFilterMask() const { return m_FilterMask; }
  // If disabled, the controller moves freely and stops nothing, but rays still hit it.
  void SetCollisionEnabled(bool enabled);
  // The depth in cm to which a walking controller sinks into another one before it slips round it, if both have a value
  // above 0. Rigid capsules would wedge in every doorway.
  float m_Give = 0.0f;

  // Gravity. While the contact messages of a landing are sent, the velocity is still that of the fall.
  void SetControllerGravityEnabled(bool enabled) override { m_IsGravityEnabled = enabled; }
  bool IsGravityEnabled() const { return m_IsGravityEnabled; }
  void SetGravityVelocity(const hkvVec3& velocity);
  const hkvVec3& GetGravityVelocity() const { return m_GravityVelocity; }
  // Lets a walking controller follow the ground up to a step below it, even without gravity. Clear it while an
  // animation sets the height.
  bool m_SettlesOnGround = true;

  // For saved games
  struct Motion
  {
    hkvVec3 velocity;
    hkvVec3 gravityVelocity;
    bool isOnGround = false;
  };
  Motion GetMotion() const { return {m_Velocity, m_GravityVelocity, m_IsOnGround}; }
  void SetMotion(const Motion& motion);

  // Results of the last step
  bool IsOnGround() const { return m_IsOnGround; }
  hkvVec3 GetVelocity() const override { return m_Velocity; }

protected:
  VSmartPtr<BulletActor> CreateActor(PhysicsWorld& world) override;
  hkvMat4 GetActorPose() const override;
  void BeginStep(const hkvVec3& motionDelta, float seconds) override;
  void EndStep() override;

private:
  static constexpr float kRestTolerance = 0.05f;  // cm of rounding error that don't count as motion

  void Resize(float height, float radius);
  void ApplyFilter();
  uint32_t GetSolidMask() const { return m_IsCollisionEnabled ? m_FilterMask : 0; }
  bool IsStoppedBy(const BulletActor& actor) const;
  bool SqueezesPast(const BulletActor& actor) const;
  hkvVec3 GetCrowdPressure(const std::vector<ShapeContact>& overlaps, float stride) const;
  bool FollowsGround(const hkvVec3& motion) const;
  std::vector<ShapeContact> FindEmbedded(bool walks) const;
  hkvVec3 Sweep(const hkvVec3& motion, float seconds);  // returns how far the capsule gets
  void TouchObstacles(const CapsuleMove& move, const hkvVec3& motion, float seconds);
  void PushBody(const ShapeContact& contact, const hkvVec3& velocity) const;

  float m_Height = 80.0f;
  float m_Radius = 30.0f;
  float m_GroundClearance = 10.0f;  // distance between the ground and the capsule's lowest point
  float m_StepHeight = 25.0f;       // height of the highest step that the controller climbs
  float m_PushMass = 75.0f;         // kg; mass with which the controller pushes dynamic bodies
  hkvVec3 m_Offset{0.0f, 0.0f, 80.0f};
  int m_Group = kCollisionGroup_Character;
  NxCCTInteractionFlag m_Interaction = NXIF_INTERACTION_USE_FILTER;
  uint32_t m_FilterMask = kCollisionMask_Controller;
  bool m_IsCollisionEnabled = true;
  bool m_IsGravityEnabled = true;
  bool m_IsOnGround = false;
  hkvVec3 m_GravityVelocity;
  hkvVec3 m_Velocity;
};
