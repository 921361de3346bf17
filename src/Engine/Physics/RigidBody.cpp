/*
 * Gives an entity a single body made from its settings or its mesh, and keeps the two in the same
 * place. CreateActor combines shape, mass, group and mode. During a step, BeginStep passes moves
 * of the entity to the actor and WriteBack passes moves of the actor to the entity. Both compare
 * or renew m_EntityPose, the last pose on which the two agreed, so that the body's own motion
 * isn't taken for a move by other code. m_KeptMotion holds the motion state while there is no
 * actor.
 */
#include "Engine/Physics/RigidBody.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/Bullet/DebugOutlines.h"
#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(vPhysXRigidBody, vPhysXObject, Vision::EngineModule);
V_REGISTER_VARIABLES(vPhysXRigidBody, vPhysXRigidBody_BuildVarList, "Rigid body");

void vPhysXRigidBody::vPhysXRigidBody_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  // The names stand in the order of the PhysicsMode values 0, 1 and 2.
  list.Add<&vPhysXRigidBody::m_MotionType>("m_ePhysicsType", "Dynamic", "How it moves", "Dynamic/Static/Kinematic");
  list.Add<&vPhysXRigidBody::m_Geometry>("m_ePhysicsGeom", "Box", "Its shape", "Box/Sphere/File/Hull/Mesh");
  list.Add<&vPhysXRigidBody::m_Density>("m_fDensity", "10", "kg per cubic metre; counts while the mass is 0");
  list.Add<&vPhysXRigidBody::m_Mass>("m_fMass", "0", "kg");
  list.Add<&vPhysXRigidBody::m_Radius>("m_fRadius", "0", "Of the sphere; 0 takes it from the model");
  list.Add<&vPhysXRigidBody::m_BoxSize>("m_vBBoxSize", "0/0/0", "Of the box; 0 takes it from the model");
  list.Add<&vPhysXRigidBody::m_BoxOffset>("m_vBBoxLocalOffset", "0/0/0", "Of the box");
  list.Add<&vPhysXRigidBody::m_DebugRendering>("DebugRendering", "FALSE", "Draw the shape");
  list.Add<&vPhysXRigidBody::m_FileName>("PhysXFile", "", "The shapes of the geometry File", "filepicker(.xml)");
}

void vPhysXRigidBody::Serialize(VArchive& archive)
{
  vPhysXObject::Serialize(archive);
  archive.ExchangeVersion(1);
  // The order of the fields is the archive's format, so changing it makes existing archives
  // unreadable. The group and the kept motion aren't stored.
  archive.Exchange(m_MotionType, m_Geometry, m_Density, m_Mass, m_Radius, m_BoxSize, m_BoxOffset, m_DebugRendering,
                   m_ExtraValue, m_FileName);
}

// Settings

void vPhysXRigidBody::SetPhysicsMode(PhysicsMode mode)
{
  m_MotionType = mode;
  // The kept state belongs to the former mode and must not come back with the next SetEnabled.
  m_KeptMotion.reset();
  RebuildActor();
}

PhysicsMode vPhysXRigidBody::GetPhysicsMode() const
{
  // The actor comes first because SetMotionState can switch its kinematic flag without touching
  // m_MotionType. A rebuild clears m_Actor before it creates the new actor, so it starts from the
  // setting again.
  if (m_Actor)
    return m_Actor->GetMode();
  // A stored value outside the enumeration, such as 7, counts as Dynamic.
  return m_MotionType == PhysicsMode::Static || m_MotionType == PhysicsMode::Kinematic ? m_MotionType
                                                                                       : PhysicsMode::Dynamic;
}

void vPhysXRigidBody::SetMass(float mass)
{
  m_Mass = mass;
  // Changes the mass in place, so the body keeps its motion. A mass of 0 returns to the density.
  if (m_Actor)
    m_Actor->SetMass(ComputeMass(m_Actor->GetShape()));
}

float vPhysXRigidBody::ComputeMass(const ActorShape& shape) const
{
  constexpr float kSmallestMass = 0.01f, kLargestMass = 1e7f;
  // With mass 0, density 10 and a volume of 2 cubic metres, the body weighs 20 kg. The comparison
  // below is false for NaN, so a broken value ends as the smallest mass.
  const float mass = m_Mass > 0.0f ? m_Mass : m_Density * shape.GetVolume();
  return mass > kSmallestMass ? std::min(mass, kLargestMass) : kSmallestMass;
}

void vPhysXRigidBody::SetGroup(int group)
{
  if (group < 0 || group >= kCollisionGroupCount)
    return;
  m_Group = group;
  if (m_Actor)
    m_Actor->SetGroup(group);
}

