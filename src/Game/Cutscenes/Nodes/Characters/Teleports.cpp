/*
 * Moves a character to a place by vanishing, flying there and appearing again, and optionally
 * plays an animation on arrival. The nodes advance a small state machine or flag in
 * ExecEachFrame(), and IsFinished() holds the node until it is through. The helpers below are
 * shared: IsVanishing() delays the flight until the avatar has vanished, MoveTowards() flies one
 * frame at a time, and Appear() ends the invisibility. Only the avatar has a TeleportEffect; other
 * characters fly without one. OnEnd() has to leave the character visible even if the flight was
 * cut short, so it calls Appear() once more.
 */
#include "Engine/Navigation/NavMesh.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <optional>

// Nodes that move a character with a shadow teleport. The avatar is invisible meanwhile.

// Returns the avatar's effect, or null for other characters.
static TeleportEffect* GetTeleportEffect(GrannyEntity* character)
{
  const auto* avatar = VCast<Avatar>(character);
  return avatar ? &avatar->GetTeleportEffect() : nullptr;
}

// Returns false for characters without an effect, so they can start to fly without waiting.
static bool IsVanishing(GrannyEntity& character)
{
  const TeleportEffect* effect = GetTeleportEffect(&character);
  return effect && effect->GetPhase() == TeleportPhase::Vanishing;
}

// Makes the character appear if it is invisible.
static void Appear(GrannyEntity& character)
{
  TeleportEffect* effect = GetTeleportEffect(&character);
  // Does nothing in the other phases, so the nodes can call this on arrival and again in OnEnd().
  if (effect && (effect->GetPhase() == TeleportPhase::Vanishing || effect->GetPhase() == TeleportPhase::Gone))
    effect->StartAppear();
}

// Moves the character towards the target for one frame. Returns true if it has arrived, or if the target is invalid.
// The character appears on arrival: this ends the ragdoll, so that it can be placed by its feet.
static bool MoveTowards(GrannyEntity& character, const hkvVec3& target)
{
  // Compared after this frame's flight: with 12 units left the flight goes on in the next frame,
  // with 10 or fewer the character is put exactly on the target.
  constexpr float kArrivalDistance = 10.0f;
  // Reporting an arrival keeps the caller from waiting forever. The character is neither moved nor
  // made to appear here.
  if (!target.IsValid())
    return true;
  character.FlyTowards(target, kTeleportSpeed);
  if (character.GetPosition().GetDistanceTo(target) > kArrivalDistance)
    return false;
  Appear(character);
  character.TeleportTo(target, false, true);
  return true;
}

// Plays the animation that a character starts with when it appears.
static void PlayStartPose(Node& node, NodeAnimationPlayback& pose, GrannyEntity& character, const VString& name,
                          float duration = 0.0f)
{
  AnimPlayRequest request(name);
  // The character has just been put in its place, so the pose must show at once, without a blend,
  // and must not carry the character away by root motion.
  request.m_NoBlend = true;
  request.m_RootMotion = false;
  request.m_fDuration = duration;
  PlayNodeAnimation(pose, character, request, NodeAnimationSlot::Overlay);
  // An id of 0 means that the animation was not started, which is reported at the EffectName
  // property.
  if (pose.m_AnimationId == 0)
    node.AppendErrorText("EffectName", FormatString("Unknown Animation '%s'", name.AsChar()));
}

