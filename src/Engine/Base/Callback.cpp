/*
 * Calls registered handlers in sorted order, even while these handlers add, remove or delete
 * others. Handler and callback each list the other, and registering, deregistering and both
 * destructors keep the two lists in step. A trigger in progress has a Walk on its stack, linked to
 * the one around it, so that a change to the entries can correct every position in the chain.
 */
#include "Engine/Base/Callback.h"

#include "Engine/Base/Sync.h"

#include <algorithm>
#include <utility>

// A trigger's position in the list of entries. It is corrected when entries before it are added or removed.
class VisCallback_cl::Walk
{
public:
  explicit Walk(VisCallback_cl& callback)
      : m_Callback(callback),
        m_FirstLateRegistration(callback.m_RegistrationCount),
        m_Outer(std::exchange(callback.m_InnermostWalk, this))
  {}
  ~Walk() { m_Callback.m_InnermostWalk = m_Outer; }

  IVisCallbackHandler_cl* Next()
  {
    while (m_Next < m_Callback.m_Entries.size())
    {
      const Entry& entry = m_Callback.m_Entries[m_Next++];
      // Numbers from the trigger's start onwards belong to handlers added since, which wait for
      // the next trigger.
      if (entry.registration < m_FirstLateRegistration)
        return entry.handler;
    }
    return nullptr;
  }

  static void OnInserted(Walk* innermost, size_t position)
  {
    // With m_Next at 2, an insertion at 1 makes it 3, so no handler is called twice. One at 2
    // needs no shift: the walk meets the new entry and skips it by its number.
    for (Walk* walk = innermost; walk; walk = walk->m_Outer)
      walk->m_Next += position < walk->m_Next;
  }
  static void OnErased(Walk* innermost, size_t position)
  {
    for (Walk* walk = innermost; walk; walk = walk->m_Outer)
      walk->m_Next -= position < walk->m_Next;
  }

private:
  VisCallback_cl& m_Callback;
  size_t m_Next = 0;
  unsigned int m_FirstLateRegistration;
  Walk* m_Outer;
};

IVisCallbackHandler_cl::~IVisCallbackHandler_cl()
{
  while (!m_Callbacks.empty())
    m_Callbacks.back()->DeregisterCallback(this);
}

int IVisCallbackHandler_cl::GetCallbackSortingKey(VisCallback_cl*)
{
  return 0;
}

VisCallback_cl::~VisCallback_cl()
{
  V_ASSERT(!m_InnermostWalk);
  for (const Entry& entry : m_Entries)
    std::erase(entry.handler->m_Callbacks, this);
}

void VisCallback_cl::RegisterCallback(IVisCallbackHandler_cl* handler)
{
  V_ASSERT_MAIN_THREAD();
  if (std::ranges::find(handler->m_Callbacks, this) != handler->m_Callbacks.end())
    return;
  handler->m_Callbacks.push_back(this);

  const Entry entry{handler, handler->GetCallbackSortingKey(this), m_RegistrationCount++};
  // The upper bound lies behind all equal keys, which keeps those in order of registration.
  const auto place = std::ranges::upper_bound(m_Entries, entry.sortingKey, {}, &Entry::sortingKey);
  const auto inserted = m_Entries.insert(place, entry);
  Walk::OnInserted(m_InnermostWalk, static_cast<size_t>(inserted - m_Entries.begin()));
}

void VisCallback_cl::DeregisterCallback(IVisCallbackHandler_cl* handler)
{
  if (std::erase(handler->m_Callbacks, this) == 0)
    return;
  const auto place = std::ranges::find(m_Entries, handler, &Entry::handler);
  // The position must be taken before the erase, which invalidates the iterator.
  Walk::OnErased(m_InnermostWalk, static_cast<size_t>(place - m_Entries.begin()));
  m_Entries.erase(place);
}

void VisCallback_cl::TriggerCallbacks()
{
  IVisCallbackDataObject_cl data(this);
  TriggerCallbacks(&data);
}

void VisCallback_cl::TriggerCallbacks(IVisCallbackDataObject_cl* data)
{
  V_ASSERT_MAIN_THREAD();
  Walk walk(*this);
  while (IVisCallbackHandler_cl* handler = walk.Next())
    handler->OnHandleCallback(data);
}
