#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/VString.h"

#include <map>
#include <vector>

class VBaseMesh;
class VMeshData;
class btBvhTriangleMeshShape;
class btTriangleIndexVertexArray;

// The triangles of a mesh with their bounding-volume hierarchy, which is built by a worker thread.
class CookedMesh : public VRefTarget, private VThreadedTask
{
public:
  explicit CookedMesh(const VMeshData& mesh);
  ~CookedMesh() override;

  btBvhTriangleMeshShape* GetShape();  // waits for the worker; null without triangles
  const VString& GetSurfaceName(int triangle) const;

private:
  void Run() override;

  std::vector<float> m_Coordinates;  // metres, three for each vertex
  std::vector<int> m_Indices;
  std::vector<uint32_t> m_TriangleSurfaces;  // indices into m_SurfaceNames
  std::vector<VString> m_SurfaceNames;
  std::unique_ptr<btTriangleIndexVertexArray> m_Triangles;
  std::unique_ptr<btBvhTriangleMeshShape> m_Shape;
};

// Shares cooked meshes between the instances of a mesh file.
class CookedMeshCache
{
public:
  CookedMesh& Get(const VBaseMesh& mesh);  // starts cooking on the first use of a mesh
  void DropUnused();

private:
  std::map<VString, VSmartPtr<CookedMesh>, VLessI> m_Meshes;
};
