/*
 * Turns the flat list of skill records into rows, one for each level of dependency, and writes
 * these rows as the XML of a dialog. GetSkillTreeRows starts with the root and calls GetNextRow
 * until a row holds nothing but empty names. BuildSkillTreeResource derives positions from row and
 * column, and appends connectors and icons to one text, which becomes a dialog resource in memory.
 * No state is kept between calls, so the records are read again each time.
 */
#include "Game/GUI/Menus/Skills/SkillTree.h"

#include "Engine/Gui/Dialog.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/Avatar/Skills/SkillManager.h"

#include <algorithm>
#include <set>
#include <string>

// The rows

static std::vector<VString> GetNextRow(const SkillManager& skills, const std::vector<VString>& row,
                                       std::set<VString>& placed)
{
  // Each name leaves at least one entry, so a row is never narrower than the one above it. If B
  // and C depend on A, and D depends on B, the rows are {A}, {B, C} and {D, empty}.
  std::vector<VString> next;
  for (const VString& name : row)
  {
    const size_t count = next.size();
    // The set also keeps a skill with several records from getting more than one icon.
    for (const SkillManager::LearnableSkill& skill : skills.GetLearnableSkills())
      if (!name.IsEmpty() && skill.m_Depends == name && placed.insert(skill.m_Name).second)
        next.push_back(skill.m_Name);
    if (next.size() == count)
      next.emplace_back();
  }
  return next;
}

SkillTreeRows GetSkillTreeRows(const SkillManager& skills, const VString& root)
{
  SkillTreeRows rows;
  std::set<VString> placed{root};  // prevents an endless loop if skills depend on each other in a circle
  std::vector<VString> row{root};
  while (std::ranges::any_of(row, [](const VString& name) { return !name.IsEmpty(); }))
  {
    rows.push_back(row);
    row = GetNextRow(skills, row, placed);
  }
  return rows;
}

std::vector<VString> GetSkillsOfTree(const SkillManager& skills, const VString& root)
{
  std::vector<VString> names;
  for (const std::vector<VString>& row : GetSkillTreeRows(skills, root))
    std::ranges::copy_if(row, std::back_inserter(names), [](const VString& name) { return !name.IsEmpty(); });
  return names;
}

// The dialog

namespace
{
constexpr int kTreeWidth = 492;  // GUI units from the left edge of the first column to the right edge of the last one
constexpr int kRowHeight = 150;

int GetColumnCentre(size_t column, size_t columnCount)
{
  // The columns share the width evenly. For three columns, half a column is 492 / 6 = 82, and the
  // centres are 82, 246 and 410. The count must not be zero.
  const int halfColumn = kTreeWidth / (2 * static_cast<int>(columnCount));
  return halfColumn * (2 * static_cast<int>(column) + 1);
}

void AppendConnectors(std::string& text, const std::vector<VString>& row, size_t previousCount, int rowTop)
{
  // A row that is wider than the previous one gets a single connector at a fixed place. With equal
  // widths, each skill gets its own connector, and free columns get none.
  if (previousCount < row.size())
    text += FormatString("<control template='SkillConnector1x2' pos='209,%i' />\n", rowTop + 44);
  if (previousCount != row.size())
    return;
  for (size_t column = 0; column < row.size(); ++column)
    if (!row[column].IsEmpty())
      text += FormatString("<control template='SkillConnector1x1' pos='%i,%i' />\n",
                           GetColumnCentre(column, row.size()) + 86, rowTop + 44);
}

void AppendIcon(std::string& text, const VString& skill, const VString& icon, int x, int y)
{
  std::string plainName = skill.AsChar();
  std::ranges::replace(plainName, '_', ' ');
  text += FormatString("<control ID='%s' iconskill='%s' template='SkillIcon' pos='%i,%i' debugtext='%s' />\n",
                       skill.AsChar(), icon.AsChar(), x, y, plainName.c_str());
}
}

VSmartPtr<VDialogResource> BuildSkillTreeResource(const SkillManager& skills, const VString& root)
{
  std::string text = FormatString("<root><DIALOG ID='%s' template='SkillSubDialog'>\n", root.AsChar()).AsChar();
  const SkillTreeRows rows = GetSkillTreeRows(skills, root);
  for (size_t i = 0; i < rows.size(); ++i)
  {
    const std::vector<VString>& row = rows[i];
    const int rowTop = static_cast<int>(i) * kRowHeight;
    if (i > 0)
      AppendConnectors(text, row, rows[i - 1].size(), rowTop);
    for (size_t column = 0; column < row.size(); ++column)
    {
      if (row[column].IsEmpty())
        continue;
      // A skill without its own icon is shown with the icon of the root.
      const VString icon = skills.GetLearnableSkillIcon(row[column]);
      AppendIcon(text, row[column], icon.IsEmpty() ? root : icon, GetColumnCentre(column, row.size()) + 39,
                 rowTop + 94);
    }
  }
  text += "</DIALOG></root>";
  return new VDialogResourceMemory(VGUIManager::GlobalManager(), text.c_str());
}
