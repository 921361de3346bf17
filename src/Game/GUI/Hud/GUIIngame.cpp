#include "Game/GUI/Hud/GUIIngame.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Media/Sound/SoundObject.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Hud/HudLayout.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/World/VaelGame.h"

bool g_HideBloodMask = false;
bool g_NoHitpointRegenSound = false;

GUIIngame* GetGUIIngame()
{
  const VaelGame* game = VaelGame::Get();
  return game ? game->GetGUIIngame() : nullptr;
}

namespace
{
void SetDialogVisible(VDialog* dialog, bool visible)
{
  if (dialog)
    dialog->SetVisible(visible);
}

void FadeOutIfVisible(VDialog* dialog)
{
  if (dialog && dialog->IsVisible())
    dialog->FadeOut();
}

template <typename Reference>
void CloseAndForget(Reference& dialog)
{
  if (VDialog* open = dialog.Get())
    open->Close();
  dialog = nullptr;
}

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
  if (args.GetCount() < 2)
    return hud->FadeOutProgressBar();
  float fraction = 0.0f;
  ParseFloat(args.GetString(1), fraction);
  hud->SetProgressBar(fraction);
}

void ShowGuiCommand(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return ConsolePrint("usage: ShowGui true/false");
  if (GUIIngame* hud = RequireGUIIngame())
    hud->SetVisible(args.GetBool(1));
  GetSelectionManager()->SetMarkersEnabled(args.GetBool(1));
}

void ReloadBloodPointsCommand(const ConsoleArgs&)
{
  if (GUIIngame* hud = RequireGUIIngame())
    hud->ReloadBloodPoints();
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
  if (!FindConsoleRecord("ui_progressbar"))
    new ConsoleCommand("ui_progressbar", "Test UI progress bar", ProgressBarCommand);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
  GetVaelApp()->m_OnGuiChanged.RegisterCallback(this);
}

GUIIngame::~GUIIngame()
{
  ClearMissionMarkers();
  StopDyingSound();
}

void GUIIngame::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender != &Vision::Callbacks.OnWorldDeInit)
  {
    m_DamageMask = nullptr;  // the next update creates it for the new screen size
    return;
  }
  ClearMissionMarkers();
  StopDyingSound();
}

void GUIIngame::Reset()
{
  ClearMissionMarkers();
  StopDyingSound();

  SetDialogVisible(m_EventTextDialog, false);
  if (m_EventTextDialog)
    m_EventTextDialog->Items().Require("TEXT").SetText("");
  SetDialogVisible(m_NoticeDialog, false);
  SetDialogVisible(m_DamageOverTimeDialog, false);
  SetDialogVisible(m_SubtitleDialog, false);
  m_WaitingEventTexts.clear();
  m_PausedRewards.clear();
  m_IsSubtitlePaused = false;
  m_Notices.clear();
  m_NoticeTimer = 0.0f;
  HideTutorialMessage();
  ShowDebugHint(nullptr, "");

  CloseAndForget(m_BloodPointsDialog);
  m_LastBloodPoints = m_LastBloodCapacity = -1;
  CloseAndForget(m_SkillSelectorDialog);
  CloseAndForget(m_XpDialog);
  CloseAndForget(m_ShadowLeapHelpDialog);
  ClosePlayerChoice();
  CloseProgressBar();
  HideDamageFeedback();
}

// Visibility

void GUIIngame::SetVisible(bool visible, bool keepBloodPoints)
{
  m_IsVisible = visible;
  if (!keepBloodPoints)
    SetDialogVisible(m_BloodPointsDialog, visible && !VaelGame::Get()->m_SceneName.ContainsI("Sanctuary"));
  for (const auto& [name, marker] : m_MissionMarkers)
    if (marker.context)
      marker.context->SetRender(visible);
  visible ? ResumeRewards() : PauseRewards();
  if (!visible)
    HideElements();
  else if (m_TutorialMessageId != 0 && m_TutorialDialog &&
           (!m_TutorialDialog->IsVisible() || m_TutorialDialog->IsFadingOut()))
    m_TutorialDialog->FadeIn();
  SetDialogVisible(m_ShadowLeapHelpDialog, visible);
}

