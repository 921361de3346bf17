#include "Game/AI/Actions/Bullrush.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

std::vector<hkvVec3> Bullrush::Aim(std::vector<hkvVec3> path) const
{
  constexpr float kReach = 130.0f;  // from the middle of a pillar to a boss who touches it
  constexpr hkvVec3 kChest(0.0f, 0.0f, 130.0f);
  const vPhysXCharacterController* controller = m_Context.enemy->GetController();
  const VisPath_cl* pillars = m_Context.zone ? m_Context.zone->pillarArena.path.Get() : nullptr;
  if (!controller || !pillars || path.size() < 2)
    return path;
  const NxSphere body{path.front() + kChest, controller->GetCapsuleRadius()};
  const hkvVec3 way = path.back() - path.front();
  const float share =
      vPhysXModule::Get()->GetNxScene()->linearSphereSweep(body, way, {.mask = kCollisionMask_Geometry});
  const hkvVec3 stop = path.front() + way * share;
  const hkvVec3 pillar = FindNearestPathNode(stop, pillars)->GetPosition();
  if (share < 1.0f && Flatten(pillar - stop).GetLength() < kReach)
    path.back() = {pillar.x, pillar.y, path.back().z};
  return path;
}

void Bullrush::Start()
{
  m_StartPosition = m_LastPosition = m_Context.enemy->GetPosition();
}

bool Bullrush::Update()
{
  RamAvatar();
  return !HasRunIntoWall();
}

// Hurts the avatar at most once in a charge, however many frames the two touch.
void Bullrush::RamAvatar()
{
  Enemy* enemy = m_Context.enemy;
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (m_HasRammedAvatar || !DoCapsulesOverlap(enemy, avatar))
    return;
  m_HasRammedAvatar = true;
  const HitRecord hit{.hittingObject = enemy,
                      .sender = enemy,
                      .kind = HitKind::BullRush,
                      .damagePoints = GetGameGlobals()->GetConstants().morvikBullrushStomp.damageAmount,
                      .damageHits = 1,
                      .position = enemy->GetPosition()};
  VisGame_cl::SendMsg(avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit), 0);
}

// Looks at the progress towards the end of the path, so that the boss doesn't slip past a corner that has stopped him.
bool Bullrush::HasRunIntoWall()
{
  constexpr float kLowestSpeed = 60.0f;                // cm/s towards the end of the path
  constexpr float kLowestSpeedAfterTheRunUp = 250.0f;  // less than half of the boss's speed
  constexpr float kPatience = 0.2f;                    // seconds
  constexpr float kPatienceAtTheStart = 2.0f;          // the boss may have to turn round first
  // In a long frame, the boss still moves by the step of the frame before. Alone it proves nothing.
  constexpr float kLongestFrame = 0.5f * kPatience;
  const float seconds = std::min(Vision::GetTimer()->GetTimeDifference(), kLongestFrame);
  const hkvVec3& position = m_Context.enemy->GetPosition();
  const hkvVec3 direction = Flatten(m_Context.knowledge->moveDestination - m_StartPosition).GetNormalized();
  const float progress = (position - m_LastPosition).Dot(direction);
  const bool isBlocked = progress <= (HasRunUp() ? kLowestSpeedAfterTheRunUp : kLowestSpeed) * seconds;
  m_BlockedTime = isBlocked ? m_BlockedTime + seconds : 0.0f;
  m_LastPosition = position;
  return m_BlockedTime > (HasRunUp() ? kPatience : kPatienceAtTheStart);
}

bool Bullrush::HasRunUp() const
{
  constexpr float kRunUp = 200.0f;
  return m_StartPosition.GetDistanceTo(m_Context.enemy->GetPosition()) >= kRunUp;
}

// Only a charge with a run-up shakes the ground, and only when it has met a wall before the avatar.
void Bullrush::HitWall() const
{
  if (!HasRunUp() || m_HasRammedAvatar)
    return;
  m_Context.enemy->ForwardStomp(GetGameGlobals()->GetConstants().morvikBullrushStomp);
  m_Context.knowledge->events[kAIEventType_BullrushedIntoWall] = true;
}

// Sets what the boss collides with and how he moves. A charging boss avoids nobody.
void Bullrush::ChangeBody(bool isCharging) const
{
  Enemy& enemy = *m_Context.enemy;
  if (vPhysXCharacterController* controller = enemy.GetController())
    controller->SetControllerGroup(isCharging ? kCollisionGroup_RushingBoss : enemy.GetControllerCollisionGroup());
  if (VaelSteerer* steerer = m_Context.steerer.Get(); steerer && isCharging)
    steerer->SetAvoidOthers(false);
  if (enemy.GetAnimationSet() == AnimationSet::KestorMorvik)
    enemy.RequestChangeTo(enemy.GetState(isCharging ? BodyState::WalkRunAttack : BodyState::WalkRunNormal));
}

void Bullrush::Serialize()
{
  SaveGameExchangeVec3(m_StartPosition);
  SaveGameExchangeVec3(m_LastPosition);
  SaveGameExchangeFloat(m_BlockedTime);
  SaveGameExchangeBool(m_HasRammedAvatar);
}