int vPhysXRigidBody::GetGroup() const
{
  // The group of a living actor counts. CreateActor asks while there is none and so gets the group
  // that was set, or else the one that fits the mode.
  if (m_Actor)
    return m_Actor->GetGroup();
  if (m_Group != kGroupByMode)
    return m_Group;
  return GetPhysicsMode() == PhysicsMode::Dynamic ? kCollisionGroup_DynamicBody : kCollisionGroup_Level;
}

// Motion state

vPhysXRigidBody::MotionState vPhysXRigidBody::GetMotionState() const
{
  const bool isKinematic = GetPhysicsMode() == PhysicsMode::Kinematic;
  // A kinematic body reports no velocities, since its motion comes from the entity. Without an
  // actor and a kept state, the answer is a body at rest.
  if (!m_Actor || isKinematic)
    return m_KeptMotion.value_or(MotionState{.isKinematic = isKinematic});
  return {false, m_Actor->IsSleeping(), m_Actor->GetLinearVelocity(), m_Actor->GetAngularVelocity()};
}

void vPhysXRigidBody::SetMotionState(const MotionState& state)
{
  // Without an actor the state waits here until SetEnabled brings the body back. With one, an
  // older kept state is out of date and is dropped.
  m_KeptMotion = m_Actor ? std::nullopt : std::optional(state);
  if (!m_Actor)
    return;
  if (state.isKinematic)
    return m_Actor->RaiseBodyFlag(NX_BF_KINEMATIC);
  // The flag goes first, so that sleep and velocities apply to a body that is no longer kinematic.
  m_Actor->ClearBodyFlag(NX_BF_KINEMATIC);
  if (state.isSleeping)
    return m_Actor->PutToSleep();
  m_Actor->SetLinearVelocity(state.linearVelocity);
  m_Actor->SetAngularVelocity(state.angularVelocity);
  // New velocities alone don't wake a sleeping Bullet body.
  m_Actor->WakeUp();
}

void vPhysXRigidBody::SetEnabled(bool enabled)
{
  // The state must be read before the base class removes the actor. Disabling twice keeps the
  // first state, because the second call finds no actor.
  if (m_Actor && !enabled)
    m_KeptMotion = GetMotionState();
  vPhysXObject::SetEnabled(enabled);
  // The exchange moves the state into a temporary, because SetMotionState resets m_KeptMotion
  // while it still reads its argument. If no actor could be made, the state stays kept.
  if (m_Actor && m_KeptMotion)
    SetMotionState(*std::exchange(m_KeptMotion, std::nullopt));
}

// Shape

static float GetLargestComponent(const hkvVec3& vector)
{
  return std::max({std::abs(vector.x), std::abs(vector.y), std::abs(vector.z)});
}

// Scales boxes along their own axes, and round shapes by the largest factor.
static PrimitiveShape ScalePrimitive(PrimitiveShape shape, const hkvVec3& scaling)
{
  constexpr float kThinnestBox = 1.0f;  // cm; minimum for flat models
  const auto scale = [&](const hkvVec3& v) { return hkvVec3(v.x * scaling.x, v.y * scaling.y, v.z * scaling.z); };
  const hkvMat3 axes = shape.pose.GetRotation();
  // The columns are the box's axes in the entity's space. A box of size (10, 20, 30), turned by 90
  // degrees about z and scaled by (2, 1, 1), becomes (10, 40, 30), because its y axis lies along
  // the entity's x.
  for (int i = 0; i < 3; ++i)
    shape.size[i] = std::max(shape.size[i] * scale(axes.columns[i]).GetLength(), kThinnestBox);
  shape.radius *= GetLargestComponent(scaling);
  shape.length *= GetLargestComponent(scaling);
  shape.pose = {axes, scale(shape.pose.GetTranslation())};
  return shape;
}

