/*
 * Detects entities that enter or leave trigger boxes and passes these events along links to other
 * objects. In each think, a box tests the special entity and the observed entities, which are
 * shared by all boxes, and compares the result with its own list of entities inside. A change
 * fires one of the box's four sources, which calls its linked targets, and each target sends a
 * message to its owner. Links are stored on both sides, so either destructor can undo them.
 */
#include "Engine/Scene/Trigger.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"

#include <algorithm>
#include <cmath>
#include <utility>

V_DEFINE_CLASS(VisTriggerSourceComponent_cl, IVObjectComponent, Vision::EngineModule);
V_DEFINE_CLASS(VisTriggerTargetComponent_cl, IVObjectComponent, Vision::EngineModule);
V_DEFINE_CLASS(TriggerBoxEntity_cl, VisBaseEntity_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(TriggerBoxEntity_cl, TriggerBoxEntity_BuildVarList, "Trigger box");

// Sources and targets

VisTriggerSourceComponent_cl::~VisTriggerSourceComponent_cl()
{
  // Unlink shortens m_Targets, so the loop takes the last entry until none is left instead of
  // iterating.
  while (!m_Targets.empty())
    Unlink(m_Targets.back());
}

VisTriggerTargetComponent_cl::~VisTriggerTargetComponent_cl()
{
  while (!m_Sources.empty())
    m_Sources.back()->Unlink(this);
}

void VisTriggerSourceComponent_cl::LinkTo(VisTriggerTargetComponent_cl* target)
{
  if (std::ranges::find(m_Targets, target) != m_Targets.end())
    return;
  m_Targets.push_back(target);
  target->m_Sources.push_back(this);
}

void VisTriggerSourceComponent_cl::Unlink(VisTriggerTargetComponent_cl* target)
{
  if (std::erase(m_Targets, target) > 0)
    std::erase(target->m_Sources, this);
}

void VisTriggerSourceComponent_cl::TriggerAllTargets()
{
  if (std::exchange(m_IsFiring, true))
    return;  // ends the recursion if doors and switches are linked in a ring
  // The index and the fresh count allow a target's reaction to link or unlink targets, which would
  // invalidate iterators.
  for (int i = 0; i < GetTargetCount(); ++i)
    GetTarget(i)->OnTrigger(this);
  m_IsFiring = false;
}

void VisTriggerTargetComponent_cl::OnTrigger(VisTriggerSourceComponent_cl* source)
{
  // Both pointers travel as integers, first the source, then this target, so the receiver must
  // cast them back in that order.
  VisGame_cl::SendMsg(GetOwner(), VAEL_MSG_TRIGGER, reinterpret_cast<intptr_t>(source),
                      reinterpret_cast<intptr_t>(this));
}

// Watched entities

static VWeakPtr<VisBaseEntity_cl> g_SpecialEntity;
static bool g_IsSpecialEntityTeleporting = false;
static std::vector<VWeakPtr<VisBaseEntity_cl>> g_ObservedEntities;

// Removes the entity, and all entities that no longer exist.
static void EraseEntity(std::vector<VWeakPtr<VisBaseEntity_cl>>& entities, const VisBaseEntity_cl* entity)
{
  std::erase_if(entities, [&](const auto& other) { return !other || other.Get() == entity; });
}

void TriggerBoxEntity_cl::ForgetInAllBoxes(const VisBaseEntity_cl* entity)
{
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    if (auto* box = VCast<TriggerBoxEntity_cl>(VisElementManager_cl::GetElement(i)))
      EraseEntity(box->m_Inside, entity);
  }
}

void TriggerBoxEntity_cl::SetSpecialEntity(VisBaseEntity_cl* entity)
{
  if (entity == g_SpecialEntity.Get())
    return;
  // The old entity leaves the boxes without an event. If it is also observed, it can enter them
  // again as an object.
  ForgetInAllBoxes(g_SpecialEntity.Get());
  g_SpecialEntity = entity;
  g_IsSpecialEntityTeleporting = false;  // the previous entity may have left the scene in the middle of a teleport
}

void TriggerBoxEntity_cl::SetSpecialEntityTeleporting(int teleporting)
{
  g_IsSpecialEntityTeleporting = teleporting != 0;
}

