/*
 * Brings the player's character into the game and out again, handles its messages and exchanges
 * its saved state. With a mesh, InitFunction leads to EnterGame, which registers the avatar with
 * the game, the triggers and the kill manager. LeaveGame undoes this and is reached from both
 * DeInitFunction and OnDispose, so it must tolerate a second run. Saving and loading share
 * ExchangeState; after loading, OnStateLoaded ends the moves that can't continue.
 */
#include "Game/Avatar/Avatar.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/GameModule.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Effects/Visions/BaseVision.h"
#include "Game/Entities/Components/ProxyMeshComponent.h"
#include "Game/Entities/Cover/VaelLedge.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/VaelTechLevel.h"
#include "Game/World/Zones/ZoneSceneManager.h"

V_DEFINE_CLASS(Avatar, GrannyEntity, GameModule);
V_REGISTER_VARIABLES(Avatar, BuildVariableList, "The player's character");

// Life

Avatar::Avatar()
{
  // The avatar's steps are silent in scenes of the "sanctuary". The comparison is case-sensitive: in "Sanctuary/Attic",
  // they are audible.
  if (!VaelGame::Get() || VaelGame::Get()->m_SceneName.Contains("sanctuary"))
    return;
  m_FootstepEventPrefix = "vael/sfx/footsteps/footstep_ava_";
  PreloadFootstepSounds();
}

// Defined here because the header only declares SkillManager and TeleportEffect, and
// std::unique_ptr needs the complete types to delete them.
Avatar::~Avatar() = default;

// Returns the component that the level has given the avatar, or adds one.
template <typename Component>
static Component& FindOrAddComponent(VisTypedEngineObject_cl& owner, void (*prepare)(Component&) = nullptr)
{
  auto* component = owner.FindComponent<Component>();
  if (component)
    return *component;
  component = new Component;
  component->SetMadeByCode(true);
  // Runs before the component is attached, so the owner receives it with its values set. A
  // component that came with the level was returned above and keeps its own values.
  if (prepare)
    prepare(*component);
  owner.AddComponent(component);
  return *component;
}

void Avatar::InitFunction()
{
  GrannyEntity::InitFunction();
  FindOrAddComponent<ProxyMeshComponent>(*this);
  m_pTeleportEffect = std::make_unique<TeleportEffect>(this, this, true);
  if (GetController())
    GetController()->SetControllerGravityEnabled(false);  // StandUpAtStart enables gravity in the first think pass
  m_bFirstThinkSnap = true;
  // Without a mesh the avatar isn't registered as the game's avatar, and LeaveGame then skips the
  // shared state. EnterGame also reads the mesh's surfaces without checking for null.
  if (GetMesh())
    EnterGame();
  // Called only for its side effect: the first call loads the skills.
  GetSkillManager();
  m_vStartPosition = GetPosition();
}

void Avatar::EnterGame()
{
  m_Stimuli.Create(*this);
  VaelGame::Get()->m_Avatar = this;
  FindOrAddComponent<VaelTechLevel>(*this, [](VaelTechLevel& values) { values.m_File = "Avatar\\avatar.xml"; });
  FindOrAddComponent<VaelSteerer>(*this);
  TriggerBoxEntity_cl::SetSpecialEntity(this);
  GetInstantKillManager().SetAvatar(this);
  for (const VSmartPtr<VisSurface_cl>& surface : GetMesh()->GetSurfaces())
    for (const VTextureLink& texture : surface->m_Textures)
      KeepTextureAtFullSize(texture.GetTexture());
}

// While the free camera is active, the zone with the avatar's floor may be unloaded. Gravity then stays off.
void Avatar::RestoreControllerGravity()
{
  if (!GetFreeCamera())
    GrannyEntity::RestoreControllerGravity();
}

void Avatar::DeInitFunction()
{
  LeaveGame();
  GrannyEntity::DeInitFunction();
}

// The game must not keep a pointer to an avatar that is disposed without DeInitFunction.
void Avatar::OnDispose()
{
  LeaveGame();
  GrannyEntity::OnDispose();
}

void Avatar::LeaveGame()
{
  // Each member is cleared before its sound is stopped, so a second run of LeaveGame finds null
  // pointers here.
  for (VSoundObjectPtr* sound : {&m_pDragSound, &m_pUvBurnSound})
    if (VSoundInstance* instance = GetSoundInstance(std::exchange(*sound, nullptr)))
      instance->Stop();
  m_Voice.Stop();
  VaelGame* game = VaelGame::Get();
  if (!game)
    return;
  m_Dash.CancelSearch();
  // True on a second run, for an avatar that never entered the game, or when another one has taken
  // its place. The registrations below then aren't this avatar's to clear.
  if (game->m_Avatar != this)
    return;
  RemoveAllVisions();  // otherwise they would stay active in the next scene
  game->m_Avatar = nullptr;
  GetInstantKillManager().Reset();
  TriggerBoxEntity_cl::SetSpecialEntity(nullptr);
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetStreamingReference(nullptr);
}

void Avatar::Serialize(VArchive& archive)
{
  GrannyEntity::Serialize(archive);
  // Saving writes this 1, and loading replaces it with the number from the archive. With any other
  // number, the properties keep their values.
  char version = 1;
  archive.Exchange(version);
  if (version != 1)
    return;
  archive.Exchange(m_Properties.StepHeight, m_Properties.StartStage);
  // A start stage that the game already has takes precedence over the one stored with the avatar.
  if (VaelGame* game = VaelGame::Get(); archive.IsLoading() && game && game->m_StartStage.IsEmpty())
    game->m_StartStage = m_Properties.StartStage;
}

// Messages

