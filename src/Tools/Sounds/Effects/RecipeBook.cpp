/*
 * Turns the lines of a recipe file into recipes, words, speakers and event lines, and renders a
 * recipe to a wave on request. AddBlock sorts each block by its first line; ExpandWords sends a
 * block with a placeholder back to AddBlock once for each word, so words must stand above the
 * blocks that use them. Names in "use" and "add" are looked up only during Render, so a recipe may
 * stand below its users. One SoundDice runs through a whole rendering, nested recipes included.
 */
#include "Tools/Sounds/Effects/RecipeBook.h"

#include "Tools/Sounds/Effects/Layers.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "Tools/Sounds/Synthesis/Speech.h"

#include <functional>

namespace
{
std::string ReplaceWord(std::string text, const std::string& placeholder, const std::string& word)
{
  for (size_t at = 0; (at = text.find(placeholder, at)) != text.npos; at += word.size())
    text.replace(at, placeholder.size(), word);
  return text;
}

// Adds a layer. It is normalised first, so that "g" is its level in the sound, whatever its source is.
void AddLayer(Wave& wave, const Wave& layer, LayerValues& values)
{
  const float start = values.Get("at", 0);
  // A layer with a peak of 0.25 and a "g" of -6 gets the gain 0.5 / 0.25 = 2, so its peak becomes
  // about 0.5.
  MixInto(wave, layer, ToSamples(start), FromDecibels(values.Get("g", 0)) / GetPeak(layer));
}

// Removes low frequencies, which only strain small loudspeakers. A loop is filtered twice, so that its end fits to its
// beginning.
void RemoveRumble(Wave& wave, bool loops)
{
  SoundFilter filter(35, 0.7f);
  if (loops)
    for (const float sample : wave)
      filter.Step(sample);
  for (float& sample : wave)
    sample = filter.Step(sample).high;
}
}

std::string SoundRecipe::GetVariantName(int variant) const
{
  return variantCount > 1 ? name + std::to_string(variant + 1) : name;
}

// Reading

RecipeBook::RecipeBook(const std::string& path)
{
  const std::vector<SourceLine> lines = SourceLine::ReadFile(path, '#');
  for (auto first = lines.begin(); first != lines.end();)
  {
    const auto end = std::find_if_not(first + 1, lines.end(), std::mem_fn(&SourceLine::isIndented));
    AddBlock({first, end});
    first = end;
  }
}

void RecipeBook::AddBlock(const Block& block)
{
  const SourceLine& head = block[0];
  if (head.kind == "words")
  {
    const std::string& placeholder = head.GetName();
    m_Words[placeholder].assign(head.words.begin() + 1, head.words.end());
    // Removing the placeholder must shorten the line by exactly one placeholder, its own
    // declaration. If a word contained it too, each expanded block would match again and AddBlock
    // would never end.
    if (ReplaceWord(head.text, placeholder, "").size() + placeholder.size() != head.text.size())
      head.Fail("a word must not contain its placeholder");
  }
  else if (ExpandWords(block))
    return;
  else if (head.kind == "speaker")
    AddSpeaker(head);
  else if (head.kind == "event" || head.kind == "environment")
    m_EventLines.push_back(head);
  else if (head.kind == "sound" || head.kind == "part")
    AddRecipe(block);
  else
    head.Fail("unknown kind of block \"" + head.kind + '"');
}

// Adds the block once for each word of a placeholder in its first line. Returns false if there is no placeholder.
bool RecipeBook::ExpandWords(const Block& block)
{
  for (const auto& [placeholder, words] : m_Words)
  {
    if (block[0].text.find(placeholder) == std::string::npos)
      continue;
    for (const std::string& word : words)
    {
      Block expanded;
      // Each line keeps its location, so errors point to the line in the file. Only the first line
      // decides about expansion, but the indented lines are replaced as well.
      for (const SourceLine& line : block)
        expanded.emplace_back(line.location, ReplaceWord(line.text, placeholder, word));
      AddBlock(expanded);
    }
    return true;
  }
  return false;
}

void RecipeBook::AddSpeaker(const SourceLine& line)
{
  const Speaker* speaker = line.words.size() == 2 ? FindSpeaker(line.words[1]) : nullptr;
  // A stored entry thus has a speaker, which GetSpeaker relies on when it dereferences the
  // pointer.
  if (!speaker)
    line.Fail("\"speaker\" needs the beginning of a text id and a known voice");
  LineValues values(line);
  m_SpokenLines[line.words[0]] = {speaker, values.GetNumber("rest", 0)};
  values.FailOnUnread();
}

