/*
 * Plays several children at once and mixes their poses. A blend picks the one or two children
 * nearest to a parameter's value, while a layer puts weighted overlays on a base pose. A step goes
 * through Advance, which moves the children with a pose, even those without weight, and takes the
 * root motion from the weighted ones or the base. Sample then reads the parameters again and
 * writes the pose. Both classes use their first pose child unchecked, so children have to be added
 * before playback starts.
 */
#include "Engine/Animation/StateMachine/Blends.h"

#include "Engine/Animation/StateMachine/Playback.h"

#include <algorithm>

namespace gstate
{
Node* Blend::AddChild(std::unique_ptr<Node> child, float position)
{
  // Children without a pose are owned but get no point on the axis. The point is stored before the
  // move, while the pointer can still be read. Equal positions keep the order in which they were
  // added.
  if (child->HasPose())
    m_Points.insert(std::ranges::upper_bound(m_Points, position, {}, &Point::position), {position, child.get()});
  return Adopt(std::move(child));
}

void Blend::SetParameters(ParameterReference axis, std::optional<ParameterReference> rate)
{
  m_Axis = axis;
  m_Rate = rate;
}

Blend::Mix Blend::FindMix() const
{
  const Point& first = m_Points.front();
  const Point& last = m_Points.back();
  float value = m_Axis.GetValue();
  // Shifts the value into the one turn that starts at the first point. With points at 0, 90 and
  // 180 and a wrap of 360, -90 becomes 270, which is then mixed half and half from 180 and the
  // first point at 360.
  if (m_Wrap > 0.0f)
    value -= std::floor((value - first.position) / m_Wrap) * m_Wrap;
  // Written as a negation so that NaN also ends at the first child. Past this line the value lies
  // above the first point, so "above - 1" below is a valid point.
  if (!(value > first.position))
    return {first.node, first.node, 0.0f};

  const auto between = [&](const Point& from, const Point& to) {
    const float weight = (value - from.position) / (to.position - from.position);
    return Mix{from.node, to.node, weight > 0.0f ? std::min(weight, 1.0f) : 0.0f};
  };
  const auto above = std::ranges::upper_bound(m_Points, value, {}, &Point::position);
  if (above != m_Points.end())
    return between(*(above - 1), *above);
  return m_Wrap > 0.0f ? between(last, {first.position + m_Wrap, first.node}) : Mix{last.node, last.node, 0.0f};
}

void Blend::Enter()
{
  container::Enter();
  m_Phase = 0.0f;
  m_PlayedCycles = 0.0f;
}

StepMotion Blend::Advance(const Step& step)
{
  // A step that is already in phase comes from an enclosing blend, whose phase is followed.
  // Otherwise this blend sets the pace. Going from 0.9 by 0.2 cycles gives 0.9 to 1.1; phaseTo
  // stays unwrapped for the children, and only m_Phase wraps to 0.1. A rate that is not finite
  // would turn the phase into NaN for good, so it counts as no movement.
  Step inPhase = step;
  if (!step.isInPhase)
  {
    const float cycles = GetCyclesPerSecond() * step.seconds;
    inPhase.isInPhase = true;
    inPhase.phaseFrom = m_Phase;
    inPhase.phaseTo = m_Phase + (std::isfinite(cycles) ? cycles : 0.0f);
  }
  m_Phase = inPhase.phaseTo - std::floor(inPhase.phaseTo);
  m_PlayedCycles += inPhase.phaseTo - inPhase.phaseFrom;

  // Children without weight advance too, so that their transitions end.
  const Mix mix = FindMix();
  StepMotion motion;
  for (const Point& point : m_Points)
  {
    // Only the heavier child may queue events, so that two similar loops don't both report theirs.
    const StepMotion childMotion = point.node->Advance(inPhase.WithEventsIf(point.node == mix.GetHeaviest()));
    if (const float weight = mix.GetWeightOf(point.node); weight > 0.0f)
      motion = motion + childMotion * weight;
  }
  return RecordMotion(step, motion);
}

void Blend::Sample(const Sampling& sampling, std::span<GrannyTransform> pose)
{
  const Mix mix = FindMix();
  SampleBlended(*mix.from, *mix.to, mix.from == mix.to ? 0.0f : mix.weight, sampling, pose);
}

float Blend::GetRemainingSeconds() const
{
  const float childSeconds = FindMix().GetHeaviest()->GetRemainingSeconds();
  // The child decides whether there is an end at all. If there is, the time comes from the blended
  // speed: 0.75 cycles played at 0.5 cycles per second leave 0.5 seconds.
  if (childSeconds == kNever || childSeconds == 0.0f)
    return childSeconds;
  const float cyclesPerSecond = GetCyclesPerSecond();
  return cyclesPerSecond > 0.0f ? std::max(1.0f - m_PlayedCycles, 0.0f) / cyclesPerSecond : kNever;
}

float Blend::GetCyclesPerSecond() const
{
  const Mix mix = FindMix();
  float cyclesPerSecond = mix.from->GetCyclesPerSecond();
  // Mixes speeds, not durations: 1 and 2 cycles per second at weight 0.25 give 1.25. A negative
  // rate is held at 0, so a blend does not play backwards.
  if (mix.weight > 0.0f && mix.to != mix.from)
    cyclesPerSecond += (mix.to->GetCyclesPerSecond() - cyclesPerSecond) * mix.weight;
  return m_Rate ? cyclesPerSecond * std::max(m_Rate->GetValue(), 0.0f) : cyclesPerSecond;
}

// Layers

float Layer::Weighting::GetWeight() const
{
  // Without factors the constant alone counts. The comparison below turns NaN into 0.
  float weight = constant;
  for (const ParameterReference& factor : factors)
    weight *= factor.GetValue();
  return weight > 0.0f ? std::min(weight, 1.0f) : 0.0f;
}

Node* Layer::AddChild(std::unique_ptr<Node> child)
{
  if (child->HasPose() && m_Base)
    m_Overlays.push_back({child.get(), {}});
  else if (child->HasPose())
    m_Base = child.get();
  return Adopt(std::move(child));
}

void Layer::SetWeighting(const Node* child, Weighting weighting)
{
  // The base and children without a pose are not among the overlays, so a weighting for them is
  // ignored.
  if (const auto overlay = std::ranges::find(m_Overlays, child, &Overlay::node); overlay != m_Overlays.end())
    overlay->weighting = std::move(weighting);
}

StepMotion Layer::Advance(const Step& step)
{
  const StepMotion motion = m_Base->Advance(step);
  // Overlays advance at weight 0 too, but then without events. Their root motion is dropped.
  for (const Overlay& overlay : m_Overlays)
    overlay.node->Advance(step.WithEventsIf(overlay.weighting.GetWeight() > 0.0f));
  return RecordMotion(step, motion);
}

void Layer::Sample(const Sampling& sampling, std::span<GrannyTransform> pose)
{
  m_Base->Sample(sampling, pose);
  for (const Overlay& overlay : m_Overlays)
  {
    const float weight = overlay.weighting.GetWeight();
    if (weight <= 0.0f)
      continue;
    // The overlay goes into a scratch pose, because the pose built so far is still needed as the
    // lower side of the blend. Each overlay therefore lies on top of all earlier ones.
    const ScratchPose upper(*overlay.node, {sampling.skeleton, sampling.sourceSkeleton, sampling.cache, pose},
                            pose.size());
    const GrannyTrackMask* mask =
        overlay.weighting.mask ? &overlay.weighting.mask->GetBoundMask(sampling.skeleton) : nullptr;
    for (size_t bone = 0; bone < pose.size(); ++bone)
    {
      // The mask scales the overlay's weight bone by bone: 0.5 times a mask weight of 0.5 blends
      // in a quarter. The mask needs an entry for each bone of the pose.
      const float boneWeight = mask ? weight * mask->weights[bone] : weight;
      if (boneWeight >= 1.0f)
        pose[bone] = upper.Get()[bone];
      else if (boneWeight > 0.0f)
        pose[bone] = GrannyBlendTransforms(pose[bone], upper.Get()[bone], boneWeight);
    }
  }
}
}
