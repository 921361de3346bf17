/*
 * Converts the members of objects to text and back, driven by a table that maps each variable type
 * to a storage layout and a number count. GetText and SetFromText look up the layout and pass the
 * member's address to the matching helper, while Accepts checks a text without touching an object.
 * Setting is lenient and does not call Accepts, so a caller that wants strict input must ask
 * first. The variables are built once per class by VVariableRegistration, which hands the finished
 * list to the type record.
 */
#include "Engine/Base/Types/Variables.h"

#include "Engine/Base/Math/Color.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <optional>
#include <utility>

// NewVariable copies this into each variable, so a category must be set before the variables that
// belong to it are created.
constinit const char* VisVariable_cl::s_szActiveCategory = nullptr;

// How a value lies in memory. Many variable types share one layout, so the conversions switch over
// this instead of the type.
enum class Storage
{
  Unknown,
  Int,
  Uint,
  Float,
  Double,
  // An int32 index into the value list that the variable keeps in its hints.
  Enum,
  // A bool or an int32, told apart by the variable's size.
  Bool,
  // A char array inside the object; the variable's size is its capacity, terminator included.
  Buffer,
  // A char pointer to text allocated with new[], which is replaced on each change.
  OwnedText,
  Text,
  FloatColor,
  ByteColor
};

struct VariableKind
{
  VisVariableType type;
  const char* name;
  Storage storage;
  int count = 1;  // how many numbers the value consists of
};

// UNKNOWN must stay last, because GetKind falls back to the final entry for a type that is not
// listed.
static constexpr VariableKind kKinds[] = {
    {VULPTYPE_INT, "INT", Storage::Int},
    {VULPTYPE_UINT, "UINT", Storage::Uint},
    {VULPTYPE_FLOAT, "FLOAT", Storage::Float},
    {VULPTYPE_DOUBLE, "DOUBLE", Storage::Double},
    {VULPTYPE_ENUM, "ENUM", Storage::Enum},
    {VULPTYPE_BOOL, "BOOL", Storage::Bool},
    {VULPTYPE_VECTOR_INT, "VECTOR_INT", Storage::Int, 3},
    {VULPTYPE_VECTOR_FLOAT, "VECTOR_FLOAT", Storage::Float, 3},
    {VULPTYPE_VECTOR_DOUBLE, "VECTOR_DOUBLE", Storage::Double, 3},
    {VULPTYPE_STRING, "STRING", Storage::Buffer},
    {VULPTYPE_PSTRING, "PSTRING", Storage::OwnedText},
    {VULPTYPE_MODEL, "MODEL", Storage::Text},
    {VULPTYPE_VSTRING, "VSTRING", Storage::Text},
    {VULPTYPE_ENTITY_KEY, "ENTITY_KEY", Storage::Text},
    {VULPTYPE_PRIMITIVE_KEY, "PRIMITIVE_KEY", Storage::Text},
    {VULPTYPE_EVENTAREA_KEY, "EVENTAREA_KEY", Storage::Text},
    {VULPTYPE_VERTEX_KEY, "VERTEX_KEY", Storage::Text},
    {VULPTYPE_LIGHTSOURCE_KEY, "LIGHTSOURCE_KEY", Storage::Text},
    {VULPTYPE_WORLDANIMATION_KEY, "WORLDANIMATION_KEY", Storage::Text},
    {VULPTYPE_PATH_KEY, "PATH_KEY", Storage::Text},
    {VULPTYPE_REFERENCED_OBJECT, "REFERENCED_OBJECT", Storage::Text},
    {VULPTYPE_FLOAT_VECTOR4, "FLOAT_VECTOR4", Storage::Float, 4},
    {VULPTYPE_FLOAT_VECTOR2, "FLOAT_VECTOR2", Storage::Float, 2},
    {VULPTYPE_FLOAT_MATRIX16, "FLOAT_MATRIX16", Storage::Float, 16},
    {VULPTYPE_FLOAT_COLOR4, "FLOAT_COLOR4", Storage::FloatColor},
    {VULPTYPE_BYTE_COLOR4, "BYTE_COLOR4", Storage::ByteColor},
    {VULPTYPE_CUBEMAP_ENTITY_KEY, "CUBEMAP_ENTITY_KEY", Storage::Text},
    {VULPTYPE_TEXTURE_FORMAT_STRING, "TEXTURE_FORMAT_STRING", Storage::Text},
    {VULPTYPE_TEXTURE_FILE, "TEXTURE_FILE", Storage::Text},
    {VULPTYPE_SWITCH, "SWITCH", Storage::Text},
    {VULPTYPE_UNKNOWN, "UNKNOWN", Storage::Unknown},
};

