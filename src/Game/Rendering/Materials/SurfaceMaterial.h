#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <array>
#include <optional>
#include <vector>

class VisSurface_cl;

// What a name says about a surface, apart from the definitions that it chooses.
enum class MaterialType
{
  Simple = 0,
  Defined = 1,  // by a definition that says no type
  Plant = 2,
  Light = 3,
  SelfLit = 4,
  Glass = 5,
  GlassProp = 6,
  Character = 7,
  SkyBox = 8,
  NotSet = 9  // only while it is being found out
};

enum class MaterialPassType
{
  Undefined,  // as Pre
  Pre,        // drawn with the opaque surfaces
  Post        // after them
};

// The transparency types of surfaces that materials tell apart.
enum MaterialBlendMode : int
{
  kBlend_None = 0,
  kBlend_Alpha = 2,
  kBlend_Additive = 3,
  kBlend_AlphaTest = 4,
  kBlend_PremultipliedAlpha = 10
};

float ReadMaterialNumber(const char* text);  // 0 for what is no finite number

// A switch that definitions may leave open.
struct MaterialSwitch
{
  bool isPresent = false;
  bool isOn = false;
  void Set(bool on) { *this = {true, on}; }
};

// A setting by name, for shaders of its own kind.
struct MaterialParam
{
  VString name;
  VString value;
  bool isExported = false;  // the artist's: all shaders of the surface get it
};

// The shaders of a material in place of the usual ones.
struct MaterialPassShader
{
  VString library;  // "" for the usual ones
  VString effect;
  unsigned int flags = 0;  // VSurfaceFlags that the surface gets
  VString origin = {};     // file and line, for warnings
};

// How a surface answers to light, how it is drawn, and with what. Either a definition from the material files, or what
// the name of one surface, its model and the artist's notes make of the definitions.
class SurfaceMaterial : public VRefTarget
{
public:
  SurfaceMaterial() = default;  // says nothing yet
  // Finds out about a surface. Gives it a gloss texture where its material needs one.
  explicit SurfaceMaterial(VisSurface_cl* surface);

  void ApplyRenderStates(VisSurface_cl& surface) const;

  // Settings by name
  const MaterialParam* FindParam(std::string_view name) const;                      // or null
  void SetParam(std::string_view name, std::string_view value, bool isExported);    // one that is there stays exported
  hkvVec4 GetColorParam(std::string_view name, const hkvVec4& defaultColor) const;  // "r,g,b,a"; may have fewer
  float GetFloatParam(std::string_view name, float defaultValue) const;
  bool GetBoolParam(std::string_view name, bool defaultValue) const;  // on when it begins with "t" or "T"
  // Appends "name=value;" for each that leaves the text shorter than the size. Gives the length added.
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
  MaterialSwitch m_Fresnel;  // mirrors more at flat angles
  hkvVec4 m_Ambient{0, 0, 0, 0};

  std::optional<int> m_BlendMode;  // a transparency type of surfaces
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
  int m_IndexCount = 0;  // of the definitions that were applied
  std::array<int, kMaxIndices> m_Indices{};
  int m_DefinitionIndex = 0;  // of a definition: its place in the files, from 1

private:
  void Resolve();
  void ReadUserData();
  bool Apply(const VString& prefix);  // its type and definition; false when it has no definition
  void Merge(const SurfaceMaterial& definition);
  void MergeSwitches(const SurfaceMaterial& definition);
  void MergeAmbient(const SurfaceMaterial& definition);
  void MergeMultipliers(const SurfaceMaterial& definition);
  void UpdateGlossTexture();
  void ApplyPlantDefaults(std::string_view lastToken);
};
