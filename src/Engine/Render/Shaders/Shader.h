#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

#include <span>

class VDynamicMesh;
class VisLightSource_cl;
class VisSurface_cl;

// Selects a variant of a technique. Each tag becomes a "#define" in its shaders.
class VTechniqueConfig
{
public:
  VTechniqueConfig() = default;
  explicit VTechniqueConfig(std::string_view inclusionTags) { SetInclusionTags(inclusionTags); }

  void SetInclusionTags(std::string_view tags);  // "NAME;NAME2=5"; replaces all tags
  void AddInclusionTags(std::string_view tags);
  void AddInclusionTag(std::string_view tag);  // "NAME" or "NAME=5"; replaces a tag of the same name
  void AddInclusionTag(std::string_view name, int value);
  bool HasInclusionTag(std::string_view name) const;
  std::string_view GetTagValue(std::string_view name) const;  // "" if the tag is missing or has no value
  const std::vector<VString>& GetInclusionTags() const { return m_InclusionTags; }  // sorted, each name once
  VString GetText() const;  // all tags, in the format of SetInclusionTags

private:
  std::vector<VString> m_InclusionTags;
};

// A list of shader passes. Each instance has its own constants and textures.
class VCompiledTechnique : public VRefTarget
{
public:
  const VString& GetName() const { return m_Name; }
  int GetPassType() const { return m_PassType; }  // 1 opaque, 2 drawn after all opaque passes
  int GetPassCount() const { return static_cast<int>(m_Passes.size()); }
  VCompiledShaderPass* GetPass(int index) const { return m_Passes[static_cast<size_t>(index)]; }
  std::span<const VSmartPtr<VCompiledShaderPass>> GetPasses() const { return m_Passes; }

  void ApplyParameters(std::string_view parameters);  // applies "Name=a,b,c,d;Name2=..." to all passes
  VSmartPtr<VCompiledTechnique> Clone() const;

private:
  friend class VShaderEffectLib;
  VCompiledTechnique(const VString& name, int passType) : m_Name(name), m_PassType(passType) {}

  VString m_Name;
  int m_PassType;
  std::vector<VSmartPtr<VCompiledShaderPass>> m_Passes;
};

class VShaderEffectLib;

// A family of techniques for surfaces: the surface's tags choose among them.
class VCompiledEffect : public VRefTarget
{
public:
  const VString& GetName() const { return m_Name; }
  VCompiledTechnique* GetDefaultTechnique() const { return m_DefaultTechnique; }  // technique without tags; never null

  // Creates a technique with the effect's parameters. Returns null if none matches the configurations or it fails to
  // compile.
  VSmartPtr<VCompiledTechnique> FindCompatibleTechnique(const VTechniqueConfig* config,
                                                        const VTechniqueConfig* globalConfig = nullptr) const;

private:
  friend class VisShaders_cl;
  VString m_Name;
  VString m_Parameters;
  VShaderEffectLib* m_Library = nullptr;
  VSmartPtr<VCompiledTechnique> m_DefaultTechnique;
};

// Loads shaders by name from ".ShaderLib" files. Each error is reported once, with file and line.
class VisShaders_cl
{
public:
  // Returns null if the file is missing. Libraries are cached; names are case-insensitive and take either separator.
  static VShaderEffectLib* LoadShaderLibrary(const char* fileName, int flags = 0);

  // Returns null if the technique is missing or fails to compile with these tags. Without a library, all loaded ones
  // are searched. The flags parameter is ignored.
  static VSmartPtr<VCompiledTechnique> CreateTechnique(const char* name, const char* parameters = nullptr,
                                                       const VTechniqueConfig* config = nullptr, int flags = 0,
                                                       VShaderEffectLib* library = nullptr);
  // Loads the library and creates the technique; returns null if either step fails.
  static VSmartPtr<VCompiledTechnique> LoadTechnique(const char* libraryName, const char* name,
                                                     const VTechniqueConfig* config = nullptr,
                                                     const char* parameters = nullptr);
  static VSmartPtr<VCompiledEffect> CreateEffect(const char* name, const char* parameters = nullptr, int flags = 0,
                                                 VShaderEffectLib* library = nullptr);

  static const VTechniqueConfig& GetGlobalTechniqueConfig();
};

// Assigns shaders to surfaces.
class IVisShaderProvider_cl : public VTypedObject
{
  V_DECLARE_CLASS

public:
  static IVisShaderProvider_cl* GetCurrent();  // may be null; surfaces then have no shaders and are not drawn
  static void SetCurrent(IVisShaderProvider_cl* provider);
  static void ResetCurrent() { SetCurrent(nullptr); }

  // Called for every surface of a loaded model or static mesh. If the effect is null, the provider chooses one.
  virtual void SetEffect(VisSurface_cl& surface, VCompiledEffect* effect, const VTechniqueConfig* config) = 0;
  virtual void ResetAllModels(int flags) = 0;  // recreates the effects of all models
  virtual void ResetModel(VDynamicMesh& mesh) = 0;
  virtual void ResetStaticMeshes(int flags) = 0;
  virtual VString GetDefaultParamStringForSurface(const VisSurface_cl& surface) = 0;
};
