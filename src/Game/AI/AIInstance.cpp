/*
 * Runs the thinking of one guard, from its senses to its decisions, aiming and visible mood. The
 * constructor links the parts through m_Context, EngineInitFunction adds the character's data and
 * enters the zone, and a guard without a zone gets no more than a warning from Update. Think
 * passes data forward through m_Knowledge: first the senses, then the believed threat and the line
 * of fire, then the behaviour tree and the actions, and last the outputs that depend on what these
 * decided. Messages and zone changes alter the same state from outside the update.
 */
#include "Game/AI/AIInstance.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsObject.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <utility>

// Life

static AIVector<AIInstance*>& GetInstances()
{
  // Being local to the function, the list is constructed on first use, so it exists before the
  // first guard registers itself.
  static AIVector<AIInstance*> instances;
  return instances;
}

const AIVector<AIInstance*>& AIInstance::GetAll()
{
  return GetInstances();
}

AIInstance* AIInstance::Find(const VString& debugID)
{
  // The comparison is textual: "7" finds guard 7, but "07" finds nobody, and text that is no
  // number simply matches nothing.
  const auto found = std::ranges::find_if(
      GetInstances(), [&](const AIInstance* ai) { return debugID == FormatString("%i", ai->GetContext().number); });
  return found == GetInstances().end() ? nullptr : *found;
}

AIInstance::AIInstance(Enemy& enemy, EnemyAIData& enemyData)
{
  // Numbers count up from 0 and are not reused after a guard is destroyed, so an old ID cannot
  // suddenly mean another guard.
  static int nextNumber = 0;
  m_Context.number = nextNumber++;
  m_Context.enemy = &enemy;
  m_Context.enemyData = &enemyData;
  // The empty definition stands in until ApplyCharacterDef finds a real one, so the pointer is
  // never null here.
  m_Context.characterDef = &AICharacterDef::GetEmpty();
  // These pointers refer to members of this object, so it must stay at its address. The parts that
  // take the context are constructed before this body runs, so their constructors see it without
  // these pointers.
  m_Context.actionMgr = &m_ActionMgr;
  m_Context.sensor = &m_Sensor;
  m_Context.knowledge = &m_Knowledge;
  m_Context.knownCorpses = &m_KnownCorpses;
  m_Context.behaviorTree = &m_BehaviorTree;
  m_Context.navMeshBlacklist = &m_NavMeshBlacklist;
  m_Context.debugMessages = &m_DebugMessages;
  m_Context.weaponState = &m_WeaponState;
  GetInstances().push_back(this);
}

AIInstance::~AIInstance()
{
  // Unregistering comes first, so Find can no longer return a guard that is being taken apart.
  std::erase(GetInstances(), this);
  // The test action is destroyed while the guard still has its zone and all its parts, because it
  // was created with this context.
  m_TestAction.reset();
  LeaveZone();
}

void AIInstance::EngineInitFunction(EnemyCharacterSetup& setup, const char* subID)
{
  // The first call does the work; any later call returns without touching the setup or entering
  // the zone again.
  if (std::exchange(m_IsInitialised, true))
    return;
  Enemy& enemy = *m_Context.enemy;
  m_Context.name = GetShapeInfo().GetObjectName(enemy.GetUniqueID());
  m_Context.steerer = GetSteerer(&enemy);
  ApplyCharacterDef(setup, subID);
  CollectSniperPoints();
  // Entering the zone comes last because it hands the context to the zone and instantiates the
  // behaviour tree, and both should find the character data and sniper points in place.
  EnterZone(VCast<ZoneResource>(enemy.GetParentZone()));
}

void AIInstance::ApplyCharacterDef(EnemyCharacterSetup& setup, const char* subID)
{
  const VDynamicMesh* mesh = m_Context.enemy->GetMesh();
  const AICharacterDef* definition = mesh ? AICharacterDef::Find(mesh->GetFilename().AsChar(), subID) : nullptr;
  // Without a mesh or a matching definition, the caller's setup keeps the values it came with.
  if (!definition)
    return;
  m_Context.characterDef = definition;
  setup.weaponDef = definition->WeaponDef;
  setup.spitWeaponDef = definition->SpitWeaponDef;
  setup.hitPoints = definition->HitPoints;
  setup.animSet = definition->AnimSet;
  setup.characterType = definition->CharacterType;
  setup.footStepPrefix = definition->FootStepPrefix;
  m_Knowledge.grenadeSet = AIGrenadeSets::Find(definition->GrenadeSet.AsChar());
}

