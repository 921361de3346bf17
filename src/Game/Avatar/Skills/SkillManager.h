#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

#include <map>
#include <memory>
#include <vector>

class Skill;
class VisBaseEntity_cl;

// The player's skill book. It has two lists: the records of "skills.xml", which can be learned, and the skill objects,
// which act in the world. A record is learned when the global flag "skill_" plus its name is set; its values then enter
// a table that the whole game reads its tuning from. The difficulty levels are records, too, learned by the setting.
class SkillManager : public IVisCallbackHandler_cl
{
public:
  struct LearnableSkill
  {
    VString m_Name;
    VString m_Depends;  // the record that must be learned first; "" for none
    int m_Points = 1;
    int m_Slot = 0;  // 1 to 8 for a skill object of that name; 0 for none
    std::map<VString, float> m_RecordValues;
    VString m_Info;  // text id
    VString m_Icon;
  };

  SkillManager();
  ~SkillManager() override;
  void LoadSkills();  // once
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Values
  float GetValue(std::string_view name, float defaultValue) const;
  float GetBoostFactor(std::string_view name) const;  // of a value in percent: 1 without it
  void UpdateValues();                                // call it when a "skill_" flag or the difficulty has changed

  // Skill objects
  Skill* GetSkill(std::string_view id) const;  // or null
  Skill* FindSkillBySlot(int slot) const;
  Skill* GetSelectedSkill() const;  // or null
  bool SelectSkillBySlot(int slot, bool& changed);
  bool IsSkillActive(const char* id) const;  // null: the selected skill; false while none is selected
  bool ActivateSelectedSkill(VisBaseEntity_cl* target);
  void ExchangeSelectedSkill();  // through the current save stream

  // Learning
  bool CanLearnSkill(const VString& name) const;
  bool LearnSkill(const VString& name);  // pays with the avatar's skill points
  int GetLearnableSkillPoints(const VString& name) const;
  VString GetLearnableSkillIcon(const VString& name) const;
  int GetSpentSkillPoints() const;
  int GetTotalSkillPoints() const;
  const std::vector<LearnableSkill>& GetLearnableSkills() const { return m_LearnableSkills; }
  const std::map<VString, float>& GetValues() const { return m_Values; }
  const std::vector<std::unique_ptr<Skill>>& GetSkills() const { return m_Skills; }

  // Values that are read in every frame
  float m_ShadowMaxAcquireTimeBoost = 0.0f;
  float m_ShadowAcquireDistanceBoost = 0.0f;
  float m_DifficultyAwarenessExponentBoost = 0.0f;
  float m_ShadowAwarenessExponentBoost = 0.0f;
  float m_StriderAwarenessExponentBoost = 0.0f;
  float m_ToughCustomerPlayerDamageBoost = 0.0f;
  float m_DifficultyPlayerDamageBoost = 0.0f;
  float m_ShadowPlayerDamageBoost = 0.0f;
  float m_ShadowLeapDistance = 0.0f;
  float m_NearRange = 0.0f;  // cm, of skills and interactions
  float m_FarRange = 0.0f;

private:
  void ReadRecords();
  void SelectLearnedSkill();

  int m_SelectedSkill = -1;  // index of a skill object; saved
  std::vector<std::unique_ptr<Skill>> m_Skills;
  std::vector<LearnableSkill> m_LearnableSkills;  // in the order of the file
  std::map<VString, float> m_Values;
};

void RegisterSkillConsole();
