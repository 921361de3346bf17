#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/Object3D.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class VEntityQueries;
class VViewRegion;
class VisBaseEntity_cl;
class VisContextCamera_cl;
class VisLightSource_cl;
class VisParticleEffect_cl;
class VisParticleGroup_cl;
class VisRenderContext_cl;
class VisStaticSubmeshInstance_cl;
class VisVisibilityObjectAABox_cl;
class VisVisibilityZone_cl;

// The planes around what a view can see. Without planes it contains everything.
class VisFrustum_cl
{
public:
  struct Plane  // its normal points outwards
  {
    hkvVec3 normal;
    float distance = 0.0f;
    float GetDistanceTo(const hkvVec3& point) const { return normal.Dot(point) + distance; }  // above 0 is outside
  };
  enum PlaneIndex
  {
    kPlane_Near,
    kPlane_Far,
    kPlane_Left,
    kPlane_Right,
    kPlane_Top,
    kPlane_Bottom
  };

  // Looks along the rotation's x axis; whole angles in degrees.
  void Set(const hkvVec3& position, const hkvMat3& rotation, float fovX, float fovY, float nearPlane, float farPlane);
  void Set(const hkvMat4& worldToClip);  // of any projection
  void SetPlane(PlaneIndex index, const Plane& plane) { m_Planes[static_cast<size_t>(index)] = plane; }
  void SetPlanes(std::vector<Plane> planes) { m_Planes = std::move(planes); }  // any number
  std::span<const Plane> GetPlanes() const { return m_Planes; }

  bool Overlaps(const hkvAlignedBBox& box) const;  // never misses one; boxes beside a corner may count
  bool Contains(const hkvVec3& point) const;

private:
  std::vector<Plane> m_Planes;  // in the order of their indices, or none
};

// Objects found for a moment, without references. Entries may be null.
template <typename T>
class VObjectList
{
public:
  explicit VObjectList(int capacity = 0) { m_Entries.reserve(static_cast<size_t>(capacity)); }

  void Append(T* object) { m_Entries.push_back(object); }
  int GetCount() const { return static_cast<int>(m_Entries.size()); }
  T* Get(int index) const { return m_Entries[static_cast<size_t>(index)]; }
  void Clear() { m_Entries.clear(); }
  void Reserve(int capacity) { m_Entries.reserve(static_cast<size_t>(capacity)); }

  void FlagForRemoval(int index) { m_Entries[static_cast<size_t>(index)] = nullptr; }
  void RemoveFlagged() { std::erase(m_Entries, nullptr); }

  auto begin() { return m_Entries.begin(); }
  auto end() { return m_Entries.end(); }
  auto begin() const { return m_Entries.begin(); }
  auto end() const { return m_Entries.end(); }

private:
  std::vector<T*> m_Entries;
};
using VEntityList = VObjectList<VisBaseEntity_cl>;
using VStaticGeometryList = VObjectList<VisStaticSubmeshInstance_cl>;
using VParticleEffectList = VObjectList<VisParticleEffect_cl>;
using VParticleGroupList = VObjectList<VisParticleGroup_cl>;
using VVisibilityBoxList = VObjectList<VisVisibilityObjectAABox_cl>;

class VisLightSrcCollection_cl : public VObjectList<VisLightSource_cl>
{
public:
  using VObjectList::VObjectList;
  void SortByComponents();  // lights that are drawn alike stand together
};

// The visibility zones that an object is tested in.
class VisObject3DVisData_cl
{
public:
  void UpdateNodeList(std::span<VisVisibilityZone_cl* const> zones);  // none: in all of them
  const std::vector<VisVisibilityZone_cl*>& GetZones() const { return m_Zones; }

private:
  std::vector<VisVisibilityZone_cl*> m_Zones;
};

// A box that moves with its parent and is reported while a view sees it.
class VisVisibilityObjectAABox_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  enum TestFlags
  {
    kTest_Frustum = 1,
    kTest_FarClip = 8,
    kTest_All = 255
  };
  explicit VisVisibilityObjectAABox_cl(int testFlags = kTest_All);
  ~VisVisibilityObjectAABox_cl() override;
  static const std::vector<VisVisibilityObjectAABox_cl*>& GetBoxes();  // all in the scene

  void SetLocalBoundingBox(const hkvAlignedBBox& box);
  const hkvAlignedBBox& GetBoundingBox() const;  // around the turned box, in the world
  int GetTestFlags() const { return m_TestFlags; }
  VisObject3DVisData_cl& GetObjectVisibilityData() { return m_VisibilityData; }

  bool IsActive() const { return m_IsActive; }  // only then it is reported; at first it isn't
  void SetActive(bool active) { m_IsActive = active; }

  float m_FarClipDistance = 0.0f;  // 0 for none
  unsigned int m_TypeBits = 0;     // tell its users apart
  VTypedObject* m_UserData = nullptr;

protected:
  void LeaveScene() override;
  void OnTransformChanged() override { m_IsBoxStale = true; }

private:
  int m_TestFlags;
  bool m_IsActive = false;
  mutable bool m_IsBoxStale = true;
  hkvAlignedBBox m_LocalBox;
  mutable hkvAlignedBBox m_Box;
  VisObject3DVisData_cl m_VisibilityData;
};

