/*
 * Hunts guards with the controls of a player. Driver::Hunt picks the guards, and HuntOne calls
 * Hunter::Act before each frame until the hunt is over. Act first deals with scenes in which the
 * player can't act, then notes damage and alert guards, and then either hides or attacks. The
 * steps share two counters, m_PressTime and m_AimTime: above zero they count the frames of a
 * running action, below zero they count up through a pause, and at zero a new action may begin.
 */
#include "tests/Drive/Hunter.h"

#include "Engine/Media/Input/Input.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/ChallengeModes.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>

using PlayerHands::Command;

namespace
{
// Heights above a character's position: lines of sight start at kEyes, while kChest is the point
// to be seen or looked at.
constexpr hkvVec3 kEyes(0, 0, 150);
constexpr hkvVec3 kChest(0, 0, 110);

const Avatar& GetAvatar()
{
  return *VaelGame::Get()->m_Avatar;
}

bool IsInView(const hkvVec3& from, const hkvVec3& target)
{
  return AITraceLine(from, target, nullptr, kCollisionMask_Geometry);
}

// Says nothing about who has won. Hunt finds that out by asking whether the avatar is alive.
bool IsRaceOver()
{
  return VCast<ChallengeExtroMode>(GetGameModeManager()->GetCurrentMode());
}

float GetWounds()
{
  return GetAvatar().m_Health.m_fDamageTaken / GetAvatar().GetMaxHitPoints();
}

// Looks at the guard. At a short distance, the player looks over the guard's head, because the camera would otherwise
// climb higher and higher to look down.
void LookAtGuard(const Enemy& guard)
{
  constexpr float kSteepest = 0.3f;
  const hkvVec3& camera = GetMainCamera()->GetPosition();
  hkvVec3 point = guard.GetPosition() + kChest;
  // The point may lie at most 0.3 of the flat distance below the camera. With the camera at 250
  // and the guard 100 away, the view stays at 220 or higher; from 600 away the limit is 70, and a
  // chest at 110 is looked at directly.
  point.z = std::max(point.z, camera.z - kSteepest * Flatten(point - camera).GetLength());
  PlayerHands::LookAt(point);
}

void PressEnter(bool isDown)
{
  VInput::InjectControl(GetControlCode("CT_KB_ENTER"), isDown ? 1.0f : 0.0f);
}

// Returns the nearest place that none of the observers can see. The way there may lead towards them.
hkvVec3 FindHidingPlace(const std::vector<const Enemy*>& observers)
{
  constexpr float kFarthest = 1800.0f;
  constexpr float kNearestObserver = 500.0f;
  const hkvVec3& position = GetAvatar().GetPosition();
  // If no node is suitable, the avatar's own position is returned, and Hide lets him stay where he
  // is.
  hkvVec3 best = position;
  float bestDistance = kFarthest;
  for (const NavMeshNode& node : GetSceneNavMesh()->GetNodes())
  {
    const float distance = node.middle.GetDistanceTo(position);
    const auto sees = [&node](const Enemy* enemy) {
      // A node within 500 of an observer counts as seen even behind a wall.
      return enemy->GetPosition().GetDistanceTo(node.middle) < kNearestObserver ||
             IsInView(enemy->GetPosition() + kEyes, node.middle + kChest);
    };
    // The cheap comparison comes first, so that lines are traced just for nodes that would be
    // nearer than the best one so far.
    if (distance >= bestDistance || std::ranges::any_of(observers, sees))
      continue;
    best = node.middle;
    bestDistance = distance;
  }
  return best;
}
}

// Each frame

bool Hunter::Act()
{
  // Counts scenes and death screens too, so Report gives the length of the whole hunt.
  ++m_Frames;
  if (IsRaceOver())
    return false;
  if (IsWatching())
    return true;
  // Looked up by its key in each frame, because loading a game after a death can replace the
  // object. While the key leads to no guard, the hunt goes on without an attack.
  const auto* guard = VCast<Enemy>(ResolveObjectReference(m_GuardKey.AsChar()));
  if (guard && guard->GetState() == kEnemyState_Dead)
  {
    LetGo();
    return false;
  }
  // Must run before the decision below, since Hide and Approach use the list of shooters that it
  // fills.
  LookAround();
  m_IsHiding = IsHurt();
  if (m_IsHiding)
    Hide();
  else if (guard && guard->IsActive())
    Strike(*guard);
  return true;
}

// Returns true while a cutscene, a takedown or a leap runs, and on the death screen.
bool Hunter::IsWatching()
{
  // Does more than ask: it presses Enter on the death screen, and lets go of the controls in the
  // other scenes. Strike doesn't run meanwhile, so a drain that has begun keeps its count.
  const VaelGame& game = *VaelGame::Get();
  if (VCast<GameOverMode>(GetGameModeManager()->GetCurrentMode()))
    ContinueAfterDeath();
  else if (game.GetPlayGameMode() && game.m_Avatar && !game.IsBlocked(BlockKind::Input))
    return false;
  else if (!m_Drains || m_PressTime == 0)  // releasing the control would stop the drinking
    LetGo();
  return true;
}

