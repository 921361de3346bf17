/*
 * Turns the event lines of the recipe book into XML text. An environment line becomes one element
 * with attributes; any other line goes through EventWriter, which splits its path into folder and
 * event, its tail into stages and each word into sounds. Folders, environments and parameters are
 * looked up before they are added, so lines that name the same one share its element. The checks
 * rely on line.Fail not returning.
 */
#include "Tools/Sounds/Effects/EventFile.h"

#include <tinyxml.h>

namespace
{
TiXmlElement& AddElement(TiXmlElement& parent, const char* name)
{
  // The parent owns the new element, so the reference is valid only as long as the parent keeps
  // it.
  return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}

// Returns the child with this name whose attribute has the value. Adds a new one if there is none.
TiXmlElement& FindOrAddElement(TiXmlElement& parent, const char* name, const char* attribute, const std::string& value)
{
  for (TiXmlElement* child = parent.FirstChildElement(name); child; child = child->NextSiblingElement(name))
    if (value == child->Attribute(attribute))
      return *child;
  TiXmlElement& child = AddElement(parent, name);
  child.SetAttribute(attribute, value.c_str());
  return child;
}

// Sets an attribute that may contain blanks. Values in a recipe line can't, so they use "," and "=" instead.
void SetListAttribute(TiXmlElement& element, std::string_view name, std::string value)
{
  std::ranges::replace_if(
      value, [](char character) { return character == ',' || character == '='; }, ' ');
  element.SetAttribute(std::string(name).c_str(), value.c_str());
}

void SetAttributes(TiXmlElement& element, const SourceLine& line)
{
  for (size_t i = 1; i < line.words.size(); ++i)
  {
    const std::string& word = line.words[i];
    if (word != "2d" && word != "never")
      line.Fail("unknown word \"" + word + '"');
    element.SetAttribute(word == "2d" ? "space" : "pause", word.c_str());
  }
  // A key without a dot is an attribute of the element itself. "speed.volume" instead sets
  // "volume" on the child "param" named "speed", which further curves of that parameter share.
  for (const auto& [key, value] : line.values)
    if (const auto [parameter, curve] = SplitAt(key, '.'); curve.empty())
      SetListAttribute(element, key, value);
    else
      SetListAttribute(FindOrAddElement(element, "param", "name", std::string(parameter)), curve, value);
}

class EventWriter
{
public:
  EventWriter(const RecipeBook& book, const std::vector<MusicPiece>& pieces) : m_Book(book), m_Pieces(pieces) {}

  void AddEvent(TiXmlElement& root, const SourceLine& line) const
  {
    const std::string& path = line.GetName();
    const size_t slash = path.rfind('/');
    if (slash == path.npos)
      line.Fail("an event needs a folder");
    // Splits at the last slash: "forest/birds/owl" becomes the event "owl" in one folder with the
    // path "forest/birds", not in nested folders.
    TiXmlElement& event = AddElement(FindOrAddElement(root, "folder", "path", path.substr(0, slash)), "event");
    event.SetAttribute("name", path.substr(slash + 1).c_str());
    SetAttributes(event, line);
    for (auto first = line.tail.begin(); first != line.tail.end();)
    {
      const auto end = std::find(first, line.tail.end(), "|");
      AddStage(event, line, {first, end});
      // Steps over the "|" but never beyond the end, so a "|" at the end adds no empty stage.
      first = end + (end != line.tail.end());
    }
  }

private:
  void AddStage(TiXmlElement& event, const SourceLine& line, std::vector<std::string> words) const
  {
    TiXmlElement stage("stage");
    if (std::erase(words, "hold") > 0)
      stage.SetAttribute("hold", "true");
    const bool playsTogether = std::erase(words, "together") > 0;
    for (const std::string& word : words)
      AddSounds(event, stage, line, word);
    // Counts sounds, not words: a single effect with three variants is also picked at random,
    // while a lone sound needs no choice.
    if (!playsTogether && stage.FirstChild() != stage.LastChild())
      stage.SetAttribute("pick", "random");
    // This inserts a copy, so the stage must be complete by now. Parameters that its sounds added
    // to the event stand before it.
    event.InsertEndChild(stage);
  }

  // Adds an element for each variant of a sound. The word is "name", "name@parameter=from,to" or
  // "name~parameter=x:y,x:y".
  void AddSounds(TiXmlElement& event, TiXmlElement& stage, const SourceLine& line, const std::string& word) const
  {
    // Without a sign this is npos, and the substr below takes the whole word as the name.
    const size_t sign = word.find_first_of("@~");
    const std::vector<std::string> files = GetFiles(line, word.substr(0, sign));
    for (const std::string& file : files)
    {
      TiXmlElement& sound = AddElement(stage, "sound");
      sound.SetAttribute("file", file.c_str());
      if (files.size() > 1)
        sound.SetAttribute("random", "0.03");
      if (sign == word.npos)
        continue;
      const std::string condition = word.substr(sign + 1);
      SetListAttribute(sound, word[sign] == '@' ? "when" : "by", condition);
      // "speed=0,500" declares the parameter "speed" once for the event, however many sounds
      // depend on it.
      FindOrAddElement(event, "param", "name", std::string(SplitAt(condition, '=').first));
    }
  }

  std::vector<std::string> GetFiles(const SourceLine& line, const std::string& name) const
  {
    // Music is searched first, so a piece hides an effect of the same name.
    if (const auto piece = std::ranges::find(m_Pieces, name, &MusicPiece::name); piece != m_Pieces.end())
      return {piece->GetFile()};
    const SoundRecipe* recipe = m_Book.FindRecipe(name);
    // Parts and cries are recipes too, but an event can't play them directly.
    if (!recipe || recipe->isPart || recipe->IsCry())
      line.Fail('"' + name + "\" is neither an effect nor a piece of music");
    std::vector<std::string> files;
    for (int variant = 0; variant < recipe->variantCount; ++variant)
      files.push_back(recipe->GetEffectFile(variant));
    return files;
  }

  const RecipeBook& m_Book;
  const std::vector<MusicPiece>& m_Pieces;
};
}

std::string MakeEventFile(const RecipeBook& book, const std::vector<MusicPiece>& pieces)
{
  TiXmlElement root("soundproject");
  root.InsertEndChild(TiXmlComment(" Made by VaelSounds from data/sounds/sounds.txt "));
  for (const SourceLine& line : book.GetEventLines())
    if (line.kind == "environment")
      SetAttributes(FindOrAddElement(root, "environment", "name", line.GetName()), line);
    else
      EventWriter(book, pieces).AddEvent(root, line);

  TiXmlPrinter printer;
  // Only the root element is printed, without a document around it, so the text has no XML
  // declaration.
  printer.SetIndent("  ");
  root.Accept(&printer);
  return printer.CStr();
}
