#pragma once

#include "Tools/Motion/Clip.h"
#include "Tools/Motion/Figure.h"

#include <vector>

// The volume of a body, for pictures and for finding bodies that pass through each other.
namespace Motion
{
enum class BodyPaint
{
  Trunk,
  Limb,
  Skin,
  Dark
};

// A cone with round ends around a bone.
struct BodyCone
{
  int bone;
  BodyPaint paint;
  hkvVec3 from;
  float fromRadius;
  hkvVec3 to;
  float toRadius;
  Side side = kLeft;
};

std::vector<BodyCone> GetBody(const Figure& figure, bool wearsHat);  // in the figure's space

// The overlap of two bodies, in cm.
struct Clash
{
  float depth = 0.0f;
  int bone = 0;  // bone of the first body
  int otherBone = 0;
};
// Returns the deepest overlap. Ignores hands where they may hold the other body's arm or leg.
Clash FindDeepestClash(const std::vector<BodyCone>& body, const std::vector<BodyCone>& other);
}
