#pragma once

#include "Engine/Media/Sound/SoundDevice.h"
#include "Engine/Media/Sound/SoundFile.h"

// A value that moves towards a target at a constant speed.
struct VSoundFade
{
  float value = 1.0f;
  float target = 1.0f;
  float speed = 0.0f;  // per second

  void Start(float newTarget, float seconds);
  void Advance(float seconds);
  bool HasFadedOut() const { return value == 0.0f && target == 0.0f; }
};

// One sound of a playing event, or the layers of a stage, which are summed so that they stay in step. A track keeps its
// own position and needs a voice only to be heard.
class VSoundTrack
{
public:
  struct Layer
  {
    const VSoundDefinition* sound;
    std::shared_ptr<VSoundFile> file;
    float volume;
  };

  VSoundTrack(std::vector<Layer> layers, float pitch, bool loops);
  ~VSoundTrack();
  VSoundTrack(const VSoundTrack&) = delete;
  VSoundTrack& operator=(const VSoundTrack&) = delete;

  // Time, in seconds at the event's pitch 1
  void Start() { m_HasStarted = true; }  // the first mix starts the track, too
  void Advance(float seconds);           // has no effect before the start
  double GetLength() const { return m_Length / m_Pitch; }
  double GetPosition() const { return m_Position / m_Pitch; }
  bool HasEnded() const;
  void SkipTo(float share) { m_Position = share * m_Length; }  // only before the start
  VSoundFade& GetFade() { return m_Fade; }

  // Mix. The functions are called once an update.
  void Prepare(const VVoiceSettings& eventSettings, std::span<const float> parameters);
  const VVoiceSettings& GetSettings() const { return m_Settings; }
  void Sound(VSoundDevice& device);  // takes a voice unless the track has one
  void Silence();                    // gives the voice back

private:
  class LayerMixer;

  void StartVoice();

  std::vector<Layer> m_Layers;
  std::vector<float> m_LayerGains;
  float m_Pitch;
  bool m_Loops;
  double m_Length = 0.0;    // length of the longest file in seconds
  double m_Position = 0.0;  // position in the files in seconds
  bool m_HasStarted = false;
  VSoundFade m_Fade;

  VVoiceSettings m_Settings;
  VSoundDevice* m_Device = nullptr;
  VSoundVoice* m_Voice = nullptr;
  std::shared_ptr<LayerMixer> m_Mixer;  // null unless the voice streams
};
