#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Arenas.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/Ghost.h"
#include "tests/Drive/GuardWatch.h"
#include "tests/Drive/PlayerHands.h"
#include "tests/Drive/Walker.h"
#include "tests/Support/ScreenTexts.h"

#include <algorithm>

bool Driver::HasAvatarLeftLevel()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || ZoneSceneManager::Get()->FindZoneAtPosition(avatar->GetPosition()))
    return false;
  const hkvVec3& position = avatar->GetPosition();
  Fail(FormatString("Ilan has left the level at %.0f %.0f %.0f", position.x, position.y, position.z));
  return true;
}

// Leaps lead through walls, and so does the way over a railing.
bool Driver::IsAvatarInWall()
{
  constexpr float kRadius = 10.0f;  // poses and crouching capsules may touch a wall
  constexpr hkvVec3 kLowest(0, 0, 50), kHighest(0, 0, 80);
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !avatar->IsAlive() || avatar->IsTeleporting() || avatar->IsUsingLedge())
    return false;
  const hkvVec3& position = avatar->GetPosition();
  return vPhysXModule::Get()->GetNxScene()->overlapCapsuleShapes(
             {position + kLowest, position + kHighest, kRadius},
             {.mask = kCollisionMask_Controller, .staticOnly = true}) > 0;
}

bool Driver::HasAvatarStuckInWall()
{
  constexpr int kPatience = 10;  // in frames
  m_FramesInWall = IsAvatarInWall() ? m_FramesInWall + 1 : 0;
  if (m_FramesInWall < kPatience)
    return false;
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  Fail(FormatString("Ilan is in a wall at %.0f %.0f %.0f", position.x, position.y, position.z));
  return true;
}

static bool HasPlayerControl()
{
  const VaelGame& game = *VaelGame::Get();
  return game.m_Avatar && game.GetPlayGameMode() && game.m_Avatar->IsControlEnabled() &&
         !game.IsBlocked(BlockKind::Input);
}

// Returns whether the player has been without control for too long. Cutscenes, leaps and death take control away only
// for a while.
bool Driver::HasControlGoneForGood()
{
  constexpr int kPatience = 3600;  // in frames
  const VaelGame& game = *VaelGame::Get();
  const Avatar* avatar = game.m_Avatar;
  if (avatar && game.GetPlayGameMode())
    m_FramesWithoutControl = HasPlayerControl() ? 0 : m_FramesWithoutControl + 1;
  if (m_FramesWithoutControl < kPatience)
    return false;
  Fail(FormatString("the player has had no control for %i frames; Ilan is %s, in move state %i", m_FramesWithoutControl,
                    avatar->IsAlive() ? "alive" : "dead", static_cast<int>(avatar->m_eMoveState)));
  return true;
}

// Tries to get back into the game: leaves menus, answers questions and tries to walk in each direction.
void Driver::Resume(const VString& text)
{
  constexpr const char* kWaysOut[] = {"CT_KB_ESC", "CT_KB_ESC", "CT_MOUSE_LEFT_BUTTON", "CT_KB_ENTER"};
  constexpr float kStep = 20.0f;
  int tries = 0;
  if (!ReadFrameCount(text, tries))
    return;
  for (int i = 0; i < tries && !m_HasGameEnded; ++i)
  {
    if (!HasPlayerControl())
    {
      SetControl("CT_KB_W", 1.0f);  // selects an answer in a dialogue
      TapControl(kWaysOut[static_cast<size_t>(i) % std::size(kWaysOut)]);
      SetControl("CT_KB_W", 0.0f);
      continue;
    }
    const VWeakPtr<Avatar> avatar = VaelGame::Get()->m_Avatar;
    const hkvVec3 start = avatar->GetPosition();
    const float side = i % 2 == 0 ? 1.0f : -1.0f;
    const hkvVec3 direction = i % 4 < 2 ? hkvVec3(side, 0.0f, 0.0f) : hkvVec3(0.0f, side, 0.0f);
    for (int frame = 0; frame < 60 && avatar && HasPlayerControl(); ++frame)
    {
      PlayerHands::Push(direction, 1.0f);
      RunFrame();
      if (avatar && avatar->GetPosition().GetDistanceTo(start) > kStep)
        return PlayerHands::Push({}, 0.0f);
    }
    PlayerHands::Push({}, 0.0f);
  }
  Fail("there is no way back into the game; the screen shows:\n" + GetTextsOnScreen());
}

// Walking

