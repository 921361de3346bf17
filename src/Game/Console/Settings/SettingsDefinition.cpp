/*
 * Turns a definition XML file into entries of the caller's option map. The reader walks the
 * element tree recursively: each nested group adds its name and a dot to the key prefix and hands
 * its flags down, and each option becomes one map entry with default, flags and dependencies. An
 * element that can't be used is reported with file name and line and left out, and the walk goes
 * on with the next one.
 */
#include "Game/Console/Settings/SettingsDefinition.h"

#include "Engine/Base/Files/Xml.h"
#include "Game/App/KeyValueFile.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>

namespace
{
using WarningFunction = std::function<void(const VString& warning)>;

constexpr int kMaxGroupDepth = 16;

// True if the text can be the key of a line in a value file.
bool IsKey(const VString& text)
{
  // Bytes outside ASCII fail whether char is signed or not: they are either negative or above '~'.
  const auto isUsable = [](char letter) { return letter > ' ' && letter <= '~' && letter != '=' && letter != '#'; };
  // An option without a name inside a group "video" would get the key "video.", so a dot at the
  // end is rejected.
  return !text.IsEmpty() && !text.EndsWith(".") && std::ranges::all_of(text.View(), isUsable);
}

class DefinitionReader
{
public:
  DefinitionReader(const char* fileName, Settings::OptionMap& options, const WarningFunction& warn)
      : m_FileName(fileName),
        m_Options(options),
        m_Warn(warn)
  {}

  void ReadGroup(const TiXmlElement& group, const VString& prefix, std::set<VString> flags, int depth = 0)
  {
    // Root elements have depth 0, so depth 16 is still read. The limit bounds the recursion.
    if (depth > kMaxGroupDepth)
      return Warn(group, "groups lie too deep in each other; this one is left out");
    // The set is this call's own copy. Changes reach the group's members, but not its siblings.
    ChangeFlags(group, flags);
    for (const TiXmlElement* child = group.FirstChildElement(); child; child = child->NextSiblingElement())
      ReadMember(*child, prefix, flags, depth);
  }

private:
  void ReadMember(const TiXmlElement& element, const VString& prefix, const std::set<VString>& flags, int depth)
  {
    const std::string_view kind = element.Value();
    const VString key = prefix + GetAttribute(element, "name");
    if (kind == "group")
      ReadGroup(element, key + ".", flags, depth + 1);
    else if (kind == "option")
      ReadOption(element, key, flags);
    else
      Warn(element, "neither \"group\" nor \"option\"; it is left out");
  }

  void ReadOption(const TiXmlElement& element, const VString& key, const std::set<VString>& flags)
  {
    if (!IsKey(key))
      return Warn(element, "an option without a usable name; it is left out");
    // Nothing of a second definition is merged, neither its flags nor its dependencies.
    const auto [entry, isNew] = m_Options.try_emplace(key);
    if (!isNew)
      return Warn(element, "a key that was defined before; the first definition stays");

    Settings::Option& option = entry->second;
    option.value = option.defaultValue = GetAttribute(element, "default");
    option.flags = flags;
    // Starts from the inherited flags. Additions come before removals, so a flag named in both
    // attributes ends up removed.
    ChangeFlags(element, option.flags);
    // The order in the file is kept, because the first matching dependency wins.
    for (const TiXmlElement* when = element.FirstChildElement("when"); when; when = when->NextSiblingElement("when"))
      option.dependencies.push_back(
          {GetAttribute(*when, "key"), GetAttribute(*when, "is"), GetAttribute(*when, "value")});
  }

  static VString GetAttribute(const TiXmlElement& element, const char* name)
  {
    // A missing attribute gives a null pointer and is treated like an empty one.
    const char* text = element.Attribute(name);
    return MakeLineValue(text ? text : "");
  }

  static std::vector<VString> GetFlags(const TiXmlElement& element, const char* attribute)
  {
    std::vector<VString> flags = SplitString(GetAttribute(element, attribute), ',', true);
    for (VString& flag : flags)
    {
      // Without trimming, "a, b" would give a flag " b" that no lookup for "b" finds.
      TrimLeft(flag);
      TrimRight(flag);
    }
    return flags;
  }

  static void ChangeFlags(const TiXmlElement& element, std::set<VString>& flags)
  {
    for (const VString& flag : GetFlags(element, "flags_add"))
      flags.insert(flag);
    for (const VString& flag : GetFlags(element, "flags_remove"))
      flags.erase(flag);
  }

  void Warn(const TiXmlElement& element, const char* problem)
  {
    m_Warn(FormatString("%s, line %i: <%s name=\"%s\">: %s", m_FileName, element.Row(), element.Value(),
                        GetAttribute(element, "name").AsChar(), problem));
  }

  // Only the pointer is kept, so the name must outlive the reader, as must the map and the
  // function below.
  const char* m_FileName;
  Settings::OptionMap& m_Options;
  const WarningFunction& m_Warn;
};
}

void ReadSettingsDefinition(const char* fileName, Settings::OptionMap& options, const WarningFunction& warn)
{
  TiXmlDocument document;
  // There is no return after the warning: the elements that the document holds up to the error are
  // still used.
  if (!LoadXml(document, fileName))
    warn(FormatString("%s, line %i: %s; the rest is not read", fileName, document.ErrorRow(), document.ErrorDesc()));
  DefinitionReader reader(fileName, options, warn);
  // The name of a root element doesn't become part of the keys, but its flags are inherited.
  for (const TiXmlElement* root = document.FirstChildElement(); root; root = root->NextSiblingElement())
    reader.ReadGroup(*root, "", {});
}
