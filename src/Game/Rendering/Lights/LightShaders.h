#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/Shaders/ShaderPass.h"
#include "Game/Rendering/Lights/LightTiles.h"

#include <array>
#include <span>

class IVRendererNode;

// World-space vectors from which shaders calculate view rays: from the eye to a corner of the far plane, and along its
// edges.
struct ScreenVectors
{
  hkvVec3 upperLeftCorner;
  hkvVec3 right;  // width of the far plane
  hkvVec3 down;
};
ScreenVectors ComputeFrustumCorners(IVRendererNode& node);  // uses the camera of the current context

// Constants from which light shaders calculate the world position of a pixel.
struct LightViewConstants
{
  enum class Geometry
  {
    Volume = 1,  // a mesh in the world
    Screen = -1  // vertices in clip coordinates
  };
  void Init(VCompiledShaderPass& pass);
  void SetCornerConstants(const ScreenVectors& screen, Geometry geometry) const;
  // Limits the next draw to the region's pixels and depth range. The caller must reset the scissor rectangle.
  void LimitTo(const LitRegion& region) const;

  VConstantBufferRegister inverseTextureSize;  // "InvTexSizeMask"
  VConstantBufferRegister upperLeftCorner;     // "UpperLeftCorner"
  VConstantBufferRegister rightDirection;      // "RightDir"
  VConstantBufferRegister downDirection;       // "DownDir"
  VConstantBufferRegister transformType;       // "TransformType"
  VConstantBufferRegister depthRange;          // "LightDepthRange"
  int normalTexture = -1;                      // pixel samplers: "NormalSpecBuffer"
  int depthTexture = -1;                       // "DcfDepthBuffer"
};

// Draws one light.
class VaelLightShader : public VDynamicLightShader
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  // World-to-shadow-map matrices, one for each view.
  static constexpr int kMaxShadowViews = 4;
  void SetLightProjectionMatrices(std::span<const hkvMat4> matrices) const;
  void SetBlendProjectionMatrices(std::span<const hkvMat4> matrices) const;

  LightViewConstants m_View;
  VConstantBufferRegister m_LightDirection;    // "LightDir"
  VConstantBufferRegister m_ShadowParameters;  // "ShadowParameters"
  VConstantBufferRegister m_EsmParameters;     // "EsmParameters"
  VConstantBufferRegister m_BlendFactor;       // "ShadowTexBlendFactor"
  int m_ShadowTexture = -1;                    // pixel samplers: "ShadowTex"
  int m_BlendShadowTexture = -1;               // "ShadowTexBlend"

private:
  VConstantBufferRegister m_LightProjections;  // "LightProjectionTex"
  VConstantBufferRegister m_BlendProjections;  // "LightProjectionTexBlend"
};

// A light shader that can be used by other materials. It updates its view constants itself.
class VaelLightExtShader : public VaelLightShader
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

private:
  static VDrawAnswer UpdateViewConstants(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);
  int m_LastUpdateTick = 0;
};

// Draws several lights into a tile of the screen.
class VaelTiledLightShader : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  static constexpr int kMaxLights = 8;
  void PostCompileFunction() override;
  void SetLightConstants(LightBatch lights) const;  // unused slots get lights without effect

  LightViewConstants m_View;
  int m_LightsPerInstance = 0;  // number of light slots for which it was compiled
  int m_InstanceCount = 0;

private:
  VConstantBufferRegister m_LightColors;          // "LightColor"
  VConstantBufferRegister m_LightPositions;       // "LightPos"
  VConstantBufferRegister m_LightRadiiAndAngles;  // "LightRadiusAngle"
  VConstantBufferRegister m_LightDirections;      // "LightDir"
};
