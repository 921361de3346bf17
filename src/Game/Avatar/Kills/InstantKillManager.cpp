/*
 * Runs the avatar's takedowns from the choice of a kill to the release of both characters.
 * SetAvatar registers the callbacks, and the kills are read once the scene has loaded, because
 * each needs its cutscene. StartInstantKill stores the victim, lets ChooseKill pick a kill that
 * fits, and Execute prepares and starts its cutscene. When that ends, OnCutsceneEnded tells the
 * listeners and settles the fate of an aborted drain's victim, but the characters are only
 * restored in Finish, which Abort calls. Until then m_pCurrentKill stays set, and it points into
 * m_Kills.
 */
#include "Game/Avatar/Kills/InstantKillManager.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
constexpr const char* kKillFile = "instant_kills.csv";
constexpr const char* kStinger = "vael/sfx/avatarStingerKill";
constexpr const char* kAbortFlag = "abort_instant_kill";      // scene flag: the current drain must stop
constexpr const char* kWasAbortedFlag = "drain_was_aborted";  // cutscene flag: the drain has stopped early

// Compares the whole name, including upper and lower case.
template <typename Value, size_t Count>
Value FindByName(const std::pair<std::string_view, Value> (&table)[Count], const VString& name, Value otherwise)
{
  const auto found = std::ranges::find(table, name.View(), &std::pair<std::string_view, Value>::first);
  return found == std::end(table) ? otherwise : found->second;
}

// Any text that isn't listed makes a KillType_Kill, which is why that kind has no entry.
constexpr std::pair<std::string_view, KillType> kKinds[] = {
    {"SilentKill", KillType_SilentKill}, {"Drain", KillType_Drain},           {"LastKill", KillType_LastKill},
    {"ShadowPull", KillType_ShadowPull}, {"ShadowGrip", KillType_ShadowGrip}, {"M17Heavy01", KillType_M17Heavy01},
    {"M17Heavy02", KillType_M17Heavy02},
};
// Any has no entry either: it is what LoadKills falls back on, so "front" in small letters would
// mean any side.
constexpr std::pair<std::string_view, InstantKillDirection> kDirections[] = {
    {"NONE", InstantKillDirection::None},   {"FRONT", InstantKillDirection::Front},
    {"BACK", InstantKillDirection::Back},   {"LEFT", InstantKillDirection::Left},
    {"RIGHT", InstantKillDirection::Right}, {"AROUND", InstantKillDirection::Around},
};

// Clears the flag explicitly, so that a value from an earlier kill doesn't remain.
void SetFlag(ConditionFlags& conditions, const char* name, bool isSet)
{
  if (isSet)
    conditions.SetFlag(name);
  else
    conditions.ClearFlag(name);
}

void HoldFeet(GrannyEntity& character, bool isHeld)
{
  character.m_Feet.m_FootIkHold = isHeld;
}

// Drops the victim's weapon, unless it is a holstered pistol. In the hand, it would get in the way of the animations.
void DropWeapon(const Enemy& victim)
{
  const bool isHolstered = victim.GetAnimationSet() == AnimationSet::PistolEnemy && !victim.IsWeaponBusy();
  if (Weapon* weapon = victim.GetWeapon(); weapon && !isHolstered)
    weapon->AttachToHolder(nullptr);
}
}

InstantKillManager& GetInstantKillManager()
{
  // Created at the first call, so it doesn't depend on the order in which static objects of
  // different files are initialised.
  static InstantKillManager manager;
  return manager;
}

// Life

InstantKillManager::~InstantKillManager() = default;

void InstantKillManager::Forget()
{
  // This points into m_Kills, so it must not outlive the kills cleared below.
  m_pCurrentKill = nullptr;
  m_Kills.clear();
  m_pVictim = {};
  m_pForcedDrainTarget = {};
}

void InstantKillManager::SetAvatar(Avatar* avatar)
{
  Forget();
  m_pAvatar = avatar;
  m_bLastKillWasDrain = m_bHasTakenDown = false;
  // Reset must undo both registrations. The kills can't be loaded here yet, because their
  // constructor looks for cutscenes in the scene.
  Vision::Callbacks.OnSceneLoaded.RegisterCallback(this);
  g_Callbacks.OnCutsceneEnded.RegisterCallback(this);
}

