/*
 * Gathers the console registrations of the subsystems in a single function without conditions, so
 * that each start makes the same calls in the same order.
 */
#include "Game/App/Program/ConsoleRegistrations.h"

#include "Game/AI/AIModule.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Projectiles.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Animations/TestEntity.h"
#include "Game/App/Platform/CloudFiles.h"
#include "Game/App/Program/MemoryOverlay.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/Physics/CollisionDebug.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "Game/Entities/Surveillance/AvatarTracker.h"
#include "Game/Entities/VaelStagePortal.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"

// Has to run before ExecuteStartCommands, because autoexec.cfg may use these records. The
// variables of the settings aren't among them: LoadSettings has registered those earlier. Nothing
// is returned to the caller; ShutDown removes the records with DeleteAllConsoleRecords. A
// subsystem with a new registration function needs its call here, otherwise its commands don't
// exist at the console.
void RegisterConsoleRecords()
{
  RegisterCollisionConsole();

  Avatar::RegisterConsoleCommands();
  RegisterEnemyConsole();
  RegisterCoverConsole();

  RegisterTestEntityConsole();
  RegisterGrannyConsole();
  RegisterMemoryOverlayConsole();

  RegisterStagePortalConsole();
  RegisterGameConsole();
  RegisterCameraConsole();

  RegisterSteeringConsole();

  RegisterConditionConsole();
  RegisterSkillConsole();
  RegisterCutsceneConsoleCommands();
  AvatarTracker::RegisterConsoleCommands();
  RegisterInstantKillConsole();
  RegisterWeaponConsoleVariables();
  RegisterAwarenessRadarConsole();

  RegisterGUIIngameConsole();

  RegisterVaelPhysicBlockerConsole();
  RegisterXaitAsyncConsoleCommands();

  AIModule::RegisterConsoleCommands();
  RegisterSteamCloudCommands();
}
