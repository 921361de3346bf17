/*
 * Leaps at an enemy from random places and counts how often no blow is offered afterwards. Each
 * try draws a place, puts the player there and aims with the mouse while Leap is held. If the
 * chest is visible then, the leap is carried out, and the view stays on the enemy until a blow is
 * offered or the time is up. Tries at a wrong distance or without a view of the chest don't count
 * as leaps, but use up the limited number of tries.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

namespace
{
// Moves the sniper boss to one of his own points. Anybody else stays where he is.
void PutAtPost(OddPlaces& tour, Enemy& enemy)
{
  const AIKnowledge& knowledge = *enemy.GetAI()->GetContext().knowledge;
  std::vector<const OstroSniperPointBase*> points(knowledge.ostroSniperPoints.begin(),
                                                  knowledge.ostroSniperPoints.end());
  if (knowledge.ostroFinalPoint)
    points.push_back(knowledge.ostroFinalPoint);
  // The upper bound of 0.999 keeps the index below the size: with 3 points the product is at most
  // 2.997, which gives index 2.
  if (!points.empty())
    enemy.TeleportTo(points[static_cast<size_t>(tour.ChooseBetween(0.0f, 0.999f) * static_cast<float>(points.size()))]
                         ->GetPosition(),
                     true, true);
}

bool IsInSight(const hkvVec3& point)
{
  return AITraceLine(GetMainCamera()->GetPosition(), point, nullptr, kCollisionMask_Geometry);
}
}

// Leaps at an enemy from random places from which his chest is seen, with the crosshair somewhere on his body. Then a
// blow must be offered, while the player looks at him.
void Driver::PounceAround(const VString& countAndEnemy)
{
  constexpr float kNearest = 250.0f, kFarthest = 850.0f;
  constexpr float kTimeToSettle = 0.4f, kTimeToAim = 1.4f, kTimeToNotice = 0.8f;  // seconds
  constexpr int kTriesPerLeap = 40, kLeapsPerMiss = 10;
  const std::vector<VString> words = SplitString(countAndEnemy, ' ', true);
  int count = 0;
  auto* enemy = words.size() < 2 ? nullptr : VCast<Enemy>(ResolveObjectReference(words[1].AsChar()));
  // With fewer than two words the enemy is null, so words[0] isn't read from an empty list.
  if (!enemy || !enemy->GetAI() || !ReadFrameCount(words[0], count))
    return Fail("leaps at whom?");
  const hkvVec3 chest(0, 0, 125);
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  // The enemy's position is read anew in each frame, so the view follows him if he moves. If
  // isDone holds at once, no frame runs.
  const auto lookFor = [&](float seconds, const hkvVec3& aim, const auto& isDone) {
    for (float time = 0.0f; time < seconds && !isDone(); time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::LookAt(enemy->GetPosition() + aim);
      RunFrame();
    }
  };
  int leaps = 0, misses = 0;
  for (int tries = 0; leaps < count && tries < count * kTriesPerLeap && !m_HasGameEnded; ++tries)
  {
    // This comes before the distance is measured, because it may change the enemy's position.
    PutAtPost(tour, *enemy);
    const hkvVec3 place = tour.ChooseStart();
    const float distance = place.GetDistanceTo(enemy->GetPosition());
    if (distance < kNearest || distance > kFarthest)
      continue;
    tour.PlacePlayer(place);
    RunSeconds(kTimeToSettle);
    const hkvVec3 aim(tour.ChooseBetween(-15, 15), tour.ChooseBetween(-15, 15), tour.ChooseBetween(90, 160));
    PlayerHands::Press(PlayerHands::Command::Leap);
    // The condition is never true, so the whole time is spent on aiming. The camera needs it,
    // since LookAt approaches the point step by step.
    lookFor(kTimeToAim, aim, [] { return false; });
    if (!IsInSight(enemy->GetPosition() + chest))
    {
      PlayerHands::Release(PlayerHands::Command::Leap);
      continue;
    }
    ++leaps;
    // The target is copied before the leap, for the message below. Without a mark, the message
    // names the starting place.
    const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
    const hkvVec3 target = mark ? mark->target : place;
    LeapToMark();
    const auto isInReach = [] { return GetSelectionManager()->IsOffered(UsableActionType::Kill); };
    lookFor(kTimeToNotice, chest, isInReach);
    if (isInReach())
      continue;
    ++misses;
    const hkvVec3& post = enemy->GetPosition();
    ConsolePrint("the leap from %.0f %.0f to %s at %.0f %.0f ends at %.0f %.0f %.0f", place.x, place.y,
                 words[1].AsChar(), post.x, post.y, target.x, target.y, target.z);
  }
  PlayerHands::StopLooking();
  ConsolePrint("%i of %i leaps at %s end out of his reach", misses, leaps, words[1].AsChar());
  // The division rounds down: 50 leaps may have 5 misses, but fewer than 10 leaps may have none.
  if (leaps < count || misses > count / kLeapsPerMiss)
    Fail("leaps at an enemy don't lead to him");
}
