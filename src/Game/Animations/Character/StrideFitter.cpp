#include "Game/Animations/Character/StrideFitter.h"

#include "Game/Animations/Character/Directions.h"

#include <algorithm>

namespace
{
constexpr float kBallToHeel = 19.0f;
constexpr float kBallToTip = 8.0f;
constexpr float kSteepestSlope = 0.7f;  // rise over run
constexpr float kDeepestFloor = 80.0f;  // measured from the body; a falling character's feet fall with it

hkvVec3 MoveAtMost(const hkvVec3& from, const hkvVec3& to, float distance)
{
  return from.GetDistanceTo(to) <= distance ? to : from + (to - from).GetNormalized() * distance;
}
}

void StrideFitter::Update(const hkvVec3& body, const AnimatedFeet& feet, bool isAllowed, float seconds,
                          const GroundQuery& query)
{
  constexpr float kFadeTime = 0.15f;  // seconds
  if (seconds <= 0.0f)
    return;
  FollowBody(body, seconds);
  if (isAllowed)
    Scout(feet, query);

  const bool wasOff = m_Weight == 0.0f;
  m_Weight = std::clamp(m_Weight + (isAllowed && m_IsGroundUneven ? seconds : -seconds) / kFadeTime, 0.0f, 1.0f);
  if (wasOff)
    m_HipFloor = body.z;
  for (size_t i = 0; i < feet.size(); ++i)
  {
    if (wasOff)
      m_Feet[i] = {.lastBall = feet[i].ball, .foothold = {}, .shift = {}, .floor = body.z, .groundAhead = body.z};
    else
      FitFoot(m_Feet[i], feet[i], seconds, query);
  }
}

void StrideFitter::FollowBody(const hkvVec3& body, float seconds)
{
  constexpr float kLongestMove = 100.0f;       // distance in one frame; a longer move is a teleport
  constexpr float kAveragingDistance = 40.0f;  // distance of travel
  if (!m_Body.IsValid() || body.GetDistanceTo(m_Body) > kLongestMove)
  {
    *this = {};
    m_Body = body;
  }
  const hkvVec3 move = body - std::exchange(m_Body, body);
  m_Velocity = Flatten(move) / seconds;
  const float travel = GetPace() * seconds;
  m_Slope = std::lerp(move.z / travel, m_Slope, std::exp(-travel / kAveragingDistance));
}

hkvVec3 StrideFitter::GetOffset(size_t foot) const
{
  return m_Feet[foot].shift + hkvVec3(0.0f, 0.0f, m_Feet[foot].floor - m_Body.z);
}

float StrideFitter::UpdateHipDrop(const std::array<float, 2>& neededDrops, float largestDrop, float seconds)
{
  constexpr float kSmoothingDistance = 10.0f;  // distance of travel
  constexpr float kFastestChange = 2.0f;       // factor on the pace
  constexpr float kDropPerSlope = 35.0f;       // keeps the knees bent between strides, ready for the next drop
  float wantedDrop = kDropPerSlope * std::min(std::abs(m_Slope), kSteepestSlope);
  float leastDrop = 0.0f;  // smoothing must not lift a planted foot
  for (size_t i = 0; i < m_Feet.size(); ++i)
  {
    const Foot& foot = m_Feet[i];
    wantedDrop = std::max(wantedDrop, neededDrops[i] + std::max(foot.floor - foot.groundAhead, 0.0f));
    leastDrop = std::max(leastDrop, foot.isPlanted ? neededDrops[i] : 0.0f);
  }
  const float travel = GetPace() * seconds;
  const float smoothed = std::lerp(m_Body.z - wantedDrop, m_HipFloor, std::exp(-travel / kSmoothingDistance));
  const float change = std::min(smoothed, m_Body.z - leastDrop) - m_HipFloor;
  m_HipFloor += std::clamp(change, -kFastestChange * travel, kFastestChange * travel);
  m_HipFloor = std::clamp(m_HipFloor, m_Body.z - std::max(largestDrop, 0.0f), m_Body.z);
  return m_Body.z - m_HipFloor;
}

// Returns the speed that scales all rates, so that a run is fitted like a walk.
float StrideFitter::GetPace() const
{
  constexpr float kSlowestPace = 100.0f;  // per second
  return std::max(m_Velocity.GetLength(), kSlowestPace);
}

