/*
 * Turns object and component records into archive data by letting each class write itself. A draft
 * instance gets its defaults, then the values of the record, and its own Serialize produces the
 * data, so no second description of the format is needed. WriteObject and WriteComponent write to
 * the caller's archive, while CheckProperties sends drafts through a clipboard and back to find
 * values that get lost. A component draft knows its owner only for the duration of a call and is
 * never attached to it.
 */
#include "Engine/Scene/Loading/ObjectCooker.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Loading/LevelElement.h"
#include "Engine/Scene/Messages.h"

#include <algorithm>

// Makes an instance that is disposed from the start. So it is in none of the scene's lists, and only holds data.
static VSmartPtr<VisTypedEngineObject_cl> MakeDraft(const VType& type)
{
  // The cast needs a concrete class derived from VisTypedEngineObject_cl, which the level reader
  // ensures before it stores a type.
  VSmartPtr<VisTypedEngineObject_cl> draft(static_cast<VisTypedEngineObject_cl*>(type.CreateInstance()));
  draft->DisposeObject();
  ApplyVariableDefaults(*draft);
  return draft;
}

bool CanJoin(IVObjectComponent& component, VisTypedEngineObject_cl& owner, const VString& fileName, int line)
{
  VString reason;
  // Both sides must agree. The owner is only asked if the component has no objection, so the
  // reason comes from whichever refused first.
  if (component.CanAttachToObject(&owner, reason) && owner.CanAddComponent(&component, reason))
    return true;
  WarnAboutLevel(fileName, line, "no %s on a %s, it is left out: %s", component.GetTypeId()->GetClassName(),
                 owner.GetTypeId()->GetClassName(), reason.AsChar());
  return false;
}

void VObjectCooker::WriteObject(VArchive& archive, const VObjectRecord& record,
                                const VisTypedEngineObject_cl& object) const
{
  const VSmartPtr<VisTypedEngineObject_cl> draft = MakeDraft(*record.type);
  // The ID comes from the real object and not from the record, whose ID may be 0.
  draft->SetUniqueID(object.GetUniqueID());
  draft->SetObjectKey(record.key);
  VPlacement placement = record.placement;
  placement.model = "";  // the object already has its model
  draft->SetPlacement(placement);
  // Properties follow the placement, so they have the last word where both affect the same value.
  SetProperties(*draft, record.properties);
  for (const VPathNodeRecord& node : record.nodes)
    AddNode(static_cast<VisPath_cl&>(*draft), node);
  for (const VLinkRecord& link : record.links)
    Link(*draft, link);
  draft->Serialize(archive);
}

void VObjectCooker::WriteComponent(VArchive& archive, const VComponentRecord& record,
                                   VisTypedEngineObject_cl& owner) const
{
  const VSmartPtr<VisTypedEngineObject_cl> draft = MakeDraft(*record.type);
  IVObjectComponent& component = static_cast<IVObjectComponent&>(*draft);
  component.SetComponentIDText(record.id);
  component.IVObjectComponent::SetOwner(&owner);  // calls only the base class, because the component is not attached
  // The owner is set by now, so it is available while the properties are set and while the
  // component serialises itself.
  SetProperties(component, record.properties);
  // The ID text stands before the component's own data, so whoever reads the archive must take it
  // out first.
  archive << component.GetComponentIDText();
  component.Serialize(archive);
  // The draft is released at the end of this method and must not hold on to the owner until then.
  component.IVObjectComponent::SetOwner(nullptr);
}

void VObjectCooker::CheckProperties(const VObjectRecord& record) const
{
  // The owner is a draft as well, so this check needs no object in the scene. Its own properties
  // are set first, and the components then meet an owner in that state.
  const VSmartPtr<VisTypedEngineObject_cl> owner = MakeDraft(*record.type);
  CheckRoundTrip(*owner, record.properties);
  for (const VComponentRecord& componentRecord : record.components)
  {
    const VSmartPtr<VisTypedEngineObject_cl> draft = MakeDraft(*componentRecord.type);
    IVObjectComponent& component = static_cast<IVObjectComponent&>(*draft);
    // A component that the owner already has, by class and ID, doesn't need to join. The result of
    // CanJoin is ignored because only its warning matters here, and the properties are checked in
    // either case.
    if (!owner->FindOwnComponent(componentRecord.type->GetClassName(), componentRecord.id))
      CanJoin(component, *owner, m_FileName, componentRecord.line);
    component.IVObjectComponent::SetOwner(owner);
    CheckRoundTrip(component, componentRecord.properties);
    component.IVObjectComponent::SetOwner(nullptr);
  }
}

