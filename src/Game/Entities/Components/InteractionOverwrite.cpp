/*
 * Answers an interaction with the owner by playing a cutscene. While the component is attached,
 * its owner is registered with the SelectionManager; Perform then looks up the cutscene by its
 * textual reference and starts either a spawned copy or the cutscene itself. Most settings are
 * plain data that is edited and archived here. Enabled is also part of the save games, because
 * Perform can change it during play. Perform doesn't test Enabled itself.
 */
#include "Game/Entities/Components/InteractionOverwrite.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

V_DEFINE_CLASS(InteractionOverwrite, VaelComponent, GameModule);
V_REGISTER_VARIABLES(InteractionOverwrite, InteractionOverwrite_BuildVarList,
                     "Starts a cutscene when the player interacts with its owner");

InteractionOverwrite* GetInteractionOverwrite(const VisTypedEngineObject_cl* object)
{
  return object ? object->FindComponent<InteractionOverwrite>() : nullptr;
}

void InteractionOverwrite::InteractionOverwrite_BuildVarList(VARIABLE_LIST& list)
{
  using Self = InteractionOverwrite;
  IVObjectComponent_BuildVarList(list);
  list.Add<&Self::m_Cutscene>("Cutscene", "", "Reference to the cutscene that should be started.", "VaelReference");
  list.Add<&Self::Enabled>("Enabled", "TRUE", "Well, guess what this does...");
  list.Add<&Self::AutoDisableOnUse>("AutoDisableOnUse", "FALSE",
                                    "Autoset Enabled to false if the avatar starts any cutscene");
  list.Add<&Self::Kill>("Kill", "FALSE", "Gui/distance like: enemy kill (walk)");
  list.Add<&Self::KillTeleport>("KillTeleport", "FALSE", "Gui/distance like: enemy kill (teleport)");
  list.Add<&Self::Drain>("Drain", "FALSE", "Gui/distance like: enemy drain (walk)");
  list.Add<&Self::DrainTeleport>("DrainTeleport", "FALSE", "Gui/distance like: enemy drain (teleport)");
  list.Add<&Self::Confuse>("Confuse", "FALSE", "Gui/distance like: enemy confuse");
  list.Add<&Self::Drag>("Drag", "FALSE", "Gui/distance like: enemy drag");
  list.Add<&Self::Ledge>("Ledge", "FALSE", "Gui/distance like: ledge (jump over)");
  list.Add<&Self::LedgeTeleport>("LedgeTeleport", "FALSE", "Gui/distance like: ledge (teleport)");
  list.Add<&Self::Door>("Door", "FALSE", "Gui/distance like: door");
  list.Add<&Self::Trigger>("Trigger", "TRUE", "Gui/distance like: trigger");
  list.Add<&Self::CloneAndAllowMultiple>("CloneAndAllowMultiple", "FALSE",
                                         "Allow to execute the cutscene in cloned mode and multiple times");
  list.Add<&Self::OverwriteDistance>(
      "OverwriteDistance", "0",
      "Overwrite the interaction distance, normaly associated with the action. Use zero to _not_ overwrite.");
  list.Add<&Self::OverwriteIcon>(
      "OverwriteIcon", "interact", "Overwrite the gui icon to display if this entity is chosen to interact with.",
      "Strings?cover_switch/cover_walk/dance/drag_enemy/drop_down_ledge/interact/jump_over_ledge/kill/kill_teleport/"
      "leave_ledge/shadow_leap_cover/shadow_leap_cover_cooldown/shadow_leap_cover_cooldown_override/talk/"
      "teleport_to_ledge");
}

// The order of the calls is the layout of the archive, for reading as well as writing.
void InteractionOverwrite::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  const int32_t version = archive.ExchangeVersion(3);
  archive.Exchange(m_Cutscene);
  // A flag inserted in the middle of this list would shift the ones after it when an existing
  // archive is read.
  for (bool* flag : {&Enabled, &AutoDisableOnUse, &Kill, &KillTeleport, &Drain, &DrainTeleport, &Confuse, &Drag, &Ledge,
                     &LedgeTeleport, &Door, &Trigger})
    archive.ExchangeBoolAsInt(*flag);
  archive.Exchange(OverwriteDistance, OverwriteIcon);
  // Archives of version 2 and below don't contain this flag. It then keeps its value, which is
  // false in a new component.
  if (version > 2)
    archive.ExchangeBoolAsInt(CloneAndAllowMultiple);
}

void InteractionOverwrite::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (id != VAEL_MSG_SAVE_STATE && id != VAEL_MSG_LOAD_STATE)
    return;
  // Saving and loading share these lines. On saving, the copy is written and Enabled gets its own
  // value back; on loading, the exchange replaces the copy and Enabled takes it over.
  int32_t isEnabled = Enabled;
  SaveGameExchangeInt(isEnabled);
  Enabled = isEnabled != 0;
}

void InteractionOverwrite::Perform(const char* interaction)
{
  auto* cutscene = VCast<Cutscene>(ResolveObjectReference(m_Cutscene.AsChar()));
  // If the reference leads to no cutscene, nothing changes, and Enabled keeps its value.
  if (!cutscene)
    return;
  const VString owner = FormatObjectReference(GetOwner());
  const std::vector<VString> flags{interaction};
  if (CloneAndAllowMultiple)
  {
    // The copy gets its parameter and flag as it is spawned, so the shared cutscene stays
    // untouched and may even be running. The steps below concern the shared cutscene only.
    cutscene->SpawnWithParams({{"Param1", owner}}, nullptr, &flags);
    return;
  }
  if (cutscene->IsRunning())
    return;
  // This can only switch off: a component that is already disabled stays so, whatever
  // AutoDisableOnUse says.
  Enabled = Enabled && !AutoDisableOnUse;
  // The same cutscene object serves each use, so the flag of the previous interaction has to go
  // before the new one is set. Both flag and parameter must be in place before the start.
  cutscene->ClearAllFlags();
  cutscene->SetFlag(interaction);
  cutscene->GetParameterMap()["Param1"] = owner;
  cutscene->Start(false);
}

void InteractionOverwrite::OnAttach()
{
  if (SelectionManager* selection = GetSelectionManager())
    selection->RegisterEntity(GetOwner());
}

void InteractionOverwrite::OnDetach()
{
  if (SelectionManager* selection = GetSelectionManager())
    selection->UnregisterEntity(GetOwner());
}
