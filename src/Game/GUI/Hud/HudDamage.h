#pragma once

#include "Game/GUI/Hud/HudPart.h"

class ScreenMaskHandle;
class VSoundObject;
class VisScreenMask_cl;

// Shows how badly the avatar is hurt, with blood at the screen's border and a sound, and where a hit came from.
class HudDamage : public HudPart
{
public:
  HudDamage();
  ~HudDamage() override;
  void Reset() override;
  void SetVisible(bool visible) override;
  void Update(float seconds) override;
  void OnScreenChanged();  // the next update makes the images for the new size

  void ShowHitDirection(const hkvVec3& attacker);
  void Flash();  // makes the blood flash for a moment

private:
  struct HitIndicator
  {
    VSmartPtr<ScreenMaskHandle> mask;
    float remainingSeconds;
  };

  void UpdateHitIndicators(float seconds);
  void UpdateDamageMask(float seconds);
  void CreateDamageMask();
  void UpdateDyingSound(float intensity);  // 0 for no sound
  void StopDyingSound();

  std::vector<HitIndicator> m_HitIndicators;
  float m_DamageFlash = 0.0f;  // remaining seconds
  VSmartPtr<VisScreenMask_cl> m_DamageMask;
  VSmartPtr<VSoundObject> m_DyingSound;
};

extern bool g_HideBloodMask;         // "gui_hideBloodMask"
extern bool g_NoHitpointRegenSound;  // "gui_noHitpointRegenSound"
