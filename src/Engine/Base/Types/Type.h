#pragma once

#include "Engine/Base/Ref.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

class VARIABLE_LIST;
class VArchive;
class VModule;
class VTypedObject;
class VisVariable_cl;

// Run-time type record of a class: its name, factory function and base. Records are constant-initialised, so static
// initialisers may use them in any order. They never change once main has begun.
class VType
{
public:
  using CreateFunction = VTypedObject* (*)();

  constexpr VType(const char* className, CreateFunction create, VType* base, VModule* module)
      : m_ClassName(className),
        m_Create(create),
        m_Base(base),
        m_Module(module)
  {}
  ~VType();  // frees the variable list

  const char* GetClassName() const { return m_ClassName; }
  const VType* GetBase() const { return m_Base; }
  VModule* GetModule() const { return m_Module; }
  bool IsDerivedFrom(const VType& other) const;  // true for the type itself

  bool IsAbstract() const { return m_Create == nullptr; }
  VTypedObject* CreateInstance() const;  // null for abstract classes; the caller must call Initialize

  VARIABLE_LIST* GetVariables() const;  // the class's own list, or that of the nearest base that has one; may be null
  void SetVariables(VARIABLE_LIST* list) { m_Variables = list; }
  bool HasOwnVariables() const { return m_Variables != nullptr; }

private:
  friend class VModule;

  const char* m_ClassName;
  CreateFunction m_Create;
  VType* m_Base;
  VModule* m_Module;
  VARIABLE_LIST* m_Variables = nullptr;
  VType* m_Next = nullptr;  // next in the module's list
};

// A list of type records, in the order in which they were linked.
class VModule
{
public:
  constexpr explicit VModule(const char* name) : m_Name(name) {}

  const char* GetName() const { return m_Name; }
  void Link(VType& type);
  VType* FindType(std::string_view className) const;  // case-sensitive
  template <typename Visitor>
  void ForEachType(Visitor visit) const
  {
    for (VType* type = m_First; type; type = type->m_Next)
      visit(*type);
  }

private:
  friend class VModuleCleanup;

  const char* m_Name;
  VType* m_First = nullptr;
  VType* m_Last = nullptr;
};

// Clears a module's list when the process exits normally.
class VModuleCleanup
{
public:
  explicit VModuleCleanup(VModule& module) : m_Module(module) {}
  ~VModuleCleanup();

private:
  VModule& m_Module;
};

namespace Vision
{
extern VModule EngineModule;  // the engine's own classes
VModule* GetEngineModule();
void RegisterModule(VModule* module);
void UnregisterModule(VModule* module);
VType* FindType(std::string_view className);  // searches the engine's and all registered modules; null if not found
VTypedObject* CreateInstance(std::string_view className);  // null when there is no such class or it is abstract
}

// Base of all classes with a type record. Reference-counted: hold a VSmartPtr to keep an object beyond a call.
class VTypedObject : public VRefTarget
{
public:
  static VType s_Type;
  virtual VType* GetTypeId() const = 0;
  bool IsOfType(const VType& type) const { return GetTypeId()->IsDerivedFrom(type); }

  // Sets a variable from text, then calls OnVariableValueChanged. Returns false if the name is unknown.
  virtual bool SetVariable(const char* name, const char* text);
  virtual void OnVariableValueChanged(VisVariable_cl* variable, const char* text);
  VisVariable_cl* GetVariable(const char* name) const;  // null if there is none

  virtual void Serialize(VArchive& archive);           // the object's own fields, after those of its base
  virtual void SerializeWithParts(VArchive& archive);  // Serialize, followed by the objects that it owns
  virtual int64_t GetUniqueID() const { return 0; }    // identifies the object across files; 0 if it has no ID
  virtual void DisposeObject() {}  // removes it from the world; it is deleted with its last reference

  void Release() const  // main thread only, unlike VRefTarget::Release
  {
    if (GetRefCount() == 2)
      OnOneReferenceLeaves();
    VRefTarget::Release();
  }

protected:
  virtual void OnOneReferenceLeaves() const {}  // called when a release leaves exactly one reference
};

void ApplyVariableDefaults(VTypedObject& object);  // sets every variable to its default

// Returns the object as the given class, or null. Use it instead of dynamic_cast.
template <typename T>
T* VCast(VTypedObject* object)
{
  return object && object->IsOfType(T::s_Type) ? static_cast<T*>(object) : nullptr;
}
template <typename T>
const T* VCast(const VTypedObject* object)
{
  return object && object->IsOfType(T::s_Type) ? static_cast<const T*>(object) : nullptr;
}

// Links a type record into its module during static initialisation.
struct VTypeRegistration
{
  explicit VTypeRegistration(VType& type) { type.GetModule()->Link(type); }
};

// Declares a class that can be created by name, in a module such as Vision::EngineModule:
//
//   class VaelDoor : public VaelBaseEntity
//   {
//     V_DECLARE_CLASS
//     ...
//   };
//
//   V_DEFINE_CLASS(VaelDoor, VaelBaseEntity, GameModule);  // in the source file
#define V_DECLARE_CLASS             \
public:                             \
  static VType s_Type;              \
  VType* GetTypeId() const override \
  {                                 \
    return &s_Type;                 \
  }                                 \
                                    \
private:

#define V_REGISTER_CLASS(Class) static const VTypeRegistration g_Registration##Class(Class::s_Type)

#define V_DEFINE_CLASS(Class, Base, module)                                         \
  constinit VType Class::s_Type(                                                    \
      #Class, []() -> VTypedObject* { return new Class; }, &Base::s_Type, &module); \
  V_REGISTER_CLASS(Class)

#define V_DEFINE_ABSTRACT_CLASS(Class, Base, module)                      \
  constinit VType Class::s_Type(#Class, nullptr, &Base::s_Type, &module); \
  V_REGISTER_CLASS(Class)
