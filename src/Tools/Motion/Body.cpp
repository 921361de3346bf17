/*
 * Builds the volume of a posed figure from cones with round ends and finds how deep two such
 * volumes overlap. GetBody takes the left half from the table, adds its mirror image and carries
 * each cone from the rest pose to where its bone is now. FindDeepestClash compares the cones of
 * two bodies pair by pair, with GetDepth as the measure. Both bodies must already be in the same
 * space, because the cones are compared as they are.
 */
#include "Tools/Motion/Body.h"

#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

// The left half of the rest pose. The right half is its mirror image.
constexpr BodyCone kCones[] = {
    {kHips, BodyPaint::Trunk, {-1.8f, 5.6f, 93}, 10.4f, {0, 4.2f, 107}, 9.3f},
    {kSpine, BodyPaint::Trunk, {0, 4.2f, 107}, 9.3f, {0.5f, 5.6f, 120}, 10},
    {kSpine1, BodyPaint::Trunk, {0.5f, 5.6f, 120}, 10, {0, 8, 133}, 10.3f},
    {kSpine2, BodyPaint::Trunk, {0, 8, 133}, 10.3f, {-1.6f, 9.6f, 141}, 8.2f},
    {kNeck, BodyPaint::Skin, {0.3f, 0, 150}, 5, {1.4f, 0, 161}, 5},
    {kHead, BodyPaint::Dark, {0.5f, 0, 171}, 8.4f, {2.5f, 0, 172}, 8},
    {kHead, BodyPaint::Skin, {4, 0, 169}, 7.6f, {8, 0, 160}, 3.6f},
    {kHead, BodyPaint::Skin, {11, 0, 168}, 1.5f, {14, 0, 165}, 1.6f},
    {kLeftArm, BodyPaint::Limb, {0, 17.5f, 145}, 6, {0, 46, 146}, 4.7f},
    {kLeftForeArm, BodyPaint::Limb, {0, 46, 146}, 4.7f, {0, 69.5f, 146}, 3.5f},
    {kLeftHand, BodyPaint::Skin, {0, 73, 146}, 3, {0, 85, 142}, 2.4f},
    {kLeftHand, BodyPaint::Skin, {2, 74, 146}, 2, {7, 79, 145}, 1.3f},
    {kLeftUpLeg, BodyPaint::Limb, {-0.6f, 8.2f, 91}, 9, {1.2f, 9, 50}, 5.8f},
    {kLeftLeg, BodyPaint::Limb, {1.2f, 9, 50}, 5.8f, {-2, 9, 12}, 4.4f},
    {kLeftFoot, BodyPaint::Dark, {-4.4f, 9, 4}, 4, {9, 9.4f, 3.6f}, 4},
    {kLeftToeBase, BodyPaint::Dark, {10.5f, 9.3f, 3.5f}, 3.9f, {17, 9.2f, 2.7f}, 2.8f},
};

constexpr BodyCone kHat = {kHead, BodyPaint::Dark, {-2, 0, 176}, 10.5f, {5, 0, 176}, 10};

bool IsHand(int bone)
{
  return bone == kLeftHand || bone == kRightHand;
}

// Returns how far two cones overlap. Finds the nearest points of the two axes in turns. This converges fast, because
// the distance of two lines has no other minimum.
float GetDepth(const BodyCone& a, const BodyCone& b)
{
  const hkvVec3 axisA = a.to - a.from, axisB = b.to - b.from;
  const auto project = [](const hkvVec3& point, const hkvVec3& start, const hkvVec3& axis) {
    // Clamping keeps the point between the two ends of the axis. The division needs an axis with a
    // length, so no cone may start and end at the same point.
    return std::clamp((point - start).Dot(axis) / axis.Dot(axis), 0.0f, 1.0f);
  };
  float shareA = 0.5f, shareB = 0.5f;
  for (int round = 0; round < 8; ++round)
  {
    shareB = project(a.from + axisA * shareA, b.from, axisB);
    shareA = project(b.from + axisB * shareB, a.from, axisA);
  }
  // Positive if the cones overlap, negative if there is a gap: radii of 5 and 4 at points 7 cm
  // apart give a depth of 2.
  return Mix(a.fromRadius, a.toRadius, shareA) + Mix(b.fromRadius, b.toRadius, shareB) -
         (a.from + axisA * shareA).GetDistanceTo(b.from + axisB * shareB);
}
}

std::vector<BodyCone> GetBody(const Figure& figure, bool wearsHat)
{
  std::vector<BodyCone> body;
  const auto add = [&](BodyCone cone, Side side) {
    cone.side = side;
    // A right bone follows its left one in the numbering. Bones on the middle line have y = 0 and
    // keep their number. This must come before Carry, which needs the final bone.
    cone.bone += GetRestPosition(cone.bone).y > 0.0f ? static_cast<int>(side) : 0;
    cone.from = figure.Carry(cone.bone, {cone.from.x, cone.from.y * GetSign(side), cone.from.z});
    cone.to = figure.Carry(cone.bone, {cone.to.x, cone.to.y * GetSign(side), cone.to.z});
    body.push_back(cone);
  };
  for (const BodyCone& cone : kCones)
  {
    for (const Side side : kSides)
      add(cone, side);
  }
  if (wearsHat)
    add(kHat, kLeft);
  return body;
}

Clash FindDeepestClash(const std::vector<BodyCone>& body, const std::vector<BodyCone>& other)
{
  Clash deepest;
  for (const BodyCone& a : body)
  {
    for (const BodyCone& b : other)
    {
      if ((IsHand(a.bone) && b.paint == BodyPaint::Limb) || (IsHand(b.bone) && a.paint == BodyPaint::Limb) ||
          (IsHand(a.bone) && IsHand(b.bone)))
        continue;
      // The search starts at a depth of 0, so gaps never win, and bodies that don't touch return
      // the default clash.
      if (const float depth = GetDepth(a, b); depth > deepest.depth)
        deepest = {depth, a.bone, b.bone};
    }
  }
  return deepest;
}
}