void InstantKillManager::Reset()
{
  Forget();
  m_pAvatar = nullptr;
  Vision::Callbacks.OnSceneLoaded.DeregisterCallback(this);
  g_Callbacks.OnCutsceneEnded.DeregisterCallback(this);
}

void InstantKillManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The sender decides what the data is, so it must be checked before the cast. Anything else is
  // taken for the loaded scene.
  if (data->m_pSender == &g_Callbacks.OnCutsceneEnded)
    return OnCutsceneEnded(*static_cast<const CutsceneEndedData&>(*data).m_Cutscene);
  // Deregistered, so that the kills are loaded once for each SetAvatar and not appended again.
  Vision::Callbacks.OnSceneLoaded.DeregisterCallback(this);
  LoadKills();
}

// Preloads the sounds, so that the first takedown doesn't have to read files.
static void PreloadSounds()
{
  VSoundManager::GlobalManager().PreloadEvent(kStinger);
  for (const char* name : {"drain", "pla_kill_punch", "silentkill_front_knockout_punch", "silentkill_back_breakarm_hit",
                           "lastkill_front_salto_kick"})
    VSoundManager::GlobalManager().PreloadEvent(VString("vael/sfx/character/") + name);
}

void InstantKillManager::LoadKills()
{
  PreloadSounds();
  std::vector<VString> lines;
  ReadFileLines(kKillFile, lines);
  // The first damaged line, counted from 1; 0 means none. It can't be mistaken for a real line,
  // since the header is skipped and the smallest value is 2.
  size_t damagedLine = 0;
  for (size_t i = 1; i < lines.size(); ++i)  // the first line is a header
  {
    const std::vector<VString> columns = SplitString(lines[i], ',');
    if (lines[i].IsEmpty())
      continue;
    if (columns.size() < 3)
    {
      damagedLine = damagedLine ? damagedLine : i + 1;
      continue;
    }
    // A line "drain_front,Drain,FRONT" becomes the kill "InstantKill_drain_front" of
    // KillType_Drain, for which the avatar must be in front.
    auto kill = std::make_unique<InstantKill>(columns[0], FindByName(kKinds, columns[1], KillType_Kill),
                                              FindByName(kDirections, columns[2], InstantKillDirection::Any));
    kill->PreCache();
    // Kills without a cutscene in this scene are dropped. The pointer is weak and may become empty
    // later, so FindPlaces tests it again.
    if (kill->m_pCutscene)
      m_Kills.push_back(std::move(kill));
  }
  if (damagedLine)
    VisError_cl::Warning(
        "InstantKillManager::LoadKills: %s:%zu: '%s' is no kill with name, kind and direction; all such "
        "lines are left out",
        kKillFile, damagedLine, lines[damagedLine - 1].AsChar());
}

// The current kill and its victim take no part in this exchange.
void InstantKillManager::ExchangeState()
{
  SaveGameExchangeBool(m_bLastKillWasDrain);
  SaveGameExchangeBool(m_bHasTakenDown);
}

// Start

void InstantKillManager::StartInstantKill(Enemy* victim, bool teleport, KillType kind, KillCounter forceCounter)
{
  V_ASSERT_MAIN_THREAD();
  // Abort refuses a new kill while one is running, and otherwise finishes the previous one. It has
  // to come before m_pVictim changes, because Finish releases whoever is stored there.
  if (!victim || !m_pAvatar || Abort())
    return;
  PlaySoundEvent(kStinger);
  // Must be set before the next two steps: RecordKillAwareness and InstantKill::IsPossible both
  // get the victim from this manager.
  m_pVictim = victim;
  VaelGame::Get()->GetXPSystem().RecordKillAwareness();
  m_pCurrentKill = ChooseKill(teleport, kind);
  // Silent and last kills fall back on an ordinary one if none of their own kind fits. Other kinds
  // simply don't start.
  if (!m_pCurrentKill && (kind == KillType_SilentKill || kind == KillType_LastKill))
    m_pCurrentKill = ChooseKill(teleport, KillType_Kill);
  if (!m_pCurrentKill)
    return;
  // By chance, a teleport is never countered. KillCounter::Yes forces the counter even then.
  const bool isCountered =
      forceCounter == KillCounter::ByChance ? !teleport && DrawCounter(*victim) : forceCounter == KillCounter::Yes;
  m_bTeleportKill = teleport;
  Execute(*victim, isCountered);
}

