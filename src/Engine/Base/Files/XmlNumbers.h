#pragma once

#include "Engine/Base/Files/Xml.h"

#include <vector>

// The numbers of data files. If a text is not a number, a warning names its file, line and text, and the number at its
// start counts, as in "12cm"; if there is none, the variable keeps its value. The build refuses files with such a text.

// Reads the text of the attribute or element with the given name. Returns whether it is a number; a null text is not,
// but costs no warning.
bool ReadXmlNumber(const TiXmlElement& element, const char* name, const char* text, float& value);
bool ReadXmlNumber(const TiXmlElement& element, const char* name, const char* text, int& value);

template <typename Number>
bool ReadXmlAttribute(const TiXmlElement& element, const char* attribute, Number& value)
{
  return ReadXmlNumber(element, attribute, element.Attribute(attribute), value);
}

// Reads the text of a child element.
template <typename Number>
bool ReadXmlChild(const TiXmlElement& element, const char* name, Number& value)
{
  const TiXmlElement* child = element.FirstChildElement(name);
  return child && ReadXmlNumber(*child, name, child->GetText() ? child->GetText() : "", value);
}

// Returns the numbers of a text, or nothing if it is malformed.
std::vector<float> ParseNumbers(std::string_view text, std::string_view separators);
// Returns the numbers of a text such as "1/2.5/3", or nothing if it is null or, after a warning, malformed.
std::vector<float> ReadXmlNumbers(const TiXmlElement& element, const char* name, const char* text,
                                  std::string_view separators);
