/*
 * Switches the ragdoll, collision, controller or gravity of a character during a cutscene, or
 * pushes its ragdoll with an impulse. A node acts in OnStart(), and where its change is temporary,
 * OnEnd() takes it back. The nodes hold only their properties, no pointer and no earlier physics
 * state. OnStart() and OnEnd() therefore look the object up separately and do nothing if it is
 * missing, and what OnEnd() sets follows from the properties, not from what was found at the
 * start.
 */
#include "Engine/Physics/CharacterController.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/EntitySet.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/PositionTracker.h"

// Nodes that change the physics bodies of characters

class RagdollNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&RagdollNode::m_Mode>("Mode", "Turn On while running",
                                   "Operation mode. Whether to turn ragdoll physics on permanently, turn off "
                                   "permanently or turn it on while the node is running.",
                                   "Turn On/Turn Off/Turn On while running");
  }
  // Both modes that turn the ragdoll on act alike here. Only TurnOnWhileRunning is undone in
  // OnEnd(); the other two last beyond the node.
  void OnStart() override
  {
    if (auto* character = GetObject<GrannyEntity>())
      character->SetRagdollEnabled(m_Mode != Mode::TurnOff);
  }
  void OnResume() override {}  // the saved character restores its own ragdoll
  void OnEnd() override
  {
    // The character is looked up only in the temporary mode, so the permanent modes leave through
    // the null check below.
    auto* character = m_Mode == Mode::TurnOnWhileRunning ? GetObject<GrannyEntity>() : nullptr;
    if (!character)
      return;
    character->SetRagdollEnabled(false);
    // Place the character on the ground, because it may still have been falling, and guards have no gravity.
    constexpr hkvVec3 kDeepestFall(0.0f, 0.0f, -500.0f);
    // The search is limited to 500 units downwards. If it finds no ground, the character is not
    // moved.
    if (const std::optional<hkvVec3> ground = character->FindGroundBelow(character->GetPosition(), kDeepestFall))
      character->TeleportTo(*ground, false, false);
  }

private:
  enum class Mode : int32_t
  {
    TurnOn,
    TurnOff,
    TurnOnWhileRunning
  };
  Mode m_Mode = Mode::TurnOnWhileRunning;
};
V_DEFINE_NODE(RagdollNode, Node);

// Knocks a character over.
class ForceNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ForceNode::m_Target>("Target", "",
                                   "The target to apply the force to (can have a bone target). The engineObject "
                                   "entities orientation is used to determine the direction of the force (if set).",
                                   "VaelReference(VisObject3D_cl)");
    list.Add<&ForceNode::m_Strength>("Strength", "25000", "Strength of the force.");
    list.Add<&ForceNode::m_FromPoint>("FromPoint", "", "Point from where the force comes towards the bone.",
                                      "VaelReference");
  }
  void CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters) override
  {
    Node::CollectReferences(entities, parameters);
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    // Adds the target only if it is an Enemy, although OnStart() pushes any GrannyEntity.
    entities.Add(target ? VCast<Enemy>(target->GetObject()) : nullptr);
  }
  void OnStart() override
  {
    const std::unique_ptr<PositionTracker> target = FindTracker("Target", m_Target);
    auto* character = target ? VCast<GrannyEntity>(target->GetObject()) : nullptr;
    if (!character)
      return;
    const char* bone = target->HasExplicitBone() ? target->GetBoneName() : "Hips";
    // The ragdoll is turned on first, because the next two calls act on one of its actors.
    character->SetRagdollEnabled(true);
    // Clears the velocity that the bone already has, so that the impulse alone decides how it
    // starts to move.
    character->SetRagdollActorVelocity(bone, {});
    character->AddForceToRagdollActor(bone, GetForceDirection(*target).GetNormalized() * m_Strength);
  }

private:
  // Returns a direction of any length, from the first source available: from m_FromPoint to the
  // target, then the facing of the node's object, then the facing of the target itself. OnStart()
  // normalizes it, so distance does not matter: with the point at (0, 0, 0), a target at (30, 0,
  // 0) and one at (300, 0, 0) both get the impulse (25000, 0, 0) at the default strength.
  hkvVec3 GetForceDirection(const PositionTracker& target)
  {
    const hkvVec3 origin = ResolvePositionReference(m_FromPoint.AsChar(), GetCutscene());
    if (origin.IsValid())
      return target.GetPosition() - origin;
    const auto* pusher = VaelReference<VisObject3D_cl>::Get(*this);
    return pusher ? pusher->GetDirection() : target.GetObject()->GetDirection();
  }

  VString m_Target;
  float m_Strength = 25000.0f;  // impulse
  VString m_FromPoint;
};
V_DEFINE_NODE(ForceNode, Node);

