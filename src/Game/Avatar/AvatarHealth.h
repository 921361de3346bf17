#pragma once

// How badly the avatar is hurt, what goes on hurting him, and what heals him.
struct AvatarHealth
{
  void StartDamageOverTime(float damage, float seconds);  // the damage is that of each second
  bool UpdateDamageOverTime(float seconds);               // returns whether the damage of a second is due

  void Heal(float hitPoints);
  void StartVampiricRegeneration(float seconds);   // heals all wounds within that time
  bool UpdateVampiricRegeneration(float seconds);  // returns true in the frame in which it ends

  void ExchangeState();  // through the current save stream

  float m_fDamageTaken = 0.0f;           // hit points that he has lost
  float m_fTimeSinceHit = 0.0f;          // seconds
  float m_fDotDamage = 0.0f;             // of each second of damage over time
  float m_fDotTimeLeft = 0.0f;           // seconds
  float m_fDotDuration = 0.0f;           // seconds, from its start to its end
  float m_fRegenerationRate = 0.0f;      // of the skill, in hit points per second
  float m_fRegenerationTimeLeft = 0.0f;  // seconds
};
