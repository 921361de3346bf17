/*
 * Draws shadow casters into a shadow map and, in exponential mode, blurs the result. Create picks
 * a class for the mode, and Init must then run before any view is prepared, because it stores the
 * map pointer that the other methods dereference. For each view, PrepareView writes raster state
 * and constants into the shared passes, and GetFill and GetPass lead from a surface to its pass.
 * Once the views are drawn, PostProcess bounces the image between a scratch texture and the map,
 * and leaves it in the map.
 */
#include "Game/Rendering/Shadows/ShadowFillSet.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Rendering/Shadows/LightShadowMap.h"
#include "Game/Rendering/Shadows/ShadowShaderPasses.h"

namespace
{
// Indexed by Fill, so the rows must stay in the order of that enum. The flag switches culling off
// in PrepareView.
constexpr struct
{
  const char* technique;
  bool isDoubleSided;
} kFills[VShadowFillSet::kFillCount] = {
    {"FillOpaqueDepth", false},    {"FillOpaqueDepthDoubleSided", true},    {"FillTerrainDepth", false},
    {"FillAlphatestDepth", false}, {"FillAlphatestDepthDoubleSided", true},
};

// Packs strength, depth scale, scaled bias and inverse radius into x, y, z and w. The bias changes
// from world units to scaled depth: with radius 300, bias 3 and scale 30, z is 3 / 300 * 30 = 0.3.
// Using at least the near clip distance as the radius avoids a division by zero.
hkvVec4 GetEsmParameters(const IVShadowMapComponent& component)
{
  const float inverseRadius = 1.0f / std::max(component.GetLight()->GetRadius(), component.m_NearClip);
  const float scale = component.m_EsmDepthScale;
  return {component.m_EsmStrength, scale, component.m_EsmDepthBias * inverseRadius * scale, inverseRadius};
}
}

VSmartPtr<VShadowFillSet> VShadowFillSet::Create(int mode)
{
  if (mode == IVShadowMapComponent::kMode_Esm)
    return new VShadowFillSetEsm;
  if (mode == IVShadowMapComponent::kMode_Linear)
    return new VShadowFillSetLinear;
  // Modes 0 to 7 and 10 share the projected depth class, while 8 and 9 were handled above. Values
  // such as -1 or 11 give null.
  return mode >= 0 && mode <= IVShadowMapComponent::kMode_Debug ? new VShadowFillSetDepth : nullptr;
}

void VShadowFillSet::CreateTechniques(VLightShadowMap& shadowMap, const char* library, const VTechniqueConfig& config)
{
  m_ShadowMap = &shadowMap;
  // On failure the techniques stay null, so GetPass returns null and PrepareView skips them.
  if (!VisShaders_cl::LoadShaderLibrary(library))
    return VisError_cl::Warning("Shader lib file for shadowing could not be loaded!");
  for (size_t i = 0; i < m_Techniques.size(); ++i)
    m_Techniques[i] = VisShaders_cl::CreateTechnique(kFills[i].technique, nullptr, &config);
}

// Opaque casters need no more than rasterized depth here. Alpha-tested fills keep their pixel
// shader, because that is where texels are discarded.
void VShadowFillSet::DisableOpaquePixelShaders() const
{
  for (const Fill fill : {kFill_Terrain, kFill_Opaque, kFill_OpaqueDoubleSided})
    if (VCompiledShaderPass* pass = GetPass(fill))
      pass->DisablePixelShader();
}

std::optional<VShadowFillSet::Fill> VShadowFillSet::GetFill(const VisSurface_cl& surface)
{
  // Surfaces with another transparency value cast no shadow. Terrain is not recognised here, so
  // code that draws it must ask for kFill_Terrain itself.
  constexpr int kOpaque = 0, kAlpha = 2, kAlphaTest = 4;
  const VSurfaceState& state = surface.m_State;
  if (state.transparency == kOpaque)
    return state.isDoubleSided ? kFill_OpaqueDoubleSided : kFill_Opaque;
  if (state.transparency == kAlpha || state.transparency == kAlphaTest)
    return state.isDoubleSided ? kFill_AlphaTestDoubleSided : kFill_AlphaTest;
  return std::nullopt;
}

VCompiledShaderPass* VShadowFillSet::GetPass(Fill fill) const
{
  return m_Techniques[fill] ? m_Techniques[fill]->GetPass(0) : nullptr;
}