void Hunter::ContinueAfterDeath()
{
  constexpr int kFramesBetweenPresses = 60;
  // Setting m_PressTime to 1 keeps the next frames on this screen from counting the same death
  // again.
  m_Deaths += m_PressTime == 0;
  m_PressTime = 1;
  m_LastDamage = 0.0f;
  // Enter is down in one frame of 60 and up in the others, so that each time is a new press.
  PressEnter(m_Frames % kFramesBetweenPresses == 0);
}

void Hunter::LookAround()
{
  const float damage = GetAvatar().m_Health.m_fDamageTaken;
  // A rise of more than one point since the last look is one hit: from 20 to 35 counts, from 20 to
  // 20.5 doesn't.
  m_Hits += damage > m_LastDamage + 1.0f;
  m_LastDamage = damage;
  m_Shooters.clear();
  for (const Enemy& enemy : EnemyRange())
    if (enemy.IsActive() && enemy.IsCombatantType() && enemy.GetAI() && enemy.GetAI()->IsFullyAware())
      m_Shooters.push_back(&enemy);
}

bool Hunter::IsHurt()
{
  constexpr float kHideAt = 0.5f;  // share of the health that is lost
  constexpr float kComeBackAt = 0.1f;
  // The two limits keep the hunter from wavering. He hides once more than half of his health is
  // lost, and attacks again when at most a tenth is missing. This reads m_IsHiding from the frame
  // before, so Act must assign it afterwards.
  return GetWounds() > (m_IsHiding ? kComeBackAt : kHideAt);
}

// Hiding

void Hunter::Hide()
{
  constexpr float kArrived = 40.0f;
  constexpr int kFramesBetweenLooks = 30;
  Sneak(false);
  // An attack may have been broken off while these were down.
  PlayerHands::Release(Command::Leap);
  PlayerHands::Release(Command::Use);
  // The search visits the nodes of the whole mesh, so it runs every 30 frames. In between, and
  // when no guard is aware of him, the last place stays valid.
  if (m_Frames % kFramesBetweenLooks == 0 && !m_Shooters.empty())
    m_HidingPlace = FindHidingPlace(m_Shooters);
  if (Flatten(m_HidingPlace - GetAvatar().GetPosition()).GetLength() < kArrived)
    m_Walker.Stop();
  else
    m_Walker.StepTowards(m_HidingPlace, 1.0f);
}

// Attacking

void Hunter::Strike(const Enemy& guard)
{
  constexpr int kKillTime = 3;  // frames
  constexpr int kDrainTime = 60;
  constexpr int kPause = -15;
  const bool isOffered = GetSelectionManager()->GetHighlightedObject() == &guard;
  const float distance = guard.GetPosition().GetDistanceTo(GetAvatar().GetPosition());
  if (m_PressTime < 0)
    ++m_PressTime;
  // A press needs the highlighted guard within 200 to begin, but then continues without either
  // condition.
  if (m_PressTime > 0 || (isOffered && distance < 200.0f && m_PressTime == 0))
  {
    PlayerHands::Push({}, 0.0f);
    LookAtGuard(guard);
    PlayerHands::Press(Command::Use);
    // A kill holds the control for three frames, a drain for 60. Then the pause of 15 frames
    // begins, in which he can still leap or walk.
    if (++m_PressTime < (m_Drains ? kDrainTime : kKillTime))
      return;
    PlayerHands::Release(Command::Use);
    m_PressTime = kPause;
    return;
  }
  if (!LeapBehind(guard))
    Approach(guard);
}

// Returns true while it aims, which keeps Strike from walking at the same time.
bool Hunter::LeapBehind(const Enemy& guard)
{
  constexpr float kReach = 850.0f;
  constexpr float kNear = 250.0f;
  constexpr float kBehind = 110.0f;
  constexpr int kPatience = 60;  // frames
  constexpr int kPause = -60;
  const Avatar& avatar = GetAvatar();
  const hkvVec3 target = guard.GetPosition() - guard.GetDirection() * kBehind;
  const float distance = target.GetDistanceTo(avatar.GetPosition());
  if (m_AimTime < 0)
    ++m_AimTime;
  else if (distance > kNear && distance < kReach && IsInView(avatar.GetPosition() + kEyes, target + hkvVec3(0, 0, 30)))
  {
    PlayerHands::Push({}, 0.0f);
    PlayerHands::Press(Command::Leap);
    PlayerHands::LookAt(target);
    const CoverCandidate* place = GetSelectionManager()->GetTeleportTarget();
    // Requires 16 frames of aiming, and a target offered by the game within 100 of the wanted one,
    // as it may choose another place.
    const bool isAimed = ++m_AimTime > 15 && place && place->target.GetDistanceTo(target) < 100.0f;
    if (isAimed)
      PlayerHands::Press(Command::Use);
    // After a leap, or after 61 frames without one, the pause gives Approach 59 frames to find a
    // better position.
    if (isAimed || m_AimTime > kPatience)
      m_AimTime = kPause;
    return true;
  }
  // Also reached in the frame after a leap, where it ends the press that confirmed it.
  PlayerHands::Release(Command::Leap);
  PlayerHands::Release(Command::Use);
  return false;
}

