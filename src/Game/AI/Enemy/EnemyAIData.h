#pragma once

#include "Engine/Scene/Path.h"

#include <vector>

class AIInstance;
class Cutscene;
class Enemy;
class Weapon;
class WeaponDef;

// What the enemy's steerer has last reported.
enum EnemyMoveState : int32_t
{
  kEnemyMoveState_None = 0,
  kEnemyMoveState_Moving = 1,
  kEnemyMoveState_Arrived = 2,
  kEnemyMoveState_Stopped = 3
};

// The cutscenes that control an enemy or want to. The enemy's AI decides which of them it accepts.
class EnemyCutsceneLinks
{
public:
  explicit EnemyCutsceneLinks(Enemy& enemy) : m_Enemy(enemy) {}

  // Used by the AI. A hook type is a value of BrainHookType.
  bool IsPendingEmpty() const;   // true if no cutscene waits for the enemy
  bool IsAcceptedEmpty() const;  // true if no cutscene controls the enemy
  bool HasPendingCutscene(int hookType) const;
  bool HasAcceptedCutscene(int hookType) const;
  bool AcceptCutscene(int hookType);  // accepts all waiting cutscenes of this type; returns false if there are none
  void CancelAcceptedCutscenes();
  void AskAgain();  // lets the cutscenes that control the enemy wait for acceptance again

  // Used by the enemy
  void AddPending(Cutscene* cutscene);
  void MoveToAccepted(Cutscene* cutscene);
  void Remove(Cutscene* cutscene);
  void CapturePending();  // gives control to the waiting cutscenes without asking the AI
  void CancelPending();   // cancels the cutscenes that the AI has not accepted
  void ReleaseEnemy();    // removes the enemy from all cutscenes

private:
  using List = std::vector<VWeakPtr<Cutscene>>;

  Enemy& m_Enemy;
  List m_Pending;
  List m_Accepted;
};

// Data shared by an enemy and its AI.
struct EnemyAIData
{
  explicit EnemyAIData(Enemy& enemy) : cutsceneLinks(enemy) {}

  hkvVec3 guardPosition;             // position of the guard post
  hkvVec3 guardDirection;            // viewing direction at the guard post
  bool isDefensePoint = false;       // the enemy defends the guard post in combat, too
  VSmartPtr<VisPath_cl> patrolPath;  // null while a guard point suspends the patrol
  VWeakPtr<Weapon> weapon;
  const WeaponDef* spitWeaponDef = nullptr;
  EnemyMoveState moveState = kEnemyMoveState_None;
  float remainingPathLength = 0.0f;  // length left of the current move; 0 if there is none
  EnemyCutsceneLinks cutsceneLinks;
};
