/*
 * Collects the hits of one ray query and keeps the closest. Aim prepares the request, OnHit takes
 * the hits one by one and tells by its result whether to go on, and OnFinished drops the ignored
 * objects while the result stays readable.
 */
#include "Game/Entities/Physics/RaycastRequest.h"

#include "Engine/Physics/PhysicsModule.h"

#include <algorithm>
#include <utility>

void RaycastRequest::Reset()
{
  vPhysXRayCast::Reset();
  m_IgnoredObjects = {};
  m_Hit.fraction = VisPhysicsHit_t::kNoHit;
  m_StoresClosest = false;
  m_IsDone = true;
}

void RaycastRequest::Aim(const hkvVec3& start, const hkvVec3& end, const VisTypedEngineObject_cl* ignored,
                         const VisTypedEngineObject_cl* alsoIgnored)
{
  // Must come first, because it clears the ignored objects and m_StoresClosest, which are set
  // below.
  Reset();
  m_HasHit = false;
  m_IgnoredObjects = {ignored, alsoIgnored};
  m_StoresClosest = true;
  m_Start = start;
  m_End = end;
}

bool RaycastRequest::OnHit(const VisPhysicsHit_t& hit)
{
  if (IsIgnored(hit.object))
    return true;
  // Hits may come in any order: of three at distances 500, 200 and 300, the one at 200 stays.
  if (m_StoresClosest && (!m_Hit.IsStored() || m_Start.GetDistanceTo(hit.point) < m_Start.GetDistanceTo(m_Hit.point)))
    m_Hit = hit;
  m_HasHit = true;
  return m_StoresClosest;
}

void RaycastRequest::OnFinished()
{
  m_IgnoredObjects = {};
  m_StoresClosest = false;
  vPhysXRayCast::OnFinished();
}

bool RaycastRequest::IsIgnored(const VisTypedEngineObject_cl* object) const
{
  return object && (object == m_IgnoredObjects[0] || object == m_IgnoredObjects[1]);
}

void RaycastRequest::ForgetObject(const VisTypedEngineObject_cl* object)
{
  std::ranges::replace(m_IgnoredObjects, object, nullptr);
  if (m_Hit.object == object)
    m_Hit.object = nullptr;
}

void ReleaseRayCast(RaycastRequest* request)
{
  vPhysXModule* physics = vPhysXModule::Get();
  // The physics module may still hold a queued request, so the deletion is left to it.
  if (request && physics && !request->m_IsCallerOwned)
    physics->RegisterDelete(request);
  else
    delete request;
}
