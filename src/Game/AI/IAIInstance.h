#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/App/GameConstants.h"

class ZoneResource;
struct AIContext;
struct EnemyCharacterSetup;

// What the AI tells its enemy in each frame: where to point the weapon, and at whom.
struct AIEnemyOwnerView
{
  hkvVec3 lookAtPosition;
  bool isLookAtValid = false;
  VWeakPtr<VisBaseEntity_cl> targetEntity;  // null unless the guard is fully aware of the target
  hkvVec3 eyePosition;
};

// Interface of a guard's AI for the rest of the game.
class IAIInstance
{
public:
  virtual ~IAIInstance() = default;
  virtual const AIContext& GetContext() const = 0;
  virtual const AIEnemyOwnerView& GetOwnerView() const = 0;

  // Called by the enemy that owns the AI
  virtual void EngineInitFunction(EnemyCharacterSetup& setup, const char* subID) = 0;
  virtual void EngineMessageFunction(int id, intptr_t paramA) = 0;
  virtual void Update() = 0;  // called once a frame
  virtual void ChangeZone(ZoneResource* zone) = 0;

  // How alarmed the guard is. The first three never become false again.
  virtual bool HasBeenSuspicious() const = 0;
  virtual bool HasBeenFullyAware() const = 0;
  virtual bool HasBeenHostile() const = 0;
  virtual bool IsSuspicious() const = 0;
  virtual bool IsFullyAware() const = 0;
  virtual bool IsHostile() const = 0;
  // The guard has perceived the threat more recently than its zone knows.
  virtual bool HasNewerThreatPerception() const = 0;
  // A lure would attract the guard: its tree has tested for lures in the last update.
  virtual bool WasLureEventChecked() const = 0;

  virtual bool CanBeConfused() const = 0;  // the behaviour tree has a branch for a confused guard

  virtual void morvikStomp(const GameConstants::Stomp& stomp) = 0;  // hurts and stuns the avatar if it is near
  virtual void AbortForCutscene() = 0;  // aborts the guard's actions and restarts its behaviour tree

  // Debugging
  virtual void AddDebugMessage(const char* text, VColorRef color, float seconds) = 0;
  // Returns angles in degrees. False if the guard has no view cone.
  virtual bool GetViewCone(float& angleX, float& angleY, float& distance, float& distanceNear,
                           float& full360Radius) const = 0;
};
