#pragma once

#include "Game/AI/AITypes.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

class GrenadeDef;
class VString;
struct AIContext;

// The grenades that a kind of guard can throw, at most one of each type.
class AIGrenadeSet
{
public:
  struct Entry
  {
    const GrenadeDef* grenade = nullptr;
    float MinDistanceToTarget = 0.0f;  // measured from the thrower
    float MaxDistanceToTarget = 0.0f;
    float Weight = 0.0f;  // probability relative to the other grenades that fit the distance
  };

  // Sets the guard's chosen grenade to a random one that fits the distance to the threat and endangers no guard, or to
  // null.
  void ChooseGrenade(const AIContext& context) const;
  void AddDebugLines(const AIContext& context) const;

  AIVector<Entry> m_Entries;
  float ChanceToUseGrenade = 0.0f;  // 0 to 1
};

// The sets from "AIDB/AIGrenadeSets.xml", by name.
namespace AIGrenadeSets
{
bool LoadFromFile(VString& errorText);
const AIGrenadeSet* Find(const char* name);  // null if there is none
void Clear();
}
