#pragma once

#include "Engine/Base/Ref.h"
#include "Game/Cutscenes/EntitySet.h"

class Cutscene;
class Enemy;
class VisBaseEntity_cl;

// The enemies whose brains a cutscene takes over while it runs. It asks for those that its nodes name, and its graph
// waits until each has accepted or has turned out to be dead or deactivated.
class CutsceneActors
{
public:
  explicit CutsceneActors(Cutscene& cutscene) : m_Cutscene(cutscene) {}

  // While the cutscene runs. Entities that aren't enemies are ignored.
  void CaptureEnemy(Enemy& enemy);               // takes over another one; no effect on one that it holds
  void AttachEnemy(VisBaseEntity_cl* entity);    // it has accepted and is captured
  void DetachEnemy(VisBaseEntity_cl* entity);    // it is dead or deactivated; the cutscene plays without it
  bool ReleaseEntity(VisBaseEntity_cl* entity);  // gives it its brain back; false if the cutscene does not hold it
  void UpdateGuardPostAtEnd(Enemy& enemy);       // it then guards the place where the cutscene has left it
  const EntitySet& GetCapturedEnemies() const { return m_Captured; }
  Enemy* GetActingEnemy() const;  // the one that the cutscene was spawned for, or null
  void SetActingEnemy(Enemy* enemy);

  // Called by the cutscene
  void CaptureActors();   // asks for all that its nodes name
  bool AskAgain();        // false if nobody is missing
  void ReattachActors();  // after loading
  void ReleaseActors();
  void ExchangeState();

private:
  void AskActors();

  Cutscene& m_Cutscene;
  EntitySet m_Awaited;      // asked, but not yet with us
  EntitySet m_Captured;     // their brains are ours
  EntitySet m_Unavailable;  // dead or deactivated
  EntitySet m_Released;
  VWeakPtr<VisBaseEntity_cl> m_ActingEnemy;
};
