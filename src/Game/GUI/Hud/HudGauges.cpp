/*
 * Shows the avatar's blood points, selected skill, cooldowns and lasting damage, and a progress
 * bar that callers drive. Update polls the avatar and compares its blood points and skill with the
 * values shown last, so drops and icon change on a difference, while the cooldown overlays are
 * computed anew in each call. The skill icon is an item of the blood points dialog and cannot be
 * updated before UpdateBloodPoints has opened that. Dialogs open when first needed; a new blood
 * points dialog has to be filled again, so m_LastBloodPoints and m_IconSkillId are reset for it.
 */
#include "Game/GUI/Hud/HudGauges.h"

#include "Engine/Base/Assert.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/Tween.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/SkillSlot.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static Avatar* GetAvatar()
{
  return VaelGame::Get()->m_Avatar;
}

// Needs an avatar, and returns null if no skill is selected, so callers check the result.
static const Skill* GetSelectedSkill()
{
  return GetAvatar()->GetSkillManager().GetSelectedSkill();
}

void ShowCooldown(VDlgControlBase& overlay, const VDlgControlBase& area, float secondsLeft, float totalSeconds)
{
  constexpr float kSmallestShare = 0.1f, kRange = 0.8f;  // fractions of the area
  overlay.SetVisible(secondsLeft > 0.0f);
  if (secondsLeft <= 0.0f)
    return;
  // Dividing by the larger time keeps the ratio at 1 or below, even if the total is 0 or shorter
  // than the rest. With 5 of 10 seconds left, the share is 0.5 * 0.8 + 0.1 = 0.5. It falls from
  // 0.9 towards 0.1, so that a sliver remains visible until the time is over.
  const float share = secondsLeft / std::max(totalSeconds, secondsLeft) * kRange + kSmallestShare;
  const hkvVec2 position = area.GetPosition();
  const hkvVec2 size = area.GetSize();
  // The top edge moves down while the bottom edge stays at that of the area.
  overlay.SetPosition({position.x, position.y + (1.0f - share) * size.y});
  overlay.SetSize({size.x, size.y * share});
  // Crops the texture by the same share; otherwise the whole picture would be squeezed into the
  // smaller overlay.
  if (VImageStates* images = overlay.GetImageStates())
    SetImageStatesTextureRect(*images, {{0.0f, 1.0f - share}, {1.0f, 1.0f}});
}

// Life

void HudGauges::Reset()
{
  CloseAndForget(m_BloodPointsDialog);
  // With -1, the next UpdateBloodPoints sees a change and fills the new dialog, and no drop counts
  // as gained.
  m_LastBloodPoints = m_LastBloodCapacity = -1;
  CloseAndForget(m_SkillSelectorDialog);
  SetDialogVisible(m_DamageOverTimeDialog, false);
  CloseAndForget(m_ProgressDialog);
}

// Only hiding needs work here. Update shows the gauges for leap and damage again if their time is
// still running, and the next SetProgressBar opens a new bar.
void HudGauges::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  if (visible)
    return;
  SetDialogVisible(m_SkillSelectorDialog, false);
  SetDialogVisible(m_ShadowLeapDialog, false);
  SetDialogVisible(m_DamageOverTimeDialog, false);
  CloseAndForget(m_ProgressDialog);
}

// Needs an avatar; of these steps, only UpdateBloodPoints copes without one. It comes first
// because it opens the dialog that UpdateSkillIcon fills.
void HudGauges::Update(float /*seconds*/)
{
  UpdateBloodPoints(false);
  UpdateSkillIcon();
  UpdateShadowLeapGauge();
  UpdateDamageOverTimeGauge();
}

// Blood points

void HudGauges::SetBloodPointsVisible(bool visible)
{
  SetDialogVisible(m_BloodPointsDialog, visible && !VaelGame::Get()->m_SceneName.ContainsI("Sanctuary"));
}

// True if blood points are hidden. In the refuge, they are only shown while a cutscene is playing.
bool HudGauges::IsBloodHidden() const
{
  const VaelGame& game = *VaelGame::Get();
  return game.m_SceneName.ContainsI("Sanctuary") && !game.IsBlocked(BlockKind::Input);
}

