/*
 * These nodes turn an object towards a target position, the first by aiming, the second by turning
 * the whole object, the third by moving the head and, where needed, the body. Characters receive
 * requests through GrannyEntity, which carries out the movement over the following frames. Other
 * objects are interpolated by TurnObject from the direction stored in OnStart, so that stored
 * direction must stay unchanged while the node runs. Positions are resolved again whenever a node
 * acts, and an unresolved or too close target leaves the object as it is.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Camera.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/MathHelpers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"

// Nodes that turn an object towards a target. Characters turn with their animations; other objects are rotated during
// the node's Length.

static constexpr hkvVec3 kForward(1, 0, 0);
// Compared with squared lengths, so the real limit is about 0.032 units. A shorter offset gives no
// usable direction.
static constexpr float kShortestLookSquared = 0.001f;

// Interpolates rotations instead of the vectors themselves, so the angle changes evenly with
// progress. From (1, 0, 0) to (0, 1, 0), a progress of 0.5 gives 45 degrees, about (0.71, 0.71,
// 0).
static void TurnObject(VisObject3D_cl& object, const hkvVec3& start, const hkvVec3& end, float progress)
{
  object.SetDirection(
      hkvQuat::Slerp(RotationBetweenVectors(kForward, start), RotationBetweenVectors(kForward, end), progress) *
      kForward);
}

class AimAtNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.SetArchiveVersion(1);
    list.Add<&AimAtNode::m_Target>("Target", "", "Target to aim at after 'Length' seconds.",
                                   "VaelReference(VisObject3D_cl)");
  }
  void OnStart() override
  {
    m_AimTime = 0.0f;
    if (const auto* object = GetObject<VisObject3D_cl>())
      m_StartDirection = object->GetDirection();
  }
  void ExecEachFrame() override
  {
    auto* object = GetObject<VisObject3D_cl>();
    if (!object)
      return;
    // The time advances before the target is checked, so it keeps counting in frames where the
    // target can't be resolved.
    m_AimTime += Vision::GetTimer()->GetTimeDifference();
    const hkvVec3 target = FindPosition("Target", m_Target);
    if (!target.IsValid())
      return;
    // A character takes the target point and the elapsed aiming time, so GetProgress has no
    // influence on its aim.
    if (auto* character = VCast<GrannyEntity>(object))
      return character->AimAt(target, m_AimTime);
    // An offset of (0.02, 0, 0) has a squared length of 0.0004 and is rejected; the object then
    // keeps its last direction.
    const hkvVec3 offset = target - FindPosition("engineObjectID", m_EngineObjectID);
    if (offset.IsValid() && offset.GetLengthSquared() >= kShortestLookSquared)
      TurnObject(*object, m_StartDirection, offset, GetProgress());
  }
  void OnEnd() override
  {
    // Only characters hold an aiming state that has to be released. Other objects keep the
    // direction from the last frame.
    if (auto* character = VCast<GrannyEntity>(GetObject<VisObject3D_cl>()))
      character->StopAiming(false);
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // The values are exchanged one after the other, so their order is part of the save layout.
    SaveGameExchangeVec3(m_StartDirection);
    SaveGameExchangeFloat(m_AimTime);
  }

private:
  VString m_Target;
  hkvVec3 m_StartDirection;
  float m_AimTime = 0.0f;  // seconds
};
V_DEFINE_NODE(AimAtNode, Node, "Setting aiming direction of things to some specific point. Most useful while walking.",
              "AimAt");

class LookAtNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.SetArchiveVersion(2);
    list.Add<&LookAtNode::m_Target>("Target", "",
                                    "Target to look at after 'Length' seconds. Can be empty, which means 'current "
                                    "direction' (usefull together with Offset)",
                                    "VaelReference(VisObject3D_cl)");
    list.Add<&LookAtNode::m_Offset>("Offset", "",
                                    "Additional yaw/pitch/roll offset to the target direction. If Target is empty, its "
                                    "in the direction the entity looked at the start of the node.");
  }
  void OnStart() override
  {
    // OnEnd reads this flag, so an abort in an earlier run must not carry over.
    m_IsAborted = false;
    auto* object = GetObject<VisObject3D_cl>();
    if (!object)
      return;
    m_StartDirection = object->GetDirection();
    m_IsCharacter = VCast<GrannyEntity>(object);
    // For a character found here, this one call requests the whole turn; ExecEachFrame and OnEnd
    // then leave it alone. The progress of 1 has no effect on a character, because Look passes it
    // on only for other objects.
    if (m_IsCharacter)
      Look(1.0f);
  }
  // ExchangeState doesn't cover m_IsCharacter, so it is determined again here. If it stayed false,
  // ExecEachFrame would request a character's turn in each frame.
  void OnResume() override { m_IsCharacter = VCast<GrannyEntity>(GetObject<VisObject3D_cl>()); }
  void ExecEachFrame() override
  {
    if (!m_IsCharacter)
      Look(GetProgress());
  }
  // Length is only the minimum duration. With a Length of 1 second and a turn that takes 1.8
  // seconds, the node runs for 1.8 seconds.
  bool IsFinished() override
  {
    const auto* character = VaelReference<GrannyEntity>::Get(*this, false);
    return Node::IsFinished() && !(character && character->m_Turn.isTurning);
  }
  void OnEnd() override
  {
    // The last frame may have had a progress below 1, so this puts the object exactly in its final
    // direction. After an abort, it stays as far as it got.
    if (!m_IsAborted && !m_IsCharacter)
      Look(1.0f);
  }
  void OnAbort() override
  {
    m_IsAborted = true;
    if (auto* character = VaelReference<GrannyEntity>::Get(*this, false))
      character->StopTurning();
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeVec3(m_StartDirection);
  }

private:
  // Without a target, the start direction is returned, so m_Offset alone decides the turn: a yaw
  // of 90 turns the object by 90 degrees from where it looked at the start. An unresolved source
  // gives an unset vector, which makes Look do nothing.
  hkvVec3 GetTargetDirection() const
  {
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    if (!target)
      return m_StartDirection;
    // A camera position isn't looked at; the object takes over the direction in which that camera
    // looks.
    if (const auto* cameraPosition = VCast<CameraPositionEntity>(target->GetObject()))
      return cameraPosition->GetDirection();
    const std::unique_ptr<PositionTracker> source = CreatePositionTracker(m_EngineObjectID);
    return source ? target->GetPosition() - source->GetPosition() : hkvVec3::Unset();
  }
  void Look(float progress)
  {
    auto* object = GetObject<VisObject3D_cl>();
    hkvVec3 direction = GetTargetDirection();
    // The length test also catches an m_StartDirection that is still zero because the object
    // didn't exist in OnStart.
    if (!object || !direction.IsValid() || direction.GetLengthSquared() < kShortestLookSquared)
      return;
    if (CreateBonePositionTracker(VCast<VisBaseEntity_cl>(object), "Head"))
      direction = Flatten(direction);  // objects with a head never tilt
    // Applied after the flattening, so the offset starts from the horizontal direction for objects
    // with a head, and from the full direction for others.
    direction = hkvEulerUtil::ConvertEulerToMat3_Deg(m_Offset.x, m_Offset.y, m_Offset.z) * direction;
    if (auto* character = VCast<GrannyEntity>(object))
      character->TurnTowards(direction.GetNormalized(), true);
    else
      TurnObject(*object, m_StartDirection, direction, progress);
  }

  VString m_Target;
  hkvVec3 m_Offset;          // yaw, pitch and roll in degrees
  hkvVec3 m_StartDirection;  // zero until the object exists
  bool m_IsCharacter = false;
  bool m_IsAborted = false;
};
V_DEFINE_NODE(LookAtNode, Node, "Setting direction of things to some specific point", "LookAt");

class LookAtWithHeadNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = LookAtWithHeadNode;
    list.SetArchiveVersion(1);
    list.Add<&This::m_Target>("Target", "", "Target to look at after 'Length' seconds.",
                              "VaelReference(VisObject3D_cl)");
    list.Add<&This::m_Restriction>(
        "HeadTurnRestriction", "ONLY_VERTICALLY",
        "Whether to allow the head to turn horizontal as well. If ONLY_VERTICALLY, any horizontal turn will turn the "
        "whole entity.FREE_TURNING will turn the body if the angle becomes greater than 70 degrees. ONLY_HEAD will "
        "only turn the Head",
        "FREE_TURNING/ONLY_VERTICALLY/ONLY_HEAD");
  }
  // Decides whether the body rests in the first frame: yes for OnlyHead, no for OnlyVertically,
  // and for FreeTurning only if the target is within reach of the head. If a position can't be
  // resolved, the body may turn.
  void OnStart() override
  {
    m_UsesHeadOnly = m_Restriction == Restriction::OnlyHead;
    const auto* character = GetObject<GrannyEntity>();
    if (!character || m_Restriction != Restriction::FreeTurning)
      return;
    const hkvVec3 offset = FindPosition("Target", m_Target) - FindPosition("engineObjectID", m_EngineObjectID);
    m_UsesHeadOnly = offset.IsValid() && IsWithinReachOfHead(*character, Flatten(offset));
  }
  void ExecEachFrame() override { Look(); }
  // Once Length is over, the node waits only for a running body turn. It doesn't wait if
  // FreeTurning currently needs just the head, or if the character plays a one-shot or has created
  // playback nodes.
  bool IsFinished() override
  {
    if (!Node::IsFinished())
      return false;
    auto* character = VaelReference<GrannyEntity>::Get(*this, false);
    const bool isFree = m_UsesHeadOnly && m_Restriction == Restriction::FreeTurning;
    return isFree || !character || !character->m_Turn.isTurning || character->IsPlayingOneShot() ||
           !character->GetPlayback().createdNodes.empty();
  }
  void OnEnd() override
  {
    constexpr float kReleaseDelay = 0.3f;
    // Refreshes the look target one last time before the release delay is set.
    Look();
    if (auto* character = VaelReference<GrannyEntity>::Get(*this, false))
      character->m_Look.m_fLookReleaseDelay = kReleaseDelay;
  }

private:
  // The enumerators are in the same order as the choices in AddProperties; keep both lists in
  // step.
  enum class Restriction : int32_t
  {
    FreeTurning,
    OnlyVertically,
    OnlyHead
  };
  // The limit itself is out of reach: 69 degrees is accepted, 70 is not.
  static bool IsWithinReachOfHead(const GrannyEntity& character, const hkvVec3& direction)
  {
    constexpr float kReach = 70.0f;  // degrees
    return direction.GetAngleBetween(character.GetDirection()) < kReach;
  }
  void Look()
  {
    auto* character = GetObject<GrannyEntity>();
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    if (!character || !target)
      return;
    const hkvVec3 offset = target->GetPosition() - FindPosition("engineObjectID", m_EngineObjectID);
    if (!offset.IsValid() || offset.GetLengthSquared() < kShortestLookSquared)
      return;
    // Comes before the decision about the body, so the head follows the target in all three modes,
    // even while the character walks.
    character->LookAt(target->GetPosition());
    hkvVec3 direction = offset.GetNormalized();
    // The body isn't turned during locomotion, which would otherwise compete with the walking
    // direction.
    if (!m_UsesHeadOnly && !character->IsAnyActive(BodyState::Locomotion))
    {
      direction = Flatten(direction);
      // A target almost straight above or below leaves no horizontal direction. At 1 degree from
      // the vertical, the flattened length is about 0.017, squared 0.0003, so the body keeps its
      // direction and m_UsesHeadOnly its value.
      if (direction.GetLengthSquared() < kShortestLookSquared)
        return;
      TurnBody(*character, direction.GetNormalized());
    }
    // Takes effect in the next call. A target at 100 degrees keeps the body turning; once the
    // angle has dropped to 65, only the head follows, until the target leaves its reach again.
    // OnlyHead must skip this, or a far target would start to turn the body.
    if (m_Restriction != Restriction::OnlyHead)
      m_UsesHeadOnly = IsWithinReachOfHead(*character, direction);
  }
  // While the cutscene is being skipped, the direction is set at once instead of starting a turn
  // that needs time to play.
  void TurnBody(GrannyEntity& character, const hkvVec3& direction) const
  {
    if (GetCutscene()->IsSkipping())
      character.SetDirection(direction);
    else
      character.TurnTowards(direction, true);
  }

  VString m_Target;
  Restriction m_Restriction = Restriction::OnlyVertically;
  bool m_UsesHeadOnly = false;  // if set, the body doesn't turn
};
V_DEFINE_NODE(LookAtWithHeadNode, Node, "Setting head bone to some specific point", "LookAtWithHead");
