/*
 * Works out the material of a surface from its name, its user data and the loaded definitions, and
 * writes the render states to a surface. Resolve runs in the constructor: it splits the name into
 * tokens, reads the user data into m_Params, and merges the definitions of the tokens and of the
 * base, later ones over earlier ones. Plant defaults come last and override the merged values.
 * ApplyRenderStates is a separate step that reads the result. Parameters live in one list, which
 * the getters search by name.
 */
#include "Game/Rendering/Materials/SurfaceMaterial.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/App/TextHelpers.h"
#include "Game/Rendering/Materials/MaterialManager.h"

#include <cmath>
#include <cstdlib>

namespace
{
constexpr size_t kMaxTextLength = 255;
constexpr size_t kMaxUserTextLength = 254;
constexpr size_t kMaxBaseLength = 127;
// Eight cuts give at most nine tokens; the ninth keeps its remaining "_".
constexpr size_t kMaxCuts = 8;

constexpr struct
{
  const char* token;
  MaterialType type;
} kTypes[] = {
    {"simp", MaterialType::Simple},        {"plan", MaterialType::Plant},     {"plano", MaterialType::Plant},
    {"ligh", MaterialType::Light},         {"ulem", MaterialType::SelfLit},   {"glas", MaterialType::Glass},
    {"glasprop", MaterialType::GlassProp}, {"char", MaterialType::Character}, {"skyb", MaterialType::SkyBox},
};

struct Plant
{
  const char* prefix;
  float ambient = 0.02f;
  bool isDoubleSided = true;
  int blendMode = kBlend_AlphaTest;
};
// The position is the plant kind, so new rows belong at the end. No prefix may begin with an
// earlier one, or its row is never found.
constexpr Plant kPlants[] = {  // index 0 is plant kind 1
    {"treeleaves"},
    {"leaves", 0.03f},
    {"grass", 0.03f},
    {"flower", 0.02f, false},
    {"bush"},
    {"root", 0.02f, false, kBlend_None},
    {"hedge"},
    {"stump", 0.02f, false, kBlend_None},
    {"birch", 0.02f, false, kBlend_None}};

const SurfaceMaterial* FindDefinition(const VString& prefix)
{
  const MaterialManager* manager = MaterialManager::Get();
  return manager ? manager->FindDefinition(prefix) : nullptr;
}

bool HasOwnInitialShader(const VString& prefix)
{
  const SurfaceMaterial* definition = FindDefinition(prefix);
  return definition && !definition->m_Passes[SurfaceMaterial::kPass_Initial].library.IsEmpty();
}

// Splits a material's name at each "_". Returns at least one part. Synonyms are replaced.
std::vector<VString> SplitName(std::string_view name)
{
  std::vector<VString> tokens;
  name = name.substr(0, kMaxTextLength);
  // "plan_leaves_01" gives "plan", "leaves" and "01"; a name without "_" is one token.
  for (size_t cut = name.find('_'); cut != name.npos && tokens.size() < kMaxCuts; cut = name.find('_'))
  {
    tokens.emplace_back(name.substr(0, cut));
    name.remove_prefix(cut + 1);
  }
  tokens.emplace_back(name);
  if (const MaterialManager* manager = MaterialManager::Get())
    for (VString& token : tokens)
      token = manager->ResolveSynonym(token);
  return tokens;
}

// Returns the base material of meshes of characters and skies, except for surfaces of a sky that have their own
// shaders. Returns "" for all others.
VString FindBaseOfMesh(const VBaseMesh* mesh, const std::vector<VString>& tokens)
{
  std::string_view name = mesh ? mesh->GetFilename().View() : "";
  // Without a folder, find_last_of returns npos, and npos + 1 wraps to 0, so nothing is removed.
  name.remove_prefix(name.find_last_of("/\\") + 1);
  if (name.starts_with("char_"))
    return "char";
  return name.starts_with("skyb_") && std::ranges::none_of(tokens, HasOwnInitialShader) ? "skyb" : "";
}

std::string_view TrimUserText(std::string_view text)
{
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, std::min(text.find_last_not_of(' ') + 1, kMaxUserTextLength));
}

