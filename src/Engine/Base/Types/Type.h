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

// The record of one class: its name, how to make it, its base. Records are constant-initialised, so that static
// initialisers may link and follow them in any order; after main has begun they never change.
class VType
{
public:
  using CreateFunction = VTypedObject* (*)();

  constexpr VType(const char* className, CreateFunction create, size_t size, VType* base, VModule* module)
      : m_ClassName(className),
        m_Create(create),
        m_Size(size),
        m_Base(base),
        m_Module(module)
  {}
  ~VType();  // frees the variable list

  const char* GetClassName() const { return m_ClassName; }
  size_t GetObjectSize() const { return m_Size; }
  int GetFlags() const { return 0; }
  const VType* GetBase() const { return m_Base; }
  VModule* GetModule() const { return m_Module; }
  bool IsDerivedFrom(const VType& other) const;  // true for the type itself

  bool IsAbstract() const { return m_Create == nullptr; }
  VTypedObject* CreateInstance() const;  // null for abstract classes; only constructs, Initialize is the caller's

  VARIABLE_LIST* GetVariables() const;  // its own list, else that of the nearest base with one; may be null
  void SetVariables(VARIABLE_LIST* list) { m_Variables = list; }
  bool HasOwnVariables() const { return m_Variables != nullptr; }

private:
  friend class VModule;

  const char* m_ClassName;
  CreateFunction m_Create;
  size_t m_Size;
  VType* m_Base;
  VModule* m_Module;
  VARIABLE_LIST* m_Variables = nullptr;
  VType* m_Next = nullptr;  // in the module's list
};

// The classes of one part of the program, in the order in which they were linked.
class VModule
{
public:
  constexpr explicit VModule(const char* name) : m_Name(name) {}

  const char* GetName() const { return m_Name; }
  void Link(VType& type);
  VType* FindType(std::string_view className) const;  // exact letter case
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

// Empties a module's list when the process leaves main in the ordinary way.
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
VType* FindType(std::string_view className);               // in all registered modules and the engine's; or null
VTypedObject* CreateInstance(std::string_view className);  // null when there is no such class or it is abstract
}

// Base of everything that has a record. Counted: who keeps an object beyond a call holds a VSmartPtr.
class VTypedObject : public VRefTarget
{
public:
  static VType s_Type;
  virtual VType* GetTypeId() const = 0;
  bool IsOfType(const VType& type) const { return GetTypeId()->IsDerivedFrom(type); }

  // Writes a variable from text, then calls OnVariableValueChanged. False, without effect, for an unknown name.
  virtual bool SetVariable(const char* name, const char* text);
  virtual void OnVariableValueChanged(VisVariable_cl* variable, const char* text);
  VisVariable_cl* GetVariable(const char* name) const;  // or null

  virtual void Serialize(VArchive& archive);           // the object's own fields, those of its base first
  virtual void SerializeWithParts(VArchive& archive);  // what an archive keeps of it: Serialize, then what it owns
  virtual int64_t GetUniqueID() const { return 0; }    // names the object from other files; 0: nothing can
  virtual void DisposeObject() {}                      // takes it out of the world; its last reference deletes it

  void Release() const  // main thread only, unlike that of other shared objects
  {
    if (GetRefCount() == 2)
      OnOneReferenceLeaves();
    VRefTarget::Release();
  }

protected:
  virtual void OnOneReferenceLeaves() const {}  // after which a single one remains
};

void ApplyVariableDefaults(VTypedObject& object);  // every variable of its list to its default

// The object as the given class, or null. In place of dynamic_cast.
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

// Puts a record into its module's list before main.
struct VTypeRegistration
{
  explicit VTypeRegistration(VType& type) { type.GetModule()->Link(type); }
};

// A class that is made by name, in a module such as Vision::EngineModule:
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

#define V_DEFINE_CLASS(Class, Base, module)                                                        \
  constinit VType Class::s_Type(                                                                   \
      #Class, []() -> VTypedObject* { return new Class; }, sizeof(Class), &Base::s_Type, &module); \
  V_REGISTER_CLASS(Class)

#define V_DEFINE_ABSTRACT_CLASS(Class, Base, module)                                     \
  constinit VType Class::s_Type(#Class, nullptr, sizeof(Class), &Base::s_Type, &module); \
  V_REGISTER_CLASS(Class)
