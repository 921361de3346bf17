#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

// One mouth shape in a spoken text.
struct LipSyncKey
{
  uint8_t viseme;    // 0 to 10: A E F L M O R U W S neutral
  uint8_t reserved;  // 0
  uint16_t endTime;  // milliseconds since the start of the line
};

struct LipSync
{
  VString text;
  std::vector<LipSyncKey> keys;
};

// The localised texts, by text ID. They are loaded at start-up and never change. IDs are case-sensitive.
class TextTable
{
public:
  void Load();  // loads "texts_common.csv", "texts.csv" and "lipsync.dat"; later entries replace earlier ones

  VString GetText(std::string_view id) const;  // "" for a missing ID, which is logged once
  bool HasText(std::string_view id) const;
  // Returns the text with each "{0}" replaced by the argument.
  VString GetTextWithArgument(std::string_view id, std::string_view argument) const;
  VString ResolveText(std::string_view id) const;   // also replaces references to other texts, such as "{id}"
  float GetReadingTime(std::string_view id) const;  // seconds

  // Variants of a text. Their IDs end with "_v1", "_v2" and so on, without gaps.
  int CountVariants(std::string_view id) const;
  VString MakeVariantId(std::string_view id, int number) const;
  VString GetRandomVariantId(std::string_view id) const;  // "" if there are no variants

  LipSync GetLipSync(std::string_view id) const;

private:
  struct Hash
  {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  template <typename Value>
  using Table = std::unordered_map<std::string, Value, Hash, std::equal_to<>>;

  void LoadTexts(const char* fileName);
  void LoadLipSync(const char* fileName);
  void AppendResolved(std::string_view text, int nestingLeft, std::string& resolved) const;

  Table<VString> m_Texts;
  Table<std::vector<LipSyncKey>> m_LipSync;
  mutable std::set<std::string, std::less<>> m_ReportedIds;
};
