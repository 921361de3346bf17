/*
 * Builds an enemy from its character definition, runs its AI each frame and takes it apart again.
 * PrepareResources creates the AI and collects the setup values, which InitFunction then applies;
 * ReleaseAI deletes the AI, so many methods test m_AIData first. Each frame, ThinkFunction
 * refreshes what the AI reads, updates the AI and then lets body, weapon and effects follow.
 * Cutscenes wait in the AI data until UpdateAI answers them, and the enemy's state decides whether
 * they have to ask at all.
 */
#include "Game/AI/Enemy/Enemy.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Enemy/EnemyViewCone.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Weapons/Projectiles.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"
#include "Game/World/JobList.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"
#include "Game/World/VaelTechLevel.h"
#include "Game/World/Zones/ZoneSceneManager.h"

V_DEFINE_CLASS(Enemy, GrannyEntity, GameModule);
V_REGISTER_VARIABLES(Enemy, BuildVariableList, "Guy with guns and stuff walking around shooting things");

// Activates or deactivates an enemy when its layer is switched. A dead enemy stays dead.
static void SetEnemyActive(Enemy& enemy, bool active)
{
  // SetActive would overwrite the dead state, so only the equipment of a corpse is switched.
  if (enemy.GetState() == kEnemyState_Dead)
    return enemy.ShowEquipment(active);
  if (!active)
    return enemy.Deactivate();
  enemy.SetActive(true, true);
  enemy.ShowEquipment(true);
}

static const bool s_IsEnemyKindRegistered = RegisterObjectKind<Enemy>({.setActive = SetEnemyActive});

void Enemy::BuildVariableList(VARIABLE_LIST& list)
{
  GrannyEntity::BuildVariableList(list);
  list.Add<&Enemy::m_BloodPoints>("BloodPoints", "1",
                                  "Amount of blood points left in this enemy (for the player to suck out)");
  list.Add<&Enemy::m_MeleeCounterPercentage>(
      "MeleeCounterPercentage", "50", "Probability in percent (0 to 100) to counter an melee attack from the front");
  list.Add<&Enemy::m_IsLastKillAllowed>("LastKillAllowed", "TRUE", "Set to FALSE to disallow last kills on this enemy");
  list.Add<&Enemy::m_HasFlashlight>("HasFlashlight", "FALSE", "Attaches a Flashlight to the weapon");
  list.Add<&Enemy::m_CharacterDefSubID>("AICharacterDefSubID", "", "to distinguish AIs with same models");
  // Has no member behind it; OnVariableValueChanged turns the text into a state.
  list.AddWithoutMember("Active", "SHOW",
                        "Whether the enemy is active or not. Inactive enemies can be activated with ShowHideNode. "
                        "SHOW_NOBRAIN makes the enemy visible, but with deactivated brain.",
                        "SHOW/HIDE/SHOW_NOBRAIN", VULPTYPE_ENUM);
  list.Add<&Enemy::m_IsSelectable>("Selectable", "TRUE",
                                   "If false, this enemy is not selectable by the player. ONLY USE FOR INACTIVE "
                                   "ENEMIES! Else you create unstoppable foes.");
  list.Add<&Enemy::m_IsReinforcementFutzi>(
      "IsReinforcementFutzi", "FALSE",
      "If true, this guy will be activated for reinforcement when the zone gets hostile.");
  list.Add<&Enemy::m_PreserveWeaponStateInIdle>(
      "PreserveWeaponStateInIdle", "FALSE",
      "If true, this guy will no longer explicitly holster his weapon when becoming idle (i. e. if the weapon was "
      "pulled, it will stay pulled).  ");
}

Enemy::Enemy() = default;

Enemy::~Enemy() = default;

// Coming to life

bool Enemy::PrepareResources()
{
  // A true result is passed on at once, before any AI object is made.
  if (GrannyEntity::PrepareResources())
    return true;
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  // Remembered for IsInHomeZone; ChangeZone leaves it as it is. It is -1 without a zone manager.
  m_HomeZoneIndex = zones ? zones->GetZoneIndex(VCast<ZoneResource>(GetParentZone())) : -1;
  AddMissingComponents();
  SetTraceAccuracy(kTrace_Mesh);

  // The data must exist before the instance, which is given a reference to it. ReleaseAI deletes
  // them in the opposite order.
  m_AIData = std::make_unique<EnemyAIData>(*this);
  m_AIInstance = std::make_unique<AIInstance>(*this, *m_AIData);
  m_CharacterSetup = std::make_unique<EnemyCharacterSetup>();
  // Fills the setup, which waits in m_CharacterSetup until InitFunction applies it.
  m_AIInstance->EngineInitFunction(*m_CharacterSetup, m_CharacterDefSubID.AsChar());
  return false;
}