// Call this before drawing each view. The views share the passes, so a call overwrites what the
// previous view had set.
void VShadowFillSet::PrepareView(int view) const
{
  for (int fill = 0; fill < kFillCount; ++fill)
    if (VCompiledShaderPass* pass = GetPass(static_cast<Fill>(fill)))
      PreparePass(*pass, view, kFills[fill].isDoubleSided);
}

void VShadowFillSet::PreparePass(VCompiledShaderPass& pass, int view, bool isDoubleSided) const
{
  const IVShadowMapComponent& component = m_ShadowMap->GetComponent();
  const float slope = component.m_SlopeScaled[static_cast<size_t>(view)];
  const VCulling oneSide = component.m_FrontFacingShadows ? VCulling::CounterClockwise : VCulling::Clockwise;
  pass.m_Rasterizer = {.culling = isDoubleSided ? VCulling::None : oneSide, .slopeScaledDepthBias = slope};

  // A pass of another class, such as a surface's own shadow pass, gets the rasterizer state but
  // none of the constants below.
  const auto* fillPass = VCast<VShadowMapFillShaderPass>(&pass);
  if (!fillPass)
    return;
  float nearPlane = 0.0f, farPlane = 0.0f;
  m_ShadowMap->GetView(view).m_TemplateContext->GetClipPlanes(nearPlane, farPlane);
  // Turns the bias from world units into a fraction of the depth range. With planes at 3 and 203,
  // a bias of 2 becomes 2 / 200 = 0.01.
  const float inverseDepth = 1.0f / (farPlane - nearPlane);
  const bool isDirectional = component.GetLight()->GetType() == VisLightType::Directional;
  fillPass->m_DepthBias.Set(component.m_Bias[static_cast<size_t>(view)] * inverseDepth, slope, 0,
                            isDirectional ? 1 : 0);
  // Directional lights get near 0, far 1 and inverse depth 1, which leaves a depth value unchanged
  // when the planes are applied.
  fillPass->m_ClipPlanes.Set(isDirectional ? hkvVec4(0, 1, 1, 0) : hkvVec4(nearPlane, farPlane, inverseDepth, 0));
  fillPass->m_EsmParameters.Set(GetEsmParameters(component));
}

void VShadowFillSetDepth::Init(VLightShadowMap& shadowMap)
{
  CreateTechniques(shadowMap, "\\shaders/ShadowMapShaders.ShaderLib", {});
  DisableOpaquePixelShaders();
}

void VShadowFillSetLinear::Init(VLightShadowMap& shadowMap)
{
  // The ESM class runs this method too, so the mode is read from the component to choose the
  // shader variant.
  const bool isEsm = shadowMap.GetComponent().m_ShadowMappingMode == IVShadowMapComponent::kMode_Esm;
  CreateTechniques(shadowMap, "/shaders/ShadowMapShaders.ShaderLib",
                   VTechniqueConfig(isEsm ? "LINEAR_DEPTH;ESM_DEPTH" : "LINEAR_DEPTH"));
  if (!isEsm)  // lights with exponential shadows read the colour target instead
    DisableOpaquePixelShaders();
}

// Exponential shadows

VShadowFillSetEsm::VShadowFillSetEsm() = default;
VShadowFillSetEsm::~VShadowFillSetEsm() = default;

void VShadowFillSetEsm::Init(VLightShadowMap& shadowMap)
{
  // This must come first, because it sets m_ShadowMap, which both blur steps read.
  VShadowFillSetLinear::Init(shadowMap);
  CreateBlurContexts();
  CreateBlurTechniques();
}

// Context 0 draws into the scratch texture and context 1 into the shadow map. PostProcess relies
// on this order.
void VShadowFillSetEsm::CreateBlurContexts()
{
  VTextureObject* map = m_ShadowMap->GetShadowMapTexture();
  const VSmartPtr<VTextureObject> targets[] = {
      ScratchTexturePool_cl::GetScratchTexture(map->GetWidth(), map->GetHeight(), GetColorFormat()), map};
  for (int i = 0; i < 2; ++i)
  {
    m_Contexts[i] = new VisRenderContext_cl;
    m_Contexts[i]->SetName("ShadowmapBlur");
    m_Contexts[i]->SetRenderTarget(0, targets[i]);
    m_Contexts[i]->SetFOV(90.0f);
    m_Contexts[i]->SetClipPlanes(1.0f, 2.0f);
  }
}

