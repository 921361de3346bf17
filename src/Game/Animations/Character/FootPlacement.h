#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "Game/Animations/Character/StrideFitter.h"

#include <array>

// The ground rays of a character, in the order in which they are cast, one a frame.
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

// Where the ankle and the toe of one foot belong.
struct FootTarget
{
  hkvVec3 foot = hkvVec3::Unset();
  hkvVec3 toe = hkvVec3::Unset();

  bool IsSet() const { return !foot.IsUnset(); }
};

// Keeps both feet of a standing character planted. A foot that is left behind steps after the animation in an arc.
class FootStepper
{
public:
  using Targets = std::array<FootTarget, 2>;  // left, right

  void Reset() { m_Feet = {}; }
  template <typename Exchange>
  void ExchangeState(const Exchange& exchange)  // for saved games; calls it with each number, vector and flag
  {
    for (Foot& foot : m_Feet)
    {
      exchange(foot.current.foot, foot.current.toe, foot.isStepping, foot.time);
      if (!foot.current.foot.IsValid() || !foot.current.toe.IsValid())
        foot = {};
    }
    exchange(m_StepDuration);
  }
  Targets Update(const Targets& desired, float seconds);  // returns the targets to solve for

private:
  struct Foot
  {
    FootTarget current;
    bool isStepping = false;
    float time = 0.0f;  // since the step began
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

  bool m_FootIkConfigured = true;  // saved; m_FootIkAllowed returns to it after climbing
  bool m_FootIkAllowed = true;
  bool m_FootIkHold = false;  // stays on whatever the state is, and keeps the hip offset: for instant kills
  bool m_FootIkLastEnable = false;
  float m_FootIkBlend = 0.0f;  // seconds of fade
  float m_FootIkBlendMax = 0.2f;
  float m_HipOffset = 0.0f;  // how far the hips are lowered

  int m_GroundProbeSlot = kProbe_None;  // whose ray is in flight
  Cycle m_GroundProbeCycle = Cycle::NotStarted;
  std::array<GroundProbe, kProbe_Count> m_GroundProbes;
  GroundSurface underLeftFoot;  // these three are only updated while the character moves
  GroundSurface underRightFoot;
  GroundSurface underOrigin;

  std::array<hkvVec3, 4> m_FootRefOffset;  // by probe slot: the bone relative to the root, in the standing pose
  FootStepper stepper;

  StrideFitter stride;                               // takes over as far as m_FootIkBlend has faded out
  std::optional<FootStepper::Targets> animatedFeet;  // in entity space, before any solve; only set for a fresh pose

  GroundSurface* GetSurface(int slot);  // null for the toes
  float GetWeight() const { return m_FootIkBlend / m_FootIkBlendMax; }
};
