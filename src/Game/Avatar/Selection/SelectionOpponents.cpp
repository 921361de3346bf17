#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"

#include <algorithm>
#include <cfloat>

// True for a guard who recognises the avatar now, from any distance. Guards in rooms that aren't shown don't think, and
// would see for ever what they saw last.
static bool Sees(const Enemy& enemy, const Avatar& avatar)
{
  return enemy.IsActive() && enemy.IsCombatantType() && enemy.IsUpdatedThisFrame() && enemy.GetAI() &&
         enemy.GetAI()->GetOwnerView().targetEntity.Get() == &avatar;
}

// True if the player looks at somebody, from any distance. He may miss him by a little.
static bool IsAnybodyInMiddle()
{
  for (const Enemy& enemy : EnemyRange())
    if (enemy.IsActive() && enemy.IsVisible() && enemy.IsCombatantType() &&
        GetDistanceToMiddle(enemy) <= kMiddleRadius && IsFaceOrChestInSight(enemy))
      return true;
  return false;
}

// True for somebody at whom the player looks and whom the avatar could strike, also if he is too far away for that. The
// radius around the middle of the picture is a fraction of its height.
bool SelectionManager::IsWatched(const Enemy& enemy, float radius) const
{
  constexpr float kFarthest = 1200.0f;
  return enemy.m_IsSelectable && !IsUntouchable(&enemy) &&
         enemy.GetPosition().GetDistanceTo(m_Avatar->GetPosition()) <= kFarthest &&
         CanUseSkill("instant_kill", &enemy, 0.0f) && GetDistanceToMiddle(enemy) <= radius &&
         IsFaceOrChestInSight(enemy);
}

bool SelectionManager::IsAhead(const hkvVec3& position) const
{
  constexpr float kInFront = 0.5f;  // cosine of the angle to the avatar's direction
  return Flatten(position - m_Avatar->GetPosition()).GetNormalized().Dot(m_Avatar->GetDirection()) > kInFront;
}

// Finds the nearest one, and the nearest attacker, who may stand behind him.
void SelectionManager::FindWatched()
{
  m_WatchedVictim = m_WatchedAttacker = nullptr;
  float victimDistance = FLT_MAX, attackerDistance = FLT_MAX;
  for (Enemy& enemy : EnemyRange())
  {
    const float distance = enemy.GetPosition().GetDistanceTo(m_Avatar->GetPosition());
    const bool isAttacker = enemy.GetAI() && enemy.GetAI()->IsHostile() && distance < attackerDistance;
    if ((distance >= victimDistance && !isAttacker) || !IsWatched(enemy, kMiddleRadius))
      continue;
    if (distance < victimDistance)
    {
      m_WatchedVictim = &enemy;
      victimDistance = distance;
    }
    if (isAttacker)
    {
      m_WatchedAttacker = &enemy;
      attackerDistance = distance;
    }
  }
}

const Enemy* SelectionManager::GetOfferedVictim() const
{
  const SelectionCandidate& slot = m_Slots[kSlot_Interaction];
  const bool isTakedown = slot.actions & (UsableActionType::Kill | UsableActionType::Drain);
  return isTakedown && !(slot.actions & UsableActionType::Overwrite) ? VCast<Enemy>(slot.object.Get()) : nullptr;
}

bool SelectionManager::IsFewStepsAway(const Enemy& enemy) const
{
  constexpr float kFewSteps = 200.0f;  // before a blow reaches him
  return GetObjectBBoxDistance(enemy) <= GetSkillRange("instant_kill") + kFewSteps;
}

bool SelectionManager::CanLungeAt(const Enemy& enemy) const
{
  const bool canWalk = m_Avatar->m_eMoveState == AvatarMoveState::Normal && !m_Avatar->IsDragging();
  return canWalk && IsFewStepsAway(enemy) && CanStrikeFromHere(enemy) && GetInstantKillManager().CanReach(enemy);
}

const Enemy* SelectionManager::FindLungeTarget(const VisTypedEngineObject_cl* offered) const
{
  const auto* victim = VCast<const Enemy>(offered);
  if (victim && victim->IsActive() && victim->m_IsSelectable && !IsUntouchable(victim) && CanLungeAt(*victim))
    return victim;
  if (!m_WatchedVictim && m_EscapeTimeLeft > 0.0f)  // the press was for the one who has just vanished
    return nullptr;
  const Enemy* watched = m_WatchedVictim ? m_WatchedVictim.Get() : FindAttackerInView();
  return watched && CanLungeAt(*watched) ? watched : nullptr;
}

