#pragma once

#include "Tools/Motion/Figure.h"
#include "Tools/Motion/Footwork.h"

// Solvers for limbs with two bones. They put feet and palms where the clip wants them.
namespace Motion
{
struct LegGoal
{
  FootState foot;
  float hipsTurn = 0.0f;  // rotation of the hips about the vertical
  float kneeOut = 0.0f;
  float maxHeel = 0.0f;
  bool isInGait = false;
  float flight = 0.0f;  // weight of the angles below; the rest is the weight of the foot's position
  Values angles{};      // thigh forward, thigh outwards, knee, toes down
};

// The hips must be placed before these functions are called.
void SolveLeg(Figure& figure, Side side, const LegGoal& goal);
float FindMissingReach(const Figure& figure, Side side, const LegGoal& goal);  // cm that the hips must come down

// These functions return the ball and the heel of the sole: in the rest pose, and for a foot that stands flat.
std::array<hkvVec3, 2> GetRestSole(Side side);
std::array<hkvVec3, 2> GetSoleAt(Side side, const FootPlace& place);

struct ArmGoal
{
  Values angles{};  // forward, outwards, inward twist, elbow
  Values wrist{};   // bend, side, roll
  float shrug = 0.0f;
  bool staysAboveFloor = false;
  float floor = 0.0f;

  float placeWeight = 0.0f;  // weight of the position below; the rest is the weight of the angles
  hkvVec3 palm;
  float elbowOut = 0.0f;

  float aimWeight = 0.0f;
  hkvQuat aim;  // turns x into the direction of the barrel
};

void SolveArm(Figure& figure, Side side, const ArmGoal& goal);  // the chest must be placed before
hkvVec3 GetPalm(const Figure& figure, Side side);
// The point is given along the barrel, to the left and up.
hkvVec3 GetPointOnWeapon(const Figure& figure, const hkvVec3& point);
}
