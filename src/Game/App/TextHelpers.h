#pragma once

#include "Engine/Base/VString.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct hkvVec3;

// String helpers. Letter case is only handled for ASCII letters. Numbers are always written with a decimal point.

VString FormatVec3(const hkvVec3& vector);  // "x y z"

// The trim functions remove these characters in place, from any type with the interface of std::string.
inline constexpr const char* kBlanks = " \t\r\n\v\f";
template <typename Text>
void TrimLeft(Text& text)
{
  text.erase(0, std::min(text.find_first_not_of(kBlanks), text.size()));
}
template <typename Text>
void TrimRight(Text& text)
{
  text.erase(text.find_last_not_of(kBlanks) + 1);
}
void TrimLeft(VString& text);
void TrimRight(VString& text);

std::vector<VString> SplitString(std::string_view text, char separator, bool skipEmpty = false);
// Splits at each backslash that is followed by "n".
std::vector<std::string> SplitAtEscapedNewlines(std::string_view text);

// Parses "key=value;key=value", where %3D %3B %2C %25 escape = ; , and %. Entries without "=" are skipped, and nothing
// is trimmed.
void TokenizeString(const char* text, std::map<VString, VString>& tokens);

// These parse the whole text. On failure they store the default and return false.
bool ParseBool(std::string_view text, bool& value);  // "0", "1", "true", "false"; the default is false
bool ParseInt(std::string_view text, int& value, int defaultValue = 0);  // the empty text is 0
int ParseInt(std::string_view text);
bool ParseInt64(std::string_view text, int64_t& value);
// The empty text is 0. Also accepts a decimal comma and a trailing "f".
bool ParseFloat(std::string_view text, float& value, float defaultValue = 0.0f);

VString Substring(std::string_view text, int position, int length);  // position and length are limited to the text
bool StringEndsWith(std::string_view text, std::string_view end);

// Some editors write this mark at the beginning of UTF-8 files.
std::string_view SkipByteOrderMark(std::string_view text);
bool ReadFileLines(const char* fileName, std::vector<VString>& lines);  // searches the file in the data directories
