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
  kEnemyState_Dead = 1,         // can't be revived
  kEnemyState_Deactivated = 2,  // has no AI; either hidden or a visible extra
  kEnemyState_Confused = 3
};

// The mark above an enemy's head.
enum class AIStateEffect : int32_t
{
  Suspicious = 0,
  Aware = 1,
  None = 2
};

// The part of a character definition that the enemy itself applies.
struct EnemyCharacterSetup
{
  VString weaponDef;
  VString spitWeaponDef;
  int hitPoints = 1;
  VString animSet;
  AICharacterType characterType = kAICharacterType_Default;
  VString footStepPrefix;
};

// A guard or any other character of the level except the avatar. Its AI instance decides what it does, its character
// definition determines equipment and behaviour, and level scripts control it through cutscenes. Main thread only.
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

  // Overrides for the character and its steerer
  bool IsEnemy() const override { return true; }
  void RestoreControllerGravity() override {}  // not needed, because guards walk on the navigation mesh
  void AttachCharacterController() override;
  int GetRagdollCollisionGroup() const override;
  int GetControllerCollisionGroup() const override;
  VampireVisionKind GetVampireVisionHighlight() const override;
  void OnSteeringStopped() override;
  void OnSteeringArrived(const hkvVec3& destination) override;
  void OnSteeringStarted() override;

  // State
  EnemyState GetState() const { return m_State; }
  using GrannyEntity::GetState;  // returns a state of the state machines
  bool IsActive() const { return m_State == kEnemyState_Normal || m_State == kEnemyState_Confused; }
  bool IsDeactivatedAndHidden() const { return m_State == kEnemyState_Deactivated && !IsVisible(); }
  bool IsCombatantType() const;  // true for characters that fight
  bool IsBoss() const;           // true for active fighters whom nothing confuses
  // True while the player can neither attack the enemy nor drag him: he is invisible, vanishes, or has just been
  // struck.
  bool IsUntouchable() const;
  // True for an active fighter whom the player can attack now.
  bool IsOpponent() const { return IsActive() && IsCombatantType() && !IsUntouchable(); }
  bool IsUndead() const;  // true for ghouls and vampires
  // True for heavy armours, which don't fall when they are struck or beaten.
  bool StaysOnFeet() const { return m_CharacterType == kAICharacterType_M17Heavy; }
  AICharacterType GetCharacterType() const { return m_CharacterType; }
  IAIInstance* GetAI() const { return m_AIInstance.get(); }  // null until the enemy's resources are loaded
  EnemyAIData* GetAIData() const { return m_AIData.get(); }  // null until the enemy's resources are loaded
  void SetActive(bool active, bool withSteerer);
  void Deactivate();  // disables the AI and hides the enemy
  void ChangeZone(ZoneResource* zone);
  bool IsInHomeZone() const;  // whether the enemy is in the zone where it was created

  // Harm (EnemyHarm.cpp)
  // The impulse acts on the named ragdoll actor. It may be unset.
  void Kill(bool isCorpseNoticeable, const hkvVec3& impulse, const char* boneName);
  bool TakeBlow();   // takes one hit point, and lays the enemy down; returns false if none is left
  void BreakFree();  // from a drain: a boss, whom it doesn't confuse, acts before he can be attacked again
  // True from a blow until a short time after its takedown. The enemy can't be attacked again, but may act.
  bool IsRecovering() const { return m_RecoveryTime > 0.0f; }
  void GetUp();  // ends what a takedown has done to its survivor, who also takes his weapon again, unless he is dazed
  void FadeOutBody(float seconds);  // does nothing if the body is fading out already
  bool IsFadingOut() const { return m_FadeOutChain; }
  void SetConfused(float seconds, bool abortedDrain);  // 0 seconds end the confusion
  bool CanBeConfused() const;                          // false for bosses, whose behaviour trees have no reaction to it
  void EndConfusion();
  float GetConfusionTime() const { return m_ConfusionTime; }  // in seconds
  // Whether the last confusion came from an aborted drain.
  bool WasDrainAborted() const { return m_IsAbortedDrainConfusion; }

  // Guard post
  // If the position is unset, the enemy guards its current position and patrols.
  void SetGuardPosition(const hkvVec3& position, const hkvVec3& direction, bool isDefensePoint);
  void UpdateBrainGuardPoints();
  void SetPatrolPath(VisPath_cl* path);  // null for no patrol

  // Cutscenes that control the enemy or want to
  void AttachCutscene(Cutscene* cutscene);
  void YieldTo(Cutscene& takedown);              // begins it at once; the AI can't refuse, and joins in its next update
  void SetCutsceneFinished(Cutscene* cutscene);  // called when the enemy's AI has accepted the cutscene
  void DetachCutscene(Cutscene* cutscene);

  // Equipment (EnemyEquipment.cpp)
  void ShowEquipment(bool visible);                     // shows or hides the enemy, too
  Weapon* GetWeapon() const;                            // may be null
  Grenade* ThrowGrenade(const GrenadeDef& definition);  // returns the grenade in the enemy's hand, or null
  Grenade* GetHeldGrenade() const { return m_HeldGrenade.Get(); }
  void StartGrenadeCurve(const hkvVec3& target);
  void DropHeldGrenade();  // call this when the throw is aborted
  void ForwardStomp(const GameConstants::Stomp& stomp);

  // Marks (EnemyEffects.cpp)
  void ShowAIStateEffect(AIStateEffect effect);  // shows the mark for half a second

  // Properties
  int32_t m_BloodPoints = 1;  // how many the player can still drink
  int32_t m_MeleeCounterPercentage = 50;
  bool m_IsLastKillAllowed = true;
  bool m_IsSelectable = true;                // whether the player can select the enemy
  bool m_IsReinforcementFutzi = false;       // the enemy is activated when its zone becomes hostile
  bool m_PreserveWeaponStateInIdle = false;  // a drawn weapon stays in the hand when idle

  int32_t m_HitPoints = 1;  // number of blows that kill the enemy

  // Written by the player's attacks and skills
  bool m_WasConfusedWhenDrained = false;  // counts for an achievement
  bool m_VanishOnDeath = false;
  bool m_IsBeingKilled = false;

  bool m_IsBeaming = false;  // written by the AI; the enemy can't be selected meanwhile

  // Written by the selection manager
  int m_LastOcclusionFrame = 0;
  float m_VisibleTime = 0.0f;  // seconds