bool SelectionManager::IsBesideLeapVictim() const
{
  const auto* person = VCast<Enemy>(m_LeaptTo.Get());
  return person && person->IsActive() && person->m_IsSelectable && !IsUntouchable(person) &&
         CanUseSkill("instant_kill", person, GetObjectBBoxDistance(*person)) && CanStrikeFromHere(*person) &&
         GetInstantKillManager().CanReach(*person);
}

// Returns the nearest attacker in the middle part of the picture, or null: in a fight, nobody aims exactly.
const Enemy* SelectionManager::FindAttackerInView() const
{
  constexpr float kAroundMiddle = 0.35f;  // fraction of the picture's height
  const Enemy* nearest = nullptr;
  float leastDistance = FLT_MAX;
  for (const Enemy& enemy : EnemyRange())
  {
    const float distance = enemy.GetPosition().GetDistanceTo(m_Avatar->GetPosition());
    if (distance >= leastDistance || !enemy.GetAI() || !enemy.GetAI()->IsHostile() || !IsWatched(enemy, kAroundMiddle))
      continue;
    nearest = &enemy;
    leastDistance = distance;
  }
  return nearest;
}

// True for somebody who has left the picture while the player looks at another: he means that one, also if a blow
// doesn't reach him yet.
bool SelectionManager::HasTurnedFrom(const VisTypedEngineObject_cl* object) const
{
  const auto* enemy = VCast<Enemy>(object);
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  return enemy && m_WatchedVictim && m_WatchedVictim.Get() != enemy &&
         !(ProjectToScreen(enemy->GetBoundingBox().GetCenter(), x, y, depth) && IsOnScreen(x, y, 0.0f));
}

// Looks for enemies near the avatar, also those who are still out of reach of a blow. The results decide whether a
// press is meant for one of them or for a thing.
void SelectionManager::LookForOpponents()
{
  constexpr float kNear = 450.0f;
  constexpr float kInPicture = 0.9f;  // from the middle of the picture to its sides, as a fraction of its height
  constexpr float kTimeAfterHunt = 3.0f, kTimeAfterBlow = 2.0f, kTimeAfterEscape = 1.0f;  // seconds
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  m_HuntTimeLeft = std::max(0.0f, m_HuntTimeLeft - seconds);
  m_BlowTimeLeft = GetInstantKillManager().NeedsAvatar() ? kTimeAfterBlow : std::max(0.0f, m_BlowTimeLeft - seconds);
  m_EscapeTimeLeft = std::max(0.0f, m_EscapeTimeLeft - seconds);
  m_IsOpponentAhead = m_IsOpponentNear = m_IsOpponentInReach = m_IsFightNear = m_IsRefusedInFight = false;
  m_IsSeen = false;
  FindWatched();
  m_IsAnybodyInMiddle = IsAnybodyInMiddle();
  for (const Enemy& enemy : EnemyRange())
  {
    if (Sees(enemy, *m_Avatar))
    {
      m_IsSeen = true;
      m_HuntTimeLeft = kTimeAfterHunt;
    }
    const hkvVec3 way = enemy.GetPosition() - m_Avatar->GetPosition();
    if (way.GetLength() <= kNear && enemy.m_IsBeaming)
      m_EscapeTimeLeft = kTimeAfterEscape;
    if (way.GetLength() > kNear || !enemy.IsActive() || !enemy.IsCombatantType() || !enemy.m_IsSelectable ||
        IsUntouchable(&enemy) || !CanUseSkill("instant_kill", &enemy, 0.0f))
      continue;
    m_IsOpponentInReach |= CanUseSkill("instant_kill", &enemy, GetObjectBBoxDistance(enemy));
    m_IsFightNear |= m_HuntTimeLeft > 0.0f && enemy.GetAI() && enemy.GetAI()->IsHostile();
    const NxScene* scene = vPhysXModule::Get()->GetNxScene();
    if (scene &&
        scene->raycastClosestShape(m_ReferencePosition, m_ReferencePosition + way, {.mask = kCollisionMask_Selection}))
      continue;
    m_IsOpponentNear |= GetDistanceToMiddle(enemy) <= kInPicture;
    m_IsOpponentAhead |= IsAhead(enemy.GetPosition());
  }
}
