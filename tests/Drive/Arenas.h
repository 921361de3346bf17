#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "tests/Drive/Walker.h"

#include <deque>
#include <memory>
#include <random>

class Avatar;
class Enemy;
class VisObject3D_cl;

// A scripted player who knows how to beat a boss. He sees only what the screen shows, and acts only through the
// controls.
class ArenaPlayer
{
public:
  // Returns null for a boss without such a player. The reaction is the average time in seconds after which the player
  // notices something.
  static std::unique_ptr<ArenaPlayer> Create(const VString& boss, float reaction);
  ArenaPlayer(Enemy& boss, float reaction);
  virtual ~ArenaPlayer();  // releases the controls

  void Step();  // call this before each frame
  bool HasWon() const;
  float GetSeconds() const { return m_Seconds; }
  VString Report() const;

protected:
  // What the player has seen of the boss
  struct Sight
  {
    float time = 0.0f;  // seconds
    hkvVec3 position;
    hkvVec3 mark;  // centre of a ring that burns on the floor; unset if there is none
    bool isBusy = false;
  };
  virtual void Act(const Avatar& avatar, const Enemy& boss, const Sight& seen) = 0;
  virtual void LookAtBoss(const Enemy& /*boss*/, Sight& /*sight*/) {}
  float GetDelay() const { return m_Delay; }  // seconds until the player notices something that happens now

  void GoTo(const hkvVec3& goal);                           // moves the player a step closer to the goal
  void StrikeDown(const Enemy& enemy);                      // goes to the enemy, and strikes when the prompt appears
  void HideBehind(const char* key, const hkvVec3& danger);  // goes to the nearest of the objects with that key
  void UseObject(const VisObject3D_cl& object);             // goes to the object, and uses it when the prompt appears

private:
  void TapUse();
  const Sight& Look(const Enemy& boss);
  void CountHits(const Avatar& avatar);

  VWeakPtr<Enemy> m_Boss;
  Walker m_Walker;
  float m_TapTime = 0.0f;  // time of the last press

  const float m_Reaction;
  float m_Delay;  // the reaction at this moment; nobody is always equally quick
  std::minstd_rand m_Random;
  std::deque<Sight> m_Sights;  // the player acts on the first one

  // Statistics
  float m_Seconds = 0.0f;
  float m_LastDamage = 0.0f;
  int m_Hits = 0;
};
