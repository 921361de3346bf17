/*
 * Fills two tables keyed by text ID, one with texts from CSV files and one with mouth shapes from
 * a binary file, and answers lookups from them. Load empties both tables first and reads the files
 * in a fixed order, so that a later entry replaces an earlier one. The two reader classes consume
 * a view from its front; the bytes belong to the loading function and must outlive the reader.
 * GetText is the basis of the lookups, and ResolveText expands references on top of it for reading
 * times and lip sync.
 */
#include "Game/Console/Texts/TextTable.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Random.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Texts/ReadingTime.h"

#include <algorithm>

namespace
{
constexpr int kMaxNesting = 8;                  // depth of references from texts to other texts
constexpr size_t kMaxResolvedSize = 64 * 1024;  // bytes; references in longer texts are not replaced
constexpr int kMaxVariants = 99;                // variant numbers have one or two digits
constexpr int kLastViseme = 10;

void ReplaceAll(std::string& text, std::string_view old, std::string_view replacement)
{
  // The search goes on behind the inserted text. Otherwise, a replacement that contains the old
  // text, such as the argument "{0}", would be replaced forever. The old text must not be empty,
  // or the loop would not end.
  for (size_t at = text.find(old); at != std::string::npos; at = text.find(old, at + replacement.size()))
    text.replace(at, old.size(), replacement);
}

// Reads rows of comma-separated fields. Quoted fields may contain commas, line breaks and doubled quotes.
class RowReader
{
public:
  explicit RowReader(std::string_view data) : m_Rest(SkipByteOrderMark(data)) {}

  bool IsAtEnd() const { return m_Rest.empty(); }
  int GetLine() const { return m_Line; }  // line in which the next row begins

  // Returns false if the quotes are unbalanced. That line is skipped.
  bool ReadRow(std::vector<std::string>& fields)
  {
    const std::string_view start = m_Rest;
    fields.clear();
    bool isWhole = true;
    // Each comma starts another field, even an empty one: "a," gives "a" and "", and an empty line
    // gives one empty field.
    do
      isWhole = ReadField(fields.emplace_back());
    while (isWhole && Take(','));
    // Goes back to the start of the row and drops only its first line. An opening quote that is
    // never closed thus costs one line and not the rest of the data. The minimum covers a last
    // line without a line break.
    if (!isWhole)
      m_Rest = start.substr(std::min(start.find('\n'), start.size()));
    Take('\n');
    // Covers all that was consumed, including breaks inside quotes: a row whose quoted text has
    // one line break advances the counter by 2.
    const std::string_view row = start.substr(0, start.size() - m_Rest.size());
    m_Line += static_cast<int>(std::ranges::count(row, '\n'));
    return isWhole;
  }

private:
  bool ReadField(std::string& field)
  {
    // A quote has a special meaning only at the start of a field. Elsewhere in an unquoted field
    // it is ordinary text.
    if (Take('"'))
      return ReadQuoted(field);
    field = m_Rest.substr(0, m_Rest.find_first_of(",\n"));
    m_Rest.remove_prefix(field.size());
    // Only the last field of a line can carry the '\r' of a Windows line break; before a comma, it
    // belongs to the text.
    const bool isLast = m_Rest.empty() || m_Rest[0] == '\n';
    if (isLast && field.ends_with('\r'))
      field.pop_back();
    return true;
  }

  bool ReadQuoted(std::string& field)
  {
    for (;;)
    {
      // Each round copies up to the next quote. If another quote follows directly, the pair stands
      // for one quote and the field goes on: a""b" gives a"b.
      const size_t quote = m_Rest.find('"');
      if (quote == std::string_view::npos)
        return false;
      field += m_Rest.substr(0, quote);
      m_Rest.remove_prefix(quote + 1);
      if (!Take('"'))
        break;
      field += '"';
    }
    ReplaceAll(field, "\r\n", "\n");
    if (m_Rest.starts_with("\r\n"))
      Take('\r');
    // Anything else behind the closing quote, as in "a"b, makes the row invalid.
    return m_Rest.empty() || m_Rest[0] == ',' || m_Rest[0] == '\n';
  }

  bool Take(char character)
  {
    if (!m_Rest.starts_with(character))
      return false;
    m_Rest.remove_prefix(1);
    return true;
  }

