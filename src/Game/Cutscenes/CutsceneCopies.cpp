/*
 * Creates copies of a cutscene and follows the chain of cutscenes that started each other. A copy
 * is made by writing the object and its children to a clipboard archive and reading them back; the
 * new objects are then given their identity and initialised. The original remembers its copies
 * through weak references, so it doesn't keep them alive. Spawning adds parameters, the acting
 * enemy and flags to such a copy before starting it, and refuses chains that have become too long.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>

// Copying an object with its children

namespace
{
// Particle groups are left out together with everything below them. WriteTree takes both the child
// count and the children from this list, so the two agree.
std::vector<VisObject3D_cl*> GetCopiedChildren(const VisObject3D_cl& object)
{
  std::vector<VisObject3D_cl*> children;
  for (int i = 0; i < object.GetNumChildren(); ++i)
  {
    if (!object.GetChild(i)->IsOfType(VisParticleGroup_cl::s_Type))
      children.push_back(object.GetChild(i));
  }
  return children;
}

using ObjectList = std::vector<VisObject3D_cl*>;  // parents before their children

// Writes an object, its number of children, and then each child in the same way. A root with the
// leaves A and B becomes: root, 2, A, 0, B, 0. ReadTree depends on this order.
void WriteTree(VArchive& archive, VisObject3D_cl& object, ObjectList& written)
{
  archive.WriteObject(&object);
  written.push_back(&object);
  const ObjectList children = GetCopiedChildren(object);
  archive << static_cast<int32_t>(children.size());
  for (VisObject3D_cl* child : children)
    WriteTree(archive, *child, written);
}

// Returns null if the object could not be read.
VisObject3D_cl* ReadTree(VArchive& archive, VisObject3D_cl* parent, ObjectList& read)
{
  auto* object = VCast<VisObject3D_cl>(archive.ReadObject().Get());
  if (object)
  {
    read.push_back(object);
    object->AttachToParent(parent);
  }
  // The count is read even if the object wasn't, because it follows in the archive anyway. The
  // children of an unreadable object are attached to no parent.
  int32_t childCount = 0;
  archive.Exchange(childCount);
  // Checking for failure here stops the recursion when the archive ends early or the count is
  // damaged.
  for (int32_t i = 0; i < childCount && !archive.HasFailed(); ++i)
    ReadTree(archive, object, read);
  return object;
}

// Visits an object before its components, and, because of the list's order, parents before their
// children.
template <typename Function>
void ForEachPart(const ObjectList& objects, Function function)
{
  for (VisObject3D_cl* object : objects)
  {
    function(*object);
    for (IVObjectComponent* component : object->GetComponents())
      function(*component);
  }
}

// Initialises copies in the same way as the objects of a level.
void BringToLife(const ObjectList& objects)
{
  // These are separate passes, so that every part has had OnSerialized before the first callback
  // runs, and the callbacks are done before entities are initialised.
  ForEachPart(objects, [](VisTypedEngineObject_cl& part) { part.OnSerialized(); });
  ForEachPart(objects, [](VisTypedEngineObject_cl& part) {
    if (part.WantsDeserializationCallback())
      part.OnDeserializationCallback();
  });
  for (VisObject3D_cl* object : objects)
  {
    if (auto* entity = VCast<VisBaseEntity_cl>(object); entity && !entity->IsInitialized())
      entity->InitFunction();
  }
}

ObjectList CopyTree(VisObject3D_cl& source)
{
  VClipboard storage("Storage");
  ObjectList originals;
  {
    // The braces close the archive and the stream before the same entry is opened for reading.
    const VOutStreamPtr stream = storage.OpenForWriting("CutsceneCloneStorage");
    VArchive archive("CutsceneClone", stream.get());
    WriteTree(archive, source, originals);
  }
  ObjectList copies;
  const VInStreamPtr stream = storage.OpenForReading("CutsceneCloneStorage");
  VArchive archive("CutsceneClone", stream.get());
  ReadTree(archive, nullptr, copies);
  for (VisObject3D_cl* copy : copies)
  {
    // The copies must give up the IDs they were read with before the loop below registers the
    // originals under them again.
    copy->SetUniqueID(0);
    copy->SetParentZone(source.GetParentZone());
  }
  for (VisObject3D_cl* original : originals)  // restores the IDs that the copies have taken over
    original->SetUniqueID(original->GetUniqueID());
  return copies;
}
}

// Copies

VSmartPtr<Cutscene> Cutscene::Clone(int32_t instanceNumber)
{
  const bool isNew = instanceNumber == 0;  // otherwise, the number comes from a saved game
  if (isNew && (m_IsDeactivated || (m_PlayOnlyOnce && m_HasPlayed)))
    return nullptr;
  // Only a new copy of a PlayOnlyOnce cutscene counts as playing it: the next new copy is then
  // refused above, while copies from a saved game are still created.
  m_HasPlayed = m_HasPlayed || (isNew && m_PlayOnlyOnce);

  const ObjectList objects = CopyTree(*this);
  // The root is read first and is therefore at the front. The result is null if nothing was read
  // or the first object isn't a cutscene.
  const VSmartPtr<Cutscene> copy = objects.empty() ? nullptr : VCast<Cutscene>(objects.front());
  if (!copy)
    return nullptr;
  if (!isNew)
    copy->TakeInstanceNumber(instanceNumber);
  // Number and source are set before BringToLife, so that the callbacks of the copy can already
  // use them.
  copy->m_SourceReference = FormatObjectReference(this);
  // Drops the entries of deleted copies, or the list would grow with every spawn.
  std::erase_if(m_Copies, [](const VWeakPtr<Cutscene>& former) { return !former; });
  m_Copies.emplace_back(copy.Get());
  BringToLife(objects);
  return copy;
}

// Returns null if this is itself a copy, if Clone refuses, or if the chain is too long.
VSmartPtr<Cutscene> Cutscene::SpawnWithParams(const CutsceneParameterMap& parameters, VisBaseEntity_cl* enemy,
                                              const std::vector<VString>* flagNames)
{
  const VSmartPtr<Cutscene> copy = IsCopy() ? nullptr : Clone();
  if (!copy)
    return nullptr;
  copy->SetDisposable(true);  // deletes the copy with its last reference, after it has ended
  for (const auto& [key, value] : parameters)
  {
    // An empty value doesn't overwrite what the copy already has.
    if (value.IsEmpty())
      continue;
    copy->m_ParameterMap[key] = value;
    // Numbered parameters count from 1, the array from 0: number 1 goes to m_Params[0].
    if (const int number = GetParamNumber(key); number > 0)
      copy->m_Params[number - 1] = value;
  }
  constexpr size_t kMaxChainLength = 32;
  // Has to follow the loop above, because the link to the parent is one of the parameters. The
  // chain includes the copy itself, so a chain of 32 still starts and one of 33 doesn't.
  if (copy->GetChain().size() > kMaxChainLength)
  {
    VisError_cl::Warning("Cutscene::SpawnWithParams: %i cutscenes have started each other; '%s' does not start",
                         static_cast<int>(kMaxChainLength), GetObjectKey().AsChar());
    return nullptr;
  }
  copy->m_Actors.SetActingEnemy(VCast<Enemy>(enemy));
  for (size_t i = 0; flagNames && i < flagNames->size(); ++i)
    copy->SetFlag((*flagNames)[i]);
  // An empty list of flags is not the same as none: Start gets true only for a null pointer.
  copy->Start(flagNames == nullptr);
  return copy;
}

Cutscene* Cutscene::FindCopy(int32_t instanceNumber) const
{
  const auto isMeant = [&](const VWeakPtr<Cutscene>& copy) { return copy && copy->m_InstanceNumber == instanceNumber; };
  const auto found = std::ranges::find_if(m_Copies, isMeant);
  return found == m_Copies.end() ? nullptr : found->Get();
}

void DisposeUnusedCutsceneCopies()
{
  // The loop variable holds a reference, so that a copy isn't deleted in the middle of
  // SetDisposable.
  for (const VSmartPtr<Cutscene> cutscene : GetAllCutscenes())
    cutscene->SetDisposable(cutscene->IsCopy());
}

// Chains

Cutscene* Cutscene::GetParentCutscene() const
{
  const auto parent = m_ParameterMap.find("_parent_cutscene");
  return parent == m_ParameterMap.end() ? nullptr : ResolveQualifiedCutsceneReference(parent->second.AsChar());
}

std::vector<const Cutscene*> Cutscene::GetChain() const
{
  std::vector<const Cutscene*> chain;
  // Begins with this cutscene and ends with the oldest one: if A started B and B started C, the
  // chain of C is C, B, A. It also ends at a cutscene that is already in it, so a circle of
  // parents can't loop forever.
  for (const Cutscene* next = this; next && std::ranges::find(chain, next) == chain.end();)
  {
    chain.push_back(next);
    next = next->GetParentCutscene();
  }
  return chain;
}

Cutscene* Cutscene::GetRootCutscene()
{
  // The chain holds at least this cutscene, so back() is valid.
  return const_cast<Cutscene*>(GetChain().back());
}