// Base of the nodes that teleport to a place next to an object.
class TeleportAroundObjectNode : public Node
{
public:
  void OnStart() override
  {
    // Done is the state for every early return below, so a node without a character or a free
    // place does not hold up the cutscene.
    m_State = State::Done;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    g_Callbacks.OnAnimationEvent.RegisterCallback(&m_Events);
    const hkvVec3 target = FindFoot();
    // The place is chosen once, at the start. If the target moves during the flight, the character
    // still goes to the old place.
    const std::optional<hkvVec3> place = target.IsValid() ? FindPlace(target) : std::nullopt;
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
    // The list is emptied before the names are emitted, so each recorded event is emitted once,
    // and one that is recorded meanwhile waits for the next frame.
    for (const VString& name : std::exchange(m_Events.m_Names, {}))
      EmitChannel(name);
  }
  bool IsFinished() override { return m_State == State::Done && Node::IsFinished(); }
  void OnAbort() override
  {
    auto* character = VaelReference<GrannyEntity>::Get(*this, false);
    if (TeleportEffect* effect = GetTeleportEffect(character))
      effect->Stop();
    // The start pose is still playing in this state, so the character has to be taken out of it.
    if (m_State == State::Posing && character)
      character->LeaveSpecialMoveState();
    // Appear() has not run yet during the flight, so visibility is restored directly. This also
    // covers characters without an effect.
    if (m_State == State::Flying && character)
      character->SetVisible(true);
    m_State = State::Done;
  }
  void OnEnd() override
  {
    g_Callbacks.OnAnimationEvent.DeregisterCallback(&m_Events);
    // StartPose() may have registered m_Pose. It is a member of this node, so the callback must
    // not keep it after the node has ended.
    g_Callbacks.OnAnimationFinished.DeregisterCallback(&m_Pose);
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    Appear(*avatar);  // another node may have stopped this one during the flight
    // Undoes the switch to the teleport camera in Step().
    VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(avatar, kCameraMode_Walk);
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // State, place and direction are saved together, so that a loaded node continues its flight to
    // the place already chosen.
    SaveGameExchangeEnum(m_State);
    SaveGameExchangeVec3(m_Place);
    SaveGameExchangeVec3(m_Direction);
  }

protected:
  // Returns where the character shall go, or nullopt to skip the teleport. It is called once, from
  // OnStart(), with a valid target.
  virtual std::optional<hkvVec3> FindPlace(const hkvVec3& target) const = 0;
  // Returns true if the node must wait for the end of the animation.
  virtual bool StartPose(GrannyEntity& /*character*/) { return false; }

  // Returns the first free place on the circle, beginning on the avatar's side.
  static std::optional<hkvVec3> FindFreePlace(const hkvVec3& centre, float radius)
  {
    hkvVec3 place;
    // The place is an output of IsKillAreaFree() and is read only if that call succeeds.
    return GetInstantKillManager().IsKillAreaFree(centre, place, radius) ? std::optional(place) : std::nullopt;
  }

  VString m_Target;
  NodeAnimationPlayback m_Pose;

private:
  // The states are passed in this order, except that Arrive() skips Posing if StartPose() has
  // nothing to wait for.
  enum class State : int32_t
  {
    Ready,
    Flying,
    Posing,
    Done
  };
  // Returns the target's position on the ground. For characters, the tracker would return the position of the head.
  hkvVec3 FindFoot()
  {
    const hkvVec3 position = FindPosition("Target", m_Target);
    const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(m_Target);
    const auto* character = tracker ? VCast<GrannyEntity>(tracker->GetObject()) : nullptr;
    // An explicitly chosen bone is respected: only a character without one is replaced by its own
    // position.
    return character && !tracker->HasExplicitBone() ? character->GetPosition() : position;
  }
  // Makes at most one change of state per frame. In Flying, IsVanishing() is tested before
  // MoveTowards(), because the latter already moves the character, and the avatar must not be seen
  // flying.
  void Step(GrannyEntity& character)
  {
    if (m_State == State::Ready)
    {
      VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(&character, kCameraMode_Teleport);
      if (TeleportEffect* effect = GetTeleportEffect(&character))
        effect->StartVanish();
      m_State = State::Flying;
    }
    else if (m_State == State::Flying && !IsVanishing(character) && MoveTowards(character, m_Place))
      Arrive(character);
    else if (m_State == State::Posing && m_Pose.IsOver())
      m_State = State::Done;
  }
  void Arrive(GrannyEntity& character)
  {
    hkvMat3 rotation;
    rotation.setLookInDirectionMatrix(m_Direction);
    // The rotation is set before StartPose(), so that the animation starts facing the target.
    character.SetRotation(rotation);
    if (VCast<Avatar>(&character))
      g_Callbacks.OnAvatarTeleported.TriggerCallbacks();
    // Posing is entered only if the node has to wait for the animation; otherwise the node is done
    // on arrival.
    m_State = StartPose(character) ? State::Posing : State::Done;
  }

  State m_State = State::Done;
  hkvVec3 m_Place;
  hkvVec3 m_Direction;  // direction from m_Place to the target
  AnimationEventRecorder m_Events;
};