protected:
  void OnDispose() override;
  hkvVec3 GetMuzzleOffset() const override;

private:
  struct AIStateMark
  {
    VSmartPtr<VisParticleEffect_cl> effect;
    float scale = 0.0f;  // from 0 to 1
  };

  // Enemy.cpp
  void AddMissingComponents();
  void ApplyCharacterDef();
  void ApplyTechLevelValues();
  void ReleaseAI();
  void UpdateAI(bool runsAI);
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
  void StartShortCircuitSound();  // sound of a destroyed armour; it plays until the body has disappeared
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
  void PickWeaponUp();         // does nothing if the weapon is in the enemy's hand
  ShotRequest* GetSpitShot();  // null if the enemy can't spit
  void FireSpitShot();
  void TakeGrenade(const GrenadeDef* definition);  // puts the thrown grenade into the hand; null puts none
  void ReleaseGrenade();
  ShotTarget GetShotTarget() const;  // returns what the AI aims at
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
  std::unique_ptr<EnemyCharacterSetup> m_CharacterSetup;  // null once InitFunction has applied it
  std::unique_ptr<AIStimulusWrapperSet> m_CorpseStimuli;
  EnemyState m_State = kEnemyState_Normal;
  AICharacterType m_CharacterType = kAICharacterType_Default;
  VString m_CharacterDefSubID;
  VSmartPtr<VisPath_cl> m_PatrolPath;
  int m_HomeZoneIndex = -1;  // index in the scene's list of zones; -1 for the main layer

  // Death and confusion
  bool m_IsCorpseNoticeable = true;
  VSmartPtr<VisParticleEffect_cl> m_DisappearEffect;
  VSoundObjectPtr m_KillSound;
  VSmartPtr<JobChain> m_FadeOutChain;
  static constexpr float kTimeToAct = 0.5f;  // after a takedown, in which his behaviour tree may act
  float m_RecoveryTime = 0.0f;               // in seconds
  float m_ConfusionTime = 0.0f;              // in seconds
  bool m_IsAbortedDrainConfusion = false;
  VSmartPtr<VisParticleEffect_cl> m_ConfusionEffect;

  // Equipment
  std::unique_ptr<ShotRequest> m_SpitShot;  // created by GetSpitShot
  VWeakPtr<Grenade> m_HeldGrenade;
  const GrenadeDef* m_ThrownGrenadeDef = nullptr;  // null once the grenade or spit has left the enemy
  GrenadeThrow m_GrenadeThrow;
  bool m_HasFlashlight = false;  // set by designers
  EnemyFlashlight m_Flashlight;
  EnergyPacks m_EnergyPacks;

  // Marks above the head
  AIStateMark m_SuspiciousMark;
  AIStateMark m_AwareMark;
  AIStateEffect m_AIStateEffect = AIStateEffect::None;
  float m_AIStateEffectTimer = 0.0f;          // in seconds
  std::unique_ptr<EnemyViewCone> m_ViewCone;  // null unless it is shown
};

void RegisterEnemyConsole();
void RegisterEnemyDisplays();  // called by RegisterEnemyConsole
