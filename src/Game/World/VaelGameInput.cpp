/*
 * Turns the player's triggers into actions during play. ProcessPlayInput works by priority: an
 * open cheat menu stops everything else, opening a menu or the skill ring ends the frame's input,
 * then come the debug and quick save keys, and the avatar is last. An input block or a running
 * MovementInputBlockTime holds back movement, while the avatar's other controls and the skill
 * selection are still handled.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/SkillSlot.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

float MovementInputBlockTime = 0.0f;

bool VaelGame::OpenMenuOnInput()
{
  // Pause wins if both controls are triggered in the same frame.
  const bool isPause = IsTriggered(kTrigger_Pause);
  if (!isPause && !IsTriggered(kTrigger_SkillMenu))
    return false;
  PlayConfirmVibration();
  GetGameModeManager()->SwitchMode(isPause ? kGameMode_InGameMenu : kGameMode_SkillMenu);
  return true;
}

bool VaelGame::OpenSkillRingOnInput()
{
  // Unlike the two menus, the ring needs a living avatar and unblocked input.
  const bool isAvailable = m_Avatar && m_Avatar->IsAlive() && !IsBlocked(BlockKind::Input);
  if (!isAvailable || !IsTriggered(kTrigger_SkillRing))
    return false;
  PlayConfirmVibration();
  GetGameModeManager()->SwitchMode(kGameMode_SkillRing);
  return true;
}

void VaelGame::ProcessPlayInput()
{
  if (GetCheatMenu())
    return;
  if (OpenMenuOnInput() || OpenSkillRingOnInput())
    return;
  if (GetGameGlobals()->GetSettings().GetBool("Debug") && m_InputMap->GetTriggerState(kTrigger_FreeCamera) != 0.0f)
    ToggleFreeCamera();
  if (GetGameGlobals()->GetSettings().GetBool("Debug") && m_InputMap->GetTriggerState(kTrigger_OpenCheatMenu) != 0.0f)
    return OpenCheatMenu();
  if (m_InputMap->GetTriggerState(kTrigger_QuickSave) != 0.0f)
    m_Saves->QuickSave();
  if (m_InputMap->GetTriggerState(kTrigger_QuickLoad) != 0.0f)
    m_Saves->QuickLoad();
  // Read this before the time is reduced, so that the frame which uses up the rest still ignores
  // movement: with 0.02 s left and frames of 0.016 s, two frames are blocked and the third one
  // moves. The time stands still while the cheat menu is open.
  const bool takesMovement = MovementInputBlockTime <= 0.0f;
  if (!takesMovement)
    MovementInputBlockTime -= Vision::GetTimer()->GetTimeDifference();
  if (m_Avatar && !GetFreeCamera())  // the free camera uses the same keys
    ControlAvatar(*m_Avatar, takesMovement);
}

// Avatar

void VaelGame::ControlAvatar(Avatar& avatar, bool takesMovement)
{
  const hkvVec2 axes = m_InputMap->GetMovementAxes();
  if (takesMovement && !IsBlocked(BlockKind::Input))
    avatar.HandleMoveInput(axes.x, axes.y);
  avatar.HandleControls();
  const bool holdsForDrain = GetGameGlobals()->GetSettings().GetBool("Gameplay.HoldKeyForDrain");
  // With this setting, a drain lasts only as long as the kill control is held; without it, letting
  // go has no effect here.
  if (holdsForDrain && m_InputMap->GetTriggerState(kTrigger_KillHeld) == 0.0f && GetInstantKillManager().IsDraining())
    GetInstantKillManager().AbortDrain();
  SelectSkillOnInput(avatar);
}

void VaelGame::SelectSkillOnInput(Avatar& avatar)
{
  SkillManager& skills = avatar.GetSkillManager();
  bool hasChanged = false;
  // The modulo sends the last slot to trigger 0, and the other slots keep their number as the
  // offset.
  for (int quickSlot = 1; quickSlot <= kQuickSlotCount; ++quickSlot)
  {
    // Slot 1 is on the right of the pad, but trigger 0 is at the top.
    if (!IsTriggered(kTrigger_PadUp + quickSlot % kQuickSlotCount))
      continue;
    skills.SelectSkillBySlot(GetQuickSlot(avatar, quickSlot), hasChanged);
    if (m_GUIIngame->IsVisible())
      m_GUIIngame->m_Gauges.ShowSkillSelector(quickSlot);  // updates the icon of the selected skill
  }
  // The slot is the distance from the first trigger plus 1, so these constants must stay
  // consecutive: the third trigger gives 2 + 1 = 3.
  for (int trigger = kTrigger_SelectSkill1; trigger <= kTrigger_SelectSkill8; ++trigger)
    if (IsTriggered(trigger))
      skills.SelectSkillBySlot(trigger - kTrigger_SelectSkill1 + 1, hasChanged);
}
