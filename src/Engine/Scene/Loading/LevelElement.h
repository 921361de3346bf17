#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <functional>
#include <vector>

class TiXmlAttribute;
class TiXmlElement;

// Warns with a prefix such as "VSceneLoader: Museum/yard.zone:17: ". The text should say what is wrong and what happens
// instead.
void WarnAboutLevel(const VString& fileName, int line, const char* format, ...) V_PRINTF(3, 4);

// Parses text such as "1.5/2/-3" into count finite numbers. Returns false and leaves the numbers unchanged for any
// other text.
bool ReadLevelNumbers(std::string_view text, float* numbers, int count);

// An XML element of a level file. Read leaves the variable unchanged if the attribute is missing or invalid, and warns
// if it is invalid.
class VLevelElement
{
public:
  // Opens the file and passes its root element to the function. Warns and returns false if the file is missing or
  // damaged, or has another root or an unknown version.
  static bool ReadFile(const char* fileName, std::string_view rootName,
                       const std::function<void(VLevelElement& root)>& read);

  VLevelElement(const VString& fileName, const TiXmlElement& element);
  VLevelElement(const VLevelElement&) = delete;
  VLevelElement& operator=(const VLevelElement&) = delete;

  const VString& GetFileName() const { return m_FileName; }
  int GetLine() const;
  const char* GetName() const;
  bool Is(std::string_view name) const { return name == GetName(); }

  // These functions return true if the attribute is present and valid.
  bool Read(const char* attribute, VString& value);
  bool Read(const char* attribute, bool& value);  // "0", "1", "FALSE", "TRUE"
  bool Read(const char* attribute, int& value);
  bool Read(const char* attribute, int64_t& value);
  bool Read(const char* attribute, float& value);
  bool Read(const char* attribute, hkvVec3& value);    // "x/y/z"
  bool Read(const char* attribute, hkvMat3& value);    // nine numbers of a rotation, column by column
  bool Read(const char* attribute, VColorRef& value);  // "red/green/blue", 0 to 255
  template <typename Value>
  bool Require(const char* attribute, Value& value)  // also warns if the attribute is missing or empty
  {
    return HasText(attribute) && Read(attribute, value);
  }

  // These functions handle the attributes that have not been read: ReadRest passes them to the function, and
  // WarnAboutRest warns about each.
  void ReadRest(const std::function<void(const char* name, const char* value)>& read);
  void WarnAboutRest();

  void ForEachChild(const std::function<void(VLevelElement& child)>& read) const;
  void Warn(const char* format, ...) const V_PRINTF(2, 3);
  void WarnAboutName() const;  // reports this element as unexpected

private:
  const char* Take(const char* attribute);
  bool HasText(const char* attribute) const;
  template <typename Value, typename Reader>
  bool ReadWith(const char* attribute, Value& value, Reader read);

  const VString& m_FileName;
  const TiXmlElement& m_Element;
  std::vector<const TiXmlAttribute*> m_Unread;
};
