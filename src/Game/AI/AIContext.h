#pragma once

#include "Engine/Scene/TypedEngineObject.h"

class AIActionMgr;
class AIBehaviorTree;
class AIDebugMessageList;
class AIKnownCorpseList;
class AINavMeshBlacklist;
class AISensor;
class Enemy;
class VaelSteerer;
struct AICharacterDef;
struct AIKnowledge;
struct AIZoneContext;
struct EnemyAIData;

// What the weapon actions have last requested. The weapon's animation may lag behind.
struct AIExpectedWeaponState
{
  bool isPulled = false;
};

// The parts of a guard's AI, by which its senses, tree nodes, conditions, actions, requests and jobs reach one another.
// Only the zone and the steerer can be null once the guard is initialised.
struct AIContext
{
  int number = 0;  // unique in this run of the program; messages call the guard "AI #7"
  VString name;    // the guard's name in the scene
  Enemy* enemy = nullptr;
  EnemyAIData* enemyData = nullptr;
  VWeakPtr<VaelSteerer> steerer;
  const AICharacterDef* characterDef = nullptr;
  AIActionMgr* actionMgr = nullptr;
  AISensor* sensor = nullptr;
  AIKnowledge* knowledge = nullptr;
  AIZoneContext* zone = nullptr;  // null while the guard is outside every AI zone
  AIKnownCorpseList* knownCorpses = nullptr;
  AIBehaviorTree* behaviorTree = nullptr;
  AINavMeshBlacklist* navMeshBlacklist = nullptr;
  AIDebugMessageList* debugMessages = nullptr;
  AIExpectedWeaponState* weaponState = nullptr;
};