void AIInstance::CollectSniperPoints()
{
  for (IVObjectComponent* component : m_Context.enemy->GetComponents())
  {
    if (auto* point = VCast<AISniperPoint>(component))
      m_Knowledge.sniperPoints.push_back(point);
    else if (auto* bossPoint = VCast<OstroSniperPoint>(component))
      m_Knowledge.ostroSniperPoints.push_back(bossPoint);
  }
  m_Knowledge.ostroInitialPoint = m_Context.enemy->FindComponent<OstroSniperPointInitial>();
  m_Knowledge.ostroFinalPoint = m_Context.enemy->FindComponent<OstroSniperPointFinal>();
}

// Zones. A guard outside every zone does not think.

void AIInstance::EnterZone(const ZoneResource* zone)
{
  AIZone* aiZone = zone ? AIZoneMgr::Get()->FindZoneOfResource(zone) : nullptr;
  // Without a resource, or with one that has no AI zone, the guard joins nothing and no tree is
  // instantiated.
  if (!aiZone)
    return;
  aiZone->AddAI(m_Context);
  m_Context.zone = &aiZone->GetContext();
  // The tree is instantiated after the context has received its zone, so its nodes can already
  // refer to it.
  m_BehaviorTree.Instantiate();
}

// Releases everything that the guard has reserved in its zone.
void AIInstance::LeaveZone()
{
  // Pending work that was started with this context is dropped before the zone loses the guard.
  // This part also runs for a guard without a zone.
  m_LineOfFireJob.reset();
  m_JunctionDetector.CancelJob();
  m_Knowledge.location = {};
  if (m_Context.zone)
    m_Context.zone->zone.RemoveAI(m_Context);
}

// A dead guard takes no part in cutscenes and does not think, so its behaviour tree is released.
void AIInstance::ChangeZone(ZoneResource* zone)
{
  LeaveZone();
  EnterZone(zone);
  // EnterZone has just instantiated the tree for the new zone, so the release has to come after
  // it.
  if (m_Context.enemy->GetState() == kEnemyState_Dead)
    m_BehaviorTree.Release();
}

void AIInstance::StartLineOfFireJob()
{
  m_LineOfFireJob = StartJob(std::make_unique<AIAsyncJob_CheckLineOfFireToThreat>(m_Context));
}

// Each frame

void AIInstance::Update()
{
  const VProfilingScope profiling(g_AIProfiling.instanceUpdate);
  // The frame is recorded before the zone check, so it also advances for a guard that gets no
  // further than the warning.
  m_LastUpdateFrame = VaelGame::Get()->GetFrameCounter();
  if (!m_Context.zone)
    return WarnAboutMissingZone();
  // A test action replaces the whole of Think, not just the tree: senses, threat, line of fire and
  // aiming stand still until it has ended.
  if (m_TestAction)
    UpdateTestAction();
  else
    Think();
  AddTextLines();
  DrawShapes();
  m_DebugMessages.Draw();
}

void AIInstance::WarnAboutMissingZone() const
{
  GetDebugPrimitives().AddTextEx(
      FormatString("AI #%i: THE LEVEL-DESIGNER FORGOT TO PUT ME INTO A SPECIFIC ZONE AND I WILL THEREFORE NOT GET "
                   "UPDATED!!!",
                   m_Context.number),
      m_Context.enemy->GetPosition() + hkvVec3(0.0f, 0.0f, 200.0f));
}

void AIInstance::UpdateTestAction()
{
  // An action that stops running is destroyed in the following update, and normal thinking resumes
  // in the one after that.
  if (m_TestAction->m_Status == kAIActionStatus_Running)
    m_TestAction->Execute();
  else
    m_TestAction.reset();
  hkvVec3 eyeOffset;
  hkvMat3 rotation;
  if (m_Context.enemy->GetBoneWorldPosition(m_Context.enemy->GetGrannyBone(BONE_HEAD), eyeOffset, rotation))
    eyeOffset -= m_Context.enemy->GetPosition();
  DebugPrintFrame("eyeOffset: %f %f %f\n", eyeOffset.x, eyeOffset.y, eyeOffset.z);
}

