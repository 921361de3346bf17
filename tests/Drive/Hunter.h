#pragma once

#include "Engine/Base/VString.h"
#include "tests/Drive/Walker.h"

class Enemy;

// Takes a guard down as a player would: from behind while the guard is calm, by a leap out of the shadows when there is
// shooting. When hurt, hides until the wounds have closed; after a death, goes on from the last save. Knows where the
// guards are, but acts only through the player's controls.
class Hunter
{
public:
  Hunter(const VString& guard, bool drains) : m_GuardKey(guard), m_Drains(drains) {}
  bool Act();  // holds the controls for the next frame; false once the guard is down
  VString Report() const;

private:
  bool IsWatching();
  void ContinueAfterDeath();
  void LookAround();
  bool IsHurt();

  // Ways to act
  void Hide();
  void Strike(const Enemy& guard);
  bool LeapBehind(const Enemy& guard);
  void Approach(const Enemy& guard);
  void Sneak(bool wanted);
  void LetGo();

  const VString m_GuardKey;
  const bool m_Drains;
  Walker m_Walker;

  std::vector<const Enemy*> m_Shooters;  // who know where he is, in this frame
  hkvVec3 m_HidingPlace;
  bool m_IsHiding = false;
  int m_PressTime = 0;  // frames for which the control of the takedown has been held; negative during a pause
  int m_AimTime = 0;    // frames for which a leap has been aimed; likewise

  // Record
  int m_Frames = 0;
  int m_Deaths = 0;
  int m_Hits = 0;
  float m_LastDamage = 0.0f;
};
