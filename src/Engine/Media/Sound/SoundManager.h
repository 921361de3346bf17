#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Media/Sound/SoundObject.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

class VLoadingTask;
class VSampleSource;
class VSoundStream;

enum VSoundGroup
{
  kSoundGroup_Master = 0,
  kSoundGroup_Music = 1,
  kSoundGroup_Sfx = 2,
  kSoundGroup_Dialogue = 3,
  kSoundGroupCount
};

enum class VSoundOutput
{
  Device,   // the system's default device; if there is none, Loopback
  Loopback  // Update mixes the elapsed time into memory
};

struct VSoundParameter
{
  std::string_view name;  // empty if there is no parameter
  float value = 0.0f;
};

// The optional arguments of VSoundManager::PlayEvent: PlayEvent(path, {.position = p, .parameters = {{{"velocity",
// v}}}})
struct VSoundStart
{
  std::string_view soundName = {};          // names the file soundName + ".ogg" for programmer events
  std::optional<hkvVec3> position = {};     // empty for a 2D sound
  std::optional<hkvVec3> orientation = {};  // has no effect: sounds radiate evenly
  const VLoadingTask* voiceFile = nullptr;  // the same file, already loaded; the caller may drop it after the call
  std::array<VSoundParameter, 2> parameters = {};  // set before the event picks its sounds
};

// Plays the events of the sound project and the music. Event paths ignore letter case and take "/" or "\". Main thread
// only. Until a project is loaded, no event starts and nothing warns.
class VSoundManager
{
public:
  static constexpr int kMaxVoices = 64;   // further sounds go on without being heard
  static constexpr int kMixRate = 44100;  // frames a second of the loopback mix

  static VSoundManager& GlobalManager();

  // Life
  void Initialize(VSoundOutput output);
  void DeInitialize();                     // ends every sound and forgets the project
  bool LoadProject(const char* fileName);  // "fmod\vael.fev" reads "fmod/vael.events.xml"; false after a warning
  void Update(float seconds);  // call this once a frame with the unscaled frame time; it never calls the game

  // Events. For an unknown event or a missing file the functions return null or false, with one warning for each name.
  VSoundObjectPtr PlayEvent(std::string_view path, const VSoundStart& start = {});
  bool PreloadEvent(std::string_view path);  // keeps the event's files loaded until StopAll; cheap if they already are
  void StopAll();                            // stops everything except music and events that never pause

  // Music
  void SetMusic(std::string_view musicEvent, std::string_view stingerEvent = {});  // an empty event fades the music out
  void SetMusicParameters(float position, float effect);                           // 0 to 1 each
  const VString& GetMusic() const;                                                 // the event given to SetMusic
  void SetIntensity(float intensity);  // 0 normal, 0.5 suspicious, 1 hostile; the music changes gradually

  // Pauses. Frozen events count as playing; events marked pause="never" go on.
  void SetPaused(bool paused);      // freezes the events that play at this moment, apart from music
  void SetGamePaused(bool paused);  // freezes music and later events as well

  // Mix
  void SetVolume(VSoundGroup group, float volume);  // 0 to 1
  float GetVolume(VSoundGroup group) const;
  void SetTimeScale(float scale);  // 0.1 to 1; changes the pitch of everything except music and events that never pause
  void SetListener(const hkvVec3& position, const hkvVec3& forward, const hkvVec3& up);
  void SetEnvironment(std::string_view name);  // selects the reverb of 3D sounds; an unknown name changes nothing

  // Plays samples outside of all events, groups and pauses. Without a source the stream is only a clock.
  VSmartPtr<VSoundStream> PlayStream(std::unique_ptr<VSampleSource> source, float volume);

  // Inspection
  bool HasDevice() const;  // false while mixing into memory
  bool HasEvent(std::string_view path) const;
  std::vector<VString> GetEventPaths() const;     // all events of the project
  std::vector<VString> GetPlayingEvents() const;  // paths, oldest first
  int GetVoiceCount() const;                      // voices in use
  std::span<const float> GetLastMix() const;      // left and right samples of the last update; empty with a device

private:
  VSoundManager();
  ~VSoundManager();

  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};
