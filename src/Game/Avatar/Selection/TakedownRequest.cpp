#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <optional>

// Which kind of takedown the player gets

static void LeaveCoverOrLedge(Avatar& avatar)
{
  const AvatarMoveState state = avatar.m_eMoveState;
  const bool isOnLedge = state == AvatarMoveState::TeleportingToLedge || state == AvatarMoveState::OnLedge ||
                         state == AvatarMoveState::ClimbingRailing;
  if (isOnLedge)
  {
    avatar.m_eMoveState = AvatarMoveState::OnLedge;
    avatar.LeaveLedge();
  }
  else if (avatar.IsTakingCover())
    avatar.LeaveCover(true);
}

// Returns true if the enemy is the last one in the avatar's zone.
static bool IsLastOfZone(const Enemy& enemy)
{
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  const VisZoneResource_cl* zone = zones ? zones->GetCurrentZone() : nullptr;
  for (const Enemy& other : EnemyRange())
    if (&other != &enemy && other.IsActive() && other.GetParentZone() == zone)
      return false;
  return true;
}

// Returns the kill that pulls off the next energy pack of an armoured guard.
static std::optional<KillType> GetHeavyKill(const Enemy& enemy)
{
  switch (enemy.m_HitPoints)
  {
    case 2:
      return KillType_M17Heavy01;
    case 1:
      return KillType_M17Heavy02;
    default:
      return std::nullopt;
  }
}

// Returns true if neither a wall nor furniture stands between the two. Steps don't count, nor does what only touches
// them, nor a crate on which one of them stands.
static bool IsWayFree(const Avatar& avatar, const Enemy& enemy)
{
  constexpr float kRadius = 20.0f;
  constexpr hkvVec3 kKnee(0, 0, 50), kHip(0, 0, 100);
  constexpr NxQueryFilter kFilter{.mask = kCollisionMask_Geometry};
  const NxScene& scene = *vPhysXModule::Get()->GetNxScene();
  hkvVec3 start = avatar.GetPosition(), end = enemy.GetPosition();
  end -= Flatten(end - start).GetNormalized() * kRadius;
  hkvVec3& lower = start.z < end.z ? start : end;
  const hkvVec3 above(lower.x, lower.y, std::max(start.z, end.z));
  if (scene.raycastClosestShape(above + kKnee, lower + kKnee, kFilter))
    return false;
  lower = above;
  return scene.linearCapsuleSweep({start + kKnee, start + kHip, kRadius}, end - start, kFilter, 1).empty();
}

// Only armoured guards need more than a free way: the kills of everybody else include a failsafe kill, which works from
// any side and in any corner.
bool CanStrikeFromHere(const Enemy& enemy)
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !IsWayFree(*avatar, enemy))
    return false;
  if (enemy.GetCharacterType() != kAICharacterType_M17Heavy)
    return true;
  const std::optional<KillType> kind = GetHeavyKill(enemy);
  return kind && GetInstantKillManager().IsKillPossible(enemy, *kind);
}

static bool IsZoneHostile()
{
  const AIZone* zone = AIZoneMgr::Get() ? AIZoneMgr::Get()->GetCurrentActiveZone() : nullptr;
  return zone && zone->GetAlertLevel() == kAIAlertLevel_Hostile;
}

bool RequestInstantKill(Enemy* enemy, bool wantsDrain, bool isShadowKill)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!enemy || !avatar)
    return false;
  const AICharacterType character = enemy->GetCharacterType();
  const bool hasBlood = character == kAICharacterType_Default || character == kAICharacterType_Vampire;
  const bool drains = wantsDrain && hasBlood && enemy->m_BloodPoints >= 1;
  LeaveCoverOrLedge(*avatar);
  if (character == kAICharacterType_M17Heavy)
  {
    if (const std::optional<KillType> kind = GetHeavyKill(*enemy))
      GetInstantKillManager().StartInstantKill(enemy, false, *kind, KillCounter::ByChance);
    return true;
  }

  const KillType kind = drains                                               ? KillType_Drain
                        : enemy->m_IsLastKillAllowed && IsLastOfZone(*enemy) ? KillType_LastKill
                        : IsZoneHostile()                                    ? KillType_Kill
                                                                             : KillType_SilentKill;
  TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
  if (tutorial && !tutorial->AllowKill(kind))
    return false;
  GetInstantKillManager().StartInstantKill(enemy, isShadowKill, kind, KillCounter::ByChance);
  return true;
}
