/*
 * Finds the places beside cover objects where a guard can stand, and offers them to position
 * queries by navmesh node. A manager keeps the covers of one zone and follows objects that are
 * added or removed. Rebuild lets each cover probe the mesh at the ends of its sides, sorts the
 * covers into accepted and rejected ones, and publishes a new index of spots. An index isn't
 * changed once it is published, so jobs can go on reading the one they hold. An added object has
 * no spots until the next Rebuild.
 */
#include "Game/AI/World/Search/AICovers.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace
{
// The bounding box of a cover object in world space.
struct CoverBox
{
  explicit CoverBox(const VaelCover& object)
  {
    // Without a mesh the box shrinks to the object's origin.
    const hkvAlignedBBox box = object.GetMesh() ? object.GetMesh()->GetBoundingBox() : hkvAlignedBBox({}, {});
    const hkvMat3 axes = object.GetTransform().GetRotation();  // its columns are as long as the object's scaling
    const hkvVec3 &x = axes.GetColumn(0), &y = axes.GetColumn(1), &z = axes.GetColumn(2);
    const hkvVec3 size = box.GetExtent() * 0.5f;
    center = object.GetTransform().TransformPoint(box.GetCenter());
    rotation = {x.GetNormalized(), y.GetNormalized(), z.GetNormalized()};
    // Scaling moves from the axes into the size: an extent of 100 along an axis of length 2 gives
    // a half size of 50 * 2 = 100. The rotation above is left with unit axes, so directions turned
    // by it keep their length.
    halfSize = {size.x * x.GetLength(), size.y * y.GetLength(), size.z * z.GetLength()};
  }
  hkvVec3 GetPoint(const hkvVec3& signs) const  // signs of 1 and -1 give a corner
  {
    return center + rotation * hkvVec3(signs.x * halfSize.x, signs.y * halfSize.y, signs.z * halfSize.z);
  }

  hkvVec3 center;
  hkvMat3 rotation;
  hkvVec3 halfSize;
};

// A lower corner of one of the box's sides, in the axes of the box. A cover spot is searched beside it.
struct CoverProbe
{
  DockingSide side;
  hkvVec3 corner;
  hkvVec3 edge;  // direction along the side, towards the outside at this corner
  AICoverSide stepOut;
  hkvVec3 normal;
};

// Each of the four sides has a probe at both ends. Right and left are meant for someone facing the
// box: on the MinusX side he looks along +X, so the end towards -Y is on his right. The edge must
// point out of the box at its corner, because FindSpot uses it both to move inwards and to step
// out.
constexpr CoverProbe kCoverProbes[] = {
    {DockingSide::MinusX, {-1, -1, -1}, {0, -1, 0}, kAICoverSide_Right, {-1, 0, 0}},
    {DockingSide::MinusX, {-1, 1, -1}, {0, 1, 0}, kAICoverSide_Left, {-1, 0, 0}},
    {DockingSide::PlusY, {-1, 1, -1}, {-1, 0, 0}, kAICoverSide_Right, {0, 1, 0}},
    {DockingSide::PlusY, {1, 1, -1}, {1, 0, 0}, kAICoverSide_Left, {0, 1, 0}},
    {DockingSide::PlusX, {1, 1, -1}, {0, 1, 0}, kAICoverSide_Right, {1, 0, 0}},
    {DockingSide::PlusX, {1, -1, -1}, {0, -1, 0}, kAICoverSide_Left, {1, 0, 0}},
    {DockingSide::MinusY, {1, -1, -1}, {1, 0, 0}, kAICoverSide_Right, {0, -1, 0}},
    {DockingSide::MinusY, {-1, -1, -1}, {-1, 0, 0}, kAICoverSide_Left, {0, -1, 0}},
};

// True if the direction from one point to the other is nearly the given one.
bool LeadsAlong(const hkvVec3& direction, const hkvVec3& from, const hkvVec3& to)
{
  constexpr float kMaxDegrees = 22.5f;
  const hkvVec3 way = to - from;
  // Equal points have no direction and therefore fail.
  return !way.IsZero() && direction.GetAngleBetween(way) <= kMaxDegrees;
}

std::shared_ptr<AICoverSpot> FindSpot(const NavMeshContainer& mesh, const CoverBox& box, const CoverProbe& probe)
{
  constexpr float kInset = 20.0f;  // distance from the end of the side
  constexpr float kStepOutLength = 90.0f;
  // The mesh ends some way before a wall, so the search must reach across that gap, one cell and
  // the inset. With a cell size of 10 and a wall distance of 40, the radius is 70.
  const float radius = mesh.GetCellSize() + mesh.GetWallDistance() + kInset;
  const hkvVec3 normal = box.rotation * probe.normal;
  const hkvVec3 edge = box.rotation * probe.edge;
  const hkvVec3 start = box.GetPoint(probe.corner) - edge * kInset;
  const NavMeshPoint place = mesh.searchNearestPoint(start, radius);
  // The nearest mesh point must lie almost straight out from the side. A point round the corner or
  // behind the side would not put the box between guard and threat.
  if (!place.node.IsValid() || !LeadsAlong(normal, start, place.position))
    return nullptr;

  auto spot = std::make_shared<AICoverSpot>();
  spot->position = place.position;
  spot->floor = mesh.GetFloorBelow(place.position);
  spot->direction = normal;
  spot->node = place.node;
  // The spot is about 20 inside the end of the side, so 90 along the edge comes out about 70 past
  // the corner. If the mesh doesn't continue there, the spot is kept without a step-out, and
  // GenerateSpots decides whether it is of use.
  const NavMeshPoint outside = mesh.searchNearestPoint(place.position + edge * kStepOutLength, radius);
  if (outside.node.IsValid() && LeadsAlong(edge, place.position, outside.position))
  {
    spot->side = probe.stepOut;
    spot->stepOut = edge;
  }
  return spot;
}
}

