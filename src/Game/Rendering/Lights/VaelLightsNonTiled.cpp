/*
 * Draws lights one at a time, each with its own shader settings, shadow map and projected texture.
 * Execute goes through the visible lights and passes the suitable ones to RenderLightPass, which
 * finds the lit region, prepares a technique, masks pixels in the stencil buffer and draws either
 * the light's volume or a full-screen quad. Techniques are chosen by kind of light and by variant,
 * and are shared between lights, so a light's constants have to be set again before it is drawn.
 * With ShadowOnly set, the remaining lights are left to VaelLights.
 */
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/LightShaders.h"
#include "Game/Rendering/Lights/VaelLights.h"
#include "Game/Rendering/RenderOrder.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

V_DEFINE_CLASS(VaelLightsNonTiled, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VaelLightsNonTiled, VaelLightsNonTiled_BuildVarList, "Non tiled lights with shadows");

VaelLightsNonTiled::VaelLightsNonTiled(InferredRenderingSystem* node)
    : LightPass(RenderOrder::kSingleLights, kBuffer_Depth | kBuffer_Normals | kBuffer_Lighting)
{
  SetMadeByCode(node != nullptr);
  JoinNode(node);
}

VaelLightsNonTiled::~VaelLightsNonTiled()
{
  VaelLightsNonTiled::DeInitializePostProcessor();
}

void VaelLightsNonTiled::VaelLightsNonTiled_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VaelLightsNonTiled::ShadowOnly, VULPTYPE_BOOL>("ShadowOnly", "TRUE",
                                                           "Render only lights with activated shadows");
}

void VaelLightsNonTiled::Serialize(VArchive& archive)
{
  InferredRenderingSystem* node = ExchangeNode(archive);
  archive.Exchange(ShadowOnly);
  JoinNode(node);
}

// Set-up

void VaelLightsNonTiled::InitializePostProcessor()
{
  if (!CanInitialize())
    return;
  CreateLightContext("DeferredShadingLights");
  // Compiles every combination of kind and variant in advance. Shaders for lights with their own
  // attenuation texture are not included; GetTechnique creates them on demand.
  for (int kind = 0; kind < kKindCount; ++kind)
    CompileLightTechniqueVariants(static_cast<Kind>(kind));
  m_DefaultAttenuation = Vision::GetTextureManager().Load2DTexture("atten\\smooth.dds");
  PrepareLightClippingVolumes(m_ClippingVolumes);
  m_IsInitialized = true;
}

void VaelLightsNonTiled::DeInitializePostProcessor()
{
  if (!m_IsInitialized)
    return;
  for (auto& variants : m_Techniques)
    std::ranges::fill(variants, nullptr);
  // These have to go along with the others; GetTechnique would otherwise continue to return
  // techniques from before the shutdown.
  m_OwnAttenuationTechniques.clear();
  m_DefaultAttenuation = nullptr;
  m_ClippingVolumes = {};
  ReleaseLightContext();
  m_IsInitialized = false;
}

void VaelLightsNonTiled::CompileLightTechniqueVariants(Kind kind)
{
  for (int variant = 0; variant < kVariantCount; ++variant)
    m_Techniques[kind][variant] = CreateLightTechniqueVariant(kind, static_cast<Variant>(variant));
}

VSmartPtr<VCompiledTechnique> VaelLightsNonTiled::CreateLightTechniqueVariant(Kind kind, Variant variant,
                                                                              const char* moreTags) const
{
  // The names are indexed by Kind and the tags by Variant, so their order has to match the
  // enumerations.
  constexpr const char* kNames[kKindCount] = {"Deferred_PointLight", "Deferred_PointLightProjected",
                                              "Deferred_SpotLight", "Deferred_SpotLightProjected",
                                              "Deferred_DirectionalLight"};
  // Both shadow variants contain the specular tag, so m_NoSpecular only has an effect on lights
  // drawn without a shadow.
  constexpr const char* kTags[kVariantCount] = {"", "VLIGHT_SPECULAR", "INTEGRATED_ESM;VLIGHT_SPECULAR",
                                                "INTEGRATED_ESM;INTEGRATED_ESM_BLEND;VLIGHT_SPECULAR"};
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("ShaderLibsInferred/VaelLights_NonTiled.ShaderLib");
  VTechniqueConfig config(kTags[variant]);
  config.AddInclusionTags(moreTags);
  auto technique = library ? VisShaders_cl::CreateTechnique(kNames[kind], nullptr, &config, 2, library) : nullptr;
  // RenderLightPass casts the first pass to VaelLightShader without a check and relies on this
  // test. A technique that fails it is treated like one that could not be compiled.
  if (technique && VCast<VaelLightShader>(technique->GetPass(0)))
    return technique;
  VisError_cl::Warning("Could not compile technique %s", kNames[kind]);
  return nullptr;
}

