/*
 * Turns a zone file or a ready list of records into live scene objects, a little at a time. Worker
 * tasks read the file first and then the meshes it needs; HasFiles polls them and hands the
 * records to TakeObjects, which makes an entry for each. Work then takes the entries through the
 * table of steps, from creation through writing and reading their data to initialisation. The
 * position is kept in m_Step and m_Next, so a call can stop after one entry and the next call goes
 * on from there. The owner must keep calling, because the steps run inside these calls.
 */
#include "Engine/Scene/Loading/SceneLoader.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Loading/LevelElement.h"
#include "Engine/Scene/Loading/ObjectCooker.h"
#include "Engine/Scene/Meshes/MeshFile.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Resource.h"
#include "Engine/Scene/Trigger.h"

#include <algorithm>
#include <optional>
#include <thread>

VString VSceneLoader::s_sLastLoadedScene;

namespace
{
constexpr int kReadPriority = 3;  // lower than that of tasks which a frame waits for

// Run fills m_Objects and m_HasFailed on a worker thread, so the loader may touch them only once
// the task has finished.
class ReadTask : public VThreadedTask
{
public:
  explicit ReadTask(const char* fileName) : m_FileName(fileName) {}
  void Run() override { m_HasFailed = !m_Objects.ReadZoneFile(m_FileName.AsChar()); }

  VLevelObjects m_Objects;
  bool m_HasFailed = false;

private:
  VString m_FileName;
};

// True if a worker should read this model: no resource manager has it yet, and its file exists.
// The disc is asked last, so models that are already loaded cost no file access. A model without a
// file is left for GetPlacement to report.
bool IsWaitingOnDisc(const VString& model)
{
  const auto& managers = IVResourceManager::GetManagers();
  const auto hasModel = [&](const IVResourceManager* manager) { return manager->FindResource(model) != nullptr; };
  return !model.IsEmpty() && std::ranges::none_of(managers, hasModel) && Vision::File.Exists(model.AsChar());
}

// Returns the component of that class and ID. Adds a new one if the object has none.
template <typename T>
T* GetTriggerPart(VisTypedEngineObject_cl& object, const VString& id)
{
  for (IVObjectComponent* component : object.GetComponents())
  {
    if (component->IsOfType(T::s_Type) && component->GetComponentIDText() == id)
      return static_cast<T*>(component);
  }
  // The smart pointer holds the new part while the object decides. If AddComponent refuses it, the
  // part is released here and the caller gets null.
  const VSmartPtr<T> part(new T(id.AsChar()));
  part->SetFromSceneFile();
  return object.AddComponent(part) ? part.Get() : nullptr;
}

// True if the object is a floor or a wall whose mesh couldn't be loaded.
bool IsHole(const VObjectRecord& record, VisTypedEngineObject_cl* object)
{
  // The model name comes from the record and not from the object, because GetPlacement clears the
  // name of a missing file. Such an object still counts as a hole. Objects of other classes and
  // meshes without collision don't count.
  const auto* mesh = VCast<VisStaticMeshInstance_cl>(object);
  return mesh && !mesh->GetMesh() && !record.placement.model.IsEmpty() && mesh->GetCollisionBitmask() != 0;
}

// Calls the function for the object first and then for its components. Both are passed as
// VisTypedEngineObject_cl, so one lambda serves for both.
template <typename Function>
void ForEachPart(VisTypedEngineObject_cl& object, Function function)
{
  function(object);
  for (IVObjectComponent* component : object.GetComponents())
    function(*component);
}
}

struct VObjectLoader::Impl
{
  struct Entry
  {
    // Points into m_File.m_Objects, so that list must not change once the entries exist.
    const VObjectRecord* record;
    VSmartPtr<VisTypedEngineObject_cl> object;  // null if the object is left out
    // The game may remove the object between two steps.
    bool IsThere() const { return object && !object->IsDisposed(); }
  };
  using Step = void (Impl::*)(Entry& entry);
  // The order matters to the archive too: it holds the own data of all entries, followed by the
  // components of all entries, and the two reading steps must take the blocks in that same
  // sequence.
  static const Step kSteps[];

  // Walking through the steps
  bool HasFiles();  // false while a worker reads the files
  void WaitForFiles();
  void TakeObjects(VLevelObjects objects);
  bool Work(VTimeBudget budget);
  void BeginStep();

