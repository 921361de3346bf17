/*
 * Watches all guards while scripts run, and prints what goes wrong with them. The single instance
 * receives the end of each scene update and the animation events. Start switches on the checks for
 * guards who are stuck, hang in the air or wait too long, and Tell independently switches on
 * messages about moods, alarms and shots. Haunt calls Start and adds a test in rounds, which
 * alternates between hiding the avatar and showing him to a random guard. The checks keep their
 * timers per guard number and share the count of mishaps. The console commands at the end are the
 * way in for scripts.
 */
#include "tests/Drive/GuardWatch.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Game.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/GUI/GameMode.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/DriveConsole.h"
#include "tests/Drive/Facts.h"
#include "tests/Drive/OddPlaces.h"

#include <algorithm>
#include <cmath>

GuardWatch& GuardWatch::Get()
{
  static GuardWatch watch;
  return watch;
}

GuardWatch::GuardWatch()
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  g_Callbacks.OnAnimationEvent.RegisterCallback(this);
}

void GuardWatch::Start()
{
  m_IsOn = true;
  // The count must be cleared before CheckPlace runs below, because that may already add mishaps.
  m_Frames = m_Mishaps = 0;
  m_Rests.clear();
  m_Waits.clear();
  m_TimesInAir.clear();
  m_Witnesses.clear();
  for (const AIInstance* ai : AIInstance::GetAll())
    CheckPlace(*ai->GetContext().enemy);
}

// A guard whom the level has put into furniture would have his limbs in it, also when he has fallen.
void GuardWatch::CheckPlace(const Enemy& enemy)
{
  constexpr hkvVec3 kStepHeight(0, 0, 26);
  const hkvVec3& place = enemy.GetPosition();
  if (!enemy.IsActive() || enemy.IsCapsuleFreeAt(place + kStepHeight, &enemy))
    return;
  ++m_Mishaps;
  ConsolePrint("%s stands in something at %.0f %.0f", enemy.GetObjectKey().AsChar(), place.x, place.y);
}

void GuardWatch::Tell()
{
  m_IsTelling = true;
  // With no known moods, the present mood of each thinking guard is printed once in the next
  // update, as a starting point.
  m_Moods.clear();
}

void GuardWatch::Report() const
{
  ConsolePrint("guards in %d frames with %d mishaps", m_Frames, m_Mishaps);
}

// Returns false for guards far away from the avatar, who are not updated.
static bool IsThinking(const AIInstance* ai)
{
  return ai->GetContext().enemy->IsActive() && ai->GetContext().enemy->IsUpdatedThisFrame();
}

// Activities

// Returns a description of the guard, with the names of the innermost running nodes of the tree.
static VString DescribeGuard(const AIInstance& ai)
{
  const AIContext& context = ai.GetContext();
  const hkvVec3& position = context.enemy->GetPosition();
  VString text = FormatString("%s: %s at %.0f %.0f %.0f, awareness %.1f", context.enemy->GetObjectKey().AsChar(),
                              GetAIName(context.knowledge->state.type), position.x, position.y, position.z,
                              context.knowledge->avatarAwareness);
  // Without a root node the description is just the first line.
  if (AIBTNode* root = context.behaviorTree->GetRoot())
    for (AIBTNode* action : GetRunningLeaves(*root))
      text += "\n    " + VString(action->GetTypeName()) + " " + action->debugText();
  return text;
}

void GuardWatch::PrintGuards()
{
  for (const AIInstance* ai : AIInstance::GetAll())
    ConsolePrint("%s", DescribeGuard(*ai).AsChar());
}

// Each frame

