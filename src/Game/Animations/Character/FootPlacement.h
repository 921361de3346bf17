#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Game/Animations/Character/StrideFitter.h"

#include <array>

// The ground rays of a character. One of them is cast in each frame, in this order.
enum GroundProbeSlot : int
{
  kProbe_None = -1,
  kProbe_LeftFoot,
  kProbe_RightFoot,
  kProbe_LeftToe,
  kProbe_RightToe,
  kProbe_Origin,
  kProbe_Count
};

struct GroundProbe
{
  bool hit = false;
  hkvVec3 point;
};

struct GroundSurface
{
  VString name;
  hkvVec3 point;
};

// Target positions for the ankle and the toe of one foot.
struct FootTarget
{
  hkvVec3 foot = hkvVec3::Unset();
  hkvVec3 toe = hkvVec3::Unset();

  bool IsSet() const { return !foot.IsUnset(); }
};

// Keeps both feet of a standing character planted. When the animation moves too far away from a foot, that foot follows
// in one step.
class FootStepper
{
public:
  using Targets = std::array<FootTarget, 2>;  // left, right

  void Reset() { m_Feet = {}; }
  template <typename Exchange>
  void ExchangeState(const Exchange& exchange)  // used for saved games; passes each number, vector and flag to exchange
  {
    for (Foot& foot : m_Feet)
    {
      exchange(foot.current.foot, foot.current.toe, foot.isStepping, foot.time);
      if (!foot.current.foot.IsValid() || !foot.current.toe.IsValid())
        foot = {};
    }
    exchange(m_StepDuration);
  }
  Targets Update(const Targets& desired, float seconds);  // returns the targets for the inverse kinematics

private:
  struct Foot
  {
    FootTarget current;
    bool isStepping = false;
    float time = 0.0f;  // seconds since the step began
  };
  void StartStepIfNeeded(Foot& foot, const Foot& other, const FootTarget& desired, float seconds);
  FootTarget Advance(Foot& foot, const FootTarget& desired) const;

  std::array<Foot, 2> m_Feet;
  float m_StepDuration = 0.3f;  // seconds
};

struct FootPlacement
{
  enum class Cycle : int32_t
  {
    NotStarted,
    Started,
    Complete  // both feet and toes have been probed since the character came to a stand
  };

  bool m_FootIkConfigured = true;  // saved; climbing changes m_FootIkAllowed, which returns to this value afterwards
  bool m_FootIkAllowed = true;
  bool m_FootIkHold = false;  // used by instant kills: foot placement stays on in all states and keeps the hip offset
  bool m_FootIkLastEnable = false;
  float m_FootIkBlend = 0.0f;  // seconds of fading; the weight is this divided by m_FootIkBlendMax
  float m_FootIkBlendMax = 0.2f;
  float m_HipOffset = 0.0f;  // distance by which the hips are lowered

  int m_GroundProbeSlot = kProbe_None;  // the slot whose ray is in flight
  Cycle m_GroundProbeCycle = Cycle::NotStarted;
  std::array<GroundProbe, kProbe_Count> m_GroundProbes;
  GroundSurface underLeftFoot;  // The next three members are only updated while the character moves.
  GroundSurface underRightFoot;
  GroundSurface underOrigin;

  std::array<hkvVec3, 4> m_FootRefOffset;  // positions relative to the root in the standing pose, indexed by probe slot
  FootStepper stepper;
  hkvVec3 steppingPosition = hkvVec3::Unset();  // of the body, when the stepper was last updated

  StrideFitter stride;  // is weighted with the rest when m_FootIkBlend fades out
  // In entity space, before inverse kinematics; only set in frames with a new pose.
  std::optional<FootStepper::Targets> animatedFeet;

  GroundSurface* GetSurface(int slot);  // null for the slots of the toes
  float GetWeight() const { return m_FootIkBlend / m_FootIkBlendMax; }
};
