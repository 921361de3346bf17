/*
 * Passes each event of the HUD on to its parts: updates, resets and changes of visibility go
 * through the list from GetParts. The HUD also listens for the end of a world and for changes of
 * the GUI, and the console commands here reach it through GetGUIIngame. These commands can be
 * entered while there is no HUD, so they test for it first.
 */
#include "Game/GUI/Hud/GUIIngame.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/PdaMode.h"
#include "Game/World/VaelGame.h"

GUIIngame* GetGUIIngame()
{
  const VaelGame* game = VaelGame::Get();
  return game ? game->GetGUIIngame() : nullptr;
}

namespace
{
// Console

GUIIngame* RequireGUIIngame()
{
  GUIIngame* hud = GetGUIIngame();
  if (!hud)
    ConsolePrint("There is no GUIIngame at the moment.");
  return hud;
}

void ProgressBarCommand(const ConsoleArgs& args)
{
  GUIIngame* hud = RequireGUIIngame();
  if (!hud)
    return;
  // The count includes the command's own name: "ui_progressbar 0.5" fills half of the bar, and the
  // name alone fades it out.
  if (args.GetCount() < 2)
    return hud->m_Gauges.FadeOutProgressBar();
  float fraction = 0.0f;
  ParseFloat(args.GetString(1), fraction);
  hud->m_Gauges.SetProgressBar(fraction);
}

void ShowGuiCommand(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return ConsolePrint("usage: ShowGui true/false");
  if (GUIIngame* hud = RequireGUIIngame())
    hud->SetVisible(args.GetBool(1));
  // Applies even if there is no HUD, because the markers belong to the selection manager.
  GetSelectionManager()->SetMarkersEnabled(args.GetBool(1));
}

void ReloadBloodPointsCommand(const ConsoleArgs&)
{
  if (GUIIngame* hud = RequireGUIIngame())
    hud->m_Gauges.ReloadBloodPoints();
}
}

void RegisterGUIIngameConsole()
{
  new ConsoleBoolVariable(g_HideBloodMask, "gui_hideBloodMask", "hide the damage mask");
  new ConsoleBoolVariable(g_NoHitpointRegenSound, "gui_noHitpointRegenSound", "suppress the dying sound");
  new ConsoleCommand("ShowGui", "usage: ShowGui true/false", ShowGuiCommand);
  new ConsoleCommand("ReloadBloodPoints", "Refresh and force-show bloodpoints UI.", ReloadBloodPointsCommand);
}

// Life

GUIIngame::GUIIngame()
{
  // Console commands outlive a HUD, so a later HUD finds this one in place and doesn't add it
  // twice.
  if (!FindConsoleRecord("ui_progressbar"))
    new ConsoleCommand("ui_progressbar", "Test UI progress bar", ProgressBarCommand);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
  GetVaelApp()->m_OnGuiChanged.RegisterCallback(this);
}

// A new part must be added here, or it gets no Reset, SetVisible or Update. The order is also the
// order of these calls.
std::array<HudPart*, 7> GUIIngame::GetParts()
{
  return {&m_Notices, &m_Lessons, &m_Conversation, &m_Gauges, &m_Marks, &m_Damage, &m_Challenge};
}

void GUIIngame::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Tells the two registered callbacks apart by their sender; anything but the end of the world
  // counts as a change of the GUI.
  if (data->m_pSender != &Vision::Callbacks.OnWorldDeInit)
    return m_Damage.OnScreenChanged();
  m_Marks.Reset();
  m_Damage.Reset();
}

void GUIIngame::Reset()
{
  for (HudPart* part : GetParts())
    part->Reset();
}

void GUIIngame::SetVisible(bool visible, bool keepBloodPoints)
{
  m_IsVisible = visible;
  for (HudPart* part : GetParts())
    part->SetVisible(visible);
  // The blood points are switched separately from the other gauges, so that a caller can hide the
  // HUD and leave them as they are.
  if (!keepBloodPoints)
    m_Gauges.SetBloodPointsVisible(visible);
}

void GUIIngame::Update()
{
  const float seconds = Vision::GetTimer()->GetUnslowedTimeDifference();
  // Comes before the test, so that the event text goes on while the HUD is hidden or there is no
  // avatar. The time is the unslowed one, so slow motion doesn't delay the HUD.
  m_Notices.UpdateEventText(seconds);
  if (!VaelGame::Get()->m_Avatar || !m_IsVisible)
    return;
  for (HudPart* part : GetParts())
    part->Update(seconds);
}

void GUIIngame::ShowMessageBox(const VString& textId)
{
  MessageBoxDialog::Show(GetMainGUIContext(), textId, MessageBoxMode::Ok, false);
}

void OpenPdaMode(const VString& pageName)
{
  PdaMode* mode = GetGameModeManager()->FindPdaMode();
  // Set before the switch, so that the mode already has its page when it is entered.
  mode->m_PageName = pageName;
  GetGameModeManager()->SwitchMode(mode);
}
