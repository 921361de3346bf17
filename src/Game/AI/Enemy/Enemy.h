#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Enemy/EnemyFlashlight.h"
#include "Game/AI/Enemy/EnergyPacks.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameConstants.h"

#include <memory>

class AIStimulusWrapperSet;
class Cutscene;
class EnemyViewCone;
class Grenade;
class IAIInstance;
class JobChain;
class VisParticleEffectFile_cl;
class VisParticleEffect_cl;
class VisPath_cl;
class Weapon;
class ZoneResource;
class EnemyCutsceneLinks;
struct EnemyAIData;
class GrenadeDef;
struct ShotRequest;
struct ShotTarget;
struct vPhysXContactReport;

enum EnemyState : int32_t
{
  kEnemyState_Normal = 0,
  kEnemyState_Dead = 1,         // for good
  kEnemyState_Deactivated = 2,  // without brain: hidden, or shown as an extra
  kEnemyState_Confused = 3
};

// The mark above an enemy's head.
enum class AIStateEffect : int32_t
{
  Suspicious = 0,
  Aware = 1,
  None = 2
};

// What an enemy's character definition gives it.
struct EnemyCharacterSetup
{
  VString weaponDef;
  VString spitWeaponDef;
  int hitPoints = 1;
  VString animSet;
  AICharacterType characterType = kAICharacterType_Default;
  VString footStepPrefix;
};

// A guard, or anybody else in the level who is not the player. Its AI instance decides what it does; its character
// definition says what it carries and how it behaves. Level scripts take it over through cutscenes. Main thread only.
class Enemy : public GrannyEntity
{
  V_DECLARE_CLASS

public:
  // Life (Enemy.cpp, EnemySavedState.cpp)
  Enemy();
  ~Enemy() override;
  static void BuildVariableList(VARIABLE_LIST& list);
  bool PrepareResources() override;
  bool ReleaseResources() override;
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Passes of a frame
  void PreThinkFunction() override;
  void ThinkFunction() override;

  // What it is to the character and its steerer
  bool IsEnemy() const override { return true; }
  void RestoreControllerGravity() override {}  // guards walk on the navigation mesh
  void AttachCharacterController() override;
  int GetRagdollCollisionGroup() const override;
  int GetControllerCollisionGroup() const override;
  void OnSteeringStopped() override;
  void OnSteeringArrived(const hkvVec3& destination) override;
  void OnSteeringStarted() override;

  // State
  EnemyState GetState() const { return m_State; }
  using GrannyEntity::GetState;  // those of its state machines
  bool IsActive() const { return m_State == kEnemyState_Normal || m_State == kEnemyState_Confused; }
  bool IsDeactivatedAndHidden() const { return m_State == kEnemyState_Deactivated && !IsVisible(); }
  bool IsCombatantType() const;  // one that fights
  bool IsUndead() const;         // a ghoul or a vampire
  AICharacterType GetCharacterType() const { return m_CharacterType; }
  IAIInstance* GetAI() const { return m_AIInstance.get(); }  // null until its resources are loaded
  EnemyAIData* GetAIData() const { return m_AIData.get(); }  // likewise
  void SetActive(bool active, bool withSteerer);
  void Deactivate();  // switches its brain off and hides it
  void ChangeZone(ZoneResource* zone);
  bool IsInHomeZone() const;  // where it came to life

  // Harm (EnemyHarm.cpp)
  // Pushes the body with the impulse, which may be unset, at the named ragdoll actor.
  void Kill(bool isCorpseNoticeable, const hkvVec3& impulse, const char* boneName);
  bool TakeBlow();  // costs one hit point; false for the last
  // After a blow it gets up and has time to act, before the next one.
  bool IsRecovering() const { return m_RecoveryTime > 0.0f; }
  void FadeOutBody(float seconds);  // once
  bool IsFadingOut() const { return m_FadeOutChain; }
  // 0 ends the confusion. staysInCutscene: cutscenes that hold him keep him although he is confused.
  void SetConfused(float seconds, bool abortedDrain, bool staysInCutscene = false);
  bool IsBrainConfused() const;  // his behaviour tree has to act on it: no cutscene keeps him
  bool CanBeConfused() const;    // a boss can't: he would go on as if nothing had happened
  void EndConfusion();
  float GetConfusionTime() const { return m_ConfusionTime; }          // seconds left
  bool WasDrainAborted() const { return m_IsAbortedDrainConfusion; }  // the last confusion comes from an aborted drain

  // Its post
  // With an unset position it guards the place where it stands, and patrols.
  void SetGuardPosition(const hkvVec3& position, const hkvVec3& direction, bool isDefensePoint);
  void UpdateBrainGuardPoints();
  void SetPatrolPath(VisPath_cl* path);  // or null

  // Cutscenes that want to take it over, and those that have
  void AttachCutscene(Cutscene* cutscene);
  void SetCutsceneFinished(Cutscene* cutscene);  // its AI has accepted the cutscene
  void DetachCutscene(Cutscene* cutscene);

  // Equipment (EnemyEquipment.cpp)
  void ShowEquipment(bool visible);                     // and the enemy itself
  Weapon* GetWeapon() const;                            // or null
  Grenade* ThrowGrenade(const GrenadeDef& definition);  // returns the one in its hand, or null
  Grenade* GetHeldGrenade() const { return m_HeldGrenade.Get(); }
  void StartGrenadeCurve(const hkvVec3& target);
  void DropHeldGrenade();  // when its throw is aborted
  void ForwardStomp(const GameConstants::Stomp& stomp);

