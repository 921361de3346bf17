#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

// Renders shadow casters into a shadow map. The caller sets these constants for each view.
class VShadowMapFillShaderPass : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_DepthBias;      // "DepthBias", else "g_DepthBias"
  VConstantBufferRegister m_ClipPlanes;     // "ClipPlanes", else "g_ShadowClipPlanes"
  VConstantBufferRegister m_EsmParameters;  // "EsmParameters"
};

// For shader libraries that sample shadow maps themselves. The game's lights don't use it.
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
