/*
 * Lets cutscenes wait for the alarm level of guards and change their senses, brains, patrol paths
 * and knowledge of the intruder. The nodes look up their object or zone at the moment they act and
 * keep no pointer to it, since it may be gone by the next call. Some act once, on start or on end,
 * while the two sensor nodes undo on end what they did on start. AiAwarenessStateNode alone
 * decides itself when it is finished, and alone saves state of its own.
 */
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <cmath>
#include <string>

// Nodes that control the AI of guards

static constexpr const char* kCurrentZone = "CURRENT";

// The result is null without a zone manager too, so callers have to check it. Most of them then do
// nothing, but AiAwarenessStateNode takes it as reached.
static AIZone* FindActiveAIZone(const VString& name)
{
  const AIZoneMgr* zones = AIZoneMgr::Get();
  return zones ? zones->FindActiveZone(name.AsChar()) : nullptr;
}

static VString GetNameOfZone(VisZoneResource_cl* zone)
{
  const auto* resource = VCast<ZoneResource>(zone);
  return resource ? resource->GetZoneName() : VString();
}

// Returns the zone with that name. Without a name, returns the zone of the node's cutscene.
static AIZone* FindNodeAIZone(const Node& node, const VString& name)
{
  // CURRENT means the parent zone of the cutscene here, while AiAwarenessStateNode uses it for the
  // current zone of the ZoneSceneManager. Other names, even an empty one, are looked up as they
  // are, and so is CURRENT if the cutscene has no parent zone.
  VisZoneResource_cl* zone = node.GetCutscene()->GetParentZone();
  return FindActiveAIZone(name == kCurrentZone && zone ? GetNameOfZone(zone) : name);
}

// Waits until the guards of a zone are alarmed to the given degree.
class AiAwarenessStateNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AiAwarenessStateNode;
    list.Add<&This::m_TargetState>("TargetStageState", "NORMAL",
                                   "Node blocks until node time passed and this status was reached in the cutscene's "
                                   "zone since start of this node. 'fully aware' blocks till either one ai is fully "
                                   "aware or zone is hostile",
                                   "NORMAL/FULLYAWARE/HOSTILE");
    list.Add<&This::m_StageName>("StageName", kRootZone,
                                 "Name of Target stage. Special values: 'CUTSCENE' for root cutscene's parent stage, "
                                 "'CURRENT' for avatar zone");
  }
  void OnStart() override
  {
    // Reset so that the result of an earlier run can't finish this one.
    m_IsReached = false;
    m_ZoneName = m_StageName;
    // An empty stage name is treated like CUTSCENE. Other names, including CURRENT, are left for
    // IsFinished to look up.
    if (!m_StageName.IsEmpty() && m_StageName != kRootZone)
      return;
    // The root cutscene is asked, so a nested cutscene waits for the zone of its root and not for
    // its own.
    if (VisZoneResource_cl* zone = GetCutscene()->GetRootCutscene()->GetParentZone())
      m_ZoneName = GetNameOfZone(zone);
    else
      AppendErrorText("", "Cutscene has no parent zone");
  }
  bool IsFinished() override
  {
    // The zone isn't looked at before the base class is finished, so an alarm that rises and falls
    // before then doesn't count.
    if (!Node::IsFinished())
      return false;
    // Once reached, the result is kept, even if the alert level changes again afterwards.
    if (m_IsReached)
      return true;
    // CURRENT is replaced by a zone name at the first check, so the node stays with that zone even
    // if the current zone changes while it waits.
    if (m_ZoneName == kCurrentZone)
      m_ZoneName = GetNameOfZone(ZoneSceneManager::Get()->GetCurrentZone());
    const AIZone* zone = FindActiveAIZone(m_ZoneName);
    // A zone that isn't active counts as reached; otherwise the cutscene would be held up for as
    // long as the zone stays inactive.
    return m_IsReached = !zone || IsReached(*zone);
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeBool(m_IsReached);
    // Saves the resolved name, so that after loading the node goes on waiting for the same zone.
    SaveGameExchangeString(m_ZoneName);
  }