// Covers

static int g_CoverCount = 0;  // number of covers created so far

// The ID is a running number in order of creation and isn't the object's unique ID, which
// FindCoverByUniqueID compares.
AICover::AICover(VaelCover& object) : m_Object(object), m_ID(g_CoverCount++) {}

AICoverSpot* AICover::GetSpot(int index) const
{
  return index >= 0 && index < GetSpotCount() ? m_Spots[static_cast<size_t>(index)].get() : nullptr;
}

int AICover::GetSpotIndex(const AICoverSpot* spot) const
{
  const auto place = std::ranges::find(m_Spots, spot, &std::shared_ptr<AICoverSpot>::get);
  // Returns -1 for an unknown spot, which GetSpot in turn answers with null.
  return place == m_Spots.end() ? -1 : static_cast<int>(place - m_Spots.begin());
}

// Jobs may still hold a spot, but guards can no longer choose it.
void AICover::DestroySpots()
{
  for (const std::shared_ptr<AICoverSpot>& spot : m_Spots)
  {
    // This must happen before the list is cleared, since afterwards the cover can't reach spots
    // that a job or an index still holds.
    spot->cover = nullptr;
    spot->referrers.Clear();
  }
  m_Spots.clear();
  m_Height = 0.0f;
}

void AICover::GenerateSpots(const NavMeshContainer& mesh)
{
  DestroySpots();
  const CoverBox box(m_Object);
  float lowest = std::numeric_limits<float>::max();
  for (const CoverProbe& probe : kCoverProbes)
  {
    const std::shared_ptr<AICoverSpot> spot = m_Object.HasSide(probe.side) ? FindSpot(mesh, box, probe) : nullptr;
    if (!spot)
      continue;
    lowest = std::min(lowest, spot->position.z);
    m_Spots.push_back(spot);
  }
  if (m_Spots.empty())
    return;
  // Measured from the lowest spot found to the middle of the box's top: a top at 150 and a lowest
  // spot at 10 give 140. Spots removed below still count for the lowest point.
  m_Height = box.GetPoint({0, 0, 1}).z - lowest;
  if (m_Height > kAIMaxLowCoverHeight)  // Nobody can shoot over a high cover, so it only has spots at open ends.
    std::erase_if(m_Spots, [](const auto& spot) { return spot->side == kAICoverSide_NoStepOut; });
  for (const std::shared_ptr<AICoverSpot>& spot : m_Spots)
  {
    spot->coverHeight = m_Height;
    // The spots point back to this object, so a cover mustn't change its address; the manager
    // therefore holds covers by unique_ptr.
    spot->cover = this;
  }
}

