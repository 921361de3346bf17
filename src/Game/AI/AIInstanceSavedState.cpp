/*
 * Writes a guard's state to a saved game and reads it back. Save and Load put the record in a
 * block of its own around Serialize, which calls the smaller functions in a fixed order. The same
 * calls serve both directions, so adding, removing or moving a field changes writing and reading
 * together. Pointers are stored as indices, type numbers or references and looked up again on
 * loading. A marker at the end tells whether reading stayed in step; if it didn't, Load replaces
 * the knowledge through ResetKnowledge. If just the behaviour tree fails, BeginAfresh clears what
 * its actions have left behind.
 */
#include "Engine/Base/Error.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <memory>

// A guard's record in saved games. Each function writes or reads, depending on the stream's direction.

// Reads or writes a pointer to one of the guard's components as its index in the list.
template <typename T>
static void SerializePointerAsIndex(T*& pointer, const AIVector<T*>& candidates)
{
  // A null pointer, or one that isn't in the list, is stored as -1, and the third component as 2.
  // On reading, the saved number replaces the search result, and a number outside the list gives
  // null. The list must therefore have the same order on saving and loading. The pointer is also
  // assigned on saving, so one that isn't in the list is null afterwards.
  const auto found = std::ranges::find(candidates, pointer);
  int32_t index = found == candidates.end() ? -1 : static_cast<int32_t>(found - candidates.begin());
  SaveGameExchangeInt(index);
  pointer = index >= 0 && index < std::ssize(candidates) ? candidates[static_cast<size_t>(index)] : nullptr;
}

static void SerializeEntityRef(VWeakPtr<VisBaseEntity_cl>& entity)
{
  ExchangeEntityWeakRef(*GetSaveStream(), entity);
}

// The AI's record is a block with its length, so that the character's record after it is readable even if this one is
// damaged.

void AIInstance::Save()
{
  VaelSaveGame record;
  {
    // While this scope lasts, the functions called by Serialize write into the record. It has to
    // end before WriteBlock, so that GetSaveStream() gives the outer stream again.
    const SaveStreamScope scope(record);
    Serialize();
  }
  GetSaveStream()->WriteBlock(record);
}

void AIInstance::Load()
{
  VaelSaveGame record = GetSaveStream()->ReadBlock();
  const SaveStreamScope scope(record);
  // The marker shows that reading was in step up to the end of the known fields; the second test
  // catches data that is left after it.
  if (Serialize() && record.GetRemaining() == 0)
    return;
  VisError_cl::Warning(
      "[AI #%i (%s)] AIInstance::Load: has read something else than was saved of it; the guard has forgotten "
      "everything",
      m_Context.number, m_Context.name.AsChar());
  ResetKnowledge();
}

// Returns false if the record does not end where it should.
bool AIInstance::Serialize()
{
  const bool isSaving = GetSaveStream()->IsWriting();
  for (const AIStateType type : {kAIStateType_PreservePreviousState, kAIStateType_Suspicious, kAIStateType_Hostile})
    SaveGameExchangeBool(m_TouchedStates[type]);
  SaveGameExchangeBool(m_HasBeenFullyAware);
  SaveGameExchangeBool(m_WasActive);
  SerializeAvatarBump();
  SerializeOwnerView();
  m_Sensor.Serialize();
  m_JunctionDetector.Serialize();
  isSaving ? m_KnownCorpses.Save() : m_KnownCorpses.Load();
  // The knowledge has to come before the behaviour tree. BeginAfresh clears some of its fields if
  // the tree fails, and reading the knowledge later would bring the saved values back.
  SerializeKnowledge();
  m_NavMeshBlacklist.Serialize();
  if (!m_BehaviorTree.Serialize(isSaving))
    BeginAfresh();
  if (m_Context.zone)
  {
    // The behaviour tree has put the guard back into its gates.
    AIGateSync::RefreshAll(m_Context.zone->gateSyncs);
    m_Context.zone->linesOfFire->Serialize(m_Context);
  }
  constexpr std::string_view kEnd = "AIInstance_End";
  // Writing leaves this string as it is, so the comparison holds. Reading replaces it with what
  // stands at this place in the record, which is hardly the same text if a field too many or too
  // few was read before.
  VString end(kEnd);
  SaveGameExchangeString(end);
  return end == kEnd;
}

void AIInstance::SerializeAvatarBump()
{
  SaveGameExchangeVec3(m_AvatarBump.position);
  SaveGameExchangeFloat(m_AvatarBump.time);
  SaveGameExchangeBool(m_AvatarBump.isPending);
  SaveGameExchangeBool(m_AvatarBump.isDraining);
}

// Reads or writes the data that a shot in the next frame needs.
void AIInstance::SerializeOwnerView()
{
  SaveGameExchangeBool(m_OwnerView.isLookAtValid);
  SaveGameExchangeVec3(m_OwnerView.lookAtPosition);
  SaveGameExchangeVec3(m_OwnerView.eyePosition);
  SerializeEntityRef(m_OwnerView.targetEntity);
}

