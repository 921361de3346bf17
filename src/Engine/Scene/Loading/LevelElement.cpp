/*
 * Reads the XML elements of level files into typed values and reports mistakes with file and line.
 * ReadFile loads a document, checks its root and version, and hands the root to a callback, which
 * descends with ForEachChild. Each element starts with a list of its unread attributes; Read
 * strikes them off, and ReadRest or WarnAboutRest deals with those left over. Elements only refer
 * to the file name and the XML tree, so they must not be kept beyond the callback.
 */
#include "Engine/Scene/Loading/LevelElement.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"

#include <algorithm>
#include <charconv>
#include <cmath>

constexpr int kVersion = 1;  // version of zone and scene files

static void Warn(const VString& fileName, int line, const char* format, va_list arguments)
{
  VisError_cl::Warning("VSceneLoader: %s:%i: %s", fileName.AsChar(), line, FormatStringV(format, arguments).AsChar());
}

void WarnAboutLevel(const VString& fileName, int line, const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  Warn(fileName, line, format, arguments);
  va_end(arguments);
}

// The whole text must be consumed, so "12a", an empty text and a leading space or plus sign all
// fail. So does a number that is out of range for its type.
template <typename Number>
static bool ReadNumber(std::string_view text, Number& number)
{
  const std::from_chars_result end = std::from_chars(text.data(), text.data() + text.size(), number);
  return end.ec == std::errc() && end.ptr == text.data() + text.size();
}

