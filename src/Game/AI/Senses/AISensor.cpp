/*
 * Turns the stimuli of the world into the knowledge of one guard. Update rebuilds the
 * configuration and the eye, then has the stimuli passed to ProcessStimulus, which filters them
 * and counts them in records. Only when the counts are complete can UpdateAwareness raise or lower
 * the awareness of the avatar and of corpses, and the last two steps copy the outcome to
 * AIKnowledge. Noises need no awareness: they reach AIKnowledge as soon as they are heard. The
 * configuration that is selected after an Update shapes the view of the next one.
 */
#include "Game/AI/Senses/AISensor.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/SoundPropagationGraph.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <cmath>

static bool s_IsTypeDisabled[kAICount<AIStimulusType>];  // set by the console variables "ai_disabled_..."
static float ai_soundTravelDebugDuration = -1.0f;
static bool ai_sensor_newAwarenessCooldownLogic = true;

// How much better or worse guards see the avatar because of the skills that the player has learned.
struct AvatarConcealment
{
  AvatarConcealment();

  float distanceFactor = 1.0f;     // factor on the view distance
  float acquireTimeFactor = 1.0f;  // factor on AISensorConfig::MaxAcquireTime
  float exponentFactor = 1.0f;
  int minStimuli = 2;  // number of body parts that must be seen at once
};

AvatarConcealment::AvatarConcealment()
{
  // Without a game or an avatar the defaults stay in effect, so sight is unchanged.
  Avatar* avatar = VaelGame::Get() ? VaelGame::Get()->m_Avatar : nullptr;
  if (!avatar)
    return;
  // Boosts are percentages: 50 gives the factor 1.5, and -25 gives 0.75.
  const auto boost = [](float percent) { return 1.0f + percent / 100.0f; };
  const SkillManager& skills = avatar->GetSkillManager();
  minStimuli = avatar->m_Properties.MinStimuliForForEnemyAwareness;
  acquireTimeFactor = boost(skills.m_ShadowMaxAcquireTimeBoost);
  exponentFactor = boost(skills.m_DifficultyAwarenessExponentBoost) * boost(skills.m_StriderAwarenessExponentBoost);
  // The factors set above count even while this skill is inactive. Only the two below depend on
  // it.
  if (!skills.IsSkillActive("shadow"))
    return;
  distanceFactor = boost(skills.m_ShadowAcquireDistanceBoost);
  exponentFactor *= boost(skills.m_ShadowAwarenessExponentBoost);
}

static float GetFrameTime()
{
  return Vision::GetTimer()->GetTimeDifference();
}

AISensor::AISensor(AIContext& context) : m_Context(context), m_EyePos(hkvVec3::Unset()) {}

// The update

void AISensor::Update()
{
  // Starting again from the selected values in each frame keeps the modifications from piling up
  // on the result of the last frame. The guard's own modification is applied before that of the
  // zone.
  m_Config = m_SelectedConfig ? *m_SelectedConfig : AISensorConfig();
  m_Modification.Apply(m_Config);
  if (const AISensorModification* modification = m_Context.zone->zone.GetSensorModification())
    modification->Apply(m_Config);
  UpdateEye();

  // The counts are for one frame and must be zero before the stimuli arrive. The records
  // themselves stay, because awareness builds up over many frames.
  for (AISenseRecord& record : m_Records)
    record.numSensesInSequence = 0;
  AIStimulusMgr::ForEachStimulus(*this);
  // This needs the counts and gains that ProcessStimulus has just written. The minimum for the
  // avatar comes from its properties, while a corpse needs two visible parts.
  UpdateAwareness(kAIStimulus_AvatarVisible, AvatarConcealment().minStimuli, std::ssize(kAvatarStimulusBones));
  UpdateAwareness(kAIStimulus_Corpse, 2, std::ssize(kCorpseStimulusBones));
  UpdateThreatKnowledge();
  UpdateCorpseKnowledge();
}

