/*
 * Keeps weak references to noticed corpses, refuses duplicates when one is added, and exchanges
 * them with the save stream as a count followed by one object reference each.
 */
#include "Game/AI/World/KnownCorpses.h"

#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

bool AIKnownCorpseList::Contains(const VisBaseEntity_cl* entity) const
{
  // The null check matters because an expired reference also yields null and would otherwise
  // match.
  return entity && std::ranges::any_of(m_Corpses, [&](const auto& corpse) { return corpse.Get() == entity; });
}

bool AIKnownCorpseList::Add(VisBaseEntity_cl* entity)
{
  if (!entity || Contains(entity))
    return false;
  m_Corpses.emplace_back(entity);
  return true;
}

void AIKnownCorpseList::PurgeDead()
{
  std::erase_if(m_Corpses, [](const auto& corpse) { return !corpse; });
}

// Removes deleted corpses first, because they can't be saved.
void AIKnownCorpseList::Save()
{
  PurgeDead();
  GetSaveStream()->ExchangeCount(m_Corpses.size(), 1);
  for (const VWeakPtr<VisBaseEntity_cl>& corpse : m_Corpses)
    WriteObjectReferenceString(corpse.Get());
}

void AIKnownCorpseList::Load()
{
  // Loading replaces the list instead of adding to it.
  m_Corpses.clear();
  const int32_t count = GetSaveStream()->ExchangeCount(0, 1);
  for (int32_t i = 0; i < count; ++i)
    m_Corpses.emplace_back(VCast<VisBaseEntity_cl>(ReadObjectReferenceString()));
}
