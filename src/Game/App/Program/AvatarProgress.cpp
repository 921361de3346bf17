#include "Game/App/Program/AvatarProgress.h"

#include "Game/App/Campaign.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

std::optional<AvatarProgress> GetAvatarProgress()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return std::nullopt;
  return AvatarProgress{avatar->m_Experience, avatar->m_Blood.BloodPoints};
}

static int GetStoredPoints(const CampaignLevel& level)
{
  LevelProgress progress;
  VaelApp::AccessLevelProgress(level.id, progress, false);
  return progress.skillPoints;
}

// Returns the skill points with which a level starts. A challenge is not part of the story: it starts with the most
// points stored for any story level.
static int GetStartPoints(const CampaignLevel& level)
{
  if (!level.isChallenge)
    return GetStoredPoints(level);
  int points = 0;
  for (const CampaignLevel& other : GetVaelApp()->GetCampaignLevels())
    if (!other.isChallenge)
      points = std::max(points, GetStoredPoints(other));
  return points;
}

static void RecordLevelReached(const CampaignLevel& level, const Avatar* avatar)
{
  LevelProgress progress;
  VaelApp::AccessLevelProgress(level.id, progress, false);
  if (avatar)
    progress.skillPoints = std::max(progress.skillPoints, avatar->GetSkillManager().GetEarnedSkillPoints());
  VaelApp::AccessLevelProgress(level.id, progress, true);
}

void ContinueProgress(const std::optional<AvatarProgress>& carried, const CampaignLevel* chosenLevel)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (avatar && carried)
  {
    avatar->m_Experience = carried->experience;
    avatar->m_Blood.BloodPoints =
        std::max(avatar->m_Blood.BloodPoints, carried->bloodPoints);  // the avatar doesn't lose blood between levels
  }
  else if (avatar && chosenLevel)
  {
    avatar->m_Experience.UnusedSkillPoints = GetStartPoints(*chosenLevel);
  }
  const CampaignLevel* level = GetVaelApp()->FindCampaignLevelForScene(VaelGame::Get()->m_SceneName);
  if (level && !level->isChallenge)
    RecordLevelReached(*level, avatar);
}
