#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMesh.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/VaelGame.h"

#include <optional>

// Nodes that let a character fly to a place, as the shadow teleport does. The avatar vanishes meanwhile.

// Moves the character by the way of one frame. Returns true once it is there.
static bool FlyTowards(GrannyEntity& character, const hkvVec3& target)
{
  constexpr float kSpeed = 1500.0f;  // cm/s
  constexpr float kArrivalDistance = 10.0f;
  const hkvVec3 offset = target - character.GetPosition();
  const float distance = offset.GetLength();
  if (distance <= kArrivalDistance)
    return true;
  const float step = Vision::GetTimer()->GetTimeDifference() * kSpeed;
  const hkvVec3 way = step < distance ? offset * (step / distance) : offset;
  character.PushRagdollHips(way);
  character.TeleportTo(character.GetPosition() + way, false, false);
  return false;
}

// The avatar's; null for other characters.
static TeleportEffect* GetTeleportEffect(GrannyEntity* character)
{
  const auto* avatar = VCast<Avatar>(character);
  return avatar ? &avatar->GetTeleportEffect() : nullptr;
}

static bool IsVanishing(GrannyEntity& character)
{
  const TeleportEffect* effect = GetTeleportEffect(&character);
  return effect && effect->GetPhase() == TeleportPhase::Vanishing;
}

// No effect for a character who has appeared already.
static void Appear(GrannyEntity& character)
{
  TeleportEffect* effect = GetTeleportEffect(&character);
  if (effect && (effect->GetPhase() == TeleportPhase::Vanishing || effect->GetPhase() == TeleportPhase::Gone))
    effect->StartAppear();
}

// What the two nodes that fly next to an object have in common.
class TeleportAroundObjectNode : public Node
{
public:
  void OnStart() override
  {
    m_State = State::Done;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    g_Callbacks.OnAnimationEvent.RegisterCallback(&m_Events);
    const hkvVec3 target = FindFoot();
    const std::optional<hkvVec3> place = target.IsValid() ? FindPlace(*character, target) : std::nullopt;
    if (!place)
      return;
    m_State = State::Ready;
    m_Place = *place;
    m_Direction = Flatten(target - m_Place);
  }
  void ExecEachFrame() override
  {
    if (auto* character = GetObject<GrannyEntity>())
      Step(*character);
    for (const VString& name : std::exchange(m_Events.m_Names, {}))
      EmitChannel(name);
  }
  bool IsFinished() override { return m_State == State::Done && Node::IsFinished(); }
  void OnAbort() override
  {
    auto* character = VaelReference<GrannyEntity>::Get(*this, false);
    if (TeleportEffect* effect = GetTeleportEffect(character))
      effect->Stop();
    if (m_State == State::Posing && character)
      character->LeaveSpecialMoveState();
    if (m_State == State::Flying && character)
      character->SetVisible(true);
    m_State = State::Done;
  }
  void OnEnd() override
  {
    g_Callbacks.OnAnimationEvent.DeregisterCallback(&m_Events);
    g_Callbacks.OnAnimationFinished.DeregisterCallback(&m_Pose);
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(avatar, kCameraMode_Walk);
  }

protected:
  virtual std::optional<hkvVec3> FindPlace(const GrannyEntity& character, const hkvVec3& target) const = 0;
  virtual bool StartPose(GrannyEntity& /*character*/) { return false; }  // true if the node waits for its end

  // The first free place on the circle, beginning on the avatar's side.
  static std::optional<hkvVec3> FindFreePlace(const GrannyEntity& character, const hkvVec3& centre, float radius)
  {
    constexpr int kPlaceCount = 24;
    constexpr hkvVec3 kAboveGround(0, 0, 10);
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    const GrannyEntity& visitor = avatar ? *avatar : character;
    const hkvVec3 offset = Flatten(visitor.GetPosition() - centre);
    const hkvVec3 first = (offset.IsZero() ? hkvVec3(1, 0, 0) : offset.GetNormalized()) * radius;
    for (int i = 0; i < kPlaceCount; ++i)
    {
      const hkvVec3 place = centre + kAboveGround + RotateAroundUpAxis(first, 360.0f * i / kPlaceCount);
      if (visitor.IsCapsuleFreeAt(place))
        return place;
    }
    return std::nullopt;
  }

  VString m_Target;
  NodeAnimationPlayback m_Pose;

private:
  enum class State
  {
    Ready,
    Flying,
    Posing,
    Done
  };
  // Of a character, what is tracked is the head.
  hkvVec3 FindFoot()
  {
    const hkvVec3 position = FindPosition("Target", m_Target);
    const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(m_Target);
    const auto* character = tracker ? VCast<GrannyEntity>(tracker->GetObject()) : nullptr;
    return character && !tracker->HasExplicitBone() ? character->GetPosition() : position;
  }
  void Step(GrannyEntity& character)
  {
    if (m_State == State::Ready)
    {
      VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(&character, kCameraMode_Teleport);
      if (TeleportEffect* effect = GetTeleportEffect(&character))
        effect->StartVanish();
      m_State = State::Flying;
    }
    else if (m_State == State::Flying && !IsVanishing(character) && FlyTowards(character, m_Place))
      Arrive(character);
    else if (m_State == State::Posing && m_Pose.m_IsFinished)
      m_State = State::Done;
  }
  void Arrive(GrannyEntity& character)
  {
    hkvMat3 rotation;
    rotation.setLookInDirectionMatrix(m_Direction);
    character.SetRotation(rotation);
    if (VCast<Avatar>(&character))
    {
      Appear(character);
      IVisCallbackDataObject_cl data(&g_Callbacks.OnAvatarTeleported);
      g_Callbacks.OnAvatarTeleported.TriggerCallbacks(&data);
    }
    m_State = StartPose(character) ? State::Posing : State::Done;
  }