// Returns the unscaled shapes. The list is empty if the body is made from the mesh, or if nothing gives it a size.
std::vector<PrimitiveShape> vPhysXRigidBody::DescribePrimitives() const
{
  std::vector<PrimitiveShape> shapes;
  hkvAlignedBBox box;
  const bool hasBox = GetOwnerEntity()->GetCollisionBoundingBox(box, false) && box.IsValid();
  const auto at = [](const hkvVec3& position) { return hkvMat4(hkvMat3(), position); };
  constexpr auto kSphere = PrimitiveShape::Kind::Sphere;
  // A size from the settings wins over the model's bounds. The offset then counts from the
  // entity's origin, but from the centre of the bounds if the size comes from them.
  if (m_Geometry == PhysicsGeometry::Box && !m_BoxSize.IsZero())
    shapes.push_back({.size = m_BoxSize, .pose = at(m_BoxOffset)});
  else if (m_Geometry == PhysicsGeometry::Box && hasBox)
    shapes.push_back({.size = box.GetExtent(), .pose = at(box.GetCenter() + m_BoxOffset)});
  else if (m_Geometry == PhysicsGeometry::Sphere && m_Radius > 0.0f)
    shapes.push_back({.kind = kSphere, .radius = m_Radius, .pose = at(hasBox ? box.GetCenter() : hkvVec3())});
  else if (m_Geometry == PhysicsGeometry::Sphere && hasBox)
    shapes.push_back(
        {.kind = kSphere, .radius = 0.5f * GetLargestComponent(box.GetExtent()), .pose = at(box.GetCenter())});
  else if (m_Geometry == PhysicsGeometry::File)
  {
    // A file that fails to load yields no shapes. The loop binds to a member of the temporary
    // ShapeFile, which keeps it alive until the loop ends.
    for (const BodyDescription& body : ShapeFile::Load(m_FileName.AsChar()).value_or(ShapeFile()).bodies)
      shapes.push_back(body.shape);
  }
  return shapes;
}

ActorShape vPhysXRigidBody::CreateShape(PhysicsWorld& world) const
{
  const VisBaseEntity_cl& entity = *GetOwnerEntity();
  std::vector<PrimitiveShape> primitives = DescribePrimitives();
  for (PrimitiveShape& primitive : primitives)
    primitive = ScalePrimitive(primitive, entity.GetScaling());
  // isnormal rejects a volume that is zero, infinite or NaN. If no shape remains, the mesh decides
  // below, also for the geometries Box, Sphere and File.
  std::erase_if(primitives, [](const PrimitiveShape& primitive) {
    return !std::isnormal(primitive.GetVolume()) || !IsFinitePose(primitive.pose);
  });
  if (!primitives.empty())
    return ActorShape::FromPrimitives(primitives);
  if (!entity.GetMesh())
    return {};
  // Triangles serve only bodies that the simulation doesn't move. A dynamic body with the geometry
  // Mesh gets the convex hull instead.
  if (m_Geometry == PhysicsGeometry::Mesh && GetPhysicsMode() != PhysicsMode::Dynamic)
    return ActorShape::FromTriangles(world.GetCookedMeshes().Get(*entity.GetMesh()), entity.GetScaling());
  return ActorShape::FromHull(entity.GetMesh()->GetData(), entity.GetScaling());
}

VSmartPtr<BulletActor> vPhysXRigidBody::CreateActor(PhysicsWorld& world)
{
  ActorShape shape = CreateShape(world);
  // Without a size and a mesh, the object simply stays out of the world.
  if (!shape.Get())
    return nullptr;
  // Records the starting pose, so that the first BeginStep doesn't take it for a move.
  m_EntityPose = GetActorPose();
  const ActorDescription description{.mode = GetPhysicsMode(),
                                     .group = GetGroup(),
                                     .pose = m_EntityPose,
                                     .mass = ComputeMass(shape),
                                     .owner = GetOwner(),
                                     .object = this};
  return new BulletActor(world, std::move(shape), description);
}

// The physics step

void vPhysXRigidBody::BeginStep(const hkvVec3& motionDelta, float)
{
  // The delta moves only the entity; the comparison below then finds the new pose and passes it to
  // the actor.
  if (motionDelta != hkvVec3())
    GetOwnerEntity()->IncPosition(motionDelta);
  const hkvMat4 pose = GetActorPose();
  if (pose == m_EntityPose)
    return;
  m_EntityPose = pose;
  // A kinematic body follows the entity as a motion, while the others are put at the new place at
  // once.
  if (m_Actor->GetMode() == PhysicsMode::Kinematic)
    m_Actor->Follow(pose);
  else
    m_Actor->Place(pose);
}

void vPhysXRigidBody::WriteBack()
{
  // Comes before the early return, so that resting bodies are drawn too.
  if (m_DebugRendering)
    DrawOutline();
  if (!m_Actor->TakeMoved())
    return;
  const hkvMat4 pose = m_Actor->GetDrawnPose();
  GetOwnerEntity()->SetPosition(pose.GetTranslation());
  GetOwnerEntity()->SetRotationMatrix(pose.GetRotation());
  // Reads the pose back from the entity instead of keeping the actor's. Should the entity return
  // slightly different numbers, the exact comparison in BeginStep would otherwise see a move and
  // place the body again.
  m_EntityPose = GetActorPose();
}

void vPhysXRigidBody::DrawOutline() const
{
  NxDebugRenderable outline;
  // Draws this actor alone and doesn't depend on the scene's visualization scale.
  AddActorOutline(*m_Actor, outline);
  for (const auto& line : outline.GetWireframe())
    VDebugDraw::Line(line.points[0], line.points[1], line.color, false);
}
