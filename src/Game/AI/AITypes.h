#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Declares an enumeration of the AI together with the names of its values. Definition files, behaviour trees, the
// console and debug texts use these names. Values count up from 0, which also stands for an unknown name.
#define AI_ENUM(Type, ...)                       \
  enum Type : int                                \
  {                                              \
    __VA_ARGS__                                  \
  };                                             \
  constexpr std::string_view GetAINameList(Type) \
  {                                              \
    return #__VA_ARGS__;                         \
  }

// What a guard can notice.
AI_ENUM(AIStimulusType, kAIStimulus_Invalid, kAIStimulus_SmartObject, kAIStimulus_AvatarVisible,
        kAIStimulus_SuspiciousNoise, kAIStimulus_SilentKillNoise, kAIStimulus_DefaultKillNoise,
        kAIStimulus_DrainKillNoise, kAIStimulus_Corpse, kAIStimulus_Lure, kAIStimulus_GhoulYell, kAIStimulus_SoundTrap)

AI_ENUM(AISenseModality, kAISenseModality_Invalid, kAISenseModality_Audible, kAISenseModality_Visible,
        kAISenseModality_Raycast)

// Why a zone holds a last known position (LKP) of the threat.
AI_ENUM(AILKPSourceType, kAILKPSourceType_Invalid, kAILKPSourceType_Avatar, kAILKPSourceType_Corpse,
        kAILKPSourceType_DeadlyNoise)

AI_ENUM(AICharacterType, kAICharacterType_Invalid, kAICharacterType_Default, kAICharacterType_CivGood,
        kAICharacterType_M17Medium, kAICharacterType_M17Heavy, kAICharacterType_Ghoul, kAICharacterType_GhoulHeavy,
        kAICharacterType_Vampire)

// How alarmed a guard is. A higher value wins.
AI_ENUM(AIStateType, kAIStateType_Invalid, kAIStateType_PreservePreviousState, kAIStateType_Suspicious,
        kAIStateType_Hostile)

AI_ENUM(AIDestinationType, kAIDestinationType_Invalid, kAIDestinationType_GuardPos, kAIDestinationType_Threat,
        kAIDestinationType_ThreatBullrush, kAIDestinationType_RandomLKPAreaPosition,
        kAIDestinationType_QueriedNavMeshPosition, kAIDestinationType_SniperPoint, kAIDestinationType_SuspiciousNoise,
        kAIDestinationType_CamperSpot, kAIDestinationType_SearchWaypoint, kAIDestinationType_MorvikPillarClimbSpot,
        kAIDestinationType_PathToLKPArea, kAIDestinationType_Lure, kAIDestinationType_Corpse)

AI_ENUM(AIParameterizedAnimType, kAIParameterizedAnimType_Invalid, kAIParameterizedAnimType_MorvikClimbUpPillar,
        kAIParameterizedAnimType_MorvikJumpToNextPillar, kAIParameterizedAnimType_MorvikJumpDownFromPillar,
        kAIParameterizedAnimType_MorvikBullrushJump, kAIParameterizedAnimType_GhoulRangeCombat)

AI_ENUM(AIAnimSetSpecificAnimType, kAIAnimSetSpecificAnimType_Invalid, kAIAnimSetSpecificAnimType_Confused,
        kAIAnimSetSpecificAnimType_LookHastilyAround, kAIAnimSetSpecificAnimType_LookAround,
        kAIAnimSetSpecificAnimType_InspectLKP, kAIAnimSetSpecificAnimType_SearchWaypoint,
        kAIAnimSetSpecificAnimType_RegenerateFromConfuse, kAIAnimSetSpecificAnimType_Scared,
        kAIAnimSetSpecificAnimType_Suspicious, kAIAnimSetSpecificAnimType_PanicFromAbortedDrain)

// What a guard looks at or turns towards.
AI_ENUM(AIFocusType, kAIFocusType_Invalid, kAIFocusType_Threat, kAIFocusType_ThreatAppearancePos,
        kAIFocusType_MovementDestination, kAIFocusType_SuspiciousNoise, kAIFocusType_DeadlyNoise,
        kAIFocusType_JunctionDir, kAIFocusType_RandomFacingDir, kAIFocusType_Corpse, kAIFocusType_OstroSniperPoint,
        kAIFocusType_GuardDir, kAIFocusType_AvatarTouchPos, kAIFocusType_Lure)

