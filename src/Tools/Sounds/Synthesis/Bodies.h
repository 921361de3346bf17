#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

// An object that rings when it is struck, as a set of decaying modes.
struct ResonantBody
{
  std::string_view name;
  float frequency;                 // Hz; frequency of the ratio 1
  float loss;                      // loss factor of the material, which makes high modes die first
  float longestDecay;              // seconds to -60 dB; limit given by the way the object is fixed
  float tilt;                      // dB from mode to mode
  float variation;                 // 1 if every impact differs, 0 for a tuned instrument
  std::vector<float> ratios;       // ratios of the modes' frequencies
  std::vector<float> levels = {};  // dB for each mode, on top of the tilt

  float GetDecayTime(float modeFrequency) const;  // seconds to -60 dB
};

const ResonantBody* FindBody(std::string_view name);  // null if there is none

// Returns the force of an impact. Soft objects stay in contact longer, and so excite fewer high modes.
Wave MakeBlow(float milliseconds);

// Returns the sound of a body that a force acts on. Pitch and decay scale are factors.
Wave RingBody(const ResonantBody& body, const Wave& force, float pitch, float decayScale, SoundDice& dice);
