/*
 * Tracks the camper spots and camper boxes of a zone, works out which spots lie in which box, and
 * turns the text reference of a sniper point into a position. Spots announce themselves through
 * global callbacks; AICamperBoxMgr listens to these and to the callbacks for annotation boxes, and
 * keeps lists of raw pointers. Arrivals merely extend the lists: a box has no spots until
 * AssignSpots has matched the two, so queries for spots depend on that call. Sniper points are
 * independent of all this and resolve their reference after deserialization.
 */
#include "Game/AI/World/AICampers.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/App/GameModule.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(AICamperSpot, VisBaseEntity_cl, GameModule);
V_REGISTER_VARIABLES(AICamperSpot, VisBaseEntity_BuildVarList, "");
V_DEFINE_CLASS(AISniperPointBase, VaelComponent, GameModule);
V_REGISTER_VARIABLES(AISniperPointBase, AISniperPointBase_BuildVarList, "");
V_DEFINE_CLASS(AISniperPoint, AISniperPointBase, GameModule);
V_REGISTER_VARIABLES(AISniperPoint, AISniperPointBase_BuildVarList, "Position for Sniper AIs to shoot at the target.");

// Camper spots

void AICamperSpot::InitFunction()
{
  VisBaseEntity_cl::InitFunction();
  // The flag keeps a repeated InitFunction from announcing the spot again, which would put it into
  // m_Spots twice.
  if (std::exchange(m_IsRegistered, true))
    return;
  ObjectCallbackData data(&g_Callbacks.OnCamperSpotAdded, this);
  g_Callbacks.OnCamperSpotAdded.TriggerCallbacks(&data);
}

void AICamperSpot::DeInitFunction()
{
  // Announced before the base class deinitialises, so that handlers drop their pointers first.
  // Clearing the flag lets a later InitFunction announce the spot again, while a second
  // DeInitFunction announces nothing.
  if (std::exchange(m_IsRegistered, false))
  {
    ObjectCallbackData data(&g_Callbacks.OnCamperSpotRemoved, this);
    g_Callbacks.OnCamperSpotRemoved.TriggerCallbacks(&data);
  }
  VisBaseEntity_cl::DeInitFunction();
}

void AICamperSpot::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  archive.ExchangeVersion(1);
}

// Camper boxes

AICamperBoxMgr::AICamperBoxMgr(AIZone& zone) : m_Zone(zone)
{
  g_Callbacks.OnCamperSpotAdded.RegisterCallback(this);
  g_Callbacks.OnCamperSpotRemoved.RegisterCallback(this);
  g_Callbacks.OnAnnotationBoxAdded.RegisterCallback(this);
  g_Callbacks.OnAnnotationBoxRemoved.RegisterCallback(this);
}

// Only an added object must be in this zone. A removed object may have been moved to another zone before.
void AICamperBoxMgr::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  VisTypedEngineObject_cl* object = static_cast<ObjectCallbackData*>(data)->m_Object;
  // The callbacks are global, so objects of other zones arrive here, too. The sender tells which
  // event it is, and thereby which type the object may be cast to.
  const bool isInZone = object->GetParentZone() == m_Zone.GetZoneResource();
  if (data->m_pSender == &g_Callbacks.OnCamperSpotAdded && isInZone)
    m_Spots.push_back(static_cast<AICamperSpot*>(object));
  else if (data->m_pSender == &g_Callbacks.OnAnnotationBoxAdded && isInZone)
    AddBox(static_cast<VaelAnnotationBox*>(object));
  else if (data->m_pSender == &g_Callbacks.OnCamperSpotRemoved)
    RemoveSpot(static_cast<AICamperSpot*>(object));
  else if (data->m_pSender == &g_Callbacks.OnAnnotationBoxRemoved)
    std::erase_if(m_Boxes, [&](const auto& box) { return box->box == object; });
}

void AICamperBoxMgr::AddBox(VaelAnnotationBox* box)
{
  // Annotation boxes of other kinds are ignored. A new box starts without spots, even if some
  // already lie inside it.
  if (box->m_eBoxType == kAnnotationBox_CamperBox)
    m_Boxes.push_back(std::make_unique<AICamperBox>(AICamperBox{box, {}}));
}

