#include "Game/World/Zones/ZoneState.h"

#include "Engine/Base/Error.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <unordered_map>

// The state of a zone consists of a block with the data that its guards share, and a list of records. Each record
// contains the reference of an object or component, and a block with its data.

static AIZone* FindAIZone(const ZoneResource* zone)
{
  return AIZoneMgr::Get() ? AIZoneMgr::Get()->FindZoneOfResource(zone) : nullptr;
}

static VaelSaveGame SaveAIZone(const ZoneResource* zone)
{
  VaelSaveGame block;
  const SaveStreamScope scope(block);
  if (AIZone* aiZone = FindAIZone(zone))
    aiZone->Save();
  return block;
}

static void LoadAIZone(const ZoneResource* zone, VaelSaveGame block)
{
  const SaveStreamScope scope(block);
  AIZone* aiZone = FindAIZone(zone);
  if (!aiZone || block.GetRemaining() == 0)
    return;
  aiZone->Load();
  if (block.HasOverrun() || block.GetRemaining() > 0)
    VisError_cl::Warning("LoadAIZone: the guards of '%s' have read %s than was saved of what they share",
                         zone ? zone->GetZoneName().AsChar() : "", block.HasOverrun() ? "more" : "less");
}

static void ExchangeGeneralPart(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  if (auto* object3D = VCast<VisObject3D_cl>(&object))
    ExchangeTransform(stream, *object3D);
  ExchangeActivity(stream, object);
}

// Saving

static void WriteRecord(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  VaelSaveGame record;
  ExchangeGeneralPart(record, object);
  ExchangeOwnState(record, object);
  stream.WriteString(FormatObjectReference(&object));
  stream.WriteBlock(record);
}

std::vector<uint8_t> SaveZoneState(ZoneResource* zone)
{
  ZoneContent& content = zone ? zone->GetContent() : ZoneSceneManager::Get()->GetMainLayer();
  ZoneContent::ObjectList objects = content.GetObjects();
  std::ranges::stable_sort(objects, {}, [](const auto& object) { return GetSavingOrder(*object); });
  VaelSaveGame stream;
  stream.WriteBlock(SaveAIZone(zone));
  for (const VSmartPtr<VisTypedEngineObject_cl>& object : objects)
  {
    // Skip objects whose reference string does not resolve back to them.
    if (ResolveObjectReference(FormatObjectReference(object).AsChar()) != object)
      continue;
    WriteRecord(stream, *object);
    for (IVObjectComponent* component : object->GetComponents())
      WriteRecord(stream, *component);
  }
  return stream.TakeData();
}

// Restoring

namespace
{
struct ObjectRecord
{
  ZoneResource* zone;
  VString reference;
  int twins;  // number of earlier records with the same reference
  int start;  // position in the zone's state
  VaelSaveGame data;
  VWeakPtr<VisTypedEngineObject_cl> object;  // null until the object was found
};

void ReadRecords(const ZoneState& state, std::vector<ObjectRecord>& records)
{
  VaelSaveGame stream(state.data);
  LoadAIZone(state.zone, stream.ReadBlock());
  std::unordered_map<std::string, int> counts;
  while (stream.GetRemaining() > 0)
  {
    VString reference;
    stream.ReadString(reference);
    const int start = static_cast<int>(stream.GetPosition() + sizeof(int32_t));
    records.push_back({state.zone, reference, counts[reference.AsChar()]++, start, stream.ReadBlock(), nullptr});
  }
}

// Puts an object into the zone in which it was saved. That may differ from the zone whose file has created it, for
// example for a body that was dragged there.
void PutIntoZone(VisTypedEngineObject_cl& object, ZoneResource* zone)
{
  if (auto* enemy = VCast<Enemy>(&object); enemy && enemy->GetParentZone() != zone)
    enemy->ChangeZone(zone);
  else if (&object != VaelGame::Get()->m_Avatar)
    object.SetParentZone(zone);
}

int GetDepth(VisTypedEngineObject_cl* object)
{
  const auto* object3D = VCast<VisObject3D_cl>(object);
  return object3D && object3D->GetParent() ? 1 + GetDepth(object3D->GetParent()) : 0;
}

// Restores the transforms. Parents come before their children, because they move them. Components are skipped: they
// have no transform, and may not exist until their owner has read its own state.
void RestoreGeneralParts(std::vector<ObjectRecord>& records)
{
  std::vector<std::pair<int, ObjectRecord*>> order;
  for (ObjectRecord& record : records)
  {
    VisTypedEngineObject_cl* object = ResolveQualifiedObjectReference(record.reference.AsChar());
    if (!object || object->IsOfType(IVObjectComponent::s_Type))
      continue;
    record.object = object;
    order.emplace_back(GetDepth(object), &record);
  }
  std::ranges::stable_sort(order, {}, &std::pair<int, ObjectRecord*>::first);
  for (const auto& [depth, record] : order)
  {
    PutIntoZone(*record->object.Get(), record->zone);
    ExchangeGeneralPart(record->data, *record->object.Get());
  }
}

// Finds the component of a record. Several components of an owner may have the same reference. Their records have the
// same order as the components.
IVObjectComponent* FindComponent(const ObjectRecord& record)
{
  auto* first = VCast<IVObjectComponent>(ResolveQualifiedObjectReference(record.reference.AsChar()));
  if (!first || !first->GetOwner())
    return nullptr;
  int twins = 0;
  for (IVObjectComponent* component : first->GetOwner()->GetComponents())
  {
    if (FormatObjectReference(component) == record.reference && twins++ == record.twins)
      return component;
  }
  return nullptr;
}

void RestoreOwnState(ObjectRecord& record)
{
  if (!record.object)
    record.object = FindComponent(record);
  if (!record.object && record.data.GetData().empty())
    return;  // nothing is lost, because the renderer creates such components when it first sees the light
  if (!record.object)
  {
    const int length = static_cast<int>(record.data.GetPosition() + record.data.GetRemaining());
    return VisError_cl::Warning(
        "VaelSaveGame::LoadAllObjetcs: couldn't find object [%s], setting stream to: %i = %i + %i (end = start + len)",
        record.reference.AsChar(), record.start + length, record.start, length);
  }
  ExchangeOwnState(record.data, *record.object.Get());
  if (record.data.HasOverrun() || record.data.GetRemaining() > 0)
    VisError_cl::Warning("VaelSaveGame::LoadAllObjetcs: [%s] has read %s than was saved of it",
                         record.reference.AsChar(), record.data.HasOverrun() ? "more" : "less");
}
}

void RestoreZoneStates(const std::vector<ZoneState>& states)
{
  std::vector<ObjectRecord> records;
  for (const ZoneState& state : states)
    ReadRecords(state, records);
  RestoreGeneralParts(records);
  std::ranges::for_each(records, RestoreOwnState);
}

void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state)
{
  RestoreZoneStates({{zone, state}});
}
