#pragma once

#include "Engine/Render/Visibility/Visibility.h"
#include "Engine/Scene/Entity.h"

// Occlusion queries for entities: answered by the GPU, or by rays while drawing is off.
class VEntityQueries
{
public:
  void Request(VisBaseEntity_cl* entity);
  void Perform();  // issues the queries requested since the last call
  bool HasPassed(const VisBaseEntity_cl* entity);

private:
  struct Query
  {
    VWeakPtr<VisBaseEntity_cl> entity;
    VOcclusionQuery counter;
    bool isRequested = true;
    bool hasPassed = true;
  };
  Query* Find(const VisBaseEntity_cl* entity);

  std::vector<std::unique_ptr<Query>> m_Queries;
};
