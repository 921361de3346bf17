#pragma once

#include <cstdint>
#include <vector>

class ZoneResource;

// What has happened to the objects of a loaded zone, and its flags; for the main layer without a zone. Kept in memory
// while the zone is unloaded, and part of saved games. What has been removed isn't in it: see ZoneContent.
std::vector<uint8_t> SaveZoneState(ZoneResource* zone);
void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state);
