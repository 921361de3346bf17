/*
 * Supplies the behaviour that nodes fall back on: no motion, the skeleton's rest pose, and a walk
 * up the parents to find the instance. Containers pass entering and leaving on to their children.
 * They also remember the motion of the last step, which GetPastMotion scales when GetRootMotion
 * asks for it.
 */
#include "Engine/Animation/StateMachine/Node.h"

#include "Engine/Animation/StateMachine/Playback.h"

#include <algorithm>

namespace gstate
{
GrannyRootMotion Node::GetRootMotion(float time, float length, bool includeLeaving) const
{
  const GStateInstance* instance = GetInstance();
  // The negated comparison also turns away a NaN length.
  if (!instance || !(length > 0.0f))
    return {};
  return GetPastMotion(instance->GetSecondsAgo(time + length), length, includeLeaving);
}

StepMotion Node::Advance(const Step&)
{
  return {};
}

void Node::Sample(const Sampling& sampling, std::span<GrannyTransform> pose)
{
  for (size_t bone = 0; bone < pose.size(); ++bone)
    pose[bone] = sampling.skeleton.bones[bone].localTransform;
}

const GStateInstance* Node::GetInstance() const
{
  // Only the top machine holds the pointer, so a node with a parent asks upwards.
  return m_Parent ? m_Parent->GetInstance() : m_Instance;
}

GrannyRootMotion Node::GetPastMotion(float, float, bool) const
{
  return {};
}

std::unique_ptr<Node> CreateNode(std::string_view className)
{
  if (className == "anim_source")
    return std::make_unique<anim_source>();
  if (className == "tr_onrequest")
    return std::make_unique<Transition>(Transition::Trigger::Request);
  if (className == "tr_onloop")
    return std::make_unique<Transition>(Transition::Trigger::End);
  return nullptr;
}

void SampleBlended(Node& from, Node& to, float weight, const Sampling& sampling, std::span<GrannyTransform> pose)
{
  (weight < 1.0f ? from : to).Sample(sampling, pose);
  // The second side is sampled only for a real mix. At weight 0.25 the pose already holds "from",
  // and a quarter of "to" is blended in.
  if (weight > 0.0f && weight < 1.0f)
    BlendInto(pose, ScratchPose(to, sampling, pose.size()).Get(), weight);
}

// Containers

Node* container::GetChild(int index) const
{
  return index >= 0 && index < GetChildCount() ? m_Children[static_cast<size_t>(index)].get() : nullptr;
}

Node* container::FindChildByName(std::string_view name) const
{
  const auto child = std::ranges::find_if(m_Children, [&](const auto& node) { return node->GetName().EqualsI(name); });
  // An unnamed child could match an empty name, so that result is dropped here.
  return name.empty() || child == m_Children.end() ? nullptr : child->get();
}

Node* container::FindChildRecursively(std::string_view path) const
{
  const size_t separator = path.find('|');
  // Without a separator this takes the whole path. For "a|b" it looks up "a", and the recursion
  // then looks for "b" inside it.
  Node* child = FindChildByName(path.substr(0, separator));
  if (separator == std::string_view::npos)
    return child;
  const container* inner = NodeCast<container>(child);
  return inner ? inner->FindChildRecursively(path.substr(separator + 1)) : nullptr;
}

void container::Enter()
{
  Node::Enter();
  for (const auto& child : m_Children)
    child->Enter();
}

void container::Leave()
{
  Node::Leave();
  for (const auto& child : m_Children)
    child->Leave();
}

Node* container::Adopt(std::unique_ptr<Node> child)
{
  child->m_Parent = this;
  return m_Children.emplace_back(std::move(child)).get();
}

StepMotion container::RecordMotion(const Step& step, const StepMotion& motion)
{
  // A machine above may split one step into several advances. Their motions are chained while the
  // number stays the same, and a new number starts afresh.
  const bool continuesStep = m_StepNumber == step.context.number;
  m_StepNumber = step.context.number;
  m_StepMotion = continuesStep ? m_StepMotion.Then(motion.all) : motion.all;
  m_StepMotionWithoutLeaving =
      continuesStep ? m_StepMotionWithoutLeaving.Then(motion.withoutLeaving) : motion.withoutLeaving;
  return motion;
}

GrannyRootMotion container::GetPastMotion(float, float length, bool includeLeaving) const
{
  const GStateInstance& instance = *GetInstance();
  // A node that the last step did not reach has no recent motion to give. The test of the seconds
  // also guards the division below.
  if (m_StepNumber != instance.GetStepNumber() || instance.GetStepSeconds() <= 0.0f)
    return {};
  // If a step of 0.1 s moved 6 cm, a length of 0.05 s gives 3 cm.
  return (includeLeaving ? m_StepMotion : m_StepMotionWithoutLeaving) * (length / instance.GetStepSeconds());
}
}
