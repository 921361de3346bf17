#pragma once

#include "Engine/Base/Ref.h"
#include "Game/Cutscenes/EntitySet.h"

class Cutscene;
class Enemy;
class VisBaseEntity_cl;

// The enemies whose brains a cutscene takes over while it runs. The cutscene asks the enemies that its nodes refer to,
// and starts its graph when each of them has accepted or has turned out to be dead or deactivated.
class CutsceneActors
{
public:
  explicit CutsceneActors(Cutscene& cutscene) : m_Cutscene(cutscene) {}

  // Call these while the cutscene runs. Entities that aren't enemies are ignored.
  void CaptureEnemy(Enemy& enemy);             // takes over one more enemy, unless the cutscene already has him
  void AttachEnemy(VisBaseEntity_cl* entity);  // the enemy has accepted and is now captured
  void DetachEnemy(VisBaseEntity_cl* entity);  // the enemy is dead or deactivated; the cutscene plays without him
  // Gives the enemy his brain back. Returns false if the cutscene doesn't have him.
  bool ReleaseEntity(VisBaseEntity_cl* entity);
  void UpdateGuardPostAtEnd(Enemy& enemy);  // the enemy will guard the place where the cutscene leaves him
  Enemy* GetActingEnemy() const;            // the enemy that the cutscene was spawned for, or null
  void SetActingEnemy(Enemy* enemy);

  // Called by the cutscene
  void CaptureActors();   // asks all enemies that the nodes refer to
  void CaptureAwaited();  // without waiting for their answer
  bool AskAgain();        // asks the enemies that haven't answered; false if all have
  void ReattachActors();  // called after loading
  void ReleaseActors();
  void ExchangeState();

private:
  void AskActors();

  Cutscene& m_Cutscene;
  EntitySet m_Awaited;      // asked, but haven't answered yet
  EntitySet m_Captured;     // controlled by the cutscene
  EntitySet m_Unavailable;  // dead or deactivated
  EntitySet m_Released;
  VWeakPtr<VisBaseEntity_cl> m_ActingEnemy;
};
