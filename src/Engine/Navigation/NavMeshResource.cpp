/*
 * Loads navigation meshes, keeps them in one process-wide list and can show them as static meshes.
 * Load reads and parses a file and hands the data to Add, which appends the new mesh and then
 * raises the loaded callback. GetSceneNavMesh looks only at the first entry. The plugin empties
 * the list when the world ends and again at its own shutdown, and every mesh or container pointer
 * handed out before is then dangling.
 */
#include "Engine/Navigation/NavMeshResource.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshFile.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <limits>
#include <utility>

constinit VisCallback_cl VXaitCallbacks::OnAfterNavMeshLoaded;

// Meshes

// Returns the nodes as triangles, a little above the ground.
static VMeshData MakeDisplayTriangles(const NavMeshContainer& container)
{
  VMeshData mesh;
  for (const NavMeshNode& node : container.GetNodes())
  {
    // The order 0, 2, 1 reverses the winding that the node stores.
    for (const hkvVec3& corner : {node.vertices[0], node.vertices[2], node.vertices[1]})
    {
      const hkvVec3 position = corner + hkvVec3(0, 0, container.GetHeightOffset());
      // The index is taken before the vertex is added. Nodes share no vertices here, so two nodes
      // give six vertices and the indices 0 to 5.
      mesh.indices.push_back(static_cast<uint32_t>(mesh.vertices.size()));
      mesh.vertices.push_back({position, {0, 0, 1}, {1, 0, 0, 1}, {}});
      mesh.boundingBox.ExpandToInclude(position);
    }
  }
  VSubmeshData& submesh = mesh.submeshes.emplace_back();
  submesh.surfaceName = "DAMNED XAIT NAVMESH MATERIAL";
  submesh.indexCount = static_cast<uint32_t>(mesh.indices.size());
  return mesh;
}

VXaitMapNavmesh::VXaitMapNavmesh(const char* fileName, const NavMeshData& data)
    : m_FileName(fileName),
      m_Container(data)
{}

VXaitMapNavmesh::~VXaitMapNavmesh()
{
  if (m_StaticMesh)
    m_StaticMesh->DisposeObject();
}

void VXaitMapNavmesh::CreateStaticMesh()
{
  if (m_StaticMesh)
    return;
  m_StaticMesh = new VisStaticMeshInstance_cl;
  m_StaticMesh->SetCollisionBitmask(0);
  m_StaticMesh->m_CastsShadows = false;
  m_StaticMesh->SetMesh(VStaticMesh::CreateFromData(m_FileName.AsChar(), MakeDisplayTriangles(m_Container)));
  // Matches the initial false of m_IsVisible, so the first request to show the mesh counts as a
  // change.
  m_StaticMesh->SetVisibleBitmask(0);
}

void VXaitMapNavmesh::SetNavmeshVisiblility(bool visible)
{
  // The null test comes first, so a call before CreateStaticMesh leaves m_IsVisible as it was, and
  // a later request still takes effect. The exchange stores the new value and compares the old
  // one.
  if (!m_StaticMesh || std::exchange(m_IsVisible, visible) == visible)
    return;
  m_StaticMesh->SetVisibleBitmask(visible ? VisStaticMeshInstance_cl::kDefaultVisibleBitmask : 0u);
  // The shader provider leaves this surface alone.
  VisSurface_cl& surface = *m_StaticMesh->GetMesh()->GetSurfaces().front();
  if (!surface.GetTechnique())
    surface.SetTechnique(VisShaders_cl::LoadTechnique("ShaderLibs/Navigation.ShaderLib", "NavMesh"));
}

// Manager

VXaitMapNavmeshResourceManager& VXaitMapNavmeshResourceManager::GlobalManager()
{
  // Allocated once and never deleted, so no mesh is destroyed during static destruction. Meshes go
  // only through UnloadAll.
  static VXaitMapNavmeshResourceManager& manager = *new VXaitMapNavmeshResourceManager;
  return manager;
}

VXaitMapNavmesh* VXaitMapNavmeshResourceManager::Load(const char* fileName)
{
  bool isFound = false;
  const std::vector<uint8_t> bytes = Vision::File.ReadAll(fileName, &isFound);
  const std::optional<NavMeshData> data = isFound ? ReadNavMeshFile(bytes, fileName) : std::nullopt;
  return data ? Add(fileName, *data) : nullptr;
}

VXaitMapNavmesh* VXaitMapNavmeshResourceManager::Add(const char* name, const NavMeshData& data)
{
  // Each mesh has its own allocation, so the returned pointer stays valid while the vector grows.
  // Names are not compared: adding one twice gives two entries.
  VXaitMapNavmesh* mesh = m_Meshes.emplace_back(std::make_unique<VXaitMapNavmesh>(name, data)).get();
  // Raised after the append, so handlers can already find the mesh through the manager.
  VXaitCallbacks::OnAfterNavMeshLoaded.TriggerCallbacks();
  return mesh;
}

void VXaitMapNavmeshResourceManager::UnloadAll()
{
  m_Meshes.clear();
}

VXaitMapNavmesh* VXaitMapNavmeshResourceManager::GetResourceByIndex(int index) const
{
  return index >= 0 && index < GetResourceCount() ? m_Meshes[static_cast<size_t>(index)].get() : nullptr;
}

const NavMeshContainer* GetSceneNavMesh()
{
  const VXaitMapNavmesh* mesh = VXaitMapNavmeshResourceManager::GlobalManager().GetResourceByIndex(0);
  return mesh ? mesh->GetNavmeshContainer() : nullptr;
}

// Module

VXaitMapEnginePlugin* GetEnginePlugin_VXaitMapEnginePlugin()
{
  static VXaitMapEnginePlugin& plugin = *new VXaitMapEnginePlugin;
  return &plugin;
}

void VXaitMapEnginePlugin::Initialize()
{
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
}

void VXaitMapEnginePlugin::DeInitialize()
{
  Vision::Callbacks.OnWorldDeInit.DeregisterCallback(this);
  // Also frees meshes that were added after the last world ended.
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
}

void VXaitMapEnginePlugin::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
}

int VXaitMapEnginePlugin::GetCallbackSortingKey(VisCallback_cl*)
{
  // The largest key sorts this handler last, so the others can still use the meshes.
  return std::numeric_limits<int>::max();
}