  // The steps
  void Make(Entry& entry);
  void AttachToParent(Entry& entry);
  void WriteOwnData(Entry& entry);
  void WriteComponents(Entry& entry);
  void ReadOwnData(Entry& entry);
  void ReadComponents(Entry& entry);
  void LinkTriggers(Entry& entry);
  void TellSerialized(Entry& entry);
  void Prepare(Entry& entry);
  void TellDeserialized(Entry& entry);
  void Initialize(Entry& entry);

  int64_t GetFreeID(const VObjectRecord& record) const;
  VPlacement GetPlacement(const VObjectRecord& record) const;
  VisTypedEngineObject_cl* FindTarget(int64_t id, int line) const;
  void ReadComponent(const VComponentRecord& record, VisTypedEngineObject_cl& owner);

  // Empty as soon as HasFiles has taken the objects out of it.
  std::optional<ReadTask> m_ObjectReading;
  // Stays set after the task is done, so it has to be asked with IsFinished. Empty if no mesh had
  // to be read.
  std::optional<VMeshReadingTask> m_MeshReading;
  VLevelObjects m_File;
  VSmartPtr<VisZoneResource_cl> m_Zone;
  // IDs that Make passes over. FindTarget also uses them, to keep quiet about links to these
  // objects.
  std::set<int64_t> m_LeftOut;

  std::vector<Entry> m_Entries;  // in the order of the file: parents before their children
  size_t m_Step = 0;
  size_t m_Next = 0;  // index of the step's next entry
  // Set by Prepare when an entity needs another pass; BeginStep clears it before each pass.
  bool m_IsStepRepeated = false;
  bool m_HasHoles = false;

  VClipboard m_Storage{"Level"};
  VOutStreamPtr m_Out;
  VInStreamPtr m_In;
  std::unique_ptr<VArchive> m_Archive;  // data of all objects; two steps write it, two others read it
  VObjectCooker m_Cooker{m_File.m_FileName, [this](int64_t id, int line) { return FindTarget(id, line); }};
};

// Each step is done for all objects before the next step begins. So all objects are in their places when the first one
// reads its data, and have their data when the first one is initialised.
const VObjectLoader::Impl::Step VObjectLoader::Impl::kSteps[] = {
    &Impl::Make,        &Impl::AttachToParent,   &Impl::WriteOwnData, &Impl::WriteComponents,
    &Impl::ReadOwnData, &Impl::ReadComponents,   &Impl::LinkTriggers, &Impl::TellSerialized,
    &Impl::Prepare,     &Impl::TellDeserialized, &Impl::Initialize,
};

// Walking through the steps

VObjectLoader::VObjectLoader(const char* zoneFileName, VisZoneResource_cl* zone, std::set<int64_t> leftOut)
    : m_Impl(std::make_unique<Impl>())
{
  m_Impl->m_Zone = zone;
  m_Impl->m_LeftOut = std::move(leftOut);
  m_Impl->m_ObjectReading.emplace(zoneFileName);
  // The thread manager gets the address of the task inside the optional, so the task must stay in
  // place until it has finished.
  Vision::GetThreadManager()->ScheduleTask(&*m_Impl->m_ObjectReading, kReadPriority);
}

// There is no file to read here, so the entries exist at once and the reading of meshes may start
// within the constructor.
VObjectLoader::VObjectLoader(VLevelObjects objects, std::set<int64_t> leftOut) : m_Impl(std::make_unique<Impl>())
{
  m_Impl->m_LeftOut = std::move(leftOut);
  m_Impl->TakeObjects(std::move(objects));
}

// The tasks are members of Impl and a worker may still be writing to one, so Impl can't be
// destroyed before they are done.
VObjectLoader::~VObjectLoader()
{
  m_Impl->WaitForFiles();
}

// While files are pending this returns true without creating anything. The call to HasFiles is
// also what moves loading on from the zone file to the meshes.
bool VObjectLoader::CreateSomeObjects(double seconds)
{
  return !m_Impl->HasFiles() || m_Impl->Work(VTimeBudget(seconds));
}

void VObjectLoader::CreateAllObjects()
{
  // With a zone file this can wait twice: first for the file, and then for the meshes, whose task
  // HasFiles starts only after it has taken the objects.
  while (!m_Impl->HasFiles())
    m_Impl->WaitForFiles();
  while (CreateSomeObjects(0.001))
    VSleep(0);  // characters may wait for workers
}