void GuardWatch::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Both callbacks arrive here. The sender decides about the cast, because only the animation
  // event carries NamedEventData.
  if (data->m_pSender == &g_Callbacks.OnAnimationEvent)
    return TellShot(static_cast<const NamedEventData&>(*data));
  for (const AIInstance* ai : AIInstance::GetAll())
    if (m_IsTelling && IsThinking(ai))
      TellMood(*ai);
  // Moods and the alarm are handled before the return below, so they are also told in menus and
  // without Start.
  TellAlarm();
  const GameMode* mode = GetGameModeManager() ? GetGameModeManager()->GetCurrentMode() : nullptr;
  if (!m_IsOn || !VaelGame::Get() || !mode || !mode->RunsWorld() || VaelGame::Get()->IsBlocked(BlockKind::Input))
    return;  // a menu or a cutscene stops everybody
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  ++m_Frames;
  for (const AIInstance* ai : AIInstance::GetAll())
    Follow(*ai, seconds);
  if (m_Phase != Phase::Over)
    StepHaunting(seconds);
}

// Returns the innermost running nodes of the guard's tree.
static std::vector<AIBTNode*> GetBehaviour(const AIInstance& ai)
{
  AIBTNode* root = ai.GetContext().behaviorTree->GetRoot();
  return root ? GetRunningLeaves(*root) : std::vector<AIBTNode*>();
}

static bool IsAttacking(const AIInstance& ai)
{
  // An attack is recognised by the beginning of a running node's debug text. If these texts change
  // in the behaviour trees, attacking guards will be reported as stuck or waiting.
  constexpr const char* kAttacks[] = {"$fireWeapon", "$throwGrenade", "$playParameterizedAnim"};
  return std::ranges::any_of(GetBehaviour(ai), [&](AIBTNode* node) {
    const VString text = node->debugText();
    return std::ranges::any_of(kAttacks, [&](const char* attack) { return text.BeginsWith(attack); });
  });
}

void GuardWatch::Follow(const AIInstance& ai, float seconds)
{
  // These two checks come first, because the rest of this method returns early for guards who do
  // not need to move.
  FollowBehaviour(ai, seconds);
  CheckGround(ai, seconds);
  constexpr float kPatience = 10.0f;
  constexpr float kProgress = 20.0f;
  const AIContext& context = ai.GetContext();
  const Enemy& enemy = *context.enemy;
  // The insertion must come last in the condition: it succeeds once per guard, so each recognition
  // is printed only the first time after Start.
  if (ai.IsFullyAware() && enemy.IsCombatantType() && m_Witnesses.insert(context.number).second)
  {
    const hkvVec3& place = VaelGame::Get()->m_Avatar->GetPosition();
    ConsolePrint("recognised at %.0f %.0f: %s", place.x, place.y, DescribeGuard(ai).AsChar());
  }
  const VaelSteerer* steerer = context.steerer.Get();
  const bool isOnItsWay = steerer && steerer->IsBusy();
  // A guard who knows the avatar is expected to move, unless his weapon animation or confusion
  // holds him.
  const bool isFighting =
      ai.IsFullyAware() && !enemy.IsWeaponAnimationBusy() && enemy.GetState() != kEnemyState_Confused;
  Rest& rest = m_Rests[context.number];
  // The place is renewed only here, not in each frame. A guard who creeps forward therefore gets
  // free as soon as he is more than 20 away from where the rest began.
  if (!IsThinking(&ai) || !(isOnItsWay || isFighting) || IsAttacking(ai) ||
      enemy.GetPosition().GetDistanceTo(rest.place) > kProgress)
  {
    rest = {enemy.GetPosition()};
    return;
  }
  // Reports only in the frame in which the time crosses the limit. From 9.99 to 10.01 s it prints;
  // in the next frame, before is 10.01 and nothing happens. After a reset, the same guard can be
  // reported again.
  const float before = std::exchange(rest.seconds, rest.seconds + seconds);
  if (before >= kPatience || rest.seconds < kPatience)
    return;
  ++m_Mishaps;
  ConsolePrint("stuck: %s", DescribeGuard(ai).AsChar());
}

