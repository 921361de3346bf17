#pragma once

#include "Engine/Animation/HumanoidRig.h"

#include <array>
#include <map>
#include <optional>
#include <string>

// A clip as its text describes it (docs/motion.md). Angles are in degrees and positions in centimetres. Times are
// fractions of the clip, from 0 to 1, so that a copy with another length stretches its keys.
namespace Motion
{
enum Side
{
  kLeft,
  kRight
};
inline constexpr Side kSides[] = {kLeft, kRight};
inline float GetSign(Side side)
{
  return side == kLeft ? 1.0f : -1.0f;
}

// The channels that are curves through their keys. A right channel follows its left one.
enum Channel
{
  kAt,
  kHipsTurn,
  kBack,
  kLook,
  kLeftArmAngles,
  kRightArmAngles,
  kLeftWrist,
  kRightWrist,
  kLeftElbow,
  kRightElbow,
  kLeftLegAngles,
  kRightLegAngles,
  kAim,
  kShoulders,
  kKnees,
  kHeels,
  kFly,
  kBreath,
  kRootPath,
  kFaceJaw,
  kFaceCorners,
  kFaceBrows,
  kFaceLids,
  kChannelCount,
};
inline Channel OfSide(Channel left, Side side)
{
  return static_cast<Channel>(static_cast<int>(left) + side);
}

using Values = std::array<float, 4>;

struct ChannelInfo
{
  const char* name;
  size_t count;  // how many numbers a key has
  Values rest;   // values of a clip without keys
  Values lag;    // seconds by which each number trails the hips

  // The mirror image has these numbers in the other channel, multiplied by the signs.
  Channel mirrored;
  Values mirrorSigns;
  bool isPair = false;  // true if the values belong to left and right, which the mirror image swaps
};
const ChannelInfo& GetChannelInfo(Channel channel);

struct CurveKey
{
  float time = 0.0f;
  Values values{};
};

struct FootPlace
{
  hkvVec3 position;  // point on the ground under the ankle and 2 cm ahead of it
  float turn = 0.0f;
  float pitch = 0.0f;  // positive: heel up; negative: toe up

  bool operator==(const FootPlace&) const = default;
};

struct FootKey
{
  float time = 0.0f;        // time of the landing
  float stepLength = 0.0f;  // fraction of the clip; 0 derives it from the distance
  FootPlace place;
};

struct HandKey
{
  enum class Space
  {
    Free,
    Body,
    Ground,
    Gun,
    Partner
  };

  float time = 0.0f;
  Space space = Space::Free;
  int partnerBone = 0;
  hkvVec3 point;
};

struct EventKey
{
  float time = 0.0f;
  std::string text;
};

// The keys in the order of their times. A named pose is a set of keys at time 0.
struct Keys
{
  std::array<std::vector<CurveKey>, kChannelCount> curves;
  std::array<std::vector<FootKey>, 2> feet;
  std::array<std::vector<HandKey>, 2> hands;
  std::vector<EventKey> events;
};

struct GaitNumbers
{
  float speed = 0.0f;      // cm/s
  float duty = 0.6f;       // share of the cycle in which a foot stands
  float width = 11.0f;     // distance between the lines of the feet
  float lead = 0.0f;       // distance of the middle of the stance before the hips
  float push = 0.0f;       // heel lift at toe-off
  float strike = 0.0f;     // toe lift at the landing
  float lift = 7.0f;       // height of the swinging foot
  float direction = 0.0f;  // direction of travel; 90 is right
  float offset = 0.5f;     // when the second foot strikes, as a share of the cycle
  float phase = 0.0f;      // share of the cycle that has passed at time 0, when a standing character begins to walk
  Side firstFoot = kLeft;
};

struct Clip
{
  std::string name;    // file name of the clip
  std::string source;  // "file:line", for messages
  float seconds = 0.0f;
  Keys keys;
  std::array<Values, kChannelCount> offsets{};  // added to the curves

  bool isLoop = false;
  bool isGait = false;   // a loop whose steps are made from the gait's numbers
  bool isWhole = false;  // a gait whose keys cover the whole cycle; otherwise the second half is mirrored
  bool isReversed = false;
  bool isStill = false;  // has no root motion
  bool isFree = false;   // the hips don't follow the feet
  bool isLimp = false;   // the head follows the chest, and the feet may drag
  bool isFace = false;   // moves the face bones, and only those
  GaitNumbers gait;
  float maxHeel = 58.0f;                    // degrees by which a standing heel may peel off
  float life = 1.0f;                        // strength of a loop's drift
  float floor = 0.0f;                       // height of the lowest ground
  std::optional<float> endX, endY, endYaw;  // exact end of the root motion

  std::string partner;  // name of the victim's clip
  float placementX = 0.0f;
  float placementY = 0.0f;
  float placementYaw = 0.0f;

  bool Repeats() const { return isLoop || isGait; }
  int GetFrameCount() const;  // 30 a second, with one at each end
};

Values MirrorValues(Channel channel, const Values& values);
Clip MirrorClip(const Clip& clip);
}
