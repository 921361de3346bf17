/*
 * Drives a teleport through its phases with fades, particles, sounds, a ragdoll and camera shakes.
 * StartVanish and StartAppear each queue a fade that ends in a notification, and OnHandleCallback
 * answers it by moving the phase on to Gone or Done. Between these events Update counts down the
 * timers, moves the gravity points to the limbs and spins the hidden ragdoll. The particle files
 * are shared by all effects, while the timers, running effects and job chains belong to one
 * object. Either start may interrupt the other, so both first dispose of the job chains that are
 * still there.
 */
#include "Game/Animations/TeleportEffect.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Entities/Components/ProxyMeshComponent.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
constexpr float kTeleportFadeTime = 0.5f;  // seconds, like the next three
constexpr float kTrailTime = 0.8f;
// Must stay below kTeleportFadeTime, because Update counts this delay down only while the phase is
// Vanishing, and the end of the fade ends that phase.
constexpr float kFlightDelay = 0.4f;
constexpr float kAppearTime = 0.1f;
constexpr hkvVec3 kFlightSpin{18.0f, 24.0f, 6.0f};  // radians a second

// Entry i drives m_Affectors[i], so there must be kAffectorCount entries. Their order decides
// which limbs pull first, see UpdateAffectors.
constexpr BoneIndices kAffectorBones[] = {BONE_RIGHT_LEG, BONE_LEFT_LEG,   BONE_RIGHT_FOOT, BONE_LEFT_FOOT,
                                          BONE_LEFT_HAND, BONE_RIGHT_HAND, BONE_LEFT_ARM,   BONE_RIGHT_ARM};

struct SharedParticles
{
  const char* fileName;
  VSmartPtr<VisParticleEffectFile_cl> file = nullptr;
};
SharedParticles g_VanishParticles{"particles/part_vanisheffect.xml"};
SharedParticles g_AppearParticles{"particles/part_appeareffect.xml"};
SharedParticles g_SilentAppearParticles{"particles/part_appeareffectsilent.xml"};
SharedParticles g_FlightParticles{"particles/part_teleportflight.xml"};
SharedParticles g_TrailParticles{"particles/TeleportTrailEffect.xml"};  // held only to keep the file loaded
constexpr SharedParticles* kSharedParticles[] = {&g_VanishParticles, &g_AppearParticles, &g_SilentAppearParticles,
                                                 &g_FlightParticles, &g_TrailParticles};

bool IsAppearSilent()
{
  return GetGameGlobals()->IsFlagSet("skill_shadow_leap_3");
}

// Returns the acceleration in cm/s²: weak while the body dissolves, then a short strong pull.
float GetLimbPull(float trailTime)
{
  // With 0.8 s left the formula gives -14950, which is raised to 10. The pull leaves 10 at about
  // 0.202 s, is 50 at 0.2 s and reaches the limit of 500 at 0.182 s. Once the time is used up it
  // drops to a steady 200.
  return trailTime > 0.0f ? std::clamp(((0.2f - trailTime) * 500.0f + 1.0f) * 50.0f, 10.0f, 500.0f) : 200.0f;
}

GrannyEntity* AsCharacter(const VWeakPtr<VisBaseEntity_cl>& entity)
{
  return VCast<GrannyEntity>(entity.Get());
}

ProxyMeshComponent* FindProxyMesh(VisBaseEntity_cl* character)
{
  return character ? character->FindComponent<ProxyMeshComponent>() : nullptr;
}

// A character with a proxy mesh is replaced by its proxy, so that the particles start on that
// mesh. Any other source is returned as it is, null included.
VisBaseEntity_cl* GetEmitter(VisBaseEntity_cl* meshSource)
{
  const ProxyMeshComponent* proxyMesh = FindProxyMesh(meshSource);
  return proxyMesh ? proxyMesh->GetProxy() : meshSource;
}
}

// Life

TeleportEffect::TeleportEffect(VisBaseEntity_cl* owner, VisBaseEntity_cl* meshSource, bool cameraShake)
    : m_Owner(owner),
      m_MeshSource(GetEmitter(meshSource)),
      m_CameraShake(cameraShake)
{
  // Only missing files are loaded, so later effects share those of the first, and an effect built
  // after ReleaseSharedResources loads them again.
  for (SharedParticles* particles : kSharedParticles)
    if (!particles->file)
      particles->file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(particles->fileName);
  for (VSmartPtr<VisParticleGravityPoint_cl>& affector : m_Affectors)
    affector = new VisParticleGravityPoint_cl(40.0f, 50.0f);
}

