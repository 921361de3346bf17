/*
 * Runs jobs that may last several frames. A step of the list takes the jobs out, steps each of
 * them once and puts the unfinished ones back in front of those added meanwhile. CompositeJob and
 * JobChain wrap other jobs, so that a fade and its notification can run in sequence and be aborted
 * together. An aborted chain stays in the list until its next step finds no job and reports that
 * it has finished.
 */
#include "Game/World/JobList.h"

#include "Engine/Scene/Entity.h"
#include "Game/World/ProgramCallbacks.h"

#include <algorithm>
#include <utility>

// The list

void JobList::AddJob(TimedJob* job)
{
  m_Jobs.emplace_back(job);
}

void JobList::Step(float seconds)
{
  std::vector<VSmartPtr<TimedJob>> running = std::exchange(m_Jobs, {});  // jobs may add new jobs meanwhile
  std::erase_if(running, [seconds](const VSmartPtr<TimedJob>& job) { return job->Step(seconds); });
  m_Jobs.insert(m_Jobs.begin(), running.begin(), running.end());
}

void JobList::DisposeAll()
{
  // Taking the jobs out first means that a job may add another one from its Dispose without
  // disturbing the loop.
  for (const VSmartPtr<TimedJob>& job : std::exchange(m_Jobs, {}))
    job->Dispose(0);
}

// Fading

EntityFadeJob::EntityFadeJob(VisBaseEntity_cl* entity, float duration, bool fadeOut)
    : m_Entity(entity),
      m_Duration(duration),
      m_IsFadeOut(fadeOut)
{
  if (m_Entity)
    m_Entity->SetOpacity(GetOpacity());  // an entity that fades in must be invisible before the first step
}

float EntityFadeJob::GetOpacity() const
{
  // The comparison also covers a duration of 0, which gives progress 1 without a division. After
  // 0.5 of 2 seconds, progress is 0.25, so an entity that fades out has an opacity of 0.75.
  const float progress = m_Elapsed < m_Duration ? m_Elapsed / m_Duration : 1.0f;
  return m_IsFadeOut ? 1.0f - progress : progress;
}

bool EntityFadeJob::Step(float seconds)
{
  if (!m_Entity)
    return true;
  m_Elapsed += seconds;
  m_Entity->SetOpacity(GetOpacity());
  return !(m_Elapsed < m_Duration);
}

void EntityFadeJob::Dispose(int /*code*/)
{
  if (m_Entity)
    m_Entity->SetOpacity(1.0f);
}

// Notification

bool NotifyJob::Step(float /*seconds*/)
{
  NamedEventData data(&g_Callbacks.OnJobNotification, m_EventName.AsChar(), m_Value);
  g_Callbacks.OnJobNotification.TriggerCallbacks(&data);
  return true;
}

// Several jobs

VSmartPtr<CompositeJob> CompositeJob::Attach(TimedJob* first, TimedJob* second)
{
  return new CompositeJob(first, second);
}

bool CompositeJob::Step(float seconds)
{
  // This is a reference, so clearing it below clears the member itself. When the first job
  // finishes, m_Second is still set and the result is false; the second job gets its first step in
  // the next frame.
  VSmartPtr<TimedJob>& current = m_First ? m_First : m_Second;
  if (current->Step(seconds))
    current = nullptr;
  return !m_Second;
}

void CompositeJob::Dispose(int code)
{
  for (const VSmartPtr<TimedJob>& job : {m_First, m_Second})
  {
    if (job)
      job->Dispose(code);
  }
}

// Keeps a reference to the job, because a listener that it notifies may abort the chain.
bool JobChain::Step(float seconds)
{
  const VSmartPtr<TimedJob> job = m_Job;
  if (job && job->Step(seconds))
    m_Job = nullptr;
  return !m_Job;
}

void JobChain::Dispose(int code)
{
  // The member is cleared before Dispose runs, so an abort from inside it finds nothing left to
  // do.
  if (const VSmartPtr<TimedJob> job = std::exchange(m_Job, nullptr))
    job->Dispose(code);
}

void DisposeRefObject(VSmartPtr<JobChain>& chain)
{
  if (const VSmartPtr<JobChain> dropped = std::exchange(chain, nullptr))
    dropped->Abort();
}
