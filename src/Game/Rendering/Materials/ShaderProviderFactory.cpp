/*
 * Creates an InferredShaderProvider for a renderer node and chooses its detail from the
 * "Graphics.MipLevel" setting, where "low" in any case selects the faster shaders.
 */
#include "Game/Rendering/Materials/ShaderProviderFactory.h"

#include "Engine/Render/RendererNode.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/Materials/ShaderProvider.h"

VSmartPtr<IVisShaderProvider_cl> ShaderProviderFactory::CreateShaderProvider(IVRendererNode& node) const
{
  const auto* deferred = VCast<DeferrishlyRendererNode>(&node);
  // A node that is no DeferrishlyRendererNode always means baked light.
  const VSmartPtr<InferredShaderProvider> provider =
      new InferredShaderProvider(!deferred || deferred->GetConstructionFlag());
  provider->m_HasLowDetail = GetGameGlobals()->GetSettings().GetString("Graphics.MipLevel").EqualsI("low");
  return provider;
}
