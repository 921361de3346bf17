/*
 * Finds the objects and places the avatar could act on, works out which actions they allow at
 * their distance, and scores them by their position in the picture. UpdateCandidates first stores
 * the avatar, the time and a chest-high reference point, which the other methods read, so it has
 * to run before them. It then marks the target of a leap, lure or cover dash and finally walks the
 * registered objects. There GetUsableActionType sets a candidate's actions, GetObjectProject2D
 * sets its position, screen point and score, and a candidate that passes both goes into m_Filling.
 */
#include "Engine/Base/Profiling.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionDebug.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Selection/TargetMarkers.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Gathering

void SelectionManager::UpdateCandidates()
{
  // The methods below use m_Avatar without a null test, so it is looked up again on each call.
  // Without an avatar nothing is updated and m_Filling keeps its old content.
  m_Avatar = VaelGame::Get()->m_Avatar;
  if (!m_Avatar)
    return;
  static const int element = GetProfilingElementId(kNoProfilingElement, "\t\tSelectionManager");
  const VProfilingScope profiling(element);
  m_Time = GetGameGlobals()->GetGameTimer().GetTime();
  m_ReferencePosition = m_Avatar->GetPosition() + hkvVec3(0.0f, 0.0f, 100.0f);
  // Compares the found place with the teleport slot as it stands now, not with the ledges that the
  // next call gathers.
  UpdateTeleportTarget();
  GetPossibleEntities();
}

void SelectionManager::GetPossibleEntities()
{
  const VProfilingScope profiling(g_SelectionProfiling.possibleEntities);
  // Starts at the largest value so that GetLedgeActions can lower it to the minimum; it stays
  // FLT_MAX if no ledge is tested.
  m_NearestLedgeDistance = FLT_MAX;
  m_Filling.clear();
  // Destroyed objects leave null pointers behind. They have to go first, since GetUsableActionType
  // dereferences the object without a test.
  std::erase_if(m_Registered, [](const VWeakPtr<VisTypedEngineObject_cl>& object) { return !object; });
  for (const VWeakPtr<VisTypedEngineObject_cl>& object : m_Registered)
  {
    SelectionCandidate candidate;
    candidate.object = object;
    // The order matters: GetObjectPosition, reached through the projection, looks at the actions
    // to choose the position and keeps the point that GetLedgeActions stored for a usable ledge.
    if (GetUsableActionType(candidate) && GetObjectProject2D(candidate))
      m_Filling.insert(std::move(candidate));
  }
}

// Places

static float GetDistanceToBox(const hkvVec3& point, const hkvAlignedBBox& box)
{
  // Clamping each coordinate gives the nearest point of the box: with a box from 0 to 100 on every
  // axis, (150, 50, 50) becomes (100, 50, 50), which is 50 away. A point inside stays as it is and
  // yields 0.
  hkvVec3 nearest;
  for (int i = 0; i < 3; ++i)
    nearest[i] = std::clamp(point[i], box.m_vMin[i], box.m_vMax[i]);
  return nearest.GetDistanceTo(point);
}

// Returns the distance from the avatar's chest or, if that is shorter, from his feet.
float SelectionManager::GetObjectBBoxDistance(const VisTypedEngineObject_cl& object) const
{
  const VProfilingScope profiling(g_SelectionProfiling.boxDistance);
  if (const auto* ledge = VCast<VaelLedge>(&object))
    return GetDistanceToBox(m_ReferencePosition, ledge->GetBoundingBox());
  const auto* entity = VCast<VisBaseEntity_cl>(&object);
  if (!entity)
    return FLT_MAX;
  if (!entity->GetMesh())
    return m_ReferencePosition.GetDistanceTo(entity->GetPosition());
  const hkvAlignedBBox& box = entity->GetBoundingBox();
  // Measuring from the feet too keeps low things in reach: if a box 30 high stands on the ground
  // 40 units ahead, the chest at height 100 is about 81 away from it, the feet only 40.
  return std::min(GetDistanceToBox(m_ReferencePosition, box), GetDistanceToBox(m_Avatar->GetPosition(), box));
}

