#include "Game/World/ZoneState.h"

#include "Engine/Base/Error.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"
#include "Game/World/ObjectReference.h"
#include "Game/World/ObjectState.h"
#include "Game/World/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/ZoneSceneManager.h"

#include <algorithm>

// A zone's state is a row of records: the reference text of an object or component, and a block with what is saved of
// it. The knowledge of the zone's AI stands before them.

// Saving

// Lights, meshes and blockers; then entities; then characters; then cutscenes, which take hold of them again.
static int GetSavingOrder(const VisTypedEngineObject_cl* object)
{
  return object->IsOfType(VisBaseEntity_cl::s_Type) ? 1 : 0;
}

// Only what its text alone finds again: another one's state would be worse than none.
static void WriteRecord(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  const VString reference = FormatObjectReference(&object);
  if (reference.IsEmpty() || ResolveQualifiedObjectReference(reference.AsChar()) != &object)
    return;
  VaelSaveGame record;
  if (VisObject3D_cl* object3D = VCast<VisObject3D_cl>(&object))
  {
    ExchangePlace(record, *object3D);
    ExchangeActivity(record, *object3D);
  }
  ExchangeOwnState(record, object);
  stream.WriteString(reference);
  stream.WriteBlock(record);
}

std::vector<uint8_t> SaveZoneState(ZoneResource* zone)
{
  ZoneContent& content = zone ? zone->GetContent() : ZoneSceneManager::Get()->GetMainLayer();
  ZoneContent::ObjectList objects = content.GetObjects();
  std::ranges::stable_sort(objects, {}, [](const auto& object) { return GetSavingOrder(object); });
  VaelSaveGame stream;
  for (const VSmartPtr<VisTypedEngineObject_cl>& object : objects)
  {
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
  int start;  // in the zone's state
  VaelSaveGame data;
  VWeakPtr<VisTypedEngineObject_cl> object;  // null until it is found
};

void ReadRecords(const ZoneState& state, std::vector<ObjectRecord>& records)
{
  VaelSaveGame stream(state.data);
  while (stream.GetRemaining() > 0)
  {
    VString reference;
    stream.ReadString(reference);
    const int start = static_cast<int>(stream.GetPosition() + sizeof(int32_t));
    records.push_back({state.zone, reference, start, stream.ReadBlock(), nullptr});
  }
}

// A guard that has walked from zone to zone, a body that was carried: it came with the file of another one.
void PutIntoZone(VisObject3D_cl& object, ZoneResource* zone)
{
  if (&object != VaelGame::Get()->m_Avatar)
    object.SetParentZone(zone);
}

int GetDepth(const VisObject3D_cl* object)
{
  int depth = 0;
  while ((object = object->GetParent()))
    ++depth;
  return depth;
}

// Parents before their children, which they take along.
void PlaceObjects(std::vector<ObjectRecord>& records)
{
  std::vector<std::pair<int, ObjectRecord*>> order;
  for (ObjectRecord& record : records)
  {
    VisObject3D_cl* object = VCast<VisObject3D_cl>(ResolveQualifiedObjectReference(record.reference.AsChar()));
    record.object = object;
    if (object)
      order.emplace_back(GetDepth(object), &record);
  }
  std::ranges::stable_sort(order, {}, &std::pair<int, ObjectRecord*>::first);
  for (const auto& [depth, record] : order)
  {
    auto* object = static_cast<VisObject3D_cl*>(record->object.Get());
    PutIntoZone(*object, record->zone);
    ExchangePlace(record->data, *object);
    ExchangeActivity(record->data, *object);
  }
}

void RestoreOwnState(ObjectRecord& record)
{
  if (!record.object)  // a component, which may have come with what its owner has read
    record.object = VCast<IVObjectComponent>(ResolveQualifiedObjectReference(record.reference.AsChar()));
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
  PlaceObjects(records);
  std::ranges::for_each(records, RestoreOwnState);
}

void RestoreZoneState(ZoneResource* zone, const std::vector<uint8_t>& state)
{
  RestoreZoneStates({{zone, state}});
}
