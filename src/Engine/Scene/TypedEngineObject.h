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

// A name by which scripts and console commands find an object. Keys need not be unique.
class VisObjectKey_cl
{
public:
  bool HasObjectKey(std::string_view key, bool ignoreCase) const;  // an empty key matches nothing
  const VString& GetObjectKey() const { return m_ObjectKey; }

protected:
  ~VisObjectKey_cl() = default;

  VString m_ObjectKey;
};

// The control block behind VWeakPtr. It points to an object as long as the object lives, and may outlive it.
class VWeakRefTarget : public VRefTarget
{
public:
  explicit VWeakRefTarget(VisTypedEngineObject_cl* object) : m_Object(object) {}
  VisTypedEngineObject_cl* GetObject() const { return m_Object; }  // null once the object is disposed

private:
  friend class VisTypedEngineObject_cl;
  VisTypedEngineObject_cl* m_Object;
};

// Base of all objects in a level: entities, lights, paths, meshes and components. Main thread only.
//
// A scene object holds a reference to itself until DisposeObject. Disposing removes it from all lists immediately. It
// is deleted with its last reference, but never during the pass that disposed it, so holders of a reference may still
// read its data.
class VisTypedEngineObject_cl : public VTypedObject, public VisObjectKey_cl
{
  V_DECLARE_CLASS

public:
  VisTypedEngineObject_cl();
  ~VisTypedEngineObject_cl() override;
  VisTypedEngineObject_cl(const VisTypedEngineObject_cl&) = delete;
  VisTypedEngineObject_cl& operator=(const VisTypedEngineObject_cl&) = delete;

  // Life
  virtual void Initialize() {}  // second phase of creating an object in code; repeated calls are ignored
  void Serialize(VArchive& archive) override;
  // Also reads or writes the components, which are attached after everything is read.
  void SerializeWithParts(VArchive& archive) final;
  virtual void OnSerialized() {}  // called when the level loader has read the object with its components and links
  virtual bool WantsDeserializationCallback() const { return false; }
  virtual void OnDeserializationCallback() {}  // called when all objects of the scene or zone have been read
  void DisposeObject() override;               // repeated calls are ignored
  bool IsDisposed() const { return m_IsDisposed; }
  // If set, the object is disposed once only the scene references it.
  void SetDisposable(bool disposable) { m_IsDisposable = disposable; }
  static void FreeDisposedObjects();  // call this after each pass over the scene's objects

  // Names
  // Returns an ID that stays the same in all saved games, or 0 for objects created at run time.
  int64_t GetUniqueID() const override { return m_UniqueID; }
  void SetUniqueID(int64_t id);  // if IDs collide, look-ups find the latest object
  void SetObjectKey(std::string_view key);
  static VisTypedEngineObject_cl* GetObjectByUniqueID(int64_t id);
  // Returns all objects with the key, ignoring case, in creation order.
  static std::vector<VisTypedEngineObject_cl*> GetObjectsByKey(std::string_view key);

  // The streamed zone that owns the object, or null. A child may be in another zone than its parent.
  virtual VisZoneResource_cl* GetParentZone() const { return m_ParentZone; }
  virtual void SetParentZone(VisZoneResource_cl* zone);
  // Applies the transform and model from a level file. Called before Serialize, which keeps that model.
  virtual void SetPlacement(const VPlacement&) {}
  // Returns false while the object's zone is still loading. The object is not updated until then.
  bool IsInLoadedZone() const;
  const VLightGrid_cl* GetRelevantLightGrid() const;  // light grid of the zone, otherwise of the scene, otherwise null

  // Receives the messages listed in Messages.h. Overrides must pass every message to their base class. This one
  // forwards all messages except save and load to the components.
  virtual void MessageFunction(int id, intptr_t paramA, intptr_t paramB);

  // Components
  virtual bool CanAddComponent(IVObjectComponent*, VString& /*errorText*/) { return true; }
  virtual bool AddComponent(IVObjectComponent* component);     // warns and returns false if either side refuses
  virtual bool RemoveComponent(IVObjectComponent* component);  // returns false if it is not attached
  const VObjectComponentCollection& GetComponents() const { return m_Components; }
  IVObjectComponent* FindComponent(const VType& type) const;       // first component of the class or of a derived one
  IVObjectComponent* FindExactComponent(const VType& type) const;  // first component of exactly this class
  // Finds a component that the object created itself and that no file has filled yet, so that loading does not
  // duplicate it.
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
  VWeakRefTarget* GetWeakRefTarget();                  // null once the object is disposed

protected:
  void HoldInScene();  // called by constructors of scene objects; DisposeObject releases this reference

  // Steps of DisposeObject
  virtual void OnDispose() {}   // the object is still intact
  virtual void LeaveScene() {}  // called after the components are gone; detaches children and leaves tables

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
  uint64_t m_CreationNumber;  // increases with each object
  bool m_IsDisposable = false;
  bool m_IsDisposed = false;
  bool m_IsHeldInScene = false;
  VisZoneResource_cl* m_ParentZone = nullptr;
  std::list<VisTypedEngineObject_cl*>::iterator m_PlaceInZone;
  VObjectComponentCollection m_Components;
  VSmartPtr<VWeakRefTarget> m_WeakRefTarget;  // created on first use
};

// A weak pointer to a scene object. It becomes null when the object is disposed.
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
