#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

// Draws what casts shadows into a shadow map. Whoever draws the map sets these for each of its views.
class VShadowMapFillShaderPass : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_DepthBias;      // "DepthBias", else "g_DepthBias"
  VConstantBufferRegister m_ClipPlanes;     // "ClipPlanes", else "g_ShadowClipPlanes"
  VConstantBufferRegister m_EsmParameters;  // "EsmParameters"
};

// For libraries whose shaders receive shadows by themselves. The game's own lights don't use it.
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
