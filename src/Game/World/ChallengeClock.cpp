#include "Game/World/ChallengeClock.h"

#include "Game/App/Campaign.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

int ChallengeClock::CountStrokesLeft(const CampaignLevel* level, float seconds)
{
  if (!level || level->strokes <= 0 || level->bronzeTime <= 0.0f)
    return 0;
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
  GetGUIIngame()->ShowEventText(
      globals.GetTexts().GetTextWithArgument(causeTextId, FormatString("%i", seconds).View()));
}

void ChallengeClock::Update()
{
  const VaelGame& game = *VaelGame::Get();
  const CampaignLevel* level =
      game.m_ChallengeMode ? GetVaelApp()->FindCampaignLevelForScene(game.m_SceneName) : nullptr;
  const int strokesLeft = CountStrokesLeft(level, GetGameGlobals()->m_LevelTime);
  const bool hasStruck = level && strokesLeft < m_StrokesLeft;
  m_StrokesLeft = strokesLeft;
  if (!hasStruck)
    return;
  if (auto* stroke = VCast<Cutscene>(ResolveObjectReference("challenge_stroke")))
    stroke->SpawnWithParams({});
  if (strokesLeft == 0)
    GetGUIIngame()->QueueNotice("ui_notice_last_stroke");
}