TeleportEffect::~TeleportEffect()
{
  if (m_FlightEffect)
    m_FlightEffect->SetFinished();  // otherwise the effect would emit particles for ever
  StopVanishSound();
}

void TeleportEffect::ReleaseSharedResources()
{
  for (SharedParticles* particles : kSharedParticles)
    particles->file = nullptr;
}

// Phases

static void ShakePlayerCamera(float milliseconds, float rumbleFactor)
{
  VaelGame::Get()->GetCameraManager().AddCameraShake({.axisSpeeds = {1, 1, 1},
                                                      .axisLimits = {3, 3, 3},
                                                      .rollSpeed = 3.0f,
                                                      .duration = milliseconds,
                                                      .pitchSpeed = 3.0f,
                                                      .rollLimit = 3.0f,
                                                      .pitchLimit = 3.0f,
                                                      .yawSpeed = 3.0f,
                                                      .yawLimit = 3.0f,
                                                      .isPlayerCameraOnly = true},
                                                     rumbleFactor);
}

void TeleportEffect::StartVanish(float elapsed)
{
  constexpr float kLeast = 0.01f;  // seconds
  // A saved game resumes with shorter timers: after 0.45 s, 0.35 s of trail time and 0.05 s of
  // fade are left, and the flight delay is raised from -0.05 s to kLeast. The trail time needs no
  // lower limit, since GetLimbPull accepts negative values.
  m_TrailTime = kTrailTime - elapsed;
  // A fade-in that is still running would report its end and set the phase to Done in the middle
  // of the vanishing.
  DisposeRefObject(m_AppearJobs);
  DisposeRefObject(m_VanishJobs);  // its end would hide the owner, possibly in the middle of the appearance
  m_Phase = TeleportPhase::Vanishing;

  m_VanishEffect = CreateParticles(g_VanishParticles.file);
  // Only the vanish particles are pulled by the limbs; the flight and appear effects get no
  // affectors.
  if (m_VanishEffect)
    for (VisParticleGravityPoint_cl* affector : m_Affectors)
      m_VanishEffect->AddConstraint(affector);
  m_VanishJobs = StartFade(true, std::max(kTeleportFadeTime - elapsed, kLeast));
  // The delay must start above 0, because UpdateFlightDelay takes 0 or less as already over and
  // would never start the flight effect.
  m_FlightDelay = std::max(kFlightDelay - elapsed, kLeast);
  if (m_CameraShake)
    ShakePlayerCamera(1000.0f, 0.0f);
  m_VanishSound = PlaySound("vael/sfx/character/teleport_new");
}

void TeleportEffect::StartAppear()
{
  // Lets CreateAppearParticles run once more for this appearance.
  m_AppearSpawned = false;
  DisposeRefObject(m_VanishJobs);
  DisposeRefObject(m_AppearJobs);
  if (m_Owner)
    m_Owner->ReComputeVisibility();
  if (VaelBaseEntity* owner = VCast<VaelBaseEntity>(m_Owner.Get()))
    owner->m_IsAlwaysVisible = false;
  SetRagdollEnabled(false);
  // If the vanishing was interrupted before its fade ended, the owner was never hidden here and
  // needs no change.
  if (m_IsOwnerHidden)
    SetOwnerVisible(true);

  m_Phase = TeleportPhase::Appearing;
  // Starts the countdown in UpdateAppearTime, which also creates the avatar's particles and then
  // ends the flight effect.
  m_AppearTime = kAppearTime;
  m_AppearJobs = StartFade(false, kTeleportFadeTime);
  if (m_CameraShake)
    ShakePlayerCamera(500.0f, 1.0f);
  StopVanishSound();
  PlaySound(IsAppearSilent() ? "vael/sfx/character/teleport_appear_silent" : "vael/sfx/character/teleport_appear");
  if (m_Owner)
    m_Owner->SetScaling({1, 1, 1});

  // The avatar's particles are created in the next update, after his body has moved to its new place.
  const GrannyEntity* character = AsCharacter(m_Owner);
  // For other characters the later call from UpdateAppearTime then does nothing, because
  // m_AppearSpawned is set.
  if (!character || !character->IsAvatar())
    CreateAppearParticles();
}

void TeleportEffect::ResumeFlight()
{
  m_Phase = TeleportPhase::Gone;
  // Set without touching the owner, so that StartAppear or Stop knows that it has to show him.
  m_IsOwnerHidden = true;
  StartFlightEffect();
}

