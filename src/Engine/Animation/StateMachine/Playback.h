#pragma once

#include "Engine/Animation/StateMachine/Instance.h"

// What the nodes hand to each other while they advance and sample. Private to this folder.
namespace gstate
{
inline constexpr float kTimeTolerance = 1e-5f;  // seconds; a clock this close to an end has reached it

// The data that all nodes share during one advance of an instance.
struct StepContext
{
  unsigned number;
  GrannyArray<QueuedEvent>& events;
  int automaticTransitionsLeft = 64;  // stops a cycle of states that last no time
};

// A stretch of an advance. Machines split it where their state changes.
struct Step
{
  StepContext& context;
  float seconds;
  float offset = 0.0f;  // seconds of the advance before this stretch
  bool raisesEvents = true;

  // Below a blend, loops follow the blend's phase instead of their own clock. Phases are in cycles; the end is not
  // wrapped.
  bool isInPhase = false;
  float phaseFrom = 0.0f;
  float phaseTo = 0.0f;

  Step GetPart(float from, float to) const
  {
    const auto getPhase = [&](float time) {
      return time >= seconds ? phaseTo : phaseFrom + (phaseTo - phaseFrom) * time / seconds;
    };
    return {context, to - from, offset + from, raisesEvents, isInPhase, getPhase(from), getPhase(to)};
  }
  Step WithEventsIf(bool condition) const
  {
    Step step = *this;
    step.raisesEvents &= condition;
    return step;
  }
};

struct StepMotion
{
  GrannyRootMotion all;
  GrannyRootMotion withoutLeaving;  // leaves out the states that transitions are leaving

  StepMotion operator*(float weight) const { return {all * weight, withoutLeaving * weight}; }
  StepMotion operator+(const StepMotion& other) const
  {
    return {all + other.all, withoutLeaving + other.withoutLeaving};
  }
  StepMotion Then(const StepMotion& next) const
  {
    return {all.Then(next.all), withoutLeaving.Then(next.withoutLeaving)};
  }
};

struct Sampling
{
  const GrannySkeleton& skeleton;
  const GrannySkeleton& sourceSkeleton;  // skeleton that the animations were made for
  GrannyPoseCache& cache;
  std::span<const GrannyTransform> below{};  // pose of the layers below, which bones without a track keep
};

// A second pose, sampled from a node, to blend into the first.
class ScratchPose
{
public:
  ScratchPose(Node& node, const Sampling& sampling, size_t boneCount)
      : m_Cache(sampling.cache),
        m_Pose(m_Cache.Acquire(sampling.skeleton.GetBoneCount())),
        m_Transforms(m_Pose->transforms.data(), boneCount)
  {
    node.Sample(sampling, m_Transforms);
  }
  ~ScratchPose() { m_Cache.Release(m_Pose); }
  ScratchPose(const ScratchPose&) = delete;
  ScratchPose& operator=(const ScratchPose&) = delete;

  std::span<const GrannyTransform> Get() const { return m_Transforms; }

private:
  GrannyPoseCache& m_Cache;
  GrannyLocalPose* m_Pose;
  std::span<GrannyTransform> m_Transforms;
};

inline void BlendInto(std::span<GrannyTransform> pose, std::span<const GrannyTransform> other, float weight)
{
  for (size_t bone = 0; bone < pose.size(); ++bone)
    pose[bone] = GrannyBlendTransforms(pose[bone], other[bone], weight);
}

// Samples only the sides that have any weight.
void SampleBlended(Node& from, Node& to, float weight, const Sampling& sampling, std::span<GrannyTransform> pose);
}
