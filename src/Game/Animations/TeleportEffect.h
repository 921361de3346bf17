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
  Gone = 1,  // hidden and moving as a ragdoll
  Appearing = 2,
  Done = 3
};

inline constexpr float kTeleportSpeed = 1500.0f;  // cm/s; also the speed of a dash into cover

// Shows a teleport: the character dissolves into particles that are pulled along by its limbs, moves invisibly, and
// appears again. The caller moves the character between StartVanish and StartAppear.
class TeleportEffect : public IVisCallbackHandler_cl
{
public:
  // The particles start on the surface of the mesh source.
  TeleportEffect(VisBaseEntity_cl* owner, VisBaseEntity_cl* meshSource, bool cameraShake);
  ~TeleportEffect() override;
  static void ReleaseSharedResources();  // called at shutdown

  // StartVanish and StartAppear may be called in any phase.
  void StartVanish(float elapsed = 0.0f);  // elapsed is the time in seconds that a saved game has played already
  void StartAppear();
  void ResumeFlight();  // for an owner that the effect had hidden before the game was saved
  void Stop();          // aborts the teleport; if the owner is hidden already, the caller must show it
  void Reset();         // ignores the end of the running fade
  void Update();  // must be called once a frame; moves the particles, starts the flight effect and spins the ragdoll
  TeleportPhase GetPhase() const { return m_Phase; }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  static constexpr size_t kAffectorCount = 8;

  VSmartPtr<JobChain> StartFade(bool fadeOut, float duration);
  void SetRagdollEnabled(bool enabled) const;
  void SetOwnerVisible(bool visible);
  VSmartPtr<VSoundObject> PlaySound(const char* event) const;
  void StopVanishSound();

  // Particles
  VisParticleEffect_cl* CreateParticles(VisParticleEffectFile_cl* file) const;
  void CreateAppearParticles();
  const GrannyEntity* GetEmittingCharacter() const;  // null if there is none
  void UpdateAffectors(float seconds);
  void UpdateAppearTime(float seconds);
  void UpdateFlightDelay(float seconds);
  void StartFlightEffect();
  void SpinRagdoll(float seconds) const;

  VWeakPtr<VisBaseEntity_cl> m_Owner;
  VWeakPtr<VisBaseEntity_cl> m_MeshSource;
  bool m_CameraShake;

  TeleportPhase m_Phase = TeleportPhase::Done;
  float m_TrailTime = 0.0f;    // seconds until the limbs pull evenly
  float m_FlightDelay = 0.0f;  // seconds until the flight effect starts
  float m_AppearTime = -1.0f;  // seconds until the flight effect ends; negative after its end
  bool m_AppearSpawned = false;
  bool m_IsOwnerHidden = false;  // this effect has hidden the owner; stays set when a new vanishing starts

  std::array<VSmartPtr<VisParticleGravityPoint_cl>, kAffectorCount> m_Affectors;  // one at each limb
  VSmartPtr<VisParticleEffect_cl> m_VanishEffect;
  VSmartPtr<VisParticleEffect_cl> m_FlightEffect;
  VSmartPtr<VisParticleEffect_cl> m_AppearEffect;
  VSmartPtr<VisParticleEffect_cl> m_AppearSilentEffect;
  VSmartPtr<JobChain> m_VanishJobs;
  VSmartPtr<JobChain> m_AppearJobs;
  VSmartPtr<VSoundObject> m_VanishSound;
};
