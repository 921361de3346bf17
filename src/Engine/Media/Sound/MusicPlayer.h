#pragma once

#include "Engine/Media/Sound/SoundManager.h"

// Chooses the music event that plays, cross-fades between events, and feeds them their parameters.
class VMusicPlayer
{
public:
  void SetMusic(VSoundManager& manager, std::string_view musicEvent, std::string_view stingerEvent);
  const VString& GetEvent() const { return m_Event; }
  void SetParameters(float position, float effect);
  void SetIntensity(float intensity) { m_TargetIntensity = intensity; }
  void Update(VSoundManager& manager, float seconds);

private:
  void StartWaitingMusic(VSoundManager& manager);
  void ApplyParameters();

  VString m_Event;           // empty for silence
  bool m_IsWaiting = false;  // the event starts when the stinger has ended
  VSoundObjectPtr m_Music;
  VSoundObjectPtr m_Previous;  // music that fades out
  VSoundObjectPtr m_Stinger;

  float m_Position = 0.0f;
  float m_Effect = 0.0f;
  float m_Intensity = 0.0f;
  float m_TargetIntensity = 0.0f;
};
