#pragma once

#include <vector>

class VisCallback_cl;

// Base of the data that a callback passes to its handlers. A handler registered with several callbacks tells them apart
// by m_pSender.
class IVisCallbackDataObject_cl
{
public:
  explicit IVisCallbackDataObject_cl(VisCallback_cl* sender) : m_pSender(sender) {}
  virtual ~IVisCallbackDataObject_cl() = default;

  VisCallback_cl* m_pSender;
};

class IVisCallbackHandler_cl
{
public:
  IVisCallbackHandler_cl() = default;
  IVisCallbackHandler_cl(const IVisCallbackHandler_cl&) {}  // a copy is not registered anywhere
  IVisCallbackHandler_cl& operator=(const IVisCallbackHandler_cl&) { return *this; }
  virtual ~IVisCallbackHandler_cl();  // deregisters from all callbacks

  virtual void OnHandleCallback(IVisCallbackDataObject_cl* data) = 0;
  virtual int GetCallbackSortingKey(VisCallback_cl* callback);  // handlers with lower keys are called first; default 0

private:
  friend class VisCallback_cl;
  std::vector<VisCallback_cl*> m_Callbacks;
};

// An event that calls its handlers in order of sorting key, then of registration. Safe to use in static initialisers.
// While it is being triggered, handlers may be added, removed or deleted and may trigger it again: a removed handler is
// not called, and a new one is first called by the next trigger. Main thread only; the callback must outlive its
// triggers.
class VisCallback_cl
{
public:
  constexpr VisCallback_cl() = default;
  ~VisCallback_cl();
  VisCallback_cl(const VisCallback_cl&) = delete;
  VisCallback_cl& operator=(const VisCallback_cl&) = delete;

  void RegisterCallback(IVisCallbackHandler_cl* handler);    // ignored if already registered
  void DeregisterCallback(IVisCallbackHandler_cl* handler);  // ignored if not registered
  bool HasHandlers() const { return !m_Entries.empty(); }

  void TriggerCallbacks();  // passes a data object that names only the sender
  void TriggerCallbacks(IVisCallbackDataObject_cl* data);

private:
  struct Entry
  {
    IVisCallbackHandler_cl* handler;
    int sortingKey;
    unsigned int registration;  // sequence number, so that a trigger can skip handlers added after it began
  };
  class Walk;

  std::vector<Entry> m_Entries;  // in calling order
  unsigned int m_RegistrationCount = 0;
  Walk* m_InnermostWalk = nullptr;  // innermost of the nested triggers in progress
};
