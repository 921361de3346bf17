/*
 * Manages the life, names, zone membership and components of scene objects. A global registry
 * finds objects by unique ID or key, and it also holds references to disposed objects until
 * FreeDisposedObjects is called. DisposeObject takes an object out of the scene in a fixed order,
 * while its memory stays valid for whoever still refers to it. Loading first restores the names
 * and then the components, filling those that the object has created itself before making new
 * ones.
 */
#include "Engine/Scene/TypedEngineObject.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/ZoneResource.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(VisTypedEngineObject_cl, VTypedObject, Vision::EngineModule);

// All named objects, and those that will be freed. The registry is never deleted, because objects may outlast main.
struct VisTypedEngineObject_cl::Registry
{
  // Sorts by key without case, then by age, so that objects with equal keys can share the set:
  // "Door" with number 3 comes before "door" with number 7. The overloads for plain strings
  // compare only the key, so a look-up matches all of these objects.
  struct ByKeyThenAge
  {
    using is_transparent = void;
    using Object = const VisTypedEngineObject_cl*;
    bool operator()(Object left, Object right) const
    {
      const int difference = CompareNoCase(left->GetObjectKey(), right->GetObjectKey());
      return difference != 0 ? difference < 0 : left->m_CreationNumber < right->m_CreationNumber;
    }
    bool operator()(Object left, std::string_view key) const { return CompareNoCase(left->GetObjectKey(), key) < 0; }
    bool operator()(std::string_view key, Object right) const { return CompareNoCase(key, right->GetObjectKey()) < 0; }
  };

  std::unordered_map<int64_t, VisTypedEngineObject_cl*> byUniqueID;
  std::set<VisTypedEngineObject_cl*, ByKeyThenAge> byKey;
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> disposed;
  uint64_t createdCount = 0;
};

VisTypedEngineObject_cl::Registry& VisTypedEngineObject_cl::GetRegistry()
{
  static Registry& registry = *new Registry;
  return registry;
}

static VTypedObject* FindForArchive(int64_t id)
{
  return VisTypedEngineObject_cl::GetObjectByUniqueID(id);
}
// The variable exists to run the assignment during static initialization, which lets archives
// resolve IDs to objects.
static const bool g_IsFinderInstalled = (VArchive::s_FindByUniqueID = FindForArchive) != nullptr;

bool VisObjectKey_cl::HasObjectKey(std::string_view key, bool ignoreCase) const
{
  return !key.empty() && (ignoreCase ? m_ObjectKey.EqualsI(key) : m_ObjectKey == key);
}

// Life

VisTypedEngineObject_cl::VisTypedEngineObject_cl() : m_CreationNumber(GetRegistry().createdCount++)
{
  V_ASSERT_MAIN_THREAD();
}

VisTypedEngineObject_cl::~VisTypedEngineObject_cl()
{
  // After DisposeObject, these steps normally find nothing left to do. They matter for an object
  // that is deleted without having been disposed.
  RemoveAllComponents();
  VisTypedEngineObject_cl::SetParentZone(nullptr);
  ClearWeakRefTarget();
  LeaveRegistry();
}

void VisTypedEngineObject_cl::HoldInScene()
{
  AddRef();
  m_IsHeldInScene = true;
}

void VisTypedEngineObject_cl::DisposeObject()
{
  V_ASSERT_MAIN_THREAD();
  // The flag is set first, so that a call from one of the hooks or releases below returns at once.
  if (std::exchange(m_IsDisposed, true))
    return;
  OnDispose();
  RemoveAllComponents();
  LeaveScene();
  // The qualified call skips overrides in derived classes.
  VisTypedEngineObject_cl::SetParentZone(nullptr);
  ClearWeakRefTarget();
  LeaveRegistry();
  if (!std::exchange(m_IsHeldInScene, false))
    return;
  // The list must take its reference before the object gives up its own. Otherwise the count could
  // reach zero here and delete the object while its method is still running.
  FreeLater(this);
  Release();
}

void VisTypedEngineObject_cl::OnOneReferenceLeaves() const
{
  if (m_IsDisposable && !m_IsDisposed)
    const_cast<VisTypedEngineObject_cl*>(this)->DisposeObject();
}

void VisTypedEngineObject_cl::FreeLater(VisTypedEngineObject_cl* object)
{
  GetRegistry().disposed.emplace_back(object);
}

