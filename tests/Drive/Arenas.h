#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "tests/Drive/Walker.h"

#include <deque>
#include <memory>

class Avatar;
class Enemy;
class VisObject3D_cl;

// A player who has read how a boss is beaten. He sees what the screen shows, and acts through the controls alone.
class ArenaPlayer
{
public:
  // Null for a boss whom nobody knows. The reaction is the time in seconds after which the player sees something.
  static std::unique_ptr<ArenaPlayer> Create(const VString& boss, float reaction);
  ArenaPlayer(Enemy& boss, float reaction);
  virtual ~ArenaPlayer();  // lets go of the controls

  void Step();  // before each frame
  bool HasWon() const;
  float GetSeconds() const { return m_Seconds; }
  VString Report() const;

protected:
  // What the player has seen of the boss
  struct Sight
  {
    float time = 0.0f;  // seconds
    hkvVec3 position;
    hkvVec3 mark;  // where a ring burns on the floor, or unset
    bool isBusy = false;
  };
  virtual void Act(const Avatar& avatar, const Enemy& boss, const Sight& seen) = 0;
  virtual void LookAtBoss(const Enemy& /*boss*/, Sight& /*sight*/) {}

  void GoTo(const hkvVec3& goal);                           // a step of the way
  void StrikeDown(const Enemy& enemy);                      // goes there, and strikes when the prompt offers it
  void HideBehind(const char* key, const hkvVec3& danger);  // the nearest of the objects with that key
  void UseObject(const VisObject3D_cl& object);             // the same for a thing

private:
  void TapUse();
  const Sight& Look(const Enemy& boss);
  void CountHits(const Avatar& avatar);

  VWeakPtr<Enemy> m_Boss;
  Walker m_Walker;
  float m_TapTime = 0.0f;  // when the control was last pressed

  const float m_Reaction;
  std::deque<Sight> m_Sights;  // the first is what he acts upon

  // Record
  float m_Seconds = 0.0f;
  float m_LastDamage = 0.0f;
  int m_Hits = 0;
};