private:
  enum class TargetState : int32_t
  {
    Normal,
    FullyAware,
    Hostile
  };
  static constexpr const char* kRootZone = "CUTSCENE";

  bool IsReached(const AIZone& zone) const
  {
    const AIAlertLevel alertLevel = zone.GetAlertLevel();
    switch (m_TargetState)
    {
      case TargetState::Normal:
        return alertLevel == kAIAlertLevel_Normal || !zone.IsShown();  // guards who stand still can't calm down
      case TargetState::FullyAware:
        // Relies on the numeric order of the alert levels: whatever compares greater than normal
        // is enough, without the zone having to be hostile.
        return alertLevel > kAIAlertLevel_Normal;
      case TargetState::Hostile:
        return alertLevel == kAIAlertLevel_Hostile;
    }
    return false;
  }

  bool m_IsReached = false;
  VString m_ZoneName;
  TargetState m_TargetState = TargetState::Normal;
  VString m_StageName = kRootZone;
};
V_DEFINE_NODE(AiAwarenessStateNode, Node);

// Creates a stimulus at its object, which guards can notice.
class AiStimulusNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AiStimulusNode;
    list.Add<&This::m_Stimulus>("Stimulus", "Invalid", "AI Stimulus type to send from the entities location.",
                                GetStimulusNames());
    list.Add<&This::m_Radius>("Radius", "-1",
                              "Radius of the suspicious noise stimulus in cm. Default is the radius as defined in "
                              "AIStimuli.xml");
  }
  void OnStart() override
  {
    auto* source = m_Stimulus == kAIStimulus_Invalid ? nullptr : GetObject<VisBaseEntity_cl>();
    const AIStimulusDef* definition = source ? FindAIStimulusDef(m_Stimulus) : nullptr;
    if (!definition || definition->behaviourType == kAIStimulus_Invalid)
      return;
    // The behaviour type from the definition is what gets emitted, and it may differ from the
    // stimulus set in the node.
    const AIStimulusType type = definition->behaviourType;
    // A radius set in the node wins over the one in the definition. With -1 in the node and 800 in
    // the definition the result is 800; if the definition has none either, it stays -1.
    float radius = m_Radius == kOwnRadius ? definition->radius.value_or(kOwnRadius) : m_Radius;
    // The avatar comes last, so it is asked about a radius set in the node as well.
    if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->GetStimulusRadius(type, radius);
    hkvAlignedBBox box;  // there is none without a mesh
    const hkvVec3 position = source->GetCollisionBoundingBox(box) ? box.GetCenter() : source->GetPosition();
    // A radius that is still -1 is no real size, so the stimulus is sent with a scale of 1
    // instead. The exact comparison works because the constant is handed on without any
    // arithmetic.
    if (radius == kOwnRadius)
      EmitAIStimulusScaled(type, source, position, 1.0f);
    else
      EmitAIStimulusWithRadius(type, source, position, radius);
  }

private:
  static constexpr float kOwnRadius = -1.0f;  // stands for the radius of the stimulus type

  static const char* GetStimulusNames()
  {
    // Built at the first call and then kept, so the returned pointer stays valid after the
    // function returns.
    static const VString s_Names = [] {
      VString names;
      // Cuts off everything up to the first underscore, so Prefix_Noise becomes Noise. Without an
      // underscore find returns npos, npos + 1 wraps to 0 and the whole name is kept. A comma is
      // put in front of each name but the first.
      for (const VString& name : SplitString(GetAINameList(AIStimulusType()), ',', true))
        names += (names.IsEmpty() ? "" : ",") + VString(name.View().substr(name.View().find('_') + 1));
      return names;
    }();
    return s_Names.AsChar();
  }

  AIStimulusType m_Stimulus = kAIStimulus_Invalid;
  float m_Radius = kOwnRadius;  // cm
};
V_DEFINE_NODE(AiStimulusNode, Node);

