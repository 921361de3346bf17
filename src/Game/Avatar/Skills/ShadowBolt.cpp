#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"

ShadowBoltSkill::ShadowBoltSkill(SkillManager& manager) : TargetedSkill(manager, "shadow_bolt")
{
  m_ActionTypes = UsableActionType::ShadowBolt;
}

// TODO(avatar): launch the bolt.
void ShadowBoltSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  PlaySoundEvent("vael/sfx/character/shadowbolt");
  PlayCastClip(m_Avatar, "pla_rangecombat");
}
