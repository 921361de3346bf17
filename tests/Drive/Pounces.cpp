#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <cmath>

namespace
{
const VisContextCamera_cl& GetEye()
{
  return *VisRenderContext_cl::GetMainContext()->GetCamera();
}

// Returns the part of the enemy at which a player would aim: his chest or, behind something low, his head.
std::optional<hkvVec3> FindVisiblePart(const Enemy& enemy)
{
  for (const float height : {115.0f, 155.0f})
  {
    const hkvVec3 part = enemy.GetPosition() + hkvVec3(0, 0, height);
    const hkvVec3 start = VaelGame::Get()->GetCameraManager().GetSightStart(part);
    if (!vPhysXModule::Get()->GetNxScene()->raycastClosestShape(start, part, {.mask = kCollisionMask_CoverWall}))
      return part;
  }
  return std::nullopt;
}

// The walking armour can only be struck from behind. With its back to a wall, no leap leads there.
bool CanBeStruck(const OddPlaces& tour, const Enemy& enemy)
{
  constexpr float kBehind = 100.0f;
  hkvVec3 place = enemy.GetPosition() - enemy.GetDirection() * kBehind;
  return enemy.GetCharacterType() != kAICharacterType_M17Heavy ||
         (OddPlaces::FindFloor(place) && tour.CanStandAt(place));
}

// Puts the enemy at an odd place, and the player at another from which he may leap to him.
bool PlaceApart(OddPlaces& tour, Enemy& enemy)
{
  constexpr float kNearest = 130.0f, kFarthest = 950.0f;
  constexpr int kTries = 30;
  const hkvVec3 post = tour.ChooseStart();
  for (int i = 0; i < kTries; ++i)
  {
    const float angle = tour.ChooseBetween(0.0f, 6.28f);
    hkvVec3 place = post + hkvVec3(std::cos(angle), std::sin(angle), 0) * tour.ChooseBetween(kNearest, kFarthest);
    if (!OddPlaces::FindFloor(place) || !tour.CanStandAt(place))
      continue;
    enemy.SetPatrolPath(nullptr);
    enemy.TeleportTo(post, true, true);
    enemy.SetOrientation({tour.ChooseBetween(0.0f, 360.0f), 0.0f, 0.0f});
    if (!CanBeStruck(tour, enemy))
      continue;
    enemy.SetGuardPosition(enemy.GetPosition(), enemy.GetDirection(), false);
    tour.PlacePlayer(place);
    return true;
  }
  return false;
}

// Turns the crosshair to a point that is so many degrees to the left of the enemy.
void AimBeside(const Enemy& enemy, float degrees)
{
  constexpr hkvVec3 kChest(0, 0, 120);
  const hkvVec3 way = FindVisiblePart(enemy).value_or(enemy.GetPosition() + kChest) - GetEye().GetPosition();
  PlayerHands::LookAt(GetEye().GetPosition() + RotateAroundUpAxis(way, degrees));
}

// Returns how far beside the enemy the crosshair may be, in degrees, for a player who leaps at him. A player leaps past
// somebody calm at hand, but not past an opponent.
float GetFarthestAside(const Enemy& enemy)
{
  constexpr float kAtHand = 220.0f;
  if (enemy.GetAI() && enemy.GetAI()->IsHostile())
    return 10.0f;
  return enemy.GetPosition().GetDistanceTo(VaelGame::Get()->m_Avatar->GetPosition()) < kAtHand ? 0.0f : 6.0f;
}

// Returns whether Ilan's back hides the middle of the enemy from the player.
bool IsBehindAvatar(const Enemy& enemy)
{
  constexpr float kHalfBack = 22.0f;
  const hkvVec3 way = Flatten(VaelGame::Get()->m_Avatar->GetPosition() - GetEye().GetPosition());
  const hkvVec3 sight = Flatten(enemy.GetPosition() - GetEye().GetPosition());
  return sight.GetLength() > way.GetLength() && way.Cross(sight.GetNormalized()).GetLength() < kHalfBack;
}

// Returns whether the player sees the enemy, and could strike him.
bool IsBeforePlayer(const Enemy& enemy)
{
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  return GetSelectionManager()->IsOffered(UsableActionType::Kill) && !IsBehindAvatar(enemy) &&
         ProjectToScreen(enemy.GetBoundingBox().GetCenter(), x, y, depth) && IsOnScreen(x, y, 0.0f);
}
}

