/*
 * Keeps the registry of console commands and variables, converts their arguments and prints their
 * results. A record enters the registry in its constructor and leaves it in its destructor, and
 * lookups by name or by name start use the sorted order. Variables write to storage that belongs
 * to others, and do so only after the whole input has been accepted. Output goes through
 * PrintFormatted, which puts the current command file and line in front of errors.
 */
#include "Game/Console/ConsoleRecord.h"

#include "Engine/Base/Error.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleScrollback.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

namespace
{
// Records sorted by name; of several records with the same name, the newest comes first. The keys point to the names in
// the records.
using Registry = std::multimap<std::string_view, ConsoleRecord*, VLessI>;

// Created on first use, so that records constructed before main find it regardless of the order in
// which source files are initialized.
Registry& GetRegistry()
{
  static Registry& registry = *new Registry;  // never destroyed, because static records remove themselves after main
  return registry;
}

// Returns the number at the beginning of a text. Works like atoi and atof, but doesn't depend on the locale.
template <typename Number>
std::optional<Number> ParseNumber(std::string_view text)
{
  // For a text of blanks the search returns npos, which min turns into the size, because
  // remove_prefix must not exceed it.
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  // from_chars rejects a leading plus sign. "+5" becomes "5", while "+-5" is left as it is and
  // fails.
  if (text.starts_with('+') && !text.starts_with("+-"))
    text.remove_prefix(1);
  Number value = 0;
  // Whatever follows the number is ignored: "12abc" gives 12, and "1.5" read as int gives 1. A
  // number too large for the type counts as no number.
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc())
    return std::nullopt;
  // from_chars accepts "inf" and "nan" for floating-point types.
  if (!std::isfinite(static_cast<double>(value)))
    return std::nullopt;
  return value;
}

VString FormatNumber(int value)
{
  return FormatString("%i", value);
}

// Writes the shortest text that is read as the same value.
VString FormatNumber(float value)
{
  char buffer[64];
  // Large values switch to scientific notation to stay short. Small ones stay fixed, and even the
  // smallest float needs fewer than 50 characters, so the buffer suffices.
  const auto format = std::abs(value) < 1e9f ? std::chars_format::fixed : std::chars_format::scientific;
  const auto [end, error] = std::to_chars(buffer, buffer + sizeof(buffer), value, format);
  return std::string_view(buffer, static_cast<size_t>(end - buffer));
}

template <typename Number>
bool SetWithinRange(Number& storage, std::string_view text, Number minimum, Number maximum)
{
  // Storage stays unchanged on failure. The range check relies on ParseNumber to reject NaN, for
  // which both comparisons would be false.
  const std::optional<Number> value = ParseNumber<Number>(text);
  if (!value || *value < minimum || *value > maximum)
    return false;
  storage = *value;
  return true;
}

VString FormatRange(int minimum, int maximum)
{
  return FormatString("[%i .. %i]", minimum, maximum);
}

VString FormatRange(float minimum, float maximum)
{
  return FormatString("[%f .. %f]", static_cast<double>(minimum), static_cast<double>(maximum));
}

bool IsOneOf(std::string_view text, std::initializer_list<std::string_view> choices)
{
  return std::any_of(choices.begin(), choices.end(),
                     [text](std::string_view choice) { return CompareNoCase(text, choice) == 0; });
}
}

const char* ConsoleArgs::GetString(int index) const
{
  // The pointer refers to the stored word, so it must not be used after these arguments are gone.
  return index >= 0 && index < GetCount() ? m_Words[static_cast<size_t>(index)].AsChar() : "";
}

int ConsoleArgs::GetInt(int index) const
{
  return ParseNumber<int>(GetString(index)).value_or(0);
}

float ConsoleArgs::GetFloat(int index) const
{
  return ParseNumber<float>(GetString(index)).value_or(0.0f);
}

bool ConsoleArgs::GetBool(int index) const
{
  // Any other word counts as true, even "2" or "abc". ConsoleBoolVariable::SetValue is stricter
  // and rejects such words.
  return !IsOneOf(GetString(index), {"", "0", "false", "off", "no"});
}

VString ConsoleArgs::JoinFrom(int index) const
{
  // Blanks between the words of the original line are not restored: the words "a", "b" and "c"
  // joined from 1 give "b c".
  VString text = GetString(index);
  for (int i = index + 1; i < GetCount(); ++i)
    (text += ' ') += GetString(i);
  return text;
}