// Goes to the point of the navigation mesh nearest to the target, within m_Radius. It has no start
// pose, so it is done on arrival.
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
  std::optional<hkvVec3> FindPlace(const hkvVec3& target) const override
  {
    constexpr float kBesideTarget = 70.0f;
    const NavMeshContainer* mesh = GetSceneNavMesh();
    const NavMeshPoint nearest = mesh ? mesh->searchNearestPoint(target, m_Radius) : NavMeshPoint();
    // Without a mesh, or with no point in range, there is no place and the node does not teleport.
    if (!nearest.node.IsValid())
      return std::nullopt;
    // A nearest point with other x or y values lies beside the target and can be used as it is.
    // For a target at (100, 200, 50), the point (130, 200, 40) is taken, but (100, 200, 40) lies
    // directly below it and would put the character into the target.
    if (nearest.position.x != target.x || nearest.position.y != target.y)
      return nearest.position;
    // Looks for a free place 70 units away instead, and takes the point at the target after all if
    // there is none.
    return FindFreePlace(target, kBesideTarget).value_or(nearest.position);
  }

private:
  float m_Radius = 300.0f;
};
V_DEFINE_NODE(TeleportToNearestNavmeshPositionAroundObjectNode, Node);

// Goes to a free place at m_Distance from the target and can start an animation there. Without a
// free place it does not teleport.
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
  // The name must be the same as the one that StartPose() emits.
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back("StartAnimation"); }

protected:
  std::optional<hkvVec3> FindPlace(const hkvVec3& target) const override
  {
    return FindFreePlace(target, m_Distance);
  }
  bool StartPose(GrannyEntity& character) override
  {
    if (m_EffectName.IsEmpty())
      return false;
    // Registered before the animation starts, so that its end cannot be missed. Without m_Block
    // nobody waits for it.
    if (m_Block)
      g_Callbacks.OnAnimationFinished.RegisterCallback(&m_Pose);
    PlayStartPose(*this, m_Pose, character, m_EffectName);
    EmitChannel("StartAnimation");
    return m_Block;
  }

private:
  float m_Distance = 100.0f;
  VString m_EffectName;
  bool m_Block = true;
};
V_DEFINE_NODE(TeleportToFreePositionAroundObjectNode, Node);

// Teleports a character to the target. Without a target, the avatar disappears for the node's Length.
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
    // Keeps the node running until ExecEachFrame() has run at least once.
    m_HasArrived = false;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    // Collision, gravity and root motion would disturb the flight. OnEnd() turns all three on
    // again.
    character->SetControllerCollisionFlag(false);
    if (vPhysXCharacterController* controller = character->GetController())
      controller->SetControllerGravityEnabled(false);
    character->SetRootMotionEnabled(false);
    if (TeleportEffect* effect = GetTeleportEffect(character))
      effect->StartVanish();
    GetCutscene()->GetLocks().PrepareAvatar(true);
    ShowWeapon(*character, false);
  }
  void ExecEachFrame() override
  {
    // Set first, so that a node without a target or character does not wait for an arrival. With
    // an empty m_Target the avatar thus stays invisible until the node's normal end.
    m_HasArrived = true;
    auto* character = m_Target.IsEmpty() ? nullptr : GetObject<GrannyEntity>();
    // The position is read anew each frame, so the flight follows a moving target, and after the
    // arrival the character is kept on it until the node ends.
    const hkvVec3 target = character ? FindPosition("Target", m_Target) : hkvVec3::Unset();
    if (!target.IsValid())
      return;
    m_HasArrived = !IsVanishing(*character) && MoveTowards(*character, target);
    if (!m_HasArrived)
      return;
    character->TeleportTo(target, true, true);
    Appear(*character);
  }
  // The node may run longer than planned: it waits for the arrival even if the base class is
  // already finished.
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
    // Puts the character on the target even if the flight did not get there. This comes before
    // collision and gravity are restored, so that they do not act at a place along the way.
    if (const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target))
      character->TeleportTo(target->GetPosition(), false, true);
    character->ResetAfterTeleport();
    character->SetControllerCollisionFlag(true);
    character->RestoreControllerGravity();
    character->SetRootMotionEnabled(true);
    Appear(*character);
    ShowWeapon(*character, true);
  }

private:
  static void ShowWeapon(GrannyEntity& character, bool isVisible)
  {
    // Only enemies have their weapon hidden and shown here; for other characters nothing happens.
    const auto* enemy = VCast<Enemy>(&character);
    if (Weapon* weapon = enemy ? enemy->GetWeapon() : nullptr)
      weapon->SetVisible(isVisible);
  }

  VString m_Target;
  bool m_HasArrived = false;
};
V_DEFINE_NODE(TeleportNode, Node);

