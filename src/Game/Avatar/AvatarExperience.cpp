#include "Game/App/GameGlobals.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

#include <utility>

// A level's experience may also be taken away again, with the points that it gave. The dead learn nothing: scripts go
// on behind the death screen.
void Avatar::AddExperience(const char* noticeTextId, int xp, int extraSkillPoints, bool isBonus)
{
  if (VaelGame::Get()->m_ChallengeMode || !m_bAlive)
    return;
  const TextTable& texts = GetGameGlobals()->GetTexts();
  const int perPoint = m_Experience.GetSkillPointPrice();
  const int before = std::exchange(m_Experience.XP, m_Experience.XP + xp);
  const int points = extraSkillPoints + m_Experience.XP / perPoint - before / perPoint;
  m_Experience.UnusedSkillPoints += points;
  if (points > 0)
  {
    PlaySoundEvent("vael/sfx/skillpoint_gained");
    GetGUIIngame()->ShowEventText(texts.GetText("ui_notice_sp_levelup"));
  }
  if (xp == 0)
    return;
  if (noticeTextId)
    GetGUIIngame()->ShowEventText(FormatString("%s (%s%i%s)", texts.GetText(noticeTextId).AsChar(),
                                               isBonus && xp >= 0 ? "+" : "", xp, texts.GetText("ui_hud_xp").AsChar()));
  GetGUIIngame()->SetXpProgress(static_cast<float>(before % perPoint) / static_cast<float>(perPoint));
  if (!isBonus)
    PlaySoundEvent("vael/sfx/xp");
}
