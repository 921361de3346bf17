#pragma once

#include "Game/World/VaelComponent.h"

// Starts a cutscene in place of the interactions that its owner would offer to the player.
class InteractionOverwrite : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void InteractionOverwrite_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void Perform(const char* interaction);  // the name of a UsableActionType, which the cutscene can ask for

  VString m_Cutscene;  // a reference
  bool Enabled = true;
  bool AutoDisableOnUse = false;
  // The kinds of interaction that it replaces. They decide about its distance and its control.
  bool Kill = false;
  bool KillTeleport = false;
  bool Drain = false;
  bool DrainTeleport = false;
  bool Confuse = false;
  bool Drag = false;
  bool Ledge = false;
  bool LedgeTeleport = false;
  bool Door = false;
  bool Trigger = true;
  bool CloneAndAllowMultiple = false;  // each use runs a copy of the cutscene
  float OverwriteDistance = 0.0f;      // 0 for the distance of the kind
  VString OverwriteIcon = "interact";

protected:
  void OnAttach() override;
  void OnDetach() override;
};

InteractionOverwrite* GetInteractionOverwrite(const VisTypedEngineObject_cl* object);  // null if it has none