void TriggerBoxEntity_cl::AddObservedEntity(VisBaseEntity_cl* entity)
{
  // Erasing first keeps each entity in the list only once.
  EraseEntity(g_ObservedEntities, entity);
  g_ObservedEntities.emplace_back(entity);
}

void TriggerBoxEntity_cl::RemoveObservedEntity(VisBaseEntity_cl* entity)
{
  EraseEntity(g_ObservedEntities, entity);
  ForgetInAllBoxes(entity);
}

// Boxes

TriggerBoxEntity_cl::TriggerBoxEntity_cl()
{
  // The position of a name is its Event value, so the order must match the enum.
  constexpr const char* kSourceIDs[kEventCount] = {"OnAvatarEnter", "OnAvatarLeave", "OnObjectEnter", "OnObjectLeave"};
  for (int i = 0; i < kEventCount; ++i)
  {
    m_Sources[i] = new VisTriggerSourceComponent_cl(kSourceIDs[i]);
    AddComponent(m_Sources[i]);
  }
}

void TriggerBoxEntity_cl::TriggerBoxEntity_BuildVarList(VARIABLE_LIST& list)
{
  VisBaseEntity_BuildVarList(list);
  list.Add<&TriggerBoxEntity_cl::m_Shape>("Shape", "Box", "Form of the watched space", "Box/Sphere/Cylinder");
  list.Add<&TriggerBoxEntity_cl::m_Size>("Size", "100/100/100", "Edge lengths around the position");
  list.Add<&TriggerBoxEntity_cl::m_Radius>("Radius", "50", "Radius of a sphere");
  list.Add<&TriggerBoxEntity_cl::m_IsOriented>("Oriented", "FALSE", "Turn the box with the entity");
  list.Add<&TriggerBoxEntity_cl::m_RemoveAfterTrigger>("RemoveAfterTrigger", "FALSE", "Trigger only once");
}

void TriggerBoxEntity_cl::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.Exchange(m_Shape, m_Size, m_Radius, m_IsOriented, m_RemoveAfterTrigger);
}

hkvAlignedBBox TriggerBoxEntity_cl::GetLocalBox() const
{
  hkvVec3 half = m_Size * 0.5f;
  // The y size of a cylinder is ignored: a size of 100/40/60 gives the half extents 50/50/30.
  if (m_Shape == VTriggerShape::Sphere)
    half = {m_Radius, m_Radius, m_Radius};
  else if (m_Shape == VTriggerShape::Cylinder)
    half.y = half.x;
  return {-half, half};
}

hkvAlignedBBox TriggerBoxEntity_cl::GetWorldBox() const
{
  hkvVec3 half = GetLocalBox().m_vMax;
  if (m_Shape == VTriggerShape::Box && m_IsOriented)
  {
    const hkvMat3& rotation = GetRotationMatrix();
    const hkvVec3 edges[3] = {rotation.GetColumn(0) * half.x, rotation.GetColumn(1) * half.y,
                              rotation.GetColumn(2) * half.z};
    // The half extent along a world axis is the sum of the absolute parts of the three rotated
    // half edges. A cube with half edges of 50, turned by 45 degrees about z, gives 35.4 + 35.4 =
    // 70.7 in x and y, and 50 in z.
    for (int axis = 0; axis < 3; ++axis)
      half[axis] = std::abs(edges[0][axis]) + std::abs(edges[1][axis]) + std::abs(edges[2][axis]);
  }
  return {GetPosition() - half, GetPosition() + half};
}

bool TriggerBoxEntity_cl::ContainsPoint(const hkvVec3& point) const
{
  const hkvVec3 offset = point - GetPosition();
  switch (m_Shape)
  {
    case VTriggerShape::Sphere:
      return offset.GetLengthSquared() <= m_Radius * m_Radius;
    case VTriggerShape::Cylinder:
      // The local box limits the height, and the distance in the xy plane limits the circle.
      return GetLocalBox().Contains(offset) && hkvVec2(offset.x, offset.y).GetLength() <= m_Size.x * 0.5f;
    case VTriggerShape::Box:
      break;
  }
  // The transposed rotation is the inverse one, so it turns the offset into the box's own axes.
  return GetLocalBox().Contains(m_IsOriented ? GetRotationMatrix().GetTransposed() * offset : offset);
}