void AIInstance::Think()
{
  const bool isActive = m_Context.enemy->IsActive();
  // The exchange stores the new value and returns the old one, so LetGo runs once, in the first
  // update after the guard has become inactive. A guard that was inactive from the start does not
  // trigger it.
  if (std::exchange(m_WasActive, isActive) && !isActive)
    LetGo();
  // The flag is used up here, before the tree runs, so that the leftover move cannot disturb the
  // first new decision.
  if (std::exchange(m_HasBegunAfresh, false))
    LetGoOfSavedMove();
  // The steps from here to Decide prepare what the tree reads; those after it use what the tree
  // and the actions have set. Moving a step across Decide makes it work with data from another
  // frame.
  ForgetLastFrame();
  UpdateAvatarBump();
  Perceive();
  UpdateThreat();
  UpdateLineOfFire(isActive);
  UpdateOwnerView();
  if (isActive)
  {
    const VProfilingScope profiling(g_AIProfiling.junctionDetectorUpdate);
    m_JunctionDetector.Update();
  }
  Decide();
  UpdateState();
  UpdateVoice();
  UpdateAiming();
  m_NavMeshBlacklist.Update(m_Knowledge.believedThreat.position);
  m_KnownCorpses.PurgeDead();
  if (!isActive)
    return;  // a dead guard shows neither mood nor mark
  UpdateMood();
  UpdateMark();
}

// Resets the state and the requests that the behaviour tree sets again in each frame.
void AIInstance::ForgetLastFrame()
{
  // The old type is kept before it is cleared, because UpdateState compares the two to detect a
  // change.
  m_Knowledge.state.previousType = m_Knowledge.state.type;
  m_Knowledge.state.type = kAIStateType_Invalid;
  m_Knowledge.state.actionType = kAIStateType_Invalid;
  m_Knowledge.stopAimRequest = false;
  m_Knowledge.isAwaitingInstantKill = false;
}

// Reports a touch to the behaviour tree after a short delay. While the avatar drinks from the guard, the report waits.
void AIInstance::UpdateAvatarBump()
{
  if (!m_AvatarBump.isPending)
    return;
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  // This can turn from true to false but not back, so drinking that begins after the touch does
  // not hold the report up.
  m_AvatarBump.isDraining = m_AvatarBump.isDraining && avatar && avatar->IsDrainingTarget(m_Context.enemy);
  // With a touch at 10.0 and a duration of 0.5, the report comes in the first update at 10.5 or
  // later. If the avatar is still drinking then, it comes in the first update after that has
  // ended.
  if (m_AvatarBump.isDraining || m_Context.zone->clock < m_AvatarBump.time + g_AIDebug.ai_avatarBumpExpireDuration)
    return;
  m_AvatarBump.isPending = false;
  m_Knowledge.touchPosition = m_AvatarBump.position;
  // Decide clears the events after the tick, so the tree sees this one in a single frame.
  m_Knowledge.events[kAIEventType_TouchedByAvatar] = true;
}

// Updates the senses. The behaviour tree selects their configuration again in each tick; without one, the guard sees
// and hears nothing. It would not forget anything either, so a dead or deactivated guard is made to: its zone would
// stay alarmed for ever.
void AIInstance::Perceive()
{
  // Saved before the sensor changes it; UpdateMark compares the two values to see whether
  // awareness is rising.
  m_PreviousAwareness = m_Knowledge.avatarAwareness;
  m_Sensor.Update();
  if (!m_Context.enemy->IsActive())
    AIResetAvatarAwareness(m_Context);
  m_OwnerView.eyePosition = m_Sensor.GetEyePosition();
  // Cleared after the sensor has used it, so each update senses with the configuration that the
  // previous tick selected.
  m_Sensor.ClearSensorConfig();
  m_HasBeenFullyAware = m_HasBeenFullyAware || IsFullyAware();
}

