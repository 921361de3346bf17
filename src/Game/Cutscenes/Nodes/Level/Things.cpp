#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Resource.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

// Nodes that act on things of the level

// Switches lights and glowing lamps. Its channel is the state of the last one.
class LightNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&LightNode::m_SwitchOn>("SwitchOn", "Trigger",
                                     "Whether the light should be switched on (True), switched off (False) or toggled. "
                                     "Check does nothing with the light (but still sets the channel).",
                                     "False/True/Trigger/Check");
    list.Add<&LightNode::m_ObjectKey>("ObjectKey", "",
                                      "An object key which is used to target all lights with the same key (in addition "
                                      "to the engineObjectID)");
  }
  void OnStart() override
  {
    SetOutcomeChannel("On");
    SwitchLights();
    SwitchLightGeometry();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.insert(channels.end(), {"On", "Off"}); }

private:
  enum class SwitchMode : int32_t
  {
    Off,
    On,
    Trigger,
    Check
  };

  bool GetNewState(bool isOn) const
  {
    switch (m_SwitchOn)
    {
      case SwitchMode::Off:
        return false;
      case SwitchMode::On:
        return true;
      case SwitchMode::Trigger:
        return !isOn;
      case SwitchMode::Check:
        break;
    }
    return isOn;
  }
  void SwitchLights()
  {
    std::vector<VisLightSource_cl*> lights;
    FindEntitiesByObjectKey(&lights, m_ObjectKey);
    if (auto* light = VaelReference<VisLightSource_cl>::Get(*this, false))
      lights.push_back(light);
    for (VisLightSource_cl* light : lights)
    {
      const bool isOn = GetNewState(light->IsOn());
      if (isOn)
        VaelGame::Get()->SwitchLightOn(light);
      else
        VaelGame::Get()->SwitchLightOff(light);
      SetOutcomeChannel(isOn ? "On" : "Off");
    }
  }
  void SwitchLightGeometry()
  {
    std::vector<VisBaseEntity_cl*> lamps;
    FindObjectsByKey(m_ObjectKey, &lamps);
    if (auto* lamp = VaelReference<VisBaseEntity_cl>::Get(*this, false))
      lamps.push_back(lamp);
    for (const VisBaseEntity_cl* lamp : lamps)
    {
      auto* glow = lamp->FindExactComponent<LightGeometry>();
      const bool wasOn = glow && glow->Status != 0;
      const bool isOn = GetNewState(wasOn);
      if (glow && isOn != wasOn)
        glow->SetStatus(isOn);
      SetOutcomeChannel(isOn ? "On" : "Off");
    }
  }

  SwitchMode m_SwitchOn = SwitchMode::Trigger;
  VString m_ObjectKey;
};
V_DEFINE_NODE(LightNode, Node);

// Removes every entity with a certain model, and frees the memory.
class ForceUnloadMeshNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ForceUnloadMeshNode::m_MeshName>("MeshName", "",
                                               "WARNING: EXTREME DANGER, dont try this at home. Forces destruction of "
                                               "all Entities with the given model filename");
  }
  void OnEnd() override
  {
    if (m_MeshName.IsEmpty())
      return;
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    {
      VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
      if (!entity || !entity->GetMesh() || !VString(entity->GetMesh()->GetFilename()).Contains(m_MeshName))
        continue;
      GetCutscene()->ReleaseEntity(entity);
      entity->DisposeObject();
    }
    PurgeAllResourceManager();
  }

private:
  VString m_MeshName;
};
V_DEFINE_NODE(ForceUnloadMeshNode, Node);