// Guards have no gravity. Whom a leap has left on the edge of something would stay in the air. A zone that is still
// being loaded has no floor yet.
void GuardWatch::CheckGround(const AIInstance& ai, float seconds)
{
  constexpr float kLongestLeap = 2.0f;
  constexpr hkvVec3 kStepHeight(0, 0, 26);
  const Enemy& enemy = *ai.GetContext().enemy;
  float& time = m_TimesInAir[ai.GetContext().number];
  const ZoneResource* zone = ZoneSceneManager::Get()->FindZoneAtPosition(enemy.GetPosition());
  const bool hasFloor = zone && zone->IsFullyLoaded();
  // The search begins 26 above his position and covers 52 downwards, so ground up to 26 below him
  // still counts.
  if (!IsThinking(&ai) || !hasFloor || enemy.FindGroundBelow(enemy.GetPosition() + kStepHeight, kStepHeight * -2.0f))
  {
    time = 0.0f;
    return;
  }
  // As in Follow, one report for each time he hangs in the air, when the time crosses 2 s.
  const float before = std::exchange(time, time + seconds);
  if (before >= kLongestLeap || time < kLongestLeap)
    return;
  ++m_Mishaps;
  ConsolePrint("hangs in the air: %s", DescribeGuard(ai).AsChar());
}

// No branch of a tree waits for so long without a step, whatever the guard is doing. A hostile guard may not even
// change between branches for so long without a step or an attack.
void GuardWatch::FollowBehaviour(const AIInstance& ai, float seconds)
{
  constexpr float kLongestWait = 40.0f;
  constexpr float kStep = 5.0f;
  const hkvVec3& place = ai.GetContext().enemy->GetPosition();
  std::vector<AIBTNode*> behaviour = GetBehaviour(ai);
  Wait& wait = m_Waits[ai.GetContext().number];
  // For a hostile guard, only an attack counts as activity; a change of nodes does not. For the
  // others, any difference in the list of running nodes does.
  const bool isBusy = ai.IsHostile() ? IsAttacking(ai) : behaviour != wait.behaviour;
  if (!IsThinking(&ai) || isBusy || place.GetDistanceTo(wait.place) > kStep)
  {
    // The list is moved away only after the comparison above. Time starts again from zero, at the
    // present place.
    wait = {std::move(behaviour), place};
    return;
  }
  const float before = std::exchange(wait.seconds, wait.seconds + seconds);
  if (before >= kLongestWait || wait.seconds < kLongestWait)
    return;
  ++m_Mishaps;
  ConsolePrint("waits for ever: %s", DescribeGuard(ai).AsChar());
}

static const char* GetMoodText(const AIInstance& ai)
{
  const AIZoneContext* zone = ai.GetContext().zone;
  // A hostile guard who has not recognised the avatar himself still fights if his zone has a valid
  // reported threat. Otherwise he searches.
  if (ai.IsHostile())
    return ai.IsFullyAware() || (zone && zone->reportedThreat.valid) ? "fights" : "searches";
  return ai.IsSuspicious() ? "is suspicious" : "is calm";
}

void GuardWatch::TellMood(const AIInstance& ai)
{
  const Enemy& enemy = *ai.GetContext().enemy;
  const char* mood = GetMoodText(ai);
  // The exchange stores the new mood in any case, so a mood is printed once when it begins and not
  // in each frame.
  if (std::exchange(m_Moods[ai.GetContext().number], mood) != mood)
    ConsolePrint("%s %s", enemy.GetObjectKey().AsChar(), mood);
}

// The player hears both.
void GuardWatch::TellAlarm()
{
  const bool isAlarmed = GetAwarenessRadar() && GetAwarenessRadar()->AreGuardsHostile();
  // The exchange must stand before the test of m_IsTelling, so that the state is followed while
  // nothing is printed. Otherwise Tell could be followed by a message about an old change.
  if (std::exchange(m_IsAlarmed, isAlarmed) != isAlarmed && m_IsTelling)
    ConsolePrint(isAlarmed ? "the alarm begins" : "the alarm is over");
}

void GuardWatch::TellShot(const NamedEventData& event)
{
  for (const AIInstance* ai : AIInstance::GetAll())
  {
    const Enemy& enemy = *ai->GetContext().enemy;
    // The event carries the address of a state machine as a number. Comparing it with each guard's
    // root state machine finds the one who shoots.
    if (m_IsTelling && event.m_Name == "PullTrigger" && enemy.GetWeapon() &&
        event.m_Value == reinterpret_cast<intptr_t>(enemy.GetRootStateMachine()))
      ConsolePrint("%s shoots", enemy.GetObjectKey().AsChar());
  }
}

