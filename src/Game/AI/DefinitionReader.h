#pragma once

#include "Engine/Base/Files/Xml.h"

// Reads a file of AI definitions. The first error counts: it is described with its line, and everything that is read
// after it is empty, so a loader only has to test for success at its end.
class AIDefinitionReader
{
public:
  explicit AIDefinitionReader(VString& errorText) : m_ErrorText(errorText) {}

  const TiXmlElement* Load(const char* fileName, const char* rootName);  // the root's first child element
  bool HasSucceeded() const { return !m_HasFailed; }
  void Fail(const TiXmlElement& element, const char* format, ...) V_PRINTF(3, 4);
  void FailWithText(const VString& text);  // without the line

  // Attributes and child elements, which must be there. Their text may be empty.
  VString ReadAttribute(const TiXmlElement& element, const char* name);
  VString ReadText(const TiXmlElement& element, const char* child);
  float ReadFloat(const TiXmlElement& element, const char* child);  // the number at the start of the text, else 0

private:
  VString& m_ErrorText;
  TiXmlDocument m_Document;
  bool m_HasFailed = false;
};

// The text of a child element; null when it is not there.
const char* FindChildText(const TiXmlElement& element, const char* child);
