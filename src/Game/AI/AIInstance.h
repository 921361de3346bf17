#pragma once

#include "Game/AI/AIActionMgr.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Senses/JunctionDetector.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/AI/World/KnownCorpses.h"
#include "Game/AI/World/Queries/NavMeshBlacklist.h"

class AIAsyncJob_CheckLineOfFireToThreat;
struct vPhysXContactReport;

// The AI of one guard. It owns the guard's private data and updates once a frame: first perception, then the behaviour
// tree, then the actions. Main thread only.
class AIInstance final : public IAIInstance, public AIObject
{
public:
  // Life
  AIInstance(Enemy& enemy, EnemyAIData& enemyData);
  ~AIInstance() override;
  void EngineInitFunction(EnemyCharacterSetup& setup, const char* subID) override;
  void EngineMessageFunction(int id, intptr_t paramA) override;
  void ChangeZone(ZoneResource* zone) override;
  void Update() override;

  // State
  const AIContext& GetContext() const override { return m_Context; }
  AIContext& GetContext() { return m_Context; }
  const AIEnemyOwnerView& GetOwnerView() const override { return m_OwnerView; }
  bool HasBeenSuspicious() const override { return m_TouchedStates[kAIStateType_Suspicious]; }
  bool HasBeenFullyAware() const override { return m_HasBeenFullyAware; }
  bool HasBeenHostile() const override { return m_TouchedStates[kAIStateType_Hostile]; }
  bool IsSuspicious() const override { return m_Knowledge.state.type == kAIStateType_Suspicious; }
  bool IsFullyAware() const override { return m_Knowledge.avatarAwareness == 1.0f; }
  bool IsHostile() const override { return m_Knowledge.state.type == kAIStateType_Hostile; }
  bool HasNewerThreatPerception() const override;
  bool WasLureEventChecked() const override { return m_Knowledge.checkedConditions[1]; }
  bool CanBeConfused() const override { return m_BehaviorTree.KnowsConfusion(); }

  // Called by others
  void morvikStomp(const GameConstants::Stomp& stomp) override;
  void AbortForCutscene() override;
  // Runs instead of the behaviour tree.
  void SetTestAction(std::unique_ptr<AIAction> action) { m_TestAction = std::move(action); }

  // Debugging
  void AddDebugMessage(const char* text, VColorRef color, float seconds) override;
  bool GetViewCone(float& angleX, float& angleY, float& distance, float& distanceNear,
                   float& full360Radius) const override;
  void PrintDetails() const;  // writes to the console
  static const AIVector<AIInstance*>& GetAll();
  static AIInstance* Find(const VString& debugID);  // may be null

private:
  // A touch by the avatar. The guard reacts to it after a short delay.
  struct AIAvatarBump
  {
    hkvVec3 position;
    float time = 0.0f;  // time of the touch, on the zone's clock
    bool isPending = false;
    bool isDraining = false;  // true while the avatar is drinking from the guard
  };

  // Setting up
  void ApplyCharacterDef(EnemyCharacterSetup& setup, const char* subID);
  void CollectSniperPoints();
  void EnterZone(const ZoneResource* zone);
  void LeaveZone();

  // Steps of an update
  void WarnAboutMissingZone() const;
  void UpdateTestAction();
  void Think();
  void LetGoOfSavedMove();
  void ForgetLastFrame();
  void UpdateAvatarBump();
  void Perceive();
  void UpdateThreat();
  void UpdateLineOfFire(bool isActive);
  void StartLineOfFireJob();
  void UpdateOwnerView();
  void Decide();
  void UpdateState();
  void UpdateVoice();
  void UpdateAiming();
  void UpdateMood();
  void UpdateMark();
  void LetGo();

  // Messages
  void EnableSensorModification(const std::string& name);
  void NoticeTouch(const vPhysXContactReport& report);

  // Saved games (AIInstanceSavedState.cpp)
  void BeginAfresh();
  void ResetKnowledge();
  void Save();
  void Load();
  bool Serialize();
  void SerializeAvatarBump();
  void SerializeOwnerView();
  void SerializeKnowledge();
  void SerializeAiming();
  void SerializeMovement();
  void SerializeThreat();
  void SerializeStimuli();
  void SerializeSniperPointsAndGrenades();
  void SerializeSearch();

  // Debug displays (AIInstanceDisplays.cpp)
  void AddTextLines();
  void DrawShapes() const;

  AIContext m_Context;
  AIEnemyOwnerView m_OwnerView;
  bool m_IsInitialised = false;
  bool m_WasActive = false;       // whether the guard was active in the last update
  bool m_HasBegunAfresh = false;  // set after loading a move without the behaviour tree that had started it
  int m_LastUpdateFrame = 0;
  float m_PreviousAwareness = 0.0f;                  // awareness of the avatar before this frame's perception
  bool m_TouchedStates[kAICount<AIStateType>] = {};  // states in which the guard has ever been
  bool m_HasBeenFullyAware = false;
  AIAvatarBump m_AvatarBump;

  // The parts of the AI. They access each other through the context.
  AIKnowledge m_Knowledge;
  AIKnownCorpseList m_KnownCorpses;
  AINavMeshBlacklist m_NavMeshBlacklist;
  AIDebugMessageList m_DebugMessages{m_Context};
  AIExpectedWeaponState m_WeaponState;
  AIActionMgr m_ActionMgr{m_Context};
  AISensor m_Sensor{m_Context};
  AIJunctionDetector m_JunctionDetector{m_Context};
  AIBehaviorTree m_BehaviorTree{m_Context};
  std::unique_ptr<AIAction> m_TestAction;  // set by a console command
  XaitJobPtr<AIAsyncJob_CheckLineOfFireToThreat> m_LineOfFireJob;
};
