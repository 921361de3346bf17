/*
 * Turns the text parameters of a node into typed values and keeps account of what went wrong on
 * the way. The typed readers fetch their text through FindValue, which marks a key as used or
 * missing, and the parsing ones add the keys whose text they could not parse. The reports
 * therefore only mean something after the node has read all its parameters.
 */
#include "Game/AI/BehaviorTree/AIBTParamDict.h"

#include "Engine/Base/Error.h"
#include "Game/App/TextHelpers.h"

void AIBTParamDict::SetValue(std::string_view key, std::string_view value)
{
  m_Values[AIString(key)].value = value;
}

const AIString* AIBTParamDict::GetValue(std::string_view key)
{
  return FindValue(key, false);
}

const AIString* AIBTParamDict::FindValue(std::string_view key, bool isOptional)
{
  const auto found = m_Values.find(key);
  if (found == m_Values.end())
  {
    // An absent optional key is no mistake, so only required ones are recorded.
    if (!isOptional)
      m_MissingKeys.emplace(key);
    return nullptr;
  }
  // Set before the text is parsed, so a malformed value is reported as bad but not also as unused.
  found->second.isUsed = true;
  return &found->second.value;
}

// Reads a value. The parsers set it to 0 when they fail.
template <typename T, typename Parser>
T AIBTParamDict::Read(const AIBTParamSpec<T>& spec, Parser parse)
{
  const AIString* text = FindValue(spec.key, spec.hasDefault);
  T value{};
  if (text && parse(*text, value))
    return value;
  if (text)
    AddBadKey(spec.key);
  // For the text "abc", an int parameter with the default 3 gives 3, and one without a default
  // gives 0. Both record the key as bad.
  return spec.hasDefault ? spec.defaultValue : value;
}

float AIBTParamDict::ReadFloat(const AIBTFloatParamSpec& spec)
{
  return Read(spec, [](std::string_view text, float& value) { return ParseFloat(text, value); });
}

int AIBTParamDict::ReadInt(const AIBTIntParamSpec& spec)
{
  return Read(spec, [](std::string_view text, int& value) { return ParseInt(text, value); });
}

bool AIBTParamDict::ReadBool(const AIBTBoolParamSpec& spec)
{
  return Read(spec, ParseBool);
}

AIString AIBTParamDict::ReadString(const AIBTStringParamSpec& spec)
{
  const AIString* text = FindValue(spec.key, spec.hasDefault);
  // Without a default, defaultValue is a null pointer, from which no string may be built; hence
  // the "".
  return text ? *text : AIString(spec.hasDefault ? spec.defaultValue : "");
}

// Reports

void AIBTParamDict::AddBadKey(std::string_view key)
{
  // GetBadValues looks up each bad key with at(), which throws for an unknown key, so only keys
  // with a value may get in.
  if (m_Values.contains(key))
    m_BadKeys.emplace(key);
}

AIVector<AIString> AIBTParamDict::GetMissingKeys() const
{
  return {m_MissingKeys.begin(), m_MissingKeys.end()};
}

AIVector<AIString> AIBTParamDict::GetUnusedKeys() const
{
  AIVector<AIString> keys;
  for (const auto& [key, entry] : m_Values)
    if (!entry.isUsed)
      keys.push_back(key);
  return keys;
}

AIVector<AIString> AIBTParamDict::GetUnusedPlainKeys() const
{
  AIVector<AIString> keys = GetUnusedKeys();
  std::erase_if(keys, [](const AIString& key) { return key.starts_with('$'); });
  return keys;
}

AIMap<AIString, AIString> AIBTParamDict::GetBadValues() const
{
  AIMap<AIString, AIString> values;
  for (const AIString& key : m_BadKeys)
    values[key] = m_Values.at(key).value;
  return values;
}

void WarnOfAIBTKeys(const VString& headline, const AIVector<AIString>& keys)
{
  // The headline is passed as an argument, so a percent sign in it is printed as it stands.
  if (!keys.empty())
    VisError_cl::Warning("%s", headline.AsChar());
  for (const AIString& key : keys)
    VisError_cl::Warning("  %s", key.c_str());
}

void WarnOfAIBTValues(const VString& headline, const AIMap<AIString, AIString>& values)
{
  if (!values.empty())
    VisError_cl::Warning("%s", headline.AsChar());
  for (const auto& [key, value] : values)
    VisError_cl::Warning("  %s = '%s'", key.c_str(), value.c_str());
}
