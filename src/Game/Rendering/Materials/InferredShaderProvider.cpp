#include "Engine/Base/Files/Files.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/Shaders/ShaderEffectLib.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Materials/MaterialFile.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

V_DEFINE_CLASS(InferredShaderProvider, BaseShaderProvider, GameModule);

namespace
{
constexpr int kEffectFlags = 2;  // the flags that are passed on to the engine
constexpr int kPassType_AfterOpaque = 2;

// These shaders are used if the material names no library for the pass. The transparent one
// replaces the initial one for materials with the Post pass type.
const MaterialPassShader kInitialShader{"ShaderLibsInferred/Initial.ShaderLib", "InitialPass"};
const MaterialPassShader kCompositionShader{"ShaderLibsInferred/Composition.ShaderLib", "CompositionPass"};
const MaterialPassShader kTransparentShader{"shaders/vMaterial.ShaderLib", "vMaterial"};
const MaterialPassShader kStandInShader{"shaders/StandIn.ShaderLib", "StandIn"};

const MaterialPassShader& ChooseShader(const SurfaceMaterial& material, SurfaceMaterial::PassIndex pass,
                                       const MaterialPassShader& usual)
{
  return material.m_Passes[pass].library.IsEmpty() ? usual : material.m_Passes[pass];
}

// Creates an effect. Tests whether the library exists, because the engine's warning would not contain the name of the
// material.
VSmartPtr<VCompiledEffect> CreateEffect(const MaterialPassShader& shader, const VString& parameters, int flags,
                                        const char* quote = "")
{
  // Added to both warnings, so that they tell where the shader was requested.
  const VString origin = shader.origin.IsEmpty() ? "" : " (" + std::string(shader.origin) + ")";
  const char* fileName = shader.library.AsChar();
  VShaderEffectLib* library = Vision::File.Exists(fileName) ? VisShaders_cl::LoadShaderLibrary(fileName, 1) : nullptr;
  if (!library)
  {
    WarnAboutMaterial(FormatString("Failed to load shader library %s%s%s", quote, fileName, quote) + origin);
    return nullptr;
  }
  VSmartPtr<VCompiledEffect> effect;
  // A technique missing from the library leaves the effect null, which leads to the warning below
  // and a null result that callers must handle.
  if (library->HasTechnique(shader.effect))
    effect = VisShaders_cl::CreateEffect(shader.effect.AsChar(), parameters.AsChar(), flags & kEffectFlags, library);
  if (!effect)
    WarnAboutMaterial(FormatString("Failed to create effect '%s'", shader.effect.AsChar()) + origin);
  return effect;
}

VSmartPtr<VCompiledEffect> CreateCompositionEffect(const SurfaceMaterial& material, const VString& parameters)
{
  return CreateEffect(ChooseShader(material, SurfaceMaterial::kPass_Composition, kCompositionShader), parameters, 0,
                      "'");
}

// Looks at the first pass only. The result is null if there are no passes, so callers have to test
// it.
VaelCompiledShaderPass* GetGamePass(const VCompiledTechnique& technique)
{
  return technique.GetPassCount() > 0 ? VCast<VaelCompiledShaderPass>(technique.GetPass(0)) : nullptr;
}

struct Tag
{
  const char* name;
  bool holds;
};

// Finds the technique for the given tags, combined with the tags of all passes and those that the class of the effect's
// pass adds.
VSmartPtr<VCompiledTechnique> FindTechnique(const VCompiledEffect& effect, const VisSurface_cl& surface,
                                            const SurfaceMaterial& material, std::vector<Tag> tags)
{
  tags.insert(tags.end(), {{"VMATERIAL_REFMAP", static_cast<bool>(surface.GetTexture(VSurfaceTexture::Gloss))},
                           {"VMATERIAL_GLOWMAP_ADDITIVE", material.m_Emissive.isOn},
                           {"ALPHATEST", surface.m_State.transparency == kBlend_AlphaTest},
                           {"VERTEX_LIGHTUV", (surface.m_Flags & kSurface_LightCoords) != 0},
                           {"VERTEX_SKINNED_TEXTURE", (surface.m_Flags & kSurface_Skinned) != 0}});
  VTechniqueConfig config;
  for (const Tag& tag : tags)
    if (tag.holds)
      config.AddInclusionTag(tag.name);
  // The technique isn't known yet, so the pass of the default technique is asked for its tags.
  // ApplyMaterial is called later, on the pass of the technique that was found, which may be a
  // different object.
  if (VaelCompiledShaderPass* pass = GetGamePass(*effect.GetDefaultTechnique()))
    pass->AddMaterialTags(material, config);

  const VTechniqueConfig& global = VisShaders_cl::GetGlobalTechniqueConfig();
  // If nothing fits the surface's own tags, the global tags alone decide. The surface then loses
  // features such as its normal map but is still drawn. The result can be null even so.
  const VSmartPtr<VCompiledTechnique> technique = effect.FindCompatibleTechnique(&config, &global);
  return technique ? technique : effect.FindCompatibleTechnique(&global);
}

void AssignShadowTechnique(VisSurface_cl& surface, const VCompiledEffect& effect)
{
  // The skinning tag is fixed because only skinned surfaces get here. Alpha-tested surfaces need
  // their tag too, or the parts cut out of them would cast shadows.
  VTechniqueConfig config("SpecificShadowmapFill;ESM_DEPTH;VERTEX_SKINNED_TEXTURE");
  if (surface.m_State.transparency == kBlend_AlphaTest)
    config.AddInclusionTag("ALPHATEST");
  const VSmartPtr<VCompiledTechnique> technique = effect.FindCompatibleTechnique(&config);
  // For an effect without a shadow technique, this is its normal technique, which would write colours into the shadow
  // map.
  if (technique && technique->GetPassCount() > 0 && technique->GetPass(0)->GetName().BeginsWith("Shadow"))
    surface.SetTechnique(VisSurface_cl::kTechnique_ShadowFill, technique);
}

void AssignStandIn(VisSurface_cl& surface)
{
  // If only the composition failed, the surface already has its initial technique. It must go, so
  // that the two passes don't come from different shaders.
  surface.ReleaseTechniques();
  const VSmartPtr<VCompiledEffect> effect = CreateEffect(kStandInShader, "", 0);
  surface.KeepEffect(effect);
  if (!effect)
    return WarnAboutMaterial("failed to assign surface effect or create default effect. Missing material shader libs?");
  surface.SetTechnique(effect->GetDefaultTechnique());
  surface.SetTechnique(VisSurface_cl::kTechnique_Initial, effect->GetDefaultTechnique());
}

// Returns how far the normal map of glass may shift the refracted picture, and the aspect ratio of that map.
hkvVec4 GetRefractParallax(const VisSurface_cl& surface, const SurfaceMaterial& material)
{
  const VTextureObject* normals = surface.GetTexture(VSurfaceTexture::Normal).GetTexture();
  // A normal map of 512 x 256 has an aspect of 2 and gives the factors 0.5 and 1; one of 256 x 512
  // gives 1 and 0.5. Without a normal map both are 1.
  const float aspect = normals ? static_cast<float>(normals->GetWidth()) / static_cast<float>(normals->GetHeight()) : 1;
  return {std::min(1.0f / aspect, 1.0f), std::min(aspect, 1.0f), material.GetFloatParam("MaxRefrUv", 0.15f), 0.0f};
}

void ResetSurfaces(const VBaseMesh& mesh, IVisShaderProvider_cl& provider)
{
  for (VisSurface_cl* surface : mesh.GetSurfaces())
  {
    surface->m_AssignmentMarker = 0;
    // The null arguments are fine for this provider, whose SetEffect derives everything from the
    // surface's material.
    provider.SetEffect(*surface, nullptr, nullptr);
  }
}
}

