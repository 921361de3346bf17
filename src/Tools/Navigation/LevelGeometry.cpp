/*
 * Gathers what a walker meets in a level: blocking triangles in world space, places where
 * characters start, and waypoints. Load first takes the objects of the scene file, whose triangles
 * go to the nearest zone, and then those of each zone file, whose triangles belong to that zone.
 * The list of triangle zones must grow in step with the triangles, so the order of these steps
 * matters. If a file or a mesh cannot be read, the whole result is dropped.
 */
#include "Tools/Navigation/LevelGeometry.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Loading/SceneFile.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <algorithm>

namespace
{
VString GetPropertyText(const VObjectRecord& object, const char* name)
{
  const auto property = std::ranges::find(object.properties, VString(name), &VPropertyRecord::name);
  return property != object.properties.end() ? property->value : VString();
}

bool IsOfClass(const VObjectRecord& object, std::string_view className)
{
  // A class name that is not registered matches no object.
  const VType* type = Vision::FindType(className);
  return type && object.type->IsDerivedFrom(*type);
}

// Returns whether characters have to walk around the object. Doors, movable bodies, covers, ledges, sound traps and
// triggers belong to other classes and are ignored.
bool BlocksWalking(const VObjectRecord& object)
{
  // Compares the exact type, so objects of derived classes go on to the test of the flag below. A
  // static mesh blocks unless its mask is "0".
  if (object.type == &VisStaticMeshInstance_cl::s_Type)
    return GetPropertyText(object, "CollisionMask") != "0";
  const VString flag = GetPropertyText(object, "PhysicBlocker");
  return IsOfClass(object, "VaelPhysicBlocker") && (flag.EqualsI("TRUE") || flag == "1");
}

bool IsCharacterStart(const VObjectRecord& object)
{
  return object.key.EqualsI("avatar") || IsOfClass(object, "GrannyEntity") || IsOfClass(object, "AIWaypoint");
}

std::vector<LevelGeometry::Waypoint> GetWaypoints(const VLevelObjects& objects)
{
  std::vector<LevelGeometry::Waypoint> waypoints;
  for (const VObjectRecord& object : objects.m_Objects)
  {
    if (IsOfClass(object, "AIWaypoint"))
      waypoints.push_back({object.id, object.placement.position});
  }
  return waypoints;
}

// Returns the zone whose box is nearest to the point.
int FindNearestZone(const VSceneFile& scene, const hkvVec3& point)
{
  // Clamps the point to the box, so the distance is 0 inside it. On a tie the first zone wins.
  // Without zones the result is 0, which fits the single name that Load adds in that case.
  const auto getDistance = [&point](const VZoneRecord& zone) {
    hkvVec3 nearest;
    for (int i = 0; i < 3; ++i)
      nearest[i] = std::max(zone.boundingBox.m_vMin[i], std::min(point[i], zone.boundingBox.m_vMax[i]));
    return nearest.GetDistanceTo(point);
  };
  return static_cast<int>(std::ranges::min_element(scene.m_Zones, {}, getDistance) - scene.m_Zones.begin());
}

bool AddObjectTriangles(const VPlacement& placement, std::vector<VTriangle>& triangles)
{
  VMeshData mesh;
  if (!LoadMeshFile(placement.model.AsChar(), mesh))
    return false;
  const hkvVec3& scale = placement.scaling;
  const auto place = [&](const hkvVec3& point) {
    return placement.position + placement.rotation * hkvVec3(point.x * scale.x, point.y * scale.y, point.z * scale.z);
  };
  // An odd number of negative factors turns the winding around. A scale of (-1, 1, 1) has already
  // made the triangle counter-clockwise, so b and c keep their order; otherwise they are swapped.
  const bool isMirrored = scale.x * scale.y * scale.z < 0.0f;
  const VMeshTree tree(mesh);
  for (int i = 0; i < tree.GetTriangleCount(); ++i)
  {
    const auto [a, b, c] = tree.GetTriangle(i);
    // Triangles in mesh files are clockwise.
    triangles.push_back({place(a), place(isMirrored ? b : c), place(isMirrored ? c : b)});
  }
  return true;
}

bool AddLevelObjects(const VLevelObjects& objects, LevelGeometry& geometry)
{
  for (const VObjectRecord& object : objects.m_Objects)
  {
    // The two tests are independent, so one object can be a start and also add triangles. A
    // blocking object without a model is skipped and is not an error.
    if (IsCharacterStart(object))
      geometry.starts.push_back(object.placement.position);
    if (BlocksWalking(object) && !object.placement.model.IsEmpty() &&
        !AddObjectTriangles(object.placement, geometry.triangles))
      return false;
  }
  return true;
}
}

std::optional<LevelGeometry> LevelGeometry::Load(const VString& sceneFile)
{
  VSceneFile scene;
  LevelGeometry geometry;
  if (!scene.Read(sceneFile.AsChar()) || !AddLevelObjects(scene.m_Objects, geometry))
    return std::nullopt;
  // Must run before the zone files are read, while the list holds only the scene's own triangles.
  // The centre of each triangle decides its zone.
  for (const VTriangle& triangle : geometry.triangles)
    geometry.triangleZones.push_back(FindNearestZone(scene, (triangle.a + triangle.b + triangle.c) / 3.0f));

  char folder[kMaxPathSize];
  VPathHelper::GetFileDir(sceneFile.AsChar(), folder);
  for (const VZoneRecord& zone : scene.m_Zones)
  {
    VLevelObjects objects;
    if (!objects.ReadZoneFile(VPathHelper::CombineDirAndFile(folder, zone.name + ".zone").AsChar()) ||
        !AddLevelObjects(objects, geometry))
      return std::nullopt;
    // Fills in only the entries for triangles that this zone has added. The zone's name is pushed
    // afterwards, so the count of names is still its index: if the second zone takes the total
    // from 100 to 120, the 20 new entries get 1.
    geometry.triangleZones.resize(geometry.triangles.size(), static_cast<int>(geometry.zoneNames.size()));
    geometry.zoneNames.push_back(zone.name);
    geometry.waypoints.push_back(GetWaypoints(objects));
  }
  // A scene without zones counts as one zone, named after its file.
  if (geometry.zoneNames.empty())
    geometry.zoneNames.push_back(VPathHelper::GetFilenameNoExt(sceneFile.AsChar()));
  return geometry;
}
