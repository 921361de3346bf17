#pragma once

#include "Engine/Gui/Window.h"

class Avatar;
class Skill;

// The four controls with which a dialog shows a skill. Their names begin with the slot: "3bg", "3sk", "3fr", "3cd".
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

inline constexpr hkvVec2 kSkillInHand(13.0f, 10.0f);  // the selected skill's place on the play screen

void SetSkillIcon(VWindowBase& control, std::string_view skillId);  // "" is the picture of no skill
void FlashSlot(VWindowBase& background, int count);                 // white and black, after the tweens it has

// The avatar's quick slots, numbered as on the pad's cross: 1 right, 2 down, 3 left, 4 up. Each holds a place on the
// skill ring, 0 for none.
inline constexpr int kQuickSlotCount = 4;
int& GetQuickSlot(Avatar& avatar, int quickSlot);
Skill* FindQuickSkill(Avatar& avatar, int quickSlot);  // or null
