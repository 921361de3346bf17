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

// Everything that lives in a level: it is initialised once, thinks in every frame while its switches are on, and goes
// at the end of the pass in which it was removed.
class VisBaseEntity_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisBaseEntity_cl();
  ~VisBaseEntity_cl() override;
  static void VisBaseEntity_BuildVarList(VARIABLE_LIST& list);

  // Life
  virtual void InitFunction();
  // Does a part of what InitFunction needs, so that a loader can prepare many side by side. True while more remains.
  virtual bool PrepareSome() { return false; }
  virtual void DeInitFunction();
  bool IsInitialized() const { return m_IsInitialized; }
  void Serialize(VArchive& archive) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;
  void Remove();  // after the running pass; safe inside its own think

  // Passes of a frame; both are on at first
  virtual void PreThinkFunction() {}
  virtual void ThinkFunction() {}
  void SetThinkFunctionStatus(bool enabled) { m_Thinks = enabled; }
  bool GetThinkFunctionStatus() const { return m_Thinks; }
  void SetPreThinkFunctionStatus(bool enabled) { m_PreThinks = enabled; }
  bool GetPreThinkFunctionStatus() const { return m_PreThinks; }

  // Looks
  void SetPlacement(const VPlacement& placement) override;
  virtual void SetMesh(VDynamicMesh* mesh);
  VDynamicMesh* GetMesh() const { return m_Mesh; }
  // Its look in place of its mesh's; null for none. A new mesh drops it. With copies the surfaces are the set's own.
  VSmartPtr<VisSurfaceTextureSet_cl> CreateCustomTextureSet(bool copiesSurfaces) const;  // null without mesh
  void SetCustomTextureSet(VisSurfaceTextureSet_cl* set);
  VisSurfaceTextureSet_cl* GetCustomTextureSet() const { return m_TextureSet; }
  VisSurface_cl* GetSurface(int submesh) const;  // of the set, else of the mesh
  VTextureObject* GetSurfaceTexture(int submesh, VSurfaceTexture slot) const;
  unsigned int GetVisibleBitmask() const { return m_VisibleBitmask; }  // 0: nowhere; all bits: in every context
  void SetVisibleBitmask(unsigned int mask) { m_VisibleBitmask = mask; }
  unsigned int GetSubmeshVisibleBitmask() const { return m_SubmeshBitmask; }
  void SetSubmeshVisibleBitmask(unsigned int mask) { m_SubmeshBitmask = mask; }
  const hkvVec3& GetScaling() const { return m_Scaling; }
  void SetScaling(const hkvVec3& scaling);
  float GetOpacity() const { return m_Opacity; }
  void SetOpacity(float opacity) { m_Opacity = opacity; }
  float GetFarClipDistance() const { return m_FarClipDistance; }  // 0 for none
  void SetFarClipDistance(float distance) { m_FarClipDistance = distance; }
  bool GetCastShadows() const { return m_CastShadows; }
  void SetCastShadows(bool enabled) { m_CastShadows = enabled; }
  static constexpr unsigned int kFlag_Distortion = 0x40000;  // drawn by the distortion effect, not as translucent
  unsigned int m_RenderFlags = 0;

  // Bones
  void SetAnimConfig(VisAnimConfig_cl* config);  // null: it stands in its rest pose. A new mesh drops it
  VisAnimConfig_cl* GetAnimConfig() const { return m_AnimConfig; }
  virtual void HandleAnimations(float) {}  // moves the bones on by that time, where they move by themselves
  // One matrix a bone, from the model at rest into the world. False while it is at rest: GetWorldTransform places it.
  virtual bool GetSkinningMatrices(std::vector<hkvMat4>& matrices) const;
  virtual bool HasBonesInWorld() const { return m_AnimConfig; }  // those matrices place it, in what is skinned
  // Where a bone is; for one that isn't there, where the entity is.
  void GetBoneCurrentWorldSpaceTransformation(int bone, hkvVec3& position, hkvQuat& rotation) const;
  hkvMat4 GetWorldTransform() const;  // with scaling

  // The light that comes from everywhere: towards +x, -x, +y, -y, +z and -z. Black without a light grid.
  std::array<hkvVec3, 6> GetLightGridColors() const;
  void SetLightGridSamplePoint(const hkvVec3& point) { m_LightGridSamplePoint = point; }  // from its position

  // The body that moves it. The entity keeps it also while it is not among its components, and so not in the world.
  void SetPhysicsObject(vPhysXObject* object);
  vPhysXObject* GetPhysicsObject() const { return m_PhysicsObject; }
  void DeletePhysicsObject();  // also removes the component

  // Boxes
  bool GetCollisionBoundingBox(hkvAlignedBBox& box, bool worldSpace = true) const;  // false, untouched, without mesh
  const hkvAlignedBBox& GetBoundingBox() const;                                     // world; its position without mesh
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
  void OnDispose() override;  // DeInitFunction, when InitFunction has run
  void LeaveScene() override;
  void OnTransformChanged() override;

private:
  friend class VisElementManager_cl;
  bool TakesPart() const { return m_IsInitialized && IsInLoadedZone(); }  // in the passes of frames
  void UpdateBoundingBox() const;

  VSmartPtr<VDynamicMesh> m_Mesh;
  VSmartPtr<VisSurfaceTextureSet_cl> m_TextureSet;
  VSmartPtr<VisAnimConfig_cl> m_AnimConfig;
  VSmartPtr<vPhysXObject> m_PhysicsObject;
  hkvVec3 m_Scaling{1, 1, 1};
  hkvVec3 m_LightGridSamplePoint;
  mutable hkvAlignedBBox m_BoundingBox;
  hkvAlignedBBox m_VisibilityBox;  // empty: the bounding box
  mutable bool m_IsBoxStale = true;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  unsigned int m_SubmeshBitmask = 0xffffffffu;
  float m_Opacity = 1.0f;
  float m_FarClipDistance = 0.0f;
  int m_TraceAccuracy = kTrace_BoundingBox;
  bool m_CastShadows = true;
  bool m_Thinks = true;
  bool m_PreThinks = true;
  bool m_IsInitialized = false;
  int m_TableIndex = -1;
};

// The table of all entities in the order of their creation. Slots may be empty, and the table may grow or lose entries
// while somebody walks it: go by index, read the count again, skip null. Empty slots go at the end of the frame.
class VisElementManager_cl
{
public:
  static int GetElementCount();
  static VisBaseEntity_cl* GetElement(int index);

  // The passes of a frame. An entity that joins in one of them takes part from the next frame on.
  static void RunPreThink();
  static void RunThink();
  static void RemoveMarked();  // those that asked for it
  static void EndFrame();      // after the passes: does that, and frees what was disposed

private:
  friend class VisBaseEntity_cl;
  struct Table;
  static Table& GetTable();
  static void Add(VisBaseEntity_cl& entity);
  static void Remove(VisBaseEntity_cl& entity);
};