// Teleports the avatar and plays his part in an animation for two, such as a kill. He appears where his animation must
// start relative to the character of engineObjectID or, without such a character, at the target.
class TeleportIntoPoseNode : public AnimationPreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = TeleportIntoPoseNode;
    list.Add<&This::m_Target>("Target", "", "Target point to teleport to.", "VaelReference");
    list.Add<&This::m_TargetLookAt>("TargetLookAt", "", "Target look at point when teleporting.", "VaelReference");
    list.Add<&This::m_EffectName>("EffectName", "", "Animation effect name to use as start pose.", "Animations");
    list.Add<&This::m_EffectNameFoe>("EffectNameFoe", "",
                                     "Animation effect name to use as start pose for the enemy (to calculate delta).",
                                     "Animations");
    list.Add<&This::m_Block>("Block", "TRUE", "If true, the node will block until animation finished playing.");
    list.Add<&This::m_TeleportsToIdle>("TeleportToIdleAfterwards", "TRUE",
                                       "If true, Teleport again into idle animation on the ground after finishing the "
                                       "first animation.");
    list.Add<&This::m_Duration>(
        "FixedAnimationDuration", "0",
        "Set the duration of an animation to a fixed value (0 means original animation duration)");
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back("kill"); }
  void OnStart() override
  {
    // Set before the base class starts pre-caching, because OnAbort() reads this step and must
    // find that nothing has happened yet.
    m_Step = Step::Vanish;
    // No pose is playing until StartPose() starts one, so an abort during the flight has none to
    // leave.
    m_Pose.m_IsFinished = true;
    AnimationPreCacheNode::OnStart();
  }
  void ExecEachFrame() override
  {
    // No step is taken while the animations are loading. The flight must not begin earlier,
    // because PlaceBesidePartner() reads root motion from them.
    if (IsPreCachePending())
      return;
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    m_Step = avatar ? TakeStep(*avatar) : Step::Done;
  }
  bool IsFinished() override { return m_Step == Step::Done && AnimationPreCacheNode::IsFinished(); }
  void OnAbort() override
  {
    AnimationPreCacheNode::OnAbort();
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    // In the first step the avatar has neither vanished nor moved, so there is nothing to undo.
    if (!avatar || m_Step == Step::Vanish)
      return;
    avatar->GetTeleportEffect().Stop();  // also makes the avatar visible
    if (!m_Pose.IsOver())
      avatar->LeaveSpecialMoveState();
  }
  void OnEnd() override
  {
    g_Callbacks.OnAnimationFinished.DeregisterCallback(&m_Pose);
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    Appear(*avatar);  // another node may have stopped this one during the flight
    VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(avatar, kCameraMode_Walk);
    // In this case nothing else ends the pose. With m_TeleportsToIdle the idle animation replaces
    // it, and without m_Block the animation plays on after the node.
    if (m_Block && !m_TeleportsToIdle)
      avatar->LeaveSpecialMoveState();
  }
  void ExchangeState() override
  {
    AnimationPreCacheNode::ExchangeState();
    SaveGameExchangeEnum(m_Step);
  }

protected:
  // This node does not play the partner's animation, but needs it to work out where the avatar
  // must stand.
  std::vector<VString> GetAnimationNames() override { return {m_EffectName, GetPartnersAnimation()}; }
  void Begin() override { GetCutscene()->GetLocks().PrepareAvatar(true); }

