#include "Engine/Base/Error.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <utility>

// The pillar boss lands from a jump or runs into a wall.

// A landing reaches as far as its mark has shown, also when the player has hacked another terminal in the meantime.
static float GetStompStrength(const AIContext& context)
{
  if (const VisParticleEffect_cl* mark = context.knowledge->threatParticleEffect)
    return mark->GetScaling();
  return context.zone ? context.zone->pillarArena.GetStompStrength() : 1.0f;
}

static void HitAvatar(Enemy& boss, const GameConstants::Stomp& stomp, const hkvVec3& place, float radius)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || avatar->GetPosition().GetDistanceTo(place) > radius)
    return;
  const HitRecord hit{
      .hittingObject = &boss, .sender = &boss, .kind = HitKind::Stomp, .damagePoints = stomp.damageAmount};
  VisGame_cl::SendMsg(avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit), 0);
  avatar->Stun(stomp.stunDuration, 0.0f);
}

static void ShakeCamera(float strength)
{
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
  const float strength = GetStompStrength(m_Context);
  const float radius = stomp.damageRadius * strength;
  // The clip's event comes two frames before the boss has landed. At a low frame rate he is still high above the floor.
  const hkvVec3 target = std::exchange(m_Knowledge.leapTarget, hkvVec3::Unset());
  const hkvVec3 place = target.IsValid() ? target : boss.GetPosition();
  m_Knowledge.events[kAIEventType_MorvikStomp] = true;
  if (g_AIDebug.morvik_showStunRadius)
    GetDebugPrimitives().AddCircle(place, radius, {0, 0, 1}, 64, kDebugWhite, kDisplayDuration);
  HitAvatar(boss, stomp, place, radius);

  if (const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(stomp.particleEffect.AsChar()))
    file->CreateParticleEffectInstance(place, {}, strength)->SetRemoveWhenFinished(true);
  else
    VisError_cl::Warning("Enemy::morvikStomp: could not load particle effect '%s'", stomp.particleEffect.AsChar());
  if (!PlaySoundEvent(place, stomp.soundEffect.View()))
    VisError_cl::Warning("Enemy::morvikStomp: could not play sound effect '%s'", stomp.soundEffect.AsChar());
  ShakeCamera(stomp.shakeScreenIntensity * strength);
}
