/*
 * Keeps the gauges in step with the avatar: blood points, the selected skill, cooldowns and damage
 * over time. Dialogs are opened when they are first needed and then shown or hidden. The drops and
 * the skill icon share the blood points dialog, so the icon methods do nothing until
 * UpdateBloodPoints has opened it. The values shown last are stored, and comparing them with the
 * avatar's decides whether slots or the icon are redrawn.
 */
#include "Engine/Gui/Context.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/Tween.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/SkillSlot.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static Avatar* GetAvatar()
{
  return VaelGame::Get()->m_Avatar;
}

// There must be an avatar. Code that runs later, such as a tween's callback, has to test for one
// first.
static const Skill* GetSelectedSkill()
{
  return GetAvatar()->GetSkillManager().GetSelectedSkill();
}

// Covers the lower part of the area, and the cover shrinks downwards as time runs out. With 5 of
// 10 seconds left, the share is 0.5 * 0.8 + 0.1 = 0.5, so an area of height 100 at y = 20 gets an
// overlay of height 50 at y = 70.
void ShowCooldown(VDlgControlBase& overlay, const VDlgControlBase& area, float secondsLeft, float totalSeconds)
{
  constexpr float kSmallestShare = 0.1f, kRange = 0.8f;  // fractions of the area
  overlay.SetVisible(secondsLeft > 0.0f);
  if (secondsLeft <= 0.0f)
    return;
  // The larger of both times is the divisor, so a total of 0 or one below the remaining time can't
  // raise the share above 0.9.
  const float share = secondsLeft / std::max(totalSeconds, secondsLeft) * kRange + kSmallestShare;
  const hkvVec2 position = area.GetPosition();
  const hkvVec2 size = area.GetSize();
  overlay.SetPosition({position.x, position.y + (1.0f - share) * size.y});
  overlay.SetSize({size.x, size.y * share});
  // Cuts the texture by the same share, so that the image is uncovered rather than squeezed.
  if (VImageStates* images = overlay.GetImageStates())
    SetImageStatesTextureRect(*images, {{0.0f, 1.0f - share}, {1.0f, 1.0f}});
}

// Blood points

// True if blood points are hidden. In the refuge, they are only shown while a cutscene is playing.
bool GUIIngame::IsBloodHidden() const
{
  const VaelGame& game = *VaelGame::Get();
  return game.m_SceneName.ContainsI("Sanctuary") && !game.IsBlocked(BlockKind::Input);
}

// Without force, the dialog is touched only after a change. With force, it is shown even if the
// HUD or the scene hides blood points, until EndForcedBloodPoints is called.
void GUIIngame::UpdateBloodPoints(bool force)
{
  const Avatar* avatar = GetAvatar();
  const bool hasChanged = avatar && (avatar->m_Blood.BloodPoints != m_LastBloodPoints ||
                                     avatar->m_Blood.BloodPointsMax != m_LastBloodCapacity);
  if (!avatar || !(force || hasChanged))
    return;
  // A new dialog has to be given its icon. Forgetting the ID makes UpdateSkillIcon notice a
  // difference if a skill is selected.
  if (!m_BloodPointsDialog)
    m_IconSkillId = "";
  // Returns before the new values are stored, so the next call tries again.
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
  // Updating unchanged slots would clear their tweens and cut a blink short.
  if (!hasChanged)
    return;
  for (int slot = 0; slot < 4; ++slot)
    UpdateBloodPointSlot(slot, avatar->m_Blood.BloodPoints, avatar->m_Blood.BloodPointsMax);
  // Stored after the loop, because UpdateBloodPointSlot finds gained drops by comparing with the
  // old number.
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
  // Inverts the visibility for a moment and then sets the requested state again. For a gained
  // slot, the drop and its background do this together, so they change places and back.
  item.Animate<VisibleTween>(TweenMode::Queue, !isShown, kBlinkTime);
  item.Animate<VisibleTween>(TweenMode::Queue, isShown, kBlinkTime);
}

