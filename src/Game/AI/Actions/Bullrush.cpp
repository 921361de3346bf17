#include "Game/AI/Actions/Bullrush.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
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

constexpr hkvVec3 kChest(0, 0, 130), kKnees(0, 0, 60);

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
  constexpr float kFirstSteps = 60.0f;
  if (HasCovered(kFirstSteps) && TouchesWall())
    return true;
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

// True if his head, his fists or his knees meet something solid. They are so far ahead of his capsule that they would
// be inside it before it stops him.
bool Bullrush::TouchesWall() const
{
  constexpr float kReach = 65.0f;
  constexpr float kWayToStop = 55.0f;  // he runs on while he begins to reel
  const hkvVec3& position = m_Context.enemy->GetPosition();
  const hkvVec3 way = Flatten(m_Context.knowledge->moveDestination - position);
  const hkvVec3 reach = way.GetNormalized() * std::min(kReach + kWayToStop, way.GetLength());
  const auto isSolid = [&](const hkvVec3& from) {
    return !AITraceLine(from, from + reach, nullptr, kCollisionMask_Geometry);
  };
  return isSolid(position + kChest) || isSolid(position + kKnees);
}

bool Bullrush::HasRunUp() const
{
  constexpr float kRunUp = 200.0f;
  return HasCovered(kRunUp);
}

bool Bullrush::HasCovered(float distance) const
{
  return m_StartPosition.GetDistanceTo(m_Context.enemy->GetPosition()) >= distance;
}

// Only a wall shakes the ground, however near it was, and only when the charge has met it before the avatar. Without a
// run-up, somebody may have stood in the boss's way.
void Bullrush::HitWall() const
{
  if (m_HasRammedAvatar || !(HasRunUp() || TouchesWall()))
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
