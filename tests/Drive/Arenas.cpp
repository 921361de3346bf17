/*
 * Plays boss fights through the player's controls, one decision per frame. Step advances the
 * clock, records a new sight of the boss and passes an older one to Act, so that the player reacts
 * with a human delay. The subclasses decide in Act what matters most at the moment, and use the
 * shared moves for walking, striking, using objects and hiding. Those moves only set the controls,
 * so the caller must run a frame after each Step. Create picks the subclass by the boss's key.
 */
#include "tests/Drive/Arenas.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <cmath>

// Functions for all fights

ArenaPlayer::ArenaPlayer(Enemy& boss, float reaction)
    : m_Boss(&boss),
      m_Reaction(reaction),
      m_Delay(reaction),
      m_Random(static_cast<unsigned int>(Vision::GetTimer()->GetTime() * 1000.0f))  // no two tries are alike
{}

ArenaPlayer::~ArenaPlayer()
{
  PlayerHands::Push({}, 0.0f);
  PlayerHands::StopLooking();
  PlayerHands::Release(PlayerHands::Command::Use);
}

// A boss who no longer exists counts as beaten, so after this check Step can dereference the weak
// pointer.
bool ArenaPlayer::HasWon() const
{
  return !m_Boss || m_Boss->GetState() == kEnemyState_Dead;
}

VString ArenaPlayer::Report() const
{
  return FormatString("%s after %.0f s and %i hits", HasWon() ? "won" : "lost", m_Seconds, m_Hits);
}

// The clock also runs while the player has no control, but nothing is seen or counted then. The
// empty push keeps him from walking on with the last direction.
void ArenaPlayer::Step()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  m_Seconds += Vision::GetTimer()->GetTimeDifference();
  PlayerHands::StopLooking();  // or the stick would stay where the last look has left it
  if (HasWon() || !avatar || !avatar->IsControlEnabled() || VaelGame::Get()->IsBlocked(BlockKind::Input))
    return PlayerHands::Push({}, 0.0f);
  CountHits(*avatar);
  Act(*avatar, *m_Boss.Get(), Look(*m_Boss.Get()));
}

// Counts a hit when the damage grows by more than 0.5 within a frame; slower losses don't count.
// The last value also follows recovery: after 50 has healed to 10, a rise to 35 is reported as 25.
void ArenaPlayer::CountHits(const Avatar& avatar)
{
  constexpr float kScratch = 0.5f;
  if (avatar.m_Health.m_fDamageTaken > m_LastDamage + kScratch)
  {
    ++m_Hits;
    ConsolePrint("hurt by %.0f after %.0f s", avatar.m_Health.m_fDamageTaken - m_LastDamage, m_Seconds);
  }
  m_LastDamage = avatar.m_Health.m_fDamageTaken;
}

// Returns whether the player can see a point. Behind the camera, the player only sees the floor around the avatar.
static bool IsInPicture(const hkvVec3& point)
{
  // Only the yaw is compared, so height plays no part.
  constexpr float kHalfAngle = 40.0f;
  const VisObject3D_cl* camera = GetMainCamera();
  return std::abs(GetYawBetween(point - camera->GetPosition(), camera->GetDirection())) < kHalfAngle;
}

