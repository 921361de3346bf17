#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// A leap or a lure goes where the player looks. The first thing under the crosshair decides:
// - a person, a few degrees beside him, or the floor before a guard's eyes: to where a blow reaches him, if possible
//   behind his back;
// - a railing: onto it; the selection manager knows the railings and asks IsLookingAt;
// - a low wall: into the cover there;
// - floor: to that point;
// - anything else, such as furniture, a chimney or the sky: to the nearest floor that lies open before the player, if
//   possible not behind the thing. At a wall, that may be to the left or right of the crosshair.
// The avatar may stand before the mark: the camera manager fades him.

namespace
{
constexpr float kRingHeight = 15.0f, kHighestEmbers = 90.0f;             // of the mark above the floor
constexpr float kNearestToPerson = 95.0f, kFarthestFromPerson = 205.0f;  // places to leap to
constexpr float kSteepestFloor = 0.7f;                                   // the upward part of its normal
constexpr hkvVec3 kChest(0.0f, 0.0f, 100.0f), kHead(0.0f, 0.0f, 155.0f);

// True for ground on which characters walk, in contrast to the tops of furniture, walls and chimneys.
bool IsFloor(const hkvVec3& ground)
{
  constexpr float kReach = 100.0f;  // the mesh ends before the walls, and leaves out places too narrow for guards
  constexpr float kStep = 35.0f;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh)
    return true;
  const NavMeshPoint nearest = mesh->searchNearestPoint(ground, kReach);
  return nearest.node.IsValid() && std::abs(mesh->GetFloorBelow(nearest.position).z - ground.z) <= kStep;
}

bool IsCoverControlHeld()
{
  VaelInputMap* input = GetInputMap();
  return input && input->GetTriggerState(kTrigger_CoverHeld) != 0.0f;
}

bool IsInPicture(const hkvVec3& point)
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext();
  int width = 0, height = 0;
  float x = 0.0f, y = 0.0f;
  context->GetSize(width, height);
  return context->Project(point, x, y) && x >= 0.0f && y >= 0.0f && x <= static_cast<float>(width) &&
         y <= static_cast<float>(height);
}
}

// Finds the target, and the person to whom it leads, if any.
std::optional<CoverCandidate> CoverFinder::FindPlaceInView(Enemy*& person) const
{
  const auto findPlaceBeside = [&](Enemy* candidate) {
    const std::optional<CoverCandidate> place = candidate ? FindPlaceBeside(*candidate) : std::nullopt;
    person = place ? candidate : nullptr;
    return place;
  };
  std::optional<CoverCandidate> place = findPlaceBeside(m_IsAiming ? FindPersonInView() : nullptr);
  if (!place)
    place = FindCoverInView();
  if (place)
    return place;
  place = FindFloorInView();
  const std::optional<CoverCandidate> beside =
      findPlaceBeside(m_IsAiming && place ? FindPersonBefore(place->target) : nullptr);
  return beside ? beside : place;
}

void CoverFinder::SearchInView(const Avatar& avatar)
{
  constexpr float kTimeToForget = 0.25f;  // seconds for which a mark outlives its place when the view turns
  constexpr float kSameView = 2.0f;       // degrees
  const VProfilingScope profiling(m_FirstProfilingElement);
  Enemy* person = nullptr;
  const std::optional<CoverCandidate> found = LookAhead(avatar) ? FindPlaceInView(person) : std::nullopt;
  m_SecondsWithoutPlace = found ? 0.0f : m_SecondsWithoutPlace + Vision::GetTimer()->GetUnslowedTimeDifference();
  const bool canKeep = CanKeepTarget();
  // A mark beside a person moves with him, also while the view stands still.
  if (found && !(canKeep && !person && !m_Person && IsTrembling(*found)))
  {
    m_MainTarget = *found;
    m_Person = person;
    m_ChosenDirection = m_View.direction;
  }
  else if (!canKeep ||
           (m_SecondsWithoutPlace > kTimeToForget && m_View.direction.GetAngleBetween(m_ChosenDirection) > kSameView))
    m_MainTarget.isValid = false;
}