// Meshes

void InferredShaderProvider::ResetAllModels(int /*flags*/)
{
  const IVResourceManager& models = VDynamicMesh::GetManager();
  for (int i = 0; i < models.GetResourceCount(); ++i)
    ResetModel(*static_cast<VDynamicMesh*>(models.GetResourceByIndex(i)));
}

void InferredShaderProvider::ResetModel(VDynamicMesh& mesh)
{
  // Models that aren't loaded are skipped.
  if (mesh.IsLoaded())
    ResetSurfaces(mesh, *this);
}

void InferredShaderProvider::ResetStaticMeshes(int /*flags*/)
{
  const IVResourceManager& meshes = VStaticMesh::GetManager();
  for (int i = 0; i < meshes.GetResourceCount(); ++i)
    ResetSurfaces(*static_cast<VStaticMesh*>(meshes.GetResourceByIndex(i)), *this);
}

// Surfaces

void InferredShaderProvider::SetEffect(VisSurface_cl& surface, VCompiledEffect* /*effect*/,
                                       const VTechniqueConfig* /*config*/)
{
  // The effect and configuration of the caller are ignored; the material alone decides.
  CreateMaterialEffects(surface, 0);
}

void InferredShaderProvider::CreateMaterialEffects(VisSurface_cl& surface, int flags)
{
  CreateSurfaceEffects(surface, SurfaceMaterial(&surface), flags);
}

