#pragma once

#include "Engine/Media/Input/InputMap.h"

#include <span>

// The logical inputs that the game reads. A command has separate triggers for press, hold and release.
enum InputTrigger
{
  // Moving and looking
  kTrigger_StickX = 0,  // positive to the right
  kTrigger_StickY,      // positive forwards
  kTrigger_MoveForwards,
  kTrigger_MoveBackwards,
  kTrigger_MoveLeft,
  kTrigger_MoveRight,
  kTrigger_Run,
  kTrigger_LookX,   // positive to the right
  kTrigger_LookY,   // positive when the stick is pulled down
  kTrigger_MouseX,  // movement in this frame, in counts / 180000; positive to the right
  kTrigger_MouseY,  // positive downwards

  // Commands pressed
  kTrigger_ActivateSkill = 12,
  kTrigger_SkillRing,
  kTrigger_CancelLeap,
  kTrigger_Kill,
  kTrigger_DragCorpse,
  kTrigger_Cover,
  kTrigger_VampireVision,  // fires in every frame while the control is held
  kTrigger_ShadowLeap,
  kTrigger_SneakToggle,
  kTrigger_ZoomToggle,
  kTrigger_PadUp,  // quick slots
  kTrigger_PadRight,
  kTrigger_PadDown,
  kTrigger_PadLeft,
  kTrigger_PadUpHeld,
  kTrigger_PadRightHeld,
  kTrigger_PadDownHeld,
  kTrigger_PadLeftHeld,
  kTrigger_SelectSkill1,
  kTrigger_SelectSkill2,
  kTrigger_SelectSkill3,
  kTrigger_SelectSkill4,
  kTrigger_SelectSkill5,
  kTrigger_SelectSkill6,
  kTrigger_SelectSkill7,
  kTrigger_SelectSkill8,

  // Commands held
  kTrigger_ActivateSkillHeld = 38,
  kTrigger_CancelLeapHeld = 40,
  kTrigger_KillHeld,
  kTrigger_DragCorpseHeld,
  kTrigger_CoverHeld,
  kTrigger_VampireVisionHeld,
  kTrigger_ShadowLeapHeld,
  kTrigger_SneakToggleHeld,
  kTrigger_ZoomToggleHeld,
  kTrigger_FastForwardHeld,

  // Commands released
  kTrigger_FastForwardReleased,
  kTrigger_KillReleased,
  kTrigger_DragCorpseReleased,
  kTrigger_CoverReleased,
  kTrigger_VampireVisionReleased,
  kTrigger_ShadowLeapReleased,

  // Program and menus
  kTrigger_AltF4,  // the only trigger with a modifier key; it has no row in the table
  kTrigger_Console,
  kTrigger_MenuY,  // arrow keys; positive downwards
  kTrigger_MenuX,  // positive to the right
  kTrigger_QuickSave,
  kTrigger_QuickLoad,
  kTrigger_Screenshot,
  kTrigger_OpenCheatMenu,
  kTrigger_FreeCamera,  // only for developers
  kTrigger_CloseCheatMenu = 67,
  kTrigger_Pause = 69,
  kTrigger_SkillMenu,
  kTrigger_PadY,
  kTrigger_PreviousPage,
  kTrigger_NextPage,
  kTrigger_Confirm,
  kTrigger_MouseLeftHeld,
  kTrigger_MouseLeft,
  kTrigger_Enter,
  kTrigger_Back,
  kTrigger_MouseRight = 80,
  kTrigger_Delete = 93,
  kTrigger_LeftThumbHeld,
  kTrigger_RightThumbHeld,
  kTriggerCount
};

struct VaelTriggerRow
{
  InputTrigger trigger;
  VTriggerKind kind;
  const char* command;   // controls that are bound to this command fire the trigger; "" for none
  const char* controls;  // fixed controls that also fire it, separated by blanks
  float scale = 1.0f;
};

std::span<const VaelTriggerRow> GetTriggerRows();  // a trigger may have several rows