static const VariableKind& GetKind(VisVariableType type)
{
  const auto kind = std::ranges::find(kKinds, type, &VariableKind::type);
  return kind == std::end(kKinds) ? std::end(kKinds)[-1] : *kind;
}

const char* GetVariableTypeName(VisVariableType type)
{
  return GetKind(type).name;
}

// Numbers

static void ReadNumber(const char* text, int32_t& number)
{
  // Parsed in 64 bits and then clamped, so "3000000000" becomes 2147483647 instead of wrapping to
  // a negative number.
  constexpr long long kMin = std::numeric_limits<int32_t>::min();
  constexpr long long kMax = std::numeric_limits<int32_t>::max();
  number = static_cast<int32_t>(std::clamp(std::strtoll(text, nullptr, 10), kMin, kMax));
}

static void ReadNumber(const char* text, uint32_t& number)
{
  // Parsing as signed 64-bit covers the whole unsigned range, and the cast keeps the low 32 bits:
  // "-1" becomes 4294967295.
  number = static_cast<uint32_t>(std::strtoll(text, nullptr, 10));
}

static void ReadNumber(const char* text, float& number)
{
  number = std::strtof(text, nullptr);
}

static void ReadNumber(const char* text, double& number)
{
  number = std::strtod(text, nullptr);
}

// Reads numbers separated by "/" or ",". Numbers that the text lacks are left unchanged.
template <typename Number>
static void ReadNumbers(const char* text, Number* numbers, int count)
{
  // Null or empty text ends the loop at once. An empty entry still counts and reads as 0, so
  // "1//3" gives 1, 0, 3.
  for (int i = 0; i < count && text && *text; ++i)
  {
    ReadNumber(text, numbers[i]);
    // Searching for the separator also skips whatever follows the number, such as the "f" of
    // "0.5f".
    text = std::strpbrk(text, "/,");
    // Steps past the separator, or adds 0 when there was none and the pointer is null.
    text += text != nullptr;
  }
}

// Returns whether the text is a list of at most count numbers and nothing else.
static bool AreNumbers(const char* text, int count, bool areWhole)
{
  // Returns the end of the number, or the start if there is none. Infinities and NaN count as
  // none, and so does "1e50", which overflows a float.
  const auto skipNumber = [areWhole](const char* start) -> const char* {
    char* end = nullptr;
    if (areWhole)
      std::strtoll(start, &end, 10);
    else if (!std::isfinite(std::strtof(start, &end)))
      return start;
    return end != start && !areWhole && *end == 'f' ? end + 1 : end;  // accepts "0.5f"
  };
  for (int i = 0; *text; ++i)
  {
    const char* end = skipNumber(text);
    // Text is left here, so reaching the count means that there are too many numbers.
    if (end == text || i == count)
      return false;
    end += std::strspn(end, " \t");
    if (*end != '/' && *end != ',')
      return *end == '\0';
    text = end + 1;
  }
  // Reached by empty text and after a trailing separator, so both "" and "1/2/" are accepted.
  return true;
}

template <typename Number>
static void SetNumbers(const char* text, void* member, int count)
{
  Number* numbers = static_cast<Number*>(member);
  // ReadNumbers leaves missing numbers alone, so clearing first makes them 0 instead of the old
  // values: "1/2" sets a vector of three to 1, 2, 0.
  std::fill_n(numbers, count, Number(0));
  ReadNumbers(text, numbers, count);
}

static VString WriteNumber(std::integral auto number)
{
  return VString(std::to_string(number));
}

// Writes the shortest text without an exponent that reads back as the same number.
static VString WriteNumber(std::floating_point auto number)
{
  char text[350];  // the longest double has 344 characters
  const std::to_chars_result end = std::to_chars(text, std::end(text), number, std::chars_format::fixed);
  return VString(std::string_view(text, end.ptr));
}

