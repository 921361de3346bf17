#pragma once

#include "Engine/Base/Type.h"
#include "Engine/Base/VString.h"

#include <memory>
#include <vector>

// What a variable is, with the numbers that level data and listings use.
enum VisVariableType
{
  VULPTYPE_INT = 0,
  VULPTYPE_UINT = 1,
  VULPTYPE_FLOAT = 2,
  VULPTYPE_DOUBLE = 3,
  VULPTYPE_ENUM = 4,  // int32 member: index into the value list
  VULPTYPE_BOOL = 5,  // int32 member: 0 or 1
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
  VULPTYPE_FLOAT_COLOR4 = 131,
  VULPTYPE_BYTE_COLOR4 = 132,  // VColorRef
  VULPTYPE_CUBEMAP_ENTITY_KEY = 133,
  VULPTYPE_TEXTURE_FORMAT_STRING = 134,
  VULPTYPE_TEXTURE_FILE = 135,
  VULPTYPE_SWITCH = 136,
  VULPTYPE_UNKNOWN = -1,
};

const char* GetVariableTypeName(VisVariableType type);  // "INT", "ENTITY_KEY", ...; "UNKNOWN" for other numbers

// Gives the address of a variable's member in an object: VMember<&VaelDoor::m_OpenTime>.
using VMemberAccess = void* (*)(VTypedObject& object);

template <typename Class, typename Member>
Class VMemberClass(Member Class::*);

template <auto Member>
void* VMember(VTypedObject& object)
{
  using Class = decltype(VMemberClass(Member));
  return &(static_cast<Class&>(object).*Member);
}

// One editable property of a class.
class VisVariable_cl
{
public:
  // The category given to variables that are made from now on; may be null. Builders run one after the other.
  static const char* s_szActiveCategory;

  // A variable without member reaches its object through OnVariableValueChanged alone. The values of an ENUM stand
  // in the hints, split at "," when there is one, else at "/".
  static VisVariable_cl* NewVariable(const char* name, const char* helpText, VisVariableType type, VMemberAccess member,
                                     const char* defaultText, int size = 0, const char* hints = "");
  static void DeleteVariable(VisVariable_cl* variable);

  const char* GetName() const { return m_Name; }
  const char* GetHelpText() const { return m_HelpText; }
  const char* GetCategory() const { return m_Category; }  // null without one
  const char* GetDefaultText() const { return m_DefaultText; }
  const char* GetHints() const { return m_Hints; }
  VisVariableType GetType() const { return m_Type; }
  bool HasMember() const { return m_Member != nullptr; }

  // The value as text, cut at the size and always terminated. Without member: the empty text.
  void GetValue(VTypedObject& object, char* buffer, size_t size) const;
  VString GetValue(VTypedObject& object) const;
  void SetFromText(VTypedObject& object, const char* text) const;  // the member only; a text that fits nothing keeps it
  void SetValueDirect(VTypedObject& object, const void* value, bool notify);  // the value is of the member's type

private:
  VisVariable_cl() = default;

  const char* m_Name = "";
  const char* m_HelpText = "";
  const char* m_Category = nullptr;
  const char* m_DefaultText = "";
  const char* m_Hints = "";
  VisVariableType m_Type = VULPTYPE_UNKNOWN;
  VMemberAccess m_Member = nullptr;
  int m_Size = 0;
};

// The variables of a class, those of its base first.
class VARIABLE_LIST
{
public:
  VARIABLE_LIST(const char* description, int flags, const char* modelText)
      : m_Description(description),
        m_Flags(flags),
        m_ModelText(modelText)
  {}
  ~VARIABLE_LIST();

  void Add(VisVariable_cl* variable) { m_Variables.push_back(variable); }  // takes it over
  int GetCount() const { return static_cast<int>(m_Variables.size()); }
  VisVariable_cl* Get(int index) const { return m_Variables[static_cast<size_t>(index)]; }
  VisVariable_cl* Find(std::string_view name) const;  // exact; or null

  const char* GetDescription() const { return m_Description; }
  int GetFlags() const { return m_Flags; }
  const char* GetModelText() const { return m_ModelText; }

private:
  const char* m_Description;
  int m_Flags;
  const char* m_ModelText;
  std::vector<VisVariable_cl*> m_Variables;
};

// Gives a record its list, once: V_REGISTER_VARIABLES(VaelDoor, "Door", 0, "", VaelDoor::VaelDoor_BuildVarList).
struct VVariableRegistration
{
  VVariableRegistration(VType& type, const char* description, int flags, const char* modelText,
                        void (*build)(VARIABLE_LIST& list));
};

#define V_REGISTER_VARIABLES(Class, description, flags, modelText, build) \
  static const VVariableRegistration g_Variables##Class(Class::s_Type, description, flags, modelText, build)
