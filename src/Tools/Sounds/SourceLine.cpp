/*
 * Splits source files into lines of words, values and tail, and checks what callers fetch from
 * them. Errors go through SourceLine::Fail, which puts the file and line in front. LineValues
 * remembers the keys that were asked for, so FailOnUnread makes sense only after the last getter.
 */
#include "Tools/Sounds/SourceLine.h"

#include <charconv>
#include <cmath>
#include <fstream>
#include <sstream>

// The parts are views into the given text, which must outlive them. Only the first separator
// counts: "a/b/c" gives "a" and "b/c".
std::pair<std::string_view, std::string_view> SplitAt(std::string_view text, char separator)
{
  const size_t at = text.find(separator);
  return {text.substr(0, at), at == text.npos ? std::string_view() : text.substr(at + 1)};
}

SourceLine::SourceLine(std::string where, std::string content)
    : location(std::move(where)),
      text(std::move(content)),
      isIndented(text.starts_with(' '))
{
  std::istringstream stream(text);
  stream >> kind;
  std::string word;
  // A colon counts only as a word of its own. Behind it, words with "=" are kept as they are.
  while (stream >> word && word != ":")
    if (word.find('=') == word.npos)
      words.push_back(word);
    else
      values.emplace_back(SplitAt(word, '='));
  while (stream >> word)
    tail.push_back(word);
}

std::vector<SourceLine> SourceLine::ReadFile(const std::string& path, char commentSign)
{
  std::ifstream file(path);
  if (!file)
    throw SoundSourceError(path + ": the file is missing");
  std::vector<SourceLine> lines;
  std::string text;
  // Skipped lines are counted too, so that the number matches the file.
  for (int number = 1; std::getline(file, text); ++number)
    if (lines.emplace_back(path + ':' + std::to_string(number), text.substr(0, text.find(commentSign))).kind.empty())
      lines.pop_back();
  return lines;
}

const std::string& SourceLine::GetName() const
{
  if (words.empty())
    Fail('"' + kind + "\" needs a name");
  return words[0];
}

float SourceLine::ToNumber(std::string_view number) const
{
  float value = 0;
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  // Checking the end rejects "3x", and isfinite rejects "inf" and "nan", which from_chars accepts.
  if (error != std::errc() || end != number.data() + number.size() || !std::isfinite(value))
    Fail('"' + std::string(number) + "\" is no number");
  return value;
}

void SourceLine::Fail(const std::string& message) const
{
  throw SoundSourceError(location + ": " + message);
}

std::string LineValues::GetText(std::string_view key, std::string_view defaultText)
{
  // The key is noted even if the line lacks it. If a key occurs twice, the first value wins.
  m_ReadKeys.emplace(key);
  for (const auto& [name, value] : m_Line.values)
    if (name == key)
      return value;
  return std::string(defaultText);
}

float LineValues::GetNumber(std::string_view key, float defaultNumber)
{
  const std::string text = GetText(key);
  return text.empty() ? defaultNumber : m_Line.ToNumber(text);
}

void LineValues::FailOnUnread() const
{
  for (const auto& [name, value] : m_Line.values)
    if (!m_ReadKeys.contains(name))
      m_Line.Fail('"' + m_Line.kind + "\" has no value \"" + name + '"');
}
