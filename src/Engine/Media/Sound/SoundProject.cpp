/*
 * Reads the XML event file into a project of events and environments and answers lookups in it.
 * Load treats the root element as the outermost folder and ReadFolder descends from there, handing
 * its path and settings down to nested folders and events. ProjectElement wraps each XML element
 * and checks attributes against a range or word list; a rejected value causes a warning with its
 * line, and reading goes on. Values therefore come from the nearest element that sets them
 * properly, or else from the defaults of the structures.
 */
#include "Engine/Media/Sound/SoundProject.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"

#include <algorithm>
#include <charconv>

// Interpolates linearly between neighbouring points and holds the first and last y outside them. A
// curve without points gives 1, which changes nothing when used as a factor.
float VSoundCurve::GetValue(float x) const
{
  if (points.empty())
    return 1.0f;
  // Finds the first point beyond x. Several points may share an x and form a step: with 0:1 5:1
  // 5:0, an x just below 5 gives 1, while 5 itself skips both points and gives 0.
  const auto next = std::ranges::upper_bound(points, x, {}, &hkvVec2::x);
  if (next == points.begin() || next == points.end())
    return next == points.begin() ? points.front().y : points.back().y;
  const hkvVec2 previous = next[-1];
  // The points 0:1 and 10:0.5 give 0.8 for x = 4. The divisor is above 0, because the previous
  // point lies at or before x and the next one behind it.
  return std::lerp(previous.y, next->y, (x - previous.x) / (next->x - previous.x));
}

// Ignores letter case and returns the index in the parameter list, or -1 if the name is unknown.
int VSoundEventDefinition::FindParameter(std::string_view name) const
{
  const auto found = std::ranges::find_if(parameters, [&](const auto& entry) { return entry.name.EqualsI(name); });
  return found == parameters.end() ? -1 : static_cast<int>(found - parameters.begin());
}

// Changes only the separators; letter case stays as it was given.
VString NormalizeEventPath(std::string_view path)
{
  std::string text(path);
  std::ranges::replace(text, '\\', '/');
  return text;
}

namespace
{
constexpr float kLargestNumber = 1e6f;
constexpr float kLargestFactor = 4.0f;  // limit for volume and pitch
constexpr float kLowestPitch = 0.1f;

// Removes the first word from the text and returns it, or an empty word at the end.
std::string_view TakeWord(std::string_view& text)
{
  // If only spaces are left, the search finds nothing and the minimum removes the whole rest,
  // which leaves an empty word. Tabs don't separate words.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const std::string_view word = text.substr(0, text.find(' '));
  text.remove_prefix(word.size());
  return word;
}

// Accepts the text only if all of it is one number in the range, so "12x", an empty text and a
// leading space fail. The value changes only on success.
template <typename Number>
bool ParseNumber(std::string_view text, Number min, Number max, Number& value)
{
  Number parsed = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), parsed);
  // The range test is negated as a whole so that NaN, for which both comparisons are false, is
  // rejected too.
  if (error != std::errc() || end != text.data() + text.size() || !(parsed >= min && parsed <= max))
    return false;
  value = parsed;
  return true;
}

// Reads a curve from "x:y x:y ...".
bool ParseSoundCurve(std::string_view text, float minY, float maxY, VSoundCurve& curve)
{
  // Points are gathered separately, so a bad word returns before the caller's curve is touched.
  std::vector<hkvVec2> points;
  for (std::string_view word = TakeWord(text); !word.empty(); word = TakeWord(text))
  {
    const size_t colon = word.find(':');
    hkvVec2 point;
    // The previous x is the lower limit for the next, which keeps the points sorted as GetValue's
    // search requires. "0:1 5:0 3:1" fails at the third point, while an equal x is allowed.
    const float minX = points.empty() ? -kLargestNumber : points.back().x;
    if (colon == word.npos || !ParseNumber(word.substr(0, colon), minX, kLargestNumber, point.x) ||
        !ParseNumber(word.substr(colon + 1), minY, maxY, point.y))
      return false;
    points.push_back(point);
  }
  curve.points = std::move(points);
  return !curve.points.empty();
}

// An element of the event file. If an attribute is missing or bad, reading it leaves the variable as it is.
class ProjectElement
{
public:
  ProjectElement(const VString& fileName, const TiXmlElement& element) : m_FileName(fileName), m_Element(element) {}

