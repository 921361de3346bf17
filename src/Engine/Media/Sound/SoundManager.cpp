/*
 * Starts sound events, advances them once a frame and shares a limited number of voices among
 * their tracks. PlayEvent gets the definition and files from the library and appends an instance
 * to a list that runs from oldest to newest. Update then moves time forward, drops ended events,
 * lets the music react and hands the voices to the most important audible tracks. Whether speech
 * was heard is noted while the tracks are collected and lowers the other groups from the next
 * update on. All state sits in one Impl, which DeInitialize replaces as a whole.
 */
#include "Engine/Media/Sound/SoundManager.h"

#include "Engine/Base/Sync.h"
#include "Engine/Media/Sound/EventInstance.h"
#include "Engine/Media/Sound/MusicPlayer.h"
#include "Engine/Media/Sound/SoundStream.h"

#include <algorithm>
#include <cmath>

namespace
{
// The handle keeps the instance alive. The plain pointer is stored beside it because the handle's
// GetInstance returns null once the event has ended, while the list must still be able to ask such
// an entry for its state.
struct PlayingEvent
{
  VSoundObjectPtr handle;
  VEventInstance* instance;
};

// A track that wants a voice.
struct VoiceClaim
{
  VSoundTrack* track;
  int priority;
  float loudness;
};

// Music and menu sounds are not part of the game's world: its pause, its slow motion and its end don't affect them.
bool BelongsToWorld(const VSoundEventDefinition& event)
{
  return event.group != kSoundGroup_Music && !event.neverPauses;
}

float ClampOrMin(float value, float min, float max)  // returns the minimum for NaN
{
  // A comparison with NaN is false, so NaN takes the second branch.
  return value >= min ? std::min(value, max) : min;
}
}

struct VSoundManager::Impl
{
  // Skips ended events that the next update has yet to remove. The function may stop an instance,
  // but must not add or remove list entries, because that would invalidate the loop.
  template <typename Function>
  void ForEachPlaying(Function function) const
  {
    for (const PlayingEvent& entry : events)
      if (entry.instance->IsPlaying())
        function(*entry.instance);
  }

  // Combines two pauses: a mark on the single instance, set by SetPaused, and the game-wide flag,
  // which is looked up anew each time and therefore also holds for events started during the
  // pause.
  bool IsFrozen(const VEventInstance& instance) const
  {
    return instance.m_IsPaused || (isGamePaused && !instance.GetEvent().neverPauses);
  }

  void StopEverything();
  void MakeRoomFor(const VSoundEventDefinition& event);
  void FollowSpeech(float seconds);
  float GetGainBesideSpeech(const VSoundEventDefinition& event) const;
  std::vector<VoiceClaim> CollectClaims();
  void AssignVoices();

  std::unique_ptr<VSoundDevice> device;  // must come first, because the members below hold its voices and buffers
  VSoundLibrary library;
  std::vector<PlayingEvent> events;  // oldest first
  std::vector<VSmartPtr<VSoundStream>> streams;
  VMusicPlayer music;

  std::array<float, kSoundGroupCount> volumes = {1.0f, 1.0f, 1.0f, 1.0f};
  bool isSpeechHeard = false;                                       // somebody spoke in the last mix
  VSoundFade speech{.value = 0.0f, .target = 0.0f, .speed = 0.0f};  // 1 while somebody speaks
  float timeScale = 1.0f;
  bool isGamePaused = false;
  hkvVec3 listener;
  const VSoundEnvironment* environment = nullptr;
  int voiceCount = 0;
};

// Has to run before the project is replaced, because instances and the environment pointer refer
// to its definitions. Handles kept by callers survive and return null from then on. Streams are
// left alone.
void VSoundManager::Impl::StopEverything()
{
  ForEachPlaying([](VEventInstance& instance) { instance.Stop(); });
  events.clear();
  music = {};
  environment = nullptr;
}

// Makes room for one more instance before it is added. With a limit of 3 and three playing, the
// first one found is stopped, which is the oldest thanks to the order of the list, and the new one
// makes three again.
void VSoundManager::Impl::MakeRoomFor(const VSoundEventDefinition& event)
{
  VEventInstance* oldest = nullptr;
  int count = 0;
  ForEachPlaying([&](VEventInstance& instance) {
    if (&instance.GetEvent() == &event && count++ == 0)
      oldest = &instance;
  });
  if (count >= event.maxInstances)
    oldest->Stop();
}

