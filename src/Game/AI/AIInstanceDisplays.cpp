/*
 * Shows a guard's state for debugging in three forms: text lines above it, shapes in the level and
 * a printout. The tables kTextDisplays and kShapeDisplays pair a switch of g_AIDebug with a
 * function that receives the guard's AIContext. AddTextLines and DrawShapes walk these tables and
 * call the functions whose switch is on, so a simple new display needs just a new row. Displays
 * that need more than a switch, such as the coloured awareness or the view cone, are handled
 * before the loops. PrintDetails doesn't look at the switches.
 */
#include "Engine/Scene/Path.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <cmath>

// Text lines above the guard

namespace
{
VString DescribeZone(const AIContext& ai)
{
  const auto* zone = VCast<ZoneResource>(ai.enemy->GetParentZone());
  // The placeholder gives both callers, the text display and PrintDetails, something to show for a
  // guard without a zone.
  return zone ? zone->GetZoneName() : "(zone is null)";
}

VString DescribeSubID(const AIContext& ai)
{
  // Without a mesh the subID isn't looked at and the message takes its place. With a mesh, an
  // empty subID is shown as the default one.
  if (!ai.enemy->GetMesh())
    return "(no valid characterDefSubID was provided to AIInstance::EngineInitFunction() prior)";
  const VString& subID = ai.characterDef->subID;
  return subID.IsEmpty() ? "subID: (default)" : "subID: '" + subID + "'";
}

// The display puts new lines above the older ones, so the heading is the last line.
VString DescribeCharacterDef(const AIContext& ai)
{
  const AICharacterDef& definition = *ai.characterDef;
  // The arguments must keep the order of the placeholders, with %i for HitPoints and %s for the
  // texts. The result has several lines, which AddTextLines splits up.
  return FormatString(
      "-----------------------------\nCharacterType: %s\nAnimSet: %s\nFootStepPrefix: %s\nGrenadeSet: %s\n"
      "HitPoints: %i\nSensorConfigSet: %s\nWeaponDef: %s\nBTAlias: %s\nsubID: %s\nmodel: %s\n"
      "------ AICharacterDef -------",
      GetAIName(definition.CharacterType), definition.AnimSet.AsChar(), definition.FootStepPrefix.AsChar(),
      definition.GrenadeSet.AsChar(), definition.HitPoints, definition.SensorConfigSet.AsChar(),
      definition.WeaponDef.AsChar(), definition.BTAlias.AsChar(), definition.subID.AsChar(), definition.model.AsChar());
}

VString DescribeSensorConfig(const AIContext& ai)
{
  const VString& set = ai.characterDef->SensorConfigSet;
  const VString& config = ai.sensor->GetConfig().name;
  return FormatString("sensor: %s / %s", set.IsEmpty() ? "???" : set.AsChar(),
                      config.IsEmpty() ? "???" : config.AsChar());
}

VString DescribeAmmo(const AIContext& ai)
{
  const Weapon* weapon = ai.enemy->GetWeapon();
  // The clip limits come from the weapon's definition, so there is nothing to compare without a
  // weapon and a message is shown instead.
  return weapon ? FormatString("ammo: %i / (min %i, max %i)", weapon->GetClip(), weapon->GetDef().clipSizeMin,
                               weapon->GetDef().clipSizeMax)
                : "(no weapon equipped)";
}

// The lambdas capture nothing, which is what lets them convert to plain function pointers. Because
// new lines go above older ones, a row further down in this table appears higher above the guard.
constexpr struct
{
  bool AIDebugVariables::*isShown;
  VString (*describe)(const AIContext& ai);
} kTextDisplays[] = {
    {&AIDebugVariables::ai_showSensorModification,
     [](const AIContext& ai) { return "senseMod: '" + ai.sensor->GetSensorModification().name + "'"; }},
    {&AIDebugVariables::ai_showZoneName, [](const AIContext& ai) { return "zone: " + DescribeZone(ai); }},
    {&AIDebugVariables::ai_showHitPoints,
     [](const AIContext& ai) { return FormatString("hitpoints: %i", ai.enemy->m_HitPoints); }},
    {&AIDebugVariables::ai_showAICharacterDefSubID, DescribeSubID},
    {&AIDebugVariables::ai_showAICharacterDef, DescribeCharacterDef},
    {&AIDebugVariables::ai_showAICharacterType,
     [](const AIContext& ai) { return VString(GetAIName(ai.characterDef->CharacterType)); }},
    {&AIDebugVariables::ai_showRemainingMoveDistance,
     [](const AIContext& ai) { return FormatString("remaining dist: %f", ai.enemyData->remainingPathLength); }},
    {&AIDebugVariables::ai_showAIStateType,
     [](const AIContext& ai) { return VString("state: ") + GetAIName(ai.knowledge->state.type); }},
    {&AIDebugVariables::ai_showRemainingAmmo, DescribeAmmo},
    {&AIDebugVariables::ai_showSensorConfig, DescribeSensorConfig},
    {&AIDebugVariables::ai_debugWeaponState,
     [](const AIContext& ai) {
       return VString("expected weapon state: ") + (ai.weaponState->isPulled ? "pulled" : "holstered");
     }},
    {&AIDebugVariables::ai_showAimTime,
     [](const AIContext& ai) { return FormatString("aim time: %f", ai.knowledge->aimTime); }},
};
}

