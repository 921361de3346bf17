/*
 * Cutscene nodes that act on objects of the level: doors, lights, particle effects, surveillance
 * cameras and entities with a certain model. The target is usually the object linked to the node;
 * the two light nodes add the objects that share a key. The moment of the effect differs: doors
 * and switched lights change in OnStart, light colours change in each frame, and cameras and
 * removed models wait for OnEnd. DoorNode and LightNode also report the resulting state as their
 * outcome channel.
 */
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Resource.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Effects/CubeMapHandle.h"
#include "Game/Entities/Surveillance/SecurityCamera.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Nodes that act on objects of the level

class DoorNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&DoorNode::m_DoorEnabled>("DoorEnabled", "TRUE", "Enable/Disable Door");
    list.Add<&DoorNode::m_Action>("Action", "NOTHING", "Wheather the door shoul be opened or closed",
                                  "OPEN/CLOSE/NOTHING");
  }
  void OnStart() override
  {
    auto* door = GetObject<VaelDoor>();
    if (!door)
      return;
    // This runs with any m_Action, so a node that is only meant to open the door also enables it
    // by default.
    if (m_DoorEnabled)
      door->Enable();
    else
      door->Disable();
    if (m_Action == Action::Open)
      door->Open(false, nullptr);
    else if (m_Action == Action::Close)
      door->Close(false);
  }
  void OnResume() override {}
  void OnEnd() override
  {
    // Tells how the door stands when the node ends, not what was asked for.
    if (const auto* door = GetObject<VaelDoor>())
      SetOutcomeChannel(door->IsOpen ? "Opened" : "Closed");
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"Opened", "Closed"});
  }

private:
  enum class Action : int32_t
  {
    Open,
    Close,
    Nothing
  };
  bool m_DoorEnabled = true;
  Action m_Action = Action::Nothing;
};
V_DEFINE_NODE(DoorNode, Node);

// Switches lights and glowing lamps. Finishes with the state of the last one as channel.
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
    // Remains if no object is found. Otherwise the last object handled decides: lamps come after
    // lights, and in both lists the linked object comes after those found by the key.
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
        // Toggling works per object, so in a mixed group the lit ones go out and the dark ones
        // light up.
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
      const bool wasOn = light->IsOn(), isOn = GetNewState(wasOn);
      if (isOn)
        VaelGame::Get()->SwitchLightOn(light);
      else
        VaelGame::Get()->SwitchLightOff(light);
      // Cube maps show the surroundings with their lighting, so they are only refreshed if the
      // light really changed.
      if (isOn != wasOn)
        CubeMapHandle_cl::RefreshZoneOf(*light);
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

// Changes the colour and brightness of lights during its Length.
class LightColorNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = LightColorNode;
    list.AddCurve<&This::m_R>("R", "", "Value of the R component.");
    list.AddCurve<&This::m_G>("G", "", "Value of the G component.");
    list.AddCurve<&This::m_B>("B", "", "Value of the B component.");
    list.AddCurve<&This::m_A>("A", "", "Value of the light intensity component.");
    list.Add<&This::m_MaxIntensity>("MaxIntensity", "1000", "Value of the maximum light intensity.");
    list.Add<&This::m_ObjectKey>("ObjectKey", "",
                                 "An object key which is used to target all lights with the same key (in addition to "
                                 "the engineObjectID)");
  }
  // Collects the lights anew in each frame, so no pointers are kept to lights that may disappear
  // meanwhile. Unlike in LightNode, m_ObjectKey may hold several keys separated by commas.
  void ExecEachFrame() override
  {
    std::vector<VisLightSource_cl*> lights;
    if (auto* light = VaelReference<VisLightSource_cl>::Get(*this))
      lights.push_back(light);
    for (const VString& key : SplitString(m_ObjectKey, ',', true))
      FindEntitiesByObjectKey(&lights, key);
    for (VisLightSource_cl* light : lights)
      Apply(*light);
  }
  void OnEnd() override { ExecEachFrame(); }  // sets the final values, also after skipping

