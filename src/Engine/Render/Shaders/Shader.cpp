/*
 * Holds the process-wide shader state and turns names into techniques and effects. A library file
 * is read and parsed at its first request, then served from a cache. Requests for a technique or
 * effect first pick a library by name, then let that library choose the variant that fits the
 * tags. Tag sets are kept as vectors sorted by tag name, which the binary searches and the
 * comparable text form rely on.
 */
#include "Engine/Render/Shaders/Shader.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Shaders/ShaderEffectLib.h"

#include <algorithm>

V_DEFINE_ABSTRACT_CLASS(IVisShaderProvider_cl, VTypedObject, Vision::EngineModule);

namespace
{
// The library sits behind a pointer, so its address stays the same when the vector of libraries
// grows. Effects and callers keep that address.
struct Library
{
  VString name;
  std::unique_ptr<VShaderEffectLib> library;
};

struct Shaders
{
  std::vector<Library> libraries;
  std::set<VString> missingThings;  // names that have been reported as missing
  VTechniqueConfig globalConfig;
  VSmartPtr<IVisShaderProvider_cl> provider;
};

Shaders& GetShaders()
{
  static Shaders& shaders = *new Shaders;  // passes may outlive the end of main
  return shaders;
}

VString NormalizeName(const char* fileName)
{
  // Gives each spelling of a path one cache key: "\Shaders\Base.ShaderLib" and
  // "shaders/base.shaderlib" both become "shaders/base.shaderlib". Only one leading slash is
  // dropped.
  VString name = ToLowerCopy(fileName);
  for (int i = 0; i < name.GetLength(); ++i)
    if (name[i] == '\\')
      name[i] = '/';
  return name.BeginsWith("/") ? name.Mid(1) : name;
}

void WarnOnce(const char* kind, const char* name)
{
  // The kind is part of the remembered text, so a technique and an effect with the same missing
  // name are reported separately.
  const VString text = FormatString("%s \"%s\" is missing", kind, name);
  if (GetShaders().missingThings.insert(text).second)
    VisError_cl::Warning("%s", text.AsChar());
}

std::optional<std::string> ReadText(const char* fileName)
{
  // The flag tells an empty file from a missing one: the first gives an empty string, the second
  // no value.
  bool isFound = false;
  const std::vector<uint8_t> file = Vision::File.ReadAll(fileName, &isFound);
  return isFound ? std::optional(std::string(file.begin(), file.end())) : std::nullopt;
}

// Finds the library that has the technique or effect. Returns null after a warning.
VShaderEffectLib* FindLibrary(const char* kind, const char* name, VShaderEffectLib* library)
{
  // A library given by the caller is the only one considered; the loop below then matches nothing.
  // Without one, the library loaded first wins if several have the name.
  if (library && library->HasTechnique(name))
    return library;
  for (const Library& loaded : GetShaders().libraries)
    if (!library && loaded.library->HasTechnique(name))
      return loaded.library.get();
  WarnOnce(kind, name);
  return nullptr;
}

std::string_view GetName(std::string_view tag)
{
  // Without a "=", find returns npos and substr keeps the whole tag, so "FOG" and "FOG=5" both
  // have the name "FOG".
  return tag.substr(0, tag.find('='));
}

// Calls the function with the name and value of each "name=value;" of the text.
template <typename Function>
void ForEachParameter(std::string_view parameters, Function function)
{
  while (!parameters.empty())
  {
    // The last entry may lack a semicolon. Both calls of min keep the positions inside the text
    // then, as remove_prefix must not go past the end.
    const size_t end = std::min(parameters.find(';'), parameters.size());
    const std::string_view entry = parameters.substr(0, end);
    parameters.remove_prefix(std::min(end + 1, parameters.size()));
    const size_t equals = entry.find('=');
    // Entries without "=" are skipped: "A=1;;B" calls the function for A only.
    if (equals != std::string_view::npos)
      function(VString(entry.substr(0, equals)), VString(entry.substr(equals + 1)));
  }
}
}

void VTechniqueConfig::SetInclusionTags(std::string_view tags)
{
  // The tags are cleared before the text is read, so the text must not point into this
  // configuration's own tags.
  m_InclusionTags.clear();
  AddInclusionTags(tags);
}

void VTechniqueConfig::AddInclusionTags(std::string_view tags)
{
  while (!tags.empty())
  {
    const size_t end = std::min(tags.find(';'), tags.size());
    AddInclusionTag(tags.substr(0, end));
    tags.remove_prefix(std::min(end + 1, tags.size()));
  }
}

void VTechniqueConfig::AddInclusionTag(std::string_view tag)
{
  const std::string_view name = GetName(tag);
  if (name.empty())
    return;
  // Compares names, not whole tags. As whole text "A1" sorts before "A=2", but by name "A" comes
  // first. Searches use the same projection, so they depend on this order.
  const auto place = std::ranges::lower_bound(m_InclusionTags, name, {}, GetName);
  // A later tag replaces an earlier one of the same name, which keeps each name unique.
  if (place != m_InclusionTags.end() && GetName(*place) == name)
    *place = tag;
  else
    m_InclusionTags.insert(place, VString(tag));
}

void VTechniqueConfig::AddInclusionTag(std::string_view name, int value)
{
  AddInclusionTag(FormatString("%s=%i", VString(name).AsChar(), value));
}

bool VTechniqueConfig::HasInclusionTag(std::string_view name) const
{
  return std::ranges::binary_search(m_InclusionTags, name, {}, GetName);
}