// Adds the components that the level has not given the enemy. The steerer isn't marked as made by code, because its
// move would then not be saved.
void Enemy::AddMissingComponents()
{
  if (!FindComponent<GrenadeCurveCalculator>())
  {
    auto* calculator = new GrenadeCurveCalculator;
    calculator->SetMadeByCode(true);
    AddComponent(calculator);
  }
  if (!FindComponent<VaelTechLevel>())
  {
    auto* techLevel = new VaelTechLevel;
    techLevel->SetMadeByCode(true);
    AddComponent(techLevel);
    // Set after AddComponent, because the values depend on the character's type.
    techLevel->m_File = "Enemy\\enemy.xml";
  }
  if (!FindComponent<VaelSteerer>())
    AddComponent(new VaelSteerer);
}

void Enemy::InitFunction()
{
  GrannyEntity::InitFunction();
  // Creates the weapon, so it has to run before the equipment is hidden below.
  ApplyCharacterDef();
  SetThinkFunctionStatus(true);
  if (IsDeactivatedAndHidden())
    ShowEquipment(false);
  else if (!IsVisible())
    SetVisible(true);
  if (GetController())
    GetController()->SetControllerGravityEnabled(false);
  if (m_HasFlashlight)
    m_Flashlight.Create(GetPosition());
  CreateEnergyWeaponParts();
  TriggerBoxEntity_cl::AddObservedEntity(this);
  // An enemy that isn't selectable is never registered; ReleaseAI unregisters without asking.
  if (SelectionManager* selection = GetSelectionManager(); selection && m_IsSelectable)
    selection->RegisterEntity(this);
}

void Enemy::ApplyCharacterDef()
{
  // Takes the setup over and deletes it at the end of this method. A second call would find a null
  // pointer, unless PrepareResources has made a new setup.
  const std::unique_ptr<EnemyCharacterSetup> setup = std::move(m_CharacterSetup);
  UpdateBrainGuardPoints();
  CreateWeapon(setup->weaponDef);
  m_AIData->spitWeaponDef = g_WeaponDefs.Find(setup->spitWeaponDef);
  if (!setup->animSet.IsEmpty())
    SetAnimationSet(setup->animSet);
  // Must be set before ApplyTechLevelValues, which chooses the values by this type.
  m_CharacterType = setup->characterType;
  ApplyTechLevelValues();
  // The comparison is case-sensitive, like the one in Avatar::Avatar.
  if (!VaelGame::Get()->m_SceneName.Contains("sanctuary"))
  {
    m_FootstepEventPrefix = setup->footStepPrefix;
    PreloadFootstepSounds();
  }
  // Assigned after the tech level values have been read, so the number from the character
  // definition is the one that stays.
  m_HitPoints = setup->hitPoints;

  m_CorpseStimuli = std::make_unique<AIStimulusWrapperSet>(this);
  for (const BoneIndices bone : kCorpseStimulusBones)
    m_CorpseStimuli->AddWrapper(kAIStimulus_Corpse, bone, false);
}

// Applies the properties that designers have set for the enemy's character type.
void Enemy::ApplyTechLevelValues()
{
  constexpr std::string_view kPrefix = "kAICharacterType_";
  auto* techLevel = FindComponent<VaelTechLevel>();
  // Relies on the order of the enum: types up to kAICharacterType_Default get no values.
  if (!techLevel || m_CharacterType <= kAICharacterType_Default)
    return;
  // Keeps a subtype that begins with "manual_". Otherwise the type's name is used without its
  // prefix of 17 characters, so "kAICharacterType_Ghoul" becomes "Ghoul". A name shorter than the
  // prefix would make substr throw.
  if (!techLevel->m_SubType.BeginsWith("manual_"))
    techLevel->m_SubType = std::string_view(GetAIName(m_CharacterType)).substr(kPrefix.size());
  techLevel->ReadValues();
}

// Removal. If an enemy is removed while its zone loads, neither InitFunction nor DeInitFunction is called.

