#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <functional>
#include <vector>

class TiXmlAttribute;
class TiXmlElement;

// Says "VSceneLoader: Museum/yard.zone:17: " and then what is wrong and what happens instead.
void WarnAboutLevel(const VString& fileName, int line, const char* format, ...) V_PRINTF(3, 4);

// "1.5/2/-3" into as many finite numbers. False, untouched, for any other text.
bool ReadLevelNumbers(std::string_view text, float* numbers, int count);

// An element of a level's file. What Read finds goes into the variable, which keeps its value when the attribute is
// missing, or is bad and costs a warning.
class VLevelElement
{
public:
  // Opens the file and hands on its outermost element. False after a warning: there is no such file, it is damaged, has
  // another outermost element, or is of a version that isn't known.
  static bool ReadFile(const char* fileName, std::string_view rootName,
                       const std::function<void(VLevelElement& root)>& read);

  VLevelElement(const VString& fileName, const TiXmlElement& element);
  VLevelElement(const VLevelElement&) = delete;
  VLevelElement& operator=(const VLevelElement&) = delete;

  const VString& GetFileName() const { return m_FileName; }
  int GetLine() const;
  const char* GetName() const;
  bool Is(std::string_view name) const { return name == GetName(); }

  // True when the attribute is there and good.
  bool Read(const char* attribute, VString& value);
  bool Read(const char* attribute, bool& value);  // "0", "1", "FALSE", "TRUE"
  bool Read(const char* attribute, int& value);
  bool Read(const char* attribute, int64_t& value);
  bool Read(const char* attribute, float& value);
  bool Read(const char* attribute, hkvVec3& value);    // "x/y/z"
  bool Read(const char* attribute, hkvMat3& value);    // nine numbers of a rotation, column by column
  bool Read(const char* attribute, VColorRef& value);  // "red/green/blue", 0 to 255
  template <typename Value>
  bool Require(const char* attribute, Value& value)  // warns when it is missing or empty, too
  {
    return HasText(attribute) && Read(attribute, value);
  }

  // Attributes that nobody has read: to a function, or into a warning each.
  void ReadRest(const std::function<void(const char* name, const char* value)>& read);
  void WarnAboutRest();

  void ForEachChild(const std::function<void(VLevelElement& child)>& read) const;
  void Warn(const char* format, ...) const V_PRINTF(2, 3);
  void WarnAboutName() const;  // an element that doesn't belong here

private:
  const char* Take(const char* attribute);
  bool HasText(const char* attribute) const;
  template <typename Value, typename Reader>
  bool ReadWith(const char* attribute, Value& value, Reader read);

  const VString& m_FileName;
  const TiXmlElement& m_Element;
  std::vector<const TiXmlAttribute*> m_Unread;
};
