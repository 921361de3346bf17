/*
 * Turns learned records into balance values and directs the skill objects that use them. The
 * global flags hold what is learned; UpdateValues rebuilds the table from them, passes the values
 * to the skills, and then refreshes the cached members and the selection. Learning a skill sets
 * its flag and goes through the same path. Selection, activation and saving work on m_Skills,
 * whose order gives the saved selection index its meaning.
 */
#include "Game/Avatar/Skills/SkillManager.h"

#include "Engine/Base/Profiling.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillFile.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static VString GetLearnedFlag(std::string_view name)
{
  return VString("skill_") + name;
}

const SkillProfiling& GetSkillProfiling()
{
  // Created on the first call, so the profiling elements are registered once and keep their
  // numbers.
  static const SkillProfiling elements;
  return elements;
}

// Life

SkillManager::SkillManager(Avatar& avatar) : m_Avatar(avatar)
{
  // The callback ends the skills while the scene still exists.
  if (GetVaelApp())
    GetVaelApp()->m_OnSceneUnload.RegisterCallback(this);
}

// Defined here because the header merely declares Skill, and destroying the unique_ptr list needs
// the complete type.
SkillManager::~SkillManager() = default;

void SkillManager::LoadSkills()
{
  // Records and values come first, because the constructor of Skill reads both. The second update
  // then reaches the overrides of SetValue and can select a skill.
  ReadRecords();
  UpdateValues();
  AddSkillObjects(*this);
  m_PreloadedLooks = PreloadSkillLooks();
  UpdateValues();  // a second time, because the skill objects exist only now
}

void SkillManager::ReadRecords()
{
  std::vector<VString> learned;
  m_LearnableSkills = ReadSkillFile(learned);
  for (const VString& name : learned)
    GetGameGlobals()->SetFlag(GetLearnedFlag(name));
}

// Called before the scene is unloaded, because the skills may hold objects in it.
void SkillManager::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  EndSkills();
}

// Values

float SkillManager::GetValue(std::string_view name, float defaultValue) const
{
  // ByName is transparent, so the search takes a string_view without building a VString.
  const auto entry = m_Values.find(name);
  return entry != m_Values.end() ? entry->second : defaultValue;
}

float SkillManager::GetBoostFactor(std::string_view name) const
{
  // A value of 25 gives 1.25, and -50 gives 0.5.
  return 1.0f + GetValue(name) / 100.0f;
}

// Records are applied in file order, so if two learned records set the same value, the later one
// counts. The selection is refreshed last, because it needs both the new table and the new
// m_bLearned of each skill.
void SkillManager::UpdateValues()
{
  m_Values.clear();
  for (const LearnableSkill& record : m_LearnableSkills)
    if (GetGameGlobals()->IsFlagSet(GetLearnedFlag(record.m_Name)))
      ApplyRecord(record);
  for (const std::unique_ptr<Skill>& skill : m_Skills)
    skill->m_bLearned = GetGameGlobals()->IsFlagSet(GetLearnedFlag(skill->m_Id));
  RefreshCachedValues();
  m_Avatar.UpdateSneakSpeeds();
  RefreshSelection();
}

// Applies the values of a record; they replace values of earlier records. A cooldown override stays, even if its record
// is unlearned.
void SkillManager::ApplyRecord(const LearnableSkill& record)
{
  // This entry is what IsLearned looks for. It is why a changed flag goes unnoticed there until
  // the table is rebuilt.
  m_Values[record.m_Name] = 1.0f;
  // Null for a record without a skill object, and for every record during the first update in
  // LoadSkills.
  Skill* skill = GetSkill(record.m_Name);
  if (skill && GetGameGlobals()->IsFlagSet(GetLearnedFlag(record.m_Name) + "_blood_override"))
    skill->m_bCooldownOverride = true;
  const bool isOverrideForAll = GetValue("max_blood_blood_override_all") == 1.0f;
  for (const std::unique_ptr<Skill>& each : m_Skills)
    each->m_bCooldownOverride |= isOverrideForAll;
  for (const auto& [name, value] : record.m_RecordValues)
  {
    m_Values[name] = value;
    // Each skill is offered the value and picks out those that begin with its own ID.
    for (const std::unique_ptr<Skill>& each : m_Skills)
      each->SetValue(name, value);
  }
}

