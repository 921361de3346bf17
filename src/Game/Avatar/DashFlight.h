#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"

class SearchXaitPathJob;
class VisBaseEntity_cl;
class VisParticleEffect_cl;
class VisPath_cl;

// The avatar's flight into cover. A job searches the path on the navigation mesh, and the avatar follows it with a
// particle effect.
class DashFlight
{
public:
  enum class State
  {
    Searching,
    Flying,
    Arrived,
    NoWay,  // there is no path, it is too long, or the search takes too long
    Cancelled
  };

  DashFlight();
  ~DashFlight();
  void Start(VisBaseEntity_cl& avatar, const hkvVec3& target);
  // Call this every frame; sets point and direction during the flight.
  State Update(float longestWay, hkvVec3& point, hkvVec3& direction);
  void CancelSearch();
  void Finish();
  const hkvVec3& GetTarget() const { return m_vDashTarget; }

private:
  hkvVec3 m_vDashTarget;
  XaitJobPtr<SearchXaitPathJob> m_pDashPathJob;
  int m_iDashWaitFrames = 0;  // how long to wait for the job
  VSmartPtr<VisPath_cl> m_pDashPath;
  float m_fDashProgress = 0.0f;  // as a fraction of the path
  VSmartPtr<VisParticleEffect_cl> m_pDashEffect;
};
