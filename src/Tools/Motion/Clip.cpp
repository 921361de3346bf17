/*
 * Describes the channels of a clip in one table and makes mirror images of clips. The image swaps
 * left and right, that is, it negates y and the turns that go with it. MirrorClip works through
 * the channels with the table's target channels and signs, then treats feet, hands, gait,
 * placement and root end on their own, because these are not curves.
 */
#include "Tools/Motion/Clip.h"

#include <algorithm>

namespace Motion
{
namespace
{
constexpr float kFramesPerSecond = 30.0f;

constexpr Values kSame = {1, 1, 1, 1};
constexpr Values kOtherWay = {1, -1, -1, 1};
constexpr Values kArmRest = {4, 8, 8, 14};
constexpr Values kArmLag = {0.035f, 0.035f, 0.04f, 0.075f};
constexpr Values kWristLag = {0.1f, 0.1f, 0.05f};

// The rows must stand in the order of the enum Channel, which is their index. Left and right rows
// name each other as mirror images; the others name themselves.
constexpr ChannelInfo kChannels[kChannelCount] = {
    {"at", 3, {0, 0, -1.5f}, {}, kAt, {1, -1, 1}},
    {"hips", 3, {}, {}, kHipsTurn, kOtherWay},
    {"back", 3, {}, {0.03f, 0.03f, 0.03f}, kBack, kOtherWay},
    {"look", 3, {}, {}, kLook, kOtherWay},
    {"la", 4, kArmRest, kArmLag, kRightArmAngles, kSame},
    {"ra", 4, kArmRest, kArmLag, kLeftArmAngles, kSame},
    {"lw", 3, {}, kWristLag, kRightWrist, kSame},
    {"rw", 3, {}, kWristLag, kLeftWrist, kSame},
    {"le", 1, {}, {}, kRightElbow, kSame},
    {"re", 1, {}, {}, kLeftElbow, kSame},
    {"ll", 4, {}, {}, kRightLegAngles, kSame},
    {"rl", 4, {}, {}, kLeftLegAngles, kSame},
    {"aim", 3, {}, {}, kAim, {1, 1, -1}},
    {"sh", 2, {}, {0.03f, 0.03f}, kShoulders, kSame, true},
    {"kn", 2, {}, {}, kKnees, kSame, true},
    {"heel", 2, {}, {}, kHeels, kSame, true},
    {"fly", 2, {}, {}, kFly, kSame, true},
    {"breath", 1, {1}, {}, kBreath, kSame},
    {"root", 4, {}, {}, kRootPath, {1, -1, 1, -1}},
    {"jaw", 2, {}, {}, kFaceJaw, kSame},
    {"corners", 3, {}, {}, kFaceCorners, kSame},
    {"brows", 4, {}, {}, kFaceBrows, {1, 1, 1, -1}},
    {"lids", 2, {}, {}, kFaceLids, kSame},
};

// Finds the joint at the mirrored rest position. This relies on a symmetric rest pose; a bone on
// the middle line finds itself.
int MirrorBone(int bone)
{
  const auto joints = HumanoidRig::GetJoints();
  const hkvVec3& position = joints[static_cast<size_t>(bone)].position;
  const hkvVec3 mirrored(position.x, -position.y, position.z);
  return static_cast<int>(std::ranges::find(joints, mirrored, &HumanoidRig::Joint::position) - joints.begin());
}

void MirrorLimbKeys(Keys& keys)
{
  std::swap(keys.feet[kLeft], keys.feet[kRight]);
  std::swap(keys.hands[kLeft], keys.hands[kRight]);
  for (const Side side : kSides)
  {
    for (FootKey& key : keys.feet[side])
    {
      key.place.position.y *= -1.0f;
      key.place.turn *= -1.0f;
    }
    for (HandKey& key : keys.hands[side])
    {
      key.point.y *= -1.0f;
      key.partnerBone = MirrorBone(key.partnerBone);
    }
  }
}
}

const ChannelInfo& GetChannelInfo(Channel channel)
{
  return kChannels[channel];
}

int Clip::GetFrameCount() const
{
  // One second gives 31 frames. Even the shortest clip has two, so that there is an interval to
  // interpolate in.
  return isFace ? 1 : std::max(static_cast<int>(std::lround(seconds * kFramesPerSecond)), 1) + 1;
}

Values MirrorValues(Channel channel, const Values& values)
{
  const ChannelInfo& info = kChannels[channel];
  // A pair holds left and right in one key, so {3, 7} becomes {7, 3}. Other channels keep the
  // order: {5, 10, -3} of "back" becomes {5, -10, 3}.
  if (info.isPair)
    return {values[1], values[0]};
  Values mirrored;
  std::ranges::transform(values, info.mirrorSigns, mirrored.begin(), std::multiplies());
  return mirrored;
}

Clip MirrorClip(const Clip& clip)
{
  Clip mirrored = clip;
  for (int i = 0; i < kChannelCount; ++i)
  {
    const Channel channel = static_cast<Channel>(i);
    const Channel other = kChannels[channel].mirrored;
    // Reads from the original, not from the copy, where the other channel of a left and right pair
    // may be overwritten already.
    mirrored.offsets[other] = MirrorValues(channel, clip.offsets[channel]);
    mirrored.keys.curves[other] = clip.keys.curves[channel];
    for (CurveKey& key : mirrored.keys.curves[other])
      key.values = MirrorValues(channel, key.values);
  }
  MirrorLimbKeys(mirrored.keys);
  mirrored.gait.direction *= -1.0f;
  mirrored.gait.firstFoot = clip.gait.firstFoot == kLeft ? kRight : kLeft;
  mirrored.placementY *= -1.0f;
  mirrored.placementYaw *= -1.0f;
  // An end that is not set stays unset, so the image doesn't gain an exact end. The x values need
  // no change.
  for (std::optional<float>* end : {&mirrored.endY, &mirrored.endYaw})
    *end = *end ? std::optional(-**end) : std::nullopt;
  return mirrored;
}
}
