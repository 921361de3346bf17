/*
 * Loads a text file in one piece and passes its keys and values to callbacks. Lines are cut off
 * the front one by one, split and trimmed. The views that the callbacks get point into a local
 * buffer, so they are valid only during the call.
 */
#include "Game/App/KeyValueFile.h"

#include "Engine/Base/Files/Files.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <filesystem>

namespace
{
constexpr size_t kMaxFileSize = 4 << 20;  // bytes; the rest of a larger file is ignored

std::string_view Trim(std::string_view text)
{
  // For a text of nothing but blanks, start is the size and the length wraps around to a huge
  // number, which substr cuts to zero.
  const size_t start = std::min(text.find_first_not_of(kBlanks), text.size());
  return text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

std::string_view TakeLine(std::string_view& text)
{
  const size_t end = std::min(text.find('\n'), text.size());
  const std::string_view line = text.substr(0, end);
  // For a last line without a line break, end + 1 would exceed the size, hence the limit.
  text.remove_prefix(std::min(end + 1, text.size()));
  return line;
}
}

KeyValueResult ReadKeyValueFile(const char* path, const KeyValueReader& reader)
{
  std::error_code error;
  // symlink_status doesn't follow links, so a dangling link isn't Missing; it fails to open below
  // and is Unreadable.
  if (std::filesystem::symlink_status(path, error).type() == std::filesystem::file_type::not_found)
    return KeyValueResult::Missing;
  const VInStreamPtr file = VOpenFileByPath(path);
  std::string content(file ? std::min(static_cast<size_t>(file->GetSize()), kMaxFileSize) : 0, '\0');
  if (!file || file->Read(content.data(), content.size()) != content.size())
  {
    reader.onWarning(FormatString("%s can't be read. It is left as it is, and changes will not be saved to it.", path));
    return KeyValueResult::Unreadable;
  }
  if (!file->IsAtEnd())
    reader.onWarning(FormatString("%s is too long; only its beginning counts", path));

  std::string_view text = SkipByteOrderMark(content);
  for (int lineNumber = 1; !text.empty(); ++lineNumber)
  {
    const std::string_view line = TakeLine(text);
    if (line.starts_with("#") || line.starts_with("//") || Trim(line).empty())
      continue;
    // Only the first equals sign splits, so "a=b=c" gives the key "a" and the value "b=c".
    const size_t equals = line.find('=');
    if (equals == std::string_view::npos)
      reader.onWarning(FormatString("%s, line %i: no \"=\"; the line is skipped", path, lineNumber));
    else
      reader.onValue(Trim(line.substr(0, equals)), Trim(line.substr(equals + 1)));
  }
  return KeyValueResult::Read;
}

VString MakeLineValue(std::string_view text)
{
  std::string value(Trim(text));
  std::ranges::replace_if(
      value, [](char character) { return character == '\n' || character == '\r'; }, ' ');
  return value;
}
