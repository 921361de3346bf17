#pragma once

#include "Tools/Sounds/SourceLine.h"
#include "Tools/Sounds/Synthesis/Wave.h"

// The values of a recipe line for one variant of its sound. "3~5" gives a new random value for each variant, so the
// sound depends on the order in which the values are read.
class LayerValues : public LineValues
{
public:
  // A value such as "800>200", which changes over the length of the layer.
  struct Glide
  {
    float from;
    float to;

    float GetValue(float share) const { return from * std::pow(to / from, share); }
  };

  LayerValues(const SourceLine& line, SoundDice& dice) : LineValues(line), m_Dice(dice) {}

  SoundDice& GetDice() const { return m_Dice; }
  float Get(std::string_view key, float defaultValue);
  float GetPositive(std::string_view key, float defaultValue);  // fails for 0 and negative values
  Glide GetGlide(std::string_view key, float defaultValue);     // fails if one of the values is not positive
  Envelope GetEnvelope(Envelope defaults);                      // reads "a", "h" and "d"

private:
  float Roll(std::string_view text);
  float RequirePositive(std::string_view key, float value) const;

  SoundDice& m_Dice;
};

// A source makes a new layer; an effect changes all layers so far. The functions return null for an unknown kind of
// line.
using LayerSource = Wave (*)(LayerValues& values);
using LayerEffect = void (*)(Wave& wave, LayerValues& values);
LayerSource FindLayerSource(std::string_view kind);
LayerEffect FindLayerEffect(std::string_view kind);