// Shows or hides a drop in the centred row. A new drop blinks for a moment.
void GUIIngame::UpdateBloodPointSlot(int slot, int points, int capacity)
{
  constexpr float kMiddle = 150.0f, kPitch = 33.0f;
  VDlgControlBase& drop = m_BloodPointsDialog->Items().Require(FormatString("%d", slot).View());
  VDlgControlBase& back = m_BloodPointsDialog->Items().Require(FormatString("%d_back", slot).View());
  const bool isFilled = slot < points;
  const bool isEmpty = !isFilled && slot < capacity;
  // A rise from 1 to 3 points makes slots 1 and 2 blink. The -1 set by ReloadBloodPoints means
  // that the old number is unknown, and nothing blinks.
  const bool isGained = isFilled && m_LastBloodPoints >= 0 && slot >= m_LastBloodPoints;
  ShowDrop(drop, isFilled, isGained);
  ShowDrop(back, isEmpty, isGained);
  if (VImageStates* images = back.GetImageStates())
    images->SetColor(kEmptySlotColor);  // ends a flash
  // Centres the row on kMiddle for each capacity: three slots are at 117, 150 and 183, four at
  // 100.5, 133.5, 166.5 and 199.5.
  const float x = kMiddle + (static_cast<float>(slot) - 0.5f * static_cast<float>(capacity - 1)) * kPitch;
  drop.SetPosition({x, drop.GetPosition().y});
  back.SetPosition(drop.GetPosition());
}

// Returns to the normal rules after a forced display: the dialog stays only if it would be shown
// anyway.
void GUIIngame::EndForcedBloodPoints()
{
  if (m_BloodPointsDialog && (!m_IsVisible || IsBloodHidden()))
    m_BloodPointsDialog->FadeOut();
}

void GUIIngame::ReloadBloodPoints()
{
  // Differs from the avatar's number, so that UpdateBloodPoints counts it as a change and fills
  // the slots of the new dialog.
  m_LastBloodPoints = -1;
  if (m_BloodPointsDialog)
    m_BloodPointsDialog->Close();
  m_BloodPointsDialog = nullptr;
  UpdateBloodPoints(true);
}

