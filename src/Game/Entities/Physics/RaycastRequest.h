#pragma once

#include "Engine/Physics/Raycast.h"

#include <array>
#include <memory>

// A ray query of the game. While m_IsDone is set, the owner may read the result, call Aim and pass the request to
// vPhysXModule again.
class RaycastRequest : public vPhysXRayCast
{
public:
  RaycastRequest() { RaycastRequest::Reset(); }

  void Reset() override;  // keeps the hit flag and the two points
  bool OnHit(const VisPhysicsHit_t& hit) override;
  void OnFinished() override;  // keeps the hit and the hit flag readable

  // Resets the request. It will search the closest hit between the points.
  void Aim(const hkvVec3& start, const hkvVec3& end, const VisTypedEngineObject_cl* ignored = nullptr,
           const VisTypedEngineObject_cl* alsoIgnored = nullptr);

  bool WantsOnlyClosestHit() const override { return m_StoresClosest; }
  bool IsIgnored(const VisTypedEngineObject_cl* object) const override;
  void ForgetObject(const VisTypedEngineObject_cl* object) override;

  bool m_IsCallerOwned = false;  // the owner casts the ray immediately; it is never queued
  std::array<const VisTypedEngineObject_cl*, 2> m_IgnoredObjects{};
  VisPhysicsHit_t m_Hit;         // the closest one
  bool m_StoresClosest = false;  // if false, the first hit ends the query and is not stored
  bool m_HasHit = false;
};

// A request that can be a local variable, for vPhysXModule::PerformRaycast.
class WeaponLaserRaycast : public RaycastRequest
{
public:
  WeaponLaserRaycast() { m_IsCallerOwned = true; }
};

void ReleaseRayCast(RaycastRequest* request);  // may be called while the request is queued

struct RayCastReleaser
{
  void operator()(RaycastRequest* request) const { ReleaseRayCast(request); }
};
using RayCastPtr = std::unique_ptr<RaycastRequest, RayCastReleaser>;
inline RayCastPtr CreateRayCast()
{
  return RayCastPtr(new RaycastRequest);
}