void AISensor::ClearSensorConfig()
{
  m_SelectedConfig = nullptr;
  m_Config = {};
}

void AISensor::SelectSensorConfig(const AISensorConfig& config)
{
  // The first selection after ClearSensorConfig wins. Only a pointer is kept, so the configuration
  // must outlive its selection.
  if (m_SelectedConfig)
    return;
  m_SelectedConfig = &config;
  // Until the next Update, GetConfig returns these values without modifications, and the view cone
  // keeps its old shape.
  m_Config = config;
}

void AISensor::UpdateEye()
{
  const Enemy& enemy = *m_Context.enemy;
  hkvMat3 head, root;
  enemy.GetBoneWorldPosition(enemy.GetGrannyBone(BONE_HEAD), m_EyePos, head);
  hkvVec3 rootPosition;
  enemy.GetBoneWorldPosition(enemy.GetGrannyBone(BONE_ROOT), rootPosition, root);
  // The view normally follows the root bone, so a movement of the head alone doesn't swing the
  // cone.
  hkvVec3 direction = root.GetColumn(1);
  if (m_Context.knowledge->location.coverSpot)
  {
    // In cover the head decides where the guard looks. Without its vertical part, a nod doesn't
    // tilt the cone.
    direction = head.GetColumn(1);
    direction.z = 0.0f;
  }
  m_EyeRot.setLookInDirectionMatrix(direction);
  // Multiplied on the right, the pitch turns the eye about its own axis and not about an axis of
  // the world.
  m_EyeRot = m_EyeRot * hkvEulerUtil::ConvertEulerToMat3_Deg(0.0f, m_Config.Pitch, 0.0f);

  // The cone starts DistanceNear behind the eye, so its length has to include that stretch. With
  // DistanceNear 100, Distance 1000 and a factor of 1.2, it reaches 1300 from its tip, which is
  // 1200 from the eye.
  const float farDistance = m_Config.DistanceNear + m_Config.Distance * AvatarConcealment().distanceFactor;
  m_ViewOrigin = m_EyePos - m_EyeRot.GetColumn(0) * m_Config.DistanceNear;
  m_ViewCone.Set(m_ViewOrigin, m_EyeRot, m_Config.AngleX, m_Config.AngleY, m_Config.DistanceNear, farDistance);
  m_ViewDistance = farDistance;
}

// Perception

void AISensor::ProcessStimulus(const AIStimulusInstance& stimulus)
{
  if (!CanPerceive(stimulus))
    return;
  // The guard is entered as an observer even if the stimulus is silent. Beyond that, a silent
  // stimulus leaves no record or knowledge and doesn't block its type.
  if (stimulus.observerSet)
    stimulus.observerSet->insert(m_Context.enemy);
  if (stimulus.silent)
    return;
  LearnFromNoise(stimulus);
  UpdateRecord(stimulus);
  // This blocks the whole type for this guard, whatever the source. With a cooldown of 0, further
  // stimuli of the same frame still pass, because CanPerceive accepts a time equal to the clock.
  // Counting several parts of a body depends on that.
  m_BlockedUntil[stimulus.def.type] = m_Context.zone->clock + stimulus.def.overfloodCooldown;
}

// The cheap tests come first, because this function runs for every guard and stimulus in every frame.
bool AISensor::CanPerceive(const AIStimulusInstance& stimulus) const
{
  const AIStimulusType type = stimulus.def.type;
  // The comparison with the source keeps a guard from noticing itself; a stimulus without a source
  // passes it. The eye position must be valid before the tests of distance and direction use it.
  return enabled && m_EyePos.IsValid() && !s_IsTypeDisabled[type] && stimulus.source.Get() != m_Context.enemy &&
         m_BlockedUntil[type] <= m_Context.zone->clock && IsInReachableZone(stimulus) && IsNearEnough(stimulus) &&
         IsFacing(stimulus) && !IsKnownCorpse(stimulus) &&
         (stimulus.def.modality == kAISenseModality_Audible ? CanHear(stimulus) : CanSee(stimulus));
}