void TriggerBoxEntity_cl::SetWatching(bool isWatching)
{
  SetThinkFunctionStatus(isWatching);
  if (isWatching)
    return;
  // With both lists empty, an entity that stands inside when watching resumes counts as entering,
  // and its old place is not taken for the start of a way.
  m_Inside.clear();
  m_LastPlaces.clear();
}

void TriggerBoxEntity_cl::ThinkFunction()
{
  // Null matches no living entity, so this only drops those that no longer exist.
  EraseEntity(m_Inside, nullptr);
  VisBaseEntity_cl* special = g_SpecialEntity.Get();
  // Forgetting the place before a teleport keeps the jump from counting as a way through the box.
  // The entity stays in m_Inside, so it can still leave properly afterwards.
  std::erase_if(m_LastPlaces, [&](const Place& last) {
    return !last.entity || (last.entity.Get() == special && g_IsSpecialEntityTeleporting);
  });
  if (special && !g_IsSpecialEntityTeleporting)
    Watch(*special, kAvatarEnter, kAvatarLeave);
  // Any event may change the observed list, or stop or remove this box, hence the index and the
  // repeated check.
  for (size_t i = 0; i < g_ObservedEntities.size() && IsWatching(); ++i)
  {
    VisBaseEntity_cl* entity = g_ObservedEntities[i].Get();
    // An entity that is both special and observed only fires the avatar events.
    if (entity && entity != special)
      Watch(*entity, kObjectEnter, kObjectLeave);
  }
}

void TriggerBoxEntity_cl::Watch(VisBaseEntity_cl& entity, Event enter, Event leave)
{
  // Uses the middle of the body, because the feet stand on the very edge of a box on the floor.
  const hkvVec3 center = entity.GetBoundingBox().GetCenter();
  const bool hasPassed = HasPassedThrough(entity, center);  // must be called in each frame
  const bool isInside = ContainsPoint(center) || hasPassed;
  const auto place = std::ranges::find(m_Inside, &entity, &VWeakPtr<VisBaseEntity_cl>::Get);
  if (isInside == (place != m_Inside.end()))
    return;
  // The list is updated before firing, because a reaction may change it, for example through
  // SetWatching(false), and place would then be invalid.
  if (isInside)
    m_Inside.emplace_back(&entity);
  else
    m_Inside.erase(place);
  Fire(isInside ? enter : leave);
}

// True if the entity has crossed the box since the previous frame, which may have been long. It then counts as inside
// for one frame.
bool TriggerBoxEntity_cl::HasPassedThrough(VisBaseEntity_cl& entity, const hkvVec3& center)
{
  constexpr float kLongestWay = 200.0f;  // an entity that has moved farther was put there
  constexpr float kStep = 10.0f;
  const auto place = std::ranges::find(m_LastPlaces, &entity, [](const Place& last) { return last.entity.Get(); });
  if (place == m_LastPlaces.end())
  {
    m_LastPlaces.push_back({&entity, center});
    return false;
  }
  // Stores the new center and takes the way from the old one in a single step.
  const hkvVec3 way = center - std::exchange(place->center, center);
  // A way of 45 gives 4 steps, so the points at 1/4, 2/4 and 3/4 are tested, 11.25 apart. The end
  // points are left to the test of the center in Watch. A way shorter than 20 has no points
  // between.
  const int steps = way.GetLength() < kLongestWay ? static_cast<int>(way.GetLength() / kStep) : 0;
  for (int i = 1; i < steps; ++i)
    if (ContainsPoint(center - way * (static_cast<float>(i) / static_cast<float>(steps))))
      return true;
  return false;
}

void TriggerBoxEntity_cl::Fire(Event event)
{
  // An event without targets does not use up a box that triggers only once.
  if (m_Sources[event]->GetTargetCount() == 0)
    return;
  m_Sources[event]->TriggerAllTargets();
  if (!m_RemoveAfterTrigger)
    return;
  // IsWatching is now false, which also ends the loop in ThinkFunction.
  SetThinkFunctionStatus(false);
  Remove();
}
