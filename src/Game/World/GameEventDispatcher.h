#pragma once

#include "Engine/Base/Sync.h"

#include <memory>
#include <vector>

// A function that is called once on the main thread.
class BaseEvent
{
public:
  virtual ~BaseEvent() = default;
  virtual void Run() = 0;
  // Called after each run; if it returns false, the event runs again in the next frame.
  virtual bool IsFinished() const { return true; }
};

// An event that takes several frames.
class Asynchronous : public BaseEvent
{
public:
  void Run() final { m_IsFinished = Step(); }
  bool IsFinished() const final { return m_IsFinished; }

protected:
  virtual bool Step() = 0;  // returns true when it has finished

private:
  bool m_IsFinished = false;
};

// Runs events at a fixed point of the frame, in the order in which they were posted. Intended for
// background tasks that have to change the world; none of them does so yet.
class GameEventDispatcher
{
public:
  // Thread-safe; if an event posts another one, that runs in the next frame.
  void Post(std::unique_ptr<BaseEvent> event);
  void Dispatch();

private:
  VCriticalSection m_Lock;
  std::vector<std::unique_ptr<BaseEvent>> m_Events;
};