// Needs a count of at least 1. Joins with "/", which ReadNumbers takes as a separator: 1, 2.5, 0
// becomes "1/2.5/0".
template <typename Number>
static VString GetNumbers(const void* member, int count)
{
  const Number* numbers = static_cast<const Number*>(member);
  VString text = WriteNumber(numbers[0]);
  for (int i = 1; i < count; ++i)
  {
    text += '/';
    text += WriteNumber(numbers[i]);
  }
  return text;
}

// Colours

static void SetFloatColor(const char* text, void* member)
{
  // Missing colour components are 0 but a missing alpha is opaque: "1/0.5" gives 1, 0.5, 0, 1.
  float components[4] = {0.0f, 0.0f, 0.0f, 1.0f};
  ReadNumbers(text, components, 4);
  std::memcpy(member, components, sizeof components);
}

static bool AreBytes(const char* text)
{
  // Components that the text lacks stay 0 and so pass the range test.
  float components[4] = {};
  ReadNumbers(text, components, 4);
  return std::ranges::all_of(components, [](float component) { return component >= 0.0f && component <= 255.0f; });
}

static void SetByteColor(const char* text, void* member)
{
  // As for float colours, alpha defaults to opaque. Values are clamped afterwards: "300/-5" gives
  // 255, 0, 0, 255.
  int32_t components[4] = {0, 0, 0, 255};
  ReadNumbers(text, components, 4);
  for (int32_t& component : components)
    component = std::clamp(component, 0, 255);
  *static_cast<VColorRef*>(member) = VColorRef(components[0], components[1], components[2], components[3]);
}

static VString GetByteColor(const void* member)
{
  const VColorRef color = *static_cast<const VColorRef*>(member);
  const int components[4] = {color.r, color.g, color.b, color.a};
  return GetNumbers<int>(components, 4);
}

// Value lists

static std::vector<std::string_view> SplitValueList(std::string_view list)
{
  // A single comma makes the comma the only separator, so names may then contain slashes:
  // "On/Off,Auto" has two values, "On/Off" and "Auto". The views point into the given list, which
  // must outlive them. An empty list yields one empty value.
  const char separator = list.find(',') != list.npos ? ',' : '/';
  std::vector<std::string_view> values;
  for (size_t end = list.find(separator); end != list.npos; end = list.find(separator))
  {
    values.push_back(list.substr(0, end));
    list.remove_prefix(end + 1);
  }
  values.push_back(list);
  return values;
}

static std::string_view Trim(std::string_view text)
{
  const size_t first = text.find_first_not_of(" \t\r\n");
  const size_t last = text.find_last_not_of(" \t\r\n");
  return first == text.npos ? std::string_view() : text.substr(first, last - first + 1);
}

// Returns the index of an enum value, or -1. The text may be the exact name, the name in other letter case or with
// surrounding blanks, or the index in digits.
static int FindEnumValue(const char* list, std::string_view text)
{
  // The exact match comes first so that names differing only in case stay distinct. Names also go
  // before indices: in the list "2,1,0" the text "2" means index 0.
  const std::vector<std::string_view> values = SplitValueList(list);
  auto value = std::ranges::find(values, text);
  if (value == values.end())
    value =
        std::ranges::find_if(values, [&](std::string_view name) { return CompareNoCase(Trim(name), Trim(text)) == 0; });
  if (value != values.end())
    return static_cast<int>(value - values.begin());

  const std::string_view digits = Trim(text);
  size_t index = 0;
  const std::from_chars_result end = std::from_chars(digits.data(), digits.data() + digits.size(), index);
  // The digits must fill the whole text and lie within the list. With three values, " 2 " gives 2,
  // while "3", "2x" and "-1" give -1.
  const bool isIndex = end.ec == std::errc() && end.ptr == digits.data() + digits.size() && index < values.size();
  return isIndex ? static_cast<int>(index) : -1;
}

static VString GetEnumName(const char* list, int32_t index)
{
  const std::vector<std::string_view> values = SplitValueList(list);
  const bool isKnown = index >= 0 && static_cast<size_t>(index) < values.size();
  // The name keeps any blanks around it in the list, which FindEnumValue matches exactly. An index
  // outside the list is written as its number.
  return isKnown ? VString(values[static_cast<size_t>(index)]) : WriteNumber(index);
}

