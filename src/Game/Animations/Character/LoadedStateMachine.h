#pragma once

#include <memory>

class GStateCharacterInfo;
class GStateInstance;

// A running state machine, or none. It also holds the file that it came from in the file cache.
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
  GStateCharacterInfo* m_InfoKey = nullptr;  // names the file in the cache
};
