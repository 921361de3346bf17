#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/App/GameConstants.h"

class ZoneResource;
struct AIContext;
struct EnemyCharacterSetup;

// What an enemy takes from its AI in each frame: where it points its weapon, and at whom.
struct AIEnemyOwnerView
{
  hkvVec3 lookAtPosition;
  bool isLookAtValid = false;
  VWeakPtr<VisBaseEntity_cl> targetEntity;  // only while the guard is fully aware of it
  hkvVec3 eyePosition;
};

// The mind of a guard, as the rest of the game sees it.
class IAIInstance
{
public:
  virtual ~IAIInstance() = default;
  virtual const AIContext& GetContext() const = 0;
  virtual const AIEnemyOwnerView& GetOwnerView() const = 0;

  // Called by its enemy
  virtual void EngineInitFunction(EnemyCharacterSetup& setup, const char* subID) = 0;  // only the first call counts
  virtual void EngineMessageFunction(int id, intptr_t paramA) = 0;
  virtual void Update() = 0;  // once a frame
  virtual void ChangeZone(ZoneResource* zone) = 0;

  // Its alarm. The first three never become false again.
  virtual bool HasBeenSuspicious() const = 0;
  virtual bool HasBeenFullyAware() const = 0;
  virtual bool HasBeenHostile() const = 0;
  virtual bool IsSuspicious() const = 0;
  virtual bool IsFullyAware() const = 0;
  virtual bool IsHostile() const = 0;
  virtual bool HasNewerThreatPerception() const = 0;  // than its zone
  virtual bool WasLureEventChecked() const = 0;       // in its last update: a lure would attract it

  virtual bool CanBeConfused() const = 0;  // its behaviour tree knows what to do then

  virtual void morvikStomp(const GameConstants::Stomp& stomp) = 0;  // hurts and stuns an avatar that is near
  virtual void AbortForCutscene() = 0;                              // what it is doing; it decides anew

  // Debugging
  virtual void AddDebugMessage(const char* text, VColorRef color, float seconds) = 0;
  // Angles in degrees. False without a view cone.
  virtual bool GetViewCone(float& angleX, float& angleY, float& distance, float& distanceNear,
                           float& full360Radius) const = 0;
};