bool AISensor::IsInReachableZone(const AIStimulusInstance& stimulus) const
{
  const VisBaseEntity_cl* source = stimulus.source.Get();
  const auto* ownZone = VCast<ZoneResource>(m_Context.enemy->GetParentZone());
  const auto* sourceZone = source ? VCast<ZoneResource>(source->GetParentZone()) : nullptr;
  // If one of the zones is unknown, zones don't restrict perception.
  if (!ownZone || !sourceZone || ownZone == sourceZone)
    return true;
  // Across a zone border the guard can notice only the avatar, and only if the zones are
  // connected. A noise whose source is in another zone goes unheard.
  return stimulus.def.type == kAIStimulus_AvatarVisible &&
         ZoneSceneManager::Get()->AreZonesConnected(ownZone, sourceZone);
}

// Returns the distance from which this guard can notice the stimulus; no value means any distance.
std::optional<float> AISensor::GetReach(const AIStimulusInstance& stimulus) const
{
  if (!stimulus.def.radius)
    return {};
  const bool isAudible = stimulus.def.modality == kAISenseModality_Audible;
  // Only hearing is scaled: a radius of 1000 with a HearDistanceFraction of 0.5 gives 500 for a
  // sound, but stays 1000 for anything else.
  return *stimulus.GetRadius() * (isAudible ? m_Config.HearDistanceFraction : 1.0f);
}

bool AISensor::IsNearEnough(const AIStimulusInstance& stimulus) const
{
  // For a sound, the straight distance is just a first filter. CanHear later compares the length
  // of the path with the same reach.
  const std::optional<float> reach = GetReach(stimulus);
  const std::optional<float> maxZDiff = stimulus.GetMaxZDiff();
  return (!reach || stimulus.position.GetDistanceTo(m_EyePos) <= *reach) &&
         (!maxZDiff || std::abs(stimulus.position.z - m_EyePos.z) <= *maxZDiff);
}

bool AISensor::IsFacing(const AIStimulusInstance& stimulus) const
{
  if (!stimulus.direction || m_Config.CanSeeThroughWalls)
    return true;
  // The direction is the normal of a plane that lies directionDistance in front of the stimulus,
  // and the eye must be on the plane or beyond it. With a stimulus at x = 0 facing +x and a
  // distance of 10, an eye at x = 50 gives 10 - 50 = -40 and passes, while an eye at x = 5 gives 5
  // and fails.
  const hkvVec3 onPlane = stimulus.position + *stimulus.direction * stimulus.directionDistance;
  return stimulus.direction->Dot(onPlane - m_EyePos) <= 0.0f;
}

bool AISensor::IsKnownCorpse(const AIStimulusInstance& stimulus) const
{
  const VisBaseEntity_cl* source = stimulus.source.Get();
  // It is enough that either the zone or this guard knows the corpse. Without a source it can't be
  // looked up and counts as unknown.
  return stimulus.def.type == kAIStimulus_Corpse && source &&
         (m_Context.zone->zone.IsKnownCorpse(source) || m_Context.knownCorpses->Contains(source));
}

bool AISensor::CanHear(const AIStimulusInstance& stimulus) const
{
  const AISoundPropagationGraph* graph = AISoundPropagationGraph::Get();
  float distance = 0.0f;
  // The path through the graph counts, not the straight line: with a reach of 800, a noise 600
  // away is missed if its path round the corner is 900 long. Without a graph or a path, the guard
  // hears nothing.
  return graph && graph->ComputeSoundPath(stimulus.position, m_EyePos, &distance, ai_soundTravelDebugDuration) &&
         distance <= GetReach(stimulus).value_or(0.0f);
}

