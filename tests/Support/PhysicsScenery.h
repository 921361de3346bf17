#pragma once

#include "Engine/Navigation/NavMeshFile.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <functional>

// Makes a box of twelve triangles with one surface.
inline VMeshData MakeBoxMeshData(const hkvVec3& low, const hkvVec3& high, const char* surfaceName = "conc_room_test01")
{
  VMeshData mesh;
  mesh.boundingBox = {low, high};
  for (int i = 0; i < 8; ++i)
  {
    const hkvVec3 corner(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z);
    mesh.vertices.push_back({corner, {0, 0, 1}, {1, 0, 0, 1}, {}});
  }
  mesh.indices = {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                  2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
  VSubmeshData& submesh = mesh.submeshes.emplace_back();
  submesh.surfaceName = surfaceName;
  submesh.indexCount = static_cast<uint32_t>(mesh.indices.size());
  return mesh;
}

// Creates floors, walls and navigation meshes without files. They are removed together with this object.
//
//   m_Scenery.AddFloor();
//   m_Scenery.AddSolidBox({200, -100, 0}, {230, 100, 300});
//   m_Scenery.AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0});
class PhysicsScenery
{
public:
  ~PhysicsScenery()
  {
    for (const VSmartPtr<VisStaticMeshInstance_cl>& instance : m_Instances)
      instance->DisposeObject();
  }

  VisStaticMeshInstance_cl* AddSolidBox(const hkvVec3& low, const hkvVec3& high,
                                        const char* surfaceName = "conc_room_test01")
  {
    static int count = 0;
    const VSmartPtr<VStaticMesh> mesh =
        VStaticMesh::CreateFromData(FormatString("box %d", ++count).AsChar(), MakeBoxMeshData(low, high, surfaceName));
    auto* instance = new VisStaticMeshInstance_cl;
    instance->SetMesh(mesh);
    return m_Instances.emplace_back(instance);
  }

  // Adds a floor of 40 x 40 m with its top at height 0.
  VisStaticMeshInstance_cl* AddFloor(const char* surfaceName = "wood_room_test01")
  {
    return AddSolidBox({-2000, -2000, -50}, {2000, 2000, 0}, surfaceName);
  }

  // Adds stairs that rise towards +x. They start at the middle of the first step's lower edge.
  void AddStairs(const hkvVec3& start, int count, float rise = 18, float run = 30, float width = 200)
  {
    for (float step = 0; step < static_cast<float>(count); ++step)
      AddSolidBox(start + hkvVec3(step * run, -width / 2, 0),
                  start + hkvVec3((step + 1) * run, width / 2, (step + 1) * rise));
  }

  // Makes squares of two nodes each, at the height of the low corner. The function selects squares by their centre.
  static NavMeshData MakeFlatNavMesh(const hkvVec3& low, const hkvVec3& high,
                                     const std::function<bool(const hkvVec3&)>& isWalkable = nullptr, float size = 100)
  {
    NavMeshData data;
    NavMeshData::Sector& sector = data.sectors.emplace_back();
    sector.name = "test";
    for (float y = low.y; y < high.y; y += size)
    {
      for (float x = low.x; x < high.x; x += size)
      {
        if (isWalkable && !isWalkable({x + size / 2, y + size / 2, low.z}))
          continue;
        const uint32_t first = static_cast<uint32_t>(sector.vertices.size());
        for (const hkvVec2 corner :
             {hkvVec2(x, y), hkvVec2(x + size, y), hkvVec2(x + size, y + size), hkvVec2(x, y + size)})
          sector.vertices.emplace_back(corner.x, corner.y, low.z);
        sector.nodes.emplace_back().vertices = {first, first + 1, first + 2};
        sector.nodes.emplace_back().vertices = {first, first + 2, first + 3};
      }
    }
    data.LinkNeighbours();
    return data;
  }

  // Makes such a mesh and uses it for the scene. It is removed with the game.
  static void AddFlatNavMesh(const hkvVec3& low, const hkvVec3& high,
                             const std::function<bool(const hkvVec3&)>& isWalkable = nullptr, float size = 100)
  {
    VXaitMapNavmeshResourceManager::GlobalManager().Add("test.nav", MakeFlatNavMesh(low, high, isWalkable, size));
  }

private:
  std::vector<VSmartPtr<VisStaticMeshInstance_cl>> m_Instances;
};