// Adds the other words from the given index on; 1 leaves out the other line's command.
void ConsoleArgs::Append(const ConsoleArgs& other, int from)
{
  for (int i = from; i < other.GetCount(); ++i)
    m_Words.push_back(other.GetString(i));
}

ConsoleRecord::ConsoleRecord(const char* name, const char* helpText) : m_Name(name), m_HelpText(helpText)
{
  Registry& registry = GetRegistry();
  // lower_bound gives the first record whose name is not less, which is the newest of the same
  // name if there is one. Inserting right before it puts the new record in front, where
  // FindConsoleRecord looks.
  const auto position = registry.lower_bound(m_Name);
  if (position != registry.end() && m_Name.EqualsI(position->first))
    VisError_cl::Warning("ConsoleRecord: there is another record \"%s\", the new one is used", name);
  // The key is a view of m_Name, so the name must not change or move while the record is
  // registered.
  registry.emplace_hint(position, m_Name, this);
}

ConsoleRecord::~ConsoleRecord()
{
  // Several records may share the name, so the entry is chosen by its pointer. This happens before
  // m_Name is destroyed, while the key is still valid.
  const auto [first, last] = GetRegistry().equal_range(m_Name);
  GetRegistry().erase(std::find_if(first, last, [this](const auto& entry) { return entry.second == this; }));
}

void ConsoleVariable::Execute(const ConsoleArgs& args)
{
  // Word 0 is the name itself, so a count above 1 means that a value was given. SetValue reports
  // its own errors, hence its result isn't needed here.
  if (args.GetCount() > 1)
    SetValue(args);
  else
    PrintConsoleRecords({this});
}

bool ConsoleBoolVariable::SetValue(const ConsoleArgs& args)
{
  const bool isTrue = IsOneOf(args.GetString(1), {"1", "true", "on", "yes"});
  if (!isTrue && !IsOneOf(args.GetString(1), {"0", "false", "off", "no"}))
  {
    ConsolePrint(VConsoleTone::Error, "%s: value must be true or false\n", GetName().AsChar());
    return false;
  }
  m_Storage = isTrue;
  return true;
}

template <typename Number>
VString ConsoleNumberVariable<Number>::GetValue() const
{
  return FormatNumber(m_Storage);
}

template <typename Number>
bool ConsoleNumberVariable<Number>::SetValue(const ConsoleArgs& args)
{
  // Both overloaded helpers, FormatNumber and FormatRange, are picked by Number.
  if (SetWithinRange(m_Storage, args.GetString(1), m_Minimum, m_Maximum))
    return true;
  ConsolePrint(VConsoleTone::Error, "%s: value must be inside %s\n", GetName().AsChar(),
               FormatRange(m_Minimum, m_Maximum).AsChar());
  return false;
}

// The member functions are defined in this source file, so each number type in use must be
// instantiated here. A further type also needs its own FormatNumber and FormatRange.
template class ConsoleNumberVariable<int>;
template class ConsoleNumberVariable<float>;

bool ConsoleStringVariable::SetValue(const ConsoleArgs& args)
{
  // Takes the remaining words together, so a text with blanks works without quotes.
  m_Storage = args.JoinFrom(1);
  return true;
}

VString ConsoleColorVariable::GetValue() const
{
  return FormatString("%i %i %i %i", m_Storage.r, m_Storage.g, m_Storage.b, m_Storage.a);
}

bool ConsoleColorVariable::SetValue(const ConsoleArgs& args)
{
  int parts[4];
  // The name and four numbers.
  bool isColor = args.GetCount() == 5;
  // Stops at the first bad part. The storage is written only after all four are valid, so a failed
  // input such as "255 0 300 255" doesn't leave a half-changed colour.
  for (int i = 0; i < 4 && isColor; ++i)
    isColor = SetWithinRange(parts[i], args.GetString(i + 1), 0, 255);
  if (isColor)
    m_Storage = VColorRef(parts[0], parts[1], parts[2], parts[3]);
  else
    ConsolePrint(VConsoleTone::Error, "%s: value must be four numbers from 0 to 255: red green blue alpha\n",
                 GetName().AsChar());
  return isColor;
}

