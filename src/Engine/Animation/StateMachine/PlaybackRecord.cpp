/*
 * Saves and restores what an instance plays as a flat list of floats. The same ExchangePlayback
 * functions serve both directions: Exchange appends a value while saving and overwrites it while
 * reading. The numbers carry no labels, so both directions must visit the same values in the same
 * order. A hash of the node tree is compared first, and values that are read are then limited to
 * what the nodes can work with.
 */
#include "Engine/Animation/StateMachine/PlaybackRecord.h"

#include "Engine/Animation/StateMachine/Blends.h"
#include "Engine/Animation/StateMachine/Instance.h"

#include <algorithm>

// Numbers

void GStatePlaybackRecord::Exchange(float& number)
{
  // Reading past the end of the numbers leaves the remaining values as they are.
  if (!m_IsReading)
    numbers.push_back(number);
  else if (m_Position < numbers.size())
    number = numbers[m_Position++];
  // Runs in both directions, so no NaN or infinity stays in the node.
  if (!std::isfinite(number))
    number = 0.0f;
}

void GStatePlaybackRecord::Exchange(int& number)
{
  // Floats hold whole numbers of this size exactly. The clamp comes before the cast because
  // converting a float outside the range of int is undefined.
  constexpr float kLimit = 1 << 20;
  float value = static_cast<float>(number);
  Exchange(value);
  number = static_cast<int>(std::clamp(value, -kLimit, kLimit));
}

void GStatePlaybackRecord::Exchange(bool& flag)
{
  float value = flag ? 1.0f : 0.0f;
  Exchange(value);
  flag = value != 0.0f;
}

// Instances

static void DescribeLayout(const gstate::Node& node, VString& layout)
{
  // A top machine "top" with one animation source "run" gives "0top(2run())". The brackets keep a
  // nested node distinct from a sibling.
  layout += FormatString("%i%s(", static_cast<int>(node.GetKind()), node.GetName().AsChar());
  const auto* container = gstate::NodeCast<gstate::container>(&node);
  for (int i = 0; container && i < container->GetChildCount(); ++i)
    DescribeLayout(*container->GetChild(i), layout);
  layout += ")";
}

static uint32_t GetLayout(const GStateInstance& instance)
{
  VString layout;
  DescribeLayout(*instance.GetTopMachine(), layout);
  return VHashString::GetHash(layout);
}

void GStateSavePlayback(GStateInstance& instance, GStatePlaybackRecord& record)
{
  // Also puts a record that was used for reading back into writing mode.
  record = {};
  record.layout = GetLayout(instance);
  instance.ExchangePlayback(record);
}

bool GStateRestorePlayback(GStateInstance& instance, GStatePlaybackRecord& record)
{
  // Compared before anything is read, so a refusal leaves the instance untouched.
  if (record.layout != GetLayout(instance))
    return false;
  record.m_IsReading = true;
  // Starting from the first number again lets one record be restored repeatedly.
  record.m_Position = 0;
  instance.ExchangePlayback(record);
  return true;
}

void GStateInstance::ExchangePlayback(GStatePlaybackRecord& record)
{
  float time = static_cast<float>(m_Time);
  // One float is too coarse for a long-running clock. 100000.001 s is stored as 100000 and a rest
  // of about 0.001.
  float rest = static_cast<float>(m_Time - time);
  record.Exchange(time, rest);
  m_Time = static_cast<double>(time) + rest;
  m_Top->ExchangePlayback(record);
}

// Nodes

