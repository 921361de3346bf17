#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <optional>

namespace
{
// Returns whether the enemy's beam rests on the player.
bool IsAimedAt(const Avatar& avatar, const Enemy& enemy)
{
  constexpr float kBeamWidth = 40.0f;
  const Weapon* weapon = enemy.GetWeapon();
  if (!weapon || !weapon->IsLaserOn() || !enemy.m_Aim.isOnTarget)
    return false;
  const hkvVec3 beam = Flatten(enemy.m_Aim.target - enemy.GetPosition()).GetNormalized();
  const hkvVec3 way = Flatten(avatar.GetPosition() - enemy.GetPosition());
  return way.Dot(beam) > 0.0f && way.Cross(beam).GetLength() < kBeamWidth;
}

// Returns the direction across the line to the enemy in which the player has room to walk.
std::optional<hkvVec3> FindWayAside(const OddPlaces& tour, const hkvVec3& place, const hkvVec3& enemy)
{
  const hkvVec3 line = Flatten(place - enemy).GetNormalized();
  for (const hkvVec3& way : {hkvVec3(line.y, -line.x, 0), hkvVec3(-line.y, line.x, 0)})
    if (std::ranges::all_of(std::initializer_list<float>{90.0f, 180.0f, 270.0f},
                            [&](float length) { return tour.CanStandAt(place + way * length); }))
      return way;
  return std::nullopt;
}
}

// Walks for a while. Returns false if the player is hit meanwhile, or has been since he had that damage.
bool Driver::WalkUnharmed(const hkvVec3& direction, float damage)
{
  constexpr float kPush = 0.5f, kSeconds = 2.0f, kScratch = 1.0f;
  const AvatarHealth& health = VaelGame::Get()->m_Avatar->m_Health;
  float time = 0.0f;
  for (; time < kSeconds && health.m_fDamageTaken < damage + kScratch; time += Vision::GetTimer()->GetTimeDifference())
  {
    PlayerHands::Push(direction, kPush);
    RunFrame();
  }
  PlayerHands::Push({}, 0.0f);
  return time >= kSeconds;
}

// Stands at random places in the open until the enemy's beam rests on the player, and walks aside some time later.
void Driver::DodgeShots(const VString& text)
{
  constexpr float kNearest = 750.0f;  // nearer, the Lamplighter flees
  constexpr float kPatience = 25.0f;  // seconds; he doesn't see every place
  constexpr int kTriesPerShot = 20, kShotsPerHit = 8;
  const std::vector<VString> words = SplitString(text, ' ', true);
  int count = 0;
  float reaction = 0.0f;
  const auto* enemy = words.size() != 3 ? nullptr : VCast<Enemy>(ResolveObjectReference(words[1].AsChar()));
  if (!enemy || !ReadFrameCount(words[0], count) || !ParseFloat(words[2], reaction))
    return Fail("expected a number of shots, an enemy and a number of seconds");
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  Avatar& avatar = *VaelGame::Get()->m_Avatar;
  OddPlaces tour(EngineRand());
  int shots = 0, hits = 0;
  for (int tries = 0; shots < count && tries < count * kTriesPerShot && !m_HasGameEnded; ++tries)
  {
    const hkvVec3 place = tour.ChooseStart();
    if (place.GetDistanceTo(enemy->GetPosition()) < kNearest || !FindWayAside(tour, place, enemy->GetPosition()))
      continue;
    tour.PlacePlayer(place);
    avatar.m_Health.m_fDamageTaken = 0.0f;
    for (float time = 0.0f; time < kPatience && !IsAimedAt(avatar, *enemy);
         time += Vision::GetTimer()->GetTimeDifference())
      RunFrame();
    const std::optional<hkvVec3> aside = FindWayAside(tour, avatar.GetPosition(), enemy->GetPosition());
    if (!IsAimedAt(avatar, *enemy) || !aside)
      continue;
    const float damage = avatar.m_Health.m_fDamageTaken;
    RunSeconds(reaction);
    ++shots;
    hits += !WalkUnharmed(*aside, damage);
  }
  ConsolePrint("%i of %i shots hit a player who walks aside", hits, shots);
  if (shots < count || hits > count / kShotsPerHit)
    Fail("walking aside doesn't dodge the shots");
}