void TeleportEffect::Stop()
{
  // The chains go first, since the end of a fade-out would hide the owner again after the teleport
  // was aborted.
  DisposeRefObject(m_VanishJobs);
  DisposeRefObject(m_AppearJobs);
  m_Phase = TeleportPhase::Done;
  // The effects are ended before the owner is tested, so they stop even if he no longer exists.
  for (VisParticleEffect_cl* effect : {m_VanishEffect, m_AppearEffect, m_AppearSilentEffect, m_FlightEffect})
    if (effect)
      effect->SetFinished();
  SetRagdollEnabled(false);
  if (!m_Owner)
    return;
  m_Owner->SetScaling({1, 1, 1});
  m_Owner->SetOpacity(1.0f);  // a completed fade-out has left the opacity at 0
  // An owner hidden by this effect is shown again here; one that was hidden by other code stays
  // hidden.
  if (m_IsOwnerHidden)
    SetOwnerVisible(true);
}

void TeleportEffect::Reset()
{
  // The fade itself runs on and the phase keeps its value. The next StartFade registers the
  // callback again.
  g_Callbacks.OnJobNotification.DeregisterCallback(this);
}

// Queues a fade followed by a notification that carries the address of this effect, by which
// OnHandleCallback recognises its own fades. The caller keeps the chain, so that a later phase can
// dispose of it before it ends.
VSmartPtr<JobChain> TeleportEffect::StartFade(bool fadeOut, float duration)
{
  const VSmartPtr<JobChain> chain = new JobChain(CompositeJob::Attach(
      new EntityFadeJob(m_Owner.Get(), duration, fadeOut),
      new NotifyJob(fadeOut ? "FinishedFadeOut" : "FinishedFadeIn", reinterpret_cast<intptr_t>(this))));
  VaelGame::Get()->GetJobs().AddJob(chain);
  g_Callbacks.OnJobNotification.RegisterCallback(this);
  return chain;
}

void TeleportEffect::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const auto& event = *static_cast<NamedEventData*>(data);
  // All effects listen to the same callback, so the end of another effect's fade arrives here,
  // too.
  if (event.m_Value != reinterpret_cast<intptr_t>(this))
    return;
  if (event.m_Name == "FinishedFadeIn")
    m_Phase = TeleportPhase::Done;
  else if (event.m_Name == "FinishedFadeOut")
  {
    SetOwnerVisible(false);
    SetRagdollEnabled(true);
    m_Phase = TeleportPhase::Gone;
    // The vanish effect was attached to the mesh source. Detached, it stays where the body
    // dissolved while the caller moves the character away.
    if (m_VanishEffect)
      m_VanishEffect->DetachFromParent();
  }
}

void TeleportEffect::SetOwnerVisible(bool visible)
{
  m_IsOwnerHidden = !visible;
  // The qualified name calls the version of VaelBaseEntity even if the owner's class overrides
  // SetVisible. Entities of other classes are shown or hidden through all bits of their visibility
  // mask.
  if (VaelBaseEntity* owner = VCast<VaelBaseEntity>(m_Owner.Get()))
    owner->VaelBaseEntity::SetVisible(visible);
  else if (m_Owner)
    m_Owner->SetVisibleBitmask(visible ? ~0u : 0);
}

void TeleportEffect::SetRagdollEnabled(bool enabled) const
{
  if (GrannyEntity* character = AsCharacter(m_Owner))
    character->SetRagdollEnabled(enabled);
}

// The player hears from which side others vanish and appear.
VSoundObjectPtr TeleportEffect::PlaySound(const char* event) const
{
  const GrannyEntity* character = AsCharacter(m_Owner);
  const bool isAvatar = character && character->IsAvatar();
  // The avatar's own sounds, and those of a missing owner, are played without a position.
  return PlaySoundEvent(VSoundManager::GlobalManager(), m_Owner && !isAvatar ? &m_Owner->GetPosition() : nullptr,
                        event);
}

void TeleportEffect::StopVanishSound()
{
  if (VSoundInstance* sound = GetSoundInstance(m_VanishSound))
    sound->Stop();
  m_VanishSound = nullptr;
}

// Frame

void TeleportEffect::Update()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  // These two run in every phase: the trail time and the appear time end by their own values, not
  // by a change of phase.
  UpdateAffectors(seconds);
  UpdateAppearTime(seconds);
  if (m_Phase == TeleportPhase::Gone)
    SpinRagdoll(seconds);
  else if (m_Phase == TeleportPhase::Vanishing)
    UpdateFlightDelay(seconds);
}

