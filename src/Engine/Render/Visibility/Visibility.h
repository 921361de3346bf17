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

// A convex set of planes for culling. With no planes it contains everything.
class VisFrustum_cl
{
public:
  struct Plane  // the normal points outwards
  {
    hkvVec3 normal;
    float distance = 0.0f;
    float GetDistanceTo(const hkvVec3& point) const { return normal.Dot(point) + distance; }  // positive outside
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

  // Builds a frustum that looks along the rotation's x axis. The angles are the full field of view in degrees.
  void Set(const hkvVec3& position, const hkvMat3& rotation, float fovX, float fovY, float nearPlane, float farPlane);
  void Set(const hkvMat4& worldToClip);  // extracts the planes from any view-projection matrix
  void SetPlane(PlaneIndex index, const Plane& plane) { m_Planes[static_cast<size_t>(index)] = plane; }
  void SetPlanes(std::vector<Plane> planes) { m_Planes = std::move(planes); }  // accepts any number of planes
  std::span<const Plane> GetPlanes() const { return m_Planes; }

  bool Overlaps(const hkvAlignedBBox& box) const;  // conservative: may be true for a box just outside a corner
  bool Contains(const hkvVec3& point) const;

private:
  std::vector<Plane> m_Planes;  // in the order of their indices; may be empty
};

// A temporary list of objects that holds no references. Entries may be null.
template <typename T>
class VObjectList
{
public:
  explicit VObjectList(int capacity = 0) { m_Entries.reserve(static_cast<size_t>(capacity)); }

  void Append(T* object) { m_Entries.push_back(object); }
  int GetCount() const { return static_cast<int>(m_Entries.size()); }
  T* Get(int index) const { return m_Entries[static_cast<size_t>(index)]; }
  void Clear() { m_Entries.clear(); }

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
  void SortByComponents();  // groups lights that are rendered the same way
};

// The visibility zones that an object is tested in.
class VisObject3DVisData_cl
{
public:
  void UpdateNodeList(std::span<VisVisibilityZone_cl* const> zones);  // an empty list means all zones
  const std::vector<VisVisibilityZone_cl*>& GetZones() const { return m_Zones; }

private:
  std::vector<VisVisibilityZone_cl*> m_Zones;
};

// A box that moves with its parent and is listed by visibility collectors while it is in view.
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
  static const std::vector<VisVisibilityObjectAABox_cl*>& GetBoxes();  // all boxes in the scene

  void SetLocalBoundingBox(const hkvAlignedBBox& box);
  const hkvAlignedBBox& GetBoundingBox() const;  // world-space bounds of the rotated box
  int GetTestFlags() const { return m_TestFlags; }
  VisObject3DVisData_cl& GetObjectVisibilityData() { return m_VisibilityData; }

  bool IsActive() const { return m_IsActive; }  // only active boxes are culled and listed; initially false
  void SetActive(bool active) { m_IsActive = active; }

  float m_FarClipDistance = 0.0f;  // 0 if there is no limit
  unsigned int m_TypeBits = 0;     // lets users recognise their own boxes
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

// Culls the scene for a view, once a frame. Contexts that share a collector share its results.
class VisionVisibilityCollector_cl : public VTypedObject
{
  V_DECLARE_CLASS

public:
  VisionVisibilityCollector_cl();
  ~VisionVisibilityCollector_cl() override;

  void Update(const VisRenderContext_cl& context);       // ignored if it has already run in this frame
  void RaiseRecomputeFlag() { m_MustRecompute = true; }  // forces the next Update to run

  // Culling results. An object is visible if its bitmask shares a bit with the context's filter, its box overlaps the
  // frustum, it is within its far-clip distance and, in scenes with visibility zones, it is in a visible zone.
  const VEntityList& GetVisibleEntities() const { return m_Entities; }
  const VStaticGeometryList& GetVisibleStaticGeometry(int passType) const;  // pass type 2 returns all of it, 1 none
  const VParticleEffectList& GetVisibleParticleEffects() const { return m_ParticleEffects; }
  VisLightSrcCollection_cl& GetVisibleLights() { return m_Lights; }
  const VVisibilityBoxList& GetVisibleObjects() const { return m_Boxes; }
  const std::vector<VisVisibilityZone_cl*>& GetVisibleZones() const;
  VisContextCamera_cl* GetCamera() const { return m_Camera; }  // camera of the last update; null before the first

  bool CanSee(const hkvAlignedBBox& box) const;  // tests a world-space box against frustum and portals

  // For game logic: returns whether an entity or light passed culling in the last frame.
  bool WasVisible(const VisTypedEngineObject_cl* object) const;

  // Requests an occlusion query for an entity's box. Call it from PrepareForLightingCallback in every frame that needs
  // the result; the box is tested against the current context's depth buffer.
  void RequestOcclusionQuery(VisBaseEntity_cl* entity);
  void PerformOcclusionQueries();
  bool PassedOcclusionQuery(const VisBaseEntity_cl* entity);  // latest result; true until the first one arrives

protected:
  virtual void OnUpdated() {}

  class SeenObjects  // compares addresses only, because the objects may have been deleted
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

  VEntityList m_Entities;
  VStaticGeometryList m_StaticGeometry;
  VStaticGeometryList m_NoGeometry;
  VParticleEffectList m_ParticleEffects;
  VisLightSrcCollection_cl m_Lights;
  VVisibilityBoxList m_Boxes;
  std::unique_ptr<VEntityQueries> m_EntityQueries;
};

// The visibility collector used by the game's views.
class VaelVisibilityCollector : public VisionVisibilityCollector_cl
{
  V_DECLARE_CLASS

public:
  VaelVisibilityCollector();
  ~VaelVisibilityCollector() override;

  // Needed for entities that an effect draws in spite of their bitmask.
  void SetEntityWasVisible(const VisBaseEntity_cl* entity);

  VVisibilityBoxList m_Highlights;                             // this frame's visible boxes that have type bits
  VisRenderContext_cl* m_PrepareForLightingContext = nullptr;  // context of the node that owns this collector
  bool m_DrawsFrontFaces = false;                              // set for shadow views

protected:
  void OnUpdated() override;
};

// A GPU query that counts the pixels passing the depth test between Begin and End. The result arrives a frame or two
// later.
class VOcclusionQuery
{
public:
  VOcclusionQuery() = default;
  ~VOcclusionQuery();
  VOcclusionQuery(const VOcclusionQuery&) = delete;
  VOcclusionQuery& operator=(const VOcclusionQuery&) = delete;

  bool Begin();  // fails while another query is active
  void End();
  bool IsInProgress() const { return m_IsInProgress; }  // true from Begin until the result has been taken
  bool IsResultReady() const;
  bool TakeResult(int& pixels, bool wait = false);  // returns false if no result is available

private:
  unsigned int m_Handle = 0;
  int m_Generation = 0;  // generation of the OpenGL context that owns the query
  bool m_IsInProgress = false;
};
