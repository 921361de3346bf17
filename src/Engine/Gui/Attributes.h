#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"

#include <initializer_list>
#include <span>

class TiXmlDocument;
class TiXmlElement;

// Checked reading of the attributes of interface files. Each Read returns whether it has changed the variable: a
// missing attribute leaves it alone, and so does a malformed one, after a warning with file and line.
class VGuiAttributes
{
public:
  explicit VGuiAttributes(const TiXmlElement* element) : m_Element(element) {}  // null has no attributes

  const char* Find(const char* name) const;  // null if there is none
  bool Read(const char* name, VString& value) const;
  bool Read(const char* name, bool& value) const;
  bool Read(const char* name, int& value) const;
  bool Read(const char* name, float& value) const;
  bool Read(const char* name, hkvVec2& value) const;      // "x,y"
  bool Read(const char* name, VRectanglef& value) const;  // "left,top,right,bottom", or one number for all four
  bool Read(const char* name, VColorRef& value) const;    // "red,green,blue,alpha"; the alpha may be left out
  // Returns the index of the choice, or -1.
  int ReadChoice(const char* name, std::initializer_list<std::string_view> choices) const;

  void Warn(const char* format, ...) const V_PRINTF(2, 3);  // warns once, with the element's file and line

private:
  // Returns how many numbers were read: one of the given counts, or 0.
  size_t ReadNumbers(const char* name, std::span<float> numbers, size_t otherCount, const char* expected) const;

  const TiXmlElement* m_Element;
};

// Loads an interface file and returns its root element, or null after a warning.
TiXmlElement* LoadGuiFile(TiXmlDocument& document, const char* fileName);

// The names of the sub-elements that override single states, in the order of VControlState.
inline constexpr const char* kStateElementNames[] = {"normal", "disabled", "mouseover", "selected"};