  State m_State = State::Done;
  hkvVec3 m_Place;
  hkvVec3 m_Direction;  // from there to the target
  AnimationEventRecorder m_Events;
};

class TeleportToNearestNavmeshPositionAroundObjectNode : public TeleportAroundObjectNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = TeleportToNearestNavmeshPositionAroundObjectNode;
    list.Add<&This::m_Target>("Target", "", "Grenade target", "VaelReference(VisObject3D_cl)");
    list.Add<&This::m_Radius>("Radius", "300", "Target Radius to the destinationobject in cm");
  }

protected:
  std::optional<hkvVec3> FindPlace(const GrannyEntity& character, const hkvVec3& target) const override
  {
    constexpr float kBesideTarget = 70.0f;
    const NavMeshContainer* mesh = GetSceneNavMesh();
    const NavMeshPoint nearest = mesh ? mesh->searchNearestPoint(target, m_Radius) : NavMeshPoint();
    if (!nearest.node.IsValid())
      return std::nullopt;
    if (nearest.position.x != target.x || nearest.position.y != target.y)
      return nearest.position;
    return FindFreePlace(character, target, kBesideTarget).value_or(nearest.position);
  }

private:
  float m_Radius = 300.0f;
};
V_DEFINE_NODE(TeleportToNearestNavmeshPositionAroundObjectNode, Node);

class TeleportToFreePositionAroundObjectNode : public TeleportAroundObjectNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = TeleportToFreePositionAroundObjectNode;
    list.Add<&This::m_Target>("Target", "", "Grenade target", "VaelReference(VisObject3D_cl)");
    list.Add<&This::m_Distance>("DistanceToObject", "100", "Target Distance to the destinationobject in cm");
    list.Add<&This::m_EffectName>("EffectName", "", "Animation effect name to use as start pose.", "Animations");
    list.Add<&This::m_Block>("Block", "TRUE", "If true, the node will block until animation finished playing.");
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back("StartAnimation"); }

protected:
  std::optional<hkvVec3> FindPlace(const GrannyEntity& character, const hkvVec3& target) const override
  {
    return FindFreePlace(character, target, m_Distance);
  }
  bool StartPose(GrannyEntity& character) override
  {
    if (m_EffectName.IsEmpty())
      return false;
    if (m_Block)
      g_Callbacks.OnAnimationFinished.RegisterCallback(&m_Pose);
    AnimPlayRequest request(m_EffectName);
    request.m_NoBlend = true;
    request.m_RootMotion = false;
    PlayNodeAnimation(m_Pose, character, request, NodeAnimationSlot::Overlay);
    if (m_Pose.m_AnimationId == 0)
      AppendErrorText("EffectName", FormatString("Unknown Animation '%s'", m_EffectName.AsChar()));
    EmitChannel("StartAnimation");
    return m_Block;
  }

private:
  float m_Distance = 100.0f;
  VString m_EffectName;
  bool m_Block = true;
};
V_DEFINE_NODE(TeleportToFreePositionAroundObjectNode, Node);

// Without a target, the avatar vanishes for the length of the node.
class TeleportNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&TeleportNode::m_Target>("Target", "",
                                      "Target point to teleport to. Can be empty, in which case only the teleport "
                                      "effect is played until the node ends.",
                                      "VaelReference");
  }
  void OnStart() override
  {
    m_HasArrived = false;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    character->SetControllerCollisionFlag(false);
    if (vPhysXCharacterController* controller = character->GetController())
      controller->SetControllerGravityEnabled(false);
    if (TeleportEffect* effect = GetTeleportEffect(character))
      effect->StartVanish();
    GetCutscene()->PrepareAvatar(true);
    ShowWeapon(*character, false);
  }
  void ExecEachFrame() override
  {
    m_HasArrived = true;
    auto* character = m_Target.IsEmpty() ? nullptr : GetObject<GrannyEntity>();
    const hkvVec3 target = character ? FindPosition("Target", m_Target) : hkvVec3::Unset();
    if (!target.IsValid())
      return;
    m_HasArrived = !IsVanishing(*character) && FlyTowards(*character, target);
    if (!m_HasArrived)
      return;
    character->TeleportTo(target, true, true);
    Appear(*character);
  }
  bool IsFinished() override { return m_HasArrived && Node::IsFinished(); }
  void OnAbort() override
  {
    if (TeleportEffect* effect = GetTeleportEffect(VaelReference<GrannyEntity>::Get(*this, false)))
      effect->Stop();
  }
  void OnEnd() override
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    if (const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target))
      character->TeleportTo(target->GetPosition(), false, true);
    character->ResetAfterTeleport();
    character->SetControllerCollisionFlag(true);
    character->RestoreControllerGravity();
    Appear(*character);
    ShowWeapon(*character, true);
  }

private:
  static void ShowWeapon(GrannyEntity& character, bool isVisible)
  {
    const auto* enemy = VCast<Enemy>(&character);
    if (Weapon* weapon = enemy ? enemy->GetWeapon() : nullptr)
      weapon->SetVisible(isVisible);
  }

  VString m_Target;
  bool m_HasArrived = false;
};
V_DEFINE_NODE(TeleportNode, Node);
