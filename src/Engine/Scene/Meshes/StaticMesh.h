#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <span>
#include <vector>

// The geometry of walls, floors and furniture that never moves.
class VStaticMesh : public VBaseMesh
{
public:
  static IVResourceManager& GetManager();
  static VStaticMesh* LoadFromFile(const char* fileName);  // null after one warning
  // Makes a mesh that the manager doesn't know.
  static VSmartPtr<VStaticMesh> CreateFromData(const char* name, VMeshData data);

  bool IsDynamic() const override { return false; }

protected:
  explicit VStaticMesh(const char* fileName) : VBaseMesh(fileName) {}
};

enum class VStaticGeometryType
{
  Mesh = 1,
  Terrain = 2
};

class VisStaticMeshInstance_cl;

// A positioned submesh, the unit in which static geometry is culled and drawn.
class VisStaticSubmeshInstance_cl
{
public:
  VisStaticSubmeshInstance_cl(VisStaticMeshInstance_cl* owner, int index, unsigned int visibleBitmask)
      : m_VisibleBitmask(visibleBitmask),
        m_Owner(owner),
        m_Index(index)
  {}

  VisStaticMeshInstance_cl* GetMeshInstance() const { return m_Owner; }
  int GetSubmeshIndex() const { return m_Index; }
  const VSubmeshData& GetSubmesh() const;
  VisSurface_cl* GetSurface() const;
  const hkvAlignedBBox& GetBoundingBox() const { return m_BoundingBox; }  // world space
  hkvVec3 GetCenter() const { return m_BoundingBox.GetCenter(); }

  unsigned int m_VisibleBitmask;  // 0 hides the submesh

private:
  friend class VisStaticMeshInstance_cl;
  VisStaticMeshInstance_cl* m_Owner;
  int m_Index;
  hkvAlignedBBox m_BoundingBox;
};

// An instance of a static mesh in the level. It is not part of the object hierarchy and moves only through
// SetTransform.
class VisStaticMeshInstance_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  VisStaticMeshInstance_cl();
  ~VisStaticMeshInstance_cl() override;
  static void VisStaticMeshInstance_BuildVarList(VARIABLE_LIST& list);
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void Serialize(VArchive& archive) override;
  void SetPlacement(const VPlacement& placement) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;

  // Returns all instances in the scene, in the order of their creation.
  static const std::vector<VisStaticMeshInstance_cl*>& GetInstances();

  VStaticMesh* GetMesh() const { return m_Mesh; }  // null if the mesh is missing
  void SetMesh(VStaticMesh* mesh);
  const hkvMat4& GetTransform() const { return m_Transform; }  // includes scaling
  void SetTransform(const hkvMat4& transform);                 // a non-finite transform is ignored
  hkvVec3 GetPosition() const { return m_Transform.GetTranslation(); }
  // Returns the bounds in world space. Without a mesh, this is only the position.
  const hkvAlignedBBox& GetBoundingBox() const { return m_BoundingBox; }

  // Returns an instance for each submesh. The span is invalidated when the mesh changes.
  std::span<VisStaticSubmeshInstance_cl> GetSubmeshInstances() { return m_Submeshes; }
  std::span<const VisStaticSubmeshInstance_cl> GetSubmeshInstances() const { return m_Submeshes; }
  static constexpr unsigned int kDefaultVisibleBitmask = 0xffffffffu;
  void SetVisibleBitmask(unsigned int mask);  // applies to all submeshes, including those of a later mesh

  // The collision groups that the mesh blocks; 0 for none. The behaviour is stored, but not used.
  unsigned int GetCollisionBitmask() const { return m_IsSolid ? m_CollisionBitmask : 0; }
  void SetCollisionBitmask(unsigned int mask, int behavior = 1);
  bool IsSolid() const { return m_IsSolid; }  // if false, nothing collides with the mesh, but it keeps its mask
  void SetSolid(bool solid);
  // Raised with a VStaticMeshInstanceData when the mesh, transform or collision mask of an instance has changed, or
  // when an instance leaves the scene.
  static VisCallback_cl OnCollisionChanged;

  VTextureLink m_Lightmap;
  VStaticGeometryType m_GeometryType = VStaticGeometryType::Mesh;
  bool m_CastsShadows = true;
  bool m_IsBackdrop = false;  // distant scenery that portal culling never hides

protected:
  void LeaveScene() override;

private:
  void UpdateBoundingBoxes();
  void ReportCollisionChange();

  VSmartPtr<VStaticMesh> m_Mesh;
  hkvMat4 m_Transform;
  hkvAlignedBBox m_BoundingBox;
  std::vector<VisStaticSubmeshInstance_cl> m_Submeshes;
  unsigned int m_VisibleBitmask = kDefaultVisibleBitmask;
  unsigned int m_CollisionBitmask = 0xffff;
  int m_CollisionBehavior = 1;
  bool m_IsSolid = true;
};

class VStaticMeshInstanceData : public IVisCallbackDataObject_cl
{
public:
  VStaticMeshInstanceData(VisCallback_cl* sender, VisStaticMeshInstance_cl& instance)
      : IVisCallbackDataObject_cl(sender),
        m_Instance(instance)
  {}
  VisStaticMeshInstance_cl& m_Instance;
};
