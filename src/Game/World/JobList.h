#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <cstdint>
#include <vector>

class VisBaseEntity_cl;

inline constexpr int kJobDispose_Chain = 3;  // its chain was aborted

// A job that is stepped every frame until it finishes.
class TimedJob : public VRefTarget
{
public:
  virtual bool Step(float seconds) = 0;  // true once it has finished
  virtual void Dispose(int /*code*/) {}  // called when it is dropped before finishing
};

// Steps its jobs once per frame. A new job is first stepped in the next pass.
class JobList
{
public:
  void AddJob(TimedJob* job);
  void Step(float seconds);
  void DisposeAll();

private:
  std::vector<VSmartPtr<TimedJob>> m_Jobs;
};

// Fades an entity out or in. It finishes immediately if the entity is gone.
class EntityFadeJob : public TimedJob
{
public:
  EntityFadeJob(VisBaseEntity_cl* entity, float duration, bool fadeOut);  // seconds
  bool Step(float seconds) override;
  void Dispose(int code) override;  // leaves the entity opaque

private:
  float GetOpacity() const;

  VWeakPtr<VisBaseEntity_cl> m_Entity;
  float m_Duration;
  float m_Elapsed = 0.0f;
  bool m_IsFadeOut;
};

// Raises OnJobNotification once. Listeners compare the value with their own address.
class NotifyJob : public TimedJob
{
public:
  NotifyJob(const char* eventName, intptr_t value) : m_EventName(eventName), m_Value(value) {}
  bool Step(float seconds) override;

private:
  VString m_EventName;
  intptr_t m_Value;
};

// Runs two jobs in sequence.
class CompositeJob : public TimedJob
{
public:
  static VSmartPtr<CompositeJob> Attach(TimedJob* first, TimedJob* second);
  bool Step(float seconds) override;
  void Dispose(int code) override;

private:
  CompositeJob(TimedJob* first, TimedJob* second) : m_First(first), m_Second(second) {}

  VSmartPtr<TimedJob> m_First;  // null once it has finished
  VSmartPtr<TimedJob> m_Second;
};

// A handle that can abort a running job:
//
//   m_FadeOut = new JobChain(CompositeJob::Attach(fade, notify));
//   VaelGame::Get()->GetJobs().AddJob(m_FadeOut);
class JobChain : public TimedJob
{
public:
  explicit JobChain(TimedJob* firstJob) : m_Job(firstJob) {}
  bool Step(float seconds) override;
  void Dispose(int code) override;
  void Abort() { Dispose(kJobDispose_Chain); }  // no further steps and no notification

private:
  VSmartPtr<TimedJob> m_Job;  // null once it has finished or was aborted
};

void DisposeRefObject(VSmartPtr<JobChain>& chain);  // aborts the chain and resets the pointer; null is ignored