// The last target may lie beside an obstacle, and have come just out of sight. Then its embers are still seen.
bool CoverFinder::CanKeepTarget() const
{
  const hkvVec3& last = m_MainTarget.target;
  return m_MainTarget.isValid && last.GetDistanceTo(m_View.feet + kChest) <= m_Range && IsInPicture(last) &&
         IsFree(last) && !CastViewRay(m_View.eye, last + hkvVec3(0.0f, 0.0f, kHighestEmbers));
}

// True if the mark would jump although the player has hardly moved the crosshair, and wouldn't come nearer to it.
bool CoverFinder::IsTrembling(const CoverCandidate& found) const
{
  constexpr float kTremble = 0.8f, kNearer = 1.0f;  // degrees
  constexpr float kJump = 80.0f;
  const auto getAngleAside = [this](const CoverCandidate& place) {
    return (place.target - m_View.eye).GetAngleBetween(m_View.direction);
  };
  return found.target.GetDistanceTo(m_MainTarget.target) > kJump &&
         m_View.direction.GetAngleBetween(m_ChosenDirection) < kTremble &&
         getAngleAside(found) > getAngleAside(m_MainTarget) - kNearer;
}

// Finds the point at which the player looks; without anything in range, as far ahead as the range allows.
bool CoverFinder::LookAhead(const Avatar& avatar)
{
  constexpr float kRangeShare = 0.95f;  // the floor is farther away than a point above it
  const VisContextCamera_cl& camera = *GetMainCamera();
  constexpr float kFar = 10000.0f;
  m_View.direction = camera.GetDirection();
  m_View.eye = VaelGame::Get()->GetCameraManager().GetSightStart(camera.GetPosition() + m_View.direction * kFar);
  m_View.feet = avatar.GetPosition();
  const hkvVec3 toChest = m_View.feet + kChest - m_View.eye;
  const float ahead = toChest.Dot(m_View.direction);
  const float aside = (toChest - m_View.direction * ahead).GetLength();
  const float range = m_Range * kRangeShare;
  if (aside >= range)
    return false;
  m_View.end = m_View.eye + m_View.direction * (ahead + std::sqrt(range * range - aside * aside));
  m_View.hit = CastViewRay(m_View.eye, m_View.end);
  m_View.point = m_View.hit ? m_View.hit->point : m_View.end;
  return true;
}

bool CoverFinder::IsLookingAt(const hkvVec3& railing) const
{
  constexpr float kHeight = 95.0f;
  constexpr float kReach = 40.0f;          // the player may look past it by this distance,
  constexpr float kReachShare = 0.03f;     // and by this share of the distance from the camera
  constexpr float kBehindRailing = 60.0f;  // the view may end at the railing itself
  const hkvVec3 way = railing - m_View.eye;
  const float distance = way.Dot(m_View.direction);
  const bool isForPerson = m_MainTarget.isValid && m_Person;
  if (!m_IsAiming || isForPerson || distance <= 0.0f ||
      distance > m_View.eye.GetDistanceTo(m_View.point) + kBehindRailing)
    return false;
  hkvVec3 aside = way - m_View.direction * distance;
  aside.z -= std::clamp(aside.z, 0.0f, kHeight);  // any part of the railing counts
  return aside.GetLength() <= kReach + distance * kReachShare;
}

// Places

// True for floor in reach where the player would see the mark.
bool CoverFinder::IsFloorInView(const hkvVec3& ground, float markHeight) const
{
  return ground.GetDistanceTo(m_View.feet + kChest) <= m_Range && IsInPicture(ground) && IsInsideAllowedArea(ground) &&
         IsFloor(ground) && !CastViewRay(m_View.eye, ground + hkvVec3(0.0f, 0.0f, markHeight));
}

// Finds a free place on the floor below or slightly above the point.
std::optional<CoverCandidate> CoverFinder::FindFloor(const hkvVec3& point, float markHeight) const
{
  constexpr float kStep = 30.0f, kDeepest = 800.0f;
  const std::optional<VisPhysicsHit_t> ground =
      CastCoverRay(point + hkvVec3(0.0f, 0.0f, kStep), point - hkvVec3(0.0f, 0.0f, kDeepest));
  if (!ground || ground->fraction <= 0.0f || !IsFloorInView(ground->point, markHeight))
    return std::nullopt;
  CoverCandidate place;
  place.kind = CoverKind::Position;
  place.isValid = true;
  place.groundPoint = ground->point;
  return PlaceOnGround(place) && HasRoomToStand(place) ? std::optional(place) : std::nullopt;
}