const ArenaPlayer::Sight& ArenaPlayer::Look(const Enemy& boss)
{
  // Starts from the previous sight, so that an unseen boss stays where he was last seen. The mark
  // is cleared instead, or a ring that has burnt out would stay in memory.
  Sight sight = m_Sights.empty() ? Sight{.position = boss.GetPosition(), .mark = {}} : m_Sights.back();
  sight.time = m_Seconds;
  sight.mark = hkvVec3::Unset();
  if (IsInPicture(boss.GetPosition()))
    sight.position = boss.GetPosition();
  LookAtBoss(boss, sight);
  m_Sights.push_back(sight);
  constexpr float kAttentionSpan = 2.0f;  // seconds
  // True in the first frame after each multiple of 2 seconds: at 4.01 s with frames of 0.016 s,
  // the remainder is 0.01. A reaction of 0.8 s then varies between 0.48 and 1.12 s.
  if (std::fmod(m_Seconds, kAttentionSpan) < Vision::GetTimer()->GetTimeDifference())
    m_Delay = m_Reaction * std::uniform_real_distribution(0.6f, 1.4f)(m_Random);
  // Drops the first sight once the second is old enough. At 10.0 s with a delay of 0.8 s, sights
  // from 9.1, 9.19 and 9.25 s leave 9.19 in front. One sight always remains, so front() is valid.
  // If the delay grows, dropped sights don't come back; the front one just stays longer.
  while (m_Sights.size() > 1 && m_Sights[1].time <= m_Seconds - m_Delay)
    m_Sights.pop_front();
  return m_Sights.front();
}

// If the walker finds no way, he is pushed straight towards the goal.
void ArenaPlayer::GoTo(const hkvVec3& goal)
{
  constexpr float kCloseEnough = 30.0f;
  const hkvVec3 way = Flatten(goal - VaelGame::Get()->m_Avatar->GetPosition());
  if (way.GetLength() < kCloseEnough)
    m_Walker.Stop();
  else if (!m_Walker.StepTowards(goal, 1.0f))
    PlayerHands::Push(way.GetNormalized(), 1.0f);
}

// Presses, releases at the next call in a later frame, and presses again after 0.33 s, so it has
// to be called in each frame. Holding the command would give only a single press.
void ArenaPlayer::TapUse()
{
  constexpr float kTapPeriod = 0.33f;  // seconds
  if (m_Seconds - m_TapTime > kTapPeriod)
  {
    PlayerHands::Press(PlayerHands::Command::Use);
    m_TapTime = m_Seconds;
  }
  else if (m_Seconds > m_TapTime)
    PlayerHands::Release(PlayerHands::Command::Use);
}

void ArenaPlayer::StrikeDown(const Enemy& enemy)
{
  PlayerHands::LookAt(enemy.GetBoundingBox().GetCenter());
  GoTo(enemy.GetPosition());
  // Something else may be highlighted on the way, and a tap would use that instead.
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

// Leaves the position untouched and returns false if the object is neither an entity nor a cover.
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
  constexpr float kSheltered = 60.0f;  // from the middle of the shelter: whoever runs on for a better place leaves it
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  // Without any matching object, this remains his own position, and he stands still.
  hkvVec3 nearest = position;
  float shortestWay = FLT_MAX;
  for (const VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey(key))
  {
    hkvVec3 wall;
    if (!GetWallPosition(object, wall))
      continue;
    // The place lies on the far side of the wall: with the danger at x = 0 and the wall at x =
    // 500, it is at x = 670.
    const hkvVec3 place = wall + Flatten(wall - danger).GetNormalized() * kDistance;
    const float way = place.GetDistanceTo(position);
    if (way < shortestWay)
      nearest = place;
    shortestWay = std::min(way, shortestWay);
  }
  if (nearest.GetDistanceTo(position) > kSheltered)
    return GoTo(nearest);
  m_Walker.Stop();
  PlayerHands::Push({}, 0.0f);
}

// A player against the Porter, who charges in a straight line and is stopped by pillars.

class PorterFight : public ArenaPlayer
{
public:
  using ArenaPlayer::ArenaPlayer;

private:
  // Returns the nearest desk that has not been used yet.
  static const VaelTrigger* FindDesk(const hkvVec3& position)
  {
    const VaelTrigger* nearest = nullptr;
    for (const char* key : {"terminal_1", "terminal_2", "terminal_3"})
    {
      const auto* desk = VCast<VaelTrigger>(ResolveObjectReference(key));
      const auto getDistance = [&](const VaelTrigger* other) { return other->GetPosition().GetDistanceTo(position); };
      // A disabled desk counts as used. When none is left, the result is null and Act falls back
      // to hiding.
      if (desk && desk->VaelTriggerEnabled && (!nearest || getDistance(desk) < getDistance(nearest)))
        nearest = desk;
    }
    return nearest;
  }