void Enemy::DeInitFunction()
{
  if (m_HeldGrenade)
    VisGame_cl::RemoveEntity(m_HeldGrenade.Get());
  RemoveWeapon();
  DisposeRefObject(m_FadeOutChain);
  FinishAIStateEffects();
  m_Flashlight.Release();
  m_EnergyPacks.Remove();
  GrannyEntity::DeInitFunction();
}

void Enemy::OnDispose()
{
  GrannyEntity::OnDispose();
  ReleaseAI();
}

bool Enemy::ReleaseResources()
{
  ReleaseAI();
  return GrannyEntity::ReleaseResources();
}

// Called from both OnDispose and ReleaseResources, because DeInitFunction may not run. It
// therefore has to bear a second call: m_AIData is tested, and resetting an empty pointer does
// nothing.
void Enemy::ReleaseAI()
{
  TriggerBoxEntity_cl::RemoveObservedEntity(this);
  g_Callbacks.OnJobNotification.DeregisterCallback(this);
  if (SelectionManager* selection = GetSelectionManager())
  {
    selection->UnregisterEntity(this);
    selection->RemoveEntityFromLists(this);
  }
  // Waiting cutscenes must get their answer before the data that lists them is deleted.
  if (m_AIData)
    m_AIData->cutsceneLinks.CancelPending();
  m_AIInstance.reset();
  m_AIData.reset();
  m_CharacterSetup.reset();
  m_CorpseStimuli.reset();
}

// Each frame

void Enemy::PreThinkFunction()
{
  GrannyEntity::PreThinkFunction();
  // The timer may drop below zero in one frame; the effect then ends in the next.
  if (m_AIStateEffectTimer <= 0.0f)
    m_AIStateEffect = AIStateEffect::None;
  else
    m_AIStateEffectTimer -= Vision::GetTimer()->GetTimeDifference();
}

void Enemy::ThinkFunction()
{
  GrannyEntity::ThinkFunction();
  static const int element = GetProfilingElementId(kNoProfilingElement, "Enemy think");
  const VProfilingScope profiling(element);
  // Without a full update the AI doesn't think, but waiting cutscenes still need an answer.
  if (!IsUpdatedThisFrame())
    return UpdateAI(false);
  DrawDebug();
  if (Weapon* weapon = GetWeapon())
    weapon->UpdatePosAndOri();
  // Comes before the AI update, so that the AI decides with the length of this frame.
  UpdateRemainingPathLength();
  UpdateAI(true);
  UpdateRecovery();
  UpdateConfusion();
  UpdateUpperBodyLayer();
  UpdateEnergyWeaponParts();
  UpdateFlashlight();
  UpdateAIStateEffects();
  if (m_SpitShot && m_SpitShot->IsFinished())
    Projectile::ProcessFinishedShot(*m_AIData->spitWeaponDef, *m_SpitShot, this);
}

void Enemy::UpdateRemainingPathLength()
{
  const VaelSteerer* steerer = GetSteerer(this);
  // A target at 12 and a position of 4.5 along the path leave 7.5. Without a steerer or a path the
  // length is 0.
  if (m_AIData)
    m_AIData->remainingPathLength =
        steerer && steerer->GetPath() ? steerer->GetTargetArcPosition() - steerer->GetArcPosition() : 0.0f;
}

// Updates the AI and answers the cutscenes that want to control the enemy. They get control without asking while level
// scripts block the AI, and also if the enemy is dead or deactivated. Otherwise, those that the AI has not accepted in
// its update are cancelled.
void Enemy::UpdateAI(bool runsAI)
{
  if (!m_AIData)
    return;
  EnemyCutsceneLinks& cutscenes = m_AIData->cutsceneLinks;
  if (VaelGame::Get()->IsBlocked(BlockKind::Ai))
  {
    // The blocked AI can't end its actions, which would walk the victim of a takedown away from the avatar.
    constexpr int kTakedown = static_cast<int>(BrainHookType::InstantKill);
    // Needed only for a takedown that is still waiting; one that has been accepted must not abort
    // the AI again.
    if (cutscenes.HasPendingCutscene(kTakedown) && !cutscenes.HasAcceptedCutscene(kTakedown))
      m_AIInstance->AbortForCutscene();
    cutscenes.CapturePending();
  }
  else
  {
    // Runs before the pending cutscenes are cancelled, since this is the AI's chance to accept
    // them. If it is skipped, an active enemy refuses all that are waiting.
    if (runsAI)
      m_AIInstance->Update();
    if (IsActive())
      cutscenes.CancelPending();
    else
      cutscenes.CapturePending();
  }
  UpdateCorpseStimuli();
}

