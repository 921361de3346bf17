#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <memory>
#include <vector>

class Avatar;
class Skill;
class TiXmlElement;
class VisBaseEntity_cl;

// Manages the player's skills. There are two lists: the records of "skills.xml", which can be learned, and the skill
// objects, which implement what a skill does. A record is learned when the global flag "skill_" plus its name is set.
// Then its values are added to a table that the whole game uses for its balance. Difficulty levels are also records;
// the difficulty setting decides which one is learned.
class SkillManager : public IVisCallbackHandler_cl
{
public:
  struct ByName
  {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const { return left < right; }
  };
  using Values = std::map<VString, float, ByName>;

  struct LearnableSkill
  {
    VString m_Name;
    VString m_Depends;  // name of the record that must be learned first; "" for none
    int m_Points = 1;
    int m_Slot = 0;  // 1 to 8 if there is a skill object with this name; 0 for none
    Values m_RecordValues;
    VString m_Info;  // text id
    VString m_Icon;
  };

  explicit SkillManager(Avatar& avatar);
  ~SkillManager() override;
  void LoadSkills();  // call this once
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  Avatar& GetAvatar() const { return m_Avatar; }

  // Values
  float GetValue(std::string_view name, float defaultValue = 0.0f) const;
  // Converts a value in percent to a factor; 1 if there is no such value.
  float GetBoostFactor(std::string_view name) const;
  void UpdateValues();  // call it when a "skill_" flag or the difficulty has changed
  const Values& GetValues() const { return m_Values; }

  // Skill objects
  Skill* GetSkill(std::string_view id) const;  // null if there is none
  Skill* FindSkillBySlot(int slot) const;      // null if there is none
  Skill* GetSelectedSkill() const;             // null if there is none
  const std::vector<std::unique_ptr<Skill>>& GetSkills() const { return m_Skills; }
  void AddSkill(std::unique_ptr<Skill> skill);
  bool SelectSkillBySlot(int slot, bool& changed);
  bool IsSkillActive(const char* id) const;  // null stands for the selected skill
  bool ActivateSelectedSkill(VisBaseEntity_cl* target);
  void StopSkill(std::string_view id) const;  // no effect if the skill can't be cancelled
  void EndSkills() const;                     // ends all skills; those that are being cast have no effect
  void ExchangeSelectedSkill();               // reads or writes the current save stream
  void ExchangeState();                       // reads or writes the state of each skill in the current save stream

  // Learning
  const std::vector<LearnableSkill>& GetLearnableSkills() const { return m_LearnableSkills; }
  bool IsLearned(std::string_view name) const { return GetValue(name) != 0.0f; }
  bool CanLearnSkill(std::string_view name) const;
  bool LearnSkill(const VString& name);          // subtracts the points from the avatar's skill points
  bool LearnSkills(std::vector<VString> names);  // in any order; returns true if it has learned at least one
  int GetLearnableSkillPoints(std::string_view name) const;
  VString GetLearnableSkillIcon(std::string_view name) const;
  int GetSpentSkillPoints() const;
  int GetEarnedSkillPoints() const;  // spent and unspent points
  int GetTotalSkillPoints() const;

  // Values that are read in every frame
  float m_ShadowMaxAcquireTimeBoost = 0.0f;  // boosts in percent
  float m_ShadowAcquireDistanceBoost = 0.0f;
  float m_DifficultyAwarenessExponentBoost = 0.0f;
  float m_ShadowAwarenessExponentBoost = 0.0f;
  float m_StriderAwarenessExponentBoost = 0.0f;
  float m_ToughCustomerPlayerDamageBoost = 0.0f;
  float m_DifficultyPlayerDamageBoost = 0.0f;
  float m_ShadowPlayerDamageBoost = 0.0f;
  float m_ShadowLeapDistance = 0.0f;
  float m_NearRange = 0.0f;  // range in cm of interactions and of skills without m_bFarSkill
  float m_FarRange = 0.0f;

private:
  void ReadRecords();
  const LearnableSkill* FindRecord(std::string_view name) const;
  void ApplyRecord(const LearnableSkill& record);
  void RefreshSelection();
  void RefreshCachedValues();
  void RecordSpentPoints() const;

  Avatar& m_Avatar;
  int m_SelectedSkill = -1;  // index in m_Skills; saved
  std::vector<std::unique_ptr<Skill>> m_Skills;
  std::vector<VSmartPtr<VRefTarget>> m_PreloadedLooks;
  Values m_Values;
  std::vector<LearnableSkill> m_LearnableSkills;  // in the order of the file
};

void RegisterSkillConsole();
