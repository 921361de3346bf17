/*
 * Damages the avatar while he is in the owner's light, at a rate that grows the longer he stays.
 * Each tick takes one of two ways, depending on whether OnAttach created a tracker. A light source
 * asks the tracker, or measures the distance if it is a point light, while other owners rely on a
 * flag that trigger messages set. Both ways end in Burn, and a timer decides which calls are
 * pulses.
 */
#include "Game/Entities/Surveillance/UvLight.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Trigger.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Surveillance/AvatarTracker.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(UvLight, VaelComponent, GameModule);
V_REGISTER_VARIABLES(UvLight, IVObjectComponent_BuildVarList, "Ultra violet light that hurts vampires.");

// OnAttach gives these texts to the trigger targets, and MessageFunction compares them to tell
// entering from leaving.
static constexpr const char* kEnterTarget = "Avatar enters UV light";
static constexpr const char* kLeaveTarget = "Avatar leaves UV light";

// Life

UvLight::UvLight() = default;
UvLight::~UvLight() = default;

void UvLight::OnAttach()
{
  m_IsAvatarInside = false;
  m_PulseTimer = 0.0f;
  m_DamageRate = GetGameGlobals()->GetConstants().uvlight.dps;
  RegisterForTick();
  const auto* light = VCast<VisLightSource_cl>(GetOwner());
  m_Tracker = light ? std::make_unique<AvatarTracker>(light->GetProjectionAngle(), light->GetRadius()) : nullptr;
  // An owner that already has a trigger target keeps what it has, so attaching again doesn't add a
  // second pair.
  if (GetOwner()->FindComponent<VisTriggerTargetComponent_cl>())
    return;
  for (const char* id : {kEnterTarget, kLeaveTarget})
    GetOwner()->AddComponent(new VisTriggerTargetComponent_cl(id));
}

void UvLight::OnDetach()
{
  LeaveTick();
  m_Tracker = nullptr;
}

void UvLight::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  // The parameter is taken as a trigger target only for the trigger message, so the id must be
  // checked before the cast.
  const auto* target = id == VAEL_MSG_TRIGGER ? reinterpret_cast<const VisTriggerTargetComponent_cl*>(paramB) : nullptr;
  if (target && target->GetComponentIDText() == kEnterTarget)
    m_IsAvatarInside = true;
  else if (target && target->GetComponentIDText() == kLeaveTarget)
    m_IsAvatarInside = false;
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
}

void UvLight::ExchangeState()
{
  SaveGameExchangeFloat(m_DamageRate);
  SaveGameExchangeFloat(m_PulseTimer);
  SaveGameExchangeBool(m_IsAvatarInside);
  // Tracker data is only part of the state for light sources, so saving and loading need the same
  // kind of owner.
  if (m_Tracker)
    m_Tracker->ExchangeState();
}

// State

bool UvLight::IsObjectActive(const VisTypedEngineObject_cl* object)
{
  constexpr unsigned int kVisible = ~0u;
  if (const auto* fog = VCast<VFogObject>(object))
    return fog->IsActive();
  // An entity counts as active only if all bits of its visibility mask are set. An object of
  // another type that isn't a light counts as inactive.
  if (const auto* entity = VCast<VisBaseEntity_cl>(object))
    return entity->GetVisibleBitmask() == kVisible;
  const auto* light = VCast<VisLightSource_cl>(object);
  return light && light->IsOn();
}

// Frame

void UvLight::Think()
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !IsObjectActive(GetOwner()))
    return;
  if (m_Tracker)
    ShineOn(*avatar);
  else
    Surround(*avatar);
}

// Hurts the avatar. He only shows a reaction at each pulse.
void UvLight::Burn(Avatar& avatar, bool isPulse)
{
  const auto* owner = static_cast<const VisObject3D_cl*>(GetOwner());
  avatar.ApplyUvLightDamage(isPulse ? owner->GetPosition() : hkvVec3::Unset(), *this);
}

void UvLight::ShineOn(Avatar& avatar)
{
  constexpr float kFirstSeenTime = 0.8f;  // seconds; makes the first pulse come soon
  constexpr float kPulseInterval = 1.0f;
  const GameConstants::UvLight& constants = GetGameGlobals()->GetConstants().uvlight;
  const auto& light = *static_cast<const VisLightSource_cl*>(GetOwner());
  // Has to be read before Update, which may change the visible points. If none was visible until
  // now, the exposure starts afresh with the base rate.
  const bool wasLit = m_Tracker->IsAvatarSeen();
  m_Tracker->Update(light);
  if (!IsInLight(avatar, light))
    return;
  if (wasLit)
    m_DamageRate += Vision::GetTimer()->GetTimeDifference() * constants.increase_multiplier;
  else
  {
    m_DamageRate = constants.dps;
    // Starting at 0.8, the first pulse comes after 0.2 seconds in view. Later ones start from zero
    // and take a full second.
    m_Tracker->m_SeenTime = kFirstSeenTime;
  }
  const bool isPulse = m_Tracker->m_SeenTime >= kPulseInterval;
  Burn(avatar, isPulse);
  if (isPulse)
    m_Tracker->m_SeenTime = 0.0f;
}

// For a point light, only the distance counts, not whether the avatar is in view.
bool UvLight::IsInLight(const Avatar& avatar, const VisLightSource_cl& light) const
{
  // The distance is measured from a point 90 cm above the avatar's position.
  constexpr hkvVec3 kChest(0.0f, 0.0f, 90.0f);
  if (light.GetType() != VisLightType::Point)
    return m_Tracker->IsAvatarSeen();
  return (avatar.GetPosition() + kChest).GetDistanceTo(light.GetPosition()) < light.GetRadius();
}

void UvLight::Surround(Avatar& avatar)
{
  constexpr float kPulseInterval = 1.0f;
  const GameConstants::UvLight& constants = GetGameGlobals()->GetConstants().uvlight;
  if (!m_IsAvatarInside)
  {
    // Leaving resets the rate but not the pulse timer. If he left at 0.6 seconds, the next pulse
    // comes 0.4 seconds after he returns.
    m_DamageRate = constants.dps;
    return;
  }
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  m_PulseTimer += seconds;
  Burn(avatar, m_PulseTimer >= kPulseInterval);
  if (m_PulseTimer >= kPulseInterval)
    m_PulseTimer -= kPulseInterval;
  // The rate grows evenly. With a dps of 10 and a multiplier of 2, it is 16 after three seconds.
  m_DamageRate += seconds * constants.increase_multiplier;
}