// Haunting

void GuardWatch::Haunt(int rounds)
{
  // Start switches on the frame checks, without which StepHaunting would not be called.
  Start();
  m_RoundsLeft = rounds;
  // Start may have counted guards who stand in something. They have been printed, but do not count
  // as mishaps of the haunting.
  m_Mishaps = 0;
  m_Phase = Phase::Hidden;
  m_PhaseTime = 0.0f;
}

// Moves the avatar into the corner of the museum that is farthest from every guard. Ignores corners where a guard has
// found him.
void GuardWatch::HideAvatar()
{
  constexpr hkvVec3 kCorners[] = {{-1450, -1650, 5}, {1850, -1650, 5}, {3450, 150, 5}, {150, 1250, 5}, {150, 2900, 5}};
  const auto isNear = [](const hkvVec3& corner, const hkvVec3& place) { return corner.GetDistanceTo(place) < 500.0f; };
  // The place he leaves is noted first, so corners within 500 of it are ruled out. StepHaunting
  // clears the list when a new round begins.
  m_FoundAt.push_back(VaelGame::Get()->m_Avatar->GetPosition());
  // There are five corners. With a sixth entry, all but the newest are forgotten, so that the
  // earlier corners can be chosen again.
  if (m_FoundAt.size() > std::size(kCorners))
    m_FoundAt.erase(m_FoundAt.begin(), m_FoundAt.end() - 1);
  const auto getDistance = [&](const hkvVec3& corner) {
    float nearest = 1e9f;
    // A distance of 0 makes the corner lose to any other that has no guard right in it.
    if (std::ranges::any_of(m_FoundAt, [&](const hkvVec3& place) { return isNear(corner, place); }))
      return 0.0f;
    for (const AIInstance* ai : AIInstance::GetAll())
      nearest = std::min(nearest, ai->GetContext().enemy->GetPosition().GetDistanceTo(corner));
    return nearest;
  };
  // If all corners score 0, max_element returns the first of them.
  OddPlaces::PlacePlayer(*std::ranges::max_element(kCorners, {}, getDistance));
}

static bool IsAware(const AIInstance* ai)
{
  return IsThinking(ai) && ai->IsFullyAware();
}

static bool IsCalm(const AIInstance* ai)
{
  return !IsThinking(ai) || (!ai->IsHostile() && !ai->IsSuspicious());
}

void GuardWatch::StepHaunting(float seconds)
{
  constexpr float kLeastCalm = 2.0f;
  constexpr float kLongestAlarm = 180.0f;
  constexpr float kFlightTime = 4.0f;  // seconds until the avatar leaves a corner where a guard has found him
  m_PhaseTime += seconds;
  if (m_Phase == Phase::Shown)
    return FaceGuard(seconds);
  // The time counts only while some guard is fully aware without a break; one frame without such a
  // guard sets it back to 0.
  m_SeenTime = std::ranges::any_of(AIInstance::GetAll(), IsAware) ? m_SeenTime + seconds : 0.0f;
  if (m_SeenTime > kFlightTime)
  {
    m_SeenTime = 0.0f;
    // m_PhaseTime goes on after the move, so the limit of 180 s covers the whole hiding phase and
    // not each corner.
    HideAvatar();
  }
  const bool isCalm = std::ranges::all_of(AIInstance::GetAll(), IsCalm);
  // He stays hidden for at least 2 s, even if everybody is calm. After 180 s the round ends in any
  // case, as a mishap if somebody is still alarmed.
  if (m_PhaseTime < kLeastCalm || (!isCalm && m_PhaseTime < kLongestAlarm))
    return;
  if (!isCalm)
  {
    ++m_Mishaps;
    ConsolePrint("the guards do not calm down:");
    PrintGuards();
  }
  // With 2 rounds, the count goes from 2 to 1 and from 1 to 0 with a guard chosen each time, and
  // the third calm ends the haunting. If there is no guard to choose, the phase stays and the
  // remaining rounds run out frame by frame.
  if (m_RoundsLeft-- <= 0)
  {
    m_Phase = Phase::Over;
    ConsolePrint("the haunting is over with %d mishaps", m_Mishaps);
  }
  else if (ChooseGuard())
  {
    m_Phase = Phase::Shown;
    m_PhaseTime = m_SeenTime = 0.0f;
    m_FoundAt.clear();
  }
}

