#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/App/IntrusiveList.h"

class AICamperSpot;
class AIGrenadeSet;
class AISniperPoint;
class AIWaypoint;
class Grenade;
class GrenadeDef;
class OstroSniperPointBase;
class VisParticleEffect_cl;
enum AITacticRole : int;
struct AICoverSpot;

// A weak link to a cover spot. It becomes null when the zone finds its cover spots anew.
class AICoverSpotLink
{
public:
  AICoverSpotLink() = default;
  AICoverSpotLink(AICoverSpot* spot) { *this = spot; }
  AICoverSpotLink& operator=(AICoverSpot* spot);
  AICoverSpot* Get() const { return m_Node.GetOwner<AICoverSpot>(); }
  AICoverSpot* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }

private:
  IntrusiveListNode m_Node;
};

// Where a guard has settled. Others leave these places alone.
struct AILocationInfo
{
  AICoverSpotLink coverSpot;
  int coverUsageFlags = 0;  // bit 0: shoot over the cover, bit 1: beside it
  bool transitioningToLeanedIn = false;
  bool transitioningToSneak = false;
  VWeakPtr<AICamperSpot> camperSpot;
  VWeakPtr<AIWaypoint> searchWaypoint;
  int pillarClimbSpot = -1;  // index among the pillars of the zone's arena; -1 for none
};

// The last stimulus of a kind that the guard has noticed.
struct AINoticedStimulus
{
  hkvVec3 pos;
  int StimulusDebugID = 0;
};

// What one guard knows, wants and does: the record that its senses, behaviour tree, actions and requests share. A new
// record knows nothing. All of it is saved unless a member says otherwise. Times are seconds on the clock of the
// guard's zone.
struct AIKnowledge
{
  AIKnowledge();
  ~AIKnowledge();
  AIKnowledge(const AIKnowledge&) = delete;
  AIKnowledge& operator=(const AIKnowledge&) = delete;

  // What happened since the last tick of the behaviour tree, indexed by AIEventType. Each event lasts for one tick.
  bool events[kAICount<AIEventType>] = {};
  bool checkedConditions[2] = {};      // [1]: the tree has asked for lures in its last tick
  bool isAwaitingInstantKill = false;  // an instant-kill cutscene waits for the guard; for one frame

  struct
  {
    AIStateType type = kAIStateType_Invalid;          // the highest that was requested in this frame
    AIStateType previousType = kAIStateType_Invalid;  // of the last frame
    AIStateType actionType = kAIStateType_Invalid;    // imposed by an action in this frame
    float lastStateTimes[kAICount<AIStateType>] = {};
  } state;

  // Aiming and looking. Whoever raises a count lowers it again.
  hkvVec3 aimTarget;
  int aimRequestCount = 0;      // the guard aims while it is above 0
  bool stopAimRequest = false;  // interrupts the aiming; for one frame
  float aimTime = 0.0f;         // seconds for which it has been aiming
  int lookRequestCount = 0;

  // Answers of the zone to the guard's requests
  struct
  {
    bool found = false;
    hkvVec3 position;
    AICoverSpotLink coverSpot;   // at that position
    bool hasLineOfFire = false;  // the position was chosen for it
  } navMeshPositionQueryResult;
  struct
  {
    VSmartPtr<VisPath_cl> path;
    float pathLength = 0.0f;
  } pathToLKPAreaRequestResult;
  struct
  {
    VWeakPtr<AICamperSpot> foundCamperSpot;
  } camperSpotRequestResult;
  struct
  {
    VWeakPtr<AIWaypoint> foundWaypoint;
  } searchWaypointRequestResult;
  hkvVec3 requestDestination;  // of the last request that was answered
  bool hasRequestDestination = false;
  hkvVec3 randomLKPAreaPosition;

  // Movement
  hkvVec3 moveDestination;
  bool moving = false;
  bool movingToFiringPosition = false;
  AILocationInfo location;
  int patrolNode = 0;  // the index of the node that it walks to
  bool isPatrollingBackwards = false;
  bool isControllerCollisionDisabled = false;

  // The threat, as the guard itself or its zone knows it
  struct
  {
    hkvVec3 position;
    hkvVec3 motion;  // velocity
    hkvVec3 aimPoint;
    float height = 0.0f;
    bool isKnown = false;
    AILKPSourceType lkpSourceType = kAILKPSourceType_Invalid;  // Invalid while the guard perceives it
    hkvVec3 remembered;                                        // its position when the tree took a snapshot
    hkvVec3 expected;                                          // where it is expected to come into view
  } threat;
  struct
  {
    hkvVec3 origin;
    hkvVec3 target;  // on the threat's body
    bool found = false;
  } lineOfFire;
  float selfPreservationRadius = 0.0f;  // the guard keeps that far from the threat

  // The threat, as the guard's own senses know it. Written by AISensor.
  float avatarAwareness = 0.0f;     // 0 to 1, which is fully aware
  bool fullyAwareOfAvatar = false;  // the awareness has been full since it was last reset
  struct
  {
    hkvVec3 threatPos;
    hkvVec3 threatMotion;
    float threatAimHeight = 0.0f;
    float threatHeight = 0.0f;
    float threatFullySeenTime = 0.0f;         // on the zone's clock
    VWeakPtr<VisBaseEntity_cl> threatEntity;  // while it is perceived
    hkvVec3 threatSensedPos;                  // the part of its body that was perceived
  } seen;

  // Other things that the guard has noticed
  struct
  {
    AINoticedStimulus corpse;
    AINoticedStimulus suspiciousNoise;
    AINoticedStimulus deadlyNoise;
    AINoticedStimulus lure;
    AINoticedStimulus ghoulYell;
    bool suspiciousNoiseIsSoundTrap = false;
  } stimuli;
  hkvVec3 touchPosition;      // where the avatar has touched the guard
  hkvVec3 junctionDirection;  // of length 1; towards a side opening that the guard has passed

  // Grenades
  const AIGrenadeSet* grenadeSet = nullptr;  // from the character definition; not saved
  const GrenadeDef* chosenGrenade = nullptr;
  VWeakPtr<Grenade> grenade;  // in its hand

  // Sniper points. The lists are the guard's components and are not saved.
  AIVector<AISniperPoint*> sniperPoints;
  AISniperPoint* sniperPoint = nullptr;               // the chosen one
  AIVector<OstroSniperPointBase*> ostroSniperPoints;  // without the next two
  OstroSniperPointBase* ostroInitialPoint = nullptr;
  OstroSniperPointBase* ostroFinalPoint = nullptr;
  AIVector<OstroSniperPointBase*> GetAllOstroSniperPoints() const;
  OstroSniperPointBase* ostroSniperPoint = nullptr;  // the chosen one
  hkvVec3 ostroLookAtPosition;
  float ostroLookAtValue = 0.0f;

  // The fight with the boss of the pillars
  std::vector<hkvVec3> bullrushPath;
  std::vector<hkvVec3> jumpPath;
  int jumpPathIndex = 0;
  VSmartPtr<VisParticleEffect_cl> threatParticleEffect;
  hkvVec3 leapTarget = hkvVec3::Unset();  // marked by that effect
  VWeakPtr<VisBaseEntity_cl> pickedTerminal;
  std::vector<VWeakPtr<VisBaseEntity_cl>> destroyedTerminals;

  // Parts in the tactics of the zone
  AITacticRole inspectSuspiciousNoiseRole{};
  AITacticRole lkpInspectorRole{};

  // Speech
  VSoundObjectPtr dialogueSound;  // not saved
  int dialoguePriority = 0;
  VString dialogueName;
};
