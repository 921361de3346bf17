#include "Engine/Base/Files/Xml.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Engine/Base/Utf8.h"

#include <algorithm>

namespace
{
// Limits the nesting of elements, because the parser recurses once per level.
constexpr int kMaxDepth = 256;

void ConvertLineEnds(std::string& text)
{
  size_t length = 0;
  for (size_t i = 0; i < text.size(); ++i)
  {
    const bool isBeforeLineFeed = text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n';
    if (!isBeforeLineFeed)
      text[length++] = text[i];
  }
  text.resize(length);
}

// Replaces bytes that are not UTF-8. The parser trusts the length that a character's first byte promises, and would
// step over quotes and the end of the text.
void ReplaceDamagedCharacters(std::string& text, const char* fileName)
{
  int damagedCount = 0;
  size_t firstDamaged = 0;
  for (std::string_view rest = text; !rest.empty();)
  {
    const size_t position = text.size() - rest.size();
    const char32_t character = VTakeCharacter(rest);
    const bool isDamaged = character == kReplacementCharacter && text.size() - rest.size() == position + 1;
    if (!isDamaged)
      continue;
    text[position] = '?';
    firstDamaged = damagedCount++ == 0 ? position : firstDamaged;
  }
  if (damagedCount > 0)
  {
    const auto line = 1 + std::ranges::count(std::string_view(text).substr(0, firstDamaged), '\n');
    VisError_cl::Warning("LoadXml: '%s' is not in UTF-8 (line #%i): %i bytes are read as '?'.", fileName,
                         static_cast<int>(line), damagedCount);
  }
}

size_t FindBehind(std::string_view text, std::string_view end, size_t from)
{
  const size_t position = text.find(end, from);
  return position == std::string_view::npos ? text.size() : position + end.size();
}

// Returns the position after the ">" of an element's tag. Quoted values may contain a ">", too.
size_t FindTagEnd(std::string_view text, size_t position)
{
  while (position < text.size() && text[position] != '>')
  {
    const char character = text[position++];
    if (character == '"' || character == '\'')
      position = FindBehind(text, {&character, 1}, position);
  }
  return std::min(position + 1, text.size());
}

bool IsElement(std::string_view piece)
{
  if (piece.size() < 2 || piece[0] != '<')
    return false;
  const char first = VLowerAscii(piece[1]);
  return first == '_' || (first >= 'a' && first <= 'z') || static_cast<unsigned char>(first) >= 0x7F;
}

// Returns the end of the text, tag, comment or CDATA section that begins at the position.
size_t FindPieceEnd(std::string_view text, size_t position)
{
  const std::string_view rest = text.substr(position);
  if (rest[0] != '<')
    return std::min(text.find('<', position), text.size());
  if (rest.starts_with("<!--"))
    return FindBehind(text, "-->", position + 4);
  if (rest.starts_with("<![CDATA["))
    return FindBehind(text, "]]>", position + 9);
  return IsElement(rest) ? FindTagEnd(text, position) : FindBehind(text, ">", position);
}

// Finds a character reference without its ";", such as "&#x41". The parser would read on to the next ";", even across
// tags.
size_t FindDamagedReference(std::string_view piece)
{
  for (size_t start = piece.find("&#"); start != std::string_view::npos; start = piece.find("&#", start + 2))
  {
    const size_t digits = start + (piece.substr(start).starts_with("&#x") ? 3 : 2);
    const size_t end = piece.find_first_not_of("0123456789abcdefABCDEF", digits);
    if (end == std::string_view::npos || piece[end] != ';')
      return start;
  }
  return std::string_view::npos;
}

// Cuts the text off where elements are nested too deeply or a reference is damaged. The parser then reports an error at
// that line.
void CutWhereUnsafe(std::string& text)
{
  int depth = 0;
  for (size_t position = 0; position < text.size();)
  {
    const size_t end = FindPieceEnd(text, position);
    const std::string_view piece = std::string_view(text).substr(position, end - position);
    const bool isElement = IsElement(piece);
    if (isElement && depth == kMaxDepth)
      return text.resize(position);

    const bool hasReferences = isElement || piece[0] != '<';
    const size_t damaged = hasReferences ? FindDamagedReference(piece) : std::string_view::npos;
    if (damaged != std::string_view::npos)
      return text.resize(position + damaged);

    if (isElement && !piece.ends_with("/>"))
      ++depth;
    if (piece.starts_with("</") && depth > 0)
      --depth;
    // Turns the XML declaration into an unknown tag, which ends at its first ">". The parser's rules for quotes in a
    // declaration differ from those above, and all files are UTF-8 anyway.
    if (CompareNoCase(piece.substr(0, 5), "<?xml") == 0)
      text[position + 4] = '_';
    position = end;
  }
}

void ResetDocument(TiXmlDocument& document, const char* fileName)
{
  document.Clear();
  document.ClearError();
  document.SetValue(fileName ? fileName : "");
}
}

bool LoadXml(TiXmlDocument& document, const char* fileName)
{
  bool isFound = false;
  const std::vector<uint8_t> data = Vision::File.ReadAll(fileName, &isFound);
  if (isFound)
    return ParseXml(document, {reinterpret_cast<const char*>(data.data()), data.size()}, fileName);
  ResetDocument(document, fileName);
  document.SetError(TiXmlBase::TIXML_ERROR_OPENING_FILE, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
  return false;
}

bool ParseXml(TiXmlDocument& document, std::string_view content, const char* fileName)
{
  ResetDocument(document, fileName);
  std::string text(content);
  if (text.find('\0') != std::string::npos)
  {
    document.SetError(TiXmlBase::TIXML_ERROR_EMBEDDED_NULL, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
    return false;
  }
  ConvertLineEnds(text);
  ReplaceDamagedCharacters(text, document.Value());
  CutWhereUnsafe(text);
  document.Parse(text.c_str(), nullptr, TIXML_ENCODING_UTF8);
  return !document.Error();
}

TiXmlElement* XMLHelper::SubNode(TiXmlElement* element, const char* name)
{
  return element ? element->FirstChildElement(name) : nullptr;
}

bool XMLHelper::Exchange_String(TiXmlElement* element, const char* attribute, VString& value, bool write)
{
  if (element && write)
    element->SetAttribute(attribute, value.AsChar());
  const char* text = element ? element->Attribute(attribute) : nullptr;
  if (text)
    value = text;
  return text != nullptr;
}

bool XMLHelper::Exchange_Float(TiXmlElement* element, const char* attribute, float& value, bool write)
{
  VString text = FormatString("%.9g", value);
  if (!Exchange_String(element, attribute, text, write))
    return false;
  ReadXmlNumber(*element, attribute, text.AsChar(), value);
  return true;
}

bool XMLHelper::Exchange_Int(TiXmlElement* element, const char* attribute, int& value, bool write)
{
  VString text = FormatString("%i", value);
  if (!Exchange_String(element, attribute, text, write))
    return false;
  ReadXmlNumber(*element, attribute, text.AsChar(), value);
  return true;
}