// These copies spare a map search in every frame, but they go stale if m_Values changes without a
// call of this method.
void SkillManager::RefreshCachedValues()
{
  m_NearRange = GetValue("range_near_range");
  m_FarRange = GetValue("range_far_range");
  m_ShadowMaxAcquireTimeBoost = GetValue("shadow_maxacquiretime_boost");
  m_ShadowAcquireDistanceBoost = GetValue("shadow_acquiredistance_boost");
  m_DifficultyAwarenessExponentBoost = GetValue("difficulty_awarenessexponent_boost");
  m_ShadowAwarenessExponentBoost = GetValue("shadow_awarenessexponent_boost");
  m_StriderAwarenessExponentBoost = GetValue("strider_awarenessexponent_boost");
  m_ToughCustomerPlayerDamageBoost = GetValue("toughcustomer_playerdamage_boost");
  m_DifficultyPlayerDamageBoost = GetValue("difficulty_playerdamage_boost");
  m_ShadowPlayerDamageBoost = GetValue("shadow_playerdamage_boost");
  m_ShadowLeapDistance = GetValue("shadow_leap_distance");
  // The limit is -1 if no learned record sets it.
  VaelGame::Get()->GetSaves().m_SaveLimit = static_cast<int>(GetValue("difficulty_save_amount", -1.0f));
}

// Skill objects

Skill* SkillManager::GetSkill(std::string_view id) const
{
  const VProfilingScope all(GetSkillProfiling().all);
  const VProfilingScope profiling(GetSkillProfiling().getSkill);
  const auto skill = std::ranges::find_if(m_Skills, [id](const auto& each) { return each->m_Id == id; });
  return skill != m_Skills.end() ? skill->get() : nullptr;
}

// Slot 0 would find the first skill that is not on the ring, so SelectSkillBySlot never asks for
// it.
Skill* SkillManager::FindSkillBySlot(int slot) const
{
  const auto skill = std::ranges::find_if(m_Skills, [slot](const auto& each) { return each->m_iSlot == slot; });
  return skill != m_Skills.end() ? skill->get() : nullptr;
}

// The manager takes ownership. Appending leaves the index in m_SelectedSkill valid; inserting
// elsewhere or removing a skill would not.
void SkillManager::AddSkill(std::unique_ptr<Skill> skill)
{
  m_Skills.push_back(std::move(skill));
}

Skill* SkillManager::GetSelectedSkill() const
{
  return m_SelectedSkill >= 0 ? m_Skills[static_cast<size_t>(m_SelectedSkill)].get() : nullptr;
}

// Returns true if the slot holds a learned skill, even one that was already selected; changed
// tells these cases apart. On failure the old selection stays.
bool SkillManager::SelectSkillBySlot(int slot, bool& changed)
{
  changed = false;
  const Skill* skill = slot != 0 ? FindSkillBySlot(slot) : nullptr;
  if (!skill || !skill->m_bLearned)
    return false;
  changed = skill != GetSelectedSkill();
  m_SelectedSkill = static_cast<int>(
      std::ranges::find_if(m_Skills, [skill](const auto& each) { return each.get() == skill; }) - m_Skills.begin());
  return true;
}

// If the selected skill is not learned any more, selects the first learned one.
void SkillManager::RefreshSelection()
{
  constexpr int kSlotCount = 8;
  if (const Skill* skill = GetSelectedSkill(); skill && !IsLearned(skill->m_Id))
    m_SelectedSkill = -1;
  bool changed = false;
  // Stops at the first success, because that makes m_SelectedSkill non-negative. If slots 1 and 2
  // are unlearned and 3 is learned, 3 is selected; if none is learned, the selection stays -1.
  for (int slot = 1; slot <= kSlotCount && m_SelectedSkill < 0; ++slot)
    SelectSkillBySlot(slot, changed);
}

bool SkillManager::IsSkillActive(const char* id) const
{
  const Skill* skill = id ? GetSkill(id) : GetSelectedSkill();
  return skill && skill->m_bActive;
}

bool SkillManager::ActivateSelectedSkill(VisBaseEntity_cl* target)
{
  Skill* skill = GetSelectedSkill();
  // A skill that is already active is refused without a sound, since TryActivate is not reached.
  return skill && !skill->m_bActive && skill->TryActivate(target);
}

void SkillManager::StopSkill(std::string_view id) const
{
  if (Skill* skill = GetSkill(id))
    skill->Stop();
}

void SkillManager::EndSkills() const
{
  for (const std::unique_ptr<Skill>& skill : m_Skills)
  {
    // Cleared before End, so CastGesture::Finish returns false and a broken-off cast has no
    // effect. End is also called on inactive skills and must cope with that.
    skill->m_bActive = false;
    skill->End();
  }
}

