/*
 * Turns the text of XML attributes and elements into numbers and warns about malformed text with
 * its file and line. Everything goes through TakeNumber, which takes one number off the front of
 * the text; the callers then judge what is left.
 */
#include "Engine/Base/Files/XmlNumbers.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace
{
constexpr std::string_view kBlanks = " \t\r\n";

void WarnAboutNumber(const TiXmlElement& element, const char* name, const char* text, const char* expected)
{
  const TiXmlDocument* document = element.GetDocument();
  VisError_cl::Warning("ReadXmlNumber: %s:%i: %s=\"%s\" is not %s", document ? document->Value() : "", element.Row(),
                       name, text, expected);
}

void SkipBlanks(std::string_view& text)
{
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
}

// Takes a finite number from the start of the text. Unlike strtof, this doesn't depend on the locale.
template <typename Number>
bool TakeNumber(std::string_view& text, Number& value)
{
  // from_chars accepts neither leading blanks nor a "+", so both are removed first.
  SkipBlanks(text);
  if (text.starts_with('+'))
    text.remove_prefix(1);
  Number number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // from_chars also reads "inf" and "nan", which are refused here. On failure the value stays
  // untouched.
  if (error != std::errc() || !std::isfinite(static_cast<double>(number)))
    return false;
  text.remove_prefix(static_cast<size_t>(end - text.data()));
  SkipBlanks(text);
  value = number;
  return true;
}
}

bool ReadXmlNumber(const TiXmlElement& element, const char* name, const char* text, float& value)
{
  std::string_view rest = text ? text : "";
  if (TakeNumber(rest, value) && (rest.empty() || rest == "f"))  // "1.5f" is what designers know from the code
    return true;
  if (text)
    WarnAboutNumber(element, name, text, "a number");
  return false;
}

bool ReadXmlNumber(const TiXmlElement& element, const char* name, const char* text, int& value)
{
  std::string_view rest = text ? text : "";
  // The value is set before the rest is checked, so "2.5" stores 2 but still warns and returns
  // false.
  if (TakeNumber(rest, value) && rest.empty())
    return true;
  if (text)
    WarnAboutNumber(element, name, text, "a whole number");
  return false;
}

std::vector<float> ParseNumbers(std::string_view text, std::string_view separators)
{
  std::vector<float> numbers;
  // Each round needs a number, so a separator at the end, as in "1/", makes the whole list
  // malformed.
  while (TakeNumber(text, numbers.emplace_back()))
  {
    if (text.empty())
      return numbers;
    // TakeNumber has already skipped blanks, so a blank separator is no longer visible here. If
    // blanks are allowed, the next number may therefore follow directly.
    if (separators.find(text.front()) != separators.npos)
      text.remove_prefix(1);
    else if (separators.find(' ') == separators.npos)
      break;
  }
  return {};
}

std::vector<float> ReadXmlNumbers(const TiXmlElement& element, const char* name, const char* text,
                                  std::string_view separators)
{
  std::vector<float> numbers;
  if (text)
    numbers = ParseNumbers(text, separators);
  // A well-formed list has at least one number, so an empty result means malformed text, including
  // an empty one.
  if (text && numbers.empty())
    WarnAboutNumber(element, name, text, "a list of numbers");
  return numbers;
}
