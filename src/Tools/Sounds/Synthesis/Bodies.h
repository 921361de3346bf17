#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

// A thing that rings when it is struck, as a set of decaying modes.
struct ResonantBody
{
  std::string_view name;
  float frequency;                 // Hz of the ratio 1
  float loss;                      // loss factor of the material, which makes high modes die first
  float longestDecay;              // seconds to -60 dB that its mounting allows
  float tilt;                      // dB from mode to mode
  float variation;                 // 1 when every blow differs, 0 for a tuned instrument
  std::vector<float> ratios;       // of the modes' frequencies
  std::vector<float> levels = {};  // dB for each mode, on top of the tilt

  float GetDecayTime(float modeFrequency) const;  // seconds to -60 dB
};

const ResonantBody* FindBody(std::string_view name);  // or null

// The force of a blow. Soft things stay in contact longer, and so excite fewer high modes.
Wave MakeBlow(float milliseconds);

// The sound of a body under a force. Pitch and decay scale are factors.
Wave RingBody(const ResonantBody& body, const Wave& force, float pitch, float decayScale, SoundDice& dice);