void GUIIngame::FlashBloodPointSlots()
{
  constexpr float kFlashTime = 0.05f;  // seconds
  constexpr VColorRef kWhite(255, 255, 255), kBlack(0, 0, 0);
  for (int slot = 0; m_BloodPointsDialog && slot < 4; ++slot)
  {
    VDlgControlBase& back = m_BloodPointsDialog->Items().Require(FormatString("%d_back", slot).View());
    if (!back.IsVisible())
      continue;
    // Drops a flash that is still running, so that repeated calls don't queue up.
    back.ClearTweens();
    // Must end with the colour of empty slots, since the last tween decides what remains. The four
    // steps take 0.2 seconds.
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
  // In the tutorial scene, the icon is lit without the permission.
  return VaelGame::Get()->m_SceneName == "Tutorial/Tutorial" || avatar.m_Permissions.SkillInstantKill != 0;
}

void GUIIngame::FadeRefreshSkillIcon()
{
  constexpr float kFadeTime = 0.1f;  // seconds
  if (!m_BloodPointsDialog)
    return;
  // Stored now and not in the callback, or UpdateSkillIcon would queue another fade in each frame
  // until the icon has changed.
  m_IconSkillId = GetSelectedSkill() ? GetSelectedSkill()->m_Id : VString();
  VDlgControlBase& icon = m_BloodPointsDialog->Items().Require("sk");
  icon.Animate<AlphaTween>(TweenMode::Queue, 0.0f, kFadeTime);
  // Runs when the icon is faded out. The avatar may be gone by then and the selection may have
  // changed, so both are read again.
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

void GUIIngame::FlickerSkillIcon()
{
  constexpr float kFlickerTime = 0.05f;  // seconds
  if (!m_BloodPointsDialog)
    return;
  VDlgControlBase& glare = m_BloodPointsDialog->Items().Require("flicker");
  // The tween without duration switches the glare on at once, and the next one switches it off
  // after 0.05 seconds.
  glare.Animate<VisibleTween>(TweenMode::Queue, true, 0.0f);
  glare.Animate<VisibleTween>(TweenMode::Queue, false, kFlickerTime);
}

// Updates the icon of the selected skill, which can change in several ways. If an icon flies there from the quick
// slots, it is shown when it arrives.
void GUIIngame::UpdateSkillIcon()
{
  if (!m_BloodPointsDialog)
    return;
  const Skill* skill = GetSelectedSkill();
  const bool isFlying = m_SkillSelectorDialog && m_SkillSelectorDialog->IsVisible();
  // While an icon is flying, the stored ID stays old. The difference therefore remains and
  // triggers the refresh once the selector is hidden.
  if (!isFlying && m_IconSkillId.View() != (skill ? skill->m_Id.View() : ""))
  {
    FadeRefreshSkillIcon();
    FlickerSkillIcon();
  }
  VMenuItemCollection& items = m_BloodPointsDialog->Items();
  // Set in each call, because sunburn or a permission can change while the skill stays the same.
  items.Require("sk").SetEnabled(IsSkillIconHighlighted());
  if (skill)
    ShowCooldown(items.Require("cd"), items.Require("plasma"), skill->m_fCooldownLeft, skill->m_fCooldown);
}

// The quick slots

void GUIIngame::ShowSkillSelector(int quickSlot)
{
  m_SkillSelectorSlot = quickSlot;
  // An open dialog is reused, so there is one selector of the HUD at most.
  if (m_SkillSelectorDialog)
    m_SkillSelectorDialog->SetVisible(true);
  else if (const VSmartPtr<IVGUIContext> context = GetMainGUIContext())
    m_SkillSelectorDialog = context->ShowDialog("GUI\\Dialogs\\SkillSelector.xml");
}

// The skill ring has its own dialog of this class. That may close while the one of the HUD is open, so the dialogs are
// compared.
void GUIIngame::OnSkillSelectorClosed(const VDialog& dialog)
{
  if (&dialog != m_SkillSelectorDialog)
    return;
  m_SkillSelectorSlot = -1;
  // Lets the next ShowSkillSelector open a new dialog and tells UpdateSkillIcon that no icon is
  // flying.
  m_SkillSelectorDialog = nullptr;
}

// Gauges

void GUIIngame::UpdateShadowLeapGauge()
{
  const Skill* leap = GetAvatar()->GetSkillManager().GetSkill("shadow_leap");
  // A missing skill counts as one without cooldown. Past the second test below, leap therefore
  // can't be null.
  const float secondsLeft = leap ? leap->m_fCooldownLeft : 0.0f;
  if (secondsLeft <= 0.0f && m_ShadowLeapDialog)
    m_ShadowLeapDialog->SetVisible(false);
  if (secondsLeft <= 0.0f || !OpenOnFirstNeed(m_ShadowLeapDialog, "GUI\\Dialogs\\ShadowLeap.xml"))
    return;
  m_ShadowLeapDialog->SetVisible(true);
  VMenuItemCollection& items = m_ShadowLeapDialog->Items();
  ShowCooldown(items.Require("cd"), items.Require("bg"), secondsLeft, leap->m_fCooldown);
}

// Shows help for the shadow leap while letting go of the control would start one. With the pad, the player must hold a
// button to aim, which needs an explanation.
void GUIIngame::UpdateShadowLeapHelp()
{
  const Avatar& avatar = *GetAvatar();
  const Skill* leap = avatar.GetSkillManager().GetSkill("shadow_leap");
  const bool canLeap = avatar.CanAct() && !GetInstantKillManager().NeedsAvatar() && leap && leap->IsUsableNow() &&
                       leap->m_fCooldownLeft <= 0.0f && GetSelectionManager()->IsLeapMarkShown();
  const bool isNeeded = avatar.IsAimingLeap() && GetInputMap()->m_ActiveDevice == 1 && canLeap;
  if (isNeeded && !m_ShadowLeapHelpDialog)
  {
    if (const VSmartPtr<IVGUIContext> context = GetMainGUIContext())
      m_ShadowLeapHelpDialog = context->ShowDialog("GUI\\Dialogs\\ShadowLeap_Help.xml");
  }
  else if (!isNeeded && m_ShadowLeapHelpDialog)
  {
    m_ShadowLeapHelpDialog->FadeOut();
    // Gives up the dialog while it fades out, so that the next need opens a new one.
    m_ShadowLeapHelpDialog = nullptr;
  }
}

void GUIIngame::UpdateDamageOverTimeGauge()
{
  const Avatar& avatar = *GetAvatar();
  const float secondsLeft = avatar.m_Health.m_fDotTimeLeft;
  if (secondsLeft <= 0.0f && m_DamageOverTimeDialog)
    m_DamageOverTimeDialog->SetVisible(false);
  if (secondsLeft <= 0.0f || !OpenOnFirstNeed(m_DamageOverTimeDialog, "GUI\\Dialogs\\DamageOverTime.xml"))
    return;
  m_DamageOverTimeDialog->SetVisible(true);
  VMenuItemCollection& items = m_DamageOverTimeDialog->Items();
  // The roles are the reverse of those in UpdateShadowLeapGauge: here "bg" shrinks and "cd" gives
  // the full area.
  ShowCooldown(items.Require("bg"), items.Require("cd"), secondsLeft, avatar.m_Health.m_fDotDuration);
}
