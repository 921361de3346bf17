#pragma once

#include "Engine/Base/Sync.h"
#include "Engine/Scene/Component.h"

#include <vector>

class ComponentRegistry;

// Base of the game's components. One that registers for ticking is called in the per-frame passes.
class VaelComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  ~VaelComponent() override;

  void SetOwner(VisTypedEngineObject_cl* owner) final;  // an unsuitable owner is refused with a warning
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  // Ticking; repeated calls are ignored
  void RegisterForTick();
  void LeaveTick();
  bool IsRegisteredForTick() const { return m_TickPlace.registry != nullptr; }
  void RegisterForSecondList();
  void LeaveSecondList();

  // Per-frame passes. The last two deregister themselves unless they are overridden.
  virtual void ParallelRenderThink() {}
  virtual void PreThink() {}
  virtual void Think() { LeaveTick(); }
  virtual void ThinkFromCallback() { LeaveSecondList(); }  // for the second list, after all other thinking

protected:
  virtual void OnAttach() {}  // a new, different owner was set
  virtual void OnDetach() {}  // before it leaves its owner
  virtual bool IsValidOwner(VisTypedEngineObject_cl* /*object*/) { return true; }

private:
  friend class ComponentRegistry;
  struct Place
  {
    ComponentRegistry* registry = nullptr;  // null while it is not registered
    size_t slot = 0;
  };
  Place m_TickPlace;
  Place m_SecondPlace;
};

// The components that tick every frame, in registration order. One removed during a pass is not called again, and one
// added is first called in the next pass.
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
    std::vector<VaelComponent*> slots;  // null for components removed since the last pass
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
