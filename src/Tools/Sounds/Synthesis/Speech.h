#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

#include <string>

struct Speaker
{
  std::string_view name;
  float pitch;         // Hz
  float throatLength;  // 1 for a grown man
  float breathiness;   // share of air
  float roughness;     // jitter of the periods
};

const Speaker* FindSpeaker(std::string_view name);  // null if there is none
// Finds the speaker in "quip_noise_mguard1_v1"; null if there is none.
const Speaker* FindSpeakerInId(std::string_view textId);

// Makes the sound of a voice without words from pulses of breath and five moving resonances. The effort goes from 0
// (murmur) to 1 (scream). The sounds are:
//   a e i o u  as in father, bed, see, more, moon     @  murmured vowel     m n  closed mouth     h  breath
//   '  stop     .  pause     ^ v  raise and lower the melody by three semitones     capitals carry the accent
Wave Speak(const Speaker& speaker, std::string_view sounds, float effort, float pitch, SoundDice& dice);

// Turns the syllables and punctuation of a sentence into sounds for Speak. They have about the length and melody of the
// sentence.
std::string Mutter(std::string_view sentence);
