#include "Game/World/ZoneState.h"

// The flags of the zone, then a record for each object.
std::vector<uint8_t> SaveZoneState(ZoneResource* /*zone*/)
{
  return {};
}

void RestoreZoneState(ZoneResource* /*zone*/, const std::vector<uint8_t>& /*state*/) {}