bool AISensor::CanSee(const AIStimulusInstance& stimulus) const
{
  // Within this radius the guard notices things behind its back as well, but walls still block its
  // sight.
  const bool isClose = stimulus.position.GetDistanceTo(m_EyePos) <= m_Config.Full360DegViewRadius;
  // The far end of the cone is flat, so its corners lie farther from the tip than m_ViewDistance.
  // The test of distance cuts them off.
  if (stimulus.def.modality == kAISenseModality_Visible && !isClose &&
      (stimulus.position.GetDistanceTo(m_ViewOrigin) > m_ViewDistance || !m_ViewCone.Contains(stimulus.position)))
    return false;
  // This comes after the cone, so seeing through walls doesn't widen the field of view.
  if (m_Config.CanSeeThroughWalls)
    return true;

  WeaponLaserRaycast ray;
  ray.Aim(m_EyePos, stimulus.position, m_Context.enemy, stimulus.source.Get());
  vPhysXModule::Get()->PerformRaycast(&ray, kCollisionMask_Sight);
  if (ray.m_HasHit && g_AIDebug.ai_showBlockedSensorRaycasts)
    GetDebugPrimitives().AddLine(m_EyePos, ray.m_Hit.point, VColorRef(255, 0, 0), 2.0f);
  return !ray.m_HasHit;
}

// What the guard learns

void AISensor::LearnFromNoise(const AIStimulusInstance& stimulus) const
{
  AIKnowledge& knowledge = *m_Context.knowledge;
  // Each kind of noise keeps only its latest place, so a second one in the same frame replaces the
  // first.
  const auto learn = [&](AINoticedStimulus& noticed, AIEventType event) {
    noticed = {.pos = stimulus.position, .StimulusDebugID = stimulus.debugId};
    knowledge.events[event] = true;
  };
  // The behaviour type decides, not the type, so one type of stimulus can cause the reaction of
  // another. The avatar and corpses have no case here, because they go through awareness.
  switch (stimulus.def.behaviourType)
  {
    case kAIStimulus_SilentKillNoise:
    case kAIStimulus_DefaultKillNoise:
      learn(knowledge.stimuli.deadlyNoise, kAIEventType_DeadlyNoise);
      break;
    case kAIStimulus_Lure:
      learn(knowledge.stimuli.lure, kAIEventType_Lure);
      break;
    case kAIStimulus_GhoulYell:
      learn(knowledge.stimuli.ghoulYell, kAIEventType_GhoulYell);
      break;
    case kAIStimulus_SuspiciousNoise:
    case kAIStimulus_DrainKillNoise:
    case kAIStimulus_SoundTrap:
      learn(knowledge.stimuli.suspiciousNoise, kAIEventType_SuspiciousNoise);
      // Several types share this branch, so the type itself is tested. The assignment also clears
      // the flag when an ordinary noise follows a sound trap.
      knowledge.stimuli.suspiciousNoiseIsSoundTrap = stimulus.def.type == kAIStimulus_SoundTrap;
      break;
    default:
      break;
  }
}

// Returns the seconds that the guard needs to become certain while it perceives all stimuli of the source.
float AISensor::GetAcquireTime(const hkvVec3& position) const
{
  // This also avoids a division by zero below. UpdateRecord turns a time of 0 into immediate
  // certainty.
  if (m_Config.Distance <= 0.0f)
    return 0.0f;
  const AvatarConcealment concealment;
  // An exponent above 1 keeps the time short until the source is near the end of the view. With a
  // distance of 1000, an exponent of 2, times from 0.5 to 2.5 seconds and no boosts, a source at
  // 500 has a farness of 0.25 and takes 1 second. Beyond the view distance, the clamp holds the
  // time at its maximum.
  const float farness = std::pow(position.GetDistanceTo(m_EyePos) / (m_Config.Distance * concealment.distanceFactor),
                                 m_Config.ExponentialFactor * concealment.exponentFactor);
  return std::lerp(m_Config.MinAcquireTime, m_Config.MaxAcquireTime * concealment.acquireTimeFactor,
                   std::clamp(farness, 0.0f, 1.0f));
}

