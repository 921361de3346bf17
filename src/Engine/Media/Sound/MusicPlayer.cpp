/*
 * Crosses from one music event to the next: SetMusic fades out the old event and marks the new one
 * as waiting, and StartWaitingMusic starts it once the stinger allows. Update repeats that attempt
 * each time, moves the intensity towards its target and passes the parameters on.
 */
#include "Engine/Media/Sound/MusicPlayer.h"

#include "Engine/Media/Sound/EventInstance.h"

#include <algorithm>

namespace
{
constexpr float kCrossFadeSeconds = 1.0f;
constexpr float kIntensityRise = 0.33f;  // per second; the music reaches full alarm within 3 s
constexpr float kIntensityFall = 0.08f;  // per second; the music is calm again within 12 s

VEventInstance* GetEventInstance(const VSoundObject* sound)
{
  return static_cast<VEventInstance*>(GetSoundInstance(sound));
}
}

void VMusicPlayer::SetMusic(VSoundManager& manager, std::string_view musicEvent, std::string_view stingerEvent)
{
  const VString event = NormalizeEventPath(musicEvent);
  // Asking again for the event that waits or plays must not restart it; one that has ended by
  // itself does start again.
  const bool goesOn = event.EqualsI(m_Event) && (m_IsWaiting || GetSoundInstance(m_Music));
  if (!goesOn)
  {
    if (VEventInstance* music = GetEventInstance(m_Music))
    {
      music->FadeOut(kCrossFadeSeconds);
      m_Previous = m_Music;
    }
    m_Music = m_Stinger = nullptr;
    m_Event = event;
    m_IsWaiting = !event.IsEmpty();
  }
  if (!stingerEvent.empty())
    m_Stinger = manager.PlayEvent(stingerEvent);
  StartWaitingMusic(manager);
}

void VMusicPlayer::SetParameters(float position, float effect)
{
  m_Position = position;
  m_Effect = effect;
}

void VMusicPlayer::Update(VSoundManager& manager, float seconds)
{
  // The step is limited by time: with 0.1 s and a target far above, the intensity rises by 0.033.
  m_Intensity += std::clamp(m_TargetIntensity - m_Intensity, -kIntensityFall * seconds, kIntensityRise * seconds);
  StartWaitingMusic(manager);
  ApplyParameters();
}

void VMusicPlayer::StartWaitingMusic(VSoundManager& manager)
{
  // At full alarm the music starts without waiting for the stinger.
  if (!m_IsWaiting || (GetSoundInstance(m_Stinger) && m_TargetIntensity < 1.0f))
    return;
  m_IsWaiting = false;
  m_Music = manager.PlayEvent(m_Event, {.parameters = {{{"position", m_Position}, {"intensity", m_Intensity}}}});
  if (m_Music && GetSoundInstance(m_Previous))
    GetEventInstance(m_Music)->FadeIn(kCrossFadeSeconds);
}

void VMusicPlayer::ApplyParameters()
{
  VSoundInstance* music = GetSoundInstance(m_Music);
  if (!music)
    return;
  music->SetParameter("position", m_Position);
  music->SetParameter("effect", m_Effect);
  music->SetParameter("intensity", m_Intensity);
}
