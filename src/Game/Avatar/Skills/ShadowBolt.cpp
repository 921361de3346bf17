/*
 * Throws a bolt that flies after an enemy, kills it on contact and fades out the body.
 * ShadowBoltSkill spawns the bolt and gives it the target; from then on the bolt steers itself in
 * ThinkFunction until Hit removes it. Both links, from skill to bolt and from bolt to enemy, are
 * weak, so neither keeps the other object alive and each must be checked for null before use.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/World/VaelGame.h"

static constexpr hkvVec3 kBoltHeight(0.0f, 0.0f, 100.0f);  // height above the feet of the thrower and of the target

// A projectile that follows a guard and kills it. Without a target, it explodes at once.
class ShadowBolt : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void InitFunction() override;
  void ThinkFunction() override;

  VWeakPtr<Enemy> m_TargetLink;

protected:
  void OnDispose() override;

private:
  void Hit();

  VSmartPtr<VisParticleEffect_cl> m_Effect;
};
V_DEFINE_CLASS(ShadowBolt, VisBaseEntity_cl, GameModule);

void ShadowBolt::InitFunction()
{
  VisBaseEntity_cl::InitFunction();
  SetThinkFunctionStatus(true);
  m_Effect = StartEffectAt(LoadEffectFile("particles/part_barrelfire.xml"), GetPosition());
  if (m_Effect)
    m_Effect->AttachToParent(this);
}

// Detaches the effect before the bolt is gone, so that the effect can finish without its parent.
void ShadowBolt::OnDispose()
{
  if (m_Effect)
    m_Effect->DetachFromParent();
  FinishEffect(m_Effect);
  VisBaseEntity_cl::OnDispose();
}

void ShadowBolt::ThinkFunction()
{
  constexpr float kSpeed = 1000.0f;  // cm/s
  constexpr float kReach = 50.0f;
  const Enemy* target = m_TargetLink.Get();
  if (!target)
    return Hit();
  const hkvVec3 way = target->GetPosition() + kBoltHeight - GetPosition();
  const float step = Vision::GetTimer()->GetTimeDifference() * kSpeed;
  // The reach grows with the step, so that a long frame can't carry the bolt past its target. A
  // frame of 0.03 s gives a step of 30, and the reach of 50 counts; a frame of 0.1 s gives 100,
  // and the bolt hits from anywhere below that.
  if (way.GetLength() < std::max(kReach, step))
    return Hit();
  IncPosition(way.GetNormalized() * step);
}

void ShadowBolt::Hit()
{
  constexpr float kThrow = 700000.0f;  // kg cm/s
  PlaySoundEvent(GetPosition(), "vael/sfx/character/shadowbolt_hit");
  if (Enemy* target = m_TargetLink.Get())
  {
    // The push goes along the ground, away from the bolt, and the small z value lifts the body
    // slightly.
    hkvVec3 direction = Flatten(target->GetPosition() - GetPosition()).GetNormalized();
    direction.z = 0.1f;
    target->Kill(false, direction * kThrow, "Spine2");
    target->FadeOutBody(GetGameGlobals()->GetConstants().objectfadetime.enemyShadowBoltFadeOut);
  }
  Remove();
}

ShadowBoltSkill::ShadowBoltSkill(SkillManager& manager) : TargetedSkill(manager, "shadow_bolt")
{
  m_ActionTypes = UsableActionType::ShadowBolt;
}

bool ShadowBoltSkill::CanUseOn(const VisBaseEntity_cl* target, float distance) const
{
  const auto* enemy = VCast<const Enemy>(target);
  return enemy && !enemy->IsBoss() && TargetedSkill::CanUseOn(target, distance);
}

bool ShadowBoltSkill::IsUnderWay() const
{
  // The weak pointer becomes null once the bolt is gone, so nothing has to reset it.
  return m_Bolt.Get() != nullptr;
}

void ShadowBoltSkill::Activate(VisBaseEntity_cl* target)
{
  PlaySoundEvent("vael/sfx/character/shadowbolt");
  const auto bolt = VaelGame::Get()->SpawnEntity("ShadowBolt", "", m_Avatar.GetPosition() + kBoltHeight);
  if (auto* shadowBolt = VCast<ShadowBolt>(bolt.Get()))
    shadowBolt->m_TargetLink = VCast<Enemy>(target);
  m_Bolt = bolt.Get();
  PlayCastClip(m_Avatar, "pla_rangecombat", target ? target->GetPosition() : hkvVec3::Unset());
}
