#pragma once

#include "Game/World/VaelComponent.h"

// Replaces interactions with its owner by a cutscene, and names them in the prompt. While it is disabled, a door or
// trigger works as usual, but keeps that prompt.
class InteractionOverwrite : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void InteractionOverwrite_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void Perform(const char* interaction);  // takes the name of a UsableActionType; the cutscene can test it

  VString m_Cutscene;  // reference
  bool Enabled = true;
  bool AutoDisableOnUse = false;
  // The interactions that are replaced. They determine the distance and the control.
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
  bool CloneAndAllowMultiple = false;  // if set, each use plays its own copy of the cutscene
  float OverwriteDistance = 0.0f;      // 0 for the distance of the replaced interaction
  VString OverwriteIcon = "interact";  // the prompt's text is "ui_inscene_" and this

protected:
  void OnAttach() override;
  void OnDetach() override;
};

InteractionOverwrite* GetInteractionOverwrite(const VisTypedEngineObject_cl* object);  // null if there is none
