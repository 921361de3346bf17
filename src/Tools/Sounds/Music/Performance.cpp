#include "Tools/Sounds/Music/Performance.h"

#include "Tools/Common/Parallel.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "Tools/Sounds/Synthesis/Reverb.h"

namespace
{
size_t GetSampleCount(const MusicPiece& piece)
{
  constexpr float kTailSeconds = 3;
  return ToSamples(static_cast<float>(piece.barCount * MusicPiece::kBeatsPerBar) * piece.beatSeconds +
                   (piece.loops ? 0 : kTailSeconds));
}

// Adds a note to the track. In a loop, the part that rings past the end continues at the beginning.
void AddToTrack(Wave& track, const Wave& note, size_t start, float gain, bool loops)
{
  for (size_t i = 0; i < note.size() && (loops || start + i < track.size()); ++i)
    track[(start + i) % track.size()] += gain * note[i];
}

// Plays a note like a human player, a little uneven and up to 11 ms late.
void PlayNote(StereoWave& wave, const MusicPiece& piece, const ScoreTrack& track, const ScoreNote& note,
              SoundDice& dice)
{
  const float strength = (note.hasAccent ? 0.8f : 0.55f) * dice.RollBetween(0.92f, 1.08f) + (note.opensBar ? 0.05f : 0);
  const float time = note.start * piece.beatSeconds + 0.007f * dice.Roll();
  const float gain = FromDecibels(note.level);
  for (const int key : note.keys)
  {
    const float frequency = 440 * std::pow(2.0f, static_cast<float>(key - 69) / 12);
    const StereoWave sound =
        track.instrument->play({frequency, strength, note.beats * piece.beatSeconds * 0.97f}, dice);
    const size_t start = ToSamples(time + 0.004f * dice.Roll());
    AddToTrack(wave.left, sound.left, start, gain * std::min(1.0f, 1 - track.pan), piece.loops);
    AddToTrack(wave.right, sound.right, start, gain * std::min(1.0f, 1 + track.pan), piece.loops);
  }
}

StereoWave PlayTrack(const MusicPiece& piece, size_t index)
{
  const ScoreTrack& track = piece.tracks[index];
  SoundDice dice(SoundDice::GetSeed(piece.name) + static_cast<uint32_t>(index));
  StereoWave wave(GetSampleCount(piece));
  for (const ScoreNote& note : track.notes)
    PlayNote(wave, piece, track, note, dice);
  track.instrument->ApplyBox(wave);
  return wave;
}

// Mixes the tracks by measured loudness. With equal gains, held notes would drown the melody.
StereoWave MixTracks(const MusicPiece& piece)
{
  constexpr float kLeadingVoice = -20;  // LUFS
  std::vector<StereoWave> waves(piece.tracks.size());
  std::vector<float> gains(waves.size());
  ForEachInParallel(static_cast<int>(waves.size()), [&](int number) {
    const auto i = static_cast<size_t>(number);
    waves[i] = PlayTrack(piece, i);
    const float loudness = MeasureLoudness({&waves[i].left, &waves[i].right}, LoudnessSpan::Whole);
    gains[i] = FromDecibels(kLeadingVoice + piece.tracks[i].level - loudness);
  });
  StereoWave mix(GetSampleCount(piece));
  for (size_t i = 0; i < waves.size(); ++i)
  {
    MixInto(mix.left, waves[i].left, 0, gains[i]);
    MixInto(mix.right, waves[i].right, 0, gains[i]);
  }
  return mix;
}

Wave PrependOwnEnd(const Wave& wave, size_t count)
{
  Wave longer(wave.end() - static_cast<ptrdiff_t>(count), wave.end());
  longer.insert(longer.end(), wave.begin(), wave.end());
  return longer;
}

// Adds the echoes without the bass, which would make the hall muddy.
void AddEchoes(Wave& wave, const Wave& echoes, float gain)
{
  const size_t leadIn = echoes.size() - wave.size();
  SoundFilter filter(160, 0.6f);
  for (size_t i = 0; i < echoes.size(); ++i)
    if (const float echo = filter.Step(echoes[i]).high; i >= leadIn)
      wave[i - leadIn] += gain * echo;
}

// Adds the hall. When a loop begins, the echoes of its end can already be heard.
void AddHall(StereoWave& mix, const MusicPiece& piece)
{
  const size_t leadIn = piece.loops ? std::min(ToSamples(6), mix.GetLength()) : 0;
  const StereoWave echoes = Reverberate(PrependOwnEnd(mix.left, leadIn), PrependOwnEnd(mix.right, leadIn),
                                        *FindRoom("music"), 0, piece.loops ? ToSeconds(mix.GetLength()) : 0);
  AddEchoes(mix.left, echoes.left, 2 * FromDecibels(piece.reverbLevel));
  AddEchoes(mix.right, echoes.right, 2 * FromDecibels(piece.reverbLevel));
}
}

StereoWave PerformPiece(const MusicPiece& piece)
{
  StereoWave mix = MixTracks(piece);
  AddHall(mix, piece);
  if (!piece.loops)
    TrimSilence({&mix.left, &mix.right});
  SetLoudness({&mix.left, &mix.right}, piece.loudness, piece.loops ? LoudnessSpan::Whole : LoudnessSpan::LoudestMoment);
  return mix;
}
