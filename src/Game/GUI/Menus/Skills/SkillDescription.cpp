#include "Game/GUI/Menus/Skills/SkillDescription.h"

#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Texts/TextTable.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

VString FormatSkillDescription(const VString& text, const SkillManager::LearnableSkill& skill,
                               SkillTokenResolver resolver)
{
  std::string result = text.AsChar();
  size_t open = result.find('#');
  while (open != std::string::npos)
  {
    const size_t close = result.find('#', open + 1);
    if (close == std::string::npos)
      break;
    const float number = resolver(skill, result.substr(open + 1, close - open - 1).c_str());
    if (!std::isfinite(number))
    {
      open = close;  // the closing mark may also be the opening mark of a token
      continue;
    }
    const VString shown = FormatString("\uE105%.0f\uE103", number);
    result.replace(open, close + 1 - open, shown.AsChar());
    open = result.find('#', open + static_cast<size_t>(shown.GetLength()));
  }
  return result.c_str();
}

float GetSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token)
{
  constexpr float kCentimetresPerMetre = 100.0f;
  const auto value = skill.m_RecordValues.find(token);
  if (value == skill.m_RecordValues.end())
    return std::numeric_limits<float>::quiet_NaN();
  const bool isDistance = token.EndsWith("_distance") || token.EndsWith("_range");
  return std::abs(value->second) / (isDistance ? kCentimetresPerMetre : 1.0f);
}

float GetCommonSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token)
{
  if (token == "cost")
    return static_cast<float>(skill.m_Points);
  std::vector<const char*> endings{token.AsChar()};
  if (CompareNoCase(token, "duration") == 0)
    endings = {"effectduration", "length", "duration"};
  else if (CompareNoCase(token, "distance") == 0)
    endings = {"distance", "range"};
  for (const char* ending : endings)
    if (const float number = GetSkillNumber(skill, skill.m_Name + "_" + ending); !std::isnan(number))
      return number;
  return std::numeric_limits<float>::quiet_NaN();
}

const SkillManager::LearnableSkill* FindShownRecord(const SkillManager& skills, const VString& skillId)
{
  const std::vector<SkillManager::LearnableSkill>& records = skills.GetLearnableSkills();
  const auto record =
      std::ranges::find(records.rbegin(), records.rend(), skillId, &SkillManager::LearnableSkill::m_Name);
  return record != records.rend() ? &*record : nullptr;
}

static VString DescribeEffect(const SkillManager::LearnableSkill& skill, bool usesMouse)
{
  const TextTable& texts = GetGameGlobals()->GetTexts();
  VString textId = "ui_skills_" + skill.m_Name + "_desc";
  if (usesMouse && texts.HasText((textId + "_mouse").View()))
    textId += "_mouse";
  VString effect = FormatSkillDescription(texts.ResolveText(textId), skill, GetSkillNumber);
  TrimRight(effect);
  return effect;
}

VString DescribeSkill(const SkillManager::LearnableSkill& skill, bool usesMouse)
{
  const TextTable& texts = GetGameGlobals()->GetTexts();
  VString description = DescribeEffect(skill, usesMouse) + "\n";
  const auto appendLine = [&](const VString& info) {
    const VString line = texts.ResolveText("ui_skillmenu_info_" + info);
    description += "\n" + FormatSkillDescription(line, skill, GetCommonSkillNumber);
  };
  for (const VString& info : SplitString(skill.m_Info, ';', true))
    appendLine(info);
  if (skill.m_Points > 0)
    appendLine("cost");
  return description;
}
