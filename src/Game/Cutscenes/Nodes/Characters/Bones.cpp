/*
 * Lets a cutscene work on single bones: drag a ragdoll part to a point, pin an object to a
 * carrier's bone, switch foot IK, or bend a bone towards a target. The dragging and the IK node
 * look up character and target anew in each frame and skip the frames in which one is missing,
 * while the attaching node keeps weak pointers that it takes in OnStart. Values that OnEnd or the
 * blend need later, such as the start point and the earlier foot IK state, are read in OnStart and
 * pass through ExchangeState.
 */
#include "Engine/Base/Vision.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"

#include <utility>

// Nodes that work on single bones of characters

// Drags a part of the ragdoll to the target and releases it there.
class MoveBoneNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&MoveBoneNode::m_Target>("Target", "", "The target point the bone is moved to.", "VaelReference");
  }
  // Taken once, because the node moves this very bone: read in each frame, the start would creep
  // along with it and distort the blend.
  void OnStart() override { m_Start = FindPosition("engineObjectID", m_EngineObjectID); }
  void ExecEachFrame() override
  {
    // An unset start gives an empty bone, so the check below also covers the case that OnStart
    // found nothing to move.
    const CharacterBone bone = m_Start.IsValid() ? FindCharacterBone(*this) : CharacterBone();
    if (!bone.character || bone.name.IsEmpty())
      return;
    const hkvVec3 target = FindPosition("Target", m_Target);
    // Linear blend from the fixed start to the target's present position, so a moving target is
    // followed. With a start height of 0, a target height of 100 and a progress of 0.25, the bone
    // is at 25.
    if (target.IsValid())
      bone.character->MoveRagdollActor(bone.name.AsChar(), m_Start + (target - m_Start) * GetProgress(0.0f));
  }
  void OnEnd() override
  {
    const CharacterBone bone = FindCharacterBone(*this);
    if (bone.character)
      bone.character->ReleaseRagdollActor(bone.name.AsChar());
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeVec3(m_Start);
  }

private:
  VString m_Target;
  hkvVec3 m_Start;  // unset if there is nothing to move
};
V_DEFINE_NODE(MoveBoneNode, Node);

// Attaches an object to a bone of another character, so that it moves along.
class AttachToBoneNode : public Node, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AttachToBoneNode;
    list.Add<&This::m_Target>("Target", "", "The target whose bone this entity is attached to.", "VaelReference");
    list.Add<&This::m_BoneName>("Bone", "", "The target bone this entity is attached to.", "Bone");
    list.AddTransient<&This::m_DebugPreview>("DebugPreview", "FALSE",
                                             "If true, executes the node in the editor on each frame (no real "
                                             "positions will be changed). Not exported.");
  }
  void OnStart() override
  {
    m_Carrier = nullptr;
    m_Attached = GetObject<VisObject3D_cl>();
    // The target is only looked up if there is an object to attach. Otherwise the carrier stays
    // null and ExecEachFrame does nothing.
    const std::unique_ptr<PositionTracker> target = m_Attached ? FindTracker("Target", m_Target) : nullptr;
    auto* carrier = target ? VCast<GrannyEntity>(target->GetObject()) : nullptr;
    if (!carrier)
      return;
    m_Carrier = carrier;
    const VString bone = m_BoneName.IsEmpty() ? target->GetBoneName() : m_BoneName.AsChar();  // null for none
    m_Bone = carrier->FindGrannyBone(bone.AsChar());
    ExecEachFrame();  // in a long frame, the player would see it somewhere else
  }
  void ExecEachFrame() override
  {
    hkvVec3 position;
    hkvMat3 rotation;
    // Both pointers are weak, so either object may vanish while the node runs. Then, or if the
    // bone has no position, the attached object just stays where it was put last.
    if (!m_Attached || !m_Carrier || !m_Carrier->GetBoneWorldPosition(m_Bone, position, rotation))
      return;
    if (auto* character = VCast<GrannyEntity>(m_Attached.Get()))
    {
      character->TeleportTo(position, true, true);
      return character->SetRotation(rotation);
    }
    m_Attached->SetPosition(position);
    m_Attached->SetRotationMatrix(rotation);
  }
  // The preview callback may still call ExecEachFrame after the end. Without the object, that call
  // returns at once.
  void OnEnd() override { m_Attached = nullptr; }

  // Updates the preview in the editor.
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override
  {
    Node::OnVariableValueChanged(variable, text);
    if (m_DebugPreview)
      Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
    else
      Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) override { ExecEachFrame(); }

private:
  VString m_Target;
  VString m_BoneName;  // "" for the bone that the target's text contains
  bool m_DebugPreview = false;

  VWeakPtr<VisObject3D_cl> m_Attached;
  VWeakPtr<GrannyEntity> m_Carrier;
  // Only meaningful while m_Carrier is set, since OnStart looks it up after finding the carrier.
  int m_Bone = -1;
};
V_DEFINE_NODE(AttachToBoneNode, Node);

// Switches a character's foot IK on or off, either for good or only while the node runs.
class FootIKNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&FootIKNode::m_Active>("Active", "FALSE", "Whether to set footIK On or Off.");
    list.Add<&FootIKNode::m_Mode>("Mode", "DURING_NODE", kDurationModeHelp, kDurationModes);
  }
  void OnStart() override
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    // Must be read before the switch, or OnEnd would restore the node's own setting.
    m_WasActive = character->m_Feet.m_FootIkConfigured;
    character->SetFootIkEnabled(m_Active);
  }
  void OnEnd() override
  {
    // In the other modes the pointer stays null, so the new setting outlasts the node.
    if (auto* character = m_Mode == DurationMode::DuringNode ? GetObject<GrannyEntity>() : nullptr)
      character->SetFootIkEnabled(m_WasActive);
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeBool(m_WasActive);
  }

private:
  bool m_Active = false;
  DurationMode m_Mode = DurationMode::DuringNode;
  bool m_WasActive = true;  // the object was active before the node started
};
V_DEFINE_NODE(FootIKNode, Node);

// Moves a bone towards the target, in addition to the animation.
class InverseKinematicNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = InverseKinematicNode;
    list.Add<&This::m_Target>("Target", "", "The target the bone is moved to.", "VaelReference");
    list.Add<&This::m_NeighbourBones>("NeighbourBones", "3",
                                      "How many neighbouring bones are allowed being modified by the IK blending.");
    list.AddCurve<&This::m_BlendCurve>("BlendCurve", "", "Blending curve (over the Length of this node).");
  }
  void ExecEachFrame() override
  {
    const CharacterBone bone = FindCharacterBone(*this);
    // Without a character or a bone name, the position stays unset, and the one check below
    // handles all the cases.
    const hkvVec3 target = bone.character && !bone.name.IsEmpty() ? FindPosition("Target", m_Target) : hkvVec3::Unset();
    if (!target.IsValid())
      return;
    bone.character->SolveIKForBone(target, bone.name.AsChar(), m_NeighbourBones, GetWeight());
    bone.character->ApplyPoseToSkeleton();
  }

private:
  float GetWeight() const
  {
    if (!m_BlendCurve || !m_BlendCurve->HasPoints())
      return 1.0f;
    // The curve is stretched over the whole node, whatever its own length: if its last x is 2, a
    // progress of 0.5 reads it at x = 1. Without points, the IK has full weight.
    return m_BlendCurve->GetValue(m_BlendCurve->GetMaxX() * GetProgress(0.0f));
  }

  VString m_Target;
  int32_t m_NeighbourBones = 3;
  VSmartPtr<Curve2D> m_BlendCurve;
};
V_DEFINE_NODE(InverseKinematicNode, Node);
