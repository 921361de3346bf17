#include "Game/GUI/Modes/ChallengeModes.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/AI/Enemy/GuardsLeft.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/World/VaelGame.h"

V_DEFINE_ABSTRACT_CLASS(ChallengeMode, GameMode, GameModule);
V_DEFINE_ABSTRACT_CLASS(ChallengeIntroMode, ChallengeMode, GameModule);
V_DEFINE_ABSTRACT_CLASS(ChallengeExtroMode, ChallengeMode, GameModule);

// Both screens

ChallengeMode::ChallengeMode() = default;
ChallengeMode::~ChallengeMode() = default;

static const CampaignLevel* GetPlayedLevel()
{
  return GetVaelApp()->FindCampaignLevelForScene(VaelGame::Get()->m_SceneName);
}

VDialog* ChallengeMode::Open(const char* fileName)
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  if (!context)
    return nullptr;
  if (!m_Background)
    m_Background = context->ShowDialog(kDialog_Background);
  m_Dialog = context->ShowDialog(fileName);
  return m_Dialog;
}

void ChallengeMode::ShowMedalTimes(const CampaignLevel& level)
{
  SetChallengeTimeText(nullptr, m_Dialog, "gold_time", level.goldTime);
  SetChallengeTimeText(nullptr, m_Dialog, "silver_time", level.silverTime);
  SetChallengeTimeText(nullptr, m_Dialog, "bronze_time", level.bronzeTime);
}

VMenuItemCollection& ChallengeMode::GetButtons()
{
  return m_Dialog->Items().Require<VItemContainer>("buttons").Items();
}

void ChallengeMode::ShowChoices()
{
  const bool answers = !GetInputMap()->IsScreenUnnoticed();
  const bool usesMouse = IsMouseActive(*m_Dialog);
  SetItemVisible(*m_Dialog, "buttons", answers && usesMouse);
  SetItemVisible(*m_Dialog, "help", answers && !usesMouse);
}

bool ChallengeMode::IsChosen(const char* button, int trigger)
{
  if (TakeButtonClick(GetButtons(), button))
    return true;
  const bool isClick = trigger == kTrigger_Confirm && IsMouseActive(*m_Dialog);  // beside the button
  return IsTriggered(isClick ? kTrigger_Enter : trigger);
}

void ChallengeMode::OnLeave(GameMode* /*next*/)
{
  CloseAndRelease(m_Background);
  CloseAndRelease(m_Dialog);
}

// Intro

// The first point was spent before the challenge.
static bool HasBoughtGifts()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  return avatar && avatar->GetSkillManager().GetSpentSkillPoints() > 1;
}

bool ChallengeIntroMode::KeepsGifts() const
{
  return m_LastChoice && !HasBoughtGifts();
}

// The gifts of the story don't come along. The player must not find that out in front of a guard.
void ChallengeIntroMode::ShowGifts()
{
  VMenuItemCollection& items = m_Dialog->Items();
  if (KeepsGifts())
  {
    items.Require("gifts").SetTextId("ui_challenge_gifts_kept");
    items.Require("help").SetTextId("ui_help_challenge_gifts_kept");
    GetButtons().Require("choose").SetTextId("ui_help_gifts_kept");
    return;
  }
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  const int points = avatar ? avatar->m_Experience.UnusedSkillPoints : 0;
  if (points > 0)
    items.Require("gifts").SetText(
        GetGameGlobals()->GetTexts().GetTextWithArgument("ui_challenge_gifts", FormatString("%i", points).View()));
}

void ChallengeIntroMode::TryAgain()
{
  const CampaignLevel* level = GetPlayedLevel();
  if (!level)
    return;
  if (HasBoughtGifts())
    m_LastChoice = VaelGame::Get()->m_Avatar->GetSkillManager().GetChoice();
  GetVaelApp()->RequestLevel(level->id, "", kGameMode_ChallengeIntro);
}

