/*
 * Collects posted events and runs them in Dispatch; those that have not finished stay queued for
 * the next call.
 */
#include "Game/World/GameEventDispatcher.h"

#include <iterator>
#include <utility>

void GameEventDispatcher::Post(std::unique_ptr<BaseEvent> event)
{
  const VLock lock(m_Lock);
  m_Events.push_back(std::move(event));
}

void GameEventDispatcher::Dispatch()
{
  std::vector<std::unique_ptr<BaseEvent>> events;
  {
    // The lock only covers the swap, so events run without it and may post others.
    const VLock lock(m_Lock);
    events.swap(m_Events);
  }
  std::erase_if(events, [](const std::unique_ptr<BaseEvent>& event) {
    event->Run();
    return event->IsFinished();
  });
  const VLock lock(m_Lock);
  // Unfinished events go in front, because they were posted before the new ones.
  m_Events.insert(m_Events.begin(), std::make_move_iterator(events.begin()), std::make_move_iterator(events.end()));
}
