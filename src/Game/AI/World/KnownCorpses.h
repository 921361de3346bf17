#pragma once

#include "Engine/Scene/Entity.h"

#include <vector>

// The corpses that a guard, or a whole zone, has already noticed. They raise no further alarm.
class AIKnownCorpseList
{
public:
  bool Contains(const VisBaseEntity_cl* entity) const;
  bool Add(VisBaseEntity_cl* entity);  // returns false for null and for a corpse that is in the list already
  void PurgeDead();                    // removes corpses that no longer exist
  int GetCount() const { return static_cast<int>(m_Corpses.size()); }
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetCorpses() const { return m_Corpses; }

  void Save();  // writes to the current save stream
  void Load();

private:
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Corpses;
};
