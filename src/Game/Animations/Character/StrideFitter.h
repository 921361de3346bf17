#pragma once

#include "Engine/Base/Math/Vector.h"

#include <array>
#include <functional>
#include <optional>

// Adapts clips that were made for level ground to stairs and slopes. A swinging foot finds a foothold and clears the
// edges on its way there. A planted foot stays on its foothold while the body climbs on. On level ground, only the
// ground ahead is tested from time to time. All positions are in world space.
class StrideFitter
{
public:
  // Returns the height of the ground between a point and the given depth below it, or nothing.
  using GroundQuery = std::function<std::optional<float>(const hkvVec3& start, float depth)>;

  // One foot in the pose of the clip.
  struct AnimatedFoot
  {
    hkvVec3 ball;
    hkvVec3 forward;    // horizontal, unit length
    float lift = 0.0f;  // height of the sole above the clip's floor
  };
  using AnimatedFeet = std::array<AnimatedFoot, 2>;  // left and right foot

  template <typename Exchange>
  void ExchangeState(const Exchange& exchange)  // used for saved games; passes each number, vector and flag to exchange
  {
    exchange(m_Body, m_Velocity, m_Slope, m_ScoutedFrom, m_IsGroundUneven, m_Weight, m_HipFloor);
    bool isSound = m_Body.IsValid() && m_Velocity.IsValid();
    for (Foot& foot : m_Feet)
    {
      exchange(foot.lastBall, foot.foothold, foot.shift, foot.floor, foot.groundAhead, foot.isPlanted);
      isSound &= foot.lastBall.IsValid() && foot.foothold.IsValid() && foot.shift.IsValid();
    }
    if (!isSound)
      *this = {};
  }
  void Update(const hkvVec3& body, const AnimatedFeet& feet, bool isAllowed, float seconds, const GroundQuery& query);
  float GetWeight() const { return m_Weight; }  // 0 on level ground .. 1 on stairs and slopes
  hkvVec3 GetOffset(size_t foot) const;         // must be added to the position of the animated foot
  // Takes the distances that the hips must sink for each leg to reach its foot, and the largest possible distance.
  // Returns a distance that moves the hips smoothly, although the body jolts over each edge.
  float UpdateHipDrop(const std::array<float, 2>& neededDrops, float largestDrop, float seconds);

private:
  struct Foot
  {
    hkvVec3 lastBall;
    hkvVec3 foothold;          // target position of the ball
    hkvVec3 shift;             // horizontal offset from the animated foot
    float floor = 0.0f;        // replaces the height of the clip's floor
    float groundAhead = 0.0f;  // height of the ground where the ball will be in a moment
    bool isPlanted = false;
  };

  void FollowBody(const hkvVec3& body, float seconds);
  float GetPace() const;
  void Scout(const AnimatedFeet& feet, const GroundQuery& query);
  void FitFoot(Foot& foot, const AnimatedFoot& animated, float seconds, const GroundQuery& query) const;
  hkvVec3 FindFoothold(const hkvVec3& ball, const hkvVec3& forward, const GroundQuery& query) const;
  float GetGroundHeight(const hkvVec3& point, const GroundQuery& query) const;

  hkvVec3 m_Body = hkvVec3::Unset();
  hkvVec3 m_Velocity;    // horizontal velocity of the body
  float m_Slope = 0.0f;  // slope of the body's path, averaged over a few steps
  hkvVec3 m_ScoutedFrom = hkvVec3::Unset();
  bool m_IsGroundUneven = false;
  float m_Weight = 0.0f;
  float m_HipFloor = 0.0f;  // the hips are posed as if the floor were at this height
  std::array<Foot, 2> m_Feet;
};