VZoneProgress VObjectLoader::GetProgress() const
{
  // A finished zone file still counts as being read until the next CreateSomeObjects collects its
  // objects.
  if (m_Impl->m_ObjectReading || (m_Impl->m_MeshReading && !m_Impl->m_MeshReading->IsFinished()))
    return VZoneProgress::ReadingFile;
  return m_Impl->m_Step < std::size(Impl::kSteps) ? VZoneProgress::CreatingObjects : VZoneProgress::Loaded;
}

// The answer is final once ReadOwnData has run for all entries, because that step can still find a
// mesh that is missing.
bool VObjectLoader::HasHoles() const
{
  return m_Impl->m_HasHoles;
}

std::vector<VObjectLoader::LoadedObject> VObjectLoader::GetObjects() const
{
  std::vector<LoadedObject> objects;
  for (const Impl::Entry& entry : m_Impl->m_Entries)
  {
    if (entry.IsThere())
      objects.push_back({entry.object, entry.record->childLayer});
  }
  return objects;
}

bool VObjectLoader::Impl::HasFiles()
{
  if (m_ObjectReading && m_ObjectReading->IsFinished())
  {
    // A failed read counts as a hole, but the objects that the task did deliver are still created.
    m_HasHoles = m_ObjectReading->m_HasFailed;
    // The objects must be moved out before the reset destroys the task that holds them.
    // TakeObjects may start the mesh task, which the return statement then checks.
    TakeObjects(std::move(m_ObjectReading->m_Objects));
    m_ObjectReading.reset();
  }
  return !m_ObjectReading && (!m_MeshReading || m_MeshReading->IsFinished());
}

void VObjectLoader::Impl::WaitForFiles()
{
  if (m_ObjectReading)
    Vision::GetThreadManager()->WaitForTask(&*m_ObjectReading);
  if (m_MeshReading)
    Vision::GetThreadManager()->WaitForTask(&*m_MeshReading);
}

void VObjectLoader::Impl::TakeObjects(VLevelObjects objects)
{
  m_File = std::move(objects);
  // A set, so that each model is read once: twenty records with the same chair give one entry
  // here.
  std::set<VString> models;
  for (const VObjectRecord& record : m_File.m_Objects)
  {
    m_Entries.push_back({&record, nullptr});
    if (IsWaitingOnDisc(record.placement.model))
      models.insert(record.placement.model);
  }
  if (models.empty())
    return;
  m_MeshReading.emplace(std::vector<VString>(models.begin(), models.end()));
  Vision::GetThreadManager()->ScheduleTask(&*m_MeshReading, kReadPriority);
}

// Runs steps until the budget is spent or none is left. The budget is checked after each entry, so
// even a tiny one makes progress, and one slow entry can exceed it. If it runs out on the very
// last entry, the result is still true and the next call returns false.
bool VObjectLoader::Impl::Work(VTimeBudget budget)
{
  while (m_Step < std::size(kSteps))
  {
    // A variable of its own, because GCC's sanitizer misreads an index inside the call.
    const Step step = kSteps[m_Step];
    // A pass that was interrupted has m_Next above 0, so BeginStep runs once for each pass and not
    // once for each call.
    if (m_Next == 0)
      BeginStep();
    while (m_Next < m_Entries.size())
    {
      (this->*step)(m_Entries[m_Next++]);
      if (budget.IsSpent())
        return true;
    }
    // Prepare has index 8 in the table. If one of its entities needs more work, m_Step stays 8 and
    // the entries are walked again from 0; otherwise it becomes 9.
    m_Next = 0;
    m_Step += m_IsStepRepeated ? 0 : 1;
  }
  return false;
}

void VObjectLoader::Impl::BeginStep()
{
  m_IsStepRepeated = false;
  // WriteComponents goes on with the archive opened here, just as ReadComponents goes on with the
  // one opened for ReadOwnData. Opening it again would lose the position between the two steps.
  if (kSteps[m_Step] == &Impl::WriteOwnData)
  {
    m_Out = m_Storage.OpenForWriting("Objects");
    m_Archive = std::make_unique<VArchive>(m_File.m_FileName.AsChar(), m_Out.get());
  }
  else if (kSteps[m_Step] == &Impl::ReadOwnData)
  {
    m_Archive.reset();  // writes the remaining data
    m_In = m_Storage.OpenForReading("Objects");
    m_Archive = std::make_unique<VArchive>(m_File.m_FileName.AsChar(), m_In.get());
  }
}

