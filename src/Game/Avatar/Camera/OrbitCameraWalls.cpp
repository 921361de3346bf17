#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Queries

static const NxScene* GetPhysicsScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}

static constexpr float kContact = 0.45f;  // the camera may touch a wall already when it moves on
static constexpr NxQueryFilter kCameraFilter{.mask = kCollisionMask_Camera};

// Returns the fraction of the motion that a sphere can move before it hits something.
static float CameraSweepFraction(const hkvVec3& start, const hkvVec3& motion, float radius)
{
  return GetPhysicsScene()->linearSphereSweep({start, radius}, motion, kCameraFilter);
}

// Returns the direction to the left of a view.
static hkvVec3 MakeSideways(float yaw)
{
  return {-std::sin(yaw / kDegreesPerRadian), std::cos(yaw / kDegreesPerRadian), 0.0f};
}

static bool IsNearAngle(float degrees, float other, float tolerance)
{
  return std::abs(std::remainder(degrees - other, 360.0f)) < tolerance;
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

// Returns the height above the orbit's centre from which the camera looks over a low obstacle. Otherwise, a bar or a
// low wall right behind a crouching target would press the camera against his head.
float OrbitCameraMode::FindRise(const hkvVec3& center, float radius) const
{
  constexpr float kRise = 45.0f, kLittleRoom = 60.0f;
  const auto hasRoom = [&](const hkvVec3& start) {
    const hkvVec3 motion = m_CameraPosition - start;
    return CameraSweepFraction(start, motion, radius) * motion.GetLength() > kLittleRoom;
  };
  const hkvVec3 raised = center + hkvVec3(0.0f, 0.0f, kRise);
  return !hasRoom(center) && IsSphereFree(raised, radius) && hasRoom(raised) ? kRise : 0.0f;
}

// Returns the height by which a camera that looks up rises from the floor that stops it. Pressed against the floor, it
// would be so close to the target that his coat hides whatever the player looks up to.
float OrbitCameraMode::FindLift() const
{
  constexpr float kLiftPerDepth = 1.5f;  // above 1, so a camera that looks up steeply leaves the floor
  constexpr float kHighestShare = 0.5f;  // of the orbit's height; from higher up, the target would be below the picture
  const hkvVec3 motion = GetMotion(m_Offset, m_Wanted, 0.0f);
  const float highestLift = -motion.z - m_Offset.height * (1.0f - kHighestShare);
  if (highestLift <= 0.0f)
    return 0.0f;
  const float fraction = CameraSweepFraction(GetOrbitCenter(m_Offset), motion, ComputeNearPlaneRadius());
  return std::min(-motion.z * (1.0f - fraction) * kLiftPerDepth, highestLift);
}

// Returns to the usual view. The target has other walls around it now.
void OrbitCameraMode::ForgetWalls()
{
  m_FreeShare = m_SeenShare = 1.0f;
  m_Rise = m_Lift = m_Hop = m_Slide = m_Glance = 0.0f;
  m_Room = std::numeric_limits<float>::max();
  m_Lag = {};
  m_IsMirrored = false;
  m_ClearDistance = kAnyDistance;
  m_Shoulder = {};
}

void OrbitCameraMode::StayOutOfWalls(bool isSmoothed)
{
  if (!GetPhysicsScene())
    return;
  constexpr float kJump = 60.0f;
  SnapToTarget();
  const float roomBefore = m_Room;
  MoveBeforeWalls(isSmoothed);
  const bool hasJumped = m_Room < roomBefore - kJump;
  if (hasJumped && HasLittleRoom() && m_Shoulder.offset.side == 0.0f && !m_Manager.IsPlayerAiming())
    CutToShoulder();
  m_Lift = FindLift();
}

void OrbitCameraMode::MoveBeforeWalls(bool isSmoothed)
{
  constexpr float kReturnRate = 4.0f;  // per second
  const float returnShare = std::min(kReturnRate * m_FrameSeconds, 1.0f);
  float radius = ComputeNearPlaneRadius();
  hkvVec3 start = GetOrbitCenter(m_Offset);
  m_Rise = std::lerp(m_Rise, FindRise(start, radius), returnShare);
  start.z += m_Rise;
  // The camera moves in front of a wall at once, but moves back smoothly when the way is free again. A smoothed
  // position does so anyway.
  const auto limitShare = [&](float& share, const hkvVec3& way, float width) {
    const float glided = isSmoothed ? 1.0f : std::lerp(share, 1.0f, returnShare);
    share = std::min(GetFreeShare(start, way, width), glided);
    return way * share;
  };
  const hkvVec3 motion = m_CameraPosition - start;
  AvoidCollision(start, motion, radius, 3);
  m_CameraPosition = start + limitShare(m_FreeShare, motion, radius);
  m_Room = m_FreeShare * motion.GetLength();
  SlideAside(radius);
  RiseOverHead(radius);
  if (isSmoothed)
    CalmDown();
  // On its way aside, it may have passed the corner of a wall.
  m_CameraPosition = start + limitShare(m_SeenShare, m_CameraPosition - start, radius - kContact);
  GlanceAtTarget();
}

float OrbitCameraMode::GetCloseness() const
{
  constexpr float kClosest = 90.0f, kUsual = 170.0f;  // distances from the orbit's centre
  if (m_WantedOffset.distance < kNear)                // looks through the target's eyes
    return 0.0f;
  const float distance = m_CameraPosition.GetDistanceTo(GetOrbitCenter(m_Offset));
  return std::clamp((kUsual - distance) / (kUsual - kClosest), 0.0f, 1.0f);
}

// Returns a point between the target's shoulders. He leans forward when he crouches.
hkvVec3 OrbitCameraMode::GetShoulders() const
{
  struct Posture
  {
    float lean, depth;  // distances before his feet, and below the orbit's centre
  };
  constexpr Posture kUpright{5.0f, 14.0f}, kCrouching{34.0f, 32.0f};
  const int mode = m_Manager.GetCurrentModeId();
  const bool isSneaking = mode == kCameraMode_Sneak || mode == kCameraMode_SneakStand;
  const Posture posture = IsInCover() || isSneaking ? kCrouching : kUpright;
  return GetOrbitCenter(m_Offset) + m_TargetRotation * hkvVec3(posture.lean, 0.0f, 0.0f) -
         hkvVec3(0.0f, 0.0f, posture.depth);
}

// Returns how far the target is before the camera, and to the left, as seen in the direction in which it looks.
hkvVec2 OrbitCameraMode::GetWayToTarget() const
{
  const float yaw = (m_Current.yaw + m_Glance) / kDegreesPerRadian;
  const hkvVec3 way = GetShoulders() - m_CameraPosition, ahead(std::cos(yaw), std::sin(yaw), 0.0f);
  return {way.Dot(ahead), way.Dot({-ahead.y, ahead.x, 0.0f})};
}

// Returns the height above the orbit's centre from which a camera close to the target looks over his head, or a farther
// one over a low obstacle before him.
float OrbitCameraMode::FindHop() const
{
  if (m_WantedOffset.distance < kNear)  // looks through the target's eyes
    return 0.0f;
  const float lowestSight = std::tan((m_Current.pitch + GetLargestNod() + kHalfPicture) / kDegreesPerRadian);
  const float fall = GetWayToTarget().x * lowestSight;  // of the lowest line of sight, on the way to the target
  const float shoulders = GetShoulders().z - GetOrbitCenter(m_Offset).z;
  const float highest = std::max(fall + shoulders, 0.0f);  // that still shows his shoulders
  return std::max(FindHeightOverHead(fall, highest), FindHeightOverObstacle(highest));
}

// Returns the height from which the camera looks over the target's head. If it is beside him, it stays so low that his
// shoulders are in the picture.
float OrbitCameraMode::FindHeightOverHead(float fall, float highestBeside) const
{
  constexpr float kNearest = 35.0f, kFarthest = 140.0f;  // horizontal distances from the target
  constexpr float kBehindHim = 28.0f, kBeside = 48.0f;   // distances aside
  constexpr float kHeadRadius = 45.0f;                   // distance from his head at which it doesn't fill the picture
  constexpr float kHead = 20.0f;                         // height above his shoulders
  const float distance = Flatten(m_CameraPosition - m_TargetPosition).GetLength();
  const float highest = kHighestHop * std::clamp((kFarthest - distance) / (kFarthest - kNearest), 0.0f, 1.0f);
  const hkvVec2 way = GetWayToTarget();
  const float clear = std::sqrt(std::max(kHeadRadius * kHeadRadius - way.x * way.x, 0.0f));
  const float head = GetShoulders().z - GetOrbitCenter(m_Offset).z + kHead;
  const float behind = std::clamp(std::max(fall, clear) + head, 0.0f, kHighestHop);
  const float besideShare = std::clamp((std::abs(way.y) - kBehindHim) / (kBeside - kBehindHim), 0.0f, 1.0f);
  return std::min(highest, std::lerp(behind, highestBeside, besideShare));
}

// Returns the least height above the orbit's centre from which the camera sees the target's shoulders, but no more than
// the highest one, or 0 if an obstacle hides them from everywhere.
float OrbitCameraMode::FindHeightOverObstacle(float highest) const
{
  constexpr float kStep = 15.0f, kHighest = 135.0f, kSpace = 2.0f;
  if (highest == 0.0f)
    return 0.0f;
  // Above his feet, because he may lean against the obstacle with his shoulders inside its shape
  const hkvVec3 shoulders(m_TargetPosition.x, m_TargetPosition.y, GetShoulders().z);
  const float center = GetOrbitCenter(m_Offset).z;
  const float usual = center + (m_WantedPosition.z - center) * m_FreeShare;
  for (float height = 0.0f; height <= kHighest; height += kStep)
  {
    const hkvVec3 eye(m_CameraPosition.x, m_CameraPosition.y, std::max(center + height, usual));
    if (CameraSweepFraction(shoulders, eye - shoulders, kSpace) == 1.0f)
      return std::min(height, highest);
  }
  return 0.0f;
}

// A player who looks up sees what he wants already, and in danger he wants to aim.
float OrbitCameraMode::GetLargestNod() const
{
  constexpr float kNoNodPitch = -30.0f;
  return kFullNod * m_Calm * std::clamp(1.0f - m_Current.pitch / kNoNodPitch, 0.0f, 1.0f);
}

// Returns the degrees by which a camera close to the target looks further down, to keep his shoulders in the picture.
float OrbitCameraMode::FindNod() const
{
  if (m_WantedOffset.distance < kNear)
    return 0.0f;
  const float below = m_CameraPosition.z - GetShoulders().z;
  const float angle = std::atan2(below, std::max(GetWayToTarget().x, 1.0f)) * kDegreesPerRadian;
  return std::clamp(angle - kHalfPicture - m_Current.pitch, 0.0f, GetLargestNod());
}

// Lifts a camera that is close to the target. From the height of his eyes, his face or his back would fill the picture.
void OrbitCameraMode::RiseOverHead(float radius)
{
  constexpr float kRate = 9.0f;      // per second
  constexpr float kFullHop = 20.0f;  // a camera that looks up from near the floor has got to his eyes by then
  m_Hop = std::lerp(m_Hop, FindHop(), std::min(kRate * m_FrameSeconds, 1.0f));
  const hkvVec3 center = GetOrbitCenter(m_Offset), up(0.0f, 0.0f, m_Hop);
  const float missing = (center.z + m_Hop - m_CameraPosition.z) * std::min(m_Hop / kFullHop, 1.0f);
  if (missing < 0.1f)
    return;
  // The way leads over his head: a camera that touches a wall may not be able to rise there.
  const hkvVec3 top = center + up * CameraSweepFraction(center, up, radius);
  const hkvVec3 way = m_CameraPosition + hkvVec3(0.0f, 0.0f, missing) - top;
  m_CameraPosition = top + way * CameraSweepFraction(top, way, radius - kContact);
}

// A smoothed position starts from that of the last frame. Beside a wall's corner, it would swing between two places.
void OrbitCameraMode::CalmDown()
{
  constexpr float kLongestStep = 30.0f;  // a longer one leads around the corner
  constexpr float kRate = 25.0f;         // per second
  constexpr float kFarRoom = 200.0f;     // walls are no longer near
  const VisContextCamera_cl* camera = GetMainCamera();
  const hkvVec3 step = camera ? m_CameraPosition - camera->GetPosition() - m_TargetMotion : hkvVec3();
  if (m_Room < kFarRoom && step.GetLength() < kLongestStep)
    m_CameraPosition -= step * std::exp(-kRate * m_FrameSeconds);
}

bool OrbitCameraMode::IsInCover() const
{
  const int mode = m_Manager.GetCurrentModeId();
  return mode == kCameraMode_CoverLeft || mode == kCameraMode_CoverRight;
}

OrbitCameraMode::Offset OrbitCameraMode::GetUsualOffset() const
{
  Offset offset = m_WantedOffset;
  offset.side *= m_IsMirrored && !IsInCover() ? -1.0f : 1.0f;
  return offset;
}

// Returns whether there is so much space beside a camera that is "side" to the left of the target, or of a place so far
// ahead of him.
bool OrbitCameraMode::HasViewBeside(float side, float space, float ahead) const
{
  constexpr float kRadius = 10.0f;
  const hkvVec3 way = MakeSideways(m_Wanted.yaw) * (side + std::copysign(space, side));
  const hkvVec3 place = GetMotion({.distance = -ahead, .side = 0.0f}, {m_Wanted.yaw, 0.0f}, 0.0f);
  return CameraSweepFraction(GetOrbitCenter(m_WantedOffset) + place, way, kRadius) == 1.0f;
}

// The camera always looks over the same shoulder, so that the player knows where to look past the target. Only a wall
// there, which would fill half of the picture, moves it over the other one, until the target has left the wall. While
// he stands, the camera stays where it is, unless the player looks around. In danger, he may aim.
void OrbitCameraMode::ChooseSide()
{
  constexpr float kPatience = 0.3f, kPatienceToReturn = 0.8f;  // seconds
  constexpr float kView = 40.0f, kViewToReturn = 90.0f;        // space beside the camera
  constexpr float kAhead = 60.0f;                              // the frame of a door doesn't reach so far
  constexpr float kSlow = 20.0f;                               // cm per second
  constexpr float kTimeToSettle = 0.5f;                        // seconds after the last step
  const bool isMoving = m_TargetMotion.GetLength() > kSlow * m_FrameSeconds;
  m_SecondsStanding = isMoving ? 0.0f : m_SecondsStanding + m_FrameSeconds;
  const bool isLookingAround = m_Calm > 0.5f && m_Shoulder.restSeconds < kTimeToSettle;
  if (IsInCover())
    m_IsMirrored = false;  // covers have sides of their own
  else if (GetPhysicsScene() && m_Manager.GetCurrentModeId() != kCameraMode_Teleport && m_WantedOffset.side != 0.0f &&
           (isLookingAround || m_SecondsStanding < kTimeToSettle) && !m_Manager.IsPlayerAiming())
  {
    const float side = GetUsualOffset().side;
    const bool isBesideWall =
        !HasViewBeside(side, kView) && !HasViewBeside(side, kView, kAhead) && HasViewBeside(-side, kView);
    const bool hasLeftWall = m_IsMirrored && HasViewBeside(-side, kViewToReturn);
    m_SecondsOnWrongSide = isBesideWall || hasLeftWall ? m_SecondsOnWrongSide + m_FrameSeconds : 0.0f;
    if (m_SecondsOnWrongSide < (isBesideWall ? kPatience : kPatienceToReturn))
      return;
    m_IsMirrored = !m_IsMirrored;
  }
  m_SecondsOnWrongSide = 0.0f;
}

// Returns the largest distance from which the camera sees what is on both sides of the target. It looks past him on one
// of them, where it needs more space. It stays where it is if it had to come so close that the view would turn to him.
float OrbitCameraMode::FindClearDistance() const
{
  constexpr float kView = 35.0f, kViewBehindHim = 60.0f;  // distances aside from the camera, and from him
  constexpr float kRadius = 10.0f;                        // of a line of sight
  constexpr float kLeast = 35.0f;
  constexpr float kHeight = 165.0f;  // above the target's feet; the camera rises to look over what is lower
  const Angles level{m_Wanted.yaw, 0.0f};
  const Offset usual{m_WantedOffset.distance, kHeight, GetUsualOffset().side};
  const hkvVec3 center = GetOrbitCenter(usual), motion = GetMotion(usual, level, 0.0f);
  const hkvVec3 left = MakeSideways(level.yaw), back = GetMotion({usual.distance, kHeight, 0.0f}, level, 0.0f);
  const hkvVec3 camera = center + motion * CameraSweepFraction(center, motion, ComputeNearPlaneRadius());
  float clear = kAnyDistance;
  for (const float side : {usual.side + std::copysign(kView, usual.side), -std::copysign(kViewBehindHim, usual.side)})
  {
    const hkvVec3 seen = center + left * (side * CameraSweepFraction(center, left * side, kRadius));
    if (CameraSweepFraction(seen, camera - seen, kRadius / 2.0f) < 1.0f)
      clear = std::min(clear, CameraSweepFraction(seen, back, kRadius) * usual.distance);
  }
  return clear < kLeast ? kAnyDistance : clear;
}

// Returns how far the main camera is behind the target, as the player sees it.
float OrbitCameraMode::GetDistanceBehind() const
{
  const hkvVec3 back = GetMotion({.distance = 1.0f, .side = 0.0f}, {m_Wanted.yaw, 0.0f}, 0.0f);
  return GetMainCamera() ? std::max((GetMainCamera()->GetPosition() - m_TargetPosition).Dot(back), 0.0f) : 0.0f;
}

// Brings the camera to a target who stands still if the frame of the door through which he has come, or a pillar behind
// him, hides what is beside him. While he runs or the player looks around, it is soon out of the way.
void OrbitCameraMode::ChooseDistance()
{
  constexpr float kTimeToSettle = 0.3f;   // seconds
  constexpr float kRate = 3.0f;           // per second
  constexpr float kLookingAround = 3.0f;  // degrees by which the view lags behind the player's hand
  if (!GetPhysicsScene() || m_Manager.IsPlayerAiming())
    return;
  const bool isFixed = IsInCover() || m_WantedOffset.distance < kNear;
  const bool isSettled = m_SecondsStanding > kTimeToSettle && IsNearAngle(m_Wanted.yaw, m_Current.yaw, kLookingAround);
  const float clear = isFixed ? kAnyDistance : FindClearDistance();
  const float present = m_ClearDistance == kAnyDistance ? GetDistanceBehind() : m_ClearDistance;
  if (clear == kAnyDistance)
    m_ClearDistance = kAnyDistance;
  else if (clear > present || isSettled)
    m_ClearDistance = std::lerp(present, clear, std::min(kRate * m_FrameSeconds, 1.0f));
}

// Returns the fraction of the way to the camera that is free. It treats the frame of a door as a closed door if the
// camera should stay on the target's side.
float OrbitCameraMode::GetFreeShare(const hkvVec3& start, const hkvVec3& way, float radius) const
{
  const float behind = way.Dot(GetMotion({.distance = 1.0f, .side = 0.0f}, {m_Wanted.yaw, 0.0f}, 0.0f));
  const float share = behind > m_ClearDistance ? m_ClearDistance / behind : 1.0f;
  return std::min(CameraSweepFraction(start, way, radius), share);
}

// Moves the camera sideways until the target is near the edge of the picture. From right behind him, it would see
// nothing but his back, and a camera that lags behind a running target would lose him.
void OrbitCameraMode::SlideAside(float radius)
{
  constexpr float kOtherSide = 30.0f;  // the camera passes behind the target only to get so far to the other side,
  constexpr float kGain = 10.0f;       // or so much further than on this side
  const float yaw = m_Current.yaw / kDegreesPerRadian;
  const hkvVec3 ahead(std::cos(yaw), std::sin(yaw), 0.0f), left(-ahead.y, ahead.x, 0.0f);
  const hkvVec3 way = m_CameraPosition - GetShoulders();
  const float behind = -way.Dot(ahead), aside = way.Dot(left);
  const auto limitByWalls = [&](float distance) {
    return distance * CameraSweepFraction(m_CameraPosition, left * distance, radius - kContact);
  };
  float side = std::copysign(1.0f, std::abs(aside) > kOtherSide ? aside : aside + m_Slide);
  if (behind < kNear)
  {
    const auto getReach = [&](float to) { return to * (aside + limitByWalls(to * kTouchingSide - aside)); };
    const float reach = getReach(side);
    side = reach < kCloseSide && getReach(-side) > reach + kGain ? -side : side;
  }
  else if (m_Offset.side != 0.0f)  // a camera that lags behind would stay on the wrong side
    side = std::copysign(1.0f, m_Offset.side);
  ChooseSlide(behind, aside, side);
  if (std::abs(m_Slide) > 0.01f)
    m_CameraPosition += left * limitByWalls(m_Slide);
}

// The camera is so far behind the target, and so far to the left. The side is 1 for the left and -1 for the right.
void OrbitCameraMode::ChooseSlide(float behind, float aside, float side)
{
  constexpr float kSlideRate = 12.0f;                               // per second
  constexpr float kCloseSlideRate = 50.0f, kFastestSlide = 900.0f;  // per second; cm per second
  constexpr float kTouching = 25.0f;                                // his back touches the wall
  constexpr float kEdgeSlope = 0.85f, kHalfBody = 12.0f;            // the edge of the picture
  const float nearness = std::clamp((kNear - behind) / (kNear - kClose), 0.0f, 1.0f);
  const float slideShare = std::min(std::lerp(kSlideRate, kCloseSlideRate, nearness) * m_FrameSeconds, 1.0f);
  if (m_WantedOffset.distance < kNear)  // looks through the target's eyes
  {
    m_Slide = std::lerp(m_Slide, 0.0f, slideShare);
    return;
  }
  const float closeness = std::clamp((kClose - behind) / (kClose - kTouching), 0.0f, 1.0f);
  // Neither a wall that brings the camera closer, nor a camera that lags behind may move it behind his back: he would
  // hide what the player aims at.
  const float least = std::max(std::clamp(kNear - behind, 0.0f, std::lerp(kCloseSide, kTouchingSide, closeness)),
                               std::abs(m_Offset.side));
  const float most = std::max(behind * kEdgeSlope + kHalfBody, least);
  const float wanted = side * std::clamp(aside * side, least, most);
  const float longestSlide = kFastestSlide * m_FrameSeconds;
  m_Slide += std::clamp((wanted - aside - m_Slide) * slideShare, -longestSlide, longestSlide);
}

// Returns whether the view must not turn by itself: the player is aiming or leaping, or has neither walked nor turned
// the view since he has aimed, and may do so again.
bool OrbitCameraMode::MustHoldView()
{
  const bool isAiming = m_Manager.IsPlayerAiming() || m_Manager.GetCurrentModeId() == kCameraMode_Teleport;
  const bool isMoving = m_SecondsStanding == 0.0f || m_Shoulder.restSeconds == 0.0f;
  m_HoldsView = isAiming || (m_HoldsView && !isMoving);
  return m_HoldsView;
}

// Returns whether somebody near has noticed that the target is there.
static bool IsThreatened(const hkvVec3& place)
{
  constexpr float kFarthest = 2500.0f;  // guards shoot from so far away
  for (const Enemy& enemy : EnemyRange())
  {
    const IAIInstance* ai = enemy.GetAI();
    if (ai && enemy.IsActive() && enemy.IsCombatantType() && enemy.GetPosition().GetDistanceTo(place) < kFarthest &&
        (ai->IsSuspicious() || ai->IsFullyAware() || ai->IsHostile()))
      return true;
  }
  return false;
}

// Goes on looking where it looks, but as if the player had turned the view there.
void OrbitCameraMode::KeepGlance()
{
  m_Current.yaw += m_Glance;
  m_Wanted.yaw += std::exchange(m_Glance, 0.0f);
}

// Turns the camera to a target that would be beside the picture, no further than necessary to show him at its edge. At
// a wall, it can't look away from the wall then. In danger, the player must be able to aim everywhere.
void OrbitCameraMode::GlanceAtTarget()
{
  constexpr float kRate = 12.0f;       // per second
  constexpr float kFastest = 58.0f;    // degrees per second,
  constexpr float kTurnFactor = 1.2f;  // and so much of the player's own turn, which hides a faster one
  constexpr float kSeenAngle = 36.0f;  // largest degrees aside that show him well
  constexpr float kCalmRate = 4.0f;    // per second
  const float turn = std::exchange(m_TurnInFrame, 0.0f);
  const bool isThreatened = IsThreatened(m_TargetPosition);
  m_Calm = std::lerp(m_Calm, isThreatened ? 0.0f : 1.0f, std::min(kCalmRate * m_FrameSeconds, 1.0f));
  if (isThreatened)
    return KeepGlance();
  const hkvVec3 way = GetShoulders() - m_CameraPosition;
  const float angle = std::remainder(std::atan2(way.y, way.x) * kDegreesPerRadian - m_Current.yaw, 360.0f);
  const float missing = std::clamp(std::abs(angle) - kSeenAngle, 0.0f, kFullGlance);
  const float wanted = m_WantedOffset.distance < kNear ? 0.0f : std::copysign(missing, angle);
  const float share = MustHoldView() ? 0.0f : std::min(kRate * m_FrameSeconds, 1.0f);
  const float fastest = kFastest * m_FrameSeconds + kTurnFactor * turn;
  m_Glance += std::clamp((wanted - m_Glance) * share, -fastest, fastest);
}

// The target has stepped behind a corner, and the camera had to jump to him. It jumps to his shoulder, because he
// couldn't be seen from where it is now.
void OrbitCameraMode::CutToShoulder()
{
  FindShoulder();
  if (m_Shoulder.offset.side == 0.0f)
    return;
  m_Offset = m_Shoulder.offset;
  m_CameraPosition = GetOrbitCenter(m_Offset) + GetMotion(m_Offset, m_Wanted, 0.0f);
  MoveBeforeWalls(true);
}

// Views over the shoulder. When the target has a wall behind him, he can't be seen from behind. The camera then moves
// to one of his sides, even while the player turns it.

bool OrbitCameraMode::HasLittleRoom() const
{
  constexpr float kShare = 0.33f;  // a mode with a short distance needs less room
  return m_Room < std::min(kLittleRoom, GetMotion(m_WantedOffset, m_Wanted, 0.0f).GetLength() * kShare);
}

// Returns how far the camera can move from the orbit's centre towards its place.
float OrbitCameraMode::MeasureRoom(const Offset& offset, const Angles& angles) const
{
  const hkvVec3 motion = GetMotion(offset, angles, 0.0f);
  return GetFreeShare(GetOrbitCenter(offset), motion, ComputeNearPlaneRadius()) * motion.GetLength();
}

void OrbitCameraMode::ChooseShoulder()
{
  constexpr float kEnoughRoom = 130.0f;
  // The usual view must be free for so long, or the camera would swing while the target dodges behind a corner.
  constexpr float kSecondsToReturn = 0.6f;
  const bool isUsual = m_Shoulder.offset.side == 0.0f;
  if (!GetPhysicsScene() || (isUsual && !HasLittleRoom()))
    return;
  const float wantedRoom = GetMotion(GetUsualOffset(), m_Wanted, 0.0f).GetLength();
  const bool isUsualFree = MeasureRoom(GetUsualOffset(), m_Wanted) > std::min(kEnoughRoom, wantedRoom * 0.57f);
  m_Shoulder.freeSeconds = isUsualFree && !isUsual ? m_Shoulder.freeSeconds + m_FrameSeconds : 0.0f;
  if (m_Shoulder.freeSeconds > kSecondsToReturn)
  {
    m_IsMirrored = m_Shoulder.offset.side * m_WantedOffset.side < 0.0f;  // it stays on this side for now
    m_Shoulder.offset.side = m_Shoulder.freeSeconds = 0.0f;
    return;
  }
  if (m_Manager.IsPlayerAiming())
    return;
  const bool isWhollySeen = m_Shoulder.offset.distance == kWhollySeen.distance;
  if (isUsual || !isWhollySeen || MeasureRoom(m_Shoulder.offset, m_Wanted) < kLittleRoom)
    FindShoulder();
}

// Chooses the place that shows most of the target, preferably on the side where the camera is.
void OrbitCameraMode::FindShoulder()
{
  constexpr float kSameAngle = 2.0f, kSamePlaceRadius = 5.0f;
  Shoulder::Search& last = m_Shoulder.vainSearch;
  if (IsNearAngle(last.yaw, m_Wanted.yaw, kSameAngle) && m_TargetPosition.GetDistanceTo(last.place) < kSamePlaceRadius)
    return;
  const float presentSide = m_Offset.side > 0.0f ? 1.0f : -1.0f;
  for (const ShoulderPlace& place : {kWhollySeen, kHalfSeen, kHardlySeen})
    for (const float side : {presentSide, -presentSide})
      if (TakeShoulder(place, side))
        return;
  last = {m_TargetPosition, m_Wanted.yaw};
}

// Selects the place at the target's shoulder. Returns false if it has too little room.
bool OrbitCameraMode::TakeShoulder(const ShoulderPlace& place, float side)
{
  const Offset offset{place.distance, m_WantedOffset.height, side * place.side};
  if (MeasureRoom(offset, m_Wanted) < place.leastRoom)
    return false;
  m_Shoulder.offset = offset;
  return true;
}