  bool Is(std::string_view name) const { return name == m_Element.Value(); }
  int GetLine() const { return m_Element.Row(); }
  VString GetText(const char* attribute) const { return m_Element.Attribute(attribute); }

  void Warn(const VString& text) const
  {
    VisError_cl::Warning("VSoundManager::LoadProject: %s:%d: %s", m_FileName.AsChar(), GetLine(), text.AsChar());
  }
  void WarnAboutName() const { Warn(FormatString("<%s> does not belong here and is skipped", m_Element.Value())); }

  // The Read functions end up here. A missing attribute is skipped silently, while one that the
  // parser refuses causes a warning; the parser itself must leave its target usable in that case.
  template <typename Parser>
  void Parse(const char* attribute, const VString& expected, Parser parse) const
  {
    const char* text = m_Element.Attribute(attribute);
    if (text && !parse(std::string_view(text)))
      Warn(FormatString("%s=\"%s\" is not %s and is ignored", attribute, text, expected.AsChar()));
  }

  template <typename Number>
  void Read(const char* attribute, Number min, Number max, Number& value) const
  {
    // Parse would skip a missing attribute as well; testing it here avoids formatting the range
    // text for nothing.
    if (m_Element.Attribute(attribute))
      Parse(attribute, FormatString("a number from %g to %g", static_cast<double>(min), static_cast<double>(max)),
            [&](std::string_view text) { return ParseNumber(text, min, max, value); });
  }

  void Read(const char* attribute, float minY, float maxY, VSoundCurve& curve) const
  {
    Parse(attribute, "a curve \"x:y x:y\" with ascending x and y in range",
          [&](std::string_view text) { return ParseSoundCurve(text, minY, maxY, curve); });
  }

  // Compares without regard to letter case and takes the first choice that matches.
  template <typename Value>
  void Read(const char* attribute, std::initializer_list<std::pair<const char*, Value>> choices, Value& value) const
  {
    Parse(attribute, "a known word", [&](std::string_view text) {
      const auto found =
          std::ranges::find_if(choices, [&](auto& choice) { return !CompareNoCase(choice.first, text); });
      if (found != choices.end())
        value = found->second;
      return found != choices.end();
    });
  }

  void Read(const char* attribute, bool& value) const
  {
    Read(attribute, {{"true", true}, {"false", false}, {"1", true}, {"0", false}}, value);
  }

  template <typename Function>
  void ForEachChild(Function function) const
  {
    for (const TiXmlElement* child = m_Element.FirstChildElement(); child; child = child->NextSiblingElement())
      function(ProjectElement(m_FileName, *child));
  }

private:
  // Both members are references, so the file name and the XML document must outlive this object
  // and the children made from it.
  const VString& m_FileName;
  const TiXmlElement& m_Element;
};

// Attributes that are missing or out of range keep the defaults of the structure.
VSoundEnvironment ReadEnvironment(const ProjectElement& element)
{
  VSoundEnvironment environment;
  element.Read("decay", 0.1f, 20.0f, environment.decay);
  element.Read("gain", 0.0f, 1.0f, environment.gain);
  element.Read("lowpass", 0.0f, 1.0f, environment.lowpass);
  element.Read("echo", 0.0f, 3.0f, environment.echoGain);
  element.Read("echodelay", 0.0f, 0.3f, environment.echoDelay);
  element.Read("latedelay", 0.0f, 0.1f, environment.lateDelay);
  element.Read("diffusion", 0.0f, 1.0f, environment.diffusion);
  element.Read("highdecay", 0.1f, 2.0f, environment.highDecay);
  return environment;
}

// The settings arrive filled with inherited values, and only attributes that are present and valid
// replace them. Folders and events share this function, so they understand the same attributes.
void ReadSettings(const ProjectElement& element, VSoundEventSettings& settings)
{
  element.Read("category", {{"sfx", kSoundGroup_Sfx}, {"music", kSoundGroup_Music}, {"dialogue", kSoundGroup_Dialogue}},
               settings.group);
  element.Read("space", {{"auto", VSoundSpace::Auto}, {"2d", VSoundSpace::Flat}, {"3d", VSoundSpace::Spatial}},
               settings.space);
  element.Read("min", 0.0f, kLargestNumber, settings.minDistance);
  element.Read("max", 0.0f, kLargestNumber, settings.maxDistance);
  element.Read("volume", 0.0f, kLargestFactor, settings.volume);
  element.Read("pitch", kLowestPitch, kLargestFactor, settings.pitch);
  element.Read("voices", 1, 1024, settings.maxInstances);
  element.Read("priority", -1000, 1000, settings.priority);
  element.Read("pause", {{"game", false}, {"never", true}}, settings.neverPauses);
  element.Read("yields", settings.yields);
  element.Read("programmer", settings.isProgrammerSound);
}