// Enables or disables the collision of a character, of a bone in its ragdoll, or of a physics blocker.
class CollisionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&CollisionNode::m_Collision>("Collision", "FALSE",
                                          "Whether the entity should collide with other things or not.");
    list.Add<&CollisionNode::m_DurationMode>("DurationMode", "DURING_NODE", kDurationModeHelp, kDurationModes);
    list.Add<&CollisionNode::m_OverridesBlocker>(
        "OverridePhysicBlockerMode", "FALSE",
        "When this parameter is true, the settings of a selected physicblocker will be overriden");
  }
  void OnStart() override { SetCollision(m_Collision); }
  void OnEnd() override
  {
    // Sets the opposite of m_Collision, because the earlier state is not stored. With the default
    // FALSE, collision goes off at the start and on at the end.
    if (m_DurationMode == DurationMode::DuringNode)
      SetCollision(!m_Collision);
  }

private:
  void SetCollision(bool isOn)
  {
    auto* object = GetObject<VisTypedEngineObject_cl>();
    if (VCast<GrannyEntity>(object))
      SetCharacterCollision(isOn);
    else if (auto* blocker = VCast<VaelPhysicBlocker>(object))
      SetBlockerCollision(*blocker, isOn);
  }
  void SetCharacterCollision(bool isOn)
  {
    const CharacterBone bone = FindCharacterBone(*this);
    if (!bone.character)
      return;
    // A named bone changes only its own ragdoll actor; the character's other bodies keep their
    // setting.
    if (bone.isExplicit && !bone.name.IsEmpty())
      return bone.character->SetRagdollActorCollision(bone.name.AsChar(), isOn);
    // Without a bone, the whole ragdoll is switched together with the body that matters outside
    // it: the controller for the avatar, the rigid body for other characters.
    bone.character->SetRagdollCollision(isOn);
    if (VCast<Avatar>(bone.character))
      bone.character->SetControllerCollisionFlag(isOn);
    else
      bone.character->SetRigidBodyCollision(isOn);
  }
  void SetBlockerCollision(VaelPhysicBlocker& blocker, bool isOn) const
  {
    if (!isOn)
      return blocker.DisableCollision();
    // The flags are set only when collision goes on, and this node does not reset them. With
    // Collision FALSE during the node, the override thus takes effect when OnEnd() turns collision
    // on.
    if (m_OverridesBlocker)
      blocker.PhysicBlocker = blocker.LineOfSightBlocker = blocker.Coverable = true;
    blocker.ApplyCollisionFilter();
  }

  bool m_Collision = false;
  DurationMode m_DurationMode = DurationMode::DuringNode;
  bool m_OverridesBlocker = false;  // if set, the blocker blocks everything
};
V_DEFINE_NODE(CollisionNode, Node);

// Takes the controller away from a character, by default for good. OnEnd() attaches it again only
// if m_OnlyDuringNode is set.
class RemoveCharacterControllerNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&RemoveCharacterControllerNode::m_OnlyDuringNode>("OnlyDuringNode", "FALSE", "OnlyDuringNode?");
  }
  void OnStart() override
  {
    if (auto* character = GetObject<GrannyEntity>())
      character->DetachCharacterController();
  }
  void OnEnd() override
  {
    if (auto* character = m_OnlyDuringNode ? GetObject<GrannyEntity>() : nullptr)
      character->AttachCharacterController();
  }

private:
  bool m_OnlyDuringNode = false;
};
V_DEFINE_NODE(RemoveCharacterControllerNode, Node);

// Turns gravity off for the character's controller until the node ends. A character without a
// controller is skipped at the start.
class DisableEntityGravityNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    const auto* character = GetObject<GrannyEntity>();
    if (character && character->GetController())
      character->GetController()->SetControllerGravityEnabled(false);
  }
  void OnEnd() override
  {
    if (auto* character = GetObject<GrannyEntity>())
      character->RestoreControllerGravity();
  }
};
V_DEFINE_NODE(DisableEntityGravityNode, Node);
