#pragma once

#include "Game/Avatar/AvatarProperties.h"

#include <optional>

struct CampaignLevel;

// What the player has earned. It outlives the avatar, which ends with its scene.
struct AvatarProgress
{
  ExperienceAccount experience;
  int bloodPoints = 0;
};

std::optional<AvatarProgress> GetAvatarProgress();  // none without an avatar

// Once a scene has been loaded: gives its avatar what the last one had, or what is stored for the level that the player
// has chosen; both may be missing. Then stores what he has for the scene's level, which unlocks it as a chapter.
void ContinueProgress(const std::optional<AvatarProgress>& carried, const CampaignLevel* chosenLevel);