  // Returns the nearest active enemy other than the boss, or null.
  static const Enemy* FindGhoul(const Enemy& boss, const hkvVec3& position)
  {
    const Enemy* nearest = nullptr;
    float shortestWay = FLT_MAX;
    for (const Enemy& enemy : EnemyRange())
    {
      const float way = enemy.GetPosition().GetDistanceTo(position);
      if (&enemy == &boss || !enemy.IsActive() || way >= shortestWay)
        continue;
      nearest = &enemy;
      shortestWay = way;
    }
    return nearest;
  }

  // The boss counts as busy while he jumps around on the pillars, and until he has recovered from it.
  void LookAtBoss(const Enemy& boss, Sight& sight) override
  {
    constexpr float kHeight = 100.0f;
    constexpr float kSlow = 60.0f;  // cm/s
    const float way = boss.GetPosition().GetDistanceTo(m_LastBossPosition);
    // Updated even when the boss is out of the picture, or the next way would span several frames
    // and look too fast.
    m_LastBossPosition = boss.GetPosition();
    // At 60 frames per second, less than 1 cm per frame counts as standing still. Outside the
    // picture, the value copied from the previous sight stays.
    if (IsInPicture(boss.GetPosition()))
      sight.isBusy = way < kSlow * Vision::GetTimer()->GetTimeDifference() || boss.GetPosition().z > kHeight;
    const AIKnowledge& knowledge = *boss.GetAI()->GetContext().knowledge;
    if (knowledge.threatParticleEffect && !knowledge.threatParticleEffect->IsFinished())
      sight.mark = knowledge.threatParticleEffect->GetPosition();
  }

  static bool IsOnFloor(const hkvVec3& place)
  {
    // Tests a vertical line of 200 cm, so the floor may lie up to 100 cm higher or lower than the
    // place.
    return GetSceneNavMesh()->intersect({place + hkvVec3(0, 0, 100), place - hkvVec3(0, 0, 100)});
  }

  // Leads the player away from the centre of the ring, or along the wall.
  bool LeaveRing(const hkvVec3& position, const hkvVec3& mark)
  {
    constexpr float kSafeDistance = 500.0f;
    if (!mark.IsValid() || mark.GetDistanceTo(position) > kSafeDistance)
      return false;
    const hkvVec3 away = Flatten(position - mark).GetNormalized();
    // Tries the direct way out first, then turns further to both sides. Straight back through the
    // centre is never tried. If no place is on the floor, the caller goes on with its other
    // choices.
    for (const float degrees : {0.0f, 45.0f, -45.0f, 90.0f, -90.0f, 135.0f, -135.0f})
    {
      const hkvVec3 place = position + RotateAroundUpAxis(away.IsZero() ? hkvVec3(1, 0, 0) : away, degrees) * 300.0f;
      if (!IsOnFloor(place))
        continue;
      GoTo(place);
      return true;
    }
    return false;
  }

  // The order is the priority: the ring, then ghouls, then desks, then shelter. Desks are used
  // only while the boss seems busy, but a ghoul within arm's length is fought at any time.
  void Act(const Avatar& avatar, const Enemy& boss, const Sight& seen) override
  {
    constexpr float kArmLength = 250.0f;
    const hkvVec3& position = avatar.GetPosition();
    if (LeaveRing(position, seen.mark))
      return;
    const Enemy* ghoul = FindGhoul(boss, position);
    if (ghoul && (seen.isBusy || ghoul->GetPosition().GetDistanceTo(position) < kArmLength))
      return StrikeDown(*ghoul);
    const VaelTrigger* desk = FindDesk(position);
    if (seen.isBusy && desk)
      return UseObject(*desk);

    // Facing the boss while hiding keeps him in the picture, so that the sights stay current.
    PlayerHands::LookAt(boss.GetBoundingBox().GetCenter());
    HideBehind("morvik_end_fight", seen.position);
  }