  std::string_view m_Rest;
  int m_Line = 1;
};

// Reads values from the beginning of a byte array. Returns false if too few bytes are left.
class ByteReader
{
public:
  explicit ByteReader(const std::vector<uint8_t>& data)
      : m_Rest(reinterpret_cast<const char*>(data.data()), data.size())
  {}

  template <typename Value>
  bool Read(Value& value)
  {
    return ReadArray(&value, 1);
  }
  template <typename Value>
  bool ReadArray(Value* values, size_t count)
  {
    // Dividing the bytes left avoids the overflow that count * sizeof(Value) could have with a
    // huge count.
    if (count > m_Rest.size() / sizeof(Value))
      return false;
    // Copied byte by byte, because values that follow a text of arbitrary length may be unaligned.
    // The bytes are taken in the machine's own order.
    std::copy_n(m_Rest.data(), count * sizeof(Value), reinterpret_cast<char*>(values));
    m_Rest.remove_prefix(count * sizeof(Value));
    return true;
  }
  bool ReadText(std::string& text)  // reads up to the next zero byte
  {
    const size_t length = m_Rest.find('\0');
    if (length == std::string_view::npos)
      return false;
    text = m_Rest.substr(0, length);
    m_Rest.remove_prefix(length + 1);
    return true;
  }

private:
  std::string_view m_Rest;
};

bool ReadLipSyncEntry(ByteReader& reader, std::string& id, std::vector<LipSyncKey>& keys)
{
  // An entry is a zero-terminated ID, a 16-bit key count and the keys. The count's type limits the
  // resize below to 65535 keys, even if the data is damaged.
  uint16_t keyCount = 0;
  if (!reader.ReadText(id) || !reader.Read(keyCount))
    return false;
  keys.resize(keyCount);
  return reader.ReadArray(keys.data(), keyCount);
}

bool AreKeysSound(const std::vector<LipSyncKey>& keys)
{
  // Equal end times are accepted, and so is an empty list.
  return std::ranges::is_sorted(keys, {}, &LipSyncKey::endTime) &&
         std::ranges::all_of(keys, [](const LipSyncKey& key) { return key.viseme <= kLastViseme; });
}
}

void TextTable::Load()
{
  m_Texts.clear();
  m_LipSync.clear();
  // IDs that are still missing after loading again are reported once more.
  m_ReportedIds.clear();
  LoadTexts("texts_common.csv");
  LoadTexts("texts.csv");
  LoadLipSync("lipsync.dat");
}

void TextTable::LoadTexts(const char* fileName)
{
  const std::vector<uint8_t> data = Vision::File.ReadAll(fileName);
  RowReader reader({reinterpret_cast<const char*>(data.data()), data.size()});
  std::vector<std::string> fields;
  while (!reader.IsAtEnd())
  {
    // Must be asked before ReadRow, which moves the counter on to the next row.
    const int line = reader.GetLine();
    const bool isWhole = reader.ReadRow(fields);
    const bool isEmptyLine = isWhole && fields.size() == 1 && fields[0].empty();
    if (isEmptyLine)
      continue;
    if (!isWhole || fields.size() != 2 || fields[0].empty())
    {
      VisError_cl::Warning("TextTable::LoadTexts: '%s', line %i is not of the form id,text and is skipped.", fileName,
                           line);
      continue;
    }
    // A backslash followed by "n" in the file becomes a line break, so texts can have several
    // lines without quotes.
    ReplaceAll(fields[1], "\\n", "\n");
    m_Texts[fields[0]] = std::move(fields[1]);
  }
}

void TextTable::LoadLipSync(const char* fileName)
{
  // A missing file is accepted silently; GetLipSync then returns texts without keys.
  bool isFound = false;
  const std::vector<uint8_t> data = Vision::File.ReadAll(fileName, &isFound);
  if (!isFound)
    return;

  ByteReader reader(data);
  char magic[4] = {};
  uint32_t count = 0;
  if (!reader.Read(magic) || std::string_view(magic, 4) != "VLIP" || !reader.Read(count))
  {
    VisError_cl::Warning("TextTable::LoadLipSync: '%s' is no lip-sync file; faces stay neutral.", fileName);
    return;
  }
  for (uint32_t i = 0; i < count; ++i)
  {
    std::string id;
    std::vector<LipSyncKey> keys;
    if (!ReadLipSyncEntry(reader, id, keys))
    {
      // The entries read so far stay in the table.
      VisError_cl::Warning("TextTable::LoadLipSync: '%s' ends in entry %u of %u; the rest is missing.", fileName, i + 1,
                           count);
      return;
    }
    // A rejected entry has been consumed completely, so the next one is read from the right place.
    // An earlier entry with the same ID stays.
    if (AreKeysSound(keys))
      m_LipSync[id] = std::move(keys);
    else
      VisError_cl::Warning(
          "TextTable::LoadLipSync: '%s', entry '%s' has an unknown mouth shape or runs back in time "
          "and is skipped.",
          fileName, id.c_str());
  }
}