ConsoleRecord* FindConsoleRecord(std::string_view name)
{
  const auto position = GetRegistry().lower_bound(name);
  return position != GetRegistry().end() && CompareNoCase(position->first, name) == 0 ? position->second : nullptr;
}

VString GetConsoleVariableValue(std::string_view name)
{
  const ConsoleRecord* record = FindConsoleRecord(name);
  return record && record->HasValue() ? record->GetValue() : VString();
}

std::vector<const ConsoleRecord*> GetConsoleRecords(std::string_view nameStart)
{
  std::vector<const ConsoleRecord*> records;
  const Registry& registry = GetRegistry();
  // The names with this start are neighbours in the sorted registry, so the loop can stop at the
  // first other name. An empty start matches all records.
  for (auto entry = registry.lower_bound(nameStart); entry != registry.end(); ++entry)
  {
    const std::string_view name = entry->first;
    if (CompareNoCase(name.substr(0, nameStart.size()), nameStart) != 0)
      break;
    // Of records with the same name the newest comes first, so skipping the later ones leaves out
    // the hidden records.
    if (records.empty() || !records.back()->GetName().EqualsI(name))
      records.push_back(entry->second);
  }
  return records;
}

void DeleteAllConsoleRecords()
{
  // The destructor removes the entry, so the loop fetches begin() anew each time instead of
  // keeping an iterator.
  while (!GetRegistry().empty())
    delete GetRegistry().begin()->second;
}

// Separate for each thread, so that a command file run by one thread doesn't mark the errors of
// another.
static thread_local VString t_ErrorPlace;

ConsoleFileLine::ConsoleFileLine(const VString& fileName, int lineNumber)
    : m_OuterPlace(std::exchange(t_ErrorPlace, FormatString("%s, line %i: ", fileName.AsChar(), lineNumber)))
{}

ConsoleFileLine::~ConsoleFileLine()
{
  t_ErrorPlace = m_OuterPlace;
}

static void PrintFormatted(VConsoleTone tone, const char* format, va_list arguments)
{
  // Without a console manager the text is dropped.
  const VString place = tone == VConsoleTone::Error ? t_ErrorPlace : VString();
  if (IVConsoleManager* console = Vision::GetConsoleManager())
    console->PrintToned(tone, place + FormatStringV(format, arguments));
}

void ConsolePrint(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  PrintFormatted(VConsoleTone::Text, format, arguments);
  va_end(arguments);
}

void ConsolePrint(VConsoleTone tone, const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  PrintFormatted(tone, format, arguments);
  va_end(arguments);
}

VString DescribeConsoleRecord(const ConsoleRecord& record, int nameWidth, int valueWidth)
{
  // FindRecordParts in the scrollback finds the value by "= " and the help text by two blanks, so
  // keep both in step.
  const VString value = record.HasValue() ? "= " + record.GetValue() : VString();
  return FormatString("%-*s %-*s  %s", nameWidth, record.GetName().AsChar(), valueWidth, value.AsChar(),
                      record.GetHelpText().AsChar());
}

void PrintConsoleRecords(const std::vector<const ConsoleRecord*>& records, int maxLineLength)
{
  constexpr int kMaxNameWidth = 40;  // longer names and values shift the rest of their line to the right
  constexpr int kMaxValueWidth = 10;
  // The first pass measures the columns, the second prints. A name of 60 characters counts as 40,
  // so it doesn't push the other rows apart.
  int nameWidth = 0;
  int valueWidth = 0;
  for (const ConsoleRecord* record : records)
  {
    nameWidth = std::max(nameWidth, std::min(record->GetName().GetLength(), kMaxNameWidth));
    // The 2 stands for the "= " that DescribeConsoleRecord puts before the value.
    if (record->HasValue())
      valueWidth = std::max(valueWidth, std::min(record->GetValue().GetLength() + 2, kMaxValueWidth));
  }
  for (const ConsoleRecord* record : records)
  {
    VString line = DescribeConsoleRecord(*record, nameWidth, valueWidth);
    TrimRight(line);
    if (maxLineLength > 0)
      line = CutToColumns(line, maxLineLength);
    // Printed through "%s", because names, values and help texts may contain percent signs.
    ConsolePrint(VConsoleTone::Record, "%s", line.AsChar());
  }
}
