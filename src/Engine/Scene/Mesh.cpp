/*
 * Loads entity meshes and shares them by file name. LoadFromFile looks in the manager first and
 * registers a mesh only after Reload has filled it with data and surfaces.
 */
#include "Engine/Scene/Mesh.h"

#include "Engine/Base/Vision.h"

static IVResourceManager& GetMeshManager()
{
  // Created on first use and not deleted, so it outlasts other static objects that still hold
  // meshes at exit.
  static IVResourceManager& manager = *new IVResourceManager("Meshes");
  return manager;
}

VisSurface_cl::VisSurface_cl(VDynamicMesh* mesh, const VSubmeshData& data)
    : m_UserData(data.userData),
      m_TextureNames{data.diffuseTexture, data.normalTexture, data.glossTexture},
      m_Transparency(data.transparency),
      m_Name(data.surfaceName),
      m_Mesh(mesh)
{}

VDynamicMesh* VDynamicMesh::LoadFromFile(const char* fileName)
{
  if (VManagedResource* known = GetMeshManager().FindResource(fileName))
    return static_cast<VDynamicMesh*>(known);
  VSmartPtr<VDynamicMesh> mesh(new VDynamicMesh(fileName));
  mesh->EnsureLoaded();
  // A failed mesh isn't registered, so the next request tries the file again.
  if (!mesh->IsLoaded())
    return nullptr;
  GetMeshManager().SetKeepsUnused(true);
  GetMeshManager().AddResource(mesh);
  Vision::Callbacks.OnModelLoaded.TriggerCallbacks();
  return mesh;
}

bool VDynamicMesh::Reload()
{
  if (!LoadMeshFile(GetFilename().AsChar(), m_Data))
    return false;
  // Appends, so it relies on Unload having emptied the list.
  for (const VSubmeshData& submesh : m_Data.submeshes)
    m_Surfaces.emplace_back(new VisSurface_cl(this, submesh));
  return true;
}

void VDynamicMesh::Unload()
{
  m_Surfaces.clear();
  m_Data = VMeshData();
}
