#pragma once

#include "Engine/Base/Sync.h"

#include <memory>
#include <vector>

// An action to be run once on the main thread.
class BaseEvent
{
public:
  virtual ~BaseEvent() = default;
  virtual void Run() = 0;
  virtual bool IsFinished() const { return true; }  // checked after each run; if false it runs again in the next frame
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

// Runs events at a fixed point of the frame, in the order in which they were posted.
class GameEventDispatcher
{
public:
  void Post(std::unique_ptr<BaseEvent> event);  // thread-safe; an event posted by another event runs in the next frame
  void Dispatch();

private:
  VCriticalSection m_Lock;
  std::vector<std::unique_ptr<BaseEvent>> m_Events;
};