// Takes the threat's position from the guard's own senses if they are newer than the zone's information, else from the
// zone.
void AIInstance::UpdateThreat()
{
  constexpr float kCorpseSearchHeight = 120.0f;  // the assumed aim height of somebody standing beside the corpse
  auto& threat = m_Knowledge.believedThreat;
  const AIZoneTargetInfo& zoneInfo = m_Context.zone->reportedThreat;
  threat.isKnown =
      m_Knowledge.fullyAwareOfAvatar || zoneInfo.valid || zoneInfo.lkpSourceType != kAILKPSourceType_Invalid;
  // The remaining fields keep their last values when no threat is known.
  if (!threat.isKnown)
    return;

  // The guard's own sighting must be strictly newer. If both times are 12.0, the zone's
  // information is used.
  const bool isSeenByItself = m_Knowledge.fullyAwareOfAvatar && HasNewerThreatPerception();
  float aimHeight = isSeenByItself ? m_Knowledge.seen.threatAimHeight : zoneInfo.threatAimHeight;
  threat.lkpSourceType = isSeenByItself ? kAILKPSourceType_Invalid : zoneInfo.lkpSourceType;
  // A sighting of its own has the invalid source type, so it keeps its aim height. For the zone's
  // information with a position at z = 100, a deadly noise gives an aim point at z = 100 and a
  // corpse one at z = 220.
  if (threat.lkpSourceType == kAILKPSourceType_DeadlyNoise)
    aimHeight = 0.0f;
  else if (threat.lkpSourceType == kAILKPSourceType_Corpse)
    aimHeight = kCorpseSearchHeight;
  threat.position = isSeenByItself ? m_Knowledge.seen.threatPos : zoneInfo.threatPosition;
  threat.motion = isSeenByItself ? m_Knowledge.seen.threatMotion : zoneInfo.threatMotion;
  threat.height = isSeenByItself ? m_Knowledge.seen.threatHeight : zoneInfo.threatHeight;
  threat.aimPoint = threat.position + hkvVec3(0.0f, 0.0f, aimHeight);
}

void AIInstance::UpdateLineOfFire(bool isActive)
{
  // One job runs at a time, and each call does one step: start, wait or collect. A job started in
  // frame 10 is collected in frame 11 at the earliest, and the next one starts in frame 12 at the
  // earliest.
  if (!m_LineOfFireJob)
  {
    if (!isActive || !m_Knowledge.believedThreat.isKnown)
      return;
    StartLineOfFireJob();
  }
  else if (m_LineOfFireJob->IsDone())
  {
    m_Knowledge.lineOfFire.found = m_LineOfFireJob->m_HasLineOfFire;
    // Without a line of fire, origin and target keep the last successful result, so found has to
    // be checked before they are used.
    if (m_LineOfFireJob->m_HasLineOfFire)
    {
      m_Knowledge.lineOfFire.origin = m_LineOfFireJob->m_EyePosition;
      m_Knowledge.lineOfFire.target = m_LineOfFireJob->m_VisiblePoint;
    }
    m_LineOfFireJob.reset();
  }
}

void AIInstance::UpdateOwnerView()
{
  const bool isAiming = m_Knowledge.aimRequestCount > 0;
  m_OwnerView.isLookAtValid = ai_perfectAimingHack && isAiming;
  if (m_OwnerView.isLookAtValid)
    m_OwnerView.lookAtPosition = m_Knowledge.aimTarget;
  // The target entity is cleared as soon as awareness drops below 1, so the owner does not go on
  // pointing at an avatar that is no longer fully perceived.
  m_OwnerView.targetEntity = IsFullyAware() ? m_Knowledge.seen.threatEntity : nullptr;
  // This overrides the aim target set above. The point that the line-of-fire job found visible is
  // preferred to the place where the threat was sensed.
  if (m_OwnerView.targetEntity && isAiming)
    m_OwnerView.lookAtPosition =
        m_Knowledge.lineOfFire.found ? m_Knowledge.lineOfFire.target : m_Knowledge.seen.threatSensedPos;
}

