/*
 * Keeps the program's single table of stage states, in which a lookup by name ignores case and
 * adds a missing stage.
 */
#include "Game/World/StageTable.h"

#include <algorithm>

StageTable& GetStageTable()
{
  static StageTable table;
  return table;
}

VaelStageState* StageTable::GetStage(const VString& name)
{
  if (name.IsEmpty())
    return nullptr;
  const auto found = std::ranges::find_if(m_Stages, [&](const auto& stage) { return stage->GetName().EqualsI(name); });
  return found != m_Stages.end() ? found->get() : m_Stages.emplace_back(new VaelStageState(name)).get();
}
