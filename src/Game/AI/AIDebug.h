#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Profiling.h"
#include "Game/AI/AITypes.h"

#include <array>
#include <vector>

struct AIContext;

// The switches of the AI's debug views. Each has the name of its console variable, where its help text stands too.
struct AIDebugVariables
{
  // Shapes and texts at a guard
  bool ai_showUniqueDebugID = false;
  bool ai_showSensorModification = false;
  int ai_showActions = 0;
  bool ai_showAwareness = false;
  bool ai_showZoneName = false;
  bool ai_showHitPoints = false;
  bool ai_showAICharacterDefSubID = false;
  bool ai_showAICharacterDef = false;
  bool ai_showAICharacterType = false;
  bool ai_showRemainingMoveDistance = false;
  bool ai_showRemainingGrenades = false;
  bool ai_showRemainingAmmo = false;
  bool ai_showAIStateType = false;
  bool ai_showSensorConfig = false;
  bool ai_showAimTime = false;
  bool ai_debugWeaponState = false;

  // Senses
  bool ai_showStimuli = false;
  bool ai_showSenseRecords = false;
  VString ai_showSenseRecordsFilters;
  bool ai_showBlockedSensorRaycasts = false;
  int ai_showViewCone = 0;
  std::array<VColorRef, 9> ai_viewConeColor{{{255, 255, 255},
                                             {191, 191, 191},
                                             {0, 0, 0},
                                             {255, 0, 0},
                                             {255, 255, 0},
                                             {0, 255, 0},
                                             {0, 255, 255},
                                             {0, 0, 255},
                                             {255, 0, 255}}};
  bool ai_showJunctionDetectorStuff = false;

  // Behaviour trees and actions
  bool ai_btDisabled = false;  // no behaviour tree is ticked
  bool ai_showBT = false;
  float ai_showBT_zOffset = -20.0f;
  float ai_showBT_yOffset = 0.0f;
  bool ai_debugFailedActions = false;
  bool ai_debugBTEnsureNeverFinish = false;
  bool ai_debugAnticipateThreatAppearancePos = false;
  bool ai_debugCutsceneAnimationConfig = false;

  // Movement and places
  bool ai_showMoveDestinations = false;
  bool ai_showAxes = false;
  bool ai_showPatrolPath = false;
  bool ai_debugPatrolPath = false;
  bool ai_debugPatrolState = false;
  bool ai_showGuardPos = false;
  bool ai_showSelfPreservationRadius = false;
  bool ai_showElbowRange = false;
  bool ai_showJumpPath = false;
  bool ai_showBullrushPath = false;
  bool ai_showPathToLKPArea = false;
  bool ai_showAISniperPoints = false;
  bool ai_showOstroStuff = false;
  int ai_showCovers = 0;
  int ai_showRejectedCovers = 0;
  bool ai_showCoverOccupancies = false;
  int ai_showCamperBoxesAndSpots = 0;
  bool ai_showCurrentCamperBoxAndSelectedCamperSpot = false;

  // Zones
  bool ai_debugAIZoneMgr = false;
  bool ai_showAIStatesInCurrentZone = false;
  bool ai_showKnownCorpsesInCurrentZone = false;
  bool ai_showZoneTargetInfo = false;
  bool ai_showZoneLKPType = false;
  bool ai_showLKPTacticsInfo = false;

  // The boss of the pillar arena, and the avatar's touches
  bool morvik_showStunRadius = false;
  float ai_avatarBumpExpireDuration = 0.2f;  // seconds until a guard feels the touch
};
extern AIDebugVariables g_AIDebug;

void RegisterAIDebugVariables();
void RegisterAICommands();  // also registers the console variables of AIDebugVariables

// Text lines above a guard. Times are on the clock of the guard's zone, so messages stay while the game is paused.
class AIDebugMessageList
{
public:
  explicit AIDebugMessageList(const AIContext& context) : m_Context(context) {}

  // Adds a line that begins with the frame number and the prefix.
  void Add(const char* text, VColorRef color, float seconds);
  void AddLine(const char* text, VColorRef color);  // adds a line for this frame only
  void Draw();                                      // called once a frame; removes the expired messages

  VString m_Prefix;

private:
  struct Message
  {
    VString text;
    VColorRef color;
    float expiry;
  };
  float GetTime() const;

  const AIContext& m_Context;
  std::vector<Message> m_Messages;
};

// One line of the texts about the current zone, in the corner of the screen.
struct AIDebugTextLine
{
  AIDebugTextLine(VColorRef lineColor, const char* format, ...) V_PRINTF(3, 4);

  VColorRef color;
  VString text;
};

// Profiling elements for the AI's global steps and the parts of a guard's update, timed with VProfilingScope.
struct AIProfilingElements
{
  int stimulusMgrUpdate = kNoProfilingElement;
  int zoneMgrUpdate = kNoProfilingElement;
  int instanceUpdate = kNoProfilingElement;
  int junctionDetectorUpdate = kNoProfilingElement;
  int behaviorTreeUpdate = kNoProfilingElement;
  int navMeshNodeQuery = kNoProfilingElement;
  std::array<int, kAICount<AINavMeshPositionEvaluatorType>> navMeshPositionEvaluators{};
  int actionMgrUpdate = kNoProfilingElement;
};
extern AIProfilingElements g_AIProfiling;

void CreateAIProfilingElements();  // called once, at the end of AIModule::Init
// Returns the profiling elements for the start and the execution of a kind of action, such as "$moveTo".
void GetAIActionProfilingIDs(const char* actionName, int& startElement, int& executeElement);
void RegisterActionProfilingCommand();