// The constructor may have put a proxy in place of the character. The avatar's proxy is traced
// back to the avatar, whose bones are needed; any other source has to be a GrannyEntity itself.
const GrannyEntity* TeleportEffect::GetEmittingCharacter() const
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  const ProxyMeshComponent* proxyMesh = FindProxyMesh(avatar);
  return proxyMesh && m_MeshSource.Get() == proxyMesh->GetProxy() ? avatar : AsCharacter(m_MeshSource);
}

// Moves the affectors to the limbs. Each of them reduces the trail time, so the limbs begin to pull one after the
// other.
void TeleportEffect::UpdateAffectors(float seconds)
{
  const GrannyEntity* character = GetEmittingCharacter();
  hkvVec3 position;  // if a bone is missing, the values of the one before are used
  hkvQuat rotation;
  for (size_t i = 0; i < kAffectorCount; ++i)
  {
    if (character)
      character->GetBoneWorldPose(character->GetGrannyBone(kAffectorBones[i]), position, rotation);
    m_Affectors[i]->m_Position = position;
    // With 0.3 s left and a frame of 0.016 s, the seventh affector sees 0.204 s and pulls with 10,
    // while the eighth sees 0.188 s and pulls with 350. The later entries of kAffectorBones thus
    // lead.
    m_Affectors[i]->m_Strength = GetLimbPull(m_TrailTime);
    // Eight steps a frame use the time up eight times as fast as the clock, so 0.8 s last about
    // 0.1 s.
    if (m_TrailTime > 0.0f)
      m_TrailTime -= seconds;
  }
}

void TeleportEffect::UpdateAppearTime(float seconds)
{
  // The value is negative at rest, and StartAppear sets it to 0.1. With frames of 16 ms it turns
  // negative in the seventh update, which ends the flight effect once.
  if (m_AppearTime < 0.0f)
    return;
  CreateAppearParticles();
  m_AppearTime -= seconds;
  if (m_AppearTime < 0.0f && m_FlightEffect)
    m_FlightEffect->SetFinished();
}

void TeleportEffect::UpdateFlightDelay(float seconds)
{
  if (m_FlightDelay <= 0.0f)
    return;
  m_FlightDelay -= seconds;
  if (m_FlightDelay <= 0.0f)
    StartFlightEffect();
}

void TeleportEffect::StartFlightEffect()
{
  if (m_FlightEffect)  // left over from a vanishing that was interrupted; it would emit particles for ever
    m_FlightEffect->SetFinished();
  m_FlightEffect = CreateParticles(g_FlightParticles.file);
}

void TeleportEffect::SpinRagdoll(float seconds) const
{
  GrannyEntity* character = AsCharacter(m_Owner);
  if (!character)
    return;
  character->SetRagdollCollision(false);  // invisible limbs must not knock things over
  // Scaled by the frame time, so the speed doesn't depend on the frame rate: a frame of 0.02 s
  // turns the hips by 0.36, 0.48 and 0.12 radians.
  character->RotateRagdollHips(kFlightSpin * seconds);
}

// Particles

// Returns null if the file or the mesh source is missing.
VisParticleEffect_cl* TeleportEffect::CreateParticles(VisParticleEffectFile_cl* file) const
{
  VisBaseEntity_cl* source = m_MeshSource.Get();
  if (!file || !source)
    return nullptr;
  // Places the effect at half the height of the mesh, 90 cm up for a box of 180 cm. A source
  // without a mesh gets it at its own position.
  const float height = source->GetMesh() ? source->GetMesh()->GetBoundingBox().GetExtent().z : 0.0f;
  VisParticleEffect_cl* effect =
      file->CreateParticleEffectInstance(source->GetPosition() + hkvVec3(0, 0, height / 2), source->GetOrientation());
  effect->SetMeshEmitter(source);
  effect->AttachToParent(source);
  return effect;
}

void TeleportEffect::CreateAppearParticles()
{
  // Tests and sets the flag in one step. UpdateAppearTime calls this in each frame of the
  // countdown, but one appearance creates its particles once, and a failed creation isn't
  // repeated.
  if (std::exchange(m_AppearSpawned, true))
    return;
  if (IsAppearSilent())
    m_AppearSilentEffect = CreateParticles(g_SilentAppearParticles.file);
  else
    m_AppearEffect = CreateParticles(g_AppearParticles.file);
}