// The texts of both screens can't be read over each other.
static bool IsBehindLoadingScreen()
{
  return GetVaelApp()->GetLoadingScreenFade() > 0.0f;
}

void ChallengeIntroMode::OnEnter()
{
  if (VDialog* dialog = Open("GUI\\Dialogs\\ChallengeIntro.xml"))
  {
    ShowGifts();
    dialog->SetVisible(!IsBehindLoadingScreen());
  }
  GetVaelApp()->m_HoldsLoadingScreen = false;
  // Challenges have the same difficulty for all players.
  for (const char* difficulty : {"difficulty_easy", "difficulty_hard"})
    GetGameGlobals()->ClearFlag(difficulty);
  const CampaignLevel* level = GetPlayedLevel();
  if (!level)
    return;
  ShowMedalTimes(*level);
  LevelProgress progress;
  if (!VaelApp::AccessLevelProgress(level->id.View(), progress, false) || progress.bestTime == 0.0f)
    return;
  SetChallengeTimeText("ui_challenge_time_record", m_Dialog, "time", progress.bestTime);
  SetChallengeTrophy(m_Dialog, "time_cup", progress.bestTime, *level);
}

void ChallengeIntroMode::Update()
{
  if (!m_Dialog)
    return;
  const bool usesPad = GetInputMap()->m_ActiveDevice == 1;  // a leap begins in another way with each device
  m_Dialog->Items().Require("rule").SetTextId(usesPad ? "ui_challenge_rule" : "ui_challenge_rule_mouse");
  if (!m_Dialog->IsVisible() && !IsBehindLoadingScreen())
  {
    m_Dialog->FadeIn();
    GetInputMap()->BeginScreen(kSecondsToNoticeText);  // the player may still try to hurry the loading
  }
  ShowChoices();
}

void ChallengeIntroMode::ProcessInput()
{
  if (IsBehindLoadingScreen())
    return;
  if (!m_Dialog)
    return Begin();
  if (IsChosen("begin", kTrigger_Confirm))
  {
    PlayConfirmVibration();
    Begin();
  }
  else if (IsTriggered(kTrigger_Pause) || IsChosen("menu", kTrigger_Back))
  {
    GetGameModeManager()->FindMode<InGameMenuMode>()->m_ReturnsToChallengeIntro = true;
    GetGameModeManager()->SwitchMode(kGameMode_InGameMenu);
  }
  else if (IsChosen("choose", kTrigger_SkillMenu))
  {
    PlayConfirmVibration();
    FindSkillMenuMode()->m_ReturnsToChallengeIntro = true;
    GetGameModeManager()->SwitchMode(kGameMode_SkillMenu);
  }
}

void ChallengeIntroMode::Begin()
{
  if (Avatar* avatar = VaelGame::Get()->m_Avatar; avatar && KeepsGifts())
    avatar->GetSkillManager().ChooseAgain(*m_LastChoice);
  m_LastChoice.reset();
  GetGameModeManager()->SwitchMode(kGameMode_Play);
}

void ChallengeIntroMode::OnLeave(GameMode* next)
{
  if (!FindSkillMenuMode()->m_ReturnsToChallengeIntro)
    return ChallengeMode::OnLeave(next);
  CloseAndRelease(m_Dialog);  // the background stays visible behind the skill menu
}

// Result

// Whatever happens to the player while the last guard falls, the race is won.
static bool HasWon()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  return avatar && (avatar->IsAlive() || CountGuardsLeft() == 0);
}

static void ReturnToMainMenu()
{
  GetVaelApp()->RequestScene(VaelApp::kNoScene, kGameMode_MainMenu);
}