// The other tests leave room only for somebody who crouches, for example below a barrier.
bool CoverFinder::HasRoomToStand(const CoverCandidate& place) const
{
  constexpr hkvVec3 kUpperHalf(0.0f, 0.0f, 85.0f);
  return TestCapsule(place.target + kUpperHalf) == 0 && !HangsOnEdge(place);
}

// True if the target lies above the ground although there is no step. The avatar would hang on the edge of something
// taller, such as a basin.
bool CoverFinder::HangsOnEdge(const CoverCandidate& place) const
{
  constexpr int kDirections = 8;
  constexpr float kKerb = 15.0f;  // anything lower may be below him
  if (place.target.z <= place.groundPoint.z + kKerb)
    return false;
  for (int i = 0; i < kDirections; ++i)
  {
    const hkvVec3 toes =
        RotateAroundUpAxis({OverlapCapsuleRadius, 0.0f, 0.0f}, 360.0f / kDirections * static_cast<float>(i));
    if (CastCoverRay(place.target + toes, place.groundPoint + toes + hkvVec3(0.0f, 0.0f, kKerb)))
      return false;
  }
  return true;
}

// True if it would be dangerous to leap there, because he burns in ultraviolet light and can't leap away. A lure may
// lie there.
bool CoverFinder::IsInDanger(const hkvVec3& place) const
{
  return m_IsAiming && IsInUvLight(place);
}

// False for a place that is only a step away or in ultraviolet light. A lure may lie anywhere.
bool CoverFinder::IsWorthALeap(const hkvVec3& place) const
{
  constexpr float kShortestLeap = 150.0f;
  return !m_IsAiming || (place.GetDistanceTo(m_View.feet) >= kShortestLeap && !IsInDanger(place));
}

bool CoverFinder::IsFree(const hkvVec3& place) const
{
  return TestCapsule(place) == 0 && !IsInDanger(place);
}

// True for a thing so close to the avatar that the player looks past it.
bool CoverFinder::IsRightBeforeAvatar(const hkvVec3& thing) const
{
  constexpr float kFewSteps = 300.0f;
  return m_IsAiming && Flatten(thing - m_View.feet).GetLength() < kFewSteps;
}

// Behind a low wall, the avatar crouches after the leap. At a tall one, or one right before him, he only does so if the
// player asks for it.
std::optional<CoverCandidate> CoverFinder::FindCoverInView() const
{
  if (!m_View.hit || !CanHide(*m_View.hit))
    return std::nullopt;
  CoverCandidate cover = MakeCandidate(*m_View.hit);
  if (!FindGround(cover) || !IsWorthALeap(cover.groundPoint) || !IsFloorInView(cover.groundPoint, kRingHeight) ||
      !PlaceOnGround(cover) || !HasRoomToStand(cover) || !HasSolidWall(cover) || !IsWallWide(cover) ||
      ((HidesStanding(cover) || IsRightBeforeAvatar(cover.wallPoint)) && !IsCoverControlHeld()))
    return std::nullopt;
  cover.side = GetCoverSide(cover.wallNormal);
  return cover;
}

bool CoverFinder::IsLookingAtFloor() const
{
  return m_View.hit && m_View.hit->normal.z >= kSteepestFloor && IsFloor(m_View.hit->point);
}

// True for the top of a piece of furniture or a platform.
bool CoverFinder::IsLookingAtTop() const
{
  return m_View.hit && m_View.hit->normal.z >= kSteepestFloor && !IsFloor(m_View.hit->point);
}

// Returns the horizontal direction from the thing at which the player looks to the places before it; zero for floor.
hkvVec3 CoverFinder::GetFrontOfView() const
{
  if (IsLookingAtTop())
    return Flatten(-m_View.direction);
  return m_View.hit && !IsLookingAtFloor() ? Flatten(m_View.hit->normal) : hkvVec3();
}

// Returns the point at which the player looks, moved away from what is there.
hkvVec3 CoverFinder::GetPointBeforeView() const
{
  hkvVec3 point = m_View.point;
  if (IsLookingAtFloor())
    return point;
  if (m_View.hit)
    point += Flatten(m_View.hit->normal) * WallDistance;
  point.z = std::min(point.z, m_View.feet.z + kChest.z);  // not onto the floor above
  return point;
}

