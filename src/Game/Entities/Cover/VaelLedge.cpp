/*
 * Turns the top edge of a docking object into a line in the world, and derives from it where the
 * avatar hangs and where he lands behind it. OnLoaded computes the line once, after the sides have
 * been read; the queries only read it. ComputeClimbPositions builds on GetLedgePoint, which can
 * let FollowView shift the point along the line. The selection manager knows the ledge while it is
 * usable.
 */
#include "Game/Entities/Cover/VaelLedge.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(VaelLedge, VaelDockingObject, GameModule);
V_REGISTER_VARIABLES(VaelLedge, VaelDockingObject_BuildVarList, "An edge that the player can hang on and climb over");

// Life

VaelLedge::VaelLedge()
{
  // A new ledge is usable from the start, and OnUsableChanged runs only on a change, so it has to
  // register here.
  if (SelectionManager* selection = GetSelectionManager())
    selection->RegisterEntity(this);
}

VaelLedge::~VaelLedge()
{
  if (SelectionManager* selection = GetSelectionManager())
    selection->UnregisterEntity(this);
}

void VaelLedge::OnUsableChanged()
{
  SelectionManager* selection = GetSelectionManager();
  if (selection && IsUsable())
    selection->RegisterEntity(this);
  else if (selection)
    selection->UnregisterEntity(this);
}

void VaelLedge::Serialize(VArchive& archive)
{
  VaelDockingObject::Serialize(archive);
  archive.Exchange(m_Flags[0], m_Flags[1]);
}

void VaelLedge::OnLoaded()
{
  VaelDockingObject::OnLoaded();
  ComputeLine();
}

// The line is directed so that the outside is on its left.
void VaelLedge::ComputeLine()
{
  // Equal ends mean that there is no line. They remain if the mesh is missing or no side is
  // enabled, and GetLedgePoint then returns false.
  m_Start = m_End = {};
  m_Depth = 1.0f;
  if (!GetMesh())
    return;
  const hkvAlignedBBox& box = GetMesh()->GetBoundingBox();
  const auto corner = [&](bool isMaxX, bool isMaxY) {
    return GetTransform().TransformPoint(
        {isMaxX ? box.m_vMax.x : box.m_vMin.x, isMaxY ? box.m_vMax.y : box.m_vMin.y, box.m_vMax.z});
  };
  const auto setLine = [&](const hkvVec3& start, const hkvVec3& end, const hkvVec3& behindStart) {
    m_Start = start;
    m_End = end;
    m_Depth = start.GetDistanceTo(behindStart);
  };
  // The first match wins, in an order that differs from DockingSide. For a box with x from -50 to
  // 50 and y from -20 to 20, PlusX gives a line from (50, 20) to (50, -20) and a depth of 100,
  // measured to (-50, 20).
  if (HasSide(DockingSide::PlusX))
    setLine(corner(true, true), corner(true, false), corner(false, true));
  else if (HasSide(DockingSide::MinusX))
    setLine(corner(false, false), corner(false, true), corner(true, false));
  else if (HasSide(DockingSide::MinusY))
    setLine(corner(true, false), corner(false, false), corner(true, true));
  else if (HasSide(DockingSide::PlusY))
    setLine(corner(false, true), corner(true, true), corner(false, false));
}

// Places

bool VaelLedge::GetLedgePoint(const hkvVec3& query, hkvVec3& point, hkvVec3& normal, const Search& search) const
{
  // A query point exactly on the boundary, with a result of 0, is still accepted. FollowView is
  // stricter and demands a positive result.
  if (m_Start == m_End || ProjectPointOntoSegment(query, m_Start, m_End, point) < 0.0f)
    return false;
  if (const VisContextCamera_cl* camera = search.isAlongView ? GetMainCamera() : nullptr)
    FollowView(*camera, query, search, point);
  // Turns the line by 90 degrees to its left, which is why ComputeLine must keep its direction.
  // From (50, 20) to (50, -20), this gives (40, 0), normalized to (1, 0).
  normal = hkvVec3(m_Start.y - m_End.y, m_End.x - m_Start.x, 0.0f).GetNormalized();
  return true;
}

// Moves the query point along the view as long as it gets nearer to the ledge.
void VaelLedge::FollowView(const VisContextCamera_cl& camera, const hkvVec3& query, const Search& search,
                           hkvVec3& point) const
{
  constexpr int kSteps = 10;
  // The search starts from the query's own distance, so a view that begins farther from the ledge
  // than the query leaves the point as it is.
  float nearest = (query - point).GetLengthSquared();
  for (int i = 0; i < kSteps; ++i)
  {
    // The far distance itself isn't reached: from 100 to 300, the steps are 100, 120 and so on up
    // to 280.
    const float distance =
        search.nearDistance + static_cast<float>(i) * (search.farDistance - search.nearDistance) / kSteps;
    const hkvVec3 viewed = camera.GetPosition() + camera.GetDirection() * distance;
    hkvVec3 candidate;
    const bool isInFront = ProjectPointOntoSegment(viewed, m_Start, m_End, candidate) > 0.0f;
    // Ends at the first step that lies behind the ledge or farther from it than the one before,
    // and keeps the last good point.
    if (!isInFront || (viewed - candidate).GetLengthSquared() > nearest)
      return;
    nearest = (viewed - candidate).GetLengthSquared();
    point = candidate;
  }
}

bool VaelLedge::ComputeClimbPositions(const hkvVec3& query, ClimbPositions& positions, bool checksCapsule,
                                      const Search& search) const
{
  constexpr float kRadiusScale = 0.75f;
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !GetLedgePoint(query, positions.ledgePoint, positions.normal, search))
    return false;
  positions.teleport = positions.ledgePoint + positions.normal * avatar->m_Properties.LedgeTeleportOffset_Lookdir +
                       hkvVec3(0.0f, 0.0f, avatar->m_Properties.LedgeTeleportOffset_Z);
  // The depth is added so that the place lies beyond the whole box: an offset of 30 and a depth of
  // 100 put it 130 behind the line.
  positions.jumpOver = positions.ledgePoint -
                       positions.normal * (avatar->m_Properties.LedgeOverlapTestOffset_Lookdir + m_Depth) +
                       hkvVec3(0.0f, 0.0f, avatar->m_Properties.LedgeOverlapTestOffset_Z);
  // Tests just the hanging position, not the one behind the ledge. If it is blocked, the positions
  // are filled in all the same.
  return !checksCapsule || VaelGame::Get()->GetCoverFinder().TestCapsule(
                               positions.teleport, true, g_AvatarSwitches.ledgeShowDebugCapsule, kRadiusScale) == 0;
}