void AISensor::UpdateRecord(const AIStimulusInstance& stimulus)
{
  VisBaseEntity_cl* source = stimulus.source.Get();
  // Definition and source together identify a record, so the parts of one body add up in a single
  // record. Stimuli without a source share one record for each definition.
  auto record = std::ranges::find_if(m_Records, [&](const AISenseRecord& candidate) {
    return candidate.stimulusDef == &stimulus.def && candidate.source.Get() == source;
  });
  if (record == m_Records.end())
    record =
        m_Records.insert(record, {.stimulusDef = &stimulus.def, .source = source, .stimulusDebugID = stimulus.debugId});

  const float acquireTime = GetAcquireTime(stimulus.position);
  record->lastSenseTime = m_Context.zone->clock;
  // If several parts are seen in a frame, the last one processed sets the position and the gain.
  record->pos = stimulus.position;
  ++record->numSensesInSequence;
  // A frame of 0.02 seconds and an acquire time of 0.5 seconds give a gain of 0.04, so certainty
  // takes 25 frames with all parts in view.
  record->awarenessGain = acquireTime > 0.0f ? GetFrameTime() / acquireTime : 1.0f;
  const auto* character = VCast<GrannyEntity>(source);
  if (stimulus.def.type == kAIStimulus_AvatarVisible && character)
    record->motion = character->GetRagdollSpineVelocity();
}

void AISensor::UpdateAwareness(AIStimulusType type, int minStimuli, ptrdiff_t allStimuli)
{
  // The parts below the minimum don't count towards the share, so the minimum itself already gives
  // a small gain.
  const int counted = std::max(minStimuli - 1, 0);
  for (AISenseRecord& record : m_Records)
  {
    if (record.stimulusDef->type != type)
      continue;
    if (record.numSensesInSequence >= minStimuli)
    {
      // With a minimum of 2 out of 6 parts, seeing 2 gives (2 - 1) / (6 - 1) = 0.2 of the gain,
      // and seeing all 6 gives the full gain.
      const float share =
          static_cast<float>(record.numSensesInSequence - counted) / static_cast<float>(allStimuli - counted);
      // The limit makes the awareness exactly 1, which the comparisons with 1.0f further down rely
      // on.
      record.awareness = std::min(record.awareness + share * record.awarenessGain, 1.0f);
      record.cooldownDelay = m_Config.AwarenessCooldownDelay;
      continue;
    }
    // Seeing too few parts counts as seeing nothing. The delay runs out first, then the awareness
    // falls: with a delay of 2 seconds and a rate of 0.25, full awareness is gone after about 6
    // seconds. MayForget holds up only the delay, not a fall that has already begun.
    if (record.cooldownDelay > 0.0f && MayForget(record))
      record.cooldownDelay -= GetFrameTime();
    if (record.cooldownDelay <= 0.0f)
      record.awareness = std::max(record.awareness - GetFrameTime() * m_Config.AwarenessCooldownRate, 0.0f);
  }
}

// False while the guard can't see because it is behind its cover or still turning towards the threat. Then its
// awareness must not fall, unless the avatar has moved away meanwhile.
bool AISensor::MayForget(const AISenseRecord& record) const
{
  constexpr float kElsewhere = 300.0f;
  const VisBaseEntity_cl* source = record.source.Get();
  // The record holds the place where the avatar was last perceived. If the avatar is now 400 away
  // from it, the delay runs even while the guard is in cover. With the console variable off, it
  // runs in any case.
  return !ai_sensor_newAwarenessCooldownLogic || MayAwarenessCoolDown() ||
         (record.stimulusDef->type == kAIStimulus_AvatarVisible && source &&
          source->GetPosition().GetDistanceTo(record.pos) > kElsewhere);
}

bool AISensor::MayAwarenessCoolDown() const
{
  const AIKnowledge& knowledge = *m_Context.knowledge;
  // While the guard moves, its aim doesn't matter. Only the way to a firing position holds up the
  // cooldown.
  if (knowledge.moving)
    return !knowledge.movingToFiringPosition;
  // Without a request to aim, there is no turn to wait for.
  if (knowledge.aimRequestCount <= 0)
    return true;
  return IsExposedForCooldown() && m_Context.enemy->m_Aim.HasSettled();
}