// Runs the behaviour tree and the actions. Events are cleared after each tick.
void AIInstance::Decide()
{
  // Reset even if the tree is disabled, so WasLureEventChecked answers for the latest tick and not
  // for an earlier one.
  m_Knowledge.checkedConditions[1] = false;
  if (!g_AIDebug.ai_btDisabled)
  {
    const VProfilingScope profiling(g_AIProfiling.behaviorTreeUpdate);
    m_BehaviorTree.Update();
  }
  // Clearing follows the tick, so an event that is set between two updates stays until the tree
  // has had its chance to read it.
  std::ranges::fill(m_Knowledge.events, false);
  const VProfilingScope profiling(g_AIProfiling.actionMgrUpdate);
  // The actions are updated even while the tree is disabled.
  m_ActionMgr.Update();
}

void AIInstance::UpdateState()
{
  const AIStateType type = m_Knowledge.state.type;
  // The timer is set on the change to hostile, not in each hostile frame, so a guard that stays
  // hostile does not keep restarting it.
  if (type == kAIStateType_Hostile && m_Knowledge.state.previousType != kAIStateType_Hostile)
    m_Context.zone->zone.SetHostileTimer(ai_zoneHostileTimerDuration);
  m_TouchedStates[type] = true;
  m_Knowledge.state.lastStateTimes[type] = m_Context.zone->clock;
}

// A line is heard from where its speaker is now.
void AIInstance::UpdateVoice()
{
  if (VSoundInstance* line = GetSoundInstance(m_Knowledge.dialogueSound))
    line->Set3D(m_Context.enemy->GetPosition(), m_Context.enemy->GetDirection());
}

void AIInstance::UpdateAiming()
{
  if (m_Knowledge.aimRequestCount <= 0)
  {
    // Without a request the time returns to zero, so the next aim starts from the beginning.
    m_Knowledge.aimTime = 0.0f;
    return;
  }
  if (IsAimingPrevented(m_Context))
  {
    m_Context.enemy->StopAiming(false);
    m_Knowledge.aimTime = 0.0f;
  }
  else
    m_Context.enemy->AimAt(m_Knowledge.aimTarget, m_Knowledge.aimTime);
  // Added after AimAt, which thus gets the time before this frame. With frames of 0.02 seconds, a
  // new aim passes 0, 0.02 and 0.04.
  m_Knowledge.aimTime += Vision::GetTimer()->GetTimeDifference();
}

void AIInstance::UpdateMood()
{
  // While the guard talks, its mood stays as it was.
  if (m_Context.enemy->m_IsTalking)
    return;
  if (IsHostile())
    m_Context.enemy->SetMood(Mood::Angry, false, true);
  else if (IsSuspicious())
    m_Context.enemy->SetMood(Mood::Suspicious, false, true);
  else
    m_Context.enemy->SetMood(Mood::Neutral, false, false);
}

void AIInstance::UpdateMark()
{
  // Rising awareness is enough: going from 0.3 to 0.4 shows the aware mark, while going from 0.4
  // to 0.3 does not. This mark takes precedence over the suspicious one.
  if (IsFullyAware() || m_Knowledge.avatarAwareness > m_PreviousAwareness)
    m_Context.enemy->ShowAIStateEffect(AIStateEffect::Aware);
  else if (m_Knowledge.state.actionType == kAIStateType_Suspicious)
    m_Context.enemy->ShowAIStateEffect(AIStateEffect::Suspicious);
}

// Releases everything that a dead or deactivated guard has reserved, so that others can use it.
void AIInstance::LetGo()
{
  // The tree is aborted before the holdings are released, so that no running branch still relies
  // on them. The guard remains a member of its zone.
  m_BehaviorTree.Abort();
  m_Knowledge.location = {};
  m_Context.zone->zone.ReleaseHoldings(m_Context);
}

// Ends the move that a saved game has restored. A cutscene that controls the guard asks for it again; otherwise the
// guard stands still until the behaviour tree has decided.
void AIInstance::LetGoOfSavedMove()
{
  Enemy& enemy = *m_Context.enemy;
  enemy.StopAiming(false);
  // With accepted cutscene links, the steerer and the movement are left alone, since the cutscene
  // is asked to take over again.
  if (!m_Context.enemyData->cutsceneLinks.IsAcceptedEmpty())
    return m_Context.enemyData->cutsceneLinks.AskAgain();
  if (VaelSteerer* steerer = m_Context.steerer.Get())
    steerer->Stop(false);
  enemy.StopMoving();
  // Collision stays off if the guard's knowledge says it was disabled on purpose, or if the guard
  // is not active.
  if (!m_Knowledge.isControllerCollisionDisabled && enemy.IsActive())
    enemy.SetRigidBodyCollision(true);
}

