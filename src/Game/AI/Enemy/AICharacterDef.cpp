/*
 * Holds the character definitions in one map, filled from an XML file and searched by model and
 * sub ID. Loading goes from the file to each definition and then to its child elements, and all of
 * these steps report errors to the same reader. A definition enters the map only if no error has
 * occurred up to its end. Loading and lookup must build their keys in the same way, or definitions
 * would not be found.
 */
#include "Game/AI/Enemy/AICharacterDef.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Game/AI/DefinitionReader.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

static AIMap<VString, AICharacterDef>& GetCharacterDefs()
{
  // Created on first use, so it doesn't depend on the order in which static objects are
  // initialised.
  static AIMap<VString, AICharacterDef> definitions;
  return definitions;
}

// Looking up

VString AICharacterDef::MakeKey(const char* model, const char* subID)
{
  // The separator keeps the pairs "ab", "c" and "a", "bc" apart, as "ab|c" and "a|bc".
  return ToLowerCopy(model) + "|" + ToLowerCopy(subID);
}

const AICharacterDef* AICharacterDef::Find(const char* modelPath, const char* subID)
{
  // Drops the folder, as ReadDefinition does for its key. The returned pointer leads into the map
  // and is valid only until Clear.
  const auto found = GetCharacterDefs().find(MakeKey(VPathHelper::GetFilename(modelPath), subID));
  return found == GetCharacterDefs().end() ? nullptr : &found->second;
}

const AICharacterDef& AICharacterDef::GetEmpty()
{
  static const AICharacterDef empty;
  return empty;
}

void AICharacterDef::Clear()
{
  GetCharacterDefs().clear();
}

// Loading

static bool IsWeaponOrEmpty(const char* name)
{
  return !*name || g_WeaponDefs.Find(name);
}

static bool IsGrenadeSetOrEmpty(const char* name)
{
  return !*name || AIGrenadeSets::Find(name);
}

// The child elements that hold a text. Some of them name another definition, which must exist.
static constexpr struct
{
  const char* element;
  VString AICharacterDef::*member;
  bool (*exists)(const char* name);
} kTextElements[] = {
    {"BTAlias", &AICharacterDef::BTAlias, nullptr},
    {"WeaponDef", &AICharacterDef::WeaponDef, &IsWeaponOrEmpty},
    {"SpitWeaponDef", &AICharacterDef::SpitWeaponDef, &IsWeaponOrEmpty},
    {"SensorConfigSet", &AICharacterDef::SensorConfigSet, &AISensorConfigSets::Contains},
    {"GrenadeSet", &AICharacterDef::GrenadeSet, &IsGrenadeSetOrEmpty},
    {"AnimSet", &AICharacterDef::AnimSet, nullptr},
    {"FootStepPrefix", &AICharacterDef::FootStepPrefix, nullptr},
};

static bool ReadTextElement(AIDefinitionReader& reader, const TiXmlElement& element, int definitionLine,
                            AICharacterDef& definition)
{
  for (const auto& known : kTextElements)
  {
    if (element.ValueStr() != known.element)
      continue;
    const VString text = element.GetText();
    definition.*known.member = text;
    // The name is stored even if it is unknown, but the error keeps ReadDefinition from adding the
    // definition.
    if (known.exists && !known.exists(text.AsChar()))
      reader.FailWithText(
          FormatString("AICharacterDef::LoadFromXmlFile: character def in line #%i: the specified %s '%s' could not be "
                       "found - call Dellan",
                       definitionLine, known.element, text.AsChar()));
    // Also true after an error, because the element itself is known and must not be reported as
    // unknown.
    return true;
  }
  return false;
}

static void ReadElement(AIDefinitionReader& reader, const TiXmlElement& element, const TiXmlElement& parent,
                        AICharacterDef& definition)
{
  const VString text = element.GetText();
  // Passes the line of the whole definition, which the error text quotes.
  if (ReadTextElement(reader, element, parent.Row(), definition))
    return;
  // The order matters: whatever is neither a text element, HitPoints nor CharacterType is rejected
  // in the second test, so the last one can assign and check the type in one go.
  if (element.ValueStr() == "HitPoints")
    ReadXmlNumber(element, "HitPoints", text.AsChar(), definition.HitPoints);
  else if (element.ValueStr() != "CharacterType")
    reader.Fail(element, "unknown XML element: '%s'", element.Value());
  else if ((definition.CharacterType = ParseAICharacterType(text.AsChar())) == kAICharacterType_Invalid)
    reader.Fail(parent, "unknown <CharacterType>: '%s'", text.AsChar());
}

static void ReadDefinition(AIDefinitionReader& reader, const TiXmlElement& element)
{
  AICharacterDef definition;
  definition.model = reader.ReadAttribute(element, "model");
  definition.subID = reader.ReadAttribute(element, "subID");
  // Reading goes on after this, but the duplicate stays the reported error.
  if (AICharacterDef::Find(definition.model.AsChar(), definition.subID.AsChar()))
    reader.Fail(element, "duplicate <CharacterDef>: model = '%s', subID = '%s'", definition.model.AsChar(),
                definition.subID.AsChar());
  for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
    ReadElement(reader, *child, element, definition);
  if (!reader.HasSucceeded())
    return;
  const VString key =
      AICharacterDef::MakeKey(VPathHelper::GetFilename(definition.model.AsChar()), definition.subID.AsChar());
  GetCharacterDefs().emplace(key, std::move(definition));
}

bool AICharacterDef::LoadFromXmlFile(VString& errorText)
{
  AIDefinitionReader reader(errorText);
  // A failed load returns null and skips the loop. After a later error, the definitions already
  // added stay in the map. Loading again without Clear would report the first one as a duplicate.
  for (const TiXmlElement* element = reader.Load(kFile, "CharacterDefs"); element && reader.HasSucceeded();
       element = element->NextSiblingElement())
  {
    if (element->ValueStr() == "CharacterDef")
      ReadDefinition(reader, *element);
  }
  return reader.HasSucceeded();
}
