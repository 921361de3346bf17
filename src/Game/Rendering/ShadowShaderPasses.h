#pragma once

#include "Engine/Render/ShaderPass.h"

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