void AIInstance::AddTextLines()
{
  constexpr VColorRef kColor(255, 255, 255), kInactiveColor(127, 127, 127);
  // Grey marks an inactive guard. This line is added first, so that lines added later stand above
  // it.
  if (g_AIDebug.ai_showUniqueDebugID)
    m_DebugMessages.AddLine(FormatString("# %i (%s)", m_Context.number, m_Context.name.AsChar()).AsChar(),
                            m_Context.enemy->IsActive() ? kColor : kInactiveColor);
  if (g_AIDebug.ai_showAwareness)
  {
    // Clamped for the colour; the text shows the value as it is. Without the clamp, an awareness
    // above 1 would give a redness that doesn't fit into uint8_t. An awareness of 0.25 gives
    // lround(63.75) = 64 and so the colour (64, 191, 0); 0 is pure green and 1 pure red.
    const float awareness = std::clamp(m_Knowledge.avatarAwareness, 0.0f, 1.0f);
    const auto redness = static_cast<uint8_t>(std::lround(255.0f * awareness));
    m_DebugMessages.Add(FormatString("awareness: %f", m_Knowledge.avatarAwareness).AsChar(),
                        VColorRef(redness, 255 - redness, 0), 0.0f);
  }
  // The switch is tested in both branches, so that a guard without a grenade set gets a message
  // while nothing is added if the switch is off.
  if (g_AIDebug.ai_showRemainingGrenades && m_Knowledge.grenadeSet)
    m_Knowledge.grenadeSet->AddDebugLines(m_Context);
  else if (g_AIDebug.ai_showRemainingGrenades)
    m_DebugMessages.AddLine("(has no grenade-set provided)", kColor);
  for (const auto& display : kTextDisplays)
  {
    // isShown points to a member and not to a value, so it is applied to g_AIDebug here and a
    // switch that was changed meanwhile takes effect in the next call.
    if (!(g_AIDebug.*display.isShown))
      continue;
    // A description can hold several lines, as that of DescribeCharacterDef does, and they are
    // added one at a time.
    for (const VString& line : SplitString(display.describe(m_Context).View(), '\n'))
      m_DebugMessages.AddLine(line.AsChar(), kColor);
  }
}

// Shapes in the level