void Hunter::Approach(const Enemy& guard)
{
  constexpr float kBehind = 100.0f;
  constexpr float kHearing = 900.0f;
  const hkvVec3& position = GetAvatar().GetPosition();
  const bool isCalm = m_Shooters.empty();
  const float distance = guard.GetPosition().GetDistanceTo(position);
  Sneak(isCalm && distance < kHearing);
  const hkvVec3 back = guard.GetPosition() - guard.GetDirection() * kBehind;
  // If there is no way to the place behind the guard, he walks to the guard himself.
  if (!m_Walker.StepTowards(back, 1.0f))
    m_Walker.StepTowards(guard.GetPosition(), 1.0f);
  if (distance < kHearing && !m_Walker.IsAtDoor())
    LookAtGuard(guard);
}

// Controls

void Hunter::Sneak(bool wanted)
{
  // The control toggles sneaking. Pressing it in one frame of ten, and just while state and wish
  // differ, leaves time for the change to show before the next press.
  if (GetAvatar().WantsToSneak() != wanted && m_Frames % 10 == 0)
    PlayerHands::Press(Command::Sneak);
  else
    PlayerHands::Release(Command::Sneak);
}

void Hunter::LetGo()
{
  m_Walker.Stop();
  for (const Command command : {Command::Use, Command::Leap, Command::Sneak})
    PlayerHands::Release(command);
  PressEnter(false);
  // With both counters at zero, the next attack starts afresh, and ContinueAfterDeath recognises a
  // new death.
  m_PressTime = m_AimTime = 0;
}

VString Hunter::Report() const
{
  // Takes 60 frames as a second: 1800 frames are 30 s.
  return FormatString("%s is down after %.0f s, %i hits and %i deaths", m_GuardKey.AsChar(),
                      static_cast<float>(m_Frames) / 60.0f, m_Hits, m_Deaths);
}

// Returns the key of the nearest guard who is still on duty, or "".
static VString FindNearestGuard()
{
  VString key;
  // An empty key also ends the loop in Hunt, which is how a won race finishes.
  if (IsRaceOver())
    return key;
  float nearest = 1e9f;
  for (const Enemy& enemy : EnemyRange())
  {
    const float distance = enemy.GetPosition().GetDistanceTo(GetAvatar().GetPosition());
    if (!enemy.IsActive() || !enemy.IsCombatantType() || distance >= nearest)
      continue;
    nearest = distance;
    key = enemy.GetObjectKey();
  }
  return key;
}

// Expects a guard's key or "everybody", optionally followed by "drain", as in "everybody drain".
// At least one word is required.
void Driver::Hunt(const VString& guardAndWay)
{
  const std::vector<VString> words = SplitString(guardAndWay, ' ', true);
  const bool drains = words.size() > 1 && words[1] == "drain";
  if (words[0] != "everybody")
    return HuntOne(words[0], drains);
  int attemptsLeft = 4;
  for (VString guard = FindNearestGuard(); !guard.IsEmpty() && !m_HasFailed; guard = FindNearestGuard())
  {
    HuntOne(guard, drains);
    if (!IsRaceOver() || GetAvatar().IsAlive())
      continue;
    // Three lost races are started again; the fourth fails the drive.
    if (--attemptsLeft == 0)
      return Fail("the race is lost again and again");
    RunFrames("120");  // the screen ignores a press that comes before the player has noticed it
    TapControl("CT_KB_ENTER");
    RunFrames("120");
    TapControl("CT_KB_ESC");  // closes the race's rules and begins
  }
}

void Driver::HuntOne(const VString& guard, bool drains)
{
  // 18000 frames, or five minutes at 60 frames per second.
  constexpr int kPatience = 60 * 300;  // frames
  Hunter hunter(guard, drains);
  // Act comes before RunFrame, so that the frame already sees the controls it has set.
  for (int frame = 0; hunter.Act(); ++frame)
  {
    if (frame >= kPatience || m_HasGameEnded)
      return Fail("the hunt has no end");
    RunFrame();
  }
  std::printf("%s\n", hunter.Report().AsChar());
}