// Does nothing if neither force is set nor a value has changed. If the dialog cannot be opened,
// the last values stay as they are, so a change is tried again in the next call.
void HudGauges::UpdateBloodPoints(bool force)
{
  const Avatar* avatar = GetAvatar();
  const bool hasChanged = avatar && (avatar->m_Blood.BloodPoints != m_LastBloodPoints ||
                                     avatar->m_Blood.BloodPointsMax != m_LastBloodCapacity);
  if (!avatar || !(force || hasChanged))
    return;
  // A new dialog does not show the skill yet. Forgetting the ID makes UpdateSkillIcon see a
  // difference and set the icon.
  if (!m_BloodPointsDialog)
    m_IconSkillId = "";
  if (!OpenOnFirstNeed(m_BloodPointsDialog, "GUI\\Dialogs\\Bloodpoints.xml"))
    return;

  // A dialog that is fading out counts as hidden, so that it is faded in again.
  const bool isShown = m_BloodPointsDialog->IsVisible() && !m_BloodPointsDialog->IsFadingOut();
  if (!force && (!m_IsVisible || IsBloodHidden()))
    m_BloodPointsDialog->FadeOut();
  else if (!isShown)
  {
    m_BloodPointsDialog->ResetFade();
    m_BloodPointsDialog->FadeIn();
  }
  // A forced call without a change only shows the dialog. Updating the slots would cut off a blink
  // or flash that is still running.
  if (!hasChanged)
    return;
  for (int slot = 0; slot < 4; ++slot)
    UpdateBloodPointSlot(slot, avatar->m_Blood.BloodPoints, avatar->m_Blood.BloodPointsMax);
  // Must follow the loop, as UpdateBloodPointSlot compares with the old number to find the gained
  // drops.
  m_LastBloodPoints = avatar->m_Blood.BloodPoints;
  m_LastBloodCapacity = avatar->m_Blood.BloodPointsMax;
}

static constexpr VColorRef kEmptySlotColor(61, 61, 61);

// Removes earlier tweens, which would otherwise restore the old state at their end.
static void ShowDrop(VDlgControlBase& item, bool isShown, bool blinks)
{
  constexpr float kBlinkTime = 0.08f;  // seconds
  item.ClearTweens();
  item.SetVisible(isShown);
  if (!blinks)
    return;
  // The second tween returns to the state set above, so the blink ends with the right visibility.
  item.Animate<VisibleTween>(TweenMode::Queue, !isShown, kBlinkTime);
  item.Animate<VisibleTween>(TweenMode::Queue, isShown, kBlinkTime);
}

// Shows or hides a drop in the centred row. A new drop blinks for a moment.
void HudGauges::UpdateBloodPointSlot(int slot, int points, int capacity)
{
  constexpr float kMiddle = 150.0f, kPitch = 33.0f;
  VDlgControlBase& drop = m_BloodPointsDialog->Items().Require(FormatString("%d", slot).View());
  VDlgControlBase& back = m_BloodPointsDialog->Items().Require(FormatString("%d_back", slot).View());
  // With 2 points and a capacity of 3, slots 0 and 1 show the drop, slot 2 shows its empty back,
  // and slot 3 shows neither.
  const bool isFilled = slot < points;
  const bool isEmpty = !isFilled && slot < capacity;
  // If the points rise from 1 to 3, slots 1 and 2 blink. After a reset the last number is -1, and
  // the drops appear without blinking.
  const bool isGained = isFilled && m_LastBloodPoints >= 0 && slot >= m_LastBloodPoints;
  ShowDrop(drop, isFilled, isGained);
  // The back of a gained drop blinks in the opposite phase, so the slot alternates between full
  // and empty.
  ShowDrop(back, isEmpty, isGained);
  // ShowDrop has removed the tween that would have brought this colour back.
  if (VImageStates* images = back.GetImageStates())
    images->SetColor(kEmptySlotColor);  // ends a flash
  // Centres as many slots as the capacity allows: a capacity of 3 gives x = 117, 150 and 183, one
  // of 4 starts at 100.5.
  const float x = kMiddle + (static_cast<float>(slot) - 0.5f * static_cast<float>(capacity - 1)) * kPitch;
  drop.SetPosition({x, drop.GetPosition().y});
  back.SetPosition(drop.GetPosition());
}