void InferredShaderProvider::CreateSurfaceEffects(VisSurface_cl& surface, const SurfaceMaterial& material, int flags)
{
  // Returns before anything is released, so this surface keeps the techniques it has.
  if (surface.GetName() == "DAMNED XAIT NAVMESH MATERIAL")
    return;
  surface.ReleaseTechniques();
  material.ApplyRenderStates(surface);
  // Filled while the initial effect is created and then reused for the composition effect, so both
  // get the same parameters. The initial effect must therefore be created first.
  VString parameters;
  if (!AssignInitialTechnique(surface, material, CreateInitialEffect(surface, material, flags, parameters)))
    return AssignStandIn(surface);
  // Post materials are complete after the initial technique. The others need both, and a failure
  // here also discards the initial one.
  if (material.m_PassType != MaterialPassType::Post &&
      !AssignCompositionTechnique(surface, material, CreateCompositionEffect(material, parameters)))
    AssignStandIn(surface);
}

// Effects

VSmartPtr<VCompiledEffect> InferredShaderProvider::CreateInitialEffect(VisSurface_cl& surface,
                                                                       const SurfaceMaterial& material, int flags,
                                                                       VString& parameters)
{
  if (!material.GetBoolParam("DynShadows", true))
    surface.m_Flags |= kSurface_NoDynamicShadow;
  surface.m_Flags |= material.m_Passes[SurfaceMaterial::kPass_Initial].flags;
  VSmartPtr<VCompiledEffect> effect;
  // Without a library of its own, such a material falls through to the standard effect, which
  // writes the parameters anew. The changes to the surface remain: its lighting method is now
  // None, so the standard effect gives it material index 254 instead of 255.
  if (material.m_Type == MaterialType::Light || material.m_Type == MaterialType::SelfLit)
    effect = CreateUnlitEffect(surface, material, flags, parameters);
  return effect ? effect : CreateStandardEffect(surface, material, flags, parameters);
}

VSmartPtr<VCompiledEffect> InferredShaderProvider::CreateUnlitEffect(VisSurface_cl& surface,
                                                                     const SurfaceMaterial& material, int flags,
                                                                     VString& parameters) const
{
  constexpr int kParametersSize = 1024;
  if (material.m_Type == MaterialType::Light)
    surface.m_State.transparency = kBlend_Additive;
  // Set before the string is built and kept for the composition, where it means that neither the
  // lightmap nor the light grid tag is added.
  surface.m_LightingMethod = VLightingMethod::None;
  parameters = BuildParamString(surface, material);
  material.WriteExportedParams(parameters, kParametersSize);
  const MaterialPassShader& shader = material.m_Passes[SurfaceMaterial::kPass_Initial];
  return shader.library.IsEmpty() ? nullptr : CreateEffect(shader, parameters, flags);
}