// Returns the point at which the player would look if nothing were in the way.
hkvVec3 CoverFinder::GetPointBeyondView() const
{
  hkvVec3 point = m_View.end;
  if (point.z < m_View.feet.z)  // below the floor
    point = m_View.eye + (point - m_View.eye) * ((m_View.eye.z - m_View.feet.z) / (m_View.eye.z - point.z));
  point.z = std::min(point.z, m_View.feet.z + kChest.z);
  return point;
}

// True for a place that lies open before the player: he sees its floor, and no wall or tall thing stands between it and
// the avatar.
bool CoverFinder::IsOpen(const CoverCandidate& place) const
{
  return IsFloorInView(place.groundPoint, kRingHeight) && !CastViewRay(m_View.feet + kHead, place.target + kChest);
}

// Returns the cheapest of the places that are free and accepted. One that lies open is better, even if it costs more
// than one behind a crate, a skylight or a corner.
std::optional<CoverCandidate> CoverFinder::ChoosePlace(
    std::vector<Choice> choices, float emberHeight, float costOfHiding,
    const std::function<bool(const CoverCandidate&)>& isAccepted) const
{
  std::ranges::sort(choices, {}, &Choice::cost);
  std::optional<CoverCandidate> hidden;
  float highest = FLT_MAX;
  for (const auto& [cost, point] : choices)
  {
    if (cost > highest)
      break;
    const std::optional<CoverCandidate> place = FindFloor(point, emberHeight);
    if (!place || !isAccepted(*place))
      continue;
    if (IsOpen(*place))
      return place;
    if (!hidden)
      highest = cost + costOfHiding;
    hidden = hidden ? hidden : place;
  }
  return hidden;
}

// Lists places around the point. On the screen, a place to the left or right of the crosshair seems farther away than
// one before or behind the point. The last target counts as nearer than it is, so that the choice between two sides of
// an obstacle doesn't change with each tremble of the hand.
std::vector<CoverFinder::Choice> CoverFinder::ListPlacesInView(const hkvVec3& point) const
{
  constexpr float kSpacing = 60.0f, kBeyond = 360.0f, kLoyalty = 100.0f;
  constexpr float kAngles[] = {0, 3, -3, 6, -6, 9, -9, 14, -14, 20, -20, 27, -27};  // degrees
  constexpr float kCostOfDegree = 100.0f;
  constexpr float kCostBehindWall = 500.0f, kCostBehindTop = 2000.0f;  // who wants to leap over a thing looks past it
  const hkvVec3 way = Flatten(point - m_View.eye);
  const float nearest = Flatten(m_View.feet - m_View.eye).GetLength();
  const hkvVec3 front = GetFrontOfView();
  const float costBehind = IsLookingAtTop() ? kCostBehindTop : kCostBehindWall;
  std::vector<Choice> places;
  for (const float angle : kAngles)
  {
    const hkvVec3 direction = RotateAroundUpAxis(way.GetNormalized(), angle);
    for (float distance = way.GetLength() + kBeyond; distance > nearest; distance -= kSpacing)
    {
      const hkvVec3 place = hkvVec3(m_View.eye.x, m_View.eye.y, point.z) + direction * distance;
      const bool isBehind = Flatten(place - m_View.point).Dot(front) < 0.0f;
      const bool isLastTarget = m_MainTarget.isValid && Flatten(place - m_MainTarget.target).GetLength() <= kSpacing;
      places.push_back({std::abs(distance - way.GetLength()) + std::abs(angle) * kCostOfDegree +
                            (isBehind ? costBehind : 0.0f) - (isLastTarget ? kLoyalty : 0.0f),
                        place});
    }
  }
  return places;
}

// Tries the point itself, and then the places around it. The player looks past a thing right before him.
std::optional<CoverCandidate> CoverFinder::FindFloorInView() const
{
  constexpr float kCostOfHiding = 250.0f;
  hkvVec3 point = GetPointBeforeView();
  const bool isNear = IsRightBeforeAvatar(point);
  const std::optional<CoverCandidate> there =
      isNear && !IsLookingAtFloor() ? std::nullopt : FindFloor(point, kRingHeight);
  if (there && IsWorthALeap(there->target))
    return there;
  if (isNear)
    point = GetPointBeyondView();
  const std::optional<CoverCandidate> place =
      ChoosePlace(ListPlacesInView(point), kHighestEmbers, kCostOfHiding,
                  [this](const CoverCandidate& candidate) { return IsWorthALeap(candidate.target); });
  return place ? std::optional(MoveTowards(point, *place)) : std::nullopt;
}

