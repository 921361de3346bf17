#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <vector>

struct AIContext;
struct AIZoneContext;

struct AILineOfFire
{
  hkvVec3 from;  // the shooter's eye
  hkvVec3 to;    // the point that the shooter aimed at
};

// The lines along which the guards of a zone have fired in the last seconds. Other guards keep out of them.
class AILineOfFireRegistry
{
public:
  explicit AILineOfFireRegistry(const AIZoneContext& zone) : m_Zone(zone) {}

  void Update();                      // removes expired lines
  void AddLine(const AIContext& ai);  // adds the line from the guard to its threat
  void RemoveLinesOfAI(const AIContext& ai);
  void CollectLinesOfOthers(std::vector<AILineOfFire>& lines, const AIContext& ai) const;  // oldest first
  static bool IsPointInLinesOfFire(const std::vector<AILineOfFire>& lines, const hkvVec3& point);
  void Serialize(const AIContext& ai);  // reads or writes the guard's lines in the current save stream

private:
  struct Entry
  {
    AILineOfFire line;
    const AIContext* owner;
    float time;  // time of the shot on the zone's clock
  };

  const AIZoneContext& m_Zone;
  AIVector<Entry> m_Entries;  // oldest first
};

void RegisterLineOfFireConsoleVariables();
