/*
 * Plays one sound event as a sequence of stages, each made of one or more tracks. The constructor
 * sets the parameters and the position and then enters the first stage; after that, Advance moves
 * time on and changes stage, while PrepareTracks computes gain, pitch and filter and hands the
 * tracks to the caller. Tracks of a stage that was left move from m_Tracks to m_FadingTracks,
 * where they fade out beside their successors. KeyOff releases a hold stage, which otherwise
 * repeats or waits. Stop drops the tracks, the files and the event definition, so code that reads
 * m_Event must run before it.
 */
#include "Engine/Media/Sound/EventInstance.h"

#include "Engine/Base/Math/Random.h"

#include <algorithm>
#include <numeric>

namespace
{
constexpr float kMinEventPitch = 0.01f;
constexpr float kMaxEventPitch = 4.0f;
constexpr float kMaxEventGain = 16.0f;

float Vary(float value, float share)
{
  return share > 0.0f ? value * (1.0f + share * (2.0f * static_cast<float>(EngineRand()) / kEngineRandMax - 1.0f))
                      : value;
}

// Rounds to the nearest millisecond, so 0.0126 seconds give 13. The cap keeps the result within
// the range of int.
int ToMilliseconds(double seconds)
{
  return static_cast<int>(std::min(seconds * 1000.0 + 0.5, 2e9));
}
}

VEventInstance::VEventInstance(VSoundLibrary& library, const VSoundEventDefinition& event, VSoundFileSet files,
                               const VSoundStart& start)
    : m_Library(library),
      m_Event(&event),
      m_Path(event.path),
      m_Files(std::move(files))
{
  // The defaults must come first, because SetParameter writes into existing entries. Both must
  // precede EnterStage, which chooses sounds by these values.
  for (const VSoundParameterDefinition& parameter : event.parameters)
    m_Parameters.push_back(parameter.defaultValue);
  for (const VSoundParameter& parameter : start.parameters)
    if (!parameter.name.empty())
      SetParameter(parameter.name, parameter.value);

  // Set3D changes only a position that exists, so creating it here decides for good whether the
  // event is spatial.
  if (event.IsSpatial(start.position.has_value()))
    m_Position.emplace();
  Set3D(start.position.value_or(hkvVec3()), {});

  // Estimates each stage by its longest sound, for example 3 seconds at pitch 1.5 as 2 seconds.
  // StartTracks replaces the estimate once the stage picks its sounds.
  for (size_t stage = 0; stage < m_Files.size(); ++stage)
  {
    double& length = m_StageLengths.emplace_back();
    for (size_t sound = 0; sound < m_Files[stage].size(); ++sound)
      length = std::max(length, m_Files[stage][sound]->GetLength() / event.stages[stage].sounds[sound].pitch);
  }
  EnterStage(0);
}

// For the game

int VEventInstance::GetLength() const
{
  return ToMilliseconds(std::accumulate(m_StageLengths.begin(), m_StageLengths.end(), 0.0));
}

int VEventInstance::GetPosition() const
{
  double inStage = 0.0;
  for (const VSoundTrack& track : m_Tracks)
    inStage = std::max(inStage, track.GetPosition());
  // Stages that were skipped have length 0 and add nothing. After Stop the index is past the last
  // stage, so the position equals the full length.
  return ToMilliseconds(std::accumulate(m_StageLengths.data(), m_StageLengths.data() + m_StageIndex, inStage));
}

void VEventInstance::Stop()
{
  m_Tracks.clear();
  m_FadingTracks.clear();
  m_Files.clear();
  m_StageIndex = m_StageLengths.size();
  m_Event = nullptr;
}

// Each step ends at most one stage, because the next stage picks its sounds only when it starts.
void VEventInstance::SkipTo(int position)
{
  // A hold stage can keep starting over without ever reaching the position; the step limit ends
  // the loop then.
  for (size_t step = 0; step <= m_StageLengths.size() && IsPlaying() && GetPosition() < position; ++step)
  {
    for (VSoundTrack& track : m_Tracks)
      track.Start();
    Advance(static_cast<float>(position - GetPosition()) * 0.001f);
  }
}

// In a hold stage this moves on at once. In another stage the request is counted, and EnterStage
// uses it up by skipping the next hold stage it meets.
void VEventInstance::KeyOff()
{
  if (!IsPlaying() || IsPastLastStage())
    return;
  if (GetStage().hold)
    LeaveStage(m_StageIndex + 1);
  else
    m_PendingKeyOffs = std::min(m_PendingKeyOffs + 1, VSoundProject::kMaxHoldStages);
}