// The index

void AICoverIndex::GetSpotsOnNode(GlobalNodeID node, std::vector<const AICoverSpot*>& spots) const
{
  // The binary search relies on PublishIndex having sorted the spots by node, which also puts all
  // spots of a node next to each other. They are appended to the caller's list.
  auto spot = std::ranges::lower_bound(m_Spots, node, {}, &AICoverSpot::node);
  for (; spot != m_Spots.end() && (*spot)->node == node; ++spot)
    spots.push_back(spot->get());
}

// The manager

static std::vector<AICoverMgr*> g_CoverMgrs;  // in the order of their creation

// Starts with an empty index, so that a query created before the first Rebuild has one to read.
AICoverMgr::AICoverMgr(AIZone& zone) : m_Zone(zone), m_Index(std::make_shared<AICoverIndex>())
{
  g_CoverMgrs.push_back(this);
  g_Callbacks.OnCoverAdded.RegisterCallback(this);
  g_Callbacks.OnCoverRemoved.RegisterCallback(this);
}

AICoverMgr::~AICoverMgr()
{
  std::erase(g_CoverMgrs, this);
}

void AICoverMgr::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  auto* object = static_cast<VaelCover*>(static_cast<ObjectCallbackData*>(data)->m_Object);
  // Both callbacks arrive here, and the sender tells them apart. A removal needs no check of the
  // zone, because an object of another zone matches nothing in the lists.
  if (data->m_pSender == &g_Callbacks.OnCoverRemoved)
    RemoveCover(*object);
  else if (object->GetParentZone() == m_Zone.GetZoneResource())
    m_Covers.push_back(std::make_unique<AICover>(*object));  // the next rebuild generates its spots
}

void AICoverMgr::RemoveCover(const VaelCover& object)
{
  const auto isOfObject = [&](const auto& cover) { return &cover->GetObject() == &object; };
  // These two lists hold plain pointers into m_Covers, so they must be cleaned before the covers
  // are destroyed there.
  std::erase_if(m_Accepted, isOfObject);
  std::erase_if(m_Rejected, isOfObject);
  if (std::erase_if(m_Covers, isOfObject) > 0)
    PublishIndex();
}

void AICoverMgr::Rebuild()
{
  m_Accepted.clear();
  m_Rejected.clear();
  const NavMeshContainer* mesh = GetSceneNavMesh();
  for (const std::unique_ptr<AICover>& cover : m_Covers)
  {
    // Without a mesh all covers lose their spots and count as rejected, which makes the published
    // index empty. The same happens to a high cover that has no open end.
    mesh ? cover->GenerateSpots(*mesh) : cover->DestroySpots();
    (cover->GetSpotCount() > 0 ? m_Accepted : m_Rejected).push_back(cover.get());
  }
  PublishIndex();
}

// Replaces the index. Jobs that still read the old one keep it alive.
void AICoverMgr::PublishIndex()
{
  // The new index is filled and sorted before it replaces the old one, and it shares the spots
  // with the covers instead of copying them.
  auto index = std::make_shared<AICoverIndex>();
  for (const AICover* cover : m_Accepted)
    index->m_Spots.insert(index->m_Spots.end(), cover->m_Spots.begin(), cover->m_Spots.end());
  std::ranges::stable_sort(index->m_Spots, {}, &AICoverSpot::node);
  m_Index = std::move(index);
}

AICover* AICoverMgr::FindCoverByUniqueID(int64_t id) const
{
  const auto cover =
      std::ranges::find_if(m_Covers, [&](const auto& one) { return one->GetObject().GetUniqueID() == id; });
  return cover == m_Covers.end() ? nullptr : cover->get();
}

// Debugging

