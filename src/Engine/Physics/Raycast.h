#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <cstdint>

class VisTypedEngineObject_cl;

enum class VisHitType : int32_t
{
  None = 0,
  StaticMesh = 1,
  EntityBody = 2,
  Character = 3  // a controller or a ragdoll actor
};

// Where a ray meets a shape.
struct VisPhysicsHit_t
{
  static constexpr float kNoHit = 2.0f;

  float fraction = kNoHit;  // 0 at the ray's start, 1 at its end
  hkvVec3 point;
  hkvVec3 normal;  // unit length, towards the side that the ray came from
  VisHitType type = VisHitType::None;
  int group = 0;                              // collision group of the shape
  VisTypedEngineObject_cl* object = nullptr;  // the static mesh instance or entity
  VString surfaceName;                        // of a triangle mesh's surface; empty for other shapes

  bool IsStored() const { return fraction <= 1.0f; }
};

// A ray query as the engine sees it.
class VisPhysicsRaycastBase_cl
{
public:
  virtual void Reset()
  {
    m_FilterWord = -1;
    m_EngineWord = 0;
    m_IsDone = false;
  }
  virtual ~VisPhysicsRaycastBase_cl() = default;
  // For each hit, in any order; false ends the cast. It must not call into the physics module.
  virtual bool OnHit(const VisPhysicsHit_t& hit) = 0;
  virtual void OnFinished() { m_IsDone = true; }  // once for each cast, after its last hit

  hkvVec3 m_Start;
  hkvVec3 m_End;
  int32_t m_FilterWord = -1;  // the collision mask of the running cast
  bool m_IsDone = false;
  int32_t m_EngineWord = 0;  // stored only
};

// A ray that vPhysXModule casts. Destroying it takes it out of the module's queue.
class vPhysXRayCast : public VisPhysicsRaycastBase_cl
{
public:
  vPhysXRayCast() = default;
  ~vPhysXRayCast() override;
  vPhysXRayCast(const vPhysXRayCast&) = delete;
  vPhysXRayCast& operator=(const vPhysXRayCast&) = delete;

  // A ray that only keeps its closest hit says so here, and gets that hit alone, which is much cheaper.
  virtual bool WantsOnlyClosestHit() const { return false; }
  virtual bool IsIgnored(const VisTypedEngineObject_cl*) const { return false; }
  // The object leaves the scene. Called for every ray that has ever been queued.
  virtual void ForgetObject(const VisTypedEngineObject_cl*) {}

private:
  friend class vPhysXModule;
  bool m_IsKnown = false;
  bool m_IsQueued = false;
};