VString TextTable::GetText(std::string_view id) const
{
  const auto found = m_Texts.find(id);
  if (found != m_Texts.end())
    return found->second;
  // emplace reports an insertion only the first time, which limits the warning to one per ID. An
  // empty ID gives "" without a warning.
  if (!id.empty() && m_ReportedIds.emplace(id).second)
    VisError_cl::Warning("TextTable::GetText: there is no text '%s'.", VString(id).AsChar());
  return "";
}

bool TextTable::HasText(std::string_view id) const
{
  return m_Texts.contains(id);
}

VString TextTable::GetTextWithArgument(std::string_view id, std::string_view argument) const
{
  std::string text = GetText(id).AsChar();
  // The argument is inserted as it is; references in it or in the text are not expanded.
  ReplaceAll(text, "{0}", argument);
  return text;
}

VString TextTable::ResolveText(std::string_view id) const
{
  std::string resolved;
  AppendResolved(GetText(id), kMaxNesting, resolved);
  return resolved;
}

float TextTable::GetReadingTime(std::string_view id) const
{
  return EstimateReadingTime(ResolveText(id).View());
}

void TextTable::AppendResolved(std::string_view text, int nestingLeft, std::string& resolved) const
{
  while (!text.empty())
  {
    // Without a brace, the whole rest is copied and the text becomes empty. The steps below then
    // add nothing, and the loop ends.
    const size_t open = std::min(text.find('{'), text.size());
    resolved += text.substr(0, open);
    text.remove_prefix(open);
    const size_t close = text.find('}');
    // The text begins with '{' here, so a found '}' is at 1 or later and close - 1 can't
    // underflow.
    const auto nested = close == std::string_view::npos ? m_Texts.end() : m_Texts.find(text.substr(1, close - 1));
    // The nesting limit ends circular references: a text "{x}" with the ID x is followed 8 times
    // and then stays as "{x}". The size limit stops texts that multiply by repeated references; it
    // is tested before each reference, so the result can exceed it.
    if (nested == m_Texts.end() || nestingLeft == 0 || resolved.size() > kMaxResolvedSize)
    {
      // Copies only the brace and searches on behind it. In "{a{b}", the ID "a{b" is unknown, but
      // "{b}" is still replaced. Unknown references stay visible and are not logged.
      resolved += text.substr(0, 1);
      text.remove_prefix(std::min<size_t>(text.size(), 1));
      continue;
    }
    AppendResolved(nested->second, nestingLeft - 1, resolved);
    text.remove_prefix(close + 1);
  }
}

int TextTable::CountVariants(std::string_view id) const
{
  int count = 0;
  // Counting stops at the first gap: with "_v1", "_v2" and "_v4", the result is 2. HasText is used
  // because GetText would log the first missing variant.
  while (count < kMaxVariants && HasText(MakeVariantId(id, count + 1)))
    ++count;
  return count;
}

VString TextTable::MakeVariantId(std::string_view id, int number) const
{
  // Numbers start at 1 and have no leading zeros: "hello" and 3 give "hello_v3".
  return VString(id) + "_v" + std::to_string(number);
}

VString TextTable::GetRandomVariantId(std::string_view id) const
{
  const int count = CountVariants(id);
  // With 3 variants, the remainders 0, 1 and 2 select "_v1", "_v2" and "_v3". The test of count
  // also prevents a division by zero.
  return count > 0 ? MakeVariantId(id, EngineRand() % count + 1) : VString();
}

LipSync TextTable::GetLipSync(std::string_view id) const
{
  // Keys are looked up for this ID only; those of referenced texts are not merged in. Without
  // keys, the text is still returned.
  const auto keys = m_LipSync.find(id);
  return {ResolveText(id), keys != m_LipSync.end() ? keys->second : std::vector<LipSyncKey>()};
}
