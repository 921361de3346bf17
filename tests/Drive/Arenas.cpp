#include "tests/Drive/Arenas.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>

// What every fight has in common

ArenaPlayer::ArenaPlayer(Enemy& boss) : m_Boss(&boss) {}

ArenaPlayer::~ArenaPlayer()
{
  PlayerHands::Push({}, 0.0f);
  PlayerHands::StopLooking();
  PlayerHands::Release(PlayerHands::Command::Use);
}

bool ArenaPlayer::HasWon() const
{
  return !m_Boss || m_Boss->GetState() == kEnemyState_Dead;
}

void ArenaPlayer::Step()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (HasWon() || !avatar || !avatar->m_bControlEnabled || VaelGame::Get()->IsBlocked(BlockKind::Input))
    return PlayerHands::Push({}, 0.0f);
  Act(*avatar, *m_Boss.Get());
}

void ArenaPlayer::GoTo(const hkvVec3& goal)
{
  constexpr float kCloseEnough = 30.0f;
  const hkvVec3 way = Flatten(goal - VaelGame::Get()->m_Avatar->GetPosition());
  if (way.GetLength() < kCloseEnough)
    m_Walker.Stop();
  else if (!m_Walker.StepTowards(goal, 1.0f))
    PlayerHands::Push(way.GetNormalized(), 1.0f);
}

void ArenaPlayer::TapUse()
{
  constexpr int kTapPeriod = 20;  // frames
  const int frame = m_TapFrame++ % kTapPeriod;
  if (frame == 0)
    PlayerHands::Press(PlayerHands::Command::Use);
  else if (frame == 2)
    PlayerHands::Release(PlayerHands::Command::Use);
}

void ArenaPlayer::StrikeDown(const Enemy& enemy)
{
  PlayerHands::LookAt(enemy.GetBoundingBox().GetCenter());
  GoTo(enemy.GetPosition());
  if (GetSelectionManager()->GetHighlightedObject() == &enemy)
    TapUse();
}

void ArenaPlayer::UseObject(const VisObject3D_cl& object)
{
  PlayerHands::LookAt(object.GetPosition() + hkvVec3(0, 0, 100));
  GoTo(object.GetPosition());
  if (GetSelectionManager()->GetHighlightedObject() == &object)
    TapUse();
}

static bool GetWallPosition(const VisTypedEngineObject_cl* object, hkvVec3& position)
{
  const auto* entity = VCast<VisBaseEntity_cl>(object);
  const auto* cover = VCast<VaelCover>(object);
  position = entity ? entity->GetPosition() : cover ? cover->GetPosition() : position;
  return entity || cover;
}

void ArenaPlayer::HideBehind(const char* key, const hkvVec3& danger)
{
  constexpr float kDistance = 170.0f;
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  hkvVec3 nearest = position;
  float shortestWay = FLT_MAX;
  for (const VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey(key))
  {
    hkvVec3 wall;
    if (!GetWallPosition(object, wall))
      continue;
    const hkvVec3 place = wall + Flatten(wall - danger).GetNormalized() * kDistance;
    const float way = place.GetDistanceTo(position);
    if (way < shortestWay)
      nearest = place;
    shortestWay = std::min(way, shortestWay);
  }
  GoTo(nearest);
}

// The Porter charges in a straight line: a pillar between the two stops him.

class PorterFight : public ArenaPlayer
{
public:
  using ArenaPlayer::ArenaPlayer;

private:
  // A call that nobody has made yet
  static const VaelTrigger* FindDesk(const hkvVec3& position)
  {
    const VaelTrigger* nearest = nullptr;
    for (const char* key : {"terminal_1", "terminal_2", "terminal_3"})
    {
      const auto* desk = VCast<VaelTrigger>(ResolveObjectReference(key));
      const auto getDistance = [&](const VaelTrigger* other) { return other->GetPosition().GetDistanceTo(position); };
      if (desk && desk->VaelTriggerEnabled && (!nearest || getDistance(desk) < getDistance(nearest)))
        nearest = desk;
    }
    return nearest;
  }

  // True while the boss jumps about on the pillars, or has not got his breath back.
  bool IsBusy(const Enemy& boss)
  {
    constexpr float kHeight = 100.0f;
    constexpr float kSlow = 1.0f;  // cm a frame
    const bool isStill = boss.GetPosition().GetDistanceTo(m_LastBossPosition) < kSlow;
    m_LastBossPosition = boss.GetPosition();
    return isStill || boss.GetPosition().z > kHeight;
  }

  void Act(const Avatar& avatar, const Enemy& boss) override
  {
    constexpr float kArmLength = 250.0f;
    const hkvVec3& position = avatar.GetPosition();
    for (const Enemy& enemy : EnemyRange())
      if (&enemy != &boss && enemy.IsActive() && enemy.GetPosition().GetDistanceTo(position) < kArmLength)
        return StrikeDown(enemy);
    const VaelTrigger* desk = FindDesk(position);
    if (IsBusy(boss) && desk)
      return UseObject(*desk);

    PlayerHands::LookAt(boss.GetBoundingBox().GetCenter());
    HideBehind("morvik_end_fight", boss.GetPosition());
  }

  hkvVec3 m_LastBossPosition;
};

// The Lamplighter shoots where his beam comes to rest. Who sees that in time steps out of it; who has been hit hides
// behind a chimney until he has recovered.

class LamplighterFight : public ArenaPlayer
{
public:
  using ArenaPlayer::ArenaPlayer;

private:
  // People need a moment to see that the beam has stopped, and don't see it behind their backs.
  bool IsAimedAt(const Enemy& boss)
  {
    constexpr float kReactionTime = 0.3f;
    const Weapon* weapon = boss.GetWeapon();
    const bool isResting = weapon && weapon->IsLaserOn() && boss.m_Aim.isOnTarget;
    m_TimeInBeam = isResting ? m_TimeInBeam + Vision::GetTimer()->GetTimeDifference() : 0.0f;
    return m_TimeInBeam > kReactionTime;
  }

  void Act(const Avatar& avatar, const Enemy& boss) override
  {
    constexpr float kMuchDamage = 50.0f;
    constexpr float kHelperRange = 500.0f;
    const hkvVec3 way = boss.GetPosition() - avatar.GetPosition();
    const bool isInReach = way.GetLength() < kHelperRange;
    if (IsAimedAt(boss))
      return GoTo(avatar.GetPosition() + RotateAroundUpAxis(Flatten(way).GetNormalized(), 90.0f) * 200.0f);
    m_IsHiding = !isInReach && avatar.m_fDamageTaken > (m_IsHiding ? 0.0f : kMuchDamage);
    if (m_IsHiding)
      return HideBehind("cover_chimney", boss.GetPosition());
    for (const Enemy& enemy : EnemyRange())
      if (enemy.IsActive() && enemy.GetPosition().GetDistanceTo(avatar.GetPosition()) < kHelperRange)
        return StrikeDown(enemy);
    StrikeDown(boss);
  }

  bool m_IsHiding = false;
  float m_TimeInBeam = 0.0f;  // seconds
};

std::unique_ptr<ArenaPlayer> ArenaPlayer::Create(const VString& key)
{
  auto* boss = VCast<Enemy>(ResolveObjectReference(key.AsChar()));
  if (boss && key == "porter")
    return std::make_unique<PorterFight>(*boss);
  if (boss && key == "lamplighter")
    return std::make_unique<LamplighterFight>(*boss);
  return nullptr;
}
