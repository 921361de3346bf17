#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

// Draws objects into a shadow map. The caller sets these constants for each view.
class VShadowMapFillShaderPass : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_DepthBias;      // or "g_DepthBias" if the shader doesn't have it
  VConstantBufferRegister m_ClipPlanes;     // or "g_ShadowClipPlanes" if the shader doesn't have it
  VConstantBufferRegister m_EsmParameters;  // "EsmParameters"
};

// For shader libraries that read shadow maps themselves. The lights of the game don't use it.
class VShadowMapApplyShaderPass : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_InvShadowMapSize;
  VConstantBufferRegister m_LightWorldSpace;
  VConstantBufferRegister m_LightEyeSpace;
  VConstantBufferRegister m_LightDirection;
  VConstantBufferRegister m_FadeoutParameters;
  VConstantBufferRegister m_CascadeScale;
  VConstantBufferRegister m_CascadeTextureSplitsEnd;
  VConstantBufferRegister m_LightProjectionTex;
  int m_ShadowMap = -1;  // pixel sampler
};
