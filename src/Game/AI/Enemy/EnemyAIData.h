#pragma once

#include "Engine/Scene/Path.h"

#include <vector>

class AIInstance;
class Cutscene;
class Enemy;
class Weapon;
class WeaponDef;

// The last event of the enemy's steerer.
enum EnemyMoveState : int32_t
{
  kEnemyMoveState_None = 0,
  kEnemyMoveState_Moving = 1,
  kEnemyMoveState_Arrived = 2,
  kEnemyMoveState_Stopped = 3
};

// The cutscenes that want to take control of an enemy. Its AI decides which of them it joins.
class EnemyCutsceneLinks
{
public:
  explicit EnemyCutsceneLinks(Enemy& enemy) : m_Enemy(enemy) {}

  // For the AI. A hook type is a value of BrainHookType.
  bool IsPendingEmpty() const;   // no cutscene waits
  bool IsAcceptedEmpty() const;  // no cutscene controls the enemy
  bool HasPendingCutscene(int hookType) const;
  bool AcceptCutscene(int hookType);  // all that wait with that hook; false when there was none
  void CancelAcceptedCutscenes();
  void AskAgain();  // those that control the enemy wait for the AI once more

  // For the enemy
  void AddPending(Cutscene* cutscene);
  void MoveToAccepted(Cutscene* cutscene);
  void Remove(Cutscene* cutscene);
  void CapturePending();  // without asking the AI
  void CancelPending();   // the AI has not accepted them
  void ReleaseEnemy();    // from all cutscenes

private:
  using List = std::vector<VWeakPtr<Cutscene>>;

  Enemy& m_Enemy;
  List m_Pending;
  List m_Accepted;
};

// What an enemy shares with its AI.
struct EnemyAIData
{
  explicit EnemyAIData(Enemy& enemy) : cutsceneLinks(enemy) {}

  hkvVec3 guardPosition;             // where it stands guard
  hkvVec3 guardDirection;            // and looks
  bool isDefensePoint = false;       // it defends the guard position in combat, too
  VSmartPtr<VisPath_cl> patrolPath;  // null while a guard point is in force
  VWeakPtr<Weapon> weapon;
  const WeaponDef* spitWeaponDef = nullptr;
  EnemyMoveState moveState = kEnemyMoveState_None;
  float remainingPathLength = 0.0f;  // of the running move; 0 without one
  EnemyCutsceneLinks cutsceneLinks;
};
