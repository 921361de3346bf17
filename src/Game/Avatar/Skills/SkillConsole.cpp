/*
 * Offers console commands to inspect and change what the avatar has learned. RegisterSkillConsole
 * ties each command name to a function, which receives the current avatar's SkillManager and the
 * arguments. Commands that set or clear "skill_" flags themselves must call UpdateValues
 * afterwards, since the value table and the skill objects don't follow the flags on their own.
 */
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
using SkillRecord = SkillManager::LearnableSkill;

bool IsRecordLearned(const SkillRecord& record)
{
  // Asks the flag itself, whereas SkillManager::IsLearned asks the value table that is built from
  // the flags.
  return GetGameGlobals()->IsFlagSet("skill_" + record.m_Name);
}

VString DescribeRecord(const SkillManager& skills, const SkillRecord& record)
{
  if (IsRecordLearned(record))
    return " (learned)";
  if (!skills.CanLearnSkill(record.m_Name) && skills.GetAvatar().m_Experience.UnusedSkillPoints >= 1)
    return " (depends on unlearned " + record.m_Depends + ")";
  return record.m_Depends.IsEmpty() ? "" : " (depends on " + record.m_Depends + ")";
}

void ListSkills(SkillManager& skills, const ConsoleArgs&)
{
  constexpr int kWidestColumn = 64;
  int width = 0;
  for (const SkillRecord& record : skills.GetLearnableSkills())
    width = std::max(width, record.m_Name.GetLength());
  // The width is a minimum for the padding and cuts nothing off: if the longest name has 12
  // characters, the notes line up after column 12, while a name of 70 is printed whole and pushes
  // its own note to the right.
  width = std::min(width, kWidestColumn);
  for (const SkillRecord& record : skills.GetLearnableSkills())
    DebugPrint("%-*s%s", width, record.m_Name.AsChar(), DescribeRecord(skills, record).AsChar());
}

void ListValues(SkillManager& skills, const ConsoleArgs&)
{
  for (const auto& [name, value] : skills.GetValues())
    DebugPrint("%s = %f", name.AsChar(), static_cast<double>(value));
}

// Follows the normal rules, including the price in skill points. The last message covers the
// remaining refusals: an unknown name, a skill that is already learned, an unlearned dependency,
// or a price above the points that are left.
void LearnSkill(SkillManager& skills, const ConsoleArgs& args)
{
  // The count includes the command itself, so the skill's name is argument 1.
  if (args.GetCount() < 2)
    DebugPrint("usage: skills_learn <name of skill to learn>");
  else if (skills.CanLearnSkill(args.GetString(1)))
    skills.LearnSkill(args.GetString(1));
  else if (skills.GetAvatar().m_Experience.UnusedSkillPoints < 1)
    DebugPrint("Not enough skill points.");
  else
    DebugPrint("%s can not be learned.", args.GetString(1));
}

// Sets the flag directly, so neither points nor dependencies are checked and the achievement
// statistics are not updated.
void SetSkill(SkillManager& skills, const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return DebugPrint("usage: skills_set <name of skill to force-learn>");
  const std::string_view name = args.GetString(1);
  // With "all", the difficulty records are left out, because the difficulty setting decides which
  // of them is learned.
  if (name != "all")
    GetGameGlobals()->SetFlag(VString("skill_") + name);
  else
    for (const SkillRecord& record : skills.GetLearnableSkills())
      if (!record.m_Name.BeginsWith("difficulty_"))
        GetGameGlobals()->SetFlag("skill_" + record.m_Name);
  skills.UpdateValues();
}

void UnsetSkill(SkillManager& skills, const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return DebugPrint("usage: skills_unset <name of skill to unlearn>");
  if (!skills.IsLearned(args.GetString(1)))
    return DebugPrint("%s not learned.", args.GetString(1));
  // Records that depend on this one keep their flags, and the avatar's points stay as they are.
  GetGameGlobals()->ClearFlag(VString("skill_") + args.GetString(1));
  skills.UpdateValues();
}

void ShowOrSetPoints(SkillManager& skills, const ConsoleArgs& args)
{
  // A reference, so the assignment below changes the avatar's own count. Learned skills are not
  // affected.
  int& points = skills.GetAvatar().m_Experience.UnusedSkillPoints;
  if (args.GetCount() > 1)
    points = args.GetInt(1);
  else
    DebugPrint("You have %i unused skill point%s.", points, points == 1 ? "" : "s");
}
}

void RegisterSkillConsole()
{
  constexpr struct
  {
    const char* name;
    const char* helpText;
    void (*run)(SkillManager& skills, const ConsoleArgs& args);
  } kCommands[] = {
      {"skills_list", "List all learnable skills and whether they are learned or not.", ListSkills},
      {"skills_vars", "List all skill variables that have been set because of learned skills.", ListValues},
      {"skills_learn", "Try to learn a skill (if you have the skill point and it can be learned).", LearnSkill},
      {"skills_set", "Force-learn a skill without reducing skill points and even if you don't met requirements.",
       SetSkill},
      {"skills_unset", "Unlearn a skill. (No skill point refunding!)", UnsetSkill},
      {"skills_points", "Set or print the number of unused skill points.", ShowOrSetPoints},
  };
  // The function pointer is copied into the lambda because the table is local and is gone when a
  // command runs. The avatar is looked up on each call, since it may not exist yet or may have
  // been replaced.
  for (const auto& command : kCommands)
    new ConsoleCommand(command.name, command.helpText, [run = command.run](const ConsoleArgs& args) {
      if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
        run(avatar->GetSkillManager(), args);
      else
        DebugPrint("No avatar, can't execute SkillManager functions just yet");
    });
}
