#pragma once

#include "Tools/Motion/Clip.h"

namespace Motion
{
struct FootState
{
  FootPlace place;     // position of the foot; its pitch includes the roll over heel and toe
  float swing = 0.0f;  // progress of the step, 0 to 1
  bool isStanding = true;
  bool isFlat = true;  // the foot stands on its sole, and the clip sets no pitch
};

// A position and a direction on the ground.
struct Heading
{
  hkvVec3 position;
  float turn = 0.0f;

  Heading operator+(const Heading& other) const { return {position + other.position, turn + other.turn}; }
  Heading operator-(const Heading& other) const { return {position - other.position, turn - other.turn}; }
  Heading operator*(float scale) const { return {position * scale, turn * scale}; }
};

// The positions of the feet over time, the point on the ground that the hips follow, and the root's path.
class Footwork
{
public:
  explicit Footwork(const Clip& clip);

  FootState GetFoot(Side side, float seconds) const;
  Heading GetSupport(float seconds) const;  // moves over the standing foot before the other one lifts
  Heading GetRoot(float seconds) const;
  // In a reversed clip, the foot lands where it was lifted before.
  std::vector<float> GetFootstepTimes(Side side) const;

private:
  struct Step
  {
    float start;  // toe-off, seconds
    float end;    // landing
    FootPlace from;
    FootPlace to;
    float push = 0.0f;       // heel lift at toe-off
    float strike = 0.0f;     // toe lift at the landing
    float clearance = 0.0f;  // height above the ground
    float peelSeconds = 0.0f;
    float settleSeconds = 0.0f;
  };

  void PlanGait(Side side);
  void PlanSteps(Side side);
  void PlanRolls(Side side);
  FootPlace GetSwingPlace(const Step& step, float progress) const;
  Heading GetMeanOfFeet(float seconds, float swingRelief) const;
  Heading SmoothMeanOfFeet(float seconds, float swingRelief, float width) const;
  hkvVec3 GetGaitWay(float distance) const;

  const Clip& m_Clip;
  std::array<FootPlace, 2> m_FirstPlaces;
  std::array<std::vector<Step>, 2> m_Steps;
};
}