// Reads the limits in an order that keeps min <= default <= max, whichever attributes are given.
VSoundParameterDefinition ReadParameter(const ProjectElement& element)
{
  VSoundParameterDefinition parameter;
  parameter.name = element.GetText("name");
  element.Read("min", -kLargestNumber, kLargestNumber, parameter.min);
  // Raises the preset maximum if the new minimum lies above it. A minimum of 500 without a "max"
  // attribute gives a maximum of at least 500.
  parameter.max = std::max(parameter.max, parameter.min);
  element.Read("max", parameter.min, kLargestNumber, parameter.max);
  // The preset default is moved into the final range first, because it stays if the attribute is
  // missing or bad.
  parameter.defaultValue = std::clamp(parameter.defaultValue, parameter.min, parameter.max);
  element.Read("default", parameter.min, parameter.max, parameter.defaultValue);
  element.Read("volume", 0.0f, kLargestFactor, parameter.volume);
  element.Read("pitch", kLowestPitch, kLargestFactor, parameter.pitch);
  element.Read("lowpass", 0.0f, 1.0f, parameter.lowpass);
  return parameter;
}

// Needs the complete parameter list of the event, because "when" and "by" are stored as indices
// into it.
VSoundDefinition ReadSound(const ProjectElement& element, const VSoundEventDefinition& event)
{
  VSoundDefinition sound;
  // Kept for warnings that arise only when the files are loaded.
  sound.line = element.GetLine();
  sound.file = element.GetText("file");
  element.Read("wave", {{"sine", VSoundWave::Sine}, {"noise", VSoundWave::Noise}, {"click", VSoundWave::Click}},
               sound.wave);
  element.Read("freq", 1.0f, 20000.0f, sound.frequency);
  element.Read("seconds", 0.001f, 10.0f, sound.seconds);
  element.Read("volume", 0.0f, kLargestFactor, sound.volume);
  element.Read("pitch", kLowestPitch, kLargestFactor, sound.pitch);
  element.Read("random", 0.0f, 0.9f, sound.random);
  // In "speed 10 20", TakeWord removes one word after the other from the text. The first number is
  // the lower limit for the second, so a reversed range such as "speed 20 10" is refused.
  element.Parse("when", "a parameter of the event and a range", [&](std::string_view text) {
    const int parameter = event.FindParameter(TakeWord(text));
    // The index is stored only after both numbers are read. An unknown parameter gives -1, which
    // the return value reports as an error.
    if (ParseNumber(TakeWord(text), -kLargestNumber, kLargestNumber, sound.whenMin) &&
        ParseNumber(TakeWord(text), sound.whenMin, kLargestNumber, sound.whenMax))
      sound.whenParameter = parameter;
    return sound.whenParameter >= 0;
  });
  // The first word names the parameter and the rest is the curve, as in "speed 0:0 100:1".
  element.Parse("by", "a parameter of the event and a curve", [&](std::string_view text) {
    const int parameter = event.FindParameter(TakeWord(text));
    if (ParseSoundCurve(text, 0.0f, kLargestFactor, sound.byCurve))
      sound.byParameter = parameter;
    return sound.byParameter >= 0;
  });
  return sound;
}

VSoundStageDefinition ReadStage(const ProjectElement& element, const VSoundEventDefinition& event)
{
  VSoundStageDefinition stage;
  element.Read("hold", stage.hold);
  // Counts the hold stages read before this one. Testing for equality is enough, because further
  // ones are turned into plain stages and the count can't pass the limit.
  if (stage.hold &&
      std::ranges::count(event.stages, true, &VSoundStageDefinition::hold) == VSoundProject::kMaxHoldStages)
  {
    element.Warn(FormatString("more than %d hold stages; this one plays once", VSoundProject::kMaxHoldStages));
    stage.hold = false;
  }
  element.Read("fade", 0.0f, 60.0f, stage.fade);
  element.Read("pick", {{"all", VSoundPick::All}, {"random", VSoundPick::Random}, {"next", VSoundPick::Next}},
               stage.pick);
  element.ForEachChild([&](const ProjectElement& child) {
    if (child.Is("sound"))
      stage.sounds.push_back(ReadSound(child, event));
    else
      child.WarnAboutName();
  });
  return stage;
}

