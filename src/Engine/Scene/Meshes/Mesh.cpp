/*
 * Holds a loaded mesh: its geometry, one surface for each submesh, and texture sets that replace
 * surfaces or textures for a single entity. Reload gets the data through ReadData and builds the
 * surfaces and boxes, OnLoaded passes those surfaces to the current shader provider, and Unload
 * takes everything down again. A surface points back to its mesh with a plain pointer, so the
 * mesh, or a set that owns copies, clears that pointer before letting go. Textures and the
 * triangle tree are created only when first requested.
 */
#include "Engine/Scene/Meshes/Mesh.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Meshes/MeshTree.h"
#include "Engine/Scene/Meshes/Skeleton.h"

#include <utility>

// Textures

VTextureLink::VTextureLink() = default;
VTextureLink::VTextureLink(const VTextureLink& other) = default;
VTextureLink& VTextureLink::operator=(const VTextureLink& other) = default;
VTextureLink::~VTextureLink() = default;

void VTextureLink::SetFileName(const VString& fileName)
{
  // An empty name counts as loaded already, so GetTexture returns null for it without asking the
  // texture manager.
  m_FileName = fileName;
  m_Texture = nullptr;
  m_IsLoaded = fileName.IsEmpty();
}

VTextureObject* VTextureLink::GetTexture() const
{
  // The exchange sets the flag before the load and yields its old value, so a file that can't be
  // loaded is tried once and not on every call. SetFileName arms it again.
  if (!std::exchange(m_IsLoaded, true))
    m_Texture = Vision::GetTextureManager().Load2DTexture(m_FileName.AsChar());
  return m_Texture;
}

void VTextureLink::SetTexture(VTextureObject* texture)
{
  // The name follows the object, so that operator bool and AddFiles, which look only at the name,
  // also see a texture set this way.
  m_FileName = texture ? texture->GetFilename() : VString();
  m_Texture = texture;
  m_IsLoaded = true;
}

// Surfaces

VisSurface_cl::VisSurface_cl(VBaseMesh* mesh, const VSubmeshData& data)
    : m_UserData(data.userData),
      m_Name(data.surfaceName),
      m_Mesh(mesh)
{
  GetTexture(VSurfaceTexture::Diffuse).SetFileName(data.diffuseTexture);
  GetTexture(VSurfaceTexture::Normal).SetFileName(data.normalTexture);
  GetTexture(VSurfaceTexture::Gloss).SetFileName(data.glossTexture);
  m_State.transparency = data.transparency;
}

VisSurface_cl::VisSurface_cl(const VisSurface_cl& other) = default;
VisSurface_cl::~VisSurface_cl() = default;

void VisSurface_cl::SetEffect(VCompiledEffect* effect, const VTechniqueConfig* config)
{
  // Without a current provider the call does nothing, and the surface keeps the effect and
  // techniques it has.
  if (IVisShaderProvider_cl* provider = IVisShaderProvider_cl::GetCurrent())
    provider->SetEffect(*this, effect, config);
}

void VisSurface_cl::KeepEffect(VCompiledEffect* effect)
{
  m_Effect = effect;
}

void VisSurface_cl::SetTechnique(VCompiledTechnique* technique)
{
  m_Technique = technique;
}

void VisSurface_cl::SetTechnique(int slot, VCompiledTechnique* technique)
{
  m_Techniques[slot] = technique;
}

void VisSurface_cl::ReleaseTechniques()
{
  m_Technique = nullptr;
  for (VSmartPtr<VCompiledTechnique>& technique : m_Techniques)
    technique = nullptr;
}

// Texture sets

VisSurfaceTextureSet_cl::VisSurfaceTextureSet_cl(VBaseMesh* mesh, bool copiesSurfaces)
    : m_Mesh(mesh),
      m_OwnsSurfaces(copiesSurfaces),
      m_Surfaces(mesh->GetSurfaces()),
      m_Textures(m_Surfaces.size() * kSurfaceTextureCount)
{
  // The list starts with the mesh's own surfaces, and each entry is swapped for a copy if
  // requested. The number of texture overrides comes from this list, so m_Surfaces must stay
  // declared before m_Textures.
  for (VSmartPtr<VisSurface_cl>& surface : m_Surfaces)
  {
    if (copiesSurfaces)
      surface = new VisSurface_cl(*surface);
  }
}

VisSurfaceTextureSet_cl::~VisSurfaceTextureSet_cl()
{
  for (VisSurface_cl* surface : m_Surfaces)
  {
    // A copy may still be referenced elsewhere after the set and its reference to the mesh are
    // gone, so its plain mesh pointer is cleared. Shared surfaces keep theirs, because they still
    // belong to the mesh.
    if (m_OwnsSurfaces)
      surface->SetMesh(nullptr);
  }
}