private:
  // The steps are passed in this order. StartPose() skips from Fly to Done if it does not have to
  // wait, and Pose goes to Done if the avatar need not return to the ground.
  enum class Step : int32_t
  {
    Vanish,
    Fly,
    Pose,
    ReturnToGround,
    AppearOnGround,
    Done
  };
  // Returns the first animation of the list, which is separated by commas.
  VString GetPartnersAnimation() const { return m_EffectNameFoe.View().substr(0, m_EffectNameFoe.View().find(',')); }

  // Takes one step per frame and returns the step for the next one. Returning the current step
  // means waiting.
  Step TakeStep(Avatar& avatar)
  {
    TeleportEffect& effect = avatar.GetTeleportEffect();
    switch (m_Step)
    {
      case Step::Vanish:
        VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(&avatar, kCameraMode_Teleport);
        effect.StartVanish();
        return Step::Fly;
      case Step::Fly:
        // The order matters: Place() moves the avatar and may do so only when he has vanished, and
        // StartPose() runs only on arrival.
        return !IsVanishing(avatar) && Place(avatar) ? StartPose(avatar) : Step::Fly;
      case Step::Pose:
        if (!m_Pose.IsOver())
          return Step::Pose;
        if (!m_TeleportsToIdle)
          return Step::Done;
        effect.StartVanish();
        return Step::ReturnToGround;
      case Step::ReturnToGround:
        // The drop starts from the tracker's position, which for a character is the head, and not
        // from the entity's own position.
        avatar.TeleportTo(DropToGround(CreatePositionTrackerFromObject(&avatar)->GetPosition(), &avatar), false, true);
        avatar.PlayOverlayAnimationByName("pla_duck_idle_01");
        return Step::AppearOnGround;
      // Comes a frame after the teleport, so that the avatar is already on the ground with his
      // idle animation when he starts to appear.
      case Step::AppearOnGround:
        effect.StartAppear();
        break;
      case Step::Done:
        break;
    }
    return Step::Done;
  }

  // Moves the avatar to his place. Returns true if he has arrived. If an animation or character is missing, he stays
  // where he is.
  bool Place(Avatar& avatar)
  {
    // The place beside the partner is worked out from both animations, so without one of their
    // names the target is used instead.
    return m_EffectName.IsEmpty() || m_EffectNameFoe.IsEmpty() ? PlaceAtTarget(avatar) : PlaceBesidePartner(avatar);
  }
  bool PlaceAtTarget(Avatar& avatar)
  {
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    if (target && !MoveTowards(avatar, target->GetPosition()))
      return false;
    // The direction depends on where the avatar stands, so he is turned only after the arrival.
    // Without a target he turns on the spot.
    if (const std::unique_ptr<PositionTracker> lookAt = CreatePositionTracker(m_TargetLookAt))
    {
      hkvMat3 rotation;
      rotation.setLookInDirectionMatrix(Flatten(lookAt->GetPosition() - avatar.GetPosition()));
      avatar.SetRotation(rotation);
    }
    return true;
  }
  bool PlaceBesidePartner(Avatar& avatar)
  {
    hkvVec3 start, partnersStart;
    hkvQuat rotation, partnersRotation;
    const auto* partner = GetObject<GrannyEntity>();
    // The root motions are filled in by these calls and are used only if both succeed.
    if (!partner || !GetAnimationRootMotion(m_EffectName.AsChar(), start, rotation) ||
        !GetAnimationRootMotion(GetPartnersAnimation().AsChar(), partnersStart, partnersRotation))
      return true;
    const hkvMat3& partnersSpace = partner->GetRotationMatrix();
    // Both animations are made in one common space, so the difference of their starts, turned by
    // the partner's rotation, is the avatar's offset. With starts at (100, 0, 0) and (20, 0, 0)
    // and an unrotated partner at (1000, 0, 0), he goes to (1080, 0, 0).
    if (!MoveTowards(avatar, partner->GetPosition() + partnersSpace * (start - partnersStart)))
      return false;
    // The inverse is a pure rotation only for a quaternion of unit length.
    partnersRotation.Normalize();
    // Takes the partner's start rotation out of the avatar's and applies the rest in the partner's
    // space. If both animations start with the same rotation, the avatar faces the same way as his
    // partner.
    avatar.SetRotation(partnersSpace * hkvMat3(rotation * partnersRotation.GetInverse()));
    return true;
  }

  Step StartPose(Avatar& avatar)
  {
    // Needed although MoveTowards() does this on arrival, because Place() also returns true
    // without any flight if a target, character or animation is missing.
    Appear(avatar);
    g_Callbacks.OnAvatarTeleported.TriggerCallbacks();
    if (m_EffectName.IsEmpty())
      return Step::Done;
    // Registered before playing, so that the end of a very short animation is noticed as well.
    if (m_Block)
      g_Callbacks.OnAnimationFinished.RegisterCallback(&m_Pose);
    PlayStartPose(*this, m_Pose, avatar, m_EffectName, m_Duration);
    // Emitted when the animation starts, not when it ends, and not at all without an animation
    // name.
    EmitChannel("kill");
    return m_Block ? Step::Pose : Step::Done;
  }

  VString m_Target;
  VString m_TargetLookAt;
  VString m_EffectName;
  VString m_EffectNameFoe;
  bool m_Block = true;
  bool m_TeleportsToIdle = true;
  float m_Duration = 0.0f;  // seconds; 0 keeps the duration of the animation

  Step m_Step = Step::Done;
  NodeAnimationPlayback m_Pose;
};
V_DEFINE_NODE(TeleportIntoPoseNode, PreCacheNode);