// What happened to a guard since its last update.
AI_ENUM(AIEventType, kAIEventType_Invalid, kAIEventType_JustBecameFullyAwareOfAvatar, kAIEventType_BullrushedIntoWall,
        kAIEventType_Corpse, kAIEventType_SuspiciousNoise, kAIEventType_DeadlyNoise, kAIEventType_Lure,
        kAIEventType_GhoulYell, kAIEventType_LKPGotUpdated, kAIEventType_JunctionEncountered,
        kAIEventType_ConfuseFinishedAfterAbortedDrain, kAIEventType_AvatarTeleportWitnessed,
        kAIEventType_TouchedByAvatar, kAIEventType_MorvikStomp)

AI_ENUM(AITacticType, kAITacticType_Invalid, kAITacticType_InspectSuspiciousNoise, kAITacticType_LKPInspector)

AI_ENUM(AIBullrushTargetType, kAIBullrushTargetType_Invalid, kAIBullrushTargetType_Threat,
        kAIBullrushTargetType_Terminal)

// Criteria by which a position on the navigation mesh is rated. There is no invalid value.
AI_ENUM(AINavMeshPositionEvaluatorType, kAINavMeshPositionEvaluatorType_CombatDistanceToThreat,
        kAINavMeshPositionEvaluatorType_ClosenessToThreat, kAINavMeshPositionEvaluatorType_LineOfFireToThreat,
        kAINavMeshPositionEvaluatorType_NoOneInMyLineOfFire, kAINavMeshPositionEvaluatorType_MeNotInOthersLineOfFire,
        kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers, kAINavMeshPositionEvaluatorType_TravelDistance,
        kAINavMeshPositionEvaluatorType_Cover, kAINavMeshPositionEvaluatorType_ThreatWithinViewDistance,
        kAINavMeshPositionEvaluatorType_OwnZone, kAINavMeshPositionEvaluatorType_FleeFromThreat)

AI_ENUM(GRENADE_TYPE, GRENADE_HP, GRENADE_BLEND, GRENADE_UV, GRENADE_GHOULSPIT)

// The number of values, for arrays that are indexed by the enumeration.
template <typename Enum>
inline constexpr int kAICount = 1 + std::ranges::count(GetAINameList(Enum()), ',');

std::vector<std::string> SplitAINameList(std::string_view list);

// The name of a value, or "(unknown)" for a number that is no value.
template <typename Enum>
const char* GetAIName(Enum value)
{
  static const std::vector<std::string> names = SplitAINameList(GetAINameList(value));
  return value >= 0 && value < kAICount<Enum> ? names[value].c_str() : "(unknown)";
}

// These functions compare names exactly and return 0 for an unknown name.
AIStimulusType ParseAIStimulusType(const char* name);
AISenseModality ParseAISenseModality(const char* name);
AILKPSourceType ParseAILKPSourceType(const char* name);
AICharacterType ParseAICharacterType(const char* name);
AIStateType ParseAIStateType(const char* name);
AIDestinationType ParseAIDestinationType(const char* name);
AIParameterizedAnimType ParseAIParameterizedAnimType(const char* name);
AIAnimSetSpecificAnimType ParseAIAnimSetSpecificAnimType(const char* name);
AIFocusType ParseAIFocusType(const char* name);
AIEventType ParseAIEventType(const char* name);
AITacticType ParseAITacticType(const char* name);
AIBullrushTargetType ParseAIBullrushTargetType(const char* name);

// Returns 0 for "$idle", 1 for "$fight", 2 for "$dead", 3 for "$instantKill", 4 for "$superCapture" and -1 for any
// other text. These are the values of BrainHookType.
int ParseBehaviorEventType(const char* text);
// Returns 1 for "$idle", 2 for "$alerted", 3 for "$died", 4 for "$suspiciousNoise" and 0 for any other text. These are
// the values of Hook.
int ParseBehaviorOverrideType(const char* text);
