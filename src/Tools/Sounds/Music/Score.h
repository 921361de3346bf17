#pragma once

#include "Tools/Sounds/Music/Instruments.h"

#include <string>

struct ScoreNote
{
  std::vector<int> keys;  // MIDI numbers; several for a chord
  float start;            // beats from the beginning of the piece
  float beats;
  bool hasAccent;
  bool opensBar;
  float level;  // dB, for a crescendo
};

struct ScoreTrack
{
  const Instrument* instrument;
  float level;  // dB; measured loudness relative to the leading voice
  float pan;    // from -1 (left) to 1 (right)
  std::vector<ScoreNote> notes;
};

struct MusicPiece
{
  static constexpr int kBeatsPerBar = 3;

  std::string name;
  int barCount;
  float loudness;  // LUFS
  float beatSeconds;
  float reverbLevel;  // dB
  bool loops;
  std::vector<ScoreTrack> tracks;

  std::string GetFile() const { return "music/" + name + ".ogg"; }
};

// Reads a score. docs/sound.md explains the notation. Every mistake throws a SoundSourceError.
std::vector<MusicPiece> ReadScore(const std::string& path);
