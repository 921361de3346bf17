/*
 * Keeps wounds as a sum of damage and runs two timers beside it: the damage timer only reports
 * when a second is due, while the vampiric one heals by itself.
 */
#include "Game/Avatar/AvatarHealth.h"

#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <cmath>
#include <utility>

void AvatarHealth::StartDamageOverTime(float damage, float seconds)
{
  m_fDotDamage = damage;
  m_fDotTimeLeft = m_fDotDuration = seconds;
}

bool AvatarHealth::UpdateDamageOverTime(float seconds)
{
  if (m_fDotTimeLeft <= 0.0f)
    return false;
  const float lastTimeLeft = std::exchange(m_fDotTimeLeft, m_fDotTimeLeft - seconds);
  // Due when the time left passes a whole second, as from 2.1 to 1.9. Three seconds give three
  // reports, the first right at the start; the step below 0 gives none.
  return m_fDotTimeLeft >= 0.0f && std::floor(m_fDotTimeLeft) != std::floor(lastTimeLeft);
}

void AvatarHealth::Heal(float hitPoints)
{
  m_fDamageTaken = std::max(m_fDamageTaken - hitPoints, 0.0f);
}

void AvatarHealth::StartVampiricRegeneration(float seconds)
{
  m_fRegenerationTimeLeft = seconds;
  // Fixed at the start: 60 damage in 3 seconds heals 20 per second. The time must be above 0.
  m_fRegenerationRate = m_fDamageTaken / seconds;
}

bool AvatarHealth::UpdateVampiricRegeneration(float seconds)
{
  if (m_fRegenerationTimeLeft <= 0.0f)
    return false;
  m_fRegenerationTimeLeft -= seconds;
  Heal(m_fRegenerationRate * seconds);
  return m_fRegenerationTimeLeft <= 0.0f;
}

void AvatarHealth::ExchangeState()
{
  for (float* value : {&m_fDamageTaken, &m_fTimeSinceHit, &m_fDotDamage, &m_fDotTimeLeft, &m_fDotDuration,
                       &m_fRegenerationRate, &m_fRegenerationTimeLeft})
    SaveGameExchangeFloat(*value);
}