// Needed after UpdateBloodPoints(true), because an unforced update returns early while the points
// stay the same and would leave the dialog open.
void HudGauges::EndForcedBloodPoints()
{
  if (m_BloodPointsDialog && (!m_IsVisible || IsBloodHidden()))
    m_BloodPointsDialog->FadeOut();
}

void HudGauges::ReloadBloodPoints()
{
  // Makes the forced update below count as a change, so that it also fills the slots of the new
  // dialog, without blinking.
  m_LastBloodPoints = -1;
  CloseAndForget(m_BloodPointsDialog);
  UpdateBloodPoints(true);
}

void HudGauges::FlashBloodPointSlots()
{
  constexpr float kFlashTime = 0.05f;  // seconds
  constexpr VColorRef kWhite(255, 255, 255), kBlack(0, 0, 0);
  for (int slot = 0; m_BloodPointsDialog && slot < 4; ++slot)
  {
    VDlgControlBase& back = m_BloodPointsDialog->Items().Require(FormatString("%d_back", slot).View());
    if (!back.IsVisible())
      continue;
    // A repeated call restarts the flash instead of queuing another one behind it. The four
    // colours take 0.2 seconds and end with the normal grey.
    back.ClearTweens();
    for (const VColorRef color : {kWhite, kBlack, kWhite, kEmptySlotColor})
      back.Animate<BackgroundColorTween>(TweenMode::Queue, color, kFlashTime);
  }
}

// The selected skill

static bool IsSkillIconHighlighted()
{
  const Avatar& avatar = *GetAvatar();
  if (!GetSelectedSkill() || avatar.IsBurningInUvLight())
    return false;
  // In the tutorial scene, the icon is highlighted even without the permission.
  return VaelGame::Get()->m_SceneName == "Tutorial/Tutorial" || avatar.m_Permissions.SkillInstantKill != 0;
}

void HudGauges::FadeRefreshSkillIcon()
{
  constexpr float kFadeTime = 0.1f;  // seconds
  if (!m_BloodPointsDialog)
    return;
  // Stored before the fade ends, or UpdateSkillIcon would queue another refresh in every frame
  // until then.
  m_IconSkillId = GetSelectedSkill() ? GetSelectedSkill()->m_Id : VString();
  VDlgControlBase& icon = m_BloodPointsDialog->Items().Require("sk");
  icon.Animate<AlphaTween>(TweenMode::Queue, 0.0f, kFadeTime);
  // Runs between the two fades, when the icon is transparent. It reads the skill again because the
  // selection, or even the avatar, may have changed since the call.
  icon.Animate<CallbackTween>(TweenMode::Queue, [](VWindowBase& window) {
    if (!GetAvatar())
      return true;
    const Skill* skill = GetSelectedSkill();
    SetSkillIcon(window, skill ? skill->m_Id.View() : "");
    window.SetEnabled(IsSkillIconHighlighted());
    return true;
  });
  icon.Animate<AlphaTween>(TweenMode::Queue, 1.0f, kFadeTime);
}

void HudGauges::FlickerSkillIcon()
{
  constexpr float kFlickerTime = 0.05f;  // seconds
  if (!m_BloodPointsDialog)
    return;
  VDlgControlBase& glare = m_BloodPointsDialog->Items().Require("flicker");
  glare.Animate<VisibleTween>(TweenMode::Queue, true, 0.0f);
  glare.Animate<VisibleTween>(TweenMode::Queue, false, kFlickerTime);
}

// Updates the icon of the selected skill, which can change in several ways. If an icon flies there from the quick
// slots, it is shown when it arrives.
void HudGauges::UpdateSkillIcon()
{
  if (!m_BloodPointsDialog)
    return;
  const Skill* skill = GetSelectedSkill();
  // While the selector is visible, m_IconSkillId keeps the old ID. The difference therefore
  // remains, and the refresh starts in the first update after the selector has gone.
  const bool isFlying = m_SkillSelectorDialog && m_SkillSelectorDialog->IsVisible();
  if (!isFlying && m_IconSkillId.View() != (skill ? skill->m_Id.View() : ""))
  {
    FadeRefreshSkillIcon();
    FlickerSkillIcon();
  }
  VMenuItemCollection& items = m_BloodPointsDialog->Items();
  // Set in every update, since UV light and permissions can change while the skill stays the same.
  items.Require("sk").SetEnabled(IsSkillIconHighlighted());
  if (skill)
    ShowCooldown(items.Require("cd"), items.Require("plasma"), skill->m_fCooldownLeft, skill->m_fCooldown);
}

