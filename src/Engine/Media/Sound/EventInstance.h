#pragma once

#include "Engine/Media/Sound/SoundLibrary.h"
#include "Engine/Media/Sound/SoundTrack.h"

#include <list>

// A playing event. It walks through its stages and starts a track for each sound that a stage picks. After its end it
// uses neither the library nor the device, so handles may outlive both.
class VEventInstance final : public VSoundInstance
{
public:
  VEventInstance(VSoundLibrary& library, const VSoundEventDefinition& event, VSoundFileSet files,
                 const VSoundStart& start);

  // Functions for the game
  const char* GetEventPath() const override { return m_Path.AsChar(); }
  bool IsPlaying() const override { return m_Event != nullptr; }
  bool IsStarting() const override { return IsPlaying() && !m_HasBeenUpdated; }
  int GetLength() const override;
  int GetPosition() const override;
  void Stop() override;
  void SkipTo(int position) override;
  void KeyOff() override;
  void SetParameter(std::string_view name, float value) override;
  void Set3D(const hkvVec3& position, const hkvVec3& orientation) override;
  void SetInstanceVolume(float volume) override;

  // Functions for the manager, which may call them only while the event plays
  const VSoundEventDefinition& GetEvent() const { return *m_Event; }
  // Shifts the event in time, because equal events that begin in the same frame would add up to one loud sound.
  void SetApart(int twinCount);
  void FadeIn(float seconds);
  void FadeOut(float seconds) { m_Fade.Start(0.0f, seconds); }  // stops at the end of the fade
  void Advance(float seconds);
  void Freeze();  // gives the voices back for this update
  // Appends the tracks to the list.
  void PrepareTracks(float groupGain, float groupPitch, std::vector<VSoundTrack*>& tracks);
  bool m_IsPaused = false;  // set by VSoundManager::SetPaused

private:
  const VSoundStageDefinition& GetStage() const { return m_Event->stages[m_StageIndex]; }
  bool IsPastLastStage() const { return m_StageIndex == m_Event->stages.size(); }
  void EnterStage(size_t index);
  void LeaveStage(size_t nextIndex);
  bool StartTracks();
  std::vector<size_t> FindCandidates() const;
  size_t PickOne(const std::vector<size_t>& candidates) const;
  bool IsStageOver() const;
  void StopWhenSilent();

  VSoundLibrary& m_Library;
  const VSoundEventDefinition* m_Event;  // null after the end
  VString m_Path;
  VSoundFileSet m_Files;
  std::vector<float> m_Parameters;
  std::optional<hkvVec3> m_Position;  // empty for a 2D sound
  float m_Volume = 1.0f;
  float m_Pitch = 1.0f;  // pitch in the last mix, with parameters and time scale
  VSoundFade m_Fade;
  float m_Delay = 0.0f;  // seconds until the event is heard
  bool m_HasBeenUpdated = false;

  size_t m_StageIndex = 0;
  std::vector<double> m_StageLengths;  // seconds; a future stage counts with its longest sound
  bool m_IsLooping = false;            // only a key-off ends the stage
  int m_PendingKeyOffs = 0;
  std::list<VSoundTrack> m_Tracks;        // tracks of the current stage
  std::list<VSoundTrack> m_FadingTracks;  // tracks of earlier stages
};
