#pragma once

#include "Engine/Scene/Entity.h"

#include <vector>

// The corpses that a guard, or a whole zone, has already noticed. They raise no further alarm.
class AIKnownCorpseList
{
public:
  bool Contains(const VisBaseEntity_cl* entity) const;
  bool Add(VisBaseEntity_cl* entity);  // false for null and for one that is in the list
  void PurgeDead();                    // drops those that no longer exist
  int GetCount() const { return static_cast<int>(m_Corpses.size()); }
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetCorpses() const { return m_Corpses; }

  void Save();  // through the current save stream
  void Load();

private:
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Corpses;
};