static void SetEnum(const char* list, const char* text, void* member)
{
  const int32_t index = FindEnumValue(list, text);
  // An unknown name leaves the member as it was.
  if (index >= 0)
    std::memcpy(member, &index, sizeof index);
}

// Switches

static void StoreBool(bool value, void* member, int size)
{
  // Writing four bytes into a one-byte bool would overwrite its neighbours, so the size must match
  // the member's declaration.
  if (size == sizeof(bool))
    *static_cast<bool*>(member) = value;
  else
    *static_cast<int32_t*>(member) = value;
}

// Blanks are not trimmed, so "1 " is neither true nor false and yields no value.
static std::optional<bool> ReadBool(std::string_view text)
{
  if (text == "1" || CompareNoCase(text, "TRUE") == 0)
    return true;
  if (text == "0" || CompareNoCase(text, "FALSE") == 0)
    return false;
  return {};
}

static void SetBool(std::string_view text, void* member, int size)
{
  if (const std::optional<bool> value = ReadBool(text))
    StoreBool(*value, member, size);
}

static const char* GetBoolName(const void* member, int size)
{
  // Any nonzero int32 counts as true, so a 5 is written as "TRUE" and reads back as 1.
  const bool value = size == sizeof(bool) ? *static_cast<const bool*>(member) : *static_cast<const int32_t*>(member);
  return value ? "TRUE" : "FALSE";
}

// Texts

static void CopyText(std::string_view text, char* buffer, size_t size)
{
  // Without room for a terminator the buffer is left untouched; size - 1 below would wrap to a
  // huge number.
  if (size == 0)
    return;
  // Longer text is cut to leave room for the terminator: "Door" in 4 bytes becomes "Doo".
  const size_t length = std::min(text.size(), size - 1);
  std::memcpy(buffer, text.data(), length);
  buffer[length] = '\0';
}

static void SetOwnedText(std::string_view text, void* member, int limit)
{
  // The limit counts the terminator, and 0 or less means no limit.
  const size_t size = limit > 0 ? std::min(text.size() + 1, static_cast<size_t>(limit)) : text.size() + 1;
  char* copy = new char[size];
  CopyText(text, copy, size);
  // The old text is freed only after the copy is complete, so the new text may point into it. The
  // member must be null or hold memory from new[].
  delete[] std::exchange(*static_cast<char**>(member), copy);
}

// Variables

VisVariable_cl* VisVariable_cl::NewVariable(const char* name, const char* helpText, VisVariableType type,
                                            VMemberAccess member, const char* defaultText, int size, const char* hints)
{
  VisVariable_cl* variable = new VisVariable_cl;
  variable->m_Name = name;
  variable->m_HelpText = helpText;
  variable->m_Category = s_szActiveCategory;
  variable->m_DefaultText = defaultText;
  variable->m_Hints = hints;
  variable->m_Type = type;
  variable->m_Member = member;
  variable->m_Size = size;
  return variable;
}

void VisVariable_cl::DeleteVariable(VisVariable_cl* variable)
{
  delete variable;
}

// Text that does not fit is truncated as in CopyText.
void VisVariable_cl::GetValue(VTypedObject& object, char* buffer, size_t size) const
{
  CopyText(GetValue(object), buffer, size);
}

VString VisVariable_cl::GetValue(VTypedObject& object) const
{
  return m_Member ? GetText(m_Member(object)) : VString();
}

// Takes the address of a value, not an object, so that SetValueDirect can also convert a value
// held by the caller. The value must have the layout that the variable's type implies.
VString VisVariable_cl::GetText(const void* member) const
{
  const VariableKind& kind = GetKind(m_Type);
  switch (kind.storage)
  {
    case Storage::Int:
      return GetNumbers<int32_t>(member, kind.count);
    case Storage::Uint:
      return GetNumbers<uint32_t>(member, kind.count);
    case Storage::Float:
      return GetNumbers<float>(member, kind.count);
    case Storage::Double:
      return GetNumbers<double>(member, kind.count);
    case Storage::Enum:
      return GetEnumName(m_Hints, *static_cast<const int32_t*>(member));
    case Storage::Bool:
      return GetBoolName(member, m_Size);
    case Storage::Buffer:
      return static_cast<const char*>(member);
    case Storage::OwnedText:
      return *static_cast<char* const*>(member);
    case Storage::Text:
      return *static_cast<const VString*>(member);
    case Storage::FloatColor:
      return GetNumbers<float>(member, 4);
    case Storage::ByteColor:
      return GetByteColor(member);
    case Storage::Unknown:
      break;
  }
  return "";
}