bool InstantKillManager::IsWanted(const InstantKill& kill, KillType kind) const
{
  // A restriction from the console overrides the kind: with a drain set there, a request for an
  // ordinary kill also gives that drain.
  return m_sRestriction.IsEmpty() ? kill.m_eKind == kind : kill.m_sName == m_sRestriction;
}

// Chooses one of the possible kills at random. Failsafe kills are only used if there is no other.
InstantKill* InstantKillManager::ChooseKill(bool teleport, KillType kind) const
{
  std::vector<InstantKill*> candidates;
  InstantKill* failsafe = nullptr;
  for (const std::unique_ptr<InstantKill>& kill : m_Kills)
  {
    // The cheap test comes first, because IsPossible queries the physics scene. It also writes the
    // places into the kill's cutscene, so the kill that is chosen is already set up.
    if (!IsWanted(*kill, kind) || !kill->IsPossible(teleport))
      continue;
    if (kill->IsFailsafe())
      failsafe = kill.get();
    else
      candidates.push_back(kill.get());
  }
  if (candidates.empty())
    return failsafe;
  // Scales the random number to an index. With 4 candidates, a number in the middle of the range
  // gives index 2. The + 1 keeps the greatest number below the end of the vector.
  return candidates[static_cast<size_t>(EngineRand()) * candidates.size() / (kEngineRandMax + 1)];
}

// Guards who see the avatar coming may parry.
bool InstantKillManager::DrawCounter(const Enemy& victim) const
{
  const AICharacterType type = victim.GetCharacterType();
  const bool canCounter = type == kAICharacterType_Default || type == kAICharacterType_M17Medium;
  // He must be in his normal state, have the avatar in front of him and have him as his target.
  // The number is drawn last: with a percentage of 30, the values 0 to 29 lead to a counter, 0
  // never does and 100 always does.
  return canCounter && victim.GetState() == kEnemyState_Normal && !IsBehindObject(&victim, m_pAvatar) &&
         victim.GetAI() && victim.GetAI()->GetOwnerView().targetEntity.Get() == m_pAvatar &&
         EngineRand() % 100 < victim.m_MeleeCounterPercentage;
}

void InstantKillManager::Execute(Enemy& victim, bool isCountered)
{
  Cutscene& cutscene = *m_pCurrentKill->m_pCutscene.Get();
  // Finish gives the avatar his gravity back.
  if (vPhysXCharacterController* controller = m_pAvatar->GetController())
    controller->SetControllerGravityEnabled(false);
  if (cutscene.IsRunning())
    return;
  // The same cutscene plays each time this kill is used. A flag left from an aborted drain would
  // make OnCutsceneEnded treat this run as aborted too.
  cutscene.ClearFlag(kWasAbortedFlag);
  // Parameter 1 is the victim. InstantKill::IsPossible has already set 2 to 5, the places, unless
  // it left them unset.
  cutscene.SetParam(1, FormatObjectReference(&victim));
  DescribeKill(cutscene.GetParameterMap(), isCountered);
  if (m_pCurrentKill->m_eKind == KillType_Drain && !isCountered)
  {
    HoldFeet(*m_pAvatar, true);
    HoldFeet(victim, true);
  }
  const IAIInstance* ai = victim.GetAI();
  // Noted before the kill begins and read by CountTakedown after it. It covers the victim's whole
  // past, unlike RecordKillAwareness, which looks at the present moment.
  m_WasVictimUnaware = !ai || !(ai->HasBeenSuspicious() || ai->HasBeenFullyAware() || ai->HasBeenHostile());
  victim.m_IsBeingKilled = true;

  ConditionManager& conditions = *ConditionManager::GetSceneConditionManager();
  // The name begins with "InstantKill_", so a match can't be at position 0.
  const bool isCounterKill = m_pCurrentKill->m_sName.Find("counter") > 0;
  // A heavy guard keeps his weapon and tells the scene whether this kill is a counter. The others
  // drop theirs, except when they parry.
  if (victim.GetCharacterType() == kAICharacterType_M17Heavy)
    SetFlag(conditions, "heavy_used_counter", isCounterKill);
  else if (!isCountered)
    DropWeapon(victim);
  cutscene.Start();
  victim.YieldTo(cutscene);
  if (m_ShowFreeAreas)
    m_pCurrentKill->DrawFreeAreas();
  const Weapon* weapon = victim.GetWeapon();
  if (isCountered)
    SetFlag(cutscene, "PISTOL", weapon && weapon->GetDef().name.ContainsI("PistolEnemy"));
}