namespace
{
// Detects a walk that makes no progress.
class ProgressWatch
{
public:
  explicit ProgressWatch(const hkvVec3& start) : m_Place(start) {}
  bool IsStuck(const hkvVec3& position)
  {
    constexpr int kPatience = 90;  // in frames
    constexpr float kProgress = 20.0f;
    if (position.GetDistanceTo(m_Place) < kProgress)
      return ++m_Frames > kPatience;
    m_Place = position;
    m_Frames = 0;
    return false;
  }

private:
  hkvVec3 m_Place;
  int m_Frames = 0;
};
}

bool Driver::ReadPlace(const std::vector<VString>& words, hkvVec3& place)
{
  return words.size() >= 3 && ParseFloat(words[0], place.x) && ParseFloat(words[1], place.y) &&
         ParseFloat(words[2], place.z);
}

void Driver::WalkTo(const VString& placeAndPush)
{
  constexpr float kGoalRadius = 15.0f;
  constexpr float kCarefulDistance = 120.0f;
  constexpr float kCarefulPush = 0.5f;
  const std::vector<VString> words = SplitString(placeAndPush, ' ', true);
  hkvVec3 goal;
  float push = 1.0f;
  if (!ReadPlace(words, goal) || (words.size() > 3 && !ParseFloat(words[3], push)))
    return Fail("\"" + placeAndPush + "\" is no place");
  const VWeakPtr<Avatar> avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return Fail("nobody can walk");
  Walker walker(DoorHabit::Ignore);
  ProgressWatch progress(avatar->GetPosition());
  for (float distance = FLT_MAX; distance > kGoalRadius;)
  {
    const hkvVec3 before = avatar->GetPosition();
    const float distanceBefore = distance;
    if (!walker.StepTowards(goal, distance < kCarefulDistance ? std::min(push, kCarefulPush) : push))
      return Fail("there is no way to " + placeAndPush);
    RunFrame();
    if (m_HasGameEnded || !avatar)
      return Fail("the game has ended on the way");
    const hkvVec3& position = avatar->GetPosition();
    if (progress.IsStuck(position))
      return Fail(FormatString("he sticks at %.0f %.0f %.0f on his way to ", position.x, position.y, position.z) +
                  placeAndPush);
    distance = Flatten(walker.GetEnd() - position).GetLength();
    // In long frames, one step is longer than the radius, and he would walk to and fro over the goal.
    if (distance > distanceBefore && distance < position.GetDistanceTo(before))
      break;
  }
  walker.Stop();
  RunFrames("30");  // the avatar comes to rest
}

void Driver::TakeDevice(const VString& name)
{
  if (name != "pad" && name != "keys")
    return Fail("the controls are either \"pad\" or \"keys\"");
  PlayerHands::Take(name == "pad" ? PlayerHands::Device::Pad : PlayerHands::Device::KeysAndMouse);
}

void Driver::Sneak(const VString& place)
{
  constexpr float kPatience = 90.0f;  // in seconds
  hkvVec3 goal;
  const VWeakPtr<Avatar> avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !ReadPlace(SplitString(place, ' ', true), goal))
    return Fail("\"" + place + "\" is no place");
  Ghost ghost(goal);
  // The path may lead to another level.
  while (!m_HasFailed && !m_HasGameEnded && avatar && !ghost.HasArrived())
  {
    ghost.Step();
    RunFrame();
    if (ghost.GetWaitingTime() < kPatience)
      continue;
    GuardWatch::PrintGuards();
    const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
    return Fail(FormatString("he finds no way unseen from %.0f %.0f %.0f to ", position.x, position.y, position.z) +
                place);
  }
}

// Hides from all guards for a number of frames. The avatar returns to its current position whenever nobody can see it
// there.
void Driver::Hide(const VString& text)
{
  int count = 0;
  if (!ReadFrameCount(text, count) || !VaelGame::Get()->m_Avatar)
    return;
  Ghost ghost(VaelGame::Get()->m_Avatar->GetPosition());
  for (FrameCount left(count); !left.IsOver() && !m_HasGameEnded; left.CountFrame())
  {
    ghost.Step();
    RunFrame();
  }
}

// Looking

void Driver::Face(const VString& objectKey)
{
  constexpr int kPatience = 300;  // in frames
  for (int frame = 0; frame < kPatience && !m_HasGameEnded; ++frame)
  {
    // Looked up in each frame, because the scene may end.
    const VisObject3D_cl* object = FindObject3DByKey(objectKey.AsChar());
    const auto* entity = VCast<VisBaseEntity_cl>(object);
    if (!object)
      return Fail("there is no \"" + objectKey + "\"");
    if (PlayerHands::LookAt(entity ? entity->GetBoundingBox().GetCenter() : object->GetPosition()))
      return;
    RunFrame();
  }
  Fail("the camera can't be turned to \"" + objectKey + "\"");
}

