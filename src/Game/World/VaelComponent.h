#pragma once

#include "Engine/Base/Sync.h"
#include "Engine/Scene/Component.h"

#include <vector>

// Base of the game's own components. One that registers for ticking is called in the passes of every frame.
class VaelComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  ~VaelComponent() override;

  void SetOwner(VisTypedEngineObject_cl* owner) final;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  void RegisterForTick();  // a second call changes nothing
  void LeaveTick();
  bool IsRegisteredForTick() const { return m_IsTicking; }

  // Passes of a frame; the defaults of the last two leave their list
  virtual void ParallelRenderThink() {}
  virtual void PreThink() {}
  virtual void Think() { LeaveTick(); }
  virtual void ThinkFromCallback();  // of the second list, after the think pass

protected:
  virtual void OnAttach() {}  // a new, different owner was set
  virtual void OnDetach() {}  // before it leaves its owner
  virtual bool IsValidOwner(VisTypedEngineObject_cl*) { return true; }

private:
  friend class ComponentRegistry;
  bool m_IsTicking = false;
  bool m_IsInSecondList = false;
};

// The components that are called in every frame. One that is removed is not called again in the running pass, one that
// is added is first called in the next.
class ComponentRegistry
{
public:
  void Add(VaelComponent* component);
  void Remove(VaelComponent* component);
  void AddToSecondList(VaelComponent* component);
  void RemoveFromSecondList(VaelComponent* component);

  void RunParallelRenderThink();
  void RunPreThink();
  void RunThink();  // the second list follows

private:
  template <typename Call>
  void RunPass(std::vector<VaelComponent*>& list, Call call);

  VCriticalSection m_Lock;
  std::vector<VaelComponent*> m_Ticking;  // null for those that have gone during a pass
  std::vector<VaelComponent*> m_Second;
  int m_PassDepth = 0;
};