// The count must not exceed kMaxCount, the size of the local buffer. Numbers are collected there
// first, so that a failure halfway leaves the caller's values alone.
bool ReadLevelNumbers(std::string_view text, float* numbers, int count)
{
  constexpr int kMaxCount = 9;
  float read[kMaxCount] = {};
  for (int i = 0; i < count; ++i)
  {
    // The last number takes all the remaining text. With a count of 3, "1/2/3/4" leaves "3/4" for
    // it, which ReadNumber rejects, while "1/2" fails because no slash follows the 2.
    const size_t end = i + 1 < count ? text.find('/') : text.size();
    // The finite check is needed because from_chars accepts "inf" and "nan".
    if (end == text.npos || !ReadNumber(text.substr(0, end), read[i]) || !std::isfinite(read[i]))
      return false;
    // After the last number there is no slash to skip, and the min keeps the removal within the
    // text.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  std::copy_n(read, count, numbers);
  return true;
}

// The columns of a rotation are perpendicular and of unit length, so the transpose times the
// matrix must be close to the identity.
static bool IsRotation(const hkvMat3& matrix)
{
  constexpr float kTolerance = 0.01f;
  const hkvMat3 product = matrix.GetTransposed() * matrix;
  for (int i = 0; i < 3; ++i)
  {
    if (!(product.GetColumn(i) - hkvMat3().GetColumn(i)).IsZero(kTolerance))
      return false;
  }
  // Mirrored matrices pass the test above. Columns +x, +y and -z, for example, give -1 here and
  // are rejected.
  return matrix.GetColumn(0).Cross(matrix.GetColumn(1)).Dot(matrix.GetColumn(2)) > 0.0f;
}

bool VLevelElement::ReadFile(const char* fileName, std::string_view rootName,
                             const std::function<void(VLevelElement& root)>& read)
{
  TiXmlDocument document;
  const VString name(fileName);
  if (!LoadXml(document, fileName))
  {
    WarnAboutLevel(name, document.ErrorRow(), "%s; the file is left out", document.ErrorDesc());
    return false;
  }
  const TiXmlElement* element = document.RootElement();
  if (!element || element->ValueStr() != rootName)
  {
    WarnAboutLevel(name, element ? element->Row() : 1, "this is no file of %s; it is left out",
                   VString(rootName).AsChar());
    return false;
  }
  VLevelElement root(name, *element);
  // A missing version counts as the current one. An unreadable one causes a warning and is then
  // treated the same way.
  int version = kVersion;
  root.Read("version", version);
  if (version != kVersion)
  {
    root.Warn("version %i is not known; the file is left out", version);
    return false;
  }
  read(root);
  return true;
}

VLevelElement::VLevelElement(const VString& fileName, const TiXmlElement& element)
    : m_FileName(fileName),
      m_Element(element)
{
  for (const TiXmlAttribute* attribute = element.FirstAttribute(); attribute; attribute = attribute->Next())
    m_Unread.push_back(attribute);
}

int VLevelElement::GetLine() const
{
  return m_Element.Row();
}

const char* VLevelElement::GetName() const
{
  return m_Element.Value();
}

// Strikes the attribute off even if its value later proves invalid, so that WarnAboutRest does not
// report it a second time. Returns null if it is missing.
const char* VLevelElement::Take(const char* attribute)
{
  std::erase_if(m_Unread, [&](const TiXmlAttribute* unread) { return unread->NameTStr() == attribute; });
  return m_Element.Attribute(attribute);
}

template <typename Value, typename Reader>
bool VLevelElement::ReadWith(const char* attribute, Value& value, Reader read)
{
  const char* text = Take(attribute);
  if (!text)
    return false;
  // Readers work on a copy because they may write before they fail: the one for bool sets false on
  // "yes" and then rejects it.
  Value result = value;
  if (read(std::string_view(text), result))
  {
    value = result;
    return true;
  }
  Warn("'%s' is no value of %s, it is left out", text, attribute);
  return false;
}

bool VLevelElement::Read(const char* attribute, VString& value)
{
  return ReadWith(attribute, value, [](std::string_view text, VString& result) {
    result = text;
    return true;
  });
}

bool VLevelElement::Read(const char* attribute, bool& value)
{
  return ReadWith(attribute, value, [](std::string_view text, bool& result) {
    result = text == "1" || CompareNoCase(text, "TRUE") == 0;
    return result || text == "0" || CompareNoCase(text, "FALSE") == 0;
  });
}

bool VLevelElement::Read(const char* attribute, int& value)
{
  return ReadWith(attribute, value, ReadNumber<int>);
}

bool VLevelElement::Read(const char* attribute, int64_t& value)
{
  return ReadWith(attribute, value, ReadNumber<int64_t>);
}

bool VLevelElement::Read(const char* attribute, float& value)
{
  return ReadWith(attribute, value,
                  [](std::string_view text, float& result) { return ReadLevelNumbers(text, &result, 1); });
}

bool VLevelElement::Read(const char* attribute, hkvVec3& value)
{
  // Treats x, y and z as three consecutive floats; the matrix version does the same with nine.
  return ReadWith(attribute, value,
                  [](std::string_view text, hkvVec3& result) { return ReadLevelNumbers(text, &result.x, 3); });
}

bool VLevelElement::Read(const char* attribute, hkvMat3& value)
{
  return ReadWith(attribute, value, [](std::string_view text, hkvMat3& result) {
    return ReadLevelNumbers(text, &result.columns[0].x, 9) && IsRotation(result);
  });
}

bool VLevelElement::Read(const char* attribute, VColorRef& value)
{
  return ReadWith(attribute, value, [](std::string_view text, VColorRef& result) {
    hkvVec3 color;
    // The range is checked before the casts, which drop fractions: 127.9 becomes 127.
    const auto isByte = [](float channel) { return channel >= 0.0f && channel <= 255.0f; };
    if (!ReadLevelNumbers(text, &color.x, 3) || !isByte(color.x) || !isByte(color.y) || !isByte(color.z))
      return false;
    result = VColorRef(static_cast<int>(color.x), static_cast<int>(color.y), static_cast<int>(color.z));
    return true;
  });
}

// Only looks at the attribute without striking it off; that is left to the Read that follows in
// Require.
bool VLevelElement::HasText(const char* attribute) const
{
  const char* text = m_Element.Attribute(attribute);
  if (text && *text)
    return true;
  Warn("%s without %s, it is left out", GetName(), attribute);
  return false;
}

// The function must not call Read on this same element, because Take would erase from the list
// during the loop. A second call finds nothing.
void VLevelElement::ReadRest(const std::function<void(const char* name, const char* value)>& read)
{
  for (const TiXmlAttribute* attribute : m_Unread)
    read(attribute->Name(), attribute->Value());
  m_Unread.clear();
}

void VLevelElement::WarnAboutRest()
{
  ReadRest([this](const char* name, const char* value) {
    Warn("%s has no attribute %s, '%s' is left out", GetName(), name, value);
  });
}

// The child exists only during its callback. Its attributes are tracked separately from those of
// the parent.
void VLevelElement::ForEachChild(const std::function<void(VLevelElement& child)>& read) const
{
  for (const TiXmlElement* child = m_Element.FirstChildElement(); child; child = child->NextSiblingElement())
  {
    VLevelElement element(m_FileName, *child);
    read(element);
  }
}

// This method hides the file's function of the same name, so the call needs the leading colons to
// reach it.
void VLevelElement::Warn(const char* format, ...) const
{
  va_list arguments;
  va_start(arguments, format);
  ::Warn(m_FileName, GetLine(), format, arguments);
  va_end(arguments);
}

void VLevelElement::WarnAboutName() const
{
  Warn("no %s belongs here, it is left out", GetName());
}
