#include "Game/Avatar/Skills/Skill.h"

#include "Game/Avatar/Skills/SkillManager.h"

// TODO(avatar): everything here.
Skill::Skill(SkillManager& manager, const char* id)
    : m_Id(id),
      m_Manager(manager),
      m_LearnedFlag(VString("skill_") + id)
{}
bool Skill::TryActivate(VisBaseEntity_cl*)
{
  return false;
}
void Skill::Stop() {}
void Skill::Update(float) {}
void Skill::SetValue(const VString&, float) {}
bool Skill::IsUsableNow() const
{
  return m_bLearned;
}
bool Skill::CanUseOn(const VisBaseEntity_cl*, float distance) const
{
  return IsUsableNow() && GetMaxDistance() >= distance;
}
float Skill::GetMaxDistance() const
{
  return m_bFarSkill ? m_Manager.m_FarRange : m_Manager.m_NearRange;
}
bool Skill::CanOverrideCooldown() const
{
  return m_bCooldownOverride;
}
