/*
 * Searches a vector of weak pointers from start to end, so adding, removing and testing take time
 * in proportion to its size. A disposed entity leaves an entry that reads as null.
 */
#include "Game/Cutscenes/EntitySet.h"

#include <algorithm>

static auto IsEntity(const VisBaseEntity_cl* entity)
{
  return [entity](const VWeakPtr<VisBaseEntity_cl>& member) { return member.Get() == entity; };
}

bool EntitySet::Add(VisBaseEntity_cl* entity)
{
  if (!entity || Contains(entity))
    return false;
  m_Entities.emplace_back(entity);
  return true;
}

bool EntitySet::Remove(VisBaseEntity_cl* entity)
{
  // Without the null test, null would match the entries of disposed entities.
  return entity && std::erase_if(m_Entities, IsEntity(entity)) > 0;
}

bool EntitySet::Contains(const VisBaseEntity_cl* entity) const
{
  return entity && std::ranges::any_of(m_Entities, IsEntity(entity));
}

bool EntitySet::IsEmpty() const
{
  // True if there are no entries or only null ones.
  return std::ranges::all_of(m_Entities, IsEntity(nullptr));
}

std::vector<VisBaseEntity_cl*> EntitySet::GetEntities() const
{
  std::vector<VisBaseEntity_cl*> entities;
  for (const VWeakPtr<VisBaseEntity_cl>& member : m_Entities)
  {
    if (member)
      entities.push_back(member.Get());
  }
  return entities;
}
