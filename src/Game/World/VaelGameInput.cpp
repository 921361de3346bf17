#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

float MovementInputBlockTime = 0.0f;

// The key that closed a message must not act on the game, too.
bool VaelGame::HoldsInputBack()
{
  const auto isFiring = [this](int trigger) { return m_InputMap->GetTriggerState(trigger) != 0.0f; };
  m_IsInputHeldBack =
      m_IsInputHeldBack && std::ranges::any_of(std::array{kTrigger_Pause, kTrigger_Confirm, kTrigger_Back}, isFiring);
  return m_IsInputHeldBack;
}

bool VaelGame::OpenMenuOnInput()
{
  const bool pauses = IsTriggered(kTrigger_Pause);
  if (!pauses && !(m_Avatar && IsTriggered(kTrigger_SkillMenu)))  // the skills are the avatar's
    return false;
  PlayConfirmVibration();
  GetGameModeManager()->SwitchMode(pauses ? kGameMode_InGameMenu : kGameMode_SkillMenu);
  return true;
}

void VaelGame::ProcessPlayInput()
{
  if (HoldsInputBack() || GetCheatMenu())
    return;
  if (OpenMenuOnInput())
    return;
  // TODO(avatar): the skill ring opens in the same way.
  if (GetGameGlobals()->GetSettings().GetBool("Debug") && m_InputMap->GetTriggerState(kTrigger_FreeCamera) != 0.0f)
    ToggleFreeCamera();
  if (GetGameGlobals()->GetSettings().GetBool("Debug") && m_InputMap->GetTriggerState(kTrigger_OpenCheatMenu) != 0.0f)
    return OpenCheatMenu();
  // TODO(avatar): with that setting also a reset of the selection.
  if (m_InputMap->GetTriggerState(kTrigger_QuickSave) != 0.0f)
    QuickSave();
  if (m_InputMap->GetTriggerState(kTrigger_QuickLoad) != 0.0f)
    QuickLoad();
  if (MovementInputBlockTime > 0.0f)  // else the axes move the avatar, unless its control is blocked
    MovementInputBlockTime -= Vision::GetTimer()->GetTimeDifference();
  // TODO(avatar): call HandleMoveInput and the avatar's handler for each trigger that fires. When play is resumed, also
  // call the release handlers of the controls that were let go in the meantime.
  // TODO(avatar): with "Gameplay.HoldKeyForDrain", end a drain when its control is released.
  // TODO(avatar): select skills by slot.
}
