/*
 * Runs one of the game's definition readers on the input, inside a FuzzGame that lives as long as
 * the process. The first byte picks an entry of kReaders, the rest becomes the file of that entry,
 * and then its function loads it. Several readers also use what they loaded, to reach faults that
 * loading alone would not show. Much of the state is global and outlasts an input, so some readers
 * clear it before they load.
 */
#include "Engine/Scene/Particles/ParticleFile.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Animations/Character/AnimationSets.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameConstants.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/Rendering/Materials/MaterialFile.h"
#include "tests/fuzz/FuzzGame.h"

namespace
{
// Levels that were accepted must be found again, both by id and by map.
void ReadCampaign()
{
  Campaign campaign;
  campaign.Load();
  for (const CampaignLevel& level : campaign.GetLevels())
    if (!campaign.FindLevel(level.id) || !campaign.FindLevelForScene(level.map))
      std::abort();
}

// ReadSkills and ReadKills share this one avatar, so changes made to it carry over to later
// inputs.
Avatar& GetAvatar()
{
  // Never deleted, because it is still used after the game.
  static const VSmartPtr<Avatar>& avatar = *new VSmartPtr<Avatar>(new Avatar);
  return *avatar;
}

// Reads the skills, and learns all of them.
void ReadSkills()
{
  Avatar& avatar = GetAvatar();
  // Flags belong to the global game state and would otherwise carry over from an earlier input.
  GetGameGlobals()->ClearAllFlags();
  SkillManager skills(avatar);
  skills.LoadSkills();
  for (const SkillManager::LearnableSkill& record : skills.GetLearnableSkills())
  {
    // Grants the points listed for this skill just before learning it, so that a lack of points is
    // no obstacle.
    avatar.m_Experience.UnusedSkillPoints = record.m_Points;
    skills.LearnSkill(record.m_Name);
  }
  skills.GetEarnedSkillPoints();
}

void ReadExperience()
{
  XPSystem experience;
  experience.LoadFromFile();
  experience.ShowProgressNotice("a");
  experience.ShowKillBonusNotice();
}

void ReadKills()
{
  // The avatar is set before the scene-loaded callbacks run, so that their listeners can find it.
  GetInstantKillManager().SetAvatar(&GetAvatar());
  Vision::Callbacks.OnSceneLoaded.TriggerCallbacks();
  GetInstantKillManager().Reset();
}

void ReadCameraModes()
{
  CameraManager manager;
  manager.LoadModesFile("CameraManager/CameraModes.xml", false);
  manager.SwitchModeWithTarget(nullptr, kCameraMode_Walk);
  manager.Update(0.1f);
  // Loads the file a second time with the other flag value, while the manager already has modes
  // and has been updated.
  manager.LoadModesFile("CameraManager/CameraModes.xml", true);
}

void ReadGrenades()
{
  GrenadeDefMgr().Load();
}

void ReadProjectiles()
{
  ProjectileDefMgr().LoadFromFile("ProjectileDefs", "WeaponSystem/ProjectileDefs.xml", "ProjectileDef");
}

void ReadAnimationSets()
{
  // The sets are global, so those of the previous input are freed before loading.
  FreeAnimationSets();
  LoadAnimationSets();
}

void ReadSubtitles()
{
  VideoMode::UnloadSubtitles();
  VideoMode::LoadSubtitles();
  VideoMode::GetSubtitle("intro", 1000.0f);
}

void ReadParticles()
{
  std::vector<std::unique_ptr<VParticleGroupData>> groups;
  ReadParticleFile("particles/a.xml", groups);
}

// Loads a kind of AI definitions. They report the faults of their file.
template <bool (*Load)(VString& error), void (*Clear)()>
void ReadDefinitions()
{
  // Without this, definitions left by an earlier input could change the outcome of this one.
  Clear();
  VString error;
  if (Load(error) != error.IsEmpty())
    std::abort();
}

// The position in this table is the selecting letter: 'A' is campaign.xml and 'C' is skills.xml.
// Add new entries at the end, or stored inputs will select other readers. Each name must match the
// path its reader opens.
constexpr struct
{
  const char* file;
  void (*read)();
} kReaders[] = {
    {"campaign.xml", ReadCampaign},
    {"constants.xml", [] { GameConstants().Load(); }},
    {"skills.xml", ReadSkills},
    {"Xp.xml", ReadExperience},
    {"instant_kills.csv", ReadKills},
    {"CameraManager/CameraModes.xml", ReadCameraModes},
    {"WeaponSystem/GrenadeDefs.xml", ReadGrenades},
    {"WeaponSystem/ProjectileDefs.xml", ReadProjectiles},
    {"AnimationSets/AnimationSets.xml", ReadAnimationSets},
    {"Subtitles.xml", ReadSubtitles},
    {"particles/a.xml", ReadParticles},
    {"materialsvael.xml", [] { ReadMaterialFile("materialsvael.xml"); }},
    {"AIDB/AISensorConfigs.xml", ReadDefinitions<AISensorConfigSets::LoadFromFile, AISensorConfigSets::Clear>},
    {"AIDB/AISensorModifications.xml",
     ReadDefinitions<AISensorModifications::LoadFromFile, AISensorModifications::Clear>},
    {"AIDB/AIStimuli.xml", ReadDefinitions<LoadAIStimuli, ClearAIStimulusDefs>},
    {"AIDB/AIGrenadeSets.xml", ReadDefinitions<AIGrenadeSets::LoadFromFile, AIGrenadeSets::Clear>},
    {"AIDB/AICharacterDefs.xml", ReadDefinitions<AICharacterDef::LoadFromXmlFile, AICharacterDef::Clear>},
};
}

// Tests the files in which designers define the game. The first byte selects one ('A' is the first), and the rest is
// its content. Any content must be read or refused.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const FuzzGame& game = *new FuzzGame;
  // A byte below 'A' wraps around to a huge number, and empty input gives the table size, so the
  // one check below refuses both.
  const size_t choice = size > 0 ? static_cast<size_t>(data[0]) - 'A' : std::size(kReaders);
  if (choice >= std::size(kReaders))
    return 0;
  const auto& [file, read] = kReaders[choice];
  // The size is at least 1 here, because empty input has already returned.
  game.m_Folder.Write(file, {reinterpret_cast<const char*>(data) + 1, size - 1});
  read();
  return 0;
}
