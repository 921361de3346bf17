/*
 * Derives the strokes of a challenge from the level time and detects the win. Update first
 * compares the strokes left with those of the previous frame and plays a stroke if there are
 * fewer, then checks the guards and counts down to the result. Penalties simply raise the level
 * time, so the next update sees them.
 */
#include "Game/World/ChallengeClock.h"

#include "Game/AI/Enemy/GuardsLeft.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

int ChallengeClock::CountStrokesLeft(const CampaignLevel* level, float seconds)
{
  if (!level || level->strokes <= 0 || level->bronzeTime <= 0.0f)
    return 0;
  // With 12 strokes and a bronzeTime of 60, 2 have struck after 12 seconds (2.4, rounded down) and
  // 10 are left. From 60 seconds on, the result stays 0.
  const int struck = static_cast<int>(seconds * static_cast<float>(level->strokes) / level->bronzeTime);
  return std::max(level->strokes - struck, 0);
}

void ChallengeClock::AddPenalty(const char* causeTextId)
{
  if (CountGuardsLeft() == 0)  // the race is won already
    return;
  GameGlobals& globals = *GetGameGlobals();
  const int seconds = globals.GetConstants().challenge.penalty;
  globals.m_LevelTime += static_cast<float>(seconds);
  GetGUIIngame()->ShowTimePenalty(causeTextId, seconds);
}

bool ChallengeClock::AreGuardsThere()
{
  constexpr float kStartTime = 2.0f;  // seconds; scripts add guards at the start, which takes them a few frames
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  for (int i = 0; zones && i < zones->GetZoneCount(); ++i)
    if (!zones->GetZoneAt(i)->IsFullyLoaded())
      return false;
  // Without this wait, a level whose guards haven't been added yet would count as won.
  return GetGameGlobals()->m_LevelTime >= kStartTime;
}

bool ChallengeClock::HasStopped() const
{
  const VaelGame& game = *VaelGame::Get();
  return m_IsWon || (game.m_ChallengeMode && game.IsBlocked(BlockKind::Gui));
}

void ChallengeClock::Update()
{
  Strike();
  AwaitResult();
}

void ChallengeClock::Strike()
{
  const VaelGame& game = *VaelGame::Get();
  const CampaignLevel* level =
      game.m_ChallengeMode ? GetVaelApp()->FindCampaignLevelForScene(game.m_SceneName) : nullptr;
  const int strokesLeft = CountStrokesLeft(level, GetGameGlobals()->m_LevelTime);
  // The first update only stores the number, as m_StrokesLeft starts at 0. If a penalty skips
  // several strokes at once, one is played.
  const bool hasStruck = level && strokesLeft < m_StrokesLeft;
  m_StrokesLeft = strokesLeft;
  if (!hasStruck)
    return;
  if (auto* stroke = VCast<Cutscene>(ResolveObjectReference("challenge_stroke")))
    stroke->SpawnWithParams({});
  if (strokesLeft == 0)
    GetGUIIngame()->QueueNotice("ui_notice_last_stroke");
}

// The player sees the last guard fall before the result.
void ChallengeClock::AwaitResult()
{
  constexpr float kTimeToSee = 1.0f;  // seconds
  m_IsWon = VaelGame::Get()->m_ChallengeMode && AreGuardsThere() && CountGuardsLeft() == 0;
  // The countdown starts again whenever the win is not given or an instant kill still runs, so the
  // full second passes after the kill has ended.
  if (!m_IsWon || GetInstantKillManager().IsRunning())
    m_SecondsToResult = kTimeToSee;
  else if ((m_SecondsToResult -= GetGameGlobals()->GetGameTimer().GetTimeDifference()) <= 0.0f)
    GetGameModeManager()->SwitchMode(kGameMode_ChallengeExtro);
}
