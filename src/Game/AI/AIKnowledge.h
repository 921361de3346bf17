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

// Where a guard has settled. Other guards leave these places alone.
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

// An action's part in one of the counts of AIKnowledge. It lasts as long as this object.
class AIRequest
{
public:
  explicit AIRequest(int& count) : m_Count(count) { ++m_Count; }
  ~AIRequest() { --m_Count; }
  AIRequest(const AIRequest&) = delete;
  AIRequest& operator=(const AIRequest&) = delete;

private:
  int& m_Count;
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

  // What happened to the guard since the last tick of its behaviour tree, indexed by AIEventType. Each event lasts one
  // tick.
  bool events[kAICount<AIEventType>] = {};
  bool checkedConditions[2] = {};      // [1]: the tree has asked for lures in its last tick
  bool isAwaitingInstantKill = false;  // an instant-kill cutscene waits for the guard; set for one frame

  struct
  {
    AIStateType type = kAIStateType_Invalid;          // the highest state that was requested in this frame
    AIStateType previousType = kAIStateType_Invalid;  // the state of the last frame
    AIStateType actionType = kAIStateType_Invalid;    // the state that an action has imposed in this frame
    float lastStateTimes[kAICount<AIStateType>] = {};
  } state;

  // Aiming and looking. Each action that wants it holds an AIRequest.
  hkvVec3 aimTarget;
  int aimRequestCount = 0;      // the guard aims while it is above 0
  bool stopAimRequest = false;  // interrupts the aiming; set for one frame
  float aimTime = 0.0f;         // seconds for which the guard has been aiming
  int lookRequestCount = 0;

  // The zone's answers to the guard's requests
  struct
  {
    bool found = false;
    hkvVec3 position;
    AICoverSpotLink coverSpot;   // the cover spot at that position; null on open ground
    bool hasLineOfFire = false;  // the position was chosen because the guard can shoot from there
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
  hkvVec3 requestDestination;  // the destination that the last answered request has found
  bool hasRequestDestination = false;
  hkvVec3 randomLKPAreaPosition;

  // Movement
  hkvVec3 moveDestination;
  bool moving = false;
  bool movingToFiringPosition = false;
  AILocationInfo location;
  int patrolNode = 0;  // index of the node that the guard walks to
  bool isPatrollingBackwards = false;
  bool isControllerCollisionDisabled = false;

  // The threat as the guard believes it to be, which is what it acts on: what it has seen itself or what its zone was
  // told, whichever is newer. Written by AIInstance::UpdateThreat.
  struct
  {
    hkvVec3 position;
    hkvVec3 motion;  // velocity
    hkvVec3 aimPoint;
    float height = 0.0f;
    bool isKnown = false;
    // kAILKPSourceType_Invalid while the guard perceives the threat.
    AILKPSourceType lkpSourceType = kAILKPSourceType_Invalid;
    hkvVec3 rememberedPosition;  // the threat's position when the behaviour tree last took a snapshot
    hkvVec3 appearancePosition;  // where the threat is expected to come into view
  } believedThreat;
  struct
  {
    hkvVec3 origin;
    hkvVec3 target;  // a point on the threat's body
    bool found = false;
  } lineOfFire;
  float selfPreservationRadius = 0.0f;  // distance that the guard keeps from the threat

  // The threat, as the guard's own senses know it. Written by AISensor.
  float avatarAwareness = 0.0f;     // 0 to 1; the guard is fully aware at 1
  bool fullyAwareOfAvatar = false;  // the awareness has reached 1 since it was last reset
  struct
  {
    hkvVec3 threatPos;             // the threat's position when the guard was last fully aware of it
    hkvVec3 threatMotion;          // velocity
    float threatAimHeight = 0.0f;  // height above the position to aim at
    float threatHeight = 0.0f;
    float threatFullySeenTime = 0.0f;         // when the guard was last fully aware of the threat, on the zone's clock
    VWeakPtr<VisBaseEntity_cl> threatEntity;  // null while the guard doesn't perceive the threat
    hkvVec3 threatSensedPos;                  // position of the body part that was perceived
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
  hkvVec3 junctionDirection;  // unit vector towards a side opening that the guard has passed

  // Grenades
  const AIGrenadeSet* grenadeSet = nullptr;  // from the character definition; not saved
  const GrenadeDef* chosenGrenade = nullptr;
  VWeakPtr<Grenade> grenade;  // the grenade in the guard's hand

  // Sniper points. The lists hold components of the guard and are not saved.
  AIVector<AISniperPoint*> sniperPoints;
  AISniperPoint* sniperPoint = nullptr;               // the point that the guard has chosen
  AIVector<OstroSniperPointBase*> ostroSniperPoints;  // all points except the initial and the final one
  OstroSniperPointBase* ostroInitialPoint = nullptr;
  OstroSniperPointBase* ostroFinalPoint = nullptr;
  AIVector<OstroSniperPointBase*> GetAllOstroSniperPoints() const;
  OstroSniperPointBase* ostroSniperPoint = nullptr;  // the point that the boss has chosen
  hkvVec3 ostroLookAtPosition;
  float ostroLookAtValue = 0.0f;

  // The fight in the pillar arena
  std::vector<hkvVec3> bullrushPath;
  std::vector<hkvVec3> jumpPath;
  int jumpPathIndex = 0;
  VSmartPtr<VisParticleEffect_cl> threatParticleEffect;
  VWeakPtr<VisBaseEntity_cl> pickedTerminal;
  std::vector<VWeakPtr<VisBaseEntity_cl>> destroyedTerminals;

  // The guard's roles in the tactics of its zone
  AITacticRole inspectSuspiciousNoiseRole{};
  AITacticRole lkpInspectorRole{};

  // Speech
  VSoundObjectPtr dialogueSound;  // not saved
  int dialoguePriority = 0;
  VString dialogueName;
};