// Holds the control of the leap, and keeps the crosshair so many degrees to the left of the enemy.
void Driver::TakeAim(const Enemy& enemy, float degreesAside)
{
  constexpr float kTimeToAim = 1.4f;  // seconds
  PlayerHands::Press(PlayerHands::Command::Leap);
  for (float time = 0.0f; time < kTimeToAim; time += Vision::GetTimer()->GetTimeDifference())
  {
    AimBeside(enemy, degreesAside);
    RunFrame();
  }
  PlayerHands::StopLooking();
}

// Leaps to the mark. Returns whether the player sees the enemy then, and could strike him.
bool Driver::PounceOn(const Enemy& enemy)
{
  constexpr float kClick = 0.03f, kLongestLeap = 4.0f, kTimeToNotice = 0.8f;  // seconds
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  PlayerHands::Press(PlayerHands::Command::Use);
  RunSeconds(kClick);
  for (const auto command : {PlayerHands::Command::Use, PlayerHands::Command::Leap})
    PlayerHands::Release(command);
  const auto wait = [this](float longest, const auto& isWaiting) {
    for (float time = 0.0f; time < longest && isWaiting(); time += Vision::GetTimer()->GetTimeDifference())
      RunFrame();
  };
  wait(kLongestLeap, [&] { return avatar.IsTeleporting() || avatar.IsUsingLedge(); });
  wait(kTimeToNotice, [&] { return !IsBeforePlayer(enemy); });
  return IsBeforePlayer(enemy);
}

// Leaps at the enemy from random places around him, with the crosshair on him or a little beside him. Then a blow must
// be offered, and the player must see him.
void Driver::PounceAround(const VString& text)
{
  constexpr float kTimeToSettle = 0.4f, kTimeToAppear = 0.6f;  // seconds
  constexpr float kRange = 1000.0f;                            // of a leap, and of the blow after it
  constexpr int kTriesPerLeap = 10, kLeapsPerMiss = 8;
  const std::vector<VString> words = SplitString(text, ' ', true);
  int count = 0;
  auto* enemy = words.size() < 2 ? nullptr : VCast<Enemy>(ResolveObjectReference(words[1].AsChar()));
  if (!enemy || !ReadFrameCount(words[0], count))
    return Fail("leaps at whom?");
  const auto takePicture = [&](int leap, const char* moment) {
    if (words.size() <= 2)
      return;
    RunSeconds(kTimeToAppear);
    DrawAndSavePicture(FormatString("%s%03i%s.png", words[2].AsChar(), leap, moment));
  };
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  int leaps = 0, misses = 0;
  for (int tries = 0; leaps < count && tries < count * kTriesPerLeap && !m_HasGameEnded; ++tries)
  {
    if (!PlaceApart(tour, *enemy))
      continue;
    RunSeconds(kTimeToSettle);
    const float farthestAside = GetFarthestAside(*enemy);
    const float aside = tour.ChooseBetween(-farthestAside, farthestAside);
    TakeAim(*enemy, aside);
    const bool isInRange = enemy->GetPosition().GetDistanceTo(avatar.GetPosition()) < kRange;  // he may have run off
    if (isInRange && FindVisiblePart(*enemy))
    {
      const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
      const hkvVec3 start = avatar.GetPosition(), post = enemy->GetPosition(), target = mark ? mark->target : start;
      takePicture(leaps, "");
      const bool hasSucceeded = PounceOn(*enemy);
      takePicture(leaps, "-landed");
      if (!hasSucceeded)
      {
        ++misses;
        ConsolePrint(
            "leap %i from %.0f %.0f %.0f to %.0f %.0f %.0f misses %s at %.0f %.0f %.0f, aimed %.1f degrees aside",
            leaps, start.x, start.y, start.z, target.x, target.y, target.z, words[1].AsChar(), post.x, post.y, post.z,
            aside);
      }
      ++leaps;
    }
    PlayerHands::Release(PlayerHands::Command::Leap);
  }
  ConsolePrint("%i of %i leaps at %s ended where he was out of reach or out of sight", misses, leaps,
               words[1].AsChar());
  if (leaps < count || misses > count / kLeapsPerMiss)
    Fail("leaps at an enemy don't lead to him");
}
