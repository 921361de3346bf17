#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "tests/Support/SceneFixture.h"
#include "tests/Support/TempFolder.h"

// A scene with model files that the test writes.
class ModelFixture : public SceneFixture
{
protected:
  ModelFixture() { Vision::File.AddDataDirectory(m_Folder.GetPath(), true); }
  ~ModelFixture() override
  {
    PurgeAllResourceManager();
    Vision::File.RemoveDataDirectory(m_Folder.GetPath());
  }

  // Makes a square of that size around the origin, facing up. Each name is a surface. The surfaces are stripes along y.
  static VMeshData MakeFloor(float size, const std::vector<const char*>& surfaceNames = {"wood_floor_room01"})
  {
    VMeshData mesh;
    mesh.boundingBox = {{-size / 2, -size / 2, 0}, {size / 2, size / 2, 0}};
    const float width = size / static_cast<float>(surfaceNames.size());
    for (const char* name : surfaceNames)
    {
      const uint32_t first = static_cast<uint32_t>(mesh.vertices.size());
      const float right = -size / 2 + width * static_cast<float>(mesh.submeshes.size());
      for (const hkvVec2& corner : {hkvVec2(-size / 2, right), hkvVec2(size / 2, right),
                                    hkvVec2(size / 2, right + width), hkvVec2(-size / 2, right + width)})
        mesh.vertices.push_back({{corner.x, corner.y, 0}, {0, 0, 1}, {1, 0, 0, 1}, {}});
      VSubmeshData submesh;
      submesh.surfaceName = name;
      submesh.firstIndex = static_cast<uint32_t>(mesh.indices.size());
      submesh.indexCount = 6;
      mesh.submeshes.push_back(submesh);
      for (const uint32_t corner : {0u, 2u, 1u, 0u, 3u, 2u})
        mesh.indices.push_back(first + corner);
    }
    return mesh;
  }

  // Makes a floor with two bones, the second 100 above the first. Each carries half of the floor.
  static VMeshData MakeBonedFloor()
  {
    VMeshData mesh = MakeFloor(100, {"left", "right"});
    mesh.skeleton.name = "stand";
    mesh.skeleton.bones = {{"Root", -1, {0, 0, 50}, {}, 0}, {"Arm", 0, {0, 0, 100}, {}, 0}};
    mesh.boneWeights.resize(mesh.vertices.size());
    for (size_t i = 4; i < 8; ++i)
      mesh.boneWeights[i].bones[0] = 1;
    return mesh;
  }

  void Write(const char* name, VMeshData mesh) const
  {
    const std::vector<uint8_t> file = MakeMeshFile(mesh);
    m_Folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
  }

  TempFolder m_Folder;
};
