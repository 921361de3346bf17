/*
 * Splits, trims and parses text, and reads text files as lines. Splitting goes through SplitAt,
 * whose element type decides whether the parts are copies or views into the input. The number
 * parsers combine ParseWhole, which accepts or rejects a text as a whole, with a default for
 * rejected text.
 */
#include "Game/App/TextHelpers.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Vector.h"

#include <charconv>
#include <optional>

namespace
{
// Gives one part more than there are separators: "a;;b" becomes "a", "" and "b", and the empty
// text becomes one empty part. Parts of type std::string_view must not outlive the text. The
// separator must not be empty, or the loop would not end.
template <typename Text>
std::vector<Text> SplitAt(std::string_view text, std::string_view separator)
{
  std::vector<Text> parts;
  for (size_t end = text.find(separator); end != std::string_view::npos; end = text.find(separator))
  {
    parts.emplace_back(text.substr(0, end));
    text.remove_prefix(end + separator.size());
  }
  parts.emplace_back(text);
  return parts;
}

// "%25" must be replaced last, because the resulting "%" must not be read as part of another escape.
VString Unescape(std::string_view text)
{
  // For example, "%253D" becomes "%3D". With "%25" first in the table, it would end as "=".
  static constexpr std::pair<const char*, char> kEscapes[] = {{"%3D", '='}, {"%3B", ';'}, {"%2C", ','}, {"%25", '%'}};
  std::string result(text);
  for (const auto& [escape, character] : kEscapes)
    for (size_t at = result.find(escape); at != std::string::npos; at = result.find(escape, at + 1))
      result.replace(at, 3, 1, character);
  return result;
}

// Parses a number. It must take up the whole text; the empty text is 0.
template <typename Number, typename... Format>
std::optional<Number> ParseWhole(std::string_view text, Format... format)
{
  Number number = 0;
  const char* end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, number, format...);
  const bool isWhole = result.ec == std::errc() && result.ptr == end;
  // std::from_chars leaves the number at 0 when it fails on the empty text. It also fails on a
  // number out of range, and it stops early at "12x", so both give nullopt.
  return isWhole || text.empty() ? std::optional(number) : std::nullopt;
}

template <typename Number>
bool Store(const std::optional<Number>& number, Number& value, Number defaultValue)
{
  value = number.value_or(defaultValue);
  return number.has_value();
}
}

VString FormatVec3(const hkvVec3& vector)
{
  return FormatString("%f %f %f", vector.x, vector.y, vector.z);
}

void TrimLeft(VString& text)
{
  // The std::string copy selects the template in the header. A VString argument would select this
  // overload again and recurse without end.
  std::string trimmed(text.View());
  TrimLeft(trimmed);
  text = std::move(trimmed);
}

void TrimRight(VString& text)
{
  std::string trimmed(text.View());
  TrimRight(trimmed);
  text = std::move(trimmed);
}

std::vector<VString> SplitString(std::string_view text, char separator, bool skipEmpty)
{
  std::vector<VString> parts = SplitAt<VString>(text, {&separator, 1});
  if (skipEmpty)
    std::erase_if(parts, [](const VString& part) { return part.IsEmpty(); });
  return parts;
}

std::vector<std::string> SplitAtEscapedNewlines(std::string_view text)
{
  return SplitAt<std::string>(text, "\\n");
}

void TokenizeString(const char* text, std::map<VString, VString>& tokens)
{
  tokens.clear();
  for (const std::string_view entry : SplitAt<std::string_view>(text ? text : "", ";"))
  {
    // Entries are split before they are unescaped, so an escaped separator stays part of its key
    // or value. Only the first "=" counts: "b%3D=2=3" stores "2=3" under "b=". A repeated key
    // keeps its last value.
    const size_t equals = entry.find('=');
    if (equals != std::string_view::npos)
      tokens[Unescape(entry.substr(0, equals))] = Unescape(entry.substr(equals + 1));
  }
}

bool ParseBool(std::string_view text, bool& value)
{
  // Unknown text and "0" both store false; only the result tells them apart. Unlike the number
  // parsers, this one rejects the empty text.
  value = text == "1" || CompareNoCase(text, "true") == 0;
  return value || text == "0" || CompareNoCase(text, "false") == 0;
}

bool ParseInt(std::string_view text, int& value, int defaultValue)
{
  return Store(ParseWhole<int>(text), value, defaultValue);
}

int ParseInt(std::string_view text)
{
  return ParseWhole<int>(text).value_or(0);
}

bool ParseInt64(std::string_view text, int64_t& value)
{
  return Store(ParseWhole<int64_t>(text), value, int64_t{0});
}

bool ParseFloat(std::string_view text, float& value, float defaultValue)
{
  std::string number(text);
  if (number.size() > 1 && number.back() == 'f')
    number.pop_back();
  // std::from_chars accepts no plus sign. "+-5" keeps its plus and is therefore rejected instead
  // of being read as -5.
  if (number.size() > 1 && number[0] == '+' && number[1] != '-')
    number.erase(0, 1);
  // "1,5f" has become "1,5" by now and turns into "1.5". "1.000,5" turns into "1.000.5" and fails,
  // because parsing stops at the second point.
  std::replace(number.begin(), number.end(), ',', '.');
  const bool isWord = number.find_first_of("inIN") != std::string::npos;  // rejects "infinity" and "nan"
  // The fixed format reads no exponent, so "1e3" is not parsed to its end and fails.
  return Store(isWord ? std::nullopt : ParseWhole<float>(number, std::chars_format::fixed), value, defaultValue);
}

VString Substring(std::string_view text, int position, int length)
{
  // The start is limited because substr throws beyond the end. A negative position counts as 0
  // without shortening the length: position -3 with length 5 gives the first five characters.
  const size_t start = std::min(static_cast<size_t>(std::max(position, 0)), text.size());
  return text.substr(start, static_cast<size_t>(std::max(length, 0)));
}

bool StringEndsWith(std::string_view text, std::string_view end)
{
  return text.ends_with(end);
}

std::string_view SkipByteOrderMark(std::string_view text)
{
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  return text.starts_with(kByteOrderMark) ? text.substr(kByteOrderMark.size()) : text;
}

bool ReadFileLines(const char* fileName, std::vector<VString>& lines)
{
  lines.clear();
  bool found = false;
  const std::vector<uint8_t> content = Vision::File.ReadAll(fileName, &found);
  // An empty file is not a failure: it gives true and no lines.
  if (!found)
    return false;
  std::string_view rest = SkipByteOrderMark({reinterpret_cast<const char*>(content.data()), content.size()});
  // A line feed at the very end adds no empty line: "a\n\nb\n" gives "a", "" and "b".
  while (!rest.empty())
  {
    const size_t lineFeed = rest.find('\n');
    std::string_view line = rest.substr(0, lineFeed);
    rest.remove_prefix(lineFeed == std::string_view::npos ? rest.size() : lineFeed + 1);
    // A carriage return is removed only in front of a line feed; a last line without a line feed
    // keeps it.
    if (lineFeed != std::string_view::npos && line.ends_with('\r'))
      line.remove_suffix(1);
    lines.emplace_back(line);
  }
  return true;
}