bool GuardWatch::ChooseGuard()
{
  std::vector<VString> guards;
  for (const AIInstance* ai : AIInstance::GetAll())
    if (const Enemy* enemy = ai->GetContext().enemy; enemy->IsActive() && enemy->IsCombatantType())
      guards.push_back(enemy->GetObjectKey());
  // The key is kept instead of a pointer, and FaceGuard resolves it anew in each frame. The test
  // for an empty list also prevents a division by zero.
  if (!guards.empty())
    m_Victim = guards[static_cast<size_t>(EngineRand()) % guards.size()];
  return !guards.empty();
}

// Shows the avatar to the guard repeatedly until the guard recognises him, and fights for some seconds.
void GuardWatch::FaceGuard(float seconds)
{
  constexpr float kFightTime = 6.0f;
  constexpr float kLongestLook = 12.0f;
  const auto* victim = VCast<Enemy>(ResolveObjectReference(m_Victim.AsChar()));
  // Once m_SeenTime is above 0 he stays known for this phase, even if the guard loses sight of
  // him, so the fight always lasts its full time.
  const bool isKnown = m_SeenTime > 0.0f || (victim && victim->GetAI() && victim->GetAI()->IsFullyAware());
  if (isKnown)
    m_SeenTime += seconds;
  else if (victim && std::fmod(m_PhaseTime, 1.5f) < seconds)
    StepBefore(*victim);
  // The phase ends after 6 s of fighting, or after 12 s in which the guard has not recognised him.
  if (m_SeenTime < kFightTime && (isKnown || m_PhaseTime < kLongestLook))
    return;
  if (!isKnown)
  {
    ++m_Mishaps;
    const hkvVec3& place = VaelGame::Get()->m_Avatar->GetPosition();
    ConsolePrint("%s does not notice the avatar at %.0f %.0f %.0f", m_Victim.AsChar(), place.x, place.y, place.z);
    PrintGuards();
  }
  HideAvatar();
  m_Phase = Phase::Hidden;
  m_PhaseTime = m_SeenTime = 0.0f;
}

// Places the avatar as far away as the guard can see and walk straight, preferably in front of the guard.
void GuardWatch::StepBefore(const Enemy& enemy)
{
  // The angle matters more than the distance: 150 straight ahead is tried before 350 at 20
  // degrees. If no place fits, the avatar stays where he is.
  for (const float angle : {0.0f, 20.0f, -20.0f, 40.0f, -40.0f})
    for (float distance = 350.0f; distance > 100.0f; distance -= 50.0f)
    {
      const hkvVec3 offset = RotateAroundUpAxis(enemy.GetDirection(), angle) * distance;
      const hkvVec3 place = enemy.GetPosition() + offset;
      float length = 0.0f;
      // The path may be at most a tenth longer than the straight line, for example 385 for 350. A
      // longer one leads around something that could also block the view.
      if (SearchNavMeshPath(enemy.GetPosition(), place, 30.0f, 0, nullptr, &length, {}) && length < distance * 1.1f)
        return OddPlaces::PlacePlayer(place);
    }
}

// Console

static void SpawnGuard(const ConsoleArgs& args)
{
  const VString model = FormatString("Assets/char/char_%s.model", args.GetString(2));
  const hkvVec3 position(args.GetFloat(3), args.GetFloat(4), args.GetFloat(5));
  auto* guard = VCast<Enemy>(VisGame_cl::CreateEntity("Enemy", position, model.AsChar()));
  if (!guard)
    return ConsolePrint("%s: there is no %s", args.GetString(0), model.AsChar());
  guard->SetObjectKey(args.GetString(1));
  guard->SetOrientation({args.GetFloat(6), 0.0f, 0.0f});
  guard->ChangeZone(ZoneSceneManager::Get()->FindZoneAtPosition(position));
}

