#include "Tools/Motion/Easing.h"
#include "Tools/Motion/Limbs.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

constexpr float kUpperArmLength = 28.0f;
constexpr float kForearmLength = 25.0f;
constexpr float kWristToPalm = 8.0f;
constexpr float kNearestPalm = 16.0f;  // cm between the palm and the shoulder
constexpr float kLowestPalm = 3.0f;
constexpr float kLowestElbow = 5.0f;
constexpr float kLargestElbowBend = 152.0f;

struct ArmPose
{
  hkvQuat upperArm;
  float elbow = 0.0f;
};

class ArmSolver
{
public:
  ArmSolver(Figure& figure, Side side, const ArmGoal& goal)
      : m_Figure(figure),
        m_Offset(side),
        m_Sign(GetSign(side)),
        m_Goal(goal),
        m_Chest(figure[kSpine2].orientation),
        m_LowerLength(kForearmLength + kWristToPalm * (1.0f - goal.aimWeight))
  {}

  void Solve()
  {
    ArmPose arm = FromAngles();
    PlaceCollarBone(arm);
    if (m_Goal.placeWeight > 0.0f)
    {
      const ArmPose placed = FromPalm(m_Goal.palm, GetElbowSide(m_Goal.palm));
      // During a transition the more bent elbow has more weight, so that the hand stays near the body instead of
      // swinging out wide.
      const float weight = m_Goal.placeWeight;
      const float bias = weight * (1.0f - weight) * std::abs(placed.elbow - arm.elbow);
      arm = {hkvQuat::Slerp(arm.upperArm, placed.upperArm, weight), Mix(arm.elbow, placed.elbow, weight) + bias};
    }
    if (m_Goal.staysAboveFloor)
      arm = LiftOffFloor(arm);
    m_Figure.Place(kLeftArm + m_Offset, arm.upperArm);
    m_Figure.Place(kLeftForeArm + m_Offset, GetForearm(arm));
    PlaceHand();
  }

private:
  hkvVec3 GetOutwards() const { return {0.0f, m_Sign, 0.0f}; }  // the direction of the arm at rest
  hkvVec3 GetShoulder() const { return m_Figure.Carry(kLeftShoulder + m_Offset, GetRestPosition(kLeftArm + m_Offset)); }
  hkvQuat GetForearm(const ArmPose& arm) const { return arm.upperArm * TurnLeft(-m_Sign * arm.elbow); }
  hkvVec3 GetElbow(const ArmPose& arm) const { return GetShoulder() + arm.upperArm * GetOutwards() * kUpperArmLength; }

  ArmPose FromAngles() const
  {
    const auto [forward, outwards, inwards, elbow] = m_Goal.angles;
    const hkvQuat hanging = LeanRight(-m_Sign * 90.0f);
    return {m_Chest * LeanForward(-forward) * LeanRight(m_Sign * outwards) * TurnLeft(-m_Sign * inwards) * hanging,
            std::clamp(elbow, 0.0f, kLargestElbowBend)};
  }

  // Places the shoulder. It rises with a raised arm, and follows a hand that reaches far.
  void PlaceCollarBone(const ArmPose& free)
  {
    const int bone = kLeftShoulder + m_Offset;
    m_Figure.Place(bone, m_Chest);
    const hkvVec3 down = m_Chest * hkvVec3(0, 0, -1);
    const hkvVec3 toPalm = m_Goal.palm - GetShoulder();
    const float elevation = Mix(down.GetAngleBetween(free.upperArm * GetOutwards()),
                                down.GetAngleBetween(toPalm) - 30.0f, m_Goal.placeWeight);
    const hkvQuat raised = m_Chest * LeanRight(m_Sign * (m_Goal.shrug + 0.22f * std::max(elevation - 50.0f, 0.0f)));
    const float reaching = 18.0f * Smooth((toPalm.GetLength() - 44.0f) / 20.0f) * m_Goal.placeWeight;
    const hkvVec3 axis = (raised * GetOutwards()).Cross(toPalm.GetNormalized());
    m_Figure.Place(bone, hkvQuat::FromAxisAndAngle(axis, reaching * axis.GetLength()) * raised);
  }

