#pragma once

#include "Game/Avatar/AvatarProperties.h"

#include <array>
#include <optional>

struct CampaignLevel;

// What the player keeps from one scene to the next, besides the learned skills, which are global flags. The avatar
// itself is deleted with its scene.
struct AvatarProgress
{
  ExperienceAccount experience;
  int bloodPoints = 0;
  std::array<int, 4> dpadSkillSlots{};
  int selectedSkillSlot = 0;  // 0 for none
};

std::optional<AvatarProgress> GetAvatarProgress();  // returns nothing if there is no avatar

// Call this when a scene has been loaded. It gives the new avatar the progress carried over from the last scene, or the
// points stored for the level if the player has chosen it. Then it stores the progress for the scene's level, which
// makes the level selectable as a chapter.
void ContinueProgress(const std::optional<AvatarProgress>& carried, const CampaignLevel* chosenLevel);