bool SelectionManager::GetObjectPosition(SelectionCandidate& candidate) const
{
  const VProfilingScope profiling(g_SelectionProfiling.objectPosition);
  if (const auto* ledge = VCast<VaelLedge>(candidate.object.Get()))
  {
    if (candidate.actions != 0)  // GetLedgeActions has set the position already
      return true;
    // Reached without actions, as when DrawTested draws an unusable ledge, so the place is
    // computed here. The position is written even if no place was found; callers must heed the
    // return value.
    VaelLedge::ClimbPositions places;
    const bool hasPlace = FindPlaceOnLedge(*ledge, places);
    candidate.position = places.teleport;
    return hasPlace;
  }
  const auto* entity = VCast<VisBaseEntity_cl>(candidate.object.Get());
  if (!entity)
    return false;
  // A body to drag is placed at its entity position, other entities with a mesh at the middle of
  // their box. GetPromptAnchor relies on this when it adds half the height.
  const bool hasBox = entity->GetMesh() && !(candidate.actions & UsableActionType::Drag);
  candidate.position = hasBox ? entity->GetBoundingBox().GetCenter() : entity->GetPosition();
  return true;
}

// Candidates close to the middle of the picture and to the camera get the lowest, and thus best, score.
void SelectionManager::ComputeScore(SelectionCandidate& candidate)
{
  // This distance is already squared, so the score grows with the fourth power of the real one,
  // but only linearly with depth. At depth 500, 10 units from the middle give 100 * 100 * 500 = 5
  // million and 20 units give 80 million, as much as a depth 16 times greater would.
  const float distance = GetSquaredDistanceToScreenCenter(candidate.screenX, candidate.screenY);
  candidate.score = distance * distance * candidate.depth;
}

bool SelectionManager::GetObjectProject2D(SelectionCandidate& candidate) const
{
  const VProfilingScope profiling(g_SelectionProfiling.project);
  if (!GetObjectPosition(candidate) ||
      !ProjectToScreen(candidate.position, candidate.screenX, candidate.screenY, candidate.depth))
    return false;
  ComputeScore(candidate);
  return true;
}

bool SelectionManager::FindPlaceOnLedge(const VaelLedge& ledge, VaelLedge::ClimbPositions& places) const
{
  // The near distance is that of the ledge's box, the far one the leap's range, which is -1 if the
  // avatar lacks the skill.
  return ledge.ComputeClimbPositions(
      m_ReferencePosition, places, true,
      {.isAlongView = true, .nearDistance = GetObjectBBoxDistance(ledge), .farDistance = GetSkillRange("shadow_leap")});
}

// Skills

bool SelectionManager::CanUseSkill(const char* id, const VisBaseEntity_cl* target, float distance) const
{
  // A skill the avatar lacks counts as unusable. For skills aimed at a place, callers pass a null
  // target.
  const Skill* skill = m_Avatar->GetSkillManager().GetSkill(id);
  return skill && skill->CanUseOn(target, distance);
}

float SelectionManager::GetSkillRange(const char* id) const
{
  // Negative, so that distance <= range fails for any distance and GetOverwrittenActions can tell
  // a missing skill from a short range.
  constexpr float kNever = -1.0f;
  const Skill* skill = m_Avatar->GetSkillManager().GetSkill(id);
  return skill ? skill->GetMaxDistance() : kNever;
}

// Actions

bool SelectionManager::GetUsableActionType(SelectionCandidate& candidate)
{
  const VProfilingScope profiling(g_SelectionProfiling.usableActionType);
  // While this skill is active no object passes, so m_Filling stays empty.
  if (m_Avatar->GetSkillManager().IsSkillActive("vampiric_vision"))
    return false;
  const VisTypedEngineObject_cl& object = *candidate.object.Get();
  const float distance = GetObjectBBoxDistance(object);
  candidate.actions = GetActions(object, distance, candidate.position);
  // Drawn before the verdict, so usable objects show up as well.
  if (selectionManager_showUnusable)
    DrawTested(candidate, distance);
  return candidate.actions != 0;
}