// Drawing

void VaelLightsNonTiled::Execute()
{
  const VPerformanceMarker marker("VaelLightsNonTiled");
  InferredRenderingSystem& node = *GetSystem();
  node.ClearLightingBufferOnce();
  DeferredShadingHelpers_cl::SetShaderPreference(kLightShaderPreference);
  // Has to run before the first light is marked, so that the stencil values can be used from the
  // start again.
  ForgetLightMarks(m_ClippingVolumes);
  VisLightSrcCollection_cl& lights =
      VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector()->GetVisibleLights();
  if (!ShadowOnly)
    lights.SortByComponents();
  for (VisLightSource_cl* light : lights)
  {
    VaelLightData* data = light ? &VaelLightData::GetOrCreate(*light) : nullptr;
    // Lights that have faded out are skipped before any work is done for them. With ShadowOnly,
    // the lights skipped by the last condition are those that VaelLights accepts.
    if (!data || data->GetLightFade() <= 0.0f || (ShadowOnly && !NeedsOwnVolume(*data)))
      continue;
    const VPerformanceMarker lightMarker("VaelLightsNonTiled:LightPass");
    RenderLightPass(*data);
  }
  FinishLightingBuffer(node.FindExactComponent<VaelLights>());
}

// Returns null if the light has no shadow, or if its shadow has a mode that the light shaders don't support.
static IVShadowMapComponent* GetEsmShadowMap(VaelLightData& data)
{
  IVShadowMapComponent* shadow = data.GetActiveShadowMap();
  // A shadow with another mode counts as none here, so the light is still drawn, but with an
  // unshadowed variant.
  return shadow && shadow->m_ShadowMappingMode == IVShadowMapComponent::kMode_Esm ? shadow : nullptr;
}

static LitRegion FindLitRegion(const VisLightSource_cl& light, const LitView& view)
{
  if (light.GetType() == VisLightType::Directional)
    return view.GetWholeRegion();
  // The fade only changes the color, which has no influence on the region, so 1 will do.
  const LightValues values = GetLightValues(light, 1.0f);
  return light.GetType() == VisLightType::Spot ? view.FindSpotRegion(values) : view.FindPointRegion(values);
}