// Places

void VObjectLoader::Impl::Make(Entry& entry)
{
  const VObjectRecord& record = *entry.record;
  // The parent is an index into m_Entries, negative for none. Parents come first, so leaving out
  // one object leaves out its whole branch: without entry 4, its child 5 isn't made, and neither
  // is 6, the child of 5.
  const bool isOrphan = record.parent >= 0 && !m_Entries[static_cast<size_t>(record.parent)].object;
  if (isOrphan || m_LeftOut.contains(record.id))
    return;
  entry.object = static_cast<VisTypedEngineObject_cl*>(record.type->CreateInstance());
  entry.object->SetUniqueID(GetFreeID(record));
  entry.object->SetObjectKey(record.key);
  entry.object->SetParentZone(m_Zone);
  entry.object->SetPlacement(GetPlacement(record));
}

// The check covers all objects in the game and not just this file. If the ID is taken, links to it
// lead to the object that had it first.
int64_t VObjectLoader::Impl::GetFreeID(const VObjectRecord& record) const
{
  if (!VisTypedEngineObject_cl::GetObjectByUniqueID(record.id))
    return record.id;
  WarnAboutLevel(m_File.m_FileName, record.line, "another object has the ID %lli; this one gets none",
                 static_cast<long long>(record.id));
  return 0;
}

// Returns the record's placement, with the model name cleared if its file doesn't exist. The
// object is still created, so its children and links keep working.
VPlacement VObjectLoader::Impl::GetPlacement(const VObjectRecord& record) const
{
  VPlacement placement = record.placement;
  if (placement.model.IsEmpty() || Vision::File.Exists(placement.model.AsChar()))
    return placement;
  WarnAboutLevel(m_File.m_FileName, record.line, "there is no model '%s'; the object has none",
                 placement.model.AsChar());
  placement.model = "";
  return placement;
}

void VObjectLoader::Impl::AttachToParent(Entry& entry)
{
  if (entry.record->parent < 0 || !entry.IsThere())
    return;
  // Only 3D objects can be parent or child. If either is of another class, the child stays in the
  // scene unattached.
  auto* child = VCast<VisObject3D_cl>(entry.object.Get());
  auto* parent = VCast<VisObject3D_cl>(m_Entries[static_cast<size_t>(entry.record->parent)].object.Get());
  if (child && parent)
    child->AttachToParent(parent);
  else
    WarnAboutLevel(m_File.m_FileName, entry.record->line, "a %s can't be the child of another object; it is by itself",
                   entry.record->type->GetClassName());
}

// Data. Every entry has one block in the archive for each step, so that an object may be removed at any time.

void VObjectLoader::Impl::WriteOwnData(Entry& entry)
{
  m_Archive->ExchangeBlock([&] {
    if (entry.IsThere())
      m_Cooker.WriteObject(*m_Archive, *entry.record, *entry.object);
  });
}

void VObjectLoader::Impl::WriteComponents(Entry& entry)
{
  // Writes one block for each component in the record, even if the object is gone. ReadComponents
  // loops over the same list, so the two stay in step.
  for (const VComponentRecord& component : entry.record->components)
  {
    m_Archive->ExchangeBlock([&] {
      if (entry.IsThere())
        m_Cooker.WriteComponent(*m_Archive, component, *entry.object);
    });
  }
}

void VObjectLoader::Impl::ReadOwnData(Entry& entry)
{
  const bool isGood = m_Archive->ExchangeBlock([&] {
    if (entry.IsThere())
      entry.object->Serialize(*m_Archive);
  });
  // A failed block costs a warning, but the object stays in the scene with whatever it has read.
  if (!isGood)
    WarnAboutLevel(m_File.m_FileName, entry.record->line, "a %s can't read its own data back",
                   entry.record->type->GetClassName());
  // Checked after Serialize, so that the test sees the mesh and the collision mask the object
  // ended up with.
  m_HasHoles |= entry.IsThere() && IsHole(*entry.record, entry.object);
}