namespace
{
constexpr VColorRef kShapeColor(0, 200, 255);
constexpr hkvVec3 kUp(0.0f, 0.0f, 1.0f);
constexpr int kCircleSegments = 32;

void MarkPlace(const hkvVec3& position, const VString& text)
{
  constexpr hkvVec3 kHalfSize(5.0f, 5.0f, 5.0f);
  GetDebugPrimitives().AddObjectAABB(position, kHalfSize, kShapeColor);
  GetDebugPrimitives().AddTextEx(text, position, kShapeColor);
}

// The circle lies flat in the level, since kUp is its normal.
void DrawCircle(const hkvVec3& center, float radius)
{
  GetDebugPrimitives().AddCircle(center, radius, kUp, kCircleSegments, kShapeColor);
}

// Marks each point with the label and its index and joins it to the point before. Three points
// with the label "#" give #0, #1 and #2 and two lines. A single point gets no line, and an empty
// list draws nothing.
void DrawPoints(const std::vector<hkvVec3>& points, const char* label)
{
  for (size_t i = 0; i < points.size(); ++i)
  {
    MarkPlace(points[i], FormatString("%s%zu", label, i));
    if (i > 0)
      GetDebugPrimitives().AddLine(points[i - 1], points[i], kShapeColor);
  }
}

std::vector<hkvVec3> GetNodePositions(const VisPath_cl* path)
{
  std::vector<hkvVec3> positions;
  // A null path ends the loop at once and gives an empty list, so a guard without a patrol path
  // simply has nothing drawn.
  for (int i = 0; path && i < path->GetPathNodeCount(); ++i)
    positions.push_back(path->GetPathNode(i)->GetPosition());
  return positions;
}

// Draws the view cone between its near and far plane.
void DrawViewCone(const AIContext& ai)
{
  // The guards take the colours in turn by their number and start again at the end. With 8
  // colours, guards 1 and 9 would share one.
  const VColorRef color =
      g_AIDebug.ai_viewConeColor[static_cast<size_t>(ai.number) % g_AIDebug.ai_viewConeColor.size()];
  // DrawShapes calls this for values above 0. With 1 the level hides what lies behind it; with a
  // higher value the test is off and the cone shows through walls.
  const bool depthTest = g_AIDebug.ai_showViewCone == 1;
  const hkvVec3& eye = ai.sensor->GetEyePosition();
  float angleX = 0.0f, angleY = 0.0f, distance = 0.0f, distanceNear = 0.0f, full360Radius = 0.0f;
  ai.sensor->GetViewParameters(angleX, angleY, distance, distanceNear, full360Radius);
  GetDebugPrimitives().AddCircleEx(eye, full360Radius, kUp, kCircleSegments, color, depthTest, depthTest);

  const hkvMat3& rotation = ai.sensor->GetEyeRotation();
  // The angles are full angles in degrees. The tangent of half an angle is the spread to one side
  // per unit of depth: an angleX of 90 gives tan(45°) = 1. The angles must stay below 180, where
  // the tangent has no finite value.
  const hkvVec3 side = rotation.GetColumn(1) * std::tan(angleX * 0.5f / kDegreesPerRadian);
  const hkvVec3 up = rotation.GetColumn(2) * std::tan(angleY * 0.5f / kDegreesPerRadian);
  // The tip lies behind the eye by distanceNear, so the near face passes through the eye. With a
  // distanceNear of 50, a distance of 1000 and an angleX of 90, the near face reaches 50 to each
  // side, and the far face, 1000 in front of the eye, reaches 1050.
  const hkvVec3 origin = eye - rotation.GetColumn(0) * distanceNear;
  hkvVec3 corners[8];
  for (int i = 0; i < 8; ++i)
  {
    // Corners 0 to 3 form the near face and 4 to 7 the far one. Within a face the signs of side
    // and up run (+,+), (-,+), (-,-), (+,-), which goes around the rectangle instead of crossing
    // it.
    const float depth = distanceNear + (i < 4 ? 0.0f : distance);
    const float sideSign = i % 4 == 0 || i % 4 == 3 ? 1.0f : -1.0f;
    const float upSign = i % 4 < 2 ? 1.0f : -1.0f;
    corners[i] = origin + (rotation.GetColumn(0) + side * sideSign + up * upSign) * depth;
  }
  GetDebugPrimitives().AddHexahedron(corners, color, depthTest);
}

void DrawCamping(const AIContext& ai)
{
  const hkvVec3& position = ai.enemy->GetPosition();
  const AICamperBox* box = ai.zone->camperBoxes->GetCamperBoxAt(position);
  // Outside a camper box nothing is drawn, not even the arrow to a selected spot.
  if (!box)
    return;
  GetDebugPrimitives().AddLine(position, box->box->GetPosition(), kShapeColor);
  // The box gets a plain line and the spot an arrow, which tells them apart although they share a
  // colour. The guard may be in a box without having selected a spot.
  if (const AICamperSpot* spot = ai.knowledge->location.camperSpot.Get())
    GetDebugPrimitives().AddArrow(position, spot->GetPosition(), kShapeColor);
}

// Works like kTextDisplays, but the functions draw and return nothing. A row that depends on more
// than its switch tests that itself.
constexpr struct
{
  bool AIDebugVariables::*isShown;
  void (*draw)(const AIContext& ai);
} kShapeDisplays[] = {
    {&AIDebugVariables::ai_showSenseRecords,
     [](const AIContext& ai) { ai.sensor->DebugShowSenseRecords(g_AIDebug.ai_showSenseRecordsFilters.AsChar()); }},
    {&AIDebugVariables::ai_showAxes,
     [](const AIContext& ai) { GetDebugPrimitives().AddAxes(ai.enemy->GetRotationMatrix(), ai.enemy->GetPosition()); }},
    {&AIDebugVariables::ai_showBT, [](const AIContext& ai) { ai.behaviorTree->DrawDebugView(); }},
    {&AIDebugVariables::ai_showPatrolPath,
     [](const AIContext& ai) { DrawPoints(GetNodePositions(ai.enemyData->patrolPath), "#"); }},
    {&AIDebugVariables::ai_showGuardPos,
     [](const AIContext& ai) {
       const hkvVec3& position = ai.enemyData->guardPosition;
       MarkPlace(position, FormatString("guard destination for AI #%i (%f %f %f)", ai.number, position.x, position.y,
                                        position.z));
     }},
    {&AIDebugVariables::ai_showMoveDestinations,
     [](const AIContext& ai) {
       // The flag decides whether the destination still counts: BeginAfresh, for example, clears
       // moving but leaves moveDestination as it was.
       if (ai.knowledge->moving)
         MarkPlace(ai.knowledge->moveDestination, FormatString("AI #%i movement", ai.number));
     }},
    {&AIDebugVariables::ai_showAISniperPoints,
     [](const AIContext& ai) {
       // The number shown is the position in sniperPoints, which is also what a saved game stores
       // for the chosen point.
       for (size_t i = 0; i < ai.knowledge->sniperPoints.size(); ++i)
         MarkPlace(ai.knowledge->sniperPoints[i]->GetPosition(),
                   FormatString("AI #%i sniper-point #%zu", ai.number, i));
     }},
    {&AIDebugVariables::ai_showSelfPreservationRadius,
     [](const AIContext& ai) { DrawCircle(ai.enemy->GetPosition(), ai.knowledge->selfPreservationRadius); }},
    {&AIDebugVariables::ai_showCurrentCamperBoxAndSelectedCamperSpot, DrawCamping},
    {&AIDebugVariables::ai_showElbowRange,
     [](const AIContext& ai) { DrawCircle(ai.enemy->GetPosition(), ai_elbowRange); }},
    {&AIDebugVariables::ai_showJumpPath, [](const AIContext& ai) { DrawPoints(ai.knowledge->jumpPath, ""); }},
    {&AIDebugVariables::ai_showBullrushPath, [](const AIContext& ai) { DrawPoints(ai.knowledge->bullrushPath, ""); }},
    {&AIDebugVariables::ai_showPathToLKPArea,
     [](const AIContext& ai) { DrawPoints(GetNodePositions(ai.knowledge->pathToLKPAreaRequestResult.path), "# "); }},
    {&AIDebugVariables::ai_showOstroStuff,
     [](const AIContext& ai) {
       for (const OstroSniperPointBase* point : ai.knowledge->GetAllOstroSniperPoints())
         point->DebugDraw();
     }},
};
}

