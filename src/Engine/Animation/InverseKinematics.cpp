/*
 * Solves inverse kinematics by turning bones about their own joints; local positions are never
 * written, so links keep their lengths. Each solver reads joints from the world matrices, finds a
 * turn in world space and passes it to TurnBone. That changes one local orientation and rebuilds
 * the matrices of the bone and all bones below it, so the next step already sees the result. The
 * order of turns therefore matters, and values read before a turn may be out of date after it.
 */
#include "Engine/Animation/InverseKinematics.h"

#include <algorithm>
#include <bitset>

namespace
{
constexpr int kAimIterations = 4;
// Shorter distances give no reliable direction to divide out. It is also the margin that keeps a
// limb from folding up completely.
constexpr float kShortestLink = 1e-3f;

// The cast turns a negative index into a huge one, so a single comparison rejects both ends of the
// range. The limit of kGrannyMaxBones protects the fixed-size bone sets and link lists below.
bool IsPosedBone(const GrannyIKPose& pose, int bone)
{
  const size_t count = pose.skeleton.bones.size();
  return static_cast<size_t>(bone) < count && count <= kGrannyMaxBones && pose.local.transforms.size() >= count &&
         pose.world.matrices.size() >= count;
}

// The parent of -1 is -1 again, so a walk up the chain may step past the root.
int GetParentBone(const GrannyIKPose& pose, int bone)
{
  return bone < 0 ? -1 : pose.skeleton.GetBone(bone).parent;
}

// A parent has a smaller index than its child, so the walk can stop as soon as it reaches or
// passes the ancestor. In the humanoid rig LeftHand goes 21, 19, 15, 13: it is below 13, but not
// below 14. A bone is not below itself.
bool IsBelow(const GrannyIKPose& pose, int bone, int ancestor)
{
  do
    bone = GetParentBone(pose, bone);
  while (bone > ancestor);
  return bone == ancestor;
}

// The root transform stands in for the missing parent of a root bone.
const GrannyMatrix4& GetWorldMatrix(const GrannyIKPose& pose, int bone)
{
  return bone < 0 ? pose.root : pose.world.matrices[static_cast<size_t>(bone)];
}

hkvVec3 GetWorldPosition(const GrannyIKPose& pose, int bone)
{
  return GetWorldMatrix(pose, bone).GetTranslation();
}

// One pass in index order is enough, because a parent is rebuilt before its children. The parent
// of the top bone is outside the branch, and its matrix is used as it is.
void RebuildBranch(const GrannyIKPose& pose, int top)
{
  std::bitset<kGrannyMaxBones> isInBranch;
  for (int bone = top; bone < pose.skeleton.GetBoneCount(); ++bone)
  {
    const int parent = GetParentBone(pose, bone);
    if (bone != top && (parent < 0 || !isInBranch[static_cast<size_t>(parent)]))
      continue;
    const size_t index = static_cast<size_t>(bone);
    isInBranch[index] = true;
    pose.world.matrices[index] =
        GetWorldMatrix(pose, parent) * GrannyBuildCompositeTransform4x4(pose.local.transforms[index]);
  }
}

// Turns the bone about its own joint by a rotation given in world space.
void TurnBone(const GrannyIKPose& pose, int bone, const hkvQuat& turn)
{
  const GrannyMatrix4& parent = GetWorldMatrix(pose, GetParentBone(pose, bone));
  const hkvVec3 axis(turn.x, turn.y, turn.z);
  // Only the axis depends on the space, so w is kept and the axis is measured along the parent's
  // axes. If the parent's x axis points along world y, the world axis (0, 1, 0) becomes (1, 0, 0).
  const hkvQuat inParent(parent.GetAxis(0).Dot(axis), parent.GetAxis(1).Dot(axis), parent.GetAxis(2).Dot(axis), turn.w);
  // One bad component makes this sum not finite. Applying such a turn would spread to every bone
  // below.
  if (!std::isfinite(inParent.Dot(inParent)))
    return;
  hkvQuat& orientation = pose.local.transforms[static_cast<size_t>(bone)].orientation;
  orientation = inParent * orientation;
  // Solvers turn the same bone repeatedly, so rounding errors would otherwise add up.
  orientation.Normalize();
  RebuildBranch(pose, bone);
}

// With a reach of 100, a start of 0.1 and a scale of 0.5, softening begins at 90: a distance of 80
// stays, 100 becomes 95, and 110 or more gives 100.
float SoftenDistance(float distance, float reach, float hyperExtensionStart, float hyperExtensionScale)
{
  const float softFrom = reach * (1.0f - hyperExtensionStart);
  return std::min(distance > softFrom ? softFrom + (distance - softFrom) * hyperExtensionScale : distance, reach);
}

// The side to which the middle joint moves out of the line from the base to the target.
hkvVec3 FindBendSide(const hkvVec3& direction, const hkvVec3& wantedNormal, const hkvVec3& currentNormal)
{
  // A normal that is zero or parallel to the direction yields no usable side, and the next one is
  // tried. If even the z axis fails, the direction is vertical, so the x axis returned at the end
  // is perpendicular to it.
  for (const hkvVec3& normal : {wantedNormal, currentNormal, hkvVec3(0, 0, 1)})
  {
    const hkvVec3 side = direction.Cross(normal.GetNormalized());
    if (side.IsValid() && !side.IsZero(1e-3f))
      return side.GetNormalized();
  }
  return {1, 0, 0};
}

// The roll about the aim direction that brings the level axis parallel to the ground, by the shorter way.
hkvQuat FindLevellingRoll(const hkvVec3& direction, const hkvVec3& levelAxis, const hkvVec3& groundNormal)
{
  // This vector is perpendicular to both the direction and the ground normal. It and its opposite
  // are equally level, and taking the one nearer to the level axis keeps the roll within 90
  // degrees. The direction is mapped to itself, so the roll does not disturb the aim.
  const hkvVec3 level = direction.Cross(groundNormal);
  return GrannyAlignFrames(direction, levelAxis, direction, level.Dot(levelAxis) < 0.0f ? -level : level);
}
}