  // Marks (EnemyEffects.cpp)
  void ShowAIStateEffect(AIStateEffect effect);  // for half a second

  // Properties
  int32_t m_BloodPoints = 1;  // left to be drunk
  int32_t m_MeleeCounterPercentage = 50;
  bool m_IsLastKillAllowed = true;
  bool m_IsSelectable = true;                // by the player
  bool m_IsReinforcementFutzi = false;       // wakes up when its zone turns hostile
  bool m_PreserveWeaponStateInIdle = false;  // a drawn weapon stays in its hand

  int32_t m_HitPoints = 1;  // as many blows kill it

  // Written by the player's attacks and skills
  bool m_WasConfusedWhenDrained = false;  // for the statistics
  bool m_VanishOnDeath = false;
  bool m_IsBeingKilled = false;

  bool m_IsBeaming = false;  // written by its AI; a blow would keep it where it is

  // Written by the selection manager
  int m_LastOcclusionFrame = 0;
  int m_VisibleFrameCount = 0;

protected:
  void OnDispose() override;

private:
  struct AIStateMark
  {
    VSmartPtr<VisParticleEffect_cl> effect;
    float scale = 0.0f;  // 0 to 1
  };

  // Enemy.cpp
  void AddMissingComponents();
  void ApplyCharacterDef();
  void ApplyTechLevelValues();
  void ReleaseAI();
  void UpdateAI(bool runsAI);
  void HoldStill(const EnemyCutsceneLinks& cutscenes);
  void UpdateUpperBodyLayer();
  void UpdateRemainingPathLength();

  // EnemySavedState.cpp
  void ExchangeSavedState();
  void ExchangeWeapon();
  void ExchangeGrenadeThrow();
  void ExchangePatrolPath();
  void ExchangeAIData();
  void PushDoor(const vPhysXContactReport& report) const;

  // EnemyHarm.cpp
  void ShutDown();
  void StartShortCircuitSound();  // of a walking armour; it goes on until the body has gone
  void Collapse(const hkvVec3& impulse, const char* boneName);
  void Vanish();
  void OnBodyFadedOut();
  void UpdateRecovery();
  void StartConfusionEffect();
  void UpdateConfusion();
  void UpdateCorpseStimuli();

  // EnemyEquipment.cpp
  void CreateWeapon(const VString& definitionName);
  void RemoveWeapon();
  ShotRequest* GetSpitShot();  // null for those who don't spit
  void FireSpitShot();
  void TakeGrenade(const GrenadeDef* definition);  // into the hand, for the throw that has begun; null: none
  void ReleaseGrenade();
  ShotTarget GetShotTarget() const;  // what its AI aims at
  void HandleAnimationEvent(const VString& name);
  void UpdateFlashlight();
  void CreateEnergyWeaponParts();
  void UpdateEnergyWeaponParts();

  // EnemyEffects.cpp
  hkvVec3 GetMarkPosition() const;
  void UpdateAIStateEffects();
  void FinishAIStateEffects();
  void DrawDebug();

  // State
  std::unique_ptr<EnemyAIData> m_AIData;  // outlives the AI
  std::unique_ptr<IAIInstance> m_AIInstance;
  std::unique_ptr<EnemyCharacterSetup> m_CharacterSetup;  // until InitFunction applies it
  std::unique_ptr<AIStimulusWrapperSet> m_CorpseStimuli;
  EnemyState m_State = kEnemyState_Normal;
  AICharacterType m_CharacterType = kAICharacterType_Default;
  VString m_CharacterDefSubID;
  VSmartPtr<VisPath_cl> m_PatrolPath;
  int m_HomeZoneIndex = -1;  // in the scene's list of zones; -1 for the main layer

  // Death and confusion
  bool m_IsCorpseNoticeable = true;
  VSmartPtr<VisParticleEffect_cl> m_DisappearEffect;
  VSoundObjectPtr m_KillSound;
  VSmartPtr<JobChain> m_FadeOutChain;
  float m_RecoveryTime = 0.0f;   // seconds left
  float m_ConfusionTime = 0.0f;  // seconds left
  bool m_IsAbortedDrainConfusion = false;
  bool m_StaysInCutscene = false;  // while he is confused
  VSmartPtr<VisParticleEffect_cl> m_ConfusionEffect;

  // Equipment
  std::unique_ptr<ShotRequest> m_SpitShot;  // see GetSpitShot
  VWeakPtr<Grenade> m_HeldGrenade;
  const GrenadeDef* m_ThrownGrenadeDef = nullptr;  // until the clip lets go of it
  GrenadeThrow m_GrenadeThrow;
  bool m_HasFlashlight = false;  // a property
  EnemyFlashlight m_Flashlight;
  EnergyPacks m_EnergyPacks;

  // Marks above its head
  AIStateMark m_SuspiciousMark;
  AIStateMark m_AwareMark;
  AIStateEffect m_AIStateEffect = AIStateEffect::None;
  float m_AIStateEffectTimer = 0.0f;          // seconds
  std::unique_ptr<EnemyViewCone> m_ViewCone;  // while it is shown
};

void RegisterEnemyConsole();
void RegisterEnemyDisplays();  // part of the above
