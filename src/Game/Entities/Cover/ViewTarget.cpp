#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/Entities/Surveillance/UvLight.h"

#include <algorithm>
#include <cmath>

// A leap or a lure goes where the player looks. The first thing under the crosshair decides:
// - a railing: onto it; the selection manager knows the railings and asks IsLookingAt;
// - an enemy: beside him, or behind him if he turns his back;
// - a low wall: into the cover there;
// - floor: to that point;
// - anything else, such as furniture, a chimney or the sky: to the nearest floor that the player sees.

namespace
{
constexpr hkvVec3 kChest(0.0f, 0.0f, 100.0f);

// True for ground on which characters walk, in contrast to the tops of furniture, walls and chimneys.
bool IsFloor(const hkvVec3& ground)
{
  constexpr float kReach = 55.0f;  // the mesh ends before the walls, and the avatar may stand closer to them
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

void CoverFinder::SearchInView(const Avatar& avatar)
{
  constexpr float kTimeToForget = 0.25f;  // seconds for which a mark outlives its place, as long as it fades
  const VProfilingScope profiling(m_FirstProfilingElement);
  std::optional<CoverCandidate> found;
  if (LookAhead(avatar))
  {
    found = m_IsAiming ? FindPlaceAtEnemy() : std::nullopt;
    if (!found)
      found = FindCoverInView();
    if (!found)
      found = FindFloorInView();
  }
  m_SecondsWithoutPlace = found ? 0.0f : m_SecondsWithoutPlace + Vision::GetTimer()->GetUnslowedTimeDifference();
  const bool canKeep = CanKeepTarget();
  if (found && !(canKeep && IsTrembling(*found)))
  {
    m_MainTarget = *found;
    m_ChosenDirection = m_View.direction;
  }
  else if (!canKeep || m_SecondsWithoutPlace > kTimeToForget)
    m_MainTarget.isValid = false;
}

// The last target may lie beside an obstacle, and have come just out of sight. Then its embers are still seen.
bool CoverFinder::CanKeepTarget() const
{
  constexpr hkvVec3 kEmbers(0.0f, 0.0f, 60.0f);
  const hkvVec3& last = m_MainTarget.target;
  return m_MainTarget.isValid && last.GetDistanceTo(m_View.feet + kChest) <= m_Range && IsInPicture(last) &&
         TestCapsule(last) == 0 && !CastCoverRay(m_View.eye, last + kEmbers);
}

// True if the mark would jump although the player has hardly moved the crosshair.
bool CoverFinder::IsTrembling(const CoverCandidate& found) const
{
  constexpr float kTremble = 0.8f;  // degrees
  constexpr float kJump = 80.0f;
  return found.target.GetDistanceTo(m_MainTarget.target) > kJump &&
         m_View.direction.GetAngleBetween(m_ChosenDirection) < kTremble;
}

// Finds the point at which the player looks; without anything in range, as far ahead as the range allows.
bool CoverFinder::LookAhead(const Avatar& avatar)
{
  constexpr float kRangeShare = 0.95f;  // the floor is farther away than a point above it
  const VisContextCamera_cl& camera = *GetMainCamera();
  m_View.eye = camera.GetPosition();
  m_View.direction = camera.GetDirection();
  m_View.feet = avatar.GetPosition();
  const hkvVec3 toChest = m_View.feet + kChest - m_View.eye;
  const float ahead = toChest.Dot(m_View.direction);
  const float aside = (toChest - m_View.direction * ahead).GetLength();
  const float range = m_Range * kRangeShare;
  if (aside >= range)
    return false;
  m_View.end = m_View.eye + m_View.direction * (ahead + std::sqrt(range * range - aside * aside));
  m_View.hit = CastCoverRay(m_View.eye, m_View.end);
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
  if (!m_IsAiming || distance <= 0.0f || distance > m_View.eye.GetDistanceTo(m_View.point) + kBehindRailing)
    return false;
  hkvVec3 aside = way - m_View.direction * distance;
  aside.z -= std::clamp(aside.z, 0.0f, kHeight);  // any part of the railing counts
  return aside.GetLength() <= kReach + distance * kReachShare;
}

// Places

// True for floor in reach where the player would see the mark.
bool CoverFinder::IsFloorInView(const hkvVec3& ground) const
{
  constexpr hkvVec3 kMarkHeight(0.0f, 0.0f, 15.0f);
  return ground.GetDistanceTo(m_View.feet + kChest) <= m_Range && IsInPicture(ground) && IsInsideAllowedArea(ground) &&
         IsFloor(ground) && !CastCoverRay(m_View.eye, ground + kMarkHeight);
}

// Finds a free place on the floor below or slightly above the point.
std::optional<CoverCandidate> CoverFinder::FindFloor(const hkvVec3& point) const
{
  constexpr float kStep = 30.0f, kDeepest = 800.0f;
  const std::optional<VisPhysicsHit_t> ground =
      CastCoverRay(point + hkvVec3(0.0f, 0.0f, kStep), point - hkvVec3(0.0f, 0.0f, kDeepest));
  if (!ground || ground->fraction <= 0.0f || !IsFloorInView(ground->point))
    return std::nullopt;
  CoverCandidate place;
  place.kind = CoverKind::Position;
  place.isValid = true;
  place.groundPoint = ground->point;
  return PlaceOnGround(place) && HasRoomToStand(place.target) ? std::optional(place) : std::nullopt;
}

// The other tests leave room only for somebody who crouches, for example below a barrier.
bool CoverFinder::HasRoomToStand(const hkvVec3& feet) const
{
  constexpr hkvVec3 kUpperHalf(0.0f, 0.0f, 85.0f);
  return TestCapsule(feet + kUpperHalf) == 0;
}

// True if the avatar stands between the camera and that place, so that the player wouldn't see the mark.
bool CoverFinder::IsBehindAvatar(const hkvVec3& place) const
{
  constexpr float kWidth = 45.0f;
  const hkvVec3 way = Flatten(place - m_View.eye), toAvatar = Flatten(m_View.feet - m_View.eye);
  const hkvVec3 direction = way.GetNormalized();
  const float distance = toAvatar.Dot(direction);
  return distance > 0.0f && distance < way.GetLength() && (toAvatar - direction * distance).GetLength() < kWidth;
}

// True if it isn't worth while to leap there. A lure may lie anywhere.
bool CoverFinder::IsTooNear(const hkvVec3& place) const
{
  constexpr float kShortestLeap = 150.0f;
  return m_IsAiming && place.GetDistanceTo(m_View.feet) < kShortestLeap;
}

// True for a place in ultraviolet light, unless the player looks right at it.
bool CoverFinder::IsInUnseenDanger(const hkvVec3& place) const
{
  constexpr float kLookingAt = 60.0f;
  constexpr hkvVec3 kFeet(0.0f, 0.0f, 10.0f);
  return place.GetDistanceTo(m_View.point) > kLookingAt &&
         (UvLight::IsLit(place + kFeet) || UvLight::IsLit(place + kChest));
}

// Behind a low wall, the avatar crouches after the leap. At a tall one, he only does so if the player asks for it.
std::optional<CoverCandidate> CoverFinder::FindCoverInView() const
{
  if (!m_View.hit || !CanHide(*m_View.hit))
    return std::nullopt;
  CoverCandidate cover = MakeCandidate(*m_View.hit);
  if (!FindGround(cover) || IsTooNear(cover.groundPoint) || !IsFloorInView(cover.groundPoint) ||
      !PlaceOnGround(cover) || !HasRoomToStand(cover.target) || !HasSolidWall(cover) || !IsWallWide(cover) ||
      (HidesStanding(cover) && !IsCoverControlHeld()))
    return std::nullopt;
  cover.side = GetCoverSide(cover.wallNormal);
  return cover;
}

// Returns the point at which the player looks, moved away from what is there.
hkvVec3 CoverFinder::GetPointBeforeView() const
{
  constexpr float kSteepest = 0.7f;  // of a floor: the upward part of its normal
  hkvVec3 point = m_View.point;
  if (m_View.hit && m_View.hit->normal.z >= kSteepest && IsFloor(point))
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

// Tries the point itself, and then a grid around it, beginning with the nearest point. The player looks past a thing
// right before him. The last target counts as nearer than it is, so that the choice between two sides of an obstacle
// doesn't change with each tremble of the hand.
std::optional<CoverCandidate> CoverFinder::FindFloorInView() const
{
  constexpr float kSpacing = 40.0f;
  constexpr int kAhead = 12, kBack = 22, kAside = 4;  // steps
  constexpr float kLoyalty = 60.0f, kHidden = 120.0f, kNear = 250.0f;
  const auto find = [this](const hkvVec3& at) {
    const std::optional<CoverCandidate> place = FindFloor(at);
    return place && !IsTooNear(place->target) && !IsInUnseenDanger(place->target) ? place : std::nullopt;
  };
  hkvVec3 point = GetPointBeforeView();
  if (const std::optional<CoverCandidate> place = find(point))
    return place;
  if (m_IsAiming && Flatten(point - m_View.feet).GetLength() < kNear)
    point = GetPointBeyondView();

  const hkvVec3 ahead = Flatten(m_View.direction).GetNormalized();
  const hkvVec3 side(ahead.y, -ahead.x, 0.0f);
  std::vector<std::pair<float, hkvVec3>> points;
  for (int i = -kBack; i <= kAhead; ++i)
  {
    for (int j = -kAside; j <= kAside; ++j)
    {
      const hkvVec3 offset = (ahead * static_cast<float>(i) + side * static_cast<float>(j)) * kSpacing;
      const bool isAtLastTarget =
          m_MainTarget.isValid && Flatten(point + offset - m_MainTarget.target).GetLength() <= kSpacing;
      points.emplace_back(
          offset.GetLength() - (isAtLastTarget ? kLoyalty : 0.0f) + (IsBehindAvatar(point + offset) ? kHidden : 0.0f),
          point + offset);
    }
  }
  std::ranges::sort(points, {}, &std::pair<float, hkvVec3>::first);
  for (const auto& [distance, at] : points)
  {
    if (std::optional<CoverCandidate> place = find(at))
      return MoveTowards(point, *place);
  }
  return std::nullopt;
}

// Moves a place of the grid to the edge of the free floor, so that it glides along when the view turns.
CoverCandidate CoverFinder::MoveTowards(const hkvVec3& point, const CoverCandidate& place) const
{
  constexpr int kHalvings = 4;
  CoverCandidate best = place;
  hkvVec3 blocked = point;
  for (int i = 0; i < kHalvings; ++i)
  {
    const hkvVec3 middle((best.target.x + blocked.x) * 0.5f, (best.target.y + blocked.y) * 0.5f, best.target.z);
    const std::optional<CoverCandidate> nearer = FindFloor(middle);
    if (nearer && !IsTooNear(nearer->target) && !IsInUnseenDanger(nearer->target))
      best = *nearer;
    else
      blocked = middle;
  }
  return best;
}

// Enemies

// Finds the enemy at whom the player looks. He may miss him by a little.
const Enemy* CoverFinder::FindEnemyInView() const
{
  constexpr float kReach = 30.0f, kReachShare = 0.01f;
  const Enemy* chosen = nullptr;
  float nearest = 1.0f;
  for (const Enemy& enemy : EnemyRange())
  {
    if (!enemy.IsActive() || !enemy.IsVisible() || !enemy.m_IsSelectable)  // friends can't be selected
      continue;
    const hkvVec3 way = enemy.GetPosition() - m_View.eye;
    const float distance = way.Dot(m_View.direction);
    hkvVec3 aside = way - m_View.direction * distance;
    aside.z += std::clamp(-aside.z, 0.0f, enemy.GetBoundingBox().GetExtent().z);
    const float share = aside.GetLength() / (kReach + distance * kReachShare);
    if (distance <= 0.0f || share >= nearest || CastCoverRay(m_View.eye, enemy.GetPosition() + kChest))
      continue;
    nearest = share;
    chosen = &enemy;
  }
  return chosen;
}

// Of the places around the enemy that don't lie beyond him, chooses the one that is most behind his back.
std::optional<CoverCandidate> CoverFinder::FindPlaceAtEnemy() const
{
  constexpr float kDistance = 110.0f;
  constexpr float kShortest = 60.0f;
  constexpr int kSteps = 3;                                                // to each side
  constexpr float kStepAngle = 30.0f, kLoyalty = 20.0f, kHidden = 120.0f;  // degrees
  const Enemy* enemy = FindEnemyInView();
  if (!enemy)
    return std::nullopt;
  const hkvVec3 back = -Flatten(enemy->GetDirection());
  const hkvVec3 towardsAvatar = Flatten(m_View.feet - enemy->GetPosition()).GetNormalized();
  const hkvVec3 side(towardsAvatar.y, -towardsAvatar.x, 0.0f);
  std::optional<CoverCandidate> best;
  float smallest = 360.0f;
  for (int i = -kSteps; i <= kSteps; ++i)
  {
    const float angle = static_cast<float>(i) * kStepAngle / kDegreesPerRadian;
    const hkvVec3 direction = towardsAvatar * std::cos(angle) + side * std::sin(angle);
    const hkvVec3 at = enemy->GetPosition() + direction * kDistance;
    const bool isAtLastTarget =
        m_MainTarget.isValid && Flatten(at - m_MainTarget.target).GetLength() <= kDistance * 0.5f;
    const float toBack =
        direction.GetAngleBetween(back) - (isAtLastTarget ? kLoyalty : 0.0f) + (IsBehindAvatar(at) ? kHidden : 0.0f);
    if (toBack >= smallest)
      continue;
    const std::optional<CoverCandidate> place = FindFloor(at);
    if (!place || place->target.GetDistanceTo(m_View.feet) < kShortest || IsInUnseenDanger(place->target))
      continue;
    smallest = toBack;
    best = place;
  }
  return best;
}
