/*
 * Moves cutscene objects directly and can switch off steering meanwhile. MoveNode records the
 * object's position on start, advances its elapsed time each frame and places the object between
 * that start and the target; OnEnd puts it on the target itself. MoveRelativeToParamNode stores
 * the object's pose as seen from the cutscene and applies it once, on start, as seen from another
 * object. SteererNode encloses its running time in a disabling and an enabling call. The nodes
 * share no state.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Path.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Nodes that move objects without regard to obstacles

class MoveNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&MoveNode::m_Target>("Target", "",
                                  "Destination marker to arrive after 'Length' seconds. If its a path, it moves to the "
                                  "start of the path!",
                                  "VaelReference(VisObject3D_cl)");
    list.Add<&MoveNode::m_Smoothness>(
        "Smoothness", "AUTO",
        "Smoothiness of the movement. AUTO tries to figure out from the linked entity (SMOOTH for cameras, LINEAR "
        "elsewhere). SMOOTH is a sinus sloped movement. INSTANT ignores the Length",
        "AUTO,SMOOTH,LINEAR,INSTANT");
    list.Add<&MoveNode::m_ForceIdle>("ForceIdle", "TRUE", "ForceEntityTo Idle State");
    list.Add<&MoveNode::m_Speed>(
        "SpeedInCmPerS", "0", "If this is != 0 and Length is 0, use this movement speed (cm/s) instead of the length");
  }
  void OnStart() override
  {
    // Reset first, so that without an object the duration is 0 and the node counts as finished at
    // once.
    m_Start = hkvVec3::Unset();
    m_Elapsed = m_Duration = 0.0f;
    const auto* object = GetObject<VisObject3D_cl>();
    if (!object)
      return;
    m_Start = object->GetPosition();
    // AUTO is resolved into m_Curve, so m_Smoothness keeps the configured value for the next
    // start.
    m_Curve = m_Smoothness;
    if (m_Curve == Smoothness::Auto)
      m_Curve = m_Target == "Camera" || VCast<VisPath_cl>(object) ? Smoothness::Smooth : Smoothness::Linear;
    m_Duration = m_Length;
    // A length wins over the speed. With length 0 and a speed of 150 cm/s, a target 300 cm away
    // gives 2 seconds.
    if (m_Length != 0.0f || m_Speed == 0.0f)
      return;
    const hkvVec3 target = ResolvePositionReference(m_Target.AsChar(), GetCutscene());
    m_Duration = target.IsValid() ? m_Start.GetDistanceTo(target) / m_Speed : 0.0f;
  }
  void ExecEachFrame() override
  {
    // Keeps GetShareOfWay from dividing by 0. A node without a duration moves its object only in
    // OnEnd.
    if (m_Duration <= 0.0f || !m_Start.IsValid())
      return;
    m_Elapsed = std::min(m_Elapsed + Vision::GetTimer()->GetTimeDifference(), m_Duration);
    Place(GetShareOfWay());
  }
  bool IsFinished() override { return GetCutscene()->IsSkipping() || m_Elapsed >= m_Duration; }
  // Needed after a skip or with a duration of 0, when the frames haven't brought the object to the
  // target.
  void OnEnd() override { Place(1.0f); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // The start has to be saved, because after loading the object may already be somewhere along
    // the way.
    SaveGameExchangeVec3(m_Start);
    SaveGameExchangeFloat(m_Duration);
    SaveGameExchangeFloat(m_Elapsed);
  }

private:
  enum class Smoothness : int32_t
  {
    Auto,
    Smooth,
    Linear,
    Instant
  };
  float GetShareOfWay() const
  {
    const float progress = m_Elapsed / m_Duration;
    // Starts and ends slowly: a quarter of the time gives about 0.15 of the way, half the time
    // gives 0.5.
    if (m_Curve == Smoothness::Smooth)
      return 0.5f - 0.5f * std::cos(progress * std::numbers::pi_v<float>);
    // INSTANT reaches the target in the first frame, but a node with a length still runs until
    // that is over.
    return m_Curve == Smoothness::Instant ? 1.0f : progress;
  }
  void Place(float share)
  {
    auto* object = GetObject<VisObject3D_cl>();
    // The target is looked up in each call, so a moving target is followed while m_Start stays
    // fixed.
    const hkvVec3 target = object ? FindPosition("Target", m_Target) : hkvVec3::Unset();
    if (!target.IsValid())
      return;
    // The full share takes the target itself, which avoids rounding and works even if m_Start is
    // unset.
    const hkvVec3 position = share < 1.0f ? m_Start + (target - m_Start) * share : target;
    auto* character = VCast<GrannyEntity>(object);
    if (!character)
      return object->SetPosition(position);
    character->TeleportTo(position, m_ForceIdle, true);
    // Only jumps reset the character. A glide calls TeleportTo in every frame and goes without the
    // reset, also at its end.
    if (m_Curve == Smoothness::Instant || (m_Length == 0.0f && m_Speed == 0.0f))
      character->ResetAfterTeleport();
  }

  VString m_Target;
  Smoothness m_Smoothness = Smoothness::Auto;
  bool m_ForceIdle = true;
  float m_Speed = 0.0f;  // cm/s
  Smoothness m_Curve = Smoothness::Linear;
  hkvVec3 m_Start;
  float m_Duration = 0.0f;  // seconds
  float m_Elapsed = 0.0f;
};
V_DEFINE_NODE(MoveNode, Node);

// Places the object relative to another one, in the same way as it is placed relative to the cutscene in the level
// file.
class MoveRelativeToParamNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&MoveRelativeToParamNode::m_Param>("Param", "",
                                                "The entity is moved relative to this reference on start of node "
                                                "execution (it uses the relative position to its cutscene in vForge).",
                                                "VaelReference(VisObject3D_cl)");
  }
  void Serialize(VArchive& archive) override
  {
    Node::Serialize(archive);
    archive.Exchange(m_RelativePosition, m_RelativeRotation);
  }
  void OnStart() override
  {
    const auto* base = FindObject<VisObject3D_cl>("Param", m_Param);
    auto* object = base ? GetObject<VisObject3D_cl>() : nullptr;
    if (!object)
      return;
    // Reverses RememberPlacement, with this object in the place of the cutscene. An offset of (0,
    // 50, 0) and an unrotated base at (500, 0, 0) put the object at (500, 50, 0).
    const hkvMat3& rotation = base->GetRotationMatrix();
    object->SetPosition(base->GetPosition() + rotation * m_RelativePosition);
    object->SetRotationMatrix(rotation * m_RelativeRotation);
  }
  // Waits until the level is loaded, because the object may come after the cutscene in the file.
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override
  {
    Node::OnDeserializationCallback();
    // A zero offset counts as not stored yet. An object exactly at the cutscene's position is
    // therefore measured again too.
    if (m_RelativePosition.IsZero())
      RememberPlacement();
  }
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override
  {
    Node::OnVariableValueChanged(variable, text);
    // While the cutscene is running, a parameter may change the reference. The object may have moved by then, so its
    // placement must not be stored.
    if (GetCutscene() && !GetCutscene()->IsRunning())
      RememberPlacement();
  }

private:
  void RememberPlacement()
  {
    const Cutscene* cutscene = GetCutscene();
    const auto* object = cutscene ? VaelReference<VisObject3D_cl>::Get(*this, false) : nullptr;
    if (!object)
      return;
    // The transpose of a pure rotation is its inverse, so this turns world directions into
    // directions of the cutscene.
    const hkvMat3 toCutscene = cutscene->GetRotationMatrix().GetTransposed();
    m_RelativePosition = toCutscene * (object->GetPosition() - cutscene->GetPosition());
    m_RelativeRotation = toCutscene * object->GetRotationMatrix();
  }

  VString m_Param;
  hkvVec3 m_RelativePosition;
  hkvMat3 m_RelativeRotation;
};
V_DEFINE_NODE(MoveRelativeToParamNode, Node);

class SteererNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SteererNode::m_Disable>("Disable", "FALSE", "Disabled the steerer during this node runs.");
  }
  void OnStart() override { SetSteererEnabled(false); }
  void OnEnd() override { SetSteererEnabled(true); }

private:
  void SetSteererEnabled(bool isEnabled)
  {
    // The steerer's earlier state isn't stored, so OnEnd enables it whatever it was before the
    // node. Without m_Disable neither call has an effect.
    if (VaelSteerer* steerer = m_Disable ? GetSteerer(GetObject<VisTypedEngineObject_cl>()) : nullptr)
      steerer->SetEnabled(isEnabled);
  }

  bool m_Disable = false;
};
V_DEFINE_NODE(SteererNode, Node);
