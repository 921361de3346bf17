#pragma once

#include "Engine/Base/Callback.h"
#include "Game/World/VaelComponent.h"

// Base of components that change how their owner is drawn. New materials make new shaders, so it attaches itself anew
// after them.
class VaelRenderComponent : public VaelComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  // Derived classes call these first and last.
  void OnAttach() override;
  void OnDetach() override;

private:
  bool reattaching = false;
};