void VEventInstance::SetParameter(std::string_view name, float value)
{
  // A stopped instance has no event definition, so the test for playing must come before the
  // lookup.
  const int index = IsPlaying() ? m_Event->FindParameter(name) : -1;
  if (index < 0 || std::isnan(value))
    return;
  const VSoundParameterDefinition& parameter = m_Event->parameters[static_cast<size_t>(index)];
  m_Parameters[static_cast<size_t>(index)] = std::clamp(value, parameter.min, parameter.max);
}

void VEventInstance::Set3D(const hkvVec3& position, const hkvVec3&)
{
  if (m_Position && position.IsValid())
    m_Position = position;
}

void VEventInstance::SetInstanceVolume(float volume)
{
  // The comparison is false for NaN as well, which therefore gives silence like a negative volume.
  m_Volume = volume > 0.0f ? std::min(volume, kMaxEventGain) : 0.0f;
}

// Stages

// Enters the given stage, or the first one after it that has something to play or to wait for.
void VEventInstance::EnterStage(size_t index)
{
  for (m_StageIndex = index; !IsPastLastStage(); ++m_StageIndex)
  {
    if (GetStage().hold && m_PendingKeyOffs > 0)
      --m_PendingKeyOffs;
    else if (StartTracks() || GetStage().hold)
      return;
    m_StageLengths[m_StageIndex] = 0.0;
  }
}

void VEventInstance::LeaveStage(size_t nextIndex)
{
  // Read the fade before EnterStage changes the index: both sides of the crossfade use the time of
  // the stage that is being left.
  const float fade = GetStage().fade;
  for (VSoundTrack& track : m_Tracks)
    track.GetFade().Start(0.0f, fade);
  m_FadingTracks.splice(m_FadingTracks.end(), m_Tracks);
  EnterStage(nextIndex);
  if (!m_IsLooping)
    return;  // a single sound starts without a fade, to keep its attack
  for (VSoundTrack& track : m_Tracks)
  {
    track.GetFade().value = 0.0f;
    track.GetFade().Start(1.0f, fade);
  }
}

// Returns false when the stage has no sound for the current parameters.
bool VEventInstance::StartTracks()
{
  const VSoundStageDefinition& stage = GetStage();
  std::vector<size_t> picked = FindCandidates();
  const bool hasChoice = stage.pick != VSoundPick::All && picked.size() > 1;
  m_IsLooping = stage.hold && !hasChoice;  // a stage with a choice picks a new sound for each round
  if (hasChoice)
    picked = {PickOne(picked)};

  // Sounds that depend on a parameter become layers of one track, which keeps them in step while
  // the parameter shifts the balance. The others get a track each, with their own random pitch.
  std::vector<VSoundTrack::Layer> layers;
  for (const size_t index : picked)
  {
    const VSoundDefinition& sound = stage.sounds[index];
    const VSoundTrack::Layer layer{&sound, m_Files[m_StageIndex][index], Vary(sound.volume, sound.random)};
    if (sound.byParameter >= 0)
      layers.push_back(layer);
    else
      m_Tracks.emplace_back(std::vector{layer}, Vary(sound.pitch, sound.random), m_IsLooping);
  }
  if (!layers.empty())
    m_Tracks.emplace_back(layers, layers[0].sound->pitch, m_IsLooping);

  double& length = m_StageLengths[m_StageIndex] = 0.0;
  for (const VSoundTrack& track : m_Tracks)
    length = std::max(length, track.GetLength());
  return !m_Tracks.empty();
}

std::vector<size_t> VEventInstance::FindCandidates() const
{
  std::vector<size_t> candidates;
  for (size_t i = 0; i < GetStage().sounds.size(); ++i)
  {
    const VSoundDefinition& sound = GetStage().sounds[i];
    const float* value = sound.whenParameter < 0 ? nullptr : &m_Parameters[static_cast<size_t>(sound.whenParameter)];
    if (!value || (*value >= sound.whenMin && *value <= sound.whenMax))
      candidates.push_back(i);
  }
  return candidates;
}

// Needs at least two candidates in ascending order, so that one remains after the last pick is
// removed. In sequence, candidates 0, 2 and 3 give 3 after 2, and 0 again after 3. The last pick
// lives in the library, so it outlasts this instance.
size_t VEventInstance::PickOne(const std::vector<size_t>& candidates) const
{
  int& last = m_Library.GetLastPick(GetStage());
  std::vector<int> others(candidates.begin(), candidates.end());
  std::erase(others, last);
  if (GetStage().pick == VSoundPick::Random)
    last = others[static_cast<size_t>(EngineRand()) % others.size()];
  else
    last = last > others.back() ? others.front() : *std::ranges::upper_bound(others, last);
  return static_cast<size_t>(last);
}

