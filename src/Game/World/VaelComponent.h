#pragma once

#include "Engine/Base/Sync.h"
#include "Engine/Scene/Component.h"

#include <vector>

class ComponentRegistry;

// Base of the game's components. Components that register for ticking are called in each frame.
class VaelComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  ~VaelComponent() override;

  // Prints a warning and stays without owner if the object is unsuitable.
  void SetOwner(VisTypedEngineObject_cl* owner) final;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  // Ticking; repeated calls are ignored
  void RegisterForTick();
  void LeaveTick();
  bool IsRegisteredForTick() const { return m_TickPlace.registry != nullptr; }
  void RegisterForSecondList();
  void LeaveSecondList();

  // Functions that are called once a frame. The last two deregister the component unless they are overridden.
  virtual void ParallelRenderThink() {}
  virtual void PreThink() {}
  virtual void Think() { LeaveTick(); }
  // Called after all other thinking, for components in the second list.
  virtual void ThinkFromCallback() { LeaveSecondList(); }

protected:
  virtual void OnAttach() {}  // called after a new owner was set
  virtual void OnDetach() {}  // called before the component leaves its owner
  virtual bool IsValidOwner(VisTypedEngineObject_cl* /*object*/) { return true; }

private:
  friend class ComponentRegistry;
  struct Place
  {
    ComponentRegistry* registry = nullptr;  // null if the component is not registered
    size_t slot = 0;
  };
  Place m_TickPlace;
  Place m_SecondPlace;
};

// The components that are called in every frame, in the order of their registration. A component that is removed during
// a pass is not called again. One that is added is first called in the next pass.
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
  void RunThinkFromCallback();  // calls the components in the second list

private:
  struct List
  {
    VaelComponent::Place VaelComponent::*place;
    std::vector<VaelComponent*> slots;  // null for components that were removed since the last pass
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
