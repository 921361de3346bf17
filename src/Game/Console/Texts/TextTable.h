#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

// One mouth shape of a spoken text.
struct LipSyncKey
{
  uint8_t viseme;    // 0 to 10: A E F L M O R U W S neutral
  uint8_t reserved;  // 0
  uint16_t endTime;  // milliseconds from the start
};

struct LipSync
{
  VString text;
  std::vector<LipSyncKey> keys;
};

// The localised texts by id. Loaded at start-up and read-only afterwards. Ids are case-sensitive.
class TextTable
{
public:
  void Load();  // "texts_common.csv", "texts.csv", "lipsync.dat"; later entries win

  VString GetText(std::string_view id) const;  // "" for a missing id, which is logged once
  bool HasText(std::string_view id) const;
  // Replaces each "{0}" with the argument.
  VString GetTextWithArgument(std::string_view id, std::string_view argument) const;
  VString ResolveText(std::string_view id) const;  // also expands nested "{id}" references

  // Variants: id + "_v1", "_v2" and so on without gaps.
  int CountVariants(std::string_view id) const;
  VString MakeVariantId(std::string_view id, int number) const;
  VString GetRandomVariantId(std::string_view id) const;  // "" without variants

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