// A stage with a successor ends early by the length of its fade, but plays at least half of its own length.
bool VEventInstance::IsStageOver() const
{
  if (IsPastLastStage() || m_IsLooping)
    return false;
  const bool hasSuccessor = GetStage().hold || m_StageIndex + 1 < m_Event->stages.size();
  // Track positions run at m_Pitch, so the fade is converted to track time: 0.5 seconds at pitch 2
  // cover 1 second of the track. For a stage of 1.2 seconds the overlap is cut to 0.6.
  const double overlap =
      hasSuccessor ? std::min<double>(GetStage().fade * m_Pitch, m_StageLengths[m_StageIndex] / 2) : 0;
  return std::ranges::all_of(m_Tracks, [&](auto& track) { return track.GetLength() - track.GetPosition() <= overlap; });
}

// Functions for the manager

void VEventInstance::SetApart(int twinCount)
{
  constexpr float kDelay = 0.05f;
  constexpr float kShareOfLoop = 0.38f;
  if (!m_IsLooping)
    m_Delay = kDelay * static_cast<float>(twinCount);
  for (VSoundTrack& track : m_Tracks)
    if (m_IsLooping)
      track.SkipTo(std::fmod(kShareOfLoop * static_cast<float>(twinCount), 1.0f));
}

void VEventInstance::FadeIn(float seconds)
{
  m_Fade.value = 0.0f;
  m_Fade.Start(1.0f, seconds);
}

void VEventInstance::Advance(float seconds)
{
  m_Fade.Advance(seconds);
  m_Delay -= seconds;
  for (auto* tracks : {&m_Tracks, &m_FadingTracks})
    for (VSoundTrack& track : *tracks)
    {
      // Pitch changes how fast a track runs, but fades keep to real time.
      track.Advance(seconds * m_Pitch);
      track.GetFade().Advance(seconds);
    }
  // A hold stage gets here only if it has a choice of sounds, and enters itself again to pick the
  // next one.
  if (IsStageOver())
    LeaveStage(GetStage().hold ? m_StageIndex : m_StageIndex + 1);
  m_Tracks.remove_if([](const VSoundTrack& track) { return track.HasEnded(); });
  m_FadingTracks.remove_if([](const VSoundTrack& track) { return track.HasEnded(); });
  StopWhenSilent();
}

// Tracks that still fade out keep the instance alive after its last stage.
void VEventInstance::StopWhenSilent()
{
  if ((IsPastLastStage() && m_FadingTracks.empty()) || m_Fade.HasFadedOut())
    Stop();
}

void VEventInstance::Freeze()
{
  m_HasBeenUpdated = true;
  for (auto* tracks : {&m_Tracks, &m_FadingTracks})
    for (VSoundTrack& track : *tracks)
      track.Silence();
}

void VEventInstance::PrepareTracks(float groupGain, float groupPitch, std::vector<VSoundTrack*>& tracks)
{
  m_HasBeenUpdated = true;
  if (m_Delay > 0.0f)
    return;
  VVoiceSettings settings{.gain = m_Event->volume * m_Volume * m_Fade.value * groupGain,
                          .pitch = m_Event->pitch * groupPitch,
                          .position = m_Position,
                          .minDistance = m_Event->minDistance,
                          .maxDistance = m_Event->maxDistance};
  for (size_t i = 0; i < m_Parameters.size(); ++i)
  {
    const VSoundParameterDefinition& parameter = m_Event->parameters[i];
    // The cap applies after each parameter, so the order counts: a gain of 4 with factors 8 and
    // 0.5 becomes 32, is cut to 16 and ends at 8.
    settings.gain = std::min(settings.gain * parameter.volume.GetValue(m_Parameters[i]), kMaxEventGain);
    settings.pitch *= parameter.pitch.GetValue(m_Parameters[i]);
    settings.lowpass *= parameter.lowpass.GetValue(m_Parameters[i]);
  }
  // Advance and IsStageOver use this pitch until the next call. The lower limit is above 0, so
  // tracks always move on and a stage can end.
  m_Pitch = settings.pitch = std::clamp(settings.pitch, kMinEventPitch, kMaxEventPitch);
  for (auto* list : {&m_Tracks, &m_FadingTracks})
    for (VSoundTrack& track : *list)
    {
      track.Prepare(settings, m_Parameters);
      tracks.push_back(&track);
    }
}
