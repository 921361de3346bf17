#pragma once

#include "Engine/Base/Math/Vector.h"

#include <array>
#include <functional>
#include <optional>

// Fits clips that were made for level ground to stairs and slopes. A swinging foot looks for a foothold and clears the
// edges on its way there; a planted foot stays on its foothold while the body climbs on. On level ground it only scouts
// ahead now and then. All positions are in world space.
class StrideFitter
{
public:
  // Returns the height of the first ground between a point and the given depth below it.
  using GroundQuery = std::function<std::optional<float>(const hkvVec3& start, float depth)>;

  // One foot as the clip has it.
  struct AnimatedFoot
  {
    hkvVec3 ball;
    hkvVec3 forward;    // horizontal, unit length
    float lift = 0.0f;  // of the sole above the clip's floor
  };
  using AnimatedFeet = std::array<AnimatedFoot, 2>;  // left, right

  template <typename Exchange>
  void ExchangeState(const Exchange& exchange)  // for saved games; calls it with each number, vector and flag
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
  float GetWeight() const { return m_Weight; }  // 0 on level ground .. 1
  hkvVec3 GetOffset(size_t foot) const;         // to add to the animated foot
  // Takes how far the hips must sink for each leg to reach its foot, and how far they may sink at most. Returns a drop
  // that moves them smoothly, although the body jolts over each edge.
  float UpdateHipDrop(const std::array<float, 2>& neededDrops, float largestDrop, float seconds);

private:
  struct Foot
  {
    hkvVec3 lastBall;
    hkvVec3 foothold;          // for the ball
    hkvVec3 shift;             // horizontal, from the animated foot
    float floor = 0.0f;        // the height that stands in for the clip's floor
    float groundAhead = 0.0f;  // the height under the ball a moment from now
    bool isPlanted = false;
  };

  void FollowBody(const hkvVec3& body, float seconds);
  float GetPace() const;
  void Scout(const AnimatedFeet& feet, const GroundQuery& query);
  void FitFoot(Foot& foot, const AnimatedFoot& animated, float seconds, const GroundQuery& query) const;
  hkvVec3 FindFoothold(const hkvVec3& ball, const hkvVec3& forward, const GroundQuery& query) const;
  float GetGroundHeight(const hkvVec3& point, const GroundQuery& query) const;

  hkvVec3 m_Body = hkvVec3::Unset();
  hkvVec3 m_Velocity;    // of the body, horizontal
  float m_Slope = 0.0f;  // of the body's way, averaged over a few steps
  hkvVec3 m_ScoutedFrom = hkvVec3::Unset();
  bool m_IsGroundUneven = false;
  float m_Weight = 0.0f;
  float m_HipFloor = 0.0f;  // the height above which the hips stand as in the clip
  std::array<Foot, 2> m_Feet;
};
