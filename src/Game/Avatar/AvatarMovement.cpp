/*
 * Turns the stick into movement relative to the camera and passes it to the handling that fits the
 * current state: free movement, cover or ledge. HandleMoveInput stores the input in m_vDesiredMove
 * before it asks CanMove, and the later steps read or rescale that field. Further parts place the
 * avatar somewhere else, turn his footsteps into noise for guards and match the sneaking clips to
 * the wanted speeds.
 */
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Cover/VaelLedge.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

// Input

hkvVec3 Avatar::GetCameraRelativeMove(float right, float forward)
{
  // The right-hand direction is the one ahead turned clockwise by 90 degrees: ahead (0, 1) gives
  // (1, 0), so a stick at right 0.5 and forward 1 gives (0.5, 1).
  const hkvVec3 ahead = VaelGame::Get()->GetCameraManager().GetSteeringDirection();
  return ahead * forward + hkvVec3(ahead.y, -ahead.x, 0) * right;
}

bool Avatar::CanMove() const
{
  const Skill* shadow = GetSkillManager().GetSkill("shadow");
  const bool isHeldByShadow =
      shadow && shadow->m_bActive && GetSkillManager().GetValue("shadow_movement_allowed", 0.0f) <= 0.0f;
  return IsFree() && !isHeldByShadow;
}

void Avatar::HandleMoveInput(float right, float forward)
{
  if (const TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
      tutorial && !tutorial->AllowsMovementInput())
    return;
  m_vDesiredMove = GetCameraRelativeMove(right, forward);
  if (!CanMove())
    return;
  switch (m_eMoveState)
  {
    case AvatarMoveState::InCover:
      MoveInCover();
      break;
    case AvatarMoveState::OnLedge:
      HangOnLedge();
      break;
    case AvatarMoveState::ClimbingRailing:
    case AvatarMoveState::LeavingLedge:
      break;
    default:
      if (!IsSteererBusy())
        MoveNormally();
      break;
  }
  // After MoveNormally the vector holds the final pace, no longer the push of the stick, so this
  // call must come last. A busy steerer counts as full speed.
  UpdateCameraModeForSpeed(IsSteererBusy() ? 1.0f : m_vDesiredMove.GetLength());
}

// Lets the avatar walk if the stick is pushed lightly, and run if it is pushed fully.
void Avatar::MoveNormally()
{
  const float fullPush = IsSneaking() ? 0.2f : 0.8f;
  const float walkShare = GetWalkSpeed() / GetRunSpeed();
  StopAiming(false);
  // A push of 0.5 walks when upright but already counts as full when sneaking, where the limit is
  // 0.2.
  const bool isWalking = m_vDesiredMove.GetLength() < fullPush || !m_bMovementEnabled;
  // Normalizing drops the strength of the push, which leaves just two paces. With a walk speed of
  // 150 and a run speed of 500, the length becomes 0.3 or 1, before the drag and speed factors.
  m_vDesiredMove = m_vDesiredMove.GetNormalized() * (isWalking ? walkShare : 1.0f);
  if (m_bDragging)
    m_vDesiredMove *= m_fDragSpeedFactor;
  m_vDesiredMove *= GetSpeedMultiplier();
  Move(m_vDesiredMove.x, m_vDesiredMove.y);
}

// Moves the avatar along the wall. Input towards or away from the wall has no effect. Behind a corner, the input that
// has led there doesn't lead back, or he would go to and fro.
void Avatar::MoveInCover()
{
  constexpr float kWidestAngle = 80.0f;  // between the input and the wall, in degrees
  constexpr float kStep = 10.0f;
  constexpr float kPace = 0.2f;
  constexpr float kSameInput = 45.0f;  // degrees
  if (TurnCorner())
    return;
  // The input that led round the corner is forgotten once the stick is released or turned by more
  // than 45 degrees. Until then, only the current side is accepted.
  if (m_vDesiredMove.IsZero() || m_vDesiredMove.GetAngleBetween(m_CornerInput) > kSameInput)
    m_CornerInput = {};
  const hkvVec3 towardsWall(m_CoverTarget.side.y, -m_CoverTarget.side.x, 0);
  const auto side = static_cast<float>(-TurnSign(towardsWall, m_vDesiredMove));
  const bool leadsBack = !m_CornerInput.IsZero() && side != m_fCoverSideSign;
  // Input straight at the wall has an angle of 0, and 90 - 0 exceeds 80, so it is ignored. At 30
  // degrees the result is 60, and he moves.
  const bool moves =
      side != 0.0f && !leadsBack && std::abs(90.0f - m_vDesiredMove.GetAngleBetween(towardsWall)) <= kWidestAngle;
  if (moves)
    m_fCoverSideSign = side;

  // Uses the last side that was accepted, so he keeps facing along the wall when the input stops.
  const bool isRight = m_fCoverSideSign > 0.0f;
  const hkvVec3 normal = Flatten(m_CoverTarget.wallNormal);
  SetDirection(isRight ? hkvVec3(-normal.y, normal.x, 0) : hkvVec3(normal.y, -normal.x, 0));
  RequestChangeToByName(GetState(isRight ? BodyState::StandCoverRight : BodyState::StandCoverLeft));
  if (!moves)
    return Move(0.0f, 0.0f);
  GetCamera().SwitchModeWithTarget(this, isRight ? kCameraMode_CoverRight : kCameraMode_CoverLeft);
  RequestChangeToByName(GetState(isRight ? BodyState::WalkRunCoverRight : BodyState::WalkRunCoverLeft));
  // The pace is constant, however far the stick is pushed. If the search to the chosen side fails,
  // the way is zero and he stands still.
  const hkvVec3 way =
      FindCoverSwitch(kStep * side) ? Flatten(m_CoverTarget.target - GetPosition()).GetNormalized() * kPace : hkvVec3();
  Move(way.x, way.y);
}