void VaelLightsNonTiled::RenderLightPass(VaelLightData& data)
{
  const VPerformanceMarker marker("VaelLightsNonTiled:RenderLightPass");
  const VisLightSource_cl& light = *data.GetLight();
  const hkvVec3& eye = VisRenderContext_cl::GetCurrentContext()->GetCamera()->GetPosition();
  // If the near plane could cut into the volume's mesh, parts of the light would be missing. A
  // quad over the whole screen avoids this, and the region still limits the pixels.
  const bool isFullScreen = IsEverywhere(light) || IsCameraInsideLightVolume(light, eye);
  const LitRegion region = FindLitRegion(light, GetView());
  // An empty region ends the work here, before constants are set or a shadow map is rendered.
  const VCompiledTechnique* technique = region.IsEmpty() ? nullptr : PrepareLightTechnique(data, isFullScreen);
  if (!technique)
    return;
  // Rendered before BeginMeshRendering, so that drawing the shadow map doesn't fall between the
  // calls that set up this light's mesh.
  if (IVShadowMapComponent* shadow = data.GetActiveShadowMap())
    shadow->RenderShadowMapNow();

  auto& shader = static_cast<VaelLightShader&>(*technique->GetPass(0));
  shader.m_View.LimitTo(region);
  VisRenderLoopHelper_cl::BeginMeshRendering();
  // Comes before the states and streams of the light are set, because marking draws with its own.
  MarkPixelsBehindLight(m_ClippingVolumes, light);
  VisRenderStates_cl::SetDepthStencilState(&m_ClippingVolumes.clearState);
  // The quad is not placed in the world, so it gets no light transform. This choice has to agree
  // with the mesh below and with the Geometry value set in PrepareLightTechnique.
  VisRenderLoopHelper_cl::SetMeshTransformation(isFullScreen ? hkvMat4() : ComputeLightVolumeTransform(light));
  VisRenderLoopHelper_cl::AddMeshStreams(
      isFullScreen ? VRendererNodeHelper::GetFullScreenQuad() : GetLightVolumeMesh(light),
      shader.GetStreamMask() | kStream_Position);
  // Draws only the technique's first pass, the one that was limited to the region above.
  VisRenderLoopHelper_cl::RenderMesh(shader);
  VisRenderLoopHelper_cl::EndMeshRendering();
  // Without this, the next drawing would still be tested against this light's stencil mask.
  VisRenderStates_cl::SetDepthStencilState(nullptr);
  VisRenderStates_cl::SetScissor({});
}

VCompiledTechnique* VaelLightsNonTiled::PrepareLightTechnique(VaelLightData& data, bool isFullScreen)
{
  using Geometry = LightViewConstants::Geometry;
  // If there is no usable shadow map, shadow stays empty. Its null textures then lead to a variant
  // without shadows and to the skipping of SetShadowConstants.
  const IVShadowMapComponent* shadowMap = GetEsmShadowMap(data);
  const VLightShadow shadow = shadowMap ? shadowMap->GetShadow() : VLightShadow();
  VCompiledTechnique* technique = FindTechnique(data, shadow);
  if (!technique)
    return nullptr;
  const hkvVec2 texel = GetTexelSize();
  // The size of one texel in texture coordinates: a map 1024 pixels wide gives about 0.00098.
  // Without a map the value is 1, which avoids a division by zero.
  const auto getTexel = [](const VTextureObject* map) {
    return map ? 1.0f / static_cast<float>(map->GetWidth()) : 1.0f;
  };
  for (VCompiledShaderPass* pass : technique->GetPasses())
  {
    auto* shader = VCast<VaelLightShader>(pass);
    if (!shader)
      continue;
    SetLightConstants(*shader, data);
    BindGBuffer(*shader, shader->m_View);
    if (shadow.current.texture)
      SetShadowConstants(*shader, data, shadow);
    // The first two values belong to the screen's buffers, the third to the current shadow map and
    // the fourth to the one it blends to.
    shader->m_View.inverseTextureSize.Set(texel.x, texel.y, getTexel(shadow.current.texture),
                                          getTexel(shadow.target.texture));
    shader->m_View.SetCornerConstants(ComputeFrustumCorners(*GetSystem()),
                                      isFullScreen ? Geometry::Screen : Geometry::Volume);
  }
  return technique;
}

VCompiledTechnique* VaelLightsNonTiled::FindTechnique(VaelLightData& data, const VLightShadow& shadow)
{
  const VisLightSource_cl& light = *data.GetLight();
  Variant variant = light.m_NoSpecular ? kVariant_Plain : kVariant_Specular;
  // A shadow overrides the choice made for specular light. The blending variant is used only while
  // there is also a target texture.
  if (shadow.current.texture)
    variant = shadow.target.texture ? kVariant_ShadowBlend : kVariant_Shadow;
  const bool isProjected = data.GetProjectionTexture();
  const bool hasOwnAttenuation = data.GetAttenuationTexture();
  switch (light.GetType())
  {
    case VisLightType::Point:
      return GetTechnique(isProjected ? kKind_PointProjected : kKind_Point, variant, hasOwnAttenuation);
    case VisLightType::Spot:
      return GetTechnique(isProjected ? kKind_SpotProjected : kKind_Spot, variant, hasOwnAttenuation);
    case VisLightType::Directional:
      // Directional lights have no projected kind, so a projection texture doesn't change their
      // technique.
      return GetTechnique(kKind_Directional, variant, hasOwnAttenuation);
  }
  return nullptr;
}

