/*
 * Connects the constants and samplers of the light shaders to members, and fills those that need a
 * calculation. PostCompileFunction looks them up by name, so the setters can be used only after it
 * has run. The shader for one light takes its shadow matrices from the caller, and its extended
 * variant refreshes the view constants in a draw callback. The tiled shader packs several lights
 * into arrays, with one slot for each light.
 */
#include "Game/Rendering/Lights/LightShaders.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RendererNode.h"
#include "Game/App/GameModule.h"

#include <algorithm>

V_DEFINE_CLASS(VaelLightShader, VDynamicLightShader, GameModule);
V_DEFINE_CLASS(VaelLightExtShader, VaelLightShader, GameModule);
V_DEFINE_CLASS(VaelTiledLightShader, VCompiledShaderPass, GameModule);

// The view

ScreenVectors ComputeFrustumCorners(IVRendererNode& node)
{
  // Only the rotation is used, so the results are directions from the eye and don't contain the
  // camera's position.
  const hkvMat3& camera = VisRenderContext_cl::GetCurrentContext()->GetCamera()->GetRotationMatrix();
  const auto toWorld = [&](const hkvVec3& corner) {
    // The camera's columns point forward, left and up, while a corner has x right, y up and z
    // forward. Without rotation, the corner (2, 1, 5) becomes (5, -2, 1).
    return camera.GetColumn(0) * corner.z - camera.GetColumn(1) * corner.x + camera.GetColumn(2) * corner.y;
  };
  const std::array<hkvVec3, 4>& corners = node.GetRendererNodeHelper().GetFarCorners();
  const hkvVec3 upperLeft = toWorld(corners[0]);
  // The corners run from the upper left one down and around the far plane, so index 3 is the upper
  // right and index 1 the lower left.
  return {upperLeft, toWorld(corners[3]) - upperLeft, toWorld(corners[1]) - upperLeft};
}

void LightViewConstants::Init(VCompiledShaderPass& pass)
{
  inverseTextureSize.Init(pass, "InvTexSizeMask");
  upperLeftCorner.Init(pass, "UpperLeftCorner");
  rightDirection.Init(pass, "RightDir");
  downDirection.Init(pass, "DownDir");
  transformType.Init(pass, "TransformType");
  depthRange.Init(pass, "LightDepthRange");
  normalTexture = pass.GetSamplerIndexByName(VShaderStage::Pixel, "NormalSpecBuffer");
  depthTexture = pass.GetSamplerIndexByName(VShaderStage::Pixel, "DcfDepthBuffer");
}

void LightViewConstants::SetCornerConstants(const ScreenVectors& screen, Geometry geometry) const
{
  upperLeftCorner.Set({screen.upperLeftCorner, 1.0f});
  rightDirection.Set({screen.right, 0.0f});
  downDirection.Set({screen.down, 0.0f});
  transformType.Set(static_cast<float>(geometry));
}

void LightViewConstants::LimitTo(const LitRegion& region) const
{
  // The scissor rectangle takes a width and a height, but the region stores its edges: left 64 and
  // right 128 give a width of 64.
  VisRenderStates_cl::SetScissor({{region.left, region.top, region.right - region.left, region.bottom - region.top}});
  depthRange.Set(region.nearest, region.farthest);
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
  m_ShadowTexture = GetSamplerIndexByName(VShaderStage::Pixel, "ShadowTex");
  m_BlendShadowTexture = GetSamplerIndexByName(VShaderStage::Pixel, "ShadowTexBlend");
}

// Sets matrices in rows, because shaders read them that way.
static void SetMatrices(const VConstantBufferRegister& constant, std::span<const hkvMat4> matrices)
{
  std::array<hkvMat4, VaelLightShader::kMaxShadowViews> rows;
  // Matrices beyond kMaxShadowViews are ignored, because the local array has no room for them.
  const size_t count = std::min(matrices.size(), rows.size());
  for (size_t i = 0; i < count; ++i)
    rows[i] = matrices[i].GetTransposed();
  // A matrix fills four registers, so two matrices set eight.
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
  // The callback is installed only if a node of this class is current when the shader is compiled.
  // Otherwise this class leaves the view constants unset.
  if (VCast<DeferrishlyRendererNode>(VisRenderer_cl::GetCurrentNode()))
    SetDrawCallback(&UpdateViewConstants);
}

VDrawAnswer VaelLightExtShader::UpdateViewConstants(VCompiledShaderPass& pass, VDrawnObject, VTypedObject*)
{
  auto& shader = static_cast<VaelLightExtShader&>(pass);
  IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  const int tick = VisRenderContext_cl::GetGlobalTickCount();
  // The constants are set once per tick and shader, by the first draw, so its context's camera
  // counts for the later draws of that tick. The object is drawn in either case.
  if (!node || tick == shader.m_LastUpdateTick)
    return VDrawAnswer::Draw;
  shader.m_LastUpdateTick = tick;
  int width = 0;
  int height = 0;
  node->GetViewContext()->GetSize(width, height);
  shader.m_View.inverseTextureSize.Set(1.0f / static_cast<float>(width), 1.0f / static_cast<float>(height), 1.0f, 1.0f);
  shader.m_View.SetCornerConstants(ComputeFrustumCorners(*node), LightViewConstants::Geometry::Volume);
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

// m_LightsPerInstance and m_InstanceCount must be set first, because they determine how many slots
// are uploaded. With 4 lights for each of 2 instances and a batch of 5, slots 0 to 4 get lights
// and slots 5 to 7 get kNoLight. Lights beyond the slots are not drawn, so the caller must split
// larger batches.
void VaelTiledLightShader::SetLightConstants(LightBatch lights) const
{
  constexpr float kFarAway = 10000000.0f;
  // The colour is black, and the position is far away on each axis.
  constexpr LightValues kNoLight = {{}, {kFarAway, kFarAway, kFarAway, 1.0f}, {}, {}};
  const int slotCount = std::min(m_LightsPerInstance * m_InstanceCount, kMaxLights);
  const auto fill = [&](const VConstantBufferRegister& constant, hkvVec4 LightValues::*value) {
    std::array<hkvVec4, kMaxLights> values;
    for (size_t i = 0; i < values.size(); ++i)
      values[i] = i < lights.size() ? lights[i]->*value : kNoLight.*value;
    constant.Set(&values[0].x, slotCount);
  };
  fill(m_LightColors, &LightValues::color);
  fill(m_LightPositions, &LightValues::position);
  fill(m_LightRadiiAndAngles, &LightValues::radiusAndAngle);
  fill(m_LightDirections, &LightValues::direction);
}
