/*
 * Binds the fill pass's shader constants to its registers after compilation, trying a second name
 * when the first isn't found.
 */
#include "Game/Rendering/ShadowShaderPasses.h"

#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VShadowMapFillShaderPass, VCompiledShaderPass, GameModule);

void VShadowMapFillShaderPass::PostCompileFunction()
{
  if (!m_DepthBias.Init(*this, "DepthBias"))
    m_DepthBias.Init(*this, "g_DepthBias");
  if (!m_ClipPlanes.Init(*this, "ClipPlanes"))
    m_ClipPlanes.Init(*this, "g_ShadowClipPlanes");
  m_EsmParameters.Init(*this, "EsmParameters");
}
