#pragma once

#include "Engine/Scene/Entity.h"

#include <vector>

// Entities in the order in which they were added, each once. An entity that is disposed leaves by itself.
class EntitySet
{
public:
  bool Add(VisBaseEntity_cl* entity);     // false if it is null or already a member
  bool Remove(VisBaseEntity_cl* entity);  // false if it is no member
  bool Contains(const VisBaseEntity_cl* entity) const;
  bool IsEmpty() const;
  void Clear() { m_Entities.clear(); }
  std::vector<VisBaseEntity_cl*> GetEntities() const;  // a copy, which may be walked while the set changes

private:
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Entities;
};