  // Returns the side to which the elbow bends. The direction starts with an arm that points ahead, elbow down, and
  // turns with the arm. So the elbow does not flip when the hand is close to the head.
  hkvVec3 GetElbowSide(const hkvVec3& palm) const
  {
    const hkvVec3 direction = (palm - GetShoulder()).GetNormalized();
    return hkvQuat::FromAxisAndAngle(direction, m_Sign * m_Goal.elbowOut) *
           GrannyShortestArc(m_Chest * hkvVec3(1, 0, 0), direction) * (m_Chest * hkvVec3(0, m_Sign * 0.35f, -1));
  }

  ArmPose FromPalm(const hkvVec3& palm, const hkvVec3& elbowSide) const
  {
    const hkvVec3 toPalm = palm - GetShoulder();
    const hkvVec3 direction = toPalm.GetNormalized();
    const hkvVec3 side = (elbowSide - direction * elbowSide.Dot(direction)).GetNormalized();
    const float distance = std::clamp(toPalm.GetLength(), kNearestPalm, (kUpperArmLength + m_LowerLength) * 0.985f);
    const float along =
        (kUpperArmLength * kUpperArmLength + distance * distance - m_LowerLength * m_LowerLength) / (2.0f * distance);
    const hkvVec3 upper =
        direction * along + side * std::sqrt(std::max(kUpperArmLength * kUpperArmLength - along * along, 0.0f));
    const hkvVec3 lower = direction * distance - upper;
    return {GrannyAlignFrames(GetOutwards(), {1, 0, 0}, upper, lower), upper.GetAngleBetween(lower)};
  }

  // Swings the whole arm up about the shoulder until elbow and palm are above the floor.
  ArmPose LiftOffFloor(const ArmPose& arm) const
  {
    const auto getPalm = [&](const ArmPose& pose) {
      return GetElbow(pose) + GetForearm(pose) * GetOutwards() * m_LowerLength;
    };
    const hkvVec3 axis = (GetElbow(arm) + getPalm(arm) - GetShoulder() * 2.0f).Cross({0, 0, 1});
    const auto lift = [&](float degrees) {
      return ArmPose{hkvQuat::FromAxisAndAngle(axis, degrees) * arm.upperArm, arm.elbow};
    };
    return lift(FindLowest(0.0f, 80.0f, [&](float degrees) {
      const ArmPose lifted = lift(degrees);
      return getPalm(lifted).z >= m_Goal.floor + kLowestPalm && GetElbow(lifted).z >= m_Goal.floor + kLowestElbow;
    }));
  }

  void PlaceHand()
  {
    const auto [bend, side, roll, unused] = m_Goal.wrist;
    const hkvQuat forearm = m_Figure[kLeftForeArm + m_Offset].orientation;
    const hkvQuat free = forearm * LeanForward(roll) * LeanRight(-m_Sign * bend) * TurnLeft(-m_Sign * side);
    const hkvQuat thumbUp = GrannyAlignFrames(GetOutwards(), {1, 0, 0}, {1, 0, 0}, {0, 0, 1});
    const hkvQuat hand = hkvQuat::Slerp(free, m_Goal.aim * thumbUp, m_Goal.aimWeight);

    // The roll bone gets half of the hand's twist about the forearm.
    const hkvQuat relative = forearm.GetInverse() * hand;
    hkvQuat twist(0.0f, relative.y, 0.0f, relative.w);
    twist.Normalize();
    m_Figure.Place(kLeftForeArmRoll + m_Offset, forearm * hkvQuat::Slerp({}, twist, 0.5f));
    m_Figure.Place(kLeftHand + m_Offset, hand);
  }

  Figure& m_Figure;
  int m_Offset;  // difference between a left bone and the bone of this side
  float m_Sign;
  const ArmGoal& m_Goal;
  hkvQuat m_Chest;
  float m_LowerLength;  // distance to the palm, or to the wrist of a hand that aims
};
}

void SolveArm(Figure& figure, Side side, const ArmGoal& goal)
{
  ArmSolver(figure, side, goal).Solve();
}

hkvVec3 GetPalm(const Figure& figure, Side side)
{
  return figure[kLeftHand + static_cast<int>(side)].TransformPoint({0.0f, GetSign(side) * kWristToPalm, 0.0f});
}

hkvVec3 GetPointOnWeapon(const Figure& figure, const hkvVec3& point)
{
  return figure.Carry(kRightHand, GetRestPosition(kWeapon) + hkvVec3(point.z, -point.x, -point.y));
}
}
