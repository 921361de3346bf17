/*
 * Passes an incoming trigger message on to the targets of the entity's source component, and keeps
 * the textures of its displays in step with the enabled flag. The constructor adds the component
 * that receives triggers, while InitFunction adds the body, display and source where they are
 * absent, so m_Source is null until it has run. The texture functions work on the endings of file
 * names and don't depend on the class.
 */
#include "Game/Entities/VaelTrigger.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Trigger.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Effects/Components/DisplayComponent.h"
#include "Game/World/Saves/SaveStream.h"

V_DEFINE_CLASS(VaelTrigger, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(VaelTrigger, VaelTrigger_BuildVarList, "A switch that the player can use");

void FireTriggerTargets(VisTriggerSourceComponent_cl* source)
{
  if (source)
    source->TriggerAllTargets();
}

bool SwitchOnOffTextureName(char (&buffer)[kTextureNameSize], const char* textureName, bool on)
{
  const std::string_view from = on ? "_off_diff." : "_on_diff.";
  const std::string_view to = on ? "_on_diff." : "_off_diff.";
  constexpr size_t kExtensionLength = 3;

  // The ending is the marker plus an extension of exactly three characters. With on set,
  // "lamp_off_diff.dds" has 17 characters and the ending 13, so the marker is found at position 4
  // and the result is "lamp_on_diff.dds". The name must not be null.
  std::string name(std::string_view(textureName).substr(0, kTextureNameSize - 1));
  const size_t endingLength = from.size() + kExtensionLength;
  const bool isSwitched =
      name.size() >= endingLength && name.compare(name.size() - endingLength, from.size(), from) == 0;
  if (isSwitched)
    name.replace(name.size() - endingLength, from.size(), to);
  // The length is limited again, because "_off_diff." is one character longer than "_on_diff.": a
  // name of 4095 characters can grow to 4096, which would leave no room for the terminator.
  const size_t length = name.copy(buffer, kTextureNameSize - 1);
  buffer[length] = '\0';
  return isSwitched;
}

void SwitchDisplay(VisTypedEngineObject_cl& object, bool on)
{
  auto* display = object.FindComponent<DisplayComponent>();
  const char* texture = display ? display->GetDisplayTexture() : nullptr;
  if (!texture)
    return;
  char name[kTextureNameSize];
  SwitchOnOffTextureName(name, texture, on);
  display->SetTexture(name);
}

VaelTrigger::VaelTrigger()
{
  // MessageFunction compares the component's ID with this text, so both must stay the same.
  AddComponent(new VisTriggerTargetComponent_cl("Trigger"));
}

void VaelTrigger::VaelTrigger_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  list.Add<&VaelTrigger::VaelTriggerEnabled>(
      "VaelTriggerEnabled", "TRUE", "Used to enable/disable this triggerbox - who whould have thought that...");
}

void VaelTrigger::InitFunction()
{
  VaelBaseEntity::InitFunction();
  if (SelectionManager* selection = GetSelectionManager())
    selection->RegisterEntity(this);
  CreateBodyAndDisplay();
  // An existing source is reused, so a repeated initialisation doesn't add a second one.
  m_Source = FindComponent<VisTriggerSourceComponent_cl>();
  if (m_Source)
    return;
  m_Source = new VisTriggerSourceComponent_cl("OnTriggered");
  AddComponent(m_Source);
}

void VaelTrigger::CreateBodyAndDisplay()
{
  if (!FindComponent<vPhysXRigidBody>())
  {
    auto* body = new vPhysXRigidBody;
    body->m_MotionType = PhysicsMode::Kinematic;
    body->SetMadeByCode(true);
    AddComponent(body);
  }
  if (!FindComponent<DisplayComponent>())
  {
    auto* display = new DisplayComponent;
    display->SetMadeByCode(true);
    AddComponent(display);
  }
}

void VaelTrigger::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  archive.ExchangeBoolAsInt(VaelTriggerEnabled);
}

void VaelTrigger::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  // The base class comes first, both when saving and when loading, so its data precedes the flag
  // in the stream.
  VaelBaseEntity::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_TRIGGER)
  {
    const auto* target = reinterpret_cast<const VisTriggerTargetComponent_cl*>(paramB);
    if (target && target->GetComponentIDText() == "Trigger")
      FireTriggerTargets(m_Source);
  }
  else if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
  {
    // The copy lets one call serve both directions: when saving, the flag gets its own value back.
    int32_t isEnabled = VaelTriggerEnabled;
    SaveGameExchangeInt(isEnabled);
    VaelTriggerEnabled = isEnabled != 0;
  }
  if (id == VAEL_MSG_LOAD_STATE)
    SetDisplayState(VaelTriggerEnabled);
}

void VaelTrigger::SetDisplayState(bool on)
{
  SwitchDisplay(*this, on);
  for (int i = 0; i < GetNumChildren(); ++i)
  {
    // Only direct children that are entities are switched; their own children are not reached.
    if (VCast<VisBaseEntity_cl>(GetChild(i)))
      SwitchDisplay(*GetChild(i), on);
  }
}
