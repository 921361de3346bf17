#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

#include <memory>

class Avatar;
class AvatarTracker;
class VisLightSource_cl;

// Ultraviolet light that hurts the avatar. If the owner is a light source, the avatar must be in its light. For other
// owners, such as fog volumes, triggers tell when he enters and leaves.
class UvLight : public VaelComponent
{
  V_DECLARE_CLASS

public:
  UvLight();
  ~UvLight() override;
  void Think() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  static bool IsObjectActive(const VisTypedEngineObject_cl* object);  // true while the object's light is on
  float GetDamageRate() const { return m_DamageRate; }  // damage per second; grows while the avatar stays in the light

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void ExchangeState();
  void ShineOn(Avatar& avatar);  // used if the owner is a light source
  void Surround(Avatar& avatar);
  bool IsInLight(const Avatar& avatar, const VisLightSource_cl& light) const;
  void Burn(Avatar& avatar, bool isPulse);

  float m_DamageRate = 0.0f;
  std::unique_ptr<AvatarTracker> m_Tracker;  // null unless the owner is a light source
  bool m_IsAvatarInside = false;             // set by triggers
  float m_PulseTimer = 0.0f;                 // seconds since the last pulse; only used if there is no tracker
};
