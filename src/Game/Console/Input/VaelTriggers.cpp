/*
 * Ties the game's logical triggers to what fires them: a command that the player can bind, fixed
 * pad, keyboard and mouse controls, or both. The data is constant, and other code reads it through
 * GetTriggerRows. Press, hold and release of the same control are separate rows with separate
 * triggers, so a reader picks the moment by picking the trigger. A row only names its command;
 * which keys belong to that command is kept in the bindings. The texts use the same table:
 * ResolveSign finds in it the pad control whose symbol stands for a command.
 */
#include "Game/Console/Input/VaelTriggers.h"

namespace
{
using Kind = VTriggerKind;

// A movement of 90 counts in one frame gives 90 / 180000 = 0.0005, which stands for a turn of 9
// degrees. Both mouse axes use the same factor, so a diagonal movement keeps its direction.
constexpr float kMouseScale = 1.0f / 180000.0f;  // makes the camera turn by 0.1 degrees for each count of the mouse

// Each row carries its own trigger, so gaps in the enum need no filler rows. A row with a command
// may name at most one fixed control, a pad control, because ResolveSign looks up the whole text
// as one name. GetCommandSign takes the command's first row that has fixed controls:
// cmd_gui_fastforward gets CT_PAD_B from its hold row, though its release row has none. Opposite
// keys share a trigger with opposite scales, so CT_KB_DOWN counts positive for kTrigger_MenuY and
// CT_KB_UP negative. The scale of -1 for kTrigger_LookY gives the stick the same direction as
// kTrigger_MouseY.
constexpr VaelTriggerRow kTriggerRows[] = {
    {kTrigger_StickX, Kind::Axis, "", "CT_PAD_LEFT_STICK_X"},
    {kTrigger_StickY, Kind::Axis, "", "CT_PAD_LEFT_STICK_Y"},
    {kTrigger_MoveForwards, Kind::Held, "cmd_move_forwards", ""},
    {kTrigger_MoveBackwards, Kind::Held, "cmd_move_backwards", ""},
    {kTrigger_MoveLeft, Kind::Held, "cmd_move_left", ""},
    {kTrigger_MoveRight, Kind::Held, "cmd_move_right", ""},
    {kTrigger_Run, Kind::Held, "cmd_run", ""},
    {kTrigger_LookX, Kind::Axis, "", "CT_PAD_RIGHT_STICK_X"},
    {kTrigger_LookY, Kind::Axis, "", "CT_PAD_RIGHT_STICK_Y", -1.0f},
    {kTrigger_MouseX, Kind::Axis, "", "CT_MOUSE_MOVE_X", kMouseScale},
    {kTrigger_MouseY, Kind::Axis, "", "CT_MOUSE_MOVE_Y", kMouseScale},

    {kTrigger_ActivateSkill, Kind::Press, "cmd_activate_skill", "CT_PAD_X"},
    {kTrigger_SkillRing, Kind::Press, "cmd_skill_ring", "CT_PAD_Y"},
    {kTrigger_CancelLeap, Kind::Press, "", "CT_PAD_B CT_MOUSE_RIGHT_BUTTON"},
    {kTrigger_Kill, Kind::Press, "cmd_kill", "CT_PAD_A"},
    {kTrigger_DragCorpse, Kind::Press, "cmd_drag_corpse", "CT_PAD_LEFT_SHOULDER"},
    {kTrigger_Cover, Kind::Press, "cmd_cover", "CT_PAD_LEFT_TRIGGER"},
    {kTrigger_VampireVision, Kind::Axis, "cmd_vampire_vision", "CT_PAD_RIGHT_TRIGGER"},
    {kTrigger_ShadowLeap, Kind::Press, "cmd_shadowleap", "CT_PAD_RIGHT_SHOULDER"},
    {kTrigger_SneakToggle, Kind::Press, "cmd_sneak_toggle", "CT_PAD_LEFT_THUMB"},
    {kTrigger_ZoomToggle, Kind::Press, "cmd_zoom_toggle", "CT_PAD_RIGHT_THUMB"},
    {kTrigger_PadUp, Kind::Press, "", "CT_PAD_UP"},
    {kTrigger_PadRight, Kind::Press, "", "CT_PAD_RIGHT"},
    {kTrigger_PadDown, Kind::Press, "", "CT_PAD_DOWN"},
    {kTrigger_PadLeft, Kind::Press, "", "CT_PAD_LEFT"},
    {kTrigger_PadUpHeld, Kind::Held, "", "CT_PAD_UP"},
    {kTrigger_PadRightHeld, Kind::Held, "", "CT_PAD_RIGHT"},
    {kTrigger_PadDownHeld, Kind::Held, "", "CT_PAD_DOWN"},
    {kTrigger_PadLeftHeld, Kind::Held, "", "CT_PAD_LEFT"},
    {kTrigger_SelectSkill1, Kind::Press, "cmd_select_skill_1", ""},
    {kTrigger_SelectSkill2, Kind::Press, "cmd_select_skill_2", ""},
    {kTrigger_SelectSkill3, Kind::Press, "cmd_select_skill_3", ""},
    {kTrigger_SelectSkill4, Kind::Press, "cmd_select_skill_4", ""},
    {kTrigger_SelectSkill5, Kind::Press, "cmd_select_skill_5", ""},
    {kTrigger_SelectSkill6, Kind::Press, "cmd_select_skill_6", ""},
    {kTrigger_SelectSkill7, Kind::Press, "cmd_select_skill_7", ""},
    {kTrigger_SelectSkill8, Kind::Press, "cmd_select_skill_8", ""},

    {kTrigger_ActivateSkillHeld, Kind::Held, "cmd_activate_skill", "CT_PAD_X"},
    {kTrigger_CancelLeapHeld, Kind::Held, "", "CT_PAD_B CT_MOUSE_RIGHT_BUTTON"},
    {kTrigger_KillHeld, Kind::Held, "cmd_kill", "CT_PAD_A"},
    {kTrigger_DragCorpseHeld, Kind::Held, "cmd_drag_corpse", "CT_PAD_LEFT_SHOULDER"},
    {kTrigger_CoverHeld, Kind::Held, "cmd_cover", "CT_PAD_LEFT_TRIGGER"},
    {kTrigger_VampireVisionHeld, Kind::Held, "cmd_vampire_vision", "CT_PAD_RIGHT_TRIGGER"},
    {kTrigger_ShadowLeapHeld, Kind::Held, "cmd_shadowleap", "CT_PAD_RIGHT_SHOULDER"},
    {kTrigger_SneakToggleHeld, Kind::Held, "cmd_sneak_toggle", "CT_PAD_LEFT_THUMB"},
    {kTrigger_ZoomToggleHeld, Kind::Held, "cmd_zoom_toggle", "CT_PAD_RIGHT_THUMB"},
    {kTrigger_FastForwardHeld, Kind::Held, "cmd_gui_fastforward", "CT_PAD_B"},

    {kTrigger_FastForwardReleased, Kind::Release, "cmd_gui_fastforward", ""},
    {kTrigger_KillReleased, Kind::Release, "cmd_kill", "CT_PAD_A"},
    {kTrigger_DragCorpseReleased, Kind::Release, "cmd_drag_corpse", "CT_PAD_LEFT_SHOULDER"},
    {kTrigger_CoverReleased, Kind::Release, "cmd_cover", "CT_PAD_LEFT_TRIGGER"},
    {kTrigger_VampireVisionReleased, Kind::Release, "cmd_vampire_vision", "CT_PAD_RIGHT_TRIGGER"},
    {kTrigger_ShadowLeapReleased, Kind::Release, "cmd_shadowleap", "CT_PAD_RIGHT_SHOULDER"},

    {kTrigger_Console, Kind::Press, "", "CT_KB_GRAVE"},
    {kTrigger_MenuY, Kind::Axis, "", "CT_KB_DOWN"},
    {kTrigger_MenuY, Kind::Axis, "", "CT_KB_UP", -1.0f},
    {kTrigger_MenuX, Kind::Axis, "", "CT_KB_RIGHT"},
    {kTrigger_MenuX, Kind::Axis, "", "CT_KB_LEFT", -1.0f},
    {kTrigger_QuickSave, Kind::Press, "", "CT_KB_F5"},
    {kTrigger_QuickLoad, Kind::Press, "", "CT_KB_F9"},
    {kTrigger_Screenshot, Kind::Press, "", "CT_KB_F12"},
    {kTrigger_OpenCheatMenu, Kind::Press, "", "CT_KB_F10"},
    {kTrigger_FreeCamera, Kind::Press, "", "CT_KB_F11"},
    {kTrigger_CloseCheatMenu, Kind::Press, "", "CT_PAD_B CT_KB_ESC"},
    {kTrigger_Pause, Kind::Press, "", "CT_PAD_START CT_KB_ESC"},
    {kTrigger_SkillMenu, Kind::Press, "cmd_skill_menu", "CT_PAD_BACK"},
    {kTrigger_PadY, Kind::Press, "", "CT_PAD_Y"},
    {kTrigger_PreviousPage, Kind::Press, "", "CT_PAD_LEFT_SHOULDER CT_KB_PAGEUP CT_MOUSE_WHEEL_UP"},
    {kTrigger_NextPage, Kind::Press, "", "CT_PAD_RIGHT_SHOULDER CT_KB_PAGEDOWN CT_MOUSE_WHEEL_DOWN"},
    {kTrigger_Confirm, Kind::Press, "", "CT_PAD_A CT_KB_ENTER CT_MOUSE_LEFT_BUTTON"},
    {kTrigger_MouseLeftHeld, Kind::Held, "", "CT_MOUSE_LEFT_BUTTON"},
    {kTrigger_MouseLeft, Kind::Press, "", "CT_MOUSE_LEFT_BUTTON"},
    {kTrigger_Enter, Kind::Press, "", "CT_KB_ENTER"},
    {kTrigger_Back, Kind::Press, "", "CT_PAD_B CT_KB_ESC"},
    {kTrigger_MouseRight, Kind::Press, "", "CT_MOUSE_RIGHT_BUTTON"},
    {kTrigger_Delete, Kind::Press, "", "CT_PAD_Y CT_KB_DELETE"},
    {kTrigger_LeftThumbHeld, Kind::Held, "", "CT_PAD_LEFT_THUMB"},
    {kTrigger_RightThumbHeld, Kind::Held, "", "CT_PAD_RIGHT_THUMB"},
};
}

// The span refers to the constant table itself, so it stays valid for the whole run and nothing is
// copied. The rows come in table order, which matters to GetCommandSign because it stops at the
// first match.
std::span<const VaelTriggerRow> GetTriggerRows()
{
  // The span takes its length from the array, so a new row needs no count to be adapted.
  return kTriggerRows;
}
