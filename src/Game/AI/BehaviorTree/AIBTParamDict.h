#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <tuple>

// The name of a parameter and its default. A parameter without a default is required.
template <typename T>
struct AIBTParamSpec
{
  explicit constexpr AIBTParamSpec(const char* name) : key(name) {}
  constexpr AIBTParamSpec(const char* name, T value) : key(name), defaultValue(value), hasDefault(true) {}

  const char* key;
  T defaultValue{};
  bool hasDefault = false;
};
using AIBTFloatParamSpec = AIBTParamSpec<float>;
using AIBTBoolParamSpec = AIBTParamSpec<bool>;
using AIBTIntParamSpec = AIBTParamSpec<int>;
using AIBTStringParamSpec = AIBTParamSpec<const char*>;

// A required parameter that holds the name of a value: AIBTEnumParamSpec{"eventType", ParseAIEventType}.
template <typename Enum>
struct AIBTEnumParamSpec
{
  // The invalid value is what the parser returns for unknown names.
  constexpr AIBTEnumParamSpec(const char* name, Enum (*parser)(const char* value), Enum invalidValue = {})
      : key(name),
        parse(parser),
        invalid(invalidValue)
  {}

  const char* key;
  Enum (*parse)(const char* value);
  Enum invalid;
};

inline constexpr AIBTStringParamSpec kAIBTDebugComment("debugComment", "");  // every node has this parameter

// The text parameters of a behaviour-tree node. It records which of them are read, missing or malformed, so that
// mistakes in tree files can be reported. A missing or malformed parameter reads as its default, or as 0 if it has
// none.
class AIBTParamDict
{
public:
  void SetValue(std::string_view key, std::string_view value);  // replaces an older value
  const AIString* GetValue(std::string_view key);  // returns null and records the key as missing if it has no value

  float ReadFloat(const AIBTFloatParamSpec& spec);
  int ReadInt(const AIBTIntParamSpec& spec);
  bool ReadBool(const AIBTBoolParamSpec& spec);
  AIString ReadString(const AIBTStringParamSpec& spec);
  template <typename Enum>
  Enum ReadEnum(const AIBTEnumParamSpec<Enum>& spec)
  {
    const AIString* text = GetValue(spec.key);
    const Enum value = text ? spec.parse(text->c_str()) : spec.invalid;
    if (text && value == spec.invalid)
      AddBadKey(spec.key);
    return value;
  }

  // Reports, sorted by key
  AIVector<AIString> GetMissingKeys() const;
  AIVector<AIString> GetUnusedKeys() const;
  AIVector<AIString> GetUnusedPlainKeys() const;   // leaves out keys that begin with "$", which belong to the leaves
  AIMap<AIString, AIString> GetBadValues() const;  // the malformed values by key
  void AddBadKey(std::string_view key);            // records the key's value as malformed, if it has one

private:
  struct Entry
  {
    AIString value;
    bool isUsed = false;
  };

  const AIString* FindValue(std::string_view key, bool isOptional);
  template <typename T, typename Parser>
  T Read(const AIBTParamSpec<T>& spec, Parser parse);

  AIMap<AIString, Entry> m_Values;
  AISet<AIString> m_MissingKeys;
  AISet<AIString> m_BadKeys;
};

// Prints a headline and the keys below it. Prints nothing when there are no keys.
void WarnOfAIBTKeys(const VString& headline, const AIVector<AIString>& keys);
void WarnOfAIBTValues(const VString& headline, const AIMap<AIString, AIString>& values);

inline float ReadAIBTParam(AIBTParamDict& params, const AIBTFloatParamSpec& spec)
{
  return params.ReadFloat(spec);
}
inline int ReadAIBTParam(AIBTParamDict& params, const AIBTIntParamSpec& spec)
{
  return params.ReadInt(spec);
}
inline bool ReadAIBTParam(AIBTParamDict& params, const AIBTBoolParamSpec& spec)
{
  return params.ReadBool(spec);
}
inline AIString ReadAIBTParam(AIBTParamDict& params, const AIBTStringParamSpec& spec)
{
  return params.ReadString(spec);
}
template <typename Enum>
Enum ReadAIBTParam(AIBTParamDict& params, const AIBTEnumParamSpec<Enum>& spec)
{
  return params.ReadEnum(spec);
}

// Reads parameters in the given order and returns them as a tuple.
template <typename... Specs>
auto ReadAIBTParams(AIBTParamDict& params, const std::tuple<Specs...>& specs)
{
  return std::apply(
      [&](const Specs&... spec) {
        return std::tuple<decltype(ReadAIBTParam(params, spec))...>{ReadAIBTParam(params, spec)...};
      },
      specs);
}
