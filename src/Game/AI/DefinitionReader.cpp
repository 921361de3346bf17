/*
 * Loads an XML file and hands out its values while it keeps the first error for the caller. Load
 * comes first and yields the element at which a loader starts its loop. The reading methods report
 * what is missing through Fail, which adds the line number and passes the text to FailWithText.
 */
#include "Game/AI/DefinitionReader.h"

#include "Engine/Base/Files/XmlNumbers.h"

const TiXmlElement* AIDefinitionReader::Load(const char* fileName, const char* rootName)
{
  // Counts as failed until the root is found, so that both early returns leave the reader in the
  // failed state.
  m_HasFailed = true;
  if (!LoadXml(m_Document, fileName))
  {
    const VString place = m_Document.ErrorRow() > 0 ? FormatString(" in line #%i", m_Document.ErrorRow()) : VString();
    m_ErrorText.Format("Could not load file: %s%s.", m_Document.ErrorDesc(), place.AsChar());
    return nullptr;
  }
  const TiXmlElement* root = m_Document.FirstChildElement(rootName);
  if (!root)
  {
    m_ErrorText.Format("Root element <%s> not found.", rootName);
    return nullptr;
  }
  m_HasFailed = false;
  // Null for an empty root too; HasSucceeded tells that case from a failed load.
  return root->FirstChildElement();
}

void AIDefinitionReader::Fail(const TiXmlElement& element, const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  FailWithText(FormatString("Line #%i: ", element.Row()) + FormatStringV(format, arguments));
  va_end(arguments);
}

void AIDefinitionReader::FailWithText(const VString& text)
{
  // Later errors are often caused by the first one, so they don't replace it.
  if (!m_HasFailed)
    m_ErrorText = text;
  m_HasFailed = true;
}

VString AIDefinitionReader::ReadAttribute(const TiXmlElement& element, const char* name)
{
  const char* text = element.Attribute(name);
  if (!text)
    Fail(element, "<%s> element is missing the '%s' attribute.", element.Value(), name);
  return text;
}

VString AIDefinitionReader::ReadText(const TiXmlElement& element, const char* child)
{
  const char* text = FindChildText(element, child);
  if (!text)
    Fail(element, "<%s> element is missing the <%s> sub-element.", element.Value(), child);
  return text;
}

float AIDefinitionReader::ReadFloat(const TiXmlElement& element, const char* child)
{
  float number = 0.0f;
  const VString text = ReadText(element, child);
  // A missing element has been reported by ReadText; an empty one is no error and leaves 0.
  if (!text.IsEmpty())
    ReadXmlChild(element, child, number);
  return number;
}

const char* FindChildText(const TiXmlElement& element, const char* child)
{
  const TiXmlElement* found = element.FirstChildElement(child);
  if (!found)
    return nullptr;
  const char* text = found->GetText();
  // An empty element gives "", so that null can only mean that the element is missing.
  return text ? text : "";
}