// Sets the parameters that the IfParamNodes of the cutscene test.
void InstantKillManager::DescribeKill(std::map<VString, VString>& parameters, bool isCountered) const
{
  const KillType kind = m_pCurrentKill->m_eKind;
  const bool isFailsafe = m_pCurrentKill->m_sName.Contains("FailSafe");
  // The parameters stay in the cutscene between runs. A failsafe kill that is neither countered
  // nor a drain sets no KillType, so an old one must go.
  parameters.erase("KillType");
  if (isFailsafe)
    parameters["Teleport"] = m_bTeleportKill ? "true" : "false";
  // A counter takes precedence over a drain, and DrainLength isn't updated then.
  if (isCountered)
    parameters["KillType"] = "InstantKill_Counter";
  else if (kind == KillType_Drain)
  {
    parameters["KillType"] = "InstantKill_Drain";
    parameters["DrainLength"] = FormatString("%f", m_pAvatar->GetSkillManager().GetValue("drain_length"));
  }
  else if (!isFailsafe)
    parameters["KillType"] = VString(m_bTeleportKill ? "InstantKill_Teleport" : "InstantKill_Melee") +
                             (kind == KillType_Kill ? "_Punch" : "");
}

// While it runs

bool InstantKillManager::IsRunning() const
{
  // The cutscene may be gone before the kill is finished, so the weak pointer is tested too.
  return m_pCurrentKill && m_pCurrentKill->m_pCutscene && m_pCurrentKill->m_pCutscene->IsRunning();
}

KillType InstantKillManager::GetCurrentKillType() const
{
  // Without a current kill this also gives KillType_Kill, so the answer alone doesn't tell whether
  // there is one.
  return m_pCurrentKill ? m_pCurrentKill->m_eKind : KillType_Kill;
}

bool InstantKillManager::IsForcedDrain() const
{
  const Enemy* victim = m_pVictim.Get();
  // The victim must be tested first, or two empty pointers would count as a match.
  return victim && victim == m_pForcedDrainTarget.Get();
}

// Only sets a flag; this doesn't stop the cutscene itself. Returns true for the first request
// alone, until OnCutsceneEnded clears the flag. A forced drain refuses.
bool InstantKillManager::AbortDrain()
{
  ConditionManager& conditions = *ConditionManager::GetSceneConditionManager();
  if (IsForcedDrain() || conditions.IsFlagSet(kAbortFlag))
    return false;
  conditions.SetFlag(kAbortFlag);
  return true;
}

// Returns true while a kill goes on, and false once a new one may start. It cancels the cutscene
// only if the avatar is dead or the victim is gone or deactivated; otherwise a running kill
// continues. If nothing runs any more, it cleans up.
bool InstantKillManager::Abort()
{
  if (!m_pCurrentKill)
    return false;
  Cutscene* cutscene = m_pCurrentKill->m_pCutscene.Get();
  const Enemy* victim = m_pVictim.Get();
  // The avatar needs no test for null: a kill only starts with one, and Reset drops both together.
  const bool isPairComplete = m_pAvatar->IsAlive() && victim && victim->GetState() != kEnemyState_Deactivated;
  if (cutscene && cutscene->IsRunning() && !isPairComplete)
    cutscene->Cancel();
  if (IsRunning())
    return true;
  if (m_pCurrentKill)  // a listener may have finished the kill already
    Finish();
  return false;
}

// End

void InstantKillManager::OnCutsceneEnded(const Cutscene& cutscene)
{
  // The callback reports other cutscenes as well.
  if (!m_pCurrentKill || m_pCurrentKill->m_pCutscene.Get() != &cutscene)
    return;
  const bool isAborted = cutscene.IsFlagSet(kWasAbortedFlag);
  // Filled before the listeners are called, because one of them may finish the kill and clear
  // m_pCurrentKill.
  InstantKillFinishedData data(&g_Callbacks.OnInstantKillFinished, isAborted, m_pCurrentKill->m_eKind);
  g_Callbacks.OnInstantKillFinished.TriggerCallbacks(&data);
  Enemy* victim = m_pVictim.Get();
  // A drain that stopped early still kills if no blood is left and no forced target is set.
  // Otherwise the victim frees himself. After a run that wasn't aborted, nothing happens to him
  // here.
  if (isAborted && victim && victim->IsActive() && !m_pForcedDrainTarget && victim->m_BloodPoints == 0)
    victim->Kill(true, hkvVec3::Unset(), nullptr);
  else if (isAborted && victim && victim->IsActive())
    victim->BreakFree();
  // Otherwise the next drain would find the request to stop already set.
  ConditionManager::GetSceneConditionManager()->ClearFlag(kAbortFlag);
}