VTextureObject* VisSurfaceTextureSet_cl::GetTexture(int surface, VSurfaceTexture slot) const
{
  // Overrides are stored surface by surface: the normal map (slot 1) of surface 2 is entry 2 * 3 +
  // 1 = 7. A null entry falls back to the surface's own link, which may load its file now.
  VTextureObject* texture = m_Textures[static_cast<size_t>(surface * kSurfaceTextureCount + static_cast<int>(slot))];
  return texture ? texture : m_Surfaces[static_cast<size_t>(surface)]->GetTexture(slot).GetTexture();
}

void VisSurfaceTextureSet_cl::SetTexture(int surface, VSurfaceTexture slot, VTextureObject* texture)
{
  m_Textures[static_cast<size_t>(surface * kSurfaceTextureCount + static_cast<int>(slot))] = texture;
}

// Meshes

VBaseMesh::VBaseMesh(const char* fileName) : VManagedResource(fileName) {}

VBaseMesh::~VBaseMesh()
{
  // The derived part is already destroyed here, so only this class's cleanup can run. The skeleton
  // of a VDynamicMesh is released by its own smart pointer.
  VBaseMesh::Unload();
}

bool VBaseMesh::ReadData(VMeshData& data)
{
  return LoadMeshFile(GetFilename().AsChar(), data);
}

bool VBaseMesh::Reload()
{
  if (!ReadData(m_Data))
    return false;
  // Surfaces and boxes are appended in submesh order, so one index serves all three lists. This
  // needs both lists to be empty at the start, as Unload leaves them.
  for (const VSubmeshData& submesh : m_Data.submeshes)
  {
    m_Surfaces.emplace_back(new VisSurface_cl(this, submesh));
    hkvAlignedBBox& box = m_SubmeshBoxes.emplace_back();
    for (uint32_t i = 0; i < submesh.indexCount; ++i)
      box.ExpandToInclude(m_Data.vertices[m_Data.indices[submesh.firstIndex + i]].position);
  }
  return true;
}

void VBaseMesh::OnLoaded()
{
  for (VisSurface_cl* surface : m_Surfaces)
    surface->SetEffect(nullptr);
}

void VBaseMesh::Unload()
{
  // Texture sets and others may hold references to these surfaces, which then live on without a
  // mesh.
  for (VisSurface_cl* surface : m_Surfaces)
    surface->SetMesh(nullptr);
  m_Surfaces.clear();
  m_SubmeshBoxes.clear();
  // The tree refers to m_Data and stores offsets into its indices, so it must not outlast the
  // present contents.
  m_Tree.reset();
  m_DeviceData = nullptr;
  m_Data = VMeshData();
}

void VBaseMesh::AddFiles(VResourceSnapshot& snapshot) const
{
  snapshot.AddFile(GetFilename(), GetFilename());
  for (const VisSurface_cl* surface : m_Surfaces)
  {
    for (const VTextureLink& texture : surface->m_Textures)
      snapshot.AddFile(GetFilename(), texture.GetFileName());
  }
}

const VMeshTree& VBaseMesh::GetTree() const
{
  if (!m_Tree)
    m_Tree = std::make_unique<VMeshTree>(m_Data);
  return *m_Tree;
}

IVResourceManager& VDynamicMesh::GetManager()
{
  // The manager is allocated once and never deleted, so it is still there for meshes released
  // during program exit.
  static IVResourceManager& manager = *new IVResourceManager("Meshes", true);
  return manager;
}

VDynamicMesh* VDynamicMesh::LoadFromFile(const char* fileName)
{
  const auto make = [](const char* name) -> VManagedResource* { return new VDynamicMesh(name); };
  // The manager keeps the mesh alive.
  return static_cast<VDynamicMesh*>(GetManager().LoadResource(fileName, make).Get());
}

bool VDynamicMesh::ReadData(VMeshData& data)
{
  return VBaseMesh::ReadData(data) || (s_MakeStandIn && s_MakeStandIn(GetFilename(), data));
}

bool VDynamicMesh::Reload()
{
  if (!VBaseMesh::Reload())
    return false;
  if (!GetData().skeleton.bones.empty())
    m_Skeleton = new VisSkeleton_cl(GetData());
  return true;
}

void VDynamicMesh::OnLoaded()
{
  // The base class must come first, because it gives the surfaces their shaders, which the
  // callback's listeners may expect.
  VBaseMesh::OnLoaded();
  VModelLoadedData data(&Vision::Callbacks.OnModelLoaded, this);
  Vision::Callbacks.OnModelLoaded.TriggerCallbacks(&data);
}

void VDynamicMesh::Unload()
{
  m_Skeleton = nullptr;
  VBaseMesh::Unload();
}
