#pragma once

#include <cstdint>
#include <vector>

class ZoneResource;

// Returns the state of all objects in a loaded zone, or in the main layer if the zone is null. It is kept while the
// zone is unloaded, and is a part of saved games. Flags and removed objects are not included; ConditionManager and
// ZoneContent store those.
std::vector<uint8_t> SaveZoneState(ZoneResource* zone);
void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state);

// When several zones are restored together, all objects get their transforms before any object reads its own state.
struct ZoneState
{
  ZoneResource* zone;
  std::vector<uint8_t> data;
};
void RestoreZoneStates(const std::vector<ZoneState>& states);