void InstantKillManager::Finish()
{
  // Cleared before anything else, so that whatever is called from here on sees no current kill.
  const KillType kind = std::exchange(m_pCurrentKill, nullptr)->m_eKind;
  // An earlier true is kept: a punch after a drain doesn't reset the flag.
  m_bLastKillWasDrain |= kind == KillType_Drain;
  m_pAvatar->RestoreControllerGravity();
  // Done after each kill, although only a drain without a counter holds the feet.
  HoldFeet(*m_pAvatar, false);
  m_pAvatar->m_fSpeedFactor = 1.0f;
  m_pAvatar->ApplyWorldSpeedup();  // the kill's slow motion has replaced the speed that a skill had set
  if (Enemy* victim = m_pVictim.Get())
    ReleaseVictim(*victim);
}

void InstantKillManager::ReleaseVictim(Enemy& victim)
{
  HoldFeet(victim, false);
  victim.m_fSpeedFactor = 1.0f;
  victim.m_IsBeingKilled = false;
  // A victim who is still active has survived, for example by a counter or an aborted drain. He
  // gets up unless he is already recovering, and doesn't count as a takedown.
  if (victim.IsActive())
  {
    if (!victim.IsRecovering())
      victim.GetUp();
  }
  else
  {
    if (!victim.StaysOnFeet())
      victim.DetachCharacterController();
    CountTakedown(victim);
  }
  // Cleared last, because CountTakedown reads it.
  victim.m_WasConfusedWhenDrained = false;
}

void InstantKillManager::CountTakedown(const Enemy& victim)
{
  constexpr int kConfuseDrainStat = 15;
  constexpr int kSilentKillerStat = 13;
  constexpr int kKillerStat = 17;
  AchievementTracker& tracker = GetAchievementTracker();
  m_bHasTakenDown = true;
  if (victim.m_WasConfusedWhenDrained)
    tracker.IncrementStat(kConfuseDrainStat);
  if (m_WasVictimUnaware)
    tracker.IncrementStat(kSilentKillerStat);
  tracker.SetStat(kKillerStat, tracker.GetStat(kKillerStat) + 1);
}

// Questions

bool InstantKillManager::IsKillPossible(const Enemy& victim, KillType kind) const
{
  return m_pAvatar && std::ranges::any_of(m_Kills, [&](const std::unique_ptr<InstantKill>& kill) {
           return IsWanted(*kill, kind) && kill->IsPossibleFor(*m_pAvatar, victim);
         });
}

// Tries 24 places on a circle around the centre, beginning on the avatar's side. With a distance
// of 70 and the avatar along the x axis, the first is (70, 0, 10) from the centre and the next is
// 15 degrees further. Only the place itself is tested, not the way there. If none is free,
// position keeps its value.
bool InstantKillManager::IsKillAreaFree(const hkvVec3& centre, hkvVec3& position, float distance) const
{
  constexpr float kStep = 15.0f;       // degrees
  constexpr float kClearance = 10.0f;  // height above the floor
  if (!m_pAvatar)
    return false;
  hkvVec3 direction = Flatten(m_pAvatar->GetPosition() - centre).GetNormalized();
  // The avatar is exactly above or below the centre, so any direction will do.
  if (direction.IsZero())
    direction = {1, 0, 0};
  for (float angle = 0.0f; angle < 360.0f; angle += kStep)
  {
    const hkvVec3 place = centre + RotateAroundUpAxis(direction, angle) * distance + hkvVec3(0, 0, kClearance);
    if (!m_pAvatar->IsCapsuleFreeAt(place))
      continue;
    position = place;
    return true;
  }
  return false;
}

// Keeps the order of m_Kills, because the console numbers the kills by it.
std::vector<VString> InstantKillManager::GetKillNames() const
{
  std::vector<VString> names;
  for (const std::unique_ptr<InstantKill>& kill : m_Kills)
    names.emplace_back(kill->GetShortName());
  return names;
}
