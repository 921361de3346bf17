/*
 * Finds the frames around a time and computes how far the root moves between two times. For a
 * loop, GetRootMotion splits the range into passes, samples the root keys at both ends of each
 * piece and chains the pieces with Then.
 */
#include "Engine/Animation/Animation.h"

#include <algorithm>

namespace
{
constexpr float kMostLoopPasses = 1000.0f;  // in one query; bounds the work for absurd ranges

hkvVec3 TurnByYaw(const hkvVec3& vector, float yaw)
{
  if (yaw == 0.0f)
    return vector;
  const float sine = std::sin(yaw);
  const float cosine = std::cos(yaw);
  return {vector.x * cosine - vector.y * sine, vector.x * sine + vector.y * cosine, vector.z};
}

GrannyRootKey SampleRoot(const GrannyAnimation& animation, float time)
{
  const GrannyAnimation::FramePosition at = animation.FindFrame(time);
  const GrannyRootKey& key = animation.rootKeys[at.frame];
  const GrannyRootKey& next = animation.rootKeys[at.nextFrame];
  return {key.position + (next.position - key.position) * at.fraction, key.yaw + (next.yaw - key.yaw) * at.fraction};
}

GrannyRootMotion GetMotionWithinPass(const GrannyAnimation& animation, float from, float to)
{
  const GrannyRootKey start = SampleRoot(animation, from);
  const GrannyRootKey end = SampleRoot(animation, to);
  // Turning back by the yaw at the start expresses the path in the character's own space.
  return {TurnByYaw(end.position - start.position, -start.yaw), {0.0f, 0.0f, end.yaw - start.yaw}};
}
}

GrannyRootMotion GrannyRootMotion::Then(const GrannyRootMotion& next) const
{
  // The next motion is relative to where this one ends, so it is turned by this yaw first.
  return {translation + TurnByYaw(next.translation, rotation.z), rotation + next.rotation};
}

GrannyAnimation::FramePosition GrannyAnimation::FindFrame(float time) const
{
  // Written as a negation so that NaN also yields frame 0.
  if (!(duration > 0.0f && time > 0.0f))
    return {};
  const size_t lastFrame = static_cast<size_t>(frameCount - 1);
  // With 5 frames over 2 s, time 0.75 gives position 1.5: frames 1 and 2, fraction 0.5.
  const float position = std::min(time / duration, 1.0f) * static_cast<float>(lastFrame);
  const size_t frame = static_cast<size_t>(position);
  return {frame, std::min(frame + 1, lastFrame), position - static_cast<float>(frame)};
}

GrannyRootMotion GrannyAnimation::GetRootMotion(float from, float to, bool isLooping) const
{
  if (rootKeys.empty() || duration <= 0.0f)
    return {};
  if (!isLooping)
    return GetMotionWithinPass(*this, from, to);

  const float firstPass = std::floor(from / duration);
  const float lastPass = std::floor(to / duration);
  // NaN fails this test too, so the conversion to int below is always defined.
  if (!(std::abs(lastPass - firstPass) <= kMostLoopPasses))
    return {};
  const float exit = to > from ? duration : 0.0f;
  GrannyRootMotion motion;
  float time = from - firstPass * duration;
  // With a duration of 2, the range 1.5 to 4.5 becomes 1.5 to 2, 0 to 2 and 0 to 0.5. Backwards,
  // 2.5 to 1.5 becomes 0.5 to 0 and 2 to 1.5.
  for (int passes = static_cast<int>(std::abs(lastPass - firstPass)); passes > 0; --passes)
  {
    motion = motion.Then(GetMotionWithinPass(*this, time, exit));
    time = duration - exit;
  }
  return motion.Then(GetMotionWithinPass(*this, time, to - lastPass * duration));
}