void VisTypedEngineObject_cl::FreeDisposedObjects()
{
  // Each round swaps in an empty list before the old references are released. Objects disposed by
  // destructors thus go into the new list, not into the one being destroyed.
  std::vector<VSmartPtr<VisTypedEngineObject_cl>>& disposed = GetRegistry().disposed;
  while (!disposed.empty())  // a loop, because destructors may dispose other objects
    std::exchange(disposed, {});
}

void VisTypedEngineObject_cl::ClearWeakRefTarget()
{
  // All weak pointers to the object share this target, so clearing it once makes every one of them
  // null.
  if (m_WeakRefTarget)
    m_WeakRefTarget->m_Object = nullptr;
}

VWeakRefTarget* VisTypedEngineObject_cl::GetWeakRefTarget()
{
  // A disposed object gets no new target, and an existing one is not handed out, so a weak pointer
  // made now starts as null.
  if (!m_WeakRefTarget && !m_IsDisposed)
    m_WeakRefTarget = new VWeakRefTarget(this);
  return m_IsDisposed ? nullptr : m_WeakRefTarget.Get();
}

// Names

void VisTypedEngineObject_cl::EnterRegistry()
{
  // Renaming a disposed object only changes its fields; look-ups must not find it again.
  if (m_IsDisposed)
    return;
  if (m_UniqueID != 0)
    GetRegistry().byUniqueID[m_UniqueID] = this;
  if (!m_ObjectKey.IsEmpty())
    GetRegistry().byKey.insert(this);
}

void VisTypedEngineObject_cl::LeaveRegistry()
{
  Registry& registry = GetRegistry();
  const auto entry = registry.byUniqueID.find(m_UniqueID);
  // A later object with the same ID may have taken over the entry, which then has to stay.
  if (entry != registry.byUniqueID.end() && entry->second == this)
    registry.byUniqueID.erase(entry);
  if (!m_ObjectKey.IsEmpty())
    registry.byKey.erase(this);
}

void VisTypedEngineObject_cl::SetUniqueID(int64_t id)
{
  LeaveRegistry();
  m_UniqueID = id;
  EnterRegistry();
}

void VisTypedEngineObject_cl::SetObjectKey(std::string_view key)
{
  // The set is sorted by this key, so the object must leave before the key changes. Afterwards the
  // erase could miss it, and the order of the set would be broken.
  LeaveRegistry();
  m_ObjectKey = key;
  EnterRegistry();
}

VisTypedEngineObject_cl* VisTypedEngineObject_cl::GetObjectByUniqueID(int64_t id)
{
  const auto entry = GetRegistry().byUniqueID.find(id);
  return entry == GetRegistry().byUniqueID.end() ? nullptr : entry->second;
}

std::vector<VisTypedEngineObject_cl*> VisTypedEngineObject_cl::GetObjectsByKey(std::string_view key)
{
  // The caller gets a copy, so disposing or renaming objects while going through the result does
  // not disturb the iteration.
  const auto [first, last] = GetRegistry().byKey.equal_range(key);
  return {first, last};
}

// Zones

void VisTypedEngineObject_cl::SetParentZone(VisZoneResource_cl* zone)
{
  // A disposed object can still be taken out of its zone, but not put into another.
  if (zone == m_ParentZone || (zone && m_IsDisposed))
    return;
  // List iterators stay valid while other objects come and go, so no search is needed. The
  // iterator only has a meaning while m_ParentZone is set.
  if (m_ParentZone)
    m_ParentZone->m_Objects.erase(m_PlaceInZone);
  m_ParentZone = zone;
  if (zone)
    m_PlaceInZone = zone->m_Objects.insert(zone->m_Objects.end(), this);
}

bool VisTypedEngineObject_cl::IsInLoadedZone() const
{
  // An object without a zone counts as loaded.
  const VisZoneResource_cl* zone = GetParentZone();
  return !zone || zone->m_Progress == VZoneProgress::Loaded;
}

const VLightGrid_cl* VisTypedEngineObject_cl::GetRelevantLightGrid() const
{
  const VisZoneResource_cl* zone = GetParentZone();
  if (zone && zone->m_LightGrid)
    return &*zone->m_LightGrid;
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  return scene && scene->m_Environment.lightGrid ? &*scene->m_Environment.lightGrid : nullptr;
}

// Components

void VisTypedEngineObject_cl::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    return;
  for (IVObjectComponent* component : m_Components)
    component->MessageFunction(id, paramA, paramB);
}

