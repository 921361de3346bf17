#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Support/ScreenTexts.h"

#include <algorithm>
#include <set>

// Half of the controls that the player uses during play: those of one device, with one of two opposite directions each.
// The control that opens the ring of skills is left out, and so are those that the script presses itself.
struct Driver::GameControls
{
  std::set<int> scriptControls;
  bool isPad = false;
  bool isBackwards = false;

  void ForEach(const std::function<void(int)>& function) const
  {
    constexpr InputTrigger kOpposites[][2] = {{kTrigger_MoveForwards, kTrigger_MoveBackwards},
                                              {kTrigger_MoveRight, kTrigger_MoveLeft},
                                              {kTrigger_PadUp, kTrigger_PadDown},
                                              {kTrigger_PadRight, kTrigger_PadLeft}};
    std::set<int> controls, excluded;
    for (const VaelTriggerRow& row : GetTriggerRows())
    {
      if (row.trigger >= kTrigger_AltF4 || row.trigger == kTrigger_MouseX || row.trigger == kTrigger_MouseY)
        continue;  // Driver::TurnViewWithMouse moves the mouse
      const auto isExcluded = [&](const auto& pair) { return row.trigger == pair[isBackwards ? 0 : 1]; };
      const bool isLeftOut = row.trigger == kTrigger_SkillRing || std::ranges::any_of(kOpposites, isExcluded);
      std::set<int>& set = isLeftOut ? excluded : controls;
      for (const VString& name : SplitString(row.controls, ' ', true))
        set.insert(GetControlCode(name));
      if (const int command = FindCommandIndex(row.command); command < kCommandCount)
        for (const ControlBinding& binding : GetInputMap()->m_CommandBindings[static_cast<size_t>(command)])
          set.insert(binding.control);
    }
    for (const int control : controls)
      if (!excluded.contains(control) && (GetControlDevice(control) == VInputDevice::Pad) == isPad &&
          !scriptControls.contains(control))
        function(control);
  }
  void Hold() const
  {
    ForEach([this](int control) {
      const bool isStick = VString(GetControlName(control)).Contains("STICK");
      VInput::InjectControl(control, isStick && isBackwards ? -1.0f : 1.0f);
    });
  }
  void Release() const
  {
    ForEach([](int control) { VInput::InjectControl(control, 0.0f); });
  }
};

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

std::set<int> FindControls(const VString& lines)
{
  std::set<int> controls;
  for (const VString& line : SplitString(lines, ';', true))
    for (const VString& word : SplitString(line, ' ', true))
      controls.insert(GetControlCode(word));
  return controls;
}

void AppendFocus(const VMenuItemCollection& items, VString& focus)
{
  for (VDlgControlBase* item : items)
  {
    if (item->IsSelected())
      focus += ", " + item->GetIDName();
    if (item->GetIDName().EqualsI("selection"))
      focus += FormatString(", marker at %.0f %.0f", item->GetPosition().x, item->GetPosition().y);
    if (item->GetItems())
      AppendFocus(*item->GetItems(), focus);
  }
}

// Describes the open screen, and what it focuses.
VString DescribeFocus()
{
  const GameMode* mode = GetCurrentGameMode();
  VString focus = mode ? mode->GetTypeId()->GetClassName() : "none";
  if (const auto* ring = GetCurrentGameMode<SkillRingMode>())
    focus += FormatString(", slot %i", ring->GetCurrentSlot());
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    for (VDialog* dialog : context->GetDialogs())
      if (dialog->IsVisible() && !dialog->IsFadingOut())
        AppendFocus(dialog->Items(), focus);
  return focus;
}
}

// Runs the lines, which open a screen, while the player plays on. The screen must look as if he had touched no control,
// also after he has released them.
void Driver::HoldGameControls(const VString& lines)
{
  const std::set<int> scriptControls = FindControls(lines);
  // In play, they select a skill, which the ring then shows.
  const GameControls keys{scriptControls, false, false};
  keys.Hold();
  RunFrames("1");
  keys.Release();
  RunFrames("60");

  RunLines(lines);
  RunFrames("40");
  const VString expected = DescribeFocus();
  LeaveScreen();
  for (const bool isPad : {false, true})
    for (const bool isBackwards : {false, true})
      if (const VString seen = PlayWhileScreenOpens({scriptControls, isPad, isBackwards}, lines); seen != expected)
        return Fail(
            FormatString("the player has played on with %s, %s, while the screen opened, and has changed \"%s\" "
                         "to \"%s\"",
                         isPad ? "the pad" : "keyboard and mouse", isBackwards ? "backwards" : "forwards",
                         expected.AsChar(), seen.AsChar()));
}

// Returns what the screen focuses in the end.
VString Driver::PlayWhileScreenOpens(const GameControls& controls, const VString& lines)
{
  constexpr int kFramesOfMouseTurn = 25;
  controls.Hold();
  m_FramesOfMouseTurn = controls.isPad ? 0 : kFramesOfMouseTurn;
  m_MouseTurn = controls.isBackwards ? hkvVec2(-30.0f, -12.0f) : hkvVec2(30.0f, 12.0f);
  RunFrames("1");
  RunLines(lines);
  for (int press = 0; press < 3 && GetInputMap()->IsScreenUnnoticed(); ++press)
  {
    controls.Release();
    RunFrames("3");
    controls.Hold();
    RunFrames("3");
  }
  RunFrames("40");
  const VString held = DescribeFocus();
  controls.Release();
  RunFrames("40");
  const VString released = DescribeFocus();
  LeaveScreen();
  return held == released ? held : held + ", then " + released;
}

// Moves the mouse on in this frame, if the player still turns the view with it.
void Driver::TurnViewWithMouse()
{
  if (m_FramesOfMouseTurn > 0)
    VInput::InjectMouseMove(m_MouseTurn.x, m_MouseTurn.y);
  m_FramesOfMouseTurn = std::max(m_FramesOfMouseTurn - 1, 0);
}

void Driver::RunLines(const VString& lines)
{
  for (VString& line : SplitString(lines, ';', true))
  {
    TrimLeft(line);
    RunLine(line.View());
  }
}

// Returns to play without the controls. A dead avatar continues from the last save.
void Driver::LeaveScreen()
{
  for (Cutscene* cutscene : GetAllCutscenes())
    if (cutscene->IsRunning() && cutscene->GetObjectKey() == "autocreated")
      cutscene->Cancel();  // a talk that the console has begun
  MessageBoxDialog::CloseCurrent();
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar; avatar && !avatar->IsAlive())
    TapControl("CT_KB_ENTER 2");
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  RunFrames("40");
}

// Places the mouse at several points of the window. For each, executes the lines, which open a menu, and presses Enter
// at once.
void Driver::PressHastily(const VString& lines)
{
  HoldGameControls(lines);
  constexpr hkvVec2 kPlaces[] = {{0.16f, 0.43f}, {0.16f, 0.58f}, {0.16f, 0.63f}, {0.42f, 0.59f}, {0.58f, 0.59f}};
  for (const hkvVec2 place : kPlaces)
  {
    TapControl("CT_KB_ESC");
    MoveMouseToPlace(place);
    TapControl("CT_KB_ESC");
    RunLines(lines);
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
