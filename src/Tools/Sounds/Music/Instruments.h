#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

#include <span>

struct PlayedNote
{
  float frequency;  // Hz
  float strength;   // 0..1
  float seconds;    // length of the note
};

// A resonance of an instrument's wooden box. Its frequency is fixed, so vibrato changes the tone colour.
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

  void ApplyBox(StereoWave& track) const;  // applies the box to the sum of all notes
};

const Instrument* FindInstrument(std::string_view name);  // null if there is none