bool VisTypedEngineObject_cl::AddComponent(IVObjectComponent* component)
{
  if (component->GetOwner() == this)
    return true;
  VString errorText;
  // The component is asked first; if it refuses, the object is not asked at all.
  if (!component->CanAttachToObject(this, errorText) || !CanAddComponent(component, errorText))
  {
    VisError_cl::Warning("VisTypedEngineObject_cl::AddComponent: no %s on a %s: %s",
                         component->GetTypeId()->GetClassName(), GetTypeId()->GetClassName(), errorText.AsChar());
    // A new component may have no other owner, so the list takes it over. The caller's pointer
    // remains valid until FreeDisposedObjects.
    FreeLater(component);
    return false;
  }
  m_Components.Add(component);
  component->SetOwner(this);
  return true;
}

bool VisTypedEngineObject_cl::RemoveComponent(IVObjectComponent* component)
{
  if (!m_Components.Contains(component))
    return false;
  // FreeLater has to come before Remove, so that the component is still referenced when the
  // collection lets go of it.
  component->SetOwner(nullptr);
  FreeLater(component);  // the component may be removing itself
  m_Components.Remove(component);
  return true;
}

void VisTypedEngineObject_cl::RemoveAllComponents()
{
  // This removes entries during the iteration, so it relies on a collection that tolerates this.
  // The qualified call bypasses overrides of RemoveComponent.
  for (IVObjectComponent* component : m_Components)
    VisTypedEngineObject_cl::RemoveComponent(component);
}

IVObjectComponent* VisTypedEngineObject_cl::FindComponent(const VType& type) const
{
  for (IVObjectComponent* component : m_Components)
  {
    if (component->IsOfType(type))
      return component;
  }
  return nullptr;
}

IVObjectComponent* VisTypedEngineObject_cl::FindExactComponent(const VType& type) const
{
  for (IVObjectComponent* component : m_Components)
  {
    if (component->GetTypeId() == &type)
      return component;
  }
  return nullptr;
}

// Archives

void VisTypedEngineObject_cl::Serialize(VArchive& archive)
{
  archive.ExchangeVersion(1);
  // Loading fills copies, and the setters then move the object's registry entries. Reading
  // straight into the members would leave it registered under its old names.
  int64_t id = m_UniqueID;
  VString key = m_ObjectKey;
  archive.Exchange(id, key);
  if (archive.IsSaving())
    return;
  SetUniqueID(id);
  SetObjectKey(key);
}

void VisTypedEngineObject_cl::SerializeWithParts(VArchive& archive)
{
  Serialize(archive);
  if (archive.IsSaving())
    WriteComponents(archive);
  else
    ReadComponents(archive);
}

void VisTypedEngineObject_cl::WriteComponents(VArchive& archive) const
{
  // The count precedes the components in the archive, so those to be written are collected first.
  std::vector<IVObjectComponent*> archived;
  for (IVObjectComponent* component : m_Components)
  {
    if (component->IsArchived())
      archived.push_back(component);
  }
  archive.ExchangeCount(static_cast<int32_t>(archived.size()), 1);
  for (IVObjectComponent* component : archived)
  {
    // The ID comes before the object, because the reader needs it to choose the component to fill.
    archive << component->GetComponentIDText();
    archive.WriteObject(component);
  }
}

void VisTypedEngineObject_cl::ReadComponents(VArchive& archive)
{
  const int32_t count = archive.ExchangeCount(0, 2 * sizeof(int32_t));
  for (int32_t i = 0; i < count && !archive.HasFailed(); ++i)
  {
    VString id;
    archive.Exchange(id);
    // The callback picks the instance to read into. For example, an entry for the source
    // "OnAvatarEnter" of a trigger box fills the one made by the box's constructor, while an
    // unknown ID leads to a new component.
    const VSmartPtr<VTypedObject> read = archive.ReadObject([&](const VString& className) {
      IVObjectComponent* own = FindOwnComponent(className, id);
      return own ? VSmartPtr<VTypedObject>(own) : VArchive::MakeByName(className);
    });
    IVObjectComponent* component = VCast<IVObjectComponent>(read.Get());
    if (!component)
      continue;
    component->SetComponentIDText(id);
    // From now on FindOwnComponent passes over this component, so a second entry with the same
    // class and ID gets its own instance.
    component->SetFromSceneFile();
    // For a component that the object already owns, this returns at once.
    AddComponent(component);
  }
}

IVObjectComponent* VisTypedEngineObject_cl::FindOwnComponent(std::string_view className, std::string_view id) const
{
  for (IVObjectComponent* component : m_Components)
  {
    const bool isSame = className == component->GetTypeId()->GetClassName() && component->GetComponentIDText() == id;
    if (isSame && !component->IsFromSceneFile())
      return component;
  }
  return nullptr;
}
