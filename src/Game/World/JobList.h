#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <cstdint>
#include <vector>

class VisBaseEntity_cl;

inline constexpr int kJobDispose_Chain = 3;  // the chain that contains the job was aborted

// A job that is stepped every frame until it finishes.
class TimedJob : public VRefTarget
{
public:
  virtual bool Step(float seconds) = 0;  // returns true when it has finished
  virtual void Dispose(int /*code*/) {}  // called if the job is removed before its end
};

// Calls Step for each of its jobs once a frame. New jobs are first called in the next frame.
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
  EntityFadeJob(VisBaseEntity_cl* entity, float duration, bool fadeOut);  // duration in seconds
  bool Step(float seconds) override;
  void Dispose(int code) override;  // makes the entity opaque

private:
  float GetOpacity() const;

  VWeakPtr<VisBaseEntity_cl> m_Entity;
  float m_Duration;
  float m_Elapsed = 0.0f;
  bool m_IsFadeOut;
};

// Triggers OnJobNotification once. The value tells listeners whether the notification is for them; it is usually their
// address.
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

  VSmartPtr<TimedJob> m_First;  // null when it has finished
  VSmartPtr<TimedJob> m_Second;
};

// Makes a running job abortable:
//
//   m_FadeOut = new JobChain(CompositeJob::Attach(fade, notify));
//   VaelGame::Get()->GetJobs().AddJob(m_FadeOut);
class JobChain : public TimedJob
{
public:
  explicit JobChain(TimedJob* firstJob) : m_Job(firstJob) {}
  bool Step(float seconds) override;
  void Dispose(int code) override;
  void Abort() { Dispose(kJobDispose_Chain); }  // prevents further steps and the notification

private:
  VSmartPtr<TimedJob> m_Job;  // null when it has finished or was aborted
};

// Aborts the chain and sets the pointer to null; does nothing if it is null already.
void DisposeRefObject(VSmartPtr<JobChain>& chain);