void Avatar::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  // The meaning of paramA depends on the message: a HitRecord for a hit, a std::string for a quip.
  // The sender must pass a pointer to exactly that type. The base class receives the messages
  // handled here as well, after the avatar has reacted.
  switch (id)
  {
    case VAEL_MSG_HIT:
      OnHit(*reinterpret_cast<const HitRecord*>(paramA));
      break;
    case VAEL_MSG_SAVE_STATE:
      ExchangeState();
      break;
    case VAEL_MSG_LOAD_STATE:
      ExchangeState();
      OnStateLoaded();
      break;
    case VAEL_MSG_QUIP:
      m_Voice.Say(reinterpret_cast<const std::string*>(paramA)->c_str(), GetPosition());
      break;
    case VAEL_MSG_CONTACT:
      OnContact();
      break;
  }
  GrannyEntity::MessageFunction(id, paramA, paramB);
}

// Resets the falling velocity when the avatar has landed.
void Avatar::OnContact()
{
  constexpr float kHardLanding = 300.0f;  // cm/s
  // The current velocity is already zero on the ground, so the stored last falling velocity tells
  // how hard the landing was. After a fall at 450 it is reset; after one at 200 it stays.
  if (GetController() && GetController()->GetGravityVelocity().IsZero() &&
      m_vLastGravityVelocity.GetLength() >= kHardLanding)
    m_vLastGravityVelocity = hkvVec3();
}

static void SpawnHitEffect(const char* what, const char* fileName, const HitRecord& hit)
{
  if (VisParticleEffect_cl* effect = VStartParticleEffect(fileName, hit.position))
    effect->SetDirection(hit.direction);
  else
    VisError_cl::Warning("Avatar: %s particle effect '%s' could not be loaded\n", what, fileName);
}

void Avatar::OnHit(const HitRecord& hit)
{
  constexpr float kStunTime = 2.0f;
  VisBaseEntity_cl* attacker = hit.GetAttacker();
  const auto* character = VCast<GrannyEntity>(attacker);
  const bool isVisible = hit.position.IsValid() && hit.direction.IsValid();
  // More than one hit means damage that continues over time.
  const bool isPoisonous = hit.damageHits > 1;

  if (isVisible && hit.damagePoints > 0 && !m_Properties.DamageParticleEffect.IsEmpty())
    SpawnHitEffect("damage", m_Properties.DamageParticleEffect.AsChar(), hit);
  if (isVisible && isPoisonous)
    SpawnHitEffect("ghoul-spit", "particles/part_ghoulspitthit.xml", hit);
  // Doesn't depend on the damage: a hit with 0 points can still stun.
  if (hit.kind == HitKind::Stun)
    Stun(kStunTime, 0.0f);
  if (hit.kind == HitKind::Ordinary && character && character->IsEnemy())
    PlaySoundEvent(hit.position.IsValid() ? hit.position : GetPosition(), "vael/sfx/guns/playerhit");
  // This comes on top of the immediate damage below. A hit with 5 points and 3 hits starts damage
  // over time with 5 and about 2.99999, and also applies 5 points at once.
  if (isPoisonous)
    m_Health.StartDamageOverTime(static_cast<float>(hit.damagePoints), static_cast<float>(hit.damageHits) - 0.00001f);
  // Without an attacker the source is unset, which ApplyDamage takes as damage without a
  // direction.
  if (hit.damagePoints >= 1)
    ApplyDamage(attacker ? attacker->GetPosition() : hkvVec3::Unset(), static_cast<float>(hit.damagePoints), false,
                true);
}

// Saved state

void Avatar::ExchangeState()
{
  // The same calls write and read the state, and they pass no names, so their order and types are
  // the format. Adding, removing or moving one changes how existing saved games are read.
  m_Health.ExchangeState();
  SaveGameExchangeFloat(m_fSpeedMultiplier);
  SaveGameExchangeFloat(m_fSpeedMultiplierTime);
  for (int* value : {&m_Blood.BloodPoints, &m_Blood.BloodPointsMax, &m_Experience.XP, &m_Experience.UnusedSkillPoints})
    SaveGameExchangeInt(*value);
  m_Permissions.ExchangeState();
  for (int& slot : m_DpadSkillSlots)
    SaveGameExchangeInt(slot);
  SaveGameExchangeBool(m_bSneaking);
  SaveGameExchangeFloat(m_fTimeSinceSneaking);
  GetSkillManager().ExchangeState();
  SaveGameExchangeEnum(m_eMoveState);
  SaveGameExchangeVec3(m_vStimulusVelocity);
  SaveGameExchangeFloat(m_fCoverSideSign);
  for (hkvVec3* vector : {&m_CoverTarget.wallNormal, &m_CoverTarget.side, &m_CoverTarget.target})
    SaveGameExchangeVec3(*vector);
  SaveGameExchangeBool(m_CoverTarget.isValid);
  m_Voice.ExchangeState();
}

// Cover is the only move that can continue after loading.
void Avatar::OnStateLoaded()
{
  // Must be read before the state is reset below. A game saved in cover stays in cover for now,
  // with the flag set; one saved on a ledge (9) or while changing cover (5) continues as Normal.
  m_bLeaveCoverAfterLoad = m_eMoveState == AvatarMoveState::InCover;
  if (!m_bLeaveCoverAfterLoad)
    m_eMoveState = AvatarMoveState::Normal;
  SetZoom(false);
  m_bFirstThinkSnap = false;  // the saved position is exact
  // InitFunction has switched gravity off until the first placement on the ground. That placement
  // was just cancelled, so gravity has to be restored here; the override still leaves it off while
  // the free camera is active.
  RestoreControllerGravity();
}
