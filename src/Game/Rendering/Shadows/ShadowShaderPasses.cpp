/*
 * Looks up the constants and the sampler of the shadow shaders by name after compilation, and
 * keeps the results in the pass for the code that sets them. The names must match those in the
 * shader source.
 */
#include "Game/Rendering/Shadows/ShadowShaderPasses.h"

#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VShadowMapFillShaderPass, VCompiledShaderPass, GameModule);
V_DEFINE_CLASS(VShadowMapApplyShaderPass, VCompiledShaderPass, GameModule);

void VShadowMapFillShaderPass::PostCompileFunction()
{
  // Init returns false if the shader lacks the name, and only then is the second one tried.
  if (!m_DepthBias.Init(*this, "DepthBias"))
    m_DepthBias.Init(*this, "g_DepthBias");
  if (!m_ClipPlanes.Init(*this, "ClipPlanes"))
    m_ClipPlanes.Init(*this, "g_ShadowClipPlanes");
  m_EsmParameters.Init(*this, "EsmParameters");
}

void VShadowMapApplyShaderPass::PostCompileFunction()
{
  m_InvShadowMapSize.Init(*this, "InvShadowMapSize");
  m_LightWorldSpace.Init(*this, "LightWorldSpace");
  m_LightEyeSpace.Init(*this, "LightEyeSpace");
  m_LightDirection.Init(*this, "LightDirection");
  m_FadeoutParameters.Init(*this, "FadeoutParameters");
  m_CascadeScale.Init(*this, "CascadeScale");
  m_CascadeTextureSplitsEnd.Init(*this, "CascadeTextureSplitsEnd");
  m_LightProjectionTex.Init(*this, "LightProjectionTex");
  m_ShadowMap = GetSamplerIndexByName(VShaderStage::Pixel, "ShadowMap");
}
