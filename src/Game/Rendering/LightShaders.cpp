/*
 * Binds the light shaders to their constants and samplers, and fills in the view and the lights.
 * Registers are looked up by name after a pass has been compiled, so values can be set only from
 * then on. One group of classes handles a single light with its shadow projections, while the
 * tiled pass takes a batch of lights as parallel arrays. Both hold the same view constants, which
 * describe the far plane by one corner and two edges.
 */
#include "Game/Rendering/LightShaders.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RendererNode.h"
#include "Game/App/GameModule.h"

#include <algorithm>

V_DEFINE_CLASS(VaelLightShader, VDynamicLightShader, GameModule);
V_DEFINE_CLASS(VaelLightExtShader, VaelLightShader, GameModule);
V_DEFINE_CLASS(VaelTiledLightShader, VCompiledShaderPass, GameModule);

// The view

ScreenVectors ComputeScreenVectors(IVRendererNode& node)
{
  const hkvMat3& camera = VisRenderContext_cl::GetCurrentContext()->GetCamera()->GetRotationMatrix();
  const auto toWorld = [&](const hkvVec3& corner) {
    // Corners use x for right, y for up and z for depth, while the camera's columns point forward,
    // left and up, hence the minus. The corner (-2, 1, 5) becomes 5 * column 0 + 2 * column 1 + 1
    // * column 2. The camera position isn't added, so the results are relative to the camera.
    return camera.GetColumn(0) * corner.z - camera.GetColumn(1) * corner.x + camera.GetColumn(2) * corner.y;
  };
  const std::array<hkvVec3, 4>& corners = node.GetRendererNodeHelper().GetFarCorners();
  const hkvVec3 upperLeft = toWorld(corners[0]);
  // Corner 3 is the upper right one and corner 1 the lower left one. Upper left + u * right + v *
  // down, with u and v from 0 to 1, reaches every point of the far plane.
  return {upperLeft, toWorld(corners[3]) - upperLeft, toWorld(corners[1]) - upperLeft};
}

void LightViewConstants::Init(VCompiledShaderPass& pass)
{
  inverseTextureSize.Init(pass, "InvTexSizeMask");
  upperLeftCorner.Init(pass, "UpperLeftCorner");
  rightDirection.Init(pass, "RightDir");
  downDirection.Init(pass, "DownDir");
  transformType.Init(pass, "TransformType");
}

// Leaves inverseTextureSize untouched, so the caller must set it separately.
void LightViewConstants::Set(const ScreenVectors& screen, Geometry geometry) const
{
  upperLeftCorner.Set({screen.upperLeftCorner, 1.0f});
  rightDirection.Set({screen.right, 0.0f});
  downDirection.Set({screen.down, 0.0f});
  transformType.Set(static_cast<float>(geometry));
}

// One light

void VaelLightShader::PostCompileFunction()
{
  VDynamicLightShader::PostCompileFunction();
  m_View.Init(*this);
  m_LightDirection.Init(*this, "LightDir");
  m_ShadowParameters.Init(*this, "ShadowParameters");
  m_EsmParameters.Init(*this, "EsmParameters");
  m_BlendFactor.Init(*this, "ShadowTexBlendFactor");
  m_LightProjections.Init(*this, "LightProjectionTex");
  m_BlendProjections.Init(*this, "LightProjectionTexBlend");
  m_NormalTexture = GetSamplerIndexByName(VShaderStage::Pixel, "NormalSpecBuffer");
  m_DepthTexture = GetSamplerIndexByName(VShaderStage::Pixel, "DcfDepthBuffer");
  m_ShadowTexture = GetSamplerIndexByName(VShaderStage::Pixel, "ShadowTex");
  m_BlendShadowTexture = GetSamplerIndexByName(VShaderStage::Pixel, "ShadowTexBlend");
}

// Shaders read matrices row by row.
static void SetMatrices(const VConstantBufferRegister& constant, std::span<const hkvMat4> matrices)
{
  std::array<hkvMat4, VaelLightShader::kMaxShadowViews> rows;
  // Matrices beyond kMaxShadowViews are dropped.
  const size_t count = std::min(matrices.size(), rows.size());
  for (size_t i = 0; i < count; ++i)
    rows[i] = matrices[i].GetTransposed();
  // The size counts registers of four floats, and a matrix fills four of them: 3 matrices take 12
  // registers.
  constant.Set(rows[0].m, static_cast<int>(count) * 4);
}

void VaelLightShader::SetLightProjectionMatrices(std::span<const hkvMat4> matrices) const
{
  SetMatrices(m_LightProjections, matrices);
}

void VaelLightShader::SetBlendProjectionMatrices(std::span<const hkvMat4> matrices) const
{
  SetMatrices(m_BlendProjections, matrices);
}

void VaelLightExtShader::PostCompileFunction()
{
  VaelLightShader::PostCompileFunction();
  // The callback is installed only if a deferred node is current during compilation. Otherwise
  // this class doesn't update the view constants by itself.
  if (VCast<DeferrishlyRendererNode>(VisRenderer_cl::GetCurrentNode()))
    SetDrawCallback(&UpdateViewConstants);
}

VDrawAnswer VaelLightExtShader::UpdateViewConstants(VCompiledShaderPass& pass, VDrawnObject, VTypedObject*)
{
  auto& shader = static_cast<VaelLightExtShader&>(pass);
  IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  const int tick = VisRenderContext_cl::GetGlobalTickCount();
  // Runs for every draw, but the constants are written once per tick. Both exits return Draw, so
  // the light is drawn even if nothing was updated.
  if (!node || tick == shader.m_LastUpdateTick)
    return VDrawAnswer::Draw;
  shader.m_LastUpdateTick = tick;
  int width = 0;
  int height = 0;
  node->GetViewContext()->GetSize(width, height);
  shader.m_View.inverseTextureSize.Set(1.0f / static_cast<float>(width), 1.0f / static_cast<float>(height), 1.0f, 1.0f);
  shader.m_View.Set(ComputeScreenVectors(*node), LightViewConstants::Geometry::Volume);
  return VDrawAnswer::Draw;
}

// Several lights

void VaelTiledLightShader::PostCompileFunction()
{
  m_View.Init(*this);
  m_LightColors.Init(*this, "LightColor");
  m_LightPositions.Init(*this, "LightPos");
  m_LightRadiiAndAngles.Init(*this, "LightRadiusAngle");
  m_LightDirections.Init(*this, "LightDir");
}

// Turns the records into one array per constant: with 3 lights, LightColor receives the 3 colours
// in the order of the batch, and so on. A batch must not exceed kMaxLights, the size of the
// temporary array.
void VaelTiledLightShader::SetLightConstants(LightBatch lights)
{
  struct Row
  {
    const VConstantBufferRegister& constant;
    hkvVec4 TiledLightRecord::*value;
  };
  const Row rows[] = {{m_LightColors, &TiledLightRecord::color},
                      {m_LightPositions, &TiledLightRecord::position},
                      {m_LightRadiiAndAngles, &TiledLightRecord::radiusAndAngle},
                      {m_LightDirections, &TiledLightRecord::direction}};
  for (const Row& row : rows)
  {
    std::array<hkvVec4, kMaxLights> values;
    for (size_t i = 0; i < lights.size(); ++i)
      values[i] = lights[i]->*row.value;
    row.constant.Set(&values[0].x, static_cast<int>(lights.size()));
  }
}