private:
  float GetValue(const Curve2D* curve) const
  {
    // The progress is stretched to the length of the curve: halfway through the node, a curve that
    // ends at 4 is read at 2.
    return curve && curve->HasPoints() ? curve->GetValue(GetProgress(0.0f) * curve->GetMaxX()) : 1.0f;
  }
  int GetChannel(const Curve2D* curve) const
  {
    // Values outside 0 to 1 are cut off before scaling, so 1.3 gives 255. The cast rounds down, so
    // 0.5 gives 127.
    return static_cast<int>(std::clamp(GetValue(curve), 0.0f, 1.0f) * 255.0f);
  }
  void Apply(VisLightSource_cl& light) const
  {
    VaelLightData& data = VaelLightData::GetOrCreate(light);
    // Has to come before GetShadowMap, so that a shadow map added or removed meanwhile is noticed.
    data.UpdateLinkedComponents();
    IVShadowMapComponent* shadow = data.GetShadowMap();
    if (shadow && !shadow->m_Enabled)
      shadow = nullptr;
    const float intensity = m_MaxIntensity * GetValue(m_A);
    // A radius within the near clip distance leaves a shadow map nothing to draw, so the light
    // goes out instead. With a maximum of 1000 and a near clip of 10, a curve value of 0.005 gives
    // 5 and switches the light off, while 0.5 gives 500 and keeps it on.
    const bool isOn = intensity > (shadow ? shadow->m_NearClip : 1.0f);
    light.SetStatus(isOn ? 1 : 0);
    if (!isOn)
      return;
    light.SetColor({GetChannel(m_R), GetChannel(m_G), GetChannel(m_B)});
    if (shadow && light.GetIntensity() != intensity)  // existing shadow maps only fit the old radius
    {
      light.RemoveComponent(shadow);
      // The light data must not keep pointing at the component that was just removed.
      data.UpdateLinkedComponents();
    }
    light.SetRadius(intensity);
  }

  VSmartPtr<Curve2D> m_R;  // values from 0 to 1; a missing curve counts as 1
  VSmartPtr<Curve2D> m_G;
  VSmartPtr<Curve2D> m_B;
  VSmartPtr<Curve2D> m_A;
  float m_MaxIntensity = 1000.0f;  // radius of the light in cm
  VString m_ObjectKey;
};
V_DEFINE_NODE(LightColorNode, Node);

// Starts a particle effect, and stops it when the node ends.
class ParticleNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ParticleNode::m_Mode>("Mode", "START_AND_STOP",
                                    "Whether only start, only stop or start it and stop when node finishs.",
                                    "START/STOP/START_AND_STOP");
  }
  void OnStart() override
  {
    // Stop mode yields null here, so its start does nothing, also when called through OnResume.
    auto* effect = m_Mode == Mode::Stop ? nullptr : GetObject<VisParticleEffect_cl>();
    if (!effect)
      return;
    effect->SetRemoveWhenFinished(false);  // keeps the effect, because it may be started again
    effect->Restart();
    effect->SetPause(false);
  }
  void OnResume() override
  {
    const auto* effect = VaelReference<VisParticleEffect_cl>::Get(*this, false);
    if (effect && !effect->IsFinished())
      OnStart();
  }
  void OnEnd() override
  {
    // The effect runs on after a Start node, while a Stop node does its work here, at the end of
    // its Length.
    if (auto* effect = m_Mode == Mode::Start ? nullptr : GetObject<VisParticleEffect_cl>())
      effect->SetFinished();
  }

private:
  enum class Mode : int32_t
  {
    Start,
    Stop,
    StartAndStop
  };
  Mode m_Mode = Mode::StartAndStop;
};
V_DEFINE_NODE(ParticleNode, Node);

// Switches a security camera when the node ends, so its Length acts as a delay.
class SetSecurityCameraNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SetSecurityCameraNode::m_Enabled>("Enabled", "FALSE", "Enable or Disable SecurityCamera");
  }
  void OnEnd() override
  {
    if (auto* camera = GetObject<SecurityCamera>())
      camera->Enabled = m_Enabled;
  }

private:
  bool m_Enabled = false;
};
V_DEFINE_NODE(SetSecurityCameraNode, Node);

// Removes all entities that use a certain model, and frees the model's memory.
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
    // An empty name would be contained in every filename and so remove all entities with a mesh.
    if (m_MeshName.IsEmpty())
      return;
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    {
      VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
      // Part of the filename is enough: "guard" also hits "bodyguard.model".
      if (!entity || !entity->GetMesh() || !VString(entity->GetMesh()->GetFilename()).Contains(m_MeshName))
        continue;
      // The cutscene has to let go of the entity first, or its actors could still refer to a
      // destroyed object.
      GetCutscene()->GetActors().ReleaseEntity(entity);
      entity->DisposeObject();
    }
    // Comes after the loop, because a mesh can only be freed once no entity uses it. It purges all
    // resource managers, not just that of the meshes.
    PurgeAllResourceManager();
  }

private:
  VString m_MeshName;
};
V_DEFINE_NODE(ForceUnloadMeshNode, Node);
