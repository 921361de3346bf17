/*
 * Sets up, updates and tears down what all guards share: the behaviour tree library, the zone
 * manager, the sound graph and the loaded definitions. Init creates each shared object and passes
 * each definition file through LoadDefinitions, which stops the program at the first failure. The
 * three objects live in the unique pointers below from Init until DeInit, so Update may run only
 * between these two calls. RegisterConsoleCommands touches none of these pointers itself and just
 * passes the call on to the parts of the AI.
 */
#include "Game/AI/AIModule.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Profiling.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIModuleDisplays.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/BehaviorTree/AIBTExecutionLogger.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Quips.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/AI/World/Queries/NavMeshBlacklist.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/AI/World/SoundPropagationGraph.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>
#include <optional>

namespace
{
std::unique_ptr<AIBTLib> g_TreeLib;
std::unique_ptr<AIZoneMgr> g_ZoneMgr;
std::unique_ptr<AISoundPropagationGraph> g_SoundGraph;

// Wraps the member function in a plain function, because DefinitionFile::load is a plain function
// pointer. The library must exist by then, so Init creates it just before this load.
bool LoadTreeLib(VString& error)
{
  return g_TreeLib->LoadFromFile(error);
}

// A file of definitions with its loader. The game refuses to start with a broken one, because the guards' mistakes
// would be hard to trace back to a half-read file.
struct DefinitionFile
{
  const char* content;
  const char* name;
  // Returns false on failure; the text left in error then becomes the end of the fatal message.
  bool (*load)(VString& error);
};

void LoadDefinitions(const DefinitionFile& file)
{
  VString error;
  if (!file.load(error))
    VisError_cl::FatalError("AIModule::Init: could not load %s from file '%s': %s", file.content, file.name,
                            error.AsChar());
}
}

void AIModule::Init()
{
  // Each word is put into a message that adds an "s", so "action" gives "There are two actions
  // named ...".
  AIActionDescriptor::WarnOfTakenNames("action");
  AIConditionDescriptor::WarnOfTakenNames("condition");
  AIBTNodeType::WarnOfTakenNames("node");
  g_TreeLib = std::make_unique<AIBTLib>();
  LoadDefinitions({"BTLib", "AIBT/BTLib.xml", LoadTreeLib});
  LoadDefinitions({"SensorConfigs", "AIDB/AISensorConfigs.xml", AISensorConfigSets::LoadFromFile});
  LoadDefinitions({"SensorModifications", "AIDB/AISensorModifications.xml", AISensorModifications::LoadFromFile});
  LoadDefinitions({"Stimuli", "AIDB/AIStimuli.xml", LoadAIStimuli});
  g_ZoneMgr = std::make_unique<AIZoneMgr>();
  LoadDefinitions({"AIGrenadeSets", "AIDB/AIGrenadeSets.xml", AIGrenadeSets::LoadFromFile});
  LoadDefinitions({"AICharacterDefs", "AIDB/AICharacterDefs.xml", AICharacterDef::LoadFromXmlFile});
  g_SoundGraph = std::make_unique<AISoundPropagationGraph>();
  CreateAIProfilingElements();
}

void AIModule::DeInit()
{
  g_ZoneMgr.reset();  // must be first: guards that are still in a zone hold trees of the library
  ClearAIStimulusDefs();
  AIStimulusMgr::Clear();
  g_TreeLib.reset();
  AISensorConfigSets::Clear();
  AISensorModifications::Clear();
  AICharacterDef::Clear();
  AIGrenadeSets::Clear();
  g_SoundGraph.reset();
}

void AIModule::Update()
{
  {
    // The braces end each profiling scope before the next begins, so the time of the stimuli is
    // not counted with that of the zones.
    const VProfilingScope profiling(g_AIProfiling.stimulusMgrUpdate);
    AIStimulusMgr::Update();
  }
  {
    const VProfilingScope profiling(g_AIProfiling.zoneMgrUpdate);
    g_ZoneMgr->Update();
  }
  // Comes after both updates, so the displays show this frame's state. It also runs the console
  // command line in ai_frameCmd, so it can do more than draw.
  DrawAIWorldDisplays();
}

void AIModule::RegisterConsoleCommands()
{
  RegisterActionProfilingCommand();
  RegisterAIMemoryConsole();
  RegisterAIDebugVariables();
  RegisterOneTimeStimulusCommand();
  AISensor::RegisterConsoleVariables();
  RegisterAIWorldConsoleVariables();
  RegisterAIBTLibConsole();
  RegisterAIBehaviorTreeConsole();
  RegisterCoverConsoleCommands();
  RegisterAIBTExecutionLoggerConsole();
  AIZone::RegisterConsoleCommands();
  AIWaypointMgr::RegisterConsoleCommands();
  RegisterLineOfFireConsoleVariables();
  RegisterAIUtilCommands();
  RegisterNavMeshBlacklistConsoleVariables();
  RegisterAICommands();
  RegisterNavMeshPositionConsoleVariables();
  RegisterQuipConsole();
  RegisterAIWorldDisplays();
}
