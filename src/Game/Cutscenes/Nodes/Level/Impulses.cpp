/*
 * Applies physics to characters and objects at a chosen moment of a cutscene. The first two nodes
 * act once when they start: one hits a character's ragdoll in a direction taken from the avatar's
 * position, the other finds entities by key, wakes their actors and may push them. The last one
 * acts when it ends and leaves the fall itself to the character. If a target, character or actor
 * is missing, the nodes do nothing for it and report no error.
 */
#include "Engine/Physics/Actor.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/VaelGame.h"

// Nodes that push things over

// Lets a character fall away from the avatar.
class AddImpulseVecToActorInAvatarSpaceNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AddImpulseVecToActorInAvatarSpaceNode;
    list.Add<&This::m_Target>("Target", "",
                              "The target to apply the force to (can have a bone target). The engineObject entities "
                              "orientation is used to determine the direction of the force (if set).",
                              "VaelReference(VisObject3D_cl)");
    list.Add<&This::m_Strength>("Strength", "25000", "Strength of the force.");
    list.Add<&This::m_Angle>("Angle", "0", "Angle");
  }
  void OnStart() override
  {
    const hkvVec3 position = FindPosition("Target", m_Target);
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(m_Target);
    // The tracker is used only after a valid position has been found for the same target.
    auto* character = position.IsValid() && avatar ? VCast<GrannyEntity>(tracker->GetObject()) : nullptr;
    if (!character)
      return;
    // Normalizing makes the force independent of the distance. With the avatar at the origin, a
    // target at (300, 400, 0) and an angle of 0, the direction is (0.6, 0.8, 0), and a strength of
    // 25000 gives (15000, 20000, 0).
    const hkvVec3 away = Flatten(RotateAroundUpAxis(position - avatar->GetPosition(), -m_Angle)).GetNormalized();
    const std::string_view bone = tracker->GetBoneName() ? tracker->GetBoneName() : "";
    // A target without a bone is hit at the hips. The text belongs to the tracker, which therefore
    // has to live until this call.
    character->HitRagdollActor(away * m_Strength, bone.empty() ? "Hips" : bone.data());
  }

private:
  VString m_Target;
  float m_Strength = 25000.0f;  // kg cm/s
  float m_Angle = 0.0f;         // degrees
};
V_DEFINE_NODE(AddImpulseVecToActorInAvatarSpaceNode, Node);

// Wakes all physics objects with a given key, and optionally pushes them.
class WakePhysicObjectNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = WakePhysicObjectNode;
    list.Add<&This::m_ObjectKey>("ObjectKey", "", "Wakes up all Physics objects with the given ObjectKey");
    list.Add<&This::m_ImpulseAngle>("ImpulseAngle", "0", "Impulse Angle");
    list.Add<&This::m_ImpulseEnergy>("ImpulseEnergy", "10000",
                                     "Impulse Energy, Target Object needs a mass to be affected");
    list.Add<&This::m_Impulse>("Impulse", "NO_IMPULSE",
                               "Impulse Type, OBJECTSPACE_IMPULSE: angle is object space aligned, WORLDSPACE_IMPULSE: "
                               "angle is world space aligned",
                               "NO_IMPULSE,OBJECTSPACE_IMPULSE,WORLDSPACE_IMPULSE");
  }
  void OnStart() override
  {
    std::vector<VisBaseEntity_cl*> entities;
    // An empty key selects nothing, so a node that isn't filled in has no effect.
    if (!m_ObjectKey.IsEmpty())
      FindObjectsByKey(m_ObjectKey, &entities);
    for (VisBaseEntity_cl* entity : entities)
    {
      // Other kinds of entities may carry the same key; they are skipped, and so are those without
      // an actor.
      const auto* thing = VCast<VaelPhysXEntity>(entity);
      if (NxActor* actor = thing ? thing->GetActor() : nullptr)
        Wake(*actor, thing->GetDirection());
    }
  }

private:
  // In the same order as the names listed for the "Impulse" property.
  enum class Impulse : int32_t
  {
    None,
    ObjectSpace,
    WorldSpace
  };
  void Wake(NxActor& actor, const hkvVec3& ahead) const
  {
    actor.WakeUp();
    // Waking alone is enough for an object to react again to gravity and contacts.
    if (m_Impulse == Impulse::None)
      return;
    // The angle is measured from the object's own direction or from the world's x axis.
    const hkvVec3 direction = m_Impulse == Impulse::ObjectSpace ? ahead : hkvVec3(1, 0, 0);
    // NX_IMPULSE changes the velocity at once by impulse divided by mass: 10000 kg cm/s gives an
    // object of 50 kg a speed of 200 cm/s. The angle keeps its sign here, while the node for
    // characters negates it.
    actor.AddForce(RotateAroundUpAxis(direction, m_ImpulseAngle) * m_ImpulseEnergy, NX_IMPULSE);
  }

  VString m_ObjectKey;
  float m_ImpulseAngle = 0.0f;       // degrees
  float m_ImpulseEnergy = 10000.0f;  // kg cm/s
  Impulse m_Impulse = Impulse::None;
};
V_DEFINE_NODE(WakePhysicObjectNode, Node);

// When the node ends, prepares the character's ragdoll. The character continues until it touches something, and then
// falls.
class ActivateRagdollOnCollisionNode : public Node
{
  V_DECLARE_CLASS

public:
  // Acts at the end rather than at the start, so the length of the node sets the moment from which
  // a touch makes the character fall.
  void OnEnd() override
  {
    if (auto* character = GetObject<GrannyEntity>())
      character->ActivateRagdollOnCollision();
  }
};
V_DEFINE_NODE(ActivateRagdollOnCollisionNode, Node);
