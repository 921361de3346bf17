// Dialogs of the HUD that show the player's progress and selected skill. HudNotices and HudGauges open them.

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Tween.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/GUI/Controls/SkillSlot.h"
#include "Game/GUI/Controls/SoundTween.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <numbers>

// Animates a ProgressBar.
class XpBarTween : public ValueTween<float>
{
public:
  using ValueTween::ValueTween;

private:
  // The casts are unchecked, so this tween may be attached only to a ProgressBar.
  float GetValue(VWindowBase& window) const override { return static_cast<ProgressBar&>(window).value; }
  void SetValue(VWindowBase& window, float value) const override
  {
    static_cast<ProgressBar&>(window).SetCroppedValue(value);
  }
};

// Shows the progress to the next skill point. The bar begins with the old value and moves to the current one.
class XpProgressDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  void FadeIn() override
  {
    // Resetting both values here lets a dialog that is kept open replay the bar and the full
    // waiting time on each fade-in.
    m_SecondsLeft = kShowTime;
    m_HasStarted = false;
    VDialog::FadeIn();
  }

  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    // The exchange is evaluated only once the dialog has faded in, so StartBar runs a single time
    // per FadeIn, and not while the bar is still half transparent.
    if (IsFadedIn() && !std::exchange(m_HasStarted, true))
      StartBar();
    // StartBar adds the bar's tween to the dialog itself, so HasTweens holds the countdown back
    // until the bar has stopped. The 2 seconds therefore begin after the movement. The check for
    // fading out keeps FadeOut from being called again on every tick.
    if (!m_HasStarted || HasTweens() || IsFadingOut())
      return;
    m_SecondsLeft -= seconds;
    if (m_SecondsLeft < 0.0f)
      FadeOut();
  }

private:
  static constexpr float kShowTime = 2.0f;  // seconds

  void StartBar()
  {
    constexpr float kGlideTime = 0.5f;  // seconds
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    const int perPoint = avatar->m_Experience.GetSkillPointPrice();
    // The remainder is the part earned since the last full skill point. With a price of 1000, 2600
    // XP leave 600, so the bar moves to 0.6. The price must not be 0, because both the remainder
    // and the division need it.
    const float progress = static_cast<float>(avatar->m_Experience.XP % perPoint) / static_cast<float>(perPoint);
    AddTween(std::make_unique<XpBarTween>(Items().Require<ProgressBar>("xp"), progress, kGlideTime,
                                          TweenInterpolation::Ease),
             TweenMode::Replace);
  }

  float m_SecondsLeft = kShowTime;
  bool m_HasStarted = false;
};

V_DEFINE_CLASS(XpProgressDialog, VDialog, GameModule);

// Shows the four quick slots of the pad's cross while the player selects one. Shortly after the selection, its icon
// flies to the place of the selected skill. In the skill ring, SkillRingMode controls this dialog.
class SkillSelectorDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    GUIIngame* hud = GetGUIIngame();
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (GetCurrentGameMode<SkillRingMode>() || !hud || !avatar)
      return;
    // Slot values 0 and -1 have nothing to settle. Once the time has dropped below 0, this block
    // is skipped until ShowChoice restarts it, so a choice settles at most once. With ticks of
    // 0.25 s, 0.4 becomes 0.15 and then -0.1, which calls Settle.
    if (m_SecondsToSettle > 0.0f && m_ShownSlot > 0)
    {
      m_SecondsToSettle -= seconds;
      if (m_SecondsToSettle < 0.0f)
        Settle(*avatar);
    }
    // The slot is polled, and ShowChoice runs only when it differs from the one on display.
    // Running it every tick would restart the countdown each time, and nothing would ever settle.
    if (hud->m_Gauges.GetSkillSelectorSlot() != m_ShownSlot)
      ShowChoice(*avatar, hud->m_Gauges.GetSkillSelectorSlot());
  }

  void OnClosing() override
  {
    VDialog::OnClosing();
    if (GUIIngame* hud = GetGUIIngame())
      hud->m_Gauges.OnSkillSelectorClosed(*this);
  }

