#include "Tools/Motion/Easing.h"
#include "Tools/Motion/Limbs.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

constexpr float kThighLength = 43.012f;
constexpr float kShinLength = 41.110f;
// Slightly bent, because a straight knee would snap.
constexpr float kLegReach = (kThighLength + kShinLength) * 0.9985f;
constexpr float kToesOutwards = 7.0f;   // degrees
constexpr float kSteepestShin = 34.0f;  // degrees over the foot; a steeper shin lifts the heel
constexpr float kHighestCrouchHeel = 62.0f;
constexpr float kLowestKnee = 5.5f;  // cm
constexpr float kSwingFold = 13.0f;  // cm
constexpr float kLargestToeBend = 55.0f;

// Relative to the point on the ground below the ankle.
constexpr hkvVec3 kAnkle{0, 0, 9};
constexpr hkvVec3 kBall{13, 0, 0};
constexpr hkvVec3 kHeel{-6, 0, 0};
constexpr hkvVec3 kPlace{2, 0, 0};

hkvQuat GetFootTurn(Side side, const FootPlace& place)
{
  return TurnLeft(place.turn + GetSign(side) * kToesOutwards);
}

// Returns the position of the ankle. The foot rolls over its ball or its heel.
hkvVec3 GetAnkle(Side side, const FootPlace& place, float pitch)
{
  const hkvVec3& pivot = pitch > 0.0f ? kBall : kHeel;
  return place.position + GetFootTurn(side, place) * (pivot + LeanForward(pitch) * (kAnkle - pivot) - kPlace);
}

class LegSolver
{
public:
  LegSolver(const Figure& figure, Side side, const LegGoal& goal)
      : m_Side(side),
        m_Goal(goal),
        m_Place(goal.foot.place),
        m_Hips(figure[kHips].orientation),
        m_HipJoint(figure.Carry(kHips, GetRestPosition(kLeftUpLeg + static_cast<int>(side))))
  {}

  struct Solution
  {
    hkvQuat thigh, shin, foot;
    float toeBend = 0.0f;
  };

  Solution Solve() const
  {
    const float reachingPitch = FindReachingPitch();
    const float pitch = FindLowest(reachingPitch, kHighestCrouchHeel,
                                   [&](float candidate) { return GetShinLean(candidate) <= kSteepestShin; });
    const Triangle leg = MakeTriangle(pitch);
    const hkvVec3 left(0, 1, 0);
    const auto getRestDirection = [](int from, int to) { return GetRestPosition(to) - GetRestPosition(from); };
    const FootState& foot = m_Goal.foot;
    const float groundContact = std::max(1.0f - Smooth(foot.swing / 0.4f), Smooth((foot.swing - 0.8f) / 0.2f));
    return {GrannyAlignFrames(getRestDirection(kLeftUpLeg, kLeftLeg), left, leg.knee - m_HipJoint, leg.hinge),
            GrannyAlignFrames(getRestDirection(kLeftLeg, kLeftFoot), left, leg.ankle - leg.knee, leg.hinge),
            GetFootTurn(m_Side, m_Place) * LeanForward(pitch),
            std::clamp(pitch, 0.0f, kLargestToeBend) * groundContact};
  }

  float FindMissingReach() const
  {
    const auto getMissing = [&](float pitch) {
      const hkvVec3 leg = m_HipJoint - GetAnkle(m_Side, m_Place, pitch);
      return leg.z - std::sqrt(std::max(kLegReach * kLegReach - leg.x * leg.x - leg.y * leg.y, 0.0f));
    };
    return std::max(std::min(getMissing(m_Place.pitch), getMissing(GetHighestPeel())), 0.0f);
  }

private:
  struct Triangle
  {
    hkvVec3 knee, ankle;
    hkvVec3 hinge;  // axis of the knee, to the left
  };

  // Returns the length of the leg. A leg that trails after toe-off starts to bend at once, instead of snapping when its
  // foot catches up.
  float GetReach() const
  {
    const float swing = m_Goal.foot.swing;
    return kLegReach - (m_Goal.isInGait ? kSwingFold * Bell(swing, 0.0f, 0.36f, 0.6f) : 0.0f);
  }

  // Returns how far the heel may lift. Lifting helps only a foot that is not ahead of the hip.
  float GetHighestPeel() const
  {
    const float ahead = (m_Place.position - m_HipJoint).Dot(GetFootTurn(m_Side, m_Place) * hkvVec3(1, 0, 0));
    return Mix(m_Place.pitch, std::max(m_Goal.maxHeel, m_Place.pitch), Smooth((8.0f - ahead) / 30.0f));
  }

