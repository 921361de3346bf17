#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

struct ReverbRoom
{
  std::string_view name;
  float size;        // metres
  float decay;       // seconds to -60 dB
  float brightness;  // Hz; higher frequencies are damped
  float earlyShare;  // share of the first echoes
};

const ReverbRoom* FindRoom(std::string_view name);  // null if there is none

// Returns the echoes without the input. They are longer than the input by the tail. For a loop, give its length, so
// that the modulation repeats.
StereoWave Reverberate(const Wave& left, const Wave& right, const ReverbRoom& room, float tailSeconds,
                       float loopSeconds = 0);
