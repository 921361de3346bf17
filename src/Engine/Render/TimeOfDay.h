#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Ref.h"

class IVRendererNode;

// Time-of-day lighting. The world may have one, and a renderer node may override it with its own.
class VTimeOfDay : public VRefTarget
{
public:
  virtual void Update(float seconds) = 0;
  virtual VColorRef GetAmbientColor() const = 0;
  virtual void AttachToNode(IVRendererNode* /*node*/) {}  // null detaches it from its node

  static inline VSmartPtr<VTimeOfDay> s_OfWorld;  // null if the world has none
};