// Puts a slash only between two non-empty parts: "ui" and "click" give "ui/click", while an empty
// folder leaves "click" without a leading slash.
VString JoinEventPath(const VString& folder, const VString& name)
{
  return NormalizeEventPath(folder.IsEmpty() || name.IsEmpty() ? folder + name : folder + "/" + name);
}

// Adds one event to the project. Of several events with the same path the first one stays, and the
// later ones are skipped with a warning.
void ReadEvent(const ProjectElement& element, const VString& folder, const VSoundEventSettings& inherited,
               VSoundProject& project)
{
  const VString name = element.GetText("name");
  // The inherited settings are copied first, so the attributes read below override them for this
  // event alone.
  VSoundEventDefinition event{inherited, JoinEventPath(folder, name), {}, {}};
  if (name.IsEmpty() || project.events.contains(event.path))
    return element.Warn(FormatString("the event name \"%s\" is empty or taken; the event is skipped", name.AsChar()));

  ReadSettings(element, event);
  // Inherited distances are checked too, so an event that sets only min can end up here: a min of
  // 50 with an inherited max of 20 gives 51.
  if (event.maxDistance <= event.minDistance)
  {
    element.Warn(FormatString("max=\"%g\" is not above min; the sound ends right behind min", event.maxDistance));
    event.maxDistance = event.minDistance + 1.0f;
  }
  element.ForEachChild([&](const ProjectElement& child) {  // parameters come first, because stages refer to them
    if (child.Is("param"))
      event.parameters.push_back(ReadParameter(child));
  });
  // Unknown elements are reported in this second pass only, so they cause one warning and not two.
  element.ForEachChild([&](const ProjectElement& child) {
    if (child.Is("stage"))
      event.stages.push_back(ReadStage(child, event));
    else if (!child.Is("param"))
      child.WarnAboutName();
  });
  if (event.stages.empty() || event.isProgrammerSound)
    event.stages = {{.sounds = {VSoundDefinition()}}};  // plays a soft click, or is replaced by the caller's file
  project.events.emplace(event.path, event);
}

// Takes the settings by value, so changes reach the folder's own children but not its siblings or
// its parent.
void ReadFolder(const ProjectElement& element, const VString& parent, VSoundEventSettings settings,
                VSoundProject& project)
{
  const VString path = JoinEventPath(parent, element.GetText("path"));
  // The folder's attributes must be read before its children, which inherit the result.
  ReadSettings(element, settings);
  // Children are handled in file order. A later environment of the same name replaces the earlier
  // one, unlike an event.
  element.ForEachChild([&](const ProjectElement& child) {
    if (child.Is("folder"))
      ReadFolder(child, path, settings, project);
    else if (child.Is("event"))
      ReadEvent(child, path, settings, project);
    else if (child.Is("environment"))
      project.environments[child.GetText("name")] = ReadEnvironment(child);
    else
      child.WarnAboutName();
  });
}
}

// Empties the project before reading, so after a failure the old events are gone and lookups find
// nothing.
bool VSoundProject::Load(const char* name)
{
  *this = {.fileName = name, .events = {}, .environments = {}};
  TiXmlDocument document;
  const bool isRead = LoadXml(document, name);
  // A file that can't be read and one with a different root element both end in a null root, and
  // the warning tells them apart.
  const TiXmlElement* root = isRead ? document.FirstChildElement("soundproject") : nullptr;
  if (!root)
  {
    VisError_cl::Warning("VSoundManager::LoadProject: %s:%d: %s; there will be no sound", name, document.ErrorRow(),
                         isRead ? "no <soundproject>" : document.ErrorDesc());
    return false;
  }
  // The root element's own attributes act as the initial settings for the whole project.
  ReadFolder({fileName, *root}, "", {}, *this);
  return true;
}

// The result points into the project, so it becomes invalid with the next Load.
const VSoundEventDefinition* VSoundProject::FindEvent(std::string_view path) const
{
  const auto found = events.find(NormalizeEventPath(path));
  return found == events.end() ? nullptr : &found->second;
}