// Tests the ground ahead for steps. It looks so far ahead that the weight is full when the leading foot reaches the
// first step.
void StrideFitter::Scout(const AnimatedFeet& feet, const GroundQuery& query)
{
  constexpr float kInterval = 15.0f;  // distance of travel between two tests
  constexpr float kReach = 60.0f;
  constexpr float kLeadTime = 0.3f;  // seconds
  constexpr float kLevelTolerance = 3.0f;
  if (m_ScoutedFrom.IsValid() && m_Body.GetDistanceTo(m_ScoutedFrom) < kInterval)
    return;
  m_ScoutedFrom = m_Body;
  const hkvVec3 points[] = {feet[0].ball, feet[1].ball,
                            m_Body + m_Velocity.GetNormalized() * kReach + m_Velocity * kLeadTime};
  m_IsGroundUneven = std::ranges::any_of(points, [&](const hkvVec3& point) {
    return std::abs(GetGroundHeight(point, query) - m_Body.z) > kLevelTolerance;
  });
}

// Fits one foot to the ground. A foot slows down before it lands, so a short extrapolation finds the landing place a
// few frames early.
void StrideFitter::FitFoot(Foot& foot, const AnimatedFoot& animated, float seconds, const GroundQuery& query) const
{
  constexpr float kLandingLead = 0.035f;  // seconds
  constexpr float kPlantedLift = 3.0f;
  constexpr float kLongestHold = 30.0f;  // distance from the animated foot; beyond it, the foot takes a new foothold
  constexpr float kPlantedSpeed = 0.6f;  // factor on the pace, like the next three
  constexpr float kMidSwingSpeed = 2.0f;
  constexpr float kShiftSpeed = 1.5f;
  constexpr float kClimbSpeed = 3.0f;
  const hkvVec3 velocity = Flatten(animated.ball - std::exchange(foot.lastBall, animated.ball)) / seconds;
  const float speed = velocity.GetLength() / GetPace();
  const bool wasPlanted = std::exchange(foot.isPlanted, animated.lift < kPlantedLift && speed < kPlantedSpeed);

  const hkvVec3 landing = foot.isPlanted ? animated.ball : animated.ball + velocity * kLandingLead;
  const bool isHolding = foot.isPlanted && wasPlanted && Flatten(foot.foothold - landing).GetLength() < kLongestHold &&
                         std::abs(foot.foothold.z - m_Body.z) < kDeepestFloor;
  if (speed > kMidSwingSpeed)
  {
    const float underHeel = GetGroundHeight(landing - animated.forward * kBallToHeel, query);
    foot.groundAhead = GetGroundHeight(landing + velocity * kLandingLead, query);
    foot.foothold = {landing.x, landing.y, std::max(GetGroundHeight(landing, query), underHeel)};
  }
  else if (!isHolding)
  {
    foot.foothold = FindFoothold(landing, animated.forward, query);
    foot.groundAhead = foot.foothold.z;
  }

  const float travel = GetPace() * seconds;
  foot.shift = MoveAtMost(foot.shift, Flatten(foot.foothold - landing), kShiftSpeed * travel);
  foot.floor += std::clamp(foot.foothold.z - foot.floor, -kClimbSpeed * travel, kClimbSpeed * travel);
  foot.floor = std::clamp(foot.floor, m_Body.z - kDeepestFloor, m_Body.z + kDeepestFloor);
  if (!foot.isPlanted)
    foot.floor = std::max(foot.floor, GetGroundHeight(animated.ball + foot.shift, query) - animated.lift);
}

// Returns the nearest place along the foot where there is ground under the ball, and neither heel nor tip is inside a
// step.
hkvVec3 StrideFitter::FindFoothold(const hkvVec3& ball, const hkvVec3& forward, const GroundQuery& query) const
{
  constexpr float kShifts[] = {0.0f, -4.0f, 4.0f, -8.0f, 8.0f, -12.0f, 12.0f};
  constexpr float kLowestStep = 6.0f;  // a smaller rise under the foot is a slope
  for (const float shift : kShifts)
  {
    const hkvVec3 place = ball + forward * shift;
    const float height = GetGroundHeight(place, query);
    if (GetGroundHeight(place + forward * kBallToTip, query) < height + kLowestStep &&
        GetGroundHeight(place - forward * kBallToHeel, query) < height + kLowestStep)
      return {place.x, place.y, height};
  }
  return {ball.x, ball.y, GetGroundHeight(ball, query)};
}

// Only accepts ground that stairs could lead to. Beside a crate or over a ledge, the foot keeps the body's height.
float StrideFitter::GetGroundHeight(const hkvVec3& point, const GroundQuery& query) const
{
  constexpr float kAbove = 12.0f;
  constexpr float kBelow = 35.0f;  // the capsule rests on the edges of the steps, far above their treads
  const float rise = kSteepestSlope * Flatten(point - m_Body).GetLength();
  return query({point.x, point.y, m_Body.z + kAbove + rise}, kAbove + kBelow + 2.0f * rise).value_or(m_Body.z);
}
