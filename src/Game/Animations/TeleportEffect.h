#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <array>

class GrannyEntity;
class JobChain;
class VSoundObject;
class VisBaseEntity_cl;
class VisParticleEffectFile_cl;
class VisParticleEffect_cl;
class VisParticleGravityPoint_cl;

enum class TeleportPhase
{
  Vanishing = 0,
  Gone = 1,  // hidden, flying as a ragdoll
  Appearing = 2,
  Done = 3
};

// Stages a teleport: the character dissolves into particles that its limbs pull along, flies unseen, and forms again.
// The effect's owner moves the character between StartVanish and StartAppear.
class TeleportEffect : public IVisCallbackHandler_cl
{
public:
  // The particles start on the surface of the mesh source.
  TeleportEffect(VisBaseEntity_cl* owner, VisBaseEntity_cl* meshSource, bool cameraShake);
  ~TeleportEffect() override;
  static void ReleaseSharedResources();  // at shutdown

  // Both may be called in any phase
  void StartVanish(float elapsed = 0.0f);  // seconds for which it has gone on already, in a saved game
  void StartAppear();
  void Stop();    // aborts the teleport; the caller shows an owner that is hidden already
  void Reset();   // ignores the end of the running fade
  void Update();  // once a frame; without it there is no pull of the limbs, no flight effect and no spin
  TeleportPhase GetPhase() const { return m_Phase; }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  static constexpr size_t kAffectorCount = 8;

  VSmartPtr<JobChain> StartFade(bool fadeOut, float duration);
  void SetRagdollEnabled(bool enabled) const;
  void SetOwnerVisible(bool visible);
  void StopVanishSound();

  // Particles
  VisParticleEffect_cl* CreateParticles(VisParticleEffectFile_cl* file) const;
  void CreateAppearParticles();
  const GrannyEntity* GetEmittingCharacter() const;  // or null
  void UpdateAffectors(float seconds);
  void UpdateAppearTime(float seconds);
  void UpdateFlightDelay(float seconds);
  void SpinRagdoll(float seconds) const;

  VWeakPtr<VisBaseEntity_cl> m_Owner;
  VWeakPtr<VisBaseEntity_cl> m_MeshSource;
  bool m_CameraShake;

  TeleportPhase m_Phase = TeleportPhase::Done;
  float m_TrailTime = 0.0f;    // seconds until the limbs pull evenly
  float m_FlightDelay = 0.0f;  // seconds until the flight effect starts
  float m_AppearTime = -1.0f;  // seconds until the flight effect ends; below 0 it has ended
  bool m_AppearSpawned = false;
  bool m_IsOwnerHidden = false;  // by this effect; it stays so when a new vanish starts

  std::array<VSmartPtr<VisParticleGravityPoint_cl>, kAffectorCount> m_Affectors;  // one at each limb
  VSmartPtr<VisParticleEffect_cl> m_VanishEffect;
  VSmartPtr<VisParticleEffect_cl> m_FlightEffect;
  VSmartPtr<VisParticleEffect_cl> m_AppearEffect;
  VSmartPtr<VisParticleEffect_cl> m_AppearSilentEffect;
  VSmartPtr<JobChain> m_VanishJobs;
  VSmartPtr<JobChain> m_AppearJobs;
  VSmartPtr<VSoundObject> m_VanishSound;
};
