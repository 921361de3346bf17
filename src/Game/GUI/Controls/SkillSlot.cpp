/*
 * Fills the skill slots of the interface with icons, cooldowns and flashes, and finds the skills
 * behind the quick slots. A SkillSlot looks up its four controls by name when it is constructed,
 * and its methods pass them on to free functions, which also work on other controls.
 */
#include "Game/GUI/Controls/SkillSlot.h"

#include "Engine/Gui/Tween.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Hud/HudGauges.h"

// The name is the slot followed by the part: slot 3 and "bg" give "3bg".
static VDlgControlBase& RequireSlotItem(VMenuItemCollection& items, std::string_view slot, std::string_view part)
{
  return items.Require((VString(slot) + part).View());
}

SkillSlot::SkillSlot(VMenuItemCollection& items, std::string_view slot)
    : background(RequireSlotItem(items, slot, "bg")),
      icon(RequireSlotItem(items, slot, "sk")),
      frame(RequireSlotItem(items, slot, "fr")),
      cooldown(RequireSlotItem(items, slot, "cd"))
{}

SkillSlot::SkillSlot(VMenuItemCollection& items, int slot) : SkillSlot(items, FormatString("%i", slot).View()) {}

void SkillSlot::ShowIcon(std::string_view skillId) const
{
  SetSkillIcon(icon, skillId);
}

void SkillSlot::ShowCooldownOf(const Skill& skill) const
{
  ShowCooldown(cooldown, icon, skill.m_fCooldownLeft, skill.m_fCooldown);
}

void SetSkillIcon(VWindowBase& control, std::string_view skillId)
{
  const VString file = VString("\\Textures\\GUI\\skills\\skill_") + skillId + ".zct";
  if (VImageStates* images = control.GetImageStates())
    SetImageStatesTextureFile(*images, file.View());
}

// The tweens are queued and play one after another: a count of 2 takes 4 * 0.1 = 0.4 seconds.
void FlashSlot(VWindowBase& background, int count)
{
  constexpr float kFlashTime = 0.1f;  // seconds
  for (int i = 0; i < count; ++i)
  {
    background.Animate<BackgroundColorTween>(TweenMode::Queue, VColorRef(255, 255, 255), kFlashTime);
    background.Animate<BackgroundColorTween>(TweenMode::Queue, VColorRef(0, 0, 0), kFlashTime);
  }
  // Returns to the original colour.
  background.Animate<BackgroundColorTween>(TweenMode::Queue, VColorRef(255, 255, 255), 0.0f);
}

// Returns a reference, so the caller can also assign the slot. The number must not be negative, or
// the cast would yield a huge index.
int& GetQuickSlot(Avatar& avatar, int quickSlot)
{
  // The array begins with the slot for up, which is number 4.
  return avatar.m_DpadSkillSlots[static_cast<size_t>(quickSlot % kQuickSlotCount)];
}

Skill* FindQuickSkill(Avatar& avatar, int quickSlot)
{
  const int ringSlot = GetQuickSlot(avatar, quickSlot);
  // Zero or less stands for an empty quick slot, which has no skill to look up.
  return ringSlot > 0 ? avatar.GetSkillManager().FindSkillBySlot(ringSlot) : nullptr;
}
