#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"

#include <type_traits>
#include <vector>

struct VColorRef;
struct hkvVec2;
struct hkvVec3;
struct hkvVec4;

// The type of a variable. The numbers appear in level data and listings.
enum VisVariableType
{
  VULPTYPE_INT = 0,
  VULPTYPE_UINT = 1,
  VULPTYPE_FLOAT = 2,
  VULPTYPE_DOUBLE = 3,
  VULPTYPE_ENUM = 4,  // index into the value list, a member of 4 bytes
  VULPTYPE_BOOL = 5,  // a bool, or an int32 of 0 or 1
  VULPTYPE_VECTOR_INT = 6,
  VULPTYPE_VECTOR_FLOAT = 7,
  VULPTYPE_VECTOR_DOUBLE = 8,
  VULPTYPE_STRING = 9,    // char buffer of the variable's size, or no member
  VULPTYPE_PSTRING = 10,  // owned C text (allocated with new[]), with the variable's size as limit
  VULPTYPE_MODEL = 11,    // VString: a model file's name
  VULPTYPE_VSTRING = 12,
  VULPTYPE_ENTITY_KEY = 64,  // this and the keys below: VString
  VULPTYPE_PRIMITIVE_KEY = 65,
  VULPTYPE_EVENTAREA_KEY = 66,
  VULPTYPE_VERTEX_KEY = 67,
  VULPTYPE_LIGHTSOURCE_KEY = 68,
  VULPTYPE_WORLDANIMATION_KEY = 69,
  VULPTYPE_PATH_KEY = 70,
  VULPTYPE_REFERENCED_OBJECT = 71,
  VULPTYPE_FLOAT_VECTOR4 = 128,
  VULPTYPE_FLOAT_VECTOR2 = 129,
  VULPTYPE_FLOAT_MATRIX16 = 130,
  VULPTYPE_FLOAT_COLOR4 = 131,  // red, green, blue, alpha, 0 to 1
  VULPTYPE_BYTE_COLOR4 = 132,   // VColorRef
  VULPTYPE_CUBEMAP_ENTITY_KEY = 133,
  VULPTYPE_TEXTURE_FORMAT_STRING = 134,
  VULPTYPE_TEXTURE_FILE = 135,
  VULPTYPE_SWITCH = 136,
  VULPTYPE_UNKNOWN = -1,
};

const char* GetVariableTypeName(VisVariableType type);  // "INT", "ENTITY_KEY", ...; "UNKNOWN" for other numbers

// Returns the address of a variable's member in an object.
using VMemberAccess = void* (*)(VTypedObject& object);

template <typename>
struct VMemberPointer;
template <typename OwnerClass, typename MemberType>
struct VMemberPointer<MemberType OwnerClass::*>
{
  using Owner = OwnerClass;
  using Type = MemberType;
};

// The variable type deduced from a member's C++ type.
template <typename Member>
constexpr VisVariableType VVariableTypeOf = std::is_enum_v<Member> ? VULPTYPE_ENUM : VULPTYPE_UNKNOWN;
template <>
inline constexpr VisVariableType VVariableTypeOf<int32_t> = VULPTYPE_INT;
template <>
inline constexpr VisVariableType VVariableTypeOf<uint32_t> = VULPTYPE_UINT;
template <>
inline constexpr VisVariableType VVariableTypeOf<float> = VULPTYPE_FLOAT;
template <>
inline constexpr VisVariableType VVariableTypeOf<double> = VULPTYPE_DOUBLE;
template <>
inline constexpr VisVariableType VVariableTypeOf<bool> = VULPTYPE_BOOL;
template <>
inline constexpr VisVariableType VVariableTypeOf<VString> = VULPTYPE_VSTRING;
template <>
inline constexpr VisVariableType VVariableTypeOf<hkvVec2> = VULPTYPE_FLOAT_VECTOR2;
template <>
inline constexpr VisVariableType VVariableTypeOf<hkvVec3> = VULPTYPE_VECTOR_FLOAT;
template <>
inline constexpr VisVariableType VVariableTypeOf<hkvVec4> = VULPTYPE_FLOAT_VECTOR4;
template <>
inline constexpr VisVariableType VVariableTypeOf<VColorRef> = VULPTYPE_BYTE_COLOR4;
template <>
inline constexpr VisVariableType VVariableTypeOf<char*> = VULPTYPE_PSTRING;
template <size_t Size>
constexpr VisVariableType VVariableTypeOf<char[Size]> = VULPTYPE_STRING;

// One editable property of a class.
class VisVariable_cl
{
public:
  // The category of variables created from now on; may be null. Variable lists are never built concurrently.
  static const char* s_szActiveCategory;

  // A variable without a member reaches its object only through OnVariableValueChanged. An ENUM lists its values in the
  // hints, separated by "," or, if there is no comma, by "/". The size is that of a BOOL or of a string buffer. The
  // strings are not copied.
  static VisVariable_cl* NewVariable(const char* name, const char* helpText, VisVariableType type, VMemberAccess member,
                                     const char* defaultText, int size = 0, const char* hints = "");
  static void DeleteVariable(VisVariable_cl* variable);

