#pragma once

#include <cstdint>
#include <vector>

class ZoneResource;

// What has happened to the objects of a loaded zone; for the main layer without a zone. Kept in memory while the zone
// is unloaded, and part of saved games. Its flags and what has been removed aren't in it: ConditionManager and
// ZoneContent keep them all the time.
std::vector<uint8_t> SaveZoneState(ZoneResource* zone);
void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state);

// Several at once: all objects are in their places before the first one reads what its class has saved.
struct ZoneState
{
  ZoneResource* zone;
  std::vector<uint8_t> data;
};
void RestoreZoneStates(const std::vector<ZoneState>& states);
