/*
 * Loads named sets of sensor configurations and named modifications from two XML files into static
 * tables, and looks them up by name. A set can start as a copy of one defined earlier and replace
 * single configurations in it. A modification is independent of the sets and is applied to a
 * configuration that the caller passes in. Both loaders clear their table first and stop after the
 * element with an error, so what was read before it remains in the table. The lookups return
 * pointers into the tables, which become invalid with the next load or clear.
 */
#include "Game/AI/Senses/SensorConfig.h"

#include "Game/AI/DefinitionReader.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"

using AISensorConfigSet = AIMap<AIString, AISensorConfig>;

static AIMap<AIString, AISensorConfigSet> s_Sets;
static AIMap<AIString, AISensorModification> s_Modifications;

// Configurations

static AISensorConfig ParseSensorConfig(AIDefinitionReader& reader, const TiXmlElement& element)
{
  AISensorConfig config;
  config.name = reader.ReadAttribute(element, "name");
  config.Full360DegViewRadius = reader.ReadFloat(element, "Full360DegViewRadius");
  // An angle outside the range is corrected without an error: 200 becomes 179 and -5 becomes 0.
  config.AngleX = std::clamp(reader.ReadFloat(element, "AngleX"), 0.0f, 179.0f);
  config.AngleY = std::clamp(reader.ReadFloat(element, "AngleY"), 0.0f, 179.0f);
  config.Distance = reader.ReadFloat(element, "Distance");
  config.DistanceNear = reader.ReadFloat(element, "DistanceNear");
  config.MinAcquireTime = reader.ReadFloat(element, "MinAcquireTime");
  config.MaxAcquireTime = reader.ReadFloat(element, "MaxAcquireTime");
  config.HearDistanceFraction = reader.ReadFloat(element, "HearDistanceFraction");
  config.AwarenessCooldownDelay = reader.ReadFloat(element, "AwarenessCooldownDelay");
  config.AwarenessCooldownRate = reader.ReadFloat(element, "AwarenessCooldownRate");
  config.ExponentialFactor = reader.ReadFloat(element, "ExponentialFactor");
  // Looked up without the reader, so that the element may be absent.
  const char* canSeeThroughWalls = FindChildText(element, "CanSeeThroughWalls");
  ParseBool(canSeeThroughWalls ? canSeeThroughWalls : "", config.CanSeeThroughWalls);
  config.Pitch = WrapAngle360(reader.ReadFloat(element, "Pitch"));
  return config;
}

static void LoadSensorConfigSet(AIDefinitionReader& reader, const TiXmlElement& element)
{
  const VString name = reader.ReadAttribute(element, "name");
  if (s_Sets.contains(name.View()))
    reader.Fail(element, "duplicate <SensorConfigSet>: '%s'.", name.AsChar());
  const VString parent = reader.ReadAttribute(element, "inherit");
  AISensorConfigSet set;
  // Only sets already in the table can be parents, so a parent must stand earlier in the file and
  // a set cannot inherit from itself. The child gets its own copy, and an empty parent name means
  // that it starts empty.
  if (const auto found = s_Sets.find(parent.View()); found != s_Sets.end())
    set = found->second;
  else if (!parent.IsEmpty())
    reader.Fail(element, "<SensorConfigSet>: trying to inherit from unknown SensorConfigSet: '%s'.", parent.AsChar());

  // Kept apart from the set, which already holds the inherited names. If the parent has A and B,
  // defining B once replaces the inherited one, and defining it twice is an error.
  std::set<VString> ownNames;
  for (const TiXmlElement* child = element.FirstChildElement("SensorConfig"); child && reader.HasSucceeded();
       child = child->NextSiblingElement("SensorConfig"))
  {
    const AISensorConfig config = ParseSensorConfig(reader, *child);
    if (!ownNames.insert(config.name).second)
      reader.Fail(*child, "duplicate <SensorConfig> in sensor-config-set '%s': '%s'.", name.AsChar(),
                  config.name.AsChar());
    // Replaces a configuration of the same name that the set has inherited.
    set.insert_or_assign(AIString(config.name.View()), config);
  }
  // A set that failed halfway is not stored.
  if (reader.HasSucceeded())
    s_Sets.emplace(name.View(), std::move(set));
}

bool AISensorConfigSets::LoadFromFile(VString& errorText)
{
  Clear();
  AIDefinitionReader reader(errorText);
  for (const TiXmlElement* element = reader.Load("AIDB/AISensorConfigs.xml", "SensorConfigSets");
       element && reader.HasSucceeded(); element = element->NextSiblingElement())
    if (element->ValueStr() == "SensorConfigSet")
      LoadSensorConfigSet(reader, *element);
  return reader.HasSucceeded();
}