void VShadowFillSetEsm::CreateBlurTechniques()
{
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("ShaderLibs/VaelShadows.ShaderLib");
  // The blur techniques then stay null, and PostProcess leaves the map unblurred.
  if (!library)
    return;
  const bool isPoint = m_ShadowMap->GetComponent().GetLight()->GetType() == VisLightType::Point;
  const VTechniqueConfig config(isPoint ? "POINTLIGHT" : "");
  const auto createBlur = [&](const hkvVec4& offset) {
    VSmartPtr<VCompiledTechnique> blur = VisShaders_cl::CreateTechnique("Esm_Blur", nullptr, &config, 0, library);
    if (blur)
      blur->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("SampleOffset", &offset.x);
    return blur;
  };
  const VTextureObject& map = *m_ShadowMap->GetShadowMapTexture();
  // The offsets are one texel long: 1 / 256 for a map that is 256 texels wide.
  m_BlurHorizontal = createBlur({1.0f / static_cast<float>(map.GetWidth()), 0, 0, 0});
  m_BlurVertical = createBlur({0, 1.0f / static_cast<float>(map.GetHeight()), 0, 0});
  m_Copy = VisShaders_cl::CreateTechnique("CopyTexture", nullptr, nullptr, 0, library);
  m_Mix = VisShaders_cl::CreateTechnique("Esm_Mix", nullptr, nullptr, 0, library);
}

// Rounds the number of passes up. The limit prevents an error in a level file from stopping the game.
static int CountPasses(float amount)
{
  constexpr float kMostPasses = 16.0f;
  // For example, 0.3 gives 1, 1.2 gives 2 and 40 gives 16. Zero, negative values and NaN give 0.
  // The limit is applied before the cast, so a huge value can't overflow the int.
  return amount > 0.0f ? static_cast<int>(std::ceil(std::min(amount, kMostPasses))) : 0;
}

void VShadowFillSetEsm::PostProcess()
{
  // The copy technique is required as well, because an odd number of passes ends in the scratch
  // texture.
  if (!m_BlurHorizontal || !m_BlurVertical || !m_Copy || !m_Contexts[0]->GetRenderTarget(0))
    return;
  const IVShadowMapComponent& component = m_ShadowMap->GetComponent();
  const hkvVec4 parameters = GetEsmParameters(component);
  for (const VCompiledTechnique* blur : {m_BlurHorizontal.Get(), m_BlurVertical.Get()})
    blur->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("EsmParameters", &parameters.x);

  // The freshly drawn image is in the map (context 1), so the first pass must draw to the scratch
  // texture.
  m_NextContext = 0;
  // With one round and amounts 1/1, the image goes from the map to the scratch texture and back,
  // and no copy is needed. Amounts 2/1 make three passes, which end in the scratch texture.
  for (int round = CountPasses(static_cast<float>(component.m_EsmBlurCount)); round > 0; --round)
  {
    for (int pass = CountPasses(component.m_EsmBlurAmount.x); pass > 0; --pass)
      DrawToOtherContext(*m_BlurHorizontal);
    for (int pass = CountPasses(component.m_EsmBlurAmount.y); pass > 0; --pass)
      DrawToOtherContext(*m_BlurVertical);
  }
  // A value of 1 means that the current image is in the scratch texture, so it still has to be
  // brought into the map.
  if (m_NextContext == 1)
    DrawToOtherContext(*m_Copy);
}

// Reads the current image from one context, draws it into the other and swaps their roles. Two
// textures are needed because a shader can't sample the texture it is drawing to.
void VShadowFillSetEsm::DrawToOtherContext(const VCompiledTechnique& technique)
{
  VTextureObject* source = m_Contexts[1 - m_NextContext]->GetRenderTarget(0);
  const VisMeshBuffer_cl* overlay = DeferrishlyRendererNode::GetOverlayBuffer(source->GetWidth(), source->GetHeight());
  if (m_Contexts[m_NextContext]->Activate())
    DeferrishlyRendererNode::RenderVertices(overlay, *technique.GetPass(0), source);
  m_NextContext = 1 - m_NextContext;
}
