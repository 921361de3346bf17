#pragma once

#include "Tools/Motion/Clip.h"

namespace Motion
{
// The values of a clip's channels over time: cubic curves through the keys, with lag and offsets.
class Curves
{
public:
  explicit Curves(const Clip& clip);

  Values Get(Channel channel, float seconds) const;
  bool HasKeys(Channel channel) const { return !m_Keys[channel].empty(); }

private:
  float Interpolate(Channel channel, size_t component, float time) const;
  float GetSlope(const std::vector<CurveKey>& keys, size_t index, size_t component) const;

  const Clip& m_Clip;
  std::array<std::vector<CurveKey>, kChannelCount> m_Keys;  // the keys of a loop continue beyond both ends
};
}
