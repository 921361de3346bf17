#pragma once

#include "Engine/Media/Input/InputMap.h"

#include <span>

// The logical inputs that the game reads. A command has separate triggers for press, hold and release.
enum InputTrigger
{
  // Moving and looking
  kTrigger_StickX = 0,  // right positive
  kTrigger_StickY,      // forward positive
  kTrigger_MoveForwards,
  kTrigger_MoveBackwards,
  kTrigger_MoveLeft,
  kTrigger_MoveRight,
  kTrigger_Run,
  kTrigger_LookX,   // right positive
  kTrigger_LookY,   // stick pulled down positive
  kTrigger_MouseX,  // movement of this frame in counts / 180000, right positive
  kTrigger_MouseY,  // down positive

  // Commands pressed
  kTrigger_ActivateSkill = 12,
  kTrigger_SkillRing,
  kTrigger_CancelLeap,
  kTrigger_Kill,
  kTrigger_DragCorpse,
  kTrigger_Cover,
  kTrigger_VampireVision,  // fires as long as it is down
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
  kTrigger_AltF4,  // the only trigger with a modifier; not in the table of rows
  kTrigger_Console,
  kTrigger_MenuY,  // arrow keys and those for moving, down positive
  kTrigger_MenuX,  // right positive
  kTrigger_QuickSave,
  kTrigger_QuickLoad,
  kTrigger_Screenshot,
  kTrigger_OpenCheatMenu,
  kTrigger_FreeCamera,  // for developers
  kTrigger_CloseCheatMenu = 67,
  kTrigger_CloseSkillMenu,
  kTrigger_Pause,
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
  const char* command;   // the controls bound to this command fire the trigger; "" for none
  const char* controls;  // fixed controls that also fire it, separated by blanks
  float scale = 1.0f;
};

std::span<const VaelTriggerRow> GetTriggerRows();  // a trigger may have several rows

// Enter, Escape, the arrows and the other fixed controls of menus keep their meaning there, whatever commands the
// player binds to them: a menu trigger ignores such bindings.
bool IsMenuTrigger(InputTrigger trigger);
bool IsMenuControl(int control);