void Avatar::HangOnLedge()
{
  const VaelLedge* ledge = GetLedge();
  VaelLedge::ClimbPositions positions;
  if (!ledge || !ledge->ComputeClimbPositions(GetPosition(), positions, true, {.farDistance = 100.0f}))
    return;
  // Left out during a teleport, whose flight moves him itself; placing him here would cut it
  // short.
  if (!m_bTeleporting)
    TeleportTo(positions.teleport, true, true);
  UpdateAimDirection(-positions.normal);
  Move(0.0f, 0.0f);
}

void Avatar::SetSpeedMultiplier(float multiplier, float seconds)
{
  m_fSpeedMultiplier = multiplier;
  m_fSpeedMultiplierTime = seconds;
}

void Avatar::MarkAsPlaced()
{
  m_iPlacedCountdown = 2;
}

void Avatar::PlaceAt(const hkvVec3& position)
{
  if (SelectionManager* selection = GetSelectionManager())
    selection->Reset();
  TeleportTo(position, false, true);
  MarkAsPlaced();
  GetMainCamera()->MarkTeleported();
}

// Goes straight to Die, past LimitDamage, so god mode doesn't prevent this death. The unset
// position tells Die that there is no source to be thrown away from.
void Avatar::OnFallenOutOfWorld()
{
  Die(hkvVec3::Unset());
}

// Footsteps

float Avatar::GetFootstepVelocity(float speed) const
{
  // The upper limit in cover lies below the 0.5 at which OnFootstep starts to make noise.
  return IsInCover() ? std::clamp(speed, 0.01f, 0.29f) : GrannyEntity::GetFootstepVelocity(speed);
}

// Guards hear the avatar on a trap, and whenever he doesn't sneak.
void Avatar::OnFootstep(VSoundObject* sound, bool isOnTrap, float speed)
{
  constexpr float kSilentSpeed = 0.5f;
  constexpr float kQuietTimeAfterSneaking = 0.5f;  // seconds
  const SkillManager& skills = GetSkillManager();
  if (VSoundInstance* instance = GetSoundInstance(sound))
    instance->SetInstanceVolume(skills.GetValue("strider_sound_footstep_volume", 1.0f));

  const hkvVec3 position = GetBoundingBox().GetCenter();
  const float boost = 1.0f + GetGameGlobals()->GetConstants().footstep.suspiciousNoiseRunBoost / 100.0f;
  // The trap is tested first because it is heard at any speed, even when sneaking. Other steps
  // need a speed of at least 0.5 and more than half a second since he last sneaked.
  if (isOnTrap)
    EmitAIStimulusScaled(kAIStimulus_SoundTrap, this, position, 1.0f);
  else if (speed >= kSilentSpeed && GetTimeSinceSneaking() > kQuietTimeAfterSneaking)
    EmitAIStimulusScaled(kAIStimulus_SuspiciousNoise, this, position,
                         boost * skills.GetBoostFactor("strider_movementnoise_boost"));
}

// Speeds

void Avatar::UpdateSneakSpeeds()
{
  const SkillManager& skills = GetSkillManager();
  const float buff = skills.IsSkillActive("speedbuff") ? skills.GetBoostFactor("speedbuff_movementspeed_boost") : 1.0f;
  // The buff applies to all three speeds, the strider boosts only to sneaking: 1.5 and 1.2 give
  // 1.8 for sneaking and 1.5 for running.
  ApplySneakSpeeds(buff * skills.GetBoostFactor("strider_avatarsneakspeedslow_boost"),
                   buff * skills.GetBoostFactor("strider_avatarsneakspeedfast_boost"), buff);
}

// Sets the playback speed of the sneaking clips, so that the feet don't slide.
void Avatar::ApplySneakSpeeds(float slowFactor, float fastFactor, float runFactor)
{
  const auto getPlaybackSpeed = [this](BodyState clip, float wantedSpeed) {
    const float naturalSpeed = GetNodeBaseMotionSpeed(GetState(clip));
    // A clip that covers 100 units per second must play at 1.5 to reach 150. Without motion of its
    // own it plays at normal speed, which also avoids a division by zero.
    return naturalSpeed > 0.0f ? wantedSpeed / naturalSpeed : 1.0f;
  };
  SetLocomotionSpeeds(
      getPlaybackSpeed(BodyState::SneakSlowClip, static_cast<float>(m_Properties.AvatarSneakSpeedSlow) * slowFactor),
      getPlaybackSpeed(BodyState::SneakFastClip, static_cast<float>(m_Properties.AvatarSneakSpeedFast) * fastFactor),
      runFactor);
}