// The upper body has a layer of its own only while it moves differently from the legs.
void Enemy::UpdateUpperBodyLayer()
{
  // May be null, so it is tested below before a string_view is made from it.
  const char* action = GetActiveMoveStateName();
  const bool movesSideways = IsNodeParameterInRange();
  if (movesSideways && GetAnimationSetName() == "Enemy")
    m_UpperBody.StartLowering();
  else if (!IsWeaponBusy() && action && std::string_view(action) == "Weapon" && m_UpperBody.state != LayerState::AtRest)
    m_UpperBody.state = LayerState::Raising;
}

// Body

// A corpse gets no capsule, even when its layer is shown again.
void Enemy::AttachCharacterController()
{
  // The exception is a dead enemy that stays on its feet, which keeps its capsule.
  if (m_State == kEnemyState_Dead && !StaysOnFeet())
    return;
  GrannyEntity::AttachCharacterController();
  if (GetController())
    GetController()->SetControllerGravityEnabled(false);
}

int Enemy::GetRagdollCollisionGroup() const
{
  // Dead and deactivated enemies both count as debris here.
  return m_State == kEnemyState_Normal ? kCollisionGroup_EnemyRagdoll : kCollisionGroup_Debris;
}

int Enemy::GetControllerCollisionGroup() const
{
  return kCollisionGroup_Enemy;
}

// Steerer

void Enemy::OnSteeringStopped()
{
  if (m_AIData)
    m_AIData->moveState = kEnemyMoveState_Stopped;
}

void Enemy::OnSteeringArrived(const hkvVec3& /*destination*/)
{
  if (m_AIData)
    m_AIData->moveState = kEnemyMoveState_Arrived;
}

void Enemy::OnSteeringStarted()
{
  if (!m_AIData)
    return;
  m_AIData->moveState = kEnemyMoveState_Moving;
  // Done at once, so that the AI doesn't see the length of the previous path until the next think.
  UpdateRemainingPathLength();
}

// State

void Enemy::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  GrannyEntity::OnVariableValueChanged(variable, text);
  if (std::string_view(variable->GetName()) != "Active")
    return;
  const std::string_view value = text;
  // "SHOW" must match exactly, while "true" may have any letter case. "SHOW_NOBRAIN" leaves the
  // enemy deactivated but shows its equipment; any other text hides that too.
  const bool isActive = value == "SHOW" || VString(value).EqualsI("true");
  SetActive(isActive, true);
  ShowEquipment(isActive || value == "SHOW_NOBRAIN");
}

bool Enemy::IsCombatantType() const
{
  // Lists the exceptions, so a newly added character type counts as a combatant.
  return m_CharacterType != kAICharacterType_Invalid && m_CharacterType != kAICharacterType_CivGood &&
         m_CharacterType != kAICharacterType_Vampire;
}

bool Enemy::IsBoss() const
{
  // There is no flag for bosses: an active combatant that can't be confused is taken for one.
  return IsActive() && IsCombatantType() && !CanBeConfused();
}

bool Enemy::IsUntouchable() const
{
  return !IsVisible() || m_IsBeaming || m_IsBeingKilled || IsRecovering() || IsFadingOut();
}

bool Enemy::IsUndead() const
{
  return m_CharacterType == kAICharacterType_Ghoul || m_CharacterType == kAICharacterType_GhoulHeavy ||
         m_CharacterType == kAICharacterType_Vampire;
}

VampireVisionKind Enemy::GetVampireVisionHighlight() const
{
  if (m_State == kEnemyState_Deactivated)
    return VampireVisionKind::None;
  const bool isDead = m_State == kEnemyState_Dead;
  // Chosen for everyone, but used only if the enemy isn't undead. A dead ghoul keeps the undead
  // highlight, and isDead is passed on separately.
  const VampireVisionKind human = isDead ? VampireVisionKind::DeadHuman : VampireVisionKind::LivingHuman;
  return ApplyHighlightProperty(IsUndead() ? VampireVisionKind::Undead : human, isDead);
}

