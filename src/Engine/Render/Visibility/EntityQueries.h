#pragma once

#include "Engine/Render/Visibility/Visibility.h"
#include "Engine/Scene/Entity.h"

// Asks the graphics card which entities are hidden behind the scene.
class VEntityQueries
{
public:
  void Request(VisBaseEntity_cl* entity);
  void Perform();  // draws the boxes of all that were requested since the last time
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