// Gives the guard another post. With a speed, the guard walks there at once, without thinking on the way.
static void SendGuard(const ConsoleArgs& args)
{
  auto* guard = VCast<Enemy>(ResolveObjectReference(args.GetString(1)));
  if (!guard)
    return ConsolePrint("%s: there is no guard %s", args.GetString(0), args.GetString(1));
  // The post must be set before the command below, whose destination is the guard's post.
  guard->SetGuardPosition({args.GetFloat(2), args.GetFloat(3), args.GetFloat(4)}, {1, 0, 0}, false);
  // The command's name is argument 0, so the speed is argument 5 and there must be more than five.
  if (args.GetCount() > 5)
    ExecuteCommandLine(FormatString("AI_TestAction %i $moveTo $destinationType kAIDestinationType_GuardPos "
                                    "$moveSpeedModifier %s",
                                    guard->GetAI()->GetContext().number, args.GetString(5))
                           .AsChar());
}

// Passes the guard's debug ID, which changes with the level, to a console command for guards.
static void AskGuard(const ConsoleArgs& args)
{
  const auto* guard = VCast<Enemy>(ResolveObjectReference(args.GetString(1)));
  if (!guard)
    return ConsolePrint("%s: there is no guard %s", args.GetString(0), args.GetString(1));
  // For example, "guards_ask KEY COMMAND 1" becomes "COMMAND 7 1" for the guard with the number 7.
  ExecuteCommandLine(
      FormatString("%s %i %s", args.GetString(2), guard->GetAI()->GetContext().number, args.GetString(3)).AsChar());
}

static void MeetGuard(const ConsoleArgs& args)
{
  if (const auto* guard = VCast<Enemy>(ResolveObjectReference(args.GetString(1))))
    GuardWatch::StepBefore(*guard);
}

static void PrintDistance(const ConsoleArgs& args)
{
  constexpr float kNear = 60.0f;
  const auto* guard = VCast<Enemy>(ResolveObjectReference(args.GetString(1)));
  const hkvVec3 place(args.GetFloat(2), args.GetFloat(3), args.GetFloat(4));
  // A guard who cannot be found is reported as away, without an error.
  ConsolePrint("%s is %s", args.GetString(1),
               guard && guard->GetPosition().GetDistanceTo(place) < kNear ? "there" : "away");
}

// Nothing here keeps or deletes the command objects, so each call creates another set of them.
void RegisterGuardCommands()
{
  new AvatarCommand("drive_guard", "KEY MODEL X Y Z YAW: put a guard there", SpawnGuard);
  new AvatarCommand("guards_send", "GUARD X Y Z [SPEED]: that is his post now", SendGuard);
  new AvatarCommand("guards_ask", "GUARD COMMAND [ARGUMENT]: call a command that takes his debug ID", AskGuard);
  new AvatarCommand("guards_meet", "GUARD: the avatar steps before his eyes", MeetGuard);
  new AvatarCommand("guards_where", "GUARD X Y Z: print whether he is there", PrintDistance);
  new AvatarCommand("guards_show", "print what each guard does", [](const ConsoleArgs&) { GuardWatch::PrintGuards(); });
  new AvatarCommand("guards_watch", "from now on, note who stands about",
                    [](const ConsoleArgs&) { GuardWatch::Get().Start(); });
  new AvatarCommand("guards_tell", "from now on, print how their mood changes, and when they shoot",
                    [](const ConsoleArgs&) { GuardWatch::Get().Tell(); });
  new AvatarCommand("guards_report", "print how many have", [](const ConsoleArgs&) { GuardWatch::Get().Report(); });
  new AvatarCommand("guards_haunt", "ROUNDS: show the avatar to the guards, and hide him until they are calm",
                    [](const ConsoleArgs& args) { GuardWatch::Get().Haunt(args.GetInt(1)); });
}
