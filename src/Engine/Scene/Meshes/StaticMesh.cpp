/*
 * Loads or builds static meshes and places instances of them in the scene. An instance derives its
 * world-space boxes from its mesh and transform, so both setters recompute them and then raise
 * OnCollisionChanged, through which other code learns of the change. Loading from an archive,
 * level placement and direct calls go through the same setters. Instances register themselves in a
 * creation-order list from construction until they leave the scene or are destroyed.
 */
#include "Engine/Scene/Meshes/StaticMesh.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/CreationOrder.h"
#include "Engine/Scene/Placement.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(VisStaticMeshInstance_cl, VisTypedEngineObject_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VisStaticMeshInstance_cl, VisStaticMeshInstance_BuildVarList, "Static mesh");

// Meshes

IVResourceManager& VStaticMesh::GetManager()
{
  // Allocated once and never deleted, so it remains usable while other static objects are being
  // destroyed.
  static IVResourceManager& manager = *new IVResourceManager("Static meshes", true);
  return manager;
}

VStaticMesh* VStaticMesh::LoadFromFile(const char* fileName)
{
  const auto make = [](const char* name) -> VManagedResource* { return new VStaticMesh(name); };
  // The manager keeps the mesh alive.
  return static_cast<VStaticMesh*>(GetManager().LoadResource(fileName, make).Get());
}

VSmartPtr<VStaticMesh> VStaticMesh::CreateFromData(const char* name, VMeshData data)
{
  // Stands in for a file: ReadData copies from m_Source instead of moving, so the data can be
  // supplied again if the mesh is read more than once.
  struct MeshInMemory : VStaticMesh
  {
    MeshInMemory(const char* name, VMeshData source) : VStaticMesh(name), m_Source(std::move(source)) {}
    bool ReadData(VMeshData& target) override
    {
      target = m_Source;
      return true;
    }
    const VMeshData m_Source;
  };
  const VSmartPtr<VStaticMesh> mesh = new MeshInMemory(name, std::move(data));
  mesh->EnsureLoaded();
  return mesh;
}

const VSubmeshData& VisStaticSubmeshInstance_cl::GetSubmesh() const
{
  return m_Owner->GetMesh()->GetData().submeshes[static_cast<size_t>(m_Index)];
}

VisSurface_cl* VisStaticSubmeshInstance_cl::GetSurface() const
{
  // The same index selects the submesh and its surface, so both arrays must stay parallel.
  return m_Owner->GetMesh()->GetSurfaces()[static_cast<size_t>(m_Index)];
}

// Life

constinit VisCallback_cl VisStaticMeshInstance_cl::OnCollisionChanged;

using InstanceList = VCreationOrder<VisStaticMeshInstance_cl>;

const std::vector<VisStaticMeshInstance_cl*>& VisStaticMeshInstance_cl::GetInstances()
{
  return InstanceList::Get().GetObjects();
}

VisStaticMeshInstance_cl::VisStaticMeshInstance_cl()
{
  HoldInScene();
  InstanceList::Get().Add(this);
}

VisStaticMeshInstance_cl::~VisStaticMeshInstance_cl()
{
  // LeaveScene may have removed the instance already; this covers one that is destroyed without
  // it.
  InstanceList::Get().Remove(this);
}

void VisStaticMeshInstance_cl::LeaveScene()
{
  // Removed before the report, so a callback that walks GetInstances no longer finds this
  // instance.
  InstanceList::Get().Remove(this);
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::VisStaticMeshInstance_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VisStaticMeshInstance_cl::m_CollisionBitmask>("CollisionMask", "65535", "What runs into it; 0 for nothing");
  list.Add<&VisStaticMeshInstance_cl::m_IsBackdrop>("Backdrop", "FALSE", "Not hidden by the rooms that it overlaps");
  // No member is bound here; OnVariableValueChanged passes the text on to m_Lightmap.
  list.AddWithoutMember("LightmapTexture", "", "Baked light", "", VULPTYPE_TEXTURE_FILE);
}