  float FindReachingPitch() const
  {
    return FindLowest(m_Place.pitch, GetHighestPeel(), [&](float pitch) {
      return GetAnkle(m_Side, m_Place, pitch).GetDistanceTo(m_HipJoint) <= kLegReach;
    });
  }

  float GetShinLean(float pitch) const
  {
    const Triangle leg = MakeTriangle(pitch);
    const hkvVec3 shin = (GetFootTurn(m_Side, m_Place) * LeanForward(pitch)).GetInverse() * (leg.knee - leg.ankle);
    return std::atan2(shin.x, shin.z) * kDegreesPerRadian;
  }

  Triangle MakeTriangle(float pitch) const
  {
    const hkvVec3 toAnkle = GetAnkle(m_Side, m_Place, pitch) - m_HipJoint;
    const hkvVec3 direction = toAnkle.GetNormalized();
    const float distance = std::clamp(toAnkle.GetLength(), 15.0f, GetReach());
    const float along =
        (kThighLength * kThighLength + distance * distance - kShinLength * kShinLength) / (2 * distance);
    const float across = std::sqrt(std::max(kThighLength * kThighLength - along * along, 0.0f));

    // The hips' forward axis turns with the leg, so that the knee can't flip when the leg points sideways.
    const hkvVec3 carried = GrannyShortestArc(m_Hips * hkvVec3(0, 0, -1), direction) * (m_Hips * hkvVec3(1, 0, 0));
    const float footTurn = std::remainder(m_Place.turn + GetSign(m_Side) * kToesOutwards - m_Goal.hipsTurn, 360.0f);
    const auto getKneeSide = [&](float outwards) {
      return hkvQuat::FromAxisAndAngle(direction, -(footTurn * 0.5f + GetSign(m_Side) * outwards)) * carried;
    };
    const auto getKnee = [&](float outwards) {
      return m_HipJoint + direction * along + getKneeSide(outwards) * across;
    };
    const float outwards = FindLowest(m_Goal.kneeOut, m_Goal.isInGait ? m_Goal.kneeOut : 80.0f,
                                      [&](float candidate) { return getKnee(candidate).z >= kLowestKnee; });
    return {getKnee(outwards), m_HipJoint + direction * distance, getKneeSide(outwards).Cross(direction)};
  }

  Side m_Side;
  const LegGoal& m_Goal;
  const FootPlace& m_Place;
  hkvQuat m_Hips;
  hkvVec3 m_HipJoint;
};
}

void SolveLeg(Figure& figure, Side side, const LegGoal& goal)
{
  const LegSolver::Solution placed = LegSolver(figure, side, goal).Solve();
  const auto [forward, outwards, knee, toesDown] = goal.angles;
  const float flight = std::clamp(goal.flight, 0.0f, 1.0f);

  // Blends the joints one by one, so that the knee still bends like a hinge between a placed and a flying leg.
  const hkvQuat& hips = figure[kHips].orientation;
  const hkvQuat thigh =
      hkvQuat::Slerp(placed.thigh, hips * LeanForward(-forward) * LeanRight(GetSign(side) * outwards), flight);
  const hkvQuat shin = thigh * hkvQuat::Slerp(placed.thigh.GetInverse() * placed.shin, LeanForward(knee), flight);
  const hkvQuat foot = shin * hkvQuat::Slerp(placed.shin.GetInverse() * placed.foot, LeanForward(toesDown), flight);
  const int offset = side;
  figure.Place(kLeftUpLeg + offset, thigh);
  figure.Place(kLeftLeg + offset, shin);
  figure.Place(kLeftFoot + offset, foot);
  figure.Place(kLeftToeBase + offset, foot * LeanForward(-placed.toeBend * (1.0f - flight)));
}

float FindMissingReach(const Figure& figure, Side side, const LegGoal& goal)
{
  return LegSolver(figure, side, goal).FindMissingReach();
}

std::array<hkvVec3, 2> GetRestSole(Side side)
{
  const hkvVec3 belowAnkle = GetRestPosition(kLeftFoot + static_cast<int>(side)) - kAnkle;
  return {belowAnkle + kBall, belowAnkle + kHeel};
}

std::array<hkvVec3, 2> GetSoleAt(Side side, const FootPlace& place)
{
  const hkvQuat turn = GetFootTurn(side, place);
  return {place.position + turn * (kBall - kPlace), place.position + turn * (kHeel - kPlace)};
}
}
