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
  hkvVec3 normal;  // unit vector on the side that the ray came from
  VisHitType type = VisHitType::None;
  int group = 0;                              // collision group of the shape
  VisTypedEngineObject_cl* object = nullptr;  // the static mesh instance or entity
  VString surfaceName;                        // surface of a triangle mesh; empty for other shapes

  bool IsStored() const { return fraction <= 1.0f; }
};

// A ray query with its parameters and callbacks.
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
  // Called for each hit, in any order. Returning false ends the cast. It must not call into the physics module.
  virtual bool OnHit(const VisPhysicsHit_t& hit) = 0;
  virtual void OnFinished() { m_IsDone = true; }  // called once for each cast, after its last hit

  hkvVec3 m_Start;
  hkvVec3 m_End;
  int32_t m_FilterWord = -1;  // the collision mask of the running cast
  bool m_IsDone = false;
  int32_t m_EngineWord = 0;  // stored, but not used
};

// A ray that vPhysXModule casts. The destructor removes the ray from the module's queue.
class vPhysXRayCast : public VisPhysicsRaycastBase_cl
{
public:
  vPhysXRayCast() = default;
  ~vPhysXRayCast() override;
  vPhysXRayCast(const vPhysXRayCast&) = delete;
  vPhysXRayCast& operator=(const vPhysXRayCast&) = delete;

  // If true, the ray gets only its closest hit, which is much cheaper.
  virtual bool WantsOnlyClosestHit() const { return false; }
  virtual bool IsIgnored(const VisTypedEngineObject_cl*) const { return false; }
  // Called when an object leaves the scene, for every ray that has ever been queued.
  virtual void ForgetObject(const VisTypedEngineObject_cl*) {}

private:
  friend class vPhysXModule;
  bool m_IsKnown = false;
  bool m_IsQueued = false;
};
