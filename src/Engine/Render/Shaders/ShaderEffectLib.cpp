/*
 * Chooses technique declarations by name and tags and builds techniques from them. CreateTechnique
 * finds the best declaration, gets one shader variant for each of its passes, and makes a new pass
 * object for each variant. Variants are cached and shared between techniques, while pass objects
 * are not. The cache ignores tags that the technique's text doesn't mention, which keeps the
 * number of variants small.
 */
#include "Engine/Render/Shaders/ShaderEffectLib.h"

#include "Engine/Base/Error.h"

#include <algorithm>

namespace
{
void AddWords(std::string_view text, std::set<std::string, std::less<>>& words)
{
  while (!text.empty())
  {
    // If no word is left, both iterators are at the end: nothing is added, and the rest becomes
    // empty, which ends the loop.
    const auto begin = std::ranges::find_if(text, VIsNameLetter);
    const auto end = std::find_if_not(begin, text.end(), VIsNameLetter);
    if (begin != end)
      words.emplace(begin, end);
    text = std::string_view(end, text.end());
  }
}
}

bool VShaderEffectLib::HasTechnique(std::string_view name) const
{
  // Compares only names, so a technique that is found here may still have no variant for a given
  // configuration.
  return std::ranges::any_of(m_Text.techniques,
                             [&](const VTechniqueDeclaration& technique) { return technique.name == name; });
}

std::vector<VString> VShaderEffectLib::GetTechniqueNames() const
{
  std::vector<VString> names;
  for (const VTechniqueDeclaration& technique : m_Text.techniques)
    names.push_back(technique.name);
  return names;
}

// Returns the technique with the most tags among those with this name whose tags are all in the configuration.
const VTechniqueDeclaration* VShaderEffectLib::FindTechnique(std::string_view name,
                                                             const VTechniqueConfig& config) const
{
  const VTechniqueDeclaration* best = nullptr;
  size_t bestCount = 0;
  for (const VTechniqueDeclaration& technique : m_Text.techniques)
  {
    const VTechniqueConfig wanted(technique.tags);
    const std::vector<VString>& tags = wanted.GetInclusionTags();
    const auto isIncluded = [&](const VString& tag) { return config.HasInclusionTag(tag); };
    // With variants tagged "", "A" and "A;B", the configuration "A;C" selects "A", as B is
    // missing. In a tie the earlier declaration stays. The test of best lets a variant without
    // tags be chosen first, although its count of 0 doesn't exceed bestCount.
    if (technique.name != name || !std::ranges::all_of(tags, isIncluded) || (best && tags.size() <= bestCount))
      continue;
    best = &technique;
    bestCount = tags.size();
  }
  return best;
}

// Returns all words in the technique's shaders and declarations. Tags that are not among these words don't change the
// technique.
const VShaderEffectLib::Words& VShaderEffectLib::GetWords(const VTechniqueDeclaration& technique)
{
  // The declaration's address is the key here and in m_Variants, so the declarations must not move
  // once they have been used.
  const auto [entry, isNew] = m_Words.try_emplace(&technique);
  if (!isNew)
    return entry->second;
  Words& words = entry->second;
  for (const VPassDeclaration& pass : technique.passes)
  {
    // The "common" block counts for each pass, along with the blocks of the pass's own two stages.
    for (const VCodeBlock& block : m_Text.code)
      if (block.name == "common" || block.name == pass.vertexCode || block.name == pass.pixelCode)
        AddWords(block.text, words);
    // Counts and conditions can mention tags that the shader code itself doesn't, so leaving them
    // out would let different variants share a cache entry.
    for (const VConstantDeclaration& constant : pass.inputs.constants)
      for (const VString& text : {constant.count, constant.condition.text})
        AddWords(text, words);
    for (const VSamplerDeclaration& sampler : pass.inputs.samplers)
      for (const VString& text : {sampler.count, sampler.condition.text})
        AddWords(text, words);
  }
  return words;
}

const VShaderEffectLib::Variants& VShaderEffectLib::GetVariants(const VTechniqueDeclaration& technique,
                                                                const VTechniqueConfig& config)
{
  const Words& words = GetWords(technique);
  VTechniqueConfig relevant;
  // If the text mentions only FOG, then "FOG=1;SHADOW" and "FOG=1" share the key "FOG=1". Only the
  // name is looked up, but the value stays in the key, so "FOG=2" gets its own variants.
  for (const VString& tag : config.GetInclusionTags())
    if (words.contains(tag.View().substr(0, tag.View().find('='))))
      relevant.AddInclusionTag(tag);
  const auto [entry, isNew] = m_Variants.try_emplace({&technique, relevant.GetText()});
  // Filled once, with one variant for each pass in the order of declaration, which becomes the
  // order of passes in the technique.
  if (isNew)
    for (const VPassDeclaration& pass : technique.passes)
      entry->second.push_back(std::make_shared<VShaderVariant>(m_Text, technique, pass, relevant));
  return entry->second;
}

VSmartPtr<VCompiledShaderPass> VShaderEffectLib::CreatePass(const std::shared_ptr<const VShaderVariant>& variant,
                                                            bool compilesAtOnce)
{
  const VPassDeclaration& declaration = variant->GetDeclaration();
  VSmartPtr<VTypedObject> object = Vision::CreateInstance(declaration.className);
  VSmartPtr<VCompiledShaderPass> pass = VCast<VCompiledShaderPass>(object.Get());
  // An unknown class, or one that isn't a pass, is reported and replaced by the base class, so the
  // technique can still be created.
  if (!pass)
  {
    VisError_cl::Warning("%s:%i: there is no class \"%s\" of passes", declaration.file.AsChar(), declaration.line,
                         declaration.className.AsChar());
    pass = new VCompiledShaderPass;
  }
  pass->Init(variant);
  const bool hasPixelStage = !declaration.pixelCode.IsEmpty();
  // The pass needs its variant before this call and may refuse here, in which case no program is
  // requested. Without compilesAtOnce, a shader that doesn't compile goes unnoticed at this point.
  if (!pass->PreCompileFunction() || (compilesAtOnce && !variant->GetProgram(hasPixelStage)))
    return nullptr;
  pass->PostCompileFunction();
  return pass;
}

VSmartPtr<VCompiledTechnique> VShaderEffectLib::CreateTechnique(std::string_view name, const VTechniqueConfig& config,
                                                                std::string_view parameters, bool compilesAtOnce)
{
  const VTechniqueDeclaration* declaration = FindTechnique(name, config);
  // Silent, because the name may exist with tags that the configuration lacks.
  if (!declaration)
    return nullptr;
  if (declaration->passes.empty())
  {
    VisError_cl::Warning("VShaderEffectLib: the technique \"%s\" has no pass and is left out",
                         declaration->name.AsChar());
    return nullptr;
  }
  const VSmartPtr<VCompiledTechnique> technique = new VCompiledTechnique(declaration->name, declaration->passType);
  for (const std::shared_ptr<const VShaderVariant>& variant : GetVariants(*declaration, config))
  {
    const VSmartPtr<VCompiledShaderPass> pass = CreatePass(variant, compilesAtOnce);
    // One failed pass discards the whole technique, so callers never get one with missing passes.
    if (!pass)
      return nullptr;
    technique->m_Passes.push_back(pass);
  }
  // Must follow the loop, because the parameters go only to passes already in the list. They may
  // also override the declared pass type.
  technique->ApplyParameters(parameters);
  return technique;
}