void ChallengeExtroMode::OnEnter()
{
  const CampaignLevel* level = GetPlayedLevel();
  if (!level)
    return ReturnToMainMenu();
  if (!Open("GUI\\Dialogs\\ChallengeExtro.xml"))
    return;
  ShowMedalTimes(*level);
  if (HasWon())
    return ShowSuccess(*level);
  m_Dialog->Items().Require("result").SetTextId("ui_challenge_fail");
  SetChallengeTimeText("ui_challenge_time_plain", m_Dialog, "time1", GetGameGlobals()->m_LevelTime);
  ShowGuardsLeft(*m_Dialog);
  if (const char* harm = VaelGame::Get()->m_Avatar ? VaelGame::Get()->m_Avatar->m_Health.m_LastHarmTextId : nullptr)
    m_Dialog->Items().Require("remark").SetTextId(harm);
  m_Dialog->Items().Require("help").SetTextId("ui_help_retry");
  GetButtons().Require("confirm").SetTextId("ui_help_again");
  GetButtons().Require("other").SetTextId("ui_help_mainmenu");
  LevelProgress progress;
  if (VaelApp::AccessLevelProgress(level->id.View(), progress, false))
    SetChallengeTimeText("ui_challenge_time_record", m_Dialog, "time2", progress.bestTime);
}

static void CountChallenge(float seconds)
{
  constexpr int kFinishedStatistic = 30, kFastStatistic = 31, kGentleStatistic = 32;
  constexpr float kFastTime = 180.0f;  // seconds
  GetAchievementTracker().IncrementStat(kFinishedStatistic);
  if (seconds < kFastTime)
    GetAchievementTracker().IncrementStat(kFastStatistic);
  if (!GetInstantKillManager().m_bHasTakenDown)
    GetAchievementTracker().IncrementStat(kGentleStatistic);
}

void ChallengeExtroMode::ShowSuccess(const CampaignLevel& level)
{
  const float seconds = GetGameGlobals()->m_LevelTime;
  CountChallenge(seconds);
  LevelProgress progress;
  const bool hasRecord = VaelApp::AccessLevelProgress(level.id.View(), progress, false) && progress.bestTime != 0.0f;
  const bool isNewRecord = !hasRecord || progress.bestTime > seconds;
  m_Dialog->Items().Require("result").SetTextId(isNewRecord ? "ui_challenge_success"
                                                            : "ui_challenge_success_no_record");
  SetChallengeTimeText(isNewRecord ? "ui_challenge_time_recordnew" : "ui_challenge_time_plain", m_Dialog, "time1",
                       seconds);
  SetChallengeTrophy(m_Dialog, "time1_cup", seconds, level);
  if (seconds > level.bronzeTime)
    m_Dialog->Items().Require("remark").SetTextId("ui_challenge_late");
  if (hasRecord)
  {
    SetChallengeTimeText(isNewRecord ? "ui_challenge_time_recordold" : "ui_challenge_time_record", m_Dialog, "time2",
                         progress.bestTime);
    SetChallengeTrophy(m_Dialog, "time2_cup", progress.bestTime, level);
  }
  if (!isNewRecord)
    return;
  progress.bestTime = seconds;
  VaelApp::AccessLevelProgress(level.id.View(), progress, true);
}

void ChallengeExtroMode::Update()
{
  if (m_Dialog)
    ShowChoices();
}

// Confirming restarts a failed challenge, and leaves one that is won.
void ChallengeExtroMode::ProcessInput()
{
  if (!m_Dialog)
    return ReturnToMainMenu();
  const bool hasWon = HasWon();
  const bool isConfirmed = IsChosen("confirm", kTrigger_Confirm);
  const bool isOther = IsChosen("other", hasWon ? kTrigger_Delete : kTrigger_Back);
  if (!isConfirmed && !isOther && !IsTriggered(kTrigger_Back))
    return;
  PlayConfirmVibration();
  if (GetPlayedLevel() && (hasWon ? isOther : isConfirmed))
    GetGameModeManager()->FindMode<ChallengeIntroMode>()->TryAgain();
  else
    ReturnToMainMenu();
}
