#pragma once

#include "Tools/Sounds/SourceLine.h"
#include "Tools/Sounds/Synthesis/Wave.h"

struct Speaker;

struct SoundRecipe
{
  std::string name;
  bool isPart = false;  // other recipes use it, but the game doesn't
  int variantCount = 1;
  float loudness = -30;  // LUFS of the loudest 0.4 s
  std::vector<SourceLine> lines;

  bool Loops() const { return !lines.empty() && lines.back().kind == "loop"; }
  bool IsCry() const { return name.starts_with("quip_"); }  // the game finds cries by their text ids, like spoken lines
  std::string GetVariantName(int variant) const;
  std::string GetEffectFile(int variant) const { return "sfx/" + GetVariantName(variant) + ".wav"; }
};

// The recipe file. docs/sound.md explains its language. Every mistake in it throws a SoundSourceError.
class RecipeBook
{
public:
  explicit RecipeBook(const std::string& path);

  const std::vector<SoundRecipe>& GetRecipes() const { return m_Recipes; }
  const SoundRecipe* FindRecipe(std::string_view name) const;
  const std::vector<SourceLine>& GetEventLines() const { return m_EventLines; }  // lines of events and environments
  const Speaker& GetSpeaker(std::string_view textId) const;
  float GetRest(std::string_view textId) const;  // seconds for which the line's subtitle stays after its last word

  Wave Render(const SoundRecipe& recipe, int variant) const;  // the finished sound with its loudness

private:
  using Block = std::vector<SourceLine>;  // a line with the indented lines below it

  void AddBlock(const Block& block);
  bool ExpandWords(const Block& block);
  void AddSpeaker(const SourceLine& line);
  struct SpokenLines
  {
    const Speaker* speaker = nullptr;
    float rest = 0;
  };
  const SpokenLines* FindSpokenLines(std::string_view textId) const;
  void AddRecipe(const Block& block);
  void ApplyLines(const SoundRecipe& recipe, Wave& wave, SoundDice& dice, int depth) const;
  const SoundRecipe& GetUsedRecipe(const SourceLine& line, int depth) const;

  std::vector<SoundRecipe> m_Recipes;
  std::vector<SourceLine> m_EventLines;
  std::map<std::string, std::vector<std::string>> m_Words;  // indexed by placeholder
  std::map<std::string, SpokenLines> m_SpokenLines;         // indexed by the beginning of a text id
};
