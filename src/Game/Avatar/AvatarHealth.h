#pragma once

// The avatar's wounds, and the effects that damage or heal it over time.
struct AvatarHealth
{
  void StartDamageOverTime(float damage, float seconds);  // the damage is per second
  bool UpdateDamageOverTime(float seconds);               // returns true each time a second's damage is due

  void Heal(float hitPoints);
  void StartVampiricRegeneration(float seconds);   // heals all wounds within the given time
  bool UpdateVampiricRegeneration(float seconds);  // returns true in the frame in which the regeneration ends

  void ExchangeState();  // reads or writes the current save stream

  float m_fDamageTaken = 0.0f;           // lost hit points
  float m_fTimeSinceHit = 0.0f;          // in seconds
  float m_fDotDamage = 0.0f;             // damage per second
  float m_fDotTimeLeft = 0.0f;           // remaining time in seconds
  float m_fDotDuration = 0.0f;           // whole duration in seconds
  float m_fRegenerationRate = 0.0f;      // hit points per second, from the regeneration skill
  float m_fRegenerationTimeLeft = 0.0f;  // remaining time in seconds
};
