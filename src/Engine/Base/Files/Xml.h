#pragma once

#include "Engine/Base/VString.h"

#include <tinyxml.h>

// Loads a document from the data directories. Returns false and sets the document's error if the file is missing or
// damaged. The document's Value() is the file name.
bool LoadXml(TiXmlDocument& document, const char* fileName);
bool ParseXml(TiXmlDocument& document, std::string_view content, const char* fileName);  // the same from memory

// Reads or writes an attribute of a dialog file with one call. Reading leaves the variable unchanged if the element is
// null or lacks the attribute, and returns whether the attribute was present.
class XMLHelper
{
public:
  static TiXmlElement* SubNode(TiXmlElement* element, const char* name);
  static bool Exchange_Float(TiXmlElement* element, const char* attribute, float& value, bool write);
  static bool Exchange_Int(TiXmlElement* element, const char* attribute, int& value, bool write);
  static bool Exchange_String(TiXmlElement* element, const char* attribute, VString& value, bool write);
};