// Resets what the actions of the saved behaviour tree would have ended. A dead guard doesn't think, so its tree is only
// released.
void AIInstance::BeginAfresh()
{
  // Returns before m_HasBegunAfresh is set and leaves the knowledge as it is.
  if (m_Context.enemy->GetState() == kEnemyState_Dead)
    return m_BehaviorTree.Release();
  // Just the traces of running actions and tactics go. The believed threat and the awareness keep
  // their values.
  m_Knowledge.moving = m_Knowledge.hasRequestDestination = false;
  m_Knowledge.location.transitioningToLeanedIn = m_Knowledge.location.transitioningToSneak = false;
  m_Knowledge.inspectSuspiciousNoiseRole = m_Knowledge.lkpInspectorRole = kAITacticRole_None;
  m_HasBegunAfresh = true;
}

// Called if a record could not be read. Resets the guard's knowledge and behaviour tree. The knowledge keeps its
// address, because the context points to it.
void AIInstance::ResetKnowledge()
{
  m_BehaviorTree.Release();  // ends the actions, which refer to the knowledge
  // AIKnowledge can't be copied or assigned, so the object is destroyed and built again in the
  // same memory. Nothing may use the knowledge between these two lines.
  std::destroy_at(&m_Knowledge);
  std::construct_at(&m_Knowledge);
  // The new record has no grenade set and no sniper points, and saved games don't hold them, so
  // both are filled in again before the tree is reset.
  m_Knowledge.grenadeSet = AIGrenadeSets::Find(m_Context.characterDef->GrenadeSet.AsChar());
  CollectSniperPoints();
  m_BehaviorTree.Reset();
  // Comes last, because for a dead guard it releases the tree that was just reset.
  BeginAfresh();
}

void AIInstance::SerializeKnowledge()
{
  SaveGameExchangeFloat(m_Knowledge.selfPreservationRadius);
  // The entries are stored without a count, so the length of the array is part of the format. A
  // new AIEventType would shift everything that follows in records saved before.
  std::ranges::for_each(m_Knowledge.events, SaveGameExchangeBool);
  std::ranges::for_each(m_Knowledge.checkedConditions, SaveGameExchangeBool);
  SaveGameExchangeBool(m_Knowledge.isAwaitingInstantKill);
  SaveGameExchangeEnum(m_Knowledge.state.type);
  SaveGameExchangeEnum(m_Knowledge.state.previousType);
  SaveGameExchangeEnum(m_Knowledge.state.actionType);
  std::ranges::for_each(m_Knowledge.state.lastStateTimes, SaveGameExchangeFloat);
  SerializeAiming();
  SerializeMovement();
  SerializeThreat();
  SerializeStimuli();
  SerializeSniperPointsAndGrenades();
  SerializeSearch();
  SaveGameExchangeEnum(m_Knowledge.inspectSuspiciousNoiseRole);
  SaveGameExchangeEnum(m_Knowledge.lkpInspectorRole);
  SaveGameExchangeInt(m_Knowledge.dialoguePriority);
  SaveGameExchangeString(m_Knowledge.dialogueName);
  AISerializeThreatEffect(m_Context);
  SaveGameExchangeBool(m_Knowledge.isControllerCollisionDisabled);
  SerializeEntityRef(m_Knowledge.pickedTerminal);
  AISerializeEntityRefList(m_Knowledge.destroyedTerminals);
}

void AIInstance::SerializeAiming()
{
  // The loaded actions request anew what they want, so the counts are only written.
  int32_t aimRequestCount = m_Knowledge.aimRequestCount, lookRequestCount = m_Knowledge.lookRequestCount;
  SaveGameExchangeVec3(m_Knowledge.aimTarget);
  // On loading, both counts end up in the local variables and are dropped. They must be read all
  // the same, or the fields after them would be read from the wrong place.
  SaveGameExchangeInt(aimRequestCount);
  SaveGameExchangeBool(m_Knowledge.stopAimRequest);
  SaveGameExchangeFloat(m_Knowledge.aimTime);
  SaveGameExchangeInt(lookRequestCount);
}

void AIInstance::SerializeMovement()
{
  auto& position = m_Knowledge.navMeshPositionQueryResult;
  SaveGameExchangeBool(position.found);
  SaveGameExchangeVec3(position.position);
  AISerializeCoverSpotRef(m_Context, position.coverSpot);
  SaveGameExchangeBool(position.hasLineOfFire);
  AISerializePath(m_Knowledge.pathToLKPAreaRequestResult.path);
  SaveGameExchangeFloat(m_Knowledge.pathToLKPAreaRequestResult.pathLength);
  SaveGameExchangeVec3(m_Knowledge.requestDestination);
  SaveGameExchangeBool(m_Knowledge.hasRequestDestination);
  SaveGameExchangeVec3(m_Knowledge.moveDestination);
  SaveGameExchangeBool(m_Knowledge.moving);
  SaveGameExchangeBool(m_Knowledge.movingToFiringPosition);
  AISerializeLocation(m_Context, m_Knowledge.location);
  SaveGameExchangeVec3(m_Knowledge.randomLKPAreaPosition);
}

