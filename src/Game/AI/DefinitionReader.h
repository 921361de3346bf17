#pragma once

#include "Engine/Base/Files/Xml.h"

// Reads a file of AI definitions. After the first error, which is stored with its line, all further values are read as
// empty. So a loader only has to test for success at its end.
class AIDefinitionReader
{
public:
  explicit AIDefinitionReader(VString& errorText) : m_ErrorText(errorText) {}

  const TiXmlElement* Load(const char* fileName, const char* rootName);  // returns the root's first child element
  bool HasSucceeded() const { return !m_HasFailed; }
  void Fail(const TiXmlElement& element, const char* format, ...) V_PRINTF(3, 4);
  void FailWithText(const VString& text);  // stores an error without a line number

  // Required attributes and child elements. Their text may be empty.
  VString ReadAttribute(const TiXmlElement& element, const char* name);
  VString ReadText(const TiXmlElement& element, const char* child);
  float ReadFloat(const TiXmlElement& element, const char* child);  // 0 if it is empty

private:
  VString& m_ErrorText;
  TiXmlDocument m_Document;
  bool m_HasFailed = false;
};

// Returns the text of a child element, or null when there is no such element.
const char* FindChildText(const TiXmlElement& element, const char* child);
