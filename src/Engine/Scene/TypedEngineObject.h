#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/ComponentCollection.h"

#include <cstdint>
#include <list>
#include <vector>

class VARIABLE_LIST;
class VLightGrid_cl;
class VResourceSnapshot;
class VisTypedEngineObject_cl;
class VisZoneResource_cl;
struct VPlacement;

// A text on an object by which scripts and commands find it. Several objects may share one.
class VisObjectKey_cl
{
public:
  bool HasObjectKey(std::string_view key, bool ignoreCase) const;  // an empty key matches nothing
  const VString& GetObjectKey() const { return m_ObjectKey; }

protected:
  ~VisObjectKey_cl() = default;

  VString m_ObjectKey;
};

// Names an object for as long as it lives, and outlives it. Held through VWeakPtr.
class VWeakRefTarget : public VRefTarget
{
public:
  explicit VWeakRefTarget(VisTypedEngineObject_cl* object) : m_Object(object) {}
  VisTypedEngineObject_cl* GetObject() const { return m_Object; }  // null from its disposal on

private:
  friend class VisTypedEngineObject_cl;
  VisTypedEngineObject_cl* m_Object;
};

// Base of everything that a level is made of: entities, lights, paths, meshes, components. Main thread only.
//
// Objects of the scene hold a reference on themselves until DisposeObject. Disposing takes an object out of everything
// that knows it, at once; its memory goes with the last reference, and never inside the pass that disposed it. Who
// still holds it may go on reading its data.
class VisTypedEngineObject_cl : public VTypedObject, public VisObjectKey_cl
{
  V_DECLARE_CLASS

public:
  VisTypedEngineObject_cl();
  ~VisTypedEngineObject_cl() override;
  VisTypedEngineObject_cl(const VisTypedEngineObject_cl&) = delete;
  VisTypedEngineObject_cl& operator=(const VisTypedEngineObject_cl&) = delete;

  // Life
  virtual void Initialize() {}  // second step of making an object in code; a second call does nothing
  void Serialize(VArchive& archive) override;
  void SerializeWithParts(VArchive& archive) final;  // with the components, which are added when all is read
  virtual void OnSerialized() {}                     // a level's loader has read it with its parts and links
  virtual bool WantsDeserializationCallback() const { return false; }
  virtual void OnDeserializationCallback() {}  // all objects of the scene or zone have been read
  void DisposeObject() override;               // a second call does nothing
  bool IsDisposed() const { return m_IsDisposed; }
  void SetDisposable(bool disposable) { m_IsDisposable = disposable; }  // goes when only the scene still holds it
  static void FreeDisposedObjects();                                    // after each pass over the scene's objects

  // Names
  int64_t GetUniqueID() const override { return m_UniqueID; }  // the same in every save game; 0: made at run time
  void SetUniqueID(int64_t id);                                // of several objects with one ID the last is found
  void SetObjectKey(std::string_view key);
  static VisTypedEngineObject_cl* GetObjectByUniqueID(int64_t id);
  // In the order in which they were made, ignoring letter case.
  static std::vector<VisTypedEngineObject_cl*> GetObjectsByKey(std::string_view key);

  // The streamed zone that it lives and goes with, or null. Children and their parents may be in different zones.
  virtual VisZoneResource_cl* GetParentZone() const { return m_ParentZone; }
  virtual void SetParentZone(VisZoneResource_cl* zone);
  // Where a level's file puts it, before its own data is read. That data names no model: the one it has stays.
  virtual void SetPlacement(const VPlacement&) {}
  // False while its zone is still being made: it takes no part in frames yet.
  bool IsInLoadedZone() const;
  const VLightGrid_cl* GetRelevantLightGrid() const;  // its zone's, else the scene's, else null

  // Messages.h has the ids. Every override hands every message on to its base; this one passes all but saving and
  // loading on to the components.
  virtual void MessageFunction(int id, intptr_t paramA, intptr_t paramB);

  // Components
  virtual bool CanAddComponent(IVObjectComponent*, VString& /*errorText*/) { return true; }
  virtual bool AddComponent(IVObjectComponent* component);     // false after a warning: one of the two refuses it
  virtual bool RemoveComponent(IVObjectComponent* component);  // false when it isn't here
  const VObjectComponentCollection& GetComponents() const { return m_Components; }
  IVObjectComponent* FindComponent(const VType& type) const;       // the first of the class or one derived from it
  IVObjectComponent* FindExactComponent(const VType& type) const;  // the first of exactly this class
  // One that the object has made for itself and no file has filled yet: it is filled, not doubled.
  IVObjectComponent* FindOwnComponent(std::string_view className, std::string_view id) const;
  template <typename T>
  T* FindComponent() const
  {
    return static_cast<T*>(FindComponent(T::s_Type));
  }
  template <typename T>
  T* FindExactComponent() const
  {
    return static_cast<T*>(FindExactComponent(T::s_Type));
  }

  virtual void GetDependencies(VResourceSnapshot&) {}  // adds the files that the object needs
  VWeakRefTarget* GetWeakRefTarget();                  // null once it is disposed

protected:
  void HoldInScene();  // for constructors of the scene's classes: the reference that DisposeObject takes back

  // Steps of DisposeObject
  virtual void OnDispose() {}   // the object is still whole
  virtual void LeaveScene() {}  // without components now: children, tables

  void OnOneReferenceLeaves() const override;

private:
  struct Registry;
  static Registry& GetRegistry();
  static void FreeLater(VisTypedEngineObject_cl* object);
  void EnterRegistry();
  void LeaveRegistry();
  void ClearWeakRefTarget();
  void RemoveAllComponents();
  void WriteComponents(VArchive& archive) const;
  void ReadComponents(VArchive& archive);

  int64_t m_UniqueID = 0;
  uint64_t m_CreationNumber;  // rises from object to object
  bool m_IsDisposable = false;
  bool m_IsDisposed = false;
  bool m_IsHeldInScene = false;
  VisZoneResource_cl* m_ParentZone = nullptr;
  std::list<VisTypedEngineObject_cl*>::iterator m_PlaceInZone;
  VObjectComponentCollection m_Components;
  VSmartPtr<VWeakRefTarget> m_WeakRefTarget;  // made on first use
};

// A link that doesn't keep its object alive: null once that is disposed.
template <typename T>
class VWeakPtr
{
public:
  VWeakPtr() = default;
  VWeakPtr(T* object) : m_Target(object ? object->GetWeakRefTarget() : nullptr) {}

  T* Get() const { return m_Target ? static_cast<T*>(m_Target->GetObject()) : nullptr; }
  T* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }

private:
  VSmartPtr<VWeakRefTarget> m_Target;
};
