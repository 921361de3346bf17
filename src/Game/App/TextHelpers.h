#pragma once

#include "Engine/Base/VString.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct hkvVec3;

// Text operations of the game. Letter case is a matter of ASCII letters; numbers always have "." as decimal sign.

VString FormatString(const char* format, ...) V_PRINTF(1, 2);
VString FormatVec3(const hkvVec3& vector);  // "x y z"

// In place, for any text with the interface of std::string: blank, tab, CR, LF, VT, FF.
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
std::vector<std::string> SplitAtEscapedNewlines(std::string_view text);  // at the two characters "\" "n"

// "key=value;key=value" with %3D %3B %2C %25 for = ; , %. Entries without "=" are skipped; nothing is trimmed.
void TokenizeString(const char* text, std::map<VString, VString>& tokens);

// Parse a whole text. A text that is no such value stores the default and gives false.
bool ParseBool(std::string_view text, bool& value);  // "0", "1", "true", "false"; the default is false
bool ParseInt(std::string_view text, int& value, int defaultValue = 0);  // "" is 0
int ParseInt(std::string_view text);
bool ParseInt64(std::string_view text, int64_t& value);
bool ParseFloat(std::string_view text, float& value, float defaultValue = 0.0f);  // "" is 0; "," and a last "f" go too

int CompareNoCase(std::string_view left, std::string_view right);
VString ToLowerCopy(std::string_view text);
VString Substring(std::string_view text, int position, int length);  // clamped to the text
bool StringEndsWith(std::string_view text, std::string_view end);

bool ReadFileLines(const char* fileName, std::vector<VString>& lines);  // through the data directories
