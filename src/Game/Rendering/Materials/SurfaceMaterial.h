#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <array>
#include <optional>
#include <vector>

class VisSurface_cl;

// The type of surface, which is determined by the material's name, not by its definition.
enum class MaterialType
{
  Simple = 0,
  Defined = 1,  // has a definition but no particular type
  Plant = 2,
  Light = 3,
  SelfLit = 4,
  Glass = 5,
  GlassProp = 6,
  Character = 7,
  SkyBox = 8,
  NotSet = 9  // not determined yet
};

enum class MaterialPassType
{
  Undefined,  // treated as Pre
  Pre,        // drawn with the opaque surfaces
  Post        // drawn after the opaque surfaces
};

// The surface transparency types that materials distinguish.
enum MaterialBlendMode : int
{
  kBlend_None = 0,
  kBlend_Alpha = 2,
  kBlend_Additive = 3,
  kBlend_AlphaTest = 4,
  kBlend_PremultipliedAlpha = 10
};

float ReadMaterialNumber(const char* text);  // 0 if the text is not a finite number

// A boolean that a definition may leave unset.
struct MaterialSwitch
{
  bool isPresent = false;
  bool isOn = false;
  void Set(bool on) { *this = {true, on}; }
};

// A named parameter for custom shaders.
struct MaterialParam
{
  VString name;
  VString value;
  bool isExported = false;  // set by the artist; the parameter is passed to all shaders of the surface
};

// A shader that a material uses instead of the default one.
struct MaterialPassShader
{
  VString library;  // "" for the default library
  VString effect;
  unsigned int flags = 0;  // VSurfaceFlags to set on the surface
  VString origin = {};     // file and line for warnings
};

// Describes how a surface is lit and drawn, and with which shaders. It is either a definition from the material files,
// or the result of applying definitions to a surface, depending on its name, model and user data.
class SurfaceMaterial : public VRefTarget
{
public:
  SurfaceMaterial() = default;  // an empty material
  // Determines the material of a surface. If the material needs a gloss texture, also assigns one to the surface.
  explicit SurfaceMaterial(VisSurface_cl* surface);

  void ApplyRenderStates(VisSurface_cl& surface) const;

  // Named parameters
  const MaterialParam* FindParam(std::string_view name) const;  // null if there is none
  // If the parameter is exported already, it stays exported.
  void SetParam(std::string_view name, std::string_view value, bool isExported);
  // Reads "r,g,b,a". The last values are optional.
  hkvVec4 GetColorParam(std::string_view name, const hkvVec4& defaultColor) const;
  float GetFloatParam(std::string_view name, float defaultValue) const;
  bool GetBoolParam(std::string_view name, bool defaultValue) const;  // true if the value starts with "t" or "T"
  // Appends "name=value;" for each exported parameter that fits within the size. Returns the length added.
  int WriteExportedParams(VString& text, int size) const;

  VisSurface_cl* m_Surface = nullptr;  // null for definitions
  MaterialType m_Type = MaterialType::NotSet;
  int m_PlantKind = 0;  // 0 for none
  std::vector<MaterialParam> m_Params;

  float m_SpecularMultiplier = 0.0f;
  float m_SpecularExponent = 0.0f;
  float m_ReflectionMultiplier = 0.0f;
  float m_RefractionMultiplier = 0.0f;
  float m_EmissiveMultiplier = 0.0f;
  MaterialSwitch m_Specular;
  MaterialSwitch m_Reflection;
  MaterialSwitch m_Refraction;
  MaterialSwitch m_Emissive;
  MaterialSwitch m_Fresnel;  // stronger reflections at grazing angles
  hkvVec4 m_Ambient{0, 0, 0, 0};

  std::optional<int> m_BlendMode;  // a surface transparency type
  MaterialSwitch m_DoubleSided;
  MaterialSwitch m_DepthWrite{false, true};

  MaterialPassType m_PassType = MaterialPassType::Undefined;
  enum PassIndex
  {
    kPass_Initial,
    kPass_Composition
  };
  std::array<MaterialPassShader, 2> m_Passes;

  static constexpr int kMaxIndices = 8;
  int m_IndexCount = 0;  // number of definitions applied
  std::array<int, kMaxIndices> m_Indices{};
  int m_DefinitionIndex = 0;  // position of a definition in the files, beginning with 1

private:
  void Resolve();
  void ReadUserData();
  // Applies the type and the definition of this prefix; false if there is no definition.
  bool Apply(const VString& prefix);
  void Merge(const SurfaceMaterial& definition);
  void MergeSwitches(const SurfaceMaterial& definition);
  void MergeAmbient(const SurfaceMaterial& definition);
  void MergeMultipliers(const SurfaceMaterial& definition);
  void UpdateGlossTexture();
  void ApplyPlantDefaults(std::string_view lastToken);
};