void VSoundManager::Impl::FollowSpeech(float seconds)
{
  constexpr float kSecondsToYield = 0.1f, kSecondsToReturn = 1.0f;
  // The flag comes from the tracks collected in the previous update. It is cleared below so that
  // AssignVoices can gather it afresh.
  speech.Start(isSpeechHeard ? 1.0f : 0.0f, isSpeechHeard ? kSecondsToYield : kSecondsToReturn);
  speech.Advance(seconds);
  isSpeechHeard = false;
}

// Lowers music and ambience while somebody speaks, and everything else a little.
float VSoundManager::Impl::GetGainBesideSpeech(const VSoundEventDefinition& event) const
{
  constexpr float kYieldingGain = 0.3f, kOtherGain = 0.63f;
  if (event.group == kSoundGroup_Dialogue)
    return 1.0f;
  const bool yields = event.yields || event.group == kSoundGroup_Music;
  // With the fade at 0.5, yielding events get 0.65 and others 0.815; at 0 both get 1.
  return std::lerp(1.0f, yields ? kYieldingGain : kOtherGain, speech.value);
}

// Returns the audible tracks. The others give their voices back.
std::vector<VoiceClaim> VSoundManager::Impl::CollectClaims()
{
  std::vector<VoiceClaim> claims;
  std::vector<VSoundTrack*> tracks;
  // A frozen instance offers no tracks, so it takes no voice from the others and can't count as
  // speech.
  ForEachPlaying([&](VEventInstance& instance) {
    if (IsFrozen(instance))
      return instance.Freeze();
    constexpr float kClearSpeech = 0.25f;  // gain; more distant voices don't count
    const VSoundEventDefinition& event = instance.GetEvent();
    const float groupGain = volumes[event.group] * volumes[kSoundGroup_Master];
    tracks.clear();
    instance.PrepareTracks(groupGain * GetGainBesideSpeech(event), BelongsToWorld(event) ? timeScale : 1.0f, tracks);
    for (VSoundTrack* track : tracks)
      if (const float loudness = track->GetSettings().GetGainAt(listener); loudness > 0.0f)
      {
        claims.push_back({track, event.priority, loudness});
        // Scaling the threshold by the group gain keeps the player's volume settings out of the
        // decision: with dialogue and master at 0.5 each, the group gain is 0.25 and the threshold
        // drops to 0.0625.
        isSpeechHeard |= event.group == kSoundGroup_Dialogue && loudness > kClearSpeech * groupGain;
      }
      else
        track->Silence();
  });
  return claims;
}

void VSoundManager::Impl::AssignVoices()
{
  std::vector<VoiceClaim> claims = CollectClaims();
  // Priority decides first and loudness only among equals, so priority 5 at loudness 0.1 goes
  // before priority 0 at 0.9. The stable sort leaves full ties in the order of the list, with
  // older events in front.
  std::ranges::stable_sort(claims, std::greater(),
                           [](const VoiceClaim& claim) { return std::pair(claim.priority, claim.loudness); });
  // Without a device the count is 0, so the first loop below silences all claims and the second
  // has nothing to do.
  voiceCount = device ? std::min(static_cast<int>(claims.size()), kMaxVoices) : 0;
  // The losers come first, so their voices are free before the winners ask for one.
  for (const VoiceClaim& claim : std::span(claims).subspan(static_cast<size_t>(voiceCount)))
    claim.track->Silence();
  for (const VoiceClaim& claim : std::span(claims).first(static_cast<size_t>(voiceCount)))
    claim.track->Sound(*device);
}

// Life

VSoundManager::VSoundManager() : m_Impl(std::make_unique<Impl>()) {}

VSoundManager::~VSoundManager() = default;

VSoundManager& VSoundManager::GlobalManager()
{
  // Never deleted, because handles may be released at any time.
  static VSoundManager* const s_Manager = new VSoundManager;
  return *s_Manager;
}

