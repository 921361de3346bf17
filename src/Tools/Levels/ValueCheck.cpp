/*
 * Runs the game's own readers over its data files, so that their warnings show up here, and then
 * searches the same files for sound events that don't exist. A table pairs each path with a
 * reader. GetValueFiles turns it into a list with one entry per file, and ValueFile::Check calls
 * the reader before it walks through the XML. What the readers load stays in the game's global
 * state, so some of them first load what their file builds on or drop what is already there.
 */
#include "Tools/Levels/ValueCheck.h"

#include "Engine/Animation/StateMachine/CharacterInfo.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Base/Types/Type.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/ShapeFile.h"
#include "Engine/Scene/Particles/ParticleFile.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Animations/Character/AnimationSets.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameConstants.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Skills/SkillFile.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/Rendering/Materials/MaterialFile.h"
#include "Tools/Levels/LevelNames.h"
#include "Tools/Levels/TreeCheck.h"

namespace
{
// The loaders of AI definitions return the first fault of their file.
void ReadAIFile(const char* file, bool (*load)(VString& error))
{
  // The loader only hands back a text, so its fault becomes a warning here.
  if (VString error; !load(error))
    WarnAboutLoadError(file, error);
}

// Their definitions refer to those of other files.
void ReadCharacterDefs(const char* file)
{
  // Faults in the sensor and grenade files are ignored here, because both files have their own
  // entries in kReaders, which report them.
  VString error;
  LoadWeaponSystem();
  AISensorConfigSets::LoadFromFile(error);
  AIGrenadeSets::LoadFromFile(error);
  // Drops the definitions that are already loaded, so that the file is read into an empty set.
  AICharacterDef::Clear();
  ReadAIFile(file, AICharacterDef::LoadFromXmlFile);
}

void ReadGrenadeSets(const char* file)
{
  // Comes first so that the weapon system is in memory when the sets are read.
  LoadWeaponSystem();
  ReadAIFile(file, AIGrenadeSets::LoadFromFile);
}

void ReadWeapons(const char* file)
{
  LoadWeaponSystem();
  WeaponDefMgr().LoadFromFile("WeaponDefs", file, "WeaponDef");
}

void ReadSkills(const char* /*file*/)
{
  // The result is thrown away; the reader is only called for its warnings. The unused parameter is
  // there because kReaders needs this signature.
  std::vector<VString> learned;
  ReadSkillFile(learned);
}

void ReadSubtitles(const char* /*file*/)
{
  VideoMode::UnloadSubtitles();
  VideoMode::LoadSubtitles();
}

void ReadAnimationSets(const char* /*file*/)
{
  // Frees the sets in memory first, so that loading starts afresh.
  FreeAnimationSets();
  LoadAnimationSets();
}

void ReadParticles(const char* file)
{
  std::vector<std::unique_ptr<VParticleGroupData>> groups;
  ReadParticleFile(file, groups);
}

void ReadStateMachine(const char* file)
{
  // The bytes have no terminating null, so their length is passed along with them. The vector has
  // to live until Parse returns.
  const std::vector<uint8_t> text = Vision::File.ReadAll(file);
  GStateCharacterInfo::Parse({reinterpret_cast<const char*>(text.data()), text.size()}, file);
}

// Checks the values that a file gives to the variables of a class, or of one of its kinds.
void CheckVariables(const TiXmlNode& parent, const char* file, const char* className)
{
  for (const TiXmlElement* element = parent.FirstChildElement(); element; element = element->NextSiblingElement())
  {
    // Descends before the name is tested, so variables inside unnamed grouping elements are
    // checked too, at any depth and against the same class.
    CheckVariables(*element, file, className);
    const VString name = element->Attribute("name"), value = element->Attribute("default");
    if (name.IsEmpty())
      continue;
    // The class name must be that of a registered type, because the result is used at once.
    const VisVariable_cl* variable = Vision::FindType(className)->GetVariables()->Find(name);
    // An unknown variable and a value of the wrong kind give the same warning.
    if (!variable || !variable->Accepts(value.AsChar()))
      VisError_cl::Warning("ValueCheck: %s:%i: a %s has no '%s' that can be '%s'", file, element->Row(), className,
                           name.AsChar(), value.AsChar());
  }
}

void ReadVariables(const char* file, const char* className)
{
  TiXmlDocument document;
  LoadXml(document, file);
  CheckVariables(document, file, className);
}

void CheckSound(const TiXmlNode& place, const std::string& file, const char* property, const char* value)
{
  // An element without text has a null value, which is nothing to check.
  if (!value || AreSoundsThere(property, value))
    return;
  VisError_cl::Warning("ValueCheck: %s:%i: %s names the sound event '%s', which isn't there", file.c_str(), place.Row(),
                       property, value);
}

void CheckSounds(const TiXmlNode& parent, const std::string& file)
{
  for (const TiXmlElement* element = parent.FirstChildElement(); element; element = element->NextSiblingElement())
  {
    // Text counts as a property named after its element, an attribute as one with its own name.
    // The name matters because AreSoundsThere treats names that end in "Prefix" differently.
    CheckSound(*element, file, element->Value(), element->GetText());
    for (const TiXmlAttribute* attribute = element->FirstAttribute(); attribute; attribute = attribute->Next())
      CheckSound(*element, file, attribute->Name(), attribute->Value());
    CheckSounds(*element, file);
  }
}

// Paths are relative to the source folder. The files are listed in this order, so a reader may
// find global state that earlier entries have left.
constexpr struct
{
  const char* path;  // a file, or a folder whose files are all of this kind
  void (*read)(const char* file);
} kReaders[] = {
    {"constants.xml", [](const char*) { GameConstants().Load(); }},
    {"campaign.xml", [](const char*) { Campaign().Load(); }},
    {"skills.xml", ReadSkills},
    {"Xp.xml", [](const char*) { XPSystem().LoadFromFile(); }},
    {"Subtitles.xml", ReadSubtitles},
    {"materialsvael.xml", [](const char* file) { ReadMaterialFile(file); }},
    {"CameraManager/CameraModes.xml", [](const char* file) { CameraManager().LoadModesFile(file, false); }},
    {"AnimationSets/AnimationSets.xml", ReadAnimationSets},
    {"WeaponSystem/ProjectileDefs.xml",
     [](const char* file) { ProjectileDefMgr().LoadFromFile("ProjectileDefs", file, "ProjectileDef"); }},
    {"WeaponSystem/WeaponDefs.xml", ReadWeapons},
    {"WeaponSystem/GrenadeDefs.xml", [](const char*) { GrenadeDefMgr().Load(); }},
    {"AIDB/AISensorConfigs.xml", [](const char* file) { ReadAIFile(file, AISensorConfigSets::LoadFromFile); }},
    {"AIDB/AISensorModifications.xml", [](const char* file) { ReadAIFile(file, AISensorModifications::LoadFromFile); }},
    {"AIDB/AIStimuli.xml", [](const char* file) { ReadAIFile(file, LoadAIStimuli); }},
    {"AIDB/AIGrenadeSets.xml", ReadGrenadeSets},
    {"AIDB/AICharacterDefs.xml", ReadCharacterDefs},
    {"Avatar/avatar.xml", [](const char* file) { ReadVariables(file, "Avatar"); }},
    {"Enemy/enemy.xml", [](const char* file) { ReadVariables(file, "Enemy"); }},
    {"CoverFinder/coverfinder.xml", [](const char* file) { ReadVariables(file, "CoverFinder"); }},
    {"particles", ReadParticles},
    {"ragdoll", [](const char* file) { ShapeFile::Load(file); }},
    {"Granny_SM", ReadStateMachine},
};
}

void ValueFile::Check() const
{
  // The reader gets the file even if it isn't XML; only the search for sounds depends on the XML
  // being loaded.
  read(path.c_str());
  TiXmlDocument document;
  if (LoadXml(document, path.c_str()))
    CheckSounds(document, path);
}

std::vector<ValueFile> GetValueFiles(const std::filesystem::path& source)
{
  std::vector<ValueFile> files;
  for (const auto& [path, read] : kReaders)
  {
    // A path that doesn't exist isn't a folder either, so it stays in the list and goes to its
    // reader. A folder gives one entry per direct child, such as "particles/fire.xml"; subfolders
    // are not searched.
    if (!std::filesystem::is_directory(source / path))
      files.push_back({path, read});
    else
      for (const auto& entry : std::filesystem::directory_iterator(source / path))
        files.push_back({std::filesystem::relative(entry.path(), source).string(), read});
  }
  return files;
}