bool AISensor::IsExposedForCooldown() const
{
  return !IsAimingPrevented(m_Context);
}

void AISensor::UpdateThreatKnowledge()
{
  AIKnowledge& knowledge = *m_Context.knowledge;
  // The entity is valid for one frame only: it is set again below if enough of the avatar is seen
  // now.
  knowledge.seen.threatEntity = nullptr;
  const auto record = std::ranges::find(m_Records, kAIStimulus_AvatarVisible,
                                        [](const AISenseRecord& candidate) { return candidate.stimulusDef->type; });
  if (record == m_Records.end())
    return;

  const bool isSeen = record->numSensesInSequence >= AvatarConcealment().minStimuli;
  if (record->awareness == 1.0f)
  {
    // avatarAwareness still holds the value of the last update here, so the event is raised once,
    // when the awareness reaches 1. For this reason the new value is stored only after this block.
    if (knowledge.avatarAwareness < 1.0f)
      knowledge.events[kAIEventType_JustBecameFullyAwareOfAvatar] = true;
    // A falling awareness doesn't clear this flag here; AIResetAvatarAwareness does.
    knowledge.fullyAwareOfAvatar = true;
    if (isSeen)
      LocateThreat(*record);
  }
  knowledge.avatarAwareness = record->awareness;
  if (!isSeen)
    return;
  // These two are set even while the guard is still uncertain, whereas the fields in LocateThreat
  // require full awareness.
  knowledge.seen.threatEntity = record->source;
  knowledge.seen.threatSensedPos = record->pos;
}

void AISensor::LocateThreat(const AISenseRecord& record) const
{
  constexpr float kAimHeight = 0.75f;  // the chest, as a part of the height of an upright body
  AIKnowledge& knowledge = *m_Context.knowledge;
  const VisBaseEntity_cl* source = record.source.Get();
  const auto* character = VCast<GrannyEntity>(source);
  const vPhysXCharacterController* capsule = character ? character->GetController() : nullptr;
  // The record holds the position of a single body part, so the position of the entity is
  // preferred while it exists.
  knowledge.seen.threatPos = source ? source->GetPosition() : record.pos;
  knowledge.seen.threatMotion = record.motion;
  // A capsule has a half sphere at each end, so a cylinder of 120 with a radius of 30 is 180 high.
  // The guard then aims at 135, or at the full 180 if the avatar sneaks. Without a capsule both
  // heights are 0.
  knowledge.seen.threatHeight = capsule ? capsule->GetCapsuleHeight() + 2.0f * capsule->GetCapsuleRadius() : 0.0f;
  knowledge.seen.threatAimHeight =
      knowledge.seen.threatHeight * (character && character->GetMoveType() == MOVE_SNEAK ? 1.0f : kAimHeight);
  knowledge.seen.threatFullySeenTime = m_Context.zone->clock;
}

void AISensor::UpdateCorpseKnowledge()
{
  AIKnowledge& knowledge = *m_Context.knowledge;
  for (const AISenseRecord& record : m_Records)
  {
    const bool isCorpse = record.stimulusDef->type == kAIStimulus_Corpse && record.awareness == 1.0f;
    // A record can stay at full awareness for many frames, so the event is raised only when Add
    // accepts the corpse as new. Add comes last in the condition, so that a corpse isn't known
    // before the guard is certain of it.
    if (!isCorpse || !m_Context.knownCorpses->Add(record.source.Get()))
      continue;
    // If two corpses become certain in the same frame, the later record gives the place.
    knowledge.stimuli.corpse = {.pos = record.pos, .StimulusDebugID = record.stimulusDebugID};
    knowledge.events[kAIEventType_Corpse] = true;
  }
}

