#include "Engine/Base/Files/Files.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "tests/Support/TempFolder.h"

#include <cmath>
#include <cstdlib>

// For any file of a zone's search waypoints, the tables must have their full size and finite distances.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("waypoints.xml", {reinterpret_cast<const char*>(data), size});

  AIWaypointTables tables{{301, 302}, {}, {}};
  VString error;
  if (tables.LoadTables("waypoints.xml", error) != error.IsEmpty() || tables.visibility.size() != 4)
    std::abort();
  for (const float distance : tables.reachability)
  {
    if (!std::isfinite(distance))
      std::abort();
  }
  return 0;
}
