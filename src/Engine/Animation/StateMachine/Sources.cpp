/*
 * Plays single animations and holds the masks and numbers that other nodes read. Each advance of a
 * source works out a clock range, queues the text events inside it, stores the new clock and
 * returns the root motion over the same range. Sampling then reads the pose at that clock through
 * track bindings that are made on first use. The speed of the last step and the overrun are kept
 * so that GetPastMotion can compute earlier clocks.
 */
#include "Engine/Animation/StateMachine/Sources.h"

#include "Engine/Animation/StateMachine/Playback.h"

#include <algorithm>

namespace gstate
{
namespace
{
constexpr float kMostEventPasses = 64.0f;  // passes of a loop in one step; further passes raise no events

float WrapClock(float clock, float duration)
{
  // Rounding down also handles backward play: with a duration of 1, a clock of -0.25 becomes 0.75.
  // The next line catches a result that rounding has pushed up to the duration itself.
  const float wrapped = clock - std::floor(clock / duration) * duration;
  return wrapped > 0.0f && wrapped < duration ? wrapped : 0.0f;
}
}

void anim_source::BindAnimation(const GrannyAnimation* animation)
{
  m_Animation = animation;
  // The bindings point at tracks of the previous animation. The next sampling maps the new ones,
  // and SetClock fits the clock into the new duration.
  m_Bindings.clear();
  m_AreTracksMapped = false;
  SetClock(m_Clock);
}

bool anim_source::BindAnimation(const GrannyFileInfo* file, int index)
{
  // The cast turns a negative index into a huge one, so a single comparison covers both ends.
  if (!file || static_cast<size_t>(index) >= file->animations.size())
    return false;
  BindAnimation(file->animations[static_cast<size_t>(index)]);
  return true;
}

void anim_source::SetSpeed(float speed)
{
  if (std::isfinite(speed))
    m_Speed = speed;
}

void anim_source::SetClock(float clock)
{
  // A negative or NaN clock becomes 0.
  m_Clock = clock > 0.0f ? std::min(clock, GetDuration()) : 0.0f;
  m_Overrun = 0.0f;
  // After a jump away from 0, an event exactly at the new clock counts as passed.
  m_IsAtStart &= m_Clock == 0.0f;
}

GrannyRootMotion anim_source::GetAccumulatedMotion() const
{
  return m_Animation ? m_Animation->GetRootMotion(0.0f, GetDuration(), false) : GrannyRootMotion();
}

float anim_source::GetMeanSpeed() const
{
  // Uses the straight distance from start to end: 150 cm in a clip of 1.5 s at speed 2 gives 200
  // cm/s.
  return GetAccumulatedMotion().translation.GetLength() * GetCyclesPerSecond();
}

void anim_source::Enter()
{
  Node::Enter();
  m_Clock = m_Speed < 0.0f ? GetDuration() : 0.0f;
  m_Overrun = 0.0f;
  m_PlayedSeconds = 0.0f;
  m_IsAtStart = true;
}

StepMotion anim_source::Advance(const Step& step)
{
  const float duration = GetDuration();
  const bool isLooping = !m_IsPlayOnce && duration > 0.0f;
  // A source that stands still or plays backwards keeps to its own speed even below a blend.
  const bool followsPhase = step.isInPhase && m_Speed > 0.0f;
  const float distance = followsPhase ? (step.phaseTo - step.phaseFrom) * duration : step.seconds * m_Speed;
  if (!m_Animation || !std::isfinite(distance))
    return {};
  // With a duration of 2, phases 0.9 to 1.1 give the range 1.8 to 2.2, and the clock wraps to 0.2.
  const float from = followsPhase && isLooping ? step.phaseFrom * duration : m_Clock;
  float to = followsPhase && isLooping ? step.phaseTo * duration : from + distance;

  if (!isLooping)
  {
    // Snaps to the exact end, so that GetRemainingSeconds returns exactly 0, which the AfterEnd
    // trigger compares with. From 0.95, a distance of 0.1 in a clip of 1 s stops at 1 and adds
    // 0.05 to the overrun.
    const float stopped = distance > 0.0f && to > duration - kTimeTolerance ? duration : std::clamp(to, 0.0f, duration);
    m_Overrun += to - stopped;
    to = stopped;
  }
  // Has to come before m_IsAtStart is cleared, which QueueEvents reads.
  if (step.raisesEvents)
    QueueEvents(step, from, to);
  m_Clock = isLooping ? WrapClock(to, duration) : to;
  m_IsAtStart = false;
  // Taken from the distance rather than m_Speed, because a source that follows a phase moves at
  // the blend's pace.
  m_StepRate = distance / step.seconds;
  m_PlayedSeconds += step.seconds;

  const GrannyRootMotion motion = m_Animation->GetRootMotion(from, to, isLooping);
  return {motion, motion};
}

void anim_source::QueueEvents(const Step& step, float from, float to) const
{
  const float duration = GetDuration();
  const bool isLooping = !m_IsPlayOnce && duration > 0.0f;
  const float earliest = std::min(from, to);
  const float latest = std::max(from, to);
  // Includes the pass before, whose last event may lie exactly at the start.
  const float firstPass = isLooping ? std::floor(earliest / duration) - 1.0f : 0.0f;
  // For the range 1.8 to 2.2 of a 2 s loop, the first pass is -1 and the count is 3, so passes -1,
  // 0 and 1 are searched.
  const int passCount =
      isLooping ? static_cast<int>(std::min(std::floor(latest / duration) - firstPass + 1.0f, kMostEventPasses)) : 1;
  // A play-once clock may stop early in the step. Going from 0.95 to 1 at speed 1 takes 0.05 s of
  // a 0.1 s step, so an event at the end is placed at 0.05 s.
  const float playedSeconds =
      m_IsPlayOnce && !step.isInPhase && m_Speed != 0.0f ? std::min((to - from) / m_Speed, step.seconds) : step.seconds;

  for (const GrannyTrackGroup& group : m_Animation->trackGroups)
  {
    for (const GrannyTextTrack& track : group.textTracks)
    {
      for (int pass = 0; pass < passCount; ++pass)
      {
        for (const GrannyTextEntry& entry : track.entries)
        {
          const float time = entry.time + (firstPass + static_cast<float>(pass)) * duration;
          const bool isFirstMoment = m_IsAtStart && entry.time == from;
          // The start of the range is left out and its end included, so an event on the border of
          // two steps is raised once. Only the first advance after Enter takes the start as well.
          if (time < earliest || time > latest || (time == from && !isFirstMoment))
            continue;
          const float share = to == from ? 0.0f : (time - from) / (to - from);
          step.context.events.push_back({step.offset + share * playedSeconds, m_Animation, &entry});
        }
      }
    }
  }
}

void anim_source::MapTracks(const Sampling& sampling)
{
  m_AreTracksMapped = true;
  m_Bindings.reserve(m_Animation->tracks.size());
  for (const GrannyTrack& track : m_Animation->tracks)
  {
    int bone = 0;
    // A track whose bone the skeleton lacks gets no binding.
    if (!GrannyFindBoneByName(sampling.skeleton, track.boneName, bone))
      continue;
    hkvVec3 offset;
    if (int sourceBone = 0;
        !track.positions.empty() && GrannyFindBoneByName(sampling.sourceSkeleton, track.boneName, sourceBone))
    {
      // If a bone rests at height 100 in the source and 90 in the target, each sampled position is
      // lowered by 10.
      offset = sampling.skeleton.GetBone(bone).localTransform.position -
               sampling.sourceSkeleton.GetBone(sourceBone).localTransform.position;
    }
    m_Bindings.push_back({&track, bone, offset});
  }
  // Sample depends on this order to stop at the first bone beyond the pose. Being stable, the sort
  // keeps several tracks of one bone in their file order.
  std::ranges::stable_sort(m_Bindings, {}, &TrackBinding::bone);
}

void anim_source::Sample(const Sampling& sampling, std::span<GrannyTransform> pose)
{
  if (!m_Animation)
    return Node::Sample(sampling, pose);
  // Fills every bone first, because the bindings below may cover only some of them.
  if (sampling.below.empty())
    Node::Sample(sampling, pose);
  else
    std::ranges::copy(sampling.below, pose.begin());
  if (!m_AreTracksMapped)
    MapTracks(sampling);
  const GrannyAnimation::FramePosition at = m_Animation->FindFrame(m_Clock);
  for (const TrackBinding& binding : m_Bindings)
  {
    if (static_cast<size_t>(binding.bone) >= pose.size())
      break;
    GrannyTransform& transform = pose[static_cast<size_t>(binding.bone)];
    GrannySampleTrack(*binding.track, at, transform);
    transform.position += binding.positionOffset;
  }
}

float anim_source::GetRemainingSeconds() const
{
  if (!m_IsPlayOnce)
    return kNever;
  const float left = m_Speed < 0.0f ? m_Clock : GetDuration() - m_Clock;
  // An ended clip reports 0 even at speed 0, while one paused halfway never ends. With 1.5 s left
  // at speed 0.5 the result is 3 s.
  return left <= 0.0f ? 0.0f : m_Speed == 0.0f ? kNever : left / std::abs(m_Speed);
}

float anim_source::GetCyclesPerSecond() const
{
  return GetDuration() > 0.0f ? std::abs(m_Speed) / GetDuration() : 0.0f;
}

GrannyRootMotion anim_source::GetPastMotion(float secondsAgo, float length, bool) const
{
  if (!m_Animation)
    return {};
  // Rebuilds an earlier clock from the last rate, without wrapping. With clock 1, overrun 0.05 and
  // rate 1, the clock 0.1 s ago was 0.95. Limiting the time to m_PlayedSeconds keeps the range
  // from reaching back before the source was entered.
  const auto getClock = [&](float ago) { return m_Clock + m_Overrun - m_StepRate * std::min(ago, m_PlayedSeconds); };
  return m_Animation->GetRootMotion(getClock(secondsAgo + length), getClock(secondsAgo), !m_IsPlayOnce);
}

// Masks

void mask_source::SetTrackMask(const GrannyUnboundTrackMask& mask)
{
  m_Mask = mask;
  // Without weights the size test in GetBoundMask fails, which makes it bind the new mask.
  m_BoundMask.weights.clear();
}

const GrannyTrackMask& mask_source::GetBoundMask(const GrannySkeleton& skeleton)
{
  if (m_BoundMask.weights.size() != skeleton.bones.size())
    m_BoundMask = GrannyBindTrackMask(m_Mask, skeleton);
  return m_BoundMask;
}

// Parameters

float parameters::GetValue(int index) const
{
  return index >= 0 && index < GetCount() ? m_Values[static_cast<size_t>(index)] : 0.0f;
}

void parameters::SetValue(int index, float value)
{
  if (index >= 0 && index < GetCount() && std::isfinite(value))
    m_Values[static_cast<size_t>(index)] = value;
}
}