// Queries and orders

bool AIInstance::HasNewerThreatPerception() const
{
  return m_Context.zone && m_Knowledge.seen.threatFullySeenTime > m_Context.zone->reportedThreat.threatTime;
}

void AIInstance::AbortForCutscene()
{
  m_BehaviorTree.Abort();
  // The exchange clears the flag, so collision is restored once, and a guard whose collision was
  // not disabled is left as it is.
  if (std::exchange(m_Knowledge.isControllerCollisionDisabled, false))
    m_Context.enemy->SetRigidBodyCollision(true);
  RemoveThreatEffect(m_Context);
}

void AIInstance::AddDebugMessage(const char* text, VColorRef color, float seconds)
{
  m_DebugMessages.Add(text, color, seconds);
}

bool AIInstance::GetViewCone(float& angleX, float& angleY, float& distance, float& distanceNear,
                             float& full360Radius) const
{
  return m_Sensor.GetViewParameters(angleX, angleY, distance, distanceNear, full360Radius);
}

// Messages

void AIInstance::EngineMessageFunction(int id, intptr_t paramA)
{
  switch (id)
  {
    case VAEL_MSG_SAVE_STATE:
      Save();
      break;
    case VAEL_MSG_LOAD_STATE:
      Load();
      break;
    case VAEL_MSG_SENSOR_MODIFICATION_ENABLE:
      // The meaning of paramA depends on the message: here the sender must pass the address of a
      // std::string, for a contact that of a vPhysXContactReport.
      EnableSensorModification(*reinterpret_cast<const std::string*>(paramA));
      break;
    case VAEL_MSG_SENSOR_MODIFICATION_DISABLE:
      m_Sensor.ClearSensorModification();
      break;
    case VAEL_MSG_MASS_CONFUSION:
      AIResetAvatarAwareness(m_Context);
      break;
    case VAEL_MSG_CONTACT:
      NoticeTouch(*reinterpret_cast<const vPhysXContactReport*>(paramA));
      break;
  }
}

void AIInstance::EnableSensorModification(const std::string& name)
{
  // An unknown name leaves the current modification in force.
  if (const AISensorModification* modification = FindAISensorModification(name.c_str()))
    m_Sensor.SetSensorModification(*modification);
  else
    VisError_cl::Warning(
        "[AI #%i (%s)] AIInstance::EngineMessageFunction: VAEL_MSG_SENSOR_MODIFICATION_ENABLE: unknown "
        "AISensorModification passed in: '%s'",
        m_Context.number, m_Context.name.AsChar(), name.c_str());
}

// Stores where the guard will look: past the avatar, not at the ground where the two capsules met.
void AIInstance::NoticeTouch(const vPhysXContactReport& report)
{
  constexpr float kFactor = 200.0f;
  constexpr float kHeight = 120.0f;
  const AISensorConfig& senses = m_Sensor.GetConfig();
  // While one touch is pending, further contacts are ignored; otherwise steady contact would keep
  // restarting the delay. A guard whose view distances are both zero does not notice touches
  // either.
  if (m_AvatarBump.isPending || !m_Context.zone || std::max(senses.Full360DegViewRadius, senses.Distance) <= 0.0f)
    return;
  for (const vPhysXContactReport::Partner& partner : report.partners)
  {
    // A partner may have no physics object, and its owner may be something other than the avatar;
    // both are skipped.
    const auto* avatar = partner.object ? VCast<Avatar>(partner.object->GetOwner()) : nullptr;
    if (!avatar || avatar->IsShadowKillSelected())
      continue;
    const hkvVec3& position = m_Context.enemy->GetPosition();
    m_AvatarBump.position =
        position + Flatten(avatar->GetPosition() - position) * kFactor + hkvVec3(0.0f, 0.0f, kHeight);
    m_AvatarBump.time = m_Context.zone->clock;
    m_AvatarBump.isPending = true;
    // Recorded at the moment of the touch, because UpdateAvatarBump can only end this state, not
    // begin it.
    m_AvatarBump.isDraining = avatar->IsDrainingTarget(m_Context.enemy);
    return;
  }
}
