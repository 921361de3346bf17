/*
 * Runs the panel of a challenge through Update, which recounts the guards at a fixed interval and
 * then shows the level time and the count. Reset and hiding close the dialog at once, and a later
 * update opens it again if it is needed.
 */
#include "Game/GUI/Hud/HudChallenge.h"

#include "Game/AI/Enemy/GuardsLeft.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

void HudChallenge::Reset()
{
  CloseAndForget(m_Dialog);
  // Zero makes the next update count at once instead of after a second.
  m_SecondsToCount = 0.0f;
  m_GuardCount = 0;
}

void HudChallenge::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  if (!visible)
    CloseAndForget(m_Dialog);
}

void HudChallenge::Update(float seconds)
{
  constexpr float kCountInterval = 1.0f;  // seconds
  if (!VaelGame::Get()->m_ChallengeMode)
    return CloseAndForget(m_Dialog);
  // Counting doesn't depend on the panel being visible, and it comes first so that ShowPanel
  // writes the new number.
  if (m_SecondsToCount <= 0.0f)
  {
    m_SecondsToCount = kCountInterval;
    CountGuards();
  }
  m_SecondsToCount -= seconds;
  ShowPanel();
}

void HudChallenge::CountGuards()
{
  m_GuardCount = CountGuardsLeft();
  if (m_GuardCount == 0)
    GetGameModeManager()->SwitchMode(kGameMode_ChallengeExtro);
}

void HudChallenge::ShowPanel()
{
  const GameGlobals& globals = *GetGameGlobals();
  if (!m_IsVisible || globals.GetSettings().GetBool("Debug.HideChallengeInsceneMenu"))
    return CloseAndForget(m_Dialog);
  if (!OpenOnFirstNeed(m_Dialog, "GUI\\Dialogs\\ChallengeInScene.xml"))
    return;
  SetChallengeTimeText("ui_challenge_time_plain", m_Dialog, "time", globals.m_LevelTime);
  m_Dialog->Items().Require("enemies").SetText(
      FormatString("%s: %i", globals.GetTexts().GetText("ui_challenge_enemies_left").AsChar(), m_GuardCount));
}
