#pragma once

#include "Engine/Base/Ref.h"

class IVRendererNode;
class IVisShaderProvider_cl;

// Makes what gives the surfaces of the game their shaders.
class ShaderProviderFactory
{
public:
  virtual ~ShaderProviderFactory() = default;
  virtual VSmartPtr<IVisShaderProvider_cl> CreateShaderProvider(IVRendererNode& node) const;
};