// Moves a place of the grid to the edge of the free floor, so that it glides along when the view turns.
CoverCandidate CoverFinder::MoveTowards(const hkvVec3& point, const CoverCandidate& place) const
{
  constexpr int kHalvings = 4;
  const bool isOpen = IsOpen(place);
  CoverCandidate best = place;
  hkvVec3 blocked = point;
  for (int i = 0; i < kHalvings; ++i)
  {
    const hkvVec3 middle((best.target.x + blocked.x) * 0.5f, (best.target.y + blocked.y) * 0.5f, best.target.z);
    const std::optional<CoverCandidate> nearer = FindFloor(middle, kHighestEmbers);
    if (nearer && IsWorthALeap(nearer->target) && (IsOpen(*nearer) || !isOpen))
      best = *nearer;
    else
      blocked = middle;
  }
  return best;
}

// People

Enemy* CoverFinder::GetPerson() const
{
  return m_Person.Get();
}

// True for the walking armour while it faces the avatar, who can't strike it from there.
bool CoverFinder::IsBeforeArmour(const Enemy& person) const
{
  return person.StaysOnFeet() && person.GetDirection().Dot(m_View.feet - person.GetPosition()) > 0.0f;
}

// Finds the person at whom the player looks. The crosshair may be a few degrees beside his body, everywhere the same,
// unless he is in reach already, and farther beside an opponent. Of somebody behind a low wall, the player sees only
// the head.
Enemy* CoverFinder::FindPersonInView() const
{
  constexpr float kHalfBody = 25.0f;
  constexpr float kMargin = 0.0875f;  // tangent of 5 degrees
  constexpr float kLoyalty = 1.4f;    // so that neither a tremble of the hand nor his next step changes the choice
  constexpr float kAtHand = 200.0f;   // so close to somebody calm, the player rather looks past him
  constexpr float kBesideOpponent = 230.0f;  // in a hurry, the player aims badly, and doesn't look past an opponent
  constexpr float kSteepest = 0.1f;          // share of the line of sight that leads ahead
  const hkvVec3 ahead = Flatten(m_View.direction).GetNormalized();
  const float flatShare = std::max(Flatten(m_View.direction).GetLength(), kSteepest);
  Enemy* chosen = nullptr;
  float nearest = 1.0f;
  for (Enemy& person : EnemyRange())
  {
    const InteractionOverwrite* talk = GetInteractionOverwrite(&person);
    if (!person.IsActive() || !person.IsVisible() || person.m_IsBeingKilled ||
        !(person.m_IsSelectable || (talk && talk->Enabled)) ||
        person.GetPosition().GetDistanceTo(m_View.feet) > m_Range + kFarthestFromPerson)
      continue;
    const float distance = (person.GetPosition() - m_View.eye).Dot(ahead);
    hkvVec3 aside = person.GetPosition() - (m_View.eye + m_View.direction * (distance / flatShare));
    aside.z += std::clamp(-aside.z, 0.0f, person.GetBoundingBox().GetExtent().z);
    const float steps = person.GetPosition().GetDistanceTo(m_View.feet);
    const bool isOpponent = VaelGame::Get()->m_ChallengeMode || (person.GetAI() && person.GetAI()->IsHostile());
    const float reach = isOpponent                                   ? kBesideOpponent
                        : steps < kAtHand && !IsBeforeArmour(person) ? kHalfBody
                                                                     : kHalfBody + distance * kMargin;
    const float share = aside.GetLength() / (reach * (&person == m_Person.Get() ? kLoyalty : 1.0f));
    if (distance <= 0.0f || share >= nearest ||
        (CastViewRay(m_View.eye, person.GetPosition() + kChest) &&
         CastViewRay(m_View.eye, person.GetPosition() + kHead)))
      continue;
    nearest = share;
    chosen = &person;
  }
  return chosen;
}

