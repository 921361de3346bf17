/*
 * Keeps entities in a table, runs their frame passes, and manages their mesh, scaling, bones and
 * bounding boxes. The constructor puts an entity into the table; leaving the scene or destruction
 * empties its slot. RunPreThink must come first in a frame, as it fixes how many slots both passes
 * visit; RunThink follows, and EndFrame disposes of marked entities and closes the gaps. World
 * boxes are computed on demand: changes of mesh, scaling or transform only mark them stale.
 */
#include "Engine/Scene/Entity.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/PhysicsObject.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Placement.h"

#include <utility>

V_DEFINE_CLASS(VisBaseEntity_cl, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VisBaseEntity_cl, VisBaseEntity_BuildVarList, "Entity");

// The slots of all entities. Entities may be created and freed at any time, even before and after main.
struct VisElementManager_cl::Table
{
  std::vector<VisBaseEntity_cl*> slots;
  std::vector<VSmartPtr<VisBaseEntity_cl>> marked;  // entities to remove
  int passCount = 0;                                // number of slots that take part in this frame's passes
};

VisElementManager_cl::Table& VisElementManager_cl::GetTable()
{
  static Table& table = *new Table;
  return table;
}

VisBaseEntity_cl::VisBaseEntity_cl()
{
  VisElementManager_cl::Add(*this);
}

VisBaseEntity_cl::~VisBaseEntity_cl()
{
  VisElementManager_cl::Remove(*this);
}

void VisBaseEntity_cl::VisBaseEntity_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VisBaseEntity_cl::m_CastShadows>("CastShadows", "TRUE", "Throw shadows");
  list.Add<&VisBaseEntity_cl::m_FarClipDistance>("FarClipDistance", "0", "Distance at which it is hidden; 0 for never");
}

// Life

void VisBaseEntity_cl::InitFunction()
{
  m_IsInitialized = true;
}

void VisBaseEntity_cl::DeInitFunction()
{
  m_IsInitialized = false;
}

void VisBaseEntity_cl::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  VString model = m_Mesh ? m_Mesh->GetFilename() : VString();
  // The mesh is archived as its file name. When loading, Exchange replaces the name, and an empty
  // one leaves the mesh as it is.
  archive.Exchange(model, m_Scaling, m_FarClipDistance, m_CastShadows, m_VisibleBitmask);
  if (archive.IsLoading() && !model.IsEmpty())
    SetMesh(VDynamicMesh::LoadFromFile(model.AsChar()));
}

void VisBaseEntity_cl::GetDependencies(VResourceSnapshot& snapshot)
{
  VisObject3D_cl::GetDependencies(snapshot);
  if (m_Mesh)
    m_Mesh->AddFiles(snapshot);
}

void VisBaseEntity_cl::Remove()
{
  // The reference keeps the entity alive until RemoveMarked, so an entity can remove itself in the
  // middle of its own ThinkFunction.
  VisElementManager_cl::GetTable().marked.emplace_back(this);
}

void VisBaseEntity_cl::OnDispose()
{
  VisObject3D_cl::OnDispose();
  if (m_IsInitialized)
    DeInitFunction();
}

void VisBaseEntity_cl::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  // This sets the index to -1, so the later call from the destructor does nothing.
  VisElementManager_cl::Remove(*this);
}

// Looks

void VisBaseEntity_cl::SetPlacement(const VPlacement& placement)
{
  VisObject3D_cl::SetPlacement(placement);
  SetScaling(placement.scaling);
  if (!placement.model.IsEmpty())
    SetMesh(VDynamicMesh::LoadFromFile(placement.model.AsChar()));
}

void VisBaseEntity_cl::SetMesh(VDynamicMesh* mesh)
{
  if (mesh == m_Mesh)
    return;
  // Both belong to the old mesh, so they go before it is replaced. Setting the same mesh again
  // returns above and keeps them.
  SetCustomTextureSet(nullptr);
  SetAnimConfig(nullptr);
  m_Mesh = mesh;
  m_IsBoxStale = true;
}

VSmartPtr<VisSurfaceTextureSet_cl> VisBaseEntity_cl::CreateCustomTextureSet(bool copiesSurfaces) const
{
  return m_Mesh ? new VisSurfaceTextureSet_cl(m_Mesh, copiesSurfaces) : nullptr;
}

