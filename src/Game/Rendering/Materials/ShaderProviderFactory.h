/*
 * Lets a derived factory supply another shader provider for a renderer node by overriding one
 * method.
 */
#pragma once

#include "Engine/Base/Ref.h"

class IVRendererNode;
class IVisShaderProvider_cl;

// Creates the game's shader provider.
class ShaderProviderFactory
{
public:
  virtual ~ShaderProviderFactory() = default;
  virtual VSmartPtr<IVisShaderProvider_cl> CreateShaderProvider(IVRendererNode& node) const;
};
