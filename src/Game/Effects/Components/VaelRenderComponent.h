#pragma once

#include "Engine/Base/Callback.h"
#include "Game/World/VaelComponent.h"

// Base of components that change how their owner is drawn. When materials are reloaded, the component is attached
// again, because the shaders were replaced.
class VaelRenderComponent : public VaelComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  // Overrides must call the base class first in OnAttach and last in OnDetach.
  void OnAttach() override;
  void OnDetach() override;

private:
  bool reattaching = false;
};