void AIInstance::SerializeThreat()
{
  auto& threat = m_Knowledge.believedThreat;
  SaveGameExchangeVec3(threat.position);
  SaveGameExchangeVec3(threat.motion);
  SaveGameExchangeVec3(threat.aimPoint);
  SaveGameExchangeFloat(threat.height);
  SaveGameExchangeBool(threat.isKnown);
  SaveGameExchangeVec3(m_Knowledge.believedThreat.appearancePosition);
  SaveGameExchangeEnum(threat.lkpSourceType);
  SaveGameExchangeVec3(m_Knowledge.believedThreat.rememberedPosition);
  SaveGameExchangeVec3(m_Knowledge.lineOfFire.origin);
  SaveGameExchangeVec3(m_Knowledge.lineOfFire.target);
  SaveGameExchangeBool(m_Knowledge.lineOfFire.found);
  // The job itself isn't saved, just whether one was running. On loading a new one is started in
  // its place, at a point where believedThreat and lineOfFire have already been read.
  bool isTestingLineOfFire = m_LineOfFireJob != nullptr;
  SaveGameExchangeBool(isTestingLineOfFire);
  if (isTestingLineOfFire && !GetSaveStream()->IsWriting())
    StartLineOfFireJob();

  SaveGameExchangeVec3(m_Knowledge.seen.threatPos);
  SaveGameExchangeVec3(m_Knowledge.seen.threatMotion);
  SaveGameExchangeFloat(m_Knowledge.seen.threatAimHeight);
  SaveGameExchangeFloat(m_Knowledge.seen.threatHeight);
  SaveGameExchangeFloat(m_Knowledge.avatarAwareness);
  SaveGameExchangeBool(m_Knowledge.fullyAwareOfAvatar);
  SaveGameExchangeFloat(m_Knowledge.seen.threatFullySeenTime);
  SerializeEntityRef(m_Knowledge.seen.threatEntity);
  SaveGameExchangeVec3(m_Knowledge.seen.threatSensedPos);
}

void AIInstance::SerializeStimuli()
{
  auto& stimuli = m_Knowledge.stimuli;
  // The order of this list is the order in the record, so a new kind of stimulus changes the
  // format wherever it is put.
  for (AINoticedStimulus* stimulus :
       {&stimuli.corpse, &stimuli.suspiciousNoise, &stimuli.deadlyNoise, &stimuli.lure, &stimuli.ghoulYell})
  {
    SaveGameExchangeVec3(stimulus->pos);
    SaveGameExchangeInt(stimulus->StimulusDebugID);
  }
  SaveGameExchangeBool(stimuli.suspiciousNoiseIsSoundTrap);
  SaveGameExchangeVec3(m_Knowledge.touchPosition);
}

void AIInstance::SerializeSniperPointsAndGrenades()
{
  SaveGameExchangeInt(m_Knowledge.patrolNode);
  SaveGameExchangeBool(m_Knowledge.isPatrollingBackwards);
  // The index counts the initial and the final point first: if both exist, 2 is the first of the
  // others. The lists of points must be filled before loading, because with an empty list any
  // index gives null.
  SerializePointerAsIndex(m_Knowledge.ostroSniperPoint, m_Knowledge.GetAllOstroSniperPoints());
  SaveGameExchangeVec3(m_Knowledge.ostroLookAtPosition);
  SaveGameExchangeFloat(m_Knowledge.ostroLookAtValue);
  // 0 is a valid type, so -1 stands for no grenade. The range check keeps a number that is no
  // GRENADE_TYPE away from GetDef and gives null instead.
  int32_t grenadeType = m_Knowledge.chosenGrenade ? m_Knowledge.chosenGrenade->type : -1;
  SaveGameExchangeInt(grenadeType);
  m_Knowledge.chosenGrenade = grenadeType >= 0 && grenadeType < kAICount<GRENADE_TYPE>
                                  ? g_GrenadeDefs.GetDef(static_cast<GRENADE_TYPE>(grenadeType))
                                  : nullptr;
  // The test for writing must come first, since the condition of the next branch already reads
  // from the stream.
  if (GetSaveStream()->IsWriting())
    WriteObjectReferenceString(m_Knowledge.grenade.Get());
  else if (auto* grenade = VCast<Grenade>(ReadObjectReferenceString()))
    m_Knowledge.grenade = grenade;
  else
    m_Knowledge.grenade = m_Context.enemy->GetHeldGrenade();  // recreated when the enemy was loaded
  SerializePointerAsIndex(m_Knowledge.sniperPoint, m_Knowledge.sniperPoints);
}

void AIInstance::SerializeSearch()
{
  AISerializeCamperSpotRef(m_Context, m_Knowledge.camperSpotRequestResult.foundCamperSpot);
  SaveGameExchangeVec3(m_Knowledge.junctionDirection);
  AISerializeWaypointRef(m_Context, m_Knowledge.searchWaypointRequestResult.foundWaypoint);
  SaveGameExchangeVec3List(m_Knowledge.bullrushPath);
  SaveGameExchangeVec3List(m_Knowledge.jumpPath);
  // The index means something just together with jumpPath, so the two have to be saved and
  // restored as a pair.
  SaveGameExchangeInt(m_Knowledge.jumpPathIndex);
}
