/*
 * Carries out the boss's stomp: it hurts and stuns the avatar if near, starts a particle effect
 * and a sound and shakes the camera. The strength from the zone's pillar arena scales the radius
 * and the shake and is passed to the particle effect. Damage and stun aren't scaled.
 */
#include "Engine/Base/Error.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

// The pillar boss lands from a jump or runs into a wall.

static void HitAvatar(Enemy& boss, const GameConstants::Stomp& stomp, float radius)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // An avatar exactly at the radius is still hit, and the distance within it makes no difference
  // to the damage.
  if (!avatar || avatar->GetPosition().GetDistanceTo(boss.GetPosition()) > radius)
    return;
  const HitRecord hit{
      .hittingObject = &boss, .sender = &boss, .kind = HitKind::Stomp, .damagePoints = stomp.damageAmount};
  // The message carries the address of a local variable, so a receiver must not keep it.
  VisGame_cl::SendMsg(avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit), 0);
  avatar->Stun(stomp.stunDuration, 0.0f);
}

static void ShakeCamera(float strength)
{
  // At a strength of 0.5 the duration is 600 and the roll limit 5.625.
  CameraShake shake;
  shake.axisSpeeds = hkvVec3(0.0f, 20.0f, 30.0f) * strength;
  shake.axisLimits = hkvVec3(0.0f, 6.0f, 15.0f) * strength;
  shake.duration = 1200.0f * strength;
  shake.rollLimit = 11.25f * strength;
  shake.isPlayerCameraOnly = true;
  VaelGame::Get()->GetCameraManager().AddCameraShake(shake, 1.0f);
}

void AIInstance::morvikStomp(const GameConstants::Stomp& stomp)
{
  constexpr float kDisplayDuration = 5.0f;  // seconds
  Enemy& boss = *m_Context.enemy;
  const hkvVec3& place = boss.GetPosition();
  // Without a zone the stomp has full strength. A strength of 0.5 turns a damageRadius of 400 into
  // 200.
  const float strength = m_Context.zone ? m_Context.zone->pillarArena.GetStompStrength() : 1.0f;
  const float radius = stomp.damageRadius * strength;
  m_Knowledge.events[kAIEventType_MorvikStomp] = true;
  if (g_AIDebug.morvik_showStunRadius)
    GetDebugPrimitives().AddCircle(place, radius, {0, 0, 1}, 64, kDebugWhite, kDisplayDuration);
  HitAvatar(boss, stomp, radius);

  if (!VStartParticleEffect(stomp.particleEffect.AsChar(), place, {}, strength))
    VisError_cl::Warning("Enemy::morvikStomp: could not load particle effect '%s'", stomp.particleEffect.AsChar());
  if (!PlaySoundEvent(place, stomp.soundEffect.View()))
    VisError_cl::Warning("Enemy::morvikStomp: could not play sound effect '%s'", stomp.soundEffect.AsChar());
  ShakeCamera(stomp.shakeScreenIntensity * strength);
}