namespace gstate
{
void Node::ExchangePlayback(GStatePlaybackRecord& record)
{
  record.Exchange(m_IsPlaying);
}

void container::ExchangePlayback(GStatePlaybackRecord& record)
{
  Node::ExchangePlayback(record);
  for (const auto& child : m_Children)
    child->ExchangePlayback(record);
}

void anim_source::ExchangePlayback(GStatePlaybackRecord& record)
{
  Node::ExchangePlayback(record);
  record.Exchange(m_Speed);
  // The flag was exchanged just above, so saving and reading take the same branch. A stopped
  // source needs no more, because Enter sets its clock anew.
  if (!IsPlaying())
    return;
  record.Exchange(m_Clock, m_Overrun, m_StepRate, m_PlayedSeconds, m_IsAtStart);
  // The clip bound now may be shorter than the one that was saved.
  m_Clock = std::clamp(m_Clock, 0.0f, GetDuration());
}

void parameters::ExchangePlayback(GStatePlaybackRecord& record)
{
  Node::ExchangePlayback(record);
  for (float& value : m_Values)
    record.Exchange(value);
}

void Blend::ExchangePlayback(GStatePlaybackRecord& record)
{
  container::ExchangePlayback(record);
  record.Exchange(m_Phase, m_PlayedCycles);
  // Keeps the phase in the range from 0 up to but not including 1; other values restart the cycle.
  m_Phase = m_Phase >= 0.0f && m_Phase < 1.0f ? m_Phase : 0.0f;
}

// Children are stored by their index, -1 for none.
void state_machine::ExchangeState(GStatePlaybackRecord& record, Node*& state) const
{
  // A null state is not found and becomes -1. On reading, an index outside the children gives null
  // again.
  const auto found = std::ranges::find(m_Children, state, [](const auto& child) { return child.get(); });
  int index = found == m_Children.end() ? -1 : static_cast<int>(found - m_Children.begin());
  record.Exchange(index);
  state = IsState(GetChild(index)) ? GetChild(index) : nullptr;
}

void state_machine::ExchangeTransition(GStatePlaybackRecord& record, Transition& transition) const
{
  record.Exchange(transition.m_Duration, transition.m_IsEnabled);
  ExchangeState(record, transition.m_Source);
  ExchangeState(record, transition.m_Target);
}

void state_machine::ExchangePlayback(GStatePlaybackRecord& record)
{
  // Covers all children, not just the current state, and comes before the machine's own values.
  container::ExchangePlayback(record);
  ExchangeState(record, m_Start);
  ExchangeState(record, m_Current);
  record.Exchange(m_SecondsInState);
  for (const auto& transition : m_Transitions)
    ExchangeTransition(record, *transition);
  ExchangeTransition(record, m_Unnamed);
  ExchangeRunningTransition(record);
  ExchangeCancelledPose(record);
}

// In the record, the unnamed transition has the index after those of all others.
void state_machine::ExchangeRunningTransition(GStatePlaybackRecord& record)
{
  const int unnamed = static_cast<int>(m_Transitions.size());
  const auto get = [&](int index) {
    return index == unnamed                ? &m_Unnamed
           : index >= 0 && index < unnamed ? m_Transitions[static_cast<size_t>(index)].get()
                                           : nullptr;
  };
  // Counts down from the unnamed transition and ends at -1 if none is running. With three named
  // transitions, the unnamed one has index 3.
  int index = unnamed;
  while (index >= 0 && get(index) != m_Running)
    --index;
  record.Exchange(index, m_Elapsed);
  ExchangeState(record, m_Leaving);
  // A running transition needs both of its states, so m_Current must have been exchanged before.
  // If anything is missing, both pointers are cleared together, as FinishTransition relies on.
  m_Running = m_Leaving && m_Current ? get(index) : nullptr;
  m_Leaving = m_Running ? m_Leaving : nullptr;
}

void state_machine::ExchangeCancelledPose(GStatePlaybackRecord& record)
{
  constexpr float kTolerance = 0.1f;
  record.Exchange(m_CancelFadeLeft);
  // The pose is in the record only while a fade is in progress.
  if (m_CancelFadeLeft <= 0.0f)
    return;
  m_CancelledPose.resize(static_cast<size_t>(GetInstance()->GetBoneCount()));
  for (auto& [position, rotation] : m_CancelledPose)
  {
    record.Exchange(position.x, position.y, position.z);
    record.Exchange(rotation.x, rotation.y, rotation.z, rotation.w);
    // A rotation must have a length near 1; one of all zeros is off by 1 and ends the fade. The
    // loop still runs on, so that the nodes after this one read from the right position.
    if (std::abs(rotation.Dot(rotation) - 1.0f) > kTolerance)
      m_CancelFadeLeft = 0.0f;  // damaged
  }
}
}
