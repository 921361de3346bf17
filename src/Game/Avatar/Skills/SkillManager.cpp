#include "Game/Avatar/Skills/SkillManager.h"

#include "Game/Avatar/Skills/Skill.h"

// TODO(avatar): everything here.
SkillManager::SkillManager() = default;
SkillManager::~SkillManager() = default;
void SkillManager::LoadSkills() {}
void SkillManager::OnHandleCallback(IVisCallbackDataObject_cl*) {}
float SkillManager::GetValue(std::string_view, float defaultValue) const
{
  return defaultValue;
}
float SkillManager::GetBoostFactor(std::string_view name) const
{
  return 1.0f + GetValue(name, 0.0f) / 100.0f;
}
void SkillManager::UpdateValues() {}
Skill* SkillManager::GetSkill(std::string_view) const
{
  return nullptr;
}
Skill* SkillManager::FindSkillBySlot(int) const
{
  return nullptr;
}
Skill* SkillManager::GetSelectedSkill() const
{
  return nullptr;
}
bool SkillManager::SelectSkillBySlot(int, bool&)
{
  return false;
}
bool SkillManager::IsSkillActive(const char*) const
{
  return false;
}
bool SkillManager::ActivateSelectedSkill(VisBaseEntity_cl*)
{
  return false;
}
void SkillManager::ExchangeSelectedSkill() {}
bool SkillManager::CanLearnSkill(const VString&) const
{
  return false;
}
bool SkillManager::LearnSkill(const VString&)
{
  return false;
}
int SkillManager::GetLearnableSkillPoints(const VString&) const
{
  return 1;
}
VString SkillManager::GetLearnableSkillIcon(const VString&) const
{
  return {};
}
int SkillManager::GetSpentSkillPoints() const
{
  return 0;
}
int SkillManager::GetTotalSkillPoints() const
{
  return 0;
}
void RegisterSkillConsole() {}