  hkvVec3 m_LastBossPosition;
};

// A player against the Lamplighter and his helper, who shoot when their beams stand still. The player steps out of a
// beam if he notices this in time. When he has been hit, he hides behind a chimney until he has recovered.

class LamplighterFight : public ArenaPlayer
{
public:
  using ArenaPlayer::ArenaPlayer;

private:
  // Returns the rifleman in whose resting beam the player stands, or null.
  static const Enemy* FindMarksman(const hkvVec3& position)
  {
    constexpr float kSafeDistance = 100.0f;
    for (const Enemy& enemy : EnemyRange())
    {
      const Weapon* weapon = enemy.GetWeapon();
      if (!enemy.IsActive() || !weapon || !weapon->IsLaserOn() || !enemy.m_Aim.isOnTarget)
        continue;
      const hkvVec3 beam = Flatten(enemy.m_Aim.target - enemy.GetPosition()).GetNormalized();
      // The cross product with a unit vector is the distance from the beam's line: for a beam
      // along x from the origin, a player at (800, 60) is 60 away and thus in it.
      if (Flatten(position - enemy.GetPosition()).Cross(beam).GetLength() < kSafeDistance)
        return &enemy;
    }
    return nullptr;
  }

  void Act(const Avatar& avatar, const Enemy& boss, const Sight& seen) override
  {
    constexpr float kMuchDamage = 50.0f;
    constexpr float kSamePlace = 200.0f;
    constexpr float kHelperRange = 500.0f;
    const hkvVec3& position = avatar.GetPosition();
    const bool isInReach = boss.GetPosition().GetDistanceTo(position) < kHelperRange;
    const Enemy* marksman = FindMarksman(position);
    m_TimeInBeam = marksman ? m_TimeInBeam + Vision::GetTimer()->GetTimeDifference() : 0.0f;
    // The time is 0 without a marksman, so the pointer is set here as long as the delay isn't
    // negative. The step of 200 to the side exceeds the 100 that FindMarksman checks.
    if (m_TimeInBeam > GetDelay())
    {
      const hkvVec3 beam = Flatten(marksman->GetPosition() - position).GetNormalized();
      return GoTo(position + RotateAroundUpAxis(beam, 90.0f) * 200.0f);
    }
    // Two thresholds keep him from running to and fro: he hides above 50 damage and stays until it
    // is back to 0. With 30 he stays hidden, but wouldn't start to hide.
    m_IsHiding = !isInReach && avatar.m_Health.m_fDamageTaken > (m_IsHiding ? 0.0f : kMuchDamage);
    if (m_IsHiding)
      return HideBehind("cover_chimney", boss.GetPosition());
    for (const Enemy& enemy : EnemyRange())
      if (enemy.IsActive() && enemy.GetPosition().GetDistanceTo(position) < kHelperRange)
        return StrikeDown(enemy);
    // StrikeDown uses the real position, so he may chase the boss only if the delayed sight is
    // within 200 of it.
    if (seen.position.GetDistanceTo(boss.GetPosition()) < kSamePlace)
      return StrikeDown(boss);
    // His mark at the edge of the picture shows where to look for him.
    PlayerHands::Push({}, 0.0f);
    PlayerHands::LookAt(boss.GetBoundingBox().GetCenter());
  }

  bool m_IsHiding = false;
  float m_TimeInBeam = 0.0f;  // seconds
};

// The key both finds the enemy in the scene and selects the class, so a new fight needs its own
// branch here.
std::unique_ptr<ArenaPlayer> ArenaPlayer::Create(const VString& key, float reaction)
{
  auto* boss = VCast<Enemy>(ResolveObjectReference(key.AsChar()));
  if (boss && key == "porter")
    return std::make_unique<PorterFight>(*boss, reaction);
  if (boss && key == "lamplighter")
    return std::make_unique<LamplighterFight>(*boss, reaction);
  return nullptr;
}
