#pragma once

#include "Engine/Base/Sync.h"

#include <memory>
#include <vector>

// Something that is to be done once, on the main thread.
class BaseEvent
{
public:
  virtual ~BaseEvent() = default;
  virtual void Run() = 0;
  virtual bool IsFinished() const { return true; }  // asked after each run; else it runs again in the next frame
};

// An event that goes on over several frames.
class Asynchronous : public BaseEvent
{
public:
  void Run() final { m_IsFinished = Step(); }
  bool IsFinished() const final { return m_IsFinished; }

protected:
  virtual bool Step() = 0;  // true once it has finished

private:
  bool m_IsFinished = false;
};

// Carries out events at one point of the frame, in the order in which they were posted.
class GameEventDispatcher
{
public:
  void Post(std::unique_ptr<BaseEvent> event);  // from any thread; one that an event posts runs in the next frame
  void Dispatch();

private:
  VCriticalSection m_Lock;
  std::vector<std::unique_ptr<BaseEvent>> m_Events;
};
