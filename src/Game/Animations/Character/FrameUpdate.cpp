/*
 * Runs a character through the three stages of a frame. ParallelRenderThink sets the time step,
 * decides whether the character is updated at all, and extracts root motion. PreThinkFunction
 * completes the pose before physics, and ThinkFunction reacts to the result of physics: it fits
 * the stride, determines visibility and updates movement, playbacks and face. The later stages
 * rely on m_fTimeStep, m_bUpdateThisFrame and m_bUseDetailMesh from the first, so the order must
 * not change.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/DebugOutput.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <utility>

// Visibility

static bool HasShown(const VisRenderContext_cl* context, const GrannyEntity& character)
{
  return context && context->GetVisibilityCollector() && context->GetVisibilityCollector()->WasVisible(&character);
}

// Shadow maps count, too, because a character behind a corner can be visible by its shadow.
bool GrannyEntity::WasSeenByCamera() const
{
  for (int slot = 0; slot < VisRenderer_cl::kNodeSlots; ++slot)
  {
    const IVRendererNode* node = VisRenderer_cl::GetRendererNode(slot);
    if (node && HasShown(node->GetViewContext(), *this))
      return true;
  }
  // Other contexts count only if they were rendered recently, since their collectors may hold old
  // results.
  const IVRenderContextContainer& others = VisRenderer_cl::GetContextContainer();
  for (int i = 0; i < others.GetContextCount(); ++i)
  {
    if (others.GetContext(i)->WasRecentlyRendered() && HasShown(others.GetContext(i), *this))
      return true;
  }
  return false;
}

// Unknown zones count as shown, so a character without a zone isn't frozen. If there is no zone
// manager, current is null and the last test isn't reached.
bool GrannyEntity::IsInShownZone() const
{
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  const ZoneResource* current = zones ? zones->GetCurrentZone() : nullptr;
  const ZoneResource* own = VCast<ZoneResource>(GetParentZone());
  return !current || !own || zones->GetNeighbourState(current, own) == NeighbourState::SameOrShown;
}

// Before the engine's frame

void GrannyEntity::ParallelRenderThink()
{
  m_fTimeStep = m_fSpeedFactor * Vision::GetTimer()->GetTimeDifference();
  m_Rig->ContinueTurn(m_fTimeStep);
  // Cleared before the first return; otherwise a skipped frame could apply the motion of an
  // earlier one again.
  m_Motion.translation = m_Motion.rotation = hkvVec3();
  m_bUpdateThisFrame = GetTraits().isAvatar || IsInShownZone();
  // A camera cut lets hidden characters pass, so that their pose is up to date in the first
  // picture after it.
  if (!m_bUpdateThisFrame && !IsCameraCut())
    return;
  if (!m_bInitialised || m_UsePreviewPoseAsStaticPose || IsRagdollAsleep() || !IsShownOrAvatar())
    return;

  // If the rendered mesh differs, the animation waits for PreThinkFunction, which selects the mesh
  // first. In either case it advances in just one of the two places.
  m_bUseDetailMesh = GetMesh() != GetRenderMesh();
  if (!m_bUseDetailMesh)
    AdvanceAnimation(false);
  ExtractRootMotion();
  if (!m_Playback.IsAnyOneShotPlaying())
    FollowGroundSlope();
  if (m_pBodyInstance)
    m_fStateMachineTime = GStateInstanceTime(*m_pBodyInstance);

  if (m_MoveType == MOVE_CLIMB || IsRagdollEnabled())
    return;
  m_Aim.isAtLimit = false;
  UpdateAiming();
  UpdateHeadLookAt();
  UpdateLookTimers();
}

void GrannyEntity::AdvanceAnimation(bool selectMesh)
{
  // The flag is used up here: whoever moves the character must set it again in each frame, or a
  // walking character comes to a stand. This precedes the test for a ragdoll, so that no old flag
  // survives one.
  if (!std::exchange(m_Locomotion.hasMovedThisFrame, false) && !m_Turn.isTurning && IsAnyActive(BodyState::Locomotion))
    StandStill();
  if (IsRagdollEnabled())
    return;
  if (selectMesh)
    SelectDetailMesh();
  // Without a pose the state machine still advances, so that its states and clips are at the right
  // time when the character is seen again.
  if (NeedsPose())
    SampleAnimations(m_fTimeStep);
  else if (m_pBodyInstance)
    GStateAdvanceTime(*m_pBodyInstance, m_fTimeStep);
  if (m_ArmReach.m_ArmIkMode != ArmIkMode::Off)
    UpdateArmIk();
}

// Before physics

void GrannyEntity::PreThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "GrannyEntity pre-think");
  const VProfilingScope passProfiling(element);
  if (!m_bInitialised || m_UsePreviewPoseAsStaticPose)
    return;
  // A tumbling ragdoll continues even out of sight, because physics has to bring it to rest.
  const bool isTumbling = IsRagdollEnabled() && !IsRagdollAsleep();
  if (!isTumbling && !IsCameraCut() && !(m_bUpdateThisFrame && IsShownOrAvatar()))
    return;

  if (m_bUseDetailMesh)
    AdvanceAnimation(true);
  if (!IsRagdollEnabled())
    UpdateAnimatedBody();
  UpdateRagdoll();
  // The ragdoll is tested again, because UpdateRagdoll may have switched it. The pose is applied
  // last, so that it includes foot placement and turning.
  if (NeedsPose() && !IsRagdollEnabled())
    ApplyPoseToSkeleton();
}

void GrannyEntity::UpdateAnimatedBody()
{
  // Events are held back while the counter for restoring a ragdoll is at 0 or above.
  if (m_Ragdoll->m_RagdollRestoreFrames < 0)
    RaiseAnimationEvents();
  SettleCapsule();
  if (m_IsSimple)
    return;
  UpdateFootIk();

  const VProfilingScope profiling(g_CharacterProfiling.aiming);
  if (m_MoveType == MOVE_CLIMB)
    SetDirection(m_Aim.direction);
  if (m_Turn.isTurning && !IsEnemyInCover() && !m_Playback.IsAnyOneShotPlaying())
    UpdateTurn();
}

// After physics

void GrannyEntity::ThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "GrannyEntity think");
  const VProfilingScope passProfiling(element);
  // These two calls precede the test below, so they also reach characters that aren't updated in
  // this frame.
  DrawDebugInfo();
  RestoreSavedRagdoll();
  if (!m_bUpdateThisFrame && !IsCameraCut())
    return;
  // Physics may have pushed the body, so it is put back before FitStrideToGround reads its
  // position.
  if (m_NeverChangePosition && !IsRagdollEnabled())
    PlaceBody(m_InitialPosition);
  FitStrideToGround();
  // A restored visibility is kept for one frame, as the cameras haven't drawn anything yet that
  // could confirm it.
  if (!std::exchange(m_IsVisibilityRestored, false))
    m_bWasVisible = m_IsAlwaysVisible || WasSeenByCamera();
  if (m_UsePreviewPoseAsStaticPose || !IsInLoadedZone())
    return;

  const VProfilingScope profiling(g_CharacterProfiling.think);
  CatchFallOutOfWorld();
  if (IsShownOrAvatar() && m_Rig->IsModelReady())
  {
    UpdateMovement();
    UpdatePlaybacks();
    UpdateFaceAndLayers();
  }
  if (g_CharacterSwitches.footsteps)
    DrawFootstepDebug();
}

// Places a character that has fallen out of the world back on the ground. The ground is searched from above, because
// the character is below it.
void GrannyEntity::CatchFallOutOfWorld()
{
  constexpr float kWorldHalfHeight = 10000.0f;
  if (GetPosition().z >= -kWorldHalfHeight)
    return;
  hkvVec3 ground(GetPosition().x, GetPosition().y, kWorldHalfHeight);
  if (!SnapToNavMeshGround(ground))
    ground = m_InitialPosition;
  // Without this the body would keep its falling speed in the new place.
  StopPhysicsMotion();
  PlaceBody(ground);
  OnFallenOutOfWorld();
}

void GrannyEntity::UpdateMovement()
{
  constexpr float kAimWeightRate = 2.0f;  // per second
  if (!IsRagdollEnabled())
  {
    const float change = kAimWeightRate * m_fTimeStep;
    // The weight takes half a second from 0 to 1; a frame of 0.02 seconds changes it by 0.04.
    m_Aim.m_fAimWeight = std::clamp(m_Aim.m_fAimWeight + (IsWeaponBusy() ? change : -change), 0.0f, 1.0f);
    if (m_pBodyInstance && m_Motion.isEnabled)
      ApplyRootMotion();
    if (m_Sync.m_SyncRequested)
      UpdateAnimationSync();
  }
  if (IsEnemy())
    SetRunBlend(m_Locomotion.isRunBlendOn);
  // In cover the body is pinned to its place each frame, facing against the cover direction. While
  // it still slides there, pinning would cut the slide short.
  if (IsEnemyInCover() && m_Slide.remaining <= 0.0f && !IsRagdollEnabled())
  {
    PlaceBody(m_Cover.position);
    SetDirection(-m_Cover.direction);
  }
  // Outside locomotion the facing follows the body, so the next walk starts from the actual
  // direction.
  if (!IsAnyActive(BodyState::Locomotion))
    m_Locomotion.facing = GetDirection();
  if (m_Capsules.m_CapsuleSettleFrames == 0)
    ApplyPendingCapsule();
  UpdateMoveTypeState();
}

void GrannyEntity::UpdateFaceAndLayers()
{
  if (m_IsSimple)
    return;
  UpdateFaceStates();
  UpdateBlink();
  UpdateLayerBlends();
  // Locomotion sets its own parameters. For other states they return to 0, so that no old speed or
  // run blend remains for the next walk.
  if (IsAnyActive(BodyState::Locomotion) || IsRagdollEnabled())
    return;
  SetMoveSpeedParameters(0.0f);
  SetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_RunBlend, 0.0f);
}