void AISensor::ForgetAvatar()
{
  // The records stay in the list, so the next sighting continues them from an awareness of 0.
  for (AISenseRecord& record : m_Records)
    if (record.stimulusDef->type == kAIStimulus_AvatarVisible)
      record.awareness = record.awarenessGain = 0.0f;
}

void AIResetAvatarAwareness(AIContext& context)
{
  context.knowledge->avatarAwareness = 0.0f;
  context.knowledge->fullyAwareOfAvatar = false;
  context.knowledge->seen.threatFullySeenTime = 0.0f;
  // The knowledge alone isn't enough: the next Update would copy the old awareness back from the
  // record and, if it were 1, report the avatar as newly recognized.
  context.sensor->ForgetAvatar();
}

// Queries

bool AISensor::GetViewParameters(float& angleX, float& angleY, float& distance, float& distanceNear,
                                 float& full360Radius) const
{
  angleX = m_Config.AngleX;
  angleY = m_Config.AngleY;
  // This distance is measured from the eye, unlike m_ViewDistance, which also includes
  // DistanceNear.
  distance = m_Config.Distance * AvatarConcealment().distanceFactor;
  distanceNear = m_Config.DistanceNear;
  full360Radius = m_Config.Full360DegViewRadius;
  return true;
}

void AISensor::ReportToAwarenessRadar(AwarenessRadar& radar) const
{
  // Senses stand still in rooms that aren't shown, and while the AI is blocked. The player would look for a guard
  // behind a closed door, or for one who lies before him.
  Enemy& enemy = *m_Context.enemy;
  if (!enemy.IsUpdatedThisFrame() || !enemy.IsActive())
    return;
  // This is the minimum that UpdateAwareness uses, so a guard whose awareness is merely cooling
  // down isn't reported. The counts are those of the last Update.
  const int minStimuli = AvatarConcealment().minStimuli;
  const bool seesAvatar = std::ranges::any_of(m_Records, [&](const AISenseRecord& record) {
    return record.stimulusDef->type == kAIStimulus_AvatarVisible && record.numSensesInSequence >= minStimuli;
  });
  if (seesAvatar)
    radar.ReportAwareness(m_Context.knowledge->avatarAwareness, &enemy);
}

// Saved games

static void ExchangeSenseRecord(VaelSaveGame& stream, AISenseRecord& record)
{
  VString type = record.stimulusDef ? GetAIName(record.stimulusDef->type) : "";
  stream.Exchange(type);
  // The definition is saved by name, because a pointer has no meaning in another session. This
  // lookup runs when writing too. An unknown name must give null, which Serialize uses to sort out
  // the record.
  record.stimulusDef = FindAIStimulusDef(ParseAIStimulusType(type.AsChar()));
  // The same calls read and write, so their order is the format of the saved game.
  stream.Exchange(record.lastSenseTime);
  stream.Exchange(record.pos);
  stream.Exchange(record.motion);
  stream.Exchange(record.numSensesInSequence);
  ExchangeEntityWeakRef(stream, record.source);
  stream.Exchange(record.awarenessGain);
  stream.Exchange(record.awareness);
  stream.Exchange(record.cooldownDelay);
  stream.Exchange(record.stimulusDebugID);
}