void RecipeBook::AddRecipe(const Block& block)
{
  const SourceLine& head = block[0];
  if (FindRecipe(head.GetName()))
    head.Fail("there is a \"" + head.GetName() + "\" already");
  LineValues values(head);
  m_Recipes.push_back({head.GetName(),
                       head.kind == "part",
                       static_cast<int>(values.GetNumber("n", 1)),
                       values.GetNumber("lufs", -30),
                       {block.begin() + 1, block.end()}});
  values.FailOnUnread();
}

const SoundRecipe* RecipeBook::FindRecipe(std::string_view name) const
{
  const auto found = std::ranges::find(m_Recipes, name, &SoundRecipe::name);
  return found == m_Recipes.end() ? nullptr : &*found;
}

// Returns the entry with the longest beginning, or null.
const RecipeBook::SpokenLines* RecipeBook::FindSpokenLines(std::string_view textId) const
{
  // The map is sorted, and a longer text comes after its own beginning. Searching backwards for
  // "king_angry_2" therefore meets "king_angry" before "king".
  const auto found = std::find_if(m_SpokenLines.rbegin(), m_SpokenLines.rend(),
                                  [&](const auto& entry) { return textId.starts_with(entry.first); });
  return found == m_SpokenLines.rend() ? nullptr : &found->second;
}

const Speaker& RecipeBook::GetSpeaker(std::string_view textId) const
{
  if (const Speaker* speaker = FindSpeakerInId(textId))
    return *speaker;
  const SpokenLines* lines = FindSpokenLines(textId);
  return lines ? *lines->speaker : *FindSpeaker("male");
}

float RecipeBook::GetRest(std::string_view textId) const
{
  const SpokenLines* lines = FindSpokenLines(textId);
  return lines ? lines->rest : 0;
}

// Rendering

Wave RecipeBook::Render(const SoundRecipe& recipe, int variant) const
{
  // The seed depends on the name and the variant alone, so changes to other recipes don't shift
  // this one's rolls, unless it uses them.
  SoundDice dice(SoundDice::GetSeed(recipe.name) + static_cast<uint32_t>(variant) * 7919);
  Wave wave;
  ApplyLines(recipe, wave, dice, 0);
  // The loudness comes last because filtering and trimming would change it. A loop isn't trimmed,
  // since its length and its seam must stay as they are.
  RemoveRumble(wave, recipe.Loops());
  if (!recipe.Loops())
    TrimSilence({&wave});
  SetLoudness({&wave}, recipe.loudness, LoudnessSpan::LoudestMoment);
  return wave;
}

const SoundRecipe& RecipeBook::GetUsedRecipe(const SourceLine& line, int depth) const
{
  constexpr int kDeepestUse = 16;
  const SoundRecipe* recipe = FindRecipe(line.GetName());
  if (!recipe)
    line.Fail("there is no \"" + line.GetName() + '"');
  // Render starts at depth 0, so 17 nested uses pass and the next one fails. This ends a recipe
  // that uses itself, directly or through others.
  if (depth > kDeepestUse)
    line.Fail('"' + line.GetName() + "\" uses itself");
  return *recipe;
}

void RecipeBook::ApplyLines(const SoundRecipe& recipe, Wave& wave, SoundDice& dice, int depth) const
{
  for (const SourceLine& line : recipe.lines)
  {
    LayerValues values(line, dice);
    // "use" works on the caller's wave, so effects in the used recipe also change the caller's
    // earlier layers. "add" renders into an empty wave first and mixes the result as a single
    // layer with its own "at" and "g".
    if (line.kind == "use")
      ApplyLines(GetUsedRecipe(line, depth), wave, dice, depth + 1);
    else if (line.kind == "add")
    {
      Wave layer;
      ApplyLines(GetUsedRecipe(line, depth), layer, dice, depth + 1);
      AddLayer(wave, layer, values);
    }
    else if (const LayerSource source = FindLayerSource(line.kind))
      AddLayer(wave, source(values), values);
    else if (const LayerEffect effect = FindLayerEffect(line.kind))
      effect(wave, values);
    else
      line.Fail("unknown kind of line \"" + line.kind + '"');
    values.FailOnUnread();
  }
}
