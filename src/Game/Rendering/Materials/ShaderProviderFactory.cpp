#include "Game/Rendering/Materials/ShaderProviderFactory.h"

#include "Engine/Render/RendererNode.h"
#include "Game/Rendering/Materials/ShaderProvider.h"

VSmartPtr<IVisShaderProvider_cl> ShaderProviderFactory::CreateShaderProvider(IVRendererNode& node) const
{
  const auto* deferred = VCast<DeferrishlyRendererNode>(&node);
  return new InferredShaderProvider(!deferred || deferred->GetConstructionFlag());
}