std::string_view VTechniqueConfig::GetTagValue(std::string_view name) const
{
  // The search gives the first name that is not smaller, which may be a different one, hence the
  // second check.
  const auto tag = std::ranges::lower_bound(m_InclusionTags, name, {}, GetName);
  if (tag == m_InclusionTags.end() || GetName(*tag) != name)
    return {};
  const std::string_view text = *tag;
  // For "FOG=5" the value starts at 3 + 1 = 4. For plain "FOG" the start is limited to 3, which
  // gives an empty text. The result points into the stored tag, so it must not be used after the
  // tags change.
  return text.substr(std::min(name.size() + 1, text.size()));
}

VString VTechniqueConfig::GetText() const
{
  // Because the tags are sorted, equal sets give equal texts in whatever order they were added.
  // VShaderEffectLib uses this text as a cache key.
  VString text;
  for (const VString& tag : m_InclusionTags)
    text += (text.IsEmpty() ? VString() : VString(";")) + tag;
  return text;
}

void VCompiledTechnique::ApplyParameters(std::string_view parameters)
{
  ForEachParameter(parameters, [&](const VString& name, const VString& value) {
    // Any value other than "post_basepass" selects 1; without this parameter the current type
    // stays. The passes receive the parameter as well.
    if (name == "PassType")
      m_PassType = value == "post_basepass" ? 2 : 1;
    for (const VSmartPtr<VCompiledShaderPass>& pass : m_Passes)
      pass->UpdateShaderParam(name.AsChar(), value.AsChar());
  });
}

VSmartPtr<VCompiledTechnique> VCompiledTechnique::Clone() const
{
  // Takes the current pass type, which ApplyParameters may have changed since the technique was
  // declared.
  const VSmartPtr<VCompiledTechnique> copy = new VCompiledTechnique(m_Name, m_PassType);
  for (const VSmartPtr<VCompiledShaderPass>& pass : m_Passes)
    copy->m_Passes.push_back(pass->Clone());
  return copy;
}

VSmartPtr<VCompiledTechnique> VCompiledEffect::FindCompatibleTechnique(const VTechniqueConfig* config,
                                                                       const VTechniqueConfig* globalConfig) const
{
  // Works on a copy, and the global tags are added last, so they win: "FOG=1" with a global
  // "FOG=2" becomes "FOG=2".
  VTechniqueConfig wanted = config ? *config : VTechniqueConfig();
  if (globalConfig)
    wanted.AddInclusionTags(globalConfig->GetText());
  return m_Library->CreateTechnique(m_Name, wanted, m_Parameters, true);
}

VShaderEffectLib* VisShaders_cl::LoadShaderLibrary(const char* fileName, int /*flags*/)
{
  std::vector<Library>& libraries = GetShaders().libraries;
  const VString name = NormalizeName(fileName);
  const auto loaded = std::ranges::find(libraries, name, &Library::name);
  if (loaded != libraries.end())
    return loaded->library.get();
  // A missing file is not cached, so a later call tries to read it again, but the warning appears
  // only once.
  const std::optional<std::string> text = ReadText(fileName);
  if (!text)
  {
    WarnOnce("Shader library", fileName);
    return nullptr;
  }
  libraries.push_back({name, std::make_unique<VShaderEffectLib>(VParseShaderLibrary(*text, fileName, ReadText))});
  return libraries.back().library.get();
}

VSmartPtr<VCompiledTechnique> VisShaders_cl::CreateTechnique(const char* name, const char* parameters,
                                                             const VTechniqueConfig* config, int /*flags*/,
                                                             VShaderEffectLib* library)
{
  VShaderEffectLib* source = FindLibrary("Technique", name, library);
  if (!source)
    return nullptr;
  // This can still return null, because FindLibrary compares only the name and not the tags. A
  // null parameter text is replaced, as a string view must not be made from a null pointer.
  return source->CreateTechnique(name, config ? *config : VTechniqueConfig(), parameters ? parameters : "", true);
}

VSmartPtr<VCompiledTechnique> VisShaders_cl::LoadTechnique(const char* libraryName, const char* name,
                                                           const VTechniqueConfig* config, const char* parameters)
{
  VShaderEffectLib* library = LoadShaderLibrary(libraryName);
  return library ? CreateTechnique(name, parameters, config, 0, library) : nullptr;
}

VSmartPtr<VCompiledEffect> VisShaders_cl::CreateEffect(const char* name, const char* parameters, int /*flags*/,
                                                       VShaderEffectLib* library)
{
  VShaderEffectLib* source = FindLibrary("Effect", name, library);
  if (!source)
    return nullptr;
  const VSmartPtr<VCompiledEffect> effect = new VCompiledEffect;
  effect->m_Name = name;
  effect->m_Parameters = parameters;
  // A plain pointer that FindCompatibleTechnique uses later, so the library must outlive the
  // effect. Those in the shared list are never removed.
  effect->m_Library = source;
  // Uses no tags, so a variant that requires a tag can't become the default. The programs are not
  // requested yet, so a shader that fails to compile doesn't prevent the effect.
  effect->m_DefaultTechnique = source->CreateTechnique(name, {}, effect->m_Parameters, false);
  // Dropping the effect here is what keeps GetDefaultTechnique from returning null.
  return effect->m_DefaultTechnique ? effect : nullptr;
}

const VTechniqueConfig& VisShaders_cl::GetGlobalTechniqueConfig()
{
  return GetShaders().globalConfig;
}

IVisShaderProvider_cl* IVisShaderProvider_cl::GetCurrent()
{
  return GetShaders().provider;
}

void IVisShaderProvider_cl::SetCurrent(IVisShaderProvider_cl* provider)
{
  GetShaders().provider = provider;
}
