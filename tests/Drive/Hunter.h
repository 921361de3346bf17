#pragma once

#include "Engine/Base/VString.h"
#include "tests/Drive/Walker.h"

class Enemy;

// A scripted player who takes a guard down: from behind while the guard is calm, and by a leap out of the shadows
// during a fight. When he is hurt, he hides until he has recovered. After a death, he continues from the last save. He
// knows the positions of the guards, but acts only through the controls.
class Hunter
{
public:
  Hunter(const VString& guard, bool drains) : m_GuardKey(guard), m_Drains(drains) {}
  bool Act();  // sets the controls for the next frame; false once the guard is down
  VString Report() const;

private:
  bool IsWatching();
  void ContinueAfterDeath();
  void LookAround();
  bool IsHurt();

  // Activities
  void Hide();
  void Strike(const Enemy& guard);
  bool LeapBehind(const Enemy& guard);
  void Approach(const Enemy& guard);
  void Sneak(bool wanted);
  void LetGo();

  const VString m_GuardKey;
  const bool m_Drains;
  Walker m_Walker;

  std::vector<const Enemy*> m_Shooters;  // guards who know the player's position in this frame
  hkvVec3 m_HidingPlace;
  bool m_IsHiding = false;
  int m_PressTime = 0;  // frames in which the takedown's control has been held; negative during a pause
  int m_AimTime = 0;    // frames in which a leap has been aimed; negative during a pause

  // Statistics
  int m_Frames = 0;
  int m_Deaths = 0;
  int m_Hits = 0;
  float m_LastDamage = 0.0f;
};