void Enemy::SetActive(bool active, bool withSteerer)
{
  // Replaces any earlier state, even that of a dead enemy, which is why SetEnemyActive tests for
  // death first.
  m_State = active ? kEnemyState_Normal : kEnemyState_Deactivated;
  if (VaelSteerer* steerer = GetSteerer(this); steerer && withSteerer)
    steerer->SetEnabled(active);
  // Deactivating switches the laser off, but activating doesn't switch it on again.
  if (Weapon* weapon = GetWeapon(); weapon && !active)
    weapon->SetLaserWanted(false);
}

void Enemy::Deactivate()
{
  if (IsDeactivatedAndHidden())
    return;
  if (m_AIData)
    m_AIData->cutsceneLinks.ReleaseEnemy();  // the cutscenes go on without the enemy
  SetActive(false, true);
  ShowEquipment(false);
  FinishAIStateEffects();
}

void Enemy::ChangeZone(ZoneResource* zone)
{
  // Told first, while the enemy's parent zone is still the old one.
  if (m_AIInstance)
    m_AIInstance->ChangeZone(zone);
  SetParentZone(zone);
  for (int i = 0; i < GetNumChildren(); ++i)
    GetChild(i)->SetParentZone(zone);
  // Adds the new zone to those that request the mesh file, which is looked up by its name without
  // folder and extension.
  if (GetMesh())
    GrannyFileCache::AddRequester(VPathHelper::GetFilenameNoExt(GetMesh()->GetFilename().AsChar()).View(),
                                  ZoneSceneManager::Get()->GetZoneIndex(zone));
}

bool Enemy::IsInHomeZone() const
{
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  // Without a zone manager every place counts as home.
  return !zones || zones->GetZoneIndex(VCast<ZoneResource>(GetParentZone())) == m_HomeZoneIndex;
}

// Guard post

void Enemy::UpdateBrainGuardPoints()
{
  // Clears the old post first, so an enemy without a BrainGuardPoint guards the place where it
  // stands and gets its patrol path back.
  SetGuardPosition(hkvVec3::Unset(), hkvVec3::Unset(), false);
  for (IVObjectComponent* component : GetComponents())
  {
    if (const auto* point = VCast<BrainGuardPoint>(component))
      point->Apply(*this);
  }
}

// A guard position suspends the patrol.
void Enemy::SetGuardPosition(const hkvVec3& position, const hkvVec3& direction, bool isDefensePoint)
{
  if (!m_AIData)
    return;
  // Both vectors must be valid. Callers pass unset ones to remove the post.
  const bool isSet = position.IsValid() && direction.IsValid();
  const bool isStillTurning = m_Turn.isTurning && !m_Turn.isFinished;
  m_AIData->guardPosition = isSet ? position : GetPosition();
  // During a turn the present direction is only a stage of it, so the direction at its end is
  // taken.
  m_AIData->guardDirection = isSet ? direction : isStillTurning ? m_Turn.direction : GetDirection();
  m_AIData->isDefensePoint = isSet && isDefensePoint;
  // The path stays in m_PatrolPath, from which it returns when the post is removed.
  m_AIData->patrolPath = isSet ? nullptr : m_PatrolPath;
}

void Enemy::SetPatrolPath(VisPath_cl* path)
{
  m_PatrolPath = path;
  if (m_AIData)
    m_AIData->patrolPath = path;
}

// Cutscenes

void Enemy::AttachCutscene(Cutscene* cutscene)
{
  // Only puts the cutscene in the queue; the next UpdateAI accepts, captures or cancels it.
  if (m_AIData)
    m_AIData->cutsceneLinks.AddPending(cutscene);
}

// The AI ends its actions first, because their end would break off the cutscene's animations.
void Enemy::YieldTo(Cutscene& takedown)
{
  if (m_AIInstance)
    m_AIInstance->AbortForCutscene();
  takedown.BeginAtOnce();
  if (m_AIData)
    m_AIData->cutsceneLinks.AskAgain();
}

void Enemy::SetCutsceneFinished(Cutscene* cutscene)
{
  // Moves the cutscene to the accepted ones and doesn't drop it; DetachCutscene does that.
  if (m_AIData)
    m_AIData->cutsceneLinks.MoveToAccepted(cutscene);
}

void Enemy::DetachCutscene(Cutscene* cutscene)
{
  if (m_AIData)
    m_AIData->cutsceneLinks.Remove(cutscene);
}