// Returns a technique for the light. Only lights with their own attenuation texture use a shader that reads one,
// because that shader is slower.
VCompiledTechnique* VaelLightsNonTiled::GetTechnique(Kind kind, Variant variant, bool hasOwnAttenuation)
{
  if (!hasOwnAttenuation)
    return m_Techniques[kind][variant];
  // A new entry starts as null and is compiled once. If that fails, the null stays in the map, so
  // the slow attempt and its warning are not repeated for each light and frame.
  const auto [entry, isNew] = m_OwnAttenuationTechniques.try_emplace({kind, variant});
  if (isNew)
    entry->second = CreateLightTechniqueVariant(kind, variant, "OWN_ATTENUATION");
  return entry->second;
}

void VaelLightsNonTiled::SetLightConstants(VaelLightShader& shader, VaelLightData& data) const
{
  const LightValues values = GetLightValues(*data.GetLight(), data.GetLightFade());
  // The names follow the order in which GetLightValues fills the vector.
  const auto [radius, inverseRadius, cosine, coneFactor] = values.radiusAndAngle;
  shader.m_LightPosition.Set(values.position);
  shader.m_LightDirection.Set(values.direction);
  // The squares are computed here once instead of for each pixel. A radius of 4 gives 4, 0.25, 16
  // and 0.0625.
  shader.m_LightRadius.Set(radius, inverseRadius, radius * radius, inverseRadius * inverseRadius);
  shader.m_LightAngle.Set(cosine, coneFactor);
  shader.m_LightColor.Set(values.color);

  VTextureObject* attenuation = data.GetAttenuationTexture();
  shader.SetTexture(VShaderStage::Pixel, shader.m_AttenuationTexture,
                    attenuation ? attenuation : m_DefaultAttenuation.Get());

  VTextureObject* projection = data.GetProjectionTexture();
  // FindTechnique chooses a projected kind only if this texture exists, so the other shaders can
  // do without these constants.
  if (!projection)
    return;
  shader.SetTexture(VShaderStage::Pixel, shader.m_ProjectionTexture, projection);
  for (int i = 0; const hkvVec4& plane : data.GetLight()->GetProjectionPlanes())
    shader.m_ProjectionPlanes[i++].Set(plane);
}

void VaelLightsNonTiled::SetShadowConstants(VaelLightShader& shader, VaelLightData& data,
                                            const VLightShadow& shadow) const
{
  // The caller must have checked that the current shadow texture exists. It comes from the light's
  // shadow map, so the reference is valid then.
  const IVShadowMapComponent& map = *data.GetShadowMap();
  const float inverseRadius = 1.0f / data.GetLight()->GetRadius();
  shader.SetTexture(VShaderStage::Pixel, shader.m_ShadowTexture, shadow.current.texture);
  shader.m_ShadowParameters.Set(0.0f, 0.0f, data.GetShadowFade());
  shader.SetLightProjectionMatrices(shadow.current.matrices);
  // The bias is divided by the light's radius and then scaled like the depth: a scale of 80, a
  // bias of 0.5 and a radius of 10 give 80 * 0.5 * 0.1 = 4.
  shader.m_EsmParameters.Set(map.m_EsmStrength, map.m_EsmDepthScale,
                             map.m_EsmDepthScale * map.m_EsmDepthBias * inverseRadius, inverseRadius);
  // The same condition selects kVariant_ShadowBlend in FindTechnique, so the constants below are
  // set exactly when that variant is in use.
  if (!shadow.target.texture)
    return;
  shader.SetTexture(VShaderStage::Pixel, shader.m_BlendShadowTexture, shadow.target.texture);
  shader.m_BlendFactor.Set(shadow.blend);
  shader.SetBlendProjectionMatrices(shadow.target.matrices);
}