// Changes the senses of all guards in a zone while the node is running.
class AiZoneSensorModificationNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AiZoneSensorModificationNode;
    list.Add<&This::m_ZoneName>("ZoneName", "", "Name of the Zone");
    list.Add<&This::m_ModificationName>("SensorModificationName", "", "Name of the sensor modification",
                                        "AISensorModificationName");
  }
  void OnStart() override
  {
    // The zone has to be active at this moment. If it becomes active later, this node doesn't
    // change it any more.
    if (AIZone* zone = FindActiveAIZone(m_ZoneName))
      zone->SetSensorModification(m_ModificationName.AsChar());
  }
  void OnEnd() override
  {
    // The zone is looked up again, because it may have become inactive since the start. The call
    // carries no name, so it doesn't say which modification is meant.
    if (AIZone* zone = FindActiveAIZone(m_ZoneName))
      zone->ClearSensorModification();
  }

private:
  VString m_ZoneName;
  VString m_ModificationName;
};
V_DEFINE_NODE(AiZoneSensorModificationNode, Node);

// Changes the senses of one guard while the node is running.
class AiSensorModificationNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&AiSensorModificationNode::m_ModificationName>(
        "SensorModificationName", "", "Name of the sensor modification", "AISensorModificationName");
  }
  void OnStart() override
  {
    const std::string name(m_ModificationName.View());
    // The message carries the address of a local string, so the receiver has to read it during the
    // call and copy what it wants to keep.
    if (auto* enemy = GetObject<Enemy>())
      VisGame_cl::SendMsg(enemy, VAEL_MSG_SENSOR_MODIFICATION_ENABLE, reinterpret_cast<intptr_t>(&name), 0);
  }
  void OnEnd() override
  {
    if (auto* enemy = GetObject<Enemy>())
      VisGame_cl::SendMsg(enemy, VAEL_MSG_SENSOR_MODIFICATION_DISABLE, 0, 0);
  }

private:
  VString m_ModificationName;
};
V_DEFINE_NODE(AiSensorModificationNode, Node);

// Captures an enemy until the cutscene ends or releases it.
class CaptureBrainNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    // There is no OnEnd here: the capture is held by the actors of the cutscene and outlasts this
    // node.
    if (auto* enemy = GetObject<Enemy>())
      GetCutscene()->GetActors().CaptureEnemy(*enemy);
  }
};
V_DEFINE_NODE(CaptureBrainNode, Node);

class ReleaseBrainNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnEnd() override
  {
    // Happens on end, so a captured enemy stays captured while this node is running.
    if (auto* enemy = GetObject<Enemy>())
      GetCutscene()->GetActors().ReleaseEntity(enemy);
  }
};
V_DEFINE_NODE(ReleaseBrainNode, Node);

// Activates or deactivates a BrainSpecialization or a BrainGuardPoint of one guard, or a specialization of all guards.
class BrainSpecializationNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = BrainSpecializationNode;
    list.Add<&This::m_Activate>("Activate", "Deactivate", "Whether to activate or deactivate the brain specialization.",
                                "Deactivate/Activate");
    list.Add<&This::m_ComponentId>("BrainComponentID", "", "ID of the brain specialization component.");
  }
  void OnStart() override
  {
    const bool isActive = m_Activate == Activate::Activate;
    auto* enemy = VaelReference<Enemy>::Get(*this);
    // Any reference that doesn't lead to an Enemy ends up here, not just an empty one, and the
    // change then applies to all guards.
    if (!enemy)
      return SetBrainSpecializationsEnabled(m_ComponentId.AsChar(), isActive);
    for (IVObjectComponent* component : enemy->GetComponents())
    {
      // The loop doesn't stop at the first match, so each component with this ID is switched.
      if (component->GetComponentIDText() != m_ComponentId)
        continue;
      if (auto* specialization = VCast<BrainSpecialization>(component))
        specialization->Activated = isActive;
      if (auto* point = VCast<BrainGuardPoint>(component))
      {
        point->Activated = isActive;
        // Called after the point has changed, so that the enemy's update works with the new state.
        enemy->UpdateBrainGuardPoints();
      }
    }
  }

private:
  enum class Activate : int32_t
  {
    Deactivate,
    Activate
  };
  Activate m_Activate = Activate::Deactivate;
  VString m_ComponentId;
};
V_DEFINE_NODE(BrainSpecializationNode, Node);

