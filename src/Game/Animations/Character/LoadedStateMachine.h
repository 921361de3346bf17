#pragma once

#include <memory>

class GStateCharacterInfo;
class GStateInstance;

// A running state machine, or none, with a reference to its file in the file cache.
class LoadedStateMachine
{
public:
  LoadedStateMachine();
  ~LoadedStateMachine();

  void Set(std::unique_ptr<GStateInstance> instance, GStateCharacterInfo* infoKey);
  void Reset();

  GStateInstance* Get() const { return m_Instance.get(); }
  GStateInstance& operator*() const { return *m_Instance; }
  explicit operator bool() const { return m_Instance != nullptr; }

private:
  std::unique_ptr<GStateInstance> m_Instance;
  GStateCharacterInfo* m_InfoKey = nullptr;  // identifies the file in the cache
};
