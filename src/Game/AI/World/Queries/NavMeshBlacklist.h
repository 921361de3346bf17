#pragma once

#include "Engine/Base/Math/Vector.h"

#include <vector>

// Positions that a guard has found unsuitable. The guard avoids them as long as the threat stays near its position of
// that time.
class AINavMeshBlacklist
{
public:
  void Add(const hkvVec3& positionOnNavMesh, const hkvVec3& threatPos)
  {
    m_blacklist.push_back({positionOnNavMesh, threatPos});
  }
  void Update(const hkvVec3& threatPosition);  // called once a frame
  void Serialize();                            // reads or writes the current save stream
  std::vector<hkvVec3> GetPositions() const;

private:
  struct Entry
  {
    hkvVec3 positionOnNavMesh;
    hkvVec3 threatPos;
  };
  std::vector<Entry> m_blacklist;
};

extern float ai_navMeshBlacklistRadius;
void RegisterNavMeshBlacklistConsoleVariables();