// The quick slots

void HudGauges::ShowSkillSelector(int quickSlot)
{
  V_ASSERT(quickSlot >= 1 && quickSlot <= 4);
  m_SkillSelectorSlot = quickSlot;
  SetDialogVisible(OpenOnFirstNeed(m_SkillSelectorDialog, "GUI\\Dialogs\\SkillSelector.xml"), true);
}

// The skill ring has its own dialog of this class. That may close while the one of the HUD is open, so the dialogs are
// compared.
void HudGauges::OnSkillSelectorClosed(const VDialog& dialog)
{
  if (&dialog != m_SkillSelectorDialog)
    return;
  m_SkillSelectorSlot = -1;
  m_SkillSelectorDialog = nullptr;
}

// Gauges

void HudGauges::UpdateShadowLeapGauge()
{
  const Skill* leap = GetAvatar()->GetSkillManager().GetSkill("shadow_leap");
  // A missing skill counts as having no cooldown. Past the return below, leap is therefore not
  // null.
  const float secondsLeft = leap ? leap->m_fCooldownLeft : 0.0f;
  if (secondsLeft <= 0.0f && m_ShadowLeapDialog)
    m_ShadowLeapDialog->SetVisible(false);
  if (secondsLeft <= 0.0f || !OpenOnFirstNeed(m_ShadowLeapDialog, "GUI\\Dialogs\\ShadowLeap.xml"))
    return;
  m_ShadowLeapDialog->SetVisible(true);
  VMenuItemCollection& items = m_ShadowLeapDialog->Items();
  ShowCooldown(items.Require("cd"), items.Require("bg"), secondsLeft, leap->m_fCooldown);
}

void HudGauges::UpdateDamageOverTimeGauge()
{
  const Avatar& avatar = *GetAvatar();
  const float secondsLeft = avatar.m_Health.m_fDotTimeLeft;
  if (secondsLeft <= 0.0f && m_DamageOverTimeDialog)
    m_DamageOverTimeDialog->SetVisible(false);
  // The dialog is not opened before there is damage to show.
  if (secondsLeft <= 0.0f || !OpenOnFirstNeed(m_DamageOverTimeDialog, "GUI\\Dialogs\\DamageOverTime.xml"))
    return;
  m_DamageOverTimeDialog->SetVisible(true);
  VMenuItemCollection& items = m_DamageOverTimeDialog->Items();
  ShowCooldown(items.Require("bg"), items.Require("cd"), secondsLeft, avatar.m_Health.m_fDotDuration);
}

// Progress bar

void HudGauges::SetProgressBar(float fraction)
{
  if (!m_ProgressDialog)
  {
    VDialog* dialog = OpenOnFirstNeed(m_ProgressDialog, "GUI\\Dialogs\\Progressbar.xml");
    m_ProgressBar = dialog ? dialog->Items().FindItem("BAR") : nullptr;
    // Without the item, the dialog stays open but m_ProgressBar is null, so later calls end at the
    // check below.
    if (!m_ProgressBar)
      return;
    // Taken once, before the first resize. Scaling the current size instead would shrink the bar
    // further with each call.
    m_ProgressBarSize = m_ProgressBar->GetSize();
    dialog->SetVisible(m_IsVisible);
  }
  if (!m_ProgressBar)
    return;
  // The comparison is false for NaN too, which thus gives an empty bar. With a full width of 200,
  // a fraction of 0.25 gives 50, and 1.5 gives 200.
  fraction = fraction > 0.0f ? std::min(fraction, 1.0f) : 0.0f;
  m_ProgressBar->SetSize({m_ProgressBarSize.x * fraction, m_ProgressBarSize.y});
  if (VImageStates* images = m_ProgressBar->GetImageStates())
    SetImageStatesTextureRect(*images, {{0.0f, 0.0f}, {fraction, 1.0f}});
}

void HudGauges::FadeOutProgressBar()
{
  if (m_ProgressDialog)
    m_ProgressDialog->FadeOutAndDelete();
  // Forgotten while it still fades, so that a new action gets its own dialog and does not reuse
  // the vanishing one.
  m_ProgressDialog = nullptr;
}