uint32_t SelectionManager::GetActions(const VisTypedEngineObject_cl& object, float distance, hkvVec3& position)
{
  // An enabled overwrite replaces the object's own rules entirely, even if it yields no action.
  const InteractionOverwrite* overwrite = GetInteractionOverwrite(&object);
  if (overwrite && overwrite->Enabled)
    return GetOverwrittenActions(*overwrite, distance);
  if (const auto* enemy = VCast<Enemy>(&object))
    return GetEnemyActions(*enemy, distance);
  if (const auto* ledge = VCast<VaelLedge>(&object))
    return GetLedgeActions(*ledge, distance, position);

  constexpr unsigned int kShown = 1;
  const auto* entity = VCast<VisBaseEntity_cl>(&object);
  if (!entity || distance > m_Avatar->GetSkillManager().m_NearRange || !(entity->GetVisibleBitmask() & kShown))
    return 0;
  if (const auto* trigger = VCast<VaelTrigger>(entity))
    return trigger->VaelTriggerEnabled ? UsableActionType::Trigger : 0;
  // A second press would close a door that is just opening.
  const auto* door = VCast<VaelDoor>(entity);
  // False for anything that is not a door, so the next line reads the door's members only through
  // a valid pointer.
  const bool isShut = door && !door->IsOpen && door->GetState() != DoorState::Opening;
  return isShut && door->PlayerCanOpen && door->Enabled ? UsableActionType::Door : 0;
}

uint32_t SelectionManager::GetOverwrittenActions(const InteractionOverwrite& overwrite, float distance) const
{
  const float nearRange = m_Avatar->GetSkillManager().m_NearRange;
  const struct
  {
    bool isOffered;
    float range;
    uint32_t action;
  } kActions[] = {{overwrite.Kill, GetSkillRange("instant_kill"), UsableActionType::Kill},
                  {overwrite.Drain, GetSkillRange("drain"), UsableActionType::Drain},
                  {overwrite.Confuse, GetSkillRange("confuse"), UsableActionType::Confuse},
                  {overwrite.Drag, m_Avatar->m_Properties.DraggingDistanceMaxStart, UsableActionType::Drag},
                  {overwrite.LedgeTeleport, GetSkillRange("shadow_leap"), UsableActionType::LedgeTeleport},
                  {overwrite.Door, nearRange, UsableActionType::Door},
                  {overwrite.Trigger, nearRange, UsableActionType::Trigger}};
  uint32_t actions = 0;
  for (const auto& [isOffered, ownRange, action] : kActions)
  {
    // A set OverwriteDistance replaces the range, but never makes up for a missing skill. With a
    // value of 500 and a drain range of 200, an object 300 away can be drained; without the skill
    // the range stays -1 and the test fails.
    const float range = overwrite.OverwriteDistance > 0.0f && ownRange >= 0.0f ? overwrite.OverwriteDistance : ownRange;
    if (isOffered && distance <= range)
      actions |= action;
  }
  // The Overwrite bit only joins other actions, so it cannot make an object usable by itself.
  return actions != 0 && !overwrite.OverwriteIcon.IsEmpty() ? actions | UsableActionType::Overwrite : actions;
}

uint32_t SelectionManager::GetEnemyActions(const Enemy& enemy, float distance) const
{
  const bool isAscended = enemy.GetMesh() && VString(enemy.GetMesh()->GetFilename()).Contains("char_ascension");
  if (!enemy.m_IsSelectable || enemy.IsUntouchable() || isAscended)
    return 0;
  uint32_t actions = 0;
  if (CanUseSkill("instant_kill", &enemy, distance))
    actions |= UsableActionType::Kill;
  if (CanUseSkill("drain", &enemy, distance))
    actions |= UsableActionType::Drain;
  // Clears just Kill and Drain, because the selected skill and the drag are added afterwards.
  if (actions != 0 && !CanStrikeFromHere(enemy))
    actions = 0;
  const Skill* selected = m_Avatar->GetSkillManager().GetSelectedSkill();
  // One bit shared with kEnemySkillActions is enough, and then all bits of the skill are added.
  // Values below zero are refused first, since the cast to uint32_t would turn them into large bit
  // patterns.
  if (selected && selected->m_ActionTypes > 0 && (selected->m_ActionTypes & kEnemySkillActions) != 0 &&
      selected->CanUseOn(&enemy, distance))
    actions |= static_cast<uint32_t>(selected->m_ActionTypes);
  if (CanDrag(enemy, distance))
    actions |= UsableActionType::Drag;
  return actions;
}

bool SelectionManager::CanDrag(const Enemy& enemy, float distance) const
{
  // Unlike a leap, which GetLedgeActions also allows from cover, dragging needs the Normal move
  // state.
  return enemy.IsVisible() && !enemy.IsFadingOut() && enemy.GetState() == kEnemyState_Dead && !enemy.StaysOnFeet() &&
         !m_Avatar->IsBurningInUvLight() && distance <= m_Avatar->m_Properties.DraggingDistanceMaxStart &&
         m_Avatar->m_eMoveState == AvatarMoveState::Normal && m_Avatar->m_Permissions.SkillDragcorpse == 1;
}