void VisBaseEntity_cl::SetCustomTextureSet(VisSurfaceTextureSet_cl* set)
{
  m_TextureSet = set;
}

VisSurface_cl* VisBaseEntity_cl::GetSurface(int submesh) const
{
  return (m_TextureSet ? m_TextureSet->GetSurfaces() : m_Mesh->GetSurfaces())[static_cast<size_t>(submesh)];
}

VTextureObject* VisBaseEntity_cl::GetSurfaceTexture(int submesh, VSurfaceTexture slot) const
{
  return m_TextureSet ? m_TextureSet->GetTexture(submesh, slot) : GetSurface(submesh)->GetTexture(slot).GetTexture();
}

void VisBaseEntity_cl::SetScaling(const hkvVec3& scaling)
{
  if (!scaling.IsValid())
    return;
  m_Scaling = scaling;
  m_IsBoxStale = true;
}

// Bones

void VisBaseEntity_cl::SetAnimConfig(VisAnimConfig_cl* config)
{
  m_AnimConfig = config;
}

bool VisBaseEntity_cl::GetSkinningMatrices(std::vector<hkvMat4>& matrices) const
{
  return m_AnimConfig && m_AnimConfig->GetFinalResult()->GetSkinningMatrices(GetWorldTransform(), matrices);
}

void VisBaseEntity_cl::GetBoneCurrentWorldSpaceTransformation(int bone, hkvVec3& position, hkvQuat& rotation) const
{
  const VisSkeleton_cl* skeleton = m_Mesh ? m_Mesh->GetSkeleton() : nullptr;
  hkvMat4 transform = GetWorldTransform();
  if (skeleton && bone >= 0 && bone < skeleton->GetBoneCount())
  {
    std::vector<hkvMat4> matrices;
    if (GetSkinningMatrices(matrices))
      transform = matrices[static_cast<size_t>(bone)];
    // The skinning matrix carries the rest pose to the animated pose in the world, so multiplying
    // it by the bone's rest matrix gives the bone itself. Without animation, the entity's
    // transform takes its place and yields the rest pose.
    transform = transform * skeleton->GetRestMatrix(bone);
  }
  position = transform.GetTranslation();
  hkvMat3 axes = transform.GetRotation();
  // Scaling stretches the columns, but a quaternion holds only a rotation. A column scaled to zero
  // stays zero.
  for (hkvVec3& axis : axes.columns)
    axis.NormalizeIfNotZero();
  rotation = axes.GetQuat();
}

hkvMat4 VisBaseEntity_cl::GetWorldTransform() const
{
  const hkvMat3& rotation = GetRotationMatrix();
  // Scaling the columns stretches the mesh along the entity's own axes, before the rotation. With
  // a scaling of (2, 1, 1) and the entity's x axis turned to the world's y, the mesh point (1, 0,
  // 0) lands at (0, 2, 0) from the position.
  return {hkvMat3(rotation.GetColumn(0) * m_Scaling.x, rotation.GetColumn(1) * m_Scaling.y,
                  rotation.GetColumn(2) * m_Scaling.z),
          GetPosition()};
}

