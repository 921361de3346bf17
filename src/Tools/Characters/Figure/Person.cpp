/*
 * Turns the text that describes a character into a Person, line by line, and gives up at the first
 * error. The first word of a line selects an entry of a table, which decides what the rest of the
 * line may set. Errors travel upwards as strings, where an empty string means success, until
 * ParsePerson adds the file and the line number and warns. Numbers are written into the Person
 * before their range is checked, so the half-filled Person of a failed parse must not be used;
 * ParsePerson drops it.
 */
#include "Tools/Characters/Figure/Person.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <sstream>
#include <vector>

namespace
{
// A word that must be followed by a number. The pointer to member lets one shared table serve any
// Person. Both limits are inclusive.
struct Number
{
  std::string_view name;
  float Person::*value;
  float least;
  float greatest;
};

struct LineKind
{
  std::string_view keyword;
  Feature Person::*feature;  // null if the line has no colour
  std::vector<Number> numbers = {};
};

// Later calls return the same vector, so ParseLine can compare iterators from separate calls. The
// limits apply to numbers in the text only; the defaults in Person are not checked against them.
// 'name' and 'proxy' are absent because ParseLine reads their text values itself.
const std::vector<LineKind>& GetLineKinds()
{
  using P = Person;
  static const std::vector<LineKind> kKinds = {
      {"textures", nullptr, {{"head", &P::headTextureSize, 128, 2048}, {"body", &P::bodyTextureSize, 128, 2048}}},
      {"capsule", nullptr, {{"width", &P::capsuleWidth, 20, 80}}},
      {"build",
       nullptr,
       {{"girth", &P::girth, 0.6f, 1.3f},
        {"shoulder", &P::shoulder, 0.7f, 1.3f},
        {"hip", &P::hip, 0.7f, 1.3f},
        {"waist", &P::waist, 0.6f, 1.3f},
        {"belly", &P::belly, 0, 4},
        {"bust", &P::bust, 0, 1.5f},
        {"claws", &P::claws, 0, 8}}},
      {"face",
       nullptr,
       {{"long", &P::faceLength, 0.7f, 1.3f},
        {"wide", &P::faceWidth, 0.7f, 1.3f},
        {"jaw", &P::jaw, 0.6f, 1.4f},
        {"chin", &P::chin, 0.6f, 1.4f},
        {"brow", &P::brow, 0.4f, 2},
        {"cheek", &P::cheek, 0.6f, 2},
        {"nose", &P::nose, 0.3f, 1.5f},
        {"nosewide", &P::noseWidth, 0.6f, 1.5f},
        {"lips", &P::lips, 0.4f, 1.5f},
        {"eyes", &P::eyeSize, 0.7f, 1.3f},
        {"ears", &P::earSize, 0.7f, 1.5f},
        {"pointed", &P::earPoint, 0, 9},
        {"age", &P::age, 0, 2},
        {"stubble", &P::stubble, 0, 1},
        {"moustache", &P::moustache, 0, 1.5f},
        {"soft", &P::softness, 0, 1},
        {"smile", &P::smile, -0.1f, 0.1f},
        {"lids", &P::lids, 0.2f, 0.8f},
        {"fangs", &P::fangs, 0, 1}}},
      {"skin", &P::skin},
      {"mouth", &P::mouth},
      {"eyes", &P::eyes},
      {"hair", &P::hair, {{"length", &P::hairLength, 0.3f, 1.5f}, {"knot", &P::knotHeight, 165, 182}}},
      {"shirt", &P::shirt, {{"sleeve", &P::sleeveEnd, 34, 70}}},
      {"vest", &P::vest},
      {"trousers", &P::trousers, {{"wide", &P::trouserWidth, 0.7f, 1.2f}, {"torn", &P::tornAt, 0, 70}}},
      {"shoes", &P::shoes, {{"boot", &P::bootHeight, 0, 44}}},
      {"jacket", &P::jacket, {{"hem", &P::jacketHem, 80, 102}, {"open", &P::jacketOpening, 110, 150}}},
      {"coat",
       &P::coat,
       {{"hem", &P::coatHem, 22, 70}, {"flare", &P::coatFlare, 0.8f, 1.2f}, {"collar", &P::collarHeight, 4, 14}}},
      {"lining", &P::lining},
      {"cape", &P::cape},
      {"apron", &P::apron, {{"hem", &P::apronHem, 40, 80}}},
      {"tie", &P::tie},
      {"cravat", &P::cravat},
      {"scarf", &P::scarf},
      {"belt", &P::belt},
      {"pouches", &P::pouches},
      {"gloves", &P::gloves},
      {"epaulettes", &P::epaulettes},
      {"badge", &P::badge},
      {"frogging", &P::frogging},
      {"key", &P::windingKey},
      {"plates", &P::plates},
      {"harness", &P::harness},
      {"cap", &P::cap},
      {"flatcap", &P::flatCap},
      {"pillbox", &P::pillbox},
      {"tophat", &P::topHat},
      {"helmet", &P::helmet},
      {"visor", &P::visor},
      {"plume", &P::plume},
      {"loupe", &P::loupe},
      {"bronze", &P::bronze}};
  return kKinds;
}

// Expects that the caller has checked the leading '#'. On failure the colour keeps its value.
bool ParseColor(std::string_view word, hkvVec3& color)
{
  unsigned int rgb = 0;
  const char* end = word.data() + word.size();
  // The conversion stops at the first character that is no hexadecimal digit, so it must reach the
  // end: '#12345g' is refused.
  if (word.size() != 7 || std::from_chars(word.data() + 1, end, rgb, 16).ptr != end)
    return false;
  // Shifts by 16, 8 and 0 bits pick red, green and blue, and the power makes them linear:
  // '#ff8000' gives 1, about 0.22 and 0.
  for (int i = 0; i < 3; ++i)
    color[i] = std::pow(static_cast<float>(rgb >> (16 - 8 * i) & 255) / 255, 2.2f);
  return true;
}

bool ParseHairStyle(std::string_view word, HairStyle& style)
{
  // The order must match HairStyle, because the index becomes the enumerator: 'crop' is at index
  // 3, which is HairStyle::Crop.
  constexpr std::string_view kNames[] = {"bald", "swept", "short", "crop", "bun"};
  const auto found = std::ranges::find(kNames, word);
  if (found != std::end(kNames))
    style = static_cast<HairStyle>(found - kNames);
  return found != std::end(kNames);
}

// Reads a word of a line. Returns the error, or "".
std::string ParseWord(const LineKind& kind, const std::string& word, std::istream& rest, Person& person)
{
  // On a line without a colour, such a word falls through and ends as an unknown word.
  if (kind.feature && word[0] == '#')
    return ParseColor(word, (person.*kind.feature).color) ? "" : "'" + word + "' is no colour";
  if (kind.feature == &Person::hair && ParseHairStyle(word, person.hairStyle))
    return "";
  const auto number = std::ranges::find(kind.numbers, word, &Number::name);
  if (number == kind.numbers.end())
    return "unknown word '" + word + "'";
  float& value = person.*number->value;
  // Takes the number from the stream that ParseLine loops over, so that loop goes on with the word
  // after it. 'sleeve 80' fails, because the limit is 70.
  if (rest >> value && value >= number->least && value <= number->greatest)
    return "";
  return FormatString("'%s' needs a number from %g to %g", word.c_str(), number->least, number->greatest).AsChar();
}

std::string ParseLine(const std::string& line, Person& person)
{
  std::istringstream words(line);
  std::string word;
  // A comment must start the line; further on, '//' is treated like any other word.
  if (!(words >> word) || word.starts_with("//"))
    return "";
  if (word == "name")
    return words >> person.name && person.name.starts_with("char_") ? "" : "the name must begin with 'char_'";
  if (word == "proxy")
    return words >> person.proxyName ? "" : "the proxy needs a name";

  const auto kind = std::ranges::find(GetLineKinds(), word, &LineKind::keyword);
  if (kind == GetLineKinds().end())
    return "unknown line '" + word + "'";
  // The keyword alone is enough: a line with just 'belt' adds a belt in the default colour of
  // Feature.
  if (kind->feature)
    (person.*kind->feature).isPresent = true;
  std::string fault;
  while (fault.empty() && words >> word)
    fault = ParseWord(*kind, word, words, person);
  // This also runs after lines of other kinds, but the defaults of 512 pass, so only 'textures'
  // can cause the fault. A size of 600 is within the limits and still refused.
  for (const float size : {person.headTextureSize, person.bodyTextureSize})
    if (fault.empty() && !std::has_single_bit(static_cast<unsigned int>(size)))
      fault = "the size of a texture must be a power of two";
  return fault;
}
}

std::optional<Person> ParsePerson(std::string_view text, const std::string& fileName)
{
  Person person;
  std::istringstream lines{std::string(text)};
  std::string line, fault;
  int lineNumber = 0;
  // The fault is tested before the next line is read, so lineNumber stays at the line that caused
  // it.
  while (fault.empty() && std::getline(lines, line))
  {
    ++lineNumber;
    fault = ParseLine(line, person);
  }
  // ParseLine accepts no name without its prefix, so an empty one means that no line has set it.
  // The warning then carries the number of the last line, or 0 for an empty text.
  if (fault.empty() && person.name.empty())
    fault = "the line 'name' is missing";
  if (fault.empty())
    return person;
  VisError_cl::Warning("ParsePerson: %s(%d): %s", fileName.c_str(), lineNumber, fault.c_str());
  return std::nullopt;
}
