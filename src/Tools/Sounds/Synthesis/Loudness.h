#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

enum class LoudnessSpan
{
  LoudestMoment,  // the loudest 0.4 s
  Whole           // the mean without the quiet passages
};

// Returns the loudness in LUFS, as defined by ITU-R BS.1770.
float MeasureLoudness(const std::vector<const Wave*>& channels, LoudnessSpan span);

// Scales a sound to the loudness. Peaks are compressed so that they stay below -1.5 dB.
void SetLoudness(const std::vector<Wave*>& channels, float lufs, LoudnessSpan span);

// Removes the inaudible end, and fades out the last 20 ms.
void TrimSilence(const std::vector<Wave*>& channels);