void VisStaticMeshInstance_cl::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VisTypedEngineObject_cl::OnVariableValueChanged(variable, text);
  if (std::string_view(variable->GetName()) == "LightmapTexture")
    m_Lightmap.SetFileName(text);
  // The mask can be changed here without SetCollisionBitmask, so the report is made for every
  // variable.
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::Serialize(VArchive& archive)
{
  VisTypedEngineObject_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  // When saving, the locals carry the current state out; when loading, they receive values that
  // must pass through the setters below.
  VString model = m_Mesh ? m_Mesh->GetFilename() : VString();
  VString lightmap = m_Lightmap.GetFileName();
  hkvMat4 transform = m_Transform;
  archive.Exchange(model, lightmap);
  archive.ExchangeRaw(transform.m, sizeof transform.m);
  archive.Exchange(m_VisibleBitmask, m_CollisionBitmask, m_CollisionBehavior, m_CastsShadows, m_IsBackdrop);
  if (archive.IsSaving())
    return;
  if (!model.IsEmpty())
    SetMesh(VStaticMesh::LoadFromFile(model.AsChar()));
  // A non-finite matrix from the archive is dropped here, and the previous transform stays.
  SetTransform(transform);
  SetVisibleBitmask(m_VisibleBitmask);
  m_Lightmap.SetFileName(lightmap);
}

void VisStaticMeshInstance_cl::SetPlacement(const VPlacement& placement)
{
  hkvMat3 axes = placement.rotation;
  // Scaling the columns stretches the mesh along its own axes, before rotation: with scaling (2,
  // 1, 1), the local point (1, 0, 0) ends up 2 units from the position.
  for (int i = 0; i < 3; ++i)
    axes.columns[i] *= placement.scaling[i];
  SetTransform(hkvMat4(axes, placement.position));
  if (!placement.model.IsEmpty())
    SetMesh(VStaticMesh::LoadFromFile(placement.model.AsChar()));
}

void VisStaticMeshInstance_cl::GetDependencies(VResourceSnapshot& snapshot)
{
  VisTypedEngineObject_cl::GetDependencies(snapshot);
  if (!m_Mesh)
    return;
  m_Mesh->AddFiles(snapshot);
  snapshot.AddFile(m_Mesh->GetFilename(), m_Lightmap.GetFileName());
}

// Looks

void VisStaticMeshInstance_cl::SetMesh(VStaticMesh* mesh)
{
  m_Mesh = mesh;
  m_Submeshes.clear();
  // A null mesh leaves the list empty. New submeshes take over the current mask, but their boxes
  // are not set until UpdateBoundingBoxes runs.
  for (int i = 0; mesh && i < static_cast<int>(mesh->GetSurfaces().size()); ++i)
    m_Submeshes.emplace_back(this, i, m_VisibleBitmask);
  UpdateBoundingBoxes();
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::SetTransform(const hkvMat4& transform)
{
  if (!std::ranges::all_of(transform.m, [](float value) { return std::isfinite(value); }))
    return;
  m_Transform = transform;
  UpdateBoundingBoxes();
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::UpdateBoundingBoxes()
{
  // This point remains the result if there is no mesh or its box is invalid.
  m_BoundingBox = {GetPosition(), GetPosition()};
  if (m_Mesh && m_Mesh->GetBoundingBox().IsValid())
    m_BoundingBox = m_Mesh->GetBoundingBox().GetTransformed(m_Transform);
  // Submeshes exist only while there is a mesh, so m_Mesh needs no check here.
  for (VisStaticSubmeshInstance_cl& submesh : m_Submeshes)
    submesh.m_BoundingBox = m_Mesh->GetSubmeshBox(submesh.m_Index).GetTransformed(m_Transform);
}

void VisStaticMeshInstance_cl::SetVisibleBitmask(unsigned int mask)
{
  // Kept in the instance too, because SetMesh gives it to the submeshes that it creates.
  m_VisibleBitmask = mask;
  for (VisStaticSubmeshInstance_cl& submesh : m_Submeshes)
    submesh.m_VisibleBitmask = mask;
}

// Collision

void VisStaticMeshInstance_cl::SetCollisionBitmask(unsigned int mask, int behavior)
{
  m_CollisionBitmask = mask;
  m_CollisionBehavior = behavior;
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::SetSolid(bool solid)
{
  m_IsSolid = solid;
  ReportCollisionChange();
}

void VisStaticMeshInstance_cl::ReportCollisionChange()
{
  // The data lives on the stack, so callbacks must not keep a pointer to it.
  VStaticMeshInstanceData data(&OnCollisionChanged, *this);
  OnCollisionChanged.TriggerCallbacks(&data);
}
