/*
 * Stores each flag name as a lower-case copy and tells the caller whether adding or removing it
 * changed the set.
 */
#include "Game/App/ConditionFlags.h"

bool FlagSet::Contains(std::string_view name) const
{
  return m_Names.contains(name);
}

bool FlagSet::Add(std::string_view name)
{
  return !name.empty() && m_Names.insert(ToLowerCopy(name)).second;
}

bool FlagSet::Remove(std::string_view name)
{
  const auto found = m_Names.find(name);
  if (found == m_Names.end())
    return false;
  m_Names.erase(found);
  return true;
}
