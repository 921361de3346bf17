#pragma once

#include "Engine/Render/Shaders/ShaderVariant.h"

#include <map>
#include <set>

// A shader library in use: what its file says, and the variants of its techniques that have been asked for. It stays
// for the life of the program.
class VShaderEffectLib
{
public:
  explicit VShaderEffectLib(VShaderLibraryText text) : m_Text(std::move(text)) {}
  VShaderEffectLib(const VShaderEffectLib&) = delete;
  VShaderEffectLib& operator=(const VShaderEffectLib&) = delete;

  bool HasTechnique(std::string_view name) const;
  std::vector<VString> GetTechniqueNames() const;  // and those of effects

  // Null when there is none of that name, or its programs don't compile. Those that needn't be compiled at once are
  // when they are drawn.
  VSmartPtr<VCompiledTechnique> CreateTechnique(std::string_view name, const VTechniqueConfig& config,
                                                std::string_view parameters, bool compilesAtOnce);

private:
  using Words = std::set<std::string, std::less<>>;
  using Variants = std::vector<std::shared_ptr<const VShaderVariant>>;  // a pass each

  const VTechniqueDeclaration* FindTechnique(std::string_view name, const VTechniqueConfig& config) const;
  const Words& GetWords(const VTechniqueDeclaration& technique);
  const Variants& GetVariants(const VTechniqueDeclaration& technique, const VTechniqueConfig& config);
  static VSmartPtr<VCompiledShaderPass> CreatePass(const std::shared_ptr<const VShaderVariant>& variant,
                                                   bool compilesAtOnce);

  const VShaderLibraryText m_Text;
  std::map<const VTechniqueDeclaration*, Words> m_Words;
  std::map<std::pair<const VTechniqueDeclaration*, VString>, Variants> m_Variants;  // by the tags that matter
};