// Finds what a view sees, once a frame. Contexts that share a collector share its answers.
class VisionVisibilityCollector_cl : public VTypedObject
{
  V_DECLARE_CLASS

public:
  VisionVisibilityCollector_cl();
  ~VisionVisibilityCollector_cl() override;

  void Update(const VisRenderContext_cl& context);       // does nothing the second time in a frame
  void RaiseRecomputeFlag() { m_MustRecompute = true; }  // does it again, even in the same frame

  // What is visible. An object is when its bitmask and the filter of the context share a bit, its box touches the
  // frustum, it lies within its far-clip distance and, in scenes with visibility zones, in a visible one.
  const VEntityList& GetVisibleEntities() const { return m_Entities; }
  const VEntityList& GetVisibleForegroundEntities() const { return m_ForegroundEntities; }  // always empty
  const VStaticGeometryList& GetVisibleStaticGeometry(int passType) const;                  // 2: all of it; 1: none
  const VParticleEffectList& GetVisibleParticleEffects() const { return m_ParticleEffects; }
  VisLightSrcCollection_cl& GetVisibleLights() { return m_Lights; }
  const VVisibilityBoxList& GetVisibleObjects() const { return m_Boxes; }
  const std::vector<VisVisibilityZone_cl*>& GetVisibleZones() const;
  VisContextCamera_cl* GetCamera() const { return m_Camera; }  // of the last update; null before

  bool CanSee(const hkvAlignedBBox& box) const;  // in the world; by frustum and zones

  // For the steps of the game: entities and lights that the last picture showed
  bool WasVisible(const VisTypedEngineObject_cl* object) const;

  // Whether anything of an entity's box can be seen. Ask for it from PrepareForLightingCallback, in every frame that
  // needs it; the boxes are then drawn against the depth of the current context.
  void RequestOcclusionQuery(VisBaseEntity_cl* entity);
  void PerformOcclusionQueries();
  bool PassedOcclusionQuery(const VisBaseEntity_cl* entity);  // the latest answer; true before the first one

  // Where the view begins when its camera stands in no zone.
  void SetStartZone(VisVisibilityZone_cl* zone) { m_StartZone = zone; }

protected:
  virtual void OnUpdated() {}

  class SeenObjects  // found by their address alone: they may be gone
  {
  public:
    void Clear();
    void Add(const void* object);
    bool Contains(const void* object) const;

  private:
    mutable std::vector<const void*> m_Objects;
    mutable bool m_IsSorted = true;
  };
  SeenObjects m_SeenObjects;

private:
  void CollectStaticGeometry(const VisRenderContext_cl& context);
  void CollectEntities(const VisRenderContext_cl& context);
  void CollectLights(const VisRenderContext_cl& context);
  void CollectParticleEffects(const VisRenderContext_cl& context);
  void CollectBoxes(const VisRenderContext_cl& context);
  bool IsBoxVisible(VisVisibilityObjectAABox_cl& object, const hkvVec3& eye) const;

  int m_UpdateFrame = -2;
  int m_CameraVersion = 0;
  bool m_MustRecompute = false;
  VSmartPtr<VisContextCamera_cl> m_Camera;
  std::unique_ptr<VViewRegion> m_Region;
  VisVisibilityZone_cl* m_StartZone = nullptr;

  VEntityList m_Entities;
  VEntityList m_ForegroundEntities;
  VStaticGeometryList m_StaticGeometry;
  VStaticGeometryList m_NoGeometry;
  VParticleEffectList m_ParticleEffects;
  VisLightSrcCollection_cl m_Lights;
  VVisibilityBoxList m_Boxes;
  std::unique_ptr<VEntityQueries> m_EntityQueries;
};

// The one of the game's views.
class VaelVisibilityCollector : public VisionVisibilityCollector_cl
{
  V_DECLARE_CLASS

public:
  VaelVisibilityCollector();
  ~VaelVisibilityCollector() override;

  void SetEntityWasVisible(const VisBaseEntity_cl* entity);  // drawn in another way than by its bitmask

  VVisibilityBoxList m_Highlights;                             // visible boxes with type bits, of this frame
  VisRenderContext_cl* m_PrepareForLightingContext = nullptr;  // of the node that owns both
  bool m_DrawsFrontFaces = false;                              // of shadow views

protected:
  void OnUpdated() override;
};

// Counts the pixels that pass the depth test between Begin and End. The answer comes a frame or two later.
class VOcclusionQuery
{
public:
  VOcclusionQuery() = default;
  ~VOcclusionQuery();
  VOcclusionQuery(const VOcclusionQuery&) = delete;
  VOcclusionQuery& operator=(const VOcclusionQuery&) = delete;

  bool Begin();  // false while another query counts
  void End();
  bool IsInProgress() const { return m_IsInProgress; }  // from Begin until the result has been taken
  bool IsResultReady() const;
  bool TakeResult(int& pixels, bool wait = false);  // false when there is none, or none yet

private:
  unsigned int m_Handle = 0;
  int m_Generation = 0;  // of the graphics layer
  bool m_IsInProgress = false;
};
