#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"

class SearchXaitPathJob;
class VisBaseEntity_cl;
class VisParticleEffect_cl;
class VisPath_cl;

// The avatar's way into cover: a job searches it on the navigation mesh, and he flies along it with a particle effect.
class DashFlight
{
public:
  enum class State
  {
    Searching,
    Flying,
    Arrived,
    NoWay,  // or a longer one than is allowed, or the search takes too long
    Cancelled
  };

  DashFlight();
  ~DashFlight();
  void Start(VisBaseEntity_cl& avatar, const hkvVec3& target);
  State Update(float longestWay, hkvVec3& point, hkvVec3& direction);  // every frame; writes both while he flies
  void CancelSearch();
  void Finish();
  const hkvVec3& GetTarget() const { return m_vDashTarget; }

private:
  hkvVec3 m_vDashTarget;
  XaitJobPtr<SearchXaitPathJob> m_pDashPathJob;
  int m_iDashWaitFrames = 0;  // for the job
  VSmartPtr<VisPath_cl> m_pDashPath;
  float m_fDashProgress = 0.0f;  // share of the path
  VSmartPtr<VisParticleEffect_cl> m_pDashEffect;
};