VSmartPtr<VCompiledEffect> InferredShaderProvider::CreateStandardEffect(VisSurface_cl& surface,
                                                                        const SurfaceMaterial& material, int flags,
                                                                        VString& parameters) const
{
  constexpr int kParametersSize = 2048;
  constexpr int kShinesByItself = 254, kIsLit = 255;
  parameters = BuildParamString(surface, material);
  // Post materials return early and get neither gMaterialIndex nor the exported parameters.
  if (material.m_PassType == MaterialPassType::Post)
  {
    if (surface.m_LightingMethod == VLightingMethod::Lightmap)
      surface.m_LightingMethod = VLightingMethod::LightGrid;
    return CreateEffect(ChooseShader(material, SurfaceMaterial::kPass_Initial, kTransparentShader), parameters, flags);
  }
  const bool shines = material.m_Emissive.isOn || surface.m_LightingMethod == VLightingMethod::None;
  parameters += FormatString("gMaterialIndex=%i;", shines ? kShinesByItself : kIsLit);
  material.WriteExportedParams(parameters, kParametersSize);
  return CreateEffect(ChooseShader(material, SurfaceMaterial::kPass_Initial, kInitialShader), parameters, flags);
}

VString InferredShaderProvider::BuildParamString(const VisSurface_cl& surface, const SurfaceMaterial& material) const
{
  VString text;
  // The same threshold goes out under two names, once as a vector and once as a single number: 0.5
  // gives "fAlphaTestThreshold=0.5,0.0,0.0,0.0;AlphaThreshold=0.500;".
  if (surface.m_State.transparency == kBlend_AlphaTest)
    text += FormatString("fAlphaTestThreshold=%g,0.0,0.0,0.0;AlphaThreshold=%.3f;", surface.m_AlphaTestThreshold,
                         surface.m_AlphaTestThreshold);
  // The cube map strength is multiplied in here, so a new strength takes effect only when the
  // effects are created again.
  text +=
      FormatString("MaterialParams=%.4f,%.4f,%.4f,%.4f;", material.m_SpecularMultiplier, material.m_SpecularExponent,
                   material.m_ReflectionMultiplier * GetCubeMapStrength(), material.m_RefractionMultiplier);
  if (material.m_Emissive.isOn)
  {
    const hkvVec4 glow = material.GetColorParam("GlowColor", {1, 1, 1, 1}) * material.m_EmissiveMultiplier;
    text += FormatString("GlowColor=%.4f,%.4f,%.4f;", glow.x, glow.y, glow.z);
  }
  // An index of 0 counts as not set and is left out. Index 7 in slot 3 becomes "i3=7;".
  for (int slot = 0; slot < SurfaceMaterial::kMaxIndices; ++slot)
    if (const int index = material.m_Indices[static_cast<size_t>(slot)])
      text += FormatString("i%d=%u;", slot, static_cast<unsigned int>(index));
  text +=
      FormatString("PassType=%s;", material.m_PassType == MaterialPassType::Post ? "post_basepass" : "pre_basepass");
  // The global ambient colour is the one at the time of creation; later changes don't reach this
  // string.
  const hkvVec4 ambient = material.m_Ambient + hkvVec4(VisRenderer_cl::GetGlobalAmbientColor(), 0.0f);
  return text + FormatString("MaterialAmbient=%g,%g,%g;", ambient.x, ambient.y, ambient.z);
}

// Techniques

