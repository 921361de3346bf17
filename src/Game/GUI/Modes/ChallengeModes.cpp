/*
 * Runs the two screens around a challenge: an intro that waits for the player to begin, and a
 * result that compares the finished run with the saved best time. Both find their level from the
 * name of the loaded scene, open a dialog with a background behind it through the shared base, and
 * fill in the medal times. The intro leads to play or to the skill menu. The result leads to the
 * intro of the same level or to the main menu.
 */
#include "Game/GUI/Modes/ChallengeModes.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

V_DEFINE_ABSTRACT_CLASS(ChallengeMode, GameMode, GameModule);
V_DEFINE_ABSTRACT_CLASS(ChallengeIntroMode, ChallengeMode, GameModule);
V_DEFINE_ABSTRACT_CLASS(ChallengeExtroMode, ChallengeMode, GameModule);

// Both screens

ChallengeMode::ChallengeMode() = default;
ChallengeMode::~ChallengeMode() = default;

// Both screens treat null as a scene without a campaign level, and then have no times to show.
static const CampaignLevel* GetPlayedLevel()
{
  return GetVaelApp()->FindCampaignLevelForScene(VaelGame::Get()->m_SceneName);
}

VDialog* ChallengeMode::Open(const char* fileName)
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  if (!context)
    return nullptr;
  // After a visit to the skill menu, the background of the intro is still open, and a second one
  // must not be put on top of it.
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

void ChallengeMode::OnLeave(GameMode* /*next*/)
{
  CloseAndRelease(m_Background);
  CloseAndRelease(m_Dialog);
}

// Intro

void ChallengeIntroMode::OnEnter()
{
  // Load all rooms now. Otherwise guards would be missing in the first count, and the clock would run while they load.
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->ReloadZones();
  Open("GUI\\Dialogs\\ChallengeIntro.xml");
  // The loading screen may go only now, when the rooms are loaded and the dialog is open.
  GetVaelApp()->m_HoldsLoadingScreen = false;
  // Challenges have the same difficulty for all players.
  for (const char* difficulty : {"difficulty_easy", "difficulty_hard"})
    GetGameGlobals()->ClearFlag(difficulty);
  const CampaignLevel* level = GetPlayedLevel();
  if (!level)
    return;
  ShowMedalTimes(*level);
  LevelProgress progress;
  // The last argument is false for reading and true for writing. A best time of 0 means that the
  // level has no record yet.
  if (!VaelApp::AccessLevelProgress(level->id.View(), progress, false) || progress.bestTime == 0.0f)
    return;
  SetChallengeTimeText("ui_challenge_time_record", m_Dialog, "time", progress.bestTime);
  SetChallengeTrophy(m_Dialog, "time_cup", progress.bestTime, *level);
}

void ChallengeIntroMode::ProcessInput()
{
  if (m_Dialog)
  {
    SetItemVisible(*m_Dialog, "help", !IsMouseActive(*m_Dialog));
    SetItemVisible(*m_Dialog, "begin_button", IsMouseActive(*m_Dialog));
  }
  // The trigger also works if the dialog is missing, so the challenge can still be started.
  if (IsTriggered(kTrigger_Pause) || (m_Dialog && TakeButtonClick(m_Dialog->Items(), "begin_button")))
  {
    PlayConfirmVibration();
    GetGameModeManager()->SwitchMode(kGameMode_Play);
  }
  else if (IsTriggered(kTrigger_SkillMenu))
  {
    PlayConfirmVibration();
    // Set this before the switch, because OnLeave reads it to decide whether the background stays.
    FindSkillMenuMode()->m_ReturnsToChallengeIntro = true;
    GetGameModeManager()->SwitchMode(kGameMode_SkillMenu);
  }
}

void ChallengeIntroMode::OnLeave(GameMode* next)
{
  if (!FindSkillMenuMode()->m_ReturnsToChallengeIntro)
    return ChallengeMode::OnLeave(next);
  CloseAndRelease(m_Dialog);  // the background stays visible behind the skill menu
}

// Result

static bool IsAvatarAlive()
{
  // A missing avatar counts as dead, so the result is then a failure.
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  return avatar && avatar->IsAlive();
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
  // ProcessInput does not need the dialog, so the player can leave even if it could not be opened.
  if (!Open("GUI\\Dialogs\\ChallengeExtro.xml"))
    return;
  ShowMedalTimes(*level);
  if (IsAvatarAlive())
    return ShowSuccess(*level);
  m_Dialog->Items().Require("result").SetTextId("ui_challenge_fail");
  LevelProgress progress;
  if (VaelApp::AccessLevelProgress(level->id.View(), progress, false))
    SetChallengeTimeText("ui_challenge_time_record", m_Dialog, "time2", progress.bestTime);
}

// Counts a won challenge in up to three statistics. For example, 150 seconds without a takedown
// raise all three, while exactly 180 seconds are not fast enough for the second one.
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
  // A time equal to the record is not a new one. With a record of 200 seconds, a run of 190 is
  // shown as the new record above the old 200, and a run of 210 as a plain time above the record
  // of 200.
  const bool isNewRecord = !hasRecord || progress.bestTime > seconds;
  m_Dialog->Items().Require("result").SetTextId(isNewRecord ? "ui_challenge_success"
                                                            : "ui_challenge_success_no_record");
  SetChallengeTimeText(isNewRecord ? "ui_challenge_time_recordnew" : "ui_challenge_time_plain", m_Dialog, "time1",
                       seconds);
  SetChallengeTrophy(m_Dialog, "time1_cup", seconds, level);
  if (hasRecord)
  {
    SetChallengeTimeText(isNewRecord ? "ui_challenge_time_recordold" : "ui_challenge_time_record", m_Dialog, "time2",
                         progress.bestTime);
    SetChallengeTrophy(m_Dialog, "time2_cup", progress.bestTime, level);
  }
  if (!isNewRecord)
    return;
  // The entry that was read above is written back with only the time changed, so its other values
  // are kept.
  progress.bestTime = seconds;
  VaelApp::AccessLevelProgress(level.id.View(), progress, true);
}

// Confirming restarts a failed challenge, and leaves one that is won.
void ChallengeExtroMode::ProcessInput()
{
  if (!IsTriggered(kTrigger_Confirm))
    return;
  PlayConfirmVibration();
  const CampaignLevel* level = GetPlayedLevel();
  // Without a level there is nothing to restart, so this case also leads to the main menu.
  if (level && !IsAvatarAlive())
    GetVaelApp()->RequestLevel(level->id, "", kGameMode_ChallengeIntro);
  else
    ReturnToMainMenu();
}
