#pragma once

#include "Engine/Base/Sync.h"

#include <memory>
#include <vector>

class BaseEvent
{
public:
  virtual ~BaseEvent() = default;
  virtual bool Run() = 0;  // on the main thread; false asks for another call in the next frame
};

// An event that goes on over several frames.
class Asynchronous : public BaseEvent
{};

// Carries out events at one point of the frame, in the order in which they were posted.
class GameEventDispatcher
{
public:
  void Post(std::unique_ptr<BaseEvent> event);  // any thread
  void Dispatch();

private:
  VCriticalSection m_Lock;
  std::vector<std::unique_ptr<BaseEvent>> m_Events;
};