// Finds a guard who would have the avatar right before his eyes after a leap to that place. Nobody wants to land there:
// the player means the guard himself.
Enemy* CoverFinder::FindPersonBefore(const hkvVec3& place) const
{
  constexpr float kClose = 170.0f, kHalfView = 80.0f;  // degrees
  constexpr float kAtHand = 200.0f;                    // from the avatar; the player leaps past him
  for (Enemy& person : EnemyRange())
  {
    const hkvVec3 way = place - person.GetPosition();
    if (person.IsActive() && person.IsVisible() && !person.m_IsBeingKilled && person.m_IsSelectable &&
        person.IsCombatantType() && way.GetLength() < kClose &&
        Flatten(way).GetAngleBetween(Flatten(person.GetDirection())) < kHalfView &&
        person.GetPosition().GetDistanceTo(m_View.feet) > kAtHand &&
        !CastCoverRay(person.GetPosition() + kChest, place + kChest))
      return &person;
  }
  return nullptr;
}

// Lists places around the person. The best ones are behind his back and close to him, but not so far beyond him that
// the player would lose sight of him after the leap, and not right between him and the camera. The walking armour can
// only be struck from behind.
std::vector<CoverFinder::Choice> CoverFinder::ListPlacesAround(const Enemy& person) const
{
  constexpr int kDirections = 18;
  constexpr float kSpacing = 55.0f;
  constexpr float kBeside = 100.0f, kHalfPicture = 25.0f, kToCamera = 250.0f;
  constexpr float kHalfBack = 75.0f, kCostInSight = 150.0f, kCostBeforeArmour = 2000.0f;
  constexpr float kCostBeyond = 3.0f, kCostOutside = 5.0f, kCostOfCentimetre = 0.6f, kLoyalty = 20.0f;
  constexpr float kCostOfHiding = 60.0f;
  const hkvVec3 back = -Flatten(person.GetDirection());
  const hkvVec3 towardsAvatar = Flatten(m_View.feet - person.GetPosition()).GetNormalized();
  const hkvVec3 ahead = Flatten(m_View.direction).GetNormalized();
  std::vector<Choice> places;
  for (int i = 0; i < kDirections; ++i)
  {
    const hkvVec3 direction = RotateAroundUpAxis(towardsAvatar, 360.0f / kDirections * static_cast<float>(i));
    const float beyond = std::max(direction.GetAngleBetween(towardsAvatar) - kBeside, 0.0f);
    const float fromBack = direction.GetAngleBetween(back);
    const float costOfSight = person.StaysOnFeet() ? kCostBeforeArmour : kCostInSight;
    const float costOfDirection = fromBack + (fromBack > kHalfBack ? costOfSight : 0.0f);
    for (float distance = kNearestToPerson; distance <= kFarthestFromPerson; distance += kSpacing)
    {
      const hkvVec3 place = person.GetPosition() + direction * distance;
      const hkvVec3 fromCamera = ahead * kToCamera - direction * distance;
      const float outside = std::max(fromCamera.GetAngleBetween(ahead) - kHalfPicture, 0.0f);
      const bool isLastTarget =
          m_MainTarget.isValid && Flatten(place - m_MainTarget.target).GetLength() <= kNearestToPerson * 0.5f;
      const float costOfHiding = WouldTargetHide(direction * -distance, ahead) ? kCostOfHiding : 0.0f;
      places.push_back({costOfDirection + costOfHiding + beyond * kCostBeyond + outside * kCostOutside +
                            (distance - kNearestToPerson) * kCostOfCentimetre - (isLastTarget ? kLoyalty : 0.0f),
                        place});
    }
  }
  return places;
}

// Finds a place from which a blow reaches the person. If only his head can be seen, the mark may be hidden, because his
// outline shows the player where the leap leads.
std::optional<CoverCandidate> CoverFinder::FindPlaceBeside(const Enemy& person) const
{
  constexpr float kShortest = 60.0f, kCostOfHiding = 100.0f;
  return ChoosePlace(ListPlacesAround(person), kHead.z, kCostOfHiding, [this, &person](const CoverCandidate& place) {
    return place.target.GetDistanceTo(m_View.feet) >= kShortest && !IsInDanger(place.target) &&
           GetInstantKillManager().FindApproach(person, place.target);
  });
}