// Starts from a fresh state, which also discards the project and the volumes. LoadProject and
// SetVolume therefore have to follow this call.
void VSoundManager::Initialize(VSoundOutput output)
{
  DeInitialize();
  m_Impl->device = VSoundDevice::Open(output);
  SetListener({}, {1.0f, 0.0f, 0.0f}, {0.0f, 0.0f, 1.0f});
}

// Events and streams are stopped while the device still exists, because callers may hold on to
// them after the old state is gone.
void VSoundManager::DeInitialize()
{
  m_Impl->StopEverything();
  for (VSoundStream* stream : m_Impl->streams)
    stream->Stop();
  m_Impl = std::make_unique<Impl>();
}

bool VSoundManager::LoadProject(const char* fileName)
{
  m_Impl->StopEverything();
  const VString name = NormalizeEventPath(fileName);
  return m_Impl->library.Load(
      (name.EndsWith(".fev") ? name.Mid(0, name.GetLength() - 4) + ".events.xml" : name).AsChar());
}

// Advances the events that are already playing, then assigns the voices. Events that were started since the last update
// begin with this one.
void VSoundManager::Update(float seconds)
{
  V_ASSERT_MAIN_THREAD();
  constexpr float kLongestStep = 10.0f;
  // A negative or NaN frame time counts as 0, and a very long frame as ten seconds.
  seconds = ClampOrMin(seconds, 0.0f, kLongestStep);
  Impl& impl = *m_Impl;
  // The device moves on first, while the voices are still those of the previous update.
  if (impl.device)
    impl.device->Advance(seconds);
  impl.ForEachPlaying([&](VEventInstance& instance) {
    if (!impl.IsFrozen(instance))
      instance.Advance(seconds);
  });
  // Removes only the list's own reference; an instance lives on while a caller holds its handle.
  std::erase_if(impl.events, [](const PlayingEvent& entry) { return !entry.instance->IsPlaying(); });
  // The order matters: music changes must come before the voices are assigned to be heard in this
  // update, and FollowSpeech must read the speech flag before AssignVoices renews it.
  impl.music.Update(*this, seconds);
  impl.FollowSpeech(seconds);
  impl.AssignVoices();

  std::erase_if(impl.streams, [](const VSoundStream* stream) { return stream->IsStopped(); });
  for (VSoundStream* stream : impl.streams)
    stream->Update(impl.device.get(), seconds);
}

// Events

// If several callers start one event in the same frame, the copies would only add up to a louder sound. So a 2D sound
// plays once for all callers, and sounds of the world are set apart.
VSoundObjectPtr VSoundManager::PlayEvent(std::string_view path, const VSoundStart& start)
{
  V_ASSERT_MAIN_THREAD();
  const VSoundEventDefinition* event = m_Impl->library.FindEvent(path);
  // Programmer sounds have no twins, because each caller may bring a different file. The lambda
  // uses the event without a check, so it may run only after the lookup succeeded.
  const auto isTwin = [event](const PlayingEvent& other) {
    return !event->isProgrammerSound && other.instance->IsStarting() && &other.instance->GetEvent() == event;
  };
  const auto twinCount = event ? std::ranges::count_if(m_Impl->events, isTwin) : 0;
  // The caller shares the handle of the first start, so its own parameters have no effect.
  if (twinCount > 0 && !event->IsSpatial(start.position.has_value()) && event->PlaysOnce())
    return std::ranges::find_if(m_Impl->events, isTwin)->handle;

  // Files are loaded before room is made, so a start that fails doesn't cost a playing event its
  // place.
  std::optional<VSoundFileSet> files = event ? m_Impl->library.LoadFiles(*event, start) : std::nullopt;
  if (!files)
    return nullptr;
  m_Impl->MakeRoomFor(*event);
  auto instance = std::make_unique<VEventInstance>(m_Impl->library, *event, std::move(*files), start);
  // The first start in a frame gets 0, the third gets 2.
  instance->SetApart(static_cast<int>(twinCount));
  // The pointer is taken before the instance moves into its handle on the next line.
  PlayingEvent& entry = m_Impl->events.emplace_back(PlayingEvent{nullptr, instance.get()});
  return entry.handle = new VSoundObject(std::move(instance));
}