void VObjectLoader::Impl::ReadComponents(Entry& entry)
{
  for (const VComponentRecord& component : entry.record->components)
  {
    const bool isGood = m_Archive->ExchangeBlock([&] {
      if (entry.IsThere())
        ReadComponent(component, *entry.object);
    });
    if (!isGood)
      WarnAboutLevel(m_File.m_FileName, component.line, "a %s can't read its own data back",
                     component.type->GetClassName());
  }
}

// Reads one component from the current block, which begins with its ID. If the owner already has a
// component of that class and ID, the data goes into that one instead of a second copy. A new
// component must pass CanJoin, or it is released on return.
void VObjectLoader::Impl::ReadComponent(const VComponentRecord& record, VisTypedEngineObject_cl& owner)
{
  VString id;
  m_Archive->Exchange(id);
  IVObjectComponent* own = owner.FindOwnComponent(record.type->GetClassName(), id);
  const VSmartPtr<IVObjectComponent> component(own ? own
                                                   : static_cast<IVObjectComponent*>(record.type->CreateInstance()));
  component->Serialize(*m_Archive);
  // Set after Serialize, so that the ID from the block is the one that stands.
  component->SetComponentIDText(id);
  component->SetFromSceneFile();
  if (own || CanJoin(*component, owner, m_File.m_FileName, record.line))
    owner.AddComponent(component);
}

// Finds objects of other zones as well, because the lookup isn't limited to this file. It needs
// Make to be done for all entries, or links to later objects would fail.
VisTypedEngineObject_cl* VObjectLoader::Impl::FindTarget(int64_t id, int line) const
{
  VisTypedEngineObject_cl* target = VisTypedEngineObject_cl::GetObjectByUniqueID(id);
  if (!target && !m_LeftOut.contains(id))
    WarnAboutLevel(m_File.m_FileName, line, "there is no object with the ID %lli, the link is left out",
                   static_cast<long long>(id));
  return target;
}

// Runs after ReadComponents, so GetTriggerPart finds the trigger components that came from the
// file and adds only those that are absent.
void VObjectLoader::Impl::LinkTriggers(Entry& entry)
{
  for (const VTriggerRecord& trigger : entry.record->triggers)
  {
    VisTypedEngineObject_cl* target = entry.IsThere() ? FindTarget(trigger.target, trigger.line) : nullptr;
    if (!target)
      continue;
    auto* from = GetTriggerPart<VisTriggerSourceComponent_cl>(*entry.object, trigger.source);
    auto* to = GetTriggerPart<VisTriggerTargetComponent_cl>(*target, trigger.targetComponent);
    if (from && to)
      from->LinkTo(to);
  }
}

// Initialisation

void VObjectLoader::Impl::TellSerialized(Entry& entry)
{
  if (entry.IsThere())
    ForEachPart(*entry.object, [](VisTypedEngineObject_cl& part) { part.OnSerialized(); });
}

// Does a part of the work for one entity. The step is repeated until all entities are done, so that the workers can
// load for all of them at the same time.
void VObjectLoader::Impl::Prepare(Entry& entry)
{
  auto* entity = entry.IsThere() ? VCast<VisBaseEntity_cl>(entry.object.Get()) : nullptr;
  // PrepareSome returns true while the entity has work left. One such entity is enough to repeat
  // the pass; those that have finished are asked again.
  if (entity && !entity->IsInitialized() && entity->PrepareSome())
    m_IsStepRepeated = true;
}

void VObjectLoader::Impl::TellDeserialized(Entry& entry)
{
  if (!entry.IsThere())
    return;
  ForEachPart(*entry.object, [](VisTypedEngineObject_cl& part) {
    if (part.WantsDeserializationCallback())
      part.OnDeserializationCallback();
  });
}

void VObjectLoader::Impl::Initialize(Entry& entry)
{
  auto* entity = entry.IsThere() ? VCast<VisBaseEntity_cl>(entry.object.Get()) : nullptr;
  // An entity may have been initialised by something else in the meantime, and InitFunction must
  // not run for it again.
  if (entity && !entity->IsInitialized())
    entity->InitFunction();
  // IsThere is asked again, because InitFunction may have disposed the object.
  if (auto* object = entry.IsThere() ? VCast<VisObject3D_cl>(entry.object.Get()) : nullptr)
    object->ReComputeVisibility();
}