uint32_t SelectionManager::GetLedgeActions(const VaelLedge& ledge, float distance, hkvVec3& position)
{
  constexpr float kBorder = 0.1f;  // fraction of the picture; ledges this close to its edge can't be selected
  // Done before the tests below, so that ledges out of use count too.
  m_NearestLedgeDistance = std::min(m_NearestLedgeDistance, distance);
  const Skill* leap = m_Avatar->GetSkillManager().GetSkill("shadow_leap");
  const bool isFree = m_Avatar->m_eMoveState == AvatarMoveState::Normal || m_Avatar->IsInCover();
  VaelLedge::ClimbPositions places;
  // The search for a place stands last, so it is skipped when another condition already fails.
  if (!leap || !leap->CanUseOn(nullptr, distance) || !isFree || m_Avatar->m_Permissions.SkillLedge != 1 ||
      !FindPlaceOnLedge(ledge, places))
    return 0;
  position = places.ledgePoint;
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  // CanUseOn judged the distance to the box, but the climb point can be farther away. With a range
  // of 1000, a ledge whose box is 900 away and whose point is 1100 away is refused here.
  const bool isInReach =
      leap->IsUsableNow() && m_ReferencePosition.GetDistanceTo(places.ledgePoint) <= leap->GetMaxDistance();
  return isInReach && ProjectToScreen(position, x, y, depth) && IsOnScreen(x, y, kBorder)
             ? UsableActionType::LedgeTeleport
             : 0;
}

// The target of a leap, a dash or a lure

// The mark of a place vanishes with the place at the edge of the picture. A ledge must be nearer to the middle of the
// picture than the place; otherwise, a ledge anywhere in the picture would take every leap.
void SelectionManager::UpdateTeleportTarget()
{
  const CoverCandidate& found = VaelGame::Get()->GetCoverFinder().GetMainTarget();
  // Stays 0 if there is no valid target, if it has left the picture or if nothing can be done with
  // it.
  const uint32_t flags = found.isValid && IsInPicture(found.target) ? GetTargetFlags(found) : 0;
  SelectionCandidate place;
  if (flags != 0 && ProjectToScreen(found.target, place.screenX, place.screenY, place.depth))
    ComputeScore(place);
  const SelectionCandidate& chosen = m_Slots[kSlot_Teleport];
  // On a tie the ledge wins, since the place has to be strictly better. Ledges count only while a
  // leap is being aimed.
  if (chosen.actions & UsableActionType::LedgeTeleport && m_Avatar->IsAimingLeap() && !(place < chosen))
  {
    CoverCandidate ledge;
    ledge.isValid = true;
    ledge.wallNormal = m_LedgeNormal;
    ledge.target = chosen.position;
    m_Markers->SetTarget(kTarget_Ledge, ledge, m_Time);
  }
  else if (flags != 0)
    m_Markers->SetTarget(flags, found, m_Time);
  else
    m_Markers->ClearTarget(m_Time);
}

uint32_t SelectionManager::GetTargetFlags(const CoverCandidate& target) const
{
  constexpr float kTolerance = 5.0f;
  const bool isGround = target.kind == CoverKind::Position;
  // Gives five units of slack: a target 1004 away counts as 999 and passes a range of 1000.
  const float distance = target.target.GetDistanceTo(m_ReferencePosition) - kTolerance;
  // An aimed leap returns its own flag or nothing. Otherwise lure and cover switch are tested
  // independently and can both be set.
  if (m_Avatar->IsAimingLeap())
  {
    if (!CanUseSkill("shadow_leap", nullptr, distance))
      return 0;
    return isGround ? kTarget_Ground : kTarget_Cover;
  }
  uint32_t flags = 0;
  const Skill* selected = m_Avatar->GetSkillManager().GetSelectedSkill();
  if (selected && selected->m_Id == "shadow_lure" && CanUseSkill("shadow_lure", nullptr, distance))
    flags |= kTarget_Lure;
  if (!isGround && m_Avatar->IsInCover() && distance <= m_Avatar->m_Properties.CoverDashDistanceMax)
    flags |= kTarget_CoverSwitch;
  return flags;
}