void TakeIfPresent(MaterialSwitch& value, const MaterialSwitch& other)
{
  if (other.isPresent)
    value = other;
}
}

// Returns 0 for infinity and NaN, because a single infinite colour would spread over the whole picture.
float ReadMaterialNumber(const char* text)
{
  const float number = std::strtof(text, nullptr);
  return std::isfinite(number) ? number : 0.0f;
}

// Determining the material

SurfaceMaterial::SurfaceMaterial(VisSurface_cl* surface) : m_Surface(surface)
{
  if (surface)
    Resolve();
}

void SurfaceMaterial::Resolve()
{
  const std::vector<VString> tokens = SplitName(m_Surface->GetName());
  // Must come before any Apply, since the merge looks up overrides such as "SpecMod" in m_Params.
  ReadUserData();
  const MaterialParam* ownBase = FindParam("base");
  // A base in the user data replaces the tokens of the name, unless "noreplace" is true; then the
  // tokens are merged first and the base on top.
  const bool hasOnlyBase = ownBase && !GetBoolParam("noreplace", false);
  // Copied, because a later SetParam may reallocate m_Params and leave ownBase dangling.
  const VString base =
      ownBase ? VString(ownBase->value.View().substr(0, kMaxBaseLength)) : FindBaseOfMesh(m_Surface->GetMesh(), tokens);
  const bool hasBaseOfMesh = !ownBase && !base.IsEmpty();

  bool isDefined = false;
  if (!hasOnlyBase)
    for (const VString& token : tokens)
      isDefined |= Apply(token);
  if (!base.IsEmpty())
    isDefined |= Apply(base);
  // Merged without Apply, so neither an index nor a type is recorded.
  if (const SurfaceMaterial* plain = isDefined ? nullptr : FindDefinition("simp"))
    Merge(*plain);
  if (m_Type == MaterialType::NotSet)
    m_Type = isDefined ? MaterialType::Defined : MaterialType::Simple;
  if (m_Type == MaterialType::Plant)
    ApplyPlantDefaults(hasBaseOfMesh ? "" : tokens.back().View());
}

// The user data has the form "name=value;name=value".
void SurfaceMaterial::ReadUserData()
{
  for (const VString& text : SplitString(m_Surface->m_UserData, ';'))
  {
    const std::string_view entry = text;
    // "-" separates as well: "SpecMod-2" equals "SpecMod=2". Only the first separator counts, so
    // "SpecMod=-2" gives "-2". An entry without one is a name with an empty value.
    const size_t separator = std::min(entry.find_first_of("=-"), entry.size());
    const std::string_view name = TrimUserText(entry.substr(0, separator));
    const std::string_view value = TrimUserText(entry.substr(std::min(separator + 1, entry.size())));
    if (!name.empty())
      SetParam(name, value, name != "base" && name != "GlowColor");
  }
}

bool SurfaceMaterial::Apply(const VString& prefix)
{
  // The type is taken even if no definition exists for the token; the last token with a type wins.
  for (const auto& [token, type] : kTypes)
    if (prefix == token)
      m_Type = type;
  const SurfaceMaterial* definition = FindDefinition(prefix);
  if (!definition)
    return false;
  // Beyond kMaxIndices the definition is still merged, but its index is not recorded.
  if (m_IndexCount < kMaxIndices)
    m_Indices[static_cast<size_t>(m_IndexCount++)] = definition->m_DefinitionIndex;
  Merge(*definition);
  return true;
}

// The order counts: the definition's parameters must be in m_Params before MergeAmbient and
// MergeMultipliers read them, and the switches must be merged before UpdateGlossTexture checks
// them. It needs a surface, because the gloss texture is looked up there.
void SurfaceMaterial::Merge(const SurfaceMaterial& definition)
{
  // "noemis" only switches the emissive effect off; nothing else of it is taken, not even its
  // shader passes.
  if (&definition == FindDefinition("noemis"))
    return m_Emissive.Set(false);
  MergeSwitches(definition);
  for (const MaterialParam& param : definition.m_Params)
    SetParam(param.name, param.value, param.isExported);
  MergeAmbient(definition);
  UpdateGlossTexture();
  MergeMultipliers(definition);
  // Replaced as a whole, even by empty passes, so the last definition that gets here decides the
  // shaders.
  m_Passes = definition.m_Passes;
}

