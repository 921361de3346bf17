#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/Object3D.h"

#include <array>
#include <vector>

class VDynamicMesh;
class VTextureObject;
class VisAnimConfig_cl;
class VisSurfaceTextureSet_cl;
class VisSurface_cl;
class vPhysXObject;
enum class VSurfaceTexture;

// Base of the active objects of a level. An entity is initialised once, thinks every frame while thinking is enabled,
// and is disposed at the end of the pass in which it was removed.
class VisBaseEntity_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisBaseEntity_cl();
  ~VisBaseEntity_cl() override;
  static void VisBaseEntity_BuildVarList(VARIABLE_LIST& list);

  // Life
  virtual void InitFunction();
  // Does a part of the work that InitFunction needs, so that a loader can interleave many entities. Returns true while
  // work remains.
  virtual bool PrepareSome() { return false; }
  virtual void DeInitFunction();
  bool IsInitialized() const { return m_IsInitialized; }
  void Serialize(VArchive& archive) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;
  void Remove();  // deferred to the end of the current pass; safe inside ThinkFunction

  // Per-frame passes; both are initially enabled
  virtual void PreThinkFunction() {}
  virtual void ThinkFunction() {}
  void SetThinkFunctionStatus(bool enabled) { m_Thinks = enabled; }
  bool GetThinkFunctionStatus() const { return m_Thinks; }
  void SetPreThinkFunctionStatus(bool enabled) { m_PreThinks = enabled; }
  bool GetPreThinkFunctionStatus() const { return m_PreThinks; }

  // Appearance
  void SetPlacement(const VPlacement& placement) override;
  virtual void SetMesh(VDynamicMesh* mesh);
  VDynamicMesh* GetMesh() const { return m_Mesh; }
  // A texture set overrides the mesh's surfaces for this entity, and is dropped when the mesh changes. With
  // copiesSurfaces it owns copies of them.
  VSmartPtr<VisSurfaceTextureSet_cl> CreateCustomTextureSet(bool copiesSurfaces) const;  // null without mesh
  void SetCustomTextureSet(VisSurfaceTextureSet_cl* set);
  VisSurfaceTextureSet_cl* GetCustomTextureSet() const { return m_TextureSet; }
  VisSurface_cl* GetSurface(int submesh) const;  // from the texture set if there is one, otherwise from the mesh
  VTextureObject* GetSurfaceTexture(int submesh, VSurfaceTexture slot) const;
  // 0 hides the entity; with all bits it is drawn in every context.
  unsigned int GetVisibleBitmask() const { return m_VisibleBitmask; }
  void SetVisibleBitmask(unsigned int mask) { m_VisibleBitmask = mask; }
  const hkvVec3& GetScaling() const { return m_Scaling; }
  void SetScaling(const hkvVec3& scaling);
  float GetOpacity() const { return m_Opacity; }
  void SetOpacity(float opacity) { m_Opacity = opacity; }
  float GetFarClipDistance() const { return m_FarClipDistance; }  // 0 if there is no limit
  void SetFarClipDistance(float distance) { m_FarClipDistance = distance; }
  bool GetCastShadows() const { return m_CastShadows; }
  void SetCastShadows(bool enabled) { m_CastShadows = enabled; }
  // Drawn by the distortion effect instead of the translucency pass.
  static constexpr unsigned int kFlag_Distortion = 0x40000;
  unsigned int m_RenderFlags = 0;

  // Bones
  void SetAnimConfig(VisAnimConfig_cl* config);  // null selects the rest pose; dropped when the mesh changes
  VisAnimConfig_cl* GetAnimConfig() const { return m_AnimConfig; }
  virtual void HandleAnimations(float) {}  // advances self-running bone animation
  // Returns a matrix for each bone, from bind pose to world space. Returns false in the rest pose; GetWorldTransform
  // applies then.
  virtual bool GetSkinningMatrices(std::vector<hkvMat4>& matrices) const;
  // True if the skinning matrices include the world transform.
  virtual bool HasBonesInWorld() const { return m_AnimConfig; }
  // Returns a bone's world transform, or the entity's if there is no such bone.
  void GetBoneCurrentWorldSpaceTransformation(int bone, hkvVec3& position, hkvQuat& rotation) const;
  hkvMat4 GetWorldTransform() const;  // includes the scaling

  // Returns the ambient light along +x, -x, +y, -y, +z and -z. It is black without a light grid.
  std::array<hkvVec3, 6> GetLightGridColors() const;
  // Relative to the entity's position.
  void SetLightGridSamplePoint(const hkvVec3& point) { m_LightGridSamplePoint = point; }

  // The entity's physics body. It is simulated only while it is also one of the entity's components.
  void SetPhysicsObject(vPhysXObject* object);
  vPhysXObject* GetPhysicsObject() const { return m_PhysicsObject; }
  void DeletePhysicsObject();  // also removes the body from the components

  // Boxes
  // Returns false and leaves the box unchanged without a mesh.
  bool GetCollisionBoundingBox(hkvAlignedBBox& box, bool worldSpace = true) const;
  const hkvAlignedBBox& GetBoundingBox() const;  // world space; without a mesh, only the position
  void SetVisibilityBoundingBox(const hkvAlignedBBox& worldBox);
  const hkvAlignedBBox& GetVisibilityBoundingBox() const;
  enum TraceAccuracy
  {
    kTrace_Nothing = 0,
    kTrace_BoundingBox = 1,
    kTrace_Mesh = 7
  };
  void SetTraceAccuracy(int accuracy) { m_TraceAccuracy = accuracy; }
  int GetTraceAccuracy() const { return m_TraceAccuracy; }

  VWeakRefTarget* GetWeakReference() { return GetWeakRefTarget(); }

