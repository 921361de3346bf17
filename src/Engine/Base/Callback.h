#pragma once

#include <vector>

class VisCallback_cl;

// What a callback hands to its handlers; classes derived from it carry more. Handlers that listen to several
// callbacks tell them apart by m_pSender.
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
  IVisCallbackHandler_cl(const IVisCallbackHandler_cl&) {}  // a copy is registered nowhere
  IVisCallbackHandler_cl& operator=(const IVisCallbackHandler_cl&) { return *this; }
  virtual ~IVisCallbackHandler_cl();  // leaves every callback that still holds it

  virtual void OnHandleCallback(IVisCallbackDataObject_cl* data) = 0;
  virtual int GetCallbackSortingKey(VisCallback_cl* callback);  // lowest first; 0

private:
  friend class VisCallback_cl;
  std::vector<VisCallback_cl*> m_Callbacks;
};

// Calls its handlers in the order of their sorting keys, then of registration. Usable before main. During a trigger
// handlers may come, go, be deleted and trigger again: one that has gone is not called any more, one that is new is
// first called by the next trigger. Main thread only; a callback must outlive its triggers.
class VisCallback_cl
{
public:
  constexpr VisCallback_cl() = default;
  ~VisCallback_cl();
  VisCallback_cl(const VisCallback_cl&) = delete;
  VisCallback_cl& operator=(const VisCallback_cl&) = delete;

  void RegisterCallback(IVisCallbackHandler_cl* handler);    // no effect when it is registered
  void DeregisterCallback(IVisCallbackHandler_cl* handler);  // no effect when it is not
  bool HasHandlers() const { return !m_Entries.empty(); }

  void TriggerCallbacks();  // with plain data
  void TriggerCallbacks(IVisCallbackDataObject_cl* data);

private:
  struct Entry
  {
    IVisCallbackHandler_cl* handler;
    int sortingKey;
    unsigned int registration;  // rising number: a trigger leaves out the handlers that came after its start
  };
  class Walk;

  std::vector<Entry> m_Entries;  // in the order of calling
  unsigned int m_RegistrationCount = 0;
  Walk* m_InnermostWalk = nullptr;  // triggers under way, each inside the next one's handler
};