void AISensorConfigSets::Clear()
{
  s_Sets.clear();
}

bool AISensorConfigSets::Contains(const char* set)
{
  return s_Sets.contains(std::string_view(set));
}

const AISensorConfig* AISensorConfigSets::Find(const char* set, const char* config)
{
  // Neither name may be null, because a string_view cannot be built from a null pointer. An
  // unknown set and an unknown configuration both give null.
  const auto foundSet = s_Sets.find(std::string_view(set));
  if (foundSet == s_Sets.end())
    return nullptr;
  const auto found = foundSet->second.find(std::string_view(config));
  return found == foundSet->second.end() ? nullptr : &found->second;
}

// Modifications

void AISensorModification::Apply(AISensorConfig& config) const
{
  // Changes the configuration in place, so applying a modification again adds to its effect: a
  // factor of 0.5 used twice turns a distance of 1000 into 250. Members without a factor, such as
  // DistanceNear, stay as they are. The pitch is a sum, not a product, and is not wrapped here:
  // 350 plus 20 gives 370.
  config.AngleX *= AngleXFactor;
  config.AngleY *= AngleYFactor;
  config.Distance *= DistanceFactor;
  config.MinAcquireTime *= MinAcquireTimeFactor;
  config.MaxAcquireTime *= MaxAcquireTimeFactor;
  config.HearDistanceFraction *= HearDistanceFractionFactor;
  config.AwarenessCooldownDelay *= AwarenessCooldownDelayFactor;
  config.AwarenessCooldownRate *= AwarenessCooldownRateFactor;
  config.Pitch += PitchAddition;
}

// Reads a child element that must hold a number and nothing else.
float AISensorModifications::ReadFactor(AIDefinitionReader& reader, const TiXmlElement& element, const char* name)
{
  // A failure is recorded in the reader, not in the return value, so the caller has to test
  // HasSucceeded before it uses the factor.
  const VString text = reader.ReadText(element, name);
  float factor = 0.0f;
  if (text.IsEmpty())
    reader.Fail(element, "<%s> element is empty.", name);
  else if (!ParseFloat(text, factor))
    reader.Fail(element, "<%s>: could not parse '%s' into a float.", name, text.AsChar());
  return factor;
}

bool AISensorModifications::LoadFromFile(VString& errorText)
{
  Clear();
  AIDefinitionReader reader(errorText);
  for (const TiXmlElement* element = reader.Load("AIDB/AISensorModifications.xml", "AISensorModifications");
       element && reader.HasSucceeded(); element = element->NextSiblingElement())
  {
    if (element->ValueStr() != "AISensorModification")
      continue;
    // Reading goes on through all factors even after a failure; the test at the end keeps an
    // incomplete modification out of the table.
    AISensorModification modification;
    modification.name = reader.ReadAttribute(*element, "name");
    if (s_Modifications.contains(modification.name.View()))
      reader.Fail(*element, "duplicate <AISensorModification> element: '%s'.", modification.name.AsChar());
    modification.AngleXFactor = ReadFactor(reader, *element, "AngleXFactor");
    modification.AngleYFactor = ReadFactor(reader, *element, "AngleYFactor");
    modification.DistanceFactor = ReadFactor(reader, *element, "DistanceFactor");
    modification.MinAcquireTimeFactor = ReadFactor(reader, *element, "MinAcquireTimeFactor");
    modification.MaxAcquireTimeFactor = ReadFactor(reader, *element, "MaxAcquireTimeFactor");
    modification.HearDistanceFractionFactor = ReadFactor(reader, *element, "HearDistanceFractionFactor");
    modification.AwarenessCooldownDelayFactor = ReadFactor(reader, *element, "AwarenessCooldownDelayFactor");
    modification.AwarenessCooldownRateFactor = ReadFactor(reader, *element, "AwarenessCooldownRateFactor");
    modification.PitchAddition = WrapAngle360(ReadFactor(reader, *element, "PitchAddition"));
    if (reader.HasSucceeded())
      s_Modifications.emplace(modification.name.View(), modification);
  }
  return reader.HasSucceeded();
}

void AISensorModifications::Clear()
{
  s_Modifications.clear();
}

const AISensorModification* FindAISensorModification(const char* name)
{
  // As with the sets, the name must not be null.
  const auto found = s_Modifications.find(std::string_view(name));
  return found == s_Modifications.end() ? nullptr : &found->second;
}