protected:
  void OnDispose() override;  // calls DeInitFunction if InitFunction has run
  void LeaveScene() override;
  void OnTransformChanged() override;

private:
  friend class VisElementManager_cl;
  // Whether the per-frame passes call the entity.
  bool TakesPart() const { return m_IsInitialized && IsInLoadedZone(); }
  void UpdateBoundingBox() const;

  VSmartPtr<VDynamicMesh> m_Mesh;
  VSmartPtr<VisSurfaceTextureSet_cl> m_TextureSet;
  VSmartPtr<VisAnimConfig_cl> m_AnimConfig;
  VSmartPtr<vPhysXObject> m_PhysicsObject;
  hkvVec3 m_Scaling{1, 1, 1};
  hkvVec3 m_LightGridSamplePoint;
  mutable hkvAlignedBBox m_BoundingBox;
  hkvAlignedBBox m_VisibilityBox;  // if empty, the bounding box is used
  mutable bool m_IsBoxStale = true;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  float m_Opacity = 1.0f;
  float m_FarClipDistance = 0.0f;
  int m_TraceAccuracy = kTrace_BoundingBox;
  bool m_CastShadows = true;
  bool m_Thinks = true;
  bool m_PreThinks = true;
  bool m_IsInitialized = false;
  int m_TableIndex = -1;
};

// The table of all entities in creation order. Slots may be null, and the table may change during iteration: iterate by
// index, re-read the count and skip null. Empty slots are compacted at the end of the frame.
class VisElementManager_cl
{
public:
  static int GetElementCount();
  static VisBaseEntity_cl* GetElement(int index);

  // The per-frame passes. An entity created during one is first called in the next frame.
  static void RunPreThink();
  static void RunThink();
  static void RemoveMarked();  // disposes the entities on which Remove was called
  static void EndFrame();      // calls RemoveMarked and frees disposed objects

private:
  friend class VisBaseEntity_cl;
  struct Table;
  static Table& GetTable();
  static void Add(VisBaseEntity_cl& entity);
  static void Remove(VisBaseEntity_cl& entity);
};