std::array<hkvVec3, 6> VisBaseEntity_cl::GetLightGridColors() const
{
  constexpr hkvVec3 kDirections[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  std::array<hkvVec3, 6> colors;
  const VLightGrid_cl* grid = GetRelevantLightGrid();
  for (size_t i = 0; grid && i < colors.size(); ++i)
    colors[i] = grid->EvaluateColorAtPosition(GetPosition() + m_LightGridSamplePoint, kDirections[i]);
  return colors;
}

// Physics

void VisBaseEntity_cl::SetPhysicsObject(vPhysXObject* object)
{
  m_PhysicsObject = object;
}

void VisBaseEntity_cl::DeletePhysicsObject()
{
  // The member is cleared first, so code that runs during the removal already finds no physics
  // object, while the local reference keeps the object alive until the end.
  if (const VSmartPtr<vPhysXObject> object = std::exchange(m_PhysicsObject, nullptr))
    RemoveComponent(object);
}

// Boxes

bool VisBaseEntity_cl::GetCollisionBoundingBox(hkvAlignedBBox& box, bool worldSpace) const
{
  if (!m_Mesh)
    return false;
  box = worldSpace ? GetBoundingBox() : m_Mesh->GetBoundingBox();
  return true;
}

const hkvAlignedBBox& VisBaseEntity_cl::GetBoundingBox() const
{
  if (std::exchange(m_IsBoxStale, false))
    UpdateBoundingBox();
  return m_BoundingBox;
}

void VisBaseEntity_cl::UpdateBoundingBox() const
{
  // Without a valid mesh box, the result is a point at the entity's position.
  m_BoundingBox = hkvAlignedBBox(GetPosition(), GetPosition());
  if (m_Mesh && m_Mesh->GetBoundingBox().IsValid())
    m_BoundingBox = m_Mesh->GetBoundingBox().GetTransformed(GetWorldTransform());
}

void VisBaseEntity_cl::SetVisibilityBoundingBox(const hkvAlignedBBox& worldBox)
{
  m_VisibilityBox = worldBox;
}

const hkvAlignedBBox& VisBaseEntity_cl::GetVisibilityBoundingBox() const
{
  // A box set by hand is in world space and does not follow the entity. Setting an invalid one
  // brings back the computed box.
  return m_VisibilityBox.IsValid() ? m_VisibilityBox : GetBoundingBox();
}

void VisBaseEntity_cl::OnTransformChanged()
{
  m_IsBoxStale = true;
}

// The table

int VisElementManager_cl::GetElementCount()
{
  return static_cast<int>(GetTable().slots.size());
}

VisBaseEntity_cl* VisElementManager_cl::GetElement(int index)
{
  return GetTable().slots[static_cast<size_t>(index)];
}

void VisElementManager_cl::Add(VisBaseEntity_cl& entity)
{
  Table& table = GetTable();
  entity.m_TableIndex = static_cast<int>(table.slots.size());
  table.slots.push_back(&entity);
}

void VisElementManager_cl::Remove(VisBaseEntity_cl& entity)
{
  // The slot is emptied rather than erased, because running passes and the indices of other
  // entities rely on the positions.
  if (entity.m_TableIndex >= 0)
    GetTable().slots[static_cast<size_t>(std::exchange(entity.m_TableIndex, -1))] = nullptr;
}

void VisElementManager_cl::RunPreThink()
{
  Table& table = GetTable();
  // Entities created during the passes wait for the next frame: with 10 slots, both passes visit 0
  // to 9, and a new entity goes to slot 10. The table may grow meanwhile, so the loops fetch each
  // element by index.
  table.passCount = GetElementCount();
  for (int i = 0; i < table.passCount; ++i)
  {
    VisBaseEntity_cl* entity = GetElement(i);
    if (entity && entity->m_PreThinks && entity->TakesPart())
      entity->PreThinkFunction();
  }
}

void VisElementManager_cl::RunThink()
{
  const Table& table = GetTable();
  for (int i = 0; i < table.passCount; ++i)
  {
    VisBaseEntity_cl* entity = GetElement(i);
    if (entity && entity->m_Thinks && entity->TakesPart())
      entity->ThinkFunction();
  }
}

void VisElementManager_cl::RemoveMarked()
{
  Table& table = GetTable();
  while (!table.marked.empty())  // an entity that is disposed may mark others
  {
    // Taking the whole list out first lets disposal mark more entities without changing the vector
    // that this loop walks. The outer loop then handles the new marks.
    for (const VSmartPtr<VisBaseEntity_cl>& entity : std::exchange(table.marked, {}))
      entity->DisposeObject();
  }
}

void VisElementManager_cl::EndFrame()
{
  RemoveMarked();
  Table& table = GetTable();
  // Closing gaps moves entities, so it must happen outside the passes, and the indices are renewed
  // at once: from A, empty, B, the entity B moves from slot 2 to 1. Objects are freed only
  // afterwards, because an entity's destructor uses its index to empty its slot.
  std::erase(table.slots, nullptr);
  for (size_t i = 0; i < table.slots.size(); ++i)
    table.slots[i]->m_TableIndex = static_cast<int>(i);
  table.passCount = 0;
  VisTypedEngineObject_cl::FreeDisposedObjects();
}
