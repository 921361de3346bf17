#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <array>
#include <cmath>

// Queries

static const NxScene* GetPhysicsScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}

static constexpr NxQueryFilter kCameraFilter{.mask = kCollisionMask_Camera};

// Returns the fraction of the motion that a sphere can move before it hits something.
static float CameraSweepFraction(const hkvVec3& start, const hkvVec3& motion, float radius)
{
  return GetPhysicsScene()->linearSphereSweep({start, radius}, motion, kCameraFilter);
}

static bool IsSphereFree(const hkvVec3& center, float radius)
{
  return GetPhysicsScene()->overlapSphereShapes({center, radius}, kCameraFilter) == 0;
}

// Returns the distance from the camera to the corners of the near planes of all views, plus a margin.
static float ComputeNearPlaneRadius()
{
  constexpr float kSpace = 5.0f;
  float radius = 0.0f;
  const VisContextCamera_cl* camera = GetMainCamera();
  if (!camera || !GetVaelApp())
    return kSpace;
  for (const InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
  {
    float nearPlane = 0.0f, farPlane = 0.0f, fovX = 0.0f, fovY = 0.0f;
    node->GetClipPlanes(nearPlane, farPlane);
    node->GetFinalFieldOfView(fovX, fovY);
    const float x = std::tan(fovX / 2.0f / kDegreesPerRadian);
    const float y = std::tan(fovY / 2.0f / kDegreesPerRadian);
    const float eyeOffset = node->GetViewContext()->GetCamera()->GetPosition().GetDistanceTo(camera->GetPosition());
    radius = std::max(radius, eyeOffset + nearPlane * std::sqrt(x * x + 1.0f + y * y));
  }
  return std::clamp(radius + kSpace, 1.0f, 100.0f);
}

// Probes three directions around that of the motion. Returns the vector away from the nearest wall that gives a sphere
// of the radius the missing space, or zero if nothing is in the way.
static hkvVec3 FindWayFromWalls(const hkvVec3& start, const hkvVec3& motion, float radius, float missingSpace)
{
  constexpr float kForward = 0.8164966f;  // makes the probes unit vectors
  constexpr float kSideways = 0.8660254f;
  const float length = missingSpace * 2.0f;
  const hkvVec3 forward = motion.GetNormalized() * kForward;
  const hkvVec3 side = forward.Cross({1, 0, 0}).IsZero(1e-5f) ? hkvVec3(0, 1, 0) : hkvVec3(1, 0, 0);
  const hkvVec3 across = forward.Cross(side).GetNormalized();
  const hkvVec3 third = across.Cross(forward) * (kSideways / 3.0f);
  float nearest = 1.0f;
  hkvVec3 way;
  for (const hkvVec3& probe :
       {forward + across * 0.5f + third, forward - across * 0.5f + third, forward - third * 2.0f})
  {
    const float fraction = CameraSweepFraction(start, probe * length, radius);
    if (fraction >= nearest)
      continue;
    nearest = fraction;
    way = probe * -std::max(missingSpace - length * fraction, 0.0f);
  }
  return way;
}

// Makes room for a sphere around the start of the motion. Pushes the start away from the walls ahead, or makes the
// sphere smaller if there is no room.
static void AvoidCollision(hkvVec3& start, const hkvVec3& motion, float& radius, int depth)
{
  constexpr float kLeastRadius = 25.0f;
  if (radius < kLeastRadius || IsSphereFree(start, radius))
    return;
  float freeRadius = kLeastRadius, blockedRadius = radius;
  for (int i = 0; i < 5; ++i)
  {
    const float middle = (freeRadius + blockedRadius) / 2.0f;
    (IsSphereFree(start, middle) ? freeRadius : blockedRadius) = middle;
  }
  const hkvVec3 push = depth > 0 ? FindWayFromWalls(start, motion, freeRadius, radius - freeRadius) : hkvVec3();
  if (push.IsZero())
  {
    radius = freeRadius;
    return;
  }
  start += push;
  AvoidCollision(start, motion, radius, depth - 1);
}

// The boom

// The camera stands at the end of a straight boom that leads from above the target's head to its usual place. If a wall
// is right behind him, the camera stands behind the wall, which is drawn farther back
// (VisContextCamera_cl::GetPushBack). Everything else shortens the boom, which grows softly when the way has been free
// for a moment. So the less room there is behind the target, the more the camera looks over his head, always on the
// same side of him.
void OrbitCameraMode::StayOutOfWalls()
{
  constexpr float kPatience = 0.3f;  // seconds
  constexpr float kGrowth = 4.0f;    // per second
  constexpr float kRetreat = 5.0f;   // lengths per second, out of a wall
  if (!GetPhysicsScene())
    return;
  SnapToTarget();
  float radius = ComputeNearPlaneRadius();
  const hkvVec3 usual = m_CameraPosition;
  hkvVec3 center = GetOrbitCenter(m_Offset);
  AvoidCollision(center, usual - center, radius, 3);
  const hkvVec3 start = FindBoomStart(center, radius);
  const hkvVec3 boom = usual + GetWayFromSideWall() - start;

  const float free = CameraSweepFraction(start, boom, radius);
  const std::optional<Wall> wall = free < 1.0f ? FindWall(start, boom, free, radius) : std::nullopt;
  // The frame of a door is drawn farther back, too. In a takedown, the player watches the two, and not the room.
  ChooseClearShare(wall || GetInstantKillManager().HoldsAvatar() ? 1.0f : FindClearShare(start, boom, free));
  const float longest =
      std::min(wall ? FindShareBehindWall(*wall, start, boom, free, radius) : free, m_Boom.clearShare);
  m_Boom.freeSeconds = longest < m_Boom.share ? 0.0f : m_Boom.freeSeconds + m_FrameSeconds;
  const float growth = m_Boom.freeSeconds > kPatience ? std::min(kGrowth * m_FrameSeconds, 1.0f) : 0.0f;
  m_Boom.share = std::lerp(m_Boom.share, 1.0f, growth);
  if (m_Boom.share > longest)
    m_Boom.share = wall ? std::max(m_Boom.share - kRetreat * m_FrameSeconds, longest) : longest;
  m_Boom.length = m_Boom.share * boom.GetLength();
  m_CameraPosition = start + boom * m_Boom.share;
  m_Boom.retreat = m_CameraPosition - usual;
  m_CutPlane = VisContextCamera_cl::kNoCut;
  if (wall && m_Boom.share > free)
    m_CutPlane = hkvVec4(wall->normal, -wall->normal.Dot(wall->point));
}

// Returns whether the surface is high and goes on to a side. A low wall, a post or the frame of a door is no wall.
static bool IsBroad(const hkvVec3& point, const hkvVec3& normal)
{
  constexpr float kAside = 60.0f, kUp = 80.0f;
  constexpr float kAbove = 10.0f, kBelow = 30.0f;  // a boiler is round
  const hkvVec3 aside = normal.Cross({0.0f, 0.0f, 1.0f}) * kAside, up(0.0f, 0.0f, kUp), front = point + normal * kAbove;
  const auto goesOn = [&](const hkvVec3& way) {
    const hkvVec3 place = front + way * (0.9f * CameraSweepFraction(front, way, 1.0f));  // a room may end there
    return GetPhysicsScene()->raycastClosestShape(place, place - normal * (kAbove + kBelow), kCameraFilter).has_value();
  };
  return goesOn(up) && (goesOn(aside) || goesOn(-aside));
}

// Returns the surface that stops a sphere, which may only touch its edge.
static std::optional<VisPhysicsHit_t> FindSurface(const hkvVec3& start, const hkvVec3& motion, float radius)
{
  constexpr float kInside = 1.0f;
  const std::vector<NxSweepHit> hits =
      GetPhysicsScene()->linearCapsuleSweep({start, start, radius}, motion, kCameraFilter);
  if (hits.empty())
    return std::nullopt;
  const hkvVec3 direction = motion.GetNormalized(), way = hits[0].point - hits[0].normal * kInside - start;
  const hkvVec3 beside = start + way - direction * way.Dot(direction);
  return GetPhysicsScene()->raycastClosestShape(beside, beside + motion + direction * (2.0f * radius), kCameraFilter);
}

// Returns the cut plane for the wall behind the target, if the boom meets one. What hangs on the wall is behind the
// plane, but no part of the target. Where the boom would be too short to show him, as in a doorway, anything upright
// counts as a wall.
std::optional<OrbitCameraMode::Wall> OrbitCameraMode::FindWall(const hkvVec3& start, const hkvVec3& boom, float free,
                                                               float radius) const
{
  constexpr float kSteepest = 0.3f;  // vertical part of a wall's normal
  constexpr float kDepth = 45.0f;    // of what hangs on a wall
  constexpr float kBack = 20.0f;     // from the middle of the target; no wall is closer, even beside a recessed door
  constexpr float kTooShort = 80.0f;
  const std::optional<VisPhysicsHit_t> hit = FindSurface(start, boom, radius);
  if (!hit || std::abs(hit->normal.z) > kSteepest)
    return std::nullopt;
  const hkvVec3 normal = Flatten(hit->normal).GetNormalized();
  if (free * boom.GetLength() > kTooShort && !IsBroad(hit->point, normal))
    return std::nullopt;
  const float depth = std::clamp((m_TargetPosition - hit->point).Dot(normal) - kBack, radius, kDepth);
  return Wall{hit->point + normal * depth, normal};
}

// Returns the largest fraction of the boom that leads behind the wall, but through no other one. Furniture is no
// obstacle, so the function looks above it.
float OrbitCameraMode::FindShareBehindWall(const Wall& wall, const hkvVec3& start, const hkvVec3& boom, float free,
                                           float radius) const
{
  constexpr float kLeastGain = 10.0f;  // length of the boom
  constexpr float kBefore = 5.0f, kRadius = 2.0f;
  constexpr hkvVec3 kUp(0.0f, 0.0f, 120.0f);
  const hkvVec3 stop = start + boom * free;
  const hkvVec3 low = stop + wall.normal * ((wall.point - stop).Dot(wall.normal) + kBefore);
  const hkvVec3 high = low + kUp * CameraSweepFraction(low, kUp, radius);
  const hkvVec3 rest = boom * (1.0f - free), along = rest - wall.normal * rest.Dot(wall.normal);
  const float way = std::max(along.GetLength(), 0.01f), room = way * CameraSweepFraction(high, along, kRadius);
  const float share = room < way ? std::lerp(free, 1.0f, std::max(room - radius, 0.0f) / way) : 1.0f;
  return (share - free) * boom.GetLength() > kLeastGain ? share : free;
}

// Returns the start of the boom, which is above the target's head and a little to the camera's side. Measures how much
// room there is on that side.
hkvVec3 OrbitCameraMode::FindBoomStart(const hkvVec3& center, float radius)
{
  constexpr float kRise = 0.15f;      // share of the distance; a camera that looks through his eyes hardly rises
  constexpr float kSideShare = 0.5f;  // of the camera's usual distance to the side
  constexpr float kRate = 8.0f;       // per second
  const hkvVec3 up(0.0f, 0.0f, kRise * m_Offset.distance), side = GetLeft() * m_Offset.side;
  // Half of the way to a low ceiling; a boom that touches it couldn't lead up any further.
  const hkvVec3 top = center + up * CameraSweepFraction(center, up * 2.0f, radius);
  const float room = CameraSweepFraction(top, side, radius);
  m_Boom.sideShare = std::lerp(m_Boom.sideShare, room, std::min(kRate * m_FrameSeconds, 1.0f));
  return top + side * (kSideShare * std::min(m_Boom.sideShare, room));
}

// Returns the way from the usual place to one that is closer to the target's side, and so much higher that he doesn't
// hide what the player aims at.
hkvVec3 OrbitCameraMode::GetWayFromSideWall() const
{
  const float height = std::abs(m_Offset.side) * std::sqrt(1.0f - m_Boom.sideShare * m_Boom.sideShare);
  return GetLeft() * (m_Offset.side * (m_Boom.sideShare - 1.0f)) + hkvVec3(0.0f, 0.0f, height);
}

// Returns the largest fraction of the boom from which the camera sees what is on both sides of the target. From farther
// away, the frame of the door behind him would hide the room that he has entered. In a narrow corridor, it can't see
// more.
float OrbitCameraMode::FindClearShare(const hkvVec3& start, const hkvVec3& boom, float free) const
{
  constexpr float kView = 60.0f;     // distance aside
  constexpr float kRadius = 10.0f;   // of a line of sight
  constexpr float kNearest = 45.0f;  // length of the boom that still shows the head of the target
  constexpr float kTouching = 1.0f;  // the walls of a narrow corridor are so near
  const hkvVec3 camera = start + boom * free;
  float clear = 1.0f;
  for (const hkvVec3& aside : {GetLeft() * kView, GetLeft() * -kView})
  {
    const hkvVec3 seen = start + aside * CameraSweepFraction(start, aside, kRadius);
    if (CameraSweepFraction(seen, camera - seen, kRadius / 2.0f) < 1.0f)
      clear = std::min(clear, CameraSweepFraction(seen, boom, kRadius));
  }
  const float length = boom.GetLength();
  return clear * length < kTouching ? 1.0f : std::max(clear, std::min(kNearest / length, 1.0f));
}

// While the target runs or the player looks around, whatever hides a side is soon out of the way.
void OrbitCameraMode::ChooseClearShare(float clear)
{
  constexpr float kSlow = 20.0f;          // cm per second
  constexpr float kLookingAround = 3.0f;  // degrees by which the view lags behind the player's hand
  constexpr float kTimeToSettle = 0.3f;   // seconds
  constexpr float kRate = 3.0f;           // per second
  const bool isResting =
      m_TargetMotion.GetLength() < kSlow * m_FrameSeconds && std::abs(m_Wanted.yaw - m_Current.yaw) < kLookingAround;
  m_Boom.restSeconds = isResting ? m_Boom.restSeconds + m_FrameSeconds : 0.0f;
  if (clear > m_Boom.clearShare || m_Boom.restSeconds > kTimeToSettle)
    m_Boom.clearShare = std::lerp(m_Boom.clearShare, clear, std::min(kRate * m_FrameSeconds, 1.0f));
}

float OrbitCameraMode::GetCloseness() const
{
  constexpr float kLeastDistance = 95.0f;             // a camera that should be closer looks through the target's eyes
  constexpr float kClosest = 30.0f, kUsual = 130.0f;  // lengths of the boom
  const bool isBehindWall = m_CutPlane != VisContextCamera_cl::kNoCut;  // it has enough room there
  if (m_WantedOffset.distance < kLeastDistance || isBehindWall)
    return 0.0f;
  return std::clamp((kUsual - m_Boom.length) / (kUsual - kClosest), 0.0f, 1.0f);
}