void AISensor::Serialize()
{
  constexpr size_t kSmallestRecord = 50;
  VaelSaveGame& stream = *GetSaveStream();
  // The number and order of the types are part of the format: one more type would shift everything
  // that follows in the stream.
  for (int type = kAIStimulus_Invalid + 1; type < kAICount<AIStimulusType>; ++type)
    stream.Exchange(m_BlockedUntil[type]);
  stream.Exchange(m_EyePos);
  VString modification = m_Modification.name;
  stream.Exchange(modification);
  const int32_t count = stream.ExchangeCount(m_Records.size(), kSmallestRecord);
  if (stream.IsWriting())
  {
    for (AISenseRecord& record : m_Records)
      ExchangeSenseRecord(stream, record);
    return;
  }

  ClearSensorConfig();  // the behaviour tree selects the configuration again when it is read
  // Only the name was saved, so the values come from the present definitions. An unknown name
  // leaves the guard without a modification.
  const AISensorModification* known = FindAISensorModification(modification.AsChar());
  m_Modification = known ? *known : AISensorModification();
  m_Records.resize(static_cast<size_t>(count));
  // resize keeps the elements that were there before, so each one is emptied before it is read.
  for (AISenseRecord& record : m_Records)
    ExchangeSenseRecord(stream, record = {});
  // Records without a definition can go only now, because their data had to be read to reach the
  // next one. They must go, since the other methods use stimulusDef without a test.
  m_Records.remove_if([](const AISenseRecord& record) { return !record.stimulusDef; });
}

// Debugging

static std::vector<AIStimulusType> ParseStimulusFilter(const char* typeFilter)
{
  std::vector<AIStimulusType> types;
  for (const VString& name : SplitString(typeFilter, ' ', true))
  {
    // A bad name is reported and taken out again, and the rest of the filter still applies.
    types.push_back(ParseAIStimulusType(name.AsChar()));
    if (types.back() != kAIStimulus_Invalid)
      continue;
    DebugWarning("AISensor::DebugShowSenseRecords: bad AIStimulusType name: '%s'\n", name.AsChar());
    types.pop_back();
  }
  return types;
}

void AISensor::DebugShowSenseRecords(const char* typeFilter) const
{
  if (!IsDebugOutputEnabled())
    return;
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  const hkvVec3 halfSize(5.0f, 5.0f, 5.0f);
  shapes.AddAABB(m_EyePos - halfSize, m_EyePos + halfSize, VColorRef(0, 255, 255));
  const std::vector<AIStimulusType> types = ParseStimulusFilter(typeFilter);
  for (const AISenseRecord& record : m_Records)
  {
    const AIStimulusType type = record.stimulusDef->type;
    // The text is tested and not the list, so a filter made up of bad names shows nothing instead
    // of everything.
    if (*typeFilter && std::ranges::find(types, type) == types.end())
      continue;
    const float calmness = 1.0f - std::clamp(record.awareness, 0.0f, 1.0f);
    // An awareness of 0.25 leaves a calmness of 0.75 and thus a green value of 191.
    const VColorRef color(255, static_cast<uint8_t>(calmness * 255.0f), 0);  // from yellow to red
    shapes.AddAABB(record.pos - halfSize, record.pos + halfSize, color);
    shapes.AddLine(record.pos, record.pos + record.motion, color);
    shapes.AddArrow(m_EyePos, record.pos, color);
    shapes.AddText(FormatString("%s (age: %f) (num senses in current sequence: %i)", GetAIName(type),
                                m_Context.zone->clock - record.lastSenseTime, record.numSensesInSequence),
                   color, 0.0f, (m_EyePos + record.pos) * 0.5f);
  }
}

bool AISensor::IsTypeDisabled(AIStimulusType type)
{
  return s_IsTypeDisabled[type];
}

void AISensor::RegisterConsoleVariables()
{
  // Each variable is bound to its element of the array that CanPerceive reads, so a change affects
  // all guards at once.
  for (int type = kAIStimulus_Invalid + 1; type < kAICount<AIStimulusType>; ++type)
    new ConsoleBoolVariable(s_IsTypeDisabled[type],
                            FormatString("ai_disabled_%s", GetAIName(static_cast<AIStimulusType>(type))).AsChar(),
                            "whether or not any AI can perceive this stimulus type");
  new ConsoleFloatVariable(
      ai_soundTravelDebugDuration, "ai_soundTravelDebugDuration",
      "how long (in seconds) to draw debug arrows for visualizing sound traveling of audible stimuli");
  new ConsoleBoolVariable(ai_sensor_newAwarenessCooldownLogic, "ai_sensor_newAwarenessCooldownLogic", "");
}