void GUIIngame::HideTutorialMessage()
{
  m_TutorialMessageId = 0;
  FadeOutIfVisible(m_TutorialDialog);
}

void GUIIngame::HideEventText()
{
  m_EventTextTimer = 0.0f;
  m_WaitingEventTexts.clear();
  m_PausedRewards.clear();
  SetDialogVisible(m_EventTextDialog, false);
  SetDialogVisible(m_XpDialog, false);
}

void GUIIngame::PauseRewards()
{
  for (VDialog* dialog : {m_EventTextDialog.Get(), m_XpDialog.Get()})
  {
    if (!dialog || !dialog->IsVisible())
      continue;
    if (!dialog->IsFadingOut())
      m_PausedRewards.emplace_back(dialog);
    dialog->SetVisible(false);
  }
}

void GUIIngame::ResumeRewards()
{
  for (const DialogRef& dialog : std::exchange(m_PausedRewards, {}))
    if (dialog)
      dialog->FadeIn();
}

void GUIIngame::PauseSubtitle()
{
  m_IsSubtitlePaused = m_SubtitleDialog && m_SubtitleDialog->IsVisible() && !m_SubtitleDialog->IsFadingOut();
  SetDialogVisible(m_SubtitleDialog, false);
}

void GUIIngame::ResumeSubtitle()
{
  if (std::exchange(m_IsSubtitlePaused, false))
    SetDialogVisible(m_SubtitleDialog, true);
}

void GUIIngame::HideElements()
{
  HideDamageFeedback();
  SetDialogVisible(m_SkillSelectorDialog, false);
  CloseProgressBar();
  FadeOutIfVisible(m_TutorialDialog);
  SetDialogVisible(m_ShadowLeapDialog, false);
  SetDialogVisible(m_DamageOverTimeDialog, false);
  SetDialogVisible(m_NoticeDialog, false);
  StopDyingSound();
  CloseAndForget(m_ChallengeDialog);
}

void GUIIngame::HideDamageFeedback()
{
  m_HitIndicators.clear();
  if (m_DamageMask)
    m_DamageMask->SetVisible(false);
}

// Frame

// Updates the HUD. Event texts are also updated if there is no avatar, because scenes without one may show them.
void GUIIngame::Update()
{
  const float seconds = Vision::GetTimer()->GetUnslowedTimeDifference();
  UpdateEventText(seconds);
  if (!VaelGame::Get()->m_Avatar || !m_IsVisible)
    return;
  UpdateNotices(seconds);
  UpdateMissionMarkers();
  UpdateBloodPoints(false);
  UpdateShadowLeapGauge();
  UpdateShadowLeapHelp();
  UpdateDamageOverTimeGauge();
  UpdateChallengePanel();
  UpdateHitIndicators(seconds);
  UpdateDamageMask(seconds);
  UpdateSkillIcon();
  UpdateHintPlace(seconds);
  KeepHudElementsApart(seconds);
}

// The text stays where it is while an opponent only passes behind it: one that jumps is hard to read.
void GUIIngame::UpdateHintPlace(float seconds)
{
  constexpr float kPatience = 0.8f;
  const bool isShown = m_TutorialDialog && m_TutorialDialog->IsVisible() && !m_TutorialDialog->IsFadingOut();
  const bool isInWay = isShown && IsHintInWay(*m_TutorialDialog, GetOpponentBoxes());
  m_SecondsHintInWay = isInWay ? m_SecondsHintInWay + seconds : 0.0f;
  if (m_SecondsHintInWay < kPatience)
    return;
  MoveHintToOtherSide(*m_TutorialDialog);
  m_SecondsHintInWay = 0.0f;
}