void AICamperBoxMgr::RemoveSpot(AICamperSpot* spot)
{
  // The same pointer may be in m_Spots and also in m_UnassignedSpots or several boxes. It must
  // leave them all, or a later query would follow a dangling pointer. Erasing a spot that is not
  // there does nothing, which covers spots of other zones.
  std::erase(m_Spots, spot);
  std::erase(m_UnassignedSpots, spot);
  for (const std::unique_ptr<AICamperBox>& box : m_Boxes)
    std::erase(box->spots, spot);
}

void AICamperBoxMgr::AssignSpots()
{
  // Starts with all spots unassigned and lets each box strike out those inside it. The boxes copy
  // from m_Spots, not from the shrinking list, so with spots A, B, C, a box around A and B and
  // another around B, B ends up in both boxes and C alone stays unassigned.
  m_UnassignedSpots = m_Spots;
  for (const std::unique_ptr<AICamperBox>& box : m_Boxes)
  {
    const auto isInside = [&](const AICamperSpot* spot) { return box->box->ContainsPoint(spot->GetPosition()); };
    box->spots.clear();
    std::ranges::copy_if(m_Spots, std::back_inserter(box->spots), isInside);
    std::erase_if(m_UnassignedSpots, isInside);
  }
}

AICamperBox* AICamperBoxMgr::GetCamperBoxAt(const hkvVec3& point) const
{
  // Where boxes overlap, the one added first wins.
  const auto box = std::ranges::find_if(m_Boxes, [&](const auto& one) { return one->box->ContainsPoint(point); });
  return box == m_Boxes.end() ? nullptr : box->get();
}

void AICamperBoxMgr::CollectFreeSpots(const AICamperBox& box, std::vector<AICamperSpot*>& spots,
                                      const AIPositionSnapshot& snapshot)
{
  std::ranges::copy_if(box.spots, std::back_inserter(spots),
                       [&](const AICamperSpot* spot) { return snapshot.IsSpaceFreeOfOthers(spot->GetPosition()); });
}

AICamperBox* AICamperBoxMgr::FindBoxOfSpot(int64_t uniqueID) const
{
  // The pointer from FindSpotInBox serves as the condition. A spot in several boxes yields the box
  // added first; an unassigned spot yields null.
  const auto box = std::ranges::find_if(m_Boxes, [&](const auto& one) { return FindSpotInBox(*one, uniqueID); });
  return box == m_Boxes.end() ? nullptr : box->get();
}

AICamperSpot* AICamperBoxMgr::FindSpotInBox(const AICamperBox& box, int64_t uniqueID)
{
  const auto spot = std::ranges::find(box.spots, uniqueID, &AICamperSpot::GetUniqueID);
  return spot == box.spots.end() ? nullptr : *spot;
}

static void DrawCamperSpot(const AICamperSpot& spot, VColorRef color, bool depthTest)
{
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  const hkvVec3& position = spot.GetPosition();
  shapes.AddObjectAABB(position, hkvVec3(8, 8, 8), color, depthTest);
  shapes.AddLineEx(position, position + spot.GetDirection() * 50.0f, color, depthTest);
  shapes.AddTextEx("AICamperSpot", position, color);
}

void AICamperBoxMgr::DebugDraw(bool depthTest) const
{
  constexpr VColorRef kGreen(0, 255, 0), kBlue(0, 0, 255);
  for (const std::unique_ptr<AICamperBox>& box : m_Boxes)
  {
    const hkvMat3 rotation = box->box->GetRotationMatrix();
    const hkvVec3 size = box->box->m_vSize;
    // The box extends from its position along its rotated axes, so half the rotated size leads to
    // the middle: at the origin, unrotated, a size of (200, 100, 300) gives (100, 50, 150).
    GetDebugPrimitives().AddBox(box->box->GetPosition() + rotation * size * 0.5f, rotation, size, kGreen, depthTest);
    for (const AICamperSpot* spot : box->spots)
      DrawCamperSpot(*spot, kGreen, depthTest);
  }
  for (const AICamperSpot* spot : m_UnassignedSpots)
    DrawCamperSpot(*spot, kBlue, depthTest);
}

// Sniper points

void AISniperPointBase::AISniperPointBase_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&AISniperPointBase::Position>("Position", "", "Link to a position the Sniper AI is standing at.",
                                         "VaelReference");
}

void AISniperPointBase::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(Position);
}

void AISniperPointBase::ResolvePosition()
{
  // The tracker lives just for this statement, so the position is sampled once and does not follow
  // an object that moves later.
  if (const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(Position.AsChar()))
    m_ResolvedPosition = tracker->GetPosition();
}