// Waits until the game offers to use an object, like a player who waits for the prompt, and uses it.
void Driver::Use(const VString& objectKey)
{
  constexpr int kPatience = 300;  // in frames
  const VisObject3D_cl* object = FindObject3DByKey(objectKey.AsChar());
  const auto* entity = VCast<VisBaseEntity_cl>(object);
  if (!entity)
    return Fail("there is no \"" + objectKey + "\"");
  for (int frame = 0; GetSelectionManager()->GetHighlightedObject() != object; ++frame)
  {
    if (frame > kPatience || m_HasFailed || m_HasGameEnded)
      return Fail("he can't use \"" + objectKey + "\" from here");
    PlayerHands::LookAt(entity->GetBoundingBox().GetCenter());
    RunFrame();
  }
  PlayerHands::StopLooking();
  PlayerHands::Press(PlayerHands::Command::Use);
  RunFrames("2");
  PlayerHands::Release(PlayerHands::Command::Use);
}

// Fighting

static constexpr float kLookAroundTime = 1.5f;  // seconds, at the start of a fight

// Fights until the boss is beaten. After a defeat, the fight starts again from the last saved game.
void Driver::BeatBoss(const VString& keyAndReaction)
{
  constexpr int kTries = 25;
  constexpr float kHumanReaction = 0.8f;
  const std::vector<VString> words = SplitString(keyAndReaction, ' ', true);
  float reaction = kHumanReaction;
  if (words.empty() || (words.size() > 1 && !ParseFloat(words[1], reaction)))
    return Fail("expected a boss and a number of seconds");
  for (int i = 0; i < kTries; ++i)
  {
    if (FightBoss(words[0], reaction) || m_HasFailed || m_HasGameEnded)
      return;
    ContinueAfterDeath(kLookAroundTime + 0.4f * static_cast<float>(i % 4));  // no two tries are alike
  }
  Fail(FormatString("\"%s\" has won %i times", words[0].AsChar(), kTries));
}

// Returns false if the avatar has died.
bool Driver::FightBoss(const VString& key, float reaction)
{
  constexpr float kPatience = 600.0f;  // in seconds
  const std::unique_ptr<ArenaPlayer> player = ArenaPlayer::Create(key, reaction);
  while (player && player->GetSeconds() < kPatience && !m_HasGameEnded)
  {
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    const bool isAlive = avatar && avatar->IsAlive();
    if (player->HasWon() || !isAlive)
    {
      std::printf("%s\n", player->Report().AsChar());
      return isAlive;
    }
    player->Step();
    RunFrame();
  }
  GuardWatch::PrintGuards();
  Fail("nobody knows how to beat \"" + key + "\"");
  return false;
}

// Does nothing until the avatar is dead. Fails if it survives, because no fight may be won by standing still.
void Driver::Fall(const VString& text)
{
  float patience = 0.0f;
  if (!ParseFloat(text, patience))
    return Fail("expected a number of seconds");
  float seconds = 0.0f;
  while (VaelGame::Get()->m_Avatar && VaelGame::Get()->m_Avatar->IsAlive() && !m_HasGameEnded)
  {
    if (seconds > patience)
      return Fail("he stands there and lives");
    RunFrame();
    seconds += Vision::GetTimer()->GetTimeDifference();
  }
  std::printf("Ilan has fallen after %.0f s\n", seconds);
  ContinueAfterDeath(kLookAroundTime);
}

// Presses the button until the game continues, then waits a moment like a player who looks around.
void Driver::ContinueAfterDeath(float lookAroundTime)
{
  constexpr float kPatience = 60.0f;  // seconds
  constexpr float kSecondsBetweenPresses = 1.0f;
  float pause = kSecondsBetweenPresses;
  for (float seconds = 0.0f; !HasPlayerControl() && seconds < kPatience && !m_HasGameEnded;)
  {
    SetControl("CT_PAD_A", pause <= 0.0f ? 1.0f : 0.0f);
    pause = pause <= 0.0f ? kSecondsBetweenPresses : pause;
    RunFrame();
    seconds += Vision::GetTimer()->GetTimeDifference();
    pause -= Vision::GetTimer()->GetTimeDifference();
  }
  SetControl("CT_PAD_A", 0.0f);
  for (float seconds = 0.0f; seconds < lookAroundTime && !m_HasGameEnded;)
  {
    RunFrame();
    seconds += Vision::GetTimer()->GetTimeDifference();
  }
}
