#pragma once

#include "Engine/Scene/Entity.h"

#include <vector>

// A set of entities that keeps the order in which they were added. Disposed entities are removed automatically.
class EntitySet
{
public:
  bool Add(VisBaseEntity_cl* entity);     // false if the entity is null or already a member
  bool Remove(VisBaseEntity_cl* entity);  // false if the entity is not a member
  bool Contains(const VisBaseEntity_cl* entity) const;
  bool IsEmpty() const;
  void Clear() { m_Entities.clear(); }
  std::vector<VisBaseEntity_cl*> GetEntities() const;  // returns a copy, so the set may change during the iteration

private:
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Entities;
};
