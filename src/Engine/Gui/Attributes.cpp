/*
 * Turns the text of XML attributes into typed values and reports what it can't use. The numeric
 * overloads go through ReadNumbers, which finds the attribute, has ParseNumberList split it and
 * checks the count; words and booleans go through ReadChoice. The caller's variable is written
 * only after the whole text has been accepted, so a default set beforehand survives a missing or
 * malformed attribute. LoadGuiFile supplies the root element that such reading starts from.
 */
#include "Engine/Gui/Attributes.h"

#include "Engine/Base/Files/Xml.h"
#include "Engine/Gui/GuiManager.h"

#include <algorithm>
#include <cstdlib>

const char* VGuiAttributes::Find(const char* name) const
{
  return m_Element ? m_Element->Attribute(name) : nullptr;
}

// Elements copied from a template carry the name of the template file as their user data.
void VGuiAttributes::Warn(const char* format, ...) const
{
  va_list arguments;
  va_start(arguments, format);
  const VString text = FormatStringV(format, arguments);
  va_end(arguments);
  // Warn needs an element. The readers call it only after Find has returned text, which a null
  // element can't give.
  const TiXmlDocument* document = m_Element->GetDocument();
  const auto* templateFile = static_cast<const char*>(m_Element->GetUserData());
  const char* fileName = templateFile ? templateFile : document ? document->Value() : "";
  VGUIManager::GlobalManager().WarnOnce(FormatString("%s (line #%i): %s", fileName, m_Element->Row(), text.AsChar()));
}

// Returns how many numbers the list holds; 0 when it is malformed or too long.
static size_t ParseNumberList(const char* text, std::span<float> numbers)
{
  constexpr float kLargestNumber = 1.0e6f;
  for (size_t count = 0; count < numbers.size();)
  {
    char* end = nullptr;
    const float number = std::strtof(text, &end);
    // The negated comparison also rejects NaN, for which every ordering test is false. A trailing
    // comma as in "1,2," fails here too, because no number follows it.
    if (end == text || !(std::abs(number) <= kLargestNumber))
      return 0;
    numbers[count++] = number;
    while (*end == ' ')
      ++end;
    if (*end != ',')
      return *end == '\0' ? count : 0;
    text = end + 1;
  }
  // Reached when the span is full but another comma follows, so "1,2,3" is malformed for a pair.
  return 0;
}

size_t VGuiAttributes::ReadNumbers(const char* name, std::span<float> numbers, size_t otherCount,
                                   const char* expected) const
{
  const char* text = Find(name);
  if (!text)
    return 0;
  const size_t count = ParseNumberList(text, numbers);
  // Accepts a full span or the one shorter count. A colour passes with 4 or 3 numbers, while 2
  // numbers lead to the warning.
  if (count > 0 && (count == numbers.size() || count == otherCount))
    return count;
  Warn("%s=\"%s\" is not %s and is ignored", name, text, expected);
  return 0;
}

bool VGuiAttributes::Read(const char* name, VString& value) const
{
  const char* text = Find(name);
  if (text)
    value = text;
  return text != nullptr;
}

bool VGuiAttributes::Read(const char* name, bool& value) const
{
  const int choice = ReadChoice(name, {"false", "true", "0", "1"});
  // The true words stand at the odd indices 1 and 3.
  if (choice >= 0)
    value = choice % 2 == 1;
  return choice >= 0;
}

bool VGuiAttributes::Read(const char* name, int& value) const
{
  float number = 0.0f;
  if (!Read(name, number))
    return false;
  // The fraction is cut off, so "2.9" gives 2 and "-2.9" gives -2. The limit in ParseNumberList
  // keeps the number within the range of int.
  value = static_cast<int>(number);
  return true;
}

bool VGuiAttributes::Read(const char* name, float& value) const
{
  float numbers[1];
  if (!ReadNumbers(name, numbers, 1, "a number"))
    return false;
  value = numbers[0];
  return true;
}

bool VGuiAttributes::Read(const char* name, hkvVec2& value) const
{
  float numbers[2];
  if (!ReadNumbers(name, numbers, 2, "a pair of numbers"))
    return false;
  value = {numbers[0], numbers[1]};
  return true;
}

bool VGuiAttributes::Read(const char* name, VRectanglef& value) const
{
  float numbers[4];
  const size_t count = ReadNumbers(name, numbers, 1, "one or four numbers");
  if (count == 0)
    return false;
  if (count == 1)
    std::ranges::fill(numbers, float{numbers[0]});
  value = {{numbers[0], numbers[1]}, {numbers[2], numbers[3]}};
  return true;
}

bool VGuiAttributes::Read(const char* name, VColorRef& value) const
{
  // The alpha of 255 stays when the list has three numbers, since the parser writes just the
  // entries it reads. "300,-5,12.7" becomes 255,0,12,255.
  float numbers[4] = {0.0f, 0.0f, 0.0f, 255.0f};
  if (!ReadNumbers(name, numbers, 3, "a colour"))
    return false;
  const auto channel = [&](int index) { return static_cast<int>(std::clamp(numbers[index], 0.0f, 255.0f)); };
  value = {channel(0), channel(1), channel(2), channel(3)};
  return true;
}

int VGuiAttributes::ReadChoice(const char* name, std::initializer_list<std::string_view> choices) const
{
  const char* text = Find(name);
  if (!text)
    return -1;
  // The comparison is exact, so "True" is not taken for "true".
  const auto choice = std::ranges::find(choices, std::string_view(text));
  if (choice != choices.end())
    return static_cast<int>(choice - choices.begin());
  Warn("%s=\"%s\" is not a known value and is ignored", name, text);
  return -1;
}

TiXmlElement* LoadGuiFile(TiXmlDocument& document, const char* fileName)
{
  // The returned element belongs to the document, which must outlive its use. A file that parses
  // but has no root element counts as a failure.
  if (LoadXml(document, fileName) && document.RootElement())
    return document.RootElement();
  VGUIManager::GlobalManager().WarnOnce(FormatString("%s (line #%i) can't be read and is left out: %s", fileName,
                                                     document.ErrorRow(),
                                                     document.Error() ? document.ErrorDesc() : "no root element"));
  return nullptr;
}
