#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

#include <span>

struct PlayedNote
{
  float frequency;  // Hz
  float strength;   // 0..1
  float seconds;    // for which it is held
};

// A resonance of an instrument's wooden box. It stays where it is, so vibrato colours the tone.
struct BoxResonance
{
  float frequency;
  float quality;
  float decibels;
};

struct Instrument
{
  std::string_view name;
  StereoWave (*play)(const PlayedNote& note, SoundDice& dice);
  std::span<const BoxResonance> box = {};

  void ApplyBox(StereoWave& track) const;  // to all of its notes at once
};

const Instrument* FindInstrument(std::string_view name);  // or null
