/*
 * Takes what the player has earned out of one scene and gives it to the avatar of the next. Three
 * sources are tried in a fixed order: the stored maximum for a challenge, the carried progress,
 * then the points stored for the chosen level. Only carried progress brings back blood, slots and
 * the selected skill; the other two set nothing but the unused skill points.
 */
#include "Game/App/Program/AvatarProgress.h"

#include "Game/App/Campaign.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

std::optional<AvatarProgress> GetAvatarProgress()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return std::nullopt;
  const Skill* selected = avatar->GetSkillManager().GetSelectedSkill();
  return AvatarProgress{avatar->m_Experience, avatar->m_Blood.BloodPoints, avatar->m_DpadSkillSlots,
                        selected ? selected->m_iSlot : 0};
}

static int GetStoredPoints(const CampaignLevel& level)
{
  LevelProgress progress;
  VaelApp::AccessLevelProgress(level.id, progress, false);
  return progress.skillPoints;
}

// A challenge is not part of the story: it starts with the most points stored for any story level.
static int GetChallengePoints()
{
  int points = 0;
  for (const CampaignLevel& other : GetVaelApp()->GetCampaignLevels())
    if (!other.isChallenge)
      points = std::max(points, GetStoredPoints(other));
  return points;
}

static void ContinueWith(const AvatarProgress& carried, Avatar& avatar)
{
  avatar.m_Experience = carried.experience;
  avatar.m_Blood.BloodPoints =
      std::max(avatar.m_Blood.BloodPoints, carried.bloodPoints);  // the avatar doesn't lose blood between levels
  avatar.m_DpadSkillSlots = carried.dpadSkillSlots;
  bool hasChanged = false;
  avatar.GetSkillManager().SelectSkillBySlot(carried.selectedSkillSlot, hasChanged);
}

static void RecordLevelReached(const CampaignLevel& level, const Avatar* avatar)
{
  LevelProgress progress;
  // Reads the stored record first, so that the write below can raise the points but not lower
  // them: 4 stored and 2 earned stay 4. Without an avatar the record is written back with its
  // points unchanged.
  VaelApp::AccessLevelProgress(level.id, progress, false);
  if (avatar)
    progress.skillPoints = std::max(progress.skillPoints, avatar->GetSkillManager().GetEarnedSkillPoints());
  VaelApp::AccessLevelProgress(level.id, progress, true);
}

void ContinueProgress(const std::optional<AvatarProgress>& carried, const CampaignLevel* chosenLevel)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  const CampaignLevel* level = GetVaelApp()->FindCampaignLevelForScene(VaelGame::Get()->m_SceneName);
  const bool isChallenge = level && level->isChallenge;
  // Tested before the carried progress, so a player who enters a challenge from a story level gets
  // the stored maximum instead of the points he had.
  if (avatar && isChallenge)
    avatar->m_Experience.UnusedSkillPoints = GetChallengePoints();
  else if (avatar && carried)
    ContinueWith(*carried, *avatar);
  else if (avatar && chosenLevel)
    avatar->m_Experience.UnusedSkillPoints = GetStoredPoints(*chosenLevel);
  if (level && !isChallenge)
    RecordLevelReached(*level, avatar);
}