static void ReportCovers(const ConsoleArgs&)
{
  DebugPrint("--- Cover statistics ---\n");
  for (const AICoverMgr* manager : g_CoverMgrs)
    manager->Report();
}

void RegisterCoverConsoleCommands()
{
  new ConsoleCommand("AICoverMgr_ReportCovers",
                     "print the no. of valid + rejected covers of all AICoverMgr instances to the console",
                     ReportCovers);
}

void AICoverMgr::Report() const
{
  const ZoneResource* zone = m_Zone.GetZoneResource();
  DebugPrint("zone: %s\n", zone ? zone->GetZoneName().AsChar() : "(default zone)");
  DebugPrint("  covers accepted: %u\n", static_cast<unsigned int>(m_Accepted.size()));
  DebugPrint("  covers rejected: %u\n\n", static_cast<unsigned int>(m_Rejected.size()));
}

static constexpr VColorRef kCoverBlue(0, 0, 255);

static void DrawCoverSpot(const AICoverSpot& spot, bool depthTest)
{
  constexpr VColorRef kCyan(0, 255, 255), kMagenta(255, 0, 255);
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  // White points away from the cover, cyan shows the way of the step-out, and magenta leads to the
  // middle of the spot's node.
  shapes.AddLineEx(spot.position, spot.position + spot.direction * 40.0f, kDebugWhite, depthTest);
  if (spot.side != kAICoverSide_NoStepOut)
    shapes.AddLineEx(spot.position, spot.position + spot.stepOut * 100.0f, kCyan, depthTest);
  const NavMeshContainer* mesh = GetSceneNavMesh();
  const NavMeshNode* node = mesh ? mesh->FindNode(spot.node) : nullptr;
  // The spot may come from a mesh that has since been replaced, so its node need not exist.
  if (!node)
    return;
  shapes.AddTextEx(FormatString("[%u:%u]", spot.node.GetSectorIndex(), spot.node.GetNodeIndex()), spot.position);
  shapes.AddLineEx(spot.position, node->middle, kMagenta, depthTest);
}

static void DrawCoverBox(const AICover& cover, VColorRef color, VColorRef idColor, bool depthTest)
{
  constexpr VColorRef kGreen(0, 255, 0);
  constexpr struct
  {
    DockingSide side;
    const char* name;
    hkvVec3 face;
  } kSides[] = {{DockingSide::PlusX, "FRONT", {1, 0, 0}},
                {DockingSide::MinusX, "BACK", {-1, 0, 0}},
                {DockingSide::PlusY, "LEFT", {0, 1, 0}},
                {DockingSide::MinusY, "RIGHT", {0, -1, 0}}};

  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  const CoverBox box(cover.GetObject());
  shapes.AddBox(box.center, box.rotation, box.halfSize * 2.0f, color, depthTest);
  // A cover for which no spot was found has a height of 0 and is therefore labelled LOW.
  shapes.AddTextEx(
      FormatString(cover.GetHeight() <= kAIMaxLowCoverHeight ? "LOW (%f)" : "HIGH (%f)", cover.GetHeight()), box.center,
      color);
  shapes.AddTextEx(FormatString("[%i]", cover.GetID()), box.center + hkvVec3(0, 0, 100), idColor);
  // A face vector with a single 1 or -1 gives the middle of that side. Green marks the sides that
  // the object offers for cover, blue the others.
  for (const auto& [side, name, face] : kSides)
    shapes.AddTextEx(name, box.GetPoint(face), cover.GetObject().HasSide(side) ? kGreen : kCoverBlue);
}

void AICoverMgr::DrawCover(const AICover& cover, bool depthTest)
{
  constexpr VColorRef kYellow(255, 255, 0);
  for (int i = 0; i < cover.GetSpotCount(); ++i)
    DrawCoverSpot(*cover.GetSpot(i), depthTest);
  DrawCoverBox(cover, kDebugWhite, kYellow, depthTest);
}

void AICoverMgr::DrawRejectedCover(const AICover& cover, bool depthTest)
{
  DrawCoverBox(cover, kCoverBlue, kCoverBlue, depthTest);
}
