#include "Tools/Motion/Curves.h"

#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
// Returns whether the channel changes sides in the second half of a gait. Hands that hold something don't.
bool AlternatesInGait(Channel channel)
{
  return channel != kAim && channel != kLeftElbow && channel != kRightElbow && channel != kLeftWrist &&
         channel != kRightWrist;
}

std::vector<CurveKey> CompleteCycle(const Clip& clip, Channel channel)
{
  std::vector<CurveKey> keys = clip.keys.curves[channel];
  if (!clip.isGait || clip.isWhole || !AlternatesInGait(channel))
    return keys;
  const auto isInSecondHalf = [](const CurveKey& key) { return key.time >= 0.5f; };
  std::erase_if(keys, isInSecondHalf);
  for (const CurveKey& key : clip.keys.curves[GetChannelInfo(channel).mirrored])
  {
    if (!isInSecondHalf(key))
      keys.push_back({key.time + 0.5f, MirrorValues(channel, key.values)});
  }
  return keys;
}

// Adds two cycles on each side of a loop. So every key in 0 .. 1 has neighbours on both sides, and the neighbours have
// slopes.
std::vector<CurveKey> ContinueLoop(const std::vector<CurveKey>& cycle)
{
  std::vector<CurveKey> keys;
  for (int pass = -2; pass <= 2; ++pass)
  {
    for (const CurveKey& key : cycle)
    {
      if (key.time < 1.0f)
        keys.push_back({key.time + static_cast<float>(pass), key.values});
    }
  }
  return keys;
}
}

Curves::Curves(const Clip& clip) : m_Clip(clip)
{
  for (size_t channel = 0; channel < kChannelCount; ++channel)
  {
    const std::vector<CurveKey> keys = CompleteCycle(clip, static_cast<Channel>(channel));
    m_Keys[channel] = clip.Repeats() ? ContinueLoop(keys) : keys;
  }
}

Values Curves::Get(Channel channel, float seconds) const
{
  const ChannelInfo& info = GetChannelInfo(channel);
  // Without a loop the lag fades at both ends, so that the first and the last pose are exact.
  const float lagShare = m_Clip.Repeats() ? 1.0f : Smooth(std::min(seconds / 0.25f, (m_Clip.seconds - seconds) / 0.3f));
  Values values = m_Clip.offsets[channel];
  for (size_t i = 0; i < info.count; ++i)
  {
    float time = (seconds - info.lag[i] * lagShare) / m_Clip.seconds + m_Clip.gait.phase;
    if (m_Clip.Repeats())
      time -= std::floor(time);
    values[i] += HasKeys(channel) ? Interpolate(channel, i, time) : info.rest[i];
  }
  return values;
}

float Curves::Interpolate(Channel channel, size_t component, float time) const
{
  const std::vector<CurveKey>& keys = m_Keys[channel];
  const size_t next = static_cast<size_t>(std::ranges::upper_bound(keys, time, {}, &CurveKey::time) - keys.begin());
  if (next == 0 || next == keys.size())
    return (next == 0 ? keys.front() : keys.back()).values[component];

  const float length = keys[next].time - keys[next - 1].time;
  const float u = (time - keys[next - 1].time) / length;
  const float bend = (1.0f - u) * GetSlope(keys, next - 1, component) - u * GetSlope(keys, next, component);
  return Mix(keys[next - 1].values[component], keys[next].values[component], Smooth(u)) +
         u * (1.0f - u) * length * bend;
}

float Curves::GetSlope(const std::vector<CurveKey>& keys, size_t index, size_t component) const
{
  if (index == 0 || index + 1 == keys.size())
    return 0.0f;
  const auto getRate = [&](size_t from, size_t to) {
    return (keys[to].values[component] - keys[from].values[component]) / (keys[to].time - keys[from].time);
  };
  if (m_Clip.Repeats())
    return getRate(index - 1, index + 1);
  // The curve is level at every extreme. So two equal keys hold still, and nothing overshoots.
  const float before = getRate(index - 1, index);
  const float after = getRate(index, index + 1);
  return before * after <= 0.0f ? 0.0f : 2.0f * before * after / (before + after);
}
}
