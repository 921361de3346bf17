#pragma once

#include "Game/GUI/Hud/HudPart.h"

// The blood points, the selected skill, the quick slots, the cooldown of the leap, lasting damage, and the progress of
// what takes some time.
class HudGauges : public HudPart
{
public:
  void Reset() override;
  void SetVisible(bool visible) override;
  void SetBloodPointsVisible(bool visible);
  void Update(float seconds) override;

  // Blood points
  void UpdateBloodPoints(bool force);  // shows the blood points if they have changed, or in any case if force is set
  void EndForcedBloodPoints();         // hides them again where they are only shown by force
  void ReloadBloodPoints();
  void FlashBloodPointSlots();  // called if an action needs more blood points than the avatar has

  // Selected skill
  void FadeRefreshSkillIcon();
  void FlickerSkillIcon();

  // Quick slots of the pad's cross; shown while the player selects one
  void ShowSkillSelector(int quickSlot);                            // 1 to 4 for right, down, left and up
  int GetSkillSelectorSlot() const { return m_SkillSelectorSlot; }  // -1 if there is none
  void OnSkillSelectorClosed(const VDialog& dialog);

  // Progress bar
  void SetProgressBar(float fraction);
  void FadeOutProgressBar();

private:
  bool IsBloodHidden() const;
  void UpdateBloodPointSlot(int slot, int points, int capacity);
  void UpdateSkillIcon();
  void UpdateShadowLeapGauge();
  void UpdateDamageOverTimeGauge();

  DialogRef m_BloodPointsDialog;
  int m_LastBloodPoints = -1;
  int m_LastBloodCapacity = -1;
  VString m_IconSkillId;  // ID of the selected skill that is shown; "" for none

  int m_SkillSelectorSlot = -1;
  DialogRef m_SkillSelectorDialog;
  DialogRef m_ShadowLeapDialog;
  DialogRef m_DamageOverTimeDialog;

  DialogRef m_ProgressDialog;
  VWindowWeakPtr<VDlgControlBase> m_ProgressBar;
  hkvVec2 m_ProgressBarSize;  // size of the full bar
};

// Covers the lower part of an area, in proportion to the remaining time. If no time is left, hides the overlay.
void ShowCooldown(VDlgControlBase& overlay, const VDlgControlBase& area, float secondsLeft, float totalSeconds);
