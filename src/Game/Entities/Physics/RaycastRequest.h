#pragma once

#include "Engine/Physics/Raycast.h"

#include <array>
#include <memory>

// The game's ray query. While m_IsDone is set its owner may read the answer, call Aim and hand it to vPhysXModule
// again.
class RaycastRequest : public vPhysXRayCast
{
public:
  RaycastRequest() { RaycastRequest::Reset(); }

  void Reset() override;  // leaves the hit flag and the two points
  bool OnHit(const VisPhysicsHit_t& hit) override;
  void OnFinished() override;  // the hit and the hit flag stay readable
  bool WantsAllHits() const override { return false; }

  // Resets the request and makes it ask for the closest hit between the points.
  void Aim(const hkvVec3& start, const hkvVec3& end, const VisTypedEngineObject_cl* ignored = nullptr,
           const VisTypedEngineObject_cl* alsoIgnored = nullptr);

  bool WantsOnlyClosestHit() const override { return m_StoresClosest; }
  bool IsIgnored(const VisTypedEngineObject_cl* object) const override;
  void ForgetObject(const VisTypedEngineObject_cl* object) override;

  bool m_IsCallerOwned = false;  // cast at once by its owner, never queued
  std::array<const VisTypedEngineObject_cl*, 2> m_IgnoredObjects{};
  VisPhysicsHit_t m_Hit;         // the closest one
  bool m_StoresClosest = false;  // else the first hit ends the cast and is not stored
  bool m_HasHit = false;
};

// A request on the stack, for vPhysXModule::PerformRaycast.
class WeaponLaserRaycast : public RaycastRequest
{
public:
  WeaponLaserRaycast() { m_IsCallerOwned = true; }
};

void ReleaseRayCast(RaycastRequest* request);  // also while it is queued

struct RayCastReleaser
{
  void operator()(RaycastRequest* request) const { ReleaseRayCast(request); }
};
using RayCastPtr = std::unique_ptr<RaycastRequest, RayCastReleaser>;
inline RayCastPtr CreateRayCast()
{
  return RayCastPtr(new RaycastRequest);
}
