/*
 * Plays a sample source on one device voice and keeps a clock beside it. The first update only
 * starts the voice; later ones add the frame time plus a correction taken from the position the
 * voice reports. After a stop the clock stands still.
 */
#include "Engine/Media/Sound/SoundStream.h"

#include "Engine/Media/Sound/SoundDevice.h"

#include <algorithm>

void VSoundStream::Stop()
{
  if (m_Voice)
    m_Device->ReleaseVoice(std::exchange(m_Voice, nullptr));
  m_Source = nullptr;
  m_IsStopped = true;
}

void VSoundStream::Update(VSoundDevice* device, float seconds)
{
  if (m_IsStopped)
    return;
  if (!m_HasStarted)
    return Start(device);
  // A correction of -0.1 s in a frame of 0.016 s would turn the clock back, so it waits instead.
  m_Time += std::max(0.0, seconds + GetCorrection(seconds));
  m_FrameTime = seconds;
}

void VSoundStream::Start(VSoundDevice* device)
{
  m_HasStarted = true;
  m_Device = device;
  if (!device || !m_Source || !(m_Voice = device->AcquireVoice()))
    return;
  m_Voice->Apply({.gain = m_Volume, .position = {}}, {});
  m_Voice->PlayStream(m_Source);
}

// The device reports its position in steps of a mixing period, so the clock follows small differences slowly.
double VSoundStream::GetCorrection(float seconds)
{
  constexpr double kJumpSeconds = 0.04;
  constexpr double kFollowedShare = 0.1;
  constexpr float kPatienceSeconds = 1.0f;

  const std::optional<double> heard = m_Voice && !m_Device->IsLoopback() ? m_Voice->GetHeardStreamTime() : std::nullopt;
  if (!heard)
    return 0.0;
  m_StalledSeconds = *heard > m_LatestHeardTime ? 0.0f : m_StalledSeconds + seconds;
  m_LatestHeardTime = std::max(m_LatestHeardTime, *heard);
  if (m_StalledSeconds > kPatienceSeconds)
    return 0.0;
  const double difference = *heard - (m_Time + seconds);
  // A sound heard 0.02 s ahead moves the clock by 0.002 s, one 0.1 s ahead by the whole
  // difference.
  return std::abs(difference) > kJumpSeconds ? difference : difference * kFollowedShare;
}
