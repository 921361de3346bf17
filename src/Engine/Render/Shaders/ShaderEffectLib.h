#pragma once

#include "Engine/Render/Shaders/ShaderVariant.h"

#include <map>
#include <set>

// A loaded shader library with a cache of its compiled variants. It lives until the program ends.
class VShaderEffectLib
{
public:
  explicit VShaderEffectLib(VShaderLibraryText text) : m_Text(std::move(text)) {}
  VShaderEffectLib(const VShaderEffectLib&) = delete;
  VShaderEffectLib& operator=(const VShaderEffectLib&) = delete;

  bool HasTechnique(std::string_view name) const;
  std::vector<VString> GetTechniqueNames() const;  // including those of effects

  // Returns null if there is no such technique or it fails to compile. Unless compilesAtOnce is set, programs are
  // compiled when first drawn.
  VSmartPtr<VCompiledTechnique> CreateTechnique(std::string_view name, const VTechniqueConfig& config,
                                                std::string_view parameters, bool compilesAtOnce);

private:
  using Words = std::set<std::string, std::less<>>;
  using Variants = std::vector<std::shared_ptr<const VShaderVariant>>;  // one for each pass

  const VTechniqueDeclaration* FindTechnique(std::string_view name, const VTechniqueConfig& config) const;
  const Words& GetWords(const VTechniqueDeclaration& technique);
  const Variants& GetVariants(const VTechniqueDeclaration& technique, const VTechniqueConfig& config);
  static VSmartPtr<VCompiledShaderPass> CreatePass(const std::shared_ptr<const VShaderVariant>& variant,
                                                   bool compilesAtOnce);

  const VShaderLibraryText m_Text;
  std::map<const VTechniqueDeclaration*, Words> m_Words;
  // Keyed by technique and relevant tags.
  std::map<std::pair<const VTechniqueDeclaration*, VString>, Variants> m_Variants;
};