void AIInstance::DrawShapes() const
{
  // This setting is a number whose value also selects the depth test, so it can't be a row in the
  // table of bool switches.
  if (g_AIDebug.ai_showViewCone > 0)
    DrawViewCone(m_Context);
  for (const auto& display : kShapeDisplays)
  {
    if (g_AIDebug.*display.isShown)
      display.draw(m_Context);
  }
}

void AIInstance::PrintDetails() const
{
  const AICharacterDef& definition = *m_Context.characterDef;
  DebugPrint("--- AI #%i ---\n", m_Context.number);
  DebugPrint("LastFrameUpdate: %i\n", m_LastUpdateFrame);
  DebugPrint("AIStateType:     %s\n", GetAIName(m_Knowledge.state.type));
  DebugPrint("Awareness:       %f\n", m_Knowledge.avatarAwareness);
  // DescribeZone returns a temporary string. It lives until the end of this statement, so the
  // pointer from AsChar() is valid for the print.
  DebugPrint("Zone:            %s\n", DescribeZone(m_Context).AsChar());
  DebugPrint("ChildLayer:      %s\n", GetShapeInfo().GetObjectChildLayer(m_Context.enemy).AsChar());
  DebugPrint("AICharacterDef:\n  model = %s\n  subID = %s\n  BT = %s\n  charType = %s\n", definition.model.AsChar(),
             definition.subID.AsChar(), definition.BTAlias.AsChar(), GetAIName(definition.CharacterType));
}