void VObjectCooker::CheckRoundTrip(VisTypedEngineObject_cl& draft, const std::vector<VPropertyRecord>& properties) const
{
  if (properties.empty())
    return;
  SetProperties(draft, properties);
  // The inner block ends the archive and its stream before the same entry is opened for reading.
  VClipboard storage("Check");
  {
    const VOutStreamPtr stream = storage.OpenForWriting("Object");
    VArchive archive(m_FileName.AsChar(), stream.get());
    draft.Serialize(archive);
  }
  // Unlike a draft, this instance gets no variable defaults, so whatever it holds comes from its
  // constructor or from Serialize. If Serialize skips a variable that is 0 after construction, a
  // property of 5 is reported, but a property of 0 goes unnoticed.
  const VSmartPtr<VisTypedEngineObject_cl> loaded(
      static_cast<VisTypedEngineObject_cl*>(draft.GetTypeId()->CreateInstance()));
  loaded->DisposeObject();
  const VInStreamPtr stream = storage.OpenForReading("Object");
  VArchive archive(m_FileName.AsChar(), stream.get());
  loaded->Serialize(archive);

  for (const VPropertyRecord& property : properties)
  {
    const VisVariable_cl* variable = draft.GetVariable(property.name.AsChar());
    // Compares the two instances and not the text of the file, so a different spelling of the same
    // value is no mismatch. Names that are no variable of the class, such as dotted ones, are
    // skipped.
    if (variable && variable->GetValue(*loaded) != variable->GetValue(draft))
      WarnAboutLevel(m_FileName, property.line, "%s is '%s' here but loads as '%s': %s::Serialize does not keep it",
                     property.name.AsChar(), property.value.AsChar(), variable->GetValue(*loaded).AsChar(),
                     draft.GetTypeId()->GetClassName());
  }
}

void VObjectCooker::AddNode(VisPath_cl& path, const VPathNodeRecord& record) const
{
  auto owned = std::make_unique<VisPathNode_cl>(record.position);
  // The path takes over the ownership below, and this reference is used to reach the node
  // afterwards. The node must belong to the path first, because its variables are set through the
  // path.
  VisPathNode_cl& node = *owned;
  node.SetControlVectors(record.incoming, record.outgoing);
  node.SetType(record.type);
  path.AddPathNode(std::move(owned));
  for (const VPropertyRecord& property : record.properties)
  {
    if (!path.SetNodeVariable(node, property.name.AsChar(), property.value.AsChar()))
      WarnAboutLevel(m_FileName, property.line, "the nodes of a %s have no %s '%s', it is left out",
                     path.GetTypeId()->GetClassName(), property.name.AsChar(), property.value.AsChar());
  }
}

void VObjectCooker::SetProperties(VTypedObject& draft, const std::vector<VPropertyRecord>& properties) const
{
  for (const VPropertyRecord& property : properties)
  {
    if (!draft.SetVariable(property.name.AsChar(), property.value.AsChar()))
      WarnAboutLevel(m_FileName, property.line, "a %s has no property %s, '%s' is left out",
                     draft.GetTypeId()->GetClassName(), property.name.AsChar(), property.value.AsChar());
  }
}

void VObjectCooker::Link(VisTypedEngineObject_cl& draft, const VLinkRecord& record) const
{
  std::vector<ObjectLink> links;
  // The draft fills this local list with the links it offers. The pointer travels as an integer,
  // so the receiver must expect exactly this vector type.
  VisGame_cl::SendMsg(&draft, VAEL_MSG_LIST_LINKS, reinterpret_cast<intptr_t>(&links));
  const auto link = std::ranges::find(links, record.id, &ObjectLink::id);
  if (link == links.end())
    return WarnAboutLevel(m_FileName, record.line, "a %s has no link %s, it is left out",
                          draft.GetTypeId()->GetClassName(), record.id.AsChar());
  // The finder has already warned if it returns null.
  link->target = m_FindTarget(record.target, record.line);
  if (!link->target)
    return;
  // The same entry is used for the question and the answer: the receiver sees the target in it,
  // and isAllowed is read from it afterwards. Only an allowed link is announced with
  // VAEL_MSG_LINKED.
  VisGame_cl::SendMsg(&draft, VAEL_MSG_MAY_LINK, reinterpret_cast<intptr_t>(&*link));
  if (link->isAllowed)
    VisGame_cl::SendMsg(&draft, VAEL_MSG_LINKED, reinterpret_cast<intptr_t>(&*link));
  else
    WarnAboutLevel(m_FileName, record.line, "%s of a %s can't be a %s, the link is left out", record.id.AsChar(),
                   draft.GetTypeId()->GetClassName(), link->target->GetTypeId()->GetClassName());
}
