#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "tests/Drive/Walker.h"

#include <memory>

class Avatar;
class Enemy;
class VisObject3D_cl;

// A player who has read how a boss is beaten. He sees what the screen shows, and acts through the controls alone.
class ArenaPlayer
{
public:
  static std::unique_ptr<ArenaPlayer> Create(const VString& boss);  // its key; null for one that nobody knows
  explicit ArenaPlayer(Enemy& boss);
  virtual ~ArenaPlayer();  // lets go of the controls

  void Step();  // before each frame
  bool HasWon() const;

protected:
  virtual void Act(const Avatar& avatar, const Enemy& boss) = 0;

  void GoTo(const hkvVec3& goal);                           // a step of the way
  void StrikeDown(const Enemy& enemy);                      // goes there, and strikes when the prompt offers it
  void HideBehind(const char* key, const hkvVec3& danger);  // the nearest of the objects with that key
  void UseObject(const VisObject3D_cl& object);             // the same for a thing

private:
  void TapUse();

  VWeakPtr<Enemy> m_Boss;
  Walker m_Walker;
  int m_TapFrame = 0;
};
