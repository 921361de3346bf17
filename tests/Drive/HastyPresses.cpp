#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Support/ScreenTexts.h"

#include <algorithm>

namespace
{
// Things that a hasty press could destroy: the saved games, and the progress in the level.
struct Possessions
{
  std::map<int, SaveSlotInfo> saves = VaelGame::Get()->GetSaves().GetSaveSlots();
  VString scene = VaelGame::Get()->m_SceneName;
  float levelTime = GetGameGlobals()->m_LevelTime;  // becomes smaller when a game is loaded
  bool isAlive = VaelGame::Get()->m_Avatar && VaelGame::Get()->m_Avatar->IsAlive();

  VString FindLoss() const
  {
    const Possessions now;
    for (const auto& [slot, save] : saves)
      if (const auto kept = now.saves.find(slot); kept == now.saves.end() || kept->second.fileTime != save.fileTime)
        return FormatString("the saved game %i", slot);
    return isAlive && (now.scene != scene || now.levelTime < levelTime) ? "what was played since the last save" : "";
  }
};
}

// Places the mouse at several points of the window. For each, executes the lines, which open a menu, and presses Enter
// at once.
void Driver::PressHastily(const VString& lines)
{
  constexpr hkvVec2 kPlaces[] = {{0.16f, 0.43f}, {0.16f, 0.58f}, {0.16f, 0.63f}, {0.42f, 0.59f}, {0.58f, 0.59f}};
  for (const hkvVec2 place : kPlaces)
  {
    TapControl("CT_KB_ESC");
    MoveMouseToPlace(place);
    TapControl("CT_KB_ESC");
    for (VString& line : SplitString(lines, ';', true))
    {
      TrimLeft(line);
      RunLine(line.View());
    }
    const Possessions before;
    TapControl("CT_KB_ENTER 2");
    for (int i = 0; i < 6 && !m_HasGameEnded && !VaelGame::Get()->GetPlayGameMode(); ++i)
      TapControl("CT_KB_ESC");
    const VString loss = m_HasGameEnded ? VString("the whole game") : before.FindLoss();
    if (!loss.IsEmpty())
      return Fail(FormatString("two hasty presses of Enter, with the mouse at %.0f%% %.0f%%, have cost the player %s",
                               place.x * 100.0f, place.y * 100.0f, loss.AsChar()));
    if (!VaelGame::Get()->GetPlayGameMode())
      return Fail("Escape doesn't lead back into the game; the screen shows:\n" + GetTextsOnScreen());
  }
}

void Driver::MoveMouseToPlace(hkvVec2 fractions)
{
  hkvVec2 cursor;
  VInput::GetMousePosition(cursor.x, cursor.y);
  const hkvVec2 window(static_cast<float>(VVideoDevice::GetWidth()), static_cast<float>(VVideoDevice::GetHeight()));
  VInput::InjectMouseMove(fractions.x * window.x - cursor.x, fractions.y * window.y - cursor.y);
  RunFrames("2");
}