// Sets the last known position of the intruder for a zone's guards, or clears it.
class LastKnownPositionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&LastKnownPositionNode::m_Zone>(
        "Zone", kCurrentZone,
        "Name of the zone to change the last known position or CURRENT for the zone this cutscene is in");
  }
  void OnStart() override
  {
    const hkvVec3 target = ResolvePositionReference(m_EngineObjectID.AsChar(), GetCutscene());
    // Coordinates that aren't finite mean that the reference gave no position.
    const bool isKnown = std::isfinite(target.x) && std::isfinite(target.y) && std::isfinite(target.z);
    // An empty ID is the intended way to clear the position, so it is no error. A broken ID is
    // reported and then clears the position as well.
    if (!isKnown && !m_EngineObjectID.IsEmpty())
      AppendErrorText("engineObjectID", "Broken engineObjectID - target for LastKnownPosition");
    AIZone* zone = FindNodeAIZone(*this, m_Zone);
    if (!zone)
      return;
    if (!isKnown)
      return zone->ClearLKP();
    // SetLKP gets only the kind of source, so the position has to be in the zone's context before
    // the call.
    zone->GetContext().reportedThreat.threatPosition = target;
    zone->SetLKP(kAILKPSourceType_Avatar);
  }

private:
  VString m_Zone = kCurrentZone;
};
V_DEFINE_NODE(LastKnownPositionNode, Node);

// When the node ends, the guards of a zone calm down or restart their behaviour trees.
class ResetAiNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = ResetAiNode;
    list.Add<&This::m_Zone>("Zone", kCurrentZone, "Name of the zone to change the AI.");
    list.Add<&This::m_ResetsHostility>("ResetHostile", "TRUE",
                                       "If true, resets the LKP and other hostility information for all enemies. The "
                                       "list of 'known corpses' is not resetted.");
    list.Add<&This::m_ResetsBrains>("ResetAllBrains", "TRUE", "If true, resets all enemy brains.");
  }
  void OnEnd() override
  {
    AIZone* zone = FindNodeAIZone(*this, m_Zone);
    // Hostility is reset before the behaviour trees, so the trees restart with that information
    // already gone.
    if (zone && m_ResetsHostility)
      zone->ResetHostility();
    if (zone && m_ResetsBrains)
      zone->ResetBehaviorTrees();
  }

private:
  VString m_Zone = kCurrentZone;
  bool m_ResetsHostility = true;
  bool m_ResetsBrains = true;
};
V_DEFINE_NODE(ResetAiNode, Node);

class SetPatrolPathNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SetPatrolPathNode::m_NewPath>("NewPath", "",
                                            "New patrol path for the enemy. The enemy has to be in captured state "
                                            "before this is assigned or it may not use the new path.",
                                            "VaelReference(VisPath_cl)");
  }
  void OnStart() override
  {
    // The path isn't checked for null, because null is what removes the enemy's patrol path. The
    // enemy should already be captured, for example by a CaptureBrainNode that started earlier.
    auto* path = VaelReference<VisPath_cl>::Resolve(m_NewPath, *this);
    if (auto* enemy = GetObject<Enemy>())
      enemy->SetPatrolPath(path);
  }

private:
  VString m_NewPath;  // empty to remove the path
};
V_DEFINE_NODE(SetPatrolPathNode, Node);

// Enables or disables the InteractionOverwrite of an object, which lets the player start a cutscene.
class SetInteractionOverwriteEnabledNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SetInteractionOverwriteEnabledNode::m_IsEnabled>(
        "Enable", "FALSE", "Whether to set entities InteractionOverwrite.Enabled to true or false.");
  }
  void OnStart() override
  {
    auto* entity = GetObject<VisBaseEntity_cl>();
    // A missing object is passed over silently, while an object without the component is reported
    // below.
    if (!entity)
      return;
    // The value isn't restored when the node ends, so it lasts until something else changes it.
    if (InteractionOverwrite* overwrite = GetInteractionOverwrite(entity))
      overwrite->Enabled = m_IsEnabled;
    else
      AppendErrorText(
          "", FormatString("Parameter '%s' does not have a InteractionOverwrite component", m_EngineObjectID.AsChar()));
  }

private:
  bool m_IsEnabled = false;
};
V_DEFINE_NODE(SetInteractionOverwriteEnabledNode, Node);
