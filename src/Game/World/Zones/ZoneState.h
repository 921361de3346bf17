#pragma once

#include <cstdint>
#include <vector>

class ZoneResource;

// Serialises the objects of a loaded zone, or of the main layer if the zone is null. The result is kept while the zone
// is unloaded, and is part of saved games. Flags and removed objects are not included; ConditionManager and ZoneContent
// keep those.
std::vector<uint8_t> SaveZoneState(ZoneResource* zone);
void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state);

// When several zones are restored together, all objects are positioned before any of them reads its own state.
struct ZoneState
{
  ZoneResource* zone;
  std::vector<uint8_t> data;
};
void RestoreZoneStates(const std::vector<ZoneState>& states);
