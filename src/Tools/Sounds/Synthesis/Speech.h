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

const Speaker* FindSpeaker(std::string_view name);        // or null
const Speaker* FindSpeakerInId(std::string_view textId);  // "quip_noise_mguard1_v1"; or null

// A wordless voice: pulses of breath through five moving resonances. Effort goes from 0 (murmur) to 1 (scream).
//   a e i o u  as in father, bed, see, more, moon     @  murmured vowel     m n  closed mouth     h  breath
//   '  stop     .  pause     ^ v  raise and lower the melody by three semitones     capitals carry the accent
Wave Speak(const Speaker& speaker, std::string_view sounds, float effort, float pitch, SoundDice& dice);

// Turns the syllables and punctuation of a sentence into sounds for Speak, of about its length and melody.
std::string Mutter(std::string_view sentence);
