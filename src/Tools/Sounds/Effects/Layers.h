#pragma once

#include "Tools/Sounds/SourceLine.h"
#include "Tools/Sounds/Synthesis/Wave.h"

// The values of a recipe line for one variant of its sound. "3~5" is rolled anew for each variant, so the order in
// which values are asked for is part of the sound.
class LayerValues : public LineValues
{
public:
  // "800>200": from one value to another over the length of the layer.
  struct Glide
  {
    float from;
    float to;

    float GetValue(float share) const { return from * std::pow(to / from, share); }
  };

  LayerValues(const SourceLine& line, SoundDice& dice) : LineValues(line), m_Dice(dice) {}

  SoundDice& GetDice() const { return m_Dice; }
  float Get(std::string_view key, float defaultValue);
  float GetPositive(std::string_view key, float defaultValue);  // fails for 0 and less
  Glide GetGlide(std::string_view key, float defaultValue);     // of positive values
  Envelope GetEnvelope(Envelope defaults);                      // "a", "h" and "d"

private:
  float Roll(std::string_view text);
  float RequirePositive(std::string_view key, float value) const;

  SoundDice& m_Dice;
};

// A source makes a new layer; an effect changes all layers so far. Null for an unknown kind of line.
using LayerSource = Wave (*)(LayerValues& values);
using LayerEffect = void (*)(Wave& wave, LayerValues& values);
LayerSource FindLayerSource(std::string_view kind);
LayerEffect FindLayerEffect(std::string_view kind);