// Numbers and colours treat null text like empty text; enums, switches, buffers and owned texts
// need a real string. The change hook is left to the caller.
void VisVariable_cl::SetFromText(VTypedObject& object, const char* text) const
{
  if (!m_Member)
    return;
  void* member = m_Member(object);
  const VariableKind& kind = GetKind(m_Type);
  switch (kind.storage)
  {
    case Storage::Int:
      return SetNumbers<int32_t>(text, member, kind.count);
    case Storage::Uint:
      return SetNumbers<uint32_t>(text, member, kind.count);
    case Storage::Float:
      return SetNumbers<float>(text, member, kind.count);
    case Storage::Double:
      return SetNumbers<double>(text, member, kind.count);
    case Storage::Enum:
      return SetEnum(m_Hints, text, member);
    case Storage::Bool:
      return SetBool(text, member, m_Size);
    case Storage::Buffer:
      return CopyText(text, static_cast<char*>(member), static_cast<size_t>(m_Size));
    case Storage::OwnedText:
      return SetOwnedText(text, member, m_Size);
    case Storage::Text:
      *static_cast<VString*>(member) = text;
      return;
    case Storage::FloatColor:
      return SetFloatColor(text, member);
    case Storage::ByteColor:
      return SetByteColor(text, member);
    case Storage::Unknown:
      return;
  }
}

// Stricter than SetFromText, which stores 5 for "5abc" where this returns false.
bool VisVariable_cl::Accepts(const char* text) const
{
  const VariableKind& kind = GetKind(m_Type);
  switch (kind.storage)
  {
    case Storage::Int:
    case Storage::Uint:
      return AreNumbers(text, kind.count, true);
    case Storage::Float:
    case Storage::Double:
      return AreNumbers(text, kind.count, false);
    case Storage::Enum:
      return FindEnumValue(m_Hints, text) >= 0;
    case Storage::Bool:
      return ReadBool(text).has_value();
    case Storage::FloatColor:
      return AreNumbers(text, 4, false);
    case Storage::ByteColor:
      return AreNumbers(text, 4, false) && AreBytes(text);
    case Storage::Buffer:
    case Storage::OwnedText:
    case Storage::Text:
    case Storage::Unknown:
      break;
  }
  // Texts are accepted at any length, even if SetFromText will truncate them.
  return true;
}

void VisVariable_cl::SetValueDirect(VTypedObject& object, const void* value, bool notify)
{
  // Going through text reuses the conversions of SetFromText, along with their limits: an enum
  // index outside the list becomes a number that is not accepted, so the member keeps its value.
  // As the text is made first, the value may be the member itself.
  const VString text = GetText(value);
  SetFromText(object, text.AsChar());
  if (notify)
    object.OnVariableValueChanged(this, text.AsChar());
}

// The list owns its variables.
VARIABLE_LIST::~VARIABLE_LIST()
{
  for (VisVariable_cl* variable : m_Variables)
    VisVariable_cl::DeleteVariable(variable);
}

// Case-sensitive; among variables of the same name the first one added to the list is found.
VisVariable_cl* VARIABLE_LIST::Find(std::string_view name) const
{
  const auto variable = std::ranges::find(m_Variables, name, &VisVariable_cl::GetName);
  return variable == m_Variables.end() ? nullptr : *variable;
}

VVariableRegistration::VVariableRegistration(VType& type, void (*build)(VARIABLE_LIST& list), const char* description,
                                             int flags, const char* modelText)
{
  // Only the class's own list counts here, not an inherited one. A second registration for the
  // same type changes nothing.
  if (type.HasOwnVariables())
    return;
  VARIABLE_LIST* list = new VARIABLE_LIST(description, flags, modelText);
  // Keeps the last category of the previously built class from leaking into this one.
  VisVariable_cl::s_szActiveCategory = nullptr;
  build(*list);
  // The type now owns the list and frees it in its destructor. From here on this list hides that
  // of the base, since GetVariables stops at the nearest one.
  type.SetVariables(list);
}
