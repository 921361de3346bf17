/*
 * Writes the table of a zone's search waypoints as XML text, with visibility and walking distance
 * for pairs of them. Sight is tested against the level's triangles, while distances come from a
 * path search on the scene's current navigation mesh. That mesh must therefore be loaded before
 * WriteWaypointTables is called, and must belong to the same level.
 */
#include "Tools/Navigation/WaypointTables.h"

#include "Engine/Base/Error.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"

#include <algorithm>

namespace
{
using Waypoint = LevelGeometry::Waypoint;

constexpr float kMaxDistanceToMesh = 50.0f;

bool IsOnMesh(const Waypoint& waypoint)
{
  return GetSceneNavMesh()->searchNearestPoint(waypoint.position, kMaxDistanceToMesh).node.IsValid();
}

// Returns whether somebody who looks around at one waypoint sees an intruder who crouches at the other. Low walls hide
// the intruder.
bool CanSee(const LevelGeometry& level, const Waypoint& from, const Waypoint& to)
{
  // In cm above the waypoint, which lies on the ground.
  constexpr hkvVec3 kEyeHeight(0, 0, 160), kCrouchingHeight(0, 0, 70);
  const auto isFree = [&](const hkvVec3& start, const hkvVec3& end) {
    return std::ranges::none_of(
        level.triangles, [&](const VTriangle& triangle) { return VTraceTriangle(start, end, triangle) <= 1.0f; });
  };
  // Both directions must be free, so the result is the same for either order and one entry can
  // serve the pair.
  return isFree(from.position + kEyeHeight, to.position + kCrouchingHeight) &&
         isFree(to.position + kEyeHeight, from.position + kCrouchingHeight);
}

float GetPathDistance(const Waypoint& from, const Waypoint& to)
{
  // Stays negative unless the search stores a length, which marks a pair without a way.
  float distance = -1.0f;
  SearchNavMeshPath(from.position, to.position, kMaxDistanceToMesh, 0, nullptr, &distance, SearchConfig());
  return distance;
}

std::string FormatEntry(const char* kind, const Waypoint& from, const Waypoint& to, float value)
{
  // Six significant digits: 1234.567 is written as 1234.57.
  return FormatString("  <%s fromWaypointUniqueID=\"%lld\" toWaypointUniqueID=\"%lld\">%.6g</%s>\n", kind,
                      static_cast<long long>(from.id), static_cast<long long>(to.id), value, kind)
      .AsChar();
}
}

std::optional<std::string> WriteWaypointTables(const LevelGeometry& level, size_t zone)
{
  const std::vector<Waypoint>& waypoints = level.waypoints[zone];
  std::string text = "<AIWaypoints>\n";
  for (size_t i = 0; i < waypoints.size(); ++i)
  {
    if (!IsOnMesh(waypoints[i]))
    {
      VisError_cl::Warning("the waypoint %lld of the zone %s is off the navigation mesh",
                           static_cast<long long>(waypoints[i].id), level.zoneNames[zone].AsChar());
      return std::nullopt;
    }
    // A search divides by the distance, so the distance of a waypoint from itself must not be 0.
    text += FormatEntry("Visibility", waypoints[i], waypoints[i], 1.0f);
    text += FormatEntry("Reachability", waypoints[i], waypoints[i], 1.0f);
    // Starts after i, so a pair is written once, from the earlier waypoint to the later. Three
    // waypoints give six entries of each kind, with those to themselves.
    for (size_t j = i + 1; j < waypoints.size(); ++j)
    {
      // The bool becomes 1 or 0 in the text.
      text += FormatEntry("Visibility", waypoints[i], waypoints[j], CanSee(level, waypoints[i], waypoints[j]));
      text += FormatEntry("Reachability", waypoints[i], waypoints[j], GetPathDistance(waypoints[i], waypoints[j]));
    }
  }
  return text + "</AIWaypoints>\n";
}
