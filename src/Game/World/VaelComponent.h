#pragma once

#include "Engine/Base/Sync.h"
#include "Engine/Scene/Component.h"

#include <vector>

class ComponentRegistry;

// Base of the game's own components. One that registers for ticking is called in the passes of every frame.
class VaelComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  ~VaelComponent() override;

  void SetOwner(VisTypedEngineObject_cl* owner) final;  // one that it refuses becomes none, with a warning
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  // Ticking; second calls change nothing
  void RegisterForTick();
  void LeaveTick();
  bool IsRegisteredForTick() const { return m_TickPlace.registry != nullptr; }
  void RegisterForSecondList();
  void LeaveSecondList();

  // Passes of a frame. The last two leave their list unless they are overridden.
  virtual void ParallelRenderThink() {}
  virtual void PreThink() {}
  virtual void Think() { LeaveTick(); }
  virtual void ThinkFromCallback() { LeaveSecondList(); }  // of the second list, when everything else has thought

protected:
  virtual void OnAttach() {}  // a new, different owner was set
  virtual void OnDetach() {}  // before it leaves its owner
  virtual bool IsValidOwner(VisTypedEngineObject_cl* /*object*/) { return true; }

private:
  friend class ComponentRegistry;
  struct Place
  {
    ComponentRegistry* registry = nullptr;  // the one that calls it; null while it isn't in the list
    size_t slot = 0;
  };
  Place m_TickPlace;
  Place m_SecondPlace;
};

// The components that are called in every frame, in the order in which they registered. One that is removed is not
// called again in the running pass, one that is added is first called in the next.
class ComponentRegistry
{
public:
  ~ComponentRegistry();
  void Add(VaelComponent* component) { AddTo(m_Ticking, component); }
  void Remove(VaelComponent* component) { RemoveFrom(m_Ticking, component); }
  void AddToSecondList(VaelComponent* component) { AddTo(m_Second, component); }
  void RemoveFromSecondList(VaelComponent* component) { RemoveFrom(m_Second, component); }

  void RunParallelRenderThink();
  void RunPreThink();
  void RunThink();
  void RunThinkFromCallback();  // the second list

private:
  struct List
  {
    VaelComponent::Place VaelComponent::*place;
    std::vector<VaelComponent*> slots;  // null for those that have gone since the last pass
  };
  void AddTo(List& list, VaelComponent* component);
  void RemoveFrom(List& list, VaelComponent* component);
  void RunPass(List& list, void (VaelComponent::*pass)());
  static void CloseSlots(List& list);

  VCriticalSection m_Lock;
  List m_Ticking{&VaelComponent::m_TickPlace, {}};
  List m_Second{&VaelComponent::m_SecondPlace, {}};
  int m_PassDepth = 0;
};