bool VSoundManager::PreloadEvent(std::string_view path)
{
  const VSoundEventDefinition* event = m_Impl->library.FindEvent(path);
  return event && m_Impl->library.Preload(*event);
}

// Files of events that play on stay loaded, because something still refers to them; only the
// preloaded references are dropped.
void VSoundManager::StopAll()
{
  m_Impl->ForEachPlaying([](VEventInstance& instance) {
    if (BelongsToWorld(instance.GetEvent()))
      instance.Stop();
  });
  m_Impl->library.ForgetPreloaded();
}

// The list holds its own reference, so the stream goes on when the caller drops the result.
VSmartPtr<VSoundStream> VSoundManager::PlayStream(std::unique_ptr<VSampleSource> source, float volume)
{
  return m_Impl->streams.emplace_back(new VSoundStream(std::move(source), ClampOrMin(volume, 0.0f, 1.0f)));
}

// Music

void VSoundManager::SetMusic(std::string_view musicEvent, std::string_view stingerEvent)
{
  m_Impl->music.SetMusic(*this, musicEvent, stingerEvent);
}

const VString& VSoundManager::GetMusic() const
{
  return m_Impl->music.GetEvent();
}

void VSoundManager::SetMusicParameters(float position, float effect)
{
  m_Impl->music.SetParameters(position, effect);
}

void VSoundManager::SetIntensity(float intensity)
{
  m_Impl->music.SetIntensity(ClampOrMin(intensity, 0.0f, 1.0f));
}

// Pauses

void VSoundManager::SetPaused(bool paused)
{
  // Frozen events count as playing, so they are visited too, and a call with false releases them.
  m_Impl->ForEachPlaying(
      [&](VEventInstance& instance) { instance.m_IsPaused = paused && BelongsToWorld(instance.GetEvent()); });
}

void VSoundManager::SetGamePaused(bool paused)
{
  m_Impl->isGamePaused = paused;
}

// Mix

void VSoundManager::SetVolume(VSoundGroup group, float volume)
{
  m_Impl->volumes[group] = ClampOrMin(volume, 0.0f, 1.0f);
}

float VSoundManager::GetVolume(VSoundGroup group) const
{
  return m_Impl->volumes[group];
}

void VSoundManager::SetTimeScale(float scale)
{
  m_Impl->timeScale = ClampOrMin(scale, 0.1f, 1.0f);
}

void VSoundManager::SetListener(const hkvVec3& position, const hkvVec3& forward, const hkvVec3& up)
{
  // One invalid vector rejects the whole call, and the previous listener stays in force.
  if (!position.IsValid() || !forward.IsValid() || !up.IsValid())
    return;
  // Kept here as well, because loudness is measured from it even when there is no device.
  m_Impl->listener = position;
  if (m_Impl->device)
    m_Impl->device->SetListener(position, forward, up);
}

void VSoundManager::SetEnvironment(std::string_view name)
{
  const VSoundEnvironment* environment = m_Impl->library.FindEnvironment(name);
  // The choice is remembered even without a device, and the reverb is set only when the
  // environment differs from the current one.
  if (environment && std::exchange(m_Impl->environment, environment) != environment && m_Impl->device)
    m_Impl->device->SetReverb(*environment);
}

// Inspection

bool VSoundManager::HasDevice() const
{
  return m_Impl->device && !m_Impl->device->IsLoopback();
}

bool VSoundManager::HasEvent(std::string_view path) const
{
  // Asks the project directly, since the library's lookup would warn about an unknown path.
  return m_Impl->library.GetProject().FindEvent(path) != nullptr;
}

std::vector<VString> VSoundManager::GetEventPaths() const
{
  std::vector<VString> paths;
  for (const auto& [path, event] : m_Impl->library.GetProject().events)
    paths.push_back(path);
  return paths;
}

std::vector<VString> VSoundManager::GetPlayingEvents() const
{
  std::vector<VString> paths;
  m_Impl->ForEachPlaying([&](const VEventInstance& instance) { paths.emplace_back(instance.GetEventPath()); });
  return paths;
}

int VSoundManager::GetVoiceCount() const
{
  return m_Impl->voiceCount;
}

std::span<const float> VSoundManager::GetLastMix() const
{
  return m_Impl->device ? m_Impl->device->GetLastMix() : std::span<const float>();
}