void SurfaceMaterial::MergeSwitches(const SurfaceMaterial& definition)
{
  if (definition.m_PassType != MaterialPassType::Undefined)
    m_PassType = definition.m_PassType;
  if (definition.m_BlendMode)
    m_BlendMode = definition.m_BlendMode;
  using Self = SurfaceMaterial;
  for (MaterialSwitch Self::*member : {&Self::m_DoubleSided, &Self::m_DepthWrite, &Self::m_Specular,
                                       &Self::m_Reflection, &Self::m_Refraction, &Self::m_Emissive, &Self::m_Fresnel})
    TakeIfPresent(this->*member, definition.*member);
}

void SurfaceMaterial::MergeAmbient(const SurfaceMaterial& definition)
{
  m_Ambient = GetColorParam("Ambient", {0, 0, 0, 1});
  // The second lookup is for a parameter that is missing or black: a missing one gives the
  // definition's colour, and absent components of a black one are filled from it.
  if (m_Ambient.x == 0.0f && m_Ambient.y == 0.0f && m_Ambient.z == 0.0f)
    m_Ambient = GetColorParam("Ambient", definition.m_Ambient);
}

// A multiplier changes only if this definition switches the effect on. Then the parameter wins:
// with mul="0.5" and "SpecMod=2" the result is 2.
void SurfaceMaterial::MergeMultipliers(const SurfaceMaterial& definition)
{
  if (definition.m_Specular.isOn)
  {
    m_SpecularMultiplier = GetFloatParam("SpecMod", definition.m_SpecularMultiplier);
    m_SpecularExponent = GetFloatParam("SpecExp", definition.m_SpecularExponent);
  }
  if (definition.m_Reflection.isOn)
    m_ReflectionMultiplier = GetFloatParam("ReflMod", definition.m_ReflectionMultiplier);
  if (definition.m_Refraction.isOn)
    m_RefractionMultiplier = GetFloatParam("RefrMod", definition.m_RefractionMultiplier);
  if (definition.m_Emissive.isOn)
    m_EmissiveMultiplier = GetFloatParam("EmissMod", definition.m_EmissiveMultiplier);
}

// Without a gloss texture, simple surfaces are not glossy, and others are completely glossy.
void SurfaceMaterial::UpdateGlossTexture()
{
  VTextureLink& gloss = m_Surface->GetTexture(VSurfaceTexture::Gloss);
  if (gloss && Vision::File.Exists(gloss.GetFileName().AsChar()))
    return;
  // Cleared first, so a surface without active effects ends up with no gloss texture.
  gloss.SetTexture(nullptr);
  if (m_Type == MaterialType::Simple)
    for (MaterialSwitch* effect : {&m_Specular, &m_Reflection, &m_Emissive, &m_Fresnel})
      effect->Set(false);
  else if (m_Specular.isOn || m_Reflection.isOn || m_Emissive.isOn)
    gloss.SetTexture(Vision::GetTextureManager().GetPlainWhiteTexture());
}

void SurfaceMaterial::ApplyPlantDefaults(std::string_view lastToken)
{
  const Plant* found =
      std::ranges::find_if(kPlants, [&](const Plant& plant) { return lastToken.starts_with(plant.prefix); });
  const bool isKnown = found != std::end(kPlants);
  const Plant plant = isKnown ? *found : Plant{""};
  // The kind counts from 1, and 0 means unknown: "leaves02" matches index 1 and gives kind 2,
  // ambient 0.03, double-sided and alpha-tested.
  m_PlantKind = isKnown ? static_cast<int>(found - kPlants) + 1 : 0;
  m_BlendMode = plant.blendMode;
  m_DoubleSided.Set(plant.isDoubleSided);
  m_Ambient = {plant.ambient, plant.ambient, plant.ambient, 1.0f};
}

// Drawing

