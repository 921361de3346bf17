/*
 * Turns a render mesh into a Bullet triangle shape on a worker thread. The constructor copies what
 * cooking needs into the object's own arrays and then schedules Run, so those arrays must not
 * change afterwards. GetShape and the destructor wait for that task, and the cache shares one
 * cooked mesh for each file name.
 */
#include "Engine/Physics/Bullet/CookedMesh.h"

#include "Engine/Physics/Bullet/Conversion.h"
#include "Engine/Scene/Meshes/Mesh.h"

#include <btBulletCollisionCommon.h>

CookedMesh::CookedMesh(const VMeshData& mesh)
{
  constexpr int kCookingPriority = 2;
  m_Coordinates.reserve(3 * mesh.vertices.size());
  for (const VMeshVertex& vertex : mesh.vertices)
  {
    const hkvVec3 position = vertex.position * kMetresPerUnit;
    m_Coordinates.insert(m_Coordinates.end(), {position.x, position.y, position.z});
  }
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    if (submesh.levelOfDetail > 0)
      continue;
    const auto first = mesh.indices.begin() + submesh.firstIndex;
    // Drops an incomplete last triangle: 7 indices give 7 / 3 * 3 = 6.
    m_Indices.insert(m_Indices.end(), first, first + submesh.indexCount / 3 * 3);
    // Only the new triangles get this value, because resize leaves earlier ones alone. Submeshes
    // of 6 and 3 indices give the list 0, 0, 1.
    m_TriangleSurfaces.resize(m_Indices.size() / 3, static_cast<uint32_t>(m_SurfaceNames.size()));
    m_SurfaceNames.push_back(submesh.surfaceName);
  }
  Vision::GetThreadManager()->ScheduleTask(this, kCookingPriority);
}

CookedMesh::~CookedMesh()
{
  // Run works on the members, so they must outlive it.
  Vision::GetThreadManager()->WaitForTask(this);
}

void CookedMesh::Run()
{
  constexpr int kMaxCompressedTriangles = 1 << (31 - MAX_NUM_PARTS_IN_BITS);
  const int triangleCount = static_cast<int>(m_TriangleSurfaces.size());
  if (triangleCount == 0)
    return;
  // Bullet keeps pointers to both arrays instead of copying them.
  m_Triangles = std::make_unique<btTriangleIndexVertexArray>(triangleCount, m_Indices.data(), 3 * int{sizeof(int)},
                                                             static_cast<int>(m_Coordinates.size() / 3),
                                                             m_Coordinates.data(), 3 * int{sizeof(float)});
  m_Shape = std::make_unique<btBvhTriangleMeshShape>(m_Triangles.get(), triangleCount < kMaxCompressedTriangles);
}

btBvhTriangleMeshShape* CookedMesh::GetShape()
{
  Vision::GetThreadManager()->WaitForTask(this);
  return m_Shape.get();
}

const VString& CookedMesh::GetSurfaceName(int triangle) const
{
  return m_SurfaceNames[m_TriangleSurfaces[static_cast<size_t>(triangle)]];
}

CookedMesh& CookedMeshCache::Get(const VBaseMesh& mesh)
{
  VSmartPtr<CookedMesh>& cooked = m_Meshes[mesh.GetFilename()];
  if (!cooked)
    cooked = new CookedMesh(mesh.GetData());
  return *cooked;
}

void CookedMeshCache::DropUnused()
{
  // A count of one means that only the cache still holds the mesh.
  std::erase_if(m_Meshes, [](const auto& entry) { return entry.second->GetRefCount() == 1; });
}
