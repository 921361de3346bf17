#pragma once

#include "Engine/Base/VString.h"

#include <tinyxml.h>

// Reads a document through the data directories. False with the document's error set when the file is missing or
// damaged. The document's value is the file's name.
bool LoadXml(TiXmlDocument& document, const char* fileName);
bool ParseXml(TiXmlDocument& document, std::string_view content, const char* fileName);  // the same from memory

// Reading and writing of dialog files with one call. Reading leaves the variable as it is when the element is null or
// lacks the attribute; the result tells whether it was there.
class XMLHelper
{
public:
  static TiXmlElement* SubNode(TiXmlElement* element, const char* name);
  static bool Exchange_Float(TiXmlElement* element, const char* attribute, float& value, bool write);
  static bool Exchange_Int(TiXmlElement* element, const char* attribute, int& value, bool write);
  static bool Exchange_String(TiXmlElement* element, const char* attribute, VString& value, bool write);
};