  const char* GetName() const { return m_Name; }
  const char* GetHelpText() const { return m_HelpText; }
  const char* GetCategory() const { return m_Category; }  // null if it has none
  const char* GetDefaultText() const { return m_DefaultText; }
  const char* GetHints() const { return m_Hints; }
  VisVariableType GetType() const { return m_Type; }
  bool HasMember() const { return m_Member != nullptr; }

  // Returns the value as text, truncated to the size and always terminated. A variable without a member gives "".
  void GetValue(VTypedObject& object, char* buffer, size_t size) const;
  VString GetValue(VTypedObject& object) const;
  bool Accepts(const char* text) const;  // whether the text parses as the variable's type
  // Sets only the member; invalid text leaves it unchanged.
  void SetFromText(VTypedObject& object, const char* text) const;
  void SetValueDirect(VTypedObject& object, const void* value, bool notify);  // the value is of the member's type

private:
  VisVariable_cl() = default;
  VString GetText(const void* member) const;

  const char* m_Name = "";
  const char* m_HelpText = "";
  const char* m_Category = nullptr;
  const char* m_DefaultText = "";
  const char* m_Hints = "";
  VisVariableType m_Type = VULPTYPE_UNKNOWN;
  VMemberAccess m_Member = nullptr;
  int m_Size = 0;
};

// The variables of a class, those of its base first. Builders are static functions that call their base's:
//
//   void VaelDoor::VaelDoor_BuildVarList(VARIABLE_LIST& list)
//   {
//     VaelBaseEntity_BuildVarList(list);
//     list.Add<&VaelDoor::m_OpenTime>("OpenTime", "1", "Seconds from closed to open");
//     list.Add<&VaelDoor::m_Kind>("DoorType", "Slide", "How it moves", "Slide/Rotate");
//     list.AddWithoutMember("MoveCurve", "", "Progress over time", "Curve");
//   }
class VARIABLE_LIST
{
public:
  VARIABLE_LIST(const char* description, int flags, const char* modelText)
      : m_Description(description),
        m_Flags(flags),
        m_ModelText(modelText)
  {}
  ~VARIABLE_LIST();
  VARIABLE_LIST(const VARIABLE_LIST&) = delete;
  VARIABLE_LIST& operator=(const VARIABLE_LIST&) = delete;

  // Pass Type for members whose variable type can't be deduced, such as model names.
  template <auto Member, VisVariableType Type = VVariableTypeOf<typename VMemberPointer<decltype(Member)>::Type>>
  void Add(const char* name, const char* defaultText, const char* helpText = "", const char* hints = "")
  {
    using Pointer = VMemberPointer<decltype(Member)>;
    static_assert(Type != VULPTYPE_UNKNOWN, "name the variable's type as second template argument");
    static_assert(Type != VULPTYPE_ENUM || sizeof(typename Pointer::Type) == sizeof(int32_t));
    const VMemberAccess access = [](VTypedObject& object) -> void* {
      return &(static_cast<typename Pointer::Owner&>(object).*Member);
    };
    constexpr int kSize = Type == VULPTYPE_PSTRING ? 0 : int{sizeof(typename Pointer::Type)};
    Add(VisVariable_cl::NewVariable(name, helpText, Type, access, defaultText, kSize, hints));
  }
  void AddWithoutMember(const char* name, const char* defaultText, const char* helpText = "", const char* hints = "",
                        VisVariableType type = VULPTYPE_STRING)
  {
    Add(VisVariable_cl::NewVariable(name, helpText, type, nullptr, defaultText, 0, hints));
  }
  void Add(VisVariable_cl* variable) { m_Variables.push_back(variable); }  // takes ownership

  int GetCount() const { return static_cast<int>(m_Variables.size()); }
  VisVariable_cl* Get(int index) const { return m_Variables[static_cast<size_t>(index)]; }
  VisVariable_cl* Find(std::string_view name) const;  // case-sensitive; null if not found

  const char* GetDescription() const { return m_Description; }
  int GetFlags() const { return m_Flags; }

private:
  const char* m_Description;
  int m_Flags;
  const char* m_ModelText;
  std::vector<VisVariable_cl*> m_Variables;
};

// Attaches a variable list to a type record that has none. The flags and the model text are stored but unused.
struct VVariableRegistration
{
  VVariableRegistration(VType& type, void (*build)(VARIABLE_LIST& list), const char* description, int flags = 0,
                        const char* modelText = "");
};

// V_REGISTER_VARIABLES(VaelDoor, VaelDoor_BuildVarList, "Door"); a class without variables of its own names the
// builder of its base.
#define V_REGISTER_VARIABLES(Class, build, ...) \
  static const VVariableRegistration g_Variables##Class(Class::s_Type, Class::build, __VA_ARGS__)
