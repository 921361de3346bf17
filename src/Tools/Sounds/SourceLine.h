#pragma once

#include <map>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

// A mistake in a source file. The text starts with the file and line.
class SoundSourceError : public std::runtime_error
{
public:
  using runtime_error::runtime_error;
};

// A line of a recipe or score file: "kind name word key=value ... : tail words".
struct SourceLine
{
  std::string location;  // "file:line"
  std::string text;      // text without the comment
  bool isIndented = false;

  std::string kind;
  std::vector<std::string> words;  // words without "=", starting with the name
  std::vector<std::pair<std::string, std::string>> values;
  std::vector<std::string> tail;  // words after " : "

  SourceLine(std::string location, std::string text);
  static std::vector<SourceLine> ReadFile(const std::string& path, char commentSign);  // skips empty lines

  const std::string& GetName() const;  // fails if the line has no name
  float ToNumber(std::string_view number) const;
  [[noreturn]] void Fail(const std::string& message) const;
};

// Reads the values of a line, and detects values that nobody has read, because these are typing mistakes.
class LineValues
{
public:
  explicit LineValues(const SourceLine& line) : m_Line(line) {}

  const SourceLine& GetLine() const { return m_Line; }
  std::string GetText(std::string_view key, std::string_view defaultText = {});
  float GetNumber(std::string_view key, float defaultNumber);
  void FailOnUnread() const;

private:
  const SourceLine& m_Line;
  std::set<std::string, std::less<>> m_ReadKeys;
};

// Splits the text at the separator: "3~5" at '~' gives "3" and "5". Without the separator, the second part is empty.
std::pair<std::string_view, std::string_view> SplitAt(std::string_view text, char separator);