void SkillManager::ExchangeSelectedSkill()
{
  SaveGameExchangeInt(m_SelectedSkill);
  // A loaded index may not fit the present list. std::ssize is signed, so the comparison also
  // works for negative numbers.
  if (m_SelectedSkill < -1 || m_SelectedSkill >= std::ssize(m_Skills))
    m_SelectedSkill = -1;
}

// The skills are exchanged one after another without their IDs, so loading needs the same skills
// in the same order as saving did.
void SkillManager::ExchangeState()
{
  ExchangeSelectedSkill();
  for (const std::unique_ptr<Skill>& skill : m_Skills)
    skill->ExchangeState();
}

// Learning

const SkillManager::LearnableSkill* SkillManager::FindRecord(std::string_view name) const
{
  const auto record = std::ranges::find_if(m_LearnableSkills, [name](const auto& each) { return each.m_Name == name; });
  return record != m_LearnableSkills.end() ? &*record : nullptr;
}

// An unknown name is refused. The unused points must cover the whole price: a record that costs 2
// can't be learned with 1 point.
bool SkillManager::CanLearnSkill(std::string_view name) const
{
  const LearnableSkill* record = FindRecord(name);
  return record && !IsLearned(name) && m_Avatar.m_Experience.UnusedSkillPoints >= record->m_Points &&
         (record->m_Depends.IsEmpty() || GetGameGlobals()->IsFlagSet(GetLearnedFlag(record->m_Depends)));
}

bool SkillManager::LearnSkill(const VString& name)
{
  if (!CanLearnSkill(name))
    return false;
  // CanLearnSkill has made sure that the points suffice: with 5 unused and a price of 2, 3 remain.
  m_Avatar.m_Experience.UnusedSkillPoints -= GetLearnableSkillPoints(name);
  GetGameGlobals()->SetFlag(GetLearnedFlag(name));
  // Must come before RecordSpentPoints, which counts learned records through the table.
  UpdateValues();
  if (!VaelGame::Get()->m_ChallengeMode)
    RecordSpentPoints();
  return true;
}

// Several passes may be necessary, because a skill may come before the one that it depends on.
bool SkillManager::LearnSkills(std::vector<VString> names)
{
  bool hasLearned = false;
  // For {B, A} where B depends on A, the first pass learns A, the second learns B, and the third
  // removes nothing and ends the loop. The predicate runs once per name in a pass, so no price is
  // paid twice.
  while (std::erase_if(names, [this](const VString& name) { return LearnSkill(name); }) > 0)
    hasLearned = true;
  return hasLearned;
}

void SkillManager::RecordSpentPoints() const
{
  constexpr int kStatistic_SkillPoints1 = 20;
  constexpr int kStatistic_SkillPoints2 = 21;
  constexpr int kStatistic_AllSkills = 26;
  const int spent = GetSpentSkillPoints();
  GetAchievementTracker().SetStat(kStatistic_SkillPoints1, spent, true);
  GetAchievementTracker().SetStat(kStatistic_SkillPoints2, spent, true);
  if (spent == GetTotalSkillPoints())
    GetAchievementTracker().SetStat(kStatistic_AllSkills, 1);
}

int SkillManager::GetLearnableSkillPoints(std::string_view name) const
{
  const LearnableSkill* record = FindRecord(name);
  // The fallback equals the default of LearnableSkill::m_Points.
  return record ? record->m_Points : 1;
}

// Unlike FindRecord, it passes over a record without an icon and tries later ones with the same
// name.
VString SkillManager::GetLearnableSkillIcon(std::string_view name) const
{
  for (const LearnableSkill& record : m_LearnableSkills)
    if (record.m_Name == name && !record.m_Icon.IsEmpty())
      return record.m_Icon;
  return {};
}

// Computed from the records and not stored, so a new price in the file also counts for skills
// learned earlier.
int SkillManager::GetSpentSkillPoints() const
{
  int points = 0;
  for (const LearnableSkill& record : m_LearnableSkills)
    points += IsLearned(record.m_Name) ? record.m_Points : 0;
  return points;
}

int SkillManager::GetEarnedSkillPoints() const
{
  return GetSpentSkillPoints() + m_Avatar.m_Experience.UnusedSkillPoints;
}

// Includes unlearned records; RecordSpentPoints compares the spent points with this sum to see
// whether everything is learned.
int SkillManager::GetTotalSkillPoints() const
{
  int points = 0;
  for (const LearnableSkill& record : m_LearnableSkills)
    points += record.m_Points;
  return points;
}