void SurfaceMaterial::ApplyRenderStates(VisSurface_cl& surface) const
{
  // Without a blend mode the surface keeps its transparency, except that alpha blending becomes
  // alpha test outside the Post pass.
  VSurfaceState& state = surface.m_State;
  if (m_BlendMode)
    state.transparency = *m_BlendMode;
  else if (m_PassType != MaterialPassType::Post && state.transparency == kBlend_Alpha)
    state.transparency = kBlend_AlphaTest;
  if (m_DoubleSided.isPresent)
    state.isDoubleSided = m_DoubleSided.isOn;
  if (m_DepthWrite.isPresent)
    state.writesDepth = m_DepthWrite.isOn;

  // The flags are rebuilt from nothing; a surface without a mesh ends with none and keeps its
  // lighting method.
  surface.m_Flags = 0;
  const VBaseMesh* mesh = surface.GetMesh();
  if (!mesh)
    return;
  const bool hasLightCoords = !mesh->GetData().lightmapCoords.empty();
  if (mesh->IsDynamic() && !mesh->GetData().boneWeights.empty())
    surface.m_Flags |= kSurface_Skinned;
  if (hasLightCoords)
    surface.m_Flags |= kSurface_LightCoords;
  if (m_Type == MaterialType::SkyBox)
    surface.m_LightingMethod = VLightingMethod::None;
  else
    surface.m_LightingMethod = hasLightCoords ? VLightingMethod::Lightmap : VLightingMethod::LightGrid;
}

// Settings by name

const MaterialParam* SurfaceMaterial::FindParam(std::string_view name) const
{
  // The result points into m_Params, so it is only valid until SetParam adds an entry.
  const auto param = std::ranges::find_if(m_Params, [&](const MaterialParam& each) { return each.name == name; });
  return param == m_Params.end() ? nullptr : &*param;
}

void SurfaceMaterial::SetParam(std::string_view name, std::string_view value, bool isExported)
{
  // Names are cut before the search, so an overlong name finds its earlier entry. An existing
  // parameter gets the new value but keeps its export setting.
  name = name.substr(0, kMaxTextLength);
  auto param = std::ranges::find_if(m_Params, [&](const MaterialParam& each) { return each.name == name; });
  if (param == m_Params.end())
    param = m_Params.insert(param, {name, {}, isExported});
  param->value = value.substr(0, kMaxTextLength);
}

hkvVec4 SurfaceMaterial::GetColorParam(std::string_view name, const hkvVec4& defaultColor) const
{
  const MaterialParam* param = FindParam(name);
  if (!param)
    return defaultColor;
  const std::vector<VString> numbers = SplitString(param->value, ',');
  const auto get = [&](size_t i, float defaultValue) {
    // "0.5,1" with the default (0, 0, 0, 1) gives (0.5, 1, 0, 1).
    return i < numbers.size() && !numbers[i].IsEmpty() ? ReadMaterialNumber(numbers[i].AsChar()) : defaultValue;
  };
  return {get(0, defaultColor.x), get(1, defaultColor.y), get(2, defaultColor.z), get(3, defaultColor.w)};
}

float SurfaceMaterial::GetFloatParam(std::string_view name, float defaultValue) const
{
  const MaterialParam* param = FindParam(name);
  return param ? ReadMaterialNumber(param->value.AsChar()) : defaultValue;
}

bool SurfaceMaterial::GetBoolParam(std::string_view name, bool defaultValue) const
{
  const MaterialParam* param = FindParam(name);
  // Only the first letter counts, and only "t" or "T" means true; an empty value gives the
  // default.
  return param && !param->value.IsEmpty() ? VLowerAscii(param->value[0]) == 't' : defaultValue;
}

int SurfaceMaterial::WriteExportedParams(VString& text, int size) const
{
  const int lengthBefore = text.GetLength();
  for (const MaterialParam& param : m_Params)
  {
    // An entry is added whole or not at all, and the total stays below size. With size 20 and an
    // empty text, "SpecMod=2;" (10 characters) fits; a second entry of this length would reach 20
    // and is skipped, while a shorter one after it may still fit.
    const VString entry = param.name + "=" + param.value + ";";
    if (param.isExported && !param.value.IsEmpty() && text.GetLength() + entry.GetLength() < size)
      text += entry;
  }
  return text.GetLength() - lengthBefore;
}
