#pragma once

#include "Engine/Base/Callback.h"
#include "Game/World/VaelComponent.h"

// Base of components that change how their owner is drawn. It re-attaches itself when the materials are reloaded,
// because that replaces the shaders.
class VaelRenderComponent : public VaelComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  // Overrides must call the base class first when attaching and last when detaching.
  void OnAttach() override;
  void OnDetach() override;

private:
  bool reattaching = false;
};