void GrannyIKUpdate(const GrannyIKPose& pose, int bone, int linkCount, int iterationCount, const hkvVec3& target)
{
  if (!IsPosedBone(pose, bone) || !target.IsValid())
    return;
  for (int iteration = 0; iteration < iterationCount; ++iteration)
  {
    // Starts at the parent, because turning the bone itself would not move its joint. Each link
    // swings the line from its joint to the bone onto the target, and the next link up continues
    // from the new position.
    int link = GetParentBone(pose, bone);
    for (int i = 0; i < linkCount && link >= 0; ++i, link = GetParentBone(pose, link))
    {
      const hkvVec3 joint = GetWorldPosition(pose, link);
      TurnBone(pose, link, GrannyShortestArc(GetWorldPosition(pose, bone) - joint, target - joint));
    }
  }
}

void GrannyIKUpdate2Bone(const GrannyIKPose& pose, int endBone, const hkvVec3& target, const hkvVec3& planeNormal,
                         float hyperExtensionStart, float hyperExtensionScale)
{
  // Must come before the parent lookup, which does not check its index. If the chain is too short,
  // a parent is -1 and the detailed solver rejects it.
  if (!IsPosedBone(pose, endBone))
    return;
  const int middleBone = GetParentBone(pose, endBone);
  GrannyIKUpdate2BoneDetailed(pose, endBone, middleBone, GetParentBone(pose, middleBone), target, planeNormal,
                              hyperExtensionStart, hyperExtensionScale);
}

void GrannyIKUpdate2BoneDetailed(const GrannyIKPose& pose, int endBone, int middleBone, int baseBone,
                                 const hkvVec3& target, const hkvVec3& planeNormal, float hyperExtensionStart,
                                 float hyperExtensionScale)
{
  if (!IsPosedBone(pose, endBone) || !IsPosedBone(pose, middleBone) || !IsPosedBone(pose, baseBone) ||
      !IsBelow(pose, endBone, middleBone) || !IsBelow(pose, middleBone, baseBone) || !target.IsValid())
    return;
  const hkvVec3 base = GetWorldPosition(pose, baseBone);
  const hkvVec3 upper = GetWorldPosition(pose, middleBone) - base;
  const hkvVec3 lower = GetWorldPosition(pose, endBone) - base - upper;
  const float upperLength = upper.GetLength();
  const float lowerLength = lower.GetLength();
  const float wantedDistance = target.GetDistanceTo(base);
  if (std::min({upperLength, lowerLength, wantedDistance}) < kShortestLink)
    return;

  // The triangle of base, middle joint and end.
  const hkvVec3 direction = (target - base) / wantedDistance;
  // The joints cannot come closer than the difference of the two lengths. The added margin also
  // keeps the distance above zero for equal links, as it is a divisor below.
  const float distance =
      std::max(SoftenDistance(wantedDistance, upperLength + lowerLength, hyperExtensionStart, hyperExtensionScale),
               std::abs(upperLength - lowerLength) + kShortestLink);
  // The law of cosines gives the middle joint's place along the line to the target and its height
  // above it. Lengths 3 and 4 at a distance of 5 give 1.8 along and 2.4 across. At full stretch
  // rounding can make the difference under the root negative, hence the limit of zero.
  const float along = (upperLength * upperLength + distance * distance - lowerLength * lowerLength) / (2.0f * distance);
  const float across = std::sqrt(std::max(upperLength * upperLength - along * along, 0.0f));
  // The length of this vector is the sine of the bend, so a nearly straight limb counts as having
  // no plane of its own.
  const hkvVec3 bend = upper.Cross(lower) / (upperLength * lowerLength);
  const hkvVec3 currentNormal = bend.IsZero(1e-3f) ? hkvVec3() : bend;
  const hkvVec3 side = FindBendSide(direction, planeNormal, currentNormal);

  // The base turns its bending plane along, so that the middle joint still bends like a hinge.
  TurnBone(pose, baseBone,
           GrannyAlignFrames(upper, currentNormal, direction * along + side * across, side.Cross(direction)));
  // The first turn has moved both joints, so they are read again. The remaining turn brings the
  // end onto the softened distance, which may lie short of the target.
  const hkvVec3 middle = GetWorldPosition(pose, middleBone);
  TurnBone(pose, middleBone,
           GrannyShortestArc(GetWorldPosition(pose, endBone) - middle, base + direction * distance - middle));
}