private:
  static constexpr float kSettleTime = 0.4f;  // seconds

  // Ends a selection. If the slot has no learned skill or the flyer can't be opened, the dialog
  // just fades out. Otherwise the slot flashes, the icon flies off in a dialog of its own, and
  // both dialogs fade out when their part of the animation is over.
  void Settle(Avatar& avatar)
  {
    const Skill* skill = FindQuickSkill(avatar, m_ShownSlot);
    VDialog* flyer =
        skill && skill->m_bLearned ? GetContext()->ShowDialog("GUI\\Dialogs\\SkillRing_Flyer.xml") : nullptr;
    if (!flyer)
      return FadeOut();
    // The icon's flight and this dialog's fade-out both wait for the animation of this slot's
    // background.
    const SkillSlot slot(Items(), m_ShownSlot);
    slot.background.Animate<SoundTween>(TweenMode::Queue, "vael/sfx/menu/ymenu_assignskill");
    FlashSlot(slot.background, 2);
    SendIcon(*flyer, slot, skill->m_Id);
    FadeOutAfter(*flyer, flyer->Items().Require("flying_sk"));
    FadeOutAfter(*this, slot.background);
  }

  static void SendIcon(VDialog& flyer, const SkillSlot& slot, const VString& skillId)
  {
    constexpr float kFlightTime = 0.3f, kFadeTime = 0.1f;  // seconds
    // No member keeps the flyer, so it has to delete itself after its fade-out.
    flyer.SetDeleteAfterFadeOut(true);
    VDlgControlBase& icon = flyer.Items().Require("flying_sk");
    // The slot's icon belongs to a different dialog, so its absolute position is needed to start
    // the flight on top of it.
    icon.SetPosition(slot.icon.GetAbsPosition());
    SetSkillIcon(icon, skillId.View());
    icon.SetVisible(true);
    icon.Animate<WaitUntilFinishedTween>(TweenMode::Queue, slot.background);
    icon.Animate<PositionTween>(TweenMode::Queue, kSkillInHand, kFlightTime, TweenInterpolation::Ease);
    // Queued behind the flight, so the icon in the HUD changes when the flying one arrives and not
    // before.
    icon.Animate<CallbackTween>(TweenMode::Queue, [](VWindowBase&) {
      GetGUIIngame()->m_Gauges.FadeRefreshSkillIcon();
      GetGUIIngame()->m_Gauges.FlickerSkillIcon();
      return true;
    });
    icon.Animate<AlphaTween>(TweenMode::Queue, 0.0f, kFadeTime);
  }

  // Queues a wait and then the fade-out on the dialog itself. The callback receives the window it
  // was queued on, which is why the cast to VDialog holds.
  static void FadeOutAfter(VDialog& dialog, VWindowBase& other)
  {
    dialog.Animate<WaitUntilFinishedTween>(TweenMode::Queue, other);
    dialog.Animate<CallbackTween>(TweenMode::Queue, [](VWindowBase& window) {
      static_cast<VDialog&>(window).FadeOut();
      return true;
    });
  }

  void ShowChoice(Avatar& avatar, int quickSlot)
  {
    constexpr float kSlotAngle = 0.5f * std::numbers::pi_v<float>;
    m_SecondsToSettle = kSettleTime;
    m_ShownSlot = quickSlot;
    ClearTweens();  // an earlier selection would still fade the dialog out
    FadeIn();
    VDlgControlBase& selector = Items().Require("SELECTOR");
    selector.SetVisible(quickSlot != -1);
    Items().Require("TEXT").SetText("");
    // For -1, the selector is hidden and the text is empty by now; the slots keep their last look.
    if (quickSlot == -1)
      return;
    // Each slot is a quarter turn: slot 1 gives 90 degrees, slot 2 gives 180, and slot 4 gives
    // 360, which is the same direction as 0.
    RotateControlOnRing(Items().Require("dpad"), m_SelectorTransform, selector,
                        static_cast<float>(quickSlot) * kSlotAngle);
    const Skill* skill = FindQuickSkill(avatar, quickSlot);
    // The name appears only when the slot holds the skill that is currently selected. Otherwise
    // the text stays empty from the call above.
    if (skill && skill == avatar.GetSkillManager().GetSelectedSkill())
      Items().Require("TEXT").SetTextId(("ui_skills_" + skill->m_Id).View());
    for (int slot = 1; slot <= kQuickSlotCount; ++slot)
      UpdateSlot(avatar, slot);
  }

  void UpdateSlot(Avatar& avatar, int quickSlot)
  {
    const SkillSlot slot(Items(), quickSlot);
    const Skill* skill = FindQuickSkill(avatar, quickSlot);
    const bool isLearned = skill && skill->m_bLearned;
    slot.background.SetSelected(isLearned);
    slot.icon.SetVisible(isLearned);
    slot.frame.SetSelected(isLearned && quickSlot == m_ShownSlot);
    slot.cooldown.SetVisible(false);
    // An empty slot may stop here, because its icon, highlights and cooldown have already been
    // turned off and nothing of an earlier skill remains.
    if (!skill)
      return;
    slot.ShowIcon(skill->m_Id.View());
    slot.ShowCooldownOf(*skill);
  }

  int m_ShownSlot = 0;  // 1 to 4; 0 before the first selection, -1 for none
  float m_SecondsToSettle = kSettleTime;
  VTransform2D m_SelectorTransform;
};

V_DEFINE_CLASS(SkillSelectorDialog, VDialog, GameModule);