bool InferredShaderProvider::AssignInitialTechnique(VisSurface_cl& surface, const SurfaceMaterial& material,
                                                    VCompiledEffect* effect)
{
  // The caller's smart pointer is a temporary that ends after this call, so the effect is handed
  // to the surface here. On failure this passes null.
  surface.KeepEffect(effect);
  if (!effect)
    return false;
  // Transparency is judged by the pass type of the effect's default technique, not by the
  // surface's blend state.
  const bool isTransparent = effect->GetDefaultTechnique()->GetPassType() == kPassType_AfterOpaque;
  // Low detail drops the normal map of opaque, unskinned surfaces. Transparent and skinned ones
  // keep theirs.
  const bool isFlat = m_HasLowDetail && !isTransparent && !(surface.m_Flags & kSurface_Skinned);
  const bool isPremultiplied = surface.m_State.transparency == kBlend_PremultipliedAlpha;
  // A surface without a mesh is treated like one of a dynamic mesh and can fade. Reflections are
  // requested here for transparent effects only; opaque ones get them in the composition.
  const VSmartPtr<VCompiledTechnique> technique =
      FindTechnique(*effect, surface, material,
                    {{"BLENDING_PREMULTIPLIEDALPHA", isTransparent && isPremultiplied},
                     {"FADES", !surface.GetMesh() || surface.GetMesh()->IsDynamic()},
                     {"GIVES_WAY", material.GetBoolParam("GivesWay", false)},  // other level geometry never fades
                     {"VMATERIAL_NORMALMAP", surface.GetTexture(VSurfaceTexture::Normal) && !isFlat},
                     {"VMATERIAL_CUBE_REFLECTION", isTransparent && material.m_Reflection.isOn}});
  if (!technique)
    return false;
  BindTechnique(*technique, material, surface);
  surface.SetTechnique(technique);
  surface.SetTechnique(VisSurface_cl::kTechnique_Initial, technique);
  if (surface.m_Flags & kSurface_Skinned)
    AssignShadowTechnique(surface, *effect);
  return true;
}

bool InferredShaderProvider::AssignCompositionTechnique(VisSurface_cl& surface, const SurfaceMaterial& material,
                                                        VCompiledEffect* effect)
{
  if (!effect)
    return false;
  // With baked light turned off, neither of the two light tags below is set, whatever the
  // surface's method is.
  const VLightingMethod method = UsesBakedLight() ? surface.m_LightingMethod : VLightingMethod::None;
  // In low detail, only materials marked as "Mirror" keep their reflection.
  const bool reflects = material.m_Reflection.isOn && (!m_HasLowDetail || material.GetBoolParam("Mirror", false));
  const VSmartPtr<VCompiledTechnique> technique =
      FindTechnique(*effect, surface, material,
                    {{"VMATERIAL_CUBE_REFLECTION", reflects},
                     {"LOW_DETAIL", m_HasLowDetail},
                     {"LIGHTMAP", method == VLightingMethod::Lightmap || method == VLightingMethod::DirectedLightmap},
                     {"LIGHTGRID", method == VLightingMethod::LightGrid}});
  if (!technique)
    return false;
  BindTechnique(*technique, material, surface);
  surface.SetTechnique(VisSurface_cl::kTechnique_Composition, technique);
  return true;
}

void InferredShaderProvider::BindTechnique(VCompiledTechnique& technique, const SurfaceMaterial& material,
                                           VisSurface_cl& surface)
{
  if (VaelCompiledShaderPass* pass = GetGamePass(technique))
  {
    pass->ApplyMaterial(material);
    // If no cube map has been chosen yet, the first game pass to be bound selects the default one.
    // It is read again afterwards, because the selection changes this provider.
    if (!GetCubeMap())
      SelectSceneCubeMap("Museum", *this);
    pass->SetCubeMap(GetCubeMap());
  }
  if (material.m_Type != MaterialType::Glass)
    return;
  const hkvVec4 parallax = GetRefractParallax(surface, material);
  // Unlike the material and cube map above, this goes to every pass of the technique, not just the
  // first.
  for (VCompiledShaderPass* pass : technique.GetPasses())
    pass->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("RefractParallaxParameters", &parallax.x);
}
