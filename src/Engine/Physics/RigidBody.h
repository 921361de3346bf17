#pragma once

#include "Engine/Physics/PhysicsObject.h"

#include <optional>

class ActorShape;
struct PrimitiveShape;

enum class PhysicsGeometry : int32_t
{
  Box = 0,
  Sphere = 1,
  File = 2,  // the <body> elements of an XML file; the hull if the file can't be read
  Hull = 3,  // convex hull of the entity's mesh
  Mesh = 4   // the mesh's triangles; a dynamic body gets the hull
};

// A single solid body for an entity. Set the fields before adding the component; later changes take effect with
// SetPhysicsMode. Sizes are scaled with the entity.
class vPhysXRigidBody : public vPhysXObject
{
  V_DECLARE_CLASS

public:
  static void vPhysXRigidBody_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  void SetPhysicsMode(PhysicsMode mode) override;
  PhysicsMode GetPhysicsMode() const;  // also Kinematic while the actor's kinematic flag is raised
  void SetMass(float mass);            // kg; 0 computes the mass from density and volume
  void SetGroup(int group);            // the body keeps the group when its actor is rebuilt
  int GetGroup() const;  // initially kCollisionGroup_DynamicBody for a dynamic body, otherwise kCollisionGroup_Level

  // A disabled body keeps its motion state and resumes it when it is enabled again.
  struct MotionState
  {
    bool isKinematic = false;
    bool isSleeping = false;
    hkvVec3 linearVelocity{};
    hkvVec3 angularVelocity{};
  };
  MotionState GetMotionState() const;
  void SetMotionState(const MotionState& state);
  void SetEnabled(bool enabled) override;

  PhysicsMode m_MotionType = PhysicsMode::Dynamic;  // numbers without a name mean dynamic
  PhysicsGeometry m_Geometry = PhysicsGeometry::Box;
  float m_Density = 10.0f;        // kg per cubic metre
  float m_Radius = 0.0f;          // 0 computes the sphere from the mesh's bounding box
  hkvVec3 m_BoxSize;              // whole size; 0 computes the box from the mesh's bounding box
  hkvVec3 m_BoxOffset;            // offset in the entity's space
  bool m_DebugRendering = false;  // draws the shape's outline in every step
  int32_t m_ExtraValue = 0;       // stored, but not used
  VString m_FileName;

protected:
  VSmartPtr<BulletActor> CreateActor(PhysicsWorld& world) override;
  void BeginStep(const hkvVec3& motionDelta, float seconds) override;
  void WriteBack() override;

private:
  static constexpr int kGroupByMode = -1;

  std::vector<PrimitiveShape> DescribePrimitives() const;
  ActorShape CreateShape(PhysicsWorld& world) const;
  float ComputeMass(const ActorShape& shape) const;
  void DrawOutline() const;

  float m_Mass = 0.0f;
  int m_Group = kGroupByMode;
  std::optional<MotionState> m_KeptMotion;  // state to restore when the body gets an actor again
  hkvMat4 m_EntityPose;  // pose after the last step; if it differs from the entity's, code has moved the entity
};
