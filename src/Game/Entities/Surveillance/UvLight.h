#pragma once

#include "Game/World/VaelComponent.h"

#include <memory>

class Avatar;
class AvatarTracker;
class VisLightSource_cl;

// Ultraviolet light that hurts the avatar while it shines on it. On a light source the avatar must be in its view; on
// any other owner, such as a fog volume, triggers tell when it enters and leaves.
class UvLight : public VaelComponent
{
  V_DECLARE_CLASS

public:
  UvLight();
  ~UvLight() override;
  void Think() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  static bool IsObjectActive(const VisTypedEngineObject_cl* object);  // whether it shines
  float GetDamageRate() const { return m_DamageRate; }  // per second; grows while the avatar stays in the light

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void ExchangeState();
  void ShineOn(Avatar& avatar);  // with a tracker
  void Surround(Avatar& avatar);
  bool IsInLight(const Avatar& avatar, const VisLightSource_cl& light) const;
  void Burn(Avatar& avatar, bool isPulse);

  float m_DamageRate = 0.0f;
  std::unique_ptr<AvatarTracker> m_Tracker;  // null unless the owner is a light source
  bool m_IsAvatarInside = false;             // as the triggers told
  float m_PulseTimer = 0.0f;                 // seconds since the last pulse, without a tracker
};
