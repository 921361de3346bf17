#pragma once

#include "Engine/Gui/Window.h"

class Avatar;
class Skill;

// The four controls that show a skill in a dialog. Their names begin with the slot's number: "3bg", "3sk", "3fr",
// "3cd".
struct SkillSlot
{
  SkillSlot(VMenuItemCollection& items, std::string_view slot);
  SkillSlot(VMenuItemCollection& items, int slot);

  void ShowIcon(std::string_view skillId) const;
  void ShowCooldownOf(const Skill& skill) const;

  VDlgControlBase& background;
  VDlgControlBase& icon;
  VDlgControlBase& frame;
  VDlgControlBase& cooldown;
};

inline constexpr hkvVec2 kSkillInHand(13.0f, 10.0f);  // position of the selected skill in the HUD

void SetSkillIcon(VWindowBase& control, std::string_view skillId);  // "" shows the image for no skill
void FlashSlot(VWindowBase& background, int count);  // flashes white and black after the current animations

// The avatar's quick slots, numbered like the directions of the pad's cross: 1 right, 2 down, 3 left, 4 up. Each
// contains a slot number of the skill ring, or 0.
inline constexpr int kQuickSlotCount = 4;
int& GetQuickSlot(Avatar& avatar, int quickSlot);
Skill* FindQuickSkill(Avatar& avatar, int quickSlot);  // null if there is none
