/*
 * Moves a point along a path that a background job searches for, accompanied by a particle effect.
 * After Start, repeated calls of Update wait for the job, build the path once and then advance
 * along it, reporting the state each time. Finish releases everything and has to run before the
 * next Start, because Update keeps using an existing path.
 */
#include "Game/Avatar/DashFlight.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/TeleportEffect.h"

DashFlight::DashFlight() = default;
DashFlight::~DashFlight() = default;

void DashFlight::Start(VisBaseEntity_cl& avatar, const hkvVec3& target)
{
  constexpr float kSearchRadius = 500.0f;
  constexpr int kFramesForSearch = 10;
  m_vDashTarget = target;
  m_fDashProgress = 0.0f;
  m_pDashPathJob = StartJob(std::make_unique<SearchXaitPathJob>(avatar.GetPosition(), target, kSearchRadius));
  m_iDashWaitFrames = kFramesForSearch;
  m_pDashEffect = VStartParticleEffect("particles/part_chardash.xml", avatar.GetPosition(), avatar.GetOrientation());
  if (m_pDashEffect)
    m_pDashEffect->AttachToParent(&avatar);
}

DashFlight::State DashFlight::Update(float longestWay, hkvVec3& point, hkvVec3& direction)
{
  if (!m_pDashPathJob)
    return State::Cancelled;
  // With 10 frames allowed, the tenth call that finds the search unfinished gives up.
  if (!m_pDashPathJob->IsDone())
    return --m_iDashWaitFrames <= 0 ? State::NoWay : State::Searching;
  if (m_pDashPathJob->GetPathCost() > longestWay)  // the costs are also high if there is no path
    return State::NoWay;

  if (!m_pDashPath)
    m_pDashPath = m_pDashPathJob->CreateVisPath();
  const bool hasPoint = m_pDashPath && m_pDashPath->EvalPointSmooth(m_fDashProgress, point, &direction);
  const float length = hasPoint ? m_pDashPath->CalcLen() : 0.0f;
  const float step = Vision::GetTimer()->GetTimeDifference() * kTeleportSpeed;
  // Progress is a share of the path: a step of 50 on a length of 1000 adds 0.05. Without a usable
  // path, the flight ends at once instead of dividing by zero.
  m_fDashProgress = length > 0.0f ? m_fDashProgress + step / length : 1.0f;
  return m_fDashProgress < 1.0f ? State::Flying : State::Arrived;
}

void DashFlight::CancelSearch()
{
  m_pDashPathJob.reset();
}

void DashFlight::Finish()
{
  m_pDashPathJob.reset();
  m_pDashPath = nullptr;
  if (m_pDashEffect)
    m_pDashEffect->SetFinished();
  m_pDashEffect = nullptr;
}