// The axis starts at the joint, which the turn does not move, so a single turn is exact.
void GrannyIKOrientTowards(const GrannyIKPose& pose, int bone, const hkvVec3& localAxis, const hkvVec3& point)
{
  if (!IsPosedBone(pose, bone) || !point.IsValid())
    return;
  const GrannyMatrix4& matrix = GetWorldMatrix(pose, bone);
  TurnBone(pose, bone, GrannyShortestArc(matrix.TransformDirection(localAxis), point - matrix.GetTranslation()));
}

void GrannyIKAimAt(const GrannyIKPose& pose, int bone, int linkCount, int inactiveLinkCount, const hkvVec3& offset,
                   const hkvVec3& aimAxis, const hkvVec3& levelAxis, const hkvVec3& groundNormal, const hkvVec3& target)
{
  if (!IsPosedBone(pose, bone) || !target.IsValid())
    return;
  // Indices fall on the way up and IsPosedBone has limited the bone count, so the list cannot
  // overflow whatever the link count.
  int links[kGrannyMaxBones];
  int activeCount = 0;
  for (int i = 0, link = bone; i < linkCount && link >= 0; ++i, link = GetParentBone(pose, link))
  {
    if (i >= inactiveLinkCount)
      links[activeCount++] = link;
  }

  // Kept as a reference on purpose: TurnBone rewrites this matrix in place, so findTurn works with
  // the current ray each time.
  const GrannyMatrix4& aiming = GetWorldMatrix(pose, bone);
  const auto findTurn = [&](const hkvVec3& joint) {
    // Takes the point of the ray that is as far from the joint as the target, and turns it onto the target.
    const hkvVec3 origin = aiming.TransformPoint(offset) - joint;
    const hkvVec3 direction = aiming.TransformDirection(aimAxis).GetNormalized();
    const float ahead = origin.Dot(direction);
    // Solves for the ray length at which the point is as far from the joint as the target. With
    // the origin at (0, 3, 0), the direction (1, 0, 0) and a target 5 away, this is 16 and the
    // length is 4. If the target is too close for that, the limits of zero select the point of the
    // ray nearest to the joint.
    const float squared = ahead * ahead - origin.GetLengthSquared() + (target - joint).GetLengthSquared();
    const float length = std::max(std::sqrt(std::max(squared, 0.0f)) - ahead, 0.0f);
    const hkvQuat swing = GrannyShortestArc(origin + direction * length, target - joint);
    if (groundNormal.IsZero())
      return swing;
    return FindLevellingRoll(swing * direction, swing * aiming.TransformDirection(levelAxis), groundNormal) * swing;
  };

  // Without levelling the last link's turn is exact; a roll moves an offset ray off the target again.
  for (int iteration = 0; iteration < (groundNormal.IsZero() ? 1 : kAimIterations); ++iteration)
  {
    // Works from the farthest link down to the bone, each taking its share of what is left. Three
    // links take a third, then half of the rest, then all of it, which makes equal parts.
    for (int i = activeCount - 1; i >= 0; --i)
    {
      const hkvQuat turn = findTurn(GetWorldPosition(pose, links[i]));
      TurnBone(pose, links[i], hkvQuat::Slerp({}, turn, 1.0f / static_cast<float>(i + 1)));
    }
  }
}
